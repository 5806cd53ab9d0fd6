/*
 * Answers questions about a layout without changing it or keeping anything between calls: what
 * lies under a point, which stage a button shows next and which gadget the keys reach next. The
 * focus search turns each gadget into a FocusStop, gives every stop one number for its place and
 * takes the stop with the shortest way ahead of the start. What lies behind the start is reached
 * by going once round.
 */
#include "ui/gadgets/layout-input.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <vector>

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
// Just above the largest place while coordinates stay below 5,000: 4,999 * 5,000 + 4,999 =
// 24,999,999. Larger coordinates would need both constants raised together.
constexpr i64 once_round = 25'000'000;
constexpr i32 same_column = 9;

// What begins nearly below something else stands in its column.
std::vector<i32> columns_of(std::span<const FocusStop> stops) {
  std::vector<i32> columns(stops.size());
  for (std::size_t i = 1; i < stops.size(); ++i) {
    columns[i] = stops[i].place.left;
    // Compares with the left edge that began the column, not with the nearest neighbour, so a
    // column can't creep sideways: left edges 100, 106 and 112 give columns 100, 100 and 112.
    for (std::size_t earlier = 1; earlier < i && columns[earlier]; ++earlier) {
      if (std::abs(columns[earlier] - stops[i].place.left) > same_column) continue;
      columns[i] = columns[earlier];
      break;
    }
  }
  return columns;
}

}  // namespace

std::optional<Rect32> gadget_geometry(const Layout& layout, std::size_t index) {
  if (index >= layout.size()) return std::nullopt;
  const gui_layout::CommonFields& common = layout[index].common;
  const i32 x = common.id ? common.xpos : 0, y = common.id ? common.ypos : 0;
  // Right and bottom still belong to the gadget: xpos 5 and width 10 give 5 to 14.
  return Rect32{x, y, x + common.width - 1, y + common.height - 1};
}

std::optional<std::size_t> hit_test(const Layout& layout, i32 selected, i32 x, i32 y) {
  std::optional<std::size_t> hit;
  const std::size_t end = selected == -1 ? layout.size() : std::min<std::size_t>(layout.size(), 2);
  for (std::size_t i = 1; i < end; ++i) {
    const gui_layout::CommonFields& common = layout[i].common;
    // The index stays below layout.size(), so there is a rectangle to take.
    const Rect32 area = *gadget_geometry(layout, i);
    if (common.active && common.id <= kinds::hot_surface && base::geometry::rect_contains_point(&area, x, y)) hit = i;
  }
  return hit;
}

bool button_result(const Layout& layout, i32 selected, std::string_view name) {
  return selected >= 0 && static_cast<std::size_t>(selected) < layout.size() &&
         layout[static_cast<std::size_t>(selected)].common.name == name;
}

// Three stages run 0, 1, 2 and back to 0. Without stages, or with one of the attributes above, the
// stage comes back unchanged.
i32 released_button_stage(const Gadget& gadget, i32 stage) {
  const auto* button = std::get_if<gui_layout::ButtonFields>(&gadget.fields);
  if (!button || button->grayedout || !button->stages || (gadget.common.attribs & keeps_its_stage)) return stage;
  return stage + 1 < button->stages ? stage + 1 : 0;
}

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
      // A bar higher than it is wide gets no focus.
      return !(bar && bar->grayed) && common.width >= common.height;
    }
    default:
      return common.id == kinds::text_box || common.id == kinds::hot_surface;
  }
}

i32 nearest_focus(const Layout& layout, i32 start, FocusDirection direction) {
  std::array<FocusStop, most_gadgets> stops;
  // Gadgets past most_gadgets take no part, and a start among them comes back unchanged.
  const std::size_t count = std::min(layout.size(), most_gadgets);
  for (std::size_t i = 0; i < count; ++i) {
    const gui_layout::CommonFields& at = layout[i].common;
    stops[i] = {{at.xpos, at.ypos, at.xpos + at.width - 1, at.ypos + at.height - 1}, takes_focus(layout[i])};
  }
  return nearest_focus(std::span{stops}.first(count), start, direction);
}

i32 nearest_focus(std::span<const FocusStop> stops, i32 start, FocusDirection direction) {
  using enum FocusDirection;
  if (start < 0 || static_cast<std::size_t>(start) >= stops.size()) return start;
  const bool by_columns = direction == up || direction == down, forward = direction == next || direction == down;
  const std::vector<i32> columns = by_columns ? columns_of(stops) : std::vector<i32>{};
  const auto place_of = [&](std::size_t i) {
    if (i == 0) return i64{0};  // the panel itself, wherever it lies
    // By lines, top 40 and left 10 give 200,010, and left 300 beside it gives 200,300, so the line
    // is walked from left to right.
    return by_columns ? columns[i] * line_weight + stops[i].place.top
                      : stops[i].place.top * line_weight + stops[i].place.left;
  };
  const i64 from = place_of(static_cast<std::size_t>(start));
  i64 nearest = once_round;
  i32 found = start;
  for (std::size_t i = 1; i < stops.size(); ++i) {
    // From 200,300 forward to a stop at 50,010 the difference is -150,290 and the way 24,849,710,
    // longer than to stops ahead. The start itself gets exactly once_round, which isn't below the
    // first value of nearest, so it is never picked as a new stop.
    const i64 ahead = forward ? place_of(i) - from : from - place_of(i), way = ahead > 0 ? ahead : ahead + once_round;
    if (!stops[i].takes_focus || way >= nearest) continue;
    nearest = way;
    found = static_cast<i32>(i);
  }
  return found;
}

}  // namespace zq::ui::gui_input
