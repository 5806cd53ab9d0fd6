/*
 * Hands the 16-bit samples of one play to the process's sound output and works out how far it has
 * got. Nothing reports progress directly: it is the bytes put less those the stream still holds,
 * turned into time by the bytes of one second. Apart from `open` and `driver_name`, the methods
 * use the stream unchecked, so `open` must have succeeded first.
 */
#include "media/movie-sound.h"

#include <algorithm>
#include <cmath>

#include "audio/output/output-choice.h"
#include "audio/output/sound-output.h"

namespace zq::media {

MovieSound::MovieSound() = default;

// The stream goes before the output stops, and only an output started here is stopped.
MovieSound::~MovieSound() {
  stream_.reset();
  if (started_) audio::sound_output().stop();
}

bool MovieSound::open(const MovieInfo& info, float volume, std::string& error) {
  audio::SoundOutput& output = audio::sound_output();
  if (!output.start(error)) return false;
  started_ = true;
  const audio::StreamFormat format{audio::SampleFormat::signed16, static_cast<u8>(info.audio_channels),
                                   info.audio_rate};
  second_bytes_ = u64{audio::frame_bytes(format)} * format.rate;
  stream_ = output.open_stream(format, nullptr, nullptr, error);
  // NaN would pass through the clamp, so a volume that is not finite becomes silence.
  const float gain = std::isfinite(volume) ? std::clamp(volume, 0.0f, 1.0f) : 0;
  if (stream_ && stream_->set_gain(gain) && stream_->resume()) return true;
  if (error.empty()) error = output.last_error();
  stream_.reset();
  return false;
}

std::string MovieSound::driver_name() const { return audio::sound_output().driver_name(); }

bool MovieSound::put(std::span<const i16> samples, std::string& error) {
  if (samples.empty() || samples.size_bytes() > INT32_MAX) return true;
  if (stream_->put(samples.data(), static_cast<i32>(samples.size_bytes()))) {
    // Counted only after success, or sound that was never taken would seem heard.
    put_bytes_ += samples.size_bytes();
    return true;
  }
  error = "sound output put: " + audio::sound_output().last_error();
  return false;
}

u64 MovieSound::heard_ns() const {
  // The smaller value keeps the unsigned difference from wrapping when the stream holds more than
  // was put. With 176'400 bytes a second, 88'200 heard bytes make 500'000'000 ns.
  const u64 heard = put_bytes_ - std::min(put_bytes_, unheard_bytes());
  return second_bytes_ ? heard * 1'000'000'000 / second_bytes_ : 0;
}

u64 MovieSound::unheard_bytes() const {
  // Added as i64 so that two large counts cannot overflow; a negative sum counts as nothing
  // unheard.
  return static_cast<u64>(std::max<i64>(0, i64{stream_->queued_bytes()} + stream_->available_bytes()));
}

bool MovieSound::finish(std::string& error) {
  if (stream_->flush()) return true;
  error = "sound output flush: " + audio::sound_output().last_error();
  return false;
}

bool MovieSound::drained(bool& silent, std::string& error) {
  const i32 queued = stream_->queued_bytes(), available = stream_->available_bytes();
  // A negative count means a failed query, so `silent` is false whenever this returns false.
  silent = queued == 0 && available == 0;
  if (queued >= 0 && available >= 0) return true;
  error = "sound output drain query: " + audio::sound_output().last_error();
  return false;
}

}  // namespace zq::media
