// Music session: the music of the program: menu music, calm and battle music of a match, and the player's choices.
#pragma once

#include <array>

#include "audio/music/disc/cd-music.h"

namespace zq::audio {

// How much the local player fights. Decides between calm and battle music.
struct MusicMood {
  u32 last_tick = 0;
  i32 updates = 0;                 // since the mood switched
  std::size_t slot = 0;            // of `activity`, being filled
  std::array<i32, 30> activity{};  // of the last periods, about a second each
  i32 mood = -1;                   // the kind chosen last; -1: none yet
};

// Once for each frame, with the ticks of the match (30 a second). True when a period has ended.
bool music_mood_update(MusicMood& mood, Mixer& mixer, const MusicGame& game, u32 tick);
i32 music_mood_add_activity(MusicMood& mood, i32 amount);

struct MusicSession {
  Mixer& mixer;
  MusicGame& game;
  AudioSettings settings{};
  DiscCache cache{};
  MusicMood mood{};
  i32 panel_track = 0;  // shown on the music panel; 0: none
};

bool music_session_start(MusicSession& session);  // false when the device cannot be opened
void music_session_shutdown(MusicSession& session);
void music_session_main_menu(MusicSession& session);
void music_session_begin_match(MusicSession& session);
void music_session_end_match(MusicSession& session);
bool music_session_tick(MusicSession& session, u32 tick);

void music_note_hit(MusicSession& session, u8 attacker, u8 hit);
void music_note_kill(MusicSession& session, u8 killer);

bool music_set_paused(MusicSession& session, bool paused);
bool music_command_cd_play(MusicSession& session, i32 track);
bool music_command_cd_stop(MusicSession& session);
void music_command_music_mode(MusicSession& session, i32 kind);
bool music_apply_volume(MusicSession& session);
void music_on_disc_change(void* session);

// The music panel.
void music_panel_enter(MusicSession& session);
void music_panel_leave(MusicSession& session);
void music_panel_sync_playlist(MusicSession& session);
void music_panel_select_track(MusicSession& session, i32 track);
void music_panel_set_enabled(MusicSession& session, bool enabled);
void music_panel_set_mode(MusicSession& session, i32 mode, i32 kind);  // counted from 0; no kind changes
void music_panel_set_track_type(MusicSession& session, i32 kind);
void music_panel_play(MusicSession& session);
void music_panel_stop(MusicSession& session);
void music_panel_step(MusicSession& session, bool forward);
void music_panel_restore(MusicSession& session);

}  // namespace zq::audio
