// The kinds of unit in a match: what each costs and can do, what it builds, and how many the player may have.
#include <algorithm>

#include "control/adapter/queries.h"
#include "data/definitions/unit-definitions.h"
#include "data/definitions/units.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::app::local_control {
namespace {

// Pairs each key a client reads with its bit in `ability_flags`. The loop in `capabilities` writes
// a boolean for each row, so a new row adds a key to the record of each type, and a type that
// lacks the ability shows false, not a missing key.
constexpr std::pair<std::string_view, u32> capability_bits[] = {
    {"commander", unit_ability_commander},
    {"move", unit_ability_move},
    {"patrol", unit_ability_patrol},
    {"attack", unit_ability_attack},
    {"guard", unit_ability_guard},
    {"stop", unit_ability_stop},
    {"repair", unit_ability_repair},
    {"reclaim", unit_ability_reclaim},
    {"capture", unit_ability_capture},
    {"load", unit_ability_load},
    {"cloak", unit_ability_cloak},
    {"on_off", unit_ability_on_off},
    {"fire_state", unit_ability_fire_orders},
    {"move_state", unit_ability_move_orders},
    {"special_attack", unit_ability_special_attack},
};

Node capabilities(const UnitDef& type) {
  Node record = object();
  for (const auto& [name, bit] : capability_bits) put(record, name, boolean(type.ability_flags & bit));
  const bool builder = type.unit_flags & unit_flag_builder;
  put(record, "builder", boolean(builder));
  // A factory is a builder with `bmcode` 0 and a list that is not empty. A builder with `bmcode` 1
  // and five entries is therefore "builder" true and "factory" false.
  put(record, "factory", boolean(builder && type.bmcode == 0 && type.build_list_count > 0));
  return record;
}

Node movement(const AdapterState& adapter, u16 id, const UnitDef& type) {
  // The name of the class comes from the match's own definition, not from `type`. Without one the
  // name is null, while `class_id` is still given.
  const auto* definition = unit_definition(*adapter.match, id);
  return object({{"speed_fixed", integer(type.max_velocity)},
                 {"can_fly", boolean(type.unit_flags & unit_flag_can_fly)},
                 {"class_id", integer(type.movement_class)},
                 {"class_name", definition ? game_text(adapter, definition->movement_class_name) : null()},
                 {"max_slope", integer(type.max_slope)},
                 {"min_water_depth", integer(type.min_water_depth)},
                 {"max_water_depth", integer(type.max_water_depth)}});
}

// Keeps two cases apart for the client: a menu that cannot be known is null with a reason, and a
// known menu without entries is an empty array.
void put_build_menu(const AdapterState& adapter, u16 id, Node& record) {
  const auto menu = build_menu(adapter, id);
  Node types = menu ? array() : null();
  for (const u16 entry : menu.value_or(std::span<const u16>{})) {
    // Zero entries are left out, so the list may be shorter than the menu: 7, 0, 9 becomes 7, 9.
    if (entry != 0) append(types, integer(entry));
  }
  put(record, "build_menu", std::move(types));
  if (!menu) put(record, "build_menu_reason", string("unavailable"));
}

void put_economy(const UnitDef& type, Node& record) {
  put(record, "extracts_metal", number(type.extracts_metal));
  put(record, "energy_make", number(type.energy_make));
  put(record, "energy_use", number(type.energy_use));
  put(record, "metal_make", number(type.metal_make));
  put(record, "wind_generator", number(type.wind_generator));
  put(record, "tidal_generator", number(type.tidal_generator));
}

void put_weapons(const World& world, const UnitDef& type, Node& record) {
  constexpr u32 no_weapon = 1;  // the table's first entry, for which a client sees 0
  Node weapons = array(), stockpiling = array();
  for (i32 slot = 0; slot < std::ssize(type.weapon); ++slot) {
    // Each slot gets an entry, even an empty one, because `stockpile_slots` refers to places in
    // this array. Weapons 5, 1, 9 with a stockpile in the last slot give 5, 0, 9 and the slot list
    // 2. The stockpile test below takes the index as stored, before 1 is shown as 0.
    append(weapons, integer(type.weapon[slot] == no_weapon ? 0 : type.weapon[slot]));
    if (stockpile_weapon(world, type.weapon[slot])) append(stockpiling, integer(slot));
  }
  put(record, "weapons", std::move(weapons));
  put(record, "stockpile_slots", std::move(stockpiling));
}

// Indexes `unit_defs` without a check of its own, so `id` must be below `unit_def_count`.
// "allowed" asks `type_allowed` about one more unit than the player has now.
Node type_record(const AdapterState& adapter, u16 id) {
  const UnitDef& type = adapter.world().unit_defs[id];
  const Node key = game_text(adapter, text_of(type.unit_name));
  Node record = object({{"type_id", integer(id)},
                        {"name", game_text(adapter, text_of(type.name))},
                        {"key", key},
                        {"display_name", key},
                        {"description", game_text(adapter, text_of(type.description))},
                        {"side", game_text(adapter, text_of(type.side))},
                        {"allowed", boolean(type_allowed(adapter, id, 1))},
                        {"player_limit", integer(type.unit_limit)},
                        {"cost", object({{"metal", number(type.build_cost_metal)},
                                         {"energy", number(type.build_cost_energy)},
                                         {"build_time", integer(type.build_time)}})},
                        {"footprint", cell(type.footprint_x, type.footprint_z)},
                        {"movement", movement(adapter, id, type)},
                        {"capabilities", capabilities(type)}});
  put_build_menu(adapter, id, record);
  put_economy(type, record);
  put_weapons(adapter.world(), type, record);
  return record;
}

}  // namespace

// Tells whether the player may have `more` units of this type on top of the living ones.
bool type_allowed(const AdapterState& adapter, u16 type, i64 more) {
  const World& world = adapter.world();
  // Must come before `unit_defs` is indexed.
  if (type == 0 || type >= world.unit_def_count) return false;
  const UnitDef& definition = world.unit_defs[type];
  // A limit of 0 forbids the type, and a negative one, handled next, means no limit, so nothing
  // has to be counted for it.
  if (!(definition.unit_flags & unit_flag_available) || definition.unit_limit == 0) return false;
  if (definition.unit_limit < 0) return true;
  const i64 there = std::ranges::count_if(player_units(world, world.players[adapter.player]),
                                          [&](const Unit& unit) { return unit.type_index == type && lives(unit); });
  // With a limit of 5 and four alive, one more passes (5 <= 5) and two more do not (6 > 5).
  return there + more <= definition.unit_limit;
}

// Gives nothing when the catalog cannot be matched to the world's types, and an empty span when it
// matches but the list is longer than the bound below.
std::optional<std::span<const u16>> build_menu(const AdapterState& adapter, u16 type) {
  constexpr i64 longest_kept_menu = 1024;
  const World& world = adapter.world();
  const auto* catalog = adapter.catalog;
  // Equal counts make `type` a valid index into both tables, which the next lines rely on.
  if (!catalog || catalog->count != world.unit_def_count || type >= catalog->count) return std::nullopt;
  const UnitDef &listed = catalog->records[type], &played = world.unit_defs[type];
  // The same place must hold the same type in both tables. Otherwise the ids read from the catalog
  // would belong to another unit.
  if (listed.unit_number != played.unit_number || text_of(listed.name) != text_of(played.name)) {
    return std::nullopt;
  }
  const auto& entries = adapter.match->inputs.limits.build_list_entries;
  // The bound is one more than the number of entries kept: with `copy` at 30, a count of 31 passes
  // and 32 gives an empty menu. After an overflow the bound is 1025, whatever `copy` says.
  if (played.build_list_count > (entries.overflow ? longest_kept_menu : i64{entries.copy}) + 1)
    return std::span<const u16>{};
  return data::defs::unit_def_build_ids(*catalog, played);
}

Node list_unit_types(AdapterState& adapter, const Node& params) {
  const Page page = read_page(params, "Invalid catalog pagination.");
  // The floor at 0 keeps an empty table from giving a total of -1.
  const i64 total = std::max(i64{adapter.world().unit_def_count} - 1, i64{0});  // place 0 holds none
  Node types = array();
  // Offsets count from 0 and types from 1, so offset 0 is type 1. Five definitions give a total of
  // 4 and the ids 1 to 4. The loop ends at the first index the page does not hold.
  for (i64 index = page.offset; index < total && page.holds(index); ++index) {
    append(types, type_record(adapter, static_cast<u16>(index + 1)));
  }
  Node answer = object({{"units", std::move(types)}});
  put_pagination(answer, page, total);
  return answer;
}

}  // namespace zq::app::local_control
