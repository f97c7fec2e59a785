/*
 * Tests the menu editor the way a user works with it: most tests build a project from a short
 * script, then click, drag and type, and check the menu's items, their counterparts in the scene
 * or the pixels shown. Where the disc's look matters, a page is brought up to date, its movie's
 * source is opened and a frame of it is set against the editor's picture. Items that a test
 * changes directly, past the widget, show in the editor only after it has been told to update its
 * content.
 */
#include <QDrag>
#include <QMimeData>
#include <QTextBlock>

#include "EditedDisc.h"
#include "src/Project.h"

namespace {

using Elem = CRZMenuVisibleElem;

// The checks run in the constructor, so a temporary is enough. This is a 16:9 PAL disc with the
// full set of edits.
TEST(MenuEditor, ShowsWhatTheDiscWillShow) { CEditedDisc("paper-garden", true, true); }

// On both kinds of disc, and what is cropped, stretched or a photo too.
TEST(MenuEditor, ShowsTitlesAndChaptersWhereTheDiscShowsThem) {
  // Colour bars have many upright edges, so a picture that is shifted or stretched differs at
  // once. The shape is that of one pixel: 720 pixels at 64/45 are as wide as 1024 square ones, and
  // 1024 by 576 is 16:9.
  const auto film = [](const char* name, const char* size, const char* shape = "1") {
    return "import " + MakeClip(name, std::string("-f lavfi -i smptebars=s=") + size +
                                          ":r=5:d=6 -vf setsar=" + shape + " -c:v libx264 -preset ultrafast");
  };
  const auto photo = [](const char* name, const char* size) {
    return "import " + MakeClip(name, std::string("-f lavfi -i smptebars=s=") + size + " -frames:v 1");
  };
  // Each title has another relation of picture to frame: narrower, wider, upright, with oblong
  // pixels, cropped, zoomed, or made of photos. Two chapters or more give the chapter pages
  // several thumbnails to compare.
  MenuUser user("template stillwater;" + film("bars43.mp4", "320x240") + "; chapters even 2; title B;" +
                film("bars169.mp4", "320x180") + "; chapters even 2; title C;" +
                film("portrait.mp4", "180x320") + "; chapters even 2; title D;" +
                film("pal-wide.mp4", "720x576", "64/45") + "; chapters even 2; title E;" +
                film("cinema.mp4", "470x200") + "; crop 1 100 0 300 200; chapters even 2; title F;" +
                film("bars43.mp4", "320x240") + "; zoom 1 full; chapters even 2; title G;" +
                photo("photo.png", "1200x800") + ";" + photo("upright.png", "600x800") +
                "; chapters at 0 5; title H;" + film("bars43.mp4", "320x240") + "; zoom 1 16:9;" +
                photo("photo.png", "1200x800"));
  // Compares only the windows of the thumbnails, not the whole page. The assertion inside leaves
  // just this lambda, so a page that cannot be opened does not keep the others from being checked.
  const auto compare = [&](CRZMenuItem& page, const std::string& name) {
    page.UpdateQvlFile();
    ASSERT_TRUE(page.GetMovie()->UpdateAVSource());
    // The frame has to be fetched before the source is freed below.
    const QImage disc = PictureOf(page.GetMovie()->GetAVSourse(), 0);
    page.GetMovie()->FreeAVSource();
    const auto thumbnails =
        page.GetVisibleElems(Elem::ElemTypes(Elem::e_Thumbnail) | Elem::e_ThumbnailButton);
    for (size_t i = 0; i < thumbnails.size(); ++i) {
      const auto* button = dynamic_cast<const CRZMenuThumbnailButton*>(thumbnails[i]);
      const auto* shown =
          button ? button->GetThumbnailItem() : static_cast<const CRZMenuThumbnail*>(thumbnails[i]);
      // The editor's thumbnail picture may not be there yet. The wait lets events run on, so the
      // work that makes it can finish, for at most 20 seconds.
      EXPECT_TRUE(QTest::qWaitFor([&] { return QFile::exists(shown->GetThumbnailPicPath()); }, 20000));
      // Four pixels are taken off each side, so that the soft rim of the mask does not count: a
      // window of 100 by 80 is compared as 92 by 72.
      const QRect window = shown->GetMaskItem()->WindowIn(shown->GetElemRect()).adjusted(4, 4, -4, -4);
      EXPECT_LT(Difference(EditorView(page).copy(window), disc.copy(window)), 8) << name << " " << i + 1;
    }
  };
  // Both shapes are tried on one project, so the thumbnails also have to follow a change of the
  // aspect.
  for (const std::string aspect : {"4:3", "16:9"}) {
    user.project.Run("aspect " + aspect);
    const BlindPlayer preview(user.project);  // the titles get the frame of the disc
    compare(*user.menus.GetMainMenu(), aspect + " main page");
    for (CRZMenuItem* page : user.menus.GetTitleMenus()) {
      compare(*page, aspect + " " + page->GetMenuName().toStdString());
      for (int i = 0; i < page->GetContentNodeCount(); ++i)
        compare(*page->GetContentNode(i)->GetChildMenu(0),
                aspect + " chapters of " + page->GetContentNode(i)->GetContentName().toStdString());
    }
  }
}

// At its end a slideshow fades to black.
TEST(MenuEditor, LetsALonePhotoStandStill) {
  const std::string photo =
      "import " + MakeClip("white.png", "-f lavfi -i color=white:s=640x480 -frames:v 1");
  MenuUser user(photo + "; title B; " + photo + "; film");
  const BlindPlayer preview(user.project);
  // The main page shows titles as plain thumbnails, the other two pages as buttons, so each page
  // needs its own kind to look for.
  const std::pair<CRZMenuItem*, Elem::ElemType> pages[] = {
      {user.menus.GetMainMenu(), Elem::e_Thumbnail},
      {user.menus.GetTitleMenu(0), Elem::e_ThumbnailButton},
      {user.menus.GetTitleContentNode("B")->GetChildMenu(0), Elem::e_ThumbnailButton}};
  for (const auto& [page, kind] : pages) {
    page->UpdateQvlFile();
    ASSERT_TRUE(page->GetMovie()->UpdateAVSource());
    const QPoint middle = page->GetVisibleElems(kind).at(0)->GetElemRect().center();
    // The later moments are the point here: the white photo has a lightness near 255, and a fade
    // that had begun would pull it below 230.
    for (const int ms : {0, 3960, 15960})
      EXPECT_GT(PictureOf(page->GetMovie()->GetAVSourse(), ms).pixelColor(middle).lightness(), 230)
          << page->GetMenuName().toStdString() << " at " << ms;
    page->GetMovie()->FreeAVSource();
  }
}

// Some fonts draw the accents of capitals above their lines.
TEST(MenuEditor, ShowsEveryLetterWhole) {
  for (const char* face : {"TeX Gyre Adventor", "Vollkorn", "Bebas Neue", "Quicksand"})
    for (const int size : {11, 27, 48, 72}) {
      // A page by itself, with no project or editor around it, so only the drawing of the text can
      // make a difference.
      CRZMenuItem page(e_MainMenu, Manager());
      auto* text = new CRZMenuText;
      // Marks above and below the letters, an empty line, Chinese letters for which a Latin face
      // needs a substitute, and letters that may reach out of their own width.
      text->SetText("ÄgÇ ỘpŞ\n\n中文 fj");
      text->SetFaceName(face);
      text->SetFontSize(size);
      text->SetColor(Qt::white);
      // The place leaves free ground on all sides, so letters that reach beyond their box still
      // fall inside the picture.
      text->SetHome({100, 100, 400, 200});
      page.AddVisibleElem(text);
      page.UpdateQvlFile();
      ASSERT_TRUE(page.GetMovie()->UpdateAVSource());
      const QImage view = EditorView(page), disc = PictureOf(page.GetMovie()->GetAVSourse(), 0);
      // The greatest difference of a single pixel counts, since a cut accent is so small that it
      // would vanish in an average.
      int most = 0;  // the edges of letters are a little harder on one of them
      for (int y = 0; y < view.height(); ++y)
        for (int x = 0; x < view.width(); ++x)
          most = std::max(most, std::abs(qGray(view.pixel(x, y)) - qGray(disc.pixel(x, y))));
      EXPECT_LT(most, 64) << face << " " << size;
    }
}

TEST(MenuEditor, UndoesTypingAlsoAfterTheTextGotAnotherSize) {
  MenuUser user("film");
  const CRZMenuText* text = user.AddText(user.menus.GetMainMenu());
  const QString before = text->GetText();
  QTest::keyClicks(user.view, "2019");
  // Comes after the typing, so the undo below has to pass over a change of size.
  emit user.fontPanel->signal_FontSizeChanged(60);
  const auto lineHeight = [&] {
    return user.ItemOf<VRZMenuTextItem>(text)->document()->lastBlock().blockFormat().lineHeight();
  };
  // Taken after the change of size: undoing the letters must not bring back the line height of the
  // old size.
  const double high = lineHeight();
  // Typed letters may be undone one by one or together, so up to five steps are allowed for the
  // four of them, and the loop ends as soon as the old words are back.
  for (int i = 0; i < 5 && text->GetText() != before; ++i)
    QTest::keyClick(user.view, Qt::Key_Z, Qt::ControlModifier);
  EXPECT_EQ(text->GetText(), before);
  EXPECT_EQ(lineHeight(), high) << "or the disc would show its lines elsewhere";
}

// The empty line in the middle and the return at the end must both be kept, neither dropped nor
// doubled.
TEST(MenuEditor, MakesABlankLineOfTwoReturns) {
  MenuUser user("film");
  const CRZMenuText* text = user.AddText(user.menus.GetMainMenu());
  user.Type(text, "Summer\n\n2019\n");
  EXPECT_EQ(text->GetText(), "Summer\n\n2019\n");
}

TEST(MenuEditor, TypesOnAfterAListOfTheFontPanelWasLookedAt) {
  MenuUser user("film");
  const CRZMenuText* text = user.AddText(user.menus.GetMainMenu());
  user.Click(user.Inside(text));
  for (const char* list : {"fontComboBox", "cbxSize", "cbxColor"}) {
    user.Find<QComboBox>(list)->showPopup();
    // Keys go to whatever widget has the focus, not to the view by name. Escape thus reaches the
    // open list, and the letters that follow arrive in the text only if closing the list gave the
    // focus back.
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape);
    QTest::keyClicks(QApplication::focusWidget(), list);
  }
  // Each round typed the name of its list, so a missing piece tells after which list the focus was
  // lost. The prompt must be gone too, as the first letters replace it.
  EXPECT_EQ(text->GetText(), "fontComboBoxcbxSizecbxColor");
}

TEST(MenuEditor, KeepsTheFontPanelBesideItsTextInAWindowOfAnySize) {
  MenuUser user("film");
  const CRZMenuText* text = user.AddText(user.menus.GetMainMenu());
  // Takes the text from its place at (20, 20) to about (420, 320), where the panel can come into
  // its way on several sides.
  user.Drag(user.Edge(text), {400, 300});
  user.Click(user.Inside(text));
  // Small, large and small again: a panel that moved outward in the large window has to come back
  // in when the window shrinks.
  for (const QSize size : {QSize(800, 560), QSize(1500, 950), QSize(900, 700)}) {
    user.page->resize(size);
    const QRect panel = user.fontPanel->geometry();
    EXPECT_TRUE(user.editor->rect().contains(panel)) << size.width();
    // The panel's place counts from the editor and the text's from the view, so the panel is
    // shifted by the view's position first. Only the first 30 by 30 pixels of the text have to
    // stay free.
    EXPECT_FALSE(
        panel.translated(-user.view->pos())
            .intersects(user.view->mapFromScene(QRectF(text->GetDrawPos(), QSizeF(30, 30))).boundingRect()))
        << size.width();
  }
}

TEST(MenuEditor, LetsTheFontPanelBeDraggedAwayWhileATextIsTyped) {
  MenuUser user("film");
  const CRZMenuText* text = user.AddText(user.menus.GetMainMenu());
  user.Click(user.Inside(text));
  // The events go to the window rather than to the panel, so Qt itself has to find the widget
  // under the mouse, as with a real mouse.
  QWindow* window = user.page->windowHandle();
  const QPoint before = user.fontPanel->pos(), way(90, 140);
  const QPoint ground = user.fontPanel->mapTo(user.page, QPoint(3, 30));
  QTest::mousePress(window, Qt::LeftButton, {}, ground);
  QTest::mouseMove(window, ground + way);
  QTest::mouseRelease(window, Qt::LeftButton, {}, ground + way);
  // A movement after the release must not drag any more, so the panel is expected where it was let
  // go.
  QTest::mouseMove(window, ground);
  EXPECT_EQ(user.fontPanel->pos(), before + way);
  // Dragging the panel must not have taken the focus from the text.
  QTest::keyClicks(QApplication::focusWidget(), "Coast");
  EXPECT_EQ(text->GetText(), "Coast");
}

TEST(MenuEditor, LetsNothingGoWhereItCannotBeFetchedBack) {
  MenuUser user("aspect 16:9; film");
  const CRZMenuItem* main = user.menus.GetMainMenu();
  const auto* label =
      static_cast<CRZMenuTextButton*>(main->GetVisibleElems(Elem::e_TextButton).at(0))->GetTextItem();
  const Elem* thumbnail = main->GetVisibleElems(Elem::e_Thumbnail).at(0);
  CRZMenuText* text = user.AddText(main);
  // A picture, the label of a button and a free text are each pulled far beyond every side, as 900
  // pixels are more than the page has in either direction.
  for (const Elem* elem : {thumbnail, static_cast<const Elem*>(label), static_cast<const Elem*>(text)})
    for (const QPoint way : {QPoint(-900, 0), {900, 0}, {0, -900}, {0, 900}, {-900, 900}}) {
      SCOPED_TRACE(testing::PrintToString(std::array<int, 3>{elem->GetElemType(), way.x(), way.y()}));
      // The point where the element can still be grabbed, empty if there is none. The assertion
      // has to come before the value is used.
      const std::optional<QPointF> from = user.HoldOf(elem);
      ASSERT_TRUE(from);
      user.Drag(*from, way);
      user.page->resize(875, 480);  // in the program's window as it is at first
      const std::optional<QPointF> strip = user.HoldOf(elem);
      ASSERT_TRUE(strip);
      // Pulls the strip that is left to (360, 200), so the element has to come back into the
      // middle of the page.
      user.Drag(*strip, QPointF(360, 200) - *strip);
      EXPECT_TRUE(QRect(200, 50, 400, 300).intersects(elem->GetElemRect()));
      // Back to the large window, so that the next way starts under the same conditions.
      user.page->resize(1200, 720);
    }

  user.Type(text, "A long walk along the coast");
  // A long text pulled to the left keeps only its end in sight. With three letters in its place
  // that end is gone, so the editor has to bring the text back by itself.
  user.Drag(*user.HoldOf(text), {-900, 0});
  user.Type(text, "Sea");
  EXPECT_TRUE(user.HoldOf(text)) << "it got shorter";
}

// Two labels and a heading on one board, and a third label that comes later.
TEST(MenuEditor, MovesAndEnlargesABoardAndAllThatLiesOnItAsOne) {
  MenuUser user("template stillwater; film");
  CRZMenuItem* main = user.menus.GetMainMenu();
  const auto labels = main->GetVisibleElems(Elem::e_TextButton);
  auto* board = new CRZMenuDecorationPic;
  board->SetPicFilePath(user.Picture("teal"));
  // Made from the first label so that the board reaches under the second one too. A label of 100
  // by 30 at (50, 200) gives a board of 152 by 180 at (38, 160).
  board->SetHome(labels[0]->GetElemRect().adjusted(-12, -40, 40, 110));
  main->AddVisibleElem(board);
  auto* heading = new CRZMenuText;
  heading->SetText("At the lake");
  heading->SetHome({board->GetElemPos() + QPoint(20, 5), QSize(100, 28)});
  main->AddVisibleElem(heading);
  // The layers must be set once both elements are in, before the editor draws them anew.
  main->UpdateVisibleElemsLayer();
  user.editor->slot_UpdateMenuContent();

  std::vector<Elem*> all = {labels[0], labels[1], heading};
  // Checks each element against the original rectangles: its distance from the board's corner, its
  // width and its letters must all have grown by the same factor. What lay 20 pixels to the right
  // of that corner must lie 30 to the right at a zoom of 1.5.
  const auto expectInPlace = [&](double zoom) {
    for (const Elem* elem : all) {
      const QPointF apart = elem->GetElemOrgRect().topLeft() - board->GetElemOrgRect().topLeft();
      const QPointF off = elem->GetElemPos() - board->GetElemPos() - apart * zoom;
      EXPECT_LE(off.manhattanLength(), 3) << elem->GetElemType();
      EXPECT_NEAR(elem->GetWidth(), elem->GetElemOrgRect().width() * zoom, 3);
      const auto* button = dynamic_cast<const CRZMenuTextButton*>(elem);
      const CRZMenuText* text = button ? button->GetTextItem() : static_cast<const CRZMenuText*>(elem);
      // Labels start with letters of size 27, the heading with 20.
      EXPECT_NEAR(text->GetFontSize(), (button ? 27 : 20) * zoom, 1);
      // The items in the scene must have followed as well, not only the menu's own data.
      EXPECT_EQ(user.ItemOf<VRZMenuTextItem>(text)->pos(), text->GetDrawPos());
      EXPECT_EQ(user.ItemOf<VRZMenuTextItem>(text)->font(), text->GetFont());
    }
  };
  const auto drag = [&](QPointF from, QPointF way) {
    const QPoint before = board->GetElemPos();
    user.Drag(from, way);
    EXPECT_LE((board->GetElemPos() - before - way).manhattanLength(), 3);
    expectInPlace(1);
  };
  // The group is pulled by a label, then by the heading, then by the board itself, and each time
  // all of it has to move by the same way without changing its size.
  drag(user.Edge(static_cast<const CRZMenuTextButton*>(labels[1])->GetTextItem()), {-20, -60});
  drag(user.Edge(heading), {-60, -70});
  drag(board->GetElemPos() + QPoint(180, 100), {-5, -30});

  const int width = board->GetWidth();
  // Pulling the corner by 0.47 of the width makes a board of 200 pixels 294 wide, a zoom of 1.47.
  // The zoom that was really reached is read back, as rounding shifts it a little.
  user.Drag(user.Corner(board), {0.47 * width, 0});
  const double zoom = board->GetCurZoomRatio();
  EXPECT_NEAR(zoom, 1.47, 0.05);
  expectInPlace(zoom);
  // Turning the remark page on brings a third label, which must take its place and size on the
  // board that is already enlarged.
  user.menus.SetEnableInstructionMenu(true);
  all = {labels[0], labels[1], main->GetVisibleElems(Elem::e_TextButton).at(2)};
  expectInPlace(zoom);

  // The two ways cancel each other out, so the first label comes back over the left edge, where
  // the earlier drags had taken it. The second label must still stand exactly below it.
  for (const double way : {130., -130.})
    user.Drag(user.Edge(static_cast<const CRZMenuTextButton*>(labels[0])->GetTextItem()), {way, 0});
  EXPECT_LT(labels[0]->GetElemPos().x(), 0);
  EXPECT_EQ(labels[0]->GetElemPos().x(), labels[1]->GetElemPos().x()) << "one column, over the edge too";
}

TEST(MenuEditor, PullsTheCornerThatIsSeenWhereTwoPlatesTouch) {
  MenuUser user("template kite-day; film");
  const auto plates = user.menus.GetMainMenu()->GetVisibleElems(Elem::e_DecorationPic);
  const QRect upper = plates.at(0)->GetElemRect(), lower = plates.at(1)->GetElemRect();
  // Taken from a QRectF, because the bottom right of a QRect lies one pixel further in.
  const QPointF corner = QRectF(upper).bottomRight();
  // Selects the upper plate by a point well inside it.
  user.Click(corner - QPoint(12, 20));
  // Starts two pixels below the upper plate, where the lower one may lie under the mouse. The
  // corner of the selected plate has to win: it grows by 40, and the other plate does not stir.
  user.Drag(corner + QPoint(0, 2), {40, 8});
  EXPECT_NEAR(plates[0]->GetWidth(), upper.width() + 40, 2);
  EXPECT_EQ(plates[1]->GetElemRect(), lower);
}

TEST(MenuEditor, GivesARemarkTheWidthOfItsPanel) {
  MenuUser user("remark on; film");
  user.Pick("Remark Menu");
  auto* panel = static_cast<CRZMenuTextPic*>(
      user.menus.GetInstructionMenu()->GetVisibleElems(Elem::e_DecorationPic).at(0));
  const CRZMenuText* text = panel->GetTextItem();
  user.Type(text, "What we have seen, eaten and sung on our way from one end of the island to the other.");
  // Pulling the panel must break the lines anew and leave the letters at their size, unlike the
  // pull at a board.
  const QFont letters = text->GetFont();
  for (const double way : {-150., 60.}) {
    user.Drag(user.Corner(panel), {way, way});
    const auto* item = user.ItemOf<VRZMenuTextItem>(text);
    const QRectF lines = item->sceneBoundingRect(), room = panel->GetElemRect();
    EXPECT_GT(lines.left(), room.left());
    // The lines must fill the panel, with margins on the left and right that differ by no more
    // than six pixels.
    EXPECT_NEAR(lines.left() - room.left(), room.right() - lines.right(), 6) << "both margins";
    EXPECT_EQ(text->GetFont(), letters);
  }
}

TEST(MenuEditor, GivesAButtonThatWasLeftBlankItsWordsBack) {
  MenuUser user("film");
  const CRZMenuItem* main = user.menus.GetMainMenu();
  const CRZMenuText* label =
      static_cast<CRZMenuTextButton*>(main->GetVisibleElems(Elem::e_TextButton).at(0))->GetTextItem();
  // A free text as the counterpart: it may stay blank, while a button has to get its words back.
  const CRZMenuText* text = user.AddText(main);
  // Words of the user's own, so that what comes back is the last wording and not the one of the
  // template.
  user.Type(label, "Watch");
  // A click on empty ground ends the typing.
  user.Click({700, 20});
  // Several ways to leave nothing that can be read: removing all, typing a space over it, taking
  // the letters away one by one, which needs five strokes for Watch, or leaving only line ends.
  const std::initializer_list<Qt::Key> ways[] = {{Qt::Key_Delete},
                                                 {Qt::Key_Space},
                                                 {Qt::Key_End, Qt::Key_Backspace, Qt::Key_Backspace,
                                                  Qt::Key_Backspace, Qt::Key_Backspace, Qt::Key_Backspace},
                                                 {Qt::Key_Return, Qt::Key_Return}};
  for (const auto& keys : ways)
    for (const CRZMenuText* one : {label, text}) {
      user.Click(user.Inside(one));
      for (const Qt::Key key : keys) QTest::keyClick(user.view, key);
      // Checked while the typing still goes on: the label must not pass on its blank state even
      // for a moment.
      EXPECT_EQ(label->GetText(), "Watch") << "should the disc be made now";
      user.Click({700, 20});
      // Trimmed, because a free text may keep the space or the line ends that were typed.
      EXPECT_EQ(one->GetText().trimmed(), one == label ? "Watch" : "");
      EXPECT_EQ(user.ItemOf<VRZMenuTextItem>(one)->toPlainText(), one->GetText());
      // Gives the free text letters again, so that the next way has something to remove.
      if (one == text) user.ItemOf<VRZMenuTextItem>(text)->setPlainText("Text");
    }
}

TEST(MenuEditor, LeavesADiscThatPlaysWhenAButtonLiesOffThePage) {
  MenuUser user("menu 2; film");
  // Set on the item itself, as dragging would not let the button go that far.
  user.menus.GetMainMenu()->GetVisibleElems(Elem::e_TextButton).at(1)->SetElemPos({-500, 300});
  user.project.Run("run");
  CDiscPlayer player(user.Disc());
  // The button that stayed on the page must still lead to the first title.
  player.Press(1);
  player.Screen();
  EXPECT_EQ(player.Title(), 1);
}

TEST(MenuEditor, ResizesByTheCornersInShapeAndWithinLimits) {
  MenuUser user("film");
  Elem* thumbnail = user.menus.GetMainMenu()->GetVisibleElems(Elem::e_Thumbnail).at(0);
  const QRect home(300, 200, 100, 50);
  // Where the mouse takes hold, how far it goes, and what should come of it. A pull of (20, 5) at
  // the lower right would make the width 1.2 times and the height 1.1 times as large; the greater
  // factor rules, so 100 by 50 becomes 120 by 60. The corner opposite the pulled one stays: (2,
  // -25) at the upper right gives 150 by 75 with the bottom still at 250, so the top goes to 175.
  // The last case takes hold of the middle and so moves the thumbnail.
  const struct {
    QPoint corner, way;
    QRect after;
  } cases[] = {
      {{400, 250}, {20, 5}, {300, 200, 120, 60}},
      {{300, 200}, {-20, -5}, {280, 190, 120, 60}},
      {{400, 200}, {2, -25}, {300, 175, 150, 75}},
      {{300, 250}, {20, -30}, {320, 200, 80, 40}},
      {{400, 250}, {3, 3}, home},                       // too short a way
      {{400, 250}, {-50, 0}, home},                     // the side that shrinks less decides
      {{400, 250}, {-90, -45}, {300, 200, 55, 28}},     // as far as it was allowed on the way
      {{400, 250}, {310, 0}, {300, 200, 255, 128}},     // likewise
      {{350, 225}, {-330, -210}, {-30, -10, 100, 50}},  // moved, and nothing holds it on the page
  };
  for (const auto& [corner, way, after] : cases) {
    // Each case starts from the same rectangle, so no case depends on the one before.
    thumbnail->SetHome(home);
    user.editor->slot_UpdateMenuContent();
    user.Drag(corner, way);
    const QRect now = thumbnail->GetElemRect();
    // The errors of both corners are added up, so place and size share one allowance of three
    // pixels.
    EXPECT_LE((now.topLeft() - after.topLeft()).manhattanLength() +
                  (now.bottomRight() - after.bottomRight()).manhattanLength(),
              3)
        << testing::PrintToString(std::array{way.x(), way.y(), now.x(), now.y(), now.width(), now.height()});
  }
}

TEST(MenuEditor, StylesOneTextOrAllOfThePage) {
  MenuUser user("film");
  const CRZMenuItem* main = user.menus.GetMainMenu();
  const auto* heading = static_cast<CRZMenuText*>(main->GetVisibleElems(Elem::e_Text).at(0));
  CRZMenuText* label =
      static_cast<CRZMenuTextButton*>(main->GetVisibleElems(Elem::e_TextButton).at(0))->GetTextItem();
  // Kept from before any styling, to be compared after the reset at the end.
  const QFont labelsOwn = label->GetFont();
  CRZMenuText* text = user.AddText(main);
  // The font list cannot offer this face, so a panel that writes its own choice back when it opens
  // would lose the name.
  text->SetFaceName("Not installed");
  user.editor->slot_UpdateMenuContent();

  user.Click(user.Inside(text));
  EXPECT_TRUE(user.fontPanel->isVisible());
  EXPECT_TRUE(user.editor->rect().contains(user.fontPanel->geometry()));
  EXPECT_EQ(text->GetFaceName(), "Not installed");
  // Fonts differ in their leading, which must never add up in a text's place.
  for (const char* face : {"Liberation Serif", "Vollkorn", "Liberation Sans"}) {
    user.Find<QComboBox>("fontComboBox")->setCurrentText(face);
    user.Find<QComboBox>("cbxSize")->setCurrentText("72");
    // The place where a new text is put. It must hold through all faces and sizes, and the item in
    // the scene must match it too.
    EXPECT_EQ(text->GetElemPos(), QPoint(20, 20));
    EXPECT_EQ(user.ItemOf<VRZMenuTextItem>(text)->pos(), text->GetDrawPos());
  }
  // The panel has to open to the right of the text, even at size 72. The text's right edge is
  // turned from scene to view coordinates, then counted from the editor, with two pixels to spare.
  EXPECT_GT(
      user.fontPanel->x(),
      user.view->x() +
          user.view->mapFromScene(user.ItemOf<VRZMenuTextItem>(text)->sceneBoundingRect().topRight()).x() -
          2);
  QTest::mouseClick(user.Find("btnStrikeout"), Qt::LeftButton);
  // A click on a style button must leave the focus in the view, or the next letters would not
  // reach the text.
  EXPECT_TRUE(user.view->hasFocus());
  EXPECT_FALSE(heading->GetStrikeout());

  // Passes the look of this text on to the heading and to the label of the button, but only on
  // this page: the title page below keeps its own.
  user.Find("btnApply")->click();
  EXPECT_EQ(heading->GetFont(), text->GetFont());
  EXPECT_EQ(user.ItemOf<VRZMenuTextItem>(label)->font(), text->GetFont());
  EXPECT_FALSE(static_cast<CRZMenuText*>(user.menus.GetTitleMenu(0)->GetVisibleElems(Elem::e_Text).at(0))
                   ->GetStrikeout());
  // The label is selected without being typed in, and in that state the panel is hidden.
  user.ItemOf<VRZMenuTextItem>(label)->setSelected(true);
  EXPECT_FALSE(user.fontPanel->isVisible());
  user.editor->slot_resetDefaultFont();
  EXPECT_EQ(user.ItemOf<VRZMenuTextItem>(label)->font(), labelsOwn);

  user.Delete(label);
  // The text of a button cannot be deleted by itself, so its item must still be there.
  EXPECT_TRUE(user.ItemOf<VRZMenuTextItem>(label));
}

TEST(MenuEditor, ShowsEachStyleOfTheFontPanelOnThePage) {
  MenuUser user("film");
  CRZMenuItem* main = user.menus.GetMainMenu();
  CRZMenuText* text = user.AddText(main);
  // Returns a function that makes the choice only when the loop calls it. The names are copied
  // into it, while the user is held by reference and has to outlive the table.
  const auto choose = [&](const char* list, const char* entry) {
    return [=, &user] { user.Find<QComboBox>(list)->setCurrentText(entry); };
  };
  const auto press = [&](const char* button) {
    return [=, &user] { QTest::mouseClick(user.Find(button), Qt::LeftButton); };
  };
  // Each style has a way to set it and a way to read it from the text. Bold is compared with its
  // state at the time the table is built, as a text may be bold from the start; the other three
  // switches are expected to go from off to on.
  const struct {
    const char* name;
    std::function<void()> use;
    std::function<bool()> isSo;
  } styles[] = {
      {"face", choose("fontComboBox", "Liberation Serif"),
       [=] { return text->GetFaceName() == "Liberation Serif"; }},
      {"size", choose("cbxSize", "48"), [=] { return text->GetFontSize() == 48; }},
      {"colour", choose("cbxColor", "Dark blue"), [=] { return text->GetColor() == Qt::darkBlue; }},
      {"bold", press("btnBold"), [=, was = text->GetBold()] { return text->GetBold() != was; }},
      {"italic", press("btnItalic"), [=] { return text->GetItalic(); }},
      {"underline", press("btnUnderline"), [=] { return text->GetUnderline(); }},
      {"strikeout", press("btnStrikeout"), [=] { return text->GetStrikeout(); }},
  };
  for (const auto& [name, use, isSo] : styles) {
    const QImage before = EditorView(*user.editor);
    user.Click(user.Inside(text));
    use();
    EXPECT_TRUE(isSo()) << name;
    // Three things must hold: the text has the style, the editor's picture has changed, and it
    // equals a fresh picture of the page, so the editor shows no more and no less than the page
    // holds.
    const QImage after = EditorView(*user.editor);
    EXPECT_NE(after, before) << name;
    EXPECT_EQ(after, EditorView(*main)) << name;
  }
}

TEST(MenuEditor, KeepsALabelOnItsLineWhenItsLettersComeFromAnotherFace) {
  MenuUser user("template stillwater; film");
  const auto* play =
      static_cast<CRZMenuTextButton*>(user.menus.GetMainMenu()->GetVisibleElems(Elem::e_TextButton).at(0));
  const auto* item = user.ItemOf<VRZMenuTextItem>(play->GetTextItem());
  // The height at which the letters stand: the item's own place plus the first line's offset and
  // ascent. If a substitute face raises the ascent from 25 to 30, the item has to move up by 5 to
  // keep this sum.
  const auto baseline = [&] {
    const QTextLine first = item->document()->firstBlock().layout()->lineAt(0);
    return item->y() + first.y() + first.ascent();
  };
  const double line = baseline();
  const QPoint place = play->GetElemPos();
  user.Type(play->GetTextItem(), "播放");
  EXPECT_NEAR(baseline(), line, 0.5);
  // The item moves for the sake of the line, so the place the text reports for drawing must have
  // moved with it, while the button stays where it was.
  EXPECT_EQ(item->pos(), play->GetTextItem()->GetDrawPos());
  EXPECT_EQ(play->GetElemPos(), place);
}

TEST(MenuEditor, TypesIntoTheTextThatWasJustAdded) {
  MenuUser user("film");
  const CRZMenuItem* page = user.menus.GetMainMenu();
  const auto* heading = static_cast<CRZMenuText*>(page->GetVisibleElems(Elem::e_Text).at(0));
  // Puts the typing into the heading first, so the new text has to take it over without a click.
  user.Type(heading, "Norway");
  const CRZMenuText* added = user.AddText(page);
  QTest::keyClicks(user.view, "2019");
  EXPECT_EQ(heading->GetText(), "Norway");
  EXPECT_EQ(added->GetText(), "2019");
}

TEST(MenuEditor, DeletesOneLetterOfATextThatIsBeingTyped) {
  MenuUser user("film");
  const CRZMenuItem* page = user.menus.GetMainMenu();
  const CRZMenuText* text = user.AddText(page);
  // A click at the edge sets the cursor without marking the words, so the letters that follow are
  // added and do not replace the prompt.
  user.Click(user.Edge(text));
  QTest::keyClicks(user.view, "ss");
  for (const Qt::Key key : {Qt::Key_Home, Qt::Key_Delete}) QTest::keyClick(user.view, key);
  // While a text is being typed, the delete key may take one letter but not the whole element.
  EXPECT_EQ(page->GetVisibleElems(Elem::e_Text).back(), text);
  // Two letters came and one went, so five are right for a prompt of four.
  EXPECT_EQ(text->GetText().size(), 5);
  user.Delete(text);
  // The pointer is only compared here, as the text itself may be gone. The page still has its
  // heading, so the list is not empty.
  EXPECT_NE(page->GetVisibleElems(Elem::e_Text).back(), text);
}

TEST(MenuEditor, DragsNoWordsOutOfAText) {
  MenuUser user("film");
  const Elem* heading = user.menus.GetMainMenu()->GetVisibleElems(Elem::e_Text).at(0);
  const QPointF middle = user.ItemOf<VRZMenuTextItem>(heading)->sceneBoundingRect().center();
  // Starts the typing, so that the drag that follows begins on words and not on an element that
  // could be moved.
  user.Click(middle);
  user.Drag(middle, {0, 50});
  // Qt keeps a running drag as a child of the widget it came from, so none may be found there.
  EXPECT_EQ(user.view->viewport()->findChild<QDrag*>(), nullptr);
}

TEST(MenuEditor, PastesWordsWithoutTheirLook) {
  MenuUser user("film");
  const CRZMenuText* text = user.AddText(user.menus.GetMainMenu());
  auto* copied = new QMimeData;
  // Offers the same word with and without its look, as a browser does, so the editor has to choose
  // the plain one.
  copied->setHtml("<h1 style='color:red'>Lofoten</h1>");
  copied->setText("Lofoten");
  // The clipboard takes over the data, so it must not be deleted here.
  QGuiApplication::clipboard()->setMimeData(copied);
  user.Click(user.Inside(text));
  QTest::keySequence(user.view, QKeySequence::Paste);
  EXPECT_EQ(text->GetText(), "Lofoten");
  // The words alone could be right while the item still carries the red heading style. A fresh
  // picture of the page would not have it and so would differ.
  EXPECT_EQ(EditorView(*user.editor), EditorView(*user.menus.GetMainMenu()));
}

TEST(MenuEditor, TakesTheResultOfADialogForOnePageOrForAll) {
  MenuUser user("film; title Second; film");
  const auto seenAt = [&](QPointF at) { return EditorView(*user.editor).pixelColor(at.toPoint()); };
  const Elem* first = user.menus.GetTitleContentNode("Title1")->GetNodeViewElem();
  const Elem* second = user.menus.GetTitleContentNode("Second")->GetNodeViewElem();

  user.Pick("Second");
  const QImage before = EditorView(*user.editor);
  user.Use("btnCustomizeBG", user.Choosing(user.Picture("teal")), QDialogButtonBox::Cancel);
  // Makes the editor draw again, so that a background that was taken over in spite of Cancel would
  // come to light.
  user.editor->slot_UpdateMenuContent();
  EXPECT_EQ(EditorView(*user.editor), before);
  user.Use("btnCustomizeBG", user.Choosing(user.Picture("teal")));
  // A picture kept from the first choice would still show teal.
  user.Use("btnCustomizeBG", user.Choosing(user.Picture("olive")));  // into the same file
  // A point close to the left edge, where only the background shows.
  EXPECT_EQ(seenAt({5, 270}), QColor("olive"));
  EXPECT_EQ(user.menus.GetMainMenu()->GetBGFrame()->GetBGMode(), CRZMenuBGFrame::e_TemplateDefault);
  // With the second argument set, the choice goes to all pages, so the main page has to show it
  // too.
  user.Use("btnCustomizeBG", user.Choosing(user.Picture("teal"), true));
  EXPECT_EQ(EditorView(*user.menus.GetMainMenu()).pixelColor(5, 270), QColor("teal"));

  // Two films one after the other, so the second has to push out the still of the first. Only the
  // hue is compared, since encoding a film shifts its colours a little.
  for (const std::string colour : {"blue", "lime"}) {
    user.Click(user.Middle(second));
    user.Use("btnCustomizeThumbnail",
             user.Choosing(
                 MakeClip(colour + "-still.mp4", "-f lavfi -i color=" + colour + ":s=64x48:d=2").c_str()));
    EXPECT_NEAR(seenAt(user.Middle(second)).hue(), QColor(colour.c_str()).hue(), 10);
  }
  // Neither blue nor lime has any red in it, so this shows that the first title kept its own
  // picture.
  EXPECT_GT(seenAt(user.Middle(first)).red(), 200);
  user.Click(user.Middle(second));
  user.Use("btnCustomizeThumbnail", user.Choosing(user.Picture("navy"), true));
  // A picture file is not encoded as a film, so here the colour has to be exact.
  EXPECT_EQ(seenAt(user.Middle(first)), QColor("navy"));

  // The first round changes only the page that is shown, so the music of the main page stays on;
  // the second one applies to all and turns it off there too.
  for (const bool forAll : {false, true}) {
    user.Use("btnCustomizeBGMusic", [&](QDialog& dialog) {
      dialog.findChild<QCheckBox*>("cbxEnableBGMusic")->setChecked(false);
      dialog.findChild<QCheckBox*>("cbxApplyToAll")->setChecked(forAll);
    });
    EXPECT_FALSE(user.menus.GetTitleMenu(0)->GetBGMusic()->GetEnabled());
    EXPECT_EQ(user.menus.GetMainMenu()->GetBGMusic()->GetEnabled(), !forAll);
  }
}

}  // namespace
