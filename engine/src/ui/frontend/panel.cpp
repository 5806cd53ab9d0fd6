/*
 * Fills a panel's fixed array of controls from a layout, then reads and changes single controls by
 * name. Setters find their control through `panel_control`, which searches the slots up to
 * `panel.last` and skips the panel itself in slot 0. Loading has to come first, because it resets
 * the whole panel, with its selection, appended controls and `on_change` callbacks. Setting a text
 * also translates it and may pick a new quick key from the result. The slider functions work on a
 * `SliderState` alone and convert between a value and a knob position.
 */
#include "ui/frontend/panel.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>
#include <string>

#include "base/ascii.h"
#include "base/numbers.h"
#include "data/languages.h"

namespace zq::ui::frontend {
namespace {

constexpr std::size_t most_translated = 511;

template <std::size_t N>
std::string_view text_of(const std::array<char, N>& field) {
  // A name may fill all 16 bytes with no zero after it, so the search for the end has to stop at
  // the array's size.
  return {field.data(), strnlen(field.data(), N)};
}

template <std::size_t N>
void store(std::array<char, N>& field, std::string_view text, std::size_t most) {
  // Clearing the whole field first ends a shorter text with a zero and leaves nothing of the old
  // one behind.
  field.fill(0);
  text.copy(field.data(), most);
}

std::span<Control> named_controls(Panel& panel) {
  // With `last` at 0 the span is empty. The clamp keeps a wrong `last` from reaching past the 200
  // slots.
  return std::span{panel.controls}.subspan(1, static_cast<std::size_t>(std::clamp<i32>(panel.last, 0, 199)));
}
std::span<Control> all_controls(Panel& panel) {
  return std::span{panel.controls}.first(static_cast<std::size_t>(std::clamp<i32>(panel.last, 0, 199)) + 1);
}

// The kind of fields the gadget carries decides what is copied, not `control.type`. Other kinds
// keep the defaults.
void take_fields(Control& control, const gui_layout::Gadget& gadget) {
  if (const auto* button = std::get_if<gui_layout::ButtonFields>(&gadget.fields)) {
    control.status = button->status;
    control.grayed = button->grayedout;
    control.stages = button->stages;
    control.quick_key = static_cast<i8>(button->quickkey);
    set_control_text(control, button->text);
  } else if (const auto* box = std::get_if<gui_layout::TextBoxFields>(&gadget.fields)) {
    set_control_text(control, box->text);
  } else if (const auto* label = std::get_if<gui_layout::LabelFields>(&gadget.fields)) {
    set_control_text(control, label->text);
  } else if (const auto* bar = std::get_if<gui_layout::ScrollBarFields>(&gadget.fields)) {
    control.slider = {bar->range, bar->thick, bar->knobpos, bar->knobsize};
    control.grayed = bar->grayed;
    set_control_text(control, bar->text);
  }
}

// Ignores case and counts inactive and grayed buttons too. It would also find the asking button's
// own key, so that one must be cleared beforehand.
bool key_taken(Panel& panel, char key) {
  return std::ranges::any_of(all_controls(panel), [&](const Control& control) {
    return control.type == ControlType::button && control.quick_key &&
           base::lower(static_cast<char>(control.quick_key)) == base::lower(key);
  });
}

// Answers 1 for a button with stages, whose key is taken away.
i32 settle_quick_key(Panel& panel, Control& button, std::string_view text) {
  // A fixed key stays as the layout gave it, and the answer is 0 even though the button has one.
  if (button.attribs & attrib::fixed_quick_key) return 0;
  if (button.stages) {
    button.quick_key = 0;
    return 1;
  }
  if (text.empty()) return 0;
  button.quick_key = 0;
  // Takes the first character that is no space and no other button's key: for "Save" with S in
  // use, it is "a". If all are taken, the button is left without a key.
  const auto free = std::ranges::find_if(text, [&](char c) { return c != ' ' && !key_taken(panel, c); });
  if (free != text.end()) button.quick_key = static_cast<i8>(*free);
  return button.quick_key;
}

}  // namespace

std::string_view control_name(const Control& control) { return text_of(control.name); }
void set_control_name(Control& control, std::string_view name) { store(control.name, name, control.name.size()); }
std::string_view control_text(const Control& control) { return text_of(control.text); }
// One byte less than the field holds, so a text of 128 characters or more is cut to 127 and still
// ends with a zero.
void set_control_text(Control& control, std::string_view text) { store(control.text, text, control.text.size() - 1); }

void panel_load_layout(Panel& panel, const gui_layout::Layout& layout) {
  panel = {};
  // Gadgets beyond the 200 slots are dropped.
  const std::size_t count = std::min(layout.size(), panel.controls.size());
  for (std::size_t i = 0; i < count; ++i) {
    const gui_layout::CommonFields& common = layout[i].common;
    Control& control = panel.controls[i];
    control.type = static_cast<ControlType>(common.id);
    control.group = common.assoc;
    set_control_name(control, common.name);
    control.x = common.xpos;
    control.y = common.ypos;
    control.width = common.width;
    control.height = common.height;
    control.active = common.active;
    control.attribs = common.attribs;
    take_fields(control, layout[i]);
  }
  // An empty layout and one with a single gadget both give 0, since slot 0 always counts as the
  // panel.
  panel.last = static_cast<i16>(count ? count - 1 : 0);
}

Control* panel_append(Panel& panel, ControlType type, std::string_view name) {
  if (panel.last >= 199) return nullptr;
  // `last` moves before the slot is used, so the new control lies inside the searched range at
  // once. The returned pointer refers to the panel's own array.
  Control& control = panel.controls[static_cast<std::size_t>(++panel.last)];
  control = {};
  control.type = type;
  set_control_name(control, name);
  return &control;
}

Control* panel_control(Panel& panel, std::string_view name) {
  const auto controls = named_controls(panel);
  // The wanted name is cut to 16 characters just as `set_control_name` cuts stored ones, so a
  // longer name still finds its control. Names that differ only after the 16th character count as
  // equal.
  const auto found =
      std::ranges::find(controls, name.substr(0, 16), [](const Control& control) { return control_name(control); });
  return found == controls.end() ? nullptr : &*found;
}
const Control* panel_control(const Panel& panel, std::string_view name) {
  return panel_control(const_cast<Panel&>(panel), name);
}

i32 panel_find(const Panel& panel, std::string_view name) {
  const Control* control = panel_control(panel, name);
  // Counted from slot 0 of the whole array, so the index fits `panel.selected`. A found control
  // never gives 0.
  return control ? static_cast<i32>(control - panel.controls.data()) : -1;
}

bool panel_selected_is(const Panel& panel, std::string_view name) {
  // `Panel::nothing` is larger than any index, so the bounds test also covers the case that
  // nothing is selected.
  return panel.selected < panel.controls.size() && control_name(panel.controls[panel.selected]) == name;
}

void panel_clear_selection(Panel& panel) { panel.selected = Panel::nothing; }

i32 panel_stage(const Panel& panel, std::string_view name) {
  const Control* control = panel_control(panel, name);
  return control && control->type == ControlType::button ? control->stage : -1;
}

bool panel_set_stage(Panel& panel, std::string_view name, u8 stage) {
  Control* control = panel_control(panel, name);
  if (control) control->stage = stage;
  return control;
}

bool panel_set_group_value(Panel& panel, std::string_view name, i16 status) {
  Control* control = panel_control(panel, name);
  if (!control) return false;
  control->status = status;
  panel.dirty = 1;
  return true;
}

void panel_set_active(Panel& panel, std::string_view name, bool active) {
  Control* control = panel_control(panel, name);
  if (!control) return;
  control->active = active;
  if (control->type == ControlType::scroll_bar) {
    for (Control& other : all_controls(panel)) {
      // Takes every button of the group, whereas `panel_set_disabled` touches only those with an
      // arrow attribute.
      if (other.type == ControlType::button && other.group == control->group) other.active = active;
    }
  }
  panel.dirty = 1;
}

void panel_set_grayed(Panel& panel, std::string_view name, bool grayed) {
  if (Control* control = panel_control(panel, name)) control->grayed = grayed;
}

void panel_set_disabled(Panel& panel, std::string_view name, bool disabled) {
  Control* control = panel_control(panel, name);
  if (!control) return;
  control->grayed = disabled;
  if (control->type != ControlType::scroll_bar) return;
  for (Control& other : named_controls(panel)) {
    // Either of the two bits in `arrow_buttons` is enough.
    const bool arrow = other.type == ControlType::button && (other.attribs & attrib::arrow_buttons);
    if (arrow && other.group == control->group) other.grayed = disabled;
  }
}

i32 panel_set_text(Panel& panel, std::string_view name, std::string_view text) {
  Control* control = panel_control(panel, name);
  if (!control) return 0;
  std::string shown{text};
  // Longer texts are shown as they came, without a lookup. `shown` is also what gives the lookup
  // its closing zero, which a string view needn't have.
  if (text.size() <= most_translated) {
    if (const char* translated = data::languages::installed_translation(nullptr, shown.c_str())) shown = translated;
  }
  set_control_text(*control, shown);
  panel.dirty = 1;
  // The key is sought in the translated text, so it can change with the language.
  return control->type == ControlType::button ? settle_quick_key(panel, *control, shown) : 0;
}

void slider_set_value(SliderState& slider, i32 value) {
  // `steps - 1.0` makes the whole calculation floating point, so the division keeps its fraction.
  // Values above the maximum count as the maximum.
  const f64 position = (slider.steps - 1.0) * std::min(value, slider.maximum) / slider.maximum;
  // Rounding up undoes the truncation in `slider_value`. With 4 steps and a maximum of 100,
  // position 1 reads as 33; setting 33 gives 0.99 and so position 1 again, where rounding down
  // would give 0.
  const i32 whole = trunc_i32(std::ceil(position), 0);
  slider.position = whole >= INT16_MIN && whole <= INT16_MAX ? static_cast<i16>(whole) : i16{0};
}

i32 slider_value(const SliderState& slider) {
  // Fewer than two steps leave no distance to divide by.
  if (slider.steps < 2) return 0;
  return trunc_i32(f64{1} * slider.maximum * slider.position / (slider.steps - 1), 0);
}

}  // namespace zq::ui::frontend
