/*
 * Plays a disc through libdvdnav without a display. Step() pulls one event at a time into block_,
 * and the looking and waiting methods loop on it until the moment they need. Record() and Menu()
 * save the sectors to file_, from which ffmpeg decodes a brightness or a picture. The player has
 * one position that moves on with each look, so the order of calls matters. Title() and Chapter()
 * tell of the last moment that Record() caught.
 */
#pragma once

#include <dvdnav/dvdnav.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <cstring>
#include <fstream>
#include <string>

#include "MenuScreen.h"

// A set-top player: puts a disc in, presses keys and looks at the screen.
class CDiscPlayer {
 public:
  explicit CDiscPlayer(const std::string& disc) {
    if (dvdnav_open(&player_, disc.c_str()) != DVDNAV_STATUS_OK) {
      player_ = nullptr;
      ADD_FAILURE() << "no disc in " << disc;
      return;
    }
    dvdnav_set_readahead_flag(player_, 0);
    dvdnav_set_PGC_positioning_flag(player_, 1);
  }
  // The path that Record() returns is good only while the player lives, and until the next
  // Record() or Menu(), which write to the same file.
  ~CDiscPlayer() {
    if (player_) dvdnav_close(player_);
    std::remove(file_.c_str());
  }

  // The file that now holds the next moments of the film or menu; "" when the disc has stopped.
  std::string Record() {
    std::string film;
    // Sectors before the first navigation packet are dropped, since a unit starts with one. The
    // second packet ends the loop, so the film is one whole unit plus that packet, or just the
    // unit when its cell ends there.
    for (int units = 0; units < 2;) {
      const int event = Step();
      if (event == DVDNAV_STOP) return "";
      // A hop is a jump elsewhere: what was gathered belongs to the old place.
      if (event == DVDNAV_HOP_CHANNEL) film.clear(), units = 0;
      if (event == DVDNAV_NAV_PACKET && ++units == 1) {
        title_ = Where();
        int title = 0;
        dvdnav_current_title_info(player_, &title, &chapter_);
      }
      if (units > 0 && (event == DVDNAV_BLOCK_OK || event == DVDNAV_NAV_PACKET))
        film.append(block_, sizeof block_);
      if (units > 0 && event == DVDNAV_CELL_CHANGE) break;
    }
    std::ofstream(file_, std::ios::binary) << film;
    return file_;
  }

  // The brightness of the picture that is shown next, 0 to 255; -1 when the disc has stopped.
  int Look() {
    if (Record().empty()) return -1;
    // Averages the picture down to 2 by 2 pixels. Raw yuv420p starts with the luma, so the first
    // byte is the mean of the upper left quarter.
    const std::string command = "ffmpeg -v quiet -f mpeg -i " + file_ +
                                " -an -frames:v 1 -vf scale=2:2:flags=area -pix_fmt yuv420p -f rawvideo -";
    std::FILE* pipe = ::popen(command.c_str(), "r");
    const int luma = std::fgetc(pipe);
    ::pclose(pipe);
    // Video luma runs from 16 to 235: 102 becomes 86 * 255 / 219 = 100. End of file, when ffmpeg
    // gave no picture, stays -1.
    return luma < 0 ? -1 : (luma - 16) * 255 / 219;
  }

  // The picture that is shown next, in the disc's own pixels.
  QImage Screen() { return Record().empty() ? QImage() : Picture(); }

  // The menu page that comes next, without its intro. narrow: as a wide one lies on a narrow screen.
  MenuScreen Menu(bool narrow = false) {
    MenuScreen screen;
    std::string film;
    pci_t page{};
    for (int units = 0; units < 2;) {
      const int event = Step();
      if (event == DVDNAV_STOP) return screen;
      // The blank makes film non-empty, which marks that a cell's beginning was seen; it is erased
      // again below. An intro without buttons doesn't raise units, so the next cell change throws
      // it away.
      if (event == DVDNAV_CELL_CHANGE) film = " ", units = 0;  // its beginning
      const pci_t* navigation = dvdnav_get_current_nav_pci(player_);
      if (event == DVDNAV_NAV_PACKET && navigation->hli.hl_gi.btn_ns > 0 && !film.empty() && ++units == 1)
        page = *navigation;
      if (!film.empty() && (event == DVDNAV_BLOCK_OK || event == DVDNAV_NAV_PACKET))
        film.append(block_, sizeof block_);
    }
    film.erase(0, 1);
    std::ofstream(file_, std::ios::binary) << film;
    screen.picture = Picture();
    screen.titleset = dvdnav_is_domain_vmgm(player_) ? 0 : titleset_;
    screen.sector = page.pci_gi.nv_pck_lbn;
    // Entries 18 to 35 hold the second button group. Moved down over the first, they serve
    // everything below, also the key presses, which get this copy.
    if (narrow) std::copy_n(page.hli.btnit + 18, 18, page.hli.btnit);
    // Read before the loop moves the highlight, and put back after it.
    screen.chosen = Chosen();
    const CHighlights highlights(film, colours_, narrow);
    for (int i = 0; i < page.hli.hl_gi.btn_ns; ++i) {
      const btni_t& button = page.hli.btnit[i];
      const QRect place(QPoint(button.x_start, button.y_start), QPoint(button.x_end, button.y_end));
      const auto& [selected, pressed] = page.hli.btn_colit.btn_coli[std::max(1, int(button.btn_coln)) - 1];
      screen.buttons.push_back({place,
                                highlights.Draw(place, selected, screen.picture.size()),
                                highlights.Draw(place, pressed, screen.picture.size()),
                                {}});
      for (const auto press : {dvdnav_upper_button_select, dvdnav_lower_button_select,
                               dvdnav_left_button_select, dvdnav_right_button_select}) {
        // Each key starts from button i + 1 again, as the press before may have moved the
        // highlight.
        dvdnav_button_select(player_, &page, i + 1);
        press(player_, &page);
        screen.buttons.back().arrows.push_back(Chosen());
      }
    }
    dvdnav_button_select(player_, &page, screen.chosen);
    return screen;
  }

  void Choose(int button) {  // of the page looked at last, from 1
    EXPECT_EQ(dvdnav_button_select(player_, dvdnav_get_current_nav_pci(player_), button), DVDNAV_STATUS_OK);
  }

  // Waits for a menu with buttons, then presses one, from 1.
  void Press(int button) {
    for (int event; (event = Step()) != DVDNAV_STOP;) {
      if (event != DVDNAV_NAV_PACKET) continue;
      pci_t* navigation = dvdnav_get_current_nav_pci(player_);
      if (navigation->hli.hl_gi.btn_ns == 0) continue;
      ASSERT_EQ(dvdnav_button_select_and_activate(player_, navigation, button), DVDNAV_STATUS_OK)
          << dvdnav_err_to_string(player_);
      return;
    }
    ADD_FAILURE() << "no button to press";
  }

  void PressMenuKey() { EXPECT_EQ(dvdnav_menu_call(player_, DVD_MENU_Root), DVDNAV_STATUS_OK); }
  void PressTitleKey() { EXPECT_EQ(dvdnav_menu_call(player_, DVD_MENU_Title), DVDNAV_STATUS_OK); }

  // Plays until the film ends, also when it then begins again.
  void WatchToEnd() {
    int title = 0;  // 0: no picture of it was seen yet
    for (int event; (event = Step()) != DVDNAV_STOP;) {
      const auto* cell = reinterpret_cast<const dvdnav_cell_change_event_t*>(block_);
      const bool begins = event == DVDNAV_CELL_CHANGE && cell->cell_start == 0;
      // A cell that starts at 0 is the film beginning again, but its own first cell must not
      // count, hence the wait for a picture. Menus passed on the way leave title at 0.
      if (title != 0 && (begins || Where() != title)) return;
      if (event == DVDNAV_BLOCK_OK) title = Where();
    }
  }

  // Of the picture looked at last; title 0: a menu.
  int Title() const { return title_; }
  int Chapter() const { return chapter_; }

 private:
  int Where() {
    int title = 0, chapter = 0;
    dvdnav_current_title_info(player_, &title, &chapter);
    return dvdnav_is_domain_vts(player_) ? title : 0;
  }

  int Chosen() const {
    int32_t button = 0;
    dvdnav_get_current_highlight(player_, &button);
    return button;
  }

  QImage Picture() const {
    const std::string picture = file_ + ".png";
    const bool made =
        std::system(("ffmpeg -v quiet -y -f mpeg -i " + file_ + " -an -frames:v 1 " + picture).c_str()) == 0;
    const QImage seen = made ? QImage(QString::fromStdString(picture)) : QImage();
    std::remove(picture.c_str());
    return seen;
  }

  int Step() {
    int event = 0, length = 0;
    // Counts over the player's whole life, so that a disc caught in a loop fails the test instead
    // of hanging it.
    if (++steps_ > 1000000) {
      ADD_FAILURE() << "the disc never gets there";
      return DVDNAV_STOP;
    }
    if (dvdnav_get_next_block(player_, reinterpret_cast<uint8_t*>(block_), &event, &length) !=
        DVDNAV_STATUS_OK) {
      ADD_FAILURE() << dvdnav_err_to_string(player_);
      return DVDNAV_STOP;
    }
    // Until it is skipped, a still or a wait would be reported again and again.
    if (event == DVDNAV_STILL_FRAME) dvdnav_still_skip(player_);
    if (event == DVDNAV_WAIT) dvdnav_wait_skip(player_);
    if (event == DVDNAV_SPU_CLUT_CHANGE) std::memcpy(colours_.data(), block_, sizeof colours_);
    if (event == DVDNAV_VTS_CHANGE)
      titleset_ = reinterpret_cast<const dvdnav_vts_change_event_t*>(block_)->new_vtsN;
    return event;
  }

  const std::string file_ = testing::TempDir() + "look-" + std::to_string(::getpid()) + ".vob";
  dvdnav_t* player_ = nullptr;
  // One sector; aligned because event structs are read from it in place.
  alignas(8) char block_[2048];
  std::array<uint32_t, 16> colours_{};
  int steps_ = 0, title_ = 0, chapter_ = 0, titleset_ = 0;
};
