/*
 * Plays sounds that load_converted has turned into PCM, in three ways that share one volume: short
 * effects from a cache, one loop and one narration. An effect goes through play_placed, which
 * finds or loads its sound, picks one of the sound's four buffers, gives it a stream and lists it
 * in `voices`. Streams of ended effects move to `idle_streams` and serve later sounds of the same
 * format. The loop is fed piece by piece through refill_loop, while effects and narration are
 * queued whole. collect_finished also tries again to open a loop that has no stream yet.
 */
#include "audio/wav-player.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <map>
#include <utility>
#include <vector>

#include "audio/output/output-choice.h"
#include "audio/output/sound-output.h"
#include "audio/routing-probe.h"
#include "audio/wav-resource.h"
#include "base/ascii.h"

namespace zq::audio::game_audio {
namespace {

// At 44,100 Hz and 16 bits this holds about 95 seconds of mono or 47 of stereo. A single effect
// may be as large as the whole cache.
constexpr u64 most_cached_bytes = 8'388'608;
constexpr u64 most_effect_bytes = 8'388'608;
constexpr u64 most_stream_bytes = 33'554'432;
constexpr std::size_t most_effects = 8;
constexpr std::size_t most_idle_streams = 8;
constexpr f32 half_loud = 2;  // makes up for converted sounds being half as loud

using Stream = std::unique_ptr<OutputStream>;

// Counts both what waits to be converted and what is ready to be fetched, so a sound has ended
// only when both are used up. The stream must not be null.
i32 unheard_bytes(const Stream& stream) { return stream->queued_bytes() + stream->available_bytes(); }
bool sounds(const Stream& stream) { return stream && unheard_bytes(stream) > 0; }
// Not the opposite of sounds(): a buffer without a stream is neither sounding nor idle.
bool idle(const Stream& stream) { return stream && unheard_bytes(stream) <= 0; }

// One of the playbacks of a sound that may be heard at the same time.
struct SoundBuffer {
  // Stays true once set. Together with a null stream it means that the buffer is free again, and
  // choose_buffer then takes it at once.
  bool in_use = false;  // was handed out before
  Stream stream;
  StreamFormat format;  // of the stream
  i32 bytes = 0;        // put last
  // Loudness of this one playback without the player's volume, so that set_volume can multiply
  // anew.
  f32 gain = 1;
  i32 played() const { return stream ? bytes - unheard_bytes(stream) : 0; }
};

struct CachedSound {
  ConvertedSound sound;
  std::array<SoundBuffer, 4> buffers;
  u64 last_use = 0;

  bool playing() const {
    return std::any_of(buffers.begin(), buffers.end(), [](const SoundBuffer& buffer) { return sounds(buffer.stream); });
  }
  SoundBuffer& choose_buffer();
};

// An idle one, else a new one, else that which has played furthest.
SoundBuffer& CachedSound::choose_buffer() {
  SoundBuffer* unused = nullptr;
  SoundBuffer* furthest = &buffers[0];
  i32 most_played = 0;
  for (SoundBuffer& buffer : buffers) {
    // With buffer 0 sounding and the others new, the last new one, buffer 3, is taken, then 2,
    // then 1. The loop goes on after a new one is seen, because a used buffer that has ended is
    // preferred.
    if (!buffer.in_use) {
      unused = &buffer;
    } else if (!sounds(buffer.stream)) {
      // With 1,000 bytes put in each of four buffers and 800, 300, 500 and 900 unheard, the second
      // has played 700 and gives way. When none has played anything yet, it is the first.
      return buffer;
    } else if (const i32 played = buffer.played(); played > most_played) {
      most_played = played;
      furthest = &buffer;
    }
  }
  SoundBuffer& chosen = unused ? *unused : *furthest;
  chosen.in_use = true;
  return chosen;
}

// What the thread that plays reads of the looping sound.
struct Loop {
  ConvertedSound sound;
  i32 position = 0;  // in bytes
};

// Wraps round as often as the request needs: with 1,000 bytes of sound, position 900 and 300
// requested, it puts 100 bytes, starts again at 0, puts 200 and stays at 200. An empty sound puts
// nothing, since the loop would otherwise never end.
void refill_loop(void* context, OutputStream* stream, i32 requested) {
  auto& loop = *static_cast<Loop*>(context);
  const i32 size = loop.sound.bytes();
  const auto* bytes = reinterpret_cast<const u8*>(loop.sound.pcm.data());
  while (requested > 0 && size > 0) {
    if (loop.position >= size) loop.position = 0;
    const i32 count = std::min(size - loop.position, requested);
    if (!stream->put(bytes + loop.position, count)) return;
    loop.position += count;
    requested -= count;
  }
}

bool put_whole(OutputStream& stream, const ConvertedSound& sound) {
  return stream.put(sound.pcm.data(), sound.bytes()) && stream.flush();
}

// Leading silence is part of the stream, so that the narration starts to the sample.
bool put_silence(OutputStream& stream, const StreamFormat& format, u32 milliseconds) {
  // Dividing before multiplying by the frame size keeps whole frames, so channels cannot swap: 250
  // ms at 44,100 Hz are 11,025 frames, or 44,100 bytes with frames of 4 bytes.
  const u64 bytes = u64{milliseconds} * format.rate / 1000 * frame_bytes(format);
  // The limit keeps the size within the i32 that put takes.
  const std::vector<u8> silence(std::min<u64>(bytes, INT32_MAX), silence_byte(format.format));
  return stream.put(silence.data(), static_cast<i32>(silence.size()));
}

}  // namespace

struct SdlWavPlayer::Impl {
  explicit Impl(const AssetStore& store) : store(store) {}

  const AssetStore& store;
  std::map<std::string, CachedSound, std::less<>> cache;  // by resource in lower case
  // Sum of the bytes of all sounds in `cache`; find_or_load adds to it and evict_sound subtracts.
  u64 cached_bytes = 0;
  u64 use_counter = 0;
  // These point into `cache`, whose map nodes do not move. evict_sound must take them out before
  // it erases their sound. A buffer is listed at most once, as play_placed removes its earlier
  // entry.
  std::vector<SoundBuffer*> voices;  // effects not collected yet, oldest first
  std::vector<std::pair<StreamFormat, Stream>> idle_streams;
  Loop loop;  // must outlive its stream
  Stream loop_stream;
  Stream stream;
  u32 wave_volume = 65'535;
  u32 effects_level = 27;

  f32 gain() const { return half_loud * output_gain(wave_volume, effects_level); }

  CachedSound* find_or_load(std::string_view resource, std::string& error);
  bool evict_sound();
  Stream take_stream(const StreamFormat& format, std::string& error);
  bool sound_loop(std::string& error);
  void put_away(SoundBuffer& buffer);
  void evict_oldest_voice();
  void collect_voices();
};

// The key is lowered, so spellings that differ only in case share one sound. A failed load leaves
// the cache as it was.
CachedSound* SdlWavPlayer::Impl::find_or_load(std::string_view resource, std::string& error) {
  std::string key = base::lower(resource);
  const auto found = cache.find(key);
  if (found != cache.end()) return &found->second;
  ConvertedSound sound;
  if (!load_converted(store, resource, most_effect_bytes, sound, error)) return nullptr;
  const auto bytes = static_cast<u64>(sound.bytes());
  // Stops when there is room or when all the sounds left are being heard; in the latter case the
  // cache goes over its limit rather than cutting one off.
  while (cached_bytes + bytes > most_cached_bytes && evict_sound()) {
  }
  cached_bytes += bytes;
  CachedSound& cached = cache[std::move(key)];
  cached.sound = std::move(sound);
  // Makes choose_buffer take buffer 0 for the first playback, as used but without a stream.
  cached.buffers[0].in_use = true;
  return &cached;
}

// The one that was not asked for the longest. False when all are heard right now.
bool SdlWavPlayer::Impl::evict_sound() {
  auto oldest = cache.end();
  for (auto it = cache.begin(); it != cache.end(); ++it) {
    const bool older = oldest == cache.end() || it->second.last_use < oldest->second.last_use;
    if (older && !it->second.playing()) oldest = it;
  }
  if (oldest == cache.end()) return false;
  const auto& buffers = oldest->second.buffers;
  // Ended effects may still be listed here, and their pointers would dangle once the sound is
  // erased.
  std::erase_if(voices, [&](const SoundBuffer* voice) {
    return std::any_of(buffers.begin(), buffers.end(), [&](const SoundBuffer& buffer) { return &buffer == voice; });
  });
  cached_bytes -= static_cast<u64>(oldest->second.sound.bytes());
  cache.erase(oldest);
  return true;
}

Stream SdlWavPlayer::Impl::take_stream(const StreamFormat& format, std::string& error) {
  const auto found =
      std::find_if(idle_streams.begin(), idle_streams.end(), [&](const auto& idle) { return idle.first == format; });
  // Streams without a refill function get their data from put alone.
  if (found == idle_streams.end()) return sound_output().open_stream(format, nullptr, nullptr, error);
  Stream taken = std::move(found->second);
  idle_streams.erase(found);
  return taken;
}

// On failure only the stream goes and `loop` keeps its sound, so that collect_finished can try
// again.
bool SdlWavPlayer::Impl::sound_loop(std::string& error) {
  loop_stream = sound_output().open_stream(loop.sound.format, refill_loop, &loop, error);
  if (!loop_stream) return false;
  if (loop_stream->set_gain(gain()) && loop_stream->resume()) return true;
  error = sound_output().last_error();
  loop_stream.reset();
  return false;
}

// Its stream waits for another sound of the same format.
void SdlWavPlayer::Impl::put_away(SoundBuffer& buffer) {
  Stream stream = std::exchange(buffer.stream, nullptr);
  if (!stream) return;
  // A stream must hold nothing of its old sound when take_stream hands it out. Beyond eight idle
  // ones it is closed instead.
  stream->clear();
  if (idle_streams.size() < most_idle_streams) idle_streams.emplace_back(buffer.format, std::move(stream));
}

void SdlWavPlayer::Impl::evict_oldest_voice() {
  SoundBuffer& voice = *voices.front();
  voices.erase(voices.begin());
  put_away(voice);
}

// Voices without a stream, such as those whose start failed, are dropped here too.
void SdlWavPlayer::Impl::collect_voices() {
  std::erase_if(voices, [](const SoundBuffer* voice) { return !sounds(voice->stream); });
  for (auto& [key, cached] : cache) {
    for (SoundBuffer& buffer : cached.buffers) {
      if (idle(buffer.stream)) put_away(buffer);
    }
  }
}

SdlWavPlayer::SdlWavPlayer(const AssetStore& store) : impl_(std::make_unique<Impl>(store)) {}
// Defined where Impl is complete. A move hands over only the pointer, so the `loop` whose address
// its stream holds stays in place.
SdlWavPlayer::SdlWavPlayer(SdlWavPlayer&&) noexcept = default;
SdlWavPlayer& SdlWavPlayer::operator=(SdlWavPlayer&&) noexcept = default;
SdlWavPlayer::~SdlWavPlayer() = default;

bool SdlWavPlayer::play(const Selection& selection, std::string& error) {
  if (selection.status != SelectionStatus::playable || !selection.sound) {
    error = "sound selection is not playable";
    return false;
  }
  return play_resource(selection.sound->resource, error);
}

// At neutral_volume the buffer's own gain is 10 to the power 0, that is 1.
bool SdlWavPlayer::play_resource(std::string_view resource, std::string& error) {
  return play_placed(resource, neutral_volume, {}, error);
}

bool SdlWavPlayer::play_placed(std::string_view resource, i32 volume, const Spatial& place, std::string& error) {
  if (!sound_output().keep_device(error)) return false;  // else all wait for a device, and sound at once
  // Ended effects leave before the limit of eight is checked, and their streams can then be taken
  // again.
  collect_finished();
  CachedSound* cached = impl_->find_or_load(resource, error);
  if (!cached) return false;
  cached->last_use = ++impl_->use_counter;
  while (impl_->voices.size() >= most_effects) impl_->evict_oldest_voice();

  const ConvertedSound& sound = cached->sound;
  // Chosen only after the oldest voices have given way: one of them may have been this very sound,
  // and its buffer is now free.
  SoundBuffer& buffer = cached->choose_buffer();
  // A stream still here usually belongs to a playback that is being cut off; its rest must not be
  // heard before the new sound.
  if (buffer.stream) {
    buffer.stream->clear();
  } else {
    buffer.stream = impl_->take_stream(sound.format, error);
    if (!buffer.stream) return false;
    buffer.format = sound.format;
  }
  buffer.bytes = sound.bytes();
  // Hundredths of a decibel become a factor: -585 gives 1, and -1,185, which is 6 dB less, gives
  // about 0.5.
  buffer.gain = std::pow(10.0f, static_cast<f32>(volume - neutral_volume) / 2000);
  const StereoGain sides = spatial_stereo_gain(place);
  OutputStream& stream = *buffer.stream;
  // A reused stream may still have the sides and the gain of its last sound, so both are set for
  // each playback.
  stream.set_side_gains(sides.left, sides.right);
  if (!stream.set_gain(buffer.gain * impl_->gain()) || !put_whole(stream, sound) || !stream.resume()) {
    error = sound_output().last_error();
    // The buffer may still be listed in `voices` from before; collect_voices drops it because it
    // has no stream.
    buffer.stream.reset();
    return false;
  }
  std::erase(impl_->voices, &buffer);  // what it played before has given way
  impl_->voices.push_back(&buffer);
  routing_probe::started("wav-effect", resource, sound.frames(), sides.left, sides.right);
  error.clear();
  return true;
}

void SdlWavPlayer::collect_finished() {
  impl_->collect_voices();
  if (idle(impl_->stream)) impl_->stream.reset();
  std::string no_device;  // which was told when the loop began
  // The loop begins anew only when it has no stream; a failure stays silent and the next call
  // tries again.
  if (has_loop() && sound_output().keep_device(no_device) && !impl_->loop_stream) impl_->sound_loop(no_device);
}

std::size_t SdlWavPlayer::effect_voices() const { return impl_->voices.size(); }

bool SdlWavPlayer::start_loop_resource(std::string_view resource, std::string& error) {
  // The old loop ends even if the new sound cannot be loaded. Its stream must be gone before
  // `loop.sound` is replaced, as the thread that plays reads it.
  stop_loop();
  ConvertedSound sound;
  if (!load_converted(impl_->store, resource, most_effect_bytes, sound, error)) return false;
  impl_->loop.sound = std::move(sound);
  // False here does not give the loop up: has_loop stays true and collect_finished retries.
  if (!impl_->sound_loop(error)) return false;
  routing_probe::started("wav-loop", resource, impl_->loop.sound.frames(), 1, 1);
  error.clear();
  return true;
}

void SdlWavPlayer::stop_loop() {
  impl_->loop_stream.reset();  // first: the thread that plays reads the rest
  impl_->loop = {};
}

bool SdlWavPlayer::has_loop() const { return !impl_->loop.sound.pcm.empty(); }

// Ends the earlier narration first, even if the new one fails. Silence and sound are queued before
// resume, and `impl_->stream` is set only when all has worked.
bool SdlWavPlayer::play_stream(std::string_view resource, u32 silence_milliseconds, std::string& error) {
  stop_stream();
  ConvertedSound sound;
  if (!load_converted(impl_->store, resource, most_stream_bytes, sound, error)) return false;
  Stream stream = sound_output().open_stream(sound.format, nullptr, nullptr, error);
  if (!stream) return false;
  if (!stream->set_gain(impl_->gain()) || !put_silence(*stream, sound.format, silence_milliseconds) ||
      !put_whole(*stream, sound) || !stream->resume()) {
    error = sound_output().last_error();
    return false;
  }
  impl_->stream = std::move(stream);
  routing_probe::started("wav-stream", resource, sound.frames(), 1, 1);
  error.clear();
  return true;
}

void SdlWavPlayer::stop_stream() { impl_->stream.reset(); }
bool SdlWavPlayer::stream_busy() const { return sounds(impl_->stream); }

// The converted sounds stay cached, so they can play again without being loaded; only streams,
// voices and the loop's own sound go.
void SdlWavPlayer::stop_all() {
  impl_->voices.clear();
  for (auto& [key, cached] : impl_->cache) {
    for (SoundBuffer& buffer : cached.buffers) buffer.stream.reset();
  }
  impl_->idle_streams.clear();
  stop_loop();
  stop_stream();
}

// A loop that still waits for a device has no stream and does not count, unlike in has_loop.
bool SdlWavPlayer::playing() const {
  const auto heard = [](const SoundBuffer* voice) { return sounds(voice->stream); };
  return impl_->loop_stream || stream_busy() || std::any_of(impl_->voices.begin(), impl_->voices.end(), heard);
}

// The values are kept for sounds that start later. Streams in `idle_streams` are left out, since
// play_placed sets their gain when they are used again.
void SdlWavPlayer::set_volume(u32 wave_volume, u32 effects_level) {
  impl_->wave_volume = wave_volume;
  impl_->effects_level = effects_level;
  const f32 gain = impl_->gain();
  for (auto& [key, cached] : impl_->cache) {
    for (SoundBuffer& buffer : cached.buffers) {
      if (buffer.stream) buffer.stream->set_gain(buffer.gain * gain);
    }
  }
  if (impl_->loop_stream) impl_->loop_stream->set_gain(gain);
  if (impl_->stream) impl_->stream->set_gain(gain);
}

}  // namespace zq::audio::game_audio
