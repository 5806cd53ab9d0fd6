/*
 * Builds the playback state from two switches; the s switch is applied last, to a state that is
 * already filled in.
 */
#include "app/sound/playback.h"

#include "app/core/options/options.h"

namespace zq::app {

audio::game_audio::PlaybackState interface_playback(const Options& options) {
  const command_line::Switches& switches = options.switches;
  audio::game_audio::PlaybackState state{.sound_on = true, .sound_mode = 1, .always_play = switches.w_switch_flag != 0};
  if (switches.s_switch_flag) suppress_playback(state);
  return state;
}

}  // namespace zq::app
