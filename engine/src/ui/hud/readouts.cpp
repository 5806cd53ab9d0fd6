/*
 * Composes the name and description shown for a build button, a feature or a selection. Buttons
 * are matched to unit definitions by name, selections are counted by unit type, and both end in
 * unit_type_readout where a single kind is concerned. An empty optional means that there is
 * nothing to show.
 */
#include "ui/hud/readouts.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "base/ascii.h"
#include "data/languages.h"

namespace zq::ui::hud {
namespace {

using data::languages::unit_display_description;
using data::languages::unit_display_name;

// Cuts the fraction off: 99.9 gives "99". Values that are not numbers or reach 2e9 in size give
// "0", since converting them could be undefined.
std::string number(f32 value) { return std::to_string(std::abs(value) < 2e9f ? static_cast<i32>(value) : 0); }

// Fields that are filled to their end have no end mark.
std::string field(std::span<const char> text) { return {text.begin(), std::ranges::find(text, '\0')}; }

}  // namespace

const UnitDef* built_by_button(const World& world, std::string_view button) {
  // The game has a unit with the name of a side's BUILD tab.
  if (base::same_letters(button, "CORBUILD")) return nullptr;
  // Type 0 is passed over, as in selection_readout, where it stands for no unit.
  for (u32 type = 1; type < world.unit_def_count; ++type) {
    if (base::same_letters(world.unit_defs[type].unit_name, button)) return &world.unit_defs[type];
  }
  return nullptr;
}

Readout unit_type_readout(const UnitDef& definition) {
  return {std::string{unit_display_name(definition)}, std::string{unit_display_description(definition)}};
}

std::optional<Readout> build_button_readout(const World& world, std::string_view button) {
  const UnitDef* unit = button.empty() ? nullptr : built_by_button(world, button);
  if (!unit) return {};
  Readout readout = unit_type_readout(*unit);
  readout.name += "  M:" + number(unit->build_cost_metal) + " E:" + number(unit->build_cost_energy);
  return readout;
}

std::string feature_name(const FeatureDef& feature, bool full_name, Translate translate) {
  return translate(full_name ? field(feature.name) : field(feature.description));
}

std::optional<Readout> feature_readout(const FeatureDef& feature, bool full_name, Translate translate) {
  if (!full_name && (feature.flags & feature_flag_no_display_info)) return {};
  std::string name = feature_name(feature, full_name, translate);
  if (!(feature.flags & feature_flag_indestructible)) {
    // Features that can't be destroyed get no amounts. For others an amount of exactly 0 is left
    // out, while 0.4 still shows as "M:0".
    name += " ";
    if (feature.metal != 0) name += " M:" + number(feature.metal);
    if (feature.energy != 0) name += " E:" + number(feature.energy);
  }
  return Readout{std::move(name), {}};
}

// The types index unit_defs unchecked, so callers must pass valid ones. The map's order keeps the
// text the same however the units were selected.
std::string counted_kinds(const World& world, const std::map<u16, u32>& kinds) {
  std::string text;
  for (const auto& [type, count] : kinds) {
    if (!text.empty()) text += ", ";
    text += std::to_string(count) + " x " + std::string{unit_display_name(world.unit_defs[type])};
  }
  return text;
}

std::optional<Readout> selection_readout(const World& world, std::span<const u16> units, Translate translate) {
  std::map<u16, u32> kinds;
  u32 count = 0;
  for (const u16 unit : units) {
    // A unit number out of range turns into type 0 and is skipped with the empty ones, so `count`
    // holds just units that can be named.
    const u16 type = unit < world.unit_count ? world.units[unit].type_index : u16{0};
    if (type == 0 || type >= world.unit_def_count) continue;
    ++kinds[type];
    ++count;
  }
  if (count == 0) return {};
  if (kinds.size() == 1) {
    Readout readout = unit_type_readout(world.unit_defs[kinds.begin()->first]);
    // Three of one kind read "3 x Runner" and keep that kind's description; mixed kinds get the
    // total as name and the list as description.
    if (count > 1) readout.name = counted_kinds(world, kinds);
    return readout;
  }
  return Readout{std::to_string(count) + " " + translate("units selected"), counted_kinds(world, kinds)};
}

}  // namespace zq::ui::hud
