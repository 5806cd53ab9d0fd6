/*
 * Runs the scroll bars and lists of a layout on models kept beside it. bind_layout_scrolls builds
 * them, tied to their gadgets by index, and the group number ties bars to lists. Input changes a
 * bar's model, then sync_group passes the change to the group and write_back copies it to the
 * layout. After the layout has been changed elsewhere, refresh_layout_scrolls has to carry the
 * values the other way, or the next write_back would overwrite them.
 */
#include "ui/frontend-renderer/layout-scrolls.h"

#include <algorithm>

#include "base/ascii.h"
#include "ui/frontend-renderer/gadget-shapes.h"
#include "ui/gadgets/gadget-kinds.h"

namespace zq::ui::frontend_renderer {
namespace {

using gui_input::ScrollBar;
using gui_input::ScrollList;
using gui_layout::Layout;

constexpr std::size_t most_rows = 32'767;

std::vector<gui_input::ScrollFrame> frames_of(const formats::gaf::Archive& archive) {
  std::vector<gui_input::ScrollFrame> frames;
  // The first sequence of that name counts, in whatever case; without one the result stays empty.
  for (const formats::gaf::Sequence& sequence : archive.sequences) {
    if (!base::same_letters(sequence.name, "sliders")) continue;
    for (const formats::gaf::Frame& frame : sequence.frames) frames.push_back({frame.width, frame.height});
    break;
  }
  return frames;
}

// Cuts at the first dot, after the folder is gone: "a.b/menu.old.gaf" gives "menu". A name that
// starts with a dot gives nothing.
std::string_view stem(std::string_view path) {
  const std::size_t slash = path.find_last_of("/\\");
  if (slash != path.npos) path.remove_prefix(slash + 1);
  return path.substr(0, path.find('.'));
}

void write_back(Layout& layout, const LayoutScrolls::Bar& bar) {
  if (bar.gadget >= layout.size()) return;
  gui_layout::Gadget& gadget = layout[bar.gadget];
  gadget.common.active = bar.bar.active;
  if (auto* fields = std::get_if<gui_layout::ScrollBarFields>(&gadget.fields)) {
    fields->range = bar.bar.range;
    fields->knobpos = bar.bar.knob_pos;
    fields->knobsize = bar.bar.knob_size;
  }
}

template <class Items>
auto find_gadget(Items& items, std::size_t gadget) {
  const auto found = std::ranges::find(items, gadget, [](const auto& item) { return item.gadget; });
  return found == items.end() ? nullptr : &*found;
}

LayoutScrolls::Bar* bar_of_group(LayoutScrolls& scrolls, u8 group) {
  const auto found = std::ranges::find(scrolls.bars, group, [](const auto& bar) { return bar.bar.group; });
  return found == scrolls.bars.end() ? nullptr : &*found;
}

// Whoever shares a group with the gadget shows the same part.
void sync_group(LayoutScrolls& scrolls, Layout& layout, std::size_t gadget) {
  // A moved bar leads the lists of its group, and is the one bar written back. A changed list
  // leads the other lists and all bars of its group.
  if (const LayoutScrolls::Bar* moved = find_gadget(scrolls.bars, gadget)) {
    for (auto& list : scrolls.lists) {
      if (list.list.group == moved->bar.group) scroll_list_follow_bar(list.list, moved->bar);
    }
    return write_back(layout, *moved);
  }
  const LayoutScrolls::List* source = find_gadget(scrolls.lists, gadget);
  if (!source) return;
  for (auto& list : scrolls.lists) {
    if (list.list.group != source->list.group) continue;
    list.list.top = source->list.top;
    list.list.selected = source->list.selected;
  }
  for (auto& bar : scrolls.bars) {
    if (bar.bar.group != source->list.group) continue;
    scroll_bar_follow_list(bar.bar, source->list);
    write_back(layout, bar);
  }
}

// A hold whose gadget is no longer among the bars is dropped here, so release and tick find
// nothing to act on.
LayoutScrolls::Bar* held_bar(LayoutScrolls& scrolls) {
  const i32 holder = scrolls.hold.holder;
  LayoutScrolls::Bar* bar = holder < 0 ? nullptr : find_gadget(scrolls.bars, static_cast<std::size_t>(holder));
  if (!bar) scroll_let_go(scrolls.hold);
  return bar;
}

i32 report(LayoutScrolls& scrolls, Layout& layout, std::size_t gadget, bool changed) {
  if (!changed) return -1;
  sync_group(scrolls, layout, gadget);
  return static_cast<i32>(gadget);
}

}  // namespace

gui_input::ScrollArtFrames scroll_art(const formats::gaf::Archive* own, const formats::gaf::Archive& shared) {
  return {own ? frames_of(*own) : std::vector<gui_input::ScrollFrame>{}, frames_of(shared)};
}

bool gaf_named_after(std::string_view file, std::string_view other) {
  // Without the first test two names with empty stems would match.
  return !stem(file).empty() && base::same_letters(stem(file), stem(other));
}

LayoutScrolls bind_layout_scrolls(Layout& layout, const gui_input::ScrollArtFrames& art, i32 line, std::size_t first) {
  LayoutScrolls scrolls;
  scrolls.line = line;
  // Gadget 0 is left out even when `first` is 0.
  for (std::size_t i = std::max<std::size_t>(first, 1); i < layout.size(); ++i) {
    gui_layout::CommonFields& common = layout[i].common;
    if (common.id == gui_layout::kinds::scroll_bar) {
      ScrollBar bar = gui_input::scroll_bar_from_gadget(layout[i]);
      bind_scroll_bar(bar, art);
      common.xpos = bar.track.x, common.ypos = bar.track.y;
      common.width = bar.track.width, common.height = bar.track.height;
      scrolls.bars.push_back({i, bar});
    } else if (common.id == gui_layout::kinds::list_box) {
      ScrollList list = gui_input::scroll_list_from_gadget(layout[i]);
      scroll_list_trim(list, line);
      common.height = list.height;
      scrolls.lists.push_back({i, list});
    }
  }
  // Runs after the first loop because a bar can stand before its list in the layout.
  for (auto& bar : scrolls.bars) {  // the bar of a list comes with the rows that don't fit
    const bool of_list = std::ranges::any_of(
        scrolls.lists, [&](const LayoutScrolls::List& list) { return list.list.group == bar.bar.group; });
    if (of_list) bar.bar.active = false;
    write_back(layout, bar);
  }
  return scrolls;
}

// Takes over the flags and the knob position, but not the range or the knob's size; those stay as
// the model has them.
void refresh_layout_scrolls(LayoutScrolls& scrolls, const Layout& layout) {
  for (auto& [gadget, bar] : scrolls.bars) {
    if (gadget >= layout.size()) continue;
    bar.active = layout[gadget].common.active;
    if (const auto* fields = std::get_if<gui_layout::ScrollBarFields>(&layout[gadget].fields)) {
      bar.knob_pos = fields->knobpos;
      bar.disabled = fields->grayed;
    }
  }
  for (auto& [gadget, list] : scrolls.lists) {
    if (gadget < layout.size()) list.active = layout[gadget].common.active;
  }
}

ScrollList* find_layout_list(LayoutScrolls& scrolls, std::size_t gadget) {
  LayoutScrolls::List* found = find_gadget(scrolls.lists, gadget);
  return found ? &found->list : nullptr;
}

void fill_layout_list(LayoutScrolls& scrolls, Layout& layout, std::size_t gadget, std::size_t rows) {
  ScrollList* list = find_layout_list(scrolls, gadget);
  if (!list || gadget >= layout.size()) return;
  list->active = layout[gadget].common.active;
  scroll_list_fill(*list, static_cast<i64>(std::min(rows, most_rows)), scrolls.line);
  LayoutScrolls::Bar* bar = bar_of_group(scrolls, list->group);
  // An inactive list is still filled, but its bar stays as it was.
  if (!list->active || !bar) return;
  // The bar shows up when the rows are higher than the box: with a pitch of 12 and a height of 96,
  // eight rows fit exactly and leave it off, nine turn it on.
  bar->bar.active = list->count * list->pitch > list->height;
  if (bar->bar.active) scroll_bar_fit_list(bar->bar, *list, scrolls.line);
  bar->bar.knob_pos = 0;
  write_back(layout, *bar);
}

// Passes the change to the first bar of the group, but not to other lists that share the group;
// stepping does that.
void select_layout_list_row(LayoutScrolls& scrolls, Layout& layout, std::size_t gadget, i32 row) {
  ScrollList* list = find_layout_list(scrolls, gadget);
  if (!list) return;
  LayoutScrolls::Bar* bar = bar_of_group(scrolls, list->group);
  scroll_list_select(*list, bar ? &bar->bar : nullptr, scrolls.line, row);
  if (bar) write_back(layout, *bar);
}

bool step_layout_list_row(LayoutScrolls& scrolls, Layout& layout, std::size_t gadget, bool forward) {
  ScrollList* list = find_layout_list(scrolls, gadget);
  if (!list) return false;
  LayoutScrolls::Bar* bar = bar_of_group(scrolls, list->group);
  const bool moved = scroll_list_step(*list, bar ? &bar->bar : nullptr, scrolls.line, forward);
  if (moved) {
    sync_group(scrolls, layout, gadget);
  } else if (bar) {
    // Even without a move, scroll_list_step had the bar to change, so the layout gets its values.
    write_back(layout, *bar);
  }
  return moved;
}

ScrollAnswer press_layout_scrolls(LayoutScrolls& scrolls, Layout& layout, i32 x, i32 y, u32 tick) {
  // Searched from the back, so where bars overlap the later gadget takes the press.
  const auto hit = std::find_if(scrolls.bars.rbegin(), scrolls.bars.rend(), [&](const LayoutScrolls::Bar& bar) {
    return scroll_bar_part(bar.bar, x, y) != gui_input::ScrollPart::none;
  });
  // A press beside the bars also ends a hold that was left over.
  if (hit == scrolls.bars.rend()) {
    scroll_let_go(scrolls.hold);
    return {};
  }
  const bool moved = scroll_press(hit->bar, scrolls.hold, static_cast<i32>(hit->gadget), x, y, tick);
  return {true, report(scrolls, layout, hit->gadget, moved)};
}

// The held bar gets the release wherever the pointer is, so letting go beside it is taken too.
ScrollAnswer release_layout_scrolls(LayoutScrolls& scrolls, Layout& layout, i32 x, i32 y) {
  LayoutScrolls::Bar* bar = held_bar(scrolls);
  if (!bar) return {};
  return {true, report(scrolls, layout, bar->gadget, scroll_release(bar->bar, scrolls.hold, x, y))};
}

i32 tick_layout_scrolls(LayoutScrolls& scrolls, Layout& layout, u32 tick) {
  LayoutScrolls::Bar* bar = held_bar(scrolls);
  return bar ? report(scrolls, layout, bar->gadget, scroll_hold_tick(bar->bar, scrolls.hold, tick)) : -1;
}

}  // namespace zq::ui::frontend_renderer
