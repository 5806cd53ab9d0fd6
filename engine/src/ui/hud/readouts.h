// Readouts: the two lines of the bottom bar for a build button, a feature, or several units.
#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "sim/match-runtime/legacy-records.h"
#include "ui/hud/unit-texts.h"

namespace zq::ui::hud {

struct Readout {
  std::string name, description;
};

const UnitDef* built_by_button(const World& world, std::string_view button);  // null for other buttons
Readout unit_type_readout(const UnitDef& definition);

std::optional<Readout> build_button_readout(const World& world, std::string_view button);
// `full_name`: as the files call it, also of what players aren't told of.
std::string feature_name(const FeatureDef& feature, bool full_name, Translate translate);
std::optional<Readout> feature_readout(const FeatureDef& feature, bool full_name, Translate translate);
std::string counted_kinds(const World& world, const std::map<u16, u32>& kinds);  // "3 x Runner, 1 x Ember", by type
std::optional<Readout> selection_readout(const World& world, std::span<const u16> units, Translate translate);

}  // namespace zq::ui::hud
