#include "ui/gadgets/layout-input.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace zq::ui::gui_input {
namespace {

using gui_layout::Gadget;
using gui_layout::Layout;

namespace attrib = gui_layout::attrib;
namespace kinds = gui_layout::kinds;
using gui_layout::most_gadgets;

constexpr u32 keeps_its_stage =
    attrib::release_toggle | attrib::radio | attrib::toggle | attrib::art_cycle | attrib::arrows;
constexpr i64 line_weight = 5'000;  // orders lines before what stands in them
constexpr i64 all_lines = 25'000'000;
constexpr i64 round_trip = 10'000;  // more than a panel is high and wide
constexpr i64 few_lines = 130;

bool takes_focus(const Gadget& gadget) {
  const gui_layout::CommonFields& common = gadget.common;
  if (!common.active || (common.attribs & attrib::no_focus)) return false;
  switch (common.id) {
    case kinds::button: {
      const auto* button = std::get_if<gui_layout::ButtonFields>(&gadget.fields);
      return !(button && button->grayedout);
    }
    case kinds::list_box:
      return !(common.attribs & attrib::disabled);
    case kinds::scroll_bar: {
      const auto* bar = std::get_if<gui_layout::ScrollBarFields>(&gadget.fields);
      return !(bar && bar->grayed) && common.width >= common.height;
    }
    default:
      return common.id == kinds::text_box || common.id == kinds::hot_surface;
  }
}

// In reading order, once round at the most.
i64 way_by_lines(const Rect32& from, const Rect32& to, bool forward) {
  const i64 way = (to.top - from.top) * line_weight + to.left - from.left, ahead = forward ? way : -way;
  return ahead > 0 ? ahead : ahead + all_lines;
}

bool mostly_beside(const Rect32& from, const Rect32& to) {
  const i32 shared = std::min(from.bottom, to.bottom) - std::max(from.top, to.top);
  return 2 * shared > std::min(from.bottom - from.top, to.bottom - to.top);
}

// To what stands above or below. Going aside counts, so that a column is followed to its end, and more so past the end
// of a wide line. What is only a little higher or lower than a tall neighbour comes last.
i64 way_by_column(const Rect32& from, const Rect32& to, bool down) {
  const i64 ahead = down ? to.top - from.top : from.top - to.top;
  const i64 aside = std::max({0, to.left - from.right, from.left - to.right});
  const bool past_end = aside > 0 && from.right - from.left > 2 * (to.right - to.left);
  const i64 detour = past_end ? few_lines : 0;
  const i64 rounds = (ahead <= 0) + 2 * mostly_beside(from, to);
  return ahead + rounds * round_trip + aside + detour;
}

// To what stands beside it, though perhaps not at the same height, and from the last of them to the first. Where it
// stands alone, to what is further to that side, if anything is: a single column has no left and right.
std::optional<i64> way_aside(const Rect32& from, const Rect32& to, bool right) {
  const bool beside = to.top <= from.bottom && from.top <= to.bottom;
  const i64 ahead = right ? to.left - from.left : from.left - to.left;
  const bool on_that_side = right ? to.left > from.right : to.right < from.left;
  if (!beside && !on_that_side) return std::nullopt;
  if (!beside) return 3 * all_lines + way_by_lines(from, to, right);
  return ahead > 0 ? ahead : all_lines + ahead;
}

std::optional<i64> way(const Rect32& from, const Rect32& to, FocusDirection direction) {
  using enum FocusDirection;
  if (direction == up || direction == down) return way_by_column(from, to, direction == down);
  if (direction == left || direction == right) return way_aside(from, to, direction == right);
  return way_by_lines(from, to, direction == next);
}

}  // namespace

std::optional<Rect32> gadget_geometry(const Layout& layout, std::size_t index) {
  if (index >= layout.size()) return std::nullopt;
  const gui_layout::CommonFields& common = layout[index].common;
  const i32 x = common.id ? common.xpos : 0, y = common.id ? common.ypos : 0;
  return Rect32{x, y, x + common.width - 1, y + common.height - 1};
}

std::optional<std::size_t> hit_test(const Layout& layout, i32 selected, i32 x, i32 y) {
  std::optional<std::size_t> hit;
  const std::size_t end = selected == -1 ? layout.size() : std::min<std::size_t>(layout.size(), 2);
  for (std::size_t i = 1; i < end; ++i) {
    const gui_layout::CommonFields& common = layout[i].common;
    const Rect32 area = *gadget_geometry(layout, i);
    if (common.active && common.id <= kinds::hot_surface && base::geometry::rect_contains_point(&area, x, y)) hit = i;
  }
  return hit;
}

bool button_result(const Layout& layout, i32 selected, std::string_view name) {
  return selected >= 0 && static_cast<std::size_t>(selected) < layout.size() &&
         layout[static_cast<std::size_t>(selected)].common.name == name;
}

i32 released_button_stage(const Gadget& gadget, i32 stage) {
  const auto* button = std::get_if<gui_layout::ButtonFields>(&gadget.fields);
  if (!button || button->grayedout || !button->stages || (gadget.common.attribs & keeps_its_stage)) return stage;
  return stage + 1 < button->stages ? stage + 1 : 0;
}

i32 nearest_focus(const Layout& layout, i32 start, FocusDirection direction) {
  std::array<FocusStop, most_gadgets> stops;
  const std::size_t count = std::min(layout.size(), most_gadgets);
  for (std::size_t i = 0; i < count; ++i) {
    const gui_layout::CommonFields& at = layout[i].common;
    stops[i] = {{at.xpos, at.ypos, at.xpos + at.width - 1, at.ypos + at.height - 1},
                takes_focus(layout[i]),
                at.id == kinds::list_box};
  }
  return nearest_focus(std::span{stops}.first(count), start, direction);
}

i32 nearest_focus(std::span<const FocusStop> stops, i32 start, FocusDirection direction) {
  if (start < 0 || static_cast<std::size_t>(start) >= stops.size()) return start;
  const FocusStop& from = stops[static_cast<std::size_t>(start)];
  std::optional<i64> nearest;
  i32 found = start;
  for (std::size_t i = 1; i < stops.size(); ++i) {
    if (!stops[i].takes_focus || &stops[i] == &from) continue;
    const auto far = way(from.place, stops[i].place, direction);
    if (!far || (nearest && *far >= *nearest)) continue;
    nearest = far;
    found = static_cast<i32>(i);
  }
  const bool vertical = direction == FocusDirection::up || direction == FocusDirection::down;
  const bool round = vertical && nearest >= round_trip / 2;
  return from.list && round ? start : found;
}

}  // namespace zq::ui::gui_input
