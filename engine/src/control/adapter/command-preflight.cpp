// The preflight of a gameplay command: whether every actor can take it, and where each is to go.
#include <algorithm>
#include <limits>

#include "base/enum-rows.h"
#include "control/adapter/command.h"
#include "data/mission-types.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/selection/group-shape.h"
#include "sim/rules/combat/combat-state.h"

namespace zq::app::local_control {
namespace {

namespace input = sim::gameplay_input;
namespace kinds = data::mission_types;
using input::OrderCommand;

// The counts in a queue are i32, so this is the ceiling that an addition must not pass.
constexpr i32 most_queued = std::numeric_limits<i32>::max();

void require_able(bool condition, std::string_view message) { require(condition, "order_refused", message); }

// Runs once for each actor, because a target can suit one of them and not another. It expects
// `command.target` to be set.
void check_target(const AdapterState& adapter, const Command& command, const Unit& actor) {
  const auto require_target = [](bool condition, std::string_view message) {
    require(condition, "invalid_target", message);
  };
  const Unit& target = *command.target;
  require_target(&target != &actor, "An actor cannot target itself.");
  // Reclaim goes by the eligibility rule of the game itself and not by whose the target is. Attack
  // and capture want a unit that is neither own nor allied, and whatever else takes a target wants
  // one that is.
  if (command.pointer_command == OrderCommand::reclaim) {
    require_target(input::can_reclaim_unit(adapter.world(), actor, target),
                   "The shared reclaim eligibility check refused the target.");
  } else if (command.pointer_command == OrderCommand::attack || command.pointer_command == OrderCommand::capture) {
    require_target(!friendly(adapter, target), "This order requires an enemy target.");
  } else {
    require_target(friendly(adapter, target), "This order requires an owned or allied target.");
  }
}

void check_builder(const AdapterState& adapter, const Command& command, const Unit& actor, const UnitDef& type) {
  // The menu belongs to the type of the actor. Having no menu at all is a different answer from a
  // menu that lacks the wanted type.
  const auto menu = build_menu(adapter, actor.type_index);
  require(menu.has_value(), "unavailable", "The actor's loaded build menu is unavailable.");
  require(std::ranges::count(*menu, command.type) > 0, "not_buildable",
          "The type is absent from the actor's actual build menu.");
  // The builder flag alone is not enough: with a worker time of 0 the actor is refused as well.
  require_able((type.unit_flags & unit_flag_builder) && type.worker_time > 0, "The actor is not a working builder.");
}

// The site was worked out when the command was read, but its legality is judged only here. A bad
// site is therefore refused after the actor's menu has been checked, and with a code of its own.
void check_construction(const AdapterState& adapter, const Command& command, const UnitDef& type) {
  require(type.bmcode == 1 && command.site.legal, "illegal_build_site",
          "Mobile construction requires a legal shared placement and mobile builder.");
  // The allowance is asked for the command as a whole: three builders sent with one command count
  // as three buildings, though the check runs anew for each of them.
  require(type_allowed(adapter, command.type, std::ssize(command.actors)), "type_disallowed",
          "The requested construction exceeds the type allowance.");
}

void check_production(const AdapterState& adapter, const Command& command, const Unit& actor, const UnitDef& type) {
  require_able(type.bmcode == 0, "Factory commands require a stationary builder.");
  // Each factory has its own queue, so a cancellation of 5 needs 5 queued at every actor and not 5
  // among them all.
  const i32 queued = queued_build_count(*adapter.match, actor.index, command.type);
  if (command.verb == Verb::factory_cancel) {
    return require(queued >= command.count, "invalid_count",
                   "The requested cancellation exceeds the actual queued count.");
  }
  // The allowance must cover what all the factories add together: 4 actors with a count of 10 ask
  // for 40.
  require(type_allowed(adapter, command.type, std::ssize(command.actors) * command.count), "type_disallowed",
          "The requested production exceeds the type allowance.");
  // Compares by subtraction, since adding first could itself overflow. With a count of 256 the
  // queue may hold 2147483391 at most.
  require(queued <= most_queued - command.count, "invalid_count", "The production count would overflow.");
}

void check_stockpile(const AdapterState& adapter, const Command& command, const Unit& actor) {
  // `read_rounds` has kept the slot within 0..2 before it is used as an index here.
  const UnitWeapon& weapon = actor.weapons[command.weapon_slot];
  // Two conditions: the weapon type must be one that stockpiles, and the slot must be flagged as
  // holding a weapon.
  require_able(stockpile_weapon(adapter.world(), weapon.weapon_type) &&
                   (weapon.weapon_flags & sim::combat_state::WeaponSlot::has_weapon),
               "The loaded weapon cannot currently stockpile rounds.");
  const i32 queued = stockpile_queued(adapter, actor, command.weapon_slot);
  if (command.verb == Verb::stockpile) {
    require(queued <= most_queued - command.count, "invalid_count", "The stockpile count would overflow.");
  } else {
    require(queued >= command.count, "invalid_count", "The cancellation exceeds the actual stockpile queue.");
  }
}

// Each switch needs an ability bit of the unit type. Self-destruct has a mask of 0, and since
// anything masked with 0 equals 0, every type passes.
void check_state(const Command& command, const UnitDef& type) {
  constexpr base::EnumRow<UnitSwitch, u32> abilities[] = {{UnitSwitch::fire, unit_ability_fire_orders},
                                                          {UnitSwitch::move, unit_ability_move_orders},
                                                          {UnitSwitch::active, unit_ability_on_off},
                                                          {UnitSwitch::cloak, unit_ability_cloak},
                                                          {UnitSwitch::self_destruct, 0}};
  static_assert(base::rows_in_order(abilities));
  const u32 needed = base::said_of(abilities, command.state);
  require_able((type.ability_flags & needed) == needed, "The actor lacks the requested state capability.");
}

// What an actor must be able to do depends on the verb. For building, the menu comes before the
// site or the queue, so a type that the actor can't build is reported first.
void check_abilities(const AdapterState& adapter, const Command& command, const Unit& actor, const UnitDef& type) {
  switch (command.verb) {
    case Verb::build:
      check_builder(adapter, command, actor, type);
      return check_construction(adapter, command, type);
    case Verb::factory_build:
    case Verb::factory_cancel:
      check_builder(adapter, command, actor, type);
      return check_production(adapter, command, actor, type);
    case Verb::stockpile:
    case Verb::stockpile_cancel:
      return check_stockpile(adapter, command, actor);
    case Verb::state:
      return check_state(command, type);
    case Verb::order:
      // Of the pointer orders only stop is tested by an ability bit here. The others are left to
      // `classify`, which refuses an actor when the shared rules find no order for it.
      return require_able(command.pointer_command != OrderCommand::stop || (type.ability_flags & unit_ability_stop),
                          "The actor lacks the stop capability.");
  }
}

// The hooks carry the match as an untyped pointer, and the lambdas capture nothing but cast it
// back. They may be used only while the match lives.
input::OrderCursorHooks cursor_hooks(Match& match) {
  input::OrderCursorHooks hooks;
  hooks.user_data = &match;
  hooks.point_mapped = [](void* user, World&, const FixedVec3& point) {
    return point_mapped(*static_cast<Match*>(user), point);
  };
  hooks.feature_at = [](void* user, World&, const FixedVec3& point) {
    const auto feature = feature_under(*static_cast<Match*>(user), point);
    return feature ? feature->definition : nullptr;
  };
  hooks.rules = match.rules_view();
  return hooks;
}

// By the rules of the player's own pointer.
kinds::Kind classify(const AdapterState& adapter, const Command& command, Unit& actor, const UnitDef& type) {
  // Factory, stockpile and state commands have no pointer order. Their actors keep `none`, which
  // `give_order` doesn't read for those verbs.
  if (!command.pointer_command) return kinds::none;
  const kinds::Kind order = input::unit_order(adapter.world(), *command.pointer_command, actor, command.target,
                                              command.point ? &*command.point : nullptr, cursor_hooks(*adapter.match));
  require_able(order != kinds::none, "The shared order classification refused an actor.");
  // Resurrection needs an actor that has a ground movement object and can't fly; the
  // classification alone doesn't settle that.
  const bool walks = adapter.match->movement->ground_runtimes[actor.index] && !(type.unit_flags & unit_flag_can_fly);
  require_able(order != kinds::resurrect || walks,
               "The shared resurrection mission requires a ground movement object.");
  return order;
}

// The first loop must finish before the second begins, as each destination depends on the centre
// of the whole group. Actors whose order doesn't keep the shape still count towards the centre,
// but hold the point as it was given. A shifted place can fall off the battlefield even when the
// clicked point lies on it, hence the second look at the bounds.
void keep_group_shape(const World& world, std::vector<Actor>& actors) {
  input::GroupCentre centre;
  for (const Actor& actor : actors) input::add_to_group_centre(centre, *actor.unit);
  for (Actor& actor : actors) {
    if (!input::order_keeps_group_shape(actor.order)) continue;
    actor.destination = input::group_order_point(centre, *actor.unit, actor.destination);
    require(on_battlefield(world, actor.destination.x, actor.destination.z), "invalid_point",
            "A normal formation destination lies outside battlefield bounds.");
  }
}

}  // namespace

// Throws at the first thing that is wrong with any actor, before a single order is given. The
// result has the actors in the order of the request, and `give_orders` relies on that when it
// reports how far it came.
std::vector<Actor> preflight(const AdapterState& adapter, const Command& command) {
  std::vector<Actor> actors;
  for (const Node& handle : command.actors) {
    Unit& actor = resolve_owned(adapter, &handle);
    const UnitDef& type = adapter.world().unit_defs[actor.type_index];
    // Compares the units that the handles resolve to and not the handles as written. A unit listed
    // twice would otherwise get the order twice and count twice in the group centre.
    require_params(std::ranges::count(actors, &actor, &Actor::unit) == 0, "An actor may occur only once in a command.");
    require_able(input::unit_accepts_order(adapter.world(), actor),
                 "An actor cannot currently accept ordinary orders.");
    if (command.target) check_target(adapter, command, actor);
    check_abilities(adapter, command, actor, type);
    // Commands without a point get a zero destination as a filler; whether it means anything is
    // told by `command.point`.
    actors.push_back({&actor, classify(adapter, command, actor, type), command.point.value_or(FixedVec3{})});
  }
  // Comes after the loop, since the centre is known only once every actor has been resolved and
  // accepted.
  keep_group_shape(adapter.world(), actors);
  return actors;
}

}  // namespace zq::app::local_control
