// Video capture: what the window shows becomes a film, with its sound. The pictures go to an encoder while the game
// runs, the sound goes to a file, and in the end both are joined. `ffmpeg` does the encoding.
#pragma once

#include <SDL3/SDL.h>

#include <atomic>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "platform/processes/child-process.h"

namespace zq::app {

class Runtime;

struct CaptureFiles {
  std::filesystem::path output, frames, mix;
};
CaptureFiles capture_files(const std::filesystem::path& output);

// As many as there should be once so many samples were heard.
u64 capture_frames_due(u64 samples);

std::vector<std::string> frame_encoder_arguments(const CaptureFiles&, i32 width, i32 height);
std::vector<std::string> join_arguments(const CaptureFiles&, u64 frames);

// Sends the sound to the film's file in place of the speakers. Has to come before SDL's sound starts.
void prepare_capture_audio(const std::filesystem::path& output);
void end_capture_audio();  // the speakers are heard again

// All failures are std::runtime_error.
class VideoCapture {
 public:
  VideoCapture(const std::filesystem::path& output, i32 width, i32 height);
  VideoCapture(const VideoCapture&) = delete;
  VideoCapture& operator=(const VideoCapture&) = delete;
  ~VideoCapture() { release(); }

  void add_frame(SDL_Renderer* renderer);  // as it is drawn, before it is presented
  void finish();

 private:
  static void keep_time(void* capture, const SDL_AudioSpec* spec, float* mixed, int bytes);
  void open_sound();
  void read_frame(SDL_Renderer* renderer);
  void write_frame();
  void close_sound();
  void release();

  CaptureFiles files_;
  i32 width_, height_;
  SDL_AudioDeviceID sound_ = 0;
  std::atomic<u64> samples_ = 0;          // heard so far: the film's clock
  std::atomic<bool> far_behind_ = false;  // the frames are, and the sound waits for them
  u64 clock_start_ = 0;                   // of the sound's thread
  platform::ChildProcess encoder_;
  std::vector<u8> last_frame_;
  u64 written_ = 0, repeated_ = 0;
};

struct VideoCaptureState {
  std::optional<VideoCapture> film;
  bool stopped = false;  // it can't go on, but what there is of it is kept
};

void start_video_capture(Runtime&, const std::filesystem::path& output);
void film_frame(Runtime&);  // whoever plays goes on when the film can't
void finish_video_capture(Runtime&);

}  // namespace zq::app
