// The system's sound service: SDL 2 ends the program where PulseAudio runs without any device.
#include <dlfcn.h>

#include <string_view>

#include "layer.h"

namespace {

// As <pulse/simple.h> has them, which need not be installed.
struct SampleFormat {
  int format;
  Uint32 rate;
  Uint8 channels;
};
using Open = void*(const char* server, const char* program, int direction, const char* device, const char* stream,
                   const SampleFormat*, const void* channels, const void* buffer, int* error);
using Close = void(void*);
constexpr int playback = 1, signed_16_bits = 3, no_such_device = 5;

}  // namespace

namespace layer {

bool sound_service_is_empty() {
  const char* driver = SDL_GetHint(SDL_HINT_AUDIO_DRIVER);
  if (driver && *driver && std::string_view{driver}.find("pulse") == std::string_view::npos) return false;
  static void* const library = dlopen("libpulse-simple.so.0", RTLD_NOW);
  if (!library) return false;
  const auto open = reinterpret_cast<Open*>(dlsym(library, "pa_simple_new"));
  const auto close = reinterpret_cast<Close*>(dlsym(library, "pa_simple_free"));
  if (!open || !close) return false;
  const SampleFormat format{signed_16_bits, 44100, 2};
  int error = 0;
  void* stream = open(nullptr, "Zaqmire", playback, nullptr, "sound", &format, nullptr, nullptr, &error);
  if (stream) close(stream);
  return !stream && error == no_such_device;
}

}  // namespace layer
