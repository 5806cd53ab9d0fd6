// Panel: the working copy of a menu's layout, changed by the names of its controls.
#pragma once

#include <array>
#include <string_view>

#include "formats/gui-layout.h"

namespace zq::ui::frontend {

struct OptionsContext;
struct Panel;

enum class ControlType : u8 { panel, button, list_box, text_box, scroll_bar, label, hot_surface, frame = 11 };

struct SliderState {
  i16 steps = 0;    // positions of the knob
  i32 maximum = 0;  // the value of the last one
  i16 position = 0;
  i16 knob_size = 0;
};

namespace attrib {
inline constexpr u32 arrow_buttons = 0x18;  // of a scroll bar's group
inline constexpr u32 fixed_quick_key = 0x10000;
}  // namespace attrib

struct Control {
  std::array<char, 16> name{};  // ends at the first zero byte, if there is one
  ControlType type = ControlType::panel;
  u8 group = 0;  // buttons of a group exclude each other; a scroll bar shares it with its arrows
  i16 x = 0, y = 0, width = 0, height = 0;
  u8 active = 0;  // 0: neither seen nor pressed
  u8 stage = 0, stages = 0;
  i16 status = 0;  // 1: pressed, or the chosen one of its group
  u8 grayed = 0;
  u32 attribs = 0;
  i16 item = -1;  // chosen row of a list
  SliderState slider;
  void (*on_change)(Panel& panel, OptionsContext& context) = nullptr;
  std::array<char, 128> text{};
  i8 quick_key = 0;
};

struct Panel {
  static constexpr u32 nothing = UINT32_MAX;

  std::array<Control, 200> controls{};  // the first is the panel itself
  i16 last = 0;                         // index of the last one in use
  u32 selected = nothing;               // what the player activated
  u8 dirty = 0;                         // to be drawn anew
};

std::string_view control_name(const Control& control);
void set_control_name(Control& control, std::string_view name);
std::string_view control_text(const Control& control);
void set_control_text(Control& control, std::string_view text);

void panel_load_layout(Panel& panel, const gui_layout::Layout& layout);
Control* panel_append(Panel& panel, ControlType type, std::string_view name);  // null when the panel is full

// By name, case and all; of equal names the first counts.
i32 panel_find(const Panel& panel, std::string_view name);  // -1 when there is none
Control* panel_control(Panel& panel, std::string_view name);
const Control* panel_control(const Panel& panel, std::string_view name);
bool panel_selected_is(const Panel& panel, std::string_view name);
void panel_clear_selection(Panel& panel);
i32 panel_stage(const Panel& panel, std::string_view name);  // -1 unless it is a button
bool panel_set_stage(Panel& panel, std::string_view name, u8 stage);
bool panel_set_group_value(Panel& panel, std::string_view name, i16 status);
void panel_set_active(Panel& panel, std::string_view name, bool active);  // with the buttons of a scroll bar
void panel_set_grayed(Panel& panel, std::string_view name, bool grayed);
void panel_set_disabled(Panel& panel, std::string_view name, bool disabled);  // with the arrows of a scroll bar
// Translates the text and finds a quick key for it, which is answered.
i32 panel_set_text(Panel& panel, std::string_view name, std::string_view text);

void slider_set_value(SliderState& slider, i32 value);
i32 slider_value(const SliderState& slider);

}  // namespace zq::ui::frontend
