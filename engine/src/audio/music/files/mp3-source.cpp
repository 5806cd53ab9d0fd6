// MP3, decoded by libmpg123.
#include <mpg123.h>

#include "audio/music/files/music-source.h"

namespace zq::audio {
namespace {

constexpr long longest_damage = 1 << 20;  // bytes, behind which the music goes on

struct Mp3Source final : MusicSource {
  MusicFile file;
  mpg123_handle* decoder = nullptr;

  ~Mp3Source() override { mpg123_delete(decoder); }
  bool open();
  u32 read(f32* output, u32 frames) override;
};

// The format that the file begins with is kept to its end.
bool Mp3Source::open() {
  // The library is set up once, on the first call; when that failed, each later call finds false
  // here and opens nothing.
  static const bool initialised = mpg123_init() == MPG123_OK;
  decoder = initialised ? mpg123_new(nullptr, nullptr) : nullptr;
  if (!decoder) return false;
  const auto read = [](void* from, void* to, std::size_t size) {
    return static_cast<ssize_t>(std::fread(to, 1, size, static_cast<std::FILE*>(from)));
  };
  // The decoder expects the new position, or -1, whereas fseeko answers only 0 for success, hence
  // the call of ftello.
  const auto seek = [](void* from, off_t offset, int origin) {
    auto* stream = static_cast<std::FILE*>(from);
    return fseeko(stream, offset, origin) == 0 ? ftello(stream) : off_t{-1};
  };
  long found_rate = 0;
  int found_channels = 0, encoding = 0;
  // The flags must be set before the stream is opened, so that samples come as the 32-bit floats
  // that `read` counts on. Reading the format finds the first frame's rate and channels; clearing
  // the table and allowing just that one keeps the decoder to it. The null clean-up leaves closing
  // the file to `file`.
  const bool opened = mpg123_param(decoder, MPG123_ADD_FLAGS, MPG123_FORCE_FLOAT | MPG123_QUIET, 0) == MPG123_OK &&
                      mpg123_param(decoder, MPG123_RESYNC_LIMIT, longest_damage, 0) == MPG123_OK &&
                      mpg123_replace_reader_handle(decoder, read, seek, nullptr) == MPG123_OK &&
                      mpg123_open_handle(decoder, file.get()) == MPG123_OK &&
                      mpg123_getformat(decoder, &found_rate, &found_channels, &encoding) == MPG123_OK &&
                      mpg123_format_none(decoder) == MPG123_OK &&
                      mpg123_format(decoder, found_rate, found_channels, encoding) == MPG123_OK;
  rate = static_cast<u32>(found_rate);
  channels = static_cast<u32>(found_channels);
  return opened;
}

// The library counts in bytes: for stereo a frame is 8, so 4,096 frames ask for 32,768.
u32 Mp3Source::read(f32* output, u32 frames) {
  const std::size_t frame = channels * sizeof(f32), wanted = frames * frame;
  std::size_t done = 0;
  while (done < wanted) {
    std::size_t got = 0;
    const int status = mpg123_read(decoder, reinterpret_cast<unsigned char*>(output) + done, wanted - done, &got);
    // Counted before the status is looked at, since the last samples may come together with the
    // end or an error. A new format is no end and may bring no bytes.
    done += got;
    if (status != MPG123_OK && status != MPG123_NEW_FORMAT) break;
  }
  return static_cast<u32>(done / frame);
}

}  // namespace

std::unique_ptr<MusicSource> open_mp3_source(MusicFile file, std::string& reason) {
  auto source = std::make_unique<Mp3Source>();
  source->codec = MusicCodec::mp3;
  source->file = std::move(file);
  if (!source->open()) {
    reason = "cannot decode MPEG audio";
  } else if (!source->in_range()) {
    reason = "MPEG audio channels or rate out of range";
  } else {
    return source;
  }
  return nullptr;
}

}  // namespace zq::audio
