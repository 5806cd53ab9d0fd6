// Unit texts: what the interface says of a unit's kills, costs and movement.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "data/legacy-defs.h"

namespace zq::ui::hud {

using Translate = std::string (*)(const std::string& text);

std::string kill_count_text(u16 kills, Translate translate);                  // "1 kill", from 5 on a veteran
std::string kill_count_text(u16 kills, u32 level, Translate translate);       // "7 kills - Vet2"
u32 veterancy_label_level(std::span<const i32> thresholds, u16 kills);        // how many of them are reached
std::string_view shown_unit_caption(std::string_view caption, bool correct);  // mends a word that old data misspells

struct UnitProperty {
  std::string label, value;  // headings have no value
};
std::vector<UnitProperty> unit_properties(const UnitDef& definition, i32 ticks_per_second, Translate translate);

}  // namespace zq::ui::hud
