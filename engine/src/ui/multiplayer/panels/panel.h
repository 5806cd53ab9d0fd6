// Panels of the multiplayer screens: the gadgets of a layout as controls that screens find by name.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "formats/gui-layout.h"
#include "ui/gadgets/layout-input.h"
#include "ui/gadgets/lists/scroll-bars.h"

namespace zq::ui::frontend_multiplayer {

struct Lobby;
struct Panel;

enum class ControlType : u8 { header, button, list, text_box, scroll_bar, label, surface };

constexpr std::size_t max_controls = 192, max_control_text = 127;
constexpr u8 left_button = 1, right_button = 2;  // press values

// Bits of `Control::attribs`.
namespace control_attrib {
constexpr u32 left = 1, centre = 2, no_sprite = 0x10, toggle = 0x80, art_cycle = 0x100, plain_face = 0x8000,
              no_quick_key = 0x10000;
}

struct Control {
  std::string name{};
  std::string link{};  // a second name
  ControlType kind = ControlType::header;
  i16 x = 0, y = 0, width = 0, height = 0;
  u32 attribs = 0;
  u8 group = 0;  // lists and scroll bars of one group move together
  bool active = false, grayed = false;
  bool hot = false;  // a surface takes presses
  u8 stage = 0, stages = 0;
  i16 value = 0;  // a toggle's state; the longest text of a text box, 0 for the longest there is
  char quick_key = 0;
  u8 phase = 0;  // of a button's glow, 0 to 31
  std::string text{};

  std::vector<std::string> items{};
  i16 selected_row = 0, top_row = 0, row_pitch = 0, last_top_row = 0;

  gui_input::ScrollBar scroll_bar{};
  void (*on_change)(Panel&, Lobby&) = nullptr;  // after the bar has moved
  bool press_on_change = false;                 // without such a function: a move is a press

  std::vector<u8> picture{};  // indices of the game's palette, as large as the control
  std::string sprite{};       // the name under which the layout has it, and its pictures go
};

struct Panel {
  std::string name{};
  std::vector<Control> controls{};  // the header first; their places last until the next load
  i32 pressed = -1, focus = -1;
  u8 press_value = left_button;
  i16 row_pitch = 0;  // a line of the font
  bool redraw = false;
};

void panel_load(Panel& panel, std::string_view name, const gui_layout::Layout& layout);
void panel_bind_lists(Panel& panel);
void panel_bind_sliders(Panel& panel, const gui_input::ScrollArtFrames& art);

// Names are compared without case. What names no control does nothing.
i32 panel_find(const Panel& panel, std::string_view name);  // -1 for none
Control* panel_at(Panel& panel, i32 index);                 // never the header
Control* panel_control(Panel& panel, std::string_view name);
const Control* panel_control(const Panel& panel, std::string_view name);
bool panel_selected_is(const Panel& panel, std::string_view name);
std::string panel_text(const Panel& panel, std::string_view name);
std::string numbered(std::string_view name, i32 number);  // "PLAYER" and 3 are "PLAYER3"

void panel_set_stage(Panel& panel, std::string_view name, u32 stage);
void panel_set_value(Panel& panel, std::string_view name, i32 value);
void panel_set_active(Panel& panel, std::string_view name, bool active);
void panel_set_grayed(Panel& panel, std::string_view name, bool grayed);
void panel_set_text(Panel& panel, std::string_view name, std::string_view text);
void panel_set_items(Panel& panel, std::string_view name, std::vector<std::string> lines);
void panel_set_focus(Panel& panel, std::string_view name);

i32 panel_hit(const Panel& panel, i32 x, i32 y);  // the topmost control there, or -1
bool panel_press(Panel& panel, i32 index, u8 press_value = left_button);
bool panel_press(Panel& panel, std::string_view name, u8 press_value = left_button);

// The pending press, for as long as it is being handled; afterwards there is none.
class Press {
 public:
  explicit Press(Panel& panel) : panel_(panel) {}
  Press(const Press&) = delete;
  ~Press() { panel_.pressed = -1; }
  bool is(std::string_view name) const { return panel_selected_is(panel_, name); }

 private:
  Panel& panel_;
};

// Each answers the index of the copy, or -1.
i32 panel_clone(Panel& panel, i32 index, char last_character, i32 down);
i32 panel_add_entry(Panel& panel, i32 index, i32 y, std::string_view text, std::string_view name);
void control_make_label(Control& control);

// --- Lists ---

enum class ListPress : u8 { missed, same_row, other_row };

void panel_fill_list(Panel& panel, std::string_view name, std::vector<std::string> lines);
void panel_select_list_row(Panel& panel, std::string_view name, i32 row);
bool panel_step_list(Panel& panel, i32 index, bool down);
ListPress panel_press_list(Panel& panel, i32 index, i32 y);
bool panel_scroll_list(Panel& panel, i32 index, i32 rows);
void panel_sync_group(Panel& panel, i32 index);  // the others follow this one
i32 panel_group_member(const Panel& panel, i32 index, ControlType kind);

// --- Scroll bars. Each answers the index of a bar that has moved, or -1. ---

gui_input::ScrollBar& slider_bar(Control& control);
i32 slider_press(Panel& panel, gui_input::ScrollHold& hold, i32 index, i32 x, i32 y, u32 tick);
i32 slider_release(Panel& panel, gui_input::ScrollHold& hold, i32 x, i32 y);
i32 slider_hold_tick(Panel& panel, gui_input::ScrollHold& hold, u32 tick);

}  // namespace zq::ui::frontend_multiplayer
