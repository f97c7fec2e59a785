#pragma once

#include <atomic>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "KavroBased/CNewFile.h"
#include "KavroBased/IKavroStream.h"
#include "KavroBased/service/Exception.h"
#include "avsrcutils/StreamParams.h"
#include "media/export/Playable.h"
#include "media/export/SoundClock.h"
#include "media/import/StreamDescription.h"

namespace AVBased {

// The file or stream that encoded packets go to. Packets may come from several threads.
class COutput {
 public:
  // container: FFmpeg's name; "": the path's extension decides. Throws when the file can't be made.
  COutput(const std::string& container, const std::string& path);
  COutput(const std::string& container, KavroBased::IKavroStream* stream);  // which stays the caller's
  ~COutput();  // a file that isn't kept is deleted

  bool IsDVD() const { return isDVD_; }
  bool WantsGlobalHeader() const { return context_->oformat->flags & AVFMT_GLOBALHEADER; }

  bool IsFlac() const;
  bool IsBroadcast() const;  // MPEG's streams have no header: all that a decoder needs goes with the packets
  bool TellsWhenToShow() const;  // else only when to decode
  bool TellsPadding() const;     // how much of the end of a packet of sound is not to be heard
  bool TakesUnevenPictures() const;

  // All of these before Begin.
  AVStream* Add(const AVCodecContext* encoder);
  AVStream* Add(const CStreamDescription& copied);
  void Label(const SStreamParams& wanted);  // the stream added last gets its language and its code
  void AddChapters(const std::vector<SChapterParams>& chapters);
  void SetLargestSize(uint64_t bytes) { largest_ = bytes; }  // 0: any; pictures that don't fit are dropped

  void Begin();
  // What comes for the stream, before it is decided whether that is written: the finished file's sound is
  // compared with it.
  void Expect(const AVPacket* packet, AVRational timeBase, const AVStream* stream);
  void Write(AVPacket* packet, AVRational timeBase, const AVStream* stream);  // takes the content
  void End();   // writes what is left and closes
  void Keep();  // only then is there a complete file. Throws when the one written can't be played.

  // From any thread.
  void GetWritten(int stream, uint64_t* bytes, unsigned* ms) const;
  bool IsLimited() const { return largest_ > 0; }
  bool HasRoomForSound(double untilMs) const;  // beside no pictures
  int GetFullAt() const { return fullAt_; }    // ms: pictures were dropped from there on; -1: none was

 private:
  struct EndContext {
    void operator()(AVFormatContext* context) const { avformat_free_context(context); }
  };
  struct Progress {
    std::atomic<uint64_t> bytes = 0;
    std::atomic<unsigned> ms = 0;
    int64_t decoded = AV_NOPTS_VALUE;  // the last packet's stamp
    SWrittenSpan span;
  };

  void Make(const std::string& container, const std::string& path);
  AVStream* NewStream();
  void WriteHeader();
  void WriteDue();
  void Mux(AVPacket* packet, AVRational timeBase);
  bool Takes(const AVPacket* picture, AVRational timeBase);
  int64_t GetRoom(double untilMs) const;

  std::unique_ptr<AVFormatContext, EndContext> context_;
  std::optional<KavroBased::CNewFile> file_;  // none of a stream
  bool isDVD_ = false;
  std::mutex mutex_;                  // of the context while packets are written
  bool fedEvenly_ = true;             // every stream goes on to the end without long gaps
  std::optional<CSoundClock> clock_;  // of an AVI, mostly with copied streams; the header waits for it
  bool begun_ = false;
  std::deque<Progress> progress_;
  int64_t payload_ = 0;                       // bytes of all packets
  std::atomic<uint64_t> overhead_ = 0;        // what the file holds beside them
  int64_t index_ = 0;                         // what it will need to find them
  uint64_t largest_ = 0;                      // bytes of the file
  int64_t size_ = 0;                          // if it ended now
  int64_t groupFrom_ = 0, largestGroup_ = 0;  // sizes: of pictures that can only be left out together
  int64_t shownUntil_ = 0;                    // µs
  std::atomic<int> fullAt_ = -1;
};

// Throws when `result` is one of FFmpeg's errors; "what" is what couldn't be done.
int Check(int result, const char* what, std::source_location where = std::source_location::current());

}  // namespace AVBased
