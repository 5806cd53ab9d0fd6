// A pass of the battle room: news from the network, the start button, and signs of life for the others.
#include <algorithm>

#include "data/match-rules.h"
#include "ui/multiplayer/panels/side-panels.h"
#include "ui/multiplayer/room/chat.h"
#include "ui/multiplayer/room/colours.h"
#include "ui/multiplayer/room/messages.h"
#include "ui/multiplayer/room/room-screen.h"
#include "ui/multiplayer/room/teams.h"

namespace zq::ui::frontend_multiplayer {
namespace {

// Runs one pass of the room: takes in network events, follows the host's map and sliders, then
// refreshes the screen and sends out what the others need. A reason to leave ends the pass early,
// and so does a launch record. The lobby carries the state from pass to pass: the start
// animation's counter, the two timers and the hash of the map last found missing.
constexpr u32 keep_alive_ticks = 60, start_frame_ticks = 4, glow_phases = 32;
constexpr i16 start_click_frame = 4, last_start_frame = 8;

void take_events(Lobby& lobby) {
  LobbyEvent event;
  // The launch record is tested before each receive, so the loop ends as soon as an event has
  // filled it.
  while (lobby.launch_record.empty() && lobby.net.receive && lobby.net.receive(lobby.net.context, &event))
    lobby_apply_event(lobby, event);
}

// Whatever lies over the room: nobody stays ready for a map that he lacks.
void follow_host_map(Lobby& lobby, const PlayerSetupInfo& host, Panel* map_view) {
  const std::string name{text_of(host.map_name)};
  if (map_view) viewmap_follow_host(lobby, *map_view, name);
  if (lobby.maps.select) lobby.maps.select(name);
  if (lobby_has_host_map(lobby)) {
    // Forgetting the hash lets the same map be reported again, should it be missing later.
    lobby.missing_map.reset();
    return take_selected_map(lobby);
  }
  // Stores the host's hash and compares it with the one from the pass before. The steps below
  // therefore run once for each missing map; without this the chat line would be said on every
  // pass.
  if (std::exchange(lobby.missing_map, u32{host.map_hash}) == u32{host.map_hash}) return;
  lobby_say(lobby, local_player(lobby), "does not have this map");
  // The flag is cleared before it is copied to the computers here, and both come before the info
  // is sent, so the others hear of the whole change at once.
  set_option(local_info(lobby), setup_option::ready, false);
  lobby_share_readiness(lobby);
  lobby_send_player_info(lobby);
}

void animate_start(Lobby& lobby, Panel& panel) {
  const u32 now = lobby_now(lobby);
  const bool ready = lobby_ready_to_start(lobby), agreed = unit_sync_complete(lobby);
  // Counter 0 is at rest and 1 to 8 are the frames of the button. One pass moves it by one frame
  // at most.
  if (lobby.start_counter > 0 && lobby.start_counter < last_start_frame && lobby_clock_passed(now, lobby.start_timer)) {
    // Counts on from the time the frame was due, not from now, so a late pass does not slow the
    // animation: due at 100 and reached at 102, the next frame is due at 104.
    lobby.start_timer = std::min(lobby.start_timer, now) + start_frame_ticks;
    if (++lobby.start_counter == start_click_frame) lobby_sound(lobby, "Panel");
  }
  // Nothing in this method sets the counter back to 0, so the opening does not play again when
  // readiness is lost and regained.
  if (ready && lobby.start_counter == 0) {
    lobby.start_counter = 1;
    lobby.start_timer = now;
    lobby_sound(lobby, "Options");
  }
  panel_set_stage(panel, "battlestart", static_cast<u32>(lobby.start_counter));
  // SYNCHING and START take turns: the first is shown until the unit comparison is complete, the
  // second from then on.
  panel_set_active(panel, "SYNCHING", !agreed);
  panel_set_grayed(panel, "SYNCHING", true);
  if (Control* start = panel_control(panel, "START")) {
    start->active = agreed;
    start->grayed = !ready;
    start->phase = static_cast<u8>(ready ? now % glow_phases : 0);
  }
}

void keep_alive(Lobby& lobby) {
  if (!lobby_clock_passed(lobby_now(lobby), lobby.keepalive_timer)) return;
  lobby.keepalive_timer = lobby_now(lobby) + keep_alive_ticks;
  if (!(lobby.game->tick_flags & game_flag::network)) return;
  // Each seat that runs here sends under its own id, the computers included, so that none of them
  // looks silent to the others.
  for (const Player& player : seats(*lobby.game)) {
    if (!runs_here(player)) continue;
    const u32 id = id_of(player);
    lobby_send(lobby, id, everybody,
               netgame::record_bytes(netgame::PingRecord{.time_ms = milliseconds(lobby), .pinger = id}), true);
    lobby_send(lobby, id, everybody, netgame::record_bytes(netgame::lobby_kind::keep_alive));
    // A seat without a colour asks again on each round until it has one.
    if (player_info(lobby, player).colour == no_colour) lobby_request_color(lobby, player, 0);
  }
  // These are repeated in full, changed or not, so a machine that missed an earlier message
  // catches up.
  lobby_send_slot_table(lobby);
  lobby_send_player_info(lobby);
  lobby_tell_alliances(lobby, everybody);
}

}  // namespace

bool lobby_ready_to_start(const Lobby& lobby) {
  const auto all = seats(*lobby.game);
  // Watchers are not exempt here: an active watcher who is not ready holds up the start like
  // anyone else.
  const auto waits = [&](const Player& p) {
    return p.active && !has_option(player_info(lobby, p), setup_option::ready);
  };
  const auto plays = [&](const Player& p) { return p.active && !slot_watches(lobby, p); };
  // Without the rule for starting against computers, someone must be playing from another machine.
  // With it, one human and one computer are enough, as the count below still asks for two players.
  const bool company = lobby_rules(lobby).setup_allow_start_with_ai.on || std::ranges::any_of(all, runs_elsewhere);
  return company && lobby.session.player_count > 1 && std::ranges::none_of(all, waits) &&
         std::ranges::any_of(all, plays);
}

LobbyAction lobby_tick(Lobby& lobby, Panel& panel, LobbyFront front, Panel* side_panel) {
  SessionRecord& session = lobby.session;
  take_events(lobby);
  lobby.timed_out_player = lobby_check_timeouts(lobby);
  note_shared_machines(lobby);
  // Tested after the events and the timeouts, so that a refusal that came in during this pass ends
  // the room at once.
  if (local_player(lobby).leave_reason != refusal::none) return LobbyAction::leave;
  if (const PlayerSetupInfo* host = host_info(lobby); host && !local_seat_hosts(lobby)) {
    follow_host_map(lobby, *host, front == LobbyFront::map_view ? side_panel : nullptr);
    lobby_follow_host_sliders(lobby, panel);
  }
  // From here on the seats are compacted and the state is sent, none of which happens once the
  // launch record is there.
  if (!lobby.launch_record.empty()) return LobbyAction::start;

  lobby_compact_slots(lobby);
  // The new count is stored and the old one compared, so the session is published only when the
  // number of players has changed.
  if (std::exchange(lobby.published_player_count, session.player_count) != session.player_count)
    lobby_publish_session(lobby);
  unit_sync_tick(lobby);
  if (front == LobbyFront::room && local_seat_hosts(lobby)) animate_start(lobby, panel);
  lobby_update_status(lobby, panel);  // also under a side panel, around which the room can be seen
  keep_alive(lobby);
  // Last, so that it covers everything the steps above have sent.
  lobby_flush(lobby);
  return LobbyAction::none;
}

}  // namespace zq::ui::frontend_multiplayer
