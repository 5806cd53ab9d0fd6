// The gamepads with which the check of the pad controls plays, and its cases.
#pragma once

#include "app/controls/pad/pad-devices.h"
#include "app/controls/pad/pad-state.h"
#include "checks/controls/controls-run.h"
#include "checks/pad/virtual-gamepad.h"

namespace zq::app::controls_check {

using pad_check::StandIn;
using pad_controls::PadButton;
using pad_controls::Side;
using pad_controls::Vec2;

inline constexpr Vec2 trackpad_centre{0.5f, 0.5f};
Vec2 wedge_direction(u32 wedge, u32 count);  // of length 1
std::string number_text(f64 number);

class PadRun : public ControlsRun {
 public:
  explicit PadRun(Runtime& program) : ControlsRun(program, "pad", "check") {}
  void reset() override;
  void set_pad_settings(ui::engine_settings::GyroPointer gyro = {},
                        pad_controls::Haptics haptics = pad_controls::Haptics::light) const;

  // On `pad`; a frame passes after each.
  void down(PadButton button);
  void up(PadButton button);
  void tap(PadButton button);
  void press(PadButton button);  // a tap, after which all has settled
  void hold(PadButton button);   // it stays down
  void tap_with(PadButton held, PadButton button);
  void push_stick(Side side, Vec2 to);  // for 400 ms
  void touch(Side side, Vec2 at);
  void lift(Side side, Vec2 at = trackpad_centre);

  FramePoint pointer() const { return {runtime.state.pointer_x, runtime.state.pointer_y}; }
  void point_at(FramePoint target, const std::string& what);  // with the right trackpad
  void point_at_button(const std::string& unit);
  void click_at(FramePoint target, const std::string& what);

  std::size_t build_button(const std::string& unit) const;
  u8 radial_slot(touch_hud::RadialItem item) const;
  void aim_radial(touch_hud::RadialItem item);  // the thumb stays down
  void aim_build(const std::string& unit);
  void begin_with_empty_lab();

  StandIn deck{StandIn::Model::steam_deck}, xbox{StandIn::Model::xbox};
  StandIn* pad = &deck;
};

// clang-format off
using PadCase = void(PadRun&);
PadCase case_no_pad, case_detection, case_pad_hud, case_xbox_fallback, case_grip_keys;
PadCase case_pointer, case_click, case_pad_box, case_right_button, case_pad_same_as_mouse, case_camera;
PadCase case_add, case_pad_queue, case_force, case_pad_groups, case_buttons, case_view_and_menu;
PadCase case_order_ring, case_build_ring, case_haptics, case_pad_placement;
// clang-format on

}  // namespace zq::app::controls_check
