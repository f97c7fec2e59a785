#include <algorithm>

#include "KavroBased/service/Guard.h"
#include "media/Codecs.h"
#include "media/import/FFSource.h"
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
      movie_ = {0, static_cast<unsigned>(streams_.size()), streams_.data(), film_->format};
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
      return MakeFFSource(film_, video, audio, threads_, manager_);
    });
  }

  IAVCompressedSource* CreateCompressedSource(unsigned, unsigned, const int*) override {
    return Guard<IAVCompressedSource*>(nullptr, []() -> IAVCompressedSource* {
      Throw(e_NotOffered, "Packets can't be read undecoded yet");
    });
  }

  IAVSource2* CreateRawSource2(unsigned, SMItemInfo*, unsigned) override {
    return Guard<IAVSource2*>(
        nullptr, []() -> IAVSource2* { Throw(e_NotOffered, "Several streams can't be read at once yet"); });
  }

  void Close() override {
    film_.reset();
    streams_.clear();
    movie_ = {};
  }

  void Free() override { delete this; }

  const char* GetText(const char* key) override {
    const std::string_view asked = key ? key : "";
    const bool yes = film_ && ((asked == "is_interlace" && film_->interlaced) ||
                               (asked == "is_scrambled" && film_->scrambled));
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

  IAVManager* manager_;
  std::shared_ptr<const FilmInfo> film_;
  std::vector<StreamInfo> streams_;  // the caller's view of the film's
  MovieInfo movie_;
  bool threads_ = true;
};

}  // namespace

}  // namespace AVBased

AVBased::IAVImporter* CreateFilmImporter(AVBased::IAVManager* manager) {
  return new AVBased::CFFImporter(manager);
}
