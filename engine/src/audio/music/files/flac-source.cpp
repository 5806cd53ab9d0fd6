// FLAC, alone or in an Ogg file, decoded by libFLAC.
#include <FLAC/stream_decoder.h>

#include <algorithm>
#include <vector>

#include "audio/music/files/music-source.h"

namespace zq::audio {
namespace {

// The decoder hands out whole blocks, which wait here until they are read.
struct FlacSource final : MusicSource {
  RationedFile input;
  FLAC__StreamDecoder* decoder = FLAC__stream_decoder_new();
  std::vector<f32> block;
  // Index of the next sample to hand out. Samples lie interleaved, so it counts single values, not
  // frames.
  std::size_t block_read = 0;
  // Set when a block has another number of channels than the stream; from then on nothing more is
  // decoded.
  bool failed = false;

  ~FlacSource() override {
    if (decoder) FLAC__stream_decoder_delete(decoder);
  }
  bool open(bool in_ogg);
  u32 read(f32* output, u32 frames) override;
  bool decode_block();
};

FLAC__StreamDecoderReadStatus read_file(const FLAC__StreamDecoder*, FLAC__byte* to, std::size_t* size, void* context) {
  *size = static_cast<FlacSource*>(context)->input.read(to, *size);
  // On entry the size is the room in the buffer, afterwards the bytes read. libFLAC must be told
  // of the end explicitly when there are none.
  return *size > 0 ? FLAC__STREAM_DECODER_READ_STATUS_CONTINUE : FLAC__STREAM_DECODER_READ_STATUS_END_OF_STREAM;
}

FLAC__StreamDecoderWriteStatus take_block(const FLAC__StreamDecoder*, const FLAC__Frame* frame,
                                          const FLAC__int32* const* samples, void* context) {
  auto& source = *static_cast<FlacSource*>(context);
  const auto& header = frame->header;
  // `read` counts in the stream's channels, and a block with another number would shift the
  // samples between them.
  if (header.channels != source.channels) {
    source.failed = true;
    return FLAC__STREAM_DECODER_WRITE_STATUS_ABORT;
  }
  // Moves samples of any depth to the top of 32 bits, so one factor fits all. A 16-bit 16,384
  // becomes 2 to the power of 30, and then 0.5.
  const u32 shift = 32 - header.bits_per_sample;
  for (u32 i = 0; i < header.blocksize; ++i) {
    for (u32 channel = 0; channel < header.channels; ++channel) {
      const auto sample = static_cast<i32>(static_cast<u32>(samples[channel][i]) << shift);
      source.block.push_back(static_cast<f32>(sample) * 0x1p-31f);
    }
  }
  return FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE;
}

void take_info(const FLAC__StreamDecoder*, const FLAC__StreamMetadata* data, void* context) {
  if (data->type != FLAC__METADATA_TYPE_STREAMINFO) return;
  auto& source = *static_cast<FlacSource*>(context);
  source.rate = data->data.stream_info.sample_rate;
  source.channels = data->data.stream_info.channels;
}

// A damaged block is left out.
void ignore_error(const FLAC__StreamDecoder*, FLAC__StreamDecoderErrorStatus, void*) {}

bool FlacSource::open(bool in_ogg) {
  if (!decoder) return false;
  const auto start = in_ogg ? FLAC__stream_decoder_init_ogg_stream : FLAC__stream_decoder_init_stream;
  // The null callbacks are those for seeking, position, length and end of file, so libFLAC reads
  // straight ahead. It keeps `this` for its callbacks, so the source must not move.
  const auto status =
      start(decoder, read_file, nullptr, nullptr, nullptr, nullptr, take_block, take_info, ignore_error, this);
  // Reading the metadata runs `take_info`, which sets the channels tested here. `read` divides by
  // them.
  return status == FLAC__STREAM_DECODER_INIT_STATUS_OK && FLAC__stream_decoder_process_until_end_of_metadata(decoder) &&
         channels > 0;
}

// False at the end.
bool FlacSource::decode_block() {
  block.clear();
  block_read = 0;
  input.next_block();
  // One step may yield only metadata or a damaged frame, so it goes on until samples arrive.
  while (block.empty() && !failed) {
    if (!FLAC__stream_decoder_process_single(decoder)) return false;
    const auto state = FLAC__stream_decoder_get_state(decoder);
    if (state == FLAC__STREAM_DECODER_END_OF_STREAM) return !block.empty();
    // libFLAC lists its error states after the end of the stream; the lower ones let decoding go
    // on.
    if (state > FLAC__STREAM_DECODER_END_OF_STREAM) return false;
  }
  return !failed;
}

u32 FlacSource::read(f32* output, u32 frames) {
  std::size_t left = std::size_t{frames} * channels;
  while (left > 0 && (block_read < block.size() || decode_block())) {
    const std::size_t count = std::min(left, block.size() - block_read);
    output = std::copy_n(&block[block_read], count, output);
    block_read += count;
    left -= count;
  }
  // What is missing at the end is taken off. If 1,000 stereo frames are wanted and 600 samples
  // come, 1,400 are left and the answer is 300.
  return frames - static_cast<u32>(left / channels);
}

}  // namespace

std::unique_ptr<MusicSource> open_flac_source(MusicFile file, bool in_ogg, std::string& reason) {
  auto source = std::make_unique<FlacSource>();
  source->codec = MusicCodec::flac;
  source->input.file = std::move(file);
  // The file must be in place by now, since opening reads from it. `in_range` can only judge after
  // that, when rate and channels are known.
  if (!source->open(in_ogg)) {
    reason = "cannot decode FLAC";
  } else if (!source->in_range()) {
    reason = "FLAC channels or rate out of range";
  } else {
    return source;
  }
  return nullptr;
}

}  // namespace zq::audio
