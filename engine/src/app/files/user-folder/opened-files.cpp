/*
 * Passes mod packages that SDL reports as dropped to the install queue, and supplies the opener
 * that shows a folder in the file manager. Each drop goes through take_drop, whether the event
 * watch sees it arrive or watch_opened_files finds it waiting. The opener uses the platform's hook
 * if one is set, else SDL_OpenURL.
 */
#include "app/files/user-folder/opened-files.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <exception>

#include "app/core/options/names.h"
#include "app/core/services/platform-hooks.h"
#include "app/core/text/text-paths.h"
#include "app/files/mods/install-queue.h"

namespace zq::app {
namespace {

constexpr const char* not_opened = "The file manager could not open it.";

void take_drop(const SDL_Event& event) {
  if (event.type != SDL_EVENT_DROP_FILE || !event.drop.data) return;
  // An exception must not pass through SDL, which calls this from C code, nor leave
  // watch_opened_files, which is noexcept.
  try {
    const std::filesystem::path file = path_from_utf8(event.drop.data);
    if (mod_install::names_mod_package(file)) {
      mod_install::post_mod_file(file);
    } else {
      std::fprintf(stderr, "zaqmire: a file opened in the game is no mod package and is left: %s\n", event.drop.data);
    }
  } catch (const std::exception& error) {
    std::fprintf(stderr, "zaqmire: a file opened in the game is lost: %s\n", error.what());
  }
}

bool take_dropped_file(void*, SDL_Event* event) {
  if (event) take_drop(*event);
  return true;
}

}  // namespace

void watch_opened_files() noexcept {
  SDL_RemoveEventWatch(take_dropped_file, nullptr);  // never twice
  if (!SDL_AddEventWatch(take_dropped_file, nullptr)) {
    std::fprintf(stderr, "zaqmire: files opened in the game cannot be watched: %s\n", SDL_GetError());
  }
  // The watch isn't told of events queued before it was added. Up to 16 are peeked at and stay in
  // SDL's queue. On failure count is negative and the loop does nothing.
  SDL_Event waiting[16];
  const int count =
      SDL_PeepEvents(waiting, std::size(waiting), SDL_PEEKEVENT, SDL_EVENT_DROP_FILE, SDL_EVENT_DROP_FILE);
  for (int i = 0; i < count; ++i) take_drop(waiting[i]);
}

FolderOpener system_folder_opener() {
  return [](const std::filesystem::path& folder) -> FolderOpening {
    if (const auto& open = platform_hooks().open_folder) {
      std::string error;
      if (open(path_to_utf8(folder), error)) return {true, "", ""};
      return {false, not_opened, error};
    }
    if (SDL_OpenURL(file_uri(folder).c_str())) return {true, "", ""};
    return {false, not_opened, "the system did not open " + path_to_utf8(folder) + ": " + SDL_GetError()};
  };
}

}  // namespace zq::app
