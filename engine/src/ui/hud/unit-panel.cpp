/*
 * Works out what the bottom bar may tell of one unit, in stages of growing knowledge: nothing, a
 * bare contact, a named unit, and last its kills and orders. unit_panel_snapshot runs the stages
 * in that order and returns early where knowledge ends, so later fields keep their defaults.
 * Sight, orders and translation come through the callbacks of the host.
 */
#include "ui/hud/unit-panel.h"

#include <algorithm>

#include "data/languages.h"
#include "data/mission-types.h"

namespace zq::ui::hud {
namespace {

// Null also where the type index is 0 or the definition is missing, so callers may use the
// definition of a unit from here without a check.
const Unit* known_unit(const World& world, UnitRef ref) {
  const Unit* const unit = unit_of(world, ref);
  return unit && unit->type_index && definition_of(world, *unit) ? unit : nullptr;
}

// A commander bears the name of its player in games with other people.
bool shows_player_name(const UnitDef& definition) {
  return (definition.ability_flags & (unit_ability_show_player_name | unit_ability_commander)) != 0;
}

// An alliance counts as the owner has it: the owner must have allied the viewer, not the other way
// round. The caller has checked the viewer's number before it serves as an index here.
bool fully_known(const World& world, const Unit& unit, const UnitPanelHost& host) {
  if (unit.player_id == world.viewing_player) return true;
  if (!host.shows_allies || unit.player_id >= player_count) return false;
  return host.replay || world.players[unit.player_id].allies[world.viewing_player] != 0;
}

// The match is on the untranslated words, and a mod's own words are shown as they are.
std::string order_text(const UnitPanelHost& host, u8 kind) {
  const std::string text = data::mission_types::order_kind(kind).words.status;
  if (text == "Nanolathing" && host.nanolathing) return host.nanolathing;
  if (text == "Paralyzed" && host.paralyzed) return host.paralyzed;
  return host.translate(text);
}

std::string kills_text(const UnitPanelHost& host, const Unit& unit) {
  if (unit.kill_count == 0 || !(unit.state_flags & unit_state::armed)) return {};
  const auto level = host.veterancy_level ? host.veterancy_level(host.user, unit) : std::nullopt;
  return level ? kill_count_text(unit.kill_count, *level, host.translate)
               : kill_count_text(unit.kill_count, host.translate);
}

// Without `all` only kills and order are told; stockpile and target keep their defaults.
void tell_details(const World& world, const UnitPanelHost& host, UnitPanelSnapshot& snapshot, bool all) {
  const UnitPanelOrder order = host.order(host.user, *snapshot.unit);
  snapshot.details = true;
  snapshot.kills = kills_text(host, *snapshot.unit);
  snapshot.order = order_text(host, order.kind);
  if (!all) return;
  snapshot.stockpile_percent = order.stockpile_percent;
  const Unit* target = order.stockpile_percent > 0 ? nullptr : known_unit(world, order.target);
  // A target that the viewer can't see is left out, or the order would give it away.
  if (!target || !host.visible(host.user, *target)) return;
  snapshot.target = target;
  snapshot.target_shows_damage = panel_shows_damage(world, *target);
}

}  // namespace

bool panel_shows_damage(const World& world, const Unit& unit) {
  const UnitDef* definition = definition_of(world, unit);
  return unit.player_id == world.viewing_player || (definition && !(definition->unit_flags & unit_flag_hide_damage));
}

UnitPanelSnapshot unit_panel_snapshot(const World& world, u16 index, const UnitPanelHost& host) {
  UnitPanelSnapshot snapshot;
  snapshot.unit = known_unit(world, {index});
  if (!snapshot.unit) return snapshot;
  const Unit& unit = *snapshot.unit;
  const UnitDef& definition = *definition_of(world, unit);
  if (world.viewing_player >= player_count || !host.visible(host.user, unit)) {
    snapshot.unidentified = true;
    snapshot.name = (unit.state_flags & unit_state::on_sonar ? "S: " : "R: ") + host.translate("Unidentified object");
    return snapshot;
  }

  // The range check also guards the index into the players below.
  snapshot.is_player_name = host.network && unit.player_id < player_count && shows_player_name(definition);
  if (snapshot.is_player_name) {
    const auto& name = world.players[unit.player_id].name;
    // The name may fill its whole array, with no zero at the end.
    snapshot.name = {name, std::find(std::begin(name), std::end(name), '\0')};
  } else {
    snapshot.name = data::languages::unit_display_name(definition);
  }
  const bool all = fully_known(world, unit, host);
  snapshot.shows_damage = all || panel_shows_damage(world, unit);
  if (all || host.all_details) tell_details(world, host, snapshot, all);
  return snapshot;
}

}  // namespace zq::ui::hud
