/*
 * Recognises a music file by its first bytes and turns its samples into stereo at the mixer's
 * rate. Opening hands the file to the source for its format and sets the resampler to the rate
 * that this source found. Each decoding call then pulls one block from the source, mixes it down
 * unless it has two channels already, and passes it through the resampler into the caller's
 * output. At the end of the source the resampler is emptied once, and a flag keeps later calls
 * from doing so again until the decoder is closed or opened anew.
 */
#include "audio/music/files/music-decoder.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <string_view>

#include "audio/music/files/music-source.h"
#include "audio/output/sample-conversion.h"
#include "platform/storage/files.h"

namespace zq::audio {
namespace {

constexpr u32 block_frames = 4'096;

enum Speaker : u8 {
  front_left,
  front_right,
  front_centre,
  low_frequency,
  back_left,
  back_right,
  back_centre,
  side_left,
  side_right,
  speaker_count
};

constexpr f32 half_power = 0.70710677f;
// Rows follow the order of Speaker. A centre sample goes to both sides at 0.707, which keeps its
// power, as 0.5 + 0.5 = 1; a mono file is mixed this way too. The low-frequency channel is left
// out.
constexpr struct {
  f32 left, right;
} speaker_gains[speaker_count] = {{1, 0},     {0, 1},          {half_power, half_power},
                                  {0, 0},     {half_power, 0}, {0, half_power},
                                  {0.5, 0.5}, {half_power, 0}, {0, half_power}};

using Layout = std::array<Speaker, 8>;
// By the number of channels.
constexpr Layout wave_layouts[9] = {
    {},
    {front_centre},
    {front_left, front_right},
    {front_left, front_right, low_frequency},
    {front_left, front_right, front_centre, back_centre},
    {front_left, front_right, front_centre, back_left, back_right},
    {front_left, front_right, front_centre, low_frequency, back_left, back_right},
    {front_left, front_right, front_centre, low_frequency, back_centre, side_left, side_right},
    {front_left, front_right, front_centre, low_frequency, back_left, back_right, side_left, side_right}};
// The same speakers as Vorbis orders them, with the centre between left and right and the low
// frequencies last. The empty row 0 only makes the channel count the index.
constexpr Layout vorbis_layouts[9] = {
    {},
    {front_centre},
    {front_left, front_right},
    {front_left, front_centre, front_right},
    {front_left, front_right, back_left, back_right},
    {front_left, front_centre, front_right, back_left, back_right},
    {front_left, front_centre, front_right, back_left, back_right, low_frequency},
    {front_left, front_centre, front_right, side_left, side_right, back_centre, low_frequency},
    {front_left, front_centre, front_right, side_left, side_right, back_left, back_right, low_frequency}};

// Sums are formed in the order of the speakers, so that a file sounds the same in either order of channels.
void mix_to_stereo(const MusicSource& source, const std::vector<f32>& frames, std::vector<f32>& stereo) {
  // The index has to be 1 to 8, which `in_range` establishes when a source is opened.
  const Layout& layout = (source.vorbis_order ? vorbis_layouts : wave_layouts)[source.channels];
  std::array<u32, 8> order{0, 1, 2, 3, 4, 5, 6, 7};
  // With five Vorbis channels the layout is left, centre, right, back left, back right, so `order`
  // becomes 0, 2, 1, 3, 4. That adds them just as a WAVE file's 0, 1, 2, 3, 4 would, and
  // floating-point sums depend on that order.
  std::stable_sort(order.begin(), order.begin() + source.channels, [&](u32 a, u32 b) { return layout[a] < layout[b]; });
  for (std::size_t frame = 0; frame < frames.size(); frame += source.channels) {
    f32 left = 0, right = 0;
    for (u32 i = 0; i < source.channels; ++i) {
      const auto& gain = speaker_gains[layout[order[i]]];
      const f32 sample = frames[frame + order[i]];
      // Skipping a gain of 0 also keeps an infinite or NaN sample out of that side, as 0 times
      // either is NaN.
      if (gain.left != 0) left += gain.left * sample;
      if (gain.right != 0) right += gain.right * sample;
    }
    stereo.push_back(left);
    stereo.push_back(right);
  }
}

// An Ogg file is Vorbis when its first page, which tells its number of segments, begins with that codec's mark.
bool holds_vorbis(std::string_view head) {
  constexpr std::size_t segment_count = 26;
  if (head.size() <= segment_count + 1) return false;
  const auto segments = static_cast<u8>(head[segment_count]);
  // The segment table has one byte for each segment, and the packet follows it: with one segment
  // the mark stands at bytes 28 to 34, within the 36 that `open` reads. The limit is needed
  // because substr throws when it starts behind the end.
  return head.substr(std::min<std::size_t>(segment_count + 1 + segments, head.size())).starts_with("\1vorbis");
}

// MP3 comes last because it has no single mark at its start: whatever is not recognised, even an
// empty file, is left for its decoder to refuse. Ogg without the Vorbis mark is tried as FLAC.
std::unique_ptr<MusicSource> open_source(MusicFile file, std::string_view head, std::string& reason) {
  if (head.size() >= 12 && head.starts_with("RIFF") && head.substr(8, 4) == "WAVE") {
    return open_wave_source(std::move(file), reason);
  }
  if (head.starts_with("fLaC")) return open_flac_source(std::move(file), false, reason);
  if (head.size() >= 28 && head.starts_with("OggS")) {
    return holds_vorbis(head) ? open_vorbis_source(std::move(file), reason)
                              : open_flac_source(std::move(file), true, reason);
  }
  return open_mp3_source(std::move(file), reason);
}

}  // namespace

// Defined here, where MusicSource is complete, because the unique_ptr to it cannot delete a type
// that is only declared.
MusicDecoder::MusicDecoder() = default;
MusicDecoder::~MusicDecoder() = default;

bool MusicDecoder::open(const std::filesystem::path& path, std::string& error) {
  // Closing first means that a failed opening leaves no earlier music behind.
  close();
  MusicFile file{platform::open_file(path, "rb")};
  if (!file) {
    error = "cannot open " + path.string();
    return false;
  }
  char bytes[36];
  const std::string_view head{bytes, std::fread(bytes, 1, sizeof bytes, file.get())};
  // The sources expect the file at its start, so the bytes read for recognition are given back.
  if (std::fseek(file.get(), 0, SEEK_SET) != 0) {
    error = "cannot read " + path.string();
    return false;
  }
  std::string reason;
  source_ = open_source(std::move(file), head, reason);
  if (!source_) {
    error = reason + ": " + path.string();
    return false;
  }
  if (!resampler_.configure(source_->rate, mixer_rate, 2)) {
    error = "cannot convert the sample rate of " + path.string();
    close();
    return false;
  }
  return true;
}

bool MusicDecoder::decode(std::vector<f32>& output) {
  if (!source_ || ended_) return false;
  const u32 channels = source_->channels;
  // The source needs room for a whole block; afterwards the list is cut to what came, since the
  // resampler takes all of it.
  frames_.resize(std::size_t{block_frames} * channels);
  const u32 count = source_->read(frames_.data(), block_frames);
  if (count == 0) {
    // The resampler may still hold sound, so `output` can grow although the answer is false.
    resampler_.finish(output);
    ended_ = true;
    return false;
  }
  frames_.resize(std::size_t{count} * channels);
  if (channels == 2) {
    resampler_.process(frames_, output);
    return true;
  }
  stereo_.clear();
  mix_to_stereo(*source_, frames_, stereo_);
  resampler_.process(stereo_, output);
  return true;
}

void MusicDecoder::close() {
  source_.reset();
  resampler_.reset();
  ended_ = false;
}

MusicCodec MusicDecoder::codec() const { return source_ ? source_->codec : MusicCodec::none; }
// Not called by the engine.
u32 MusicDecoder::source_rate() const { return source_ ? source_->rate : 0; }
// Not called by the engine.
u32 MusicDecoder::source_channels() const { return source_ ? source_->channels : 0; }

}  // namespace zq::audio
