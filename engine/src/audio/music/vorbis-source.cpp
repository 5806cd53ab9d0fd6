// Ogg Vorbis, decoded by stb_vorbis.
#define STB_VORBIS_HEADER_ONLY
#include <stb/stb_vorbis.h>

#include <algorithm>

#include "audio/music/music-source.h"

namespace zq::audio {
namespace {

// Holds one decoded packet at a time, of which the frames from `packet_read` up to `packet_frames`
// are still to be handed out. Both start at 0, so the first read decodes at once.
struct VorbisSource final : MusicSource {
  MusicFile file;
  stb_vorbis* decoder = nullptr;
  f32** packet = nullptr;  // the decoder's own, one list for each channel
  u32 packet_frames = 0, packet_read = 0;

  // The decoder reads through `file` and was told not to close it. This body runs before the
  // members are destroyed, so the decoder goes while its file is still open.
  ~VorbisSource() override {
    if (decoder) stb_vorbis_close(decoder);
  }
  u32 read(f32* output, u32 frames) override;
};

u32 VorbisSource::read(f32* output, u32 frames) {
  u32 done = 0;
  while (done < frames) {
    // A packet rarely ends where the request does. With 300 frames left and 100 wanted, 200 stay
    // for the next call, and `packet` must not be decoded over until they are used.
    if (packet_read == packet_frames) {
      const int count = stb_vorbis_get_frame_float(decoder, nullptr, &packet);
      packet_frames = static_cast<u32>(std::max(count, 0));
      packet_read = 0;
      // No frames means the end or a failure, so the caller gets a short count, or 0.
      if (packet_frames == 0) break;
    }
    const u32 count = std::min(frames - done, packet_frames - packet_read);
    for (u32 i = 0; i < count; ++i) {
      for (u32 channel = 0; channel < channels; ++channel) *output++ = packet[channel][packet_read + i];
    }
    packet_read += count;
    done += count;
  }
  return done;
}

}  // namespace

std::unique_ptr<MusicSource> open_vorbis_source(MusicFile file, std::string& reason) {
  auto source = std::make_unique<VorbisSource>();
  int error = 0;
  source->decoder = stb_vorbis_open_file(file.get(), 0, &error, nullptr);
  if (!source->decoder) {
    reason = "cannot decode Ogg Vorbis (error " + std::to_string(error) + ")";
    return nullptr;
  }
  const stb_vorbis_info info = stb_vorbis_get_info(source->decoder);
  source->codec = MusicCodec::vorbis;
  source->file = std::move(file);
  source->rate = info.sample_rate;
  source->channels = static_cast<u32>(info.channels);
  source->vorbis_order = true;
  if (source->in_range()) return source;
  reason = "Ogg Vorbis channels or rate out of range";
  return nullptr;
}

}  // namespace zq::audio
