// The state of the chooser screen while it is open, and the steps that change it.
#pragma once

#include <SDL3/SDL.h>

#include "app/files/game-files/sheet-pointer.h"
#include "app/files/game-files/sheet-window.h"
#include "app/files/game-folder/game-directory.h"
#include "ui/folder-chooser/chooser-model.h"
#include "ui/pad/menu-repeat.h"

namespace zq::app {

struct Options;
struct RendererHost;

inline constexpr f32 stick_rest = 0.2f;  // of the right stick, which scrolls

enum class Direction : u8 { none, up, down, left, right };
struct ChooserPad {
  std::vector<SDL_Gamepad*> pads;
  Direction held = Direction::none;  // moves on by itself
  bool held_by_stick = false;
  ui::pad_controls::MenuRepeat repeat;
  Direction stick = Direction::none;
  f32 left_x = 0, left_y = 0, right_y = 0;
  f32 scroll_rest = 0;  // less than a point
  u64 last_tick = 0;
};

class ChooserScreen {
 public:
  ChooserScreen(const Options& options, SDL_Window* window, RendererHost& host, const GameFilesNeeded& needed);
  ~ChooserScreen();
  ChooserScreen(const ChooserScreen&) = delete;
  ChooserScreen& operator=(const ChooserScreen&) = delete;

  std::optional<GameDirectory> run();

  // Folders: in folder-browsing.
  void browse_to(const std::filesystem::path& target);
  void pick(const std::filesystem::path& folder, std::optional<u16> install_row = {});
  std::filesystem::path start_folder() const;

  void act(const ui::folder_chooser::Target& target);

  ui::folder_chooser::Model model;
  ui::folder_chooser::UiState ui;
  ui::folder_chooser::Layout layout;

 private:
  // Events: in chooser-events.
  void handle_event(const SDL_Event& event);
  void take_key(const SDL_KeyboardEvent& key);
  void take_pointer(const PointerInput& input);
  void take_pad_event(const SDL_Event& event);
  void take_pad_button(u8 button);
  void take_left_stick();
  void open_pad(SDL_JoystickID id);
  void close_pad(SDL_JoystickID id);
  void hold(Direction direction, bool by_stick);
  void release_hold();
  void step_held(u32 steps);
  void scroll_by_stick();
  void press_key(ui::folder_chooser::Key key);

  void browse_with_dialog();
  void fill_places();
  void fill_entries();
  void judge_folder();

  void lay_out_now();
  void lay_out_if_due();
  void paint();
  void change() { dirty_ = relayout_ = true; }
  void finish(std::optional<GameDirectory> chosen);

  const Options& options_;
  RendererHost& host_;
  GameFilesNeeded needed_;
  SheetWindow window_;
  bool dirty_ = true, relayout_ = true, done_ = false;
  std::optional<GameDirectory> chosen_;

  SheetPointer pointer_;
  std::optional<SheetDrag> press_;
  ChooserPad pad_;

  std::filesystem::path home_, current_folder_;
  std::vector<std::filesystem::path> place_paths_, entry_paths_;  // of the model's places and entries
  std::string kept_notice_;                                       // of the start list, while the browser shows
};

}  // namespace zq::app
