// WAV player: the game's sound effects, one looping sound and one narration.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "audio/placement.h"
#include "audio/sound-registry.h"

namespace zq {
class AssetStore;
}

namespace zq::audio::game_audio {

constexpr i32 neutral_volume = -585;  // hundredths of a decibel

// What can fail answers false and says why. Only for the main thread.
class SdlWavPlayer {
 public:
  explicit SdlWavPlayer(const AssetStore& store);  // the store must outlive it
  SdlWavPlayer(SdlWavPlayer&&) noexcept;
  SdlWavPlayer& operator=(SdlWavPlayer&&) noexcept;
  ~SdlWavPlayer();

  // Up to eight effects sound at once, one of them up to four times; a further one ends the oldest.
  bool play(const Selection& selection, std::string& error);
  bool play_resource(std::string_view resource, std::string& error);
  bool play_placed(std::string_view resource, i32 volume, const Spatial& place, std::string& error);
  void collect_finished();            // call it now and then: it frees what has ended
  std::size_t effect_voices() const;  // not collected yet

  bool start_loop_resource(std::string_view resource, std::string& error);
  void stop_loop();
  bool has_loop() const;  // it plays, or will as soon as there is a device

  bool play_stream(std::string_view resource, u32 silence_milliseconds, std::string& error);
  void stop_stream();
  bool stream_busy() const;

  void stop_all();
  bool playing() const;
  void set_volume(u32 wave_volume, u32 effects_level);  // up to 65,535, and to 64

 private:
  struct Impl;
  std::unique_ptr<Impl> impl_;
};

}  // namespace zq::audio::game_audio
