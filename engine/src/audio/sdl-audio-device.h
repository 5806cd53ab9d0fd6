// SDL audio device: numbered buffers for the mixer record, each on a stream of its own. Not called by the engine.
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
