// Wave-out: a sound device that takes its sound in a ring of buffers, as the functions that drive it.
#pragma once

#include <string>

#include "base/numbers.h"

namespace zq::platform::sound_device {

// Any function may be missing. `device` comes first in each call.
struct Hooks {
  using Pump = void (*)(void* context);

  void* device = nullptr;
  bool (*open)(void* device, u32 rate, u32 buffer_frames, u32 buffers, std::string& error) = nullptr;  // 16-bit stereo
  bool (*buffer_free)(void* device, u32 buffer) = nullptr;
  bool (*queue_buffer)(void* device, u32 buffer, const i16* samples, u32 frames) = nullptr;
  bool (*start_pump)(void* device, Pump pump, void* context) = nullptr;  // called whenever the device may want sound
  void (*stop_pump)(void* device) = nullptr;                             // waits for the last call
  void (*close)(void* device) = nullptr;
  void (*lock)(void* device) = nullptr;  // may be taken again by the thread that holds it
  void (*unlock)(void* device) = nullptr;
  const char* name = "";
};

// Touches no device yet. An empty table when memory has run out.
Hooks wave_out_create();
void wave_out_destroy(Hooks& hooks);

}  // namespace zq::platform::sound_device
