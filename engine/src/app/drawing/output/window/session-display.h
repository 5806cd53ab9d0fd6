// Session display: the 8-bit display that the game's own loading screens are drawn on.
#pragma once

#include <filesystem>

#include "present/display-context.h"

namespace zq::app {

class Runtime;

struct SessionDisplay {
  present::DisplayContext display;
  present::OffscreenSurface offscreen;

  // Runs without a window keep their last frame.
  present::SurfaceBuffer frame;
  Palette frame_palette{};

  SessionDisplay() = default;
  SessionDisplay(const SessionDisplay&) = delete;
  SessionDisplay& operator=(const SessionDisplay&) = delete;
  ~SessionDisplay();
};

void start_session_display(Runtime&);  // throws std::runtime_error when it can't be made

// Shows what has been drawn; without a window it becomes the front end's picture.
void show_display_frame(Runtime&);
void write_display_pcx(Runtime&, const std::filesystem::path& path);  // throws std::runtime_error

}  // namespace zq::app
