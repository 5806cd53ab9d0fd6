// The control panel and the allies panel, over the seats of a battle room.
#include "base/ascii.h"
#include "ui/multiplayer/panels/side-panels.h"
#include "ui/multiplayer/room/chat.h"
#include "ui/multiplayer/room/messages.h"
#include "ui/multiplayer/room/seating.h"
#include "ui/multiplayer/room/teams.h"

namespace zq::ui::frontend_multiplayer {
namespace {

// Before the launch an active slot is enough; afterwards the player must be taking part. Watchers
// and players without a colour get no row in either case.
bool listed(const Lobby& lobby, const Player& player) {
  return (lobby_launched(lobby) ? slot_participating(player) : slot_active(player)) && !slot_watches(lobby, player) &&
         player_info(lobby, player).colour != no_colour;
}

// Gives the controls called NAMEx numbers from 0, in the order in which they stand in the panel.
// The row functions look controls up by these numbers, so this has to run before them.
void number_copies(Panel& panel, const std::string& name) {
  i32 count = 0;
  for (Control& control : panel.controls) {
    if (base::same_letters(control.name, name + "x")) control.name = numbered(name, count++);
  }
}

// Rows are filled without gaps, while the links carry the seat number. If only seats 0 and 2 are
// listed, row 1 links to seat 2, and a press on it is still handled for the right player.
void fill_row(const Lobby& lobby, Panel& panel, i32 row, const Player& player) {
  const Player& self = local_player(lobby);
  const i32 seat = seat_of(lobby, player);
  if (Control* name = panel_control(panel, numbered("PLAYER", row))) {
    name->text = text_of(player.name);
    name->active = true;
    name->link = numbered("LIVEPLYR", seat);
  }
  if (Control* ally = panel_control(panel, numbered("ALLY", row))) {
    ally->link = numbered("LIVEALLY", seat);
    // An alliance can be offered only between two participants, and only to one who plays from
    // another machine. The button is grayed when both share a team; having no team does not count
    // as sharing one.
    ally->active = slot_participating(player) && slot_participating(self) && slot_remote_playing(lobby, player);
    ally->grayed = self.team != no_team && player.team == self.team;
  }
  panel_set_active(panel, numbered("TEAMICONS", row), true);
  // Icons can be changed only for players run by this machine, and only until the launch.
  panel_set_grayed(panel, numbered("TEAMICONS", row), !runs_here(player) || lobby_launched(lobby));
  panel_set_active(panel, numbered("LOGO", row), true);
  panel_set_stage(panel, numbered("LOGO", row), player_info(lobby, player).colour);
}

}  // namespace

// Not called by the engine.
bool control_open(Lobby& lobby, Panel& panel) {
  // A watcher does not get this panel; false tells the caller so.
  if (slot_watches(lobby, local_player(lobby))) return false;
  allies_update_rows(lobby, panel, true);
  control_update(lobby, panel);
  return true;
}

void control_update(const Lobby& lobby, Panel& panel) {
  panel_set_stage(panel, "WATCHING", has_option(local_info(lobby), setup_option::watchers_allowed));
  // The setup stores "closed" while the control shows "open", hence the negation.
  panel_set_stage(panel, "GAMEOPEN", !has_option(local_info(lobby), setup_option::closed));
}

// Not called by the engine.
bool control_handle_event(Lobby& lobby, Panel& panel, u8& pressed_seat) {
  const Press press{panel};
  // Ends at seat_count when no player was pressed, so the caller must compare before using it as a
  // seat.
  pressed_seat = 0;
  while (pressed_seat < seat_count && !press.is(numbered("LIVEPLYR", pressed_seat))) ++pressed_seat;
  if (press.is("WATCHING")) {
    PlayerSetupInfo& setup = local_info(lobby);
    // The switch takes effect and is sent at once, but watchers who are no longer wanted are
    // turned away only on OK.
    set_option(setup, setup_option::watchers_allowed, !has_option(setup, setup_option::watchers_allowed));
    lobby_sound(lobby, "Options");
    control_update(lobby, panel);
    lobby_send_player_info(lobby);
  }
  if (!press.is("OK")) return false;
  lobby_publish_session(lobby);
  lobby_sound(lobby, "Options");
  lobby_reject_unwanted_watchers(lobby);
  return true;
}

// Not called by the engine.
void allies_open(Lobby& lobby, Panel& panel) {
  const Player& self = local_player(lobby);
  number_copies(panel, "ALLY");
  number_copies(panel, "TEAMICONS");
  // Rows come before indicators, because the indicators are addressed by the LIVEALLY links that
  // the rows write.
  allies_update_rows(lobby, panel, false);
  allies_update_indicators(lobby, panel);
  lobby_update_team_icons(lobby, panel);
  panel_set_stage(panel, "VICTORY", (local_info(lobby).flags2 & setup_flag2::allied_victory) != 0);
  // The choice is closed to a watcher and to a player whose team has another member.
  panel_set_grayed(panel, "VICTORY", team_member_count(lobby, self.team) > 1 || slot_watches(lobby, self));
}

// Clears every row first, then fills from the top. Clearing the links matters: a row left over
// from a longer list would otherwise still answer for its old seat.
void allies_update_rows(const Lobby& lobby, Panel& panel, bool without_local) {
  for (i32 row = 0; row < seat_count; ++row) {
    for (const char* name : {"PLAYER", "LOGO", "ALLY", "TEAMICONS"}) {
      Control* control = panel_control(panel, numbered(name, row));
      if (control) control->active = false, control->link.clear();
    }
  }
  i32 row = 0;
  for (const Player& player : seats(*lobby.game)) {
    if (listed(lobby, player) && !(without_local && &player == &local_player(lobby)))
      fill_row(lobby, panel, row++, player);
  }
}

void allies_update_indicators(const Lobby& lobby, Panel& panel) {
  const Player& self = local_player(lobby);
  for (i32 seat = 0; seat < seat_count; ++seat) {
    // Combines the two directions into one stage: 0 for neither, 1 if only this player has allied,
    // 2 if only the other has, 3 for both.
    if (seat != lobby.game->local_player)
      panel_set_stage(panel, numbered("LIVEALLY", seat), self.allies[seat] + 2u * self.allied_by[seat]);
  }
}

// Not called by the engine.
bool allies_handle_event(Lobby& lobby, Panel& panel) {
  const Press press{panel};
  Player& self = local_player(lobby);
  for (i32 seat = 0; seat < seat_count; ++seat) {
    Player& other = slot_player(lobby, seat);
    if (!press.is(numbered("LIVEALLY", seat)) || !slot_active(other)) continue;
    lobby_sound(lobby, "Options");
    lobby_set_alliance(lobby, self, other, !self.allies[seat], false);
    // Read after the change, so the chat line tells the new state and not the old one.
    lobby_say_alliance(lobby, other, self.allies[seat]);
    allies_update_indicators(lobby, panel);
  }
  if (press.is("VICTORY") || press.is("OK")) lobby_sound(lobby, "Options");
  if (!press.is("OK")) return false;
  const Control* victory = panel_control(panel, "VICTORY");
  const u16 before = local_info(lobby).flags2;
  // A panel without a VICTORY control counts as switched off.
  set_flag2(local_info(lobby), setup_flag2::allied_victory, victory && victory->stage);
  // The flags are compared with their earlier value, so OK without a change sends nothing.
  if (local_info(lobby).flags2 != before) lobby_send_player_info(lobby);
  return true;
}

}  // namespace zq::ui::frontend_multiplayer
