/*
 * Keeps the way in which the next building will face, and works out which ways it may. The
 * player's choice stays in the build tool, while the facing in force falls back to south when the
 * choice is not allowed. Turning starts from the facing in force, looks for the next one in the
 * mask, then lays the tool again with the new footprint. A separate path suggests a facing from
 * the position of the nearest enemy commander.
 */
#include "app/match/placing/build-facing.h"

#include <cmath>
#include <cstdlib>

#include "app/core/runtime/runtime.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/view-settings.h"
#include "app/screens/settings/profile-layers.h"
#include "app/sound/sounds.h"
#include "base/enum-rows.h"
#include "data/legacy-defs.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/saved-orders.h"

namespace zq::app {
namespace {

BuildFacing turned(BuildFacing facing, i32 quarters) {
  // Wraps in both directions: south less one quarter is -1, and -1 & 3 is 3, west.
  return static_cast<BuildFacing>((static_cast<i32>(facing) + quarters) & 3);
}

// Units keep 16 fractional bits, dropped here, while x and z are whole world units.
f64 distance(const Unit& unit, i32 x, i32 z) { return std::hypot((unit.x >> 16) - x, (unit.z >> 16) - z); }

// One selected, living and finished unit with a build distance is enough; a place exactly at that
// distance still counts.
bool reached_by_selection(const World& world, i32 x, i32 z) {
  for (const Unit& unit : player_units(world, world.players[world.local_player])) {
    if (!unit.type_index || unit.health <= 0 || !(unit.state_flags & unit_state::selected)) continue;
    const UnitDef* definition = definition_of(world, unit);
    if (unit.build_remaining != 0 || !definition || definition->build_distance == 0) continue;
    if (distance(unit, x, z) <= definition->build_distance) return true;
  }
  return false;
}

bool plays_against(const World& world, const Player& player) {
  const Player& own = world.players[world.local_player];
  // The position in the array is the player's number, so `player` must be an element of
  // `world.players` and not a copy.
  if (&player == &own || !player.active || own.allies[&player - world.players]) return false;
  const u32 setup = player.setup_index;
  // Setup numbers start at 1. A player without a valid one counts as playing, since nothing marks
  // it as watching.
  return setup < 1 || setup > std::size(world.setups) || !(world.setups[setup - 1].options & setup_option::watching);
}

}  // namespace

bool facing_allowed(FacingMask mask, BuildFacing facing) {
  return facing == BuildFacing::south || (mask >> static_cast<u8>(facing) & 1);
}

BuildFacing next_build_facing(FacingMask mask, BuildFacing current, i32 direction) {
  if (!(mask & 0b1110)) return current;
  const i32 step = direction > 0 ? 1 : -1;
  // Tries one quarter in the asked direction, then two, then one the other way. With mask 0b0101,
  // south turns to north, as east is refused; with 0b0010 and direction -1, south passes over west
  // and north and ends at east.
  if (facing_allowed(mask, turned(current, step))) return turned(current, step);
  if (current == BuildFacing::north) return BuildFacing::south;
  if (facing_allowed(mask, turned(current, 2))) return turned(current, 2);
  if (facing_allowed(mask, turned(current, -step))) return turned(current, -step);
  return current;
}

BuildFacing facing_toward(i32 dx, i32 dz) {
  // The longer part decides and a tie goes to z: (-30, 10) gives west, (10, 10) south and (0, 0)
  // north.
  if (std::abs(dx) > std::abs(dz)) return dx < 1 ? BuildFacing::west : BuildFacing::east;
  return dz < 1 ? BuildFacing::north : BuildFacing::south;
}

char facing_letter(BuildFacing facing) {
  using enum BuildFacing;
  constexpr base::EnumRow<BuildFacing, char> letters[] = {{south, 'S'}, {east, 'E'}, {north, 'N'}, {west, 'W'}};
  static_assert(base::rows_in_order(letters));
  return base::said_of(letters, facing);
}

std::string rotate_hint(std::string_view rotate_key, std::string_view override_key) {
  return "Press " + std::string{rotate_key} + ", or " + std::string{override_key} + "+wheel, to rotate";
}

std::optional<BuildFacing> opponent_facing(const World& world, i32 x, i32 z) {
  // The player number is checked first, because the calls after it index the players with it.
  if (world.local_player >= player_count || !reached_by_selection(world, x, z)) return {};
  const Unit* nearest = nullptr;
  for (u32 i = 0; i < player_count; ++i) {
    const Player& player = world.players[i];
    if (!plays_against(world, player)) continue;
    for (const Unit& unit : player_units(world, player)) {
      if (!lives(unit) || unit.health <= 0 || !sim::match_runtime::side_commander(world, unit)) continue;
      if (!nearest || distance(unit, x, z) < distance(*nearest, x, z)) nearest = &unit;
    }
  }
  if (!nearest) return {};
  return facing_toward((nearest->x >> 16) - x, (nearest->z >> 16) - z);
}

FacingMask pending_build_facings(const sim::match_runtime::Match* match, const CommandState& command) {
  const u16 type = command.build_type;
  return match && type != 0 ? build_facings(*match, type) : FacingMask{1};
}

BuildFacing pending_build_facing(Runtime& runtime) {
  const BuildFacing chosen = command_state(runtime).tool.facing;
  // The stored choice is not changed, so it holds again once a building allows it.
  const bool holds = ui_rules(runtime).build_preview.on &&
                     facing_allowed(pending_build_facings(runtime.match.get(), command_state(runtime)), chosen);
  return holds ? chosen : BuildFacing::south;
}

bool rotate_pending_build(Runtime& runtime, i32 direction) {
  CommandState& command = command_state(runtime);
  if (!ui_rules(runtime).build_preview.on || !runtime.match || !placing_building(runtime)) return false;
  const BuildFacing now = pending_build_facing(runtime);
  const BuildFacing next = next_build_facing(pending_build_facings(runtime.match.get(), command), now, direction);
  if (next == now) return false;
  command.tool.facing = next;
  play_interface_sound(runtime, "MORE");
  if (ViewSettings& settings = view_settings(runtime); !settings.rotate_key_discovered) {
    settings.rotate_key_discovered = true;
    save_view_settings(runtime);
  }
  // Comes after the facing is stored, since east and west turn the footprint; the tool is then
  // laid with the new size.
  command.tool.footprint = pending_build_footprint(runtime);
  lay_build_tool(runtime);
  return true;
}

}  // namespace zq::app
