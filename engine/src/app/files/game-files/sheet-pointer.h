// Sheet pointer: mouse and fingers as one pointer, for the full-window sheets. The first to press has it until it lets
// go.
#pragma once

#include <SDL3/SDL.h>

#include <optional>

#include "ui/game-files/sheet-layout.h"

namespace zq::app {

inline constexpr SDL_TouchID scripted_touch_screen = 26470;  // of self-checks: no device has it
inline constexpr f32 wheel_notch_points = 40, finger_reach_points = 22;

struct PointerInput {
  enum class Kind : u8 { down, move, up, cancelled, wheel };
  Kind kind;
  f32 x = 0, y = 0;  // pixels
  bool by_finger = false;
  f32 notches = 0;  // away from the player

  ui::game_files::Point point() const;
};

class SheetPointer {
 public:
  // Nothing for other events, and for those of others while one presses.
  std::optional<PointerInput> take(const SDL_Event& event, const ui::game_files::Viewport& viewport);

 private:
  enum class Holder : u8 { nobody, mouse, finger };
  std::optional<PointerInput> take_mouse(const SDL_Event& event, f32 scale);
  std::optional<PointerInput> take_finger(const SDL_TouchFingerEvent& finger, const ui::game_files::Viewport& viewport);

  Holder holder_ = Holder::nobody;
  SDL_TouchID touch_ = 0;
  SDL_FingerID finger_ = 0;
  f32 mouse_x_ = 0, mouse_y_ = 0;
};

// A press that may still become a drag of what scrolls.
class SheetDrag {
 public:
  explicit SheetDrag(const PointerInput& press) : press_(press), anchor_y_(press.y) {}

  i32 move_to(f32 y, const ui::game_files::Layout& layout);  // the points to scroll by
  bool dragging() const { return dragging_; }

 private:
  PointerInput press_;
  f32 anchor_y_;  // what was scrolled already
  bool dragging_ = false;
};

// A finger of a self-check, at a pixel.
void push_scripted_finger(SDL_EventType type, f32 x, f32 y, const ui::game_files::Viewport& viewport);

}  // namespace zq::app
