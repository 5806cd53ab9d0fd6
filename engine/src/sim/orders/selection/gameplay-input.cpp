// Gameplay input: what each command shows over the battlefield, and what it makes of each selected unit.
#include "sim/orders/selection/gameplay-input.h"

#include <algorithm>
#include <iterator>

#include "base/look-up.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "data/mission-types.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/players.h"
#include "sim/orders/routes/unit-movement.h"
#include "sim/orders/selection/group-shape.h"
#include "sim/orders/selection/selection-units.h"
#include "sim/rules/combat/combat-commands.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/features/feature-runtime.h"

namespace zq::sim::gameplay_input {

namespace {

namespace kinds = data::mission_types;
using kinds::Kind;

// Weapons by id + 1, 0 none.
const WeaponDef* weapon_of(const World& world, u32 reference) {
  // Reference 0 wraps round to the largest u32, an index far beyond the table. Without a table the
  // span is empty.
  return base::find_at(std::span(world.weapon_defs, world.weapon_defs ? weapon_type_count : 0), reference - 1);
}
// A missing weapon has no flags, so callers can pass the result of weapon_of unchecked.
bool has(const WeaponDef* weapon, u32 flag) { return weapon && (weapon->flags & flag); }

// In whole units. Without a definition the model adds nothing and the top is the unit's own y.
i32 top_of(const World& world, const Unit& unit) {
  const UnitDef* const def = definition_of(world, unit);
  return (unit.y >> 16) + (def ? def->model_height >> 16 : 0);
}

// Health above the type's maximum counts as well as health below it; move_order makes its own test
// for less.
bool damaged(const World& world, const Unit& unit) {
  const UnitDef* const def = definition_of(world, unit);
  return def && unit.health != static_cast<i32>(def->max_damage);
}

// A flier needs the target's top at or above the sea unless it is amphibious. Others reach down to
// their own wading depth: with the sea at 60 and max_water_depth 20, a top of 40 is still in
// reach.
bool reaches_above_water(const World& world, const UnitDef& def, const Unit& target) {
  const i32 top = top_of(world, target), sea = static_cast<u8>(world.sea_level);
  if (def.unit_flags & unit_flag_can_fly) return (def.unit_flags & unit_flag_amphibious) || top >= sea;
  return sea - def.max_water_depth <= top;
}

// One unit, what lies under the pointer, and what the one can do with the other.
struct Meeting {
  // The definition may be null, and can() and flies() read it unchecked, so order_cursor and
  // unit_order test def before they call a handler. The alliance is worked out once, from the
  // table of the unit's owner; what the other player's table says plays no part.
  Meeting(World& w, Unit& u, Unit* t, const FixedVec3* p, const OrderCursorHooks& h)
      : world(w), unit(u), target(t), point(p), hooks(h), def(definition_of(w, u)) {
    if (!target) return;
    const Player *const owner = owner_of(world, unit), *const other = owner_of(world, *target);
    // no_player is ruled out before the id serves as an index. A target without an owner stays
    // unallied, and so counts as an enemy.
    ally = owner && other && other->player_id != no_player && owner->allies[other->player_id] != 0;
  }

  // One matching bit is enough, so a mask of several abilities asks for any of them.
  bool can(u32 ability) const { return def->ability_flags & ability; }
  bool flies() const { return def->unit_flags & unit_flag_can_fly; }
  bool enemy() const { return target && !ally; }
  // The hook, when given, decides in place of the unit's own field.
  bool moves() const {
    return hooks.has_movement ? hooks.has_movement(hooks.user_data, world, unit) : unit.has_movement != 0;
  }
  const UnitDef* target_def() const { return target ? definition_of(world, *target) : nullptr; }
  bool target_flies() const { return target_def() && (target_def()->unit_flags & unit_flag_can_fly); }
  bool target_is_pad() const { return target_def() && (target_def()->unit_flags & unit_flag_air_base); }
  // False without a point or without either hook. The place must be mapped before the feature is
  // looked up, so a feature in unmapped ground has no effect on cursor or order.
  bool feature() const {
    if (!point || !hooks.point_mapped || !hooks.feature_at) return false;
    if (!hooks.point_mapped(hooks.user_data, world, *point)) return false;
    const FeatureDef* const found = hooks.feature_at(hooks.user_data, world, *point);
    return found && (found->flags & feature_flag_reclaimable);
  }
  // Only the rule value 1 keeps units that can't be transported off the pads; with other values
  // every flier may land.
  bool may_land_on_pads() const {
    constexpr u8 untransportable = 1;
    return hooks.rules->air_no_repair_retreat_flag.flag != untransportable || !can(unit_ability_not_transportable);
  }
  // The tests behind this and the next two take references, so the target is checked for null
  // here.
  bool can_repair() const { return target && can_repair_unit(world, unit, *target); }
  // A ground unit can't guard a flier, but a flier can guard either.
  bool can_guard() const { return ally && can(unit_ability_guard) && (flies() || !target_flies()); }
  bool can_load() const { return target && can_load_unit(world, unit, *target); }
  bool can_reclaim() const { return target && can_reclaim_unit(world, unit, *target); }
  // Leaves out whether the unit is carried; click_cursor adds that test before it offers to
  // select.
  bool own_idle_target() const {
    return target && target->player_id == world.local_player && (target->state_flags & unit_state::selectable) &&
           target->finished() && target->action_timer == 0;
  }

  // These refer to the caller's objects, so a Meeting must not outlive the call that builds it.
  World& world;
  Unit& unit;
  Unit* target;
  const FixedVec3* point;
  const OrderCursorHooks& hooks;
  const UnitDef* def;
  // The constructor returns early without a target and relies on this default.
  bool ally = false;
};

// --- Cursors ---

using Cursor = OrderCursor;

// Range matters only to units that can't move: a dropped weapon or a mobile unit gets its cursor
// without a test of reach.
Cursor attack_cursor(const Meeting& m) {
  if (!m.can(unit_ability_attack)) return Cursor::normal;
  if (has(weapon_of(m.world, m.def->weapon[0]), weapon_flag_dropped)) return Cursor::air_strike;
  if (m.moves()) return Cursor::attack;
  const OrderCursorHooks& hooks = m.hooks;
  if (m.target) {
    // A missing hook counts as out of reach, here and for a point below.
    const bool reaches =
        hooks.weapon_reaches_unit && hooks.weapon_reaches_unit(hooks.user_data, m.world, m.unit, *m.target);
    return reaches ? Cursor::attack : Cursor::too_far;
  }
  const bool reaches =
      hooks.weapon_reaches_point && hooks.weapon_reaches_point(hooks.user_data, m.world, m.unit, *m.point);
  // A weapon for air targets can't be aimed at bare ground, even within range.
  const bool only_air = has(weapon_of(m.world, m.unit.weapons[0].weapon_type), weapon_flag_to_air_weapon);
  return reaches && !only_air ? Cursor::attack : Cursor::too_far;
}

// A feature comes before a unit. With the rule on, any target shows the cursor, whatever the
// unit's abilities; otherwise can_reclaim() decides.
Cursor reclaim_cursor(const Meeting& m) {
  if (m.can(unit_ability_reclaim) && m.feature()) return Cursor::reclamate;
  const bool allowed = m.target && (m.hooks.rules->orders_reclaim_command_any_unit.on || m.can_reclaim());
  return allowed ? Cursor::reclamate : Cursor::normal;
}

// The order of the tests is the ranking of meanings, and click_order ranks them on its own, so a
// change here usually needs a look there. The right-click interface shows only select, or a colour
// for ally, enemy or usable feature.
Cursor click_cursor(const Meeting& m) {
  const bool selects = m.own_idle_target() && selection::free_of_carrier(m.world, *m.target);
  if (m.hooks.right_click_interface) {
    if (selects) return Cursor::select;
    if (m.target) return m.ally ? Cursor::green : Cursor::red;
    return m.can(unit_ability_resurrect | unit_ability_reclaim) && m.feature() ? Cursor::green : Cursor::normal;
  }
  if (m.enemy() && m.can(unit_ability_attack)) return attack_cursor(m);
  if (m.enemy() && m.can(unit_ability_reclaim)) return reclaim_cursor(m);
  // Only an unfinished target is helped by a click. A finished but damaged unit of the player's
  // own falls through to select.
  if (m.target && !m.target->finished() && m.can_repair()) return Cursor::repair;
  if (selects) return Cursor::select;
  if (m.can(unit_ability_resurrect) && m.feature()) return Cursor::revive;
  if (m.can(unit_ability_reclaim) && m.feature()) return Cursor::reclamate;
  return m.can(unit_ability_move) ? Cursor::move : Cursor::normal;
}

Cursor move_cursor(const Meeting& m) {
  if (!m.can(unit_ability_move)) return Cursor::normal;
  if (m.can(unit_ability_resurrect) && m.feature()) return Cursor::revive;
  // A unit with the move ability but no movement still shows move, since move_order gives it a
  // queued_move.
  if (!m.target || !m.moves()) return Cursor::move;
  if (m.enemy()) {
    if (m.can(unit_ability_capture)) return Cursor::capture;
    if (m.can_reclaim()) return Cursor::reclamate;
  }
  if (m.ally && m.can_repair()) return Cursor::repair;
  if (m.flies() && m.target_is_pad() && m.may_land_on_pads()) {
    // An air_pad_cursor of 0 leaves the unload cursor as it is; another value turns it into a
    // different cursor number.
    return static_cast<Cursor>(static_cast<u8>(Cursor::unload) ^ m.hooks.air_pad_cursor);
  }
  if (m.can_load()) return m.flies() ? Cursor::pickup : Cursor::load;
  return m.can_guard() ? Cursor::defend : Cursor::move;
}

// Looks at the third weapon and at whether its owner can pay both energy and metal for one shot.
// Range isn't tested: too_far here means no weapon, no owner or too little in store.
Cursor blast_cursor(const Meeting& m) {
  if (!m.can(unit_ability_special_attack)) return Cursor::normal;
  const WeaponDef* const weapon = weapon_of(m.world, m.unit.weapons[2].weapon_type);
  const Player* const owner = owner_of(m.world, m.unit);
  if (!weapon || !owner) return Cursor::too_far;
  const bool affordable = owner->energy >= weapon->energy_per_shot && owner->metal >= weapon->metal_per_shot;
  return affordable ? Cursor::attack : Cursor::too_far;
}

// --- Orders ---

Kind by_air(const Meeting& m, Kind ground) {
  // A kind without a counterpart for fliers keeps its ground form, so callers can pass any kind.
  const Kind air = kinds::order_kind(ground).by_air;
  return m.flies() && air != kinds::none ? air : ground;
}

// Reads the target unchecked; callers must have found can_repair() true first, which fails without
// a target.
Kind care_order(const Meeting& m) { return by_air(m, !m.target->finished() ? kinds::help_build : kinds::repair_unit); }

// By the rules of all attacks.
Kind attack_order(const Meeting& m) {
  const WeaponDef* const first = weapon_of(m.world, m.unit.weapons[0].weapon_type);
  const WeaponDef* const second = weapon_of(m.world, m.unit.weapons[1].weapon_type);
  // Takes the weapons the unit now carries, not those of its type. An empty slot gives flags of 0.
  const match_runtime::CommandSource source{
      .can_attack = m.can(unit_ability_attack),
      .has_movement = m.moves(),
      .state_flags = m.unit.state_flags,
      .unit_flags = m.def->unit_flags,
      .weapon0_flags = first ? first->flags : 0,
      .weapon1_flags = second ? second->flags : 0,
      .weapon1_slot_flags = m.unit.weapons[1].weapon_flags,
      .surface_fire = first && m.hooks.rules.weapon(first->weapon_id).surface_fire != 0};
  // If the target's type is unknown, only the alliance is filled in and the other fields keep
  // their defaults.
  match_runtime::CommandTarget target{.allied = !m.enemy()};
  if (const UnitDef* const def = m.target_def()) {
    target.state_flags = m.target->state_flags;
    target.unit_flags = def->unit_flags;
    target.height = static_cast<i16>(m.target->y >> 16);
    target.model_height = static_cast<i16>(def->model_height >> 16);
  }
  // Without a target the summary isn't passed on, so an attack on the ground is told apart by the
  // null. If the rules name no command, the unit gets no order.
  const auto name = resolve_combat_command(OrderCommand::attack, source, m.target ? &target : nullptr,
                                           static_cast<u8>(m.world.sea_level));
  return name ? static_cast<Kind>(match_runtime::combat_order_kind(*name)) : kinds::none;
}

Kind reclaim_order(const Meeting& m) {
  if (!m.can(unit_ability_reclaim)) return kinds::none;
  if (m.feature()) {
    // A unit that can do both revives the feature, unless the rule makes it reclaim instead.
    const bool revives = m.can(unit_ability_resurrect) && !m.hooks.rules->orders_resurrector_reclaims_features.on;
    return revives ? kinds::resurrect : by_air(m, kinds::reclaim);
  }
  // Takes any target: neither can_reclaim() nor the alliance is asked here.
  return m.target ? by_air(m, kinds::reclaim_unit) : kinds::none;
}

// Attack on an enemy comes first in both interfaces. After that they differ: the right-click one
// acts on allies (repair, landing, loading, guarding), while the other keeps clicks on the
// player's own ready units for selection. Whatever is left falls to the feature and then to plain
// movement.
Kind click_order(const Meeting& m) {
  if (m.enemy() && m.can(unit_ability_attack)) return attack_order(m);
  if (m.hooks.right_click_interface) {
    if (m.enemy() && m.can(unit_ability_reclaim)) return by_air(m, kinds::reclaim_unit);
    if (m.ally && m.can_repair()) return care_order(m);
    if (m.ally && m.target_is_pad() && m.flies()) return kinds::vtol_landing;
    if (m.can_load()) return by_air(m, kinds::ground_pickup);
    if (m.can_guard()) return by_air(m, kinds::follow_ground);
  } else {
    if (m.enemy() && m.can(unit_ability_reclaim)) return reclaim_order(m);
    if (m.target && !m.target->finished() && m.can_repair()) return care_order(m);
    if (m.target && m.target->player_id == m.world.local_player && unit_accepts_order(m.world, *m.target)) {
      return kinds::none;  // the click selects it
    }
  }
  if (m.can(unit_ability_resurrect) && m.feature()) return kinds::resurrect;
  if (m.can(unit_ability_reclaim) && m.feature()) return by_air(m, kinds::reclaim);
  return m.can(unit_ability_move) && m.moves() ? by_air(m, kinds::move_ground) : kinds::none;
}

// The first match wins, from capture down to a plain move. A unit without movement leaves before
// the target is considered.
Kind move_order(const Meeting& m) {
  if (!m.can(unit_ability_move)) return kinds::none;
  if (!m.moves()) return kinds::queued_move;
  if (m.enemy()) {
    if (m.can(unit_ability_capture)) return kinds::capture;
    if (m.can(unit_ability_reclaim)) return by_air(m, kinds::reclaim_unit);
  }
  if (m.ally) {
    const auto health = static_cast<u32>(m.target->health);  // a mission may give more than the type allows
    // can_repair() also accepts health above the maximum, so less is tested here: 150 of 100 on a
    // finished unit skips the repair and goes on to landing, loading or following. It also fails
    // when the target has no definition, so target_def() can be read after it.
    if (m.can_repair() && (!m.target->finished() || health < m.target_def()->max_damage)) return care_order(m);
    if (m.flies() && m.target_is_pad() && m.may_land_on_pads()) return kinds::vtol_landing;
  }
  if (m.can_load()) return by_air(m, kinds::ground_pickup);
  return by_air(m, m.can_guard() ? kinds::follow_ground : kinds::move_ground);
}

// Movement is passed along because a unit that stays put may still be given a patrol order.
Kind patrol_order(const Meeting& m) {
  return m.can(unit_ability_patrol) ? match_runtime::patrol_kind(*m.def, m.moves()) : kinds::none;
}

bool builds(const Meeting& m) { return m.def->build_list && m.moves(); }
// Compares owners, not alliances, so an allied player's unit qualifies here, while move_order
// captures enemies only.
bool captures(const Meeting& m) {
  return m.target && m.can(unit_ability_capture) && m.target->owner_ref != m.unit.owner_ref;
}

// A flier over a pad lands there with its cargo instead of setting it down.
Kind unload_order(const Meeting& m) {
  if (!m.can(unit_ability_load)) return kinds::none;
  return m.target_is_pad() && m.flies() ? kinds::vtol_landing : by_air(m, kinds::ground_unload);
}

// --- All commands ---

constexpr Cursor when(bool possible, Cursor cursor) { return possible ? cursor : Cursor::normal; }
// Both arguments are worked out before the test, so an order that reads the target can't be passed
// here. That is why the repair row below calls care_order behind a conditional.
constexpr Kind when(bool possible, Kind order) { return possible ? order : kinds::none; }

// What a command shows over a unit or a place, and what it makes the selected unit do there. Others than these do
// what stands with their kind of order.
struct CommandMeaning {
  OrderCommand command;
  // Null leaves the cursor to the button of the command's order kind.
  Cursor (*cursor)(const Meeting&) = nullptr;
  // Null leaves the order to the command's order kind, as for blast, which has only a cursor of
  // its own.
  Kind (*order)(const Meeting&) = nullptr;
  bool about_units = true;  // the unit under the pointer does not take the order itself
};
// One row for each command: meaning_of takes the first match, so a second row would have no
// effect. The rows may stand in any order.
constexpr CommandMeaning meanings[] = {
    {OrderCommand::click, click_cursor, click_order},
    {OrderCommand::move, move_cursor, move_order},
    {OrderCommand::attack, attack_cursor, attack_order},
    {OrderCommand::blast, blast_cursor},
    {OrderCommand::unload, nullptr, unload_order, false},
    {OrderCommand::load, [](const Meeting& m) { return when(m.can_load(), m.flies() ? Cursor::pickup : Cursor::load); },
     [](const Meeting& m) { return when(m.can_load(), by_air(m, kinds::ground_pickup)); }},
    {OrderCommand::defend, [](const Meeting& m) { return when(m.can_guard(), Cursor::defend); },
     [](const Meeting& m) { return when(m.can_guard(), by_air(m, kinds::follow_ground)); }},
    {OrderCommand::repair, [](const Meeting& m) { return when(m.can_repair(), Cursor::repair); },
     [](const Meeting& m) { return m.can_repair() ? care_order(m) : kinds::none; }},
    {OrderCommand::patrol, nullptr, patrol_order},
    {OrderCommand::stop, nullptr, [](const Meeting&) { return kinds::stop; }, false},
    {OrderCommand::reclaim, reclaim_cursor, reclaim_order},
    {OrderCommand::capture, [](const Meeting& m) { return when(captures(m), Cursor::capture); },
     [](const Meeting& m) { return when(captures(m), kinds::capture); }},
    {OrderCommand::build_site, [](const Meeting& m) { return when(builds(m), Cursor::find_site); },
     [](const Meeting& m) { return when(builds(m), by_air(m, kinds::mobile_build)); }, false},
};

// Null means that the order kind's table decides alone.
const CommandMeaning* meaning_of(OrderCommand command) {
  const auto* const found = std::ranges::find(meanings, command, &CommandMeaning::command);
  return found == std::end(meanings) ? nullptr : found;
}

// A button with ability 0 asks for none and is open to every unit.
bool able(const Meeting& m, const kinds::OrderKind& kind) {
  return kind.kind != kinds::none && (!kind.button.ability || m.can(kind.button.ability));
}

}  // namespace

// --- Targets ---

bool unit_accepts_order(const World& world, const Unit& unit) {
  return (unit.state_flags & unit_state::selectable) && unit.finished() && unit.action_timer == 0 &&
         selection::free_of_carrier(world, unit);
}

// A target that can itself capture can't be reclaimed, nor can one in the air.
bool can_reclaim_unit(const World& world, const Unit& unit, const Unit& target) {
  const UnitDef *const def = definition_of(world, unit), *const other = definition_of(world, target);
  return def && other && (def->ability_flags & unit_ability_reclaim) && !target.in_air() &&
         !(other->ability_flags & unit_ability_capture);
}

// The ability and the damage aren't enough: the target must be on the ground and within reach of
// the water level.
bool can_repair_unit(const World& world, const Unit& unit, const Unit& target) {
  const UnitDef* const def = definition_of(world, unit);
  return def && (def->ability_flags & unit_ability_repair) && damaged(world, target) && !target.in_air() &&
         reaches_above_water(world, *def, target);
}

bool can_load_unit(const World& world, const Unit& transport, const Unit& target) {
  const UnitDef *const def = definition_of(world, transport), *const cargo = definition_of(world, target);
  if (!def || !cargo || (cargo->ability_flags & unit_ability_not_transportable)) return false;
  if (!(def->ability_flags & unit_ability_load)) return false;
  u32 loaded = 0;
  UnitRef link = transport.first_carried;
  // The bound ends the walk even if the chain of carried units runs in a circle. A reference that
  // leads to no unit still counts as one and ends the chain.
  for (; link != no_unit && loaded <= world.unit_count; ++loaded) {
    const Unit* const carried = unit_of(world, link);
    link = carried ? carried->next_carried : no_unit;
  }
  const bool flies = def->unit_flags & unit_flag_can_fly;
  // The new unit must leave the count within capacity: with a capacity of 4, three carried units
  // allow one more. A ground transport takes only cargo with a negative min_water_depth, and the
  // cargo's top must stand strictly above the sea.
  return loaded < def->transport_capacity && target.has_movement != 0 && cargo->footprint_x <= def->transport_size &&
         !target.in_air() && (flies || cargo->min_water_depth < 0) &&
         target.y + cargo->model_height > static_cast<u8>(world.sea_level) * 65536 && target.finished();
}

// Null off the map or without plots. The bounds are tested before the index is formed, since a
// column past the edge would land in another row.
static const MapPlot* anchor_under(const World& world, const FixedVec3& position) {
  const i32 column = plot_of(position.x), row = plot_of(position.z);
  if (column < 0 || row < 0 || column >= world.width_cells || row >= world.height_cells || !world.plots) return nullptr;
  return feature_anchor(world, world.plots[row * world.width_cells + column]);
}

std::optional<FixedVec3> feature_place(const World& world, const FixedVec3& point) {
  // Height is seen at half, so this is the line of sight carried down to height 0. With the sea at
  // 40 and the pointed z at 100 it is 80, and a thing at height 10 on that line lies at z 85.
  const i32 sea = static_cast<u8>(world.sea_level) * whole, seen_at = point.z - sea / 2;
  // Only a point exactly at sea level may have something beneath it; ground above the water is
  // returned unchanged.
  if (point.y != sea) return point;
  // What is seen through the water lies between the pointed z and seen_at. One more plot is
  // searched because the steps needn't fall on plot edges.
  for (i32 z = point.z; z > seen_at - fixed_plot; z -= fixed_plot) {
    const MapPlot* const anchor = anchor_under(world, {point.x, 0, z});
    const FeatureDef* const def = anchor ? feature_runtime::definition_of(world, anchor->feature) : nullptr;
    if (!def) continue;
    // A model may float, as some walls do, or be sinking. Sprites stand on the ground.
    const bool sprite = def->flags & feature_flag_sprite;
    const auto* const model = sprite ? nullptr : feature_runtime::feature_record(world, anchor->feature_slot);
    // Without a model record the height of the anchor's ground serves.
    const i32 height = model ? model->position.y : anchor->height * whole;
    // Capped at the sea, so a floating model's place never lies past the pointed z.
    const FixedVec3 place{point.x, 0, seen_at + std::min(height, sea) / 2};
    // The feature was found on the way, but the sight line may miss it at its own height. Only a
    // place that leads back to the same anchor counts.
    if (anchor_under(world, place) == anchor) return place;
  }
  return {};
}

// Over water with nothing in the line of sight there is no place, and so no feature.
const FeatureDef* feature_at_position(const World& world, const FixedVec3& pointed_at) {
  const auto place = feature_place(world, pointed_at);
  const MapPlot* const anchor = place ? anchor_under(world, *place) : nullptr;
  return anchor ? feature_runtime::definition_of(world, anchor->feature) : nullptr;
}

// --- Cursors ---

OrderCursor order_cursor(World& world, OrderCommand command, Unit& unit, Unit* target, const FixedVec3& position,
                         const OrderCursorHooks& hooks) {
  const Meeting m(world, unit, target, &position, hooks);
  // The handlers read def unchecked, so this must come before them.
  if (!m.def) return Cursor::normal;
  const CommandMeaning* const meaning = meaning_of(command);
  if (meaning && meaning->cursor) return meaning->cursor(m);
  const kinds::OrderKind& kind = kinds::order_kind_of(command);
  return when(able(m, kind), kind.button.cursor);
}

// --- Orders ---

Kind unit_order(World& world, OrderCommand command, Unit& unit, Unit* target, const FixedVec3* position,
                const OrderCursorHooks& hooks) {
  const Meeting m(world, unit, target, position, hooks);
  // A target no longer in play cancels the order for every command, including those that would
  // ignore it.
  if (!m.def || (target && !(target->state_flags & unit_state::in_play))) return kinds::none;
  const CommandMeaning* const meaning = meaning_of(command);
  if (meaning && meaning->order) return meaning->order(m);
  const kinds::OrderKind& kind = kinds::order_kind_of(command);
  return when(able(m, kind), by_air(m, kind.kind));
}

// Decided by a flag of the order kind, so a new kind joins by its table entry and not by its
// number.
bool order_keeps_group_shape(Kind order) { return kinds::order_kind(order).bits.queue & kinds::queue_flag::moves; }

bool command_binds_cursor_unit(OrderCommand command) {
  const CommandMeaning* const meaning = meaning_of(command);
  // Commands without a row count as aimed at the unit under the pointer.
  return !meaning || meaning->about_units;
}

u32 selection_orders(World& world, OrderCommand command, UnitRef pointed_at, const FixedVec3& point,
                     const OrderCursorHooks& hooks, std::span<SelectionOrder> out) {
  Unit* const target = command_binds_cursor_unit(command) ? unit_of(world, pointed_at) : nullptr;
  // Measured once before the loop, so all units share one centre. The target is left out, as it
  // gets no order below.
  const GroupCentre centre = selection_centre(world, target);
  u32 count = 0;
  for (Unit& unit : selection::local_units(world)) {
    if (&unit == target || !(unit.state_flags & unit_state::selected)) continue;
    const Kind order = unit_order(world, command, unit, target, &point, hooks);
    if (order == kinds::none) continue;
    // When out is full the remaining units get no order; the return value is the number written.
    if (count == out.size()) break;
    out[count++] = {&unit, order, order_keeps_group_shape(order) ? group_order_point(centre, unit, point) : point};
  }
  return count;
}

// --- The ground ---

FixedVec3 terrain_intersection(const unit_movement::Terrain& terrain, i32 screen_x, i32 screen_row, i32 width,
                               i32 height) {
  constexpr i32 farthest = 8;  // the ground is seen at half its height, so no further down
  if (width < 1 || height < 1) return {};
  // A pointer outside the view is taken to its nearest edge.
  const i32 x = std::clamp(screen_x, 0, width - 1) * whole, row = std::clamp(screen_row, 0, height - 1);
  const auto surface = [&](i32 z) {
    return std::max(static_cast<i32>(terrain.sea_level()), static_cast<i32>(terrain.height(x, z)));
  };
  const auto seen_at = [&](i32 z) { return (z >> 16) - (surface(z) >> 1); };
  // Height only lifts the ground on the screen, so for ground at or above 0 the search needs to
  // begin no nearer than the row itself.
  const i32 first = (row & ~15) * whole;
  i32 z = first + farthest * fixed_plot;
  while (z > first && seen_at(z) > row) z -= fixed_plot;
  // If even the nearest plot edge is seen below the row, z stays there without interpolation.
  const i32 here = seen_at(z);
  if (here <= row) {
    const i32 next = seen_at(z + fixed_plot), step = next - here;
    // Where the next plot is seen no lower than this one, as on a steep rise, z stays at the plot
    // edge; this also avoids a division by zero.
    if (step != 0 && (here < next || row <= next)) {
      z += static_cast<i32>(i64{row - here} * (1 << 20) / step);
    }
  }
  // The height is read again because z may have moved between plot edges.
  return {x, surface(z) * whole, z};
}

}  // namespace zq::sim::gameplay_input
