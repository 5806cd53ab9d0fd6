// The mixer's start, its device and its volume lines.
#include <algorithm>
#include <utility>

#include "audio/mixer/mixer.h"
#include "audio/music/disc/cd-music.h"

namespace zq::audio {
namespace {

constexpr i32 full_volume = 65'535;

// Multiplying by 0x10001 puts the same 16-bit level into both halves, so 0x8000 becomes
// 0x80008000. Without the clamp a larger volume would spill from the low half into the high one.
u32 packed(i32 volume) { return static_cast<u32>(std::clamp(volume, 0, full_volume)) * 0x10001; }

// The left volume of a line, or -1.
template <class Device>
i32 line_volume(const Device& device, i32 line) {
  u32 volume = 0;
  // A `cd_line` of -1 ends here, before the device is asked.
  if (line < 0 || !device.get_aux_volume || !device.get_aux_volume(device.user, line, &volume)) return -1;
  return static_cast<i32>(volume & 0xffff);
}

i32 first_sink_volume(const Mixer& mixer) {
  for (i32 line = 0; line < mixer.sink_lines; ++line) {
    if (const i32 volume = line_volume(mixer.sink, line); volume >= 0) return volume;
  }
  return -1;
}

i32 find_cd_line(const MusicDevice& music) {
  const i32 lines = music.aux_count ? music.aux_count(music.user) : 0;
  for (i32 line = 0; line < lines; ++line) {
    if (music.aux_is_cd_audio && music.aux_is_cd_audio(music.user, line)) return line;
  }
  return -1;
}

}  // namespace

// Resets all but the five hosts. `device_open` turns false without a call to the sink's `close`,
// so a mixer in use must go through `mixer_teardown` first.
void mixer_init(Mixer& mixer) {
  Mixer fresh;
  fresh.sink = mixer.sink;
  fresh.music = mixer.music;
  fresh.timers = mixer.timers;
  fresh.reader = mixer.reader;
  fresh.random = mixer.random;
  mixer = std::move(fresh);
  mixer_init_volume_devices(mixer);
  mixer.music_volume = line_volume(mixer.music, mixer.cd_line);
}

void mixer_init_volume_devices(Mixer& mixer) {
  // The order matters: `first_sink_volume` loops up to `sink_lines`, and the music line can be
  // read only once `cd_line` is known.
  mixer.sink_lines = mixer.sink.aux_count ? mixer.sink.aux_count(mixer.sink.user) : 0;
  mixer.cd_line = find_cd_line(mixer.music);
  mixer.start_wave_volume = first_sink_volume(mixer);
  mixer.start_music_volume = line_volume(mixer.music, mixer.cd_line);
}

// Not called by the engine.
bool mixer_open_device(Mixer& mixer, const PcmFormat& format) {
  const SoundSink& sink = mixer.sink;
  const auto succeeded = [&](i32 status) {
    if (status == 1) mixer.no_driver = true;
    return status == 0;
  };
  // A device that is open already only gets the new format. If either step fails, the teardown
  // below ends the stream and the CD music too.
  if (!mixer.device_open) mixer.device_open = sink.open && succeeded(sink.open(sink.user));
  if (mixer.device_open && sink.set_format && succeeded(sink.set_format(sink.user, format))) {
    mixer.device_format = format;
    return true;
  }
  mixer_teardown(mixer);
  return false;
}

void mixer_teardown(Mixer& mixer) {
  // Each slot is zeroed as its sample is released, so a second teardown can't release the same
  // number again. Samples and stream go before the sink closes.
  for (u32& sample : mixer.transients) mixer_release_sample(mixer, std::exchange(sample, 0));
  mixer_stop_stream(mixer);
  cd_close(mixer);
  if (mixer.device_open && mixer.sink.close) mixer.sink.close(mixer.sink.user);
  mixer.device_open = false;
}

bool mixer_set_music_volume(Mixer& mixer, i32 volume, bool forced) {
  if (!forced) {
    mixer.music_volume = std::clamp(volume, 0, full_volume);
    // The new volume is stored but not sent, as the next fade step would override it.
    // `cd_play_track` and `cd_advance` send the stored one later.
    if (mixer.cd.fade_delta != 0) return true;  // heard once the fade is over
  }
  const MusicDevice& music = mixer.music;
  return music.set_aux_volume && music.set_aux_volume(music.user, mixer.cd_line, packed(volume));
}

// Not called by the engine.
u32 mixer_music_line_volume(const Mixer& mixer) { return static_cast<u32>(line_volume(mixer.music, mixer.cd_line)); }

void mixer_restore_volumes(Mixer& mixer) {
  // A start volume of -1 must not be passed on: `packed` would clamp it to 0 and silence the line.
  if (mixer.start_wave_volume >= 0) mixer_set_wave_out_volume(mixer, mixer.start_wave_volume);
  if (mixer.start_music_volume >= 0) mixer_set_music_volume(mixer, mixer.start_music_volume, false);
}

// Not called by the engine.
u32 mixer_wave_out_volume(const Mixer& mixer) { return static_cast<u32>(first_sink_volume(mixer)); }

bool mixer_set_wave_out_volume(Mixer& mixer, i32 volume) {
  const SoundSink& sink = mixer.sink;
  bool refused = false;
  for (i32 line = 0; line < mixer.sink_lines; ++line) {
    // A refusal doesn't end the loop, so the other lines still get the volume.
    if (!sink.set_aux_volume || !sink.set_aux_volume(sink.user, line, packed(volume))) refused = true;
  }
  return refused;
}

}  // namespace zq::audio
