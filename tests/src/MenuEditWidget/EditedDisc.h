/*
 * Edits the pages of one project by hand, makes the disc from it and compares each page read back
 * from the disc with the picture the editor gave. All of this runs in the constructor: an edit of
 * a page ends by putting the page and its picture into a shared list, and after the run that list
 * is walked in step with the pages found on the disc. The two are matched by position alone, so
 * pages must be edited in disc order. Pictures may differ by a small shift or blur, and button
 * rectangles by a few pixels.
 */
#pragma once

#include "MenuUser.h"
#include "ProjectData/DiscFrame.h"
#include "ProjectData/menu/CRZMenuDecoration.h"
#include "road/Explorer.h"

// Types own words on every kind of page, or changes everything there by hand, makes the disc, and holds it
// against what the editor showed.
class CEditedDisc : MenuUser {
 public:
  // Words leaves the layout as it is and only retypes, while Everything also drags, resizes,
  // restyles and deletes. The main page's thumbnail and the backgrounds of the remark and chapter
  // pages are replaced either way.
  enum Edits { Words, Everything };

  // The red film has the shape of the disc, lime and blue have the other one, so both fitting and
  // letterboxed films occur on every disc. Film must stay static, because it is called here before
  // this object's own members exist.
  CEditedDisc(const std::string& look, bool wide, bool pal, Edits edits = Everything)
      : MenuUser("template " + look + "; aspect " + (wide ? "16:9" : "4:3") + "; standard " +
                 (pal ? "pal" : "ntsc") + "; remark on; quality 8000; import " + Film("red", wide) +
                 "; import " + Film("lime", !wide) + "; title Second; import " + Film("blue", !wide)),
        look_(look),
        wide_(wide),
        edits_(edits) {
    // In the order in which they lie on the disc.
    Edit("Main Menu", menus.GetMainMenu());
    Edit("Title Page1", menus.GetTitleMenu(0));
    Edit("Remark Menu", menus.GetInstructionMenu());
    // The script names only its second title, so the first one goes by the name Title1.
    Edit("Chapter Page1", menus.GetTitleContentNode("Title1")->GetChildMenu(0));
    project.Run("run");

    const CExplorer disc(Disc(), colours_);
    // Each colour has to turn up exactly once, in whatever order.
    EXPECT_THAT(disc.films, testing::UnorderedElementsAreArray(colours_));
    // A wrong count is reported but does not end the test: the loop stops at the shorter list, so
    // the pages that are there still get compared.
    EXPECT_EQ(disc.pages.size(), seen_.size());
    auto screen = disc.pages.begin();
    for (size_t i = 0; i < std::min(seen_.size(), disc.pages.size()); ++i, ++screen) {
      SCOPED_TRACE(seen_[i].first->GetMenuName().toStdString());
      ExpectSamePicture(*seen_[i].first, seen_[i].second, screen->second.picture);
      ExpectHighlights(*seen_[i].first, screen->second);
    }
  }

 private:
  static std::string Film(const std::string& colour, bool wide) {
    return MakeClip(colour + (wide ? "-wide.mp4" : ".mp4"),
                    "-f lavfi -i color=" + colour + (wide ? ":s=320x180" : ":s=320x240") + ":r=25:d=3");
  }

  // The page must be picked first, since the later steps act on what the editor shows, and its
  // picture must be taken last, or it would lack some of the changes.
  void Edit(const char* name, CRZMenuItem* shown) {
    SCOPED_TRACE(name);
    Pick(name);
    if (edits_ == Words) {
      TypeWords(shown);
    } else {
      EditPictures(shown);
      EditTexts(shown);
    }
    if (shown->GetMenuType() == e_MainMenu) {
      // The click selects the thumbnail that the button is to change.
      Click(Middle(shown->GetVisibleElems(Elem::e_Thumbnail).at(0)));
      Use("btnCustomizeThumbnail", Choosing(Picture("teal")));
      if (look_ == "kite-day")
        Use("btnCustomizeBG", Choosing(Picture("silver")));  // its kites never stand still
    }
    if (shown->GetMenuType() == e_ChapterMenu) Use("btnCustomizeBG", Choosing(Picture("gray")));
    // This background is a film of the shape that the disc does not have, so it also checks how a
    // moving background is fitted.
    if (shown->GetMenuType() == e_InstructionMenu)
      Use("btnCustomizeBG", Choosing(Film("navy", !wide_).c_str()));
    seen_.emplace_back(shown, EditorView(*editor));
  }

  void TypeWords(const CRZMenuItem* shown) {
    for (const Elem* heading : shown->GetVisibleElems(Elem::e_Text))
      Type(static_cast<const CRZMenuText*>(heading), "Sommerurlaub an der Ostsee '26");
    for (const Elem* button : shown->GetVisibleElems(Elem::e_TextButton))
      Type(static_cast<const CRZMenuTextButton*>(button)->GetTextItem(), "Szenenauswahl");
    for (const Elem* elem : shown->GetVisibleElems(Elem::e_DecorationPic))
      if (const auto* note = dynamic_cast<const CRZMenuTextPic*>(elem))  // only the editor shows its prompt
        Type(note->GetTextItem(), "Danke, dass ihr alle da wart!");
  }

  void EditPictures(const CRZMenuItem* shown) {
    const auto pictures =
        shown->GetVisibleElems(Elem::ElemTypes(Elem::e_Thumbnail) | Elem::e_ThumbnailButton);
    for (const Elem* elem : pictures) {
      // The size and place before the drags, as the item itself changes with them.
      const QRect before = elem->GetElemRect();
      Drag(Corner(elem), {-30, -20});
      // The first button hangs over the edge.
      const bool over = elem == pictures.front() && elem->GetElemType() == Elem::e_ThumbnailButton;
      // The first button goes left until its edge lies at -25: with its left at 60 the way is -60
      // - 25 = -85. The height check below adds only the 21 of this drag, so the resizing before
      // it must leave the top where it was.
      Drag(Middle(elem), {over ? -before.left() - 25. : 33, 21});
      EXPECT_LT(elem->GetWidth(), before.width());
      EXPECT_NEAR(elem->GetElemPos().y(), before.top() + 21, 1);
      if (elem->GetElemType() == Elem::e_ThumbnailButton && !over)
        ChooseCell(page->GetButtonStyleWidget(), 1);
    }
    for (const Elem* button : shown->GetVisibleElems(Elem::e_Button)) {
      Drag(Corner(button), {12, 12});
      Drag(Middle(button), {150, -5});
      ChooseCell(page->GetButtonStyleWidget(), 3);
    }
    for (const Elem* elem : shown->GetVisibleElems(Elem::e_DecorationPic))
      if (const auto* note = dynamic_cast<const CRZMenuTextPic*>(elem)) {
        // Grabbed at its top left corner, away from the words, so that the panel moves and no
        // typing begins.
        Drag(note->GetElemPos(), {40, 30});
        Type(note->GetTextItem(),
             "A remark that is far too long to stand in one line of the space that it is given.");
      }
  }

  void EditTexts(const CRZMenuItem* shown) {
    for (const Elem* elem : shown->GetVisibleElems(Elem::e_TextButton)) {
      const QPoint before = elem->GetElemPos();
      // The label is dragged, but the button has to come along by the same way, give or take two
      // pixels.
      Drag(Edge(static_cast<const CRZMenuTextButton*>(elem)->GetTextItem()), {-20, -4});
      EXPECT_LE((elem->GetElemPos() - before - QPoint(-20, -4)).manhattanLength(), 2);
    }
    for (const Elem* heading : shown->GetVisibleElems(Elem::e_Text))
      Delete(static_cast<const CRZMenuText*>(heading));
    EXPECT_TRUE(shown->GetVisibleElems(Elem::e_Text).empty());

    // The tags, the ampersand and the line break must come through as plain letters, and the
    // Chinese ones may need another font than the chosen one.
    const QString words = "<b>Jörg & Zoë</b>\n我们的旅行";
    // Looks at the ground before the text covers it. A new text starts at (20, 20) and the drag
    // below takes it to about (350, 10), so (450, 30) lies where the words will stand. The remark
    // page is left out because it gets its navy film only after this, so its present ground says
    // nothing.
    const bool onLight = shown->GetMenuType() != e_InstructionMenu &&
                         EditorView(*editor).pixelColor(450, 30).lightness() > 120;
    const CRZMenuText* text = AddText(shown);
    Drag(Edge(text), {330, -10});
    Type(text, words);
    Find<QComboBox>("fontComboBox")->setCurrentText("Liberation Serif");
    Find<QComboBox>("cbxSize")->setCurrentText("30");
    Find<QComboBox>("cbxColor")->setCurrentText(onLight ? "Black" : "White");
    for (const char* style : {"btnItalic", "btnUnderline"}) Find(style)->click();
    EXPECT_EQ(text->GetText(), words);
    EXPECT_EQ(text->GetFontSize(), 30);
  }

  // Whatever one of them shows, the other one has within two pixels. On a disc, thin lines blur and colours
  // run.
  static void ExpectSamePicture(const CRZMenuItem& shown, const QImage& view, const QImage& screen) {
    const auto scaled = [](const QImage& picture, QSize size) {
      return picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    };
    // The editor's picture goes down to the disc's size and back, so that it loses the same detail
    // as the disc's picture did.
    const QImage burned = scaled(screen, view.size()),
                 edited = scaled(scaled(view, screen.size()), view.size());
    // Takes the 5 by 5 pixels around the point, cut at the border, and asks for each channel
    // whether the wanted value lies less than 90 outside their range. Where the neighbours' red
    // runs from 100 to 120, a red from 11 to 209 passes.
    const auto has = [](const QImage& picture, QPoint at, QRgb wanted) {
      const QRect near = QRect(at - QPoint(2, 2), QSize(5, 5)) & picture.rect();
      return std::ranges::all_of(std::array{0, 8, 16}, [&](int bits) {
        const auto channel = [=](QRgb colour) { return static_cast<int>(colour >> bits & 255); };
        int least = 255, most = 0;
        for (int y = near.top(); y <= near.bottom(); ++y)
          for (int x = near.left(); x <= near.right(); ++x) {
            least = std::min(least, channel(picture.pixel(x, y)));
            most = std::max(most, channel(picture.pixel(x, y)));
          }
        return channel(wanted) > least - 90 && channel(wanted) < most + 90;
      });
    };
    // A template may tint what its windows show, but only on the disc.
    QRegion tinted;
    if (!shown.GetMenuEffectName().isEmpty())
      for (const Elem* elem :
           shown.GetVisibleElems(Elem::ElemTypes(Elem::e_Thumbnail) | Elem::e_ThumbnailButton)) {
        const auto* button = dynamic_cast<const CRZMenuThumbnailButton*>(elem);
        const auto* thumbnail =
            button ? button->GetThumbnailItem() : static_cast<const CRZMenuThumbnail*>(elem);
        tinted += thumbnail->GetMaskItem()->WindowIn(thumbnail->GetElemRect());
      }
    // Asked both ways: one finds what the disc lacks, the other what it shows in excess.
    int different = 0;
    for (int y = 0; y < edited.height(); ++y)
      for (int x = 0; x < edited.width(); ++x)
        different += !tinted.contains(QPoint(x, y)) &&
                     !(has(burned, {x, y}, edited.pixel(x, y)) && has(edited, {x, y}, burned.pixel(x, y)));
    EXPECT_LT(different, 100);  // a page that lies four pixels aside has a thousand and more
  }

  // The assertion on the count leaves this method early, as the loop uses one index for both
  // lists.
  void ExpectHighlights(const CRZMenuItem& shown, const MenuScreen& screen) const {
    const auto buttons = shown.GetVisibleElems(Elem::e_AllButtons);
    ASSERT_EQ(screen.buttons.size(), buttons.size());
    for (size_t i = 0; i < buttons.size(); ++i) {
      // The editor's rectangle is turned into disc pixels and cut at the picture, since a button
      // may hang over the edge.
      const QRect wanted =
          OnDisc(buttons[i]->GetElemRect(), wide_, screen.picture.height()) & screen.picture.rect();
      const QRect place = screen.buttons[i].place;
      EXPECT_LE((place.topLeft() - wanted.topLeft()).manhattanLength(), 3) << "button " << i;
      EXPECT_LE((place.bottomRight() - wanted.bottomRight()).manhattanLength(), 3) << "button " << i;
    }
  }

  const std::string look_;
  const bool wide_;
  const Edits edits_;
  // These must name the colours of the films that the constructor imports, as the disc is searched
  // and checked by them.
  const std::vector<std::string> colours_{"red", "lime", "blue"};
  std::vector<std::pair<const CRZMenuItem*, QImage>> seen_;
};
