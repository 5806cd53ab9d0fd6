// Controls: what sliders, strips, choices and switches show of the settings, and what they make of them.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>

#include "ui/engine-settings/dialog/setting-table.h"

namespace zq::data::languages {
struct Language;
}

namespace zq::ui::engine_settings {

inline constexpr u16 standard_unit_limit_ceiling = 1500;

// How far sliders go that depend on the mod.
struct Ceilings {
  u16 unit_limit = standard_unit_limit_ceiling;
};

// --- Sliders: values at stops from 0 on ---

i32 stops_of(const EngineSettings& settings, Setting setting, const Ceilings& ceilings);
i32 stop_of(const EngineSettings& settings, Setting setting, const Ceilings& ceilings);  // the nearest
void set_stop(EngineSettings& settings, Setting setting, i32 stop, const Ceilings& ceilings);
std::string value_text(const EngineSettings& settings, Setting setting);  // in the interface's language

// --- Strips: one of a few labelled levels ---

struct Level {
  template <class Value>
  constexpr Level(Value of_setting, std::string_view label, std::array<std::string_view, 2> lines = {})
      : value(static_cast<i32>(of_setting)), caption(label), hints(lines) {}

  i32 value;  // of the setting's enumeration
  std::string_view caption;
  std::array<std::string_view, 2> hints;  // of the row while this is chosen; empty: the row's own
};
struct Strip {
  std::span<const Level> levels;
  i32 cell_width = 0;
};
Strip strip_of(Setting setting);  // none for other rows
std::size_t strip_level(const EngineSettings& settings, Setting setting);
void set_strip_level(EngineSettings& settings, Setting setting, std::size_t level);

// --- Choices: lists that open ---

std::span<const data::languages::Language* const> offered_languages();
i32 choice_count(Setting setting);
i32 choice_index(const EngineSettings& settings, Setting setting);
void set_choice(EngineSettings& settings, Setting setting, i32 index);
// `system`: the language that the system asks for; null for English.
std::string choice_text(Setting setting, i32 index, const data::languages::Language* system);
i32 choice_field_width(Setting setting);

// --- Switches and buttons ---

bool switch_on(const EngineSettings& settings, Setting setting);
void set_switch(EngineSettings& settings, Setting setting, bool on);
std::string_view button_text(Setting setting);  // English

// One step with the keyboard.
void step(EngineSettings& settings, Setting setting, bool forward, const Ceilings& ceilings);

}  // namespace zq::ui::engine_settings
