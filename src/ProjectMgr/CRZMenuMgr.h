#pragma once

#include <QObject>
#include <memory>
#include <vector>

#include "ProjectData/menu/CRZMenuItem.h"
#include "ProjectData/menu/CRZMenuThumbnail.h"

class CRZMenuButton;
class CRZMenuStyleMgr;
class CRZMenuText;
class CRZMenuTextButton;
class CRZMenuThumbnail;
class CRZMenuThumbnailButton;
class CRZSourceData;
class CRZTitleItem;

// The menu of the disc: the main page, the title pages with the chapter pages of their titles, and the remark
// page. It builds them from the current template and keeps them in step with the titles; what the user
// changed on a page stays as long as its title keeps its place. Pages exist whether they go onto the disc or
// not.
// Lists: an index below 0 means the last entry, and null that there is none.
class CRZMenuMgr : public QObject {
  Q_OBJECT
  Q_MOC_INCLUDE("ProjectData/menu/CRZMenuButton.h")

 public:
  enum DataChangeType { e_NameChanged = 0, e_ContentChanged = 1 };  // of the titles on a page

  explicit CRZMenuMgr(QObject* parent = nullptr);
  ~CRZMenuMgr() override;

  // In this order, once. Nothing is owned.
  void SetMenuStyleMgr(CRZMenuStyleMgr* styles);
  void SetSourDataNode(CRZSourceData* data) { m_data = data; }
  void SetAVManager(AVBased::IAVManager* manager) { m_manager = manager; }
  void initConfigure();  // reads the settings

  bool NoMenu() const { return m_noMenu; }
  void SetNoMenu(bool on);
  bool GetEnableChapterMenu() const { return m_chapterPagesOn; }
  void SetEnableChapterMenu(bool on) { m_chapterPagesOn = on; }
  bool GetEnableInstructionMenu() const { return m_remarkOn; }
  void SetEnableInstructionMenu(bool on);
  DVDFrameRatio GetDVDFrameRatio() const { return m_ratio; }
  void SetDVDFrameRatio(DVDFrameRatio ratio);  // as slot_ChangeDVDRatio, but nobody is told
  DVDFrameRatio GetDVDRatio() const { return m_ratio; }
  void SetDVDRatio(DVDFrameRatio ratio) { m_ratio = ratio; }  // for the pages to come

  CRZMenuItem* GetMainMenu() const { return m_main.get(); }  // null before a title has content
  // Likewise, and when it's off.
  CRZMenuItem* GetInstructionMenu() const { return m_remarkOn ? m_remark.get() : nullptr; }
  std::vector<CRZMenuItem*> GetTitleMenus() const;
  int GetTitleMenuCount() const { return static_cast<int>(m_titlePages.size()); }
  CRZMenuItem* GetTitleMenu(int index) const;
  int IndexOfTitleMenu(const CRZMenuItem* page) const;  // -1: it is none
  CRZMenuItem* GetTitleMenuByName(QString name) const;
  CRZMenuContentNode* GetTitleContentNode(QString title) const;
  CRZMenuItem* GetTitleMenuOfTitleNode(QString title) const;
  CRZMenuItem* GetTitleMenuOfChapterMenu(const CRZMenuItem* page) const;
  CBaseTime GetMenusTotalDuartion() const;  // of what goes onto the disc

  // What the template has for a kind of page, and for the first one of a list; null without a template.
  const DiscPattern::TextFont* GetMenuNewTextInfo(MenuType type, bool first) const;
  const DiscPattern::Buttons* GetCurMenuButtoInfos(MenuType type, bool first) const;  // of lists only

  void UpdateMenuLevelContent(CRZMenuItem* page);  // deals its layers anew
  // For a template that shows a title behind its pages: the one that this page belongs to now.
  void UpdateMenuSourceBG(CRZMenuItem* page);
  void generateSourceViewPic(QString picture, QString target);  // as large as a page, with black around it

 public slots:
  void slot_setEnableMenus(bool on) { SetNoMenu(!on); }
  void slot_queryEnableMenuState(bool& on) { on = !m_noMenu; }
  void slot_EnableInstrunctionPage(bool on) { SetEnableInstructionMenu(on); }
  void slot_EnableChapterPage(bool on);
  void slot_QueryMenuDuration(CBaseTime& duration) { duration = GetMenusTotalDuartion(); }
  // Both build all pages anew: what the user changed on them is gone.
  void slot_ChangeDVDRatio(DVDFrameRatio ratio);
  void slot_MenuStyleChanged();

  // The titles have changed.
  void slot_TitleAdded(QString name);
  void slot_TitleNameChanged(QString before, QString now);
  void slot_TitleRemoved(QString name);
  void slot_TitlesRemoved();
  void slot_AllTitleCleared();
  void slot_TitleContentChanged(QString name);
  void slot_TitleChapterChanged(QString name);
  void slot_TitlesOrderChanged();

  // The user edits pages. What is applied to all stays the caller's. No timeline is written.
  void slot_AddText(CRZMenuItem* page);
  void slot_RemoveText(CRZMenuItem* page, CRZMenuText* text);
  void slot_changeSwitchButtonBG(CRZMenuButton* button, DiscPattern::SwitchBtn* style);
  void slot_changeThumbnailButtonBG(CRZMenuThumbnailButton* button, DiscPattern::SonVideoBtn* style);
  void slot_MenuBGFrameApplyToAll(CRZMenuBGFrame* source);  // but for pages whose background is fixed
  void slot_MenuMusicApplyToAll(CRZMenuBGMusic* source);
  void slot_ThumbnailApplyToAll(CRZMenuThumbnail* source);  // of the main page and all titles

 signals:
  void signal_MenuStyleChanged();
  void signal_DVDRatioChanged(DVDFrameRatio ratio);
  void signal_MenuDataChanged(CRZMenuItem* titlePage, CRZMenuMgr::DataChangeType type);
  void signal_MenusContentChanged();    // of several title pages
  void signal_TitleMenuCountChanged();  // or of all: there are more or fewer of them
  void signal_AllMenuCleared();
  void signal_BeforeFreePages();  // of pages that were replaced: whoever plays one lets go of it now
  void signal_EnableInstructionMenuStateChanged(bool on);
  void signal_EnalbeMenuStateChanged(bool on);
  void signal_MenuTextAdded(CRZMenuItem* page, CRZMenuText* text);
  void signal_MenuDurationChanged(CBaseTime total);

 private:
  using Page = std::unique_ptr<CRZMenuItem>;

  // MenuPages.cpp: pages as the template has them.
  const DiscPattern::MenuGroup& Group(MenuType type) const;
  const DiscPattern::PageLayout& Layout(MenuType type, bool first) const;
  const DiscPattern::PageLayout* LayoutOf(const CRZMenuItem* page) const;  // null: it isn't in the menu
  Page createMenuPage(MenuType type, bool first, const CRZTitleItem* title);
  void initMainMenu();
  void initInstructionMenu();
  void createChapterPages(const CRZTitleItem& title, std::vector<CRZMenuItem*>& pages);  // the caller's
  void ShowBehind(CRZMenuItem& page, const CRZTitleItem* title);

  // MenuButtons.cpp: buttons as the template has them.
  CRZMenuButton* createSwitchButton(e_ButtonFunction function, const DiscPattern::SwitchBtn& info);
  CRZMenuTextButton* createTextButton(e_ButtonFunction function, const DiscPattern::CharacterBtn& info);
  CRZMenuThumbnailButton* createThumbnailButton(e_ButtonFunction function,
                                                const DiscPattern::SonVideoBtn& info);
  CRZMenuThumbnailButton* createTitleThumbnailButton(const DiscPattern::SonVideoBtn& info,
                                                     const CRZTitleItem& title);
  CRZMenuThumbnailButton* createChapterThumbnailButton(const DiscPattern::SonVideoBtn& info,
                                                       const CRZTitleItem& title, int chapter);
  void ShowChapter(CRZMenuThumbnail& thumbnail, const CRZTitleItem& title, int chapter) const;
  void ShowTitle(CRZMenuThumbnail& thumbnail, CRZMenuThumbnail::ThumbnailType type,
                 const CRZTitleItem& title) const;
  void SetUp(CRZMenuButton& button, e_ButtonFunction function, const DiscPattern::SwitchBtn& info);
  void SetPictures(CRZMenuButton& button, const DiscPattern::SwitchBtn& style);
  void fillButtonFGColor(CRZMenuButton* button);
  void adjustMainMenuTextBtn(e_ButtonFunction function, bool show, const DiscPattern::CharacterBtn* style);
  void adjustMainMenuTextBtns();
  void adjustPageSwitchButton(CRZMenuItem* page, e_ButtonFunction function, bool show,
                              const DiscPattern::SwitchBtn* style);
  void adjustPageSwitchButtons(CRZMenuItem* page, const DiscPattern::Buttons& buttons, bool up, bool next,
                               bool previous, bool first);
  void adjustPageListSwitchButtons(const std::vector<CRZMenuItem*>& pages);

  // MenuTitles.cpp: the titles and their chapters on the pages.
  std::vector<CRZTitleItem*> Titles() const;  // those with content
  const CRZTitleItem* FirstTitle() const;     // null: there is none
  enum class Telling { e_EachPage, e_AllAtOnce };
  void FollowTitles(Telling telling);
  void UpdateFrontPages();
  void updateMainMenuContent();
  std::vector<CRZMenuItem*> UpdateTitlePages();
  bool updateTitlePageContent(CRZMenuItem& page, const std::vector<CRZTitleItem*>& titles);
  bool RenewChapterPages(const CRZMenuContentNode& title, const CRZTitleItem& item);
  void UpdateChapterPages(CRZMenuContentNode& title, const CRZTitleItem& item);
  void updateChapterPageContent(const CRZMenuContentNode& title, const CRZTitleItem& item, CRZMenuItem& page);
  void adjustTitlePageNames();
  void adjustChapterPageNames(const CRZMenuContentNode& title);
  void updateAllMenus();

  CRZMenuContentNode* TitleNodeOfChapterMenu(const CRZMenuItem* page) const;
  std::vector<CRZMenuItem*> PagesOnDisc() const;
  void TellDuration() { emit signal_MenuDurationChanged(GetMenusTotalDuartion()); }
  void Retire(std::shared_ptr<void> gone);

  AVBased::IAVManager* m_manager = nullptr;
  CRZSourceData* m_data = nullptr;
  CRZMenuStyleMgr* m_styles = nullptr;
  const PatternInfo* m_template = nullptr;  // the template store's
  DVDFrameRatio m_ratio = e_Ratio4x3;
  bool m_noMenu = false, m_chapterPagesOn = true, m_remarkOn = false;

  Page m_main, m_remark;
  std::vector<Page> m_titlePages;
  std::vector<std::shared_ptr<void>> m_retired;  // until the event loop is back: editors may still hold them
};
