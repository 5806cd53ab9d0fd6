// Unit values: what scripts can ask of their unit and its surroundings, and what they can set.
#include <cmath>

#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/models/scripts/unit-script.h"

namespace zq::sim::unit_script {

namespace {

// Scripts pass these numbers, so a value must keep its number. The setter acts on 1, 5, 6 and 18
// to 20; the getter answers all twenty and hands other codes to extension_value.
enum Value : i32 {
  activation = 1,
  standing_move_orders = 2,
  standing_fire_orders = 3,
  health = 4,
  in_build_stance = 5,
  busy = 6,
  piece_xz = 7,
  piece_y = 8,
  unit_xz = 9,
  unit_y = 10,
  unit_height = 11,
  xz_atan = 12,
  xz_hypot = 13,
  atan = 14,
  hypot = 15,
  ground_height = 16,
  build_percent_left = 17,
  yard_open = 18,
  bugger_off = 19,
  armored = 20,
};

// Two whole world coordinates in one word. A negative z borrows from x; unpacking pays it back.
i32 pack(i32 x, i32 z) { return static_cast<i32>((static_cast<u32>(x >> 16) << 16) + static_cast<u32>(z >> 16)); }
// Undoes pack, whose words carry no fractions. For x 5.0 and z -1.0 pack gives 0x0004FFFF: the
// negative z took one from x. Bit 15 of the word is set, so 0x10000 is added back and x is
// 0x00050000 again, with z 0xFFFF0000.
struct Packed {
  explicit Packed(i32 value)
      : x(static_cast<i32>((static_cast<u32>(value) & 0xFFFF0000) + ((static_cast<u32>(value) & 0x8000) << 1))),
        z(static_cast<i32>(static_cast<u32>(value) << 16)) {}
  i32 x, z;  // 16.16
};

// def_index counts from 1, so index 1 reads unit_defs[0]. The answer can be null, and callers must
// test it.
const UnitDef* definition(const World& world, const Unit& unit) {
  return world.unit_defs && unit.def_index - 1 < world.unit_def_count ? &world.unit_defs[unit.def_index - 1] : nullptr;
}

// Only the low 16 bits of the index count: 65537 asks for slot 1. Slot 0 is never a unit here.
const Unit* unit_in_play(const World& world, i32 index) {
  const u32 slot = static_cast<u16>(index);
  if (slot == 0 || slot >= world.unit_count || !world.units) return nullptr;
  return world.units[slot].state_flags & unit_state::in_play ? &world.units[slot] : nullptr;
}

// Multiplies before it divides, so that the whole-number division keeps the percent: health 50 of
// 200 gives 5000 / 200 = 25. The zero test on max_damage guards that division.
i32 health_percent(const World& world, const Unit& unit) {
  const UnitDef* const def = definition(world, unit);
  return def && def->max_damage != 0 ? static_cast<i32>(static_cast<u32>(unit.health * 100) / def->max_damage) : 0;
}

// Gives 0 only for a remainder of exactly zero, so that a nearly finished unit still shows work
// left: 1.0 gives 100, 0.5 gives 50 (-49.5 is cut to -49), and 0.001 gives 1.
i32 percent_left(f32 build_remaining) {
  if (build_remaining == 0) return 0;
  const f64 left = build_remaining * -99.0;
  // Converting a double that does not fit an i32 is undefined, so the size is tested first. NaN
  // fails the test too and gives 0.
  return std::fabs(left) < 2147483648.0 ? 1 - static_cast<i32>(left) : 0;
}

// --- What a mod adds ---

u32 units_per_player(const World& world) {
  // A non-zero divisor takes the place of the world's own limit, both for the bound in asked_unit
  // and for the max_id answer, so the two stay in step.
  return world.search_unit_divisor != 0 ? world.search_unit_divisor : world.units_per_player;
}

// The unit that a mod's value is asked of. Without the safe rule any slot below the limit counts, also an empty one.
const Unit* asked_unit(const World& world, i32 index, bool safe) {
  if (safe) return unit_in_play(world, index);
  const u32 slot = static_cast<u16>(index);
  // The first bound is inclusive: at 250 units a player, slot 2500 still counts. The second keeps
  // the read inside the array.
  return world.units && slot <= 10 * units_per_player(world) && slot < world.unit_count ? &world.units[slot] : nullptr;
}

const Unit* asked_building(const World& world, i32 index, bool safe) {
  // Without at least two slots there is nothing to ask for, and a count of 0 would wrap in the
  // subtraction below.
  if (world.unit_count < 2 || !world.units) return nullptr;
  const u32 last = world.unit_count - 1;
  if (safe) return static_cast<u32>(index) < last ? unit_in_play(world, index) : nullptr;
  // Old scripts count on numbers that come round again.
  constexpr u32 record_bytes = 280, range = 1u << 29;
  // The product wraps at 32 bits before the division, so this is not the same as the index. 280 *
  // 2^29 is a multiple of 2^32, hence index 2^29 + 5 gives 1400 / 280 = slot 5.
  const u32 slot = static_cast<u32>(index) * record_bytes / record_bytes;
  // 15,339,168 is the largest number whose product with 280 still fits in 32 bits. The bound
  // therefore belongs to record_bytes, and the two must change together.
  return slot < last && static_cast<u32>(index) % range < 15'339'169 ? &world.units[slot] : nullptr;
}

i32 extension_value(const World& world, const Unit& unit, i32 code, i32 a, const data::match_rules::MatchRules& rules) {
  using Kind = data::match_rules::ScriptExtensionKind;
  Kind kind = Kind::none;
  // The first entry with this code and a kind other than none wins; later duplicates are not
  // reached.
  for (u32 i = 0; i < rules.get_count && kind == Kind::none; ++i) {
    if (static_cast<u16>(rules.get[i].code) == code) kind = rules.get[i].kind;
  }
  // This leans on the order of ScriptExtensionKind: a kind that asks about another unit must stand
  // at owner_of or after it, or other stays null.
  const Unit* const other = kind == Kind::build_percent_left_of
                                ? asked_building(world, a, rules.safe_fidelity)
                                : (kind >= Kind::owner_of ? asked_unit(world, a, rules.safe_fidelity) : nullptr);
  switch (kind) {
    case Kind::none:
      return 0;
    case Kind::kills_x100:
      return unit.kill_count * 100;
    case Kind::min_id:
      return 1;
    case Kind::max_id:
      return static_cast<i32>(units_per_player(world) * 10);
    case Kind::my_id:
      return unit.index;
    case Kind::owner_of:
      return other ? other->player_id : 0;
    case Kind::build_percent_left_of:
      return other ? percent_left(other->build_remaining) : 0;
    case Kind::allied_with:
      // Both owners are checked before they index the tables. The alliance is read one way, from
      // the asking unit's owner to the other.
      return other && unit.player_id < player_count && other->player_id < player_count &&
             world.players[unit.player_id].allies[other->player_id] != 0;
    case Kind::is_local: {
      if (!other || other->player_id >= player_count) return 0;
      const u8 controller = world.players[other->player_id].controller;
      return controller == controller::human || controller == controller::computer;
    }
  }
  return 0;
}

// Only the lowest bit of value counts: 3 sets the bit and 2 clears it. Activation and armored
// differ, as any non-zero value turns them on.
void set_bit(u8& bits, u8 bit, i32 value) { bits = static_cast<u8>(value & 1 ? bits | bit : bits & ~bit); }

}  // namespace

// --- Carrying ---

bool unit_script_is_carrying(World& world, const Unit& unit, u32 id) {
  const Unit* carried = unit_of(world, unit.first_carried);
  // The step count ends the walk even if the chain of carried units loops back on itself.
  for (u32 steps = 0; steps < world.unit_count && carried; ++steps) {
    if (carried->index == id) return true;
    carried = unit_of(world, carried->next_carried);
  }
  return false;
}

u32 unit_script_carrier_id(World& world, const Unit& unit) {
  const Unit* const carrier = unit_of(world, unit.carried_by);
  return carrier ? carrier->index : 0;
}

// --- Values ---

i32 unit_script_get_value(World& world, Unit& unit, i32 code, i32 a, i32 b, const UnitValueServices& services) {
  // A lambda, so that the service is called only for the two codes that need a piece; a is then
  // the piece number.
  const auto piece = [&] { return services.piece_position(services.user, world, unit, a); };
  switch (code) {
    case activation:
      return unit.activation & activation_bit::active;
    case standing_move_orders:
      return unit.move_order();
    case standing_fire_orders:
      return unit.fire_order();
    case health:
      return health_percent(world, unit);
    case in_build_stance:
      return (unit.activation_extra & script_mark::in_build_stance) != 0;
    case busy:
      return (unit.activation_extra & script_mark::busy) != 0;
    case piece_xz: {
      const FixedVec3 p = piece();
      return pack(p.x, p.z);
    }
    case piece_y:
      return piece().y;
    case unit_xz: {
      const Unit* const other = unit_in_play(world, a);
      return other ? pack(other->x, other->z) : 0;
    }
    case unit_y: {
      const Unit* const other = unit_in_play(world, a);
      return other ? other->y : 0;
    }
    case unit_height: {
      const Unit* const other = unit_in_play(world, a);
      const UnitDef* const def = other ? definition(world, *other) : nullptr;
      return def ? def->model_height : 0;
    }
    case xz_atan:
      // The angle is relative to the unit's heading, and the u16 cast wraps it round the full
      // circle: direction 1000 with heading 2000 gives 64536.
      return static_cast<u16>(services.direction(services.user, Packed(a).x, Packed(a).z) - unit.heading);
    case xz_hypot:
      return services.distance(services.user, Packed(a).x, Packed(a).z);
    case atan:
      return static_cast<u16>(services.direction(services.user, a, b));
    case hypot:
      return services.distance(services.user, a, b);
    case ground_height:
      // The service answers in whole units and scripts get 16.16, so 80 becomes 5242880. The shift
      // is done unsigned to keep the sign bit out of it.
      return static_cast<i32>(static_cast<u32>(services.ground_height(services.user, world, Packed(a).x, Packed(a).z))
                              << 16);
    case build_percent_left:
      return percent_left(unit.build_remaining);
    case yard_open:
      return (unit.activation_extra & script_mark::yard_open) != 0;
    case bugger_off:
      return (unit.activation_extra & script_mark::clears_site) != 0;
    case armored:
      return (unit.activation & activation_bit::armoured) != 0;
    default:
      // Rule codes are compared as 16-bit numbers, so a code outside that range can match none.
      if (code < 0 || code > 0xFFFF) return 0;
      return extension_value(world, unit, code, a,
                             services.rules ? *services.rules : data::match_rules::baseline_match_rules);
  }
}

void unit_script_set_value(Unit& unit, i32 code, i32 value, const UnitValueServices& services) {
  switch (code) {
    case activation:
      services.set_state_flag(services.user, unit, activation_bit::active, value != 0);
      break;
    case in_build_stance:
      set_bit(unit.activation_extra, script_mark::in_build_stance, value);
      break;
    case busy:
      set_bit(unit.activation_extra, script_mark::busy, value);
      break;
    case yard_open:
      services.set_yard(services.user, unit, value);
      break;
    case bugger_off:
      set_bit(unit.activation_extra, script_mark::clears_site, value);
      break;
    case armored:
      services.set_state_flag(services.user, unit, activation_bit::armoured, value != 0);
      break;
    // Other codes change nothing, but the wake flag below is still raised for them.
    default:
      break;
  }
  unit.work_flags |= simulation_state::wake::script_value;  // orders that wait for their script look again
}

}  // namespace zq::sim::unit_script
