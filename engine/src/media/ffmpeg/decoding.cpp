/*
 * Drives FFmpeg's decoder, scaler and resampler. Packets go in through give and frames come out
 * through take until it answers hungry; a null packet starts the drain that leads to Taken::end.
 * Frames are then converted: pictures to RGB rows without gaps, sound to interleaved 16-bit
 * samples added to what the caller has. Both converters keep their FFmpeg context from call to
 * call and replace it when the input changes.
 */
#include "media/ffmpeg/decoding.h"

#include <cstring>

namespace zq::media {

std::optional<TrackDecoder> TrackDecoder::open(const AVStream& track, u64 max_pixels) {
  const AVCodec* kind = avcodec_find_decoder(track.codecpar->codec_id);
  TrackDecoder decoder;
  decoder.codec_.reset(kind ? avcodec_alloc_context3(kind) : nullptr);
  AVCodecContext* codec = decoder.codec_.get();
  if (!codec || avcodec_parameters_to_context(codec, track.codecpar) < 0) return {};
  // Sizes in the stream itself may differ from those in the container, so the decoder is given the
  // limit too.
  codec->max_pixels = static_cast<i64>(max_pixels);
  codec->pkt_timebase = track.time_base;
  codec->thread_count = 0;  // as many as the machine has processors
  if (avcodec_open2(codec, kind, nullptr) < 0) return {};
  decoder.frame_.reset(av_frame_alloc());
  decoder.stream_ = track.index;
  decoder.time_base_ = track.time_base;
  return decoder;
}

bool TrackDecoder::give(const AVPacket* packet) { return avcodec_send_packet(codec_.get(), packet) >= 0; }

TrackDecoder::Taken TrackDecoder::take() {
  const int result = avcodec_receive_frame(codec_.get(), frame_.get());
  return result >= 0                 ? Taken::frame
         : result == AVERROR(EAGAIN) ? Taken::hungry
         : result == AVERROR_EOF     ? Taken::end
                                     : Taken::failed;
}

bool PictureConverter::convert(const AVFrame& from, std::vector<u8>& rgb) {
  const auto format = static_cast<AVPixelFormat>(from.format);
  // sws_getCachedContext answers the old context, or frees it and makes another, so the pointer
  // must give up ownership first. Otherwise reset would free a context that is in use or already
  // gone.
  scaler_.reset(sws_getCachedContext(scaler_.release(), from.width, from.height, format, from.width, from.height,
                                     AV_PIX_FMT_RGB24, SWS_BILINEAR | SWS_ACCURATE_RND | SWS_FULL_CHR_H_INT, nullptr,
                                     nullptr, nullptr));
  if (!scaler_) return false;
  // Movies that don't tell their colours have those of television: high definition has its own.
  const int told = from.colorspace;
  const int colours = told != AVCOL_SPC_UNSPECIFIED ? told : from.height > 576 ? SWS_CS_ITU709 : SWS_CS_ITU601;
  constexpr int one = 1 << 16;
  // The source range is as told and the output has the full 0 to 255. Brightness is unchanged, and
  // contrast and saturation are 1 in 16.16 fixed point.
  sws_setColorspaceDetails(scaler_.get(), sws_getCoefficients(colours), from.color_range == AVCOL_RANGE_JPEG,
                           sws_getCoefficients(SWS_CS_DEFAULT), 1, 0, one, one);
  constexpr int aligned = 64;  // the converter writes whole vectors
  // 100 pixels are 300 bytes, and (300 + 63) / 64 * 64 gives a pitch of 320.
  const int row_bytes = from.width * 3, pitch = (row_bytes + aligned - 1) / aligned * aligned;
  rows_.resize(static_cast<std::size_t>(pitch) * from.height + aligned);
  // The spare 64 bytes leave room to shift the start: an address of 16 modulo 64 moves up by 48,
  // an aligned one by 0. Worked out anew for each frame, as resize may move the buffer.
  u8* const to = rows_.data() + (aligned - reinterpret_cast<std::uintptr_t>(rows_.data()) % aligned) % aligned;
  if (sws_scale(scaler_.get(), from.data, from.linesize, 0, from.height, &to, &pitch) != from.height) return false;
  rgb.resize(static_cast<std::size_t>(row_bytes) * from.height);
  for (int y = 0; y < from.height; ++y)
    std::memcpy(&rgb[static_cast<std::size_t>(row_bytes) * y], to + static_cast<std::size_t>(pitch) * y, row_bytes);
  return true;
}

bool SoundConverter::prepare(const AVFrame& from) {
  if (resampler_ && from.format == from_format_ && from.sample_rate == from_rate_ &&
      from.ch_layout.nb_channels == from_channels_)
    return true;
  AVChannelLayout to, layout = from.ch_layout;  // which this version of FFmpeg does not promise to leave alone
  av_channel_layout_default(&to, channels_);
  SwrContext* made = nullptr;
  const int failed = swr_alloc_set_opts2(&made, &to, AV_SAMPLE_FMT_S16, rate_, &layout,
                                         static_cast<AVSampleFormat>(from.format), from.sample_rate, 0, nullptr);
  resampler_.reset(made);
  from_format_ = from.format;
  from_rate_ = from.sample_rate;
  from_channels_ = from.ch_layout.nb_channels;
  return !failed && swr_init(made) >= 0;
}

bool SoundConverter::append(const AVFrame& from, std::vector<i16>& samples) {
  if (!prepare(from)) return false;
  // An upper bound in samples per channel. The vector grows by it and is cut back to what was
  // made: with 2 channels, room for 1,040 and 1,024 made, 2,048 values stay. A failed conversion
  // brings back the old length.
  const int room = swr_get_out_samples(resampler_.get(), from.nb_samples);
  if (room < 0) return false;
  const std::size_t begin = samples.size();
  samples.resize(begin + static_cast<std::size_t>(room) * channels_);
  u8* to = reinterpret_cast<u8*>(samples.data() + begin);
  const int made =
      swr_convert(resampler_.get(), &to, room, const_cast<const u8**>(from.extended_data), from.nb_samples);
  samples.resize(begin + static_cast<std::size_t>(std::max(0, made)) * channels_);
  return made >= 0;
}

}  // namespace zq::media
