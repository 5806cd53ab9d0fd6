/*
 * Makes a skirmish pass for a network match by replacing two of the runtime's extension hooks, and
 * writes down as text what the game would send. The constructor finds the two players, then sets
 * `posing` and the hooks; the destructor puts the old hooks back before it clears `posing`. The
 * callbacks find their pose through that one pointer, so two poses must not live at once.
 */
#include "checks/match-dialogs/shared-match-pose.h"

#include "sim/rules/scenario/player-setups.h"
#include "ui/hud/players/team-panels.h"

namespace zq::app {
namespace {

SharedMatchPose* posing = nullptr;  // the hooks' own data belongs to the extensions

template <class... Words>
void note(const Words&... words) {
  posing->told.push_back(joined(words...));
}

// Clearing the host first leaves no callback from before. The plus signs turn u8 into int, so
// player 1 is written as "1" and not as a character.
void recording_host(void*, Runtime&, ui::hud::TeamPanelHost& host) {
  host = {};
  host.send_alliance = [](void*, u8 from, u8 to, u8 allied) { note("ally ", +from, ">", +to, "=", +allied); };
  host.send_player_status = [](void*) { note("setup"); };
  host.remove_player = [](void*, u8 player, ui::hud::RemovalReason reason) {
    note("remove ", +player, " ", static_cast<i32>(reason));
  };
  host.republish = [](void*) { note("game"); };
  host.send_give = [](void*, u8 from, u8 to, bool metal, f32 amount) {
    note(metal ? "metal " : "energy ", +from, ">", +to, " ", amount);
  };
  host.share_sight = [](void*, u8 from, u8 to) { note("sight ", +from, ">", +to); };
}

}  // namespace

SharedMatchPose::SharedMatchPose(DialogDriver& driver) : driver_(driver), hooks_(driver.runtime.extension) {
  const World& world = driver.world();
  own = world.local_player;
  const auto plays = [&](u8 player) {
    return world.players[player].active && world.players[player].controller == controller::computer;
  };
  while (other < player_count && (other == own || !plays(other))) ++other;
  driver.require(own < player_count, "no local player");
  driver.require(other < player_count, "the skirmish has no computer player");
  for (const u8 player : {own, other}) {
    driver.require(sim::scenario::setup_of(world, world.players[player]), "the players have no setup blocks");
  }
  posing = this;
  driver.runtime.extension.state = [](void*, const Runtime&) -> unsigned { return network_session | network_match; };
  driver.runtime.extension.team_panel_host = recording_host;
}

SharedMatchPose::~SharedMatchPose() {
  driver_.runtime.extension = hooks_;
  posing = nullptr;
}

PlayerSetupInfo& SharedMatchPose::setup(u8 player) const {
  // setup_index counts from 1, so 1 means setups[0]. The constructor has made sure of a block for
  // own and other; another player may have none.
  return driver_.world().setups[driver_.world().players[player].setup_index - 1];
}

void SharedMatchPose::become_host() const { setup(own).flags |= setup_flag::host; }

void SharedMatchPose::make_other_remote() const {
  constexpr u8 no_team = 5;
  World& world = driver_.world();
  world.players[other].controller = controller::remote;
  setup(other).state = controller::human;
  world.players[own].team = world.players[other].team = no_team;
}

}  // namespace zq::app
