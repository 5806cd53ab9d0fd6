/*
 * Writes the units in play to the "Units" account of a bank and brings them back into a match. A
 * unit becomes one numbered record of fixed size, beside blobs for its script, orders, economy and
 * ground movement, whose names come from the record's place or the unit's number. Writer and
 * reader share one list of record fields, so their layouts agree. Reading first creates the units
 * in their old slots and only then restores links, orders and scripts, which may refer to other
 * units. Checking is a separate pass that creates nothing and throws on a record it rejects.
 */
#include "saves/saved-units.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <set>

#include "data/legacy-defs.h"
#include "data/persist/bank.h"
#include "data/persist/byte-stream.h"
#include "formats/cob.h"
#include "saves/saved-orders.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/orders/saved-orders.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/models/scripts/script-state.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/rules/sight/restored-sight.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::data::persist {
namespace {

using sim::match_runtime::Match;

// Compared for equality in `holds_units`: a bank with any other number counts as one without
// units, so records of another layout are not misread.
constexpr i32 units_version = 17;
// The sum of what `visit` goes through: 65 bytes up to `kills`, 3 x 24 for the weapons, 10 up to
// `target_word`, 12 for `footprint`, 15 up to `health_percent_before` and 10 for the rest make
// 184. `each_record` skips blobs of another size, so a new field must change this number too.
constexpr std::size_t unit_record_bytes = 184, unit_name_bytes = 32;
constexpr u8 no_piece = 255, saved_script_state = 0x0F;
using script_mark::yard_open;
// What is saved of `state_flags`: all but `exposed` and the highest, which a new unit of the type has anyway.
constexpr u32 low_flags = 0xFFF, high_flags = 0xFFFu << 14;
constexpr const char* unit_cut_short = "a saved unit is truncated";

// The number is padded to four hexadecimal digits, enough for a u16: unit 10 with "acc" gives
// "u000aacc", and its order 2 gives "u000am0002" below.
std::string unit_blob(u16 unit, const char* what) {
  char name[32];
  std::snprintf(name, sizeof name, "u%04x%s", unit, what);
  return name;
}
std::string order_blob(u16 unit, u32 place) {
  char name[32];
  std::snprintf(name, sizeof name, "u%04xm%04x", unit, place);
  return name;
}
// Numbered by the place of the record, not by the unit, so the reader has to keep that place with
// the record.
std::string script_blob(u32 record) { return "Script" + std::to_string(record); }

// --- The record ---

struct UnitRecord {
  // At most 31 letters are copied in, which leaves a closing zero; `type_name` also copes with 32
  // letters and no zero.
  char type[unit_name_bytes] = {};
  u8 player = 0;
  u16 unit = 0;
  u32 orders = 0, mobile = 0;
  i32 x = 0, y = 0, z = 0;
  i16 roll = 0;
  u16 heading = 0;
  i16 pitch = 0, health = 0;
  u16 kills = 0;
  struct Weapon {
    i16 target_unit = 0, target_z = 0;
    u32 aim_ready = 0, id = 0;
    i32 muzzle_offset = 0;
    u16 reload_left = 0;
    i16 aim_heading = 0, aim_pitch = 0;
    u8 stockpile = 0, flags = 0;
  } weapons[3];
  u16 carrier = 0, attacker = 0;
  u8 carried_piece = no_piece, attacker_player = 0;
  u32 target_word = 0;    // the game's own; what it means is not known, so it decides nothing here
  i16 footprint[6] = {};  // x, z, width, depth, and the sight cell
  i32 squad = 0;
  u32 exposed_until = 0;
  f32 build_remaining = 0;
  u8 death_cause = 0, health_percent = 0, health_percent_before = 0;
  u16 work_flags = 0;
  u8 sight_level = 0, short_timer = 0;
  u16 activation = 0;
  u32 flags = 0;
};

std::string type_name(const UnitRecord& r) { return {r.type, strnlen(r.type, sizeof r.type)}; }

// The order of the fields here is the layout in the bank. Writer and reader each pass their own
// `value`, so a field that is moved, added or resized changes both at once and makes older records
// unreadable.
template <class Visitor>
void visit(UnitRecord& r, Visitor&& value) {
  for (char& letter : r.type) value(letter);
  value(r.player, r.unit, r.orders, r.mobile, r.x, r.y, r.z, r.roll, r.heading, r.pitch, r.health, r.kills);
  for (UnitRecord::Weapon& w : r.weapons) {
    value(w.target_unit, w.target_z, w.aim_ready, w.id, w.muzzle_offset, w.reload_left, w.aim_heading, w.aim_pitch,
          w.stockpile, w.flags);
  }
  value(r.carrier, r.attacker, r.carried_piece, r.attacker_player, r.target_word);
  for (i16& part : r.footprint) value(part);
  value(r.squad, r.exposed_until, r.build_remaining, r.death_cause, r.health_percent, r.health_percent_before);
  value(r.work_flags, r.sight_level, r.short_timer, r.activation, r.flags);
}

// Bits 0 to 3 hold the script state, 4 to 15 the low state flags, 16 whether the unit is
// completed, and 20 to 31 the high flags, moved up from 14 to 25. A state flag of 1 << 14, for
// one, is stored as 1 << 20.
u32 pack_flags(const Unit& unit) {
  const u32 flags = unit.state_flags;
  return (unit.activation_extra & saved_script_state) | (flags & low_flags) << 4 |
         (flags & unit_state::completed ? 1u << 16 : 0) | (flags & high_flags) << 6;
}
// Gives back the state flags alone; `copy_values` takes bits 0 to 3 from the packed word itself.
u32 unpack_flags(u32 packed) {
  return (packed >> 4 & low_flags) | (packed >> 16 & 1 ? unit_state::completed : 0) | (packed >> 6 & high_flags);
}

// 0 stands for no unit, whether the index is out of range or the unit is no longer in play, so a
// link to a unit that is gone is not saved.
u16 live_unit(const World& world, u32 index) {
  return index < world.unit_count && (world.units[index].state_flags & unit_state::in_play) ? static_cast<u16>(index)
                                                                                            : u16{0};
}

UnitRecord record_of(const World& world, const Unit& unit) {
  UnitRecord r;
  if (unit.type_index < world.unit_def_count) {
    std::string_view{world.unit_defs[unit.type_index].unit_name}.copy(r.type, sizeof r.type - 1);
  }
  r.player = unit.player_id, r.unit = unit.index;
  r.x = unit.x, r.y = unit.y, r.z = unit.z;
  r.roll = unit.roll, r.heading = unit.heading, r.pitch = unit.pitch;
  r.health = unit.health, r.kills = unit.kill_count;
  for (u32 i = 0; i < std::size(r.weapons); ++i) {
    const UnitWeapon& from = unit.weapons[i];
    // `weapon_type` is one more than the index of its definition: type 5 is found at index 4.
    const u32 id = from.weapon_type - 1 < weapon_type_count ? world.weapon_defs[from.weapon_type - 1].weapon_id : 0;
    r.weapons[i] = {from.target_unit,   from.target_z,
                    from.aim_ready,     id,
                    from.muzzle_offset, from.reload_left,
                    from.aim_heading,   from.aim_pitch,
                    from.stockpile,     static_cast<u8>(from.weapon_flags & saved_weapon_flags)};
  }
  r.carrier = live_unit(world, unit.carried_by.index);
  if (r.carrier) r.carried_piece = static_cast<u8>(unit.carried_piece);
  r.attacker = live_unit(world, unit.last_attacker.index);
  r.attacker_player = unit.last_attacker_player;
  const i16 footprint[] = {unit.footprint_x,     unit.footprint_z, unit.footprint_width,
                           unit.footprint_depth, unit.mark_x,      unit.mark_z};
  std::ranges::copy(footprint, r.footprint);
  r.squad = unit.squad, r.exposed_until = unit.exposed_until, r.build_remaining = unit.build_remaining;
  r.health_percent = unit.health_percent, r.health_percent_before = unit.health_percent_before;
  r.short_timer = unit.short_timer;
  r.work_flags = unit.work_flags, r.sight_level = unit.event_byte, r.death_cause = unit.death_cause;
  r.activation = unit.activation, r.flags = pack_flags(unit);
  return r;
}

// --- Writing ---

bool write_script(const Match& match, u16 unit, Bank& bank, const std::string& name) {
  // A unit without a script has nothing to save and counts as a success. False is for a state that
  // cannot be exported, encoded or put into the bank.
  const auto* instance = match.instance(unit);
  if (!instance || !instance->script) return true;
  const auto exported = instance->script->vm.export_state(instance->script->program->identity);
  if (!exported.state) return false;
  const std::vector<u8> bytes = sim::script_state::encode(*exported.state);
  return !bytes.empty() && bank_put_blob(bank, name, bytes);
}

// Passes through the untyped pointer of `visit_saved_orders` and numbers the orders from 0 as they
// come, so that `count` ends as the number of orders for the record.
struct OrderWriter {
  const World& world;
  Bank& bank;
  u16 unit;
  u32 count = 0;
  static void write(void* writer, const SavedOrder* order, const SavedGoal* goal) {
    auto& self = *static_cast<OrderWriter*>(writer);
    save_write_order(self.world, self.bank, order_blob(self.unit, self.count++), *order, *goal);
  }
};

// `read_economy` has its own list of these six values, which must keep the same order.
template <class Block>
void add_resource(RuntimeBytesWriter& out, const Block& b) {
  out.add(b.produced, b.requested, b.granted, b.unpaid, b.last_produced, b.last_requested);
}

// --- Reading ---

bool holds_units(Bank& bank) {
  // Selecting the account is more than a test: what follows reads `bank.account()`, so this has to
  // come first. A missing version reads as 0 and gives false.
  return bank_select_account(bank, "Units") && bank_get_int(bank, "Version", 0) == units_version;
}

// Calls `act` with each record and its place among them.
template <class Act>
void each_record(const Bank& bank, Act act) {
  const i32 count = bank_get_int(bank, "Number of Units", 0);
  for (const BankBlob& blob : bank.account()->blobs) {
    // Records are the unnamed blobs numbered from 0 to one less than the saved count. Other blobs
    // are passed over, as is a record of unit 0, which stands for no unit.
    if (blob.named || blob.number < 0 || blob.number >= count || blob.bytes.size() != unit_record_bytes) continue;
    RuntimeBytesReader in{blob.bytes, unit_cut_short};
    UnitRecord record;
    visit(record, [&](auto&... values) { in.read(values...); });
    if (record.unit) act(record, static_cast<u32>(blob.number));
  }
}

class UnitReader {
 public:
  UnitReader(Match& match, Bank& bank, const UnitContinuity& continuity)
      : match_(match), world_(match.world), bank_(bank), continuity_(continuity) {
    each_record(bank, [&](const UnitRecord& record, u32 place) {
      // The unit number serves as an index later, so one beyond the slots of this world is left
      // out. Of two records for the same unit the first in the bank stays.
      if (record.unit < world_.unit_count) records_.try_emplace(record.unit, place, record);
    });
  }

  // All of them stand before the first one hears of others, for whom it carries, hunts or guards.
  u32 read() {
    // The condition does the work: `place` creates the unit, and a record whose unit could not be
    // made is taken out. From then on `records_` holds just the units that came back, which
    // `known` relies on.
    std::erase_if(records_, [&](const auto& saved) { return !place(saved.second.second); });
    for (const auto& [unit, saved] : records_) complete(saved.second, saved.first);
    for (const auto& [unit, script] : continuity_.scripts) {  // whose unit did not come back
      if (!records_.contains(unit)) ++failures_;
    }
    return failures_;
  }

 private:
  bool place(const UnitRecord& record) {
    if (!create(record)) {
      ++failures_;
      return false;
    }
    Unit& unit = world_.units[record.unit];
    copy_values(record, unit);
    // Taken from the saved build state, since `create` asks for a finished unit in either case.
    match_.spawn->runtime(unit).finish_reported = unit.build_remaining == 0;
    move_sight(record, unit);
    return true;
  }

  // The order counts. Weapons come after orders and script, so the saved values replace whatever
  // those steps left in the same fields. Callbacks come after the script, because they are put
  // into the machine whose state was just imported.
  void complete(const UnitRecord& record, u32 place) {
    Unit& unit = world_.units[record.unit];
    link(record, unit);
    read_economy(unit);
    if (record.mobile) read_mobility(unit.index);
    read_orders(unit.index, record.orders);
    read_script(unit.index, place);
    copy_weapons(record, unit);
    read_callbacks(unit.index);
    // Creation came before `activation_extra` was restored, so the footprint of a yard saved as
    // open is refreshed now.
    if (unit.activation_extra & yard_open) refresh_restored_footprint(match_, unit);
    // The carrier was in play when saved but could not be created here, so its passenger has to
    // stand somewhere itself.
    if (record.carrier && !known(record.carrier)) land(unit);
  }

  // Where its carrier was, or beside others who were on board, too. From the open sea that may be a long way.
  void land(Unit& unit) {
    set_down(match_, unit.index);
    const i32 whole_map =
        static_cast<i32>(std::max(match_.land->spatial_world.width, match_.land->spatial_world.height));
    std::optional<FixedVec3> free;
    // The search widens from 12 to 24, 48 and so on, while the reach is below twice the longer
    // side of the map; with a side of 256 the last try is 384. If nothing is free, the unit keeps
    // its place.
    for (i32 reach = 12; !free && reach < 2 * whole_map; reach *= 2)
      free = place_to_set_down(match_, unit, unit.place(), reach);
    FixedVec3 place = free.value_or(unit.place());
    // The terrain height is shifted into 16.16 fixed point: 50 becomes 50 x 65536 = 3276800.
    place.y = match_.sample_terrain_height(place.x, place.z) << 16;
    stand_at(match_, match_.slots[unit.index], place, unit_state::on_ground);
    match_.fit_spawn_height(match_.slots[unit.index]);  // ships float
  }

  // 0 for a unit that did not come back.
  u16 known(u16 unit) const { return records_.contains(unit) ? unit : u16{0}; }

  bool create(const UnitRecord& record) {
    sim::unit_spawn::Request request;
    request.player = record.player;
    request.type = save_find_type(world_, type_name(record));
    request.place = {record.x, record.y, record.z};
    // Asked for as finished even if it was still being built; `copy_values` then puts in the saved
    // `build_remaining` and flags.
    request.finished = 1;
    request.life_stage = unpack_flags(record.flags) & unit_state::layer_mask;
    // The unit gets its old number back, because orders, passengers and victims in other records
    // refer to it by that number.
    request.slot = record.unit;
    request.quarter_turns = build_facing_of_heading(match_, request.type, record.heading);
    return request.type && match_.create(request);
  }

  static void copy_values(const UnitRecord& r, Unit& unit) {
    // Creation was given `x` and `z` as well, but the height is set again, so that the saved one
    // holds whatever creation made of it.
    unit.y = r.y;
    unit.roll = r.roll, unit.heading = r.heading, unit.pitch = r.pitch;
    unit.health = r.health, unit.kill_count = r.kills;
    unit.last_attacker_player = r.attacker_player;
    // The footprint is not taken over: the unit holds its plots already, as its type and its place give them.
    unit.exposed_until = r.exposed_until, unit.build_remaining = r.build_remaining;
    unit.health_percent = r.health_percent, unit.health_percent_before = r.health_percent_before;
    unit.short_timer = r.short_timer, unit.work_flags = r.work_flags;
    unit.death_cause = r.death_cause;
    unit.activation = static_cast<u8>(r.activation);
    unit.activation_extra = static_cast<u8>(r.flags & saved_script_state);
    constexpr u32 saved = low_flags | unit_state::completed | high_flags;
    // Flags outside the saved ones stay as creation set them. The saved ones are replaced, so a
    // flag that creation set and the save lacks is cleared.
    unit.state_flags = (unit.state_flags & ~saved) | unpack_flags(r.flags);
  }

  // A new unit sees from where it stands; the saved one saw from where it last looked, and takes that back later.
  void move_sight(const UnitRecord& record, Unit& unit) {
    namespace sight = sim::visibility_state;
    const sight::SightContext context = sight_context(match_);
    const bool counted = context.flags & sight_flag::line_of_sight;
    const UnitDef& def = world_.unit_defs[unit.type_index];
    const Player& owner = world_.players[unit.player_id];
    // The order matters: clearing gets the unit with the marks of its creation, restoring gets it
    // with the saved ones. Without line of sight the fields are set and nothing is counted.
    if (counted) sight::clear_unit_sight(unit, def, owner, context);
    unit.mark_x = record.footprint[4], unit.mark_z = record.footprint[5], unit.event_byte = record.sight_level;
    if (counted) sight::restore_unit_sight(unit, def, owner, context);
  }

  void link(const UnitRecord& record, Unit& unit) {
    if (const u16 carrier = known(record.carrier)) {
      // Reached only if the carrier came back; otherwise `complete` sets the unit down. A piece of
      // 255, `no_piece`, turns into -1 as an i8.
      set_carry_link(match_, unit.index, carrier, static_cast<i8>(record.carried_piece),
                     static_cast<u8>(unpack_flags(record.flags) & unit_state::layer_mask));
    }
    unit.last_attacker = UnitRef{known(record.attacker)};
    set_unit_squad(match_, unit.index, record.squad);
  }

  void copy_weapons(const UnitRecord& record, Unit& unit) {
    for (u32 i = 0; i < std::size(record.weapons); ++i) {
      const UnitRecord::Weapon& from = record.weapons[i];
      UnitWeapon& to = unit.weapons[i];
      to.target_unit = from.target_unit, to.target_z = from.target_z;
      to.aim_ready = from.aim_ready, to.muzzle_offset = from.muzzle_offset, to.reload_left = from.reload_left;
      to.aim_heading = from.aim_heading, to.aim_pitch = from.aim_pitch, to.stockpile = from.stockpile;
      // The lower five bits come from the save and the upper three from the new unit: 0xA3 with a
      // saved 0x0C gives 0xAC. The slots in `arms` hold flags and muzzle offset a second time, so
      // both are copied there too.
      to.weapon_flags = static_cast<u8>((to.weapon_flags & ~saved_weapon_flags) | (from.flags & saved_weapon_flags));
      match_.arms->unit_weapons[unit.index].slots[i].flags = to.weapon_flags;
      match_.arms->unit_weapons[unit.index].slots[i].muzzle_offset = to.muzzle_offset;
    }
  }

  void read_economy(Unit& unit) {
    const auto bytes = bank_find_blob(bank_, unit_blob(unit.index, "acc"));
    // Two blocks of six floats are 48 bytes. With fewer, the unit keeps the economy of its
    // creation.
    if (!bytes || bytes->size() < 2 * 6 * sizeof(f32)) {
      ++failures_;
      return;
    }
    RuntimeBytesReader in{*bytes, unit_cut_short};
    for (ResourceBlock* b : {&unit.economy.energy, &unit.economy.metal}) {
      in.read(b->produced, b->requested, b->granted, b->unpaid, b->last_produced, b->last_requested);
    }
  }

  void read_mobility(u16 unit) {
    const auto bytes = bank_find_blob(bank_, unit_blob(unit, "mob"));
    auto& runtime = match_.movement->ground_runtimes[unit];
    // The size is tested before `first`, which must not be asked for more bytes than there are.
    // The runtime can be missing when the new unit, unlike the saved one, has no ground movement.
    if (!runtime || !bytes || bytes->size() < sim::ground_orders::mobility_bytes) {
      ++failures_;
      return;
    }
    runtime->load_mobility(bytes->first<sim::ground_orders::mobility_bytes>());
  }

  // Those that every new unit begins with.
  void drop_orders(u16 unit) {
    auto& queue = match_.unit_views[unit].queue;
    for (auto** head : {&queue.primary, &queue.secondary}) {
      // The head moves on before the order is freed, as `next` could not be read afterwards.
      while (auto* order = *head) {
        *head = order->next;
        free_order(match_, *order);
      }
    }
  }

  void read_orders(u16 unit, u32 count) {
    drop_orders(unit);
    // Taken once the queues are empty, so that no tail belongs to an order that was just freed.
    auto tails = saved_order_tails(match_, unit);
    // Each order has a blob of its own, so the number of blobs bounds the loop, whatever count the
    // record claims.
    count = std::min(count, static_cast<u32>(bank_.account()->blobs.size()));
    for (u32 i = 0; i < count; ++i) {
      auto saved = save_read_order(world_, bank_, order_blob(unit, i), unit);
      if (!saved) {
        ++failures_;
        continue;
      }
      auto& [order, goal] = *saved;
      // Units that did not come back become 0, so that no order refers to an empty slot or to
      // another unit that takes it later.
      order.target = known(order.target);
      goal.air_target.owner = known(goal.air_target.owner);
      goal.air_target.target = known(goal.air_target.target);
      goal.air_seek.owner = known(goal.air_seek.owner);
      auto& restored = restore_saved_order(match_, unit, order, goal, tails);
      // `i` is the place in the save and also goes up past an order that could not be read: if
      // order 1 is lost, order 2 still finds its own tick.
      const auto tick = continuity_.issue_ticks.find({unit, i});
      if (tick != continuity_.issue_ticks.end()) restored.issue_tick = tick->second;
    }
    install_head_goal(match_, unit);
    const auto way = continuity_.navigation.find(unit);
    auto& runtime = match_.movement->ground_runtimes[unit];
    if (way == continuity_.navigation.end() || !runtime || runtime->mirrored) return;
    // The navigation is copied as a whole, with a goal pointer that is not the one of this match.
    // The pointer that `install_head_goal` left is therefore kept and put back.
    sim::ground_orders::Goal* goal = runtime->navigation.goal;
    runtime->navigation = way->second;
    runtime->navigation.goal = goal;
  }

  void read_script(u16 unit, u32 place) {
    auto* instance = match_.instance(unit);
    if (!instance || !instance->script) return;
    const auto& program = *instance->script->program;
    const auto bytes = bank_find_blob(bank_, script_blob(place));
    const auto decoded =
        bytes ? sim::script_state::decode(*bytes, program.identity, program.static_count, program.pieces.size())
              : sim::script_state::DecodeResult{};
    // `import_state` gives something that counts as false when it succeeds, hence the negation. A
    // missing blob, a failed decoding and a refused import all go on to the lines below.
    if (decoded.state && !instance->script->vm.import_state(*decoded.state)) return;
    ++failures_;
    // It was saved with another script. A works whose doors were opening would wait for them for ever.
    if (world_.units[unit].activation & activation_bit::active) instance->script->call_no_arguments("Activate", false);
  }

  void read_callbacks(u16 unit) {
    const auto saved = continuity_.scripts.find(unit);
    if (saved == continuity_.scripts.end()) return;
    auto* instance = match_.instance(unit);
    // Clocks and contexts fit just the program they were saved from, so with another identity
    // neither is restored and one failure is counted.
    if (!instance || !instance->script || instance->script->program->identity != saved->second.script) {
      ++failures_;
      return;
    }
    auto& vm = instance->script->vm;
    if (!vm.restore_clock_state(saved->second.clocks)) ++failures_;
    for (u32 context = 0; context < saved->second.weapons.size(); ++context) {
      const u32 tag = saved->second.weapons[context];
      if (!tag) continue;
      // A tag is the weapon's index plus 1, so tag 1 is weapon 0. The callback keeps a reference
      // into `world_.units`, which must stay where it is in memory while the script may still
      // answer.
      UnitWeapon& weapon = world_.units[unit].weapons[tag - 1];
      const auto finished = [&weapon](i32 result) { sim::weapon_execution::record_aim_result(weapon, result); };
      if (!vm.restore_return_callback(context, tag, finished)) ++failures_;
    }
  }

  Match& match_;
  World& world_;
  Bank& bank_;
  const UnitContinuity& continuity_;
  std::map<u16, std::pair<u32, UnitRecord>> records_;  // by unit, with the place in the bank
  u32 failures_ = 0;
};

}  // namespace

u32 save_write_units(const Match& match, Bank& bank) {
  const World& world = match.world;
  bank_open_account(bank, "Units");
  u32 place = 0, failures = 0;
  // Slot 0 stands for no unit. `place` goes up only for units that are written: units 1, 4 and 9
  // get the places 0, 1 and 2, and their scripts the same numbers.
  for (u32 index = 1; index < world.unit_count; ++index) {
    const Unit& unit = world.units[index];
    if (!unit.type_index || !(unit.state_flags & unit_state::in_play)) continue;
    if (!write_script(match, unit.index, bank, script_blob(place))) ++failures;
    OrderWriter orders{world, bank, unit.index};
    // Runs before the record is written, since the record holds the number of orders.
    visit_saved_orders(match, unit.index, OrderWriter::write, &orders);

    UnitRecord record = record_of(world, unit);
    record.orders = orders.count;
    if (const auto& runtime = match.movement->ground_runtimes[index]) {
      bank_put_blob(bank, unit_blob(unit.index, "mob"), runtime->save_mobility());
      record.mobile = 1;
    }
    RuntimeBytesWriter economy;
    add_resource(economy, unit.economy.energy);
    add_resource(economy, unit.economy.metal);
    bank_put_blob(bank, unit_blob(unit.index, "acc"), economy.bytes);
    RuntimeBytesWriter out;
    visit(record, [&](const auto&... values) { (out.add(values), ...); });
    bank_put_blob(bank, static_cast<i32>(place++), out.bytes);
  }
  // Without units no version is written either, so in a new account `holds_units` answers false.
  if (!place) return failures;
  bank_set_int(bank, "Number of Units", static_cast<i32>(place));
  bank_set_int(bank, "Version", units_version);
  return failures;
}

std::set<std::string> save_unit_types_in_use(Bank& bank) {
  std::set<std::string> types;
  if (!holds_units(bank)) return types;
  each_record(bank, [&](const UnitRecord& record, u32) { types.insert(type_name(record)); });
  // What is to be built stands in text fields of the same account; the name of a field tells
  // whether its text is a type.
  for (const BankField& field : bank.account()->fields) {
    const std::string* type = std::get_if<std::string>(&field.value);
    if (type && save_order_field_names_type(field.name)) types.insert(*type);
  }
  return types;
}

void save_check_units(Bank& bank) {
  if (!holds_units(bank)) return;
  std::set<u16> units;
  // Summed over all units in 64 bits, so that large counts cannot wrap round to a small total.
  u64 orders = 0;
  each_record(bank, [&](const UnitRecord& record, u32) {
    const auto need = [&](bool holds) {
      if (!holds) throw std::runtime_error("the saved unit " + std::to_string(record.unit) + " is invalid");
    };
    // Further out on that side, the plots under it could not be counted.
    constexpr i32 furthest = -32'000 * 65536;
    // A unit number that comes twice is refused here, while `UnitReader` would keep the first.
    need(record.player < player_count && units.insert(record.unit).second);
    // The limit is -2097152000, which still fits into an i32.
    need(std::min(record.x, record.z) >= furthest);
    need(std::isfinite(record.build_remaining));
    orders += record.orders;
    // Tested before the loop, so that a record with a huge count is refused and not walked
    // through.
    need(orders <= bank.account()->blobs.size());
    for (u32 i = 0; i < record.orders; ++i) need(save_order_is_sound(bank, order_blob(record.unit, i)));
  });
}

u32 save_read_units(Match& match, Bank& bank, const UnitContinuity& continuity) {
  // A bank without units is no failure. Otherwise this call has also selected the account that the
  // reader works on.
  if (!holds_units(bank)) return 0;
  return UnitReader{match, bank, continuity}.read();
}

}  // namespace zq::data::persist
