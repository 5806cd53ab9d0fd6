/*
 * Keeps the list of known sounds and decides whether one may play. resolve gives a sound its
 * number; select looks a name up and tests the player's settings, while wave_file_route tests them
 * for a file without the registry. The rest turns options and volumes into flags and gains.
 */
#include "audio/sound-registry.h"

#include <algorithm>
#include <cmath>

#include "base/ascii.h"

namespace zq::audio::game_audio {
namespace {

constexpr std::size_t longest_name = 32;

}  // namespace

std::string sound_resource(std::string_view name) {
  std::string path = "sounds/";
  path += name;
  std::replace(path.begin(), path.end(), '\\', '/');
  const auto dot = path.rfind('.');
  // A dot in a folder is no extension: "v1.2\ack" becomes "sounds/v1.2/ack.wav".
  if (dot != path.npos && dot > path.rfind('/')) path.resize(dot);
  return path + ".wav";
}

u16 Registry::resolve(const std::string_view* name, std::string_view file) {
  // Cut like the stored names, so a long name finds its own entry again.
  const std::string_view key = (name ? *name : file).substr(0, longest_name);
  const auto same = [&](const Sound& sound) {
    return name ? !sound.name.empty() && base::same_letters(sound.name, key) : base::same_letters(sound.file, key);
  };
  const auto found = std::find_if(sounds_.begin(), sounds_.end(), same);
  if (found != sounds_.end()) return static_cast<u16>(found - sounds_.begin());
  if (sounds_.size() >= most_sounds) return 0;
  // The path is made from the whole file name, not from the cut one.
  sounds_.push_back({std::string(name ? key : ""), std::string(file.substr(0, longest_name)), sound_resource(file)});
  return static_cast<u16>(sounds_.size() - 1);
}

i16 Registry::find(std::string_view name) const {
  const auto found = std::find_if(sounds_.begin(), sounds_.end(), [&](const Sound& sound) {
    return !sound.name.empty() && base::same_letters(sound.name, name);
  });
  return found == sounds_.end() ? i16{-1} : static_cast<i16>(found - sounds_.begin());
}

Selection select(const Registry& registry, std::string_view name, bool requested, const PlaybackState& state) {
  Selection selection{.alternate = state.alternate};
  const i16 number = registry.find(name);
  if (number < 0) return selection;
  selection.index = static_cast<u16>(number);
  selection.sound = registry.get(selection.index);
  // The first reason met is the one reported: with sound off and playback suppressed the status is
  // sound_off.
  if (state.always_play) {
    selection.status = SelectionStatus::playable;
  } else if (!state.sound_on) {
    selection.status = SelectionStatus::sound_off;
  } else if ((state.sound_mode & mode_bits) == 0) {
    selection.status = SelectionStatus::no_mode;
  } else if (state.suppressed) {
    selection.status = SelectionStatus::suppressed;
  } else {
    selection.status = SelectionStatus::playable;
    selection.requested = requested;
  }
  return selection;
}

Selection select_alternate(const Registry& registry, std::string_view name, bool requested, PlaybackState state) {
  state.alternate = true;
  return select(registry, name, requested, state);
}

WaveFileRoute wave_file_route(std::string_view file, const PlaybackState& state) {
  if (state.always_play) return WaveFileRoute::play_always;
  const bool heard = !file.empty() && state.sound_on && state.sound_mode != 0 && !state.suppressed;
  return heard ? WaveFileRoute::play : WaveFileRoute::silent;
}

void restore_sound_options(SoundOptions& options) {
  const SoundOptions defaults;
  constexpr u16 kept_flags = 0xff88;
  // Of the old flags only those in the mask stay: 0x00ff leaves 0x88, and with the default 0x71
  // gives 0xf9.
  const auto flags = static_cast<u16>((options.flags & kept_flags) | defaults.flags);
  options = defaults;
  options.flags = flags;
}

f32 output_gain(u32 volume, u32 level) {
  const auto part = [](u32 value) { return static_cast<f32>(std::min(value, full_volume)) / full_volume; };
  // Level 27 at full volume gives 27,648 / 65,535, about 0.42; level 64 makes 65,536, which `part`
  // cuts to 1.
  return std::min(part(std::min(level, 64u) * 1'024) * part(volume), 1.0f);
}

// Not called by the engine.
void scale_pcm_s16(std::span<i16> samples, f32 gain) {
  // Not a number or infinite means silence. A factor of at most 1 keeps each product within i16.
  const f32 factor = std::isfinite(gain) ? std::clamp(gain, 0.0f, 1.0f) : 0.0f;
  for (i16& sample : samples) sample = static_cast<i16>(std::lround(static_cast<f32>(sample) * factor));
}

}  // namespace zq::audio::game_audio
