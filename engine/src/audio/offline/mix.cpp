/*
 * Mixes named clips into 16-bit stereo on a clock counted in sample frames, and builds the header
 * for a wave file of the result. `start` just queues; `render` applies what is due, mixes up to
 * the next start and moves the clock on. Clips are decoded at first use and cached. `voices_`
 * points at slots inside that cache, so finished voices must be collected before a clip may be
 * dropped.
 */
#include "audio/offline/mix.h"

#include <algorithm>

#include "base/ascii.h"

namespace zq::audio::offline_mix {
namespace {

constexpr std::size_t most_voices = 8, most_clips = 1024;

}  // namespace

OfflineMix::OfflineMix(ClipFileHooks hooks, i32 gain) : hooks_(hooks), master_gain_(std::clamp(gain, 0, full_gain)) {}

void OfflineMix::start(ClipStart start) {
  // A late start is filed under the present, behind those already waiting there: at position 1000,
  // one meant for 200 gets 1000.
  const u64 due = std::max(start.at, position_);
  pending_.emplace(due, std::move(start));
}

void OfflineMix::render(std::span<i16> samples) {
  if (samples.size() % 2) samples.back() = 0;
  while (samples.size() >= 2) {
    // Afterwards the next start lies ahead of `position_`, so the block below has at least one
    // frame and the loop moves on. From position 100, a request for 500 frames with a start due at
    // 300 is mixed as 200 and then 300.
    while (!pending_.empty() && pending_.begin()->first <= position_)
      apply(pending_.extract(pending_.begin()).mapped());
    u64 frames = samples.size() / 2;
    if (!pending_.empty()) frames = std::min(frames, pending_.begin()->first - position_);
    mix(samples.first(frames * 2));
    samples = samples.subspan(frames * 2);
    position_ += frames;
  }
  collect_finished();
}

bool OfflineMix::evict_oldest_voice() {
  if (voices_.empty()) return false;
  voices_.front()->playing = false;
  voices_.erase(voices_.begin());
  return true;
}

// Prefers a slot that was used and is idle, then an unused one from the back, and at last restarts
// the one furthest along. Overlapping starts of a new clip thus take slots 0, 3, 2 and 1.
OfflineMix::ClipSlot& OfflineMix::CachedClip::take_slot() {
  slots.front().clip = &clip;
  for (ClipSlot& slot : slots) {
    if (slot.clip && !slot.playing) return slot;
  }
  for (auto slot = slots.rbegin(); slot != slots.rend(); ++slot) {
    if (!slot->clip) return *slot;
  }
  return *std::ranges::max_element(slots, {}, &ClipSlot::position);
}

void OfflineMix::apply(const ClipStart& start) {
  // Must precede `find_clip`, which may erase an idle clip that a finished voice still points
  // into.
  collect_finished();
  CachedClip* cached = find_clip(start.name);
  if (!cached) return;
  cached->last_use = ++use_counter_;
  while (voices_.size() >= most_voices) evict_oldest_voice();
  ClipSlot& slot = cached->take_slot();
  slot = {&cached->clip, true, 0, voice_gains(start.level, start.spatial)};
  voices_.push_back(&slot);
}

void OfflineMix::mix(std::span<i16> samples) {
  accumulator_.assign(samples.size(), 0);
  for (auto voice = voices_.begin(); voice != voices_.end(); ++voice) {
    ClipSlot& slot = **voice;
    // A slot restarted while playing is listed twice; mixing it at both places would double it and
    // advance it twice.
    if (!slot.playing || std::find(voices_.begin(), voice, &slot) != voice) continue;
    const std::span<const i16> rest = std::span{slot.clip->samples}.subspan(slot.position);
    const std::size_t frames = std::min(rest.size(), samples.size() / 2);
    for (std::size_t i = 0; i < frames; ++i) {
      // Gain and sample reach 32768 at most, so the product stays within 2^30 and fits an i32.
      accumulator_[2 * i] += slot.gains.left * rest[i] >> gain_bits;
      accumulator_[2 * i + 1] += slot.gains.right * rest[i] >> gain_bits;
    }
    slot.position += frames;
    slot.playing = frames < rest.size();
  }
  std::ranges::transform(accumulator_, samples.begin(), [this](i64 sum) {
    return static_cast<i16>(std::clamp<i64>(sum * master_gain_ >> gain_bits, INT16_MIN, INT16_MAX));
  });
}

void OfflineMix::collect_finished() {
  std::erase_if(voices_, [](const ClipSlot* slot) { return !slot->playing; });
}

// Drops the clip whose last use is longest ago, passing over those that still sound. If all of
// them sound, nothing is dropped.
void OfflineMix::drop_idle_clip() {
  auto oldest = clips_.end();
  for (auto entry = clips_.begin(); entry != clips_.end(); ++entry) {
    if (std::ranges::any_of(entry->second.slots, &ClipSlot::playing)) continue;
    if (oldest == clips_.end() || entry->second.last_use < oldest->second.last_use) oldest = entry;
  }
  if (oldest != clips_.end()) clips_.erase(oldest);
}

// Case and the kind of slash make no difference to the key, but the hook gets the name in its own
// case. A file that failed is remembered and not loaded again, so it leaves one error.
OfflineMix::CachedClip* OfflineMix::find_clip(std::string name) {
  std::ranges::replace(name, '\\', '/');
  const std::string key = base::lower(name);
  if (const auto known = clips_.find(key); known != clips_.end()) return &known->second;
  if (failed_.contains(key)) return nullptr;

  std::vector<u8> file;
  Clip clip;
  std::string reason = "no such sound file";
  if (!hooks_.load || !hooks_.load(hooks_.context, name.c_str(), file) || !decode_clip(file, clip, reason)) {
    failed_.insert(key);
    errors_.push_back(name + ": " + reason);
    return nullptr;
  }
  // Room is made after the decoding, so a bad file costs no cached clip. Map entries stay where
  // they are when others come or go, which keeps the voices' pointers valid.
  if (clips_.size() >= most_clips) drop_idle_clip();
  CachedClip& cached = clips_[key];
  cached.clip = std::move(clip);
  return &cached;
}

// Sizes too large for their 32-bit fields are written as the largest value instead of wrapping.
// For 48000 frames the data size is 192000 and the RIFF size 192036, as that one leaves out its
// own first 8 bytes.
WaveHeader wave_header(u64 sample_frames) {
  constexpr u32 pcm = 1, channels = 2, bits = 16, frame_bytes = channels * bits / 8, format_bytes = 16;
  const u64 data_bytes = std::min<u64>(sample_frames, UINT32_MAX) * frame_bytes;
  WaveHeader header;
  auto out = header.begin();
  const auto text = [&](std::string_view tag) { out = std::ranges::copy(tag, out).out; };
  const auto number = [&](u64 value, int bytes) {
    for (int i = 0; i < bytes; ++i) *out++ = static_cast<u8>(std::min<u64>(value, UINT32_MAX) >> (8 * i));
  };
  text("RIFF"), number(data_bytes + header.size() - 8, 4);
  text("WAVEfmt "), number(format_bytes, 4);
  number(pcm, 2), number(channels, 2), number(sample_rate, 4), number(sample_rate * frame_bytes, 4);
  number(frame_bytes, 2), number(bits, 2);
  text("data"), number(data_bytes, 4);
  return header;
}

}  // namespace zq::audio::offline_mix
