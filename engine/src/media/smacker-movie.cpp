// The game's own movies as a source of pictures and sound.
#include <algorithm>
#include <fstream>
#include <optional>

#include "formats/movies/smacker.h"
#include "media/movie-source.h"

namespace zq::media {
namespace {

namespace smacker = formats::smacker;

constexpr smacker::Limits file_limits{512 << 20, 4'096, 4'096, 100'000, 64 << 20, 16 << 20};

// Walks the file with two cursors: one for the picture to show and one for the sound, which runs
// ahead of it. A frame's payload is therefore read twice, once for each.
class SmackerMovie final : public MovieSource {
 public:
  bool open(const std::filesystem::path& path, const PlayerLimits& limits, std::string& error);
  bool rewind(std::string&) override {
    // The counters are all that goes back. The file needs no rewinding, because each payload is
    // found by seeking to its table entry.
    next_frame_ = next_sound_ = 0;
    given_samples_ = 0;
    return true;
  }
  bool next(MovieFrame& frame, std::string& error) override;

 private:
  void describe();
  bool read_payload(u32 number, std::string& error);
  bool read_chunks(u32 number, smacker::Chunks& chunks, std::string& error);
  bool read_sound(MovieFrame& frame, std::string& error);
  bool decode_sound(const smacker::Chunks& chunks, MovieFrame& frame, std::string& error);
  void paint(std::vector<u8>& picture) const;
  u64 frame_time() const;
  bool sound_is_near() const;

  std::optional<smacker::SmackerReader> reader_;
  std::optional<smacker::VideoDecoder> video_;
  std::ifstream file_;
  std::array<u8, 768> palette_{};
  // The first of tracks 0 to 5 with a sample rate; 6 when none of them has one.
  u32 track_ = 0;
  smacker::AudioFormat sound_;
  std::vector<u8> payload_;
  std::vector<i16> samples_;
  u32 next_frame_ = 0, next_sound_ = 0;  // whose picture and whose sound come next
  // Counted over all channels: one second of stereo at 22,050 Hz is 44,100.
  u64 given_samples_ = 0;
};

// Puts the place in front of the reason and answers false, so that a caller can fail in one
// return.
bool failed(std::string& error, const char* where) {
  error.insert(0, where);
  return false;
}

bool SmackerMovie::open(const std::filesystem::path& path, const PlayerLimits& limits, std::string& error) {
  smacker::OpenResult opened = smacker::SmackerReader::open(path, file_limits);
  if (!opened.reader) {
    error = "SMK2 preflight: " + opened.error;
    return false;
  }
  reader_ = std::move(opened.reader);
  const smacker::Header& header = reader_->header;
  // A negative height has to go before the cast, which would turn -1 into 4,294,967,295. The
  // product is taken in 64 bits, as 65,536 x 65,536 would be 0 in 32. Both are settled before the
  // decoder is created for that size.
  if (header.height < 0 || u64{header.width} * static_cast<u32>(header.height) > limits.max_pixels) {
    error = "intro video dimensions exceed bounds";
    return false;
  }
  std::vector<u8> trees;
  if (!reader_->read_huffman_trees(trees, error)) return failed(error, "Smacker trees: ");
  video_ = smacker::VideoDecoder::create(header, trees, error);
  if (!video_) return failed(error, "Smacker video: ");
  // The payloads are read through a stream of this class's own, apart from the reader that
  // supplied the header and the frame table.
  file_.open(path, std::ios::binary);
  if (!file_) {
    error = "cannot open intro movie: " + path.string();
    return false;
  }
  describe();
  return true;
}

void SmackerMovie::describe() {
  constexpr u32 interlaced_flag = 2, doubled_flag = 4;
  const smacker::Header& header = reader_->header;
  while (track_ < 6 && !smacker::audio_format(header.audio[track_]).rate) ++track_;
  sound_ = smacker::audio_format(header.audio[track_]);
  info = {header.width, static_cast<u32>(header.height), header.frames, header.frame_rate_hz()};
  // A track without an encoding leaves the movie silent: `has_audio` stays unset, so
  // sound_is_near() never asks to read ahead.
  if (sound_.encoding) {
    info.has_audio = true;
    info.audio_rate = sound_.rate;
    info.audio_channels = sound_.channels;
  }
  // Of the two bits, just one may be set to double the height. With 200 lines, flag 2 gives 400
  // and interlaced, flag 4 gives 400 and not interlaced, and both together match neither constant
  // and leave 200.
  const u32 height = header.flags & (interlaced_flag | doubled_flag);
  interlaced = height == interlaced_flag;
  shown_height = info.height * (interlaced || height == doubled_flag ? 2 : 1);
}

bool SmackerMovie::next(MovieFrame& frame, std::string& error) {
  frame.sound.clear();
  frame.chunks = 0;
  // At the end the sound is empty, and the picture is left as the caller passed it.
  frame.end = next_frame_ >= reader_->header.frames;
  if (frame.end) return true;
  smacker::Chunks chunks;
  // Sound comes first. Both calls fill `payload_`, and reading ahead leaves a later frame in it,
  // so the picture's own payload must be the last one read before decoding.
  if (!read_sound(frame, error) || !read_chunks(next_frame_, chunks, error)) return false;
  // The palette changes before paint() looks colours up in it. A frame without a palette chunk
  // goes on with the colours of the one before.
  if (!chunks.palette.empty() && !smacker::update_palette(chunks.palette, palette_, error))
    return failed(error, "intro frame: ");
  ++frame.chunks;
  if (!video_->decode(chunks.video, error)) return failed(error, "intro video: ");
  paint(frame.picture);
  // The border takes palette entry 0, as it is after this frame's change.
  std::copy_n(palette_.begin(), 3, frame.border.begin());
  // The time is worked out from `next_frame_`, so it must be taken before the step to the next
  // frame.
  frame.time_ns = frame_time();
  ++next_frame_;
  return true;
}

// Reads ahead. What is wrong there ends the movie when its picture's turn comes.
bool SmackerMovie::read_sound(MovieFrame& frame, std::string& error) {
  smacker::Chunks chunks;
  // Goes at least as far as the current picture's frame, then on while the decoded sound is less
  // than `sound_ahead_ns` ahead. One call may thus gather the sound of many frames, and later
  // calls of none.
  for (; next_sound_ <= next_frame_ || sound_is_near(); ++next_sound_) {
    if (!read_chunks(next_sound_, chunks, error) || !decode_sound(chunks, frame, error)) {
      // An error further ahead is dropped and the sound gathered so far is handed out. The cursor
      // stays on the bad frame, so it is tried again on later calls and fails for good once the
      // picture gets there.
      if (next_sound_ == next_frame_) return false;
      error.clear();
      return true;
    }
  }
  return true;
}

bool SmackerMovie::sound_is_near() const {
  // Samples become nanoseconds through rate times channels, since all channels are counted: 44,100
  // samples at 22,050 Hz stereo are 1,000,000,000 ns.
  return info.has_audio && next_sound_ < reader_->header.frames &&
         given_samples_ * 1'000'000'000 / (u64{info.audio_rate} * info.audio_channels) < frame_time() + sound_ahead_ns;
}

bool SmackerMovie::read_chunks(u32 number, smacker::Chunks& chunks, std::string& error) {
  if (!read_payload(number, error)) return false;
  return smacker::split_frame(payload_, reader_->frame(number).type, reader_->header, chunks, error) ||
         failed(error, "intro frame: ");
}

bool SmackerMovie::read_payload(u32 number, std::string& error) {
  const smacker::FrameEntry entry = reader_->frame(number);
  if (!entry.valid) {
    error = "intro frame index is outside the table";
    return false;
  }
  payload_.resize(entry.size);
  // A short read leaves the stream in a failed state, in which seeking and reading do nothing.
  // Reading ahead can run into that, and the frames before it must still be readable.
  file_.clear();
  file_.seekg(static_cast<std::streamoff>(entry.offset));
  if (file_.read(reinterpret_cast<char*>(payload_.data()), entry.size)) return true;
  error = "intro frame payload is truncated";
  return false;
}

// The other tracks are other languages.
bool SmackerMovie::decode_sound(const smacker::Chunks& chunks, MovieFrame& frame, std::string& error) {
  // Chunks of every track are counted, though a single track is decoded.
  for (const smacker::Bytes& chunk : chunks.audio) frame.chunks += !chunk.empty();
  if (chunks.audio[track_].empty() || !sound_.encoding) return true;
  if (!smacker::decode_audio(chunks.audio[track_], sound_, samples_, error)) return failed(error, "intro audio: ");
  // Appended, not assigned, because read_sound() may join the sound of several frames in one call.
  frame.sound.insert(frame.sound.end(), samples_.begin(), samples_.end());
  given_samples_ += samples_.size();
  return true;
}

void SmackerMovie::paint(std::vector<u8>& picture) const {
  picture.resize(video_->frame.size() * 3);
  u8* to = picture.data();
  for (const u8 pixel : video_->frame) {
    // The highest pixel value, 255, starts at byte 765 and ends at 767, the last of the 768, so no
    // index needs a check.
    const u8* colour = &palette_[pixel * 3u];
    to[0] = colour[0], to[1] = colour[1], to[2] = colour[2];
    to += 3;
  }
}

u64 SmackerMovie::frame_time() const {
  // A positive rate counts milliseconds, a negative one hundredths of a millisecond: 100 gives
  // 100,000,000 ns a frame, -6,667 gives 66,670,000. In 64 bits neither the negation nor the
  // factor 100 can overflow a 32-bit rate.
  const i64 rate = reader_->header.frame_rate;
  const u64 unit = 10'000, frame = static_cast<u64>(rate < 0 ? -rate : rate * 100) * unit;
  // Too large a product stays at the greatest value instead of wrapping to an early time. A rate
  // of 0 puts all frames at time 0.
  return frame && next_frame_ > UINT64_MAX / frame ? UINT64_MAX : next_frame_ * frame;
}

}  // namespace

std::unique_ptr<MovieSource> open_smacker_movie(const std::filesystem::path& path, const PlayerLimits& limits,
                                                std::string& error) {
  auto movie = std::make_unique<SmackerMovie>();
  if (!movie->open(path, limits, error)) return nullptr;
  return movie;
}

}  // namespace zq::media
