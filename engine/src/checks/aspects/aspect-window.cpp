/*
 * Helps checks photograph the window at an exact size. The output folder comes from an environment
 * variable, the window is resized by way of its present ratio of units to pixels, and the frame is
 * then read back and compared with the size wanted.
 */
#include "checks/aspects/aspect-window.h"

#include <SDL3/SDL.h>

#include <cmath>
#include <cstdlib>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/output-layers.h"
#include "base/scoped-value.h"
#include "checks/frames/presented-frames.h"

namespace zq::app {

std::optional<std::filesystem::path> folder_named_by(const char* variable) {
  const char* value = std::getenv(variable);
  if (!value || !*value) return {};
  const std::filesystem::path folder{value};
  // A path such as "/tmp/out/" has no last name, and its parent is "/tmp/out". Without this step
  // absolute_with_parent would test the folder itself instead of the one above it.
  return folder.has_filename() ? folder : folder.parent_path();
}

bool absolute_with_parent(const std::filesystem::path& folder) {
  return folder.is_absolute() && std::filesystem::is_directory(folder.parent_path());
}

Sizing set_window_pixels(Runtime& runtime, MapSize wanted) {
  SDL_Window* window = runtime.sdl.window;
  MapSize units, pixels;
  SDL_GetWindowSize(window, &units.width, &units.height);
  SDL_GetWindowSizeInPixels(window, &pixels.width, &pixels.height);
  // Also keeps the divisions below from dividing by zero.
  if (std::min({units.width, units.height, pixels.width, pixels.height}) < 1) return Sizing::unmeasured;
  // A window of 800 units and 1600 pixels needs 640 units for 1280 pixels.
  const auto in_units = [](i32 length, f64 of_window, i32 its_pixels) {
    return static_cast<i32>(std::lround(of_window * length / its_pixels));
  };
  const bool set = SDL_SetWindowSize(window, in_units(wanted.width, units.width, pixels.width),
                                     in_units(wanted.height, units.height, pixels.height));
  return set && SDL_SyncWindow(window) ? Sizing::done : Sizing::refused;
}

FramePicture photograph_window(Runtime& runtime) {
  // Holds for this one frame; the former setting returns even if drawing throws.
  const base::ScopedValue whole_window{output_layers(runtime).native_readback, true};
  return presented_frame(runtime);
}

bool has_size(const FramePicture& picture, MapSize size) {
  return !picture.pixels.empty() && static_cast<i32>(picture.width) == size.width &&
         static_cast<i32>(picture.height) == size.height;
}

}  // namespace zq::app
