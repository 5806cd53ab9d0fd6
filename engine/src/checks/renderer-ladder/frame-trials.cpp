// Trials of a driver that goes on working, but slowly, with the processor's rounding changed, or with small textures.
#include "app/core/clocks/frame-clock.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/output-layers.h"
#include "app/match/menus/pause-menu.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/match-host.h"
#include "base/float-precision.h"
#include "base/scoped-value.h"
#include "checks/match-dialogs/panel-clicks.h"
#include "checks/renderer-ladder/ladder.h"
#include "checks/renderer-ladder/trials.h"
#include "ui/engine-settings/dialog/dialog.h"

namespace zq::app {
namespace {

using base::ScopedValue;

// The count is taken before the forced stall and compared after it. An unchanged count is proof
// enough, since provoke throws if the stall never came.
void expect_stall_passed_over(RendererLadder& l, const std::string& reason) {
  const u32 count = l.run.stall_watch.count;
  l.provoke(RenderFaultPoint::stall);
  l.expect(l.run.stall_watch.count == count, "a stall " + reason + " counted");
}

// Sets up one excuse after another and takes each away before the next, so that a stall passed
// over can be put down to that excuse alone. The idle wait is put back when the function ends.
void pass_unsteady_stalls_over(RendererLadder& l) {
  constexpr u64 long_ago_ns = 6'000'000'000;
  PresentClocks& clocks = l.run.clocks;
  clocks.unsteady_until = 0;
  clocks.screen_since = frame_pacing::steady_now_ns();
  expect_stall_passed_over(l, "in a match's first 5 s");

  // The first excuse lasts 5 s, so a start 6 s in the past is clear of it by one second, and no
  // trial has to wait for the time to pass.
  clocks.screen_since -= long_ago_ns;
  l.expect(!take_render_event(l.runtime, l.render_event(SDL_EVENT_WINDOW_RESIZED)),
           "a resize was kept from the screens");
  expect_stall_passed_over(l, "just after a resize");

  // A span left open by the resize would excuse the next stall in place of the idle wait.
  clocks.unsteady_until = 0;
  const ScopedValue idle{frame_clock(l.runtime).wait, frame_pacing::FrameWait::events};
  expect_stall_passed_over(l, "at the idle rate");
}

// The excused stalls come first, and nothing may be logged for them. If one were counted, the log
// would come before the third stall of the steady run and the loop below would fail.
void stall(RendererLadder& l) {
  l.fresh_skirmish();
  // The usual fault_frame of 10 draws nine frames here; a fault_frame of 1 gives 0, which max
  // raises to one frame.
  l.draw(std::max(l.fault_frame - 1, 1u));
  const ScopedValue focused{l.runtime.state.window_focused, true};
  const u32 made = l.run.renderers_made_again, logs = l.run.stall_logs;
  pass_unsteady_stalls_over(l);
  l.expect(l.run.stall_logs == logs, "a stall that did not count was logged");
  // Stalls one and two must stay out of the log. The third writes one line and the fourth adds
  // none.
  for (u32 early = 0; early < 2; ++early) {
    l.provoke(RenderFaultPoint::stall);
    l.expect(l.run.stall_logs == logs, "a stall was logged before the third");
  }
  l.provoke(RenderFaultPoint::stall);
  l.expect(l.run.stall_logs == logs + 1, "three stalls were not logged once");
  l.provoke(RenderFaultPoint::stall);
  l.expect(l.run.stall_logs == logs + 1, "a fourth stall was logged again");
  l.expect(l.run.renderers_made_again == made, "a stall made the renderer again");
}

// Changes the rounding twice under a guard that counts its reports. Both times the mode must be
// put back, yet the count has to be 1 after the second round as well, so a repeated change is
// mended without a second report.
void float_control(RendererLadder& l) {
  using namespace base::float_precision;
  l.fresh_skirmish();
  u32 reports = 0;
  // It captures nothing, so it can stand as a plain function pointer; the counter comes in through
  // the void pointer that the guard holds.
  const auto count = [](void* counter, const FloatControl&, const FloatControl&) { ++*static_cast<u32*>(counter); };
  const ScopedValue watched{program_float_control(),
                            FloatControlGuard{program_float_control().expected, &reports, count}};
  for (const u32 presents : {l.fault_frame, 1u}) {
    l.provoke(RenderFaultPoint::floating, presents);
    l.expect(float_control_matches(program_float_control().expected), "the rounding mode was not put back");
    l.expect(reports == 1, "the change was not reported once");
  }
}

// The limit is set before the match is drawn, so the layers are built under it. A window 2560 wide
// passes 2048 while its height of 1440 does not, which is enough to need more than one piece.
void tiles(RendererLadder& l) {
  const ScopedValue limit{l.host.faults.texture_limit, 2048u};
  l.show_main_menu();
  l.resize(2560, 1440);
  l.start_skirmish();
  l.expect_composed();
  const OutputLayers& layers = output_layers(l.runtime);
  l.expect(layers.battlefield.pieces.size() > 1, "the world was not tiled");
  l.expect(layers.frontend_layer.pieces.empty(), "a front-end texture was made past the limit");

  show_match_pause_menu(l.runtime);
  press_panel_gadget(l.runtime, "HELP");
  l.expect(top_panel_is("HELP"), "HELP did not open HELP.GUI");
  l.expect_composed("-help");
  l.expect(layers.dialogs.pieces.size() > 1, "the dialog layer was not tiled");
  press_panel_gadget(l.runtime, "OK");

  // The scoped limit above still puts back the value from before the trial, not 2048.
  l.host.faults.texture_limit = 512;  // the layer of the settings is no larger than they are
  open_engine_settings_in_match(l.runtime, ui::engine_settings::DialogKind::engine);
  l.expect(engine_settings_dialog(l.runtime), "the ZQ settings did not open");
  l.expect_composed("-settings");
  l.expect(layers.settings_dialog.pieces.size() > 1, "the ZQ settings layer was not tiled");
}

}  // namespace

void try_stalls(RendererLadder& l) {
  l.attempt("stall", [&] { stall(l); });
}

void try_float_control(RendererLadder& l) {
  l.attempt("float", [&] { float_control(l); });
}

void try_small_textures(RendererLadder& l) {
  l.attempt("tiles", [&] { tiles(l); });
}

}  // namespace zq::app
