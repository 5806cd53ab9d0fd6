/*
 * Starts SDL, the window and its renderer in a fixed order and takes them down in the reverse one.
 * The start settings need the desktop's size, so SDL runs first; the window is opened from those
 * settings, and the renderer is then made for that window. A windowless control run stops once SDL
 * has started and leaves the window null. The destructor goes by the window pointer and
 * sdl_started, so it also fits a start that broke off halfway.
 */
#include "app/drawing/output/window/host-display.h"

#include <cstdio>
#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/services/platform-hooks.h"
#include "app/core/window/sdl-start.h"
#include "app/core/window/window-icon.h"
#include "app/drawing/metal/quality-menu.h"
#include "app/drawing/output/captures/video-capture.h"
#include "app/drawing/output/window/start-settings.h"
#include "app/drawing/renderer/renderer-facts.h"
#include "app/files/game-folder/game-folder-search.h"
#include "app/files/user-folder/opened-files.h"
#include "app/match/view/key-bindings.h"
#include "platform/launchers/steam-deck.h"
#include "platform/machine.h"
#include "platform/storage/application-folders.h"

namespace zq::app {
namespace {

// A failure here is only logged, and the start goes on without the icon.
void set_window_icon(SDL_Window* window) {
  WindowIcon icon;
  std::string error;
  if (!decode_window_icon(window_icon_png(), icon, error)) {
    std::fprintf(stderr, "zaqmire: window icon: %s\n", error.c_str());
    return;
  }
  const int width = static_cast<int>(icon.width), height = static_cast<int>(icon.height);
  // SDL doesn't copy these pixels, so `icon` has to live until the surface is destroyed. A row is
  // four bytes a pixel: 64 pixels make a pitch of 256.
  SDL_Surface* surface = SDL_CreateSurfaceFrom(width, height, SDL_PIXELFORMAT_ABGR8888, icon.pixels.data(), width * 4);
  if (!surface) {
    std::fprintf(stderr, "zaqmire: window icon: %s\n", SDL_GetError());
    return;
  }
  SDL_SetWindowIcon(window, surface);
  SDL_DestroySurface(surface);
}

// Empty when they can live for this run only.
std::filesystem::path records_folder(const Options& options) {
  if (options.preferences_file) return {};
  // Without a known folder the game can still run, so the error becomes an empty path.
  try {
    return platform::preferences::default_file().parent_path();
  } catch (const std::exception& error) {
    std::fprintf(stderr, "zaqmire: the renderer records are kept in memory for this run: %s\n", error.what());
    return {};
  }
}

SDL_WindowFlags density_flag(const Options& options, const ui::engine_settings::EngineSettings& settings) {
  const std::string_view reason = native_density_reason(options, settings, platform::read_machine_traits().memory);
  // The reason is the answer as well: an empty one leaves the window at the usual density.
  if (reason.empty()) return 0;
  log_graphics("the window opens at the display's own pixel density (" + std::string{reason} + ")");
  return SDL_WINDOW_HIGH_PIXEL_DENSITY;
}

// Where SDL finds no display it draws into memory, and the player would wait for a window for ever.
void require_display(const Options& options) {
  const char* driver = SDL_GetCurrentVideoDriver();
  // Unattended runs and those under local control pass with any driver, and so does a start where
  // SDL names none.
  if (unattended_run(options) || options.local_control || !driver || !unattended_environment("", driver)) return;
  throw std::runtime_error("there is no display to open the game's window on");
}

bool only_software_may_start(const Options& options) {
  return options.check_renderer_ladder && options.render_fault &&
         options.render_fault->point == RenderFaultPoint::create;
}

}  // namespace

void HostDisplay::initialize(const Options& options) {
  // Set before the first step that can throw, so a failed start leaves it true as well.
  initialized = true;
  if (!options.capture_video.empty()) prepare_capture_audio(options.capture_video);
  start_sdl(options);
  // Set only once start_sdl has returned; if that throws, the destructor doesn't call SDL_Quit.
  sdl_started = true;
  if (options.windowless_control) return;
  require_display(options);
  start_gamepads();
  watch_opened_files();
  const ui::engine_settings::EngineSettings settings = start_settings(options, desktop_size());
  open_window(options, settings);
  // SDL reads this hint when it makes a renderer, so it has to come before renderer_host.create.
  SDL_SetHint(SDL_HINT_RENDER_DIRECT3D_THREADSAFE, "1");

  RenderFaultHooks faults;
  // Refuses each driver but the software one.
  if (only_software_may_start(options))
    faults.refuse = [](std::string_view driver) { return driver != platform::render_probe::software_renderer; };
  const std::filesystem::path records = records_folder(options);
  renderer_host.create(window, std::move(faults), records);
  renderer_host.decide_start_tier({.option = options.hardware_acceleration,
                                   .force_capable = options.force_capable,
                                   .records_on_disk = !records.empty(),
                                   .setting = settings.hardware_acceleration});
  if (!options.headless_check && !options.preferences_file && options.continuous_motion_phase != "verify") {
    load_key_bindings(platform::preferences::data_directory());
  }
  if (!options.headless_check && !options.unattended && !options.preferences_file) install_quality_menu();
  if (platform_hooks().window_ready) platform_hooks().window_ready(window);
}

void HostDisplay::open_window(const Options& options, const ui::engine_settings::EngineSettings& settings) {
  // The size comes from the first of these that exists: the resolution in the options, the chosen
  // screen size, then a default for the usable area.
  const ScreenSize chosen = starting_screen_size(options, settings), desktop = desktop_size();
  const ScreenSize usual = chosen ? chosen : default_window_size(usable_window_area());
  const int width = options.resolution_given ? options.resolution_width : usual.width;
  const int height = options.resolution_given ? options.resolution_height : usual.height;
  // With a chosen size the window opens without this flag, and take_screen_size gets the wish for
  // full screen afterwards.
  const SDL_WindowFlags full_screen_flag = options.full_screen && !chosen ? SDL_WINDOW_FULLSCREEN : 0;
  window = SDL_CreateWindow("Halvek's Brunmark", width, height,
                            SDL_WINDOW_RESIZABLE | full_screen_flag | density_flag(options, settings));
  require_sdl(window, "SDL_CreateWindow");
  if (chosen) {
    take_screen_size(window, chosen, options.full_screen);
  } else if (!options.resolution_given && !options.full_screen) {
    bring_window_on_display(window, SDL_GetDisplayForWindow(window));
  }
  report_window_size(window, desktop, platform::running_in_steam_game_mode());
  set_window_icon(window);
}

// The order matters: the pointer is released while the window still exists, the renderer goes
// before the window it draws to, and SDL_Quit comes last because the other calls need SDL.
HostDisplay::~HostDisplay() {
  release_pointer(window);
  renderer_host.finish_records();
  renderer_host.destroy();
  if (window) SDL_DestroyWindow(window);
  if (sdl_started) SDL_Quit();
}

}  // namespace zq::app
