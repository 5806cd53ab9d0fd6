// Decoding: FFmpeg's objects with owners, and its pictures and sound in the form that the game plays.
#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "base/numbers.h"

namespace zq::media {

// Calls FFmpeg's own functions of the form `free(T**)`.
template <auto free>
struct Freed {
  template <class T>
  void operator()(T* object) const {
    // This sets the pointer to null too, but just the copy here; the unique_ptr has let go of its
    // own.
    free(&object);
  }
};
// sws_freeContext takes the pointer itself, so Freed does not fit.
struct FreedContext {
  void operator()(SwsContext* context) const { sws_freeContext(context); }
};

using Container = std::unique_ptr<AVFormatContext, Freed<avformat_close_input>>;
using Packet = std::unique_ptr<AVPacket, Freed<av_packet_free>>;
using Frame = std::unique_ptr<AVFrame, Freed<av_frame_free>>;

// Owns a dictionary of options. avformat_open_input swaps it for one with the options it did not
// use, and the destructor frees whichever is there.
struct Options {
  Options(std::initializer_list<std::pair<const char*, const char*>> values) {
    for (const auto& [name, value] : values) av_dict_set(&dictionary, name, value, 0);
  }
  ~Options() { av_dict_free(&dictionary); }
  // A copy would free the same dictionary twice.
  Options(const Options&) = delete;
  Options& operator=(const Options&) = delete;
  AVDictionary* dictionary = nullptr;
};

// Turns the packets of one track into frames.
class TrackDecoder {
 public:
  // hungry asks for another packet; end comes after the null packet, once the held frames are out.
  enum class Taken { frame, hungry, end, failed };

  static std::optional<TrackDecoder> open(const AVStream& track, u64 max_pixels);
  bool give(const AVPacket* packet);  // null: there are no more
  Taken take();
  // Holds until the next take, which reuses the frame.
  const AVFrame& frame() const { return *frame_; }
  int stream() const { return stream_; }
  AVRational time_base() const { return time_base_; }

 private:
  std::unique_ptr<AVCodecContext, Freed<avcodec_free_context>> codec_;
  Frame frame_;
  int stream_ = 0;
  AVRational time_base_{};
};

class PictureConverter {
 public:
  bool convert(const AVFrame& from, std::vector<u8>& rgb);

 private:
  std::unique_ptr<SwsContext, FreedContext> scaler_;
  // Padded rows, kept so that a frame of the same size needs no new memory.
  std::vector<u8> rows_;
};

class SoundConverter {
 public:
  SoundConverter() = default;
  SoundConverter(int rate, int channels) : rate_(rate), channels_(channels) {}
  bool append(const AVFrame& from, std::vector<i16>& samples);

 private:
  bool prepare(const AVFrame& from);

  int rate_ = 0, channels_ = 0;
  std::unique_ptr<SwrContext, Freed<swr_free>> resampler_;
  // The input that the resampler was made for; prepare makes another when a frame differs.
  int from_format_ = -1, from_rate_ = 0, from_channels_ = 0;
};

}  // namespace zq::media
