// The fingers with which the check of the touch controls plays, and its cases.
#pragma once

#include <map>

#include "checks/controls/controls-run.h"
#include "ui/engine-settings/choices.h"

namespace zq::app::controls_check {

// A ControlsRun that plays with fingers. It owns the record of which are down, so a case that ends
// with one still down leaves it to reset.
class TouchRun : public ControlsRun {
 public:
  // The device of all fingers unless put_down is given another, which is how a case can play a
  // second device.
  static constexpr SDL_TouchID own_device = 28868;
  explicit TouchRun(Runtime& program);
  void reset() override;

  // These let no time pass.
  u64 put_down(FramePoint at, SDL_TouchID device = own_device);
  void move(u64 finger, FramePoint to);
  // Like move, this requires a finger that is down. Its number is of no use afterwards.
  void lift(u64 finger, u32 type = SDL_EVENT_FINGER_UP);

  void tap(FramePoint at, u64 rest_ms = 400);
  void tap(Control control, const std::string& label, std::optional<u8> item = {});
  void double_tap(FramePoint at);
  void hold_release(FramePoint at);
  void two_finger_tap(FramePoint at);
  u64 begin_drag(FramePoint from, FramePoint to, bool hold_first = false);  // the finger stays down
  void drag(FramePoint from, FramePoint to, bool hold_first = false);

  const touch_hud::Frame& frame() const;
  // The label only names the control in the failure's message; the search goes by control and
  // item.
  FramePoint control_point(Control control, const std::string& label, std::optional<u8> item = {}) const;
  FramePoint drawer_cell(const std::string& unit) const;
  FramePoint page_tile(const std::string& building) const;  // of the commander's build page
  void open_drawer();
  void impose_safe_area();  // that of a phone with a notch
  // Called with no arguments it sets the defaults, as reset does. It is const because it changes
  // the program's settings and nothing of the run's own.
  void set_touch_settings(ui::engine_settings::TouchDrag drag = {}, ui::engine_settings::TouchLatches latches = {},
                          bool left_handed = false) const;
  bool drawing_box() const;

  // Stays false until the check has asked the program, which needs a started match first.
  bool phone = false;

 private:
  // The device is kept so that motion and lift carry the same one as the touch that began them.
  struct HeldFinger {
    SDL_TouchID device;
    FramePoint at;
  };
  void send_finger(u32 type, u64 finger, const HeldFinger& state, FramePoint moved = {});
  std::map<u64, HeldFinger> held_;
  u64 next_finger_ = 1;
};

// clang-format off
using TouchCase = void(TouchRun&);
// These declare functions, not variables, since TouchCase is a function type. A new case needs its
// line here, a definition and an entry in a table of the check, or it never runs.
TouchCase case_phone_start_zoom, case_phone_layout, case_phone_safe_area, case_phone_left_handed, case_tablet_layout;
TouchCase case_overlay_area, case_phone_chat_line, case_phone_message_log, case_phone_kill_board, case_chat_line,
    case_message_log, case_placement_and_megamap;
TouchCase case_tap_selects, case_double_tap, case_tap_moves, case_box, case_hold_box_and_scroll, case_phone_scroll,
    case_phone_hold_box, case_queue, case_two_finger_clear, case_radial, case_same_as_mouse;
TouchCase case_pinch_and_pan, case_minimap, case_edges, case_phone_zoom;
TouchCase case_factory, case_phone_drawer_factory, case_placement, case_phone_drawer_placement;
TouchCase case_phone_rail, case_phone_no_reach, case_phone_more_info, case_help_tips, case_groups, case_select_menu,
    case_ignored_devices, case_modifiers, case_command_keys, case_pause_and_lifecycle;
// clang-format on

}  // namespace zq::app::controls_check
