/*
 * Reads an MP4 file as a run of frames, each an RGB picture with its time and the sound that is
 * due by then. open checks the sizes, picks the tracks and gives the sound a second container, so
 * that the two tracks advance on their own. read_frame then takes one picture and pulls sound
 * until it is sound_ahead_ns ahead of it. Limits are tested on the way. Inside, a failure travels
 * as a constant text and null means success; the texts become strings at the outer calls.
 */
#include "media/ffmpeg/movie-reader.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "media/ffmpeg/decoding.h"
#include "media/movie-info.h"
#include "media/native-movie-decoder.h"

namespace zq::media {
namespace {

constexpr i64 ns_per_second = 1'000'000'000;

// One of the movie's tracks. Each is read through a file of its own, since some files hold seconds of pictures
// before their sound.
struct Track {
  const char* take();  // the next frame; answers the reason of a failure, or null

  const char* damaged = nullptr;  // the reason when a piece is damaged; without one it is left out
  Container container{};
  std::optional<TrackDecoder> decoder{};
  // Packets of this track; those of others that were passed over do not count.
  u64 chunks = 0;
  bool ended = false;
};

class MovieReader final : public NativeMovieDecoder {
 public:
  explicit MovieReader(const PlayerLimits& limits) : limits_(limits) {}

  const char* open(const std::filesystem::path& path);
  const MovieInfo& info() const override { return info_; }
  bool read_frame(NativeFrame& frame, std::string& error) override;

 private:
  // Each answers the reason of its failure, or null.
  const char* open_container(const std::filesystem::path& path, Container& container);
  const char* open_sound(const std::filesystem::path& path, int stream);
  const char* describe(const AVStream& video);
  const char* check_pictures(const AVFormatContext& file) const;
  const char* take_picture(NativeFrame& frame);
  const char* take_sound(NativeFrame& frame);
  const char* next_sound();
  void place_sound(std::vector<i16>& sound, i64 end);

  PlayerLimits limits_;
  MovieInfo info_;
  // sounds_ has no reason set, so a damaged piece of sound is skipped while a damaged picture
  // makes read_frame fail.
  Track pictures_{.damaged = "a picture is damaged"}, sounds_;
  PictureConverter picture_converter_;
  SoundConverter sound_converter_;
  u64 frames_read_ = 0;
  // Time of the first picture with a stamp, the zero for both tracks.
  std::optional<i64> first_time_;
  u64 last_time_ns_ = 0;
  // In samples of each channel, counted from the first picture:
  i64 given_ = 0;           // how far the sound was handed out
  i64 piece_begin_ = 0;     // where the piece at hand belongs
  std::vector<i16> piece_;  // not yet handed out
};

const char* Track::take() {
  // The decoder is asked first and fed when it has no frame to give, since a packet may yield
  // several frames or none. A failure without a reason set falls through to the next packet.
  while (!ended) {
    const TrackDecoder::Taken taken = decoder->take();
    if (taken == TrackDecoder::Taken::frame) return nullptr;
    if (taken == TrackDecoder::Taken::failed && damaged) return damaged;
    if (taken == TrackDecoder::Taken::end) {
      ended = true;
      break;
    }
    const Packet packet{av_packet_alloc()};
    bool more = true;
    do {
      av_packet_unref(packet.get());  // one of another track
      more = av_read_frame(container.get(), packet.get()) >= 0;
    } while (more && packet->stream_index != decoder->stream());
    chunks += more;
    const bool given = decoder->give(more ? packet.get() : nullptr);
    if (!given && damaged) return damaged;
    // At the end of the file null starts the drain, and the loop goes on until Taken::end. A
    // refused null means that the drain had begun before; without this a track that skips damage
    // could go round forever.
    ended = !more && !given;
  }
  return nullptr;
}

const char* MovieReader::open(const std::filesystem::path& path) {
  if (const char* error = open_container(path, pictures_.container)) return error;
  AVFormatContext* file = pictures_.container.get();
  // Checked on both sides of avformat_find_stream_info: it may decode pictures, so known sizes are
  // tested before it, and it may fill in sizes that were unknown.
  if (const char* error = check_pictures(*file)) return error;
  if (avformat_find_stream_info(file, nullptr) < 0) return "the file is damaged";
  if (const char* error = check_pictures(*file)) return error;
  const int video = av_find_best_stream(file, AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
  if (video < 0) return "the file has no picture that can be decoded";
  const int sound = av_find_best_stream(file, AVMEDIA_TYPE_AUDIO, -1, video, nullptr, 0);
  pictures_.decoder = TrackDecoder::open(*file->streams[video], limits_.max_pixels);
  if (!pictures_.decoder) return "the picture's encoding is not supported";
  if (const char* error = describe(*file->streams[video])) return error;
  return sound >= 0 ? open_sound(path, sound) : nullptr;
}

// A movie must not make the program open anything else: no other protocol, no file that it refers to.
const char* MovieReader::open_container(const std::filesystem::path& path, Container& container) {
  av_log_set_level(AV_LOG_QUIET);
  Options options{{"protocol_whitelist", "file"}, {"enable_drefs", "0"}};
  AVFormatContext* file = nullptr;
  // With the prefix a colon in the path cannot be taken for the end of a protocol's name.
  const std::string name = "file:" + path.string();
  if (avformat_open_input(&file, name.c_str(), av_find_input_format("mp4"), &options.dictionary))
    return "the file is no movie of a known kind, or it is damaged";
  container.reset(file);
  return nullptr;
}

const char* MovieReader::check_pictures(const AVFormatContext& file) const {
  const bool too_large = std::any_of(file.streams, file.streams + file.nb_streams, [&](const AVStream* stream) {
    const AVCodecParameters& track = *stream->codecpar;
    // Negative sizes count as 0 here; describe refuses them in the chosen track. In 32 bits 65,536
    // x 65,536 would wrap to 0 and pass.
    return track.codec_type == AVMEDIA_TYPE_VIDEO &&
           u64(std::max(0, track.width)) * u64(std::max(0, track.height)) > limits_.max_pixels;
  });
  return too_large ? "the picture is too large" : nullptr;
}

const char* MovieReader::describe(const AVStream& video) {
  const AVCodecParameters& picture = *video.codecpar;
  if (picture.width <= 0 || picture.height <= 0) return "the picture has no size";
  info_.width = static_cast<u32>(picture.width);
  info_.height = static_cast<u32>(picture.height);
  const AVRational rate = video.avg_frame_rate.num > 0 ? video.avg_frame_rate : video.r_frame_rate;
  info_.frame_rate = rate.num > 0 && rate.den > 0 ? av_q2d(rate) : 0;
  info_.frames = static_cast<u64>(std::max<i64>(0, video.nb_frames));
  const i64 duration = pictures_.container->duration;
  // Without a count in the file it is estimated from the duration in microseconds: 2,500,000 at 24
  // a second gives 60.5, cut to 60.
  if (!info_.frames && duration > 0)
    info_.frames = static_cast<u64>(static_cast<double>(duration) / AV_TIME_BASE * info_.frame_rate + 0.5);
  return nullptr;
}

// A movie whose sound cannot be decoded is silent.
const char* MovieReader::open_sound(const std::filesystem::path& path, int stream) {
  AVFormatContext& file = *pictures_.container;
  const AVCodecParameters& sound = *file.streams[stream]->codecpar;
  if (sound.sample_rate <= 0) return nullptr;
  // Made from the first container but fed from the second, so a stream number must mean the same
  // track in both. The comparison of counts below also keeps the loop within both arrays.
  sounds_.decoder = TrackDecoder::open(*file.streams[stream], limits_.max_pixels);
  if (!sounds_.decoder) return nullptr;
  if (const char* error = open_container(path, sounds_.container)) return error;
  if (sounds_.container->nb_streams != file.nb_streams) return "the file is damaged";
  for (int i = 0; i < static_cast<int>(file.nb_streams); ++i) {
    if (i != pictures_.decoder->stream()) file.streams[i]->discard = AVDISCARD_ALL;
    if (i != stream) sounds_.container->streams[i]->discard = AVDISCARD_ALL;
  }
  info_.has_audio = true;
  info_.audio_rate = static_cast<u32>(sound.sample_rate);
  // Six channels are mixed down to 2, and a count of 0 becomes 1.
  info_.audio_channels = static_cast<u32>(std::clamp(sound.ch_layout.nb_channels, 1, 2));
  sound_converter_ = SoundConverter{sound.sample_rate, static_cast<int>(info_.audio_channels)};
  return nullptr;
}

bool MovieReader::read_frame(NativeFrame& frame, std::string& error) {
  frame.sound.clear();
  const u64 chunks = pictures_.chunks + sounds_.chunks;
  // The picture goes first: its time, and whether it is the end, decide how much sound is due.
  const char* reason = take_picture(frame);
  if (!reason && sounds_.decoder) reason = take_sound(frame);
  frame.chunks = pictures_.chunks + sounds_.chunks - chunks;
  if (!reason && frame.chunks > limits_.max_chunks) reason = "intro chunk limit exceeded";
  if (reason) error = reason;
  return !reason;
}

const char* MovieReader::take_picture(NativeFrame& frame) {
  if (const char* error = pictures_.take()) return error;
  frame.end = pictures_.ended;
  frame.time_ns = last_time_ns_;
  if (frame.end) return nullptr;
  const AVFrame& picture = pictures_.decoder->frame();
  if (++frames_read_ > limits_.max_frames) return "intro decoded frame limit exceeded";
  if (static_cast<u32>(picture.width) != info_.width || static_cast<u32>(picture.height) != info_.height)
    return "the picture changes its size";
  if (!picture_converter_.convert(picture, frame.picture)) return "the picture cannot be converted";
  if (picture.best_effort_timestamp != AV_NOPTS_VALUE) {
    const i64 time = av_rescale_q(picture.best_effort_timestamp, pictures_.decoder->time_base(), {1, ns_per_second});
    if (!first_time_) first_time_ = time;
    // Time does not run back: stamps of 40, 80 and 60 ms give 0, 40 and 40. A picture without a
    // stamp repeats the last time.
    last_time_ns_ = std::max(last_time_ns_, static_cast<u64>(std::max<i64>(0, time - *first_time_)));
  }
  frame.time_ns = last_time_ns_;
  return nullptr;
}

const char* MovieReader::take_sound(NativeFrame& frame) {
  // Where the sound must reach, in samples: 500 ms at 48,000 a second are 24,000. At the end of
  // the pictures the rest of the track is due at once.
  const i64 end = frame.end
                      ? std::numeric_limits<i64>::max()
                      : av_rescale(static_cast<i64>(frame.time_ns + sound_ahead_ns), info_.audio_rate, ns_per_second);
  while (given_ < end && !(sounds_.ended && piece_.empty())) {
    if (piece_.empty()) {
      if (const char* error = next_sound()) return error;
    }
    // Silence is counted before place_sound allocates it, so a stamp far ahead meets the limit
    // first.
    const i64 silence = std::max<i64>(0, std::min(end, piece_begin_) - given_);
    const u64 samples = frame.sound.size() + piece_.size() + static_cast<u64>(silence) * info_.audio_channels;
    if (samples * sizeof(i16) > limits_.max_audio_bytes) return "decoded audio exceeds configured bound";
    place_sound(frame.sound, end);
  }
  return nullptr;
}

// Needs piece_ empty, for the converter appends to it. At the track's end it stays empty, which
// stops the loop in take_sound.
const char* MovieReader::next_sound() {
  sounds_.take();
  if (sounds_.ended) return nullptr;
  const AVFrame& sound = sounds_.decoder->frame();
  if (!sound_converter_.append(sound, piece_)) return "the sound cannot be converted";
  piece_begin_ = given_;
  if (sound.pts == AV_NOPTS_VALUE) return nullptr;
  const i64 time = av_rescale_q(sound.pts, sounds_.decoder->time_base(), {1, ns_per_second}) - first_time_.value_or(0);
  const i64 begin = av_rescale(time, info_.audio_rate, ns_per_second);
  const i64 rounding = info_.audio_rate / 100;  // time stamps may be coarse, and each correction is a click
  // At 48,000 a second rounding is 480 samples. With 1,000 given, a piece stamped 1,300 follows on
  // directly, and one stamped 1,600 goes to its place after 600 samples of silence.
  if (std::abs(begin - given_) > rounding) piece_begin_ = begin;
  return nullptr;
}

// Silence stands where the track has nothing, and what lies before its turn is dropped.
void MovieReader::place_sound(std::vector<i16>& sound, i64 end) {
  const i64 channels = info_.audio_channels, silence = std::min(end, piece_begin_) - given_;
  if (silence > 0) {
    sound.resize(sound.size() + static_cast<std::size_t>(silence * channels));
    given_ += silence;
  }
  // The piece starts beyond `end` and waits for a later call.
  if (given_ < piece_begin_) return;
  // With 1,000 given and a stereo piece due at 900, its first 200 values are dropped. The rest
  // goes out whole, even past `end`, and the next call then needs less.
  const i64 late = std::min((given_ - piece_begin_) * channels, static_cast<i64>(piece_.size()));
  sound.insert(sound.end(), piece_.begin() + late, piece_.end());
  given_ += (static_cast<i64>(piece_.size()) - late) / channels;
  piece_.clear();
}

}  // namespace
}  // namespace zq::media

// The entry point, under a plain C name. The caller owns the decoder it gets; on failure it gets
// null and the reason in `error`.
extern "C" __attribute__((visibility("default"))) zq::media::NativeMovieDecoder* zaqmire_open_movie(
    const std::filesystem::path& path, const zq::media::PlayerLimits& limits, std::string& error) {
  auto movie = std::make_unique<zq::media::MovieReader>(limits);
  const char* reason = movie->open(path);
  if (!reason) return movie.release();
  error = reason;
  return nullptr;
}
