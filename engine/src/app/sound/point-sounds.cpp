/*
 * Plays a match's sounds, by name at a place or by file path. Both ways first ask playback() for a
 * state built from the command line and the current preferences, so a changed setting counts from
 * the next sound on. Placed sounds go straight to the player, files on to play_sound_resource.
 */
#include "app/sound/point-sounds.h"

#include <algorithm>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/sound/playback.h"
#include "app/sound/sounds.h"
#include "sim/match-runtime/match-listeners.h"

namespace zq::app {
namespace {

namespace game_audio = audio::game_audio;
namespace preferences = ui::frontend_state::initialization;

u16 sound_mode(Runtime& runtime) {
  return frontend_session(runtime).preferences.sound_flags & preferences::sound::mode_mask;
}

game_audio::PlaybackState playback(Runtime& runtime) {
  game_audio::PlaybackState state = interface_playback(runtime.options);
  // The preferences replace the fixed sound_on and sound_mode that interface_playback fills in.
  state.sound_on = frontend_session(runtime).preferences.fx_volume != 0;
  state.sound_mode = static_cast<u8>(sound_mode(runtime));
  return state;
}

}  // namespace

bool sounds_are_placed(const FrontendSession& session) { return session.placed_sounds; }

void play_point_sound(Runtime& runtime, std::string_view name, const sim::match_runtime::PointSound& sound) {
  const game_audio::PlaybackState state = playback(runtime);
  if (runtime.options.mute || state.suppressed || !state.sound_on || !state.sound_mode) return;
  // The map's second axis becomes the third coordinate, and the middle one stays 0.
  const audio::VoicePosition place{sound.dx, 0, sound.dy};
  const audio::Spatial spatial = audio::voice_spatial(sounds_are_placed(frontend_session(runtime)), sound.view_size,
                                                      sound.map_size, sound.positional ? &place : nullptr);
  std::string error;
  if (!sounds(runtime).player.play_placed(game_audio::sound_resource(name), sound.volume, spatial, error)) {
    audio::tell_sound_problem("sound unavailable", error);
  }
}

void play_wave_file(Runtime& runtime, std::string_view file) {
  if (game_audio::wave_file_route(file, playback(runtime)) == game_audio::WaveFileRoute::silent) return;
  std::string resource{file};
  // Resource names use forward slashes: `a\b.wav` is asked for as `a/b.wav`. The mute option is
  // left to play_sound_resource.
  std::ranges::replace(resource, '\\', '/');
  play_sound_resource(runtime, resource);
}

}  // namespace zq::app
