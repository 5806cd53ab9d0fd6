/*
 * Keeps the open layouts as a stack: each GadgetOwner owns the one below it through `parent`, and
 * `panel.owner` is the top. load_panel pushes a layout or appends its gadgets to the top one, has
 * the host draw it, then chooses default buttons and focus; close_top_panel notifies the layout,
 * has it drawn as closing and pops it. `captured` and `activated` live in the panel but are
 * indices into the top layout's records, so both functions reset them. Drawing, clock and text
 * measures go through `panel.hooks`, whose slots are tested before use.
 */
#include "ui/gadgets/gadget-panel.h"

#include <algorithm>

#include "base/ascii.h"
#include "ui/gadgets/gadget-state.h"
#include "ui/gadgets/panel-focus.h"

namespace zq::ui::gui_input {
namespace {

namespace kinds = gui_layout::kinds;
using gui_layout::gadget_name;

constexpr std::size_t most_path = 254;

void set_folder(std::string& path, std::string_view folder) {
  // With the backslash a path has at most 255 characters; an empty folder becomes the backslash
  // alone.
  path = folder.substr(0, most_path);
  path += '\\';
}

bool begins_with(std::string_view name, std::string_view start) {
  return base::same_letters(name.substr(0, start.size()), start);
}

// Where new gadgets go: into the middle of the gadget that keeps a place for them.
PanelPlace merged_offset(GadgetPanel& panel, const GadgetRecord& header, u32& flags) {
  GadgetRecord* place = gui_layout::find_gadget_record(panel.owner->records, "PANEL");
  if (!place) return {header.x, header.y};
  place->active = 0;
  flags |= panel_flag::in_placeholder;
  // Centres the new layout in the placeholder: at x 100 and 200 wide, it puts a header 120 wide at
  // 100 + 80 / 2 = 140. Without a placeholder the header's own position is the offset.
  return {place->x + (place->width - header.width) / 2, place->y + (place->height - header.height) / 2};
}

bool merge(GadgetPanel& panel, const gui_layout::Layout& layout, u32& flags) {
  GadgetOwner& owner = *panel.owner;
  i32 last = owner.records[0].header.last_index;
  // The upper bound leaves at least one slot free, so `room` below can't become 0 or wrap around.
  if (last < -1 || last > static_cast<i32>(gui_layout::most_gadgets) - 2) return false;
  std::array<GadgetRecord, gui_layout::most_gadgets> added{};
  // One loaded record is the header, which isn't copied. With `last` 10 the room is 189, so at
  // most 188 gadgets are added and the last index becomes 198.
  const std::size_t room = gui_layout::most_gadgets - 1 - static_cast<std::size_t>(last);
  const std::size_t count = gui_layout::load_gadget_records(layout, std::span{added}.first(room));
  const PanelPlace offset = merged_offset(panel, added[0], flags);
  for (std::size_t i = 1; i < count; ++i) {  // without the header
    added[i].x = static_cast<i16>(added[i].x + offset.x);
    added[i].y = static_cast<i16>(added[i].y + offset.y);
    owner.records[static_cast<std::size_t>(++last)] = added[i];
  }
  // records_in_use and later merges depend on the header, so it has to follow the copied gadgets.
  owner.records[0].header.last_index = static_cast<i16>(last);
  return true;
}

void stack(GadgetPanel& panel, const gui_layout::Layout& layout) {
  auto owner = std::make_unique<GadgetOwner>();
  gui_layout::load_gadget_records(layout, owner->records);
  // The old top must move into the new owner before `panel.owner` is replaced, or the assignment
  // would destroy the layouts below.
  owner->parent = std::move(panel.owner);
  panel.owner = std::move(owner);
}

// Move assignment takes `parent` out before it deletes the old top, so the layouts below survive.
// References into the closed layout's records are dead afterwards.
void pop(GadgetPanel& panel) { panel.owner = std::move(panel.owner->parent); }

template <std::size_t n>
void keep_name(char (&field)[n], const GadgetRecord& gadget) {
  // Copies the full length of the header field, so `gadget.name` must have at least as many
  // characters.
  std::copy_n(gadget.name, n, field);
}

// Which buttons Enter and Escape press when the layout doesn't say it.
void find_default_buttons(GadgetPanel& panel) {
  gui_layout::HeaderPart& header = panel.owner->records[0].header;
  const bool needs_enter = !header.enter_default[0], needs_escape = !header.escape_default[0];
  for (i32 i = 1; i <= last_gadget(panel); ++i) {
    const GadgetRecord& gadget = gadget_at(panel, i);
    if (gadget.kind != kinds::button) continue;
    const std::string_view name = gadget_name(gadget);
    const bool confirms = begins_with(name, "OK") || begins_with(name, "NEXT"),
               leaves = begins_with(name, "PREV") || begins_with(name, "Cancel");
    // The field is tested again because an earlier button may have filled it: the first match in
    // record order wins. A name the layout gives itself is never replaced.
    if (needs_enter && !header.enter_default[0] && confirms) keep_name(header.enter_default, gadget);
    if (needs_escape && !header.escape_default[0] && leaves) keep_name(header.escape_default, gadget);
  }
}

void focus_first(GadgetPanel& panel) {
  GadgetOwner& owner = *panel.owner;
  const std::string_view wanted = gui_layout::field_text(owner.records[0].header.default_focus);
  if (!wanted.empty()) {
    owner.focus = gui_layout::find_gadget(owner.records, wanted);
  } else {
    // The search starts at the header, so the first gadget that can have the focus gets it.
    owner.focus = 0;
    focus_nearest(panel, FocusDirection::next);
  }
}

bool draw(GadgetPanel& panel, u32 flags) {
  return !panel.hooks.draw_panel || panel.hooks.draw_panel(panel.hooks.host, panel, flags);
}

}  // namespace

i32 panel_clock(const GadgetPanel& panel) { return panel.hooks.clock ? panel.hooks.clock(panel.hooks.host) : 0; }

i32 panel_text_width(const GadgetPanel& panel, std::string_view text) {
  const PanelHooks& hooks = panel.hooks;
  // The hook wants a terminated string, which a string_view doesn't promise, hence the copy.
  return hooks.text_width
             ? hooks.text_width(hooks.host, panel.fonts[GadgetPanel::current_font], std::string{text}.c_str())
             : 0;
}
i32 panel_line_height(const GadgetPanel& panel) {
  const PanelHooks& hooks = panel.hooks;
  return hooks.line_height ? hooks.line_height(hooks.host, panel.fonts[GadgetPanel::current_font]) : 0;
}

void draw_gadget(GadgetPanel& panel, GadgetDraw what, i32 index) {
  if (panel.hooks.draw_gadget) panel.hooks.draw_gadget(panel.hooks.host, panel, what, index);
}

bool pointer_inside(const GadgetPanel& panel, const GadgetRecord& gadget) {
  const Rect32 rect = gui_layout::panel_relative_rect(gadget);
  return base::geometry::rect_contains_point(&rect, panel.pointer_x, panel.pointer_y);
}

// Drops the layouts without calling their `on_activate` or drawing them as closing, unlike
// close_top_panel. The hooks stay, and the clock is read through them.
void init_gadget_panel(GadgetPanel& panel) {
  while (panel.owner) pop(panel);
  panel.gui_path.clear();
  panel.gaf_path.clear();
  panel.font_path.clear();
  panel.quick_keys = panel.keyboard = panel.reset_quick_keys = true;
  panel.clock_last = panel_clock(panel);
  panel.elapsed = 0;
  panel.hovered = -1;
  panel.default_art = nullptr;
  panel.panel_backdrop = nullptr;
  panel.knob_drag = false;
  panel.fonts = {};
}

// The result stays owned by the panel and is valid until that layout is popped. When gadgets are
// merged it is the existing top layout, whose `on_update`, `on_key` and backdrop are cleared,
// while `on_activate` stays.
GadgetOwner* load_panel(GadgetPanel& panel, const gui_layout::Layout& layout, std::string_view name, u32 flags) {
  if ((flags & panel_flag::shades_below) && panel.owner) {
    // Must come before the new layout is stacked, since the shade covers whatever is on top at
    // this moment.
    draw_gadget(panel, GadgetDraw::shade, 0);
    panel.owner->redraw = true;
  }
  if (layout.empty()) return nullptr;
  const bool merged = panel.owner && (flags & panel_flag::merged);
  if (merged) {
    if (!merge(panel, layout, flags)) return nullptr;
  } else {
    stack(panel, layout);
  }
  GadgetOwner& owner = *panel.owner;
  owner.on_update = nullptr;
  owner.on_key = nullptr;
  owner.backdrop = nullptr;
  // Only what matters after opening is remembered: close_top_panel reads `shades_below` later.
  // Merged gadgets never make the layout bare.
  owner.flags = flags & (panel_flag::shades_below | (merged ? 0 : panel_flag::bare));
  owner.redraw = true;
  owner.keys_from_queue = false;
  gui_layout::set_gadget_name(owner.records[0], name);
  panel.captured = -1;
  const bool drawn = (flags & panel_flag::not_drawn) || draw(panel, flags | panel_flag::opening);
  if (!drawn) {
    if (!merged) pop(panel);
    return nullptr;
  }
  find_default_buttons(panel);
  focus_first(panel);
  panel.activated = -1;
  // A layout with a text box as its only gadget is ready for typing at once.
  if (last_gadget(panel) == 1 && gadget_at(panel, 1).kind == kinds::text_box) focus_text_box(panel, 1);
  return &owner;
}

void close_top_panel(GadgetPanel& panel) {
  if (!panel.owner) return;
  // Copied because the owner is gone after the pop, yet the flag is needed below.
  const u32 flags = panel.owner->flags;
  // Cleared before `on_activate`, so the callback can tell closing, with `activated` at -1, from
  // the activation of a gadget.
  panel.activated = panel.captured = panel.hovered = -1;
  if (panel.owner->on_activate) panel.owner->on_activate(panel);
  draw(panel, panel_flag::closing);
  pop(panel);
  if (panel.owner) panel.owner->redraw = true;
  if (flags & panel_flag::shades_below) draw(panel, panel_flag::redraw);
}

// Not called by the engine.
bool top_panel_named(const GadgetPanel& panel, std::string_view name) {
  return panel.owner && base::same_letters(gadget_name(panel.owner->records[0]), name.substr(0, 16));
}

// The pairs -1, -1 and -2, -1 are not positions but ask for the middle and for the middle beside
// the column; the flags set them only while opening. In an area 640 wide, with width 200 and
// column 128, these give x 220 and 128 + 312 / 2 = 284. An x of 500 would reach 700, so it becomes
// 220. Only the right and lower edges are checked.
PanelPlace place_root(PanelPlace place, i32 width, i32 height, u32 flags, i32 area_width, i32 area_height, i32 column) {
  const PanelPlace middle{(area_width - width) / 2, (area_height - height) / 2};
  const bool opening = flags & panel_flag::opening;
  if (opening && (flags & panel_flag::centred)) place = {-1, -1};
  if (opening && (flags & panel_flag::beside_column)) place = {-2, -1};
  if (place.x == -1 && place.y == -1) place = middle;
  if (place.x == -2 && place.y == -1) place = {column + (area_width - width - column) / 2, middle.y};
  if (place.x + width > area_width) place.x = middle.x;
  if (place.y + height > area_height) place.y = middle.y;
  return place;
}

// Not called by the engine.
void set_gui_path(GadgetPanel& panel, std::string_view folder) { set_folder(panel.gui_path, folder); }
void set_gaf_path(GadgetPanel& panel, std::string_view folder) { set_folder(panel.gaf_path, folder); }
// Not called by the engine.
void set_font_path(GadgetPanel& panel, std::string_view folder) { set_folder(panel.font_path, folder); }

bool is_button_message(const GadgetPanel& panel, u32 button) {
  // A double click counts as a press too, so quick clicking loses none. If both bits are given,
  // only the left button is looked at.
  if (button & left_button) return panel.message == message::left_press || panel.message == message::left_double_click;
  return (button & right_button) &&
         (panel.message == message::right_press || panel.message == message::right_double_click);
}

bool is_double_click(const GadgetPanel& panel, u32 button) {
  return panel.message == (button & left_button ? message::left_double_click : message::right_double_click);
}

void set_last_message(GadgetPanel& panel, i32 value) {
  panel.last_message = value;
  if (panel.owner) panel.owner->last_message = value;
}

bool capture_gadget(GadgetPanel& panel, i32 index) {
  const i32 holder = panel.captured;
  // A text box gives way because it only holds the capture for typing; another gadget keeps it
  // until it lets go. On refusal nothing changes.
  if (holder != -1 && holder != index && gadget_at(panel, holder).kind != kinds::text_box) return false;
  panel.captured = index;
  const GadgetRecord& gadget = gadget_at(panel, index);
  if (gadget.kind == kinds::text_box) panel.caret = static_cast<i32>(gadget_text(gadget).size());
  return true;
}

// Not called by the engine.
bool activated_gadget_is(const GadgetPanel& panel, std::string_view name) {
  return panel.owner && panel.activated >= 0 &&
         gadget_name(panel.owner->records[static_cast<std::size_t>(panel.activated)]) == name;
}

i32 apply_gadget_font(GadgetPanel& panel, i32 index) {
  i32 ordinal = gadget_at(panel, index).font;
  const u8* font = panel.default_font;
  i32 record = -1;
  for (i32 i = 1; i <= last_gadget(panel) && record == -1; ++i) {
    // `font` counts font resources, not records: 1 means the second one in the layout. The ordinal
    // drops only at such a resource, so a negative one finds nothing and the default font is
    // selected.
    if (gadget_at(panel, i).kind == kinds::font_resource && ordinal-- == 0) record = i;
  }
  if (record != -1 && !gadget_at(panel, record).resource.font) record = -1;  // its file was not loaded
  if (record != -1) font = gadget_at(panel, record).resource.font;
  if (panel.hooks.select_font) panel.hooks.select_font(panel.hooks.host, font);
  return record;
}

void update_help_text(GadgetPanel& panel) {
  std::string help;
  if (panel.hovered >= 0) {
    panel.help_shown = panel.hovered;
    help = gadget_at(panel, panel.hovered).help;
  }
  // With nothing hovered the text is empty, which clears the help line; `help_shown` keeps the
  // last gadget.
  set_gadget_text_by_name(panel, "HELPTEXT", help, 0);
}

}  // namespace zq::ui::gui_input
