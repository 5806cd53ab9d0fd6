// Touch state: the fingers on the screen, and the controls that they share with a gamepad.
#pragma once

#include "app/core/runtime/record.h"
#include "ui/touch/gestures.h"
#include "ui/touch/hud-layout.h"

namespace zq::ui::engine_settings {
struct EngineSettings;
}

namespace zq::app {

class Runtime;
struct TouchLayer;

namespace touch_gestures = ui::touch_gestures;
namespace touch_hud = ui::touch_hud;
using FramePoint = ui::pad_controls::Vec2;  // in pixels of the frame

touch_hud::Point floored(FramePoint point);
touch_hud::Point rounded(FramePoint point);
FramePoint frame_point(touch_hud::Point point);

// Who gets a finger is decided where it lands, for as long as it stays down.
enum class FingerClaim : u8 {
  none,
  control,  // also a panel of the touch controls, which swallows it
  gadget,   // of the game's side column
  radar,
  battlefield,
  frontend  // a menu, a dialog or a notice
};

struct ClaimedFinger {
  touch_gestures::FingerId id;
  FingerClaim claim = FingerClaim::none;
  touch_hud::ControlRect control;
  std::optional<std::size_t> gadget;
  std::string gadget_name;                // in a match
  touch_gestures::Recogniser recogniser;  // those of the battlefield share another one
  FramePoint position, landing_point;
  FramePoint press_point;  // inside the gadget, which it may have just missed
  FramePoint sent_point;   // where the game was last told that the mouse is
  FramePoint pinch_point;  // where it was when the last finger came down
  u64 landing_ns = 0;
  u8 clicks = 1;  // 2 for the second of a double tap
  bool travelled = false, left_control = false;
  bool held = false;
  bool hold_fired = false;  // the long one, that self-destructs
  bool pressed = false;     // the game was told of a press
  bool self_destruct_gadget = false, build_button = false;
};

enum class FingerDrag : u8 { none, box, pan, ghost };

struct TouchState {
  touch_hud::HudState hud;
  touch_hud::Viewport viewport;
  touch_hud::Frame frame;
  bool frame_valid = false;  // it is of the screen that shows

  // Rises with every change of what the controls look like.
  u32 revision = 0;
  touch_hud::HudState revised_hud;
  u64 revised_pictures = 0;
  Record<TouchLayer> layer;

  bool touch_seen = false, touch_forced = false;
  bool pointer_in_use = false;  // a mouse or a pen came after the last finger
  std::optional<touch_hud::ControlRect> pointer_press;

  touch_gestures::Recogniser recogniser;  // of the battlefield
  std::array<ClaimedFinger, 10> fingers{};
  FingerDrag drag = FingerDrag::none;
  FramePoint drag_point;
  std::optional<FramePoint> hover_point;  // of a finger that rests on the battlefield
  u16 pressed_unit = 0;                   // on which it landed, and which may have driven on
  struct Tap {
    u64 lifted_ns = 0;
    FramePoint at;
  };
  std::optional<Tap> last_tap;    // on a gadget; the next may make it a double one
  std::optional<Tap> beside_map;  // not for the map; what it was for may have gone with it

  bool placement_with_pointer = false;  // the armed building is a pad's, until a finger lands on the battlefield
  bool hold_placed = false;             // the lift that follows opens no ring
  u16 drawer_unit = 0;                  // whose build page it remembers

  u16 virtual_modifiers = 0;    // while a key or a click of the program's own making is handled
  f64 pan_remainder[2] = {};    // map pixels
  FramePoint inertia_velocity;  // pixels a second
  u64 inertia_waited_ns = 0;    // for the other finger to lift
  bool caught_glide = false;    // by the finger that came down first: its tap only stops the map
  bool auto_scrolling = false;
  u64 last_tick_ns = 0;
  bool* running_flag = nullptr;  // of the event that is being handled

  // For checks, which have no touch screen and keep their own time.
  bool accept_unknown_devices = false;
  std::optional<u64> clock_ns;
  std::optional<ui::display_layout::Insets> safe_area_override;
};
TouchState& touch_state(Runtime&);

bool touch_controls_active(const Runtime&);  // from the first finger on, or by an option
u8 touch_finger_count(const Runtime&);
f32 touch_control_scale(const ui::engine_settings::EngineSettings&);  // as the player wants them
f32 touch_px_per_point(Runtime&);
bool touch_phone_class(Runtime&);
FramePoint input_frame_size(Runtime&);         // in which fingers and pointers move
i32 finger_reach(Runtime&, f64 scale);         // in pixels of a dialog that is drawn at that scale
touch_hud::Viewport touch_viewport(Runtime&);  // of the match's layout as it is now

void touch_screen_changed(Runtime&);  // fingers that are down count no more

// While fingers are played with, the game's pointer shows only under one that rests on the battlefield.
struct TouchCursor {
  bool touch_owns_cursor = false, show = false;
  FramePoint point = {};
};
TouchCursor touch_cursor(Runtime&);

namespace touch_dispatch_access {

inline constexpr f32 reach_points = 22;  // by which a finger may miss

bool in_match(const Runtime&);
u64 now_ns(const Runtime&);
u32 hold_delay_ms(const ui::engine_settings::EngineSettings&);
f32 points_to_pixels(Runtime&, f32 points);
touch_gestures::Thresholds thresholds(Runtime&, bool battlefield);

// An event that is sent may change the screen, and with that end all fingers: ask again after each.
ClaimedFinger* finger_at(TouchState&, std::size_t slot, touch_gestures::FingerId id);
void reset_fingers(Runtime&);

}  // namespace touch_dispatch_access
}  // namespace zq::app
