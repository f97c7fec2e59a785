#pragma once

#include <QRect>
#include <vector>

#include "Preview/dvd/CButtonCursor.h"
#include "Preview/dvd/CRZChapterTimeData.h"
#include "ProjectMgr/CRZOutputMgr.h"

class CRZMenuVisibleElem;
class QImage;

enum RZDVDPreviewState {
  e_PreviewStopped = 0,
  e_PreviewMainMenu = 1,
  e_PreviewTitlePage = 2,
  e_PreviewChapterPage = 3,
  e_PreviewRemarkPage = 4,
  e_PreviewTitle = 5,
};

// What a set-top player would do with the disc of this project: where it begins, where each button leads and
// what follows the end of a film. Whoever derives from it is the screen.
// From StartPreview to StopPlay it holds on to titles and pages, which must not change meanwhile. While it is
// stopped nothing starts, and a step that leads nowhere does nothing.
class CDVDNavigator {
 public:
  enum mouseEvtType { e_Hover = 1, e_Press = 2 };
  using movePosType = CButtonCursor::movePosType;

  // Once. Nothing is owned.
  void SetSourceData(CRZSourceData* data) { m_data = data; }
  void SetMenuMgr(CRZMenuMgr* menus) { m_menus = menus; }
  void SetOutputMgr(CRZOutputMgr* output) { m_output = output; }

  void StartPreview();  // puts the disc in, as the project is now
  void StopPlay();
  void toDoStartPlayer();     // what the disc begins with
  void toDoWhilePlayerEof();  // what is on the screen has ended

  // ---- The remote control. Buttons count only while a page's loop plays

  void toDoMouseEvent(const mouseEvtType& type, QPoint point);  // in pixels of the screen
  void toDoMove(const movePosType& direction);
  bool CanMove(movePosType direction) const { return m_looping && m_cursor.CanMove(direction); }
  void PressEnter();
  bool CanEnter() const { return m_looping && m_cursor.GetChosen(); }
  void PressMenu();  // without menus the disc begins anew

  void FollowChapters(const CBaseTime& position);  // tells how far the title has played
  bool HasNextChapter() const { return m_state == e_PreviewTitle && m_hasNextChapter; }
  bool HasPreviousChapter() const { return m_state == e_PreviewTitle && m_hasPreviousChapter; }
  void SkipChapters(int count);  // below 0: back

  // ---- Where buttons lead

  void menuEvent_PlayMoive();  // the first title
  void menuEvent_PlayMainMenu();
  void menuEvent_SearchTitle();                              // the first page of titles
  void menuEvent_SearchChapter(CRZMenuVisibleElem* button);  // the first page of that title's chapters
  void menuEvent_PlayTitle(CRZMenuVisibleElem* button);
  void menuEvent_PlayTitle() { PlayTitle(0); }  // the one that was chosen last
  void menuEvent_PlayChapter(CRZMenuVisibleElem* button);
  void menuEvent_PrevPage() { TurnPage(-1); }
  void menuEvent_NextPage() { TurnPage(1); }
  void menuEvent_EjectAbout();  // the remark page
  void menuEvent_PrevLevel();
  void menuEvent_FirstPage();                               // of the titles, or of the chapters
  void menuEvent_Play(IRZPlaySourceItem* item, bool loop);  // loop: it is the one of the page shown
  void SetMenuItem(CRZMenuItem* page);                      // its buttons count from now on

  // ---- Where the player is

  RZDVDPreviewState GetState() const { return m_state; }
  bool IsInMenu() const { return m_state != e_PreviewStopped && m_state != e_PreviewTitle; }
  CRZMenuItem* GetPage() const { return m_page; }  // null while there is none
  CRZTitleItem* GetTitle() const;                  // chosen last; null: none yet
  unsigned GetChapterIndex() const { return m_chapter; }

 protected:
  ~CDVDNavigator() = default;

  // ---- The screen

  virtual void Show(IRZPlaySourceItem* item, unsigned fromMs) = 0;     // and play it. Null: let go
  virtual void JumpTo(unsigned ms) = 0;                                // what is paused stays so
  virtual void Highlight(const QImage* mark, const QRect& place) = 0;  // in page units. Null: nothing
  virtual QRect GetPictureRect() const = 0;                            // in pixels of the screen

 private:
  void EnterPage(CRZMenuItem* page, RZDVDPreviewState state);
  const std::vector<CRZMenuItem*>& PageList() const;  // that the page shown belongs to
  void TurnPage(int step);
  void ShowCursor();
  void ChooseTitle(int index);
  CRZMenuContentNode* ChooseTitle(const CRZMenuVisibleElem* button);  // null: it stands for none
  void PlayTitle(unsigned fromMs);
  void PlayNextTitle();

  CRZSourceData* m_data = nullptr;
  CRZMenuMgr* m_menus = nullptr;
  CRZOutputMgr* m_output = nullptr;

  // What is on the disc. Without titles there is none in the player.
  struct Disc {
    std::vector<CRZTitleItem*> titles;
    CRZMenuItem *mainPage = nullptr, *remarkPage = nullptr;
    std::vector<CRZMenuItem*> titlePages;
    bool hasChapterPages = false;
    PlayBackMode playback = e_LoopAllTitles;
    FPCNavMode firstPlay = e_StartWithFirstTitle;
    OptimizeMode optimize = e_PlaySingleChapterAtOnce;
  } m_disc;

  RZDVDPreviewState m_state = e_PreviewStopped;
  CRZMenuItem* m_page = nullptr;
  std::vector<CRZMenuItem*> m_chapterPages;  // of the title chosen last
  CButtonCursor m_cursor;
  bool m_looping = false;  // the page's intro is over

  int m_title = -1;
  CRZChapterTimeData m_chapters;
  unsigned m_chapter = 0;
  bool m_hasNextChapter = false, m_hasPreviousChapter = false;
};
