/*
 * Keeps a list of open streams and sums them into one stereo block on request. The caller owns
 * each stream and the list holds plain pointers, so the list and the mixing share one lock.
 */
#include "audio/output/software-mixer.h"

#include <algorithm>
#include <mutex>

#include "audio/output/mixer-stream.h"

namespace zq::audio {

std::unique_ptr<OutputStream> SoftwareMixer::open_stream(const StreamFormat& format, RefillFunction refill,
                                                         void* context, std::string& error) {
  if (format.channels < 1 || format.channels > 8) {
    error = "unsupported channel count " + std::to_string(format.channels);
    return nullptr;
  }
  auto stream = std::make_unique<MixerStream>(*this, format, refill, context);
  if (!stream->can_resample()) {
    error = "unsupported sample rate " + std::to_string(format.rate);
    return nullptr;
  }
  // Listed last, once the format is accepted, so a refused stream never reaches the mixing thread.
  const std::lock_guard guard{*this};
  streams_.push_back(stream.get());
  return stream;
}

std::size_t SoftwareMixer::stream_count() {
  const std::lock_guard guard{*this};
  return streams_.size();
}

void SoftwareMixer::mix(i16* out, u32 frames) {
  {
    const std::lock_guard guard{*this};
    accumulator_.assign(std::size_t{frames} * 2, 0);
    // Walks a copy because a refill can change the list. A stream opened meanwhile waits for the
    // next block.
    mixed_ = streams_;
    // A refill function may close other streams.
    for (MixerStream* stream : mixed_)
      if (std::find(streams_.begin(), streams_.end(), stream) != streams_.end())
        stream->add_to(accumulator_.data(), frames);
  }
  // Adding 128 rounds to the nearest: 384, which is 1.5, gives 2. Loud sums are clamped here, not
  // stream by stream.
  for (const i32 sum : accumulator_) *out++ = static_cast<i16>(std::clamp((sum + 128) >> 8, -32'768, 32'767));
}

}  // namespace zq::audio
