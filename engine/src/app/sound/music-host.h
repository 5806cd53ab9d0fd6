// Music of menus and matches, and what the player asks of it.
#pragma once

#include "base/numbers.h"

namespace zq::audio {
class MusicHost;
enum class MusicAction : u8;
struct MusicRows;
}  // namespace zq::audio
namespace zq::ui::frontend {
struct Panel;
}

namespace zq::app {

class Runtime;
struct FrontendSession;
struct MusicHostState;

// Begins the music when it hasn't begun. Null when the program is to be silent.
audio::MusicHost* music_host(Runtime&);

void music_main_menu(Runtime&);
void music_begin_match(Runtime&);
void music_end_game(Runtime&);    // a finished match stays in view
void announce_victory(Runtime&);  // each frame of a victory: heard once in ten seconds

void step_music(Runtime&);  // each frame
// Another program may play while its window is in front, as may a movie.
void park_music_while_inactive(MusicHostState*, bool window_active);
void apply_music_volume(const FrontendSession&, MusicHostState*);  // as the preferences have it now

// Another program that plays the music disc, and a machine that has no sound.
bool music_foreign_player(Runtime&);
void music_close_foreign_player(Runtime&);
bool music_no_driver(Runtime&);

// Commands of the match console.
bool music_cd_play(Runtime&, i32 track);
bool music_cd_stop(Runtime&);
void music_mode(Runtime&, i32 kind);

// The music page of the game's own options. False for a press that isn't the music's.
void music_panel_entered(Runtime&, ui::frontend::Panel& panel);
bool music_panel_clicked(Runtime&, ui::frontend::Panel& panel);

// The music rows of the settings dialog, which can be taken back.
void begin_settings_music(Runtime&);
void fill_settings_music(Runtime&, audio::MusicRows& rows);
void apply_settings_music(Runtime&, const audio::MusicRows& old, const audio::MusicRows& rows);
void settings_music_action(Runtime&, audio::MusicAction action);
void finish_settings_music(MusicHostState*, bool accepted);

bool match_tells_music_of_combat(const Runtime&);

}  // namespace zq::app
