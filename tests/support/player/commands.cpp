/*
 * Runs one line of text as a command against a running game and answers what the command wrote.
 * The first word picks an entry of the table near the end, and its function reads the other words
 * from the same stream, in order, through a Call that also collects the output. Some commands only
 * ask; others click, give orders, or send records to other machines. A few install hooks that go
 * on adding to variables of this file after the command has ended, and later commands read those.
 */
#include "support/player/commands.h"

#include <SDL3/SDL.h>

#include <ctime>
#include <sstream>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/match/match-clock.h"
#include "app/match/setup/meteors.h"
#include "app/match/view/game-speed.h"
#include "app/outside/network/network-play.h"
#include "app/outside/network/recordings/playback.h"
#include "app/outside/network/starting/launch.h"
#include "app/outside/network/starting/netgame-options.h"
#include "app/outside/stage/stage-direction.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "base/scoped-value.h"
#include "checks/network/multiplayer-hands.h"
#include "checks/synthetic-clicks.h"
#include "data/legacy-defs.h"
#include "netgame/match/census.h"
#include "netgame/session/engine.h"
#include "network/relay/relay-client.h"
#include "network/rooms/active-relay.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/units/gifts.h"
#include "sim/rules/combat/combat-state.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/multiplayer/screen-host.h"
#include "view/world-view.h"

namespace zq::test {
namespace {

using namespace app;
namespace room = ui::frontend_multiplayer;

// What each command gets: the runtime and the unread words from the base, and `out` for the
// answer. The checks below rely on fail() not coming back, since they use the pointer right after
// it.
struct Call : StageCall {
  std::ostream& out;

  // Takes the next word off the line, so the order of calls is the order of arguments. A command
  // that needs a value twice must keep it.
  template <class T = std::string>
  T next() const {
    T value{};
    read(": an argument is missing", value);
    return value;
  }
  // Also called for the check alone, by commands that must not go on without a match.
  sim::match_runtime::Match& match() const {
    if (!runtime.match) fail(": no match runs");
    return *runtime.match;
  }
  // Uses up one word, the control's name, at each call.
  const room::Control& control() const {
    const room::Control* found = panel_control(room::multiplayer_top_panel(), next());
    if (!found) fail(": there is no such control");
    return *found;
  }
  FixedVec3 point() const {
    // X is read in a statement of its own, so that it comes off the line before Z.
    const i32 x = next<i32>();
    return stage_ground_point(runtime, {x, next<i32>()});
  }
};

// --- The screens ---

void tell_screen(const Call& call) {
  switch (call.runtime.state.screen) {
    case Screen::main_menu:
      call.out << "main_menu";
      break;
    case Screen::loading:
      call.out << "loading";
      break;
    case Screen::match:
      call.out << "match";
      break;
    case Screen::campaign_end:
      call.out << "scores";
      break;
    default:
      // All other screens are left to the multiplayer code to name.
      call.out << multiplayer_screen_name();
  }
}

void press(const Call& call) {
  const std::string name = call.next();
  // Outside the multiplayer screens a click goes by name alone, and a "right" after it is not
  // looked at.
  if (!room::multiplayer_showing()) return exercise_click(call.runtime, name);
  click_multiplayer_control(call.runtime, name, call.rest() == "right");
}

void press_if_usable(const Call& call) {
  const room::Control& control = call.control();
  // Settled before the click, which may change the control or the whole screen. Asking and
  // clicking in one command also leaves no frame between the two.
  const bool usable = control.active && !control.grayed;
  if (usable) click_multiplayer_control(call.runtime, control.name, false);
  call.out << (usable ? "yes" : "no");
}

void tell_seats(const Call& call) {
  const room::Lobby& lobby = room::multiplayer_lobby();
  for (const Player& player : room::seats(*lobby.game)) {
    const PlayerSetupInfo& setup = player_info(lobby, player);
    if (!player.active) continue;
    // The braces turn small numbers into int; a stream would write a byte as a character.
    call.out << player.name << " colour " << int{setup.colour} << " side " << int{setup.side} << " team "
             << int{player.team} << (room::has_option(setup, setup_option::ready) ? " ready" : "")
             << (slot_watches(lobby, player) ? " watching" : "") << "\n";
  }
}

void tell_left_out(const Call& call) {
  const room::Lobby& lobby = room::multiplayer_lobby();
  // Entry 0 is passed over, as in the list of types below; a type number of 0 marks an empty unit
  // slot elsewhere here.
  for (std::size_t i = 1; i < lobby.units.size(); ++i) {
    const room::UnitSyncRecord record = unit_sync_lookup(lobby, lobby.units[i].id);
    // Either one missing is enough: a unit that is enabled but not agreed on is left out too.
    if (!record.agreed || !record.enabled) call.out << lobby.units[i].file_name << " ";
  }
}

// What the uppermost dialog says, on one line.
void tell_dialog(const Call& call) {
  const ui::frontend_dialogs::Dialog* dialog = ui::frontend_dialogs::dialog_top();
  // With no dialog open the answer is empty, which is not a failure.
  if (!dialog) return;
  for (const auto& gadget : dialog->resources.layout) {
    if (const auto* label = std::get_if<ui::gui_layout::LabelFields>(&gadget.fields)) call.out << label->text << " ";
  }
}

// The number of the unit's slider, once it has been scrolled into view.
void show_restriction(const Call& call) {
  const room::ScreenHost& host = room::multiplayer_host();
  const std::string name = call.next();
  // `i` counts along with the entries, and the last step of the loop body moves it on. A name that
  // is not in the list gives an empty answer.
  for (i32 i = 0; const room::RestrictEntry& entry : host.restrictions.entries) {
    if (host.lobby.units[entry.unit].file_name == name) {
      click_multiplayer_row(call.runtime, "DESCLIST", entry.details);
      // Must be read after the click, which may scroll the list. Entry 12 with entry 9 on top
      // gives slider 3.
      call.out << i - host.restrictions.first_entry;
    }
    ++i;
  }
}

// --- The match ---

void tell_outcome(const Call& call) {
  const EndgameState* end = call.runtime.endgame.get();
  // The match kept for the end screen comes first, since the running one may be gone by then. Only
  // without it is call.match() reached, which fails when no match runs.
  call.out << (end && end->match ? end->match->outcome : call.match().contest->outcome);
}

void tell_sides(const Call& call) {
  const World& world = call.match().world;
  for (const Player& player : world.players) {
    if (!player.active) continue;
    // `setup_index` counts from 1 and the array from 0.
    call.out << "colour " << int{world.setups[player.setup_index - 1].colour} << " team " << int{player.team}
             << " allies";
    // Writes the seat numbers of the allies: flags set at 0 and 2 give " 0 2".
    for (u32 i = 0; i < player_count; ++i) call.out << (player.allies[i] ? " " + std::to_string(i) : "");
    call.out << "\n";
  }
}

void tell_types(const Call& call) {
  const World& world = call.match().world;
  for (u32 i = 1; i < world.unit_def_count; ++i)
    call.out << world.unit_defs[i].unit_name << " " << world.unit_defs[i].unit_limit << "\n";
}

void tell_units(const Call& call) {
  const World& world = call.match().world;
  // The remainder keeps any number within the array of players, so a seat too high wraps round
  // instead of failing.
  for (const Unit& unit : player_units(world, world.players[call.next<u32>() % player_count])) {
    // Skips empty slots, whose type is 0, and units that no longer live.
    if (!unit.type_index || !lives(unit)) continue;
    // Positions are fixed point with 16 bits of fraction, and the shift leaves the whole part:
    // 0x00288000, which is 40.5, gives 40.
    call.out << unit.index << " " << definition_of(world, unit)->unit_name << " " << (unit.x >> 16) << " "
             << (unit.z >> 16) << " " << unit.health << " " << unit.build_remaining << "\n";
  }
}

void tell_log(const Call& call) {
  for (const MessageEntry& entry : call.runtime.view->messages) {
    // Entries that hold no text are left out.
    if (entry.text[0]) call.out << room::text_of(entry.text) << "\n";
  }
}

void spawn(const Call& call) {
  // Read as a wide number and then narrowed, since streams take a byte type for a character.
  const u8 player = static_cast<u8>(call.next<u32>());
  const std::string type = call.next();
  const i32 x = call.next<i32>(), z = call.next<i32>();
  // Only for the check: nothing is spawned without a match.
  call.match();
  spawn_stage_unit(call, {player, stage_type(call, type), {x, z}, 0}, type);
  // Read after the spawn, which is what sets the number told here.
  call.out << stage_state(call.runtime).current_unit;
}

// Reads the unit and the kind first; what follows depends on the kind. So "order 12 move 300 400"
// takes a point, "order 12 attack 15" another unit, and "order 12 stop" nothing more.
void order(const Call& call) {
  sim::match_runtime::Match& match = call.match();
  const u16 unit = call.next<u16>();
  const std::string kind = call.next();
  if (kind == "build") {
    // Read ahead of the call. As an argument beside call.point() it could be read after the point,
    // for C++ leaves that order open.
    const u16 type = stage_type(call, call.next());
    issue_mobile_build(match, unit, type, call.point(), false, 0);
  } else if (kind == "produce") {
    issue_building_build(match, unit, stage_type(call, call.next()), 1, true);
  } else if (kind == "move") {
    issue_ground_move(match, unit, call.point(), false);
  } else if (kind == "patrol") {
    issue_patrol(match, unit, call.point(), false);
  } else if (kind == "unload") {
    issue_unload(match, unit, call.point(), false);
  } else if (kind == "clear") {
    issue_feature_reclaim(match, unit, call.point(), false);
  } else if (kind == "attack") {
    issue_attack_command(match, unit, call.next<u16>(), false);
  } else if (kind == "help") {
    issue_help_build(match, unit, call.next<u16>(), false);
  } else if (kind == "reclaim") {
    issue_reclaim(match, unit, call.next<u16>(), false);
  } else if (kind == "capture") {
    issue_capture(match, unit, call.next<u16>(), false);
  } else if (kind == "load") {
    issue_load(match, unit, call.next<u16>(), false);
  } else if (kind == "stop") {
    issue_stop(match, unit);
  } else {
    call.fail(": there is no such order");
  }
}

// Plays the recording to its end, and tells the census wherever somebody says "census at", with an empty line after it.
void tell_replayed_pauses(const Call& call) {
  namespace net = zq::netgame::match;
  NetworkPlay& play = NetworkPlay::of(call.runtime);
  if (!play.replay) call.fail(": no recording plays");
  session::demo::DemoSession& session = *play.replay->session;
  // Sees each record as the replay passes it on, so the census shows the world as it stands at
  // that moment and not at the end of the recording.
  session.net.host.observe = [&](const net::Passage&, net::Bytes record) {
    const auto chat = net::decode<net::Chat>(record);
    // Records of other kinds give no chat. The phrase may stand anywhere in the text.
    if (chat && std::ranges::search(chat->text, std::string_view{"census at"}))
      call.out << net::census(call.match().world) << "\n";
  };
  while (!demo_session_finished(session)) step_demo_frame(play);
  // The observer refers to `call`, which is gone once this command has returned.
  session.net.host.observe = {};
}

// --- Between machines ---

zq::netgame::match::NetMatch& net_match(const Call& call) {
  // The shared way for commands to reach the match between machines; it fails when there is none,
  // as in a match on one machine.
  auto* match = loaded_net_match(NetworkPlay::of(call.runtime));
  if (!match) call.fail(": no match between machines runs");
  return *match;
}

void say_to_all(const Call& call) {
  // Holds for this one line; the chat mode that the player has chosen comes back afterwards.
  const base::ScopedValue everybody{call.runtime.view->chat_mode, u8{0}};
  net_say(NetworkPlay::of(call.runtime), call.rest());
}

// PERCENT, or "again" for what the command line has said.
void set_loss(const Call& call) {
  const std::string word = call.next();
  // Takes effect on the link at once. A word that is neither "again" nor a number makes std::stoi
  // throw.
  NetworkPlay::of(call.runtime).link.send_error =
      static_cast<u32>(word == "again" ? netgame_context().switches.send_error : std::stoi(word));
}

// Reads decimal numbers up to the first word that is none, and keeps the low eight bits of each:
// "4 300" gives 4 and 44. Empty text gives an empty record, by which flood() knows that none was
// given.
std::vector<u8> record_of(const std::string& text) {
  std::vector<u8> record;
  std::istringstream numbers{text};
  for (int byte = 0; numbers >> byte;) record.push_back(static_cast<u8>(byte));
  return record;
}

// The bytes go out as given, with no check that they form a valid record.
void forge(const Call& call) { net_match_send(net_match(call), 0, record_of(call.rest())); }

// Says a record COUNT times in a row, or without one that second after second has gone by for this player's units.
void flood(const Call& call) {
  namespace net = zq::netgame::match;
  net::NetMatch& match = net_match(call);
  // A copy: the records run ahead of the match while its own tick stays. From tick 900 a count of
  // 3 says 930, 960 and 990.
  i32 tick = match.match->world.game_tick;
  int count = call.next<int>();
  // This loop leaves `count` at -1, so the one after it does not run as well.
  if (const auto given = record_of(call.rest()); !given.empty())
    while (count-- > 0) net_match_send(match, 0, given);
  for (; count > 0; --count) {
    net::RecordWriter record;
    // Kind, sender and tick are written in this order, and no unit follows them.
    std::tuple fields{net::Kind::unit_states, match.own_machine, tick += 30};
    std::apply(record, fields);
    net_match_send(match, 0, record.bytes);
  }
}

// What no program of the game would send, to everybody in the online room.
void send_noise(const Call& call) {
  kry::network::RelayClient* relay = kry::network::active_relay();
  // A send that the relay turns down is told with the same message as a missing room.
  if (!relay || !relay->send(0, std::array<u8, 3>{1, 2, 3}, true)) call.fail(": there is no online room");
}

// How long the main thread has worked at most from one frame to the next, in milliseconds, since this was asked last.
// What others do on this machine, and what the thread has waited for, does not count.
std::clock_t slowest_frame = 0;
// Reading sets the value back to 0, so each answer covers the time since the last one.
void tell_slowest_frame(const Call& call) { call.out << std::exchange(slowest_frame, 0); }

// From now on a line "out: SEAT" is kept for each player who loses the last unit. They outlast the match.
std::string players_out;
void watch_players(const Call& call) {
  // The hook can capture nothing, which is why the lines gather in a variable of this file.
  call.match().listeners->event_hooks.unit_died = [](void*, World& world, u16 unit,
                                                     const sim::match_runtime::KillOutcome&, bool) {
    const u8 seat = world.units[unit].player_id;
    // The dying unit is still counted when the hook runs, so 1 means that it was the last; 0 would
    // come too late.
    if (world.players[seat].units_owned == 1) players_out += "out: " + std::to_string(seat) + "\n";
  };
}

// All other units of its player destroy themselves, and this one is about to fall.
void leave_alone(const Call& call) {
  sim::match_runtime::Match& match = call.match();
  // A reference, so that the loop can tell this unit from the others by address and the change of
  // health reaches the match. A number out of range throws.
  Unit& last = match.state.units.at(call.next<u16>());
  for (const Unit& unit : player_units(match.world, match.world.players[last.player_id])) {
    // Units that are dead already are passed over, so none is killed twice here.
    if (lives(unit) && &unit != &last) kill_unit(match, unit.index, sim::match_runtime::DeathKind::self_destruction);
  }
  // So little health that the next good hit should bring it down.
  last.health = 100;
}

void drop_meteor(const Call& call) {
  const auto* weapon = call.match().inputs.weapons->find(call.next());
  if (!weapon) call.fail(": there is no such weapon");
  FixedVec3 above = call.point();
  // 300 units above the ground in fixed point, so that the weapon has a way to fall.
  above.y += 300 << 16;
  // The weapon's number is passed one higher than its id. The speed has only a downward part, so
  // it comes down over the point that was asked for.
  launch_meteor(call.match(), weapon->id + 1, above, {0, -10 * 65536, 0}, true);
}

// From now on the meteors that fall here are counted.
int meteors_fallen = 0;
void count_meteors(const Call& call) {
  call.match().listeners->event_hooks.shot_placed = [](void*, World&, Projectile&,
                                                       sim::match_runtime::ShotSource source, const FixedVec3*, u16) {
    // The comparison adds 1 or 0, so shots from any other source do not count. The sum is not set
    // back when it is read; a test that counts twice must compare the two answers.
    meteors_fallen += source == sim::match_runtime::ShotSource::free;
  };
}

// From now on this is a launcher that hears the match report.
std::string reported;
// The three hooks append to one text, a line each, so the order in which chat, events and the
// closing came can be read from it. Events are told by number. Reading the text does not clear it.
void hear_reports(const Call&) {
  extension_hooks().chat_line = [](const std::string& line) { reported += line + "\n"; };
  extension_hooks().game_event = [](GameEvent event) { reported += std::to_string(static_cast<int>(event)) + "\n"; };
  extension_hooks().report_closed = [] { reported += "closed\n"; };
}

// Names are compared whole and the first match wins, so each must be unique. Entries are plain
// function pointers: a lambda here can't capture, and what must last from one command to the next
// belongs in a variable of this file.
constexpr struct {
  std::string_view name;
  void (*run)(const Call&);
} commands[] = {
    {"screen", tell_screen},
    {"press", press},                      // CONTROL [right]
    {"press-if-usable", press_if_usable},  // CONTROL: whether it was
    {"fill",
     [](const Call& c) {
       // The name is taken off the line first. Both reads within one call could happen in either
       // order.
       const std::string name = c.next();
       fill_multiplayer_field(c.runtime, name, c.rest());
     }},
    {"row",
     [](const Call& c) {
       const std::string list = c.next();
       click_multiplayer_row(c.runtime, list, c.rest());
     }},
    {"slide",
     [](const Call& c) {
       const std::string name = c.next();
       drag_multiplayer_knob(c.runtime, name, c.next<i32>());
     }},
    {"key", [](const Call& c) { tap_check_key(c.runtime, SDL_GetKeyFromName(c.rest().c_str())); }},
    {"text", [](const Call& c) { c.out << c.control().text; }},
    {"stage-of", [](const Call& c) { c.out << int{c.control().stage}; }},
    {"rows",
     [](const Call& c) {
       // One row on each line, so rows may contain spaces.
       for (const std::string& row : c.control().items) c.out << row << "\n";
     }},
    {"usable",
     [](const Call& c) {
       // The same test as in press-if-usable, but without the click. The control is kept, as
       // asking for it again would use up another word.
       const room::Control& control = c.control();
       c.out << (control.active && !control.grayed ? "yes" : "no");
     }},
    {"message", [](const Call& c) { c.out << room::multiplayer_message(); }},
    {"dialog", tell_dialog},
    {"seats", tell_seats},
    {"left-out", tell_left_out},
    {"restriction", show_restriction},
    {"delay",
     [](const Call& c) { NetworkPlay::of(c.runtime).connection->host.delay_ms = c.next<u32>(); }},  // before connecting
    {"shut",  // PORT, where nobody listens: the others can't call this machine, as behind a firewall; before joining
     [](const Call& c) { NetworkPlay::of(c.runtime).connection->driver.engine->config.stream.port = c.next<u16>(); }},
    {"snapshot", [](const Call& c) { write_ppm(c.rest(), frame_without_cursor(c.runtime)); }},
    {"quit", [](const Call& c) { c.runtime.state.quit_requested = true; }},

    {"tick", [](const Call& c) { c.out << c.match().world.game_tick; }},
    {"paused", [](const Call& c) { c.out << (match_clock(c.runtime).paused ? "yes" : "no"); }},
    {"seat", [](const Call& c) { c.out << int{c.match().world.local_player}; }},
    {"outcome", tell_outcome},  // 1 victory, 2 defeat; also on the screen after the match
    {"census", [](const Call& c) { c.out << zq::netgame::match::census(c.match().world); }},
    {"sides", tell_sides},  // a line "colour N team N allies SEATS" for each player
    {"types", tell_types},  // a line "NAME LIMIT" for each
    {"units", tell_units},  // SEAT: a line "NUMBER TYPE X Z HEALTH UNBUILT" for each
    {"log", tell_log},
    {"replayed-pauses", tell_replayed_pauses},
    {"spawn", spawn},  // SEAT TYPE X Z: its number
    {"order", order},  // UNIT KIND, then a type, a point or a unit
    {"takes-orders",
     [](const Call& c) {
       // at() throws for a number beyond the units, so a mistyped one does not read past the end.
       const Unit& unit = c.match().state.units.at(c.next<u16>());
       c.out << (sim::simulation_state::unit_selectable(c.match().world, unit) ? "yes" : "no");
     }},
    {"builds",  // UNIT: "yes" while it builds or repairs
     [](const Call& c) {
       const Unit& unit = c.match().state.units.at(c.next<u16>());
       c.out << (unit.activation_extra & script_mark::in_build_stance ? "yes" : "no");
     }},
    {"give",  // UNIT SEAT
     [](const Call& c) {
       // Read before the call for the same reason: the unit must come off the line ahead of the
       // seat.
       const u16 unit = c.next<u16>();
       share_gift_unit(c.match(), unit, static_cast<u8>(c.next<u32>()));
     }},
    {"wreck", [](const Call& c) { kill_unit(c.match(), c.next<u16>(), sim::match_runtime::DeathKind::left_wreck); }},
    {"carrier", [](const Call& c) { c.out << c.match().state.units.at(c.next<u16>()).carried_by.index; }},
    {"feature",  // X Z: "yes" when one lies there
     [](const Call& c) { c.out << (feature_word_under(c.match(), c.point()) != feature_word::none ? "yes" : ""); }},
    {"metal-made",
     [](const Call& c) { c.out << c.match().world.players[c.match().world.local_player].metal_produced_total; }},
    {"harden", [](const Call& c) { c.match().state.units.at(c.next<u16>()).health = 29'000; }},
    {"leave-alone", leave_alone},
    {"place-commander",  // X Z: "yes" when it was the time for that
     [](const Call& c) {
       // X has to be read before Z, and the arguments of one call have no fixed order.
       const i32 x = c.next<i32>();
       c.out << (place_commander(c.match(), x, c.next<i32>()) ? "yes" : "no");
       // Runs whether or not the place was accepted, so a "no" ends the placement as well.
       finish_commander_placement(c.match());
     }},
    {"reject", [](const Call& c) { net_match_remove_player(net_match(c), static_cast<u8>(c.next<u32>()), 1); }},
    {"meteor", drop_meteor},  // WEAPON X Z
    {"count-meteors", count_meteors},
    {"shower", [](const Call& c) { start_meteor_strike(c.runtime); }},
    {"meteors", [](const Call& c) { c.out << meteors_fallen; }},
    {"speed", [](const Call& c) { set_game_speed(c.runtime, c.next<i32>()); }},
    {"game-speed", [](const Call& c) { c.out << c.match().world.game_speed; }},
    {"say", say_to_all},
    {"hear-reports", hear_reports},
    {"reports", [](const Call& c) { c.out << reported; }},
    {"battle-line", [](const Call& c) { c.out << (post_battle_line(c.rest()) ? "yes" : "no"); }},
    {"watch-players", watch_players},
    {"players-out", [](const Call& c) { c.out << players_out; }},
    {"loss", set_loss},
    {"timeout", [](const Call& c) { NetworkPlay::of(c.runtime).link.player_timeout = c.next<i32>(); }},
    {"refusals", [](const Call& c) { c.out << net_match(c).refused_records; }},
    {"forge", forge},  // the bytes of a record, for all others
    {"flood", flood},  // COUNT, then perhaps the bytes of a record
    {"noise", send_noise},
    {"slowest-frame", tell_slowest_frame},
    {"stage",
     [](const Call& c) {
       // Makes the command fail before any line runs when there is no match.
       c.match();
       // All the rest of the line counts as a single stage line, number 1.
       run_stage_lines(c.runtime, std::array{StageLine{1, c.rest()}});
     }},
};

}  // namespace

// To be called once a frame and from the same thread each time, since the clock is that of the
// calling thread. The first call measures from the thread's start, so what came before the first
// frame is counted until slowest-frame is asked once.
void note_player_frame() {
  static std::clock_t last = 0;
  timespec worked{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &worked);
  // Whole milliseconds: 2 s and 345,678,901 ns give 2345.
  const std::clock_t now = worked.tv_sec * 1000 + worked.tv_nsec / 1'000'000;
  // The exchange stores the new reading and hands back the old one, so the difference is the work
  // since the last call.
  slowest_frame = std::max(slowest_frame, now - std::exchange(last, now));
}

// The answer is returned only when the command has run through; what it wrote before a failure is
// not handed out.
std::string run_player_command(Runtime& runtime, const std::string& line) {
  std::istringstream words{line};
  std::ostringstream out;
  const Call call{{runtime, words, line}, out};
  // Uses up the command's name, so that the function finds its own arguments next. An empty line
  // fails here already, for want of a word.
  const auto* command = std::ranges::find(commands, call.next(), [](const auto& known) { return known.name; });
  if (command == std::end(commands)) call.fail(": there is no such command");
  command->run(call);
  return out.str();
}

}  // namespace zq::test
