/*
 * Turns the gadgets of a layout into controls and serves the screens that look them up by name.
 * The header sits at index 0, which the searches skip. Setters find a control, change it and ask
 * for a redraw. For input, panel_hit finds the control under a point and panel_press makes it the
 * pending press, which screens then test by name. Room for the full number of controls is reserved
 * at load and copies stop at that number, so pointers to controls last until the next load.
 */
#include "ui/multiplayer/panels/panel.h"

#include <algorithm>

#include "base/ascii.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/gadgets/texts/quick-keys.h"

namespace zq::ui::frontend_multiplayer {
namespace {

// `sprite` starts out equal to `name` but is kept when a copy is renamed, so copies still refer to
// the pictures of the original.
Control control_of(const gui_layout::Gadget& gadget) {
  const gui_layout::CommonFields& common = gadget.common;
  Control control{.name = common.name,
                  .kind = static_cast<ControlType>(common.id),
                  .x = common.xpos,
                  .y = common.ypos,
                  .width = common.width,
                  .height = common.height,
                  .attribs = common.attribs,
                  .group = common.assoc,
                  .active = common.active != 0,
                  .sprite = common.name};
  if (const auto* button = std::get_if<gui_layout::ButtonFields>(&gadget.fields)) {
    control.text = button->text;
    control.stage = static_cast<u8>(button->status);
    control.stages = button->stages;
    control.grayed = button->grayedout;
    control.quick_key = static_cast<char>(button->quickkey);
  } else if (const auto* list = std::get_if<gui_layout::ListBoxFields>(&gadget.fields)) {
    control.row_pitch = list->itemheight;
  } else if (const auto* box = std::get_if<gui_layout::TextBoxFields>(&gadget.fields)) {
    control.text = box->text;
  } else if (const auto* label = std::get_if<gui_layout::LabelFields>(&gadget.fields)) {
    control.text = label->text;
  } else if (const auto* surface = std::get_if<gui_layout::HotSurfaceFields>(&gadget.fields)) {
    control.hot = surface->hotornot;
  } else if (control.kind == ControlType::scroll_bar) {
    control.scroll_bar = gui_input::scroll_bar_from_gadget(gadget);
  }
  control.text = control.text.substr(0, max_control_text);
  return control;
}

// The cast narrows without a check, so callers must keep to the range of the field: a stage of 256
// would be stored in its u8 as 0.
template <class Field, class Value>
void set_field(Panel& panel, std::string_view name, Field Control::*field, Value&& value) {
  Control* control = panel_control(panel, name);
  if (!control) return;
  control->*field = static_cast<Field>(std::forward<Value>(value));
  panel.redraw = true;
}

void choose_quick_key(const Panel& panel, Control& button) {
  // These buttons keep the key they have.
  if ((button.attribs & gui_layout::attrib::no_quick_key) || (button.text.empty() && !button.stages)) return;
  // Cleared before the keys in use are gathered, or the button's old key would count as taken. A
  // button with stages ends up without one.
  button.quick_key = 0;
  if (button.stages) return;
  std::string taken;
  for (const Control& other : panel.controls) {
    if (other.kind == ControlType::button) taken += other.quick_key;
  }
  button.quick_key = gui_input::free_quick_key(button.text, taken);
}

bool covers(const Control& control, i32 x, i32 y) {
  if (control.kind == ControlType::scroll_bar && control.scroll_bar.art != gui_input::ScrollArt::unbound) {
    // A copy is made active for the test, so the state of the panel's own bar is untouched.
    gui_input::ScrollBar bar = control.scroll_bar;
    bar.active = true;
    return scroll_bar_part(bar, x, y) != gui_input::ScrollPart::none;
  }
  // The right and lower edges lie outside: x 10 with width 20 covers 10 to 29.
  return x >= control.x && x < control.x + control.width && y >= control.y && y < control.y + control.height;
}

// Copying stops at max_controls, the capacity reserved by panel_load. Growing past it would move
// the controls and leave pointers to them dangling.
Control* append_copy(Panel& panel, i32 index) {
  const Control* original = panel_at(panel, index);
  return original && panel.controls.size() < max_controls ? &panel.controls.emplace_back(*original) : nullptr;
}

i32 last_index(const Panel& panel) { return static_cast<i32>(panel.controls.size()) - 1; }

}  // namespace

void panel_load(Panel& panel, std::string_view name, const gui_layout::Layout& layout) {
  panel = {.name = std::string{name}, .redraw = true};
  // Has to follow the assignment above, which replaces the whole vector. Gadgets beyond
  // max_controls are dropped.
  panel.controls.reserve(max_controls);
  for (std::size_t i = 0; i < layout.size() && i < max_controls; ++i) panel.controls.push_back(control_of(layout[i]));
  const auto* header = layout.empty() ? nullptr : std::get_if<gui_layout::PanelFields>(&layout.front().fields);
  // The focus is looked up by name, so the controls must already be in place; an unknown name
  // gives -1.
  if (header) panel_set_focus(panel, header->defaultfocus);
}

// Names are searched through before links, so a name on control 9 wins over the same link on
// control 2.
i32 panel_find(const Panel& panel, std::string_view name) {
  // An empty name would otherwise match the first control without a link.
  if (name.empty()) return -1;
  for (const auto field : {&Control::name, &Control::link}) {
    for (std::size_t i = 1; i < panel.controls.size(); ++i) {
      if (base::same_letters(panel.controls[i].*field, name)) return static_cast<i32>(i);
    }
  }
  return -1;
}

Control* panel_at(Panel& panel, i32 index) {
  return index >= 1 && index <= last_index(panel) ? &panel.controls[static_cast<std::size_t>(index)] : nullptr;
}

Control* panel_control(Panel& panel, std::string_view name) { return panel_at(panel, panel_find(panel, name)); }

const Control* panel_control(const Panel& panel, std::string_view name) {
  const i32 index = panel_find(panel, name);
  return index < 0 ? nullptr : &panel.controls[static_cast<std::size_t>(index)];
}

// Looks at the pressed control itself instead of searching by name, so the answer holds even if an
// earlier control bears the same name.
bool panel_selected_is(const Panel& panel, std::string_view name) {
  if (panel.pressed < 1 || panel.pressed > last_index(panel)) return false;
  const Control& control = panel.controls[static_cast<std::size_t>(panel.pressed)];
  return base::same_letters(control.name, name) || base::same_letters(control.link, name);
}

std::string panel_text(const Panel& panel, std::string_view name) {
  const Control* control = panel_control(panel, name);
  return control ? control->text : "";
}

std::string numbered(std::string_view name, i32 number) { return std::string{name} + std::to_string(number); }

void panel_set_stage(Panel& panel, std::string_view name, u32 stage) { set_field(panel, name, &Control::stage, stage); }
void panel_set_value(Panel& panel, std::string_view name, i32 value) { set_field(panel, name, &Control::value, value); }
void panel_set_active(Panel& panel, std::string_view name, bool active) {
  set_field(panel, name, &Control::active, active);
}
void panel_set_grayed(Panel& panel, std::string_view name, bool grayed) {
  set_field(panel, name, &Control::grayed, grayed);
}
void panel_set_focus(Panel& panel, std::string_view name) { panel.focus = panel_find(panel, name); }

void panel_set_text(Panel& panel, std::string_view name, std::string_view text) {
  Control* control = panel_control(panel, name);
  if (!control) return;
  // Cut before the comparison, since the stored text is cut as well and a long text would
  // otherwise look new each time.
  text = text.substr(0, max_control_text);
  panel.redraw = true;
  // An unchanged text still asks for a redraw but doesn't choose the quick key anew.
  if (control->text == text) return;
  control->text = text;
  if (control->kind == ControlType::button) choose_quick_key(panel, *control);
}

void panel_set_items(Panel& panel, std::string_view name, std::vector<std::string> lines) {
  Control* control = panel_control(panel, name);
  // Has to be tested before the lines are moved away below. With 3 new lines a selected row 3 goes
  // back to 0, as does any row when the list becomes empty.
  if (control && control->selected_row >= std::ssize(lines)) control->selected_row = 0;
  set_field(panel, name, &Control::items, std::move(lines));
}

// Later controls lie above earlier ones, so the search runs from the end. A grayed control is
// still found and hides what is under it; panel_press then refuses it.
i32 panel_hit(const Panel& panel, i32 x, i32 y) {
  for (i32 index = last_index(panel); index >= 1; --index) {
    const Control& control = panel.controls[static_cast<std::size_t>(index)];
    const bool deaf = control.kind == ControlType::header || control.kind == ControlType::label ||
                      (control.kind == ControlType::surface && !control.hot);
    if (control.active && !deaf && covers(control, x, y)) return index;
  }
  return -1;
}

// Answers false and changes nothing when the control can't be pressed. Otherwise the press stays
// pending until a Press object goes out of scope.
bool panel_press(Panel& panel, i32 index, u8 press_value) {
  Control* control = panel_at(panel, index);
  if (!control || control->grayed || !control->active || (control->kind == ControlType::surface && !control->hot))
    return false;
  if (control->kind == ControlType::button) {
    // The last stage wraps round: stage 2 of 3 goes to 0.
    if (control->stages > 1) control->stage = static_cast<u8>((control->stage + 1) % control->stages);
    if (control->attribs & control_attrib::toggle) control->value = !control->value;
  }
  panel.pressed = index;
  panel.press_value = press_value;
  return panel.redraw = true;
}

bool panel_press(Panel& panel, std::string_view name, u8 press_value) {
  return panel_press(panel, panel_find(panel, name), press_value);
}

// A copy of "PLAYER0" with '3' and 60 is "PLAYER3", 60 lower down. Its link stays the same, so a
// search by link still finds the earlier control.
i32 panel_clone(Panel& panel, i32 index, char last_character, i32 down) {
  Control* copy = append_copy(panel, index);
  if (!copy) return -1;
  if (!copy->name.empty()) copy->name.back() = last_character;
  copy->y = static_cast<i16>(copy->y + down);
  return last_index(panel);
}

// Not called by the engine.
i32 panel_add_entry(Panel& panel, i32 index, i32 y, std::string_view text, std::string_view name) {
  Control* copy = append_copy(panel, index);
  if (!copy) return -1;
  copy->text = text.substr(0, max_control_text);
  copy->name = name;
  copy->y = static_cast<i16>(y);
  // The copy shows even if the original is hidden.
  copy->active = true;
  return last_index(panel);
}

// As a label the control is passed over by panel_hit. Controls that are not buttons are left
// alone.
void control_make_label(Control& control) {
  if (control.kind != ControlType::button) return;
  control.x += 2;
  control.kind = ControlType::label;
  control.attribs |= control_attrib::no_sprite;
}

}  // namespace zq::ui::frontend_multiplayer
