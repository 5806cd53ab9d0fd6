// Sight in a match: who sees which place, and which unit.
#include "sim/match-runtime/land/sight.h"

#include <algorithm>

#include "base/look-up.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "formats/objects3d.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/players.h"
#include "sim/rules/sight/match-knowledge.h"

namespace zq::sim::match_runtime {

namespace {

using activation_bit::cloaked;

using sight_flag::fog_valid;

using StampUnit = void (*)(zq::Unit&, const UnitDef&, const zq::Player&, const visibility_state::SightContext&);

// Looks up the type and owner that the stamping rules need. If either is missing, it raises a
// fault and the unit stays unstamped.
void stamp(Match& match, zq::Unit& unit, StampUnit how, const visibility_state::SightContext& context) {
  const UnitDef* const type = definition_of(match.world, unit);
  const zq::Player* const owner = owner_of(match.world, unit);
  if (!type || !owner) return match.fault.raise("sight stamp requires the unit's type and owner");
  how(unit, *type, *owner, context);
}

// The place of a point's cell; height lifts a point by half its value. None outside the grid.
std::optional<std::size_t> sight_cell(const visibility_state::PlayerSightGrid& grid, const FixedVec3& point) {
  // Coordinates have 16 fraction bits and a cell is 32 units wide, so x = 100 units lies in column
  // 3. With z = 320 and y = 64, the row is (320 - 32) / 32 = 9. The shifts keep the sign, so
  // points left of or above the grid fail the check below.
  const i32 column = point.x >> 21, row = ((point.z >> 16) - (point.y >> 17)) >> 5;
  if (column < 0 || row < 0 || column >= grid.width || row >= grid.height) return std::nullopt;
  return static_cast<std::size_t>(row) * static_cast<std::size_t>(grid.width) + static_cast<std::size_t>(column);
}

}  // namespace

// The grid and altitude are pointers to the match's own data, and altitude is null without a
// terrain grid. Allied sharing follows the same rule as in unit_visible.
visibility_state::SightContext sight_context(Match& match) {
  return {.grid = &match.knowledge->sight_grid,
          .coverage = match.knowledge->coverage_grids,
          .masks = match.inputs.sight_terrain,
          .altitude = match.inputs.terrain_grid ? &*match.inputs.terrain_grid : nullptr,
          .flags = match.world.sight_rules,
          .sight_floor = static_cast<u8>(match.world.sea_level),
          .allied_sight = match.rules_view()->intel_allied_los_sharing.on};
}

std::span<const u16> player_coverage(Match& match, u8 player) {
  // After the fault the span is empty, so the size check in point_visible finds nothing seen
  // there.
  if (const auto* const coverage = base::find_at(match.knowledge->coverage_grids, player)) return *coverage;
  match.fault.raise("coverage owner outside player table");
  return {};
}

// --- Places ---

bool point_visible(Match& match, u8 player, const FixedVec3& point) {
  const std::span<const u16> coverage = player_coverage(match, player);
  // Without line of sight, mapped ground counts as visible. That answer is about the grid's owner,
  // whichever player is passed; point_seen_by reads the bit of another player.
  if (!(match.world.sight_rules & sight_flag::line_of_sight)) return point_mapped(match, point);
  const auto cell = sight_cell(match.knowledge->sight_grid, point);
  return cell && *cell < coverage.size() && coverage[*cell] != 0;
}

bool point_mapped(Match& match, const FixedVec3& point) {
  const auto cell = sight_cell(match.knowledge->sight_grid, point);
  // A cell's word holds one bit per player: for owner 3, the value 8 shifted by 3 gives 1, so the
  // cell is mapped.
  return cell && (match.knowledge->sight_grid.mapped[*cell] >> match.knowledge->sight_grid.owner & 1);
}

bool point_seen_by(Match& match, u8 player, const FixedVec3& point) {
  // point_visible fits the viewing player, and with line of sight it fits everyone, as coverage is
  // kept per player. In the remaining case the player's own mapping bit decides, and the bound on
  // player keeps the shift in range.
  if (player == match.world.viewing_player || (match.world.sight_rules & sight_flag::line_of_sight)) {
    return point_visible(match, player, point);
  }
  const auto cell = sight_cell(match.knowledge->sight_grid, point);
  return player < player_count && cell && (match.knowledge->sight_grid.mapped[*cell] >> player & 1);
}

bool cell_or_footprint_corner_visible(Match& match, u8 player, i32 column, i32 row, i32 width, i32 depth, i32 height) {
  // Tests two opposite corners only, at the same height. Plots and whole height units are both
  // brought to fixed point first.
  return point_visible(match, player, {column * fixed_plot, height * 65536, row * fixed_plot}) ||
         point_visible(match, player, {(column + width) * fixed_plot, height * 65536, (row + depth) * fixed_plot});
}

// --- Units ---

bool unit_visible(Match& match, u8 player, const zq::Unit& unit) {
  if (player >= player_count) {
    match.fault.raise("visibility owner outside player table");
    return false;
  }
  if (!(unit.state_flags & unit_state::in_play)) return false;
  // Ownership is asked before cloak and water, so neither hides a unit from its own player, nor
  // from his allies when sight is shared.
  if (match.rules_view()->intel_allied_los_sharing.on ? owner_allies(match, unit, player) : unit.player_id == player)
    return true;
  if (unit.activation & cloaked) return false;
  const auto& box = match.land->type_bounds[unit.type_index];
  if (!box) {
    match.fault.raise("visibility query requires resolved unit bounds");
    return false;
  }
  FixedVec3 corner{unit.x + box->minimum.x, unit.y + box->maximum.y, unit.z + box->minimum.z};
  // The corner starts at the top of the box, so this hides a unit that is wholly under water
  // unless it is on sonar. With the sea at 50, a top at 49.5 is hidden and one at 50 is not.
  if (!(unit.state_flags & unit_state::on_sonar) && corner.y < match.world.sea_level * 65536) return false;

  // Three corners of its front and one behind.
  if (point_visible(match, player, corner)) return true;
  corner.x += box->size.x;
  if (point_visible(match, player, corner)) return true;
  // Height and z change together here: the first two points lie at the top on the near z edge, the
  // last two lower by the box's height on the far one.
  corner.y -= box->size.y;
  corner.z += box->size.z;
  if (point_visible(match, player, corner)) return true;
  corner.x -= box->size.x;
  return point_visible(match, player, corner);
}

// --- Stamps ---

void Match::update_sight(Slot& slot) {
  stamp(*this, slot.legacy, visibility_state::stamp_unit_sight, sight_context(*this));
}

void update_moving_sight(Match& match, unit_spawn::Slot& slot) {
  stamp(match, slot.legacy, visibility_state::move_unit_sight, sight_context(match));
}

void update_player_sight(Match& match, zq::Player& player) {
  const visibility_state::SightContext context = sight_context(match);
  for (zq::Unit& unit : player_units(match.world, player)) {
    if (unit.state_flags & unit_state::in_play) stamp(match, unit, visibility_state::move_unit_sight, context);
  }
}

// The order matters: grids are filled first, then the remembered stamps are forgotten, and only
// then do units stamp afresh. Stamping earlier would be wiped out by the fill.
void reset_sight_buffers(Match& match, bool clear_mapping) {
  using namespace visibility_state;
  if (clear_mapping) {
    // Under the mapping rule nothing is known at first; without it all 16 bits are set, so each
    // player has the whole map.
    const u16 known = match.world.sight_rules & sight_flag::mapping ? 0 : 0xFFFF;
    std::fill(match.knowledge->sight_grid.mapped.begin(), match.knowledge->sight_grid.mapped.end(), known);
  }
  // Any coverage other than 0 counts as seen, so 1 everywhere shows all ground when line of sight
  // is off.
  const u16 seen = match.world.sight_rules & sight_flag::line_of_sight ? 0 : 1;
  for (u32 p = 0; p < player_count; ++p) {
    if (!simulation_state::takes_part(match.world.players[p])) continue;
    std::fill(match.knowledge->coverage_grids[p].begin(), match.knowledge->coverage_grids[p].end(), seen);
  }
  match.knowledge->remembered_sight.count =
      0;  // its stamps went with the grids, and must not be taken back a second time
  const SightContext context = sight_context(match);
  for (std::size_t i = 1; i < match.slots.size(); ++i) {
    if (match.state.units[i].type_index != 0) stamp(match, match.state.units[i], stamp_unit_sight, context);
  }
  // Fog worked out from the old grids no longer holds, and the picture of the mapped ground has to
  // be filled again.
  match.world.sight_rules &= ~fog_valid;
  match.world.redraw_flags |= refill_mapped;
}

}  // namespace zq::sim::match_runtime
