// Gadget state: texts, stages and conditions of single gadgets on the top layout of a panel.
#pragma once

#include <optional>
#include <string_view>

#include "ui/gadgets/gadget-panel.h"

namespace zq::ui::gui_input {

// Where a name is asked for and no gadget has it, nothing happens. Without a word to the contrary the panel is drawn
// anew with its next update.

// --- Texts ---

std::string_view gadget_text(const GadgetRecord& gadget);  // of a button with stages the first caption
std::string_view staged_text(const GadgetRecord& button);  // of the stage that it is in
std::optional<std::string_view> gadget_text_by_name(GadgetPanel& panel, std::string_view name);

// In the player's language, with the quick key that goes with it. `max` limits what the player may type, unless it's 0.
void set_gadget_text(GadgetPanel& panel, i32 index, std::string_view text, i16 max);
void set_gadget_text_by_name(GadgetPanel& panel, std::string_view name, std::string_view text, i16 max);
void set_text_assign_quick_key(GadgetPanel& panel, std::string_view name, std::string_view text);  // not translated
void set_text_box_text(GadgetPanel& panel, i32 index, std::string_view text);  // not translated, nor drawn
void set_parent_gadget_text(GadgetPanel& panel, std::string_view name, std::string_view text);  // one layout below
void split_stage_captions(GadgetPanel& panel, i32 index);  // translates them one by one
void fit_text_to_width(GadgetPanel& panel, i32 index);     // cuts off its end
void rename_gadget(GadgetPanel& panel, std::string_view name, std::string_view new_name);
void set_gadget_color_by_name(GadgetPanel& panel, std::string_view name, i32 colour);

// --- Buttons ---

i32 gadget_status(GadgetPanel& panel, i32 index);
// Of a group only one button is pressed: the others come up. By name only a pressed one makes them.
void set_status(GadgetPanel& panel, i32 index, i16 value);
void set_status_by_name(GadgetPanel& panel, std::string_view name, i16 value);
void clear_group_status(GadgetPanel& panel, i32 index);          // of the others
void clear_group_status_marking(GadgetPanel& panel, i32 index);  // of all, also of those without a group

i32 button_stage(GadgetPanel& panel, i32 index);  // -1 for what isn't a button
i32 button_stage_by_name(GadgetPanel& panel, std::string_view name);
bool set_button_stage(GadgetPanel& panel, i32 index, u8 stage);
bool set_button_stage_by_name(GadgetPanel& panel, std::string_view name, u8 stage);
void step_button_stage(GadgetRecord& button);  // after the last comes the first

void assign_quick_key(GadgetPanel& panel, i32 index);  // from its text
void set_quick_key_by_name(GadgetPanel& panel, std::string_view name, u8 key);

// --- Conditions ---

void set_grayed(GadgetPanel& panel, i32 index, bool grayed);
void set_grayed_by_name(GadgetPanel& panel, std::string_view name, bool grayed);
// Scroll bars take their arrows along; a list that goes takes its scroll bar.
void set_gadget_disabled(GadgetPanel& panel, i32 index, bool disabled);
void set_gadget_disabled_by_name(GadgetPanel& panel, std::string_view name, bool disabled);
void set_gadget_active(GadgetPanel& panel, i32 index, bool active);
void set_gadget_active_by_name(GadgetPanel& panel, std::string_view name, bool active);
i32 gadget_active_by_name(GadgetPanel& panel, std::string_view name);  // -1 when there is none

}  // namespace zq::ui::gui_input
