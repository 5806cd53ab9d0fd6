#include "media/ffmpeg/movie-reader.h"

#include <algorithm>
#include <deque>
#include <optional>

#include "media/ffmpeg/decoding.h"
#include "media/movie-info.h"
#include "media/native-movie-decoder.h"

namespace zq::media {
namespace {

constexpr std::size_t most_waiting = 512;  // pictures that lie before the sound of an earlier one

class MovieReader final : public NativeMovieDecoder {
 public:
  explicit MovieReader(const PlayerLimits& limits) : limits_(limits) {}

  const char* open(const std::filesystem::path& path);
  const MovieInfo& info() const override { return info_; }
  bool read_frame(NativeFrame& frame, std::string& error) override;

 private:
  const char* open_container(const std::filesystem::path& path);
  const char* describe(const AVStream& video, const AVStream* sound);

  // Each answers the reason of its failure, or null.
  const char* next_picture(NativeFrame& frame);
  const char* read_chunk(NativeFrame& frame);
  const char* take_sound(NativeFrame& frame);
  const char* take_picture(NativeFrame& frame);
  const char* take_late_sound(NativeFrame& frame);

  PlayerLimits limits_;
  MovieInfo info_;
  Container container_;
  std::optional<TrackDecoder> video_, sound_;
  PictureConverter pictures_;
  SoundConverter sounds_;
  bool file_ended_ = false;
  u64 frames_read_ = 0;
  std::optional<i64> first_time_;
  u64 last_time_ns_ = 0;
  std::deque<Packet> waiting_;  // pictures that were met before their turn; null behind the last one
  u64 heard_ = 0;               // samples of each channel so far
};

const char* MovieReader::open(const std::filesystem::path& path) {
  if (const char* error = open_container(path)) return error;
  AVFormatContext* file = container_.get();
  const int video = av_find_best_stream(file, AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
  if (video < 0) return "the file has no picture that can be decoded";
  const int sound = av_find_best_stream(file, AVMEDIA_TYPE_AUDIO, -1, video, nullptr, 0);
  video_ = TrackDecoder::open(*file->streams[video], limits_.max_pixels);
  if (!video_) return "the picture's encoding is not supported";
  if (sound >= 0) sound_ = TrackDecoder::open(*file->streams[sound], limits_.max_pixels);
  return describe(*file->streams[video], sound_ ? file->streams[sound] : nullptr);
}

// A movie must not make the program open anything else: no other protocol, no file that it refers to.
const char* MovieReader::open_container(const std::filesystem::path& path) {
  av_log_set_level(AV_LOG_QUIET);
  Options options{{"protocol_whitelist", "file"}, {"enable_drefs", "0"}};
  AVFormatContext* file = nullptr;
  const std::string name = "file:" + path.string();
  if (avformat_open_input(&file, name.c_str(), av_find_input_format("mp4"), &options.dictionary))
    return "the file is no movie of a known kind, or it is damaged";
  container_.reset(file);
  const auto too_large = [&] {
    return std::any_of(file->streams, file->streams + file->nb_streams, [&](const AVStream* stream) {
      const AVCodecParameters& track = *stream->codecpar;
      return track.codec_type == AVMEDIA_TYPE_VIDEO &&
             u64(std::max(0, track.width)) * u64(std::max(0, track.height)) > limits_.max_pixels;
    });
  };
  if (too_large()) return "the picture is too large";
  if (avformat_find_stream_info(file, nullptr) < 0) return "the file is damaged";
  return too_large() ? "the picture is too large" : nullptr;
}

const char* MovieReader::describe(const AVStream& video, const AVStream* sound) {
  const AVCodecParameters& picture = *video.codecpar;
  if (picture.width <= 0 || picture.height <= 0) return "the picture has no size";
  info_.width = static_cast<u32>(picture.width);
  info_.height = static_cast<u32>(picture.height);
  const AVRational rate = video.avg_frame_rate.num > 0 ? video.avg_frame_rate : video.r_frame_rate;
  info_.frame_rate = rate.num > 0 && rate.den > 0 ? av_q2d(rate) : 0;
  info_.frames = static_cast<u64>(std::max<i64>(0, video.nb_frames));
  if (!info_.frames && container_->duration > 0)
    info_.frames = static_cast<u64>(static_cast<double>(container_->duration) / AV_TIME_BASE * info_.frame_rate + 0.5);
  if (!sound || sound->codecpar->sample_rate <= 0) {
    sound_.reset();
    return nullptr;
  }
  info_.has_audio = true;
  info_.audio_rate = static_cast<u32>(sound->codecpar->sample_rate);
  info_.audio_channels = static_cast<u32>(std::clamp(sound->codecpar->ch_layout.nb_channels, 1, 2));
  sounds_ = SoundConverter{sound->codecpar->sample_rate, static_cast<int>(info_.audio_channels)};
  return nullptr;
}

bool MovieReader::read_frame(NativeFrame& frame, std::string& error) {
  frame.sound.clear();
  frame.chunks = 0;
  frame.end = false;
  if (const char* reason = next_picture(frame)) {
    error = reason;
    return false;
  }
  return true;
}

// The sound that is met on the way to a picture belongs to it, and that up to its end.
const char* MovieReader::next_picture(NativeFrame& frame) {
  while (true) {
    switch (video_->take()) {
      case TrackDecoder::Taken::frame:
        if (const char* error = take_picture(frame)) return error;
        return take_late_sound(frame);
      case TrackDecoder::Taken::end:
        frame.end = true;
        frame.time_ns = last_time_ns_;
        return nullptr;
      case TrackDecoder::Taken::failed:
        return "a picture is damaged";
      case TrackDecoder::Taken::hungry:
        if (waiting_.empty()) {
          if (const char* error = read_chunk(frame)) return error;
        } else {
          const Packet next = std::move(waiting_.front());
          waiting_.pop_front();
          if (!video_->give(next.get())) return "a picture is damaged";
        }
    }
  }
}

// Some files hold a second of pictures before a second of sound.
const char* MovieReader::take_late_sound(NativeFrame& frame) {
  if (!sound_ || info_.frame_rate <= 0) return nullptr;
  const double end = static_cast<double>(frame.time_ns) / 1e9 + 1 / info_.frame_rate;
  while (!file_ended_ && waiting_.size() < most_waiting && static_cast<double>(heard_) / info_.audio_rate < end) {
    if (const char* error = read_chunk(frame)) return error;
  }
  return nullptr;
}

const char* MovieReader::read_chunk(NativeFrame& frame) {
  if (file_ended_) return "a picture is damaged";
  Packet packet{av_packet_alloc()};
  if (av_read_frame(container_.get(), packet.get()) < 0) {
    file_ended_ = true;
    waiting_.emplace_back();
    if (sound_) sound_->give(nullptr);
    return sound_ ? take_sound(frame) : nullptr;
  }
  if (++frame.chunks > limits_.max_chunks) return "intro chunk limit exceeded";
  if (packet->stream_index == video_->stream()) {
    waiting_.push_back(std::move(packet));
    return nullptr;
  }
  // A damaged piece of sound is left out.
  if (sound_ && packet->stream_index == sound_->stream() && sound_->give(packet.get())) return take_sound(frame);
  return nullptr;
}

const char* MovieReader::take_sound(NativeFrame& frame) {
  while (sound_->take() == TrackDecoder::Taken::frame) {
    const std::size_t before = frame.sound.size();
    if (!sounds_.append(sound_->frame(), frame.sound)) return "the sound cannot be converted";
    heard_ += (frame.sound.size() - before) / info_.audio_channels;
    if (frame.sound.size() * sizeof(i16) > limits_.max_audio_bytes) return "decoded audio exceeds configured bound";
  }
  return nullptr;
}

const char* MovieReader::take_picture(NativeFrame& frame) {
  const AVFrame& picture = video_->frame();
  if (++frames_read_ > limits_.max_frames) return "intro decoded frame limit exceeded";
  if (static_cast<u32>(picture.width) != info_.width || static_cast<u32>(picture.height) != info_.height)
    return "the picture changes its size";
  if (!pictures_.convert(picture, frame.picture)) return "the picture cannot be converted";
  if (picture.best_effort_timestamp != AV_NOPTS_VALUE) {
    if (!first_time_) first_time_ = picture.best_effort_timestamp;
    const i64 time =
        av_rescale_q(picture.best_effort_timestamp - *first_time_, video_->time_base(), {1, 1'000'000'000});
    last_time_ns_ = std::max(last_time_ns_, static_cast<u64>(std::max<i64>(0, time)));
  }
  frame.time_ns = last_time_ns_;
  return nullptr;
}

}  // namespace
}  // namespace zq::media

extern "C" __attribute__((visibility("default"))) zq::media::NativeMovieDecoder* zaqmire_open_movie(
    const std::filesystem::path& path, const zq::media::PlayerLimits& limits, std::string& error) {
  auto movie = std::make_unique<zq::media::MovieReader>(limits);
  const char* reason = movie->open(path);
  if (!reason) return movie.release();
  error = reason;
  return nullptr;
}
