// Reading a gameplay command: all that can be said of it before its actors are looked at.
#include <algorithm>

#include "base/enum-rows.h"
#include "base/measures.h"
#include "control/adapter/command.h"
#include "data/mission-types.h"
#include "sim/match-runtime/land/sight.h"

namespace zq::app::local_control {
namespace {

namespace kinds = data::mission_types;
using sim::gameplay_input::OrderCommand;

// The limit for one command and one actor, not for a queue, which can grow further by repeated
// commands.
constexpr i64 max_count = 256;

// --- What each command takes beside its actors ---

void read_nothing(const AdapterState&, const Node&, Command&) {}

// `resolve` answers with a reference, so a handle that names no unit has to end in a refusal, and
// the target is never null once this returns.
void read_target(const AdapterState& adapter, const Node& params, Command& command) {
  command.target = &resolve(adapter, find(params, "target"));
}

void read_point(const AdapterState& adapter, const Node& params, Command& command) {
  command.point = ground_point(adapter, find(params, "point"));
}

// The point must be read first, as the fog test dereferences it.
void read_mapped_point(const AdapterState& adapter, const Node& params, Command& command) {
  read_point(adapter, params, command);
  require(point_mapped(*adapter.match, *command.point), "fog", "This order requires a mapped ground destination.");
}

// A target wins when both it and a point are given, and the point is then not read at all. The
// visibility of the plot is tested before any feature is looked up, so that the answer for a
// hidden plot doesn't depend on whether something stands there.
void read_target_or_feature(const AdapterState& adapter, const Node& params, Command& command) {
  if (find(params, "target")) return read_target(adapter, params, command);
  read_mapped_point(adapter, params, command);
  require(known(adapter, {plot_of(command.point->x), plot_of(command.point->z)}, Known::visible), "fog",
          "Feature reclaim requires a currently visible feature.");
  const auto feature = feature_under(*adapter.match, *command.point);
  require(feature && (feature->definition->flags & feature_flag_reclaimable), "invalid_target",
          "The visible point has no reclaimable feature.");
  // The footprint can reach beyond the plot that was pointed at, so it gets a visibility test of
  // its own.
  const Cells& at = feature->footprint;
  require(known(adapter, at, Known::visible), "fog", "The feature footprint is not currently visible.");
  // Moves the point to the middle of the footprint, whichever of its plots was named. At x 10 with
  // width 3 this is 23 half plots, or 11.5 plots; counting in halves keeps odd widths exact. The
  // height is set to 0.
  command.point = {(2 * at.x + at.width) * half_plot, 0, (2 * at.z + at.height) * half_plot};
}

// A site that isn't legal passes here, and `check_construction` refuses it later. The type is
// copied out so that the builder checks find it in the same field as for factories.
void read_site(const AdapterState& adapter, const Node& params, Command& command) {
  command.site = build_site(adapter, params);
  command.type = command.site.type;
}

// Reading for both building and cancelling: the count is positive either way, and `give_order`
// turns it round for a cancellation.
void read_production(const AdapterState& adapter, const Node& params, Command& command) {
  const auto type = loaded_type(adapter.world(), params);
  const auto count = integer_within(params, "count", 1, max_count);
  require_params(type && count, "Factory orders require loaded type_id and count 1..256.");
  command.type = *type;
  command.count = static_cast<i32>(*count);
}

// The slot bounds matter beyond the message, as the preflight indexes the actor's weapons with
// this number.
void read_rounds(const AdapterState&, const Node& params, Command& command) {
  const auto slot = integer_within(params, "weapon_slot", 0, 2), count = integer_within(params, "count", 1, max_count);
  require_params(slot && count, "Stockpile orders require weapon_slot 0..2 and count 1..256.");
  command.weapon_slot = static_cast<i32>(*slot);
  command.count = static_cast<i32>(*count);
}

// The kind of value depends on the state: a number for fire and move, a boolean for active and
// cloak, none for self-destruct. A value sent with self-destruct is ignored.
void read_state(const AdapterState&, const Node& params, Command& command) {
  constexpr base::EnumRow<UnitSwitch, std::string_view> names[] = {{UnitSwitch::fire, "fire"},
                                                                   {UnitSwitch::move, "move"},
                                                                   {UnitSwitch::active, "active"},
                                                                   {UnitSwitch::cloak, "cloak"},
                                                                   {UnitSwitch::self_destruct, "self_destruct"}};
  static_assert(base::rows_in_order(names));
  const auto name = string_value(find(params, "state"));
  require_params(name.has_value(), "A named state is required.");
  const auto state = base::value_of(names, *name);
  // A missing name is a malformed request, but a name that isn't in the table is an unsupported
  // command, so the two differ in their code.
  require(state.has_value(), "unsupported_command", "The named state is not an ordinary supported state.");
  command.state = *state;
  if (command.state == UnitSwitch::fire || command.state == UnitSwitch::move) {
    const auto value = integer_within(params, "value", 0, 2);
    require_params(value.has_value(), "Standing orders require value 0..2.");
    command.value = static_cast<i32>(*value);
  } else if (command.state != UnitSwitch::self_destruct) {
    const auto value = bool_value(find(params, "value"));
    require_params(value.has_value(), "This state requires a boolean value.");
    // True is stored as 1 and false as 0, which `order_state` reads as on and off.
    command.value = *value;
  }
}

// Ties the name of a command to its verb and to the function that reads its further members.
// `pointer_command` is empty where the player's pointer has no part in it, and the preflight then
// skips the classification.
struct Form {
  std::string_view name;
  Verb verb;
  void (*read)(const AdapterState& adapter, const Node& params, Command& command);
  std::optional<OrderCommand> pointer_command;
};
// Beside the orders that players give with a button and a click.
constexpr Form forms[] = {
    {"attack_ground", Verb::order, read_point, OrderCommand::attack},
    {"build", Verb::build, read_site, OrderCommand::build_site},
    {"factory_build", Verb::factory_build, read_production, std::nullopt},
    {"factory_cancel", Verb::factory_cancel, read_production, std::nullopt},
    {"stockpile", Verb::stockpile, read_rounds, std::nullopt},
    {"stockpile_cancel", Verb::stockpile_cancel, read_rounds, std::nullopt},
    {"state", Verb::state, read_state, std::nullopt},
};

// The order of these tests decides. Unload comes first, because it needs a mapped point whatever
// its flags say; the feature flag goes before the point flag; and a kind with both a point and a
// target is read by its point.
auto reader_of(const kinds::OrderKind& kind) {
  namespace flag = kinds::order_flag;
  if (kind.button.command == OrderCommand::unload) return read_mapped_point;
  if (kind.bits.order & flag::feature) return read_target_or_feature;
  if (kind.bits.order & flag::has_point) return read_point;
  return kind.bits.order & flag::has_target ? read_target : read_nothing;
}

// The table above is searched first, so its entry wins should an order kind use the same word.
std::optional<Form> form_of(std::string_view name) {
  if (const auto* const form = std::ranges::find(forms, name, &Form::name); form != std::end(forms)) return *form;
  for (const kinds::OrderKind& kind : kinds::order_kinds()) {
    // An empty name must not match a kind whose button has no command word.
    if (!name.empty() && kind.button.command_word == name)
      return Form{kind.button.command_word, Verb::order, reader_of(kind), kind.button.command};
  }
  return {};
}

}  // namespace

// Checks the outer shape, then the state of the match, then the name, and only then the members
// that the command itself needs. The result borrows from `params`: its actors are a view of the
// request's handles, so the request must outlive the command.
Command read_command(const AdapterState& adapter, const Node& params) {
  const auto name = string_value(find(params, "command"));
  const Node* actors = find(params, "actors");
  require_params(name && lists_handles(actors), "A command and 1..64 actor handles are required.");
  const Node* queued = find(params, "append");
  // A missing `append` means false, but one of another type is refused and not taken for false.
  require_params(!queued || bool_value(queued).has_value(), "append must be boolean.");
  // `give_orders` takes a set fault as the failure of the order just given, so one left from
  // earlier would be blamed on the first actor.
  require(!adapter.match->fault.set, "match_fault", "The match already has an unresolved fault.");
  const std::optional<Form> form = form_of(*name);
  require(form.has_value(), "unsupported_command", "The command is not a supported ordinary gameplay order.");

  Command command;
  // Takes the name from the form and not from the request, so the view doesn't hang on the local
  // `name`.
  command.name = form->name;
  command.verb = form->verb;
  command.pointer_command = form->pointer_command;
  command.actors = actors->items;
  command.append = bool_value(queued).value_or(false);
  form->read(adapter, params, command);
  return command;
}

}  // namespace zq::app::local_control
