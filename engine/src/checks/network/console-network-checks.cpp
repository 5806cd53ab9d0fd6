/*
 * Types console commands into a running match and tests what they did to the game state, to the
 * posted message lines and, where there is a peer, to the other machine's world. The offline check
 * types through the callback it is given; the two-machine checks wrap both runtimes in a Session
 * and advance them with the caller's pump, either a fixed number of times or until a condition
 * holds. The two-machine steps share one live match, so each starts from the state that the step
 * before it left.
 */
#include "checks/network/console-network-checks.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <thread>

#include "app/controls/input/dispatch.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/match-messages.h"
#include "app/match/menus/match-menus.h"
#include "app/match/setup/seats/seating.h"
#include "app/outside/network/network-play.h"
#include "checks/console/console-driver.h"
#include "checks/synthetic-clicks.h"
#include "sim/rules/scenario/player-setups.h"
#include "sim/rules/scenario/scenario.h"
#include "ui/frontend/game-settings-sheet.h"
#include "ui/hud/players/team-panels.h"

namespace zq::app {
namespace {

constexpr const char* no_launch = "Page command requires game launch from the Quillmoor.";
// Bounds a wait in pumps, not in time: a condition that still fails after 200 pumps of both
// machines fails the check.
constexpr int most_pumps = 200;

// A command's answer stands before the echo of its line.
std::string answer(Runtime& runtime) {
  const auto lines = match_message_lines(runtime);
  // With the lines "Ok." and "<Host> +drop" at the end, this gives "Ok.". Fewer than two lines
  // give an empty text, so the caller's comparison fails and nothing is read before the start.
  return lines.size() < 2 ? "" : lines[lines.size() - 2];
}

// Wants the whole line, name prefix included, and looks through all the lines returned, not just
// the newest; mentions() is satisfied by a part of a line.
bool has_line(Runtime& runtime, const std::string& line) {
  return std::ranges::count(match_message_lines(runtime), line) != 0;
}

bool mentions(Runtime& runtime, std::string_view words) {
  return std::ranges::any_of(match_message_lines(runtime),
                             [&](const auto& line) { return line.find(words) != line.npos; });
}

// Looks a player up by network id, so the caller need not rely on both machines using the same
// slot for him. Inactive slots are passed over even if their id fits, and no match gives null.
const Player* player_with_id(const World& world, i32 id) {
  for (const Player& player : std::span{world.players}.first(player_count)) {
    if (player.active && player.network_id == id) return &player;
  }
  return nullptr;
}

// Null when the local player has no slot below player_count. The share check dereferences the
// result untested, so its caller must first require that it is there.
const PlayerSetupInfo* own_setup(const World& world) {
  return world.local_player < player_count ? sim::scenario::setup_of(world, world.players[world.local_player])
                                           : nullptr;
}

// One machine of two.
struct Session : ConsoleDriver {
  // Keeps references only: both runtimes and the pump must outlive the session. Commands are
  // entered at the first runtime, while the second is only looked at through its match.
  Session(Runtime& own, Runtime& other, const SessionPump& pumping, const char* topic)
      : ConsoleDriver(own, topic), play(NetworkPlay::of(own)), peer(other), pump(pumping) {}

  void pump_times(int count) const {
    while (count--) pump(true);
  }
  // Tests before each pump, so a condition that already holds costs none, and once more at the
  // end, so one met by the last pump still passes. The condition is therefore evaluated repeatedly
  // and should change nothing.
  void await(const std::function<bool()>& done, std::string_view failure) const {
    for (int i = 0; i < most_pumps && !done(); ++i) pump(true);
    require(done(), failure);
  }
  i32 own_id() const { return world.players[world.local_player].network_id; }
  // Finds this machine's player as the peer's world holds him, or null if the peer has no active
  // slot with that id. It searches afresh on each call.
  const Player* seen_by_peer() const { return player_with_id(peer.match->world, own_id()); }
  std::string prefix() const { return "<" + ui::hud::player_name(world.players[world.local_player]) + "> "; }

  NetworkPlay& play;
  Runtime& peer;
  const SessionPump& pump;
};

// --- Between two machines ---

void check_share_toggles(const Session& check) {
  constexpr struct {
    const char *line, *name;
    u8 bit;
  } toggles[] = {{"+sharemetal", "ShareMetal", setup_flag::shares_metal},
                 {"+shareenergy", "ShareEnergy", setup_flag::shares_energy},
                 {"+sharemapping", "ShareMapping", setup_flag::shares_mapping},
                 {"+shareradar", "ShareRadar", setup_flag::shares_radar}};
  // Masks out the other setup flags, so that the comparisons below concern these four bits alone.
  constexpr u8 all = toggles[0].bit | toggles[1].bit | toggles[2].bit | toggles[3].bit;
  const auto bits = [&] { return own_setup(check.world)->flags & all; };
  const auto peer_agrees = [&] {
    const Player* seen = check.seen_by_peer();
    return seen && (sim::scenario::setup_of(check.peer.match->world, *seen)->flags & all) == bits();
  };
  // Each bit is flipped once by its own command and once more by +shareall, so the end must equal
  // the start. With only metal and mapping on, the single toggles leave energy and radar on, and
  // +shareall brings metal and mapping back.
  const int at_first = bits();
  for (const auto& toggle : toggles) {
    const int before = bits();
    check.enter(toggle.line);
    // The exclusive or demands that this bit changed and that the other three did not.
    check.require(bits() == (before ^ toggle.bit), toggle.line, " did not toggle its bit");
    // The expected notice is built from the bit as it stands after the toggle: one that was off
    // must be announced as ON.
    check.require(has_line(check.runtime, joined("Toggled ", toggle.name, " to: ", bits() & toggle.bit ? "ON" : "OFF")),
                  toggle.line, " posted no notice");
    check.await(peer_agrees, "a share toggle did not reach the peer");
  }
  check.enter("+shareall");
  check.require(bits() == at_first, "+shareall did not toggle all four bits");
  check.await(peer_agrees, "+shareall did not reach the peer");
}

void check_compression(const Session& check) {
  const auto say_long_line = [&] {
    const auto& traffic = check.play.connection->packets.traffic;
    // This is a copy, while traffic stays a reference to the live counters; the differences below
    // thus cover just the frames of these three pumps.
    const auto before = traffic;
    net_say(check.play, std::string(60, 'a'));
    check.pump_times(3);
    return std::pair{traffic.frames_sent - before.frames_sent, traffic.frames_stored - before.frames_stored};
  };
  check.enter("+compression");
  check.require(check.play.link.compression_off, "+compression did not turn compression off");
  check.require(answer(check.runtime) == "Ok.  Outgoing packet compression turned OFF",
                "+compression posted no OFF notice");
  const auto [plain_sent, plain_stored] = say_long_line();
  // Without the test for more than zero, the equality would also pass when no frame was sent at
  // all.
  check.require(plain_sent > 0 && plain_stored == plain_sent, "a frame was compressed with compression off");
  check.enter("+compression");
  check.require(!check.play.link.compression_off, "+compression did not turn compression on");
  check.require(answer(check.runtime) == "Ok.  Outgoing packet compression turned ON",
                "+compression posted no ON notice");
  const auto [sent, stored] = say_long_line();
  // One compressed frame is enough: 2 stored out of 3 sent passes, as short frames among them may
  // still go out as they are.
  check.require(stored < sent, "the repeated chat line was not compressed");
}

void check_stall(const Session& check) {
  auto& link = check.play.link;
  // A reference, so each test below reads the current value; -1 means that no peer is held to be
  // silent.
  const i32& silent = check.play.shared->net.silent_peer;
  // Pumps this machine alone, so the peer does not advance, and leaves real time between the two
  // pumps as well.
  const auto let_peer_be_silent = [&] {
    check.pump(false);
    std::this_thread::sleep_for(std::chrono::milliseconds{100});
    check.pump(false);
  };
  check.enter("+drop 0");
  check.require(link.no_drop, "+drop 0 did not set the no-drop bit");
  // With a timeout of zero even this short silence is long enough to count. The old value is kept
  // for putting back below.
  const i32 timeout = std::exchange(link.player_timeout, 0);
  let_peer_be_silent();
  check.require(silent == -1, "the stall check ran with Drop 0");
  check.enter("+drop 1");
  check.require(!link.no_drop, "+drop 1 did not clear the no-drop bit");
  let_peer_be_silent();
  const World& there = check.peer.match->world;
  // The silent peer is named by its network id, not by its slot, so the id is taken from the
  // peer's own world.
  check.require(silent == there.players[there.local_player].network_id, "the stall check did not name the silent peer");
  // Put back before the wait, because a timeout of zero could go on naming the peer silent between
  // two of its frames.
  link.player_timeout = timeout;
  check.await([&] { return silent == -1; }, "the stall did not clear");
}

void check_send_errors(const Session& check) {
  // The lookups below dereference this result without a test of their own.
  check.require(check.seen_by_peer(), "the peer has no slot for this machine");
  check.enter(cheat_passphrase);
  check.enter("+senderror 100");
  check.require(check.play.link.send_error == 100, "+senderror 100 did not set 100%");
  // Gives frames sent before the loss began time to arrive, so that they cannot move the peer's
  // last_heard_tick after it is read below.
  check.pump_times(10);
  const u64& dropped = check.play.connection->packets.traffic.frames_dropped;
  const u64 dropped_before = dropped;
  const u32 heard = check.seen_by_peer()->link.last_heard_tick;
  net_say(check.play, "lost in transit");
  check.pump_times(10);
  // Proves that frames were really attempted; otherwise the unchanged tick tested next could
  // simply mean that nothing was sent.
  check.require(dropped > dropped_before, "the dropped frames were not counted as sent");
  check.require(check.seen_by_peer()->link.last_heard_tick == heard, "a frame reached the peer at 100% loss");

  check.enter("+senderror 0");
  check.require(check.play.link.send_error == 0, "+senderror 0 did not clear the loss");
  net_say(check.play, "through again");
  check.await([&] { return has_line(check.peer, check.prefix() + "through again"); },
              "chat did not reach the peer after the loss ended");
  // Tested after the later line has arrived, so the missing line is not merely late.
  check.require(!has_line(check.peer, check.prefix() + "lost in transit"), "a dropped chat line reached the peer");
  check.enter("+Gap");
}

// --- Cheats ---

bool sheet_tells(Runtime& runtime, bool allowed) {
  using ui::frontend::SettingsLine;
  const auto sheet = ui::frontend::ingame_build_game_settings(game_settings_view(runtime));
  const auto label = std::ranges::find(sheet, "Cheat Codes:", &SettingsLine::text);
  // The value is the line after its label. A distance of 0 means that the label is missing and 1
  // that it comes last, so at least 2 is needed before label[1] may be read. The sheet must also
  // have no difficulty line.
  return sheet.end() - label >= 2 && label[1].text == (allowed ? "Allowed" : "Disallowed") &&
         std::ranges::count(sheet, "Difficulty:", &SettingsLine::text) == 0;
}

bool atm_follows(const ConsoleDriver& check, bool allowed) {
  // A reference to the live amount, with a copy taken before the command. If atm_amount were 1000,
  // 250 metal would have to become exactly 1250 when allowed and stay 250 when not, so nothing
  // else may change the metal meanwhile.
  const f32& metal = check.world.players[check.world.viewing_player].metal;
  const f32 before = metal;
  check.enter("+atm");
  return metal == before + (allowed ? check.console.atm_amount : 0);
}

void press_return(Runtime& runtime) {
  SDL_Event event = check_key_event(runtime, SDLK_RETURN);
  // The event handler needs this flag; its result is dropped here, so the key press cannot end the
  // caller's loop.
  bool running = true;
  handle_sdl_event(runtime, event, running);
}

}  // namespace

void check_console_network_commands(Runtime& runtime, const std::function<void(const char*)>& type) {
  const ConsoleDriver check{runtime, "console network check"};
  const auto& link = NetworkPlay::of(runtime).link;
  check.require(!(check.world.tick_flags & game_flag::network), "the match is a network game");
  const PlayerSetupInfo* setup = own_setup(check.world);
  check.require(setup, "no local lobby block");
  // A copy to compare with, while setup keeps pointing at the live block and shows what each
  // command does to it.
  const PlayerSetupInfo before = *setup;
  const bool compression_off = link.compression_off;
  for (const char* line :
       {"+sharemetal", "+shareenergy", "+sharemapping", "+shareradar", "+shareall", "+compression"}) {
    type(line);
    check.require(setup->flags == before.flags && setup->reserved_152 == before.reserved_152,
                  "a share toggle changed the lobby block");
  }
  check.require(link.compression_off == compression_off, "+compression changed the send option");
  // Searches all the lines still shown, so a notice from any of the six commands above is found,
  // not just one from the last.
  check.require(!mentions(runtime, "Toggled Share") && !mentions(runtime, "packet compression"),
                "a network toggle posted a notice");

  // The value comes in by reference and is read after the line is typed; passed by value, it would
  // show the state before the command.
  const auto expect = [&](const char* line, const auto& value, auto wanted, const char* failure) {
    type(line);
    check.require(value == wanted, failure);
  };
  expect("+drop 1", link.no_drop, false, "+drop 1 left the no-drop bit set");
  expect("+drop 0", link.no_drop, true, "+drop 0 did not set the no-drop bit");
  // A number other than 0 clears the bit, just as 1 does, while the next line shows that a missing
  // number counts as 0.
  expect("+drop 7", link.no_drop, false, "+drop 7 did not clear the no-drop bit");
  expect("+drop", link.no_drop, true, "+drop without a value did not set the no-drop bit");
  type("+drop 1");
  type("+page");
  check.require(answer(runtime) == "Syntax: page <user> <text>", "+page posted no syntax line");
  type("+page someone hello there");
  check.require(answer(runtime) == no_launch, "+page did not ask for an active launch");
  type("+p someone hello");
  check.require(answer(runtime) == no_launch, "+p is not the page command");
  type(cheat_passphrase);
  expect("+senderror 30", link.send_error, 30u, "+senderror 30 did not set 30%");
  // The order makes each result visible: two values must leave the 30 alone, 101 must turn it into
  // 0 and not into 100, and 100 is set before -1 so that the last 0 is a change. The loss ends at
  // 0.
  expect("+senderror 40 50", link.send_error, 30u, "+senderror with two values changed the loss");
  expect("+senderror 101", link.send_error, 0u, "+senderror 101 did not become 0");
  expect("+senderror 100", link.send_error, 100u, "+senderror 100 did not set 100%");
  expect("+senderror -1", link.send_error, 0u, "+senderror -1 did not become 0");
  check.tell(
      "share toggles and +compression idle offline, +drop sets and clears its bit, +page and +p need an active launch, "
      "+senderror keeps 0..100");
}

void check_console_network_session(Runtime& runtime, Runtime& peer, const SessionPump& pump) {
  constexpr const char* topic = "console network session check";
  // Thrown by hand because the session that offers require() does not exist yet. Its helpers read
  // the peer's match without testing for it.
  if (!loaded_net_match(NetworkPlay::of(runtime)) || !runtime.match || !peer.match) {
    throw std::runtime_error(std::string{topic} + ": no network match");
  }
  const Session check{runtime, peer, pump, topic};
  check.require(check.world.tick_flags & game_flag::network, "the game is not live");
  check.require(loaded_net_match(NetworkPlay::of(peer)), "the peer has no network match");
  check.require(own_setup(check.world), "no local lobby block");
  check_share_toggles(check);
  check_compression(check);
  check_stall(check);
  check.enter("+page someone hello");
  check.require(answer(runtime) == no_launch, "+page did not ask for an active launch");
  check_send_errors(check);
  check.tell(
      "share toggles reached the peer, +compression sent stored frames, +drop 0 held the stall check, +senderror 100 "
      "dropped every frame");
}

void check_console_session_cheats(Runtime& runtime, Runtime& peer, const SessionPump& pump) {
  constexpr const char* topic = "console cheat check";
  // The same two machines seen from either side. One pump serves both, since the waits here
  // advance both machines at once.
  const Session check{runtime, peer, pump, topic}, other{peer, runtime, pump, topic};
  for (Runtime* machine : {&runtime, &peer}) {
    check.require(match_session_kind(*machine) == data::campaign::SessionKind::multiplayer,
                  "the loopback is not a multiplayer session");
  }
  const u8 host = sim::scenario::host_player_index(check.world);
  // The host's block is read from this machine's world, and both consoles and both settings sheets
  // are then held against that one value.
  const PlayerSetupInfo* setup =
      host < player_count ? sim::scenario::setup_of(check.world, check.world.players[host]) : nullptr;
  check.require(setup, "no host is seated");
  const bool allowed = setup->options & setup_option::cheats;
  check.require(check.console.session_cheats == allowed && other.console.session_cheats == allowed,
                "a machine's cheat flag is not the host's CHEATING option");
  check.require(sheet_tells(runtime, allowed) && sheet_tells(peer, allowed),
                "the Game Settings sheet does not show the host's CHEATING option");

  check.enter("+clock");
  // Of the typed lines, option commands such as +clock must stay out of the match report, while
  // +atm must enter it even when it is refused.
  check.require(check.play.report.last_line != check.prefix() + "+clock", "an option command's echo was reported");
  check.require(atm_follows(check, allowed),
                allowed ? "+atm did not run with cheats allowed" : "+atm ran with cheats disallowed");
  check.require(check.play.report.last_line == check.prefix() + "+atm", "the +atm line was not reported");
  check.await([&] { return has_line(peer, check.prefix() + "+atm"); }, "the +atm line did not reach the peer");
  // A watcher's Enter must not open a chat line, so no +atm can be typed there; a playing peer
  // repeats the test in the other direction.
  if (local_player_watches(peer)) {
    press_return(peer);
    check.require(!chat_open(peer), "Enter opened the watcher's chat line");
  } else {
    check.require(atm_follows(other, allowed), "the peer's +atm did not follow the host's CHEATING option");
    check.await([&] { return has_line(runtime, other.prefix() + "+atm"); },
                "the peer's +atm line did not reach this machine");
  }
  check.tell("both machines take the host's CHEATING option (", allowed ? "allowed" : "disallowed", "), +atm ",
             allowed ? "ran" : "was refused", " and its line reached the peer and the match report");
}

}  // namespace zq::app
