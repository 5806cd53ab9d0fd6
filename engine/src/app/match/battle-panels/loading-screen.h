// The picture while a match is loading: six bars that fill.
#pragma once

#include <array>
#include <span>

#include "base/numbers.h"
#include "ui/screens/screen.h"

namespace zq::app {

class Runtime;
struct LoadingScreen;

enum class LoadingBar : u8 { textures, terrain, units, animation, data_3d, explosions };
constexpr u32 loading_bar_count = 6;

// Shows it as long as this lives; then the screen that was there before comes back. A headless check
// draws it into its frame; any other run without a window has none.
class LoadingScreenScope {
 public:
  explicit LoadingScreenScope(Runtime& runtime);
  ~LoadingScreenScope();
  LoadingScreenScope(const LoadingScreenScope&) = delete;
  LoadingScreenScope& operator=(const LoadingScreenScope&) = delete;

 private:
  Runtime& runtime_;
  Screen before_;
};

// Notes the progress and shows it. Throws "loading cancelled" when the player closes the window.
void set_load_progress(Runtime&, LoadingBar bar, u32 percent);
void draw_loading_screen(Runtime&);
// In which texts are written on it.
std::span<const u8> loading_palette(const LoadingScreen*);

// Makes it the open screen, with its bars at these percentages; for those who look at it without loading anything.
void begin_loading_screen(Runtime&, const std::array<u8, loading_bar_count>& progress = {});

}  // namespace zq::app
