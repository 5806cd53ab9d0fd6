/*
 * Keeps one constant table of the kinds of order a unit can have, with their names, labels, flags
 * and buttons, and answers lookups by kind, by name and by command. The name list, packed flags,
 * button list and name index are computed from that table at compile time, so an edited row
 * reaches them without a second edit. A kind's value is its position in the table. Lookups that
 * find nothing answer with `none` instead of failing. Nothing here changes at run time, so calls
 * need no order and the spans handed out stay valid.
 */
#include "data/mission-types.h"

#include <algorithm>
#include <array>

#include "base/ascii.h"
#include "data/legacy-defs.h"

namespace zq::data::mission_types {
namespace {

using Command = sim::gameplay_input::OrderCommand;
using Cursor = sim::gameplay_input::OrderCursor;

// The braces after the labels hold queue, order, class and mission flags, in that order. The kind
// after them, where given, is the flying counterpart, as `vtol_move` for `move_ground`; rows with
// a button but no counterpart write `none` there to reach the next field. `standby` is written
// with its scope because the kind and the class flag share that name.
constexpr auto rows = [] {
  using namespace queue_flag;
  using namespace order_flag;
  using namespace class_flag;
  // A mission flag, the fourth value of a row's flags. Only `self_repair` and `standby_mine` carry
  // it.
  constexpr u8 not_in_older_games = 1;
  // The array takes its size from the rows written, so a forgotten row shows up as a wrong size in
  // the check below. With a stated size, the gap would be filled with an empty row at the end.
  return std::to_array<OrderKind>({
      {none, 0, "", "Ready"},
      {activate, 0, "Activate", "Activate", {goes_first | keeps_queue, 0, keeps_weapon_targets}},
      {air_strike, 11, "AirStrike", {"Airstrike", "Attack"}, {0, has_target | has_point}},
      {air_to_air, 10, "AirToAir", {"Engaging target", "Attack"}, {0, has_target}},
      {air_to_ground, 8, "AirToGround", {"Engaging target", "Attack"}, {0, has_target}},
      {air_to_ground_hover, 9, "AirToGroundHover", {"Engaging target", "Attack"}, {0, has_target}},
      {attack_chase,
       4,
       "Attack_Chase",
       {"Attacking", "Attack"},
       {attacks, has_target},
       none,
       {Command::attack, Cursor::attack, unit_ability_attack, "ATTACK", "attack", "immediateorders"},
       {"ATTACK", "Attack: click an enemy", "ATTACK: tap to arm it, then tap the unit or ground to fire at.",
        "ATTACK: the selection attacks the unit or ground at the held point."}},
      {attack_kamikaze, 6, "Attack_Kamikaze", {"Attacking", "Attack"}, {0, has_target | has_point}},
      {attack_no_move, 5, "Attack_NoMove", {"Attacking", "Attack"}, {attacks, has_target}},
      {attack_special,
       12,
       "AttackSpecial",
       {"Annihilating", "D-Gun"},
       {attacks, has_target | has_point},
       none,
       {Command::blast, Cursor::attack, unit_ability_special_attack, "BLAST", "attack_special", "immediateorders"},
       {"D-GUN", "D-Gun: click an enemy", "D-GUN: tap to arm it, then tap where the commander fires it.",
        "D-GUN: the commander fires the D-gun at the held point."}},
      {attack_unit_type, 0, "AttackUType", "Attacking", {survives_replacing}},
      {be_carried, 0, "BeCarried", "Being transported", {survives_replacing | goes_first}},
      {building_build, 0, "BuildingBuild", "Nanolathing", {survives_replacing | builds, build, builder}},
      {build_weapon, 0, "BuildWeapon", "Nanolathing", {keeps_queue, build, secondary | builds_weapon}},
      {capture,
       36,
       "Capture",
       "Capturing",
       {0, has_target},
       none,
       {Command::capture, Cursor::capture, unit_ability_capture, "CAPTURE", "capture", "specialorders"},
       {"CAPTURE", "Capture: click an enemy", "CAPTURE: tap to arm it, then tap the unit to capture.",
        "CAPTURE: the selection captures the unit at the held point."}},
      {cloak_off, 0, "Cloak_Off", "Decloaking", {goes_first | keeps_queue, 0, keeps_weapon_targets}},
      {cloak_on, 0, "Cloak_On", "Cloaking", {goes_first | keeps_queue, 0, keeps_weapon_targets}},
      {deactivate, 0, "Deactivate", "Deactivate", {goes_first | keeps_queue, 0, keeps_weapon_targets}},
      {follow_ground,
       18,
       "Follow_Ground",
       {"Guarding", "Guard"},
       {0, has_target},
       vtol_follow,
       {Command::defend, Cursor::defend, unit_ability_guard, "DEFEND", "guard", "immediateorders"},
       {"GUARD", "Guard: click a unit", "GUARD: tap to arm it, then tap the unit to guard.",
        "GUARD: the selection guards the unit at the held point."}},
      {get_built, 0, "GetBuilt", "Under construction", {survives_replacing | goes_first, has_target}},
      {ground_pickup,
       16,
       "Ground_Pickup",
       {"Loading", "Load"},
       {0, has_target},
       vtol_pickup,
       {Command::load, Cursor::load, unit_ability_load, "LOAD", "load", "immediateorders"},
       {"LOAD", "Load: click a unit", "LOAD: tap to arm it, then tap the unit to load.",
        "LOAD: the transport loads the unit at the held point."}},
      {ground_unload,
       13,
       "Ground_Unload",
       {"Unloading", "Unload"},
       {0, has_point},
       vtol_unload,
       {Command::unload, Cursor::unload, unit_ability_load, "UNLOAD", "unload", "specialorders"},
       {"UNLOAD", "Unload: click the battlefield", "UNLOAD: tap to arm it, then tap where the transport unloads.",
        "UNLOAD: the transport unloads at the held point."}},
      {guard_no_move, 0, "Guard_NoMove", "Ready", {goes_first}},
      {help_build, 22, "HelpBuild", {"Nanolathing", "Assist"}, {builds, has_target, builder}, vtol_help_build},
      {make_selectable, 0, "MakeSelectable", "Unit is available", {survives_replacing}},
      {mobile_build, 37, "MobileBuild", "Nanolathing", {builds, build | has_point, builder}, vtol_mobile_build},
      {move_ground,
       1,
       "Move_Ground",
       {"Moving", "Move"},
       {moves, has_point},
       vtol_move,
       {Command::move, Cursor::move, unit_ability_move, "MOVE", "move", "immediateorders"},
       {"MOVE", "Move: click the battlefield", "MOVE: tap to arm it, then tap where the selection goes.",
        "MOVE: the selection moves to the held point."}},
      {paralyze, 0, "Paralyze", "Paralyzed", {survives_replacing | goes_first}},
      {park, 0, "Park", "Parking"},
      {patrol,
       24,
       "Patrol",
       "Patrolling",
       {moves | patrols, has_point},
       vtol_patrol,
       {Command::patrol, Cursor::patrol, unit_ability_patrol, "PATROL", "patrol", "immediateorders"},
       {"PATROL", "Patrol: click the battlefield", "PATROL: tap to arm it, then tap the points to patrol between.",
        "PATROL: the selection patrols to the held point."}},
      {queued_move, 3, "QMove", {"Ready with orders", "Move"}, {0, has_point}},
      {queued_patrol, 28, "QPatrol", {"Ready with orders", "Patrol"}, {0, has_point}},
      {reclaim,
       31,
       "Reclaim",
       "Reclaiming",
       {0, feature, builder},
       vtol_reclaim,
       {Command::reclaim, Cursor::reclamate, unit_ability_reclaim, "RECLAIM", "reclaim", "specialorders"},
       {"RECLAIM", "Reclaim: click a unit", "RECLAIM: tap to arm it, then tap the wreck or unit to reclaim.",
        "RECLAIM: the selection reclaims the wreck or unit at the held point."}},
      {reclaim_unit, 33, "ReclaimUnit", {"Reclaiming", "Reclaim"}, {0, has_target, builder}, vtol_reclaim_unit},
      {repair_patrol,
       26,
       "RepairPatrol",
       {"Repair patrol", "Patrol"},
       {moves | patrols, has_point},
       vtol_repair_patrol},
      {repair_unit,
       20,
       "RepairUnit",
       {"Repairing", "Repair"},
       {0, has_target, builder},
       vtol_repair_unit,
       {Command::repair, Cursor::repair, unit_ability_repair, "REPAIR", "repair", "specialorders"},
       {"REPAIR", "Repair: click a damaged unit", "REPAIR: tap to arm it, then tap the unit to repair or help build.",
        "REPAIR: the selection repairs or helps build the unit at the held point."}},
      {repair_unit_no_move, 0, "RepairUnitNoMove", "Repairing", {0, has_target}},
      {resurrect, 35, "Resurrect", "Resurrecting", {0, has_target}},
      {self_destruct, 0, "SelfDestruct", "SELF DESTRUCT ENGAGED", {keeps_queue, 0, secondary}},
      {self_destruct_fg, 0, "SelfDestructFG", "SELF DESTRUCT ENGAGED"},
      {self_repair, 0, "SelfRepair", "Repairing", {survives_replacing, has_target, 0, not_in_older_games}},
      {Kind::standby, 0, "Standby", "Standby", {0, 0, class_flag::standby}},
      {standby_mine, 0, "Standby_Mine", "Standby", {0, 0, class_flag::standby, not_in_older_games}},
      {standing_fire_order,
       0,
       "Standing_FireOrder",
       "Acknowledged",
       {goes_first | keeps_queue, 0, keeps_weapon_targets}},
      {standing_move_order,
       0,
       "Standing_MoveOrder",
       "Acknowledged",
       {goes_first | keeps_queue, 0, keeps_weapon_targets}},
      {stop,
       29,
       "Stop",
       "Stopping",
       {},
       none,
       {Command::stop, Cursor::normal, unit_ability_stop, "STOP", "stop", "immediateorders"},
       {"STOP", "Stop", "STOP: the selection stops at once.", "STOP: the selection stops at once."}},
      {suppress, 7, "Suppress", {"Suppressing fire", "Attack ground"}, {patrols, has_point}},
      {teleport,
       30,
       "Teleport",
       "Teleporting",
       {0, has_target | has_point},
       none,
       {Command::teleport, Cursor::teleport}},
      {vtol_evade, 0, "VTOL_Evade", "Evading", {0, has_target}},
      {vtol_follow, 19, "VTOL_Follow", {"Guarding", "Guard"}, {0, has_target}},
      {vtol_get_repaired, 0, "VTOL_GetRepaired", "Under repair", {0, has_target}},
      {vtol_help_build, 23, "VTOL_HelpBuild", {"Nanolathing", "Assist"}, {builds, has_target, builder}},
      {vtol_land_if_can, 0, "VTOL_LandIfCan", "Seeking to land", {0, has_point}},
      {vtol_landing, 15, "VTOL_Landing", {"Landing", "Land"}, {0, has_target | has_point}},
      {vtol_mobile_build, 38, "VTOL_MobileBuild", "Nanolathing", {builds, build | has_point, builder}},
      {vtol_move, 2, "VTOL_Move", {"Moving", "Move"}, {moves, has_point}},
      {vtol_patrol, 25, "VTOL_Patrol", {"Patrolling", "Patrol"}, {moves | patrols, has_point}},
      {vtol_pickup, 17, "VTOL_Pickup", {"Loading", "Load"}, {0, has_target}},
      {vtol_reclaim, 32, "VTOL_Reclaim", {"Reclaiming", "Reclaim"}, {0, feature, builder}},
      {vtol_reclaim_unit, 34, "VTOL_ReclaimUnit", {"Reclaiming", "Reclaim"}, {0, has_target, builder}},
      {vtol_repair_patrol, 27, "VTOL_RepairPatrol", {"Repair patrol", "Patrol"}, {moves | patrols, has_point}},
      {vtol_repair_unit, 21, "VTOL_RepairUnit", {"Repairing", "Repair"}, {0, has_target, builder}},
      {vtol_seek_attack, 0, "VTOL_SeekAttack", "Seeking to attack", {0, has_target | has_point}},
      {vtol_seek_guard, 0, "VTOL_SeekGuard", "Seeking to guard", {0, has_target | has_point}},
      {vtol_standby, 0, "VTOL_Standby", "Standby", {0, 0, class_flag::standby}},
      {vtol_unload, 14, "VTOL_Unload", {"Unloading", "Unload"}, {0, has_point}},
      {wait, 0, "Wait", "Waiting", {survives_replacing}},
      {wait_for_attack, 0, "WaitForAttack", "Waiting for attack", {survives_replacing, has_target}},
  });
}();
// `order_kind()` uses the kind as an index, so a row out of place would answer for another kind. A
// new kind needs its row at the same position as in `Kind`.
static_assert(rows.size() == mission_type_count && std::ranges::is_sorted(rows, {}, &OrderKind::kind),
              "rows stand in the order of `Kind`");
// Number 0 is shared by the kinds without a number and is left out of this check. The others must
// run from 1 without gaps or repeats.
static_assert(
    [] {
      // The highest number is 38, of `vtol_mobile_build`. If `mobile_build` lost its 37, the count
      // for 37 would be 0 and the build would stop; if another row took 37 as well, the count
      // would be 2, with the same result.
      const auto highest = std::ranges::max(rows, {}, &OrderKind::number).number;
      for (u8 number = 1; number <= highest; ++number)
        if (std::ranges::count(rows, number, &OrderKind::number) != 1) return false;
      return true;
    }(),
    "each number belongs to one kind");

// Copied out of the rows because callers get a span of names alone, which needs them side by side.
// The order stays that of the kinds, so a kind indexes this array too.
constexpr auto names = [] {
  std::array<std::string_view, mission_type_count> all;
  std::ranges::transform(rows, all.begin(), &OrderKind::name);
  return all;
}();

constexpr auto kind_flags = [] {
  std::array<u32, mission_type_count> all{};
  std::ranges::transform(rows, all.begin(), [](const OrderKind& row) {
    const auto [queue, order, kind_class, mission] = row.bits;
    // Queue flags take bits 0 to 7, order flags 8 to 15, class flags 16 to 23 and mission flags 24
    // to 31. A flag above 8 bits would run into its neighbour. `not_in_older_games`, 1 in the row,
    // becomes 0x01000000 here.
    return static_cast<u32>(queue | order << 8 | kind_class << 16 | mission << 24);
  });
  return all;
}();

// In the order of their commands. UNLOAD stands before LOAD, which its name contains.
constexpr auto buttons = [] {
  // A command alone makes no button: `teleport` has a command and a cursor but no button name, so
  // it is left out here, though `order_kind_of()` still finds it.
  constexpr auto has_button = [](const OrderKind& row) { return !row.button.name.empty(); };
  // The rows are gone through twice: once to count the buttons for the array's size, once to copy
  // them. Both must use the same test, or the copies would not fit the array exactly.
  std::array<OrderButton, std::ranges::count_if(rows, has_button)> all;
  auto* next = all.begin();
  for (const OrderKind& row : rows) {
    if (has_button(row)) *next++ = row.button;
  }
  // The rows bring LOAD first, since `ground_pickup` precedes `ground_unload`. Sorting by command
  // is what turns the two around.
  std::ranges::sort(all, {}, &OrderButton::command);
  return all;
}();

// Orders names without regard to case; a name that begins another comes first, as "Reclaim" before
// "ReclaimUnit". The sort and the search below must both use it, or the binary search would miss
// names.
constexpr bool before(std::string_view a, std::string_view b) {
  return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(),
                                      [](char x, char y) { return base::lower(x) < base::lower(y); });
}

constexpr auto kinds_by_name = [] {
  // Left without initial values, which a constant expression allows from C++20 on as long as no
  // element is read before it is written. The transform fills them all.
  std::array<Kind, mission_type_count> all;
  std::ranges::transform(rows, all.begin(), &OrderKind::kind);
  // Only the kinds move; their names are looked up for each comparison. The empty name of `none`
  // is less than the others and so comes first.
  std::ranges::sort(all, before, [](Kind kind) { return names[kind]; });
  return all;
}();

}  // namespace

std::span<const OrderKind, mission_type_count> order_kinds() { return rows; }
// A kind past the table, such as 255, gets the row of `none`, so callers may pass a raw byte.
const OrderKind& order_kind(u8 kind) { return rows[kind < mission_type_count ? kind : u8{none}]; }

// The commands named in the rows differ, so at most one row fits a real command. It is the ground
// kind: `Command::move` gives `move_ground`, and the caller takes `vtol_move` from that row if a
// flying unit is meant.
const OrderKind& order_kind_of(Command command) {
  const auto* const found = std::ranges::find(rows, command, [](const OrderKind& row) { return row.button.command; });
  // The zero command means no command. It is answered with `none` whichever row the search stopped
  // at, since rows without a command may match it.
  return found == rows.end() || command == Command{} ? rows[none] : *found;
}

bool needs_a_click(const OrderKind& kind) {
  using namespace order_flag;
  // Any one of the four bits is enough. `reclaim` has only `feature` and `build_weapon` only
  // `build`, so testing for a target or point would miss them; `stop` has no order flags and gives
  // false.
  return kind.bits.order & (has_target | has_point | feature | build);
}

std::span<const std::string_view, mission_type_count> registered_names() { return names; }
// Ordered by command, so a kind is no index into this span, unlike the two spans of rows and
// names.
std::span<const OrderButton> order_buttons() { return buttons; }
// The flags come unshifted, as in the row: 1 for `standby_mine`, not the 0x01000000 of the packed
// form. A kind past the table answers as `none`.
u32 mission_flags(u8 kind) { return order_kind(kind).bits.mission; }

// Not called by the engine.
std::span<const u32, mission_type_count> order_kind_flags() { return kind_flags; }

// An unknown name and an empty one both give `none`, so the caller can't tell them apart by the
// result.
u8 index_for_name(std::string_view name) {
  // Names may come from fixed-size fields padded with zero bytes; what follows the first zero is
  // dropped. Without a zero, `find` gives `npos` and the whole name is kept.
  name = name.substr(0, name.find('\0'));
  const auto* const found =
      std::ranges::lower_bound(kinds_by_name, name, before, [](Kind kind) { return names[kind]; });
  // The search gives the first name not less than the one asked for, which need not be equal.
  // "movee" stops at "Paralyze", because '_' sorts before 'e' and puts "Move_Ground" ahead of it;
  // "movee" is less than "Paralyze", so the answer is `none`. The end must be tested first, as
  // there is no kind to read there.
  return found == kinds_by_name.end() || before(name, names[*found]) ? none : *found;
}

}  // namespace zq::data::mission_types
