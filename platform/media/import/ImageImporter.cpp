/*
 * Offers a picture file as a movie with one silent video stream that repeats the picture, by
 * default each 40 ms for 30 s. Open finds size and codec name and keeps the path; a CImageSource
 * made from it decodes the picture at its first ReadFrame and then gives out one CStillFrame per
 * call. The frames of a source share its image, its buffer and its id, and pixels go into the
 * buffer only when a frame is asked for them. From then on that frame has the id 0.
 */
#include <QImageReader>
#include <algorithm>
#include <atomic>
#include <cstring>
#include <mutex>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/CRawVideoFrame.h"
#include "avsrcutils/MultiSource.h"
#include "frame/FFmpegFrame.h"
#include "frame/StillPicture.h"
#include "media/Registry.h"
#include "media/import/FileBytes.h"
#include "pictures/ReadPicture.h"
#include "platform/IAVImporter.h"

namespace AVBased {

namespace {

constexpr int usualLength = 30000, usualInterval = 40;  // ms

// Copies the photo into its memory only when its pixels are asked for.
class CStillFrame final : public CRawVideoFrame, public IStillPicture {
 public:
  // isCopy: Free ends it, and of the memory it only has the layout, until it needs its own.
  CStillFrame(const QImage& image, uint64_t id, const FrameBuffer& memory, bool isCopy = false)
      : CRawVideoFrame(isCopy, pfBGRA, static_cast<unsigned>(image.width()),
                       static_cast<unsigned>(image.height()), true),
        image_(image),
        id_(id),
        isCopy_(isCopy) {
    CRawVideoFrame::GetBuffer(0) = memory;
  }

  uint8_t* GetBuffer(unsigned plane, unsigned* rowBytes, unsigned* stride, unsigned* rows) override {
    Fill();
    return CRawVideoFrame::GetBuffer(plane, rowBytes, stride, rows);
  }
  IRawVideoFrame* Clone() override {
    // Whoever got the pixels may have changed them, so a filled frame is cloned from its buffer by
    // the base class. Before that the image tells everything, and nothing needs copying.
    if (id_ == 0) return CRawVideoFrame::Clone();
    auto* copy = new CStillFrame(image_, id_, CRawVideoFrame::GetBuffer(0), true);
    CopyAttributes(this, copy);
    return copy;
  }
  bool CropRightAndBottom(unsigned right, unsigned bottom) override {
    // Must come before the crop: Fill writes the rows of the whole image, and in a copy it
    // replaces the plane, which would undo the crop.
    Fill();
    return CRawVideoFrame::CropRightAndBottom(right, bottom);
  }
  void* GetInterface(const char* name) override {
    if (std::string_view(name ? name : "") == stillPictureName) return static_cast<IStillPicture*>(this);
    return CRawVideoFrame::GetInterface(name);
  }
  uint64_t GetStillID() override { return id_; }

 private:
  void Fill() {
    // Other threads wait here until the first has copied. If the allocation throws, the flag stays
    // unset and the next call tries again.
    std::call_once(filled_, [this] {
      FrameBuffer& plane = CRawVideoFrame::GetBuffer(0);
      if (isCopy_) {
        // The plane passed in belongs to the source, which reuses it for later frames and may be
        // gone before this copy is.
        own_.reset(
            Allocate(pfBGRA, static_cast<unsigned>(image_.width()), static_cast<unsigned>(image_.height())));
        plane = own_->GetBuffer(0);
      }
      // Row by row, as Qt's rows and the plane's may be padded differently.
      for (int y = 0; y < image_.height(); ++y)
        std::memcpy(plane.data + size_t(y) * plane.stride, image_.constScanLine(y), plane.rowBytes);
      id_ = 0;
    });
  }

  const QImage image_;  // shared by all
  uint64_t id_;
  const bool isCopy_;
  Owned<CRawVideoFrame> own_;
  std::once_flag filled_;  // filters ask from several threads
};

class CImageSource final : public IAVSource, public IAVSourcePropertySet {
 public:
  explicit CImageSource(const std::string& path) : path_(path) {}

  void* GetInterface(const char* name) override {
    const std::string_view asked = name ? name : "";
    if (asked == "IKavroStream") return bytes_.Get(path_);
    return asked == "IAVSourceSetProperty" ? static_cast<IAVSourcePropertySet*>(this) : nullptr;
  }

  int Seek(unsigned ms) override {
    // Halved so that a usual interval can be added without overflow. A time past the end is
    // accepted; the next ReadFrame then reports the end.
    next_ = time_ = static_cast<int>(std::min<unsigned>(ms, std::numeric_limits<int>::max() / 2));
    started_ = ended_ = false;
    flags_ = -1;
    return 1;
  }

  int NextFrame() override { return 1; }
  int PreFrame() override { return 0; }
  int GetDuration() override { return length_; }
  int GetCurTime() override { return time_; }

  int ReadFrame(IRawAudioFrame** audio, IRawVideoFrame** video, int* flags, DesireType) override {
    if (audio) *audio = nullptr;
    if (video) *video = nullptr;
    return Guard(0, [&] {
      if (flags) *flags = flags_;
      // Also a length of 0 shows the picture once.
      if (next_ > length_ || (started_ && next_ == length_)) {
        ended_ = true;
        return 0;
      }
      *NotNull(video) = NextPicture();
      started_ = true;
      // The first picture after a start or Seek goes out with all bits set, later ones with the
      // low 16 cleared: -1 becomes -65536.
      flags_ &= ~0xFFFF;
      return 1;
    });
  }

  int Eof() override { return ended_; }
  void Free() override { delete this; }

  void HasAV(bool* video, bool* audio) override {
    if (video) *video = true;
    if (audio) *audio = false;
  }

  int SetProperty(T_AVSourcePropertyID id, int value) override {
    if (id == spPictureDuration) length_ = std::max(value, 0);
    // Never 0, since spPassed divides by it.
    if (id == spPictureInterval) interval_ = value > 0 ? value : usualInterval;
    // Only whole pictures are passed, and never the last.
    if (id == spPassed) next_ += std::max(std::min(value, length_ - 1) - next_, 0) / interval_ * interval_;
    return (id >= spDesireFromPlayer && id <= spPictureInterval) || id == spPassed;
  }

 private:
  IRawVideoFrame* NextPicture() {
    if (image_.isNull()) {
      // On little-endian machines ARGB32 lies in memory as B, G, R, A, which is what pfBGRA needs.
      QImage image = ReadPicture(QString::fromStdString(path_)).convertToFormat(QImage::Format_ARGB32);
      memory_.reset(CRawVideoFrame::Allocate(pfBGRA, static_cast<unsigned>(image.width()),
                                             static_cast<unsigned>(image.height())));
      // Set last: if the allocation throws, image_ stays null and the next call starts over.
      image_ = std::move(image);
    }
    // This ends the frame given out before; who needs it longer must clone it. The new one fills
    // the shared buffer afresh, so changes to the last picture don't carry over.
    frame_ = std::make_unique<CStillFrame>(image_, id_, memory_->GetBuffer(0));
    time_ = next_;
    next_ = std::min(time_ + interval_, std::max(length_, time_));
    frame_->SetTimeStamp(time_);
    // At least 1 ms, for a picture shown at the very end, where next_ equals time_.
    frame_->SetDuration(static_cast<unsigned>(std::max(next_ - time_, 1)));
    return frame_.get();
  }

  static inline std::atomic<uint64_t> sources_ = 0;
  // Counts from 1, which leaves 0 to mark filled frames. Two sources of the same file have
  // different ids.
  const uint64_t id_ = ++sources_;
  std::string path_;
  CFileBytes bytes_;
  QImage image_;
  Owned<CRawVideoFrame> memory_;
  std::unique_ptr<CRawVideoFrame> frame_;
  int length_ = usualLength, interval_ = usualInterval;
  int next_ = 0, time_ = 0, flags_ = -1;
  bool started_ = false, ended_ = false;
};

class CImageImporter final : public IAVImporter {
 public:
  const ImporterInfo* GetImporterInfo() override {
    static const ImporterInfo info{sizeof(ImporterInfo), "ImageImporter", 0, 0, 0};
    return &info;
  }

  void* GetInterface(const char*) override { return nullptr; }

  bool Open(const char* path) override {
    // If the rest fails, the importer is left without movies and CheckMovie refuses any index.
    Close();
    return Guard(false, [&] {
      const QString name = NotNull(path);
      QSize size = GetPictureSize(name);
      if (size.isEmpty()) size = ReadPicture(name).size();  // a format whose header tells none
      const QByteArray format = QImageReader(name).format();
      path_ = path;
      // FFmpeg's name for JPEG pictures; other formats keep Qt's name.
      codec_ = format == "jpeg" || format == "jpg" ? "mjpeg" : format.toStdString();
      stream_ = {};
      stream_.type = stVideo;
      stream_.id = 0;
      // Points into codec_, so the text holds until the next Open.
      stream_.codec = codec_.c_str();
      stream_.width = size.width();
      stream_.height = size.height();
      stream_.rateNum = 1000 / usualInterval;
      stream_.rateDen = 1;
      stream_.pixelAspect = 1 << 16 | 1;
      stream_.duration = usualLength / 1000.0;
      movie_ = {0, 1, &stream_, "image"};
      return true;
    });
  }

  bool OpenFromStream(KavroBased::IKavroStream*) override {
    return Guard(false, []() -> bool { Throw(e_NotOffered, "Pictures are only read from files"); });
  }

  unsigned GetMovieCount() override { return movie_.streamCount; }

  const MovieInfo* GetMovieInfo(unsigned movie) override {
    return Guard<const MovieInfo*>(nullptr, [&] {
      CheckMovie(movie);
      return &movie_;
    });
  }

  bool SupportMultipleSource() override { return true; }

  IAVSource* CreateRawSource(unsigned movie, int, int) override {
    return Guard<IAVSource*>(nullptr, [&] {
      CheckMovie(movie);
      // The source has its own copy of the path, so Close or another Open doesn't disturb it.
      return new CImageSource(path_);
    });
  }

  IAVCompressedSource* CreateCompressedSource(unsigned, unsigned, const int*) override {
    return Guard<IAVCompressedSource*>(
        nullptr, []() -> IAVCompressedSource* { Throw(e_NotOffered, "A picture has no packets"); });
  }

  IAVSource2* CreateRawSource2(unsigned movie, SMItemInfo* items, unsigned count) override {
    return Guard<IAVSource2*>(nullptr, [&] { return MakeMultiSource(this, movie, items, count); });
  }

  void Close() override { movie_ = {}; }
  void Free() override { delete this; }

 private:
  void CheckMovie(unsigned movie) const {
    if (movie >= movie_.streamCount) Throw(e_BadIndex, "Bad movie index");
  }

  std::string path_, codec_;
  StreamInfo stream_;
  MovieInfo movie_;
};

// The name has to match the one that ImporterFor returns for pictures.
const Offer<IAVImporter> offer("ImageImporter",
                               [](IAVManager*) -> IAVImporter* { return new CImageImporter; });

}  // namespace

}  // namespace AVBased
