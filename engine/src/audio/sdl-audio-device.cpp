/*
 * Plays numbered buffers, each through an output stream of its own. sdl_audio_sink fills a table
 * of calls that carry the device in `user`; those that write, steer or ask about one buffer go
 * through `with`, which holds the stream's lock meanwhile. The sound itself is pulled: feed_voice
 * is handed to the stream and copies the requested bytes from the voice's data. The device must be
 * opened before a buffer can be made, and the number 0 stands for none.
 */
#include "audio/sdl-audio-device.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

#include "audio/output/output-choice.h"
#include "audio/output/sound-output.h"

namespace zq::audio {
namespace {

// A buffer of samples. Once its stream is open, everything but `stream` is read by the thread that plays.
struct SdlVoice {
  std::vector<u8> data;
  PcmFormat format;
  u32 position = 0;  // of the next byte for the stream
  bool loop = false;
  bool playing = false;
  // The buffer's own factor, kept apart from the line's so that set_volume can combine the two
  // afresh.
  f32 gain = 1;
  std::unique_ptr<OutputStream> stream{};  // last: it goes before what it reads

  u32 size() const { return static_cast<u32>(data.size()); }
};

struct VoiceGuard {
  explicit VoiceGuard(SdlVoice& voice) : stream(*voice.stream) { stream.lock(); }
  ~VoiceGuard() { stream.unlock(); }
  VoiceGuard(const VoiceGuard&) = delete;
  OutputStream& stream;
};

// A voice that does not loop plays until a later request finds its stream empty.
void feed_voice(void* context, OutputStream* stream, i32 requested) {
  auto& voice = *static_cast<SdlVoice*>(context);
  // Goes round as often as needed to cross the end of a loop: 30 bytes asked at 90 of 100 give 10,
  // then 20 from the start. An empty buffer must stop here, as a looping one would wrap without
  // end.
  while (requested > 0 && voice.playing && !voice.data.empty()) {
    if (voice.position >= voice.size()) {
      if (!voice.loop) {
        voice.playing = stream->queued_bytes() > 0;
        return;
      }
      voice.position = 0;
    }
    const auto count = static_cast<i32>(std::min(voice.size() - voice.position, static_cast<u32>(requested)));
    if (!stream->put(&voice.data[voice.position], count)) return;
    voice.position += static_cast<u32>(count);
    requested -= count;
  }
}

}  // namespace

class SdlAudioDevice {
 public:
  bool open();
  void close();
  u32 create(const PcmFormat& format, u32 bytes);
  u32 duplicate(u32 buffer);
  void release(u32 buffer) { voices_.erase(buffer); }
  // Calls `action` with the locked voice; false when there is none.
  template <class Action>
  bool with(u32 buffer, Action action);
  u32 volume() const { return volume_; }
  void set_volume(u32 packed);
  // Only the low 16 bits count: 0xffff is 1 and 0x8000 about 0.5.
  f32 line_gain() const { return static_cast<f32>(volume_ & 0xffff) / 65'535; }

 private:
  u32 add(std::unique_ptr<SdlVoice> voice);

  bool opened_ = false;
  std::map<u32, std::unique_ptr<SdlVoice>> voices_;
  u32 next_id_ = 1;
  u32 volume_ = 0xffffffff;
};

template <class Action>
bool SdlAudioDevice::with(u32 buffer, Action action) {
  const auto found = voices_.find(buffer);
  if (found == voices_.end()) return false;
  const VoiceGuard guard{*found->second};
  // The action's own answer is passed on, so false may also mean that it refused.
  return action(*found->second);
}

bool SdlAudioDevice::open() {
  std::string error;
  opened_ = sound_output().started() || sound_output().start(error);
  return opened_;
}

void SdlAudioDevice::close() {
  // Drops the streams with their voices but leaves the shared output running; numbers go on from
  // next_id_ instead of starting over.
  voices_.clear();
  opened_ = false;
}

u32 SdlAudioDevice::create(const PcmFormat& format, u32 bytes) {
  auto voice = std::make_unique<SdlVoice>();
  // Silence until something is written: unsigned 8-bit samples rest at 0x80, signed 16-bit ones at
  // 0.
  voice->data.assign(bytes, format.bits == 8 ? 0x80 : 0);
  voice->format = format;
  return add(std::move(voice));
}

u32 SdlAudioDevice::duplicate(u32 buffer) {
  auto copy = std::make_unique<SdlVoice>();
  const auto take = [&](const SdlVoice& voice) {
    copy->data = voice.data;
    copy->format = voice.format;
    return true;
  };
  // The lock on the original is released before add opens the new stream.
  return with(buffer, take) ? add(std::move(copy)) : 0;
}

u32 SdlAudioDevice::add(std::unique_ptr<SdlVoice> voice) {
  const PcmFormat& format = voice->format;
  if (!opened_ || (format.bits != 16 && format.bits != 8) || format.channels < 1 || format.channels > 8) return 0;
  const StreamFormat stream_format{format.bits == 8 ? SampleFormat::unsigned8 : SampleFormat::signed16,
                                   static_cast<u8>(format.channels), format.sample_rate};
  std::string error;
  // The stream is given the voice's address as context. It stays right when the voice goes into
  // the map, since only the unique_ptr moves.
  voice->stream = sound_output().open_stream(stream_format, feed_voice, voice.get(), error);
  if (!voice->stream) return 0;
  voice->stream->set_gain(line_gain());
  const u32 id = next_id_++;
  voices_[id] = std::move(voice);
  return id;
}

void SdlAudioDevice::set_volume(u32 packed) {
  volume_ = packed;
  for (auto& [id, voice] : voices_) voice->stream->set_gain(voice->gain * line_gain());
}

static SdlAudioDevice& self(void* user) { return *static_cast<SdlAudioDevice*>(user); }

void AudioDeviceDeleter::operator()(SdlAudioDevice* device) const { delete device; }

AudioDeviceOwner sdl_audio_device_create() { return AudioDeviceOwner{new SdlAudioDevice}; }

SoundSink sdl_audio_sink(SdlAudioDevice* device) {
  SoundSink sink;
  sink.user = device;
  sink.open = [](void* user) { return self(user).open() ? 0 : 1; };
  sink.set_format = [](void*, const PcmFormat&) { return 0; };  // each buffer has its own
  sink.close = [](void* user) { self(user).close(); };
  sink.create_buffer = [](void* user, BufferKind, const PcmFormat& format, u32 bytes) {
    return self(user).create(format, bytes);
  };
  sink.duplicate_buffer = [](void* user, u32 buffer) { return self(user).duplicate(buffer); };
  sink.release_buffer = [](void* user, u32 buffer) { self(user).release(buffer); };
  sink.write_buffer = [](void* user, u32 buffer, u32 offset, const u8* bytes, u32 count) {
    return self(user).with(buffer, [&](SdlVoice& voice) {
      // Subtracting avoids an overflow of offset + count: with 100 bytes, offset 90 and count 20
      // fail, as 20 > 10.
      if (offset > voice.size() || count > voice.size() - offset) return false;
      std::copy_n(bytes, count, voice.data.begin() + offset);
      return true;
    });
  };
  sink.buffer_playing = [](void* user, u32 buffer, bool* playing) {
    return self(user).with(buffer, [&](SdlVoice& voice) {
      *playing = voice.playing || voice.stream->queued_bytes() > 0;
      return true;
    });
  };
  sink.buffer_position = [](void* user, u32 buffer, u32* position) {
    // The position runs ahead of what is heard by the bytes still queued in the stream.
    return self(user).with(buffer, [&](SdlVoice& voice) {
      *position = voice.position;
      return true;
    });
  };
  sink.set_buffer_position = [](void* user, u32 buffer, u32 position) {
    return self(user).with(buffer, [&](SdlVoice& voice) {
      voice.position = std::min(position, voice.size());
      // Bytes queued from the old place would otherwise still be heard.
      voice.stream->clear();
      return true;
    });
  };
  sink.set_buffer_volume = [](void* user, u32 buffer, i32 volume) {
    return self(user).with(buffer, [&](SdlVoice& voice) {
      // A volume of 0 gives 1, and -600, which is -6 dB, about 0.5.
      voice.gain = std::pow(10.0f, static_cast<f32>(volume) / 2000);  // hundredths of a decibel
      return voice.stream->set_gain(voice.gain * self(user).line_gain());
    });
  };
  sink.set_buffer_spatial = [](void*, u32, const Spatial*) { return false; };
  sink.play_buffer = [](void* user, u32 buffer, bool looping) {
    return self(user).with(buffer, [&](SdlVoice& voice) {
      voice.loop = looping;
      // Set before the stream resumes, since feed_voice gives nothing while it is false. The
      // position is left alone, so playing goes on from where it stands.
      voice.playing = true;
      return voice.stream->resume();
    });
  };
  sink.stop_buffer = [](void* user, u32 buffer) {
    self(user).with(buffer, [](SdlVoice& voice) {
      voice.playing = false;
      voice.stream->clear();
      return true;
    });
  };
  // One line of volume, for all buffers.
  sink.aux_count = [](void*) { return 1; };
  sink.get_aux_volume = [](void* user, i32, u32* packed) {
    *packed = self(user).volume();
    return true;
  };
  sink.set_aux_volume = [](void* user, i32, u32 packed) {
    self(user).set_volume(packed);
    return true;
  };
  return sink;
}

}  // namespace zq::audio
