// Movie window: shows the pictures of one play, letterboxed, and hears whether the player has seen enough.
#pragma once

#include <string>
#include <vector>

#include "media/intro-player.h"

struct SDL_Texture;
struct SDL_Gamepad;

namespace zq::media {

class MovieWindow {
 public:
  // `rows`: of the pictures; they are stretched to `shown_height`.
  MovieWindow(const PlaybackOptions& options, u32 width, u32 rows, u32 shown_height);
  ~MovieWindow();
  MovieWindow(const MovieWindow&) = delete;
  MovieWindow& operator=(const MovieWindow&) = delete;

  bool open(std::string& error);
  std::string backends() const;
  bool skipped();  // takes all events that have come; true when one of them ends the movie
  bool show(const std::vector<u8>& picture, std::string& error);

 private:
  bool open_own_window(std::string& error);
  bool prepare_renderer();

  const PlaybackOptions& options_;
  u32 width_, rows_, shown_height_;
  int canvas_width_, canvas_height_;  // what the movie is centred in
  SDL_Window* window_ = nullptr;
  SDL_Renderer* renderer_ = nullptr;
  SDL_Texture* texture_ = nullptr;
  std::vector<SDL_Gamepad*> gamepads_;
  bool own_window_ = false, others_use_video_ = false;
};

}  // namespace zq::media
