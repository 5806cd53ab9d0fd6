/*
 * Describes the installed game files in the engine settings dialog and opens the manage screen
 * over the running game. The import paths are worked out from the options on each call, and
 * without them the public functions change nothing. The manage screen takes the window's events
 * while it runs, so afterwards the game is told what it missed: a new window size, fresh rows for
 * the dialog, and the wish to quit.
 */
#include "app/files/game-files/settings-page.h"

#include <cstdio>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/files/game-files/game-files-start.h"
#include "app/files/game-files/screen/part-rows.h"
#include "app/files/game-files/screen/screen.h"
#include "app/files/game-files/source/space-need.h"
#include "app/files/game-folder/game-folder-search.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/settings/dialog-actions.h"
#include "ui/engine-settings/dialog/dialog.h"
#include "ui/game-files/texts.h"

namespace zq::app {
namespace {

using ui::game_files::size_text;

// A throwaway model with at most this one word filled in lets platform_word choose the text, even
// when there is no hook.
std::string platform_text(GameFilesText which) {
  const GameFilesHooks& hooks = game_files_hooks();
  ui::game_files::Model model;
  if (hooks.platform_text) model.platform_words[static_cast<u8>(which)] = hooks.platform_text(which);
  return platform_word(model, which);
}

std::string storage_text(const game_files::ImportPaths& paths, u64 used, const std::string& device) {
  auto free = game_files::free_space_at(game_files_hooks(), paths.destination);
  // The platform's hook may give no figure; the second try goes without hooks.
  if (!free) free = game_files::free_space_at({}, paths.destination);
  // The 0 for an unknown free space is never seen, since the text chosen then has no place for it.
  return ui::game_files::fill(free ? "{used} · {free} free on this {device}" : "{used} on this {device}",
                              {{"used", size_text(used)}, {"free", size_text(free.value_or(0))}, {"device", device}});
}

void push_window_event(SDL_EventType type, SDL_Window* window, int width = 0, int height = 0) {
  SDL_Event event{};
  event.window.type = type;
  event.window.windowID = SDL_GetWindowID(window);
  event.window.data1 = width;
  event.window.data2 = height;
  SDL_PushEvent(&event);
}

std::pair<int, int> size_of(SDL_Window* window) {
  // Starts as 0 by 0, which is what remains if SDL can't tell the size.
  std::pair<int, int> size;
  SDL_GetWindowSize(window, &size.first, &size.second);
  return size;
}

// The screen has taken the events that told of it.
void announce_size(SDL_Window* window) {
  auto [width, height] = size_of(window);
  push_window_event(SDL_EVENT_WINDOW_RESIZED, window, width, height);
  // Reuses the two variables for pixels, so the event in window units has to be pushed first. At a
  // pixel density of 2, a window of 800 by 600 is announced here as 1600 by 1200.
  if (SDL_GetWindowSizeInPixels(window, &width, &height)) {
    push_window_event(SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED, window, width, height);
  }
  push_window_event(SDL_EVENT_WINDOW_SAFE_AREA_CHANGED, window);
}

}  // namespace

std::optional<game_files::ImportPaths> import_paths_of(const Options& options) {
  // Callers only check for nothing, so an exception ends here as a line on the error stream.
  try {
    const auto folder = import_destination();
    return folder ? std::optional{game_files::import_paths(*folder, data_folder_of(options))} : std::nullopt;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "zaqmire: the game files' data folder is not known: %s\n", error.what());
    return {};
  }
}

void fill_game_files_rows(const Options& options, ui::engine_settings::Dialog& dialog) {
  const auto paths = dialog.offered.game_files ? import_paths_of(options) : std::nullopt;
  if (!paths) return;
  const game_files::InstalledSummary installed = summarize_installed(game_files_hooks(), *paths);
  // Has to be set before storage_text below, which puts the name into its text.
  dialog.device_name = platform_text(GameFilesText::device);
  dialog.installed_first = ui::game_files::summary_text(parts_present(installed),
                                                        static_cast<u32>(installed.mods.size()), installed.demo_only);
  dialog.installed_second = storage_text(*paths, installed.bytes, dialog.device_name);
  dialog.files_place = platform_text(GameFilesText::files_location);
}

void open_game_files_manage(Runtime& runtime) {
  const Options& options = runtime.options;
  SDL_Window* window = runtime.sdl.window;
  const auto paths = import_paths_of(options);
  if (!paths || !window || !runtime.sdl.renderer) return;
  // Taken before the screen opens, to see afterwards whether the window was resized or turned
  // meanwhile.
  const auto size = size_of(window);
  // Returns only when the screen has ended. The request is a temporary that lives as long as this
  // call, and the screen's state refers to it throughout.
  const GameFilesResult result = run_game_files_screen(
      {.window = window,
       .renderer = runtime.sdl.renderer,
       .manage = true,
       .paths = *paths,
       .mod_choice = {options.content_roots.size() > 1 ? options.content_roots.front() : std::filesystem::path{},
                      options.mod_file, options.accept_unimplemented_hacks, &runtime.preferences.make().values},
       .preferences_file = options.preferences_file});
  if (size_of(window) != size) announce_size(window);
  // Looked up only now, as the dialog may be absent. The rows are counted again because the player
  // may have changed the files.
  if (ui::engine_settings::Dialog* dialog = engine_settings_dialog(runtime))
    fill_game_files_rows(runtime.options, *dialog);
  // The screen's loop used up the wish to quit, so it is pushed again for the game's own loop.
  if (result != GameFilesResult::quit) return;
  SDL_Event quit{};
  quit.type = SDL_EVENT_QUIT;
  SDL_PushEvent(&quit);
}

void apply_game_files_backups(const Options& options, bool keep) {
  if (const auto paths = import_paths_of(options)) apply_backup_setting(game_files_hooks(), *paths, keep);
}

}  // namespace zq::app
