// Questions over the battle room: reject a player, leave the game, wait for one who is silent.
#include <algorithm>

#include "base/game-loop.h"
#include "base/measures.h"
#include "ui/multiplayer/panels/side-panels.h"
#include "ui/multiplayer/room/chat.h"
#include "ui/multiplayer/room/seating.h"

namespace zq::ui::frontend_multiplayer {
namespace {

constexpr i32 seconds_of_grace = 120;  // after the player timeout

void ask(const Lobby& lobby, Panel& panel, const std::string& question) {
  panel_set_text(panel, "CHOICE1", lobby_translate(lobby, "Yes"));
  panel_set_text(panel, "CHOICE2", lobby_translate(lobby, "No"));
  panel_set_text(panel, "TITLE", question);
}

}  // namespace

void confirm_open(Lobby& lobby, Panel& panel, u8 seat) {
  // Kept in the lobby because the answer arrives in a later call, which is not told the seat.
  lobby.confirm_seat = seat;
  ask(lobby, panel, lobby_translate(lobby, "Reject") + " " + std::string{text_of(slot_player(lobby, seat).name)} + "?");
}

bool confirm_handle_event(Lobby& lobby, Panel& panel) {
  const Press press{panel};
  // A seat out of range rejects nobody, but either answer still reports the question as settled.
  if (press.is("CHOICE1") && lobby.confirm_seat < seat_count)
    lobby_reject(lobby, id_of(slot_player(lobby, lobby.confirm_seat)), refusal::rejected);
  return press.is("CHOICE1") || press.is("CHOICE2");
}

void exit_confirm_open(Lobby& lobby, Panel& panel) {
  const bool launched = lobby.session.from_launcher;
  ask(lobby, panel,
      lobby_translate(lobby, launched ? "Exit the Battle" : "Surrender this battle and exit to the system?"));
  // The focus starts on "No", so confirming without looking does not leave the battle.
  panel_set_focus(panel, "CHOICE2");
}

ExitChoice exit_confirm_handle_event(Lobby& lobby, Panel& panel) {
  // Returns before the sound, which would otherwise play on calls where nothing was pressed.
  if (panel.pressed < 0) return ExitChoice::none;
  const Press press{panel};
  lobby_sound(lobby, "Exit");
  if (!press.is("CHOICE1")) return press.is("CHOICE2") ? ExitChoice::stay : ExitChoice::none;
  return ExitChoice::leave;
}

bool timeout_open(Lobby& lobby, Panel& panel, u32 player_id) {
  // The player may have left already; then there is nothing to ask and false is returned.
  const i32 seat = slot_for_player_id(lobby, player_id);
  if (seat < 0) return false;
  panel_set_text(panel, "NAME", text_of(slot_player(lobby, seat).name));
  panel_set_focus(panel, "TALK");
  return true;
}

// Returns true when the wait is over: the player is gone, has been heard again, or has used up the
// time and is rejected here.
bool timeout_tick(Lobby& lobby, Panel& panel, u32 player_id) {
  if (const Control* output = panel_control(panel, "OUTPUT")) {
    // Asks for two lines fewer than the box could hold. The limit at 0 comes before the cast,
    // since a negative number would become a huge count.
    panel_set_items(
        panel, "OUTPUT",
        lobby_chat_lines(lobby, static_cast<std::size_t>(std::max(output->height / chat_line_height - 2, 0))));
  }
  const i32 seat = slot_for_player_id(lobby, player_id);
  if (seat < 0 || !lobby_player_silent(lobby, slot_player(lobby, seat))) return true;
  const u32 silence =
      base::game_loop::scaled_clock_elapsed(lobby_now(lobby), slot_player(lobby, seat).link.last_heard_tick);
  // Silence is measured in ticks and turned into whole seconds. With a timeout of 60 and 100
  // seconds of silence, 60 + 120 - 100 leaves 80; at 180 seconds nothing is left and the player is
  // rejected.
  const i32 left = lobby.session.player_timeout + seconds_of_grace - static_cast<i32>(silence / ticks_a_second);
  panel_set_text(panel, "TIMETEXT",
                 lobby_translate(lobby, "will be rejected in %d seconds", "%d", std::to_string(std::max(left, 0))));
  if (left <= 0) lobby_reject(lobby, player_id, refusal::connection_lost);
  return left <= 0;
}

bool timeout_handle_event(Lobby& lobby, Panel& panel, u32 player_id) {
  const Press press{panel};
  // An empty line is not sent, and the box is cleared only after its text has been said.
  if (const std::string text = panel_text(panel, "TALK"); press.is("TALK") && !text.empty()) {
    lobby_say(lobby, local_player(lobby), text);
    panel_set_text(panel, "TALK", "");
  }
  // Gives the same reason as running out of time, without waiting for it.
  if (press.is("REJECT")) lobby_reject(lobby, player_id, refusal::connection_lost);
  return press.is("REJECT");
}

}  // namespace zq::ui::frontend_multiplayer
