#include <algorithm>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/MultiSource.h"
#include "media/Codecs.h"
#include "media/import/FFSource.h"
#include "media/import/PacketSource.h"
#include "platform/IAVManager.h"

namespace AVBased {

namespace {

class CFFImporter final : public IAVImporter, public IMovieInfoExt, public IAVSourcePropertySet {
 public:
  explicit CFFImporter(IAVManager* manager) : manager_(manager) {}

  const ImporterInfo* GetImporterInfo() override {
    static const ImporterInfo info{sizeof(ImporterInfo), "FFImporter", 0, 0, 0};
    return &info;
  }

  void* GetInterface(const char* name) override {
    const std::string_view asked = name ? name : "";
    if (asked == "IMovieInfoExt") return static_cast<IMovieInfoExt*>(this);
    if (asked == "IAVSourceSetProperty") return static_cast<IAVSourcePropertySet*>(this);
    return nullptr;
  }

  bool Open(const char* path) override {
    Close();
    return Guard(false, [&] {
      film_ = ProbeFilm(NotNull(path));
      streams_ = film_->streams;
      streams_.insert(streams_.end(), film_->subtitles.begin(), film_->subtitles.end());
      for (const Chapter& chapter : film_->chapters)
        chapters_.push_back({chapter.start, chapter.end, chapter.name.c_str()});
      movie_ = {0,
                static_cast<unsigned>(streams_.size()),
                streams_.data(),
                film_->format,
                static_cast<unsigned>(chapters_.size()),
                chapters_.data()};
      return true;
    });
  }

  bool OpenFromStream(KavroBased::IKavroStream*) override {
    return Guard(false, []() -> bool { Throw(e_NotOffered, "Films are only read from files"); });
  }

  unsigned GetMovieCount() override { return film_ ? 1 : 0; }

  const MovieInfo* GetMovieInfo(unsigned movie) override {
    return Guard<const MovieInfo*>(nullptr, [&] {
      CheckMovie(movie);
      return &movie_;
    });
  }

  bool SupportMultipleSource() override { return true; }

  IAVSource* CreateRawSource(unsigned movie, int video, int audio) override {
    return Guard<IAVSource*>(nullptr, [&] {
      CheckMovie(movie);
      TellManager();
      return MakeFFSource(film_, video, audio, threads_);
    });
  }

  IAVCompressedSource* CreateCompressedSource(unsigned movie, unsigned count, const int* ids) override {
    return Guard<IAVCompressedSource*>(nullptr, [&] {
      CheckMovie(movie);
      TellManager();
      return MakePacketSource(film_, {NotNull(ids), ids + count});
    });
  }

  IAVSource2* CreateRawSource2(unsigned movie, SMItemInfo* items, unsigned count) override {
    return Guard<IAVSource2*>(nullptr, [&] {
      std::vector<int> read;
      for (unsigned i = 0; items && i < count; ++i) read.push_back(items[i].id);
      return MakeMultiSource(this, movie, items, count,
                             [film = film_, read](int reached) { CheckComplete(*film, read, reached); });
    });
  }

  void Close() override {
    film_.reset();
    streams_.clear();
    chapters_.clear();
    movie_ = {};
  }

  void Free() override { delete this; }

  const char* GetText(const char* key) override {
    const std::string_view asked = key ? key : "";
    const bool yes = film_ && ((asked == "is_interlace" && film_->interlaced) ||
                               (asked == "is_scrambled" && film_->scrambled) ||
                               (asked == "is_incomplete" && film_->cutOff) ||
                               (asked == "has_unknown_pictures" && film_->unknownPictures) ||
                               (asked == "has_unknown_sound" && film_->unknownSound));
    return yes ? "1" : nullptr;
  }

  int SetProperty(T_AVSourcePropertyID id, int value) override {
    if (id != spMultiThreadedDecoding) return 0;
    threads_ = value != 0;
    return 1;
  }

 private:
  void CheckMovie(unsigned movie) const {
    if (!film_ || movie != 0) Throw(e_BadIndex, "Bad movie index");
  }

  void TellManager() const {
    if (film_->scrambled) manager_->SetProperty("drmErrorCode", (film_->path + " is copy-protected").c_str());
    if (film_->timecode.empty()) return;
    manager_->SetProperty("MXFTimecode", film_->timecode.c_str());
    manager_->SetProperty("MXFOrigFramerate", film_->timecodeRate.c_str());
  }

  IAVManager* manager_;
  std::shared_ptr<const FilmInfo> film_;
  std::vector<StreamInfo> streams_;  // the caller's view of the film's
  std::vector<MovieChapter> chapters_;
  MovieInfo movie_;
  bool threads_ = true;
};

}  // namespace

}  // namespace AVBased

AVBased::IAVImporter* CreateFilmImporter(AVBased::IAVManager* manager) {
  return new AVBased::CFFImporter(manager);
}
