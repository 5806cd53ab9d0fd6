/*
 * Fills the in-match panels for alliances, watchers and removing players, and answers clicks on
 * them. Opening a panel assigns players to rows and renames the row's gadgets after the player
 * number, so that a click's gadget name alone tells whom it concerns. Clicks change the alliance
 * flags or the local player's setup, tell the host what other machines must learn, and return what
 * the caller is to do next. Rows must be filled before the ally indicators, which look for the
 * renamed gadgets.
 */
#include "ui/hud/players/team-panels.h"

#include <algorithm>
#include <cstring>

#include "netgame/lobby-records.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/rules/scenario/player-setups.h"
#include "ui/battle-panels/kill-board.h"

namespace zq::ui::hud {
namespace {

using sim::scenario::setup_of;
using sim::scenario::watches;
using sim::simulation_state::takes_part;
using Action = TeamPanelResult::Action;

using netgame::no_colour, netgame::no_team;

// --- Players ---

std::span<const Player> players_of(const World& world) { return std::span{world.players}.first(player_count); }
const Player& local(const World& world) { return world.players[world.local_player]; }
// The lookup takes a const world. Casting the const away is allowed because the world passed in
// here is not const.
PlayerSetupInfo* own_setup(World& world) { return const_cast<PlayerSetupInfo*>(setup_of(world, local(world))); }

// The launch flag changes two things: who is counted in teams and rows, and whether team icons can
// still be used.
bool hides_the_defeated(const World& world) { return world.tick_flags & game_flag::launched; }
bool counts(const World& world, const Player& player) {
  return hides_the_defeated(world) ? player_participating(player) : takes_part(player);
}

// A computer player run by this machine counts as playing here, just like the human in front of
// it.
bool plays_here(const Player& player) {
  return player.active && (player.controller == controller::human || player.controller == controller::computer);
}
bool plays_elsewhere(const Player& player) { return player.active && player.controller == controller::remote; }

bool is_computer(const World& world, const Player& player) {
  const PlayerSetupInfo* setup = setup_of(world, player);
  // The controller of a distant player says only "remote"; what sits there is in the state of its
  // setup.
  if (plays_elsewhere(player)) return setup && setup->state == controller::computer;
  return player.active && player.controller == controller::computer;
}

bool has_row(const World& world, const Player& player) {
  const PlayerSetupInfo* setup = setup_of(world, player);
  // fill_row reads the setup's colour without a check of its own, so it relies on the test for a
  // setup here.
  return counts(world, player) && !watches(world, player) && setup && setup->colour != no_colour;
}

// --- Gadgets ---

// One of the panel's. All is left out when the panel lacks it.
class Gadget {
 public:
  // The name is looked up once, here. The place found stays in use after a rename, so calls may
  // follow one in any order. The controls are held by reference and must outlive the gadget.
  Gadget(const PanelControls& controls, const std::string& name)
      : controls_(controls), place_(ask(-1, controls.find, controls.user_data, name.c_str())) {}
  Gadget(const PanelControls& controls, const char* stem, i32 number)
      : Gadget(controls, stem + std::to_string(number)) {}

  // set needs the value's type to match the function's exactly: set_active takes a number,
  // set_disabled a bool.
  void show(bool shown) const { set(controls_.set_active, i32{shown}); }
  void grey(bool grey) const { set(controls_.set_disabled, grey); }
  void set_value(i32 value) const { set(controls_.set_value, value); }
  void set_text(const std::string& text) const { set(controls_.set_text, text.c_str()); }
  // The joined name lives only until the call returns; a host that wants to keep it must copy it.
  void rename(const char* stem, i32 number) const { set(controls_.rename, (stem + std::to_string(number)).c_str()); }
  i32 value() const { return place_ < 0 ? 0 : ask(0, controls_.get_value, controls_.user_data, place_); }

 private:
  template <class Value>
  void set(void (*function)(void*, i32, Value), Value value) const {
    if (place_ >= 0) tell(function, controls_.user_data, place_, value);
  }

  const PanelControls& controls_;
  i32 place_;
};

// The player that a gadget is named after; 10 for none.
u8 player_named(std::string_view gadget, std::string_view stem) {
  // Exactly one digit may follow the stem: "LIVEALLY3" gives 3, while "LIVEALLY10" is too long and
  // gives none.
  const bool named = gadget.size() == stem.size() + 1 && gadget.starts_with(stem);
  return named && gadget.back() >= '0' && gadget.back() <= '9' ? static_cast<u8>(gadget.back() - '0') : no_player;
}

i32 team_icon(const World& world, u8 team) {
  constexpr i32 none = 10;
  const i32 members = team_member_count(world, team);
  // Each team has two icons, the odd one for a single member: team 3 gives 7 with one member and 6
  // with more. No team has no members and so gets 10.
  return members == 0 ? none : 2 * team + (members == 1);
}

void fill_row(const World& world, const PanelControls& controls, i32 row, u8 number) {
  const Player &player = world.players[number], &own = local(world);
  // Looked up by row, but renamed below by player number. With player 5 in row 2, "ALLY2" becomes
  // "LIVEALLY5".
  const Gadget name{controls, "PLAYER", row}, ally{controls, "ALLY", row}, team{controls, "TEAMICONS", row},
      logo{controls, "LOGO", row};
  name.set_text(player_name(player));
  name.show(true);
  name.rename("LIVEPLYR", number);
  // Only another machine's human gets this button, and only while both sides still take part. For
  // computer players and those at this machine it stays hidden.
  ally.show(player_participating(player) && player_participating(own) && !plays_here(player) &&
            !is_computer(world, player));
  // Within a team the alliance can't be toggled by hand.
  ally.grey(player.team != no_team && player.team == own.team);
  ally.rename("LIVEALLY", number);
  team.show(true);
  // Teams can be changed only for players at this machine, and only before launch.
  team.grey(!plays_here(player) || hides_the_defeated(world));
  team.set_value(team_icon(world, player.team));
  logo.show(true);
  logo.set_value(setup_of(world, player)->colour);
}

void update_player_rows(const World& world, const PanelControls& controls, bool control_panel) {
  for (i32 row = 0; row < i32{player_count}; ++row) {
    // Hides all rows first, so that unused ones stay hidden. The names looked up here are those
    // from before fill_row's renaming, so this expects a freshly opened panel.
    for (const char* stem : {"PLAYER", "LOGO", "ALLY", "TEAMICONS"}) Gadget{controls, stem, row}.show(false);
  }
  i32 row = 0;
  for (u8 i = 0; i < player_count; ++i) {
    // The row moves on only when a player is shown, which leaves no gaps: players 0, 2 and 5 take
    // rows 0, 1 and 2. The control panel leaves out the local player.
    if (has_row(world, world.players[i]) && !(control_panel && i == world.local_player)) {
      fill_row(world, controls, row++, i);
    }
  }
}

void update_control_panel(const World& world, const PanelControls& controls) {
  const PlayerSetupInfo* setup = setup_of(world, local(world));
  // Without a setup the options are 0: watchers are shown as not allowed, the game as open.
  const u16 options = setup ? setup->options : u16{0};
  Gadget{controls, "WATCHING"}.set_value((options & setup_option::watchers_allowed) != 0);
  Gadget{controls, "GAMEOPEN"}.set_value(!(options & setup_option::closed));
}

void keep_allied_victory(World& world, bool wanted, const TeamPanelHost& host) {
  PlayerSetupInfo* setup = own_setup(world);
  // Returns when nothing changes. This spares a message and makes sure that the flip below ends at
  // the wanted value.
  if (!setup || wanted == ((setup->flags2 & setup_flag2::allied_victory) != 0)) return;
  setup->flags2 ^= setup_flag2::allied_victory;
  tell(host.send_player_status, host.user_data);
}

void remove_watchers(const World& world, const TeamPanelHost& host) {
  for (u8 i = 0; i < player_count; ++i) {
    const Player& player = world.players[i];
    // Watchers at this machine stay; only distant ones are removed.
    if (plays_elsewhere(player) && watches(world, player)) {
      tell(host.remove_player, host.user_data, i, RemovalReason::watcher);
    }
  }
}

}  // namespace

// strnlen, because a name that fills its whole field has no terminator.
std::string player_name(const Player& player) { return {player.name, strnlen(player.name, sizeof player.name)}; }

bool hosts_multiplayer_game(const World& world) {
  for (const Player& player : players_of(world)) {
    const PlayerSetupInfo* setup = setup_of(world, player);
    // The first player whose setup carries the host flag decides. If that player is remote, the
    // answer is no.
    if (player.controller != controller::none && setup && (setup->flags & setup_flag::host)) return plays_here(player);
  }
  return false;
}

bool control_offered(const World& world, const TeamPanelHost& host) {
  return hosts_multiplayer_game(world) && !ask(false, host.tournament, host.user_data);
}

i32 team_member_count(const World& world, u8 team) {
  if (team == no_team) return 0;
  // Uses the same count as the rows, so after launch a team shrinks as its players drop out.
  return static_cast<i32>(std::ranges::count_if(
      players_of(world), [&](const Player& player) { return player.team == team && counts(world, player); }));
}

void set_alliance(World& world, u8 a, u8 b, u8 allied, bool both_ways, const TeamPanelHost& host) {
  if (a >= player_count || b >= player_count) return;
  Player &first = world.players[a], &second = world.players[b];
  if (first.player_id >= player_count || second.player_id >= player_count) return;
  // A computer player answers in kind, so its side of the alliance is set along with ours.
  const bool mutual = both_ways || is_computer(world, second);
  // Each player records whom it allies with and who allies with it. Only records of players at
  // this machine are written; a distant second player is told by message. If 1 is here and 4 is a
  // distant human, players[1].allies[4] is set and the message sent, but players[1].allied_by[4]
  // stays as it was.
  if (plays_here(first)) {
    first.allies[b] = allied;
    if (mutual) first.allied_by[b] = allied;
  }
  if (plays_here(second)) {
    second.allied_by[a] = allied;
    if (mutual) second.allies[a] = allied;
  } else if (plays_elsewhere(second)) {
    tell(host.send_alliance, host.user_data, a, b, allied);
  }
}

void open_tab_menu(const World& world, const TabMenuOffer& offer, const PanelControls& controls) {
  const bool plays = offer.multiplayer && !watches(world, local(world));
  // Others are remote or computer players who take part and don't just watch. Without them there
  // is nobody to ally or share with.
  const bool others = std::ranges::any_of(players_of(world), [&](const Player& player) {
    return takes_part(player) && player.controller != controller::human && !watches(world, player);
  });
  Gadget{controls, "ALLIES"}.show(plays ? others : offer.allies);
  Gadget{controls, "SHARE"}.show(plays && others);
  Gadget{controls, "CONTROL"}.show(plays && offer.control);
}

void update_ally_indicators(const World& world, const PanelControls& controls) {
  const Player& own = local(world);
  for (u8 i = 0; i < player_count; ++i) {
    if (i == world.local_player || !has_row(world, world.players[i])) continue;
    // Two bits: 2 when the other is allied with us, 1 when we are with them, so 3 means both ways.
    Gadget{controls, "LIVEALLY", i}.set_value(2 * (own.allied_by[i] != 0) + (own.allies[i] != 0));
  }
}

void open_allies_panel(const World& world, const PanelControls& controls) {
  for (i32 row = 0; row < i32{player_count}; ++row) {
    // The layout holds several gadgets with the same name. Each pass finds one that is still
    // called "ALLYx" and numbers it, so the next pass gets the following one. This must come
    // before update_player_rows, which looks for the numbered names.
    Gadget{controls, "ALLYx"}.rename("ALLY", row);
    Gadget{controls, "TEAMICONSx"}.rename("TEAMICONS", row);
  }
  update_player_rows(world, controls, false);
  update_ally_indicators(world, controls);
  const Player& own = local(world);
  const PlayerSetupInfo* setup = setup_of(world, own);
  const Gadget victory{controls, "VICTORY"};
  victory.set_value(setup && (setup->flags2 & setup_flag2::allied_victory));
  // The choice is locked while the own team has more than one member, and for watchers.
  victory.grey(team_member_count(world, own.team) > 1 || watches(world, own));
}

TeamPanelResult allies_panel_click(World& world, std::string_view gadget, const PanelControls& controls,
                                   const HudEvents& events, const TeamPanelHost& host, Translate translate) {
  const u8 other = player_named(gadget, "LIVEALLY");
  const bool toggles = other != no_player && takes_part(world.players[other]);
  if (toggles || gadget == "VICTORY" || gadget == "OK") tell(events.play, events.user_data, "Options");
  TeamPanelResult result;
  if (toggles) {
    // Turns around only our own side: from 0 to 1 or back. A human on the other side has to answer
    // with a click of their own.
    const bool allied = !local(world).allies[other];
    set_alliance(world, world.local_player, other, allied, false, host);
    update_ally_indicators(world, controls);
    result.message =
        " " + translate(allied ? "allied with" : "broke alliance with") + " " + player_name(world.players[other]);
  } else if (gadget == "OK") {
    // The box is read only on OK. A click on VICTORY itself just plays the sound and changes no
    // setup.
    keep_allied_victory(world, Gadget{controls, "VICTORY"}.value() & 1, host);
    result.action = Action::close;
  }
  return result;
}

void open_control_panel(const World& world, const PanelControls& controls) {
  update_player_rows(world, controls, true);
  update_control_panel(world, controls);
}

TeamPanelResult control_panel_click(World& world, std::string_view gadget, const PanelControls& controls,
                                    const HudEvents& events, const TeamPanelHost& host) {
  // Nobody is removed yet: the caller is asked to put the question, and removal_question_click
  // acts on the answer.
  if (const u8 player = player_named(gadget, "LIVEPLYR"); player != no_player) return {Action::ask_removal, player, {}};
  PlayerSetupInfo* setup = own_setup(world);
  if (gadget == "WATCHING" && setup) {
    // The option changes and is sent at once, but watchers already present are removed only on OK.
    setup->options ^= setup_option::watchers_allowed;
    tell(events.play, events.user_data, "Options");
    update_control_panel(world, controls);
    tell(host.send_player_status, host.user_data);
  }
  if (gadget != "OK") return {};
  tell(host.republish, host.user_data);
  tell(events.play, events.user_data, "Options");
  if (setup && !(setup->options & setup_option::watchers_allowed)) remove_watchers(world, host);
  return {Action::close, no_player, {}};
}

void open_removal_question(const World& world, u8 player, const PanelControls& controls, Translate translate) {
  Gadget{controls, "CHOICE1"}.set_text(translate("Yes"));
  Gadget{controls, "CHOICE2"}.set_text(translate("No"));
  // A number out of range gives an empty name rather than a read past the players.
  const std::string name = player < player_count ? player_name(world.players[player]) : "";
  Gadget{controls, "TITLE"}.set_text(translate("Reject") + " " + name + "?");
}

TeamPanelResult removal_question_click(std::string_view gadget, u8 player, const TeamPanelHost& host) {
  // Either answer closes the question, but only CHOICE1 removes the player. Other gadgets give an
  // empty result.
  if (gadget != "CHOICE1" && gadget != "CHOICE2") return {};
  if (gadget == "CHOICE1" && player < player_count) {
    tell(host.remove_player, host.user_data, player, RemovalReason::rejected);
  }
  return {Action::close, no_player, {}};
}

}  // namespace zq::ui::hud
