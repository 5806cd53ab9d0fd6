// Trials of a driver that won't start, fails to show a frame, or loses its textures or its device.
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/output-layers.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/pictures/movies.h"
#include "base/scoped-value.h"
#include "checks/frames/presented-frames.h"
#include "checks/renderer-ladder/ladder.h"
#include "checks/renderer-ladder/trials.h"

namespace zq::app {
namespace {

using platform::render_probe::DeviceState;

// SDL gives null for a hint that isn't set and for a driver index out of range, and a string_view
// must not be built from null.
std::string_view text(const char* value) { return value ? value : ""; }

// Holds the noted attempts against SDL's own list of drivers, place by place: each but the last
// must have refused with a reason, and the last must be software. With a render fault asked for,
// the reason has to be the forced one.
void walk(RendererLadder& l) {
  const bool refused = l.runtime.options.render_fault.has_value();
  const std::vector<CreationAttempt>& attempts = l.host.attempts;
  l.expect(!l.host.driver_named, "SDL_RENDER_DRIVER is set; the check walks SDL's drivers");
  l.expect(!attempts.empty() && attempts.back().made, "no driver made the renderer");
  l.expect(l.host.facts.renderer == platform::render_probe::software_renderer,
           "the walk ended on " + l.host.facts.renderer + ", not software");
  for (std::size_t i = 0; i < attempts.size(); ++i) {
    const CreationAttempt& attempt = attempts[i];
    l.expect(attempt.driver == text(SDL_GetRenderDriver(static_cast<int>(i))),
             "attempt " + std::to_string(i) + " is not SDL's driver of that place");
    // The last attempt made the renderer, so the tests of a refusal below don't apply to it.
    if (i + 1 == attempts.size()) break;
    l.expect(!attempt.made, attempt.driver + " both refused and started");
    l.expect(!attempt.error.empty(), attempt.driver + " refused with no reason");
    l.expect(!refused || attempt.error == "refused by --render-fault create",
             attempt.driver + " was not refused by --render-fault create");
  }
  // The software renderer shows its frames through the window's surface, which SDL may itself put
  // on an accelerated driver. The hint at 0 keeps it from going back to one that has just refused.
  // With a single attempt nothing refused, and the hint isn't looked at.
  l.expect(attempts.size() == 1 || text(SDL_GetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION)) == "0",
           "the framebuffer hint is not 0 after a driver refused");
  const u64 before = l.run.frames_presented;
  l.draw(60);
  l.expect(l.run.frames_presented == before + 60 && !l.run.renderers_made_again,
           "the menu frames were not all presented");
}

// --- Present errors ---

void present(RendererLadder& l) {
  l.fresh_skirmish();
  // Read after the skirmish has started, so that only a rebuild caused by the forced failure
  // counts.
  const u32 made = l.run.renderers_made_again;
  l.provoke(RenderFaultPoint::present, l.fault_frame);
  l.expect(l.run.renderers_made_again == made + 1, "the renderer was not made again");
  // The host owns the renderer and the runtime holds a plain pointer to it. If the rebuild didn't
  // renew that pointer, the next draw would use a destroyed renderer.
  l.expect(l.runtime.sdl.renderer == l.host.renderer.get(), "the runtime kept the old renderer");
  l.expect_composed();
}

void loading_present(RendererLadder& l) {
  l.show_main_menu();
  const u32 made = l.run.renderers_made_again;
  // Armed before the skirmish starts, so that the failure falls on a frame of the loading screen.
  // A fault still set afterwards means that no frame met it.
  l.arm(RenderFaultPoint::present);
  l.start_skirmish();
  l.expect(!l.run.fault, "the forced failure never came");
  l.expect(l.run.renderers_made_again == made + 1, "the renderer was not made again");
  l.expect(l.run.rebuild_screen == Screen::loading, "the loading pump did not make it again");
  l.expect(l.run.rebuild_reason.empty(), "a rebuild still waits");
  l.expect_composed();
}

void texture(RendererLadder& l) {
  l.fresh_skirmish();
  l.draw();
  // A reference to the live layer: the tests below see it emptied by the failure and filled again
  // by the next frame.
  TiledTexture& hud = output_layers(l.runtime).hud;
  l.expect(!hud.pieces.empty(), "the match drew no HUD texture");
  bool refused = false;
  try {
    // A size of 0 by 0 can't be made, which forces the failure after the old texture is gone.
    // Pieces and grid must both be empty then, or the next frame could take the destroyed texture
    // for one that still fits.
    hud.ensure(l.runtime.sdl.renderer, opaque_layer_format(l.runtime), 0, 0, 0, SDL_BLENDMODE_NONE);
  } catch (const PresentError&) {
    refused = true;
  }
  l.expect(refused, "a texture of no size was made");
  l.expect(hud.pieces.empty() && !hud.grid.width && !hud.grid.height, "the destroyed texture was kept");
  l.expect_composed();
  l.expect(!hud.pieces.empty(), "the HUD texture was not made again");
}

// --- Resets ---

// `deliver` brings the event to the match by one of the ways that it can come.
template <class Deliver>
void reset_in_match(RendererLadder& l, u32 frames, Deliver&& deliver) {
  l.fresh_skirmish();
  l.draw(frames);
  // Without this, resets of earlier trials could add up with this one to a run of resets, which is
  // held against the driver, and the test for a single reset would fail.
  l.run.reset_watch = {};
  const u32 made = l.run.renderers_made_again, handled = l.run.resets_handled;
  const OutputLayers& layers = output_layers(l.runtime);
  // Makes sure that there is something to forget; with no textures drawn, the test after the
  // delivery would pass for nothing.
  l.expect(!layers.battlefield.pieces.empty(), "the match drew no world texture");
  deliver();
  l.expect(l.run.resets_handled == handled + 1, "the reset was not handled");
  l.expect(l.run.reset_screen == Screen::match, "the reset was taken on another screen");
  // Has to come before the next draw, which makes the textures again.
  l.expect(layers.hud.pieces.empty() && layers.battlefield.pieces.empty(), "the textures were not forgotten");
  l.expect_composed();
  l.expect(!layers.battlefield.pieces.empty(), "the world texture was not made again");
  l.expect(l.run.renderers_made_again == made, "a single reset made the renderer again");
}

void loading_reset(RendererLadder& l) {
  l.show_main_menu();
  l.run.reset_watch = {};
  const u32 handled = l.run.resets_handled;
  // Pushed and not dispatched: the event waits in the queue until the loading screen's pump takes
  // it out.
  l.push_render_event(SDL_EVENT_RENDER_DEVICE_RESET);
  l.start_skirmish();
  l.expect(l.run.resets_handled == handled + 1, "the load did not handle the reset");
  l.expect(l.run.reset_screen == Screen::loading, "the loading pump did not take the reset");
  l.expect_composed();
}

// Draining throws waiting input away, but a render event among it still has to be acted on. That
// it was handled is tested by reset_in_match, which calls this as its `deliver`.
void drain_reset(RendererLadder& l) {
  l.push_render_event(SDL_EVENT_RENDER_DEVICE_RESET);
  frontend_hosts(l.runtime).drain_input();
  l.expect(!SDL_HasEvent(SDL_EVENT_RENDER_DEVICE_RESET), "a render event was left in the queue");
}

// The key must leave the count alone and the reset must raise it by one, so that the caller finds
// exactly one reset handled.
void movie_reset(RendererLadder& l) {
  const u32 handled = l.run.resets_handled;
  SDL_Event key{};
  key.type = SDL_EVENT_KEY_DOWN;
  take_movie_event(l.runtime, key);
  l.expect(l.run.resets_handled == handled, "a key was taken as a reset");
  take_movie_event(l.runtime, l.render_event(SDL_EVENT_RENDER_DEVICE_RESET));
}

// --- Lost devices ---

void lost(RendererLadder& l) {
  l.fresh_skirmish();
  l.draw(l.fault_frame - 1);
  const u32 made = l.run.renderers_made_again;
  l.post_render_event(SDL_EVENT_RENDER_DEVICE_LOST);
  l.expect(!l.run.rebuild_reason.empty(), "the lost device asked for no rebuild");
  // The dispatch may only note the reason. The renderer is made again with the next frame, which
  // expect_composed brings about.
  l.expect(l.run.renderers_made_again == made, "the event dispatch made the renderer again itself");
  l.expect_composed();
  l.expect(l.run.renderers_made_again == made + 1, "the renderer was not made again");
}

// Some devices say that they are lost, and come back by themselves.
void lost_wait(RendererLadder& l) {
  l.fresh_skirmish();
  DeviceState state = DeviceState::lost;
  // The lambda holds `state` by reference, so assigning to it further down changes what the device
  // reports from then on.
  const base::ScopedValue device{l.host.faults.device_state, [&state] { return state; }};
  const u32 made = l.run.renderers_made_again;
  l.provoke(RenderFaultPoint::present, l.fault_frame);
  l.expect(l.run.device_lost_wait, "the failure did not wait for the device");
  l.expect(l.run.renderers_made_again == made, "a lost device's failure made the renderer again");
  l.expect(presented_frame(l.runtime).pixels.empty(), "a lost device's frame was read back");
  // A second failure during the wait must not lead to a rebuild either; the wait goes on until a
  // reset event arrives.
  l.provoke(RenderFaultPoint::present);
  l.expect(l.run.device_lost_wait && l.run.renderers_made_again == made, "the wait did not hold");
  l.post_render_event(SDL_EVENT_RENDER_TARGETS_RESET);
  l.expect(!l.run.device_lost_wait, "the reset did not end the wait");
  // With the device ready again, a failed present is an ordinary error and makes the renderer
  // again, as in `present`.
  state = DeviceState::ready;
  l.provoke(RenderFaultPoint::present);
  l.expect(l.run.renderers_made_again == made + 1, "a failure after the reset made no rebuild");
  l.expect_composed();
}

}  // namespace

void try_driver_walk(RendererLadder& l) {
  l.attempt("walk", [&] { walk(l); });
}

void try_present_errors(RendererLadder& l) {
  l.attempt("present", [&] { present(l); });
  l.attempt("loading-present", [&] { loading_present(l); });
  l.attempt("texture", [&] { texture(l); });
}

void try_device_resets(RendererLadder& l) {
  l.attempt("reset", [&] {
    // At least one frame is drawn before the reset, or there would be no textures to lose: a fault
    // frame of 5 gives 4 frames, and 1 gives 1 instead of 0.
    reset_in_match(l, std::max(l.fault_frame - 1, 1u), [&] { l.post_render_event(SDL_EVENT_RENDER_DEVICE_RESET); });
  });
  l.attempt("loading-reset", [&] { loading_reset(l); });
  l.attempt("drain-reset", [&] { reset_in_match(l, 1, [&] { drain_reset(l); }); });
  l.attempt("movie-reset", [&] { reset_in_match(l, 1, [&] { movie_reset(l); }); });
}

void try_lost_devices(RendererLadder& l) {
  l.attempt("lost", [&] { lost(l); });
  l.attempt("lost-wait", [&] { lost_wait(l); });
}

}  // namespace zq::app
