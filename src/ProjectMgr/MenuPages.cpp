/*
 * Builds menu pages out of the template. createMenuPage picks a layout by page type, frame ratio
 * and position in the list, then sets intro, background, music and elements. initMainMenu and
 * initInstructionMenu put such a page in place of the old one and have its buttons adjusted, while
 * createChapterPages just supplies empty pages. A title can stand behind a page: ShowBehind draws
 * it, on creation and again when UpdateMenuSourceBG is called. Group and Layout use m_template
 * without a test, so it must be set before a page is made.
 */
#include "KavroBased/service/Guard.h"
#include "ProjectData/CRZSourceData.h"
#include "ProjectData/DiscFrame.h"
#include "ProjectData/menu/CRZMenuDecoration.h"
#include "ProjectMgr/CRZMenuMgr.h"
#include "QtBased/DevUtils/Pictures.h"

using namespace DiscPattern;

namespace {

// An element with what the template says of its place, its entrance and the user's rights.
template <class Elem>
std::unique_ptr<Elem> Make(const Flags& flags, const Entry& entry) {
  auto elem = std::make_unique<Elem>();
  elem->SetRights(flags);
  elem->SetEntrance(entry);
  return elem;
}

void AddElements(CRZMenuItem& page, const PageLayout& layout) {
  for (const DecorationPic& info : layout.pics) {
    auto picture = Make<CRZMenuDecorationPic>(info.flags, info.entry);
    picture->SetPicFilePath(QString::fromUtf8(info.file));
    page.AddVisibleElem(picture.release());
  }
  for (const DecorationVideo& info : layout.videos) {
    auto video = Make<CRZMenuDecorationVideo>(info.flags, info.entry);
    video->SetViewPicPath(QString::fromUtf8(info.view));
    video->SetVideoFilePath(QString::fromUtf8(info.file));
    video->SetMaskVideoFilePath(QString::fromUtf8(info.mask));
    // The point keeps the fraction when milliseconds become seconds: 2500 gives 2.5.
    video->SetDuration(info.ms / 1000.);
    page.AddVisibleElem(video.release());
  }
  for (const CharacterText& info : layout.texts) {
    auto text = Make<CRZMenuText>(info.flags, info.entry);
    text->SetResizeable(false);
    text->SetText(QString::fromLatin1(info.text));
    text->SetLook(info.font);
    page.AddVisibleElem(text.release());
  }
  // The main page leaves here, so text pictures in its layout have no effect.
  if (page.GetMenuType() == e_MainMenu) return;
  for (const TextPic& info : layout.textPics) {
    auto picture = Make<CRZMenuTextPic>(info.pic.flags, info.pic.entry);
    picture->SetPicFilePath(QString::fromUtf8(info.pic.file));
    CRZMenuText* text = picture->GetTextItem();
    text->SetPrompt(CRZMenuMgr::tr("Input text here", "在此输入文字"));
    text->SetLook(info.font);
    text->SetResizeable(false);
    text->SetMovieable(false);
    // The area counts from the picture's corner: a picture at (100, 200) and an area that comes
    // out at (10, 5) put the text at (110, 205). It starts at 40 by 40, and the area's size is its
    // limit.
    const QRect area = FromTemplate(info.textArea);
    text->SetHome({picture->GetElemPos() + area.topLeft(), QSize(40, 40)});
    text->setMaxWidth(area.width());
    text->setMaxHeight(area.height());
    page.AddVisibleElem(picture.release());
  }
}

void SetBackground(CRZMenuBGFrame& frame, const PageLayout& layout) {
  frame.SetDefaultBGFileMode(layout.bgMode);
  // With a title behind the page there is no file to name here; ShowBehind supplies the picture
  // and the timeline.
  if (layout.bgMode != e_TitleTimeline) {
    frame.SetSourceFilePath(QString::fromUtf8(layout.bg));
    frame.SetViewPicFilePath(QString::fromUtf8(layout.bgView));
  }
  if (layout.bgMode == e_TemplateVideo || layout.bgMode == e_TemplateVideo2) {
    const CBaseTime duration = layout.bgMs / 1000.;
    frame.SetDuration(duration);
    frame.SetTrimEndPoint(duration);
  }
  frame.SetMaskFilePath(QString::fromUtf8(layout.bgMask));
  frame.SetEditable(layout.bgEditable);
  // Comes last, so that what is recorded includes the values set above.
  frame.recordDefaultInfo();
}

}  // namespace

const MenuGroup& CRZMenuMgr::Group(MenuType type) const {
  // Indexed by the value of type, so the order has to match MenuType, and a value past the fourth
  // entry isn't allowed.
  const MenuGroup* groups[] = {&m_template->main, &m_template->title, &m_template->chapter,
                               &m_template->remark};
  return *groups[type];
}

// Main and remark page have no following pages.
const PageLayout& CRZMenuMgr::Layout(MenuType type, bool first) const {
  const MenuGroup& group = Group(type);
  const bool wide = m_ratio == e_Ratio16x9;
  if (first || type == e_MainMenu || type == e_InstructionMenu) return wide ? group.first169 : group.first43;
  return wide ? group.next169 : group.next43;
}

const TextFont* CRZMenuMgr::GetMenuNewTextInfo(MenuType type, bool first) const {
  // Template and type are tested before Layout is called, because Group doesn't check its index.
  return m_template && type <= e_InstructionMenu ? &Layout(type, first).addedText : nullptr;
}

const Buttons* CRZMenuMgr::GetCurMenuButtoInfos(MenuType type, bool first) const {
  const bool list = type == e_TitleMenu || type == e_ChapterMenu;
  return m_template && list ? &Layout(type, first).buttons : nullptr;
}

// Without titles, chapters and buttons. `title` is shown behind the page if the template wants one there.
CRZMenuMgr::Page CRZMenuMgr::createMenuPage(MenuType type, bool first, const CRZTitleItem* title) {
  const PageLayout& layout = Layout(type, first);
  auto page = std::make_unique<CRZMenuItem>(type, m_manager);
  page->SetDVDFrameRatio(m_ratio);
  page->SetMenuEffectName(QString::fromUtf8(Group(type).effect));
  // createChapterPages adds up this number to know when it has pages enough.
  page->SetMaxContentCount(layout.buttons.thumbnails.count);
  if (m_template->hasIntro && first) {
    page->SetAnimationType(CRZMenuItem::e_TemplateAnimation);
    page->SetAnimationFile(QString::fromUtf8(layout.intro));
    page->SetOrgAnimationFileMode(layout.introMode);
    page->SetAnimationMaskFile(QString::fromUtf8(layout.introMask));
    page->SetHasAnimation(true);
  }
  SetBackground(*page->GetBGFrame(), layout);
  // Has to follow SetBackground, because it acts on the mode set there.
  ShowBehind(*page, title);
  // All pages but the main one play the same.
  page->GetBGMusic()->SetMusicFilePath(
      QString::fromUtf8(Group(type == e_MainMenu ? e_MainMenu : e_TitleMenu).music));
  page->GetBGMusic()->SetEnabled(true);
  page->GetBGMusic()->recordDefaultInfo();
  AddElements(*page, layout);
  page->UpdateVisibleElemsLayer();
  return page;
}

void CRZMenuMgr::initMainMenu() {
  if (!m_template) return;
  // The new page is finished before it replaces the old one, so an exception in createMenuPage
  // leaves m_main as it was.
  Retire(std::exchange(m_main, createMenuPage(e_MainMenu, true, FirstTitle())));
  m_main->SetMenuName("Main Menu");
  updateMainMenuContent();
  adjustMainMenuTextBtns();
}

void CRZMenuMgr::initInstructionMenu() {
  if (!m_template) return;
  Retire(std::exchange(m_remark, createMenuPage(e_InstructionMenu, true, FirstTitle())));
  m_remark->SetMenuName("Remark Menu");
  adjustPageListSwitchButtons({m_remark.get()});  // alone: only the way back
  adjustMainMenuTextBtns();
}

// As many as its chapters need, still empty.
void CRZMenuMgr::createChapterPages(const CRZTitleItem& title, std::vector<CRZMenuItem*>& pages) {
  // room is the number of chapters that fit so far: 10 chapters with 6 places on the first page
  // and 4 on the next need two pages, as room goes 0, 6, 10. A layout without places ends the
  // loop, since room would stop growing. The pages are released to the caller, who has to own
  // them.
  for (int room = 0; room < title.GetChapterCount(); room += pages.back()->GetMaxContentCount()) {
    if (Layout(e_ChapterMenu, room == 0).buttons.thumbnails.count < 1) return;
    pages.push_back(createMenuPage(e_ChapterMenu, room == 0, &title).release());
  }
}

void CRZMenuMgr::UpdateMenuLevelContent(CRZMenuItem* page) {
  if (page) page->UpdateVisibleElemsLayer();
}

// ---- A title as the background

void CRZMenuMgr::UpdateMenuSourceBG(CRZMenuItem* page) {
  if (!page) return;
  if (page->GetMenuType() == e_MainMenu || page->GetMenuType() == e_InstructionMenu)
    return ShowBehind(*page, FirstTitle());
  // A title page shows its first title, a chapter page the title it belongs to; without a node the
  // background stays as it is.
  const CRZMenuContentNode* node =
      page->GetMenuType() == e_TitleMenu ? page->GetContentNode(0) : TitleNodeOfChapterMenu(page);
  if (node) ShowBehind(*page, m_data->GetTitleItemByName(node->GetContentName()));
}

void CRZMenuMgr::generateSourceViewPic(QString picture, QString target) {
  generateBlackBoderImage(picture, target, {discWidth, DiscHeight(m_ratio == e_Ratio16x9)});
}

void CRZMenuMgr::ShowBehind(CRZMenuItem& page, const CRZTitleItem* title) {
  CRZMenuBGFrame& frame = *page.GetBGFrame();
  if (!title || frame.GetDefaultBGFileMode() != e_TitleTimeline) return;
  const QString view = frame.GetSourceViewPicPath();  // as the disc frames the title, then as large as a page
  Guard([&] {
    SavePicture(
        InFrame(ReadPicture(title->GetThumbnailPicPath()), title->GetPicturePlace(0, m_ratio == e_Ratio16x9)),
        view);
  });
  // Reads the picture just saved and writes the bordered one over it, so it has to follow the step
  // above.
  generateSourceViewPic(view, view);
  frame.SetDefaultTitle(title->GetQvlFilePath(), title->GetDuration());
}
