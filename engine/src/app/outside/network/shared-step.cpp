// A match between machines from frame to frame: what arrives is applied between ticks, and news follow each tick.
#include <bit>
#include <cstdio>

#include "app/core/clocks/frame-pacer.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/match-messages.h"
#include "app/match/match-clock.h"
#include "app/match/view/camera/shared-cameras.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/whiteboard.h"
#include "app/outside/network/network-play.h"
#include "app/outside/network/recordings/recorder.h"
#include "app/outside/network/starting/netgame-options.h"
#include "app/outside/network/starting/shared-start.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/settings/profile-layers.h"
#include "app/screens/text/game-text.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

namespace net = zq::netgame::match;
using Phase = net::NetMatch::Phase;

constexpr u32 standstill_ms = 300;  // without a tick

// The first refusal is printed, and then ever fewer.
void tell_refusals(SharedMatch& shared) {
  const u32 count = shared.net.refused_records;
  if (std::bit_width(count) == std::bit_width(std::exchange(shared.refusals_told, count))) return;
  std::fprintf(stderr, "network play: %s (%u so far)\n", shared.net.last_refusal.c_str(), count);
}

void share_cameras(Runtime& runtime, net::NetMatch& match) {
  if (const auto centre = camera_centre(runtime)) {
    net_match_note_camera(match, static_cast<u16>(std::max(centre->x, 0)), static_cast<u16>(std::max(centre->y, 0)));
  }
  ui::hud::ReportedCameras reports;
  for (u32 i = 0; i < player_count; ++i) {
    const auto& camera = match.seats[i].camera;
    if (camera.present && !match.seats[i].local) reports[i] = ui::hud::MapCentre{camera.x, camera.y};
  }
  take_reported_cameras(runtime, reports);
}

void share_whiteboard(Runtime& runtime, net::NetMatch& match) {
  for (auto batch = take_whiteboard_batch(runtime); !batch.empty(); batch = take_whiteboard_batch(runtime)) {
    net_match_send_whiteboard(match, batch);
  }
}

// All have loaded. The time of waiting is not the match's.
void enter_match(NetworkPlay& play) {
  Runtime& runtime = play.runtime;
  play.shared->waiting.reset();
  for (net::NetSeat& seat : play.shared->net.seats) seat.heard_ms = play.shared->net.now();
  enter_match_view(runtime);
  match_clock(runtime).timing.last_clock =
      base::game_loop::scaled_clock(clock_milliseconds(runtime), match_clock_scale);
}

// Who counts on his recording hears at once that there is none, or that it ends before the match.
void tell_recording_trouble(Runtime& runtime, SharedMatch& shared) {
  if (shared.recording && shared.recording->ended()) {
    const bool whole = finish_recording(*shared.recording, 0);
    shared.recording_trouble = whole ? "The recording ends here: it has reached its greatest size"
                                     : "The recording ends here: its file can't be written";
    shared.recording.reset();
  }
  if (shared.recording_trouble.empty()) return;
  const std::string text = typed_game_text(runtime, std::exchange(shared.recording_trouble, {}));
  sim::messages::post_notice(*runtime.view, text.c_str(), message_hooks(runtime));  // on several lines if need be
}

bool held_for_recovery(const NetworkPlay& play) {
  return play.connection->driver.recovers() &&
         (net_connection_paused(*play.connection) || too_far_ahead_to_recover(play.shared->net));
}

bool held_by_lag(NetworkPlay& play) {
  const auto* profile = mod_profile(play.runtime);
  if (!profile || !profile->network.lag_guard.on) return false;
  using base::game_loop::LagStep;
  SharedMatch& shared = *play.shared;
  const u32 now = shared.net.now();
  const auto limit = static_cast<u32>(profile->network.lag_guard.gap_ms);
  const LagStep step = lag_guard_step(shared.lag_guard, limit, now, net_match_longest_silence(shared.net));
  if (step == LagStep::gap_began) shared.net.host.notice("The others are not heard: the match slows down for them");
  if (step == LagStep::gap_ended)
    shared.net.host.notice("Heard again after " + std::to_string((now - shared.lag_guard.started_ms + 500) / 1000) +
                           " s: the match goes on");
  return step == LagStep::hold;
}

// If a beaten host left those who need him to reach each other, the match would end for all.
bool host_stays(const NetworkPlay& play) {
  return play.shared->net.rules.host_stays || !net_connection_apart(*play.connection).empty();
}

// The players don't wait for one who watches. After a standstill his machine runs faster until it is where they are.
bool watcher_hurries(const NetworkPlay& play, u64 began_ns) {
  constexpr i32 usual_lag = 30;            // ticks
  constexpr u64 most_time_ns = 5'000'000;  // for each tick that is due, so that his picture still moves
  return play.shared && play.runtime.match && !play.runtime.match->fault.set &&
         net_match_watcher_lag(play.shared->net) > usual_lag && frame_pacing::steady_now_ns() - began_ns < most_time_ns;
}

}  // namespace

void follow_send_switches(NetworkPlay& play) {
  if (!play.shared || !play.shared->net.match) return;
  play.shared->net.link = play.link;
  play.connection->packets.send_error_percent = static_cast<int>(play.link.send_error);
  play.connection->packets.compression = !play.link.compression_off;
}

void net_receive(NetworkPlay& play) {
  SharedMatch& shared = *play.shared;
  net_connection_pump(*play.connection, 0);
  inboxes_receive(shared.inboxes, shared.net, *play.connection);
  if (net_parted_without_host(play)) net_match_connection_lost(shared.net);
  tell_refusals(shared);
}

void net_frame(NetworkPlay& play) {
  if (play.start_due) build_shared_match(play);
  // Only the battle room pumps by itself, and a relay lets go of a machine that it does not hear.
  if (!play.shared && play.connection && play.connection->driver.recovers()) net_connection_pump(*play.connection, 0);
  if (!play.shared) return;
  Runtime& runtime = play.runtime;
  SharedMatch& shared = *play.shared;
  net::NetMatch& match = shared.net;
  follow_send_switches(play);
  net_receive(play);
  if (net_recover(play)) return;
  net_match_frame(match, match_clock(runtime).paused || match.now() - shared.last_tick_ms > standstill_ms);
  if (match.phase == Phase::loading) return;
  if (shared.waiting) enter_match(play);
  tell_recording_trouble(runtime, shared);
  net_match_fill_peer_clocks(match, match_clock(runtime).timing);
  follow_mirror_ticks(runtime, match);
  share_cameras(runtime, match);
  share_whiteboard(runtime, match);
}

void run_shared_tick(NetworkPlay& play) {
  SharedMatch& shared = *play.shared;
  play.runtime.match->contest->outcome_settings.host_watch = host_stays(play);
  run_own_tick(play.runtime);
  shared.last_tick_ms = shared.net.now();
  net_match_after_tick(shared.net);
  // The states of units are not to wait for the next packet, unless the player has chosen its pace.
  const bool told = play.runtime.match->world.game_tick % net::unit_state_spacing == 0;
  if (told && !netgame_context().switches.rate_given) net_connection_flush(*play.connection);
}

bool net_simulation_step(NetworkPlay& play) {
  if (!play.shared) return false;
  if (play.shared->net.phase != Phase::running || held_for_recovery(play) || held_by_lag(play)) return true;
  const u64 began = frame_pacing::steady_now_ns();
  run_shared_tick(play);
  while (watcher_hurries(play, began)) run_shared_tick(play);
  return true;
}

}  // namespace zq::app
