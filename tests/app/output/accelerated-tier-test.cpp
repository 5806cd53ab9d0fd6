// The program on a renderer that may scale its pictures.
#include "app/drawing/accelerated/accelerated-tier.h"

#include <gtest/gtest.h>

#include "../output-window.h"
#include "../quiet-program.h"
#include "app/core/options/options.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/match-layers.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/pixels/software-linear.h"
#include "app/drawing/output/render.h"
#include "app/drawing/renderer/renderer-host.h"
#include "app/match/view/match-pictures.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "checks/frames/presented-frames.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app;
using Picture = present::world_renderer::Surface;

namespace {

// Starts the program in a window of 1000 by 750, which is 640 by 480 enlarged by 1.5625, so that
// smooth scaling has work to do. Each rendered frame lands in shown and replaces the one before,
// so a test that compares two frames has to copy the first.
struct AcceleratedTier : testing::Test, QuietProgram {
  test::HiddenWindow hidden{1000, 750};
  RendererHost host;
  Picture shown;

  AcceleratedTier() {
    options.hardware_acceleration = render_policy::HardwareAcceleration::basic;
    options.force_capable = true;
    options.fixed_clock = false;
    SDL_DestroyRenderer(std::exchange(hidden.renderer, nullptr));
    host.create(hidden.window);
    host.decide_start_tier({.option = render_policy::HardwareAcceleration::basic, .force_capable = true});
    host.start_inputs.pixelart = false;  // as a graphics card has it
    // The options and the host's inputs are set before this call, as the runtime is started with
    // them.
    start(hidden.window, host.renderer.get(), &host);
    output_layers(*runtime).capture_target = &shown;
  }
  ~AcceleratedTier() override {
    // The runtime uses the host's renderer, so it has to go first.
    runtime.reset();
    host.destroy();
  }
};

}  // namespace

TEST_F(AcceleratedTier, KeepsMenusCrispAtAnySize) {
  render(*runtime);
  ASSERT_NE(flat_painter(*runtime), FramePainter::processor);
  const Picture& menu = frontend_view(*runtime).frame;
  // Of the logical size, as the frame is read back; what lies in between is not compared.
  std::vector<u8> expected(1000 * 750 * 3);
  // The processor's own linear scaler gives the expected picture, and the accelerated one must
  // match it exactly.
  software_linear_rgb24({menu.pixels.data(), 640, 480, 640}, 2, {0, 0, 1000, 750}, {expected.data(), 1000, 750, 1000});
  ASSERT_EQ(shown.width, 1000u);
  EXPECT_TRUE(shown.pixels == expected);
}

TEST_F(AcceleratedTier, TheWholeWindowIsReadBackWhenAskedFor) {
  // The menu keeps its height of 480 in the wider window, which leaves (1000 - 640) / 2 = 180
  // columns on either side.
  ASSERT_TRUE(resize_check_window(*runtime, 1000, 480));
  render(*runtime);
  const Picture menu = shown;
  ASSERT_EQ(menu.width, 640u);
  output_layers(*runtime).native_readback = true;
  render(*runtime);
  ASSERT_EQ(shown.width, 1000u);
  // Row 240 of a picture 1000 pixels wide, at three bytes a pixel. Its columns 180 to 819 must
  // hold the menu's own row 240.
  const auto row = shown.pixels.begin() + 240 * 1000 * 3;
  EXPECT_EQ(std::count(row, row + 180 * 3, 0), 180 * 3) << "the bar beside the menu";
  EXPECT_TRUE(std::equal(row + 180 * 3, row + 820 * 3, menu.pixels.begin() + 240 * 640 * 3));
  output_layers(*runtime).native_readback = false;
  render(*runtime);
  EXPECT_EQ(shown.width, 640u) << "the logical size was not put back";
}

TEST_F(AcceleratedTier, EndsWithItsFirstErrorAndNoFrameIsLost) {
  render(*runtime);
  const Picture smooth = shown;
  // The error is handed in directly, so nothing really fails in the driver. The painter must
  // change at once and its textures must be released.
  take_acceleration_error(*runtime, AccelerationError{"SDL_RenderTexture: gone", AccelerationFault::driver_fault});
  EXPECT_EQ(flat_painter(*runtime), FramePainter::processor);
  EXPECT_EQ(runtime->accelerated.get()->counts.made, runtime->accelerated.get()->counts.destroyed);
  render(*runtime);
  EXPECT_EQ(flat_painter(*runtime), FramePainter::processor) << "for the rest of the run";
  EXPECT_FALSE(shown.pixels.empty());
  // The processor scales the menu differently, so an equal picture would mean that the old frame
  // was still shown.
  EXPECT_FALSE(shown.pixels == smooth.pixels);
}

TEST_F(AcceleratedTier, ScalesTheInterfaceOfAMatch) {
  render(*runtime);
  runtime->state.screen = Screen::match;
  apply_output_mode(*runtime);
  MatchPictures& pictures = match_pictures(*runtime);
  pictures.hud = {640, 480, std::vector<u8>(640 * 480 * 3)};
  // A pattern that changes along the row and wraps at 256 makes a shifted or wrongly scaled strip
  // show up; a flat colour would hide it.
  for (std::size_t i = 0; i < pictures.hud.pixels.size(); ++i) pictures.hud.pixels[i] = static_cast<u8>(i * 7 >> 3);
  pictures.battlefield = {800, 650, std::vector<u8>(800 * 650 * 3, 99)};
  present_match_layers(*runtime);
  ASSERT_NE(flat_painter(*runtime), FramePainter::processor);
  std::vector<u8> expected(200 * 750 * 3);
  // The left 128 columns of the interface become 200 at a scale of 1.5625. The source still steps
  // by its full width of 640.
  software_linear_rgb24({pictures.hud.pixels.data(), 128, 480, 640}, 2, {0, 0, 200, 750},
                        {expected.data(), 200, 750, 200});
  int most = 0;
  for (std::size_t y = 0; y < 700; ++y)  // the last columns are mixed with what lies beside the strip
    for (std::size_t x = 0; x < 190 * 3; ++x)
      most = std::max(most, std::abs(shown.pixels[y * 3000 + x] - expected[y * 600 + x]));
  // A difference of 2 per colour byte is allowed here, unlike for the menu, which must match
  // exactly.
  EXPECT_LE(most, 2);
}
