#pragma once

#include <condition_variable>
#include <deque>
#include <exception>
#include <mutex>
#include <thread>

#include "media/import/Decoder.h"

namespace AVBased {

// A decoder that works on while its reader is busy with a picture, as soon as pictures are read in a row.
class CReadAhead {
 public:
  CReadAhead(std::shared_ptr<const FilmInfo> film, size_t stream, bool threads)
      : decoder_(std::move(film), stream, threads), threads_(threads) {}
  ~CReadAhead() { Stop(); }

  bool Next(AVFrame* frame);                      // into an empty frame; false at the end
  int64_t GetTime() const { return last_.time; }  // of that frame, as the decoder tells them
  int64_t GetLength() const { return last_.length; }
  void Seek(int64_t time);

 private:
  struct Decoded {
    AVOwned<AVFrame> frame;  // null at the end
    int64_t time = 0, length = 0;
    std::exception_ptr failure;
  };

  Decoded Decode();
  void Work();
  void Stop();

  CDecoder decoder_;  // the thread's while it runs
  const bool threads_;
  int inARow_ = 0;
  Decoded last_;

  std::thread thread_;
  std::mutex mutex_;
  std::condition_variable changed_;
  std::deque<Decoded> waiting_;
  bool stopped_ = false;
};

}  // namespace AVBased
