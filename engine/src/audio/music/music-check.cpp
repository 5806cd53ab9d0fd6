/*
 * Drives a match's music from calm to battle, back to calm and then to the menu, and throws at the
 * first step that fails. Each part is a phase of the routing probe, begun before the action that
 * should change the music, so that the decoded starts looked for belong to that phase. Hits and
 * ticks are fed in by hand, while the callbacks of the match move the program on until the
 * expected category is heard.
 */
#include "audio/music/music-check.h"

#include <algorithm>
#include <stdexcept>
#include <string>

#include "audio/music/music-host.h"
#include "audio/routing-probe.h"
#include "platform/processes/threads.h"

namespace zq::audio {
namespace {

namespace probe = routing_probe;

constexpr u32 mix_wait = 60'000, transition_wait = 120'000;  // milliseconds
constexpr u32 period = 31;                                   // ticks between two looks at the mood

void require(bool fulfilled, const std::string& text) {
  if (!fulfilled) throw std::runtime_error("audio routing check: " + text);
}

// A start on the music route is not enough: one that decoded no frames does not count.
bool has_decoded_start(const probe::Phase& phase) {
  return std::any_of(phase.starts.begin(), phase.starts.end(),
                     [](const probe::Start& start) { return start.route == "music" && start.decoded_frames > 0; });
}

bool disc_has(const Mixer& mixer, i32 kind) {
  for (i32 track = 1; track <= cd_track_count(mixer); ++track) {
    if (cd_track_type(mixer, track) == kind) return true;
  }
  return false;
}

bool plays(const Mixer& mixer, i32 kind) { return cd_music_kind(mixer) == kind && cd_is_playing(mixer); }

// The category alone proves little, so the track must also be another than `previous`, be of that
// kind on the disc, and have a decoded start in the current phase.
void wait_for_kind(const Mixer& mixer, const MusicCheckMatch& match, i32 kind, i32 previous) {
  const auto arrived = [&] {
    const i32 track = cd_current_track(mixer);
    return plays(mixer, kind) && track != previous && cd_track_type(mixer, track) == kind &&
           has_decoded_start(probe::current());
  };
  const u32 begin = platform::tick_ms();
  // The program is stepped before each look, including the first, and the deadline is checked only
  // while the music has not arrived.
  for (match.step(); !arrived(); match.step()) {
    require(platform::tick_ms() - begin < transition_wait,
            "music category transition deadline; kind=" + std::to_string(cd_music_kind(mixer)) +
                " expected=" + std::to_string(kind) + " track=" + std::to_string(cd_current_track(mixer)) +
                " previous=" + std::to_string(previous) + " fade_timer=" + std::to_string(mixer.cd.fade_timer) +
                " fade_end_timer=" + std::to_string(mixer.cd.fade_end_timer) +
                " decoded_start=" + std::to_string(has_decoded_start(probe::current())));
    platform::sleep_ms(1);
  }
  probe::reset_mix_window(false);
  probe::wait_for_mix(mix_wait);
}

}  // namespace

void check_music_categories(MusicHost& host, const MusicCheckMatch& match) {
  Mixer& mixer = host.mixer;
  require(disc_has(mixer, calm_music) && disc_has(mixer, battle_music),
          "packaged music category table lacks calm or battle tracks");
  music_panel_set_enabled(host.session, true);
  host.game.play_mode = static_cast<u8>(PlayMode::by_kind);
  cd_set_play_mode(mixer, PlayMode::by_kind);
  cd_stop(mixer);

  probe::begin_phase("music-calm");
  host.begin_match(match.local_player);
  probe::wait_for_mix(mix_wait);
  require(plays(mixer, calm_music), "match did not start calm music");
  probe::end_phase();

  const i32 calm_track = cd_current_track(mixer);
  u32 tick = 0;
  // `tick` runs on through all calls, so time never goes back: 10 periods bring it to 310, the one
  // after the hits to 341, and the 69 quiet ones to 2,480.
  const auto pass_periods = [&](int count) {
    for (; count > 0; --count) music_session_tick(host.session, tick += period);
  };
  pass_periods(10);
  match.step();
  require(match.tells_hits(), "combat music callback is not bound");
  host.game.unit_counts.at(match.local_player) = 31;

  probe::begin_phase("music-battle");
  // All the hits are told before a single period passes, so that the next look at the mood can
  // take them together.
  for (int hits = 0; hits < 60; ++hits) match.hit();
  pass_periods(1);
  wait_for_kind(mixer, match, battle_music, calm_track);
  require(plays(mixer, battle_music) && cd_current_track(mixer) != calm_track,
          "combat activity did not switch the decoded track to battle music");
  probe::end_phase();

  // Kept so that the return to calm is measured against the battle track, not against the first
  // calm one.
  const i32 battle_track = cd_current_track(mixer);
  probe::begin_phase("music-return-calm");
  pass_periods(69);
  wait_for_kind(mixer, match, calm_music, battle_track);
  require(plays(mixer, calm_music), "quiet activity ring did not return to decoded calm music");
  probe::end_phase();

  // The probe may hold phases of other checks; only those begun here, told by their label, are
  // looked at.
  for (const auto& phase : probe::phases()) {
    require(!phase.label.starts_with("music-") || has_decoded_start(phase),
            "music phase has no successful decoder-feed frames");
  }
  host.main_menu();
  require(cd_music_kind(mixer) == menu_music && !cd_is_playing(mixer),
          "returning to the menu did not stop category music");
}

}  // namespace zq::audio
