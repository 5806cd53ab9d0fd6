/*
 * Runs the render tiers check from the decision to skip it through to its closing report. It pins
 * the accelerated tier's settings, then compares the main menu, the loading screen and a running
 * match with their references, all through one TierCheck. The order matters: the loading screen
 * case starts the match that the later cases look at, and check_match picks the unit on which each
 * change of zoom centres the camera. A failure is thrown and ends the run, while a skip only sets
 * the exit code.
 */
#include "checks/render-tiers/render-tiers-check.h"

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/pixels/layer-scaling.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/renderer/renderer-host.h"
#include "app/match/match-clock.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/settings/apply-settings.h"
#include "checks/benchmark/combat-armies.h"
#include "checks/campaign/headless-campaign.h"
#include "checks/full-tier/full-tier-cases.h"
#include "checks/headless/headless-match.h"
#include "checks/match-units.h"
#include "checks/render-tiers/tier-cases.h"
#include "checks/render-tiers/tier-check.h"
#include "checks/reports.h"
#include "checks/self-checks.h"
#include "checks/visual-rules/visual-rules-check.h"
#include "ui/engine-settings/settings.h"

namespace zq::app {
namespace {

using namespace render_policy;

// Memory is tested first, so force_capable can lift the verdict on the renderer but not the memory
// threshold.
bool skipped(const Runtime& runtime, const RendererHost& host) {
  if (host.tier_inputs.memory < least_memory) {
    tell_render_tiers("skipped: the machine reports less than the 2 GiB threshold of memory");
    return true;
  }
  if (host.tier_inputs.assessment == Assessment::capable || runtime.options.force_capable) return false;
  tell_render_tiers("skipped: the renderer ", host.facts.renderer, " is not capable of the accelerated tier");
  return true;
}

// The card does all that it can, whatever this machine would start with.
void pin_ladder(const TierCheck& check, const RendererHost& host) {
  if (host.tier_inputs.function_test != FunctionTestState::passed)
    fail_render_tiers("the start-up function test did not pass");
  // A light machine or a Raspberry Pi is held to the quarter budget, and other machines to the
  // full one. Pixel art overrides both in the rung below.
  const bool small = host.start_inputs.light_machine || host.start_inputs.raspberry_pi;
  const CardFilter prescaling = small ? CardFilter::quarter_budget : CardFilter::full_budget;
  RenderRun& run = *check.runtime.render_run.get();
  // The rung has to be set before the tier is switched, since the decision made by the switch is
  // the one the later cases run under.
  run.forced_rung = LadderState{.smoothing = 2,
                                .reach = true,
                                .interface = true,
                                .card_filter = check.pixel_art ? CardFilter::pixel_art : prescaling};
  // Going off and then on puts the tier through an update in each direction with the forced rung
  // in place, whatever tier was active before.
  check.set_accelerated(false);
  check.set_accelerated(true);
  if (run.decision.tier != RenderTier::basic)
    fail_render_tiers("the tier decided for --hardware-acceleration=basic is not the accelerated tier");
}

// The menu's read-back is compared with a reference built from the same menu frame, after gamma,
// at the scale and filter the card would choose. The draw counter is read before the frame is
// drawn, so that a prescale during that frame shows up as a difference.
void check_main_menu(const TierCheck& check, i32 width, i32 height) {
  Runtime& runtime = check.runtime;
  check.resize_window(width, height);
  const u64 draws = check.prescale_draws();
  const FramePicture presented = check.card_frame();
  if (flat_painter(runtime) == FramePainter::processor)
    fail_render_tiers("the accelerated presentation stopped over the main menu");
  SDL_FRect box{};
  if (!SDL_GetRenderLogicalPresentationRect(runtime.sdl.renderer, &box))
    fail_render_tiers(std::string{"SDL_GetRenderLogicalPresentationRect: "} + SDL_GetError());
  // The read-back covers the letterbox and not the window, so the black bars take no part in the
  // comparison.
  if (presented.width != static_cast<u32>(box.w) || presented.height != static_cast<u32>(box.h))
    fail_render_tiers("the main menu's read-back is not its letterbox");

  const FramePicture menu = check.through_gamma(frontend_view(runtime).frame);
  const AcceleratedOutput& output = accelerated_output(runtime);
  const f64 scale = f64{box.w} / menu.width;
  const CardScale card =
      accelerated_card_scale(chrome_filter(output.ladder, scale), scale, menu.width, menu.height, output.screen_target);
  // Take a menu of 640x480. In a 1920x1080 window its letterbox is 1440x1080, the scale is 2.25
  // and 1440 % 640 leaves 160, so any filter may be used. In 1280x960 the scale is 2 and nothing
  // is left over, so the filter must be nearest and the draw counter must stand still.
  if (presented.width % menu.width == 0 && (card.filter != ScaleFilter::nearest || check.prescale_draws() != draws))
    fail_render_tiers("the main menu at a whole-number scale was drawn through a prescale target");
  // The reference takes the read-back's size, because the two are compared pixel by pixel over the
  // whole read-back.
  FramePicture reference{presented.width, presented.height, std::vector<u8>(presented.pixels.size())};
  check.draw_card_reference({menu.pixels.data(), menu.width, menu.height, menu.width}, card, whole_area(reference),
                            reference);
  const FrameComparison found = compare(presented, reference, whole_area(presented), {});
  tell_render_tiers("main menu at ", width, "x", height, ", scale ", scale, ", filter ", card, ": most ", found.most,
                    ", mean ", found.mean);
  if (!check.within_tolerance(found, scale))
    check.fail_with("menu", presented, "reference", reference,
                    "the main menu's presented frame strays from the card's reference");
}

// Starting a match is what draws the loading screen, so this case also leaves behind the running
// match that check_match needs.
void check_loading_screen(const TierCheck& check) {
  check.resize_window(1920, 1080);
  // A full run loads under the full tier, and the last line of the function goes back to basic for
  // the cases that follow.
  if (check.full_run) check.set_acceleration(HardwareAcceleration::full);
  const u64 draws = check.prescale_draws();
  // A campaign mission is started only if the options name both the campaign and the mission;
  // either one alone gives the benchmark skirmish.
  if (!check.runtime.options.campaign.empty() && check.runtime.options.mission) {
    start_headless_campaign_mission(check.runtime);
  } else {
    start_benchmark_skirmish(check.runtime);
  }
  if (flat_painter(check.runtime) == FramePainter::processor)
    fail_render_tiers("the accelerated presentation stopped over the loading screen");
  // With pixel art the counter is not required to rise, so the case then rests on the painter test
  // above.
  if (!check.pixel_art && check.prescale_draws() == draws)
    fail_render_tiers("the loading screen was not drawn by the card's filter");
  tell_render_tiers("the loading screen drew ", check.prescale_draws() - draws, " frames by the card's filter");
  if (check.full_run) check_full_loading(check);
  check.set_accelerated(true);
}

// The armies are spawned only if the data has both unit types. Either way the match moves on by
// 150 ticks before the first case looks at it.
void start_fight(Runtime& runtime) {
  if (type_named(runtime, "ARMPW") && type_named(runtime, "CORAK")) {
    spawn_combat_armies(runtime, 10);
  } else {
    tell_render_tiers("the data has no fight's units; the match's own are drawn");
  }
  for (u32 tick = 0; tick < 150; ++tick) step_match_simulation(runtime);
}

void check_switched_off(const TierCheck& check) {
  check.set_accelerated(false);
  for (const f32 zoom : {0.5f, 1.0f, 2.0f}) {
    check.set_zoom(zoom);
    const FramePicture presented = check.card_frame();
    // No tolerance applies here: any value of most other than zero fails, where the main menu may
    // stray within its tolerance.
    if (check.compare_canvas(presented, check.standard_frame()).most)
      fail_render_tiers("a frame after the accelerated presentation was switched off differs at zoom " +
                        zoom_text(zoom));
  }
}

// The check is taken by non-const reference because the unit is filled in here. That must come
// before the first set_zoom of the match, which centres the camera on it. The value 0 means that
// no unit was found.
void check_match(TierCheck& check) {
  Runtime& runtime = check.runtime;
  check.unit = first_local_unit(runtime);
  if (!check.unit) fail_render_tiers("found no local unit");
  if (runtime.options.native_density || engine_settings(runtime).native_density) check_native_density(check);
  check.set_accelerated(false);
  check.resize_window(1280, 960);
  start_fight(runtime);
  check_unscaled_zooms(check);
  check_full_models(check);
  check_scaled_zooms(check);
  check_zoom_ease(check);
  check_smooth_panning(check);
  check_visual_rule_overlays(check, std::array{Tier::off, Tier::basic});
  check_scaled_hud(check);
  check_map_end(check);
  // The full tier's cases need a run started with that tier. Any other run says that it leaves
  // them out and still passes.
  if (check.full_run) {
    check_full_render_tier(check);
    check_visual_rule_overlays(check, std::array{Tier::full});
  } else {
    tell_render_tiers("the Full cases need --hardware-acceleration=full; skipped");
  }
  // This comes last because it leaves the accelerated tier off, and because it then shows that
  // nothing of the earlier tiers lingers in the standard frames.
  check_switched_off(check);
}

}  // namespace

// Missing requirements throw, but a machine that is not up to the check gets check_skipped_code
// and a normal return, so that a skip can be told from both a pass and a failure.
void check_render_tiers(Runtime& runtime) {
  const RendererHost* host = renderer_host(runtime);
  if (!runtime.sdl.window || !runtime.sdl.renderer || !host || !host->renderer)
    fail_render_tiers("needs the SDL renderer and the renderer host that made it");
  if (skipped(runtime, *host)) {
    runtime.state.exit_code = check_skipped_code;
    return;
  }
  if (!flag_asks_for_card(runtime.options.hardware_acceleration))
    fail_render_tiers("needs --hardware-acceleration, which switches the accelerated tier on");
  // The unit is left out here, since there is no match yet to take it from.
  TierCheck check{.runtime = runtime,
                  .folder = report_folder,
                  .software = host->facts.renderer == platform::render_probe::software_renderer,
                  .pixel_art = probe_pixelart(runtime.sdl.renderer, nullptr),
                  .full_run = runtime.options.hardware_acceleration == HardwareAcceleration::full};
  // The folder has to exist before the first case fails, as fail_with writes its pictures there.
  std::filesystem::create_directories(check.folder);
  pin_ladder(check, *host);
  check_main_menu(check, 1920, 1080);
  check_main_menu(check, 1280, 960);
  check_loading_screen(check);
  check_match(check);
  tell_render_tiers("the accelerated presentation draws within its references at every zoom, with ",
                    accelerated_output(runtime).counts.made, " textures made and ", check.prescale_draws(),
                    " prescale draws; pictures in ", path_to_utf8(check.folder));
}

}  // namespace zq::app
