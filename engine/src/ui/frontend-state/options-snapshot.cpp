/*
 * Copies option values out of the preferences and puts them back page by page, or sets a page to
 * its defaults. `capture_options_entry` has to run before the screens change anything, since the
 * restores copy from its result. Flag words are merged through masks, so bits that belong to no
 * page keep their present state. While `game_launched` is set, the display size stays as it is in
 * restores and resets alike.
 */
#include "ui/frontend-state/options-snapshot.h"

namespace zq::ui::frontend_state::initialization {
namespace {

// Takes the bits of `mask` from `source` and keeps the others.
u16 with_bits(u16 flags, u16 source, u16 mask) { return static_cast<u16>((flags & ~mask) | (source & mask)); }

bool display_mode_fixed(const State& state) { return state.flags & game_launched; }

}  // namespace

OptionsEntrySnapshot capture_options_entry(const Preferences& p) {
  // The flag words are cut to their low 8 bits, so a restore can bring back bits 0 to 7 and no
  // others.
  return {.interface_type = p.interface_type,
          .visual_flags = static_cast<u8>(p.visual_flags),
          .gamma = p.gamma,
          .fx_volume = p.fx_volume,
          .music_volume = p.music_volume,
          .music_flags = static_cast<u8>(p.music_flags),
          .cd_mode = p.cd_mode,
          .unit_chat = p.unit_chat,
          .unit_chat_text = p.unit_chat_text,
          .sound_flags = static_cast<u8>(p.sound_flags),
          .display_width = p.display_width,
          .display_height = p.display_height,
          .text_scroll = p.text_scroll,
          .text_lines = p.text_lines,
          .game_speed = p.game_speed,
          .scroll_speed = p.scroll_speed};
}

void restore_sound_options(Preferences& p, const OptionsEntrySnapshot& entry, PreferencesHost& host) {
  p.fx_volume = entry.fx_volume;
  // Mode 2 is placed sound and other modes are plain. The host needs this call, as the line below
  // changes the preferences alone.
  host.audio_mode((entry.sound_flags & sound::mode_mask) == 2 ? AudioMode::placed : AudioMode::plain);
  p.sound_flags = with_bits(p.sound_flags, entry.sound_flags,
                            sound::acknowledgements | sound::build_effects | sound::speech | sound::mode_mask);
  p.unit_chat = entry.unit_chat;
}

void restore_music_options(Preferences& p, const OptionsEntrySnapshot& entry) {
  p.music_volume = entry.music_volume;
  p.cd_mode = entry.cd_mode;
  p.music_flags = with_bits(p.music_flags, entry.music_flags, music_mode);
}

void restore_speed_options(Preferences& p, const OptionsEntrySnapshot& entry) {
  p.text_scroll = entry.text_scroll;
  p.game_speed = entry.game_speed;
  p.scroll_speed = entry.scroll_speed;
  p.interface_type = entry.interface_type;
  // Also restored with the sound page; both take it from the same snapshot, so their order doesn't
  // matter.
  p.unit_chat = entry.unit_chat;
  p.unit_chat_text = entry.unit_chat_text;
  p.text_lines = entry.text_lines;
}

void restore_visual_options(const State& state, Preferences& p, const OptionsEntrySnapshot& entry) {
  constexpr u16 visuals = 0x7E;  // all but damage bars
  // With 0x03 now and 0x04 in the snapshot, bit 0 stays and the result is 0x05.
  p.visual_flags = with_bits(p.visual_flags, entry.visual_flags, visuals);
  p.gamma = entry.gamma;
  if (display_mode_fixed(state)) return;
  p.display_width = entry.display_width;
  p.display_height = entry.display_height;
}

void restore_all_options(const State& state, Preferences& p, const OptionsEntrySnapshot& entry, PreferencesHost& host) {
  restore_sound_options(p, entry, host);
  restore_music_options(p, entry);
  restore_speed_options(p, entry);
  restore_visual_options(state, p, entry);
}

void reset_speed_options(Preferences& p) {
  // The 10s and the 5 here are also what `load_preferences` uses for missing keys.
  p.text_lines = p.text_scroll = 10;
  p.game_speed = 10;
  p.scroll_speed = usual_scroll_speed;
  p.interface_type = 0;
  p.unit_chat = 10;
  p.unit_chat_text = 5;
}

void reset_visual_options(const State& state, Preferences& p) {
  // Bits are added here, so damage bars and `switch_alt` keep the player's choice.
  p.visual_flags |=
      visual::anti_aliasing | visual::shadows | visual::vehicle_shadows | visual::feature_shadows | visual::shading;
  p.gamma = 12;
  // A fixed mode also keeps the dithered fog as it is.
  if (display_mode_fixed(state)) return;
  p.display_width = 640;
  p.display_height = 480;
  p.visual_flags = static_cast<u16>(p.visual_flags & ~visual::dithered_fog);
}

}  // namespace zq::ui::frontend_state::initialization
