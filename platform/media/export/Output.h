#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include <string>

#include "KavroBased/IKavroStream.h"
#include "KavroBased/service/Exception.h"
#include "media/import/Handles.h"

namespace AVBased {

// The file or stream that encoded packets go to. Packets may come from several threads.
class COutput {
 public:
  // container: FFmpeg's name; "": the path's extension decides. Throws when the file can't be made.
  COutput(const std::string& container, const std::string& path);
  COutput(const std::string& container, KavroBased::IKavroStream* stream);  // which stays the caller's
  ~COutput();                                                               // an unfinished file is deleted

  bool IsDVD() const { return isDVD_; }
  bool WantsGlobalHeader() const { return context_->oformat->flags & AVFMT_GLOBALHEADER; }

  AVStream* Add(const AVCodecContext* encoder);  // all of them before Begin
  void Begin();
  void Write(AVPacket* packet, const AVCodecContext* encoder, const AVStream* stream);  // takes the content
  void End();  // writes what is left and closes: only then is the file complete

  void GetWritten(int stream, uint64_t* bytes, unsigned* ms) const;  // from any thread

 private:
  struct EndContext {
    void operator()(AVFormatContext* context) const { avformat_free_context(context); }
  };
  struct Progress {
    std::atomic<uint64_t> bytes = 0;
    std::atomic<unsigned> ms = 0;
  };

  void Make(const std::string& container, const std::string& path);

  std::unique_ptr<AVFormatContext, EndContext> context_;
  bool isStream_ = false;
  std::string unfinished_;  // the file that goes with this object unless it gets complete
  bool isDVD_ = false;
  std::mutex mutex_;  // of the context while packets are written
  std::array<Progress, 8> progress_;
};

// Throws when `result` is one of FFmpeg's errors; "what" is what couldn't be done.
int Check(int result, const char* what, std::source_location where = std::source_location::current());

}  // namespace AVBased
