// Mission units: the scripts of their first orders. Commands of one letter, with commas between them.
#include <cstdlib>
#include <optional>
#include <string>

#include "base/ascii.h"
#include "base/measures.h"
#include "data/campaigns/mission-records.h"
#include "sim/rules/scenario/mission-units.h"

namespace zq::sim::mission_units {

namespace {

// Turns the small text scripts of mission units into queued orders. `run_unit_script` cuts the
// text at commas; the first letter of each command picks the order in `Script::run`, and
// `Arguments` hands out the rest piece by piece. The script point is shared by reference, so it
// carries over between commands and units. Two flags gathered along the way are acted on in
// `finish`, which therefore has to run after the last command.
constexpr std::size_t longest_command = 255;

// Reads what stands behind the letter of a command.
class Arguments {
 public:
  explicit Arguments(std::string_view text) : text_(text) {}

  // Looks only at the very next character and skips no blanks, so "bw 3" has the letter w and "b
  // wall 3" does not.
  bool take_letter(char letter) {
    if (text_.empty() || base::lower(text_.front()) != letter) return false;
    text_.erase(0, 1);
    return true;
  }

  // Without underscores the name ends at the first one: "guard_1" gives "guard" and leaves "_1".
  std::string name(bool underscores = true) {
    skip_blanks();
    std::size_t end = 0;
    while (end < text_.size() && (base::is_letter(text_[end]) || base::is_digit(text_[end]) || text_[end] == '.' ||
                                  (underscores && text_[end] == '_'))) {
      ++end;
    }
    std::string result = text_.substr(0, end);
    text_.erase(0, end);
    return result;
  }

  // `strtof` skips leading blanks and stops at the first character that does not fit: "100 200"
  // gives 100 and leaves " 200".
  std::optional<f32> number() {
    char* end = nullptr;
    const f32 value = std::strtof(text_.c_str(), &end);
    return taken(end) ? std::optional(value) : std::nullopt;
  }

  std::optional<i32> integer() {
    char* end = nullptr;
    const long value = std::strtol(text_.c_str(), &end, 10);
    return taken(end) ? std::optional(static_cast<i32>(value)) : std::nullopt;
  }

 private:
  void skip_blanks() {
    std::size_t begin = 0;
    while (begin < text_.size() && base::is_blank(text_[begin])) ++begin;
    text_.erase(0, begin);
  }
  // Drops what was converted. If nothing was, the length is 0 and the text stays whole for another
  // kind of read.
  bool taken(const char* end) {
    const auto length = static_cast<std::size_t>(end - text_.c_str());
    text_.erase(0, length);
    return length != 0;
  }

  // An owned copy, since `strtof` and `strtol` need an ending NUL that a piece of a `string_view`
  // lacks.
  std::string text_;
};

class Script {
 public:
  Script(Unit& unit, const CreatedUnits& created, ScriptPoint& point, const Hooks& hooks)
      : unit_(unit), created_(created), point_(point), hooks_(hooks) {}

  void run(char letter, Arguments arguments);
  void finish();

 private:
  // Fields a command leaves out reach the hook as null or 0.
  struct Order {
    Unit* target = nullptr;
    const FixedVec3* point = nullptr;
    i32 a = 0, b = 0;
  };

  void attack(Arguments& arguments);
  void build(Arguments& arguments);
  void wait(Arguments& arguments);
  void stand(Arguments& arguments);

  // Two coordinates move the point; without them it stays.
  bool read_point(Arguments& arguments) {
    const auto x = arguments.number();
    const auto z = x ? arguments.number() : std::nullopt;
    // A lone x is consumed but does not move the point; both numbers are needed.
    if (z) point_ = {*x, *z};
    return z.has_value();
  }
  // To 16.16 fixed point, so 1.5 becomes 98304. The height is 0.
  FixedVec3 place() const { return {static_cast<i32>(point_.x * 65536), 0, static_cast<i32>(point_.z * 65536)}; }

  u16 type_of(const std::string& name) const { return hooks_.type_id(hooks_.user, name.c_str()); }
  u8 named(const char* name) const { return hooks_.kind_for_name(hooks_.user, name); }
  u8 kind(OrderCategory category, Unit* target, const FixedVec3* point) const {
    return hooks_.order_kind(hooks_.user, category, unit_, target, point);
  }
  void issue(u8 order, const Order& with) const {
    // The fixed `true` is the hook's `queued`, which lets the commands of a script follow one
    // another.
    hooks_.issue_order(hooks_.user, order, true, unit_, with.target, with.point, with.a, with.b);
  }
  void go(OrderCategory category, i32 ticks = 0) {
    const FixedVec3 point = place();
    // The point is a local, so the pointer holds only for the length of the call.
    issue(kind(category, nullptr, &point), {.point = &point, .a = ticks});
    ordered_ = true;
  }
  bool moves() const { return hooks_.has_ground_runtime(hooks_.user, unit_); }

  Unit& unit_;
  const CreatedUnits& created_;
  ScriptPoint& point_;
  const Hooks& hooks_;
  bool ordered_ = false;         // so the player can't select it for the time being
  bool stays_withheld_ = false;  // and nothing at the end changes that
};

void Script::attack(Arguments& arguments) {
  // Works on a copy because `strtof` takes "INF" as infinity. When the second number then fails,
  // `arguments` still holds the whole name.
  if (Arguments numbers = arguments; read_point(numbers)) {  // a name may begin like a number: "INFANTRY"
    go(OrderCategory::attack);
    stays_withheld_ = true;
  } else if (const u16 type = type_of(arguments.name())) {
    issue(named("ATTACKUTYPE"), {.a = type});
    ordered_ = true;
  }
}

void Script::build(Arguments& arguments) {
  // The count goes into `b`, not `a`, and is 1 if left out. This order does not mark the unit as
  // ordered.
  if (arguments.take_letter('w')) return issue(named("BUILDWEAPON"), {.b = arguments.integer().value_or(1)});
  const u16 type = type_of(arguments.name());
  const auto count = arguments.integer();
  if (count) read_point(arguments);
  // Checked after the point is read, so even an unknown type moves the point for later commands.
  if (type == 0) return;
  const FixedVec3 point = place();
  const bool mobile = moves();
  issue(named(mobile ? "MOBILEBUILD" : "BUILDINGBUILD"),
        {.point = mobile ? &point : nullptr, .a = type, .b = count.value_or(1)});
  ordered_ = true;
}

void Script::wait(Arguments& arguments) {
  ordered_ = true;
  if (arguments.take_letter('a')) {
    Unit* const target = find_script_unit(created_, arguments.name(false), nullptr);
    // Without a unit of that name it waits for an attack on itself.
    return issue(named("WAITFORATTACK"), {.target = target ? target : &unit_});
  }
  const auto seconds = arguments.number();
  // The radius is the second number, so it is looked for only behind a time.
  const i32 radius = seconds ? arguments.integer().value_or(0) : 0;
  issue(named("WAIT"), {.a = static_cast<i32>(seconds.value_or(0) * ticks_a_second), .b = radius});
}

void Script::stand(Arguments& arguments) {
  const auto set = [&](u32 shift) {
    // Each setting is two bits wide. A missing number keeps the present bits, so "o 2" changes
    // only the move order; 5 is cut to 1.
    const u32 value = static_cast<u32>(arguments.integer().value_or(static_cast<i32>(unit_.state_flags >> shift & 3)));
    unit_.state_flags = (unit_.state_flags & ~(3u << shift)) | (value & 3) << shift;
  };
  set(unit_state::move_order_shift);
  set(unit_state::fire_order_shift);
}

void Script::run(char letter, Arguments arguments) {
  switch (base::lower(letter)) {
    case 'a':
      return attack(arguments);
    case 'b':
      return build(arguments);
    case 'd':
      issue(named("SELFDESTRUCTFG"), {.a = 1});
      ordered_ = stays_withheld_ = true;
      return;
    case 'g':
      if (Unit* const charge = find_script_unit(created_, arguments.name(), nullptr)) {
        issue(kind(OrderCategory::defend, charge, nullptr), {.target = charge});
        ordered_ = true;
      }
      return;
    case 'i':
      if (Unit* const carrier = find_script_unit(created_, arguments.name(), nullptr)) {
        // Loads the unit at once through the hook instead of queuing an order, so `ordered_` stays
        // as it is.
        hooks_.carry(hooks_.user, unit_, *carrier, 255, 0);
      }
      return;
    case 'm':
      // Without coordinates the unit goes to where the script already stands.
      read_point(arguments);
      return go(OrderCategory::move);
    case 'o':
      return stand(arguments);
    case 'p':
      read_point(arguments);
      // A third number is a time in seconds. In "p 5" the 5 is taken as x, so the time is 0.
      go(OrderCategory::patrol, static_cast<i32>(arguments.number().value_or(0) * ticks_a_second));
      stays_withheld_ = true;
      return;
    case 's':
      issue(named("MAKESELECTABLE"), {});
      // The order to make it selectable is queued here, and the second flag stops `finish` from
      // adding another.
      ordered_ = stays_withheld_ = true;
      return;
    case 'u':
      read_point(arguments);
      return go(OrderCategory::unload);
    case 'w':
      return wait(arguments);
    default:
      return;
  }
}

// A unit that is busy with its script can be selected once it is through.
void Script::finish() {
  if (!ordered_) return;
  // Takes effect at once, while the order below waits at the end of the queue and gives selection
  // back when its turn comes.
  unit_.state_flags &= ~unit_state::selectable;
  if (!stays_withheld_) issue(named("MAKESELECTABLE"), {});
}

}  // namespace

Unit* find_script_unit(const CreatedUnits& created, std::string_view name, const Unit* after) {
  if (name.empty()) return nullptr;  // else it would be the first that has no name of its own
  u32 first = 0;
  if (after) {
    while (first < created.count && created.created[first] != after) ++first;
    // Starts behind `after`. If `after` is not in the table, this lands past the end and the
    // search finds nothing.
    ++first;
  }
  for (u32 i = first; i < created.count; ++i) {
    const MissionUnit& unit = created.units[i];
    if (created.created[i] && (base::same_letters(unit.ident, name) || base::same_letters(unit.unit_name, name))) {
      return created.created[i];
    }
  }
  return nullptr;
}

void run_unit_script(Unit& unit, const char* text, const CreatedUnits& created, ScriptPoint& point,
                     const Hooks& hooks) {
  Script script(unit, created, point, hooks);
  std::string_view rest(text);
  while (!rest.empty()) {
    // Without another comma `find` gives the largest value, and `min` turns that into the rest of
    // the text.
    const std::size_t end = std::min(rest.find(','), rest.size());
    std::string_view command = rest.substr(0, end);
    // Steps over the comma as well; the limit covers the last command, which has none. Empty
    // commands, as in "m,,s", are skipped.
    rest.remove_prefix(std::min(end + 1, rest.size()));
    while (!command.empty() && base::is_blank(command.front())) command.remove_prefix(1);
    command = command.substr(0, longest_command);
    if (!command.empty()) script.run(command.front(), Arguments(command.substr(1)));
  }
  script.finish();
}

}  // namespace zq::sim::mission_units
