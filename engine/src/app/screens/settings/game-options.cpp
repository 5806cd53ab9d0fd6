/*
 * Translates between the game's packed preferences and the separate options that the settings
 * dialog shows. Reading spreads flag words and counts over single fields; writing puts them back
 * into existing preferences and leaves alone the flag bits that it has no option for. The two
 * directions mirror each other, so a new option needs a line in both. Shadows are the exception:
 * several stored bits share one switch, and the flags as read are kept to restore them.
 */
#include "app/screens/settings/game-options.h"

#include "audio/music/music-host.h"
#include "ui/engine-settings/settings.h"
#include "ui/frontend-state/preferences.h"

namespace zq::app {
namespace {

namespace front = ui::frontend_state::initialization;
using ui::engine_settings::EngineSettings;
using ui::engine_settings::GameOptions;

// A stored 10 is shown as 2 and written back as 10. The division drops a remainder, so a stored 12
// also reads as 2 and becomes 10 once written.
constexpr i32 chat_step = 5;  // how the game counts what units say
constexpr u16 all_shadows = front::visual::shadows | front::visual::vehicle_shadows | front::visual::feature_shadows;

// The operators work in int, hence the cast back to 16 bits. Bits outside `bit` keep their values.
void set_bit(u16& flags, u16 bit, bool on) { flags = static_cast<u16>(on ? flags | bit : flags & ~bit); }

}  // namespace

audio::MusicRows music_rows(const GameOptions& options) {
  return {options.music_enabled, options.music_playback, options.music_track, options.track_category};
}

void read_game_options(EngineSettings& settings, const front::Preferences& preferences) {
  GameOptions& options = settings.game_options;
  options.sound_mode = preferences.sound_flags & front::sound::mode_mask;
  options.effects_volume = preferences.fx_volume;
  options.music_volume = preferences.music_volume;
  options.unit_speech_frequency = preferences.unit_chat / chat_step;
  options.unit_response_text = preferences.unit_chat_text / chat_step;
  options.music_playback = preferences.cd_mode;
  options.game_speed = preferences.game_speed;
  options.scroll_speed = preferences.scroll_speed;
  options.message_lines = preferences.text_lines;
  options.message_duration = preferences.text_scroll;
  options.brightness = preferences.gamma;
  options.order_mouse_button = preferences.interface_type;
  // The whole word is kept beside the switches taken from it, because write_game_options needs the
  // three shadow bits as they were read.
  options.visual_flags = preferences.visual_flags;
  options.smooth_unit_edges = (preferences.visual_flags & front::visual::anti_aliasing) != 0;
  // Feature shadows alone decide how the switch stands, even if the other two kinds are set
  // differently.
  options.world_shadows = (preferences.visual_flags & front::visual::feature_shadows) != 0;
  options.surface_shading = (preferences.visual_flags & front::visual::shading) != 0;
  options.music_enabled = (preferences.music_flags & front::music_mode) != 0;
  options.unit_speech_enabled = (preferences.sound_flags & front::sound::speech) != 0;
  options.acknowledgement_sounds = (preferences.sound_flags & front::sound::acknowledgements) != 0;
  options.construction_sounds = (preferences.sound_flags & front::sound::build_effects) != 0;
  settings.select_groups_without_alt = (preferences.visual_flags & front::visual::switch_alt) != 0;
}

// `preferences` must already hold the current values, since its flag words are changed bit by bit
// and not built anew.
void write_game_options(front::Preferences& preferences, const EngineSettings& settings) {
  const GameOptions& options = settings.game_options;
  u16& sound = preferences.sound_flags;
  // The mode is masked on its way in as well, so that a value out of range can't spill into the
  // other sound flags.
  sound = static_cast<u16>((sound & ~front::sound::mode_mask) | (options.sound_mode & front::sound::mode_mask));
  set_bit(sound, front::sound::speech, options.unit_speech_enabled);
  set_bit(sound, front::sound::acknowledgements, options.acknowledgement_sounds);
  set_bit(sound, front::sound::build_effects, options.construction_sounds);
  preferences.fx_volume = options.effects_volume;
  preferences.music_volume = options.music_volume;
  preferences.unit_chat = static_cast<u8>(options.unit_speech_frequency * chat_step);
  preferences.unit_chat_text = static_cast<u8>(options.unit_response_text * chat_step);
  preferences.cd_mode = static_cast<u8>(options.music_playback);
  preferences.game_speed = static_cast<u16>(options.game_speed);
  preferences.scroll_speed = static_cast<u8>(options.scroll_speed);
  preferences.text_lines = options.message_lines;
  preferences.text_scroll = options.message_duration;
  preferences.gamma = options.brightness;
  preferences.interface_type = options.order_mouse_button;
  set_bit(preferences.music_flags, front::music_mode, options.music_enabled);

  // One switch stands for three kinds of shadows, which keep their differences until it is used.
  u16& visual = preferences.visual_flags;
  // A switch that agrees with the feature bit as read hasn't been used. With only vehicle shadows
  // stored it reads as off, and writing keeps them; turned on, it sets all three. Turned off and
  // on again before the options are read anew, it gives back the stored mixture.
  const bool feature_shadows = (options.visual_flags & front::visual::feature_shadows) != 0;
  const u16 shadows = options.world_shadows == feature_shadows ? options.visual_flags & all_shadows
                      : options.world_shadows                  ? all_shadows
                                                               : u16{0};
  // Only the shadow bits come from the options' copy; the other bits stay those of the
  // preferences, apart from the three set below.
  visual = static_cast<u16>((visual & ~all_shadows) | shadows);
  set_bit(visual, front::visual::anti_aliasing, options.smooth_unit_edges);
  set_bit(visual, front::visual::shading, options.surface_shading);
  set_bit(visual, front::visual::switch_alt, settings.select_groups_without_alt);
}

}  // namespace zq::app
