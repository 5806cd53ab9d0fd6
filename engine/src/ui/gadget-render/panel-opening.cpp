/*
 * Prepares the records of a layout for drawing: looks up art and files, fits sizes to the art that
 * was found, hands out quick keys and gives scroll bars their arrows. find_gadget_art goes through
 * the records in order, header first, because the others search the panel art that the header
 * loads. A name is mostly sought in that art first and then in the common art of the panel.
 * forget_gadget_art undoes the lookups by clearing pointers and frees nothing, as the loaded art
 * belongs to the host.
 */
#include "ui/gadget-render/panel-opening.h"

#include <algorithm>
#include <cstdlib>

#include "present/display-context.h"
#include "ui/gadgets/gadget-state.h"

namespace zq::ui::gadget_render {
namespace {

namespace attrib = gui_layout::attrib;
namespace kinds = gui_layout::kinds;
using gui_input::gadget_at;
using gui_input::GadgetRecord;
using gui_layout::field_text;
using gui_layout::gadget_name;
using present::find_gaf_sequence;
using present::gaf_frame;
using present::GafSequence;
using present::GafSprites;

// Answers null for missing art or an empty name, so callers can go from one source to the next
// without tests of their own.
const GafSequence* find_in(const GafSprites* art, std::string_view name) {
  return art && !name.empty() ? find_gaf_sequence(*art, std::string{name}.c_str()) : nullptr;
}

// A sequence of the common art that is drawn wherever a gadget needs it.
const GafSequence* common_sequence(GadgetPanel& panel, const char* name) {
  const GafSequence* sequence = find_in(panel.default_art, name);
  // This changes the common art itself, and so holds for every panel that shares it.
  if (sequence) present::clear_gaf_origins(*panel.default_art, sequence);
  return sequence;
}

// The panel's own art wins over the common art. Origins are left alone here, also for a sequence
// found in the common art.
const GafSequence* named_sequence(const GadgetPanel& panel, std::string_view name) {
  const GafSequence* own = find_in(panel.owner->records[0].header.panel_art, name);
  return own ? own : find_in(panel.default_art, name);
}

// A frame that doesn't exist gives an empty sprite, so callers can read its size without a test.
Sprite size_of(const GafSequence* sequence, i32 frame) {
  const Sprite* sprite = gaf_frame(sequence, frame);
  return sprite ? *sprite : Sprite{};
}

void open_header(GadgetRenderer& renderer, GadgetPanel& panel) {
  GadgetRecord& record = panel.owner->records[0];
  // A negative y counts from the bottom: on a display 480 high, -100 becomes 380.
  if (record.y < 0) record.y = static_cast<i16>(record.y + present::display_height());
  gui_layout::HeaderPart& header = record.header;
  // Frames come here too, after the header; art that is already loaded isn't loaded again.
  if (!header.panel_art) header.panel_art = load_panel_gaf(renderer, panel, gadget_name(record));
  header.backdrop_skin = named_sequence(panel, field_text(header.panel_name));
  if (!header.backdrop_skin) header.backdrop_skin = common_sequence(panel, "BackTile");
}

// --- Buttons ---

std::string default_button_art(GadgetRecord& button) {
  if (button.attribs & attrib::check_box) return "CHECKBOX";
  if (!button.button.stages) return "BUTTONS0";
  if (gui_input::gadget_text(button) == "Off|On" || button.button.stages == 1 ||
      (button.attribs & attrib::two_stages)) {
    button.button.stages = 2;
    button.attribs |= attrib::two_stages;
    return "stagebuttn1";
  }
  return "stagebuttn" + std::to_string(std::min<i32>(button.button.stages, 4));
}

// Every fourth frame is the first of a button of another size.
u8 frame_of_size(const GafSequence& sequence, const GadgetRecord& button) {
  i32 nearest = 1000;
  u8 found = 0;
  // The last frame looked at is 252, so that the number fits a u8.
  for (i32 i = 0; i < std::min<i32>(sequence.frame_count, 253); i += 4) {
    const Sprite sprite = size_of(&sequence, i);
    const i32 difference = std::abs(sprite.width - button.width) + std::abs(sprite.height - button.height);
    if (difference >= nearest) continue;
    nearest = difference;
    found = static_cast<u8>(i);
  }
  return found;
}

void open_button(GadgetPanel& panel, i32 index) {
  GadgetRecord& button = gadget_at(panel, index);
  button.colour = 0;
  // Arrows got their art from add_arrow, and a button with a file of its own got it in
  // open_gadget; a lookup by name would replace it.
  if ((button.attribs & attrib::arrows) || button.gaf_file) return;
  if (!button.button.quick_key) gui_input::assign_quick_key(panel, index);
  button.button.art_frame = 0;
  button.button.art = named_sequence(panel, gadget_name(button));
  if (!button.button.art && panel.default_art) {
    // Has to run before the bars in the caption are replaced below, because the choice compares
    // the caption with "Off|On".
    button.button.art = common_sequence(panel, default_button_art(button).c_str());
    if (button.button.art && !button.button.stages) {
      button.button.art_frame = frame_of_size(*button.button.art, button);
    }
  }
  // From here on the size of the picture counts; that of the layout served to choose the frame.
  if (const Sprite* sprite = gaf_frame(button.button.art, button.button.art_frame)) {
    button.width = static_cast<i16>(sprite->width);
    button.height = static_cast<i16>(sprite->height);
  }
  if (!button.button.stages) return;
  // Zeros in place of the bars make each stage a string of its own: "Off|On" becomes "Off", a zero
  // and "On". This comes before the captions are split.
  std::ranges::replace(button.button.caption, '|', '\0');
  gui_input::split_stage_captions(panel, index);
  // Replaces all attributes, not just the alignment: only two_stages survives.
  button.attribs = attrib::left | (button.attribs & attrib::two_stages);
}

// --- Lists and scroll bars ---

void share_item_height(GadgetPanel& panel, i32 index) {
  GadgetRecord& list = gadget_at(panel, index);
  for (i32 i = 1; i <= gui_input::last_gadget(panel); ++i) {
    GadgetRecord& other = gadget_at(panel, i);
    if (i == index || other.kind != kinds::list_box || other.group != list.group) continue;
    const i32 height = std::max<i32>(list.list.item_height, other.list.item_height);
    list.list.item_height = other.list.item_height = static_cast<i16>(height);
  }
}

// The new button comes after the records that find_gadget_art goes through, so open_button won't
// complete it in that pass; its art, frame and size are all set here. It takes over the group and
// the active state of its bar.
void add_arrow(GadgetPanel& panel, i32 bar_index, i32 frame, u32 direction, i32 x, i32 y) {
  const i32 index = gui_layout::add_gadget(panel.owner->records, kinds::button);
  // No record could be added; the bar then goes without this arrow.
  if (index < 0) return;
  const GadgetRecord& bar = gadget_at(panel, bar_index);
  GadgetRecord& arrow = gadget_at(panel, index);
  const Sprite sprite = size_of(bar.scroll_bar.sliders, frame);
  arrow.button.art = bar.scroll_bar.sliders;
  arrow.button.art_frame = static_cast<u8>(frame);
  arrow.group = bar.group;
  arrow.active = bar.active;
  arrow.attribs = attrib::repeats | direction | attrib::no_focus;
  arrow.x = static_cast<i16>(x);
  arrow.y = static_cast<i16>(y);
  arrow.width = static_cast<i16>(sprite.width);
  arrow.height = static_cast<i16>(sprite.height);
}

// Finds the slider art, puts an arrow at each end and shortens the bar by both. Art of the panel
// itself counts its frames from 0, while the common art has a second set from 10 for bars that
// lie, whose knob and arrows are then frames 15, 16 and 18.
void open_scroll_bar(GadgetPanel& panel, i32 index) {
  constexpr i32 knob_frame = 5, back_frame = 6, forward_frame = 8;
  constexpr u8 lying = 10;  // the first frame of bars that lie
  GadgetRecord& bar = gadget_at(panel, index);
  gui_layout::ScrollBarPart& part = bar.scroll_bar;
  part.art_frame = part.slider_base = 0;
  part.sliders = find_in(panel.owner->records[0].header.panel_art, "SLIDERS");
  if (!part.sliders && (part.sliders = common_sequence(panel, "SLIDERS"))) {
    part.slider_base = bar.width > bar.height ? lying : u8{0};
    const Sprite track = size_of(part.sliders, part.slider_base);
    // Only the common art changes the thickness of the bar, to that of its track; the length stays
    // as the layout has it.
    if (bar.width >= bar.height) {
      bar.height = static_cast<i16>(track.height);
    } else {
      bar.width = static_cast<i16>(track.width);
    }
  }
  if (!part.sliders) {
    // Without art there are no arrows, and the knob has the longer side less 6 to move in: 94 for
    // a bar of 100.
    part.range = static_cast<i16>(std::max<i32>(bar.width, bar.height) - 6);
    return;
  }
  const i32 base = part.slider_base;
  const Sprite arrow = size_of(part.sliders, base + back_frame);
  const bool lies = bar.width > bar.height;
  // Both arrows are placed by the full length, so this comes before the bar is shortened. A lying
  // bar at 10 that is 200 wide, with arrows of 16, gets them at 10 and 194.
  add_arrow(panel, index, base + back_frame, attrib::back_arrow, bar.x, bar.y);
  add_arrow(panel, index, base + forward_frame, attrib::forward_arrow, lies ? bar.x + bar.width - arrow.width : bar.x,
            lies ? bar.y : bar.y + bar.height - arrow.height);
  if (lies) {
    // The same bar now begins at 26 and is 168 wide; with a knob of 20 its range is 144.
    bar.width = static_cast<i16>(bar.width - 2 * arrow.width);
    bar.x = static_cast<i16>(bar.x + arrow.width);
    part.knob_size = static_cast<i16>(size_of(part.sliders, base + knob_frame).width);
    part.range = static_cast<i16>(bar.width - part.knob_size - 4);
  } else {
    bar.height = static_cast<i16>(bar.height - 2 * arrow.height);
    bar.y = static_cast<i16>(bar.y + arrow.height);
  }
}

void open_gadget(GadgetRenderer& renderer, GadgetPanel& panel, i32 index) {
  GadgetRecord& gadget = gadget_at(panel, index);
  if (gadget.gaf_file) {
    const std::string name{gadget_name(gadget)};
    // A gadget named OK with a file of its own loads "OK_gadget.GAF", and a button then takes the
    // sequence OK from it.
    gadget.with_art.own_art = load_panel_gaf(renderer, panel, name + "_gadget");
    if (gadget.kind == kinds::button) gadget.button.art = find_in(gadget.with_art.own_art, name);
  }
  const auto load_file = [&](const std::string& path) {
    return renderer.load_file ? renderer.load_file(renderer.user, path) : nullptr;
  };
  switch (gadget.kind) {
    case kinds::panel_header:
    case kinds::frame:
      return open_header(renderer, panel);
    case kinds::button:
      return open_button(panel, index);
    case kinds::list_box:
      return share_item_height(panel, index);
    case kinds::text_box:
      // Larger limits are cut to 127, and the box then begins empty at each opening.
      gadget.text_box.max_chars = std::min<i16>(gadget.text_box.max_chars, 127);
      return gui_input::set_text_box_text(panel, index, "");
    case kinds::scroll_bar:
      return open_scroll_bar(panel, index);
    case kinds::label:
      gadget.colour = 0;
      // A label that is linked to a gadget can be reached by key; one without a link is mere text
      // and lets the pointer pass.
      if (gadget.label.link[0]) return gui_input::assign_quick_key(panel, index);
      gadget.attribs |= attrib::ignores_pointer;
      return;
    case kinds::font_resource:
      gadget.resource.font = load_file(panel.font_path + std::string{field_text(gadget.resource.file_name)} + ".FNT");
      return;
    case kinds::art_resource:
      // The file name is used with the ending it has, unlike that of a font, which gets its ending
      // here.
      gadget.resource.file = load_file(panel.gui_path + std::string{field_text(gadget.resource.file_name)});
      return;
    case kinds::image:
      gadget.colour = 0;
      gadget.image.image_frame = gaf_frame(named_sequence(panel, gadget_name(gadget)), 0);
      return;
    case kinds::progress_bar:
      gadget.progress.next_time = gui_input::panel_clock(panel) + gadget.progress.interval;
      return;
    default:
      return;
  }
}

// open_button gives a key only to buttons that have none, so clearing them first lets all be given
// out anew.
void drop_quick_keys(GadgetPanel& panel) {
  for (GadgetRecord& gadget : panel.owner->records) {
    if (gadget.kind == kinds::button) gadget.button.quick_key = 0;
  }
}

}  // namespace

void find_gadget_art(GadgetRenderer& renderer, GadgetPanel& panel) {
  if (panel.reset_quick_keys) drop_quick_keys(panel);
  // Cleared so that open_header loads the art for this opening instead of keeping an earlier
  // pointer.
  panel.owner->records[0].header.panel_art = nullptr;
  const i32 last = gui_input::last_gadget(panel);  // without the arrows that are added on the way
  for (i32 i = 0; i <= last; ++i) open_gadget(renderer, panel, i);
}

// The host may let go of its art once no layout uses it, so these pointers mustn't outlast the
// layout. With the surface gone, draw_request ignores further requests for this layout.
void forget_gadget_art(GadgetPanel& panel) {
  GadgetRecord& header = panel.owner->records[0];
  header.header.surface = nullptr;
  header.header.panel_art = nullptr;
  for (i32 i = 0; i <= gui_input::last_gadget(panel); ++i) {
    GadgetRecord& gadget = gadget_at(panel, i);
    // own_art is set only for gadgets with a file of their own, and cleared under the same
    // condition.
    if (gadget.gaf_file) gadget.with_art.own_art = nullptr;
    if (gadget.kind == kinds::art_resource) gadget.resource.file = nullptr;
    if (gadget.kind == kinds::font_resource) gadget.resource.font = nullptr;
  }
}

}  // namespace zq::ui::gadget_render
