/*
 * Keeps what the user chose for a DVD and turns it, with the titles and menus, into a disc project
 * file, an encoding profile and a timeline for each title. The stored choices are read on
 * construction and written back on destruction. UpdateOutputInfo and GetDiscFingerprint both go
 * through FillProject, which checks the titles, writes the timelines and the profile and fills the
 * shared project from scratch; each then adds its own settings and saves. The pointers passed to
 * the setters have to be in place before either is called. Failed checks and saves throw.
 */
#include "ProjectMgr/CRZOutputMgr.h"

#include <algorithm>
#include <cstdlib>

#include "Components/StoredChoices.h"
#include "KavroBased/System.h"
#include "KavroBased/service/Guard.h"
#include "ProjectData/CRZSourceData.h"
#include "ProjectData/CTimelineWriter.h"
#include "ProjectData/menu/CRZMenuItem.h"
#include "ProjectMgr/CRZMenuMgr.h"
#include "ProjectMgr/DiscFingerprint.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "QtBased/DevUtils/Paths.h"
#include "avsrcutils/CSourceURL.h"

using AVBased::ISetDiscProject;
using AVBased::ISetDiscTitle;

CRZOutputMgr::CRZOutputMgr(QObject* parent) : QObject(parent), m_cores(KavroBased::get_cpu_count()) {
  LoadOutputVarInfo();
}

CRZOutputMgr::~CRZOutputMgr() { SaveOutputVarInfo(); }

MenuMode MenuModeOf(const CRZMenuMgr& menus) {
  // Without a menu the chapter switch doesn't count, even if it is still on.
  if (menus.NoMenu()) return e_WithoutMenus;
  return menus.GetEnableChapterMenu() ? e_TitleAndChapterMenus : e_TitleMenus;
}

void CRZOutputMgr::SetMenuMgr(CRZMenuMgr* menus) {
  m_menus = menus;
  // From here on the ratio follows the signal; one that the menus already have isn't fetched until
  // FillProject asks for it.
  connect(menus, &CRZMenuMgr::signal_DVDRatioChanged, this, &CRZOutputMgr::slot_DVDRatioChanged);
}

DVDCreateType CRZOutputMgr::GetDVDCreateType() const {
  // Without a disc, equal switches mean both or neither, so three switches that are off give 2,
  // just as ISO and folder together do.
  if (!m_disc) return m_iso == m_folder ? e_CreateISOAndFolder : m_iso ? e_CreateISO : e_CreateFolder;
  if (m_iso) return m_folder ? e_CreateAll : e_CreateDiscAndISO;
  return m_folder ? e_CreateDiscAndFolder : e_CreateDisc;
}

// ---- Settings

void CRZOutputMgr::LoadOutputVarInfo() {
  auto* settings = CAppVariableInfo::GetInstance();
  const auto outputPath = [&] { return settings->GetInfoValue(VARIABLE_INFO_OUTPUTPATH).toString(); };
  // A stored folder that can't be written to is given up in the settings as well, and the value
  // read after the reset is taken without a second test.
  Guard([&] {
    m_outputPath = outputPath();
    if (is_dir_can_write(m_outputPath.toUtf8())) return;
    settings->Reset(VARIABLE_INFO_OUTPUTPATH);
    m_outputPath = outputPath();
  });
  m_bitRate = ReadNumber(STR_APPVARINFO_DVD_OUTPUT_QUALITY, 2000, 9000,
                         settings->GetInfoDefaultValue(STR_APPVARINFO_DVD_OUTPUT_QUALITY).toInt());
  const auto isOn = [&](const char* key) { return settings->GetInfoValue(key, true).toBool(); };
  m_disc = isOn(STR_APPVARINFO_OUTPUT_ENABLE_DISC);
  m_iso = isOn(STR_APPVARINFO_OUTPUT_ENABLE_ISO);
  m_folder = isOn(STR_APPVARINFO_OUTPUT_ENABLE_DVDFLODER);
  // decltype gives a reference type here, which must be stripped before the cast. The bound is the
  // last enumerator for m_standard, m_firstPlay, m_playback and m_optimize; when one of these
  // enums grows, its call below has to change.
  const auto read = [](auto& choice, const char* key, int highest) {
    choice = static_cast<std::remove_reference_t<decltype(choice)>>(ReadNumber(key, 0, highest, 0));
  };
  read(m_standard, STR_APPVARINFO_OUTPUT_DVD_STANDARD, e_NTSC);
  m_channels = ReadOneOf(STR_APPVARINFO_OUTPUT_AUDIO_CHANNELS, {1, 2, 6}, 2);
  settings->GetInfoValue(STR_VARIABLECONFG_NAME_DVD_FRAME_RATIO);  // a first start takes the menus' default
  read(m_ratio, STR_VARIABLECONFG_NAME_DVD_FRAME_RATIO, e_Ratio16x9);
  read(m_firstPlay, STR_APPVARINFO_DVD_START_PLAY_POS, e_StartWithFirstTitle);
  read(m_playback, STR_APPVARINFO_DVD_PLAYBACK_MODE, e_LoopSingleTitle);
  read(m_optimize, STR_APPVARINFO_DVD_OPTIMIZE_MODE, e_NeverOptimize);
}

void CRZOutputMgr::SaveOutputVarInfo() const {
  auto* settings = CAppVariableInfo::GetInstance();
  // Enums are written as plain numbers, the form in which LoadOutputVarInfo reads them. The ratio
  // is read there but not written here; menu mode, label, burner, burn speed and the task and core
  // counts aren't stored here either.
  settings->SetInfoValue(STR_APPVARINFO_DVD_OUTPUT_QUALITY, m_bitRate);
  settings->SetInfoValue(VARIABLE_INFO_OUTPUTPATH, m_outputPath);
  settings->SetInfoValue(STR_APPVARINFO_OUTPUT_ENABLE_DISC, m_disc);
  settings->SetInfoValue(STR_APPVARINFO_OUTPUT_ENABLE_ISO, m_iso);
  settings->SetInfoValue(STR_APPVARINFO_OUTPUT_ENABLE_DVDFLODER, m_folder);
  settings->SetInfoValue(STR_APPVARINFO_OUTPUT_DVD_STANDARD, static_cast<int>(m_standard));
  settings->SetInfoValue(STR_APPVARINFO_OUTPUT_AUDIO_CHANNELS, m_channels);
  settings->SetInfoValue(STR_APPVARINFO_DVD_START_PLAY_POS, static_cast<int>(m_firstPlay));
  settings->SetInfoValue(STR_APPVARINFO_DVD_PLAYBACK_MODE, static_cast<int>(m_playback));
  settings->SetInfoValue(STR_APPVARINFO_DVD_OPTIMIZE_MODE, static_cast<int>(m_optimize));
}

// ---- The hand-over. Titles, pages and buttons are numbered as they are added, and buttons name those
// numbers: the order below is fixed.

void CRZOutputMgr::UpdateOutputInfo() {
  // Removal comes first because FillProject, the checks and the saving can each throw.
  m_projectFile.Remove();
  m_profileFile.Remove();
  FillProject();
  // Follows FillProject, which resets the project. The toUtf8() buffers end with this statement,
  // so SetSettings has to be done with them by then.
  m_project->GetProjectSetter()->GetSettings()->SetSettings(
      m_menuMode, GetDVDCreateType(), m_playback, m_optimize, m_tasks, m_cores, m_burnSpeed,
      m_outputPath.toUtf8(), GetProfilePath().toUtf8(), m_label.toUtf8(), m_burner.toUtf8());
  if (const QString missing = m_project->GetMissingFile(); !missing.isEmpty())
    Throw(e_FileOperation, tr("The file %1 is missing.", "文件 %1 不存在。").arg(missing).toStdString());
  // Comes after the search for missing files, so a film reported as missing isn't reported as
  // changed.
  CheckFilms();
  if (!m_project->SaveProjectFile(GetOutputConfigFilePath().toUtf8()))
    ThrowPending("The disc project can't be saved");
}

QByteArray CRZOutputMgr::GetDiscFingerprint() {
  FillProject();
  // Fixed values stand for the create type, tasks, cores, burn speed, output path, label and
  // burner, so changing one of these keeps the fingerprint. The project goes to a file of its own,
  // but FillProject has made the timelines and the profile anew.
  m_project->GetProjectSetter()->GetSettings()->SetSettings(m_menuMode, 0, m_playback, m_optimize, 0, 0, 0,
                                                            "", GetProfilePath().toUtf8(), "", "");
  const CItemFile file(".xml");
  if (!m_project->SaveProjectFile(file.Path().toUtf8())) ThrowPending("The disc project can't be saved");
  return DiscFingerprint(file.Path());
}

void CRZOutputMgr::FillProject() {
  clearOutputQvlFiles();
  // Fetched before the timelines and the profile are written, since both depend on it.
  m_ratio = NotNull(m_menus)->GetDVDFrameRatio();
  CheckLimits();
  if (!m_data->WriteTitlesForDisc(m_ratio)) ThrowPending("The timeline of a title can't be written");
  updateProfileInfo();

  ISetDiscProject* project = NotNull(m_project)->GetProjectSetter();
  project->Reset();
  AVBased::ISetDiscVMG* main = project->GetVMG();
  if (m_menuMode == e_WithoutMenus) {
    fillTitilesPGCInfo(project);
  } else {
    AVBased::ISetDiscMenu* menus = main->GetMenuDomain();
    // The main page goes in first, then the title pages with their titles, each title followed by
    // its chapter pages, and the remark page last. With two title pages of 2 and 1 titles, the
    // second page's title is the third on the disc.
    fillMainMenuInfo(menus);
    int index = 0;
    for (CRZMenuItem* page : m_menus->GetTitleMenus()) {
      fillTitleMenuPGCInfo(page, menus, index++);
      for (int i = 0; i < page->GetContentNodeCount(); ++i) {
        CRZMenuContentNode* node = page->GetContentNode(i);
        ISetDiscTitle* title = project->AddTitle();
        fillTitilePGCInfo(title, m_data->GetTitleItemByName(node->GetContentName()));
        if (m_menuMode == e_TitleAndChapterMenus) fillChapterMenusPGCInfo(node, title);
      }
    }
    if (m_menus->GetInstructionMenu()) fillInstructionMenuInfo(menus);
  }
  main->SetFirstPlayNavMode(m_firstPlay);
}

void CRZOutputMgr::CheckLimits() const {
  std::vector<CRZTitleItem*> titles;
  // Titles without content are passed over, but at least one must have some; a title with content
  // that lasts 0 ms is refused.
  NotNull(m_data)->GetNoEmptyTitles(titles);
  if (titles.empty())
    Throw(e_BadParameter,
          tr("There is no title with a film or a picture.", "没有包含视频或图片的标题。").toStdString());
  for (const CRZTitleItem* title : titles)
    if (title->GetDuration().ToMillisecond() == 0)
      Throw(e_BadParameter,
            tr("Everything in the title \"%1\" has been trimmed away.", "标题“%1”的内容已被全部剪掉。")
                .arg(title->Name())
                .toStdString());
  if (titles.size() > AVBased::mostDiscTitles)
    Throw(e_BadParameter, tr("A DVD holds at most %1 titles, and this project has %2.",
                             "一张 DVD 最多包含 %1 个标题，而本项目有 %2 个。")
                              .arg(AVBased::mostDiscTitles)
                              .arg(titles.size())
                              .toStdString());
}

// Cuts, chapters and the places of texts were made for the film that was imported.
void CRZOutputMgr::CheckFilms() const {
  // Items that aren't films give null in the cast and are skipped; the first changed film ends the
  // search.
  for (const CRZTitleItem* title : m_data->GetTitleItems())
    for (IRZSourceItem* child : title->getChildItems())
      if (const auto* film = dynamic_cast<CRZVideoItem*>(child); film && !film->IsFileTheSame())
        Throw(e_FileOperation,
              tr("The file %1 has changed. Please remove it from its title and import it again.",
                 "文件 %1 已更改，请将其从标题中删除后重新导入。")
                  .arg(film->GetSrcFileFullPath())
                  .toStdString());
}

namespace {

// kbit/s for the sound: what the profile has for so many channels, raised with the quality of the disc.
int AudioBitRate(const QStringList& rates, int channels, int total) {
  // The entries are in bit/s, for 1, 2 and 6 channels in that order. A list too short for the
  // entry gives the fixed value instead, and another channel count stays at 96.
  int rate = 96;
  const auto read = [&](int entry, int otherwise) {
    rate = entry < rates.size() ? rates[entry].toInt() / 1000 : otherwise;
  };
  if (channels == 1) read(0, 128);
  if (channels == 2) read(1, 192);
  if (channels == 6) read(2, 256);
  // One step of 15 % for each full 1000 kbit/s above 2000: a total of 6000 makes 4 steps, so 192
  // becomes 192 * 1.6, cut to 307. A total outside 2000 to 9999 raises nothing.
  const int steps = total >= 2000 && total <= 9999 ? total / 1000 - 2 : 0;
  rate = static_cast<int>(rate * (1 + steps * 0.15));

  int nearest = 96;
  // Takes the nearest offered rate, the higher one on a tie: 307 gives 320, and 224, as far from
  // 192 as from 256, gives 256.
  for (const int offered : {128, 192, 256, 320})
    if (std::abs(offered - rate) <= std::abs(nearest - rate)) nearest = offered;
  return nearest;
}

}  // namespace

void CRZOutputMgr::updateProfileInfo() {
  IProfile* shipped = m_standard == e_PAL ? m_palProfile : m_ntscProfile;
  // A clone is changed and saved, so the shipped profile keeps its own values for the next call.
  const Owned<IProfile> profile(NotNull(shipped)->Clone());
  IAudioParam* audio = profile ? profile->GetAudioParam() : nullptr;
  IVideoParam* video = profile ? profile->GetVideoParam() : nullptr;
  if (!audio || !video)
    Throw(e_FileOperation, tr("The output profiles are missing. Please install the program again.",
                              "缺少输出配置文件，请重新安装程序。")
                               .toStdString());
  IOption* rates = profile->GetOption("AudioBitrate");
  const int sound = AudioBitRate(rates ? QString::fromUtf8(rates->GetValue()).split(',') : QStringList(),
                                 m_channels, m_bitRate);
  audio->SetChannels(m_channels);
  // The sound is set in bit/s and the picture in kbit/s, both out of one total: 6000 with a sound
  // of 320 gives 320000 here and 5680 for the picture.
  audio->SetBitRate(sound * 1000);
  video->SetAspect(m_ratio == e_Ratio16x9 ? "16:9" : "4:3");
  video->SetBitRate(m_bitRate - sound);
  if (!profile->Save(GetProfilePath().toUtf8())) ThrowPending("The output profile can't be saved");
}

void CRZOutputMgr::fillTitilesPGCInfo(ISetDiscProject* project) {
  std::vector<CRZTitleItem*> titles;
  m_data->GetNoEmptyTitles(titles);
  for (CRZTitleItem* title : titles) fillTitilePGCInfo(project->AddTitle(), title);
}

void CRZOutputMgr::fillTitilePGCInfo(ISetDiscTitle* disc, CRZTitleItem* title) {
  // NotNull is needed because the title may come from a search by name. Chapter points go over
  // unchanged, as the new timeline plays the title's own from its start.
  disc->GetTitlePGC()->SetQvlFile(buildOutputQvlFile(NotNull(title)->GetQvlFilePath()).toUtf8());
  for (const CRZChapterItem* chapter : title->GetChapters())
    disc->GetTitlePGC()->AddChapter(chapter->GetStartPoint().ToMillisecond());
}

// Plays the whole of a timeline at the rate of the disc.
QString CRZOutputMgr::buildOutputQvlFile(const QString& timeline) {
  AVBased::CSourceURL url(timeline.toStdString());
  url.SetParam("acuracy_seek", "1");
  // item.source is a bare pointer into this string, so the string must be a variable that lives on
  // past AddItem.
  const std::string source = url.GetURL();
  AVBased::SEItemInfo item;
  item.source = source.c_str();
  item.source_importer = "Tesselin";
  CTimelineWriter writer(m_manager);
  writer.AddItem(item);
  writer->SetFrameRate(m_standard == e_PAL ? 25.0 : 29.97);
  // m_timelines holds the file until the next FillProject, since the project names it. A deque
  // doesn't move its elements when it grows at the end.
  const QString& path = m_timelines.emplace_back(".qvl").Path();
  writer.Save(path);
  return path;
}
