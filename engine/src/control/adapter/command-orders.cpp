// The orders of a gameplay command that has passed its preflight: the same that the player's clicks give.
#include "control/adapter/command.h"
#include "data/mission-types.h"

namespace zq::app::local_control {
namespace {

namespace kinds = data::mission_types;

bool taken(const Match& match, const Match::RuntimeOrder& order) { return &order != match.refused.get(); }

const Match::RuntimeOrder& order_reclaim(Match& match, const Command& command, const Actor& actor) {
  const u16 unit = actor.unit->index;
  if (actor.order == sim::gameplay_input::UnitOrder::resurrect) {
    return match.issue_order(unit, kinds::resurrect, command.append, 0, &actor.destination, 0, 0);
  }
  return command.target ? match.issue_reclaim(unit, command.target->index, command.append)
                        : match.issue_feature_reclaim(unit, actor.destination, command.append);
}

const Match::RuntimeOrder& order_state(Match& match, const Command& command, u16 unit) {
  if (command.state == UnitSwitch::cloak) return match.issue_cloak(unit, command.value);
  const u8 kind = command.state == UnitSwitch::fire   ? kinds::standing_fire_order
                  : command.state == UnitSwitch::move ? kinds::standing_move_order
                  : command.value                     ? kinds::activate
                                                      : kinds::deactivate;
  return match.issue_state_order(unit, kind, command.value);
}

// False when the match refuses it.
bool give_order(Match& match, const Command& command, const Actor& actor) {
  const u16 unit = actor.unit->index, target = command.target ? command.target->index : u16{0};
  const FixedVec3& point = actor.destination;
  const bool append = command.append;
  switch (command.verb) {
    case Verb::move:
      return taken(match, match.issue_ground_move(unit, point, append));
    case Verb::patrol:
      return taken(match, match.issue_patrol(unit, point, append));
    case Verb::unload:
      return taken(match, match.issue_unload(unit, point, append));
    case Verb::attack_ground:
      return match.issue_attack_ground(unit, point, append) != nullptr;
    case Verb::attack_special:
      return taken(match, match.issue_attack_special(unit, point, append, 0));
    case Verb::attack:
      return match.issue_attack_command(unit, target, append);
    case Verb::guard:
      return taken(match, match.issue_guard(unit, target, append));
    case Verb::repair:
      return taken(match, command.target->build_remaining != 0 ? match.issue_help_build(unit, target, append)
                                                               : match.issue_repair(unit, target, append));
    case Verb::load:
      return taken(match, match.issue_load(unit, target, append));
    case Verb::capture:
      return taken(match, match.issue_capture(unit, target, append));
    case Verb::reclaim:
      return taken(match, order_reclaim(match, command, actor));
    case Verb::stop:
      return taken(match, match.issue_stop(unit));
    case Verb::build:
      return taken(match,
                   match.issue_mobile_build(unit, command.type, command.site.point, append, command.site.facing));
    case Verb::factory_build:
      match.queue_factory_build(unit, command.type, command.count);
      return true;
    case Verb::factory_cancel:
      match.queue_factory_build(unit, command.type, -command.count);
      return true;
    case Verb::stockpile:
    case Verb::stockpile_cancel:
      match.change_queued_count(unit, kinds::build_weapon, static_cast<u16>(command.weapon_slot),
                                command.verb == Verb::stockpile ? command.count : -command.count);
      return true;
    case Verb::state:
      return taken(match, order_state(match, command, unit));
  }
  return false;
}

Node applied_actors(const AdapterState& adapter, std::span<const Actor> actors) {
  Node handles = array();
  for (const Actor& actor : actors) append(handles, handle_of(adapter, actor.unit->index));
  return object({{"applied_actors", std::move(handles)}});
}

// Whether it starts or ends their countdown depends on the group as a whole.
void toggle_self_destruct(Match& match, std::span<const Actor> actors) {
  std::vector<u16> units;
  for (const Actor& actor : actors) units.push_back(actor.unit->index);
  match.toggle_self_destruct(units);
  require(!match.fault.set, "application_failed", "The normal group self-destruct helper failed.");
}

}  // namespace

Result give_orders(const AdapterState& adapter, const Command& command, std::span<const Actor> actors) {
  Match& match = *adapter.match;
  if (command.verb == Verb::state && command.state == UnitSwitch::self_destruct) {
    toggle_self_destruct(match, actors);
  } else {
    for (std::size_t done = 0; done < actors.size(); ++done) {
      if (give_order(match, command, actors[done]) && !match.fault.set) continue;
      return {applied_actors(adapter, actors.first(done)), "application_failed",
              "A normal order helper failed after preflight; applied_actors records prior successful actors."};
    }
  }
  Node answer = applied_actors(adapter, actors);
  put(answer, "command", string(command.name));
  return success(std::move(answer));
}

}  // namespace zq::app::local_control
