/*
 * Gives the byte sizes and silence values that buffers are measured and filled with, and the
 * output that refuses to start or to open streams, with one fixed reason.
 */
#include "audio/output/sound-output.h"

namespace zq::audio {

u32 sample_bytes(SampleFormat format) {
  switch (format) {
    case SampleFormat::signed16:
      return 2;
    case SampleFormat::signed32:
    case SampleFormat::float32:
      return 4;
    // Covers unsigned 8-bit and unknown values, so the size is never 0.
    default:
      return 1;
  }
}

u32 frame_bytes(const StreamFormat& format) { return sample_bytes(format.format) * format.channels; }

// Unsigned samples swing around 128; zero bytes there would be the lowest level.
u8 silence_byte(SampleFormat format) { return format == SampleFormat::unsigned8 ? 0x80 : 0; }

bool SilentOutput::start(std::string& error) {
  error = last_error();
  return false;
}

std::unique_ptr<OutputStream> SilentOutput::open_stream(const StreamFormat&, RefillFunction, void*,
                                                        std::string& error) {
  error = last_error();
  return nullptr;
}

std::string SilentOutput::last_error() const { return "this build has no sound output"; }

}  // namespace zq::audio
