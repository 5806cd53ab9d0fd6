// CD music: plays the tracks of a disc as the player's play mode and the course of the match want it.
#pragma once

#include <span>

#include "audio/mixer/mixer.h"
#include "audio/music/disc/disc-cache.h"
#include "audio/music/music-game.h"

namespace zq::audio {

// The disc.
bool cd_open(Mixer& mixer);
void cd_close(Mixer& mixer);
i32 cd_refresh_tracks(Mixer& mixer);  // answers how many there are now
bool cd_first_track_is_data(const Mixer& mixer);
bool cd_set_disc_change_callback(Mixer& mixer, DiscChangeCallback callback, void* argument);  // calls it at once
bool cd_on_device_change(Mixer& mixer, bool changed);
void cd_handle_disc_change(Mixer& mixer, DiscCache& cache, const MusicGame& game);

// Playing.
bool cd_play_track(Mixer& mixer, i32 track);  // 0: whatever comes next
void cd_advance(Mixer& mixer);                // something new should be heard
bool cd_stop(Mixer& mixer);
bool cd_is_playing(const Mixer& mixer);
void cd_on_play_complete(Mixer& mixer, bool finished);
bool cd_set_paused(Mixer& mixer, bool paused);
void cd_set_enabled(Mixer& mixer, bool enabled);
bool cd_set_play_mode(Mixer& mixer, PlayMode mode);
i32 cd_select_track(Mixer& mixer, i32 track);  // answers the track that is current now

// The wanted kind. Music of another kind fades out first.
void cd_set_music_kind(Mixer& mixer, i32 kind);
inline i32 cd_music_kind(const Mixer& mixer) { return mixer.cd.music_kind; }
void cd_on_fade_step(void* mixer);
void cd_on_fade_end(void* mixer);

inline i32 cd_current_track(const Mixer& mixer) { return mixer.cd.track; }
inline i32 cd_track_count(const Mixer& mixer) { return mixer.cd.track_count; }
inline u32 cd_disc_id(const Mixer& mixer) { return mixer.cd.disc_id; }
void cd_select_playlist_track(Mixer& mixer, i32 track);
inline i32 cd_playlist_track(const Mixer& mixer) { return mixer.cd.playlist_track; }

i32 cd_track_type(const Mixer& mixer, i32 track);
void cd_set_track_type(Mixer& mixer, i32 track, i32 kind);
void cd_copy_track_types(Mixer& mixer, std::span<const u8, 99> kinds);

// Another program may hold the device.
void cd_probe_foreign_player(Mixer& mixer);
inline bool cd_foreign_player_present(const Mixer& mixer) { return mixer.cd.foreign_player != 0; }
void cd_close_foreign_player(Mixer& mixer);

}  // namespace zq::audio
