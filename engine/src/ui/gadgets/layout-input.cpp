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
constexpr i64 round_trip = 1'000;  // more than a panel is high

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
i64 way_by_lines(const FocusStop& from, const FocusStop& to, bool forward) {
  const i64 way = (to.y - from.y) * line_weight + to.x - from.x, ahead = forward ? way : -way;
  return ahead > 0 ? ahead : ahead + all_lines;
}

// To what stands above or below. Going aside counts twice, so that a column is followed to its end and round.
i64 way_by_column(const FocusStop& from, const FocusStop& to, bool down) {
  const i64 ahead = down ? to.y - from.y : from.y - to.y;
  return (ahead > 0 ? ahead : ahead + round_trip) + 2 * std::abs(to.x - from.x);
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
    stops[i] = {layout[i].common.xpos, layout[i].common.ypos, takes_focus(layout[i])};
  }
  return nearest_focus(std::span{stops}.first(count), start, direction);
}

i32 nearest_focus(std::span<const FocusStop> stops, i32 start, FocusDirection direction) {
  if (start < 0 || static_cast<std::size_t>(start) >= stops.size()) return start;
  const bool by_column = direction == FocusDirection::up || direction == FocusDirection::down;
  const bool forward = direction == FocusDirection::next || direction == FocusDirection::down;
  const FocusStop& from = stops[static_cast<std::size_t>(start)];
  std::optional<i64> nearest;
  i32 found = start;
  for (std::size_t i = 1; i < stops.size(); ++i) {
    if (!stops[i].takes_focus || &stops[i] == &from) continue;
    const i64 way = (by_column ? way_by_column : way_by_lines)(from, stops[i], forward);
    if (nearest && way >= *nearest) continue;
    nearest = way;
    found = static_cast<i32>(i);
  }
  return found;
}

}  // namespace zq::ui::gui_input
