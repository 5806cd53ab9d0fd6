/*
 * Turns the state of a match into text, so that two machines can be compared line by line. Seats
 * come first, then units, then features, each in the order of its array, so equal states give
 * equal texts. A feature in the middle of a change is written as what it will leave behind. The
 * comparison then walks two such texts in step and stops at the first mismatch.
 */
#include "netgame/match/census.h"

#include <cstring>
#include <sstream>

#include "data/legacy-defs.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/features/feature-runtime.h"

namespace zq::netgame::match {
namespace {

namespace features = sim::feature_runtime;

void list_seats(const World& world, std::ostream& out) {
  for (u32 i = 0; i < player_count; ++i) {
    const Player& player = world.players[i];
    if (!player.active || player.controller == controller::none) continue;
    // A name may fill its whole array without a closing zero, hence strnlen. The plus makes a
    // byte-sized number print as digits, not as a character.
    out << "seat " << i << ' ' << std::string_view{player.name, strnlen(player.name, sizeof player.name)} << " team "
        << +player.team << " kills " << player.kills << " losses " << player.losses << " allies ";
    for (u32 other = 0; other < player_count; ++other) out << (player.allies[other] != 0);
    out << '\n';
  }
}

void list_units(const World& world, std::ostream& out) {
  for (const Unit& unit : std::span{world.units, world.unit_count}) {
    if (!(unit.state_flags & unit_state::in_play)) continue;  // one that is hit in a pause dies with the next tick
    out << "unit " << unit.index << ' ' << world.unit_defs[unit.type_index].unit_name << " of " << +unit.player_id
        << " at " << unit.x << ' ' << unit.y << ' ' << unit.z << " health " << unit.health << " unbuilt "
        << unit.build_remaining << " carried " << unit.carried_by.number() << '\n';
  }
}

void list_features(const World& world, std::ostream& out) {
  // Without plots there are no lines. With a width of 64, plot 130 is column 2, row 2.
  for (i32 i = 0; world.plots && i < world.width_cells * world.height_cells; ++i) {
    const FeatureDef* const def = settled_feature(world, world.plots[i]);
    if (def) out << "feature " << i % world.width_cells << ' ' << i / world.width_cells << ' ' << def->name << '\n';
  }
}

}  // namespace

const FeatureDef* settled_feature(const World& world, const MapPlot& plot) {
  const FeatureDef* const def = features::definition_of(world, plot.feature);
  if (!def || !(def->flags & feature_flag_sprite) || !(plot.flags & features::has_record)) return def;
  const u8 flags = features::feature_record(world, plot.feature_slot)->flags;
  // Burning is tested first, so a record with both flags counts as burnt.
  const i16 remnant = flags & features::record_burning     ? def->burnt_feature
                      : flags & features::record_reclaimed ? def->reclamate_feature
                                                           : def->dead_feature;
  return features::definition_of(world, static_cast<u16>(remnant));
}

std::string census(const World& world) {
  std::ostringstream out;
  // Nine significant digits tell any two floats apart; the default six would hide small
  // differences.
  out.precision(9);
  list_seats(world, out);
  list_units(world, out);
  list_features(world, out);
  return out.str();
}

std::string census_difference(const std::string& one, const std::string& other) {
  std::istringstream a{one}, b{other};
  // Goes on until both have run out: the shorter text yields empty lines, so a surplus line shows
  // up against "".
  while (a || b) {
    std::string line_a, line_b;
    std::getline(a, line_a);
    std::getline(b, line_b);
    if (line_a != line_b) return '"' + line_a + "\" against \"" + line_b + '"';
  }
  return {};
}

}  // namespace zq::netgame::match
