#pragma once

#include <QObject>
#include <deque>
#include <functional>

#include "ProjectData/CItemFile.h"
#include "ProjectData/ItemInterfaces.h"
#include "platform/ButtonLinks.h"
#include "platform/IDVDCreator.h"
#include "platform/IProfile.h"

class CRZMenuButton;
class CRZMenuContentNode;
class CRZMenuItem;
class CRZMenuMgr;
class CRZSourceData;
class CRZTitleItem;

enum MenuMode { e_WithoutMenus = 0, e_TitleMenus = 1, e_TitleAndChapterMenus = 2 };
enum PlayBackMode { e_PlaySingleTitle = 0, e_PlayAllTitles = 1, e_LoopAllTitles = 2, e_LoopSingleTitle = 3 };
enum OptimizeMode { e_PlaySingleChapterAtOnce = 0, e_NeverOptimize = 1 };
enum FPCNavMode { e_StartWithMenu = 0, e_StartWithFirstTitle = 1 };
enum RZDVDOutputStandard { e_PAL = 0, e_NTSC = 1 };
enum DVDCreateType {
  e_CreateFolder = 0,
  e_CreateISO = 1,
  e_CreateISOAndFolder = 2,  // also when nothing is chosen
  e_CreateDisc = 3,
  e_CreateDiscAndISO = 4,
  e_CreateDiscAndFolder = 5,
  e_CreateAll = 6,
};

MenuMode MenuModeOf(const CRZMenuMgr& menus);  // as its switches stand

// What the user wants on the disc and where it shall go, and the hand-over of all that, with the titles and
// their menu, to the disc creator. Most choices outlive the program.
class CRZOutputMgr : public QObject {
  Q_OBJECT

 public:
  explicit CRZOutputMgr(QObject* parent = nullptr);
  ~CRZOutputMgr() override;

  // Once, before anything is handed over. Nothing is owned.
  void SetAVManager(AVBased::IAVManager* manager) { m_manager = manager; }
  void SetSourceData(CRZSourceData* data) { m_data = data; }
  void SetMenuMgr(CRZMenuMgr* menus);
  void SetDiskProjectInterface(AVBased::IDiscProject* project) { m_project = project; }
  void SetNTSCProfile(IProfile* profile) { m_ntscProfile = profile; }
  void SetPALProfile(IProfile* profile) { m_palProfile = profile; }

  QString GetOutputPath() const { return m_outputPath; }  // a folder
  void SetOutputPath(QString path) { m_outputPath = path; }
  bool GetEnableISO() const { return m_iso; }
  void SetEnableISO(bool on) { m_iso = on; }
  bool GetEnableDVDFloder() const { return m_folder; }
  void SetEnableDVDFloder(bool on) { m_folder = on; }
  bool GetEnableDisc() const { return m_disc; }
  void SetEnableDisc(bool on) { m_disc = on; }
  DVDCreateType GetDVDCreateType() const;  // follows from these three
  void SetDVDLable(QString label) { m_label = label; }
  QString GetCDRomPath() const { return m_burner; }  // the chosen burner
  void SetCDRomPath(QString path) { m_burner = path; }
  void SetBurnSpeed(int speed) { m_burnSpeed = speed; }

  MenuMode GetMenuMode() const { return m_menuMode; }
  void SetMenuMode(MenuMode mode) { m_menuMode = mode; }
  PlayBackMode GetPlayBackMode() const { return m_playback; }
  void SetPlayBackMode(PlayBackMode mode) { m_playback = mode; }
  OptimizeMode GetOptimizeMode() const { return m_optimize; }
  void SetOptimizeMode(OptimizeMode mode) { m_optimize = mode; }
  FPCNavMode GetFirstNavMode() const { return m_firstPlay; }
  void SetFirstNavMode(FPCNavMode mode) { m_firstPlay = mode; }

  RZDVDOutputStandard GetDVDOutputStandard() const { return m_standard; }
  void SetDVDOutputStandard(RZDVDOutputStandard standard) { m_standard = standard; }
  DVDFrameRatio GetDVDOuputFrameRatio() const { return m_ratio; }  // follows the menu's
  void SetDVDOuputFrameRatio(DVDFrameRatio ratio) { m_ratio = ratio; }
  int GetAudioChannels() const { return m_channels; }  // 1, 2 or 6
  void SetAudioChannel(int channels) { m_channels = channels; }
  int GetOutputBitRate() const { return m_bitRate; }  // kbit/s, picture and sound
  void SetOutputBitRate(int rate) { m_bitRate = rate; }
  void SetMaxRunningTask(int count) { m_tasks = count; }
  void SetCoreCPUCount(int count) { m_cores = count; }

  void LoadOutputVarInfo();
  void SaveOutputVarInfo() const;

  // Where the buttons of a menu page lie on the disc, in the order that they have there.
  std::vector<ButtonPlace> GetButtonPlaces(const CRZMenuItem& page) const;
  // And how much of each a player marks, in page units.
  std::vector<QRect> GetMarkedPlaces(const CRZMenuItem& page) const;

  // Writes the disc project, and all that it names, as everything is now. Throws a reason for the user; then
  // there is no project file, not even an older one.
  void UpdateOutputInfo();
  QString GetOutputConfigFilePath() const { return m_projectFile.Path(); }  // the disc project
  QString GetProfilePath() const { return m_profileFile.Path(); }           // its encoding values

 public slots:
  void slot_DVDRatioChanged(DVDFrameRatio ratio) { m_ratio = ratio; }

 private:
  struct ButtonAction;
  using ActionOf = std::function<ButtonAction(const CRZMenuButton&)>;

  int DiscLines() const { return m_standard == e_PAL ? 576 : 480; }
  void CheckLimits() const;
  void CheckFilms() const;
  void updateProfileInfo();
  void fillTitilesPGCInfo(AVBased::ISetDiscProject* project);
  void fillTitilePGCInfo(AVBased::ISetDiscTitle* disc, CRZTitleItem* title);
  QString buildOutputQvlFile(const QString& timeline);
  void clearOutputQvlFiles() { m_timelines.clear(); }

  // OutputMenus.cpp: the menu pages.
  void fillMainMenuInfo(AVBased::ISetDiscMenu* menus);
  void fillTitleMenuPGCInfo(CRZMenuItem* page, AVBased::ISetDiscMenu* menus, int index);
  void fillChapterMenusPGCInfo(CRZMenuContentNode* node, AVBased::ISetDiscTitle* disc);
  void fillInstructionMenuInfo(AVBased::ISetDiscMenu* menus);
  void FillPage(CRZMenuItem* page, AVBased::ISetDiscMenu* menus, const ActionOf& actionOf);
  int DiscNumber(const CRZTitleItem* title) const;

  AVBased::IAVManager* m_manager = nullptr;
  CRZSourceData* m_data = nullptr;
  CRZMenuMgr* m_menus = nullptr;
  AVBased::IDiscProject* m_project = nullptr;
  IProfile *m_ntscProfile = nullptr, *m_palProfile = nullptr;

  QString m_outputPath, m_label, m_burner;
  bool m_iso = true, m_folder = true, m_disc = true;
  MenuMode m_menuMode = e_WithoutMenus;
  PlayBackMode m_playback = e_PlaySingleTitle;
  OptimizeMode m_optimize = e_PlaySingleChapterAtOnce;
  FPCNavMode m_firstPlay = e_StartWithMenu;
  RZDVDOutputStandard m_standard = e_PAL;
  DVDFrameRatio m_ratio = e_Ratio4x3;
  int m_channels = 2, m_bitRate = 0, m_tasks = 1, m_cores, m_burnSpeed = 2;

  CItemFile m_projectFile{".xml"}, m_profileFile{".xml"};
  std::deque<CItemFile> m_timelines;  // of the last disc project
};
