// Mixer record: holds the volumes and the music device. It plays no sound of the game: audio/output mixes those, and
// the record's own samples and voices serve nobody in the engine. All on the main thread; what fails answers 0 or
// false.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "audio/mixer/mixer-hosts.h"
#include "audio/music/disc/cd-state.h"

namespace zq::audio {

constexpr std::size_t sample_slots = 512;

struct SampleSlot {
  bool loaded = false;
  std::array<u32, 4> buffers{};  // the sample's own, then copies of it, so that it can sound four times at once
};

struct MixerVoice {
  u32 buffer = 0;  // 0: free
  i32 stamp = 0;   // grows with each start
  bool looping = false;
};

// A ring of two halves of one second each, refilled while it plays.
struct MixerStreamState {
  u32 buffer = 0;
  std::vector<u8> bytes;  // the whole file
  WaveCursor cursor;
  u16 bits = 0;
  u32 half = 0;          // bytes
  u32 write_offset = 0;  // of the half that is written next
  i32 end = -1;          // where in the ring the sound ends, once it is known
  i32 timer = no_timer;
  std::string file;  // waits for the timer
  i32 volume = 0;
};

// Fill in the hosts, then call `mixer_init`.
struct Mixer {
  SoundSink sink;
  MusicDevice music;
  MixerTimers timers;
  WaveFileReader reader;
  RandomSource random;

  bool spatial_enabled = false;
  f32 min_distance = 1;
  f32 max_distance = 1e20f;

  i32 sink_lines = 0;
  i32 cd_line = -1;                                     // the music device's line of CD audio
  i32 start_wave_volume = -1, start_music_volume = -1;  // as found, to put them back; -1 when they can't be read
  i32 music_volume = -1;                                // up to 65,535

  bool device_open = false;
  bool no_driver = false;
  PcmFormat device_format;

  i32 voice_limit = 8;
  i32 active_voices = 0;
  i32 next_stamp = 1;
  std::array<MixerVoice, 32> voices{};
  std::array<u32, 8> transients{};  // samples that go when they have been heard
  std::array<SampleSlot, sample_slots> samples{};
  MixerStreamState stream;
  CdState cd;
};

void mixer_init(Mixer& mixer);  // keeps the hosts
void mixer_init_volume_devices(Mixer& mixer);
bool mixer_open_device(Mixer& mixer, const PcmFormat& format);
void mixer_teardown(Mixer& mixer);
inline bool mixer_no_driver(const Mixer& mixer) { return mixer.no_driver; }

// Samples have numbers from 1.
u32 mixer_create_sample(Mixer& mixer, WaveCursor& cursor, u32 size, const PcmFormat& format);
void mixer_release_sample(Mixer& mixer, u32 sample);
SampleSlot* mixer_sample(Mixer& mixer, u32 sample);

// `position` may be null. The volume goes to the sink as it is.
bool mixer_play_sample(Mixer& mixer, u32 sample, i32 volume, const VoicePosition* position);
bool mixer_play_looping(Mixer& mixer, u32 sample, i32 volume);  // one at a time
bool mixer_play_transient(Mixer& mixer, WaveCursor& cursor, u32 size, const PcmFormat& format, i32 volume,
                          const VoicePosition* position);
void mixer_collect_finished(Mixer& mixer);  // call it now and then; it also feeds the stream
void mixer_stop_voices(Mixer& mixer);
bool mixer_evict_oldest_voice(Mixer& mixer);
inline void mixer_set_voice_limit(Mixer& mixer, i32 limit) { mixer.voice_limit = limit; }
inline i32 mixer_voice_limit(const Mixer& mixer) { return mixer.voice_limit; }

void mixer_start_stream(Mixer& mixer, std::vector<u8> bytes, u32 data_offset, const PcmFormat& format, i32 volume);
void mixer_fill_stream(Mixer& mixer);
void mixer_update_stream(Mixer& mixer);
void mixer_stop_stream(Mixer& mixer);
bool mixer_stream_busy(const Mixer& mixer);  // playing, or waiting for its time
bool mixer_schedule_stream(Mixer& mixer, const char* file, i32 volume, u32 delay);
void mixer_on_stream_timer(void* mixer);

enum class WaveLoadMode : u32 { sample, transient, stream };
// Answers the sample's number, or 1 for what plays.
u32 mixer_load_wave(Mixer& mixer, const char* file, WaveLoadMode mode, i32 volume, const VoicePosition* position);
inline u32 mixer_load_sample(Mixer& mixer, const char* file) {
  return mixer_load_wave(mixer, file, WaveLoadMode::sample, 0, nullptr);
}
inline bool mixer_play_wave_file(Mixer& mixer, const char* file, i32 volume, const VoicePosition* position) {
  return mixer_load_wave(mixer, file, WaveLoadMode::transient, volume, position) != 0;
}

inline void mixer_enable_spatial(Mixer& mixer) { mixer.spatial_enabled = true; }
inline void mixer_set_distance_range(Mixer& mixer, f32 least, f32 most) {
  mixer.min_distance = least;
  mixer.max_distance = most;
}

constexpr u32 unknown_volume = 0xffffffff;
// Volumes go up to 65,535. A forced one, as of a fade, is not remembered.
bool mixer_set_music_volume(Mixer& mixer, i32 volume, bool forced);
u32 mixer_music_line_volume(const Mixer& mixer);
void mixer_restore_volumes(Mixer& mixer);  // as they were at the start
u32 mixer_wave_out_volume(const Mixer& mixer);
bool mixer_set_wave_out_volume(Mixer& mixer, i32 volume);  // true when a line did not take it

}  // namespace zq::audio
