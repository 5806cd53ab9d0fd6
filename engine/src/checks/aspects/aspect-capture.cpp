// Aspect capture: the open screen at each of the aspects, and the proof that taking them changed nothing.
#include <SDL3/SDL.h>

#include <cctype>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/render.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "checks/aspects/aspect-window.h"
#include "checks/aspects/native-aspects.h"
#include "checks/front-end/screen-driver.h"
#include "checks/reports.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

constexpr Requirement require{"native UI aspect capture: "};

// Makes a numbered folder for one capture. The outer folder must be new at the first capture of a
// run and is shared by the later ones. A state "menu/options 2" that comes first gives
// "0-menu_options_2"; the number keeps equal state names apart.
fs::path make_state_folder(const fs::path& folder, std::string_view state) {
  static u32 captures = 0;  // of this run
  require(absolute_with_parent(folder), "requires an absolute output directory with an existing parent");
  std::error_code error;
  require(captures > 0 || fs::create_directory(folder, error), "requires a fresh capture directory");
  std::string name{state};
  // The parameter is unsigned because isalnum must not be given a negative value, which a plain
  // char can hold.
  std::ranges::replace_if(
      name, [](unsigned char c) { return !std::isalnum(c) && c != '-'; }, '_');
  const fs::path made = folder / joined(captures++, '-', name);
  require(fs::create_directory(made, error), "state output directory already exists");
  return made;
}

// What must not move while pictures are taken: the tick and both random streams, compared as a
// whole.
struct MatchMoment {
  i32 tick = 0;
  u32 shared_random = 0, weather_random = 0;
  bool operator==(const MatchMoment&) const = default;
};

MatchMoment match_moment(const Runtime& runtime) {
  // Without a match the moment is all zeros, before as after, so the comparisons still hold on
  // screens outside a match.
  if (!runtime.match) return {};
  return {runtime.match->world.game_tick, runtime.match->random.word, runtime.match->random_lcg};
}

bool full_screen(SDL_Window* window) { return (SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN) != 0; }
// The request may take effect later, so the sync waits for it; false also when that wait times
// out.
bool set_full_screen(SDL_Window* window, bool on) {
  return SDL_SetWindowFullscreen(window, on) && SDL_SyncWindow(window);
}

// The window and the view as the capture found them.
class Entry {
 public:
  // Only measures and copies, so a failure here leaves nothing to put back. The windowed rectangle
  // starts as the present one, which is right unless the window is in full screen.
  explicit Entry(Runtime& runtime)
      : runtime_(runtime), window_(runtime.sdl.window), camera_(match_camera(runtime)), state_(runtime.state) {
    require(SDL_GetWindowSize(window_, &size_.width, &size_.height) &&
                SDL_GetWindowSizeInPixels(window_, &pixels.width, &pixels.height),
            "cannot measure the entry window");
    require(SDL_GetWindowPosition(window_, &position_.x, &position_.y), "cannot measure the entry window position");
    windowed_size_ = size_;
    full_screen_ = full_screen(window_);
  }

  // The windowed rectangle can be measured only once full screen is off. It replaces the one from
  // the constructor, while `size_` keeps the full-screen size for window_is_back.
  void leave_full_screen() {
    if (!full_screen_) return;
    require(set_full_screen(window_, false), "cannot temporarily leave fullscreen for exact aspect readbacks");
    require(SDL_GetWindowSize(window_, &windowed_size_.width, &windowed_size_.height) &&
                SDL_GetWindowPosition(window_, &position_.x, &position_.y),
            "cannot measure the restored windowed rectangle");
  }

  // Uses &= rather than &&, so each step is tried even when an earlier one failed. Full screen
  // goes off first and on again last, so that size and position are set on the windowed rectangle.
  // Failure is returned, not thrown, which lets the catch block below rethrow the first error.
  bool put_back() const {
    bool done = set_full_screen(window_, false);
    done &= SDL_SetWindowSize(window_, windowed_size_.width, windowed_size_.height);
    done &= SDL_SetWindowPosition(window_, position_.x, position_.y);
    done &= SDL_SyncWindow(window_);
    if (full_screen_) done &= set_full_screen(window_, true);
    apply_output_mode(runtime_);
    match_camera(runtime_) = camera_;
    runtime_.state.pointer_x = state_.pointer_x;
    runtime_.state.pointer_y = state_.pointer_y;
    runtime_.state.view_moved = state_.view_moved;
    rebuild_surface(runtime_);
    return done;
  }

  bool window_is_back() const {
    MapSize size;
    return SDL_GetWindowSize(window_, &size.width, &size.height) && size.width == size_.width &&
           size.height == size_.height && full_screen(window_) == full_screen_;
  }

  // The size in pixels at entry, against which the final readback is compared.
  MapSize pixels;

 private:
  Runtime& runtime_;
  SDL_Window* window_;
  MatchCamera camera_;
  RunState state_;
  // The first is the size at entry in either mode, the second the size outside full screen; they
  // differ only for a window that began in full screen.
  MapSize size_, windowed_size_;
  MapPoint position_;
  bool full_screen_ = false;
};

void capture_aspect(Runtime& runtime, MapSize aspect, const fs::path& folder) {
  const std::string wanted = joined(aspect.width, 'x', aspect.height);
  const Sizing sizing = set_window_pixels(runtime, aspect);
  require(sizing != Sizing::unmeasured, "window density could not be measured");
  require(sizing == Sizing::done, "cannot set exact aspect window dimensions");
  MapSize pixels;
  // Measured again, as a request that succeeded may still give another size: the system can limit
  // the window, or whole window units may not reach the exact pixels.
  SDL_GetWindowSizeInPixels(runtime.sdl.window, &pixels.width, &pixels.height);
  require(pixels.width == aspect.width && pixels.height == aspect.height,
          joined("actual native window ", pixels.width, 'x', pixels.height, " did not match requested ", wanted));
  apply_output_mode(runtime);
  rebuild_surface(runtime);
  const FramePicture picture = photograph_window(runtime);
  // The window's size alone does not prove the picture's, so the readback is checked on its own
  // before it is written.
  require(has_size(picture, aspect), joined("actual presented readback ", picture.width, 'x', picture.height,
                                            " did not match requested ", wanted));
  write_ppm(folder / (wanted + ".ppm"), picture);
}

}  // namespace

// Does nothing unless the environment names a folder. Otherwise it notes the match and the window,
// takes one picture for each aspect, puts the window back, and takes a last picture to show the
// restored state.
void capture_native_ui_aspects(Runtime& runtime, std::string_view state) {
  const auto root = folder_named_by("KRY_NATIVE_UI_ASPECT_CAPTURE");
  if (!root) return;
  require(runtime.sdl.window && runtime.sdl.renderer && !output_layers(runtime).capture_target,
          "requires an idle actual native window readback route");
  const fs::path folder = make_state_folder(*root, state);
  const MatchMoment moment = match_moment(runtime);
  // Stands outside the try block because both the catch and the checks after it need it.
  Entry entry{runtime};
  try {
    entry.leave_full_screen();
    for (const MapSize aspect : review_aspects) {
      capture_aspect(runtime, aspect, folder);
      // Checked after each aspect, so a change stops the capture at the aspect that brought it
      // about.
      require(match_moment(runtime) == moment, "capture changed simulation tick or random streams");
    }
  } catch (const std::exception&) {
    // The result is dropped: the error that led here is the one to report.
    entry.put_back();
    throw;
  }
  require(entry.put_back(), "could not complete the fixture window restoration");
  const FramePicture restored = photograph_window(runtime);
  require(has_size(restored, entry.pixels), "restored fixture readback did not match the entry pixel dimensions");
  write_ppm(folder / "restored.ppm", restored);
  // The restoring and its photograph draw as well, so the moment is compared once more.
  require(match_moment(runtime) == moment, "restored capture changed simulation tick or random streams");
  require(entry.window_is_back(), "could not restore the fixture window");
}

// Checkpoint 3 gives the state "runtime_dialog_checks-checkpoint-3"; as the third capture of a run
// its folder begins with "2-".
void capture_dialog_aspects(Runtime& runtime, i32 checkpoint) {
  capture_native_ui_aspects(runtime, joined("runtime_dialog_checks-checkpoint-", checkpoint));
}

}  // namespace zq::app
