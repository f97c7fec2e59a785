#include "platform/ButtonLinks.h"

#include <QPoint>
#include <algorithm>
#include <cstdlib>

namespace {

constexpr Arrow opposite[] = {aDown, aUp, aRight, aLeft};

struct Span {
  int begin, end;

  int Middle() const { return begin + end; }  // twice its value, which is whole
  int Length() const { return end - begin; }
};

Span Width(const ButtonPlace& button) { return {button.left, button.right}; }
Span Height(const ButtonPlace& button) { return {button.top, button.bottom}; }

// How much two buttons lack to lie in line, where they share a quarter of the smaller one.
int GetOffset(Span one, Span other) {
  const int shared = std::min(one.end, other.end) - std::max(one.begin, other.begin);
  return std::max(std::min(one.Length(), other.Length()) / 4 - shared, 0);
}

QPoint Way(const ButtonPlace& from, const ButtonPlace& to) {
  return {Width(to).Middle() - Width(from).Middle(), Height(to).Middle() - Height(from).Middle()};
}

int FindNext(const std::vector<ButtonPlace>& buttons, int from, Arrow arrow) {
  const bool upright = arrow == aUp || arrow == aDown;
  const auto along = upright ? Height : Width, across = upright ? Width : Height;
  const ButtonPlace& own = buttons[from];
  int next = from;
  int nearest = 0;
  for (int i = 0; i < std::ssize(buttons); ++i) {
    const int way = along(buttons[i]).Middle() - along(own).Middle();
    const int ahead = arrow == aDown || arrow == aRight ? way : -way;
    const int aside = std::abs(across(buttons[i]).Middle() - across(own).Middle());
    // What lies rather to the side is for another arrow.
    if (ahead <= 0 || (aside > ahead && GetOffset(along(buttons[i]), along(own)) == 0)) continue;
    // Pages are read in rows: who goes left or right wants to stay in one, who goes up or down to leave it.
    const int offset = (upright ? 8 : 16) * GetOffset(across(buttons[i]), across(own));
    const int distance = ahead + aside / 8 + offset;
    if (next != from && distance >= nearest) continue;
    next = i;
    nearest = distance;
  }
  return next;
}

std::vector<bool> ReachedFrom(int first, const std::vector<ButtonLinks>& links) {
  std::vector<bool> reached(links.size());
  std::vector<int> open{first};
  while (!open.empty()) {
    const int button = open.back();
    open.pop_back();
    if (reached[button]) continue;
    reached[button] = true;
    open.insert(open.end(), links[button].begin(), links[button].end());
  }
  return reached;
}

// Those that the first button is reached from, and that are reached from it: each of them from every other.
std::vector<bool> ReachedBothWays(const std::vector<ButtonLinks>& links) {
  if (links.empty()) return {};
  std::vector<bool> both = ReachedFrom(0, links);
  for (int i = 0; i < std::ssize(links); ++i) both[i] = both[i] && ReachedFrom(i, links)[0];
  return both;
}

// Puts a button between one and the next. Whoever went that way still gets there.
void Insert(int button, int after, Arrow arrow, std::vector<ButtonLinks>& links) {
  const int next = links[after][arrow];
  links[after][arrow] = button;
  links[button][arrow] = next == after ? button : next;
  links[button][opposite[arrow]] = after;
}

}  // namespace

std::vector<ButtonLinks> LinkButtons(const std::vector<ButtonPlace>& buttons) {
  std::vector<ButtonLinks> links(buttons.size());
  for (int i = 0; i < std::ssize(links); ++i)
    for (const Arrow arrow : {aUp, aDown, aLeft, aRight}) links[i][arrow] = FindNext(buttons, i, arrow);

  // One that lies upon another, or beside nearer ones whichever way one comes, may still be missed.
  for (;;) {
    const std::vector<bool> reached = ReachedBothWays(links);
    const int missed = static_cast<int>(std::ranges::find(reached, false) - reached.begin());
    if (missed == std::ssize(links)) return links;
    int beside = 0;
    for (int i = 1; i < std::ssize(links); ++i)
      if (reached[i] && Way(buttons[i], buttons[missed]).manhattanLength() <
                            Way(buttons[beside], buttons[missed]).manhattanLength())
        beside = i;
    const QPoint way = Way(buttons[beside], buttons[missed]);
    const bool upright = std::abs(way.y()) > std::abs(way.x());
    Insert(missed, beside, upright ? way.y() < 0 ? aUp : aDown : way.x() < 0 ? aLeft : aRight, links);
  }
}

std::vector<ButtonPlace> KeepApart(std::vector<ButtonPlace> buttons) {
  struct Side {
    int ButtonPlace::*begin, ButtonPlace::*end;
  };
  constexpr Side upright{&ButtonPlace::top, &ButtonPlace::bottom},
      level{&ButtonPlace::left, &ButtonPlace::right};
  for (ButtonPlace& button : buttons) {
    button.top = button.top / 2 * 2;
    button.bottom = (button.bottom + 1) / 2 * 2;
  }
  for (const auto& [along, across] : {std::pair(upright, level), std::pair(level, upright)})
    for (ButtonPlace& one : buttons)
      for (ButtonPlace& next : buttons) {
        const int shared = one.*along.end - next.*along.begin;
        const int smaller = std::min(one.*along.end - one.*along.begin, next.*along.end - next.*along.begin);
        if (one.*along.begin >= next.*along.begin || shared <= 0 || 2 * shared > smaller ||
            one.*across.begin >= next.*across.end || next.*across.begin >= one.*across.end)
          continue;
        next.*along.begin += shared / 4 * 2;
        // The end is marked, too. Where buttons only touch, that costs less than a pair of the frame's lines.
        one.*along.end = next.*along.begin - (shared > 2 ? 2 : 0);
      }
  return buttons;
}

bool AreAllReached(const std::vector<ButtonLinks>& links) {
  return !std::ranges::count(ReachedBothWays(links), false);
}
