#include <algorithm>

#include "ProjectData/CRZTitleItem.h"
#include "ProjectData/menu/CRZMenuButton.h"
#include "ProjectMgr/CRZMenuMgr.h"

using namespace DiscPattern;

namespace {

e_ButtonFunction FunctionOf(const SwitchBtn& info) { return info.function; }
e_ButtonFunction FunctionOf(const CharacterBtn& info) { return info.button.function; }

bool fd_button_by_btn_func(e_ButtonFunction function, const CRZMenuVisibleElem* elem) {
  const auto* button = dynamic_cast<const CRZMenuButton*>(elem);
  return button && button->GetButtonFunction() == function;
}

}  // namespace

void CRZMenuMgr::SetPictures(CRZMenuButton& button, const SwitchBtn& style) {
  CRZMenuButtonPictures& pictures = *button.GetButtonPictures();
  const std::pair<CRZMenuButtonFGPic*, const char*> states[] = {{pictures.GetFGNormalPicData(), style.normal},
                                                                {pictures.GetFGHoverPicData(), style.hover},
                                                                {pictures.GetFGDownPicData(), style.down}};
  for (const auto& [picture, path] : states) {
    if (m_template) {
      const Rgba& fill = m_template->fill;
      picture->SetFillColor({fill.r, fill.g, fill.b, fill.a});
      picture->SetHasFillColr(true);
    }
    picture->SetPicPath(QString::fromUtf8(path));
  }
  pictures.SetBGFilePath(QString::fromUtf8(style.bg));
}

void CRZMenuMgr::SetUp(CRZMenuButton& button, e_ButtonFunction function, const SwitchBtn& info) {
  button.SetButtonFunction(function);
  SetPictures(button, info);
  button.SetRights(info.flags);
  button.SetReplaceable(info.replaceable);
  button.SetEntrance(info.entry);
}

CRZMenuButton* CRZMenuMgr::createButton(e_ButtonFunction function, const SwitchBtn& info) {
  auto button = std::make_unique<CRZMenuButton>();
  SetUp(*button, function, info);
  return button.release();
}

CRZMenuButton* CRZMenuMgr::createButton(e_ButtonFunction function, const CharacterBtn& info) {
  auto button = std::make_unique<CRZMenuTextButton>();
  SetUp(*button, function, info.button);
  button->SetResizeable(false);

  CRZMenuText& label = *button->GetTextItem();
  if (function == e_Play) label.SetText(tr("Play", "播放"));
  if (function == e_Remark) label.SetText(tr("Remark", "备注"));
  if (function == e_Scene) label.SetText(tr("Scene", "场景"));
  label.SetLook(info.text.font);
  label.SetRights(info.text.flags);
  label.SetResizeable(false);
  label.SetEntrance(info.text.entry);
  label.SetOffSetX(button->GetElemPos().x() - label.GetElemPos().x());
  label.SetOffSetY(button->GetElemPos().y() - label.GetElemPos().y());
  return button.release();
}

CRZMenuThumbnailButton* CRZMenuMgr::createThumbnailButton(e_ButtonFunction function,
                                                          const SonVideoBtn& info) {
  auto button = std::make_unique<CRZMenuThumbnailButton>();
  SetUp(*button, function, info);
  button->GetThumbnailItem()->SetEntrance(info.entry);
  button->GetThumbnailItem()->SetWindow(info.window, QString::fromUtf8(info.mask));
  return button.release();
}

CRZMenuThumbnailButton* CRZMenuMgr::createTitleThumbnailButton(const SonVideoBtn& info,
                                                               const CRZTitleItem& title) {
  CRZMenuThumbnailButton* button =
      createThumbnailButton(m_chapterPagesOn ? e_TitleThumbnail3 : e_TitleThumbnail2, info);
  button->GetThumbnailItem()->SetDefaultContent(CRZMenuThumbnail::e_TitleContent, title.GetThumbnailPicPath(),
                                                title.GetQvlFilePath(), title.GetDuration());
  return button;
}

CRZMenuThumbnailButton* CRZMenuMgr::createChapterThumbnailButton(const SonVideoBtn& info,
                                                                 const CRZTitleItem& title, int index) {
  const CRZChapterItem& chapter = *title.GetChapter(index);
  const bool last = index + 1 == title.GetChapterCount();
  const CBaseTime end = last ? title.GetDuration() : title.GetChapter(index + 1)->GetStartPoint();
  CRZMenuThumbnailButton* button = createThumbnailButton(e_ChapterThumbnail, info);
  button->GetThumbnailItem()->SetDefaultContent(CRZMenuThumbnail::e_ChapterContent,
                                                chapter.GetThumbnailPicPath(), chapter.GetQvlFilePath(),
                                                end - chapter.GetStartPoint());
  return button;
}

// Gives the page a button or takes it away. One that is there already stays as the user has it.
template <class Info>
void CRZMenuMgr::adjustButton(CRZMenuItem& page, e_ButtonFunction function, bool show,
                              const List<Info>& infos) {
  const auto buttons = page.GetVisibleElems(CRZMenuVisibleElem::e_AllButtons);
  const auto found = std::find_if(buttons.begin(), buttons.end(),
                                  [&](const auto* elem) { return fd_button_by_btn_func(function, elem); });
  if (found != buttons.end()) {
    if (!show) page.RemoveVisiblElem(*found);
    return;
  }
  const Info* last = nullptr;
  for (const Info& info : infos)
    if (FunctionOf(info) == function) last = &info;
  if (show && last) page.AddVisibleElem(createButton(function, *last));
}

void CRZMenuMgr::adjustMainMenuTextBtns() {
  if (!m_main || !m_template) return;
  const auto& texts = Layout(e_MainMenu, true).buttons.texts;
  adjustButton(*m_main, e_Play, true, texts);
  adjustButton(*m_main, e_Scene, true, texts);
  adjustButton(*m_main, e_Remark, m_remarkOn, texts);
  m_main->UpdateVisibleElemsLayer();
}

void CRZMenuMgr::adjustPageListSwitchButtons(const std::vector<CRZMenuItem*>& pages) {
  for (CRZMenuItem* page : pages) {
    const bool first = page == pages.front(), last = page == pages.back();
    const auto& switches = Layout(page->GetMenuType(), first).buttons.switches;
    adjustButton(*page, e_UpOneLevel, true, switches);
    adjustButton(*page, e_NextPage, !last, switches);
    adjustButton(*page, e_PreviousPage, !first, switches);
    adjustButton(*page, e_FirstPage, !first, switches);
    page->UpdateVisibleElemsLayer();
  }
}
