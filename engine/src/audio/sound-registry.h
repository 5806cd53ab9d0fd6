// Sound registry: the game's sounds by name, and whether one may be heard under the player's settings.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::audio::game_audio {

// The WAV file of a sound's name: "voice\ack.WAV" is "sounds/voice/ack.wav".
inline constexpr u32 full_volume = 65'535;
inline constexpr u8 mode_bits = 7;  // of the sound mode; none is no sound

std::string sound_resource(std::string_view name);

struct Sound {
  std::string name;  // at most 32 characters, as `file`; may be empty
  std::string file;
  std::string resource;
};

// Numbers of sounds are their places. Names ignore case.
class Registry {
 public:
  static constexpr std::size_t most_sounds = 1'024;

  // Answers the number of the sound that has this name already, else of a new one. A full registry answers 0.
  u16 add(std::string_view name, std::string_view file) { return resolve(&name, file); }
  u16 resolve(const std::string_view* name, std::string_view file);  // without a name the file tells sounds apart
  i16 find(std::string_view name) const;                             // -1 when there is none
  const Sound* get(u16 number) const { return number < sounds_.size() ? &sounds_[number] : nullptr; }
  std::size_t size() const { return sounds_.size(); }
  void clear() { sounds_.clear(); }

 private:
  std::vector<Sound> sounds_;
};

struct PlaybackState {
  bool sound_on = false;
  u8 sound_mode = 0;  // the low three bits count; 0 is no sound
  bool suppressed = false;
  bool always_play = false;  // whatever the rest says
  bool alternate = false;
};

enum class SelectionStatus : u8 { playable, unknown, sound_off, no_mode, suppressed };

struct Selection {
  SelectionStatus status = SelectionStatus::unknown;
  u16 index = 0xffff;
  const Sound* sound = nullptr;  // whenever there is one of the name; valid until the registry changes
  bool alternate = false;
  bool requested = false;
};

Selection select(const Registry& registry, std::string_view name, bool requested, const PlaybackState& state);
Selection select_alternate(const Registry& registry, std::string_view name, bool requested, PlaybackState state);
inline void suppress_playback(PlaybackState& state) { state.suppressed = true; }

enum class WaveFileRoute : u8 { silent, play, play_always };
WaveFileRoute wave_file_route(std::string_view file, const PlaybackState& state);

struct SoundOptions {
  u32 effects_volume = 27;  // 0 to 64
  u16 flags = 0x71;         // bits 0 to 2: sound mode; bit 6: units speak
  u8 unit_chat = 10;        // 0 to 10: how much units say
  u32 sound_3d = 0;
};
void restore_sound_options(SoundOptions& options);

// From 0 to 1, for a volume up to 65,535 and a level up to 64.
f32 output_gain(u32 volume, u32 level);
void scale_pcm_s16(std::span<i16> samples, f32 gain);

}  // namespace zq::audio::game_audio
