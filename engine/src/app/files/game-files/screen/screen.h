// Game-files screen: brings the player's game files in at the first start, and manages them later. It has a loop of its
// own; the game's waits meanwhile.
#pragma once

#include <SDL3/SDL.h>

#include "app/core/painting/painter-text.h"
#include "app/files/game-files/source/source-scan.h"
#include "app/files/game-files/staging/import-run.h"
#include "app/files/game-files/staging/recovery.h"
#include "app/files/game-folder/game-directory.h"
#include "ui/game-files/screen-layout.h"

namespace zq::app {

struct RendererHost;

// The open screen, for those who use it in a player's place.
class GameFilesScreen {
 public:
  struct State;
  explicit GameFilesScreen(State& state) : state_(state) {}

  const ui::game_files::Model& model() const;
  const ui::game_files::Layout& layout() const;
  const ui::game_files::Viewport& viewport() const;
  const touch_paint::Canvas& canvas() const;
  touch_paint::FontStack* fonts() const;
  const ui::game_files::Item* item(ui::game_files::Control control) const;  // null when it isn't laid out
  const game_files::RunSnapshot& run() const;
  const game_files::ScanSnapshot& scan() const;
  bool language_open() const;
  bool picker_open() const;
  std::size_t held_sources() const;
  bool waits_for_events_only() const;  // as it would without a pass hook

  // These take effect in the next pass.
  bool tap(ui::game_files::Control control);  // false when it isn't laid out
  void press_key(SDL_Keycode key, SDL_Keymod modifiers = 0);
  void answer_picker(PickerAnswer answer);
  void request_quit();

 private:
  State& state_;
};

struct GameFilesScreenRequest {
  SDL_Window* window = nullptr;
  SDL_Renderer* renderer = nullptr;
  RendererHost* renderer_host = nullptr;  // only at the start
  bool manage = false;                    // the game runs from the files
  game_files::ImportPaths paths{};
  game_files::RecoveryResult recovery{};
  GameFilesNeeded needed{};
  ModChoice mod_choice{};
  std::optional<std::filesystem::path> preferences_file{};   // none: the player's own
  std::function<void(GameFilesScreen& screen)> pass_hook{};  // after each pass
};

enum class GameFilesResult : u8 {
  finished,  // the game folder may be there now
  left,      // the player has done managing
  quit
};
GameFilesResult run_game_files_screen(const GameFilesScreenRequest& request);

std::string game_files_version_text();

}  // namespace zq::app
