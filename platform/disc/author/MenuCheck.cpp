/*
 * Reads the menus of a finished DVD folder back and checks what a player would find in them. It
 * walks the program chains of the first language unit, takes the button count from the navigation
 * packet at the start of each chain's first cell, and throws if the arrows of a page lead nowhere
 * or leave a button out.
 */
#include "disc/author/MenuCheck.h"

#include <dvdread/nav_read.h>

#include <algorithm>

#include "KavroBased/service/Exception.h"
#include "disc/author/DVDReader.h"
#include "platform/ButtonLinks.h"

namespace {

// A wide page has its buttons twice, once for narrow screens.
void CheckLinks(const hli_t& page) {
  const int count = page.hl_gi.btn_ns, groups = page.hl_gi.btngr_ns;
  for (int group = 0; group < groups; ++group) {
    std::vector<ButtonLinks> links;
    // The groups share a table of 36 buttons evenly: with two of them, the second begins at entry
    // 18.
    for (const btni_t* button = page.btnit + group * 36 / groups; std::ssize(links) < count; ++button) {
      // The disc counts buttons from 1, AreAllReached from 0. An arrow stored as 0 becomes -1 and
      // is refused below.
      links.push_back({button->up - 1, button->down - 1, button->left - 1, button->right - 1});
      if (std::ranges::any_of(links.back(), [&](int to) { return to < 0 || to >= count; }))
        Throw(e_MissingStream, "An arrow leads to no button of a menu page");
    }
    if (!AreAllReached(links))
      Throw(e_MissingStream, "A button of a menu page can't be reached with the arrows");
  }
}

}  // namespace

std::vector<int> CountMenuButtons(const std::string& folder, int titleset) {
  // Declared first so that it is closed last, after the handles opened from it.
  const DVDOwned<dvd_reader_t> disc = OpenDVD(folder);
  const DVDOwned<ifo_handle_t> info(disc ? ifoOpen(disc.get(), titleset) : nullptr);
  if (!info || !info->pgci_ut || info->pgci_ut->nr_of_lus == 0)
    Throw(e_MissingStream, "The disc's menus can't be read back");
  const DVDOwned<dvd_file_t> pictures(DVDOpenFile(disc.get(), titleset, DVD_READ_MENU_VOBS));

  std::vector<int> counts;
  const pgcit_t* chains = info->pgci_ut->lu[0].pgcit;
  for (int i = 0; i < chains->nr_of_pgci_srp; ++i) {
    const pgc_t* chain = chains->pgci_srp[i].pgc;
    // Pushed before the chain is looked at, so one without pictures still keeps its place in the
    // result.
    counts.push_back(0);
    if (!chain || chain->nr_of_cells == 0) continue;
    // Highlights stand in the navigation packet that a cell begins with.
    unsigned char sector[DVD_VIDEO_LB_LEN];
    if (!pictures ||
        DVDReadBlocks(pictures.get(), static_cast<int>(chain->cell_playback[0].first_sector), 1, sector) != 1)
      Throw(e_MissingStream, "The disc's menus can't be read back");
    pci_t navigation;
    navRead_PCI(&navigation, sector + 0x2d);
    counts.back() = navigation.hli.hl_gi.btn_ns;
    CheckLinks(navigation.hli);
  }
  return counts;
}
