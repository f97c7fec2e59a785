/*
 * Checks how the menu manager and the menu styles treat stored settings, changes of template and
 * aspect, and edits applied to many pages. A typical test builds a MenuProject, adjusts its store
 * before Start(), adds titles to get pages, and then drives the menus through their slots. Results
 * are read from the pages, from signals or from the application settings. Those settings belong to
 * one shared instance, so they survive a project, and a value has to be stored before the project
 * that is meant to read it.
 */
#include "src/Menus.h"

using testing::ElementsAre;

namespace {

QVariant Setting(const char* key) { return CAppVariableInfo::GetInstance()->GetInfoValue(key); }

void Set(const char* key, const QVariant& value) {
  CAppVariableInfo::GetInstance()->SetInfoValue(key, value);
}

// The style id is stored before the project exists. After loading, the setting has to agree with
// the style in use: a stored "gone" matches no style, so "plain" is chosen and also written back
// in its place.
TEST(MenuStyles, TheChosenOneComesBackOrAnotherTakesItsPlace) {
  const std::pair<const char*, const char*> cases[] = {{"other", "other"}, {"gone", "plain"}, {"", "plain"}};
  for (const auto& [stored, chosen] : cases) {
    Set(VARIABLE_INFO_MENU_TEMPALTE_ID, stored);
    MenuProject project;
    project.styles.SetMenuStylesStorePath("");
    // ASSERT, because the next line follows the pointer.
    ASSERT_TRUE(project.styles.getCurMenuStyleID());
    EXPECT_STREQ(project.styles.getCurMenuStyleID()->id, chosen) << stored;
    EXPECT_EQ(Setting(VARIABLE_INFO_MENU_TEMPALTE_ID), chosen);
  }
}

TEST(MenuStyles, AForeignEntryIsRefused) {
  MenuProject project;
  project.Start();
  // The string has the same characters as the id "plain" but an address of its own. Equal text
  // does not make the entry one of the store's, so the load fails with e_BadPointer.
  const std::string copy = "plain";
  EXPECT_FALSE(project.styles.LoadStyle({"Plain", copy.c_str(), "", ""}));
  EXPECT_EQ(GetKavroException()->GetExceptionCode(), e_BadPointer);
  // A refused load leaves no current style id, though the style info can still be asked for.
  EXPECT_EQ(project.styles.getCurMenuStyleID(), nullptr);
  EXPECT_TRUE(project.styles.GetMenuStyleInfo());
}

TEST(MenuStyles, WithoutAnyThereAreNoMenus) {
  MenuProject project;
  // Emptied before Start(), so that it finds no template. The slots called below must then cope
  // without pages, and the getters answer with null or 0.
  project.store.list.count = 0;
  project.Start();
  project.AddTitles(2);
  // Begins as true, so that false can only come from the slot.
  bool on = true;
  project.menus.slot_queryEnableMenuState(on);
  EXPECT_FALSE(on);
  project.menus.SetEnableInstructionMenu(true);
  project.menus.slot_ChangeDVDRatio(e_Ratio16x9);
  EXPECT_EQ(project.menus.GetMainMenu(), nullptr);
  EXPECT_EQ(project.menus.GetInstructionMenu(), nullptr);
  EXPECT_EQ(project.menus.GetTitleMenuCount(), 0);
  EXPECT_EQ(project.menus.GetMenuNewTextInfo(e_MainMenu, true), nullptr);
}

TEST(MenuSettings, OutliveTheMenusAndAreCorrected) {
  // Neither stored value is a valid ratio: -1 is there while the project is built, 2 when it
  // starts. The manager falls back to e_Ratio4x3 and writes 0 over the 2.
  Set(STR_VARIABLECONFG_NAME_DVD_FRAME_RATIO, -1);
  {
    MenuProject project;
    Set(STR_VARIABLECONFG_NAME_DVD_FRAME_RATIO, 2);
    project.Start();
    EXPECT_EQ(project.menus.GetDVDRatio(), e_Ratio4x3);
    EXPECT_EQ(Setting(STR_VARIABLECONFG_NAME_DVD_FRAME_RATIO), 0);
    project.menus.slot_ChangeDVDRatio(e_Ratio16x9);
    project.menus.slot_EnableInstrunctionPage(true);
    project.menus.slot_EnableChapterPage(false);
    // Stored the other way round: switching the menus off makes the "no menu" setting true.
    project.menus.slot_setEnableMenus(false);
  }
  // The project is destroyed by now, so these values come from the settings alone.
  EXPECT_EQ(Setting(STR_VARIABLECONFG_NAME_DVD_FRAME_RATIO), 1);
  EXPECT_EQ(Setting(VARIABLE_INFO_ENABLE_INSTRUCTION_MENU), true);
  EXPECT_EQ(Setting(VARIABLE_INFO_ENABLE_CHAPTER_MENU), false);
  EXPECT_EQ(Setting(STR_VARIABLECONFG_NAME_NO_MENU), true);
}

TEST(MenuSettings, CountWhatGoesOntoTheDisc) {
  MenuProject project;
  project.store.info.hasIntro = true;
  project.Start();
  CBaseTime total;
  QObject::connect(&project.menus, &CRZMenuMgr::signal_MenuDurationChanged,
                   [&](CBaseTime time) { total = time; });
  project.AddTitles(3);  // on two pages, with a chapter page each; first pages have an intro
  // The main page and the first title page count 33 each, the second title page, without an intro,
  // 30, and the three chapter pages 33 each: 195 in all.
  EXPECT_EQ(total, 33 + 33 + 30 + 3 * 33);
  project.menus.SetEnableInstructionMenu(true);
  EXPECT_EQ(total, 33 + 33 + 30 + 3 * 33 + 33);
  project.menus.SetEnableInstructionMenu(false);
  EXPECT_EQ(total, 33 + 33 + 30 + 3 * 33);
  // Switched on again, so that the last 33 of the next sum is the remark page. The 99 of the
  // chapter pages are gone, which leaves 129.
  project.menus.SetEnableInstructionMenu(true);
  project.menus.slot_EnableChapterPage(false);
  EXPECT_EQ(total, 33 + 33 + 30 + 33);
  project.menus.SetNoMenu(true);
  EXPECT_EQ(total, 0);
}

TEST(MenuSettings, TheRemarkPageComesAndGoesWithItsButton) {
  MenuProject project;
  project.Start();
  // Enabled while there is no page yet; the first title then brings the remark page and its button
  // on the main page.
  project.menus.SetEnableInstructionMenu(true);
  project.AddTitles(1);
  EXPECT_EQ(Tell(project.menus.GetMainMenu()), "Main Menu: | play scene remark");
  EXPECT_EQ(Tell(project.menus.GetInstructionMenu()), "Remark Menu: | up");
  project.menus.SetEnableInstructionMenu(false);
  EXPECT_EQ(Tell(project.menus.GetMainMenu()), "Main Menu: | play scene");
  EXPECT_EQ(project.menus.GetInstructionMenu(), nullptr);
}

TEST(MenuSettings, TheRemarkPageComesBackAsTheUserLeftIt) {
  MenuProject project;
  project.Start();
  project.AddTitles(1);
  CRZMenuMgr& menus = project.menus;
  menus.SetEnableInstructionMenu(true);
  menus.slot_AddText(menus.GetInstructionMenu());
  // Looked up on each call, since hiding and showing the page may replace its elements.
  const auto remark = [&] {
    return static_cast<CRZMenuText*>(
        menus.GetInstructionMenu()->GetVisibleElems(CRZMenuVisibleElem::e_Text).at(0));
  };
  // The remark button is the third text button, after play and scene.
  const auto label = [&] {
    return static_cast<CRZMenuTextButton*>(
               menus.GetMainMenu()->GetVisibleElems(CRZMenuVisibleElem::e_TextButton).at(2))
        ->GetTextItem();
  };
  remark()->SetText("For Grandma");
  label()->SetText("Letter");
  // Twice, so that what was restored once is also kept a second time. Adding a title in between
  // updates the menus while the page is hidden.
  for (int time = 0; time < 2; ++time) {
    menus.SetEnableInstructionMenu(false);
    project.AddTitles(1);
    menus.SetEnableInstructionMenu(true);
    EXPECT_EQ(remark()->GetText(), "For Grandma");
    EXPECT_EQ(label()->GetText(), "Letter");
    EXPECT_EQ(Tell(menus.GetMainMenu()), "Main Menu: | play scene remark");
  }

  menus.SetEnableInstructionMenu(false);
  // The aspect changes while the remark page is hidden. The kept page must not come back then,
  // because it was laid out for the old aspect.
  menus.slot_ChangeDVDRatio(e_Ratio16x9);
  EXPECT_EQ(menus.GetInstructionMenu(), nullptr);
  menus.SetEnableInstructionMenu(true);
  EXPECT_EQ(menus.GetInstructionMenu()->GetPageSize(), QSize(720, 404)) << "built anew, as all pages";
}

TEST(MenuSettings, AnotherTemplateOrAspectBuildsEveryPageAnew) {
  MenuProject project;
  project.Start();
  project.AddTitles(3);
  project.menus.SetEnableInstructionMenu(true);
  // The order matters: the project is shared and the aspect stays at 16:9, so the pages are 720 by
  // 404 after the switch of template as well.
  const std::function<void()> changes[] = {
      [&] { project.menus.slot_ChangeDVDRatio(e_Ratio16x9); },
      [&] { EXPECT_TRUE(project.styles.SwitchToStyle(project.store.ids[1])); },
  };
  for (const auto& change : changes) {
    // Three titles make two title pages; with the main and the remark page that is four, and index
    // 0 is the first title page.
    const auto pages = [&] {
      std::vector<CRZMenuItem*> all = project.menus.GetTitleMenus();
      all.insert(all.end(), {project.menus.GetMainMenu(), project.menus.GetInstructionMenu()});
      return all;
    };
    // These pointers are followed only until change() runs. Afterwards they are just compared with
    // the new ones.
    const auto before = pages();
    const auto told = Tell(before);
    // A mark on the old page: a button still at (1, 1) after the change would mean that the page
    // was carried over.
    before[0]->GetVisibleElems(CRZMenuVisibleElem::e_Button)[0]->SetElemPos({1, 1});
    change();
    EXPECT_EQ(Tell(pages()), told);
    for (const CRZMenuItem* page : pages()) {
      // An editor that still holds an old page must see that this is another one.
      EXPECT_THAT(before, testing::Not(testing::Contains(page)));
      EXPECT_EQ(page->GetPageSize(), QSize(720, 404));
    }
    EXPECT_NE(pages()[0]->GetVisibleElems(CRZMenuVisibleElem::e_Button)[0]->GetElemPos(), QPoint(1, 1));
  }
}

TEST(MenuEditing, AppliesToAllPagesThatAllowIt) {
  MenuProject project;
  // Set before Start(), as the pages are built from it. Three titles fill two pages, and just the
  // first has a fixed background.
  project.store.info.title.first43.bgEditable = false;
  project.Start();
  project.AddTitles(3);
  CRZMenuMgr& menus = project.menus;
  menus.slot_EnableChapterPage(false);
  CRZMenuBGFrame frame;
  frame.SetBGMode(CRZMenuBGFrame::e_VideoFrame);
  menus.slot_MenuBGFrameApplyToAll(&frame);
  const auto mode = [](CRZMenuItem* page) { return page->GetBGFrame()->GetBGMode(); };
  EXPECT_EQ(mode(menus.GetMainMenu()), CRZMenuBGFrame::e_VideoFrame);
  EXPECT_EQ(mode(menus.GetTitleMenu(0)), CRZMenuBGFrame::e_TemplateDefault) << "its background is fixed";
  EXPECT_EQ(mode(menus.GetTitleMenu(1)), CRZMenuBGFrame::e_VideoFrame);
  // The chapter page exists even while chapter pages are switched off, but applying to all passes
  // it by. Once they are on again, the music below reaches it.
  CRZMenuItem* chapters = menus.GetTitleContentNode("Title1")->GetChildMenu(0);
  EXPECT_EQ(mode(chapters), CRZMenuBGFrame::e_TemplateDefault) << "chapter pages are off";

  menus.slot_EnableChapterPage(true);
  CRZMenuBGMusic music;
  music.SetVolume(2);
  menus.slot_MenuMusicApplyToAll(&music);
  EXPECT_EQ(chapters->GetBGMusic()->GetVolume(), 2);

  CRZMenuThumbnail thumbnail;
  thumbnail.SetThumbnailType(CRZMenuThumbnail::e_VideoFrame);
  // The picture has to be in the thumbnail's temporary file before it is applied. The button must
  // then show a file at its own temporary path.
  SavePicture(QImage(4, 4, QImage::Format_RGB32), thumbnail.GetTmpPicFilePath());
  menus.slot_ThumbnailApplyToAll(&thumbnail);
  const CRZMenuThumbnail* second = project.Button("Title2")->GetThumbnailItem();
  EXPECT_EQ(second->GetThumbnailPicPath(), second->GetTmpPicFilePath());
  EXPECT_TRUE(QFile::exists(second->GetThumbnailPicPath()));
}

TEST(MenuEditing, AddsTextsInTheLookOfTheirPage) {
  MenuProject project;
  project.Start();
  project.AddTitles(3);
  const CRZMenuText* added = nullptr;
  QObject::connect(&project.menus, &CRZMenuMgr::signal_MenuTextAdded,
                   [&](CRZMenuItem*, const CRZMenuText* text) { added = text; });
  // The second title page expects 30 where the others expect 20, so the size must come from the
  // page that gets the text.
  const std::pair<CRZMenuItem*, int> cases[] = {
      {project.menus.GetMainMenu(), 20},
      {project.menus.GetTitleMenu(0), 20},
      {project.menus.GetTitleMenu(1), 30},
      {project.menus.GetTitleContentNode("Title3")->GetChildMenu(0), 20}};
  for (const auto& [page, size] : cases) {
    // Cleared before each call, so that the text of the round before can't pass for a new one.
    added = nullptr;
    project.menus.slot_AddText(page);
    ASSERT_TRUE(added);
    EXPECT_EQ(added->GetFontSize(), size);
    EXPECT_EQ(added->GetElemRect(), QRect(20, 20, 40, 40));
    EXPECT_EQ(page->GetVisibleElems(CRZMenuVisibleElem::e_Text).back(), added);
  }
  // The manager did not make this page, so no text may be announced for it.
  CRZMenuItem foreign(e_MainMenu, Manager());
  added = nullptr;
  project.menus.slot_AddText(&foreign);
  EXPECT_FALSE(added);
}

}  // namespace
