// The music panel: the player chooses tracks, their kinds and what comes after them.
#include <algorithm>

#include "audio/music/music-session.h"

namespace zq::audio {
namespace {

// Half of the setting's range of 0 to 64.
constexpr i32 default_volume = 32;

bool repeats_one(const MusicSession& session) {
  return static_cast<PlayMode>(session.game.play_mode) == PlayMode::repeat_one;
}

// Fits a track number to the disc: with 12 tracks, 0 becomes 1 and 20 becomes 12. Without tracks
// it answers 0, and the clamp, which needs a range that is not empty, is skipped.
i32 on_disc(const MusicSession& session, i32 track) {
  const i32 count = cd_track_count(session.mixer);
  return count < 1 ? 0 : std::clamp(track, 1, count);
}

// The track that is shown is also the one that repeats.
void show_track(MusicSession& session, i32 track) {
  session.panel_track = track;
  music_panel_sync_playlist(session);
}

}  // namespace

void music_panel_sync_playlist(MusicSession& session) {
  if (repeats_one(session)) cd_select_playlist_track(session.mixer, session.panel_track);
}

// When one track repeats, the mixer's playlist track is shown. Otherwise the panel keeps its last
// track, or takes the current one if it had none. The number is fitted again because the disc may
// have fewer tracks.
void music_panel_enter(MusicSession& session) {
  i32 track = session.panel_track;
  if (repeats_one(session)) {
    track = cd_playlist_track(session.mixer);
  } else if (track < 1) {
    track = cd_current_track(session.mixer);
  }
  show_track(session, on_disc(session, track));
}

// In a match the music goes on with a track of the mixer's choice; outside one, what was tried out
// on the panel stops.
void music_panel_leave(MusicSession& session) {
  if (session.game.in_match) {
    cd_advance(session.mixer);
  } else {
    cd_stop(session.mixer);
  }
}

void music_panel_select_track(MusicSession& session, i32 track) {
  const i32 chosen = on_disc(session, track);
  // Shows the track that the mixer answers, which need not be the one asked for.
  show_track(session, chosen == 0 ? 0 : cd_select_track(session.mixer, chosen));
}

void music_panel_set_enabled(MusicSession& session, bool enabled) {
  session.game.switch_cd_music(enabled);
  cd_set_enabled(session.mixer, enabled);
}

void music_panel_set_mode(MusicSession& session, i32 mode, i32) {
  session.game.play_mode = static_cast<u8>(mode + 1);
  cd_set_play_mode(session.mixer, static_cast<PlayMode>(session.game.play_mode));
  // The new mode may show another track, as repeating one follows the playlist.
  music_panel_enter(session);
}

void music_panel_set_track_type(MusicSession& session, i32 kind) {
  cd_set_track_type(session.mixer, session.panel_track, kind);
}

void music_panel_play(MusicSession& session) { cd_play_track(session.mixer, session.panel_track); }

void music_panel_stop(MusicSession& session) {
  cd_stop(session.mixer);
  show_track(session, cd_select_track(session.mixer, 1));
}

// Wraps at both ends: with 12 tracks, forward from 12 gives 13 and so 1, back from 1 gives 0 and
// so 12.
void music_panel_step(MusicSession& session, bool forward) {
  const i32 count = cd_track_count(session.mixer);
  i32 track = session.panel_track + (forward ? 1 : -1);
  if (track > count) track = 1;
  if (track < 1) track = count;
  show_track(session, cd_select_track(session.mixer, track));
}

void music_panel_restore(MusicSession& session) {
  session.game.music_volume = default_volume;
  session.game.play_mode = static_cast<u8>(PlayMode::by_kind);
  cd_set_play_mode(session.mixer, PlayMode::by_kind);
  // Music that is already on is not advanced, so the playing track is not cut short by this.
  if (!session.game.cd_music_on()) {
    music_panel_set_enabled(session, true);
    cd_advance(session.mixer);
  }
  music_apply_volume(session);
}

}  // namespace zq::audio
