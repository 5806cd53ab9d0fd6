// Gameplay input: pointer commands, cursors and the order of one unit.
#include "sim/orders/selection/gameplay-input.h"

#include <algorithm>
#include <iterator>

#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/rules/weapons/ballistics.h"

namespace zq::sim::gameplay_input {

namespace {

enum PointerFlag : u8 {
  over_radar = 1,
  over_battlefield = 2,
  over_map = 4,  // either of them
  radar_locked = 8,
  radar_scrolls = 16,
  scrolls_with_right = 32,
};
enum Key : u8 { control_key = 8 };

bool right_click_interface(const Game& game) { return game.interface_mode == 1; }

// Weapons by id + 1, 0 none.
const WeaponDef* weapon_of(const World& world, u32 reference) {
  return reference - 1 < 256 && world.weapon_defs ? &world.weapon_defs[reference - 1] : nullptr;
}
bool has(const WeaponDef* weapon, u32 flag) { return weapon && (weapon->flags & flag); }

bool in_air(const Unit& unit) { return (unit.state_flags & unit_state::layer_mask) == unit_state::in_air; }
bool unfinished(const Unit& unit) { return unit.build_remaining != 0; }

const Unit* carrier_of(const World& world, const Unit& unit) {
  return unit.carried_by - 1 < world.unit_count ? &world.units[unit.carried_by - 1] : nullptr;
}

// Only a landing pad leaves what stands on it free to take orders.
bool free_of_carrier(const World& world, const Unit& unit) {
  if (unit.carried_by == 0) return true;
  const Unit* const carrier = carrier_of(world, unit);
  return carrier && (carrier->state_flags & unit_state::air_base);
}

i32 top_of(const World& world, const Unit& unit) {
  const UnitDef* const def = definition_of(world, unit);
  return (unit.y >> 16) + (def ? def->model_height >> 16 : 0);
}

bool damaged(const World& world, const Unit& unit) {
  const UnitDef* const def = definition_of(world, unit);
  return def && unit.health != static_cast<i32>(def->max_damage);
}

bool reaches_above_water(const World& world, const UnitDef& def, const Unit& target) {
  const i32 top = top_of(world, target), sea = static_cast<u8>(world.sea_level);
  if (def.unit_flags & unit_flag_can_fly) return (def.unit_flags & unit_flag_amphibious) || top >= sea;
  return sea - def.max_water_depth <= top;
}

// One unit, what lies under the pointer, and what the one can do with the other.
struct Meeting {
  Meeting(World& w, Unit& u, Unit* t, const FixedVec3* p, const OrderCursorHooks& h)
      : world(w), unit(u), target(t), point(p), hooks(h), def(definition_of(w, u)) {
    if (!target) return;
    const u32 owner = unit.owner_ref - 1, other = target->owner_ref - 1;
    if (owner < player_count && other < player_count) {
      const u8 id = world.players[other].player_id;
      ally = id < player_count && world.players[owner].allies[id] != 0;
    }
  }

  bool can(u32 ability) const { return def->ability_flags & ability; }
  bool flies() const { return def->unit_flags & unit_flag_can_fly; }
  bool enemy() const { return target && !ally; }
  bool moves() const {
    return hooks.has_movement ? hooks.has_movement(hooks.user_data, world, unit) : unit.has_movement != 0;
  }
  const UnitDef* target_def() const { return target ? definition_of(world, *target) : nullptr; }
  bool target_flies() const { return target_def() && (target_def()->unit_flags & unit_flag_can_fly); }
  bool target_is_pad() const { return target_def() && (target_def()->unit_flags & unit_flag_air_base); }
  bool feature() const {
    if (!point || !hooks.point_mapped || !hooks.feature_at) return false;
    if (!hooks.point_mapped(hooks.user_data, world, *point)) return false;
    const FeatureDef* const found = hooks.feature_at(hooks.user_data, world, *point);
    return found && (found->flags & feature_flag_reclaimable);
  }
  bool may_land_on_pads() const {
    constexpr u8 untransportable = 1;
    return hooks.rules->air_no_repair_retreat_flag.flag != untransportable || !can(unit_ability_not_transportable);
  }
  bool can_repair() const { return target && can_repair_unit(world, unit, *target); }
  bool can_load() const { return target && can_load_unit(world, unit, *target); }
  bool can_reclaim() const { return target && can_reclaim_unit(world, unit, *target); }
  bool own_idle_target() const {
    return target && target->player_id == world.local_player && (target->state_flags & unit_state::selectable) &&
           !unfinished(*target) && target->action_timer == 0;
  }

  World& world;
  Unit& unit;
  Unit* target;
  const FixedVec3* point;
  const OrderCursorHooks& hooks;
  const UnitDef* def;
  bool ally = false;
};

// --- Cursors ---

using Cursor = OrderCursor;

Cursor attack_cursor(const Meeting& m) {
  if (!m.can(unit_ability_attack)) return Cursor::normal;
  if (has(weapon_of(m.world, m.def->weapon[0]), weapon_flag_dropped)) return Cursor::air_strike;
  if (m.moves()) return Cursor::attack;
  const OrderCursorHooks& hooks = m.hooks;
  if (m.target) {
    const bool reaches =
        hooks.weapon_reaches_unit && hooks.weapon_reaches_unit(hooks.user_data, m.world, m.unit, *m.target);
    return reaches ? Cursor::attack : Cursor::too_far;
  }
  const bool reaches =
      hooks.weapon_reaches_point && hooks.weapon_reaches_point(hooks.user_data, m.world, m.unit, *m.point);
  const bool only_air = has(weapon_of(m.world, m.unit.weapons[0].weapon_type), weapon_flag_to_air_weapon);
  return reaches && !only_air ? Cursor::attack : Cursor::too_far;
}

Cursor reclaim_cursor(const Meeting& m) {
  if (m.can(unit_ability_reclaim) && m.feature()) return Cursor::reclamate;
  const bool allowed = m.target && (m.hooks.rules->orders_reclaim_command_any_unit.on || m.can_reclaim());
  return allowed ? Cursor::reclamate : Cursor::normal;
}

Cursor click_cursor(const Meeting& m) {
  const bool selects = m.own_idle_target() && free_of_carrier(m.world, *m.target);
  if (right_click_interface(m.world)) {
    if (selects) return Cursor::select;
    if (m.target) return m.ally ? Cursor::green : Cursor::red;
    return m.can(unit_ability_resurrect | unit_ability_reclaim) && m.feature() ? Cursor::green : Cursor::normal;
  }
  if (m.enemy() && m.can(unit_ability_attack)) return attack_cursor(m);
  if (m.enemy() && m.can(unit_ability_reclaim)) return reclaim_cursor(m);
  if (m.target && unfinished(*m.target) && m.can_repair()) return Cursor::repair;
  if (selects) return Cursor::select;
  if (m.can(unit_ability_resurrect) && m.feature()) return Cursor::revive;
  if (m.can(unit_ability_reclaim) && m.feature()) return Cursor::reclamate;
  return m.can(unit_ability_move) ? Cursor::move : Cursor::normal;
}

Cursor move_cursor(const Meeting& m) {
  if (!m.can(unit_ability_move)) return Cursor::normal;
  if (m.can(unit_ability_resurrect) && m.feature()) return Cursor::revive;
  if (!m.target || !m.moves()) return Cursor::move;
  if (m.enemy()) {
    if (m.can(unit_ability_capture)) return Cursor::capture;
    if (m.can_reclaim()) return Cursor::reclamate;
  }
  if (m.ally && m.can_repair()) return Cursor::repair;
  if (m.flies() && m.target_is_pad() && m.may_land_on_pads()) {
    return static_cast<Cursor>(static_cast<u8>(Cursor::unload) ^ m.hooks.air_pad_cursor);
  }
  if (m.can_load()) return m.flies() ? Cursor::pickup : Cursor::load;
  return m.ally && m.can(unit_ability_guard) ? Cursor::defend : Cursor::move;
}

Cursor blast_cursor(const Meeting& m) {
  if (!m.can(unit_ability_special_attack)) return Cursor::normal;
  const WeaponDef* const weapon = weapon_of(m.world, m.unit.weapons[2].weapon_type);
  const u32 owner = m.unit.owner_ref - 1;
  if (!weapon || owner >= player_count) return Cursor::too_far;
  const Player& player = m.world.players[owner];
  const bool affordable = player.energy >= weapon->energy_per_shot && player.metal >= weapon->metal_per_shot;
  return affordable ? Cursor::attack : Cursor::too_far;
}

// --- Orders ---

UnitOrder by_air(const Meeting& m, UnitOrder ground) {
  return static_cast<UnitOrder>(static_cast<u8>(ground) + (m.flies() ? 1 : 0));
}

UnitOrder care_order(const Meeting& m) {
  return by_air(m, unfinished(*m.target) ? UnitOrder::help_build : UnitOrder::repair_unit);
}

bool out_of_the_water(const Meeting& m) {
  const UnitDef* const def = m.target_def();
  return def && ballistics::leaves_the_water({{m.target->x, m.target->y, m.target->z},
                                              static_cast<i16>(def->model_height >> 16),
                                              m.target->state_flags,
                                              def->unit_flags},
                                             static_cast<u8>(m.world.sea_level));
}

UnitOrder attack_enemy_order(const Meeting& m, bool to_air, bool dropped, bool water, bool only_water) {
  const bool above_water = top_of(m.world, *m.target) >= static_cast<u8>(m.world.sea_level);
  if ((!in_air(*m.target) && to_air) || (!above_water && !water)) return UnitOrder::none;
  const WeaponDef* const weapon = weapon_of(m.world, m.unit.weapons[0].weapon_type);
  const bool rule = weapon && (m.hooks.rules.weapon(weapon->weapon_id).surface_fire & 1);
  if (only_water && !rule && out_of_the_water(m)) return UnitOrder::none;
  if (above_water && (m.def->unit_flags & unit_flag_can_hover) && !rule && water) return UnitOrder::none;
  if (!m.flies()) {
    if (m.moves()) return UnitOrder::attack_chase;
    if (m.unit.state_flags & unit_state::structure) return UnitOrder::attack_nomove;
    return m.def->unit_flags & unit_flag_kamikaze ? UnitOrder::attack_kamikaze : UnitOrder::none;
  }
  if (m.target_flies()) return dropped ? UnitOrder::none : UnitOrder::air_to_air;
  if (dropped) return UnitOrder::air_strike;
  return m.def->unit_flags & unit_flag_hover_attack ? UnitOrder::air_to_ground_hover : UnitOrder::air_to_ground;
}

UnitOrder attack_order(const Meeting& m) {
  if (!m.can(unit_ability_attack)) return UnitOrder::none;
  if (!(m.unit.state_flags & unit_state::armed)) {
    return m.def->unit_flags & unit_flag_kamikaze ? UnitOrder::attack_kamikaze : UnitOrder::none;
  }
  const WeaponDef* const first = weapon_of(m.world, m.unit.weapons[0].weapon_type);
  const UnitWeapon& slot = m.unit.weapons[1];
  const WeaponDef* const second =
      slot.weapon_flags & weapon_state::has_weapon ? weapon_of(m.world, slot.weapon_type) : nullptr;
  const bool to_air = has(first, weapon_flag_to_air_weapon);
  const bool dropped = has(weapon_of(m.world, m.def->weapon[0]), weapon_flag_dropped);
  const bool water = has(first, weapon_flag_water_weapon) || has(second, weapon_flag_water_weapon);
  const bool only_water = has(first, weapon_flag_water_weapon) && (!second || has(second, weapon_flag_water_weapon));
  if (m.enemy()) return attack_enemy_order(m, to_air, dropped, water, only_water);
  if (to_air) return UnitOrder::none;
  if (!m.flies()) return UnitOrder::suppress;
  return dropped ? UnitOrder::air_strike : UnitOrder::air_to_ground;
}

UnitOrder reclaim_order(const Meeting& m, bool features_first) {
  if (!m.can(unit_ability_reclaim)) return UnitOrder::none;
  if (features_first && m.feature()) {
    const bool revives = m.can(unit_ability_resurrect) && !m.hooks.rules->orders_resurrector_reclaims_features.on;
    return revives ? UnitOrder::resurrect : by_air(m, UnitOrder::reclaim);
  }
  return m.target ? by_air(m, UnitOrder::reclaim_unit) : UnitOrder::none;
}

UnitOrder repair_order(const Meeting& m) { return m.can_repair() ? care_order(m) : UnitOrder::none; }

UnitOrder click_order(const Meeting& m) {
  if (m.enemy() && m.can(unit_ability_attack)) return attack_order(m);
  if (right_click_interface(m.world)) {
    if (m.enemy() && m.can(unit_ability_reclaim)) return by_air(m, UnitOrder::reclaim_unit);
    if (m.ally && m.can_repair()) return care_order(m);
    if (m.ally && m.target_is_pad() && m.flies()) return UnitOrder::vtol_landing;
    if (m.can_load()) return by_air(m, UnitOrder::ground_pickup);
    if (m.ally && m.can(unit_ability_guard)) return by_air(m, UnitOrder::follow_ground);
  } else {
    if (m.enemy() && m.can(unit_ability_reclaim)) return reclaim_order(m, true);
    if (m.target && unfinished(*m.target) && m.can_repair()) return care_order(m);
    if (m.target && m.target->player_id == m.world.local_player && unit_accepts_order(m.world, *m.target)) {
      return UnitOrder::none;  // the click selects it
    }
  }
  if (m.can(unit_ability_resurrect) && m.feature()) return UnitOrder::resurrect;
  if (m.can(unit_ability_reclaim) && m.feature()) return by_air(m, UnitOrder::reclaim);
  return m.can(unit_ability_move) && m.moves() ? by_air(m, UnitOrder::move_ground) : UnitOrder::none;
}

UnitOrder move_order(const Meeting& m) {
  if (!m.can(unit_ability_move)) return UnitOrder::none;
  if (!m.moves()) return UnitOrder::qmove;
  if (m.enemy()) {
    if (m.can(unit_ability_capture)) return UnitOrder::capture;
    if (m.can(unit_ability_reclaim)) return by_air(m, UnitOrder::reclaim_unit);
  }
  if (m.ally) {
    const auto health = static_cast<u32>(m.target->health);
    if (m.can_repair() && (unfinished(*m.target) || health < m.target_def()->max_damage)) return care_order(m);
    if (m.flies() && m.target_is_pad() && m.may_land_on_pads()) return UnitOrder::vtol_landing;
  }
  if (m.can_load()) return by_air(m, UnitOrder::ground_pickup);
  return by_air(m, m.ally && m.can(unit_ability_guard) ? UnitOrder::follow_ground : UnitOrder::move_ground);
}

UnitOrder patrol_order(const Meeting& m) {
  if (!m.can(unit_ability_patrol)) return UnitOrder::none;
  if (!m.moves()) return UnitOrder::qpatrol;
  return by_air(m, m.can(unit_ability_repair) ? UnitOrder::repair_patrol : UnitOrder::patrol);
}

bool builds(const Meeting& m) { return m.def->build_list && m.moves(); }
bool captures(const Meeting& m) {
  return m.target && m.can(unit_ability_capture) && m.target->owner_ref != m.unit.owner_ref;
}

Unit* hover_unit(World& world) {
  return world.hover_unit != 0 && world.hover_unit < world.unit_count ? &world.units[world.hover_unit] : nullptr;
}

std::span<Unit> local_units(const World& world) {
  return world.local_player < player_count ? player_units(world, world.players[world.local_player]) : std::span<Unit>();
}

}  // namespace

// --- The pointer ---

OrderCommand pointer_command(const Game& game) { return static_cast<OrderCommand>(game.pointer_command); }
void set_pointer_command(Game& game, OrderCommand command) { game.pointer_command = static_cast<u8>(command); }
u8 pointer_flags(const Game& game) { return game.pointer_flags; }
void set_pointer_flags(Game& game, u8 flags) { game.pointer_flags = flags; }
FixedVec3 pointer_position(const Game& game) { return game.pointer_position; }
void set_pointer_position(Game& game, const FixedVec3& position) { game.pointer_position = position; }

void set_pointer_area(Game& game, bool radar, bool battlefield) {
  u8 flags = game.pointer_flags & static_cast<u8>(~over_map);
  if (radar && !(flags & radar_locked)) {
    flags = static_cast<u8>((flags & ~(over_battlefield | radar_locked)) | over_radar);
  } else {
    flags = static_cast<u8>((flags & ~(over_radar | over_battlefield)) | (battlefield ? over_battlefield : 0));
  }
  if (flags & (over_radar | over_battlefield)) flags |= over_map;
  game.pointer_flags = flags;
}

u8 right_press(Game& game) {
  enum Outcome : u8 { nothing, disarm, look_round, deselect, scroll_radar, give_orders };
  if (pointer_command(game) != OrderCommand::click) return disarm;
  if (right_click_interface(game)) return game.pointer_flags & over_map ? give_orders : nothing;
  if (game.pointer_flags & over_battlefield) return game.key_state & control_key ? look_round : deselect;
  if (!(game.pointer_flags & over_radar)) return nothing;
  game.pointer_flags |= radar_scrolls | scrolls_with_right;
  return scroll_radar;
}

bool start_left_radar_scroll(Game& game) {
  const bool blocked = (game.pointer_flags & (radar_scrolls | over_battlefield | radar_locked)) || game.mouse_look != 0;
  if (blocked || pointer_command(game) != OrderCommand::click || !(game.pointer_flags & over_radar) ||
      !right_click_interface(game)) {
    return false;
  }
  game.pointer_flags |= radar_scrolls;
  return true;
}

bool can_start_radar_scroll(const Game& game, bool right_button, bool forced) {
  if ((game.pointer_flags & (radar_scrolls | over_battlefield | radar_locked)) || game.mouse_look != 0) return false;
  const bool unarmed = pointer_command(game) == OrderCommand::click;
  if (!(game.pointer_flags & over_radar) || (!unarmed && (!forced || right_button))) return false;
  return forced || right_button != right_click_interface(game);
}

bool start_radar_scroll(Game& game, bool right_button, bool forced) {
  if (!can_start_radar_scroll(game, right_button, forced)) return false;
  game.pointer_flags = static_cast<u8>((game.pointer_flags & ~scrolls_with_right) | radar_scrolls |
                                       (right_button ? scrolls_with_right : 0));
  return true;
}

bool end_radar_scroll(Game& game, bool right_button) {
  const bool began_so = ((game.pointer_flags & scrolls_with_right) != 0) == right_button;
  if (!(game.pointer_flags & radar_scrolls) || !began_so) return false;
  game.pointer_flags &= static_cast<u8>(~(radar_scrolls | scrolls_with_right));
  return true;
}

// --- Targets ---

bool unit_accepts_order(const World& world, const Unit& unit) {
  return (unit.state_flags & unit_state::selectable) && !unfinished(unit) && unit.action_timer == 0 &&
         free_of_carrier(world, unit);
}

bool can_reclaim_unit(const World& world, const Unit& unit, const Unit& target) {
  const UnitDef *const def = definition_of(world, unit), *const other = definition_of(world, target);
  return def && other && (def->ability_flags & unit_ability_reclaim) && !in_air(target) &&
         !(other->ability_flags & unit_ability_capture);
}

bool can_repair_unit(const World& world, const Unit& unit, const Unit& target) {
  const UnitDef* const def = definition_of(world, unit);
  return def && (def->ability_flags & unit_ability_repair) && damaged(world, target) && !in_air(target) &&
         reaches_above_water(world, *def, target);
}

bool can_load_unit(const World& world, const Unit& transport, const Unit& target) {
  const UnitDef *const def = definition_of(world, transport), *const cargo = definition_of(world, target);
  if (!def || !cargo || (cargo->ability_flags & unit_ability_not_transportable)) return false;
  if (!(def->ability_flags & unit_ability_load)) return false;
  u32 loaded = 0;
  for (u32 link = transport.first_carried; link != 0 && loaded <= world.unit_count; ++loaded) {
    link = link - 1 < world.unit_count ? world.units[link - 1].next_carried : 0;
  }
  const bool flies = def->unit_flags & unit_flag_can_fly;
  return loaded < def->transport_capacity && target.has_movement != 0 && cargo->footprint_x <= def->transport_size &&
         !in_air(target) && (flies || cargo->min_water_depth < 0) &&
         target.y + cargo->model_height > static_cast<u8>(world.sea_level) * 65536 && !unfinished(target);
}

const FeatureDef* feature_at_position(const World& world, const FixedVec3& position) {
  const i32 column = position.x >> 20, row = position.z >> 20;
  if (column < 0 || row < 0 || column >= world.width_cells || row >= world.height_cells || !world.plots) return nullptr;
  const MapPlot* const anchor = feature_anchor(world, world.plots[row * world.width_cells + column]);
  const bool known =
      anchor && anchor->feature <= feature_word::last_feature && anchor->feature < world.feature_def_count;
  return known ? &world.feature_defs[anchor->feature] : nullptr;
}

// --- Cursors ---

OrderCursor order_cursor(World& world, OrderCommand command, Unit& unit, Unit* target, const FixedVec3& position,
                         const OrderCursorHooks& hooks) {
  const Meeting m(world, unit, target, &position, hooks);
  if (!m.def) return Cursor::normal;
  const auto when = [](bool possible, Cursor cursor) { return possible ? cursor : Cursor::normal; };
  switch (command) {
    case OrderCommand::click:
      return click_cursor(m);
    case OrderCommand::move:
      return move_cursor(m);
    case OrderCommand::attack:
      return attack_cursor(m);
    case OrderCommand::blast:
      return blast_cursor(m);
    case OrderCommand::unload:
      return when(m.can(unit_ability_load), Cursor::unload);
    case OrderCommand::load:
      return when(m.can_load(), m.flies() ? Cursor::pickup : Cursor::load);
    case OrderCommand::defend:
      return when(m.ally && m.can(unit_ability_guard) && (m.flies() || !m.target_flies()), Cursor::defend);
    case OrderCommand::repair:
      return when(m.can_repair(), Cursor::repair);
    case OrderCommand::patrol:
      return when(m.can(unit_ability_patrol), Cursor::patrol);
    case OrderCommand::teleport:
      return Cursor::teleport;
    case OrderCommand::reclaim:
      return reclaim_cursor(m);
    case OrderCommand::capture:
      return when(captures(m), Cursor::capture);
    case OrderCommand::build_site:
      return when(builds(m), Cursor::find_site);
    default:
      return Cursor::normal;
  }
}

OrderCursor selection_order_cursor(World& world, OrderCommand command, const OrderCursorHooks& hooks) {
  Unit* const target = hover_unit(world);
  Cursor best = Cursor::normal;
  bool any = false;
  for (Unit& unit : local_units(world)) {
    if (&unit == target || !(unit.state_flags & unit_state::selected)) continue;
    any = true;
    best = std::min(best, order_cursor(world, command, unit, target, world.pointer_position, hooks));
  }
  if (any || !target || command != OrderCommand::click) return best;
  const bool selects = target->player_id == world.local_player && unit_accepts_order(world, *target);
  return selects ? Cursor::select : Cursor::normal;
}

bool pointer_cursor(World& world, const OrderCursorHooks& hooks, OrderCursor& cursor) {
  const OrderCommand command = pointer_command(world);
  if ((world.pointer_flags & over_battlefield) && command == OrderCommand::build_site) return false;
  const bool over = world.pointer_flags & (over_radar | over_battlefield);
  cursor = over ? selection_order_cursor(world, command, hooks) : Cursor::normal;
  return true;
}

// --- Orders ---

UnitOrder unit_order(World& world, OrderCommand command, Unit& unit, Unit* target, const FixedVec3* position,
                     const OrderCursorHooks& hooks) {
  const Meeting m(world, unit, target, position, hooks);
  if (!m.def || (target && !(target->state_flags & unit_state::in_play))) return UnitOrder::none;
  const auto when = [](bool possible, UnitOrder order) { return possible ? order : UnitOrder::none; };
  switch (command) {
    case OrderCommand::click:
      return click_order(m);
    case OrderCommand::move:
      return move_order(m);
    case OrderCommand::attack:
      return attack_order(m);
    case OrderCommand::blast:
      return when(m.can(unit_ability_special_attack), UnitOrder::attack_special);
    case OrderCommand::unload:
      if (!m.can(unit_ability_load)) return UnitOrder::none;
      return m.target_is_pad() && m.flies() ? UnitOrder::vtol_landing : by_air(m, UnitOrder::ground_unload);
    case OrderCommand::load:
      return when(m.can_load(), by_air(m, UnitOrder::ground_pickup));
    case OrderCommand::defend:
      return when(m.ally && m.can(unit_ability_guard), by_air(m, UnitOrder::follow_ground));
    case OrderCommand::repair:
      return repair_order(m);
    case OrderCommand::patrol:
      return patrol_order(m);
    case OrderCommand::stop:
      return UnitOrder::stop;
    case OrderCommand::teleport:
      return UnitOrder::teleport;
    case OrderCommand::reclaim:
      return reclaim_order(m, position != nullptr);
    case OrderCommand::capture:
      return when(captures(m), UnitOrder::capture);
    case OrderCommand::build_site:
      return when(builds(m), by_air(m, UnitOrder::mobile_build));
    default:
      return UnitOrder::none;
  }
}

namespace {

namespace kinds = data::mission_types;

// Each unit order is one of the kinds of order that missions know.
struct OrderRow {
  u8 kind;
  const char* name;
};
constexpr OrderRow order_rows[] = {{kinds::none, ""},
                                   {kinds::move_ground, "MOVE_GROUND"},
                                   {kinds::vtol_move, "VTOL_MOVE"},
                                   {kinds::queued_move, "QMOVE"},
                                   {kinds::attack_chase, "ATTACK_CHASE"},
                                   {kinds::attack_no_move, "ATTACK_NOMOVE"},
                                   {kinds::attack_kamikaze, "ATTACK_KAMIKAZE"},
                                   {kinds::suppress, "SUPPRESS"},
                                   {kinds::air_to_ground, "AIRTOGROUND"},
                                   {kinds::air_to_ground_hover, "AIRTOGROUNDHOVER"},
                                   {kinds::air_to_air, "AIRTOAIR"},
                                   {kinds::air_strike, "AIRSTRIKE"},
                                   {kinds::attack_special, "ATTACKSPECIAL"},
                                   {kinds::ground_unload, "GROUND_UNLOAD"},
                                   {kinds::vtol_unload, "VTOL_UNLOAD"},
                                   {kinds::vtol_landing, "VTOL_LANDING"},
                                   {kinds::ground_pickup, "GROUND_PICKUP"},
                                   {kinds::vtol_pickup, "VTOL_PICKUP"},
                                   {kinds::follow_ground, "FOLLOW_GROUND"},
                                   {kinds::vtol_follow, "VTOL_FOLLOW"},
                                   {kinds::repair_unit, "REPAIRUNIT"},
                                   {kinds::vtol_repair_unit, "VTOL_REPAIRUNIT"},
                                   {kinds::help_build, "HELPBUILD"},
                                   {kinds::vtol_help_build, "VTOL_HELPBUILD"},
                                   {kinds::patrol, "PATROL"},
                                   {kinds::vtol_patrol, "VTOL_PATROL"},
                                   {kinds::repair_patrol, "REPAIRPATROL"},
                                   {kinds::vtol_repair_patrol, "VTOL_REPAIRPATROL"},
                                   {kinds::queued_patrol, "QPATROL"},
                                   {kinds::stop, "STOP"},
                                   {kinds::teleport, "TELEPORT"},
                                   {kinds::reclaim, "RECLAIM"},
                                   {kinds::vtol_reclaim, "VTOL_RECLAIM"},
                                   {kinds::reclaim_unit, "RECLAIMUNIT"},
                                   {kinds::vtol_reclaim_unit, "VTOL_RECLAIMUNIT"},
                                   {kinds::resurrect, "RESURRECT"},
                                   {kinds::capture, "CAPTURE"},
                                   {kinds::mobile_build, "MOBILEBUILD"},
                                   {kinds::vtol_mobile_build, "VTOL_MOBILEBUILD"}};
static_assert(std::size(order_rows) == static_cast<std::size_t>(UnitOrder::vtol_mobile_build) + 1);

const OrderRow& row_of(UnitOrder order) {
  const auto place = static_cast<std::size_t>(order);
  return order_rows[place < std::size(order_rows) ? place : 0];
}

}  // namespace

u8 unit_order_kind(UnitOrder order) { return row_of(order).kind; }
const char* unit_order_name(UnitOrder order) { return row_of(order).name; }

u8 click_action(const World& world, OrderCommand command, OrderCursor cursor) {
  enum Action : u8 { nothing, select, deselect, order };
  if (cursor == Cursor::select) return select;
  if (cursor < Cursor::red) return order;
  return command == OrderCommand::click && right_click_interface(world) ? deselect : nothing;
}

u32 collect_selected_units(World& world, std::span<Unit*> out) {
  u32 count = 0;
  for (Unit& unit : local_units(world)) {
    if (count == out.size()) break;
    if (unit.state_flags & unit_state::selected) out[count++] = &unit;
  }
  return count;
}

}  // namespace zq::sim::gameplay_input
