#include <QImage>
#include <QPainter>

#include "Bench.h"
#include "KavroBased/System.h"
#include "KavroBased/service/Exception.h"
#include "platform/IAVConverter.h"
#include "platform/IAVManager.h"
#include "platform/IDVDCreator.h"
#include "platform/IProfile.h"
#include "platform/ISimpleEditTimeLine.h"
#include "platform/Owned.h"

using namespace AVBased;

namespace {

[[noreturn]] void Fail() {
  std::fprintf(stderr, "failed: %s\n", GetKavroException()->GetExceptionMsg());
  std::exit(1);
}

// A PAL disc of the films with two menu pages, on which they play in small, as folder and ISO image.
class CBenchDisc {
 public:
  CBenchDisc(IAVManager* manager, const std::string& film, int titles)
      : manager_(manager), films_(titles, film) {}

  void Make() {
    Owned<IDVDCreator> creator(static_cast<IDVDCreator*>(manager_->CreateComponent("IDVDCreator")));
    auto* project = static_cast<IDiscProject*>(creator->GetInterface("DiscCreatorProject"));
    ISetDiscProject* setter = project->GetProjectSetter();
    const Owned<IProfile> profile(CreateProfile());
    profile->Load(PROGRAM_DIR "/Profile/PAL.xml");
    profile->GetVideoParam()->SetBitRate(6000);  // as ffmpeg's target
    profile->Save((folder_ / "profile.xml").c_str());
    setter->GetSettings()->SetSettings(2, 2, 0, 0, 1, 0, 0, (folder_ / "ours").c_str(),
                                       (folder_ / "profile.xml").c_str(), "Bench", "");
    AddPage(setter->GetVMG()->GetMenuDomain(), {films_[0]});
    AddPage(setter->GetVMG()->GetMenuDomain(), films_);
    for (const std::string& film : films_)
      setter->AddTitle()->GetTitlePGC()->SetQvlFile(Timeline(film, toTheEnd, {}).c_str());
    const std::string file = folder_ / "project.xml";
    if (!project->SaveProjectFile(file.c_str()) || !creator->Load(file.c_str()) || !creator->Start()) Fail();
    while (creator->GetStatus()->state == tsRunning) KavroBased::KavroBased_Sleep(50);
    if (creator->GetStatus()->state != tsFinished) Fail();
    KavroBased::delete_dir((folder_ / "ours").c_str());
  }

  // The same films, without menus.
  void MakePlainly() {
    const std::string disc = folder_ / "theirs", film = folder_ / "theirs.mpg";
    for (const std::string& source : films_) {
      Run("ffmpeg -v error -y -i " + source + " -target pal-dvd " + film);
      Run("VIDEO_FORMAT=PAL dvdauthor -o " + disc + " -t " + film + " 2>/dev/null");
    }
    Run("VIDEO_FORMAT=PAL dvdauthor -o " + disc + " -T 2>/dev/null");
    Run("genisoimage -quiet -dvd-video -o " + disc + ".iso " + disc + " 2>/dev/null");
    KavroBased::delete_dir(disc.c_str());
    KavroBased::file_delete(disc + ".iso");
  }

 private:
  std::string Timeline(const std::string& source, unsigned ms, const std::vector<std::string>& small) {
    const Owned<IAVImporter> importer(manager_->CreateImporterByName("Tesselin"));
    if (!importer) Fail();
    auto* timeline = static_cast<ISimpleEditTimeLine*>(importer->GetInterface(ISimpleEditTimeLineName));
    const char* kind = source.ends_with(".png") ? "ImageImporter" : "";
    if (timeline->InsertItem(0, source.c_str(), kind, 0, ms, 0, 0) < 0) Fail();
    for (size_t i = 0; i < small.size(); ++i) {
      tagClipInfo place;
      place.x = static_cast<int16_t>(40 + 170 * i);
      place.y = 200;
      place.width = 160;
      place.height = 90;
      place.loop = place.zIndex = 1;
      timeline->InsertItemWaterMark(0, 0, small[i].c_str(), "", &place);
    }
    timeline->SetFrameRate(25);
    const std::string path = folder_ / (std::to_string(++files_) + ".qvl");
    if (!timeline->SaveToFile(path.c_str())) Fail();
    return path;
  }

  void AddPage(ISetDiscMenu* menu, const std::vector<std::string>& films) {
    const std::string back = folder_ / "back.png", frame = folder_ / "frame.png";
    QImage picture(720, 540, QImage::Format_ARGB32);
    picture.fill(QColor(40, 60, 90));
    picture.save(QString::fromStdString(back));
    ISetDiscMenuPGC* page = menu->AddMenuPGC();
    page->SetMenuVideos("", Timeline(back, 30000, films).c_str());
    picture = QImage(720, 576, QImage::Format_ARGB32);
    picture.fill(Qt::transparent);
    QPainter(&picture).fillRect(40, 320, 160, 6, Qt::yellow);
    picture.save(QString::fromStdString(frame));
    page->SetHighlightPictures("", frame.c_str(), frame.c_str(), 0, 0, -1);
    ISetDiscButton* button = page->AddButton();
    button->SetRect(40, 200, 200, 330);
    button->SetAction(0, 1, 0, 0, 1, 0);
  }

  IAVManager* const manager_;
  const std::vector<std::string> films_;
  const CBenchFolder folder_;
  int files_ = 0;
};

}  // namespace

int main() {
  IAVManager* manager = CreateAVManager(PROGRAM_DIR, nullptr);
  const CBenchFolder folder;
  const std::string minute = folder / "minute.mp4", film = folder / "film.mp4";
  MakeFilm(minute, 60);
  Run("ffmpeg -v error -stream_loop 9 -i " + minute + " -c copy " + film);
  for (const int titles : {1, 4}) {
    CBenchDisc disc(manager, film, titles);
    const std::string what = std::to_string(titles) +
                             " × 10 minutes of 1080p H.264 to a PAL disc with menus and an "
                             "ISO image, as a ratio to ffmpeg, dvdauthor and genisoimage";
    Compare(
        what.c_str(), [&] { disc.Make(); }, [&] { disc.MakePlainly(); }, 1);
  }
  manager->Release();
}
