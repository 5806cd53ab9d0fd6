/*
 * Turns the events of the program into calls to the mixer's CD music. Start, menu, match begin and
 * match end set the kind of music that is wanted, and the state in `game` and `mood` is kept in
 * step with them. During a match, hits and kills add activity, and `music_session_tick` lets the
 * mood judge it and switch between calm and battle music. `music_session_start` has to come first,
 * as it loads the cache and sets the callback.
 */
#include "audio/music/music-session.h"

namespace zq::audio {
namespace {

// A setting of 32 becomes 32768.
constexpr i32 volume_step = 1'024;  // of the line, for one of the settings

}  // namespace

// Goes through all its steps even when the device does not open, so that mixer and cache are ready
// if it is opened later. The cache has to be loaded before the disc is handled, which works on it.
bool music_session_start(MusicSession& session) {
  Mixer& mixer = session.mixer;
  const bool opened = cd_open(mixer);
  cd_load_disc_cache(session.cache, session.settings);
  cd_set_enabled(mixer, session.game.cd_music_on());
  cd_set_play_mode(mixer, static_cast<PlayMode>(session.game.play_mode));
  cd_set_disc_change_callback(mixer, music_on_disc_change, &session);
  music_on_disc_change(&session);  // a disc that is new to the cache gets the kinds that the cache gave it
  cd_set_music_kind(mixer, calm_music);
  music_apply_volume(session);
  return opened;
}

// Not called by the engine.
void music_session_shutdown(MusicSession& session) {
  cd_save_disc_cache(session.cache, session.mixer, session.settings);
  mixer_restore_volumes(session.mixer);
  cd_close(session.mixer);
}

// Has the shape of a mixer callback. The argument is the session given along with it, which must
// live as long as the callback is set.
void music_on_disc_change(void* argument) {
  auto& session = *static_cast<MusicSession*>(argument);
  cd_handle_disc_change(session.mixer, session.cache, session.game);
}

bool music_apply_volume(MusicSession& session) {
  return mixer_set_music_volume(session.mixer, session.game.music_volume * volume_step, false);
}

void music_session_main_menu(MusicSession& session) { cd_set_music_kind(session.mixer, menu_music); }

// The mood starts empty, so fights of the last match do not count. Music that is playing is not
// advanced here; only silence is.
void music_session_begin_match(MusicSession& session) {
  session.mood = {};
  session.game.application_mode = match_application_mode;
  session.game.in_match = true;
  cd_set_music_kind(session.mixer, calm_music);
  if (!cd_is_playing(session.mixer)) cd_advance(session.mixer);
}

void music_session_end_match(MusicSession& session) {
  session.game.in_match = false;
  session.mood = {};
  cd_stop(session.mixer);
  cd_set_music_kind(session.mixer, menu_music);
}

bool music_session_tick(MusicSession& session, u32 tick) {
  return music_mood_update(session.mood, session.mixer, session.game, tick);
}

// One point, even when the local player is on both sides of the hit.
void music_note_hit(MusicSession& session, u8 attacker, u8 hit) {
  const u8 local = session.game.local_player;
  if (attacker == local || hit == local) music_mood_add_activity(session.mood, 1);
}

void music_note_kill(MusicSession& session, u8 killer) {
  // A kill weighs as much as five hits. Ten kills and one hit within the 30 counted periods make
  // 51, enough for battle music if the army is larger than 30 units.
  if (killer == session.game.local_player) music_mood_add_activity(session.mood, 5);
}

bool music_set_paused(MusicSession& session, bool paused) { return cd_set_paused(session.mixer, paused); }
bool music_command_cd_play(MusicSession& session, i32 track) { return cd_play_track(session.mixer, track); }
bool music_command_cd_stop(MusicSession& session) { return cd_stop(session.mixer); }
void music_command_music_mode(MusicSession& session, i32 kind) { cd_set_music_kind(session.mixer, kind); }

}  // namespace zq::audio
