// What the touch controls do when they are pressed, tapped and held, and the sheets that they open.
#pragma once

#include "app/controls/touch/touch-state.h"

namespace zq::app::touch_dispatch_access {

// Latches and FORCE act for as long as they are pressed. `counts`: the press was not given up.
void press_control(Runtime&, const touch_hud::ControlRect& control, u64 now_ns);
void release_control(Runtime&, const touch_hud::ControlRect& control, bool counts, u64 now_ns);
void control_tap(Runtime&, const touch_hud::ControlRect& control, u64 now_ns);
bool control_hold(Runtime&, const touch_hud::ControlRect& control, u64 now_ns);  // true: no tap is to follow
void hold_force(Runtime&, bool on);

void open_sheet(Runtime&, touch_hud::Sheet sheet);
// `restore`: the side column goes back to the page of the selection, which the sheet may have turned.
void close_sheet(Runtime&, bool restore);
bool close_overlay(Runtime&);  // the ring of orders or else the sheet; false when neither is open

void take_back_build_order(Runtime&, std::size_t gadget);  // as the right button of a mouse does
void turn_build_ring_page(Runtime&, bool forward);         // beyond either end the pages go round

inline constexpr std::string_view self_destruct_tip = "Hold to self-destruct";
void show_tip(TouchState&, std::string_view text, touch_hud::Point at, u64 now_ns);

}  // namespace zq::app::touch_dispatch_access
