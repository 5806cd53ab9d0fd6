/*
 * Runs the game-files screen in a loop of its own and lets others look at it and act in a player's
 * place. The state lives on the stack of run_game_files_screen, so the facade and the references
 * it gives out are valid only until that returns. Taps and keys go through SDL's event queue,
 * while picker answers and the wish to quit are left in the state for a later pass.
 */
#include "app/files/game-files/screen/screen.h"

#include <ranges>

#include "app/core/options/program-version.h"
#include "app/files/game-files/screen/screen-state.h"

namespace zq::app {

using ui::game_files::Control;
using ui::game_files::Item;

GameFilesResult run_game_files_screen(const GameFilesScreenRequest& request) {
  // Without both nothing can be shown, so no state is built.
  if (!request.window || !request.renderer) return GameFilesResult::quit;
  GameFilesScreen::State state{request};
  while (!state.result) state.pass();
  return *state.result;
}

std::string game_files_version_text() { return std::string{"v"} + program_version; }

const ui::game_files::Model& GameFilesScreen::model() const { return state_.model; }
const ui::game_files::Layout& GameFilesScreen::layout() const { return state_.layout.sheet; }
const ui::game_files::Viewport& GameFilesScreen::viewport() const { return state_.window.viewport(); }
const touch_paint::Canvas& GameFilesScreen::canvas() const { return state_.window.canvas; }
touch_paint::FontStack* GameFilesScreen::fonts() const { return state_.window.fonts(); }
const game_files::RunSnapshot& GameFilesScreen::run() const { return state_.run_view; }
const game_files::ScanSnapshot& GameFilesScreen::scan() const { return state_.scan_view; }
bool GameFilesScreen::language_open() const { return state_.language_open; }
// Not called by the engine.
bool GameFilesScreen::picker_open() const { return state_.picker != nullptr; }
std::size_t GameFilesScreen::held_sources() const { return state_.held_sources.size(); }
bool GameFilesScreen::waits_for_events_only() const { return !state_.player_wait_ms(); }

const Item* GameFilesScreen::item(Control control) const {
  // Searched from the back: of two items with the same control, the one laid out last is found. An
  // empty control matches none.
  for (const Item& one : std::views::reverse(layout().items)) {
    if (control && one.control == control) return &one;
  }
  return nullptr;
}

bool GameFilesScreen::tap(Control control) {
  const Item* found = item(control);
  if (!found) return false;
  const ui::game_files::Rect& rect = found->rect;
  for (const SDL_EventType type : {SDL_EVENT_FINGER_DOWN, SDL_EVENT_FINGER_UP}) {
    // Down and up both hit the middle: x 100 and width 40 give 120.
    push_scripted_finger(type, static_cast<f32>(rect.x + rect.width / 2), static_cast<f32>(rect.y + rect.height / 2),
                         viewport());
  }
  return true;
}

void GameFilesScreen::press_key(SDL_Keycode key, SDL_Keymod modifiers) {
  SDL_Event event{};
  event.key.key = key;
  event.key.scancode = SDL_GetScancodeFromKey(key, nullptr);
  event.key.mod = modifiers;
  for (const bool down : {true, false}) {
    event.key.type = down ? SDL_EVENT_KEY_DOWN : SDL_EVENT_KEY_UP;
    event.key.down = down;
    // SDL copies the event into its queue, so the same struct can serve for the key's release.
    SDL_PushEvent(&event);
  }
}

void GameFilesScreen::answer_picker(PickerAnswer answer) {
  // Without an open picker the answer is dropped.
  if (state_.picker) state_.picker->put(std::move(answer));
}

void GameFilesScreen::request_quit() { state_.quit_asked = true; }

}  // namespace zq::app
