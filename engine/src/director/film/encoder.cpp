/*
 * Builds ffmpeg command lines and runs them as child processes. Raw frames go through an
 * EncoderPipe into a silent video; the mux and stitch commands then copy that picture, or a list
 * of such files, and add the sound. The argument builders only make lists of words, and nothing
 * runs until run_encoder or an EncoderPipe gets one.
 */
#include "director/film/encoder.h"

#include <algorithm>
#include <numeric>
#include <stdexcept>

#include "base/text-paths.h"
#include "director/film/frame-clock.h"
#include "platform/environment.h"

namespace zq::app {
namespace {

using media::director::Rational;
using Path = std::filesystem::path;
using platform::ChildProcess;

constexpr const char* program = "ffmpeg";
// The scale step converts the RGB input to BT.709 in the limited range; setparams converts nothing
// and only labels the frames to match.
constexpr const char* colour_filter =
    "scale=out_color_matrix=bt709:out_range=tv,format=yuv420p,"
    "setparams=color_primaries=bt709:color_trc=bt709:colorspace=bt709:range=tv";

std::string path_text(const Path& path) { return base::path_to_utf8(absolute(path)); }

// All callers say "-xerror", so that it also fails when only the end of its file cannot be written.
EncoderArguments command(std::initializer_list<EncoderArguments> groups) {
  EncoderArguments words{program, "-hide_banner", "-loglevel", "error"};
  for (const EncoderArguments& group : groups) words.insert(words.end(), group.begin(), group.end());
  return words;
}

// The picture stays as it is.
EncoderArguments with_sound(const Path& audio, const Path& output) {
  // Input 0 must be the picture and input 1 the sound, so callers put exactly one "-i" before
  // these words. The "-i" here then becomes the second.
  return {"-i",  path_text(audio), "-map", "0:v:0", "-map",  "1:a:0",     "-c:v",       "copy",           "-c:a",
          "aac", "-b:a",           "384k", "-ar",   "48000", "-movflags", "+faststart", path_text(output)};
}

// 30.00 arrives as 3000/100 and becomes "30/1"; 29.97 becomes "2997/100", with nothing lost to
// rounding.
std::string fraction_text(Rational rate) {
  const i64 common = std::gcd(rate.num, rate.den);
  return std::to_string(rate.num / common) + "/" + std::to_string(rate.den / common);
}

// 30/1 gives 15 and 2997/100 gives 14. Rates below 2 would give 0, so 1 is the least.
i64 half_second_frames(Rational rate) { return std::max<i64>(rate.num / (2 * rate.den), 1); }

// An empty list is a mistake in the calling code, hence logic_error; a program that does not start
// is a runtime_error.
void start_encoder(ChildProcess& process, const EncoderArguments& arguments, ChildProcess::Input input) {
  if (arguments.empty()) throw std::logic_error("the encoder runs with its program's name");
  if (std::string error; !process.start(arguments, input, error)) {
    throw std::runtime_error("cannot start " + arguments.front() +
                             ", which rendering needs on PATH (ZQ_DIRECTOR_ENCODER=none renders without it): " + error);
  }
}

void await_encoder(ChildProcess& process, const std::string& name) {
  if (const i32 status = process.finish())
    throw std::runtime_error(name + " failed (exit status " + std::to_string(status) + "); its messages are above");
}

}  // namespace

// Unset and empty count the same: the encoder stays on and the preset stays "medium". Any other
// encoder value but "none" throws, so that a typing error does not go unnoticed.
EncoderSettings encoder_settings_from_environment() {
  EncoderSettings settings;
  const std::string encoder = platform::environment_value("ZQ_DIRECTOR_ENCODER").value_or("");
  if (!encoder.empty() && encoder != "none")
    throw std::runtime_error("ZQ_DIRECTOR_ENCODER is none or unset, not " + encoder);
  settings.enabled = encoder.empty();

  const std::string preset = platform::environment_value("ZQ_DIRECTOR_PRESET").value_or("");
  // Checks only that the letters are lower-case a to z; whether libx264 knows the preset shows
  // when ffmpeg runs.
  if (!std::ranges::all_of(preset, [](char c) { return c >= 'a' && c <= 'z'; }))
    throw std::runtime_error("ZQ_DIRECTOR_PRESET names a libx264 preset, such as veryfast, not " + preset);
  if (!preset.empty()) settings.preset = preset;
  return settings;
}

EncoderArguments encoder_probe_arguments() { return command({{"-version"}}); }

// Raw video has no frame marks, so ffmpeg cuts its input by size alone: each frame must be width *
// height * 3 bytes, or 6,220,800 for 1920 by 1080. With yuv420p, libx264 also needs an even width
// and height. Closed groups of half a second keep frames from referring across a group's edge.
EncoderArguments chunk_encoder_arguments(const Path& output, u32 width, u32 height,
                                         formats::zqscript::Decimal framerate, const std::string& preset) {
  const Rational rate = media::director::rational_of(framerate);
  return command({
      {"-y", "-xerror", "-f", "rawvideo", "-pix_fmt", "rgb24", "-video_size",
       std::to_string(width) + "x" + std::to_string(height)},
      {"-framerate", fraction_text(rate), "-thread_queue_size", "32", "-i", "-", "-vf", colour_filter},
      {"-c:v", "libx264", "-preset", preset, "-profile:v", "high", "-crf", "18", "-pix_fmt", "yuv420p"},
      {"-colorspace", "bt709", "-color_primaries", "bt709", "-color_trc", "bt709"},
      {"-g", std::to_string(half_second_frames(rate)), "-flags", "+cgop", "-movflags", "+faststart", path_text(output)},
  });
}

EncoderArguments chunk_mux_arguments(const Path& video, const Path& audio, const Path& output) {
  return command({{"-y", "-xerror", "-i", path_text(video)}, with_sound(audio, output)});
}

// "-safe 0" is needed because the list holds absolute paths, which the concat reader otherwise
// refuses.
EncoderArguments stitch_arguments(const Path& concat_list, const Path& audio, const Path& output) {
  return command(
      {{"-y", "-xerror", "-f", "concat", "-safe", "0", "-i", path_text(concat_list)}, with_sound(audio, output)});
}

std::string concat_list_text(std::span<const Path> files) {
  std::string text;
  for (const Path& file : files) {
    text += "file 'file:";
    // Nothing can be escaped inside single quotes, so a quote closes them, stands escaped and
    // opens them again: it's becomes it'\''s.
    for (const char c : path_text(file)) text += c == '\'' ? "'\\''" : std::string{c};
    text += "'\n";
  }
  return text;
}

void run_encoder(const EncoderArguments& arguments) {
  ChildProcess process;
  start_encoder(process, arguments, ChildProcess::Input::none);
  await_encoder(process, arguments.front());
}

EncoderPipe::EncoderPipe(const EncoderArguments& arguments) {
  start_encoder(process_, arguments, ChildProcess::Input::written);
}

void EncoderPipe::write(std::span<const u8> bytes) {
  // Writing after finish() is a mistake in the calling code, unlike an encoder that stops by
  // itself.
  if (!process_.running()) throw std::logic_error("the encoder's frames have ended");
  if (std::string error; !process_.write(bytes, error))
    throw std::runtime_error(std::string{program} + " stopped taking frames: " + error);
}

// Frames can still fail to encode after the last write, so only this call tells whether the video
// was made.
void EncoderPipe::finish() { await_encoder(process_, program); }

}  // namespace zq::app
