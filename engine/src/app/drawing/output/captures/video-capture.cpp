/*
 * Films the window through two paths that meet at the end. Frames are read from the renderer and
 * piped to a child encoder, while SDL's disk driver writes the mix to a file. The sound is the
 * clock: keep_time, on the sound's thread, counts samples in samples_, and add_frame writes as
 * many frames as that count calls for. In return far_behind_ lets the frames hold the sound back.
 * prepare_capture_audio has to run before SDL's audio starts, then the capture is started, fed and
 * finished, and finish joins both files.
 */
#include "app/drawing/output/captures/video-capture.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <memory>
#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/files/user-folder/player-folder.h"
#include "audio/output/output-choice.h"
#include "audio/output/sound-output.h"
#include "base/measures.h"
#include "base/threads.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

// One frame lasts 48,000 / 30 = 1600 samples.
constexpr u64 rate = 30, sample_rate = 48'000;
constexpr int channels = 2;
constexpr const char* encoder = "ffmpeg";

[[noreturn]] void fail(const std::string& reason) { throw std::runtime_error("video capture: " + reason); }
[[noreturn]] void fail_with_sdl(const std::string& what) { fail(what + ": " + SDL_GetError()); }

std::string size_text(i32 width, i32 height) { return std::to_string(width) + "x" + std::to_string(height); }

// For film.mp4 and the ending .capture-mix.f32 this gives film.capture-mix.f32 in the same folder.
// The path is taken by value because replace_extension changes it.
fs::path beside(fs::path output, const char* ending) { return output.replace_extension() += ending; }

void start_encoder(platform::ChildProcess& process, const std::vector<std::string>& words,
                   platform::ChildProcess::Input input) {
  std::string error;
  if (!process.start(words, input, error)) {
    fail(std::string{"cannot start "} + encoder + ", which capture needs on PATH: " + error);
  }
}

void finish_encoder(platform::ChildProcess& process, const char* step) {
  const i32 status = process.finish();
  if (status != 0) fail(std::string{encoder} + " failed " + step + " (exit status " + std::to_string(status) + ")");
}

// Format, channels and frequency must agree with what open_sound asks for and with how
// join_arguments describes the raw mix, which has no header of its own. The array borrows `mix`,
// so the caller's string has to outlive it.
std::array<std::pair<const char*, const char*>, 6> sound_settings(const char* mix) {
  return {{{SDL_HINT_AUDIO_DRIVER, "disk"},
           {SDL_HINT_AUDIO_DISK_OUTPUT_FILE, mix},
           {SDL_HINT_AUDIO_DISK_TIMESCALE, "0.75"},
           {"SDL_AUDIO_FORMAT", "F32"},
           {SDL_HINT_AUDIO_CHANNELS, "2"},
           {SDL_HINT_AUDIO_FREQUENCY, "48000"}}};
}

// The whole window counts, also where the game's picture has borders.
class WholeWindow {
 public:
  explicit WholeWindow(SDL_Renderer* renderer) : renderer_(renderer) {
    if (!SDL_GetRenderLogicalPresentation(renderer, &width_, &height_, &mode_))
      fail_with_sdl("cannot read the window's presentation");
    // Nothing to switch off, so changed_ stays false and restore has nothing to do.
    if (mode_ == SDL_LOGICAL_PRESENTATION_DISABLED) return;
    if (!SDL_SetRenderLogicalPresentation(renderer, 0, 0, SDL_LOGICAL_PRESENTATION_DISABLED))
      fail_with_sdl("cannot read the whole window");
    changed_ = true;
  }
  WholeWindow(const WholeWindow&) = delete;
  WholeWindow& operator=(const WholeWindow&) = delete;
  ~WholeWindow() { restore(); }

  // The exchange makes a second call harmless: after an explicit restore the destructor does
  // nothing. Callers who need to know of a failure call this themselves, as the destructor drops
  // the result.
  bool restore() {
    return !std::exchange(changed_, false) || SDL_SetRenderLogicalPresentation(renderer_, width_, height_, mode_);
  }

 private:
  SDL_Renderer* renderer_;
  int width_ = 0, height_ = 0;
  SDL_RendererLogicalPresentation mode_ = SDL_LOGICAL_PRESENTATION_DISABLED;
  bool changed_ = false;
};

}  // namespace

// The mix's path follows from the output alone, so prepare_capture_audio and VideoCapture must be
// given the same output to mean the same file.
CaptureFiles capture_files(const fs::path& output) {
  return {output, beside(output, ".capture-frames.mp4"), beside(output, ".capture-mix.f32")};
}

// The first frame is due at once: 0 samples give 1 frame, 1600 give 2 and 48,000 give 31.
u64 capture_frames_due(u64 samples) { return samples * rate / sample_rate + 1; }

// Raw RGB frames come in through standard input without any header, so size, pixel format and rate
// have to be spelled out here and must match what write_frame sends.
std::vector<std::string> frame_encoder_arguments(const CaptureFiles& files, i32 width, i32 height) {
  return {encoder,
          "-hide_banner",
          "-loglevel",
          "error",
          "-y",
          "-xerror",  // also when only the end of the file cannot be written
          "-f",
          "rawvideo",
          "-pix_fmt",
          "rgb24",
          "-video_size",
          size_text(width, height),
          "-framerate",
          std::to_string(rate),
          "-thread_queue_size",
          "32",
          "-i",
          "-",
          "-vf",
          "scale=out_color_matrix=bt709:out_range=tv,format=yuv420p,"
          "setparams=color_primaries=bt709:color_trc=bt709:colorspace=bt709:range=tv",
          "-c:v",
          "libx264",
          "-preset",
          "medium",
          "-profile:v",
          "high",
          "-crf",
          "18",
          "-bf",
          "2",
          "-g",
          "15",
          "-flags",
          "+cgop",
          path_to_utf8(files.frames)};
}

// The pictures are copied as they are and only the sound is encoded. The length is cut to that of
// the frames, since the mix runs on a little longer: 45 frames give 1.500000 seconds.
std::vector<std::string> join_arguments(const CaptureFiles& files, u64 frames) {
  char seconds[32];
  std::snprintf(seconds, sizeof seconds, "%.6f", static_cast<f64>(frames) / rate);
  return {encoder,
          "-hide_banner",
          "-loglevel",
          "error",
          "-y",
          "-xerror",
          "-i",
          path_to_utf8(files.frames),
          "-f",
          "f32le",
          "-ar",
          std::to_string(sample_rate),
          "-ac",
          std::to_string(channels),
          "-i",
          path_to_utf8(files.mix),
          "-map",
          "0:v:0",
          "-map",
          "1:a:0",
          "-c:v",
          "copy",
          "-c:a",
          "aac",
          "-b:a",
          "384k",
          "-ar",
          std::to_string(sample_rate),
          "-t",
          seconds,
          "-movflags",
          "+faststart",
          path_to_utf8(files.output)};
}

void prepare_capture_audio(const fs::path& output) {
  const std::string mix = path_to_utf8(capture_files(output).mix);
  for (const auto& [name, value] : sound_settings(mix.c_str())) {
    // Override priority, so that settings from the environment don't win over these.
    if (!SDL_SetHintWithPriority(name, value, SDL_HINT_OVERRIDE))
      fail_with_sdl(std::string{"SDL refused the sound setting "} + name);
  }
}

void end_capture_audio() {
  // Only the names matter for a reset. The hints go first, so that the renewed output no longer
  // finds the disk driver asked for.
  for (const auto& setting : sound_settings("")) SDL_ResetHint(setting.first);
  audio::sound_output().renew();
}

VideoCapture::VideoCapture(const fs::path& output, i32 width, i32 height)
    : files_(capture_files(output)), width_(width), height_(height) {
  if (width < 1 || height < 1 || width % 2 || height % 2) {
    fail("the window is " + size_text(width, height) + "; H.264 at 4:2:0 needs an even width and height");
  }
  const char* driver = SDL_GetCurrentAudioDriver();
  if (!driver || std::string_view{driver} != "disk") {
    fail(std::string{"the mix is taken from SDL's disk audio driver, but SDL plays through "} +
         (driver ? driver : "no driver"));
  }
  // The destructor doesn't run for an object whose constructor throws, so the device and the
  // encoder are let go by hand here.
  try {
    open_sound();
    start_encoder(encoder_, frame_encoder_arguments(files_, width, height), platform::ChildProcess::Input::written);
  } catch (...) {
    release();
    std::error_code ignored;
    fs::remove(files_.mix, ignored);  // the sound driver has begun it
    throw;
  }
  std::printf("video capture: %s at %d frames a second to %s\n", size_text(width, height).c_str(),
              static_cast<int>(rate), path_to_utf8(output).c_str());
}

void VideoCapture::open_sound() {
  const SDL_AudioSpec wanted{SDL_AUDIO_F32LE, channels, sample_rate};
  sound_ = SDL_OpenAudioDevice(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &wanted);
  if (!sound_) fail_with_sdl("cannot open the sound device");
  SDL_AudioSpec got{};
  // SDL may hand back a device that runs in another format, and the sample count and the raw mix
  // rest on this one.
  if (!SDL_GetAudioDeviceFormat(sound_, &got, nullptr) || got.format != wanted.format ||
      got.channels != wanted.channels || got.freq != wanted.freq) {
    fail("the sound device was already open in another format");
  }
  if (!SDL_SetAudioPostmixCallback(sound_, keep_time, this)) fail_with_sdl("cannot follow the sound device");
}

// The driver that writes the file runs ahead, and waits here for the real time.
void VideoCapture::keep_time(void* capture, const SDL_AudioSpec* spec, float*, int bytes) {
  VideoCapture& film = *static_cast<VideoCapture*>(capture);
  if (!spec || spec->channels < 1) return;
  // Only this thread writes samples_, so reading it here and storing the sum at the end loses
  // nothing.
  const u64 now = SDL_GetTicksNS(), heard = film.samples_;
  if (!film.clock_start_) film.clock_start_ = now;
  // The moment at which the samples before this block have been played: after 96,000 of them, two
  // seconds past the start.
  const u64 due = film.clock_start_ + heard * ns_in_second / sample_rate;
  if (now < due) SDL_DelayPrecise(due - now);
  if (film.far_behind_) {
    const u64 held_since = SDL_GetTicksNS();
    while (film.far_behind_) SDL_Delay(1);
    // The start moves on by the time spent waiting. Otherwise the driver would rush to catch up,
    // and more frames would fall due at once.
    film.clock_start_ += SDL_GetTicksNS() - held_since;
  }
  // A sample here is one for both channels: 8192 bytes of stereo floats are 1024 samples. The
  // block is counted after the waits, so frames don't fall due for it too early.
  film.samples_ = heard + static_cast<u64>(bytes) / (static_cast<u64>(spec->channels) * sizeof(float));
}

void VideoCapture::add_frame(SDL_Renderer* renderer) {
  if (!encoder_.running()) return;
  const u64 due = capture_frames_due(samples_);
  if (due <= written_) return;  // the game is faster than the film
  // An encoder that is slower than the film would be owed more with every frame, and the game would come to a halt.
  // So the film's time stands still while more than a second of it is made up for.
  far_behind_ = due - written_ > rate;
  // Clears the flag on each way out, also when a write throws, since keep_time loops until it is
  // false.
  const struct CaughtUp {
    std::atomic<bool>& behind;
    ~CaughtUp() { behind = false; }
  } caught_up{far_behind_};
  // Gaps are filled with the picture before, and the new one takes the last place. With 10 written
  // and 13 due, two repeats come first and the new frame is the 13th. Before the first frame there
  // is nothing to repeat, so the loop below writes the new one as often as needed.
  for (; !last_frame_.empty() && written_ + 1 < due; ++repeated_) write_frame();
  read_frame(renderer);
  while (written_ < due) {
    repeated_ += written_ + 1 < due;
    write_frame();
  }
}

void VideoCapture::read_frame(SDL_Renderer* renderer) {
  using SurfaceHandle = std::unique_ptr<SDL_Surface, void (*)(SDL_Surface*)>;
  WholeWindow window{renderer};
  const SurfaceHandle pixels{SDL_RenderReadPixels(renderer, nullptr), SDL_DestroySurface};
  // Put back before the pixels are looked at, so that a failed read leaves the presentation as it
  // was and a failed restore is reported.
  if (!window.restore()) fail_with_sdl("cannot restore the window's presentation");
  const SurfaceHandle rgb{pixels ? SDL_ConvertSurface(pixels.get(), SDL_PIXELFORMAT_RGB24) : nullptr,
                          SDL_DestroySurface};
  if (!rgb) fail_with_sdl("cannot read the frame");
  if (rgb->w != width_ || rgb->h != height_) {
    fail("the window is " + size_text(rgb->w, rgb->h) + ", not the " + size_text(width_, height_) +
         " the capture started at");
  }
  const std::size_t line = static_cast<std::size_t>(width_) * 3, rows = static_cast<std::size_t>(height_);
  last_frame_.resize(line * rows);
  for (std::size_t row = 0; row < rows; ++row) {
    // SDL's rows may be padded to `pitch`, but the encoder expects them without gaps, so they are
    // copied one by one.
    std::copy_n(static_cast<const u8*>(rgb->pixels) + row * static_cast<std::size_t>(rgb->pitch), line,
                &last_frame_[row * line]);
  }
}

void VideoCapture::write_frame() {
  std::string error;
  if (!encoder_.write(last_frame_, error)) fail(std::string{encoder} + " stopped taking frames: " + error);
  // Counted once the encoder has taken the frame, as add_frame, the wait in finish and the film's
  // length go by this number.
  ++written_;
}

// Does nothing if the encoder isn't running, so a second call is harmless. If a step throws, the
// two partial files stay, as they are removed only after the join.
void VideoCapture::finish() {
  if (!encoder_.running()) return;
  finish_encoder(encoder_, "encoding the frames");
  constexpr u32 poll_ms = 10, longest_wait_ms = 5000;
  // The sound of the written frames and a quarter of a second more, so the mix isn't shorter than
  // the pictures: 90 frames ask for 144,000 + 12,000 samples. The wait ends after about five
  // seconds even if they don't come.
  const u64 enough = written_ * sample_rate / rate + sample_rate / 4;
  for (u32 waited = 0; samples_ < enough && waited < longest_wait_ms; waited += poll_ms)
    base::threads::sleep_ms(poll_ms);
  // The device is closed before the join reads the mix, so that the driver no longer writes to it.
  close_sound();

  platform::ChildProcess join;
  start_encoder(join, join_arguments(files_, written_), platform::ChildProcess::Input::none);
  finish_encoder(join, "joining the frames and mix");
  std::error_code ignored;
  fs::remove(files_.frames, ignored);
  fs::remove(files_.mix, ignored);
  std::printf("video capture: wrote %llu frames (%g s), %llu of them repeated while the game was late, to %s\n",
              static_cast<unsigned long long>(written_), static_cast<f64>(written_) / rate,
              static_cast<unsigned long long>(repeated_), path_to_utf8(files_.output).c_str());
}

void VideoCapture::close_sound() {
  // The id is set to 0 as it is handed over, so finish and the destructor may both come here.
  if (sound_) SDL_CloseAudioDevice(std::exchange(sound_, 0));
}

void VideoCapture::release() {
  close_sound();
  encoder_.finish();
}

void start_video_capture(Runtime& runtime, const fs::path& output) {
  int width = 0, height = 0;
  if (!SDL_GetWindowSizeInPixels(runtime.sdl.window, &width, &height))
    throw std::runtime_error(std::string{"SDL window size: "} + SDL_GetError());
  runtime.video_capture.make().film.emplace(output, width, height);
}

void film_frame(Runtime& runtime) {
  VideoCaptureState* const capture = runtime.video_capture.get();
  if (!capture || capture->stopped) return;
  try {
    capture->film->add_frame(runtime.sdl.renderer);
  } catch (const std::runtime_error& error) {
    const Options& options = runtime.options;
    // In these runs the error is passed on. Otherwise it goes to the status text, and `stopped`
    // keeps later frames from trying again.
    if (options.frames || options.showcase != Showcase::none || unwatched_run(options)) throw;
    capture->stopped = true;
    runtime.state.status_text = std::string{"Film capture stopped: "} + error.what();
    std::fprintf(stderr, "zaqmire: %s\n", runtime.state.status_text.c_str());
  }
}

void finish_video_capture(Runtime& runtime) {
  // A stopped film is finished too, with the frames it got. The state goes only if that doesn't
  // throw.
  if (VideoCaptureState* capture = runtime.video_capture.get()) capture->film->finish();
  runtime.video_capture.reset();
}

}  // namespace zq::app
