// SDL music device: plays a folder of music files as if it were a disc.
#pragma once

#include <memory>
#include <string>

#include "audio/mixer/mixer-hosts.h"
#include "audio/music/music-folder.h"

namespace zq::audio {

class SdlMusicDevice;
struct MusicDeviceDeleter {
  void operator()(SdlMusicDevice* device) const;
};
using MusicDeviceOwner = std::unique_ptr<SdlMusicDevice, MusicDeviceDeleter>;

MusicDeviceOwner sdl_music_device_create(MusicDisc disc);
MusicDevice sdl_music_device(SdlMusicDevice* device);  // valid as long as the device

// Ask often: true once, when all music has been heard to its end.
bool sdl_music_device_poll_complete(SdlMusicDevice* device);
f64 sdl_music_device_position(SdlMusicDevice* device);  // seconds of the current track
std::string sdl_music_device_error(SdlMusicDevice* device);
// Once for each try: why a track could not be played. Else empty.
std::string sdl_music_device_take_track_problem(SdlMusicDevice* device);

}  // namespace zq::audio
