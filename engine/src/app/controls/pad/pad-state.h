// Pad state: the open gamepads, what is held on them, and the pointer and the rings that they steer.
#pragma once

#include <set>
#include <vector>

#include "app/controls/touch/touch-state.h"
#include "ui/pad/menu-repeat.h"
#include "ui/pad/pad-aim.h"
#include "ui/pad/pad-models.h"
#include "ui/pad/pad-timers.h"

struct SDL_Gamepad;

namespace zq::ui::engine_settings {
struct EngineSettings;
}

namespace zq::app {

namespace pad_controls = ui::pad_controls;

struct OpenPad {
  u32 id = 0;  // 0: the slot is free
  SDL_Gamepad* gamepad = nullptr;
  pad_controls::PadTraits traits;
};

// A button keeps the meaning that it had when it went down.
struct HeldButton {
  bool down = false;
  u64 pressed_ms = 0;
  pad_controls::Binding binding, tap_binding;
  pad_controls::HoldTimer hold;
  std::optional<touch_hud::Latch> latch;  // that it holds
  bool stick_deferred = false;            // it acts when it comes up, unless its stick is flicked meanwhile
};

// The mouse that a pad stands for.
struct PadMouse {
  u8 left_held = 0, right_held = 0;  // by so many buttons
  u8 click_count = 1;
  std::optional<touch_hud::ActionClass> left_uses;  // the latch that its click will have served
  bool right_on_build_button = false, drag_felt = false;
};

// The ring itself is the touch controls'; this is how a pad holds and aims it.
struct PadRing {
  enum class Kind : u8 { none, order, build };
  Kind kind = Kind::none;
  pad_controls::PadButton opener = {};
  bool held = false;  // else it was tapped, and stays open
  bool aimed_in_hold = false, by_pad = false;
  u64 opened_ms = 0;
  FramePoint anchor = {};  // where the pointer was
  pad_controls::WedgeAim aim{12};
  FramePoint aim_vector = {};
  u16 builder = 0;
  bool factory = false;
  std::optional<u64> destruct_since_ms = {};  // the aim rests on that wedge
};

// A stick that is held in one direction steps on by itself.
struct DirectionRepeat {
  pad_controls::MenuRepeat repeat;
  FramePoint direction;
  u32 steps(FramePoint wanted, u64 now_ms);
};

struct PadState {
  PadState() = default;
  PadState(const PadState&) = delete;
  PadState& operator=(const PadState&) = delete;
  ~PadState();

  std::array<OpenPad, 4> pads{};
  u32 active_pad = 0;      // that was used last
  std::set<u32> unopened;  // of which the player has been told
  bool input_seen = false, grip_keys_seen = false;
  u64 last_tick = 0;
  bool* running = nullptr;  // of the event that is being handled

  std::array<HeldButton, pad_controls::button_count> buttons{};
  std::array<pad_controls::TriggerButton, 2> triggers{};  // left and right, as are the sticks
  std::array<FramePoint, 2> sticks{};
  bool force_held = false;
  pad_controls::MenuRepeat menu_repeat;
  pad_controls::PadButton repeat_button = {};

  std::optional<FramePoint> pointer;
  PadMouse mouse;
  pad_controls::PadPointer right_pad, left_pad;
  pad_controls::StickCursor stick_cursor;
  pad_controls::GyroPointer gyro;
  pad_controls::FlickDetector flick;
  pad_controls::DoubleClick double_click;
  DirectionRepeat stick_repeat, wheel_repeat, gadget_repeat;
  bool minimap_mode = false, flicked = false;
  bool stick_aimed = false;         // a ring; it is the pointer again once it has come back to the middle
  std::vector<FramePoint> targets;  // units on the screen
  u64 last_move_ns = 0;
  std::optional<std::pair<i32, u16>> hover;  // the game's cursor and the unit under it, a frame ago

  PadRing ring;
  pad_controls::WedgeAim group_aim{touch_hud::group_count};
  u8 group_pick = 0;  // 0: none

  // For checks.
  bool forced_used = false;
  std::optional<u64> clock_override;

  HeldButton& operator[](pad_controls::PadButton button) { return buttons[static_cast<std::size_t>(button)]; }
};
PadState& pad_state(Runtime&);
pad_controls::PadSettings pad_settings(Runtime&);

namespace pad_access {

using namespace pad_controls;
inline constexpr u32 self_destruct_hold_ms = 1000;

u64 now_ns(Runtime&);
u64 now_ms(Runtime&);
OpenPad* active_pad(PadState*);  // null when none is open
PadTraits traits(PadState*);
MapContext map_context(Runtime&);
bool in_match(Runtime&);  // and no menu or dialog lies over it
Layer layer(Runtime&);
bool action_held(PadState&, Action action);

// Left and right change places for left-handed players.
PadButton physical(const ui::engine_settings::EngineSettings&, PadButton button);
Vec2 stick(PadState&, const ui::engine_settings::EngineSettings&, Side side);
bool stick_is_pointer(Runtime&);

}  // namespace pad_access
}  // namespace zq::app
