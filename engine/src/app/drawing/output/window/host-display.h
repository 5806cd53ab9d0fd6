// Host display: SDL, the window and its renderer, which outlive a change of the mod.
#pragma once

#include "app/core/window/host-window.h"
#include "app/drawing/renderer/renderer-host.h"

namespace zq::ui::engine_settings {
struct EngineSettings;
}

namespace zq::app {

struct Options;

struct HostDisplay {
  SDL_Window* window = nullptr;
  RendererHost renderer_host;
  FullScreenSwitch full_screen;
  bool sdl_started = false;
  bool initialized = false;  // it was tried, with or without success

  HostDisplay() = default;
  HostDisplay(const HostDisplay&) = delete;
  HostDisplay& operator=(const HostDisplay&) = delete;
  ~HostDisplay();

  // Opens the window; only once. Throws std::runtime_error with the reason when it can't.
  void initialize(const Options& options);

 private:
  void open_window(const Options& options, const ui::engine_settings::EngineSettings& settings);
};

}  // namespace zq::app
