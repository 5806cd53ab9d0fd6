// A match on a renderer that magnifies its battlefield.
#include <gtest/gtest.h>

#include <numeric>

#include "../output-window.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/accelerated/render-tier.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/match-layers.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/render.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/drawing/renderer/renderer-host.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/drawing/scene/scaled-scene.h"
#include "app/match/match-clock.h"
#include "app/match/menus/outcome.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/match-pictures.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/screen-packages.h"
#include "assets/store/asset-store.h"
#include "checks/benchmark/combat-armies.h"
#include "checks/frames/presented-frames.h"
#include "checks/headless/headless-match.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"
#include "support/places.h"
#include "ui/screens/screen-registry.h"

using namespace zq;
using namespace zq::app;
using namespace zq::app::render_policy;

namespace {

// A running skirmish with two armies, drawn by a renderer that the host creates with acceleration
// forced on. Seed, clock and number of ticks are fixed, so two battles can be compared pixel by
// pixel even when their threads or texture limits differ.
struct Battle {
  test::TemporaryFolder folder;
  AssetStore assets{test::program_folder() / "Content", 10'000};
  test::HiddenWindow hidden{800, 600};
  RendererHost host;
  std::unique_ptr<Runtime> program;

  explicit Battle(u32 threads = 2, u32 texture_limit = 0) {
    assets.discover("", {});
    Options options;
    options.game_dir = test::program_folder() / "Content";
    options.preferences_file = folder / "preferences.conf";
    options.mute = options.unattended = options.fixed_clock = options.force_capable = true;
    options.hardware_acceleration = HardwareAcceleration::basic;
    options.seed = 1;
    options.draw_threads = threads;
    // A window can have only one renderer, so the one that came with it must go before the host
    // creates its own. The null left behind keeps the window's destructor from destroying it
    // twice.
    SDL_DestroyRenderer(std::exchange(hidden.renderer, nullptr));
    RenderFaultHooks faults;
    faults.texture_limit = texture_limit;
    faults.machine_memory = u64{8} << 30;
    host.create(hidden.window, faults);
    host.decide_start_tier({.option = options.hardware_acceleration, .force_capable = true});
    program = std::make_unique<Runtime>(options, assets, Extension{}, hidden.window, host.renderer.get(), &host);
    program->render_run.get()->forced_rung = {
        .smoothing = 2, .reach = true, .interface = true, .card_filter = CardFilter::full_budget};
    start_benchmark_skirmish(*program);
    spawn_combat_armies(*program, 8);
    for (u32 tick = 0; tick < 60; ++tick) step_match_simulation(*program);
    park_pointer(*program);
  }
  ~Battle() {
    // The program draws with the host's renderer and must end first. The window outlives both, as
    // a member destroyed after this body.
    program.reset();
    host.destroy();
  }
  AcceleratedOutput& output() { return accelerated_output(*program); }
  FramePicture frame_at(f32 zoom) {
    // The camera starts afresh, so an earlier zoom or scroll leaves no trace in this frame.
    match_camera(*program) = {};
    set_check_zoom(*program, zoom);
    center_camera_on_unit(*program, first_local_unit(*program));
    return presented_frame(*program);
  }
  // The pictures as they are, without drawing them anew.
  FramePicture present_again() {
    FramePicture frame;
    output_layers(*program).capture_target = &frame;
    present_match_layers(*program);
    // The target is a local picture, and the pointer must not outlive it.
    output_layers(*program).capture_target = nullptr;
    return frame;
  }
  u64 differing(const FramePicture& a, const FramePicture& b) {
    // Counts differing pixels within the battlefield only; the interface around it does not
    // matter.
    return compare(a, b, battlefield_area(*program), {}).differing;
  }
};

}  // namespace

TEST(AcceleratedMatch, ScaledScenesAreTheSameForAnyNumberOfThreads) {
  const auto frames = [](u32 threads) {
    Battle battle{threads};
    std::vector<std::vector<u8>> seen;
    // One zoom below 1 and one above it, because the two are scaled in different ways.
    for (const auto& [zoom, kind] : {std::pair{0.6f, ScalingKind::reduced}, {1.37f, ScalingKind::magnified}}) {
      battle.frame_at(zoom);
      // Scrolling by 0.4 * zoom moves the scene by 0.4 of its own pixels: 0.24 at zoom 0.6. The
      // fraction makes the threads work on a scene that does not lie on whole pixels.
      scroll_match_view(*battle.program, 1, 1, 0.4 * zoom);
      seen.push_back(presented_frame(*battle.program).pixels);
      EXPECT_EQ(battle.output().world_scaling.kind, kind);
      EXPECT_NEAR(battle.output().scene_phase.x, 0.4, 1e-6);
    }
    return seen;
  };
  EXPECT_TRUE(frames(1) == frames(8));
}

TEST(AcceleratedMatch, WhatLayOverTheSceneGoesWhenItIsNoLongerDrawn) {
  Battle battle;
  const FramePicture plain = battle.frame_at(2.5f);
  ASSERT_TRUE(battle.output().overlay_active);
  FramePicture& battlefield = match_pictures(*battle.program).battlefield;
  const FramePicture kept = battlefield;
  // In the first band of rows, and in the last one, which is not whole.
  const i32 bottom = static_cast<i32>(battlefield.height);
  ASSERT_NE(battlefield.height % conversion_band_rows, 0u);
  for (const i32 y : {0, bottom - 4}) fill_match_rect(battlefield, {300, y, 310, y + 4, {255, 1, 254}});
  // Two rectangles of 10 by 4 pixels make 80, so nothing beside them may change.
  EXPECT_EQ(battle.differing(battle.present_again(), plain), 80u);
  battlefield = kept;
  // With the old picture back, the rows that were painted must be cleared in the overlay as well,
  // or the rectangles would remain.
  EXPECT_EQ(battle.differing(battle.present_again(), plain), 0u);
}

TEST(AcceleratedMatch, ASceneInTilesShowsNoSeams) {
  // The temporary battle ends with this statement, so its program is gone before the tiled one
  // starts.
  const FramePicture whole = Battle{}.frame_at(2);
  // A texture limit of 130 is far below the size of the scene, which therefore has to be split
  // into pieces.
  Battle tiled{2, 130};
  const FramePicture frame = tiled.frame_at(2);
  ASSERT_TRUE(tiled.output().overlay_active);
  EXPECT_GT(tiled.output().scene_texture.pieces.size(), 4u);
  EXPECT_EQ(tiled.differing(frame, whole), 0u);
}

TEST(AcceleratedMatch, AFrameThatTheCardFailsIsShownAllTheSame) {
  Battle battle;
  battle.frame_at(2);
  // A texture of 8 by 8 takes the place of a scene piece, so the next frame fails while it is
  // being drawn. That same frame must still come out whole, painted by the processor.
  battle.output().scene_texture.pieces.front().reset(
      SDL_CreateTexture(battle.host.renderer.get(), SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_STATIC, 8, 8));
  const FramePicture frame = presented_frame(*battle.program);
  EXPECT_EQ(flat_painter(*battle.program), FramePainter::processor);
  EXPECT_EQ(battle.host.tier_inputs.running_failure, Drop::driver_failed);
  EXPECT_EQ(battle.differing(frame, composed_frame(*battle.program)), 0u);
  // Giving up acceleration must also release each texture that was made for it.
  EXPECT_EQ(battle.output().counts.made, battle.output().counts.destroyed);
}

TEST(AcceleratedMatch, OnlyMatchesThatCannotWaitHoldTheirTier) {
  Battle battle;
  // Switches acceleration off and on again and tells whether it came back. In a replay it does
  // not, and only leaving the match lifts that.
  const auto off_and_on = [&battle] {
    for (const auto tier : {HardwareAcceleration::off, HardwareAcceleration::basic}) {
      battle.program->options.hardware_acceleration = tier;
      update_render_tier(*battle.program);
    }
    return flat_painter(*battle.program) != FramePainter::processor;
  };
  EXPECT_TRUE(off_and_on());
  begin_render_tier_match(*battle.program, MatchKind::replay);
  EXPECT_FALSE(off_and_on());
  EXPECT_TRUE(acceleration_status(*battle.program).in_replay);
  leave_match(*battle.program);
  EXPECT_TRUE(off_and_on());
}

TEST(AcceleratedMatch, ItsLastPictureIsDarkenedOnTheEndScreen) {
  Battle battle;
  Runtime& runtime = *battle.program;
  battle.frame_at(4);
  runtime.match->contest->outcome = 2;
  present_match_outcome(runtime);
  const FramePicture last = presented_frame(runtime);
  const Area field = battlefield_area(runtime);
  EndgameState& endgame = runtime.endgame.make();
  // With the clock pinned, the fade advances only when light_after moves it, however long the test
  // takes.
  endgame.pinned_clock = 1000;
  finish_match_outcome(runtime);
  ASSERT_EQ(runtime.state.screen, Screen::campaign_end);
  const FramePicture kept = presented_frame(runtime);
  ASSERT_EQ(kept.pixels.size(), last.pixels.size());
  // Fewer than 48000 of the 480000 pixels may differ, so the end screen starts from the battle's
  // last picture.
  EXPECT_LT(compare(kept, last, field, {}).differing, 800u * 600 / 10);

  const auto& frame = frontend_view(runtime).frame;
  // Moves the clock tick by tick, draws once and returns the sum of all colour bytes. The calls
  // add up: the readings come 1, 7, 21, 22 and 23 ticks after the pinned start.
  const auto light_after = [&](u32 ticks) {
    for (u32 tick = 0; tick < ticks; ++tick) {
      ++*endgame.pinned_clock;
      tick_screen_packages(runtime);
    }
    render(runtime);
    return std::accumulate(frame.pixels.begin(), frame.pixels.end(), u64{0});
  };
  // Declarators are evaluated in order, so bright is read before dimmed.
  const u64 bright = light_after(1), dimmed = light_after(6);
  EXPECT_LT(dimmed, bright);
  EXPECT_GT(dimmed, bright / 4);
  EXPECT_LT(light_after(14), bright / 10);
  int width = 0;
  SDL_GetRenderLogicalPresentation(runtime.sdl.renderer, &width, nullptr, nullptr);
  EXPECT_EQ(width, 800);
  // The change from 800 to 640 happens on a fully black frame, so it is not seen.
  EXPECT_EQ(light_after(1), 0u);
  SDL_GetRenderLogicalPresentation(runtime.sdl.renderer, &width, nullptr, nullptr);
  EXPECT_EQ(width, 640);
  light_after(1);
  EXPECT_EQ(endgame.step, EndgameStep::scores);
  EXPECT_EQ(frame.width, 640u);
}

TEST(AcceleratedMatch, APictureForAFileLeavesTheViewAsItIs) {
  Battle battle;
  battle.frame_at(4);
  // Scrolled off the unit it was centred on, the view would show if the camera were put back to a
  // default.
  scroll_match_view(*battle.program, 1, 0, 3);
  const FramePicture before = presented_frame(*battle.program);
  const u32 units = frame_clock(*battle.program).units_drawn;
  ensure_screen_world(*battle.program);
  // The world is drawn anew without scaling for the file, and the next presented frame must return
  // to the scaled one.
  EXPECT_EQ(battle.output().world_scaling.kind, ScalingKind::at_zoom);
  EXPECT_EQ(battle.differing(presented_frame(*battle.program), before), 0u);
  EXPECT_EQ(frame_clock(*battle.program).units_drawn, units) << "of one frame, not of all";
}

TEST(AcceleratedMatch, LeavesNothingToTheNextMatch) {
  Battle battle;
  battle.frame_at(1.37f);
  // Without images in the cache to begin with, the zero after the release would prove nothing.
  EXPECT_GT(cached_model_images(*battle.program), 0u);
  release_model_images(*battle.program);
  EXPECT_EQ(cached_model_images(*battle.program), 0u);
  leave_match(*battle.program);
  // Leaving the match must balance the textures while the program itself goes on running.
  EXPECT_EQ(battle.output().counts.made, battle.output().counts.destroyed);
  EXPECT_TRUE(match_pictures(*battle.program).terrain.surface.pixels.empty()) << "it would pass for another map's";
}
