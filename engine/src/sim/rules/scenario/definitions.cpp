// Scenario definitions: conditions as a map's header states them.
#include <algorithm>
#include <array>
#include <charconv>
#include <iterator>
#include <span>

#include "base/ascii.h"
#include "base/enum-rows.h"
#include "base/look-up.h"
#include "base/measures.h"
#include "sim/rules/scenario/scenario.h"

namespace zq::sim::scenario {

namespace {

// Turns the conditions a map's header states into the victory and defeat lists of a `Controller`.
// `register_conditions` walks this table in order and asks the host for each entry by name;
// `read_condition` decides from the kind how the value is read, and texts go on to
// `build_from_text`. Conditions the header asks for are appended to the side their `defeat` flag
// names, and an empty side gets a default at the end. The lists are only added to, so a controller
// has to be constructed or destroyed before it is registered again. Errors come back as codes,
// which `definition_error_text` puts into words.
constexpr Descriptor descriptors[kind_count] = {
    {Kind::kill_enemy_commander, false, "KillEnemyCommander"},
    {Kind::destroy_all_units, false, "DestroyAllUnits"},
    {Kind::kill_all_mobile_units, false, "KillAllMobileUnits"},
    {Kind::build_unit_type, false, "BuildUnitType"},
    {Kind::capture_unit_type, false, "CaptureUnitType"},
    {Kind::kill_all_of_type, false, "KillAllOfType"},
    {Kind::kill_unit_type, false, "KillUnitType"},
    {Kind::move_unit_to_radius, false, "MoveUnitToRadius"},
    {Kind::unit_type_passes_x, false, "UnitTypePassesX"},
    {Kind::unit_type_passes_z, false, "UnitTypePassesZ"},
    {Kind::victory_timer_runs_out, false, "VictoryTimerRunsOut"},
    {Kind::commander_killed, true, "CommanderKilled"},
    {Kind::all_units_killed, true, "AllUnitsKilled"},
    {Kind::all_units_killed_of_type, true, "AllUnitsKilledOfType"},
    {Kind::unit_type_killed, true, "UnitTypeKilled"},
    {Kind::death_timer_runs_out, true, "DeathTimerRunsOut"},
    {Kind::any_unit_passes_x, true, "AnyUnitPassesX"},
    {Kind::any_unit_passes_z, true, "AnyUnitPassesZ"},
};
// `descriptor` finds a row by using the kind as its index, so a row out of enum order must fail
// the build.
static_assert(base::rows_in_order(descriptors, &Descriptor::kind));

// --- The language of the values ---

bool in_name(char c) { return base::is_letter(c) || base::is_digit(c) || c == '_'; }

// Decimal, octal after a 0, hexadecimal after 0x.
DefinitionError read_integer(std::string_view& text, i32& value) {
  // `from_chars` skips no blanks itself, so they go first; this allows "TANK, 5" as well as
  // "TANK,5".
  const auto begin = std::find_if_not(text.begin(), text.end(), base::is_blank);
  text.remove_prefix(static_cast<std::size_t>(begin - text.begin()));
  // The sign comes off by hand because `from_chars` takes no plus at all, and no minus for an
  // unsigned type.
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  i32 base = 10;
  if (text.starts_with("0x") || text.starts_with("0X")) {
    base = 16;
    // With no hexadecimal digit behind the prefix the parse finds nothing, and the result is
    // `missing_integer`.
    text.remove_prefix(2);
  } else if (text.starts_with('0')) {
    // The 0 stays in the text, so a lone "0" still has a digit to read. "010" gives 8, while "08"
    // gives 0 and leaves the 8 unread.
    base = 8;
  }
  u32 magnitude = 0;
  const auto [rest, error] = std::from_chars(text.data(), text.data() + text.size(), magnitude, base);
  if (error == std::errc::invalid_argument) return DefinitionError::missing_integer;
  // The negative side reaches one further: "-2147483648" passes with a limit of 2147483648,
  // "2147483648" is out of range.
  const u32 most = 2147483647u + negative;
  if (error == std::errc::result_out_of_range || magnitude > most) return DefinitionError::integer_range;
  text.remove_prefix(static_cast<std::size_t>(rest - text.data()));
  // Negating while still unsigned keeps the lowest value free of signed overflow: 2147483648
  // negates to itself and converts to -2147483648.
  value = static_cast<i32>(negative ? -magnitude : magnitude);
  return DefinitionError::none;
}

// The name of a unit, and integers behind commas. What follows them does not count.
DefinitionError read_fields(std::string_view text, std::string_view& name, std::span<i32> integers) {
  const auto end = std::find_if_not(text.begin(), text.end(), in_name);
  name = text.substr(0, static_cast<std::size_t>(end - text.begin()));
  // Digits and underscores may follow, but the first character has to be a letter; an empty name
  // fails here too.
  if (name.empty() || !base::is_letter(name.front())) return DefinitionError::needs_unit_type;
  text.remove_prefix(name.size());
  for (i32& integer : integers) {
    // Each integer needs its comma directly behind the previous field; a blank before the comma
    // gives `missing_comma`.
    if (!text.starts_with(',')) return DefinitionError::missing_comma;
    text.remove_prefix(1);
    if (const auto error = read_integer(text, integer); error != DefinitionError::none) return error;
  }
  return DefinitionError::none;
}

DefinitionError set_type(Condition& condition, std::string_view name) {
  // A name as long as the field is refused too, which keeps one byte for the ending NUL. The copy
  // writes only the name's own characters and leaves the rest of the field as it was.
  if (name.size() >= sizeof condition.unit_type) return DefinitionError::name_too_long;
  std::copy(name.begin(), name.end(), condition.unit_type);
  return DefinitionError::none;
}

// For "anytype" the condition's `unit_type` is left untouched, so the name itself is not stored.
DefinitionError set_any_type(Condition& condition, std::string_view name) {
  return base::same_letters(name, "anytype") ? DefinitionError::none : set_type(condition, name);
}

// --- Conditions ---

DefinitionError build_from_text(Condition& condition, std::string_view text) {
  std::string_view name;
  switch (condition.kind) {
    case Kind::kill_unit_type:
    // "TANK, 5" gives the name TANK and a count of 5.
    case Kind::unit_type_killed: {
      i32 count[1] = {};
      if (const auto error = read_fields(text, name, count); error != DefinitionError::none) return error;
      condition.num_left_to_kill = count[0];
      return set_type(condition, name);
    }
    case Kind::move_unit_to_radius: {
      i32 circle[3] = {};
      if (const auto error = read_fields(text, name, circle); error != DefinitionError::none) return error;
      condition.point_x = circle[0];
      // The text holds only x, z and radius, so the height is marked as still to be found. The
      // second integer therefore goes to `point_z`, not to `point_y`.
      condition.point_y = unresolved_point;
      condition.point_z = circle[1];
      // The radius is kept in 16.16 fixed point: 10 becomes 655360. Shifting as unsigned drops the
      // high bits of a large value instead of overflowing.
      condition.radius = static_cast<i32>(static_cast<u32>(circle[2]) << 16);
      return set_any_type(condition, name);
    }
    case Kind::unit_type_passes_x:
    case Kind::unit_type_passes_z: {
      i32 place[1] = {};
      if (const auto error = read_fields(text, name, place); error != DefinitionError::none) return error;
      condition.line = plot_of_world_units(place[0]);
      return set_any_type(condition, name);
    }
    // The remaining text kinds take the whole value as the name. Nothing is split or trimmed, so
    // blanks and commas would become part of it.
    default:
      return set_type(condition, text);
  }
}

// The shape of a kind's value in the header: yes or no, a time, a coordinate, or a text with its
// own fields.
enum class Form : u8 { flag, seconds, line, text };

Form form_of(Kind kind) {
  switch (kind) {
    case Kind::kill_enemy_commander:
    case Kind::destroy_all_units:
    case Kind::kill_all_mobile_units:
    case Kind::commander_killed:
    case Kind::all_units_killed:
      return Form::flag;
    case Kind::victory_timer_runs_out:
    case Kind::death_timer_runs_out:
      return Form::seconds;
    case Kind::any_unit_passes_x:
    case Kind::any_unit_passes_z:
      return Form::line;
    // A kind without a case above is read as text, so a new flag, timer or line kind has to be
    // listed here.
    default:
      return Form::text;
  }
}

// Answers whether the header asks for this kind.
DefinitionError read_condition(const Descriptor& entry, DefinitionHost& host, Condition& condition, bool& wanted) {
  constexpr std::size_t longest_text = 255;
  // Set before the value is read, because `build_from_text` chooses its fields by the kind.
  condition.kind = entry.kind;
  switch (form_of(entry.kind)) {
    case Form::flag:
      wanted = host.integer(entry.name, 0) != 0;
      return DefinitionError::none;
    case Form::seconds: {
      const i32 seconds = host.integer(entry.name, 0);
      // A missing entry reads as 0 and is not wanted, the same as a negative time. The ticks are
      // worked out regardless, but the caller drops an unwanted condition.
      wanted = seconds >= 1;
      condition.timer_ticks = static_cast<u32>(seconds) * ticks_a_second;
      return DefinitionError::none;
    }
    case Form::line: {
      // The fallback is -1 because 0 is a valid place for a line.
      const i32 place = host.integer(entry.name, -1);
      wanted = place >= 0;
      condition.line = place / plot_size;
      return DefinitionError::none;
    }
    case Form::text:
      break;
  }
  const std::optional<std::string> text = host.text(entry.name);
  wanted = text.has_value();
  if (!wanted) return DefinitionError::none;
  // Only the first 255 characters count; anything behind them is neither parsed nor checked for
  // NUL.
  const auto used = std::string_view(*text).substr(0, longest_text);
  if (used.find('\0') != std::string_view::npos) return DefinitionError::embedded_nul;
  return build_from_text(condition, used);
}

// There are fewer kinds than slots, and a header states each kind once.
void append(Controller& controller, const Condition& condition, bool defeat) {
  // The old count is the index of the new slot, so the filled slots stay together from 0 on.
  auto& slots = defeat ? controller.defeat : controller.victory;
  i32& count = defeat ? controller.defeat_count : controller.victory_count;
  slots[count++] = condition;
}

}  // namespace

// Clears everything first, so the two settings have to follow the reset.
void construct(Controller& controller) {
  controller = {};
  controller.enabled = 1;
  controller.rules_version = 1;
}

DefinitionError register_conditions(Controller& controller, DefinitionHost& host) {
  // Stays false on each early return below. Conditions appended before an error remain in the
  // lists, so this flag tells whether they are complete.
  controller.registered = false;
  const i32 version = host.integer("CampaignObjectiveRules", 1);
  if (version != 1 && version != 2) return DefinitionError::rules_version;
  controller.rules_version = version;
  for (const Descriptor& entry : descriptors) {
    // A fresh condition for each entry keeps fields of one kind from leaking into the next.
    Condition condition;
    bool wanted = false;
    const DefinitionError error = read_condition(entry, host, condition, wanted);
    if (error != DefinitionError::none) return error;
    if (wanted) append(controller, condition, entry.defeat);
  }
  // Each side is filled on its own: a header with only a death timer still gets
  // `destroy_all_units` as its victory.
  if (controller.victory_count == 0) append(controller, {.kind = Kind::destroy_all_units}, false);
  if (controller.defeat_count == 0) append(controller, {.kind = Kind::all_units_killed}, true);
  controller.registered = true;
  return DefinitionError::none;
}

// Empties both lists and their counts but keeps `enabled` and `rules_version`, which `construct`
// sets.
void destroy(Controller& controller) {
  std::fill(std::begin(controller.victory), std::end(controller.victory), std::nullopt);
  std::fill(std::begin(controller.defeat), std::end(controller.defeat), std::nullopt);
  controller.victory_count = controller.defeat_count = 0;
  controller.registered = false;
}

void disable(Controller& controller) { controller.enabled = 0; }

const Descriptor* descriptor(u32 kind) { return base::find_at(descriptors, kind); }

const char* definition_error_text(DefinitionError error) {
  constexpr base::EnumRow<DefinitionError, const char*> texts[] = {
      {DefinitionError::none, "no error"},
      {DefinitionError::name_too_long, "scenario unit type exceeds the 32-byte name field"},
      {DefinitionError::needs_unit_type, "scenario condition requires alphabetic unit type"},
      {DefinitionError::missing_comma, "scenario condition missing comma"},
      {DefinitionError::missing_integer, "scenario condition missing integer"},
      {DefinitionError::integer_range, "scenario integer outside signed 32-bit range"},
      {DefinitionError::embedded_nul, "embedded NUL in scenario definition"},
      {DefinitionError::rules_version, "unsupported campaign objective rules version"}};
  static_assert(base::rows_in_order(texts));
  return base::said_or(texts, error, "unknown scenario definition error");
}

}  // namespace zq::sim::scenario
