// SDL audio device: gives the mixer record its numbered buffers, each of which plays on a stream of its own.
#pragma once

#include <memory>

#include "audio/mixer/mixer-hosts.h"

namespace zq::audio {

class SdlAudioDevice;
struct AudioDeviceDeleter {
  void operator()(SdlAudioDevice* device) const;
};
using AudioDeviceOwner = std::unique_ptr<SdlAudioDevice, AudioDeviceDeleter>;

AudioDeviceOwner sdl_audio_device_create();
SoundSink sdl_audio_sink(SdlAudioDevice* device);  // valid as long as the device

}  // namespace zq::audio
