/*
 * Offers an importer whose source shows a styled text as a single still picture. The importer
 * opens nothing and describes one movie with one video stream; the text reaches the source through
 * ISimpleHTMLRender. SetHTMLText draws it at once and keeps the image, and ReadFrame copies that
 * image into a new frame. After one frame the source is at its end until Seek starts it again.
 */
#include <cstring>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/CRawVideoFrame.h"
#include "avsrcutils/MultiSource.h"
#include "media/Registry.h"
#include "media/text/StyledText.h"
#include "platform/IAVComposite.h"
#include "platform/IAVImporter.h"
#include "platform/Owned.h"

namespace AVBased {

namespace {

constexpr int length = 30000;  // ms; whoever shows a text decides for how long

// One picture: the text set last, a clear pixel before there is any.
class CTextSource final : public IAVSource, public ISimpleHTMLRender {
 public:
  void* GetInterface(const char* name) override {
    const bool known = std::string_view(name ? name : "") == "ISimpleHTMLRender";
    // The cast is needed before the pointer becomes void*, because the second base class lies at
    // another address than the object.
    return known ? static_cast<ISimpleHTMLRender*>(this) : nullptr;
  }

  bool SetHTMLText(const char* snippet) override {
    return Guard(false, [&] {
      if (!snippet_.empty() && snippet_ == NotNull(snippet)) return true;  // previews set it for every frame
      // Drawing comes before snippet_ is stored: if it throws, the old picture and its text still
      // belong together. read_ stays as it is, so after a read the new text appears only with the
      // next Seek.
      image_ = DrawStyledText(NotNull(snippet));
      snippet_ = snippet;
      return true;
    });
  }

  int Seek(unsigned) override {
    // The position doesn't matter, since the picture is the same at any time.
    read_ = false;
    flags_ = -1;
    return 1;
  }

  int NextFrame() override { return 1; }
  int PreFrame() override { return 0; }
  int GetDuration() override { return length; }
  int GetCurTime() override { return 0; }

  int ReadFrame(IRawAudioFrame** audio, IRawVideoFrame** video, int* flags, DesireType) override {
    if (audio) *audio = nullptr;
    if (video) *video = nullptr;
    return Guard(0, [&] {
      // The flags are given even when no frame follows. The first read after Seek reports -1; from
      // then on the low 16 bits are clear, which makes -65536.
      if (flags) *flags = flags_;
      if (read_) return 0;
      *NotNull(video) = MakeFrame();
      // Set only once the frame exists, so that a failed read can be tried again.
      read_ = true;
      flags_ &= ~0xFFFF;
      return 1;
    });
  }

  int Eof() override { return read_; }
  void Free() override { delete this; }

  void HasAV(bool* video, bool* audio) override {
    if (video) *video = true;
    if (audio) *audio = false;
  }

 private:
  IRawVideoFrame* MakeFrame() {
    // frame_ keeps the frame that the caller is given, and the next read replaces it.
    frame_.reset(CRawVideoFrame::Allocate(pfBGRA, static_cast<unsigned>(image_.width()),
                                          static_cast<unsigned>(image_.height())));
    const CRawVideoFrame::FrameBuffer& plane = frame_->GetBuffer(0);
    // Rows are copied one by one, as the image and the frame may pad them differently.
    for (int y = 0; y < image_.height(); ++y)
      std::memcpy(plane.data + size_t{plane.stride} * y, image_.constScanLine(y), plane.rowBytes);
    frame_->SetDuration(length);
    return frame_.get();
  }

  static QImage GetClearPixel() {
    QImage image(1, 1, QImage::Format_ARGB32);
    image.fill(Qt::transparent);
    return image;
  }

  std::string snippet_;
  QImage image_ = GetClearPixel();
  Owned<CRawVideoFrame> frame_;
  bool read_ = false;
  int flags_ = -1;
};

// Opens nothing: the text comes through the source.
class CTextImporter final : public IAVImporter {
 public:
  const ImporterInfo* GetImporterInfo() override {
    static const ImporterInfo info{sizeof(ImporterInfo), "SimpleHTMLTextImporter", 0, 0, 0};
    return &info;
  }

  void* GetInterface(const char*) override { return nullptr; }
  bool Open(const char*) override { return true; }
  bool OpenFromStream(KavroBased::IKavroStream*) override { return true; }
  unsigned GetMovieCount() override { return 1; }

  const MovieInfo* GetMovieInfo(unsigned movie) override {
    return Guard<const MovieInfo*>(nullptr, [&] {
      if (movie != 0) Throw(e_BadIndex, "Bad movie index");
      return &movie_;
    });
  }

  bool SupportMultipleSource() override { return true; }

  IAVSource* CreateRawSource(unsigned, int, int) override {
    return Guard<IAVSource*>(nullptr, [] { return new CTextSource; });
  }

  IAVCompressedSource* CreateCompressedSource(unsigned, unsigned, const int*) override {
    // The return type must be written out, because a lambda that only throws would return void.
    return Guard<IAVCompressedSource*>(
        nullptr, []() -> IAVCompressedSource* { Throw(e_NotOffered, "A text has no packets"); });
  }

  IAVSource2* CreateRawSource2(unsigned movie, SMItemInfo* items, unsigned count) override {
    return Guard<IAVSource2*>(nullptr, [&] { return MakeMultiSource(this, movie, items, count); });
  }

  void Close() override {}
  void Free() override { delete this; }

 private:
  // movie_ points to stream_, and callers get a pointer to movie_, so both are valid only while
  // the importer lives. The duration here is in seconds: 30000 / 1000.0 = 30.
  StreamInfo stream_{.type = stVideo, .id = 0, .codec = "text", .duration = length / 1000.0};
  MovieInfo movie_{0, 1, &stream_, "text"};
};

const Offer<IAVImporter> offer("SimpleHTMLTextImporter",
                               [](IAVManager*) -> IAVImporter* { return new CTextImporter; });

}  // namespace

}  // namespace AVBased
