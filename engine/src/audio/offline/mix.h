// Offline mix: the sounds of a match as 16-bit stereo, made without a device and as fast as it is asked for.
#pragma once

#include <array>
#include <map>
#include <set>

#include "audio/offline/clips.h"
#include "audio/offline/gains.h"

namespace zq::audio::offline_mix {

struct ClipFileHooks {
  void* context = nullptr;
  bool (*load)(void* context, const char* name, std::vector<u8>& bytes) = nullptr;
};

struct ClipStart {
  std::string name;  // of the file
  i32 level = 0;     // hundredths of a decibel
  Spatial spatial;
  u64 at = 0;  // sample frame; one that is past means now
};

class OfflineMix {
 public:
  OfflineMix(ClipFileHooks hooks, i32 gain);
  OfflineMix(const OfflineMix&) = delete;  // its voices point into its clips
  OfflineMix& operator=(const OfflineMix&) = delete;

  void start(ClipStart start);
  void render(std::span<i16> samples);  // the next ones: left, right, left...

  u64 position() const { return position_; }
  std::size_t voices_playing() const { return voices_.size(); }
  const std::vector<std::string>& errors() const { return errors_; }  // one for each file that can't be played
  bool evict_oldest_voice();

 private:
  struct ClipSlot {
    const Clip* clip = nullptr;  // null until it is first used
    bool playing = false;
    u64 position = 0;
    VoiceGains gains;
  };
  struct CachedClip {
    Clip clip;
    std::array<ClipSlot, 4> slots;  // a clip sounds so many times at once
    u64 last_use = 0;
    ClipSlot& take_slot();
  };

  void apply(const ClipStart& start);
  void mix(std::span<i16> samples);
  void collect_finished();
  CachedClip* find_clip(std::string name);
  void drop_idle_clip();

  ClipFileHooks hooks_;
  i32 master_gain_;
  u64 position_ = 0, use_counter_ = 0;
  std::map<std::string, CachedClip> clips_;
  std::set<std::string> failed_;
  std::multimap<u64, ClipStart> pending_;  // by when they are due, then as they came
  std::vector<ClipSlot*> voices_;          // the oldest first; a slot that was restarted stands here twice
  std::vector<std::string> errors_;
  std::vector<i32> accumulator_;
};

using WaveHeader = std::array<u8, 44>;
WaveHeader wave_header(u64 sample_frames);  // for a file of the mix's sound

}  // namespace zq::audio::offline_mix
