/*
 * Makes menu buttons from the template's styles and keeps the buttons of a page in step with what
 * it should offer. The create methods build a button, with SetUp for what the kinds share, and
 * hand it to the caller as a bare pointer to be put on a page. The adjust methods go through a
 * page's button functions one by one: Lacks removes an unwanted button or reports a missing one,
 * StyleOf finds its style, and a button is added when it is missing and has a style. The layers
 * are updated after such a round.
 */
#include <algorithm>

#include "ProjectData/CRZTitleItem.h"
#include "ProjectData/menu/CRZMenuButton.h"
#include "ProjectMgr/CRZMenuMgr.h"

using namespace DiscPattern;

namespace {

e_ButtonFunction FunctionOf(const SwitchBtn& info) { return info.function; }
// Lets StyleOf serve both kinds: a text button keeps its function in the switch button inside it.
e_ButtonFunction FunctionOf(const CharacterBtn& info) { return info.button.function; }

bool fd_button_by_btn_func(e_ButtonFunction function, const CRZMenuVisibleElem* elem) {
  const auto* button = dynamic_cast<const CRZMenuButton*>(elem);
  return button && button->GetButtonFunction() == function;
}

// The last one counts; null: the template has none.
template <class Info>
const Info* StyleOf(e_ButtonFunction function, const List<Info>& infos) {
  // The result points into the list, so the list has to outlive it; the callers pass lists that
  // belong to the template.
  const Info* last = nullptr;
  for (const Info& info : infos)
    if (FunctionOf(info) == function) last = &info;
  return last;
}

// Takes a button away that isn't to be shown, and leaves one that is as the user has it. True: it is missing.
bool Lacks(CRZMenuItem& page, e_ButtonFunction function, bool show) {
  const auto buttons = page.GetVisibleElems(CRZMenuVisibleElem::e_AllButtons);
  const auto found = std::find_if(buttons.begin(), buttons.end(),
                                  [&](const auto* elem) { return fd_button_by_btn_func(function, elem); });
  // A button that isn't there is missing only if it is wanted. With show false and none found the
  // answer is false, and nothing gets built.
  if (found == buttons.end()) return show;
  if (!show) page.RemoveVisiblElem(*found);
  return false;
}

}  // namespace

void CRZMenuMgr::fillButtonFGColor(CRZMenuButton* button) {
  if (!m_template) return;
  const Rgba& fill = m_template->fill;
  CRZMenuButtonPictures& pictures = *button->GetButtonPictures();
  for (auto* picture :
       {pictures.GetFGNormalPicData(), pictures.GetFGHoverPicData(), pictures.GetFGDownPicData()}) {
    picture->SetHasFillColr(true);
    picture->SetFillColor({fill.r, fill.g, fill.b, fill.a});
    picture->UpdateFillColor();
  }
}

void CRZMenuMgr::SetPictures(CRZMenuButton& button, const SwitchBtn& style) {
  fillButtonFGColor(&button);  // first, so that no shape is read twice
  CRZMenuButtonPictures& pictures = *button.GetButtonPictures();
  pictures.GetFGNormalPicData()->SetPicPath(QString::fromUtf8(style.normal));
  pictures.GetFGHoverPicData()->SetPicPath(QString::fromUtf8(style.hover));
  pictures.GetFGDownPicData()->SetPicPath(QString::fromUtf8(style.down));
  pictures.SetBGFilePath(QString::fromUtf8(style.bg));
}

void CRZMenuMgr::SetUp(CRZMenuButton& button, e_ButtonFunction function, const SwitchBtn& info) {
  button.SetButtonFunction(function);
  SetPictures(button, info);
  button.SetRights(info.flags);
  button.SetReplaceable(info.replaceable);
  button.SetEntrance(info.entry);
}

CRZMenuButton* CRZMenuMgr::createSwitchButton(e_ButtonFunction function, const SwitchBtn& info) {
  auto button = std::make_unique<CRZMenuButton>();
  SetUp(*button, function, info);
  return button.release();
}

CRZMenuTextButton* CRZMenuMgr::createTextButton(e_ButtonFunction function, const CharacterBtn& info) {
  auto button = std::make_unique<CRZMenuTextButton>();
  SetUp(*button, function, info.button);
  button->SetResizeable(false);

  CRZMenuText& label = *button->GetTextItem();
  // Play, Remark and Scene get words; with another function the label keeps the text it was made
  // with.
  if (function == e_Play) label.SetText(tr("Play", "播放"));
  if (function == e_Remark) label.SetText(tr("Remark", "备注"));
  if (function == e_Scene) label.SetText(tr("Scene", "场景"));
  label.SetLook(info.text.font);
  label.SetRights(info.text.flags);
  label.SetResizeable(false);
  label.SetEntrance(info.text.entry);
  // Both entrances are set by now, and the distance is button minus label: a button at x 100 with
  // its label at 130 gives -30.
  label.SetOffSetX(button->GetElemPos().x() - label.GetElemPos().x());
  label.SetOffSetY(button->GetElemPos().y() - label.GetElemPos().y());
  return button.release();
}

CRZMenuThumbnailButton* CRZMenuMgr::createThumbnailButton(e_ButtonFunction function,
                                                          const SonVideoBtn& info) {
  auto button = std::make_unique<CRZMenuThumbnailButton>();
  SetUp(*button, function, info);
  // Button and thumbnail share one entry, so that they agree in place and entrance. What the
  // thumbnail shows is set afterwards, by ShowTitle or ShowChapter.
  button->GetThumbnailItem()->SetEntrance(info.entry);
  button->GetThumbnailItem()->SetWindow(info.window, QString::fromUtf8(info.mask));
  return button.release();
}

void CRZMenuMgr::ShowTitle(CRZMenuThumbnail& thumbnail, CRZMenuThumbnail::ThumbnailType type,
                           const CRZTitleItem& title) const {
  // The picture's place is taken at the start of the title, while the photo test covers its whole
  // length.
  thumbnail.SetDefaultContent(type, title.GetThumbnailPicPath(), title.GetQvlFilePath(), title.GetDuration(),
                              title.GetPicturePlace(0, m_ratio == e_Ratio16x9),
                              title.ShowsOnePhoto(0, title.GetDuration()));
}

CRZMenuThumbnailButton* CRZMenuMgr::createTitleThumbnailButton(const SonVideoBtn& info,
                                                               const CRZTitleItem& title) {
  CRZMenuThumbnailButton* button =
      createThumbnailButton(m_chapterPagesOn ? e_TitleThumbnail3 : e_TitleThumbnail2, info);
  ShowTitle(*button->GetThumbnailItem(), CRZMenuThumbnail::e_TitleContent, title);
  return button;
}

CRZMenuThumbnailButton* CRZMenuMgr::createChapterThumbnailButton(const SonVideoBtn& info,
                                                                 const CRZTitleItem& title, int index) {
  CRZMenuThumbnailButton* button = createThumbnailButton(e_ChapterThumbnail, info);
  ShowChapter(*button->GetThumbnailItem(), title, index);
  return button;
}

void CRZMenuMgr::ShowChapter(CRZMenuThumbnail& thumbnail, const CRZTitleItem& title, int index) const {
  const CRZChapterItem& chapter = *title.GetChapter(index);
  // index must name a chapter of the title. A chapter ends where the next one starts, the last one
  // with the title: starts at 0 and 60 s in a title of 150 s give lengths of 60 and 90 s.
  const bool last = index + 1 == title.GetChapterCount();
  const CBaseTime start = chapter.GetStartPoint(),
                  end = last ? title.GetDuration() : title.GetChapter(index + 1)->GetStartPoint();
  thumbnail.SetDefaultContent(
      CRZMenuThumbnail::e_ChapterContent, chapter.GetThumbnailPicPath(), chapter.GetQvlFilePath(),
      end - start, title.GetPicturePlace(start, m_ratio == e_Ratio16x9), title.ShowsOnePhoto(start, end));
}

// ---- Which buttons a page has

void CRZMenuMgr::adjustMainMenuTextBtn(e_ButtonFunction function, bool show, const CharacterBtn* style) {
  // Lacks has to be asked before the style, because it also removes: an unwanted button goes even
  // if the template has no style for it.
  if (!Lacks(*m_main, function, show) || !style) return;
  // One that was taken away comes back with the user's words.
  CRZMenuVisibleElem* button = m_main->RestoreVisibleElem(
      [=](const CRZMenuVisibleElem* elem) { return fd_button_by_btn_func(function, elem); });
  if (!button) m_main->AddVisibleElem(button = createTextButton(function, *style));
  // Its plate was there before it, and may have been moved or resized.
  for (const CRZMenuVisibleElem* plate : m_main->GetVisibleElems(CRZMenuVisibleElem::e_DecorationPic))
    if (button->LiesOn(*plate)) button->SetElemRect(button->PlaceOn(*plate));
}

void CRZMenuMgr::adjustMainMenuTextBtns() {
  // Layout reads m_template without a test, so this guard has to stay.
  if (!m_main || !m_template) return;
  for (const auto& [function, show] : {std::pair(e_Play, true), {e_Scene, true}, {e_Remark, m_remarkOn}})
    adjustMainMenuTextBtn(function, show, StyleOf(function, Layout(e_MainMenu, true).buttons.texts));
  m_main->UpdateVisibleElemsLayer();
}

void CRZMenuMgr::adjustPageSwitchButton(CRZMenuItem* page, e_ButtonFunction function, bool show,
                                        const SwitchBtn* style) {
  // Lacks comes first here too, for its removing. A button that was taken away is made anew from
  // the style, not restored as on the main page.
  if (Lacks(*page, function, show) && style) page->AddVisibleElem(createSwitchButton(function, *style));
}

void CRZMenuMgr::adjustPageSwitchButtons(CRZMenuItem* page, const Buttons& buttons, bool up, bool next,
                                         bool previous, bool first) {
  for (const auto& [function, show] :
       {std::pair(e_UpOneLevel, up), {e_NextPage, next}, {e_PreviousPage, previous}, {e_FirstPage, first}})
    adjustPageSwitchButton(page, function, show, StyleOf(function, buttons.switches));
}

void CRZMenuMgr::adjustPageListSwitchButtons(const std::vector<CRZMenuItem*>& pages) {
  for (CRZMenuItem* page : pages) {
    // Of three pages the first is to have up and next, the middle one all four buttons, and the
    // last up, previous and first; a page on its own has just up. With an empty list the loop
    // doesn't run, so front() and back() aren't reached.
    const bool first = page == pages.front(), last = page == pages.back();
    adjustPageSwitchButtons(page, Layout(page->GetMenuType(), first).buttons, true, !last, !first, !first);
    page->UpdateVisibleElemsLayer();
  }
}
