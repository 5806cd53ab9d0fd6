/*
 * Saves the screen under a name made of the date and, in a match, the map and its players.
 * `capture_named_screenshot` gathers these parts once, then counts up from 0 until the name is
 * free in the screenshots folder. Building the name touches no disk, so it can be repeated for
 * each number.
 */
#include "app/drawing/output/captures/named-screenshots.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstring>
#include <optional>

#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/drawing/output/captures/captures.h"
#include "app/files/user-folder/player-folder.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

// Empty when the time can't be had, and the name then simply lacks a date. The slashes turn into
// underscores in `screenshot_file_name`.
std::string date_prefix() {
  SDL_Time now = 0;
  SDL_DateTime date{};
  if (!SDL_GetCurrentTime(&now) || !SDL_TimeToDateTime(now, &date, true)) return {};
  char text[48];
  std::snprintf(text, sizeof text, "%02d/%02d/%02d - ", date.month, date.day, std::abs(date.year % 100));
  return text;
}

std::optional<ScreenshotScene> shown_scene(Runtime& runtime) {
  if (runtime.state.screen != Screen::match || !runtime.match) return {};
  ScreenshotScene scene{selected_map(runtime).name, {}};
  for (std::size_t slot = 0; slot < scene.players.size(); ++slot) {
    const Player& player = runtime.match->world.players[slot];
    // A name that fills its array may have no terminator, hence the bound. Inactive slots stay
    // empty and are left out of the file's name.
    if (player.active) scene.players[slot].assign(player.name, strnlen(player.name, sizeof player.name));
  }
  return scene;
}

}  // namespace

// Map "Isle" with players "A", none and "B" and number 3 gives "Isle - A, B 0003.pcx" after the
// prefix; without a scene the ending is "SHOT0003.pcx".
std::string screenshot_file_name(std::string_view prefix, const ScreenshotScene* scene, i32 number) {
  std::string name{prefix};
  if (scene) {
    name += scene->map + " - " + scene->players[0];
    for (std::size_t slot = 1; slot < scene->players.size(); ++slot) {
      if (!scene->players[slot].empty()) name += ", " + scene->players[slot];
    }
  }
  std::ranges::replace_if(
      name, [](char c) { return std::strchr("\\/:*?\"<>|", c) != nullptr; }, '_');
  char ending[24];
  std::snprintf(ending, sizeof ending, "%s%.4i.pcx", scene ? " " : "SHOT", number);
  return name + ending;
}

void capture_named_screenshot(Runtime& runtime) {
  // Set first, so that each way out before a successful save leaves the failure text standing.
  runtime.state.status_text = "error writing screenshot";
  const fs::path folder = screenshots_place(runtime);
  if (folder.empty()) return;
  const std::string prefix = date_prefix();
  const auto scene = shown_scene(runtime);
  std::string name;
  std::error_code unreadable;
  i32 number = 0;
  // If the check itself fails, `exists` returns false and the loop ends, leaving it to
  // `save_frame` to succeed or fail.
  do name = screenshot_file_name(prefix, scene ? &*scene : nullptr, number++);
  while (fs::exists(folder / path_from_utf8(name), unreadable));
  if (save_frame(runtime, folder / path_from_utf8(name))) runtime.state.status_text = name;
}

}  // namespace zq::app
