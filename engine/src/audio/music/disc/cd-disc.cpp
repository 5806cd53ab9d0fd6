// CD music: the disc in the device, its tracks and their kinds.
#include <algorithm>
#include <utility>

#include "audio/music/disc/cd-music.h"

namespace zq::audio {
namespace {

bool open_device(const MusicDevice& music) { return music.open && music.open(music.user); }

// Until the player says otherwise the kinds 1 to 4 take turns. The timers of a fade stay, for `cd_stop` to cancel.
void reset_disc(CdState& cd) {
  // Fields not named here return to their defaults. Without the two timer numbers `end_fade` could
  // no longer cancel timers that are still running.
  cd = {.play_mode = PlayMode::in_order,
        .playlist_track = 1,
        .fade_timer = cd.fade_timer,
        .fade_end_timer = cd.fade_end_timer};
  // Track 1 gets kind 2, track 2 kind 3, track 3 kind 4 and track 4 kind 1, since index 0 takes
  // the first turn.
  for (std::size_t i = 0; i < cd.track_kinds.size(); ++i) cd.track_kinds[i] = static_cast<u8>(i % 4 + 1);
}

}  // namespace

bool cd_open(Mixer& mixer) {
  CdState& cd = mixer.cd;
  if (cd.open) return true;
  reset_disc(cd);
  if (!open_device(mixer.music)) {
    // The probe only notes the number of another player; it closes nothing. The device is tried
    // once more whatever it finds.
    cd_probe_foreign_player(mixer);
    if (!open_device(mixer.music)) return false;
  }
  cd_stop(mixer);
  cd.track_count = cd_refresh_tracks(mixer);
  // `cd_refresh_tracks` leaves 1 here. With 0, an `in_order` advance straight after opening starts
  // at track 1 instead of track 2.
  cd.track = 0;
  cd.open = cd.enabled = true;
  return true;
}

void cd_close(Mixer& mixer) {
  if (!mixer.cd.open) return;
  const MusicDevice& music = mixer.music;
  if (music.stop) music.stop(music.user);
  if (music.close) music.close(music.user);
  mixer.cd.open = false;
}

i32 cd_refresh_tracks(Mixer& mixer) {
  CdState& cd = mixer.cd;
  const MusicDevice& music = mixer.music;
  cd.track = 0;
  cd.state = CdPlayState::stopped;
  if (music.disc_id) music.disc_id(music.user, &cd.disc_id);
  i32 count = 0;
  if (!music.track_count || !music.track_count(music.user, &count)) return 0;
  cd.first_track_offset = cd_first_track_is_data(mixer) ? 1 : 0;
  // With 17 tracks on the device and data first, 16 remain. A disc of data alone gives 1 - 1 = 0
  // and thus no current track; the lower bound covers a count of 0.
  cd.track_count = std::max(count - cd.first_track_offset, 0);
  cd.track = cd.track_count > 0 ? 1 : 0;
  return cd.track_count;
}

bool cd_first_track_is_data(const Mixer& mixer) {
  // Without the host function the first track counts as data, and the offset becomes 1.
  return !mixer.music.first_track_kind || mixer.music.first_track_kind(mixer.music.user) != 0;
}

bool cd_set_disc_change_callback(Mixer& mixer, DiscChangeCallback callback, void* argument) {
  mixer.cd.disc_change = callback;
  mixer.cd.disc_change_argument = argument;
  cd_refresh_tracks(mixer);
  if (callback) callback(argument);
  return true;
}

// Not called by the engine.
bool cd_on_device_change(Mixer& mixer, bool changed) {
  const bool stopped = cd_stop(mixer);
  if (changed) {
    cd_refresh_tracks(mixer);
    if (mixer.cd.disc_change) mixer.cd.disc_change(mixer.cd.disc_change_argument);
  }
  return stopped;
}

// Recalling the disc relies on the id and track count of the last `cd_refresh_tracks`, which isn't
// run here. Play mode and track kinds must be set before `cd_advance`, because it chooses the
// track by them.
void cd_handle_disc_change(Mixer& mixer, DiscCache& cache, const MusicGame& game) {
  const MusicDevice& music = mixer.music;
  if (music.stop) music.stop(music.user);
  if (music.close) music.close(music.user);
  open_device(music);
  cd_set_enabled(mixer, game.cd_music_on());
  cd_set_play_mode(mixer, static_cast<PlayMode>(game.play_mode));
  cd_recall_disc(cache, mixer);
  if (game.in_match && game.application_mode == match_application_mode) {
    cd_advance(mixer);
  } else {
    cd_stop(mixer);
  }
}

void cd_select_playlist_track(Mixer& mixer, i32 track) {
  if (track <= mixer.cd.track_count) mixer.cd.playlist_track = track;
}

i32 cd_track_type(const Mixer& mixer, i32 track) {
  const auto& kinds = mixer.cd.track_kinds;
  // A number out of range answers 0, the same value as `calm_music`.
  return track >= 0 && track < static_cast<i32>(kinds.size()) ? kinds[static_cast<std::size_t>(track)] : 0;
}

void cd_set_track_type(Mixer& mixer, i32 track, i32 kind) {
  auto& kinds = mixer.cd.track_kinds;
  if (track >= 0 && track < static_cast<i32>(kinds.size())) {
    kinds[static_cast<std::size_t>(track)] = static_cast<u8>(kind);
  }
}

// Not called by the engine.
void cd_copy_track_types(Mixer& mixer, std::span<const u8, 99> kinds) {
  // The first of the 99 kinds belongs to track 1, so the copy leaves index 0 alone.
  std::copy(kinds.begin(), kinds.end(), &mixer.cd.track_kinds[1]);
}

void cd_probe_foreign_player(Mixer& mixer) {
  const MusicDevice& music = mixer.music;
  const u32 player = music.find_foreign_player ? music.find_foreign_player(music.user) : 0;
  // A search that finds nobody keeps the number found earlier.
  if (player != 0) mixer.cd.foreign_player = player;
}

void cd_close_foreign_player(Mixer& mixer) {
  // The number is forgotten before the close, so one probe leads to one close at most.
  const u32 player = std::exchange(mixer.cd.foreign_player, 0);
  if (player != 0 && mixer.music.close_foreign_player) mixer.music.close_foreign_player(mixer.music.user, player);
}

}  // namespace zq::audio
