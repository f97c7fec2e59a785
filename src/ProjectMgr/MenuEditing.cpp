/*
 * Carries out edits of menu pages: a new look for a button, one page's background, music or
 * thumbnail settings passed on to others, and texts added or removed. The slots change the pages
 * that CRZMenuMgr holds and, for a new text, send a signal; nothing here writes to the disc
 * project.
 */
#include "KavroBased/service/Guard.h"
#include "ProjectData/menu/CRZMenuButton.h"
#include "ProjectMgr/CRZMenuMgr.h"

// ---- Another look for a button: its place, its function and its content stay.

void CRZMenuMgr::slot_changeSwitchButtonBG(CRZMenuButton* button, DiscPattern::SwitchBtn* style) {
  Guard([&] { SetPictures(*NotNull(button), *NotNull(style)); });
}

void CRZMenuMgr::slot_changeThumbnailButtonBG(CRZMenuThumbnailButton* button,
                                              DiscPattern::SonVideoBtn* style) {
  Guard([&] {
    SetPictures(*NotNull(button), *NotNull(style));
    button->GetThumbnailItem()->GetMaskItem()->SetMaskFilePath(QString::fromUtf8(style->mask));
  });
}

// ---- The same for all pages

void CRZMenuMgr::slot_MenuBGFrameApplyToAll(CRZMenuBGFrame* source) {
  Guard([&] {
    // A background that isn't editable keeps its own settings; the music below knows no such
    // exception.
    for (CRZMenuItem* page : PagesOnDisc())
      if (page->GetBGFrame()->GetEditable()) page->GetBGFrame()->SetMenuBGFramInfo(source);
  });
}

void CRZMenuMgr::slot_MenuMusicApplyToAll(CRZMenuBGMusic* source) {
  Guard([&] {
    for (CRZMenuItem* page : PagesOnDisc()) *page->GetBGMusic() = *NotNull(source);
  });
}

void CRZMenuMgr::slot_ThumbnailApplyToAll(CRZMenuThumbnail* source) {
  Guard([&] {
    // Tested up front, so a null is noticed even when there is no thumbnail to change.
    NotNull(source);
    if (m_main)
      for (CRZMenuVisibleElem* elem : m_main->GetVisibleElems(CRZMenuVisibleElem::e_Thumbnail))
        static_cast<CRZMenuThumbnail*>(elem)->SetThumbnailInfo(source);
    // On title pages the thumbnails sit inside buttons; chapter pages aren't touched.
    for (const Page& page : m_titlePages)
      for (CRZMenuVisibleElem* elem : page->GetVisibleElems(CRZMenuVisibleElem::e_ThumbnailButton))
        static_cast<CRZMenuThumbnailButton*>(elem)->GetThumbnailItem()->SetThumbnailInfo(source);
  });
}

// ---- Texts of the user's own

void CRZMenuMgr::slot_AddText(CRZMenuItem* page) {
  Guard([&] {
    const DiscPattern::PageLayout* layout = LayoutOf(NotNull(page));
    if (!layout) return;
    auto* text = new CRZMenuText;
    text->SetText("Text");
    text->SetLook(layout->addedText);
    text->SetResizeable(false);
    text->SetEndTime(1);
    text->SetHome({20, 20, 40, 40});
    // Added before the signal goes out, so that a receiver finds the text on its page.
    page->AddVisibleElem(text);
    emit signal_MenuTextAdded(page, text);
  });
}

void CRZMenuMgr::slot_RemoveText(CRZMenuItem* page, CRZMenuText* text) {
  if (page) page->RemoveVisiblElem(text);
}
