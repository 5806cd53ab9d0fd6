// What the options screens can undo: the preferences as they were when the screens opened.
#pragma once

#include "ui/frontend-state/preferences.h"

namespace zq::ui::frontend_state::initialization {

// Holds plain values with no link to the preferences, so later changes there don't reach it.
struct OptionsEntrySnapshot {
  i32 interface_type = 0;
  // The low byte of the preference's flags; `music_flags` and `sound_flags` are cut the same way.
  u8 visual_flags = 0;
  i32 gamma = 0, fx_volume = 0, music_volume = 0;
  u8 music_flags = 0, cd_mode = 0, unit_chat = 0, unit_chat_text = 0, sound_flags = 0;
  u32 display_width = 0, display_height = 0;
  i32 text_scroll = 0, text_lines = 0;
  u16 game_speed = 0;
  u8 scroll_speed = 0;
};

OptionsEntrySnapshot capture_options_entry(const Preferences& preferences);

// Each puts one page back.
void restore_sound_options(Preferences& preferences, const OptionsEntrySnapshot& entry, PreferencesHost& host);
// Needs no host, as it changes the preferences alone.
void restore_music_options(Preferences& preferences, const OptionsEntrySnapshot& entry);
void restore_speed_options(Preferences& preferences, const OptionsEntrySnapshot& entry);
void restore_visual_options(const State& state, Preferences& preferences, const OptionsEntrySnapshot& entry);
// `host` is for the audio mode, the one setting that is also passed on to it.
void restore_all_options(const State& state, Preferences& preferences, const OptionsEntrySnapshot& entry,
                         PreferencesHost& host);

// Sets defaults and leaves the snapshot alone, so a restore can still undo it.
void reset_speed_options(Preferences& preferences);
void reset_visual_options(const State& state, Preferences& preferences);

}  // namespace zq::ui::frontend_state::initialization
