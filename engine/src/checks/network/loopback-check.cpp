/*
 * Plays a network match between two runtimes in one process and throws as soon as they disagree.
 * The given runtime hosts and a second one, made here, joins through the same screens a player
 * would use; both then run tick by tick, and their worlds are compared while paused. The console
 * checks use the same match before both sides leave it. Two calls move time: frame() advances
 * screens and connections without a tick, for the battle room and for waits, and pump() advances
 * the simulation.
 */
#include "checks/network/loopback-check.h"

#include <chrono>
#include <cstdio>
#include <random>
#include <thread>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/match-clock.h"
#include "app/match/view/match-entry.h"
#include "app/outside/network/network-play.h"
#include "app/outside/network/screens/multiplayer-screens.h"
#include "app/outside/network/starting/netgame-options.h"
#include "app/screens/campaign/mission-services.h"
#include "base/measures.h"
#include "checks/network/console-network-checks.h"
#include "checks/reports.h"
#include "data/legacy-defs.h"
#include "netgame/match/census.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "ui/battle-panels/shared-cameras.h"
#include "ui/multiplayer/room/messages.h"
#include "ui/multiplayer/room/seating.h"
#include "ui/multiplayer/screen-host.h"

namespace zq::app {
namespace {

namespace net = zq::netgame::match;
namespace room = ui::frontend_multiplayer;
using sim::match_runtime::Match;

// The whole-number division gives 60 frames of pause, or 1980 ms on the shared clock.
constexpr u32 frame_ms = 33, census_ticks = 300, pause_frames = 2000 / frame_ms;
// At 33 ms a frame this is 19.8 s of the shared clock.
constexpr u32 longest_wait_frames = 600;  // less than the time after which a player counts as silent

constexpr Requirement require{"net loopback check: "};

// One side of the match. It holds references, so the runtime and the screens must outlive it, and
// match() may be called only once a match exists.
struct Machine {
  Runtime& runtime;
  room::ScreenHost& screens;
  // Initialised from runtime, which must therefore stay declared before it.
  NetworkPlay& play = NetworkPlay::of(runtime);

  void click(std::string_view control) const {
    require(room::multiplayer_click(control, room::left_button, screens), std::string{control} + " cannot be pressed");
  }
  void type(std::string_view control, std::string_view text) const {
    room::panel_set_text(room::multiplayer_top_panel(screens), control, text);
  }
  // A control that is missing, inactive or grayed counts as not offered, so this can be asked
  // again and again while waiting for a button.
  bool offers(std::string_view name) const {
    const room::Control* control = room::panel_control(room::multiplayer_top_panel(screens), name);
    return control && control->active && !control->grayed;
  }
  u32 seated() const { return static_cast<u32>(std::ranges::count_if(screens.game->players, &Player::active)); }
  Match& match() const { return *runtime.match; }
};

// Both go by one clock of their own, so that nothing depends on how fast this machine is.
class Loopback {
 public:
  Loopback(Runtime& host_runtime, Runtime& guest_runtime, room::ScreenHost& guest_screens)
      : host{host_runtime, room::multiplayer_host()}, guest{guest_runtime, guest_screens} {
    bind_multiplayer_screens(host.runtime);
    // The guest takes its rules, digest and wire rules from the host's lobby, so both sides enter
    // the battle room with the same ones.
    const room::Lobby& lobby = host.screens.lobby;
    room::multiplayer_bind_assets(&guest.runtime.assets, guest.screens);
    room::multiplayer_bind_rules(lobby.rules, lobby.rules_digest, guest.screens);
    room::multiplayer_bind_wire_rules(lobby.wire_rules, lobby.banner, guest.screens);
    net_bind_multiplayer(guest.play, guest.screens);
    require(host.play.connection && guest.play.connection, "there is no connection");

    // Gives 20000 to 29999. It is drawn once, before the loop, because both machines need the same
    // port to find each other; a port from the options takes its place.
    const auto port = static_cast<u16>(20'000 + std::random_device{}() % 10'000);  // beside games that run here
    for (Machine* machine : {&host, &guest}) {
      auto& config = machine->play.connection->host;
      config.enumeration_port = netgame_context().options.enumeration_port.value_or(port);
      // The clock is a static member, so these lambdas can read it without capturing anything.
      config.now_ms = [](void*) { return now_ms; };
      machine->screens.clock = [] { return now_ms; };
    }
    // Both machines run on one thread: while the guest waits for an answer, the host must be
    // pumped from within that wait or it could never give one. The hook captures this object,
    // which is why copying is deleted and the destructor clears the hook.
    guest.play.connection->while_waiting = [this] { net_connection_pump(*host.play.connection, 0); };
  }
  Loopback(const Loopback&) = delete;
  ~Loopback() { guest.play.connection->while_waiting = {}; }

  // One frame of both, without a tick.
  void frame() {
    now_ms += frame_ms;
    for (Machine* machine : {&host, &guest}) {
      // The screens are ticked only until a match is shared or its start is due; from then on only
      // the network part of the frame runs.
      if (!machine->play.shared && !machine->play.start_due) room::multiplayer_tick(machine->screens);
      net_frame(machine->play);
      net_connection_flush(*machine->play.connection);
    }
    // The game clock is made up, but packets need some real time to pass between the sockets.
    std::this_thread::sleep_for(std::chrono::milliseconds{1});
  }

  void await(const std::function<bool()>& done, const std::string& failure) {
    for (u32 i = 0; i < longest_wait_frames && !done(); ++i) frame();
    require(done(), failure);
  }

  // Both sides send before either receives. With both false the guest neither ticks nor flushes
  // but still receives, so to the host it looks silent; the stall check depends on that.
  void pump(bool both) {
    now_ms += frame_ms;
    tick(host);
    if (both) tick(guest);
    std::this_thread::sleep_for(std::chrono::microseconds{500});
    net_frame(host.play);
    both ? net_frame(guest.play) : net_receive(guest.play);
  }

  Machine host, guest;

 private:
  static void tick(const Machine& machine) {
    follow_send_switches(machine.play);
    net_simulation_step(machine.play);
    raise_match_fault(machine.match());
    // Flushed last, so that what the step queued leaves within the same tick.
    net_connection_flush(*machine.play.connection);
  }

  static inline u32 now_ms = 0;
};

// --- The battle room ---

void open_game_list(const Machine& machine, std::string_view name) {
  // Text goes into the top panel, so each field can be filled only when its panel is up: the
  // address after SELECT, the nickname once the game list is open.
  room::multiplayer_open(machine.screens);
  machine.click("SELECT");
  machine.type("ADDRESS", "127.0.0.1");
  machine.click("OK");
  require(machine.screens.screen == room::MultiplayerScreen::game_list, "the game list did not open");
  machine.type("NICKNAME", name);
}

void host_game(const Machine& host, bool cheats) {
  open_game_list(host, "Host");
  host.click("STARTNEW");
  host.type("GAMENAME", "Loopback");
  host.click("OK");
  require(host.screens.screen == room::MultiplayerScreen::battle_room, "the game could not be created");
  room::Lobby& lobby = host.screens.lobby;
  // A map the lobby already has is kept; otherwise the first in the list is taken, and an empty
  // list fails the check.
  if (!room::lobby_has_map(lobby)) {
    const auto maps = lobby.maps.list();
    require(!maps.empty() && lobby.maps.select(maps.front()), "the game has no map for several players");
    room::take_selected_map(lobby);
  }
  PlayerSetupInfo& setup = room::local_info(lobby);
  room::set_option(setup, setup_option::cheats, cheats);
  room::set_option(setup, setup_option::watchers_allowed, true);
  room::set_commander_mode(setup, 0);  // the match outlasts its commanders
  // Published after the map and the options are set, so that the session goes out with them.
  room::lobby_publish_session(lobby);
}

void meet(Loopback& both, const NetgameOptions& options) {
  Machine &host = both.host, &guest = both.guest;
  // A run with a computer player forbids cheats and the other runs allow them, so between them the
  // cheat check meets both cases.
  host_game(host, !options.loopback_computer);
  open_game_list(guest, "Guest");
  guest.click(options.loopback_watcher ? "WATCH" : "JOINGAME");
  require(guest.screens.screen == room::MultiplayerScreen::battle_room,
          "the guest could not join: " + guest.screens.message);
  u32 players = 2;
  // Captures players by reference: when a computer player is added below, the same test waits for
  // three instead of two.
  const auto all_seated = [&] { return host.seated() == players && guest.seated() == players; };
  both.await(all_seated, "the two did not see each other");
  // A watcher needs somebody for the host to play against.
  if (options.loopback_computer || options.loopback_watcher) {
    // The call gets 2 and the count then becomes 3. The guest's lobby adds the computer player in
    // a computer run, the host's in a watcher run.
    room::lobby_add_computer((options.loopback_computer ? guest : host).screens.lobby, static_cast<i32>(players++));
    both.await(all_seated, "the computer player was not seated");
  }
  for (Machine* machine : {&guest, &host}) {
    // Each side must have taken the host's map before it presses READY0.
    both.await([&] { return room::lobby_has_host_map(machine->screens.lobby); }, "the host's map was not taken");
    machine->click("READY0");
  }
  both.await([&] { return host.offers("START"); }, "the host cannot start");
  host.click("START");
  // The guest changes his mind too late.
  room::set_option(room::local_info(guest.screens.lobby), setup_option::watching, !options.loopback_watcher);
  both.await([&] { return loaded_net_match(host.play) && loaded_net_match(guest.play); }, "the match did not begin");
}

// --- The match ---

// The cheapest that drives and shoots.
u16 fighter_type(const World& world) {
  // Type 0 stands for none found, which is why the search starts at 1. Among equal costs the
  // lowest index stays.
  u16 best = 0;
  for (u16 type = 1; type < world.unit_def_count; ++type) {
    const UnitDef& def = world.unit_defs[type];
    constexpr u32 wanted = unit_flag_available | unit_flag_has_weapons;
    // The mask covers wanted and unwanted flags together, so equality with wanted means that both
    // wanted flags are set and that neither flying nor floating is.
    if (def.bmcode != 1 || (def.unit_flags & (wanted | unit_flag_can_fly | unit_flag_floater)) != wanted) continue;
    if (best == 0 || def.build_cost_metal < world.unit_defs[best].build_cost_metal) best = type;
  }
  return best;
}

// Each human's army begins near the middle between the commanders, and goes for the other's.
void send_army(const Machine& machine) {
  constexpr i32 army = 6, gap = 40 * whole;
  Match& match = machine.match();
  const World& world = match.world;
  const Unit& own = world.units[world.players[world.local_player].first_unit];
  // A side whose first unit is not alive sends no army.
  if (!lives(own)) return;
  const auto enemy =
      std::ranges::find_if(match.state.units, [&](const Unit& u) { return lives(u) && u.player_id != own.player_id; });
  require(enemy != match.state.units.end(), "the other commander has not appeared");
  // The camp lies a third of the way to the enemy: from x 0 towards x 900 it is at 300.
  const FixedVec3 goal{enemy->x, enemy->y, enemy->z},
      camp{own.x + (goal.x - own.x) / 3, 0, own.z + (goal.z - own.z) / 3};
  issue_ground_move(match, own.index, camp, false);
  for (i32 i = 0; i < army; ++i) {
    // The six units stand in two rows of three, 40 apart. The rows begin one gap beyond the camp,
    // which leaves the spot itself to the commander.
    const auto* unit = match.create(
        {world.local_player, fighter_type(world), {camp.x + i % 3 * gap, 0, camp.z + (1 + i / 3) * gap}, 1});
    require(unit, "an army could not be made");
    issue_patrol(match, unit->index, goal, false);
  }
}

void compare_census(Loopback& both) {
  const auto set_paused = [&](bool paused) {
    // The assignment pauses the host's own clock and passes the same value on to the guest.
    net_pause_key(both.host.play, match_clock(both.host.runtime).paused = paused);
    both.await([&] { return match_clock(both.guest.runtime).paused == paused; }, "the pause did not reach the guest");
  };
  set_paused(true);
  // No tick runs during these frames, so what is still under way can arrive and both worlds settle
  // before they are compared.
  for (u32 i = 0; i < pause_frames; ++i) both.frame();
  const World& world = both.host.match().world;
  const std::string difference = net::census_difference(net::census(world), net::census(both.guest.match().world));
  require(difference.empty(), "the machines differ at tick " + std::to_string(world.game_tick) + ": " + difference);
  for (const Machine* machine : {&both.host, &both.guest}) {
    // Equal worlds are not enough: a record that either side refused also fails the check.
    require(machine->play.shared->net.refused_records == 0, machine->play.shared->net.last_refusal);
  }
  set_paused(false);
}

void play(Loopback& both, u32 ticks) {
  constexpr u32 arrival_ticks = 10;
  const World &here = both.host.match().world, &there = both.guest.match().world;
  // The unit index is read from the host's world and used in both worlds. The starting place
  // leaves out the height, so only movement over the ground counts.
  const u16 commander = here.players[here.local_player].first_unit;
  const FixedVec3 start{here.units[commander].x, 0, here.units[commander].z};
  for (u32 tick = 1; tick <= ticks; ++tick) {
    both.pump(true);
    // By the tenth tick each commander should have appeared on the other machine, which send_army
    // requires.
    if (tick == arrival_ticks) {
      send_army(both.host);
      send_army(both.guest);
    }
    // With 700 ticks the comparison falls on ticks 300, 600 and 700; with 600 the last one is not
    // done twice.
    if (tick % census_ticks == 0 || tick == ticks) compare_census(both);
  }
  // Runs shorter than 300 ticks are excused, as the commander may not have got far enough on the
  // guest's machine.
  require(ticks < census_ticks || FixedVec3{there.units[commander].x, 0, there.units[commander].z} != start,
          "the host's commander did not move on the guest's machine");
  u32 units = 0, losses = 0;
  for (const Player& player : here.players) {
    units += player.units_owned;
    losses += player.losses;
  }
  std::printf("net loopback check: after %u ticks both machines agree on %u units and %u losses\n", ticks, units,
              losses);
}

void require_shared_camera(Loopback& both) {
  const auto& cameras = both.guest.runtime.shared_cameras.make().cameras;
  require(cameras[both.host.match().world.local_player].has_value(), "the watcher was not told where the host looks");
}

void part(Loopback& both) {
  // The seat is read while the guest still has its match; after that, only the host's world can
  // tell of him.
  const u8 seat = both.guest.match().world.local_player;
  leave_match(both.guest.runtime);
  const Player& guest = both.host.match().world.players[seat];
  both.await([&] { return guest.leave_reason != 0; }, "the host did not see the guest leave");
  require(guest.units_owned == 0, "the guest's units outlasted it");
  leave_match(both.host.runtime);
  require(!net_session_open(both.host.play), "the session outlasted its match");
}

}  // namespace

int run_net_loopback_check(Runtime& runtime, u32 ticks) {
  room::ScreenHost guest_screens;
  // The guest shares options, assets and extension with the given runtime. It and its screens are
  // declared before the loopback, so they are still there when its destructor clears the hook.
  Runtime guest{runtime.options, runtime.assets, runtime.extension, nullptr, nullptr, nullptr};
  Loopback both{runtime, guest, guest_screens};
  meet(both, netgame_context().options);
  const SessionPump pump = [&both](bool two) { both.pump(two); };
  play(both, ticks);
  if (netgame_context().options.loopback_watcher) require_shared_camera(both);
  check_console_session_cheats(runtime, guest, pump);
  check_console_network_session(runtime, guest, pump);
  // Compared once more, because the console checks dropped frames and held the guest back, and the
  // worlds must agree even after that.
  compare_census(both);
  part(both);
  std::puts("net loopback check: passed");
  return 0;
}

}  // namespace zq::app
