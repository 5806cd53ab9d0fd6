// Sheet window: the game's window, lent to a full-window sheet that is painted by the processor.
#pragma once

#include <SDL3/SDL.h>

#include <memory>
#include <string>

#include "app/core/painting/painter-text.h"
#include "app/files/game-folder/chooser/renderer-scope.h"
#include "ui/game-files/sheet-layout.h"

namespace zq::app {

// Leaves the renderer and the pointer as it found them.
class SheetWindow {
 public:
  // `owner` is for messages: "the folder chooser".
  SheetWindow(SDL_Window* window, SDL_Renderer* renderer, std::string owner);
  ~SheetWindow();
  SheetWindow(const SheetWindow&) = delete;
  SheetWindow& operator=(const SheetWindow&) = delete;

  const ui::game_files::Viewport& viewport() const { return viewport_; }
  touch_paint::FontStack* fonts() const { return fonts_.get(); }  // null when they are missing

  bool refresh_viewport();                 // true when it has changed
  bool take_window_event(u32 event_type);  // true when the picture must be shown anew
  void paint(const ui::game_files::Layout& layout);
  bool present();  // the canvas; true when a frame went to the screen

  touch_paint::Canvas canvas;

 private:
  bool make_texture();
  void drop_texture();

  SDL_Window* window_;
  SDL_Renderer* renderer_;
  std::string owner_;
  RendererScope scope_;
  bool pointer_was_shown_;
  std::unique_ptr<touch_paint::FontStack> fonts_;
  ui::game_files::Viewport viewport_;
  SDL_Texture* texture_ = nullptr;
};

}  // namespace zq::app
