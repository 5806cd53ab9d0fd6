// Gadget panel: open layouts on top of each other, and what keys and pointer are doing with the top one.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "present/surface.h"
#include "sim/models/sprite-animation.h"
#include "ui/gadgets/gadget-records.h"
#include "ui/gadgets/gui-keys.h"

namespace zq::ui::gui_input {

using gui_layout::GadgetRecord;

struct GadgetPanel;
struct BlinkWord;

enum class GadgetDraw : u8 {
  button,
  list_box,
  scroll_bar,
  text_box,
  image,
  progress_bar,
  focus_outline,
  shade,  // over the whole top layout
};

namespace message {  // of the pointer; other values are no presses
inline constexpr i32 left_press = 513, left_double_click = 515, right_press = 516, right_double_click = 518;
}
inline constexpr u32 left_button = 1, right_button = 2;

struct PointerEvent {
  i32 x = 0, y = 0;
  i32 buttons = 0;
  i32 message = 0;
};

// What a panel is told when it opens, and passes on to what draws it.
namespace panel_flag {
inline constexpr u32 opening = 0x1, closing = 0x2, redraw_images = 0x4, redraw_buttons = 0x8, in_placeholder = 0x20,
                     redraw = 0x40, bare = 0x80, centred = 0x100, merged = 0x200, not_drawn = 0x400,
                     shades_below = 0x800, beside_column = 0x1000;
}

struct GadgetOwner {
  std::unique_ptr<GadgetOwner> parent;  // the layout below this one
  std::array<GadgetRecord, gui_layout::most_gadgets> records{};
  // After a gadget was activated, and when the layout closes. It closes unless this clears the activation.
  void (*on_activate)(GadgetPanel& panel) = nullptr;
  u32 flags = 0;
  bool redraw = false;
  bool keys_from_queue = false;
  void (*on_update)() = nullptr;
  i32 focus = -1;
  const Surface* backdrop = nullptr;
  std::array<char, 15> recent_keys{};  // the oldest first, letters in upper case
  i32 last_message = 0;
  void (*on_key)(GadgetPanel& panel) = nullptr;

  // For whoever draws the layout: its picture while it is open, and what lay there before if that is to come back.
  present::SurfaceBuffer face, saved;
};

// How a panel reaches its host. Every slot may be empty; without a clock the time is 0, without keys there are none,
// and without a measure texts have no width.
struct PanelHooks {
  void* host = nullptr;  // the first argument of all
  i32 (*clock)(void* host) = nullptr;
  i32 (*take_key)(void* host) = nullptr;  // the next one of the queue; 0 when there is none
  i32 (*peek_key)(void* host) = nullptr;
  void (*text_focus)(void* host) = nullptr;  // the player is going to type
  bool (*key_down)(void* host, ControlKey key) = nullptr;
  std::string (*clipboard_text)(void* host) = nullptr;
  const char* (*translate)(void* host, const char* text) = nullptr;  // null for the text itself
  void (*select_font)(void* host, const u8* font) = nullptr;         // an FNT font
  // In a font of pictures, or in the FNT font that was selected last.
  i32 (*text_width)(void* host, const present::GafSprites* font, const char* text) = nullptr;
  i32 (*line_height)(void* host, const present::GafSprites* font) = nullptr;
  f32 (*blink_scale)(void* host) = nullptr;
  const Sprite* (*list_image)(void* host, const GadgetRecord& list, i32 line) = nullptr;
  i32 (*art_frame_count)(void* host, const present::GafSequence* art) = nullptr;
  void (*draw_gadget)(void* host, GadgetPanel& panel, GadgetDraw what, i32 index) = nullptr;
  bool (*draw_panel)(void* host, GadgetPanel& panel, u32 flags) = nullptr;  // false when it can't be opened
  void (*draw_blink_word)(void* host, GadgetPanel& panel, const BlinkWord& word, i32 colour) = nullptr;
  bool (*poll_pointer)(void* host, PointerEvent& event) = nullptr;  // false when nothing has happened
  void (*adjust_pointer)(void* host, PointerEvent& event) = nullptr;
  void (*read_pointer)(void* host, i32& x, i32& y) = nullptr;
  void (*set_cursor_frame)(void* host, const formats::gaf::Frame* frame) = nullptr;
  const formats::gaf::Frame* (*cursor_frame)(void* host) = nullptr;
};

struct BlinkWord {
  std::string word;  // empty: free
  i32 x = 0, y = 0;
  i32 colour_a = 0;
  f32 time_a = 0;
  i32 colour_b = 0;
  f32 time_b = 0;
  u8 phase = 0;  // of the two
  f32 next_switch = 0;
};

struct GadgetPanel {
  enum FontSlot { normal_font, alternate_font, spare_font, current_font };

  const u8* default_font = nullptr;  // an FNT font, for gadgets that name none
  present::GafSprites* default_art = nullptr;
  std::array<const present::GafSprites*, 4> fonts{};
  std::unique_ptr<GadgetOwner> owner;  // the top layout

  // The pointer's picture, over the panel and off it. A sequence counts before a frame.
  const formats::gaf::Frame *cursor_default = nullptr, *cursor_outside = nullptr, *cursor_inside = nullptr;
  const formats::gaf::Sequence *cursor_sequence_inside = nullptr, *cursor_sequence = nullptr;
  sim::sprite_animation::Cursor cursor_animation;
  bool cursor_animated = false;

  i32 pointer_x = 0, pointer_y = 0;  // on the screen; within an update relative to the panel
  i32 pointer_buttons = 0;           // of the last event
  i32 message = 0;
  u32 buttons_held = 0;
  i32 last_message = 0;  // 1: the left button has captured the pointer; 2: the right one

  i32 activated = -1;  // in this update
  i32 captured = -1;   // holds the pointer, or takes what is typed
  i32 hovered = -1;
  i32 help_shown = 0;
  bool reset_quick_keys = true;  // when a layout opens
  i32 caret = 0;                 // of the captured text box

  bool knob_drag = false;
  i32 drag_x = 0, drag_y = 0;
  i32 drag_knob = 0;

  i32 clock_last = 0, elapsed = 0;  // ticks
  bool keyboard = true;
  std::vector<BlinkWord> blink_words;
  i32 blink_font_record = -1;  // for all words; -1: the current font
  std::array<u8, 256> colour_table{};
  std::string gui_path, gaf_path, font_path;  // folders, each with its backslash
  bool quick_keys = true;
  bool dirty = false;    // to be drawn anew with the next update
  i32 press_status = 0;  // of the button, when it was pressed
  const Surface* panel_backdrop = nullptr;
  i32 repeat_countdown = 0, repeat_clock = 0;  // of a held button
  i32 counter_clock = 0;                       // of the countdowns
  PanelHooks hooks;
};

// --- What every operation on a panel needs ---

inline GadgetRecord& gadget_at(GadgetPanel& panel, i32 index) {
  return panel.owner->records[static_cast<std::size_t>(index)];
}
inline i32 last_gadget(const GadgetPanel& panel) {
  return static_cast<i32>(gui_layout::records_in_use(panel.owner->records)) - 1;
}
i32 panel_clock(const GadgetPanel& panel);
i32 panel_text_width(const GadgetPanel& panel, std::string_view text);  // in the current font
i32 panel_line_height(const GadgetPanel& panel);
void draw_gadget(GadgetPanel& panel, GadgetDraw what, i32 index);
bool pointer_inside(const GadgetPanel& panel, const GadgetRecord& gadget);

// --- Layouts ---

void init_gadget_panel(GadgetPanel& panel);  // closes all layouts
// Opens a layout over the others, or adds its gadgets to the top one. Null when it's empty, doesn't fit or can't be
// drawn.
GadgetOwner* load_panel(GadgetPanel& panel, const gui_layout::Layout& layout, std::string_view name, u32 flags);
void close_top_panel(GadgetPanel& panel);
bool top_panel_named(const GadgetPanel& panel, std::string_view name);

struct PanelPlace {
  i32 x = 0, y = 0;
};
// `column`: what `beside_column` keeps free at the left. What would reach out of the area goes to its middle.
PanelPlace place_root(PanelPlace place, i32 width, i32 height, u32 flags, i32 area_width, i32 area_height, i32 column);

void set_gui_path(GadgetPanel& panel, std::string_view folder);
void set_gaf_path(GadgetPanel& panel, std::string_view folder);
void set_font_path(GadgetPanel& panel, std::string_view folder);

// --- Pointer and activation ---

bool is_button_message(const GadgetPanel& panel, u32 button);
bool is_double_click(const GadgetPanel& panel, u32 button);
void set_last_message(GadgetPanel& panel, i32 value);
// False while another gadget holds the pointer that isn't a text box.
bool capture_gadget(GadgetPanel& panel, i32 index);
bool activated_gadget_is(const GadgetPanel& panel, std::string_view name);
inline void clear_activation(GadgetPanel& panel) { panel.activated = -1; }

// Makes the gadget's own font current, or the panel's. Answers the font's record, or -1.
i32 apply_gadget_font(GadgetPanel& panel, i32 index);
inline void select_gaf_font(GadgetPanel& panel, GadgetPanel::FontSlot slot) {
  panel.fonts[GadgetPanel::current_font] = panel.fonts[slot];
}
void update_help_text(GadgetPanel& panel);  // of what lies under the pointer

}  // namespace zq::ui::gui_input
