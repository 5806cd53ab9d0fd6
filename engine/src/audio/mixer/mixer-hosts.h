// Mixer hosts: how the mixer record reaches volumes, the music device and clocks. Any function may be null.
#pragma once

#include <vector>

#include "audio/placement.h"
#include "audio/wave-container.h"

namespace zq::audio {

enum class BufferKind : u32 { sample, stream };

// A device with numbered buffers of samples. `user` is the first argument of each function; no buffer is number 0.
struct SoundSink {
  void* user = nullptr;
  i32 (*open)(void* user) = nullptr;  // 0 opened, 1 no sound driver, else another failure
  i32 (*set_format)(void* user, const PcmFormat& format) = nullptr;  // the same
  void (*close)(void* user) = nullptr;
  u32 (*create_buffer)(void* user, BufferKind kind, const PcmFormat& format, u32 bytes) = nullptr;
  u32 (*duplicate_buffer)(void* user, u32 buffer) = nullptr;
  void (*release_buffer)(void* user, u32 buffer) = nullptr;
  bool (*write_buffer)(void* user, u32 buffer, u32 offset, const u8* bytes, u32 count) = nullptr;
  bool (*buffer_playing)(void* user, u32 buffer, bool* playing) = nullptr;
  bool (*buffer_position)(void* user, u32 buffer, u32* position) = nullptr;  // in bytes
  bool (*set_buffer_position)(void* user, u32 buffer, u32 position) = nullptr;
  bool (*set_buffer_volume)(void* user, u32 buffer, i32 volume) = nullptr;
  bool (*set_buffer_spatial)(void* user, u32 buffer, const Spatial* place) = nullptr;
  bool (*play_buffer)(void* user, u32 buffer, bool looping) = nullptr;
  void (*stop_buffer)(void* user, u32 buffer) = nullptr;
  // Volume lines. A packed volume has left in its low and right in its high 16 bits.
  i32 (*aux_count)(void* user) = nullptr;
  bool (*get_aux_volume)(void* user, i32 line, u32* packed) = nullptr;
  bool (*set_aux_volume)(void* user, i32 line, u32 packed) = nullptr;
};

// A player of numbered tracks, like that of a music CD. The first track may be data.
struct MusicDevice {
  void* user = nullptr;
  bool (*open)(void* user) = nullptr;
  void (*close)(void* user) = nullptr;
  bool (*stop)(void* user) = nullptr;
  bool (*track_count)(void* user, i32* count) = nullptr;  // the last track; false without a disc
  i32 (*first_track_kind)(void* user) = nullptr;          // not 0 when the first track is no music
  bool (*is_playing)(void* user) = nullptr;
  bool (*current_track)(void* user, i32* track) = nullptr;
  // Up to, but without, the track `to`; 0 plays to the end of the disc.
  bool (*play)(void* user, i32 from, i32 to) = nullptr;
  bool (*resume)(void* user, i32 to) = nullptr;
  bool (*pause)(void* user) = nullptr;
  bool (*disc_id)(void* user, u32* id) = nullptr;
  u32 (*find_foreign_player)(void* user) = nullptr;  // another program that holds the device, or 0
  void (*close_foreign_player)(void* user, u32 player) = nullptr;
  i32 (*aux_count)(void* user) = nullptr;
  bool (*aux_is_cd_audio)(void* user, i32 line) = nullptr;
  bool (*get_aux_volume)(void* user, i32 line, u32* packed) = nullptr;
  bool (*set_aux_volume)(void* user, i32 line, u32 packed) = nullptr;
};

constexpr i32 no_timer = -1;

struct MixerTimers {
  void* user = nullptr;
  // Calls back every `period` units of the host's clock (30 a second) until it is cancelled. May answer `no_timer`.
  i32 (*schedule)(void* user, u32 period, void (*callback)(void* argument), void* argument) = nullptr;
  void (*cancel)(void* user, i32 timer) = nullptr;
};

struct WaveFileReader {
  void* user = nullptr;
  bool (*read)(void* user, const char* name, std::vector<u8>& bytes) = nullptr;
};

struct RandomSource {
  void* user = nullptr;
  i32 (*next)(void* user) = nullptr;  // from 0
};

}  // namespace zq::audio
