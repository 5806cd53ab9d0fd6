/*
 * Opens the team menu and its panels, and passes each click to the rules of the panel on top. The
 * kind in the session picks the handler; the handler acts on the click by opening a further panel,
 * or by letting the match go on. Panels lie over one another but share one session, which each
 * load resets, so whatever a panel needs must be stored after it is loaded. When a click leaves a
 * team panel open, its values are presented again.
 */
#include "app/match/menus/team-menu.h"

#include <utility>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/match-messages.h"
#include "app/match/menus/match-menus.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/team-gadgets.h"
#include "app/match/setup/match-content.h"
#include "app/match/setup/seats/seating.h"
#include "data/match-rules.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

namespace dialogs = ui::frontend_dialogs;
namespace hud = ui::hud;
using Action = hud::TeamPanelResult::Action;

bool team_menu_every_game(const Runtime& runtime) {
  return runtime.match && runtime.match->rules_view()->teams_alliance_menu_all_game_types.on;
}

static void open_allies_team_panel(Runtime& runtime) {
  if (!team_menu_offered(runtime)) return;
  if (!load_team_panel(runtime, TeamPanelKind::allies, "ALLIES.GUI", dialogs::flag::shades_below)) return;
  open_allies_panel(runtime.match->world, team_panel_controls(runtime));
  runtime.state.status_text = "Allies";
}

void click_team_menu(Runtime& runtime, std::string_view button) {
  // Other names are dropped here, before the sound.
  if (button != "OPTIONS" && button != "SHARE" && button != "CONTROL" && button != "ALLIES") return;
  dialogs::dialog_play_sound("BigButton");
  if (button == "OPTIONS") show_match_pause_menu(runtime);
  if (button == "SHARE") open_team_share_panel(runtime);
  if (button == "CONTROL") open_control_team_panel(runtime);
  if (button == "ALLIES") open_allies_team_panel(runtime);
}

void click_allies_panel(Runtime& runtime, std::string_view gadget) {
  auto& match = *runtime.match;
  World& world = match.world;
  // Flipped before the rules run, so that the controls they get hold the new state of the box.
  if (gadget == "VICTORY") tick_team_box(runtime, gadget, !team_box_ticked(runtime, gadget));
  const auto result = allies_panel_click(world, gadget, team_panel_controls(runtime), team_panel_events(),
                                         team_host(runtime), dialogs::dialog_translate);
  // All players are followed after each click, whether or not it changed an alliance.
  for (u8 player = 0; player < player_count; ++player) follow_player_alliances(match, player);
  if (!result.message.empty()) {
    sim::messages::post_chat(*runtime.view, world.players[world.local_player], result.message.c_str(),
                             sim::messages::chat, nullptr, message_hooks(runtime));
  }
  if (result.action == Action::close) resume_match_pause(runtime);
}

void click_control_panel(Runtime& runtime, std::string_view gadget) {
  const auto result = control_panel_click(runtime.match->world, gadget, team_panel_controls(runtime),
                                          team_panel_events(), team_host(runtime));
  if (result.action == Action::ask_removal) open_removal_question(runtime, result.player);
  if (result.action == Action::close) resume_match_pause(runtime);
}

// The control panel comes anew: who was removed has no row any more.
void click_removal_question(Runtime& runtime, std::string_view button) {
  const auto result = removal_question_click(button, team_session(runtime).removal_player, team_host(runtime));
  if (result.action != Action::close || !team_panel_open(runtime)) return;
  const MatchMenus& menus = runtime.menus.make();
  // Takes away the question and the control panel under it, the last two dialogs, but none before
  // the menus' first. With first 1 and end 4 this closes from 2 on; with first 3 and end 4 it
  // closes from 3.
  close_menu_panels_from(runtime.menus.make(), std::max(menus.end, menus.first + 2) - 2);
  // With the kind back at none, the check below tells whether the control panel could open; if it
  // could not, the match goes on instead of staying held.
  team_session(runtime) = {};
  open_control_team_panel(runtime);
  if (!team_panel_open(runtime)) resume_match_pause(runtime);
}

}  // namespace

bool team_panel_open(const Runtime& runtime) {
  // The shown flag is tested first, because the result of `get` is followed without a check of its
  // own.
  return match_menu_shown(runtime) && runtime.menus.get()->team.kind != TeamPanelKind::none;
}

bool team_menu_offered(const Runtime& runtime) {
  // An outcome title on the screen withdraws the menu, even in network matches.
  return runtime.match && !outcome_title_shown(runtime) &&
         (multiplayer_session(runtime) || team_menu_every_game(runtime));
}

void toggle_team_menu(Runtime& runtime) {
  if (!team_menu_offered(runtime)) return;
  dialogs::dialog_play_sound("SmallButton");
  // Closes whatever match menu is shown, not just a team panel.
  if (match_menu_shown(runtime)) return resume_match_pause(runtime);
  if (!load_team_panel(runtime, TeamPanelKind::team_menu, "TABMENU.GUI", dialogs::flag::shades_below)) return;
  const World& world = runtime.match->world;
  // With the lowest bit of the lobby options set, control is not offered, whatever
  // `control_offered` says.
  const bool room_locked = match_content(runtime).lobby_options & 1;
  hud::open_tab_menu(world,
                     {.multiplayer = multiplayer_session(runtime),
                      .control = control_offered(world, team_host(runtime)) && !room_locked,
                      .allies = team_menu_every_game(runtime)},
                     team_panel_controls(runtime));
  runtime.state.status_text = "Team menu";
}

void click_team_panel(Runtime& runtime, std::string_view gadget) {
  // Handlers follow `runtime.match` without a check, so a click without a match must stop here.
  if (!runtime.match || !team_panel_open(runtime)) return;
  switch (team_session(runtime).kind) {
    case TeamPanelKind::team_menu:
      click_team_menu(runtime, gadget);
      break;
    case TeamPanelKind::share:
      click_share_panel(runtime, gadget);
      break;
    case TeamPanelKind::allies:
      click_allies_panel(runtime, gadget);
      break;
    case TeamPanelKind::control:
      click_control_panel(runtime, gadget);
      break;
    case TeamPanelKind::removal_question:
      click_removal_question(runtime, gadget);
      break;
    case TeamPanelKind::none:
      break;
  }
  // The click may have closed the panel or opened another, so the state is asked again and the
  // session as it is now gets shown.
  if (team_panel_open(runtime)) present_team_panel(runtime.menus.make());
}

void escape_team_panel(Runtime& runtime) {
  const bool asks = team_session(runtime).kind == TeamPanelKind::removal_question;
  // The question is answered through its own gadget, so that the rules see an answer; the other
  // panels just let the match go on.
  asks ? click_team_panel(runtime, "CHOICE2") : resume_match_pause(runtime);
}

void open_control_team_panel(Runtime& runtime) {
  // Stricter than the menu itself: a mod can offer that in every game, but control needs a
  // multiplayer session and a local player who does not watch.
  if (!team_menu_offered(runtime) || !multiplayer_session(runtime) || local_player_watches(runtime)) return;
  if (!load_team_panel(runtime, TeamPanelKind::control, "CONTROL.GUI", dialogs::flag::shades_below)) return;
  open_control_panel(runtime.match->world, team_panel_controls(runtime));
  runtime.state.status_text = "Control";
}

void open_removal_question(Runtime& runtime, u8 player) {
  if (!team_menu_offered(runtime)) return;
  if (!load_team_panel(runtime, TeamPanelKind::removal_question, "YESORNO.GUI", dialogs::flag::centred)) return;
  // Must come after the load, which empties the session; the click on the answer reads the player
  // from there.
  team_session(runtime).removal_player = player;
  hud::open_removal_question(runtime.match->world, player, team_panel_controls(runtime), dialogs::dialog_translate);
}

}  // namespace zq::app
