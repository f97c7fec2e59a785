/*
 * Follows titles and chapters from the source manager into the menus. Imports, moves, renames and
 * removals go to project.manager, their effects are read from project.menus, and Tell() puts pages
 * into text such as "Title Page1: Title1 | up": page name, content buttons, then navigation. The
 * first page of a group holds two entries and each further one up to three, which explains the
 * page breaks in the expected lists. Several tests also compare pointers, because what a user has
 * edited is lost when its page or button is replaced.
 */
#include <QCoreApplication>
#include <QDeadlineTimer>

#include "src/Menus.h"

using testing::ElementsAre;
using Pages = std::vector<std::string>;

namespace {

TEST(MenuTitles, FillAsManyPagesAsTheyNeed) {
  MenuProject project;
  project.Start();
  EXPECT_EQ(project.menus.GetMainMenu(), nullptr);
  // The project grows from row to row. Seven titles break into 2 + 3 + 2, and the page in the
  // middle has next as well as previous and first.
  const std::pair<int, Pages> cases[] = {
      {1, {"Title Page1: Title1 | up"}},
      {2, {"Title Page1: Title1 Title2 | up"}},
      {3, {"Title Page1: Title1 Title2 | up next", "Title Page2: Title3 | up previous first"}},
      {7,
       {"Title Page1: Title1 Title2 | up next", "Title Page2: Title3 Title4 Title5 | up next previous first",
        "Title Page3: Title6 Title7 | up previous first"}},
  };
  for (const auto& [count, pages] : cases) {
    // A new project already holds one empty title, which the first film fills. So the first row
    // adds 1 - 1 + 1 = 1, and the later ones just the difference, 7 - 3 = 4 for the last.
    project.AddTitles(count - project.data.GetTitleItemCount() + (count == 1));
    EXPECT_EQ(Tell(project.menus.GetTitleMenus()), pages);
  }
  EXPECT_EQ(Tell(project.menus.GetMainMenu()), "Main Menu: | play scene");

  project.AddTitles(60 - 7);
  // Page 1 takes 2 titles and 19 full pages take 57, so Title60 is alone on page 21. The index -1
  // asks for the last page.
  EXPECT_EQ(project.menus.GetTitleMenuCount(), 21);
  EXPECT_EQ(Tell(project.menus.GetTitleMenu(-1)), "Title Page21: Title60 | up previous first");
  for (const CRZTitleItem* title : project.data.GetTitleItems()) {
    // A missing button would mean a title lost between two pages. Its thumbnail must use the film
    // of this title, not that of a neighbour.
    const CRZMenuThumbnailButton* button = project.Button(title->Name());
    ASSERT_TRUE(button) << title->Name().toStdString();
    EXPECT_EQ(button->GetThumbnailItem()->GetThumbnailFilePath(), title->GetQvlFilePath());
  }
}

TEST(MenuTitles, HavePagesForOneToNinetyNineChapters) {
  MenuProject project;
  project.Start();
  project.AddTitles(1);
  // Asks anew on each call, as SetChapters() changes the list.
  const auto chapterPages = [&] { return project.menus.GetTitleContentNode("Title1")->GetChildMenus(); };
  EXPECT_THAT(Tell(chapterPages()), ElementsAre("Chapter Page1: Chapter1 | up"));

  project.SetChapters(project.Title(), 99);
  // 2 chapters on the first page, 96 on 32 full pages and the last one alone: 34 pages.
  ASSERT_EQ(chapterPages().size(), 34u);
  EXPECT_EQ(Tell(chapterPages()[0]), "Chapter Page1: Chapter1 Chapter2 | up next");
  EXPECT_EQ(Tell(chapterPages()[1]), "Chapter Page2: Chapter3 Chapter4 Chapter5 | up next previous first");
  EXPECT_EQ(Tell(chapterPages()[33]), "Chapter Page34: Chapter99 | up previous first");
  const CRZMenuItem* last = chapterPages()[33];
  const auto* button = dynamic_cast<CRZMenuThumbnailButton*>(last->GetContentNode(0)->GetNodeViewElem());
  EXPECT_EQ(button->GetThumbnailItem()->GetThumbnailFilePath(),
            project.Title()->GetChapter(98)->GetQvlFilePath());
  // The trim end is the length of one chapter, a 99th of the title, so it counts from the
  // chapter's own start and not from the title's.
  EXPECT_EQ(button->GetThumbnailItem()->GetTrimEndPoint(), project.Title()->GetDuration().ToSeconds() / 99);
  // A chapter page leads back to the title page on which its title has a button.
  EXPECT_EQ(project.menus.GetTitleMenuOfChapterMenu(last), project.menus.GetTitleMenu(0));

  // Fewer chapters take the surplus pages away, and the next button with them.
  project.SetChapters(project.Title(), 2);
  EXPECT_THAT(Tell(chapterPages()), ElementsAre("Chapter Page1: Chapter1 Chapter2 | up"));
}

// Each step starts with five titles.
TEST(MenuTitles, AreFollowedThroughEveryChange) {
  // Both pages are full. One more title with a film needs a third page, and a title that goes
  // draws the later ones forward across the break.
  const Pages before = {"Title Page1: Title1 Title2 | up next",
                        "Title Page2: Title3 Title4 Title5 | up previous first"};
  // Each row runs on a project of its own, so the positions given to Title() refer to the five
  // titles above.
  const struct {
    const char* what;
    std::function<void(MenuProject&)> change;
    Pages after;
    // The signals in the order of their arrival. Removing one title names each page whose content
    // changed, while the loss of several titles, a move or a lost film is summed up as "several".
    // "count" means that the number of pages changed. Where nothing is listed, no signal may come.
    const char* told;
  } cases[] = {
      {"the first is cloned",
       [](MenuProject& p) { p.manager.slot_cloneSourceItem(p.Title(0)); },
       {"Title Page1: Title1 Title6 | up next", "Title Page2: Title2 Title3 Title4 | up next previous first",
        "Title Page3: Title5 | up previous first"},
       "count"},
      {"an empty one comes", [](MenuProject& p) { p.manager.slot_createTitle(false); }, before, ""},
      {"the first goes",
       [](MenuProject& p) { p.manager.slot_removeSouItems({p.Title(0)}); },
       {"Title Page1: Title2 Title3 | up next", "Title Page2: Title4 Title5 | up previous first"},
       "content of Title Page1, content of Title Page2"},
      {"the last goes",
       [](MenuProject& p) { p.manager.slot_removeSouItems({p.Title(4)}); },
       {"Title Page1: Title1 Title2 | up next", "Title Page2: Title3 Title4 | up previous first"},
       "content of Title Page2"},
      {"three go",
       [](MenuProject& p) {
         // All three are looked up before the slot runs, so the positions don't shift in between.
         // Title1 and Title4 fit on one page, hence "count" after "several".
         p.manager.slot_removeSouItems({p.Title(1), p.Title(2), p.Title(4)});
       },
       {"Title Page1: Title1 Title4 | up"},
       "several, count"},
      {"two go from one page",
       [](MenuProject& p) {
         // Just the second page changes, but two titles at once are still reported as "several".
         p.manager.slot_removeSouItems({p.Title(3), p.Title(4)});
       },
       {"Title Page1: Title1 Title2 | up next", "Title Page2: Title3 | up previous first"},
       "several"},
      {"one loses its film",
       [](MenuProject& p) { p.manager.slot_removeSouItems({p.Title(3)->Child(0)}); },
       {"Title Page1: Title1 Title2 | up next", "Title Page2: Title3 Title5 | up previous first"},
       "several"},
      {"one is renamed",
       [](MenuProject& p) { p.manager.slot_RenameSourceItem(p.Title(1), "Lofoten"); },
       {"Title Page1: Title1 Lofoten | up next", "Title Page2: Title3 Title4 Title5 | up previous first"},
       "name on Title Page1"},
      {"one moves down",
       [](MenuProject& p) { p.manager.slot_move_titles({p.Title(1)}, true); },
       {"Title Page1: Title1 Title3 | up next", "Title Page2: Title2 Title4 Title5 | up previous first"},
       "several"},
      {"one moves within its page",
       [](MenuProject& p) { p.manager.slot_move_titles({p.Title(0)}, true); },
       {"Title Page1: Title2 Title1 | up next", "Title Page2: Title3 Title4 Title5 | up previous first"},
       "several"},
      {"chapters are set", [](MenuProject& p) { p.SetChapters(p.Title(0), 3); }, before,
       "content of Title Page1"},
      {"all go", [](MenuProject& p) { p.manager.slot_clearAllTitles(); }, {}, "count"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    MenuProject project;
    project.Start();
    project.AddTitles(5);
    ASSERT_EQ(Tell(project.menus.GetTitleMenus()), before);
    QStringList told;
    // Connected after the titles are in, so that told holds nothing of the setup.
    QObject::connect(&project.menus, &CRZMenuMgr::signal_TitleMenuCountChanged, [&] { told << "count"; });
    QObject::connect(&project.menus, &CRZMenuMgr::signal_MenusContentChanged, [&] { told << "several"; });
    QObject::connect(&project.menus, &CRZMenuMgr::signal_MenuDataChanged,
                     [&](const CRZMenuItem* page, CRZMenuMgr::DataChangeType type) {
                       told << (type == CRZMenuMgr::e_NameChanged ? "name on " : "content of ") +
                                   page->GetMenuName();
                     });
    c.change(project);
    EXPECT_EQ(Tell(project.menus.GetTitleMenus()), c.after);
    EXPECT_EQ(told.join(", ").toStdString(), c.told);

    // Every page finds all that it shows.
    std::vector<CRZMenuItem*> pages = project.menus.GetTitleMenus();
    // The list grows while it is read, as chapter pages are appended to it. Hence the loop goes by
    // index and looks up pages[i] each time; an iterator would not survive push_back(). The check
    // of the type keeps the appended pages from being searched in turn.
    for (size_t i = 0; i < pages.size(); ++i)
      for (int node = 0; pages[i]->GetMenuType() == e_TitleMenu && node < pages[i]->GetContentNodeCount();
           ++node)
        for (CRZMenuItem* chapters : pages[i]->GetContentNode(node)->GetChildMenus())
          pages.push_back(chapters);
    // Without title pages the main page is not asked to write its file.
    if (!c.after.empty()) pages.push_back(project.menus.GetMainMenu());
    for (CRZMenuItem* page : pages)
      EXPECT_NO_THROW(page->UpdateQvlFile()) << GetKavroException()->GetExceptionMsg();

    // The main page shows the first titles, whoever they are now.
    std::vector<CRZTitleItem*> titles;
    // Leaves out titles without a film, which have no place in the menus either.
    project.data.GetNoEmptyTitles(titles);
    const auto shown = project.menus.GetMainMenu()->GetVisibleElems(CRZMenuVisibleElem::e_Thumbnail);
    ASSERT_EQ(shown.size(), 2u);
    // The main page has its two thumbnails even when all titles are gone; then there is nothing to
    // compare.
    for (size_t i = 0; i < std::min<size_t>(titles.size(), 2); ++i)
      EXPECT_EQ(static_cast<CRZMenuThumbnail*>(shown[i])->GetThumbnailFilePath(),
                titles[i]->GetQvlFilePath());
  }
}

TEST(MenuTitles, LeaveAloneWhatTheUserChanged) {
  MenuProject project;
  project.Start();
  project.AddTitles(5);
  CRZMenuItem* main = project.menus.GetMainMenu();
  const QImage picture(10, 10, QImage::Format_RGB32);
  const QString path = project.folder.filePath("mine.png");
  SavePicture(picture, path);
  // Gives a thumbnail a picture of the user's in place of the title's film, and returns it so that
  // the caller can keep the pointer.
  const auto customize = [&](CRZMenuThumbnail* thumbnail) {
    thumbnail->SetThumbnailType(CRZMenuThumbnail::e_OwnPicture);
    thumbnail->SetThumbnailFilePath(path);
    return thumbnail;
  };
  CRZMenuVisibleElem* play = main->GetVisibleElems(CRZMenuVisibleElem::e_TextButton).front();
  // The odd positions here and below are marks: an element that is rebuilt or laid out again loses
  // its mark.
  play->SetElemPos({7, 8});
  CRZMenuThumbnail* first = customize(
      static_cast<CRZMenuThumbnail*>(main->GetVisibleElems(CRZMenuVisibleElem::e_Thumbnail).front()));
  CRZMenuThumbnailButton* second = project.Button("Title2");
  second->SetElemPos({9, 10});
  const CRZMenuThumbnail* secondThumbnail = customize(second->GetThumbnailItem());
  CRZMenuItem* chapters = project.menus.GetTitleContentNode("Title2")->GetChildMenu(0);
  chapters->GetVisibleElems(CRZMenuVisibleElem::e_Button).front()->SetElemPos({11, 12});
  project.menus.slot_AddText(project.menus.GetTitleMenu(0));

  project.manager.slot_RenameSourceItem(project.Title(1), "Lofoten");
  // Title1, Lofoten and Title3 are left. With the clone and three more titles there are seven, so
  // the pages have shrunk and grown in between.
  project.manager.slot_removeSouItems({project.Title(4), project.Title(3)});
  project.manager.slot_cloneSourceItem(project.Title(1));
  project.AddTitles(3);
  // Sent by hand: Title1 is reported as changed although nothing about it is, and the update for
  // that must not reset anything.
  emit project.manager.signal_TitleContentChanged("Title1");

  // It must be the same object, not just the same look, as play and first point into it.
  EXPECT_EQ(project.menus.GetMainMenu(), main);
  EXPECT_EQ(play->GetElemPos(), QPoint(7, 8));
  EXPECT_EQ(first->GetThumbnailFilePath(), path);
  // ASSERT, because second is followed next and would be stale if the button had been replaced.
  ASSERT_EQ(project.Button("Lofoten"), second);
  EXPECT_EQ(second->GetElemPos(), QPoint(9, 10));
  EXPECT_EQ(secondThumbnail->GetThumbnailFilePath(), path);
  EXPECT_EQ(project.menus.GetTitleContentNode("Lofoten")->GetChildMenu(0), chapters);
  EXPECT_EQ(project.menus.GetTitleMenu(0)->GetVisibleElems(CRZMenuVisibleElem::e_Text).size(), 1u);

  // What the user chose covers the title that stands there now, and gives it back.
  project.manager.slot_removeSouItems({project.Title(0)});
  EXPECT_EQ(first->GetThumbnailFilePath(), path);
  // Lofoten is the first title now, so the default is its film and not that of the removed Title1.
  first->resetDefault();
  EXPECT_EQ(first->GetThumbnailFilePath(), project.Title(0)->GetQvlFilePath());

  // A title that has moved up, and then on to the next page, still has its own picture and chapter pages.
  for (int moves = 0; moves < 6; ++moves) {
    EXPECT_EQ(project.Button("Lofoten")->GetThumbnailItem()->GetThumbnailFilePath(), path);
    EXPECT_EQ(project.menus.GetTitleContentNode("Lofoten")->GetChildMenu(0), chapters);
    // Six titles are left, with Lofoten at index 0. Each move takes it one place further, so
    // Title(moves) is Lofoten in every round, and it is checked at the indexes 0 to 5: twice on
    // page 1, three times on page 2 and once on page 3.
    project.manager.slot_move_titles({project.Title(moves)}, true);
  }
}

TEST(MenuTitles, KeepChaptersAndTheirPagesAsLongAsNothingMoves) {
  MenuProject project;
  project.Start();
  // A film with two sounds, of which the second is a little longer.
  const QString film = Clip("sounds.mkv",
                            "-f lavfi -i color=red:s=320x240:r=25:d=4 -f lavfi -i sine=d=4.03 "
                            "-f lavfi -i sine=d=4.06 -map 0 -map 1 -map 2 -c:v libx264 -c:a pcm_s16le");
  const QString empty = project.folder.filePath("empty.avi");
  // Makes a file of no bytes, which the import has to refuse later.
  ASSERT_TRUE(QFile(empty).open(QIODevice::WriteOnly));
  // The picture comes first, so the title begins with a slideshow and the film is reached as
  // Film(1).
  ASSERT_EQ(project.Import({project.folder.filePath("4x3.png")}), QStringList());
  ASSERT_EQ(project.Import({film}), QStringList());
  project.SetChapters(project.Title(), 3);
  const auto pages = [&] { return project.menus.GetTitleContentNode("Title1")->GetChildMenus(); };
  // Kept as pointers: the pages have to stay the same objects, not just look alike.
  const std::vector<CRZMenuItem*> before = pages();

  CRZMediaSrcMgr& manager = project.manager;
  // Changes a clone and hands it in together with the film it was made from. The clone still
  // belongs to this function and goes when it returns.
  const auto edit = [&](const std::function<void(CRZVideoItem&)>& change) {
    const std::unique_ptr<CRZVideoItem> edited(project.Film(1)->Clone());
    change(*edited);
    manager.slot_videoEditDlg_accepted(project.Film(1), edited.get());
  };
  // The changes add up on one project, and after each of them the three chapters and their pages
  // must still be there. "colours" comes last, because the wait below looks for its effect.
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"volume", [&] { edit([](CRZVideoItem& copy) { copy.SetVolume(0.5); }); }},
      {"another sound",
       [&] {
         const std::unique_ptr<CRZVideoItem> chosen(project.Film(1)->Clone());
         // Index 1 is the second sound, 4.06 seconds long against 4.03. So small a difference must
         // not cost the chapters.
         ASSERT_TRUE(chosen->SetCurStreamIndex(AVBased::stAudio, 1));
         manager.slot_changeVideoSourceStream(project.Film(1), chosen.get());
       }},
      {"a caption",
       [&] {
         CRZPicGroupItem* slideshow = project.Title()->GetPicGroupItem();
         const std::unique_ptr<CRZPicGroupItem> edited(slideshow->Clone());
         edited->GetPicItem(0)->SetTextWatermarkText("Lofoten");
         // Here the edited item comes first and the original second, the reverse of
         // slot_videoEditDlg_accepted().
         manager.slot_ApplyPicGroupEditResult(edited.get(), slideshow);
       }},
      {"dropped where it was", [&] { manager.slot_move_sourceItems_to({project.Film(1)}, project.Film(1)); }},
      {"a file that can't be taken", [&] { EXPECT_EQ(project.Import({empty}).size(), 1); }},
      {"colours", [&] { edit([](CRZVideoItem& copy) { copy.SetEffectType(e_Invert); }); }},
  };
  for (const auto& [what, change] : cases) {
    change();
    EXPECT_EQ(project.Title()->GetChapterCount(), 3) << what;
    ASSERT_EQ(pages(), before) << what;
  }
  // The film is red, so its inverted picture has hardly any red, below 50 at the centre. The file
  // is read again on each call, and one that can't be read counts as not inverted.
  const auto isInverted = [&] {
    const QImage picture(project.Title()->GetChapter(2)->GetThumbnailPicPath());
    return !picture.isNull() && picture.pixelColor(picture.rect().center()).red() < 50;
  };
  // The picture of a chapter may be renewed after the slot has returned. Events are processed
  // until it shows the new colours, for at most 60 seconds.
  const QDeadlineTimer deadline(60000);
  while (!isInverted() && !deadline.hasExpired()) QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
  EXPECT_TRUE(isInverted()) << "the picture of before";

  // Cutting the film from about 4 to 3 seconds does move things: the three chapters are dropped,
  // and two are left on one page.
  edit([](CRZVideoItem& copy) { copy.SetTrimEndPoint(3); });
  EXPECT_THAT(Tell(pages()), ElementsAre("Chapter Page1: Chapter1 Chapter2 | up"));
}

TEST(MenuTitles, StandBehindPagesThatWantThem) {
  MenuProject project;
  for (auto* group : {&project.store.info.main, &project.store.info.title, &project.store.info.chapter})
    for (auto* page : {&group->first43, &group->next43}) page->bgMode = e_TitleTimeline;
  // Comes after the templates have been given e_TitleTimeline, because the pages are built from
  // them.
  project.Start();
  project.AddTitles(3);
  const auto behind = [](CRZMenuItem* page) { return page->GetBGFrame()->GetSourceFilePath(); };
  const auto timeline = [&](int title) { return project.Title(title)->GetQvlFilePath(); };
  CRZMenuMgr& menus = project.menus;
  EXPECT_EQ(behind(menus.GetMainMenu()), timeline(0));
  EXPECT_EQ(behind(menus.GetTitleMenu(0)), timeline(0));
  // Two titles are on the first page, so the second page begins with the title of index 2 and has
  // that one behind it.
  EXPECT_EQ(behind(menus.GetTitleMenu(1)), timeline(2));
  EXPECT_EQ(behind(menus.GetTitleContentNode("Title2")->GetChildMenu(0)), timeline(1));
  // The background covers the whole title, not just a part of it.
  EXPECT_EQ(menus.GetMainMenu()->GetBGFrame()->GetTrimEndPoint(), project.Title(0)->GetDuration());
  EXPECT_EQ(QImage(menus.GetMainMenu()->GetBGFrame()->GetViewPicFilePath()).size(), QSize(720, 540));

  CRZMenuBGFrame own;
  own.SetBGMode(CRZMenuBGFrame::e_OwnPicture);
  own.SetSourceFilePath("mine.png");
  CRZMenuBGFrame* frame = menus.GetMainMenu()->GetBGFrame();
  frame->SetMenuBGFramInfo(&own);
  // The main page keeps its own picture when the first title goes, while the title page turns to
  // the title that is first now. After resetDefault() the main page does so too, rather than
  // return to the removed title.
  project.manager.slot_removeSouItems({project.Title(0)});
  EXPECT_EQ(frame->GetSourceFilePath(), "mine.png");
  EXPECT_EQ(behind(menus.GetTitleMenu(0)), timeline(0));
  frame->resetDefault();
  EXPECT_EQ(frame->GetSourceFilePath(), timeline(0));
}

}  // namespace
