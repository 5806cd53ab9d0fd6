#include "checks/pad/pad-check.h"

#include "app/core/window/sdl-start.h"
#include "checks/pad/pad-run.h"

namespace zq::app {
namespace {

using namespace controls_check;

constexpr struct {
  const char* name;
  PadCase* run;
} cases_with_a_pad[] = {{"K16 slim pad HUD", case_pad_hud},
                        {"K1 pointer, hover and edge", case_pointer},
                        {"K2 click and double press", case_click},
                        {"K3 box", case_pad_box},
                        {"K4 L2 clear and factory -1", case_right_button},
                        {"K5 ADD grip and chip", case_add},
                        {"K6 QUEUE and x5", case_pad_queue},
                        {"K7 FORCE", case_force},
                        {"K8 groups layer", case_pad_groups},
                        {"K9 order ring", case_order_ring},
                        {"K10 build ring", case_build_ring},
                        {"K11 camera", case_camera},
                        {"K12 buttons, D-pad and SELECT", case_buttons},
                        {"K13 View, Menu and menu focus", case_view_and_menu},
                        {"K15 haptics", case_haptics},
                        {"K17 same as the mouse", case_pad_same_as_mouse},
                        {"K18 placement by pad", case_pad_placement},
                        {"X1 Xbox fallback", case_xbox_fallback},
                        {"X2 F13 to F16", case_grip_keys}};

}  // namespace

void check_pad_controls(Runtime& runtime) {
  PadRun run{runtime};
  run.start_skirmish();
  run.run_case("X0 no pad", [&] { case_no_pad(run); });
  start_gamepads();
  // A note, so the cases still run and show what fails without the subsystem.
  if (!SDL_WasInit(SDL_INIT_GAMEPAD)) {
    run.notes.push_back("start_gamepad_subsystem did not start SDL's gamepad subsystem [dispatch]");
  }
  run.run_case("K0 detection and route", [&] { case_detection(run); });
  // Set after X0 and K0, since both expect pad_used() to be false at first.
  pad_state(runtime).forced_used = true;
  for (const auto& one : cases_with_a_pad) run.run_case(one.name, [&] { one.run(run); });
  run.deck.detach();
  run.xbox.detach();
  run.report("Steam Deck and Xbox stand-ins");
}

}  // namespace zq::app
