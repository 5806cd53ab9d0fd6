/*
 * Keeps one set of hooks for the whole program, empty until set_game_files_hooks replaces it; an
 * import needs both `capabilities` and `game_folder`.
 */
#include "app/files/game-files/hooks.h"

#include <utility>

namespace zq::app {
namespace {

GameFilesHooks& installed_hooks() {
  static GameFilesHooks hooks;
  return hooks;
}

}  // namespace

const GameFilesHooks& game_files_hooks() { return installed_hooks(); }
void set_game_files_hooks(GameFilesHooks hooks) { installed_hooks() = std::move(hooks); }
bool game_files_import_offered(const GameFilesHooks& hooks) { return hooks.capabilities && hooks.game_folder; }

}  // namespace zq::app
