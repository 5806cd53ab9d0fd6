// Ogg Vorbis, decoded by libvorbisfile.
#include <vorbis/vorbisfile.h>

#include <algorithm>

#include "audio/music/files/music-source.h"

namespace zq::audio {
namespace {

constexpr ov_callbacks read_only{[](void* to, std::size_t size, std::size_t count, void* input) {
                                   return static_cast<RationedFile*>(input)->read(to, size * count) / size;
                                 },
                                 nullptr, nullptr, nullptr};

struct VorbisSource final : MusicSource {
  RationedFile input;
  OggVorbis_File decoder{};
  bool opened = false;

  ~VorbisSource() override {
    if (opened) ov_clear(&decoder);
  }
  u32 read(f32* output, u32 frames) override;
  void bring_to_rate(f32** samples, long count, long own_rate);

  std::vector<f32> converted;  // of a part with another rate, what has not been asked for yet
  std::vector<f32> last;       // frame that it has come to
  f64 phase = 0;               // of the next frame, behind `last`
};

void VorbisSource::bring_to_rate(f32** samples, long count, long own_rate) {
  const f64 step = static_cast<f64>(own_rate) / rate;
  for (long i = 0; i < count; ++i) {
    for (; phase < 1; phase += step) {
      for (u32 channel = 0; channel < channels; ++channel) {
        converted.push_back(last[channel] + static_cast<f32>(phase) * (samples[channel][i] - last[channel]));
      }
    }
    phase -= 1;
    for (u32 channel = 0; channel < channels; ++channel) last[channel] = samples[channel][i];
  }
}

// Files may be joined to one. A part with another rate is brought to that of the first; one with other channels ends
// the music.
u32 VorbisSource::read(f32* output, u32 frames) {
  input.next_block();
  u32 done = 0;
  while (done < frames) {
    if (!converted.empty()) {
      const u32 taken = std::min(frames - done, static_cast<u32>(converted.size()) / channels);
      const auto end = converted.begin() + static_cast<std::ptrdiff_t>(taken * channels);
      output = std::copy(converted.begin(), end, output);
      converted.erase(converted.begin(), end);
      done += taken;
      continue;
    }
    f32** samples = nullptr;  // one list for each channel
    const long count = ov_read_float(&decoder, &samples, static_cast<int>(frames - done), nullptr);
    if (count == OV_HOLE) continue;  // a damaged page is left out
    if (count <= 0 || ov_info(&decoder, -1)->channels != static_cast<int>(channels)) break;
    if (const long own_rate = ov_info(&decoder, -1)->rate; own_rate != static_cast<long>(rate)) {
      if (own_rate < static_cast<long>(rate) / 16) break;
      bring_to_rate(samples, count, own_rate);
      continue;
    }
    for (long i = 0; i < count; ++i) {
      for (u32 channel = 0; channel < channels; ++channel) *output++ = samples[channel][i];
    }
    done += static_cast<u32>(count);
  }
  return done;
}

}  // namespace

std::unique_ptr<MusicSource> open_vorbis_source(MusicFile file, std::string& reason) {
  auto source = std::make_unique<VorbisSource>();
  source->codec = MusicCodec::vorbis;
  source->input.file = std::move(file);
  source->vorbis_order = true;
  const int error = ov_open_callbacks(&source->input, &source->decoder, nullptr, 0, read_only);
  if (error != 0) {
    reason = "cannot decode Ogg Vorbis (error " + std::to_string(error) + ")";
    return nullptr;
  }
  source->opened = true;
  const vorbis_info& info = *ov_info(&source->decoder, -1);
  source->rate = static_cast<u32>(info.rate);
  source->channels = static_cast<u32>(info.channels);
  source->last.assign(source->channels, 0);
  if (source->in_range()) return source;
  reason = "Ogg Vorbis channels or rate out of range";
  return nullptr;
}

}  // namespace zq::audio
