/*
 * Joins gadget rectangles that lie close together into groups, cuts groups that are too wide,
 * sorts them and gives each the strip of picture around it. Nothing is kept between calls: the
 * caller hands the groups from one step to the next. Surroundings come last, since they depend on
 * where all the other groups finally lie.
 */
#include "ui/display-layout/menu-groups.h"

#include <algorithm>
#include <ranges>

namespace zq::ui::display_layout {
namespace {

constexpr i32 near_x = 14, near_y = 8;  // gadgets no farther apart belong together
constexpr i32 caption_room = 22;        // for what is written above them

// Both axes must be near, and the limits themselves are too far: a gap of 13 across joins, 14
// doesn't.
bool beside(const Rect& a, const Rect& b) {
  return a.x < right_of(b) + near_x && b.x < right_of(a) + near_x && a.y < foot_of(b) + near_y &&
         b.y < foot_of(a) + near_y;
}

}  // namespace

// Also serves as a test: `around(r, whole) == whole` holds just when `r` lies inside `whole`.
Rect around(const Rect& a, const Rect& b) {
  const i32 x = std::min(a.x, b.x), y = std::min(a.y, b.y);
  return {x, y, std::max(right_of(a), right_of(b)) - x, std::max(foot_of(a), foot_of(b)) - y};
}

// Each gadget swallows the groups beside it before it is stored, so no two groups in the result
// are beside each other. Empty gadgets are dropped. The order is that of storing, not of reading.
std::vector<Rect> group(std::span<const Rect> gadgets) {
  std::vector<Rect> groups;
  for (Rect rect : gadgets) {
    if (rect.width <= 0 || rect.height <= 0) continue;
    for (auto other = groups.begin(); other != groups.end();) {
      if (!beside(rect, *other)) {
        ++other;
        continue;
      }
      rect = around(rect, *other);
      groups.erase(other);
      other = groups.begin();  // it has grown, and may reach those now that it didn't before
    }
    groups.push_back(rect);
  }
  return groups;
}

void part_wide(std::vector<Rect>& groups, std::span<const Rect> gadgets, i32 widest, const std::optional<Rect>& names,
               i32 widest_table) {
  for (std::size_t i = 0; i < groups.size(); ++i) {
    const Rect whole = groups[i];
    const bool named = names && whole.y == names->y;
    if (whole.width + (named && whole.x > names->x ? names->width : 0) <= (named ? widest_table : widest)) continue;
    const auto inside = [&](const Rect& r) { return r.width > 0 && r.height > 0 && around(r, whole) == whole; };
    std::optional<std::pair<Rect, Rect>> best;
    // The left edge of each gadget inside is tried as a cut. With gadgets 100 wide at 0, 110, 220
    // and 330, the cut at 220 gives 210 and 210 and beats the one at 110 with 100 and 320.
    for (const Rect& right_part : gadgets | std::views::filter(inside)) {
      std::optional<Rect> left, right;
      for (const Rect& rect : gadgets | std::views::filter(inside)) {
        auto& side = rect.x < right_part.x ? left : right;
        side = side ? around(*side, rect) : rect;
      }
      // A cut is no use if one side is empty or a gadget on the left reaches past it.
      if (!left || !right || right_of(*left) > right->x) continue;
      const auto wider = [](const auto& parts) { return std::max(parts.first.width, parts.second.width); };
      if (const std::pair parts{*left, *right}; !best || wider(parts) < wider(*best)) best = parts;
    }
    if (!best) continue;
    groups[i] = best->first;
    // Stepping back makes the loop look at the left part again, and at the right one after it, as
    // either may still be too wide. For the first group the index wraps around and `++i` brings it
    // back to 0. It ends because each part has fewer gadgets.
    groups.insert(groups.begin() + static_cast<std::ptrdiff_t>(i--) + 1, best->second);
  }
}

void put_in_reading_order(std::span<Rect> groups) {
  if (groups.size() < 2) return;
  for (const bool columns : {true, false}) {
    const auto start = [columns](const Rect& rect) { return columns ? rect.x : rect.y; };
    const auto end = [columns](const Rect& rect) { return columns ? right_of(rect) : foot_of(rect); };
    std::ranges::stable_sort(groups, {}, start);
    i32 reached = end(groups[0]);
    for (std::size_t i = 1; i < groups.size(); reached = std::max(reached, end(groups[i++]))) {
      // Nothing before `i` reaches past this start, so a straight line parts the groups here and
      // each side is ordered for itself. Where neither direction has such a line, they stay sorted
      // by top edge.
      if (start(groups[i]) < reached) continue;
      put_in_reading_order(groups.first(i));
      return put_in_reading_order(groups.subspan(i));
    }
  }
}

Rect with_surroundings(const Rect& rect, std::span<const Rect> groups, const std::optional<Rect>& heading,
                       bool captions, const Rect& panel) {
  i32 up = captions ? caption_room : border, down = captions ? lit_border : border,
      before = captions ? side_border : border, after = before;
  // A negative gap means that the other lies on another side, or is `rect` itself, and changes
  // nothing.
  const auto leave = [](i32& room, i32 gap, i32 share) { room = gap < 0 ? room : std::min(room, share); };
  // What the upper of two gets. In a panel of full width a gap of 20 gives it 6 and leaves 14 to
  // the lower, a gap of 10 gives 2 and 8. The shares add up to the gap, so neighbours don't
  // overlap.
  const auto of_upper = [&](i32 gap) {
    constexpr i32 words = 14;
    return std::max(gap / 5, std::min(lit_border, panel.width < menu_width ? gap / 2 : gap - words));
  };
  for (const Rect& other : groups) {
    if (other.x < right_of(rect) && rect.x < right_of(other)) {
      const i32 above = rect.y - foot_of(other), below = other.y - foot_of(rect);
      leave(up, above, above - of_upper(above));
      leave(down, below, of_upper(below));
    }
    if (other.y < foot_of(rect) && rect.y < foot_of(other)) {
      const i32 left = rect.x - right_of(other), right = other.x - right_of(rect);
      leave(before, left, left / 2);
      leave(after, right, right / 2);
    }
  }
  if (heading) up = std::clamp(rect.y - foot_of(*heading), 0, up);
  const i32 x = std::max(panel.x, rect.x - before), y = std::max(panel.y, rect.y - up);
  return {x, y, std::min(right_of(panel), right_of(rect) + after) - x,
          std::min(foot_of(panel), foot_of(rect) + down) - y};
}

}  // namespace zq::ui::display_layout
