// The mixer's samples and the voices that play them.
#include <algorithm>
#include <utility>

#include "audio/mixer/mixer.h"

namespace zq::audio {
namespace {

void stop_buffer(const SoundSink& sink, u32 buffer) {
  if (sink.stop_buffer) sink.stop_buffer(sink.user, buffer);
}

void release_buffer(const SoundSink& sink, u32 buffer) {
  if (sink.release_buffer) sink.release_buffer(sink.user, buffer);
}

// Without the hook, or when it fails, the buffer counts as finished, so that
// mixer_collect_finished gives it up instead of holding it for good.
bool buffer_playing(const SoundSink& sink, u32 buffer) {
  bool playing = false;
  return sink.buffer_playing && sink.buffer_playing(sink.user, buffer, &playing) && playing;
}

// Only for a voice in use: the count falls with each call, and a buffer of 0 is what marks the
// voice as free.
void free_voice(Mixer& mixer, MixerVoice& voice) {
  voice = {};
  --mixer.active_voices;
}

// The buffer that a new playback of the sample uses, or 0: one that is idle, else a new copy, else that which has
// played furthest, from its start again.
u32 choose_buffer(const SoundSink& sink, SampleSlot& sample) {
  u32 furthest = 0, most_played = 0;
  u32* free_place = nullptr;
  for (u32& buffer : sample.buffers) {
    if (buffer == 0) {
      free_place = &buffer;
      continue;
    }
    bool playing = false;
    // If the state of a buffer can't be learned, the playback is given up rather than risk cutting
    // off a sound.
    if (!sink.buffer_playing || !sink.buffer_playing(sink.user, buffer, &playing)) return 0;
    if (!playing) return buffer;
    u32 played = 0;
    if (sink.buffer_position) sink.buffer_position(sink.user, buffer, &played);
    // The test for 0 lets the first buffer in even if its position is 0 or unknown.
    if (furthest == 0 || played > most_played) {
      furthest = buffer;
      most_played = played;
    }
  }
  if (free_place) {
    *free_place = sink.duplicate_buffer ? sink.duplicate_buffer(sink.user, sample.buffers[0]) : 0;
    // A failed copy leaves 0 in the place, which stays free for the next try, and this playback
    // fails.
    return *free_place;
  }
  return furthest;
}

void track_voice(Mixer& mixer, u32 buffer, bool looping) {
  const auto free = std::find_if(mixer.voices.begin(), mixer.voices.end(), [](const auto& v) { return v.buffer == 0; });
  if (free == mixer.voices.end()) return;
  *free = {buffer, ++mixer.next_stamp, looping};
  // The stamp taken above rises with each playback, so the lowest one marks the oldest voice for
  // mixer_evict_oldest_voice.
  ++mixer.active_voices;
}

bool attach_sample(Mixer& mixer, u32 number, i32 volume, const VoicePosition* position, bool looping) {
  const auto loops = [](const MixerVoice& voice) { return voice.buffer != 0 && voice.looping; };
  // Only one looping voice may play at a time, and a second is refused, not swapped in.
  if (looping && std::any_of(mixer.voices.begin(), mixer.voices.end(), loops)) return false;
  // Each eviction lowers the count by one, so the loop ends below the limit or once only a looping
  // voice, or none, is left. With a limit of 4 and 4 voices active, one has to go.
  while (mixer.active_voices >= mixer.voice_limit) {
    if (!mixer_evict_oldest_voice(mixer)) return false;
  }
  SampleSlot* sample = mixer_sample(mixer, number);
  if (!sample) return false;
  const SoundSink& sink = mixer.sink;
  const u32 buffer = choose_buffer(sink, *sample);
  if (buffer == 0) return false;

  const Spatial place = voice_spatial(mixer.spatial_enabled, mixer.min_distance, mixer.max_distance, position);
  // Set for each playback, even without a position, since a reused buffer may still have the place
  // of its last sound.
  if (sink.set_buffer_spatial) sink.set_buffer_spatial(sink.user, buffer, &place);
  // The order counts: a buffer chosen while still playing has to go back to its start, and the
  // volume has to be right before it is heard. The first step that fails or has no hook ends the
  // attempt.
  const bool plays = sink.set_buffer_position && sink.set_buffer_position(sink.user, buffer, 0) &&
                     sink.set_buffer_volume && sink.set_buffer_volume(sink.user, buffer, volume) && sink.play_buffer &&
                     sink.play_buffer(sink.user, buffer, looping);
  if (plays) track_voice(mixer, buffer, looping);
  return plays;
}

}  // namespace

// Sample numbers are the slot index plus 1, so that 0 can mean no sample.
SampleSlot* mixer_sample(Mixer& mixer, u32 sample) {
  if (sample < 1 || sample > sample_slots || !mixer.samples[sample - 1].loaded) return nullptr;
  return &mixer.samples[sample - 1];
}

u32 mixer_create_sample(Mixer& mixer, WaveCursor& cursor, u32 size, const PcmFormat& format) {
  const SoundSink& sink = mixer.sink;
  // Checked first, because the sink is later handed a bare pointer to `size` bytes.
  if (wave_remaining(cursor) < size || !sink.create_buffer) return 0;
  const u32 buffer = sink.create_buffer(sink.user, BufferKind::sample, format, size);
  if (buffer == 0) return 0;
  const u8* bytes = cursor.data + cursor.position;
  // From here on the cursor is past the data, even if the sample can't be kept.
  cursor.position += size;
  const auto slot =
      std::find_if(mixer.samples.begin(), mixer.samples.end(), [](const auto& sample) { return !sample.loaded; });
  if (slot == mixer.samples.end() || !sink.write_buffer || !sink.write_buffer(sink.user, buffer, 0, bytes, size)) {
    release_buffer(sink, buffer);
    return 0;
  }
  *slot = {.loaded = true, .buffers = {buffer}};
  return static_cast<u32>(slot - mixer.samples.begin()) + 1;
}

void mixer_release_sample(Mixer& mixer, u32 number) {
  SampleSlot* sample = mixer_sample(mixer, number);
  if (!sample) return;
  // Covers the copies made by choose_buffer as well as the first buffer.
  for (const u32 buffer : sample->buffers) {
    if (buffer == 0) continue;
    stop_buffer(mixer.sink, buffer);
    release_buffer(mixer.sink, buffer);
    // A voice left with this number would later ask the sink about a buffer that is gone.
    const auto voice = std::find_if(mixer.voices.begin(), mixer.voices.end(),
                                    [&](const MixerVoice& voice) { return voice.buffer == buffer; });
    if (voice != mixer.voices.end()) free_voice(mixer, *voice);
  }
  *sample = {};
}

bool mixer_play_sample(Mixer& mixer, u32 sample, i32 volume, const VoicePosition* position) {
  return attach_sample(mixer, sample, volume, position, false);
}

// Not called by the engine.
bool mixer_play_looping(Mixer& mixer, u32 sample, i32 volume) {
  return attach_sample(mixer, sample, volume, nullptr, true);
}

bool mixer_play_transient(Mixer& mixer, WaveCursor& cursor, u32 size, const PcmFormat& format, i32 volume,
                          const VoicePosition* position) {
  // Frees the places of transients that have ended, which may make room for this one.
  mixer_collect_finished(mixer);
  const auto free = std::find(mixer.transients.begin(), mixer.transients.end(), 0u);
  if (free == mixer.transients.end()) return false;
  const u32 sample = mixer_create_sample(mixer, cursor, size, format);
  if (sample == 0) return false;
  if (!mixer_play_sample(mixer, sample, volume, position)) {
    // Nothing else knows the number yet, so the sample would stay loaded for good.
    mixer_release_sample(mixer, sample);
    return false;
  }
  *free = sample;
  return true;
}

void mixer_collect_finished(Mixer& mixer) {
  for (u32& number : mixer.transients) {
    if (number == 0) continue;
    const SampleSlot* sample = mixer_sample(mixer, number);
    // The first buffer is enough to ask about, as a transient is started once, right after its
    // creation, and needs no copy.
    if (!sample || !buffer_playing(mixer.sink, sample->buffers[0])) {
      mixer_release_sample(mixer, std::exchange(number, 0));
    }
  }
  // Comes after the transients, whose release has already freed voices of theirs. Other samples
  // stay loaded when their voices end.
  for (MixerVoice& voice : mixer.voices) {
    if (voice.buffer != 0 && !buffer_playing(mixer.sink, voice.buffer)) free_voice(mixer, voice);
  }
  if (mixer.stream.buffer != 0) mixer_update_stream(mixer);
}

// Not called by the engine.
void mixer_stop_voices(Mixer& mixer) {
  // Stops the looping voice too, but leaves the samples loaded.
  for (MixerVoice& voice : mixer.voices) {
    if (voice.buffer == 0) continue;
    stop_buffer(mixer.sink, voice.buffer);
    free_voice(mixer, voice);
  }
}

// The looping voice never gives way.
bool mixer_evict_oldest_voice(Mixer& mixer) {
  MixerVoice* oldest = nullptr;
  for (MixerVoice& voice : mixer.voices) {
    if (voice.buffer != 0 && !voice.looping && (!oldest || voice.stamp < oldest->stamp)) oldest = &voice;
  }
  if (!oldest) return false;
  // Has to come before free_voice, which clears the buffer number.
  stop_buffer(mixer.sink, oldest->buffer);
  free_voice(mixer, *oldest);
  return true;
}

}  // namespace zq::audio
