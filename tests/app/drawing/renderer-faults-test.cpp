// The program on a renderer that fails.
#include "app/drawing/output/window/renderer-faults.h"

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include "../output-window.h"
#include "../quiet-program.h"
#include "app/core/options/options.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/render.h"
#include "app/drawing/renderer/renderer-host.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app;

namespace {

// Runs the program on a renderer that belongs to a RendererHost, so that the program can replace
// it. Tests report failures through send() or note_present_error(), and the next shows_menu()
// draws the frame in which they are dealt with.
struct FailingRenderer : testing::Test, QuietProgram {
  test::HiddenWindow hidden{640, 480};
  RendererHost host;

  FailingRenderer() {
    options.fixed_clock = false;
    // A window can have one renderer, so the one it came with goes first; exchanging the pointer
    // for null keeps it from being destroyed twice.
    SDL_DestroyRenderer(std::exchange(hidden.renderer, nullptr));
    host.create(hidden.window);
    start(hidden.window, host.renderer.get(), &host);
  }
  ~FailingRenderer() override {
    // The runtime must end while the renderer still exists. Left to the destructors, host would go
    // first, since members are destroyed before the base that holds runtime.
    runtime.reset();
    host.destroy();
  }
  void send(u32 type) {
    SDL_Event event{};
    event.type = static_cast<SDL_EventType>(type);
    event.render.windowID = SDL_GetWindowID(hidden.window);
    EXPECT_TRUE(take_render_event(*runtime, event));
  }
  bool shows_menu() {
    present::world_renderer::Surface shown;
    output_layers(*runtime).capture_target = &shown;
    render(*runtime);
    // The target is a local picture, so the pointer must not stay behind.
    output_layers(*runtime).capture_target = nullptr;
    return !shown.pixels.empty() && shown.pixels == frontend_view(*runtime).frame.pixels;
  }
  RenderRun& run() { return *runtime->render_run.get(); }
};

}  // namespace

TEST_F(FailingRenderer, IsReplacedByTheNextFrame) {
  EXPECT_TRUE(shows_menu());
  send(SDL_EVENT_RENDER_DEVICE_LOST);
  note_present_error(*runtime, "SDL_RenderTexture: gone", false);
  EXPECT_EQ(run().rebuild_reason, "the graphics device was lost") << "the first reason stays";
  EXPECT_TRUE(shows_menu());
  EXPECT_EQ(run().renderers_made_again, 1u);

  // One that fails at once again has nothing behind it.
  note_present_error(*runtime, "SDL_RenderTexture: gone", false);
  EXPECT_TRUE(shows_menu());
  // Above, a frame was drawn between the errors. Two without a frame between them end in an
  // exception.
  EXPECT_THROW(
      {
        note_present_error(*runtime, "first", true);
        note_present_error(*runtime, "second", true);
      },
      std::runtime_error);
}

TEST_F(FailingRenderer, GetsItsTexturesBackAfterResets) {
  EXPECT_TRUE(shows_menu());
  send(SDL_EVENT_RENDER_DEVICE_RESET);
  // The old textures are dropped with the event itself; the next frame makes them again on the
  // same renderer.
  EXPECT_TRUE(output_layers(*runtime).frontend_layer.pieces.empty());
  EXPECT_TRUE(shows_menu());
  EXPECT_EQ(run().renderers_made_again, 0u);
  send(SDL_EVENT_RENDER_DEVICE_RESET);
  send(SDL_EVENT_RENDER_DEVICE_RESET);
  EXPECT_TRUE(shows_menu());
  EXPECT_EQ(run().renderers_made_again, 1u) << "three resets in a minute";
}

TEST(DeviceResets, CountWithinAMinute) {
  render_policy::ResetWatch watch;
  EXPECT_FALSE(note_device_reset(watch, 0));
  EXPECT_FALSE(note_device_reset(watch, 30'000));
  // The reset at 0 is a full 60'000 ms back and no longer counts. At 61'000 those at 30'000 and
  // 60'000 still do, which makes three; after that the count begins anew.
  EXPECT_FALSE(note_device_reset(watch, 60'000));
  EXPECT_TRUE(note_device_reset(watch, 61'000));
  EXPECT_FALSE(note_device_reset(watch, 61'001));
}

TEST(SlowFrames, AreToldOnceWhenThreeComeWithinTenSeconds) {
  constexpr u64 second = 1'000'000'000;
  render_policy::StallWatch watch;
  // The first and the third lie exactly 10 seconds apart, which is too much. At 18 seconds the
  // slow frames at 10 and 15 are near enough.
  for (const u64 now : {5, 10, 15}) EXPECT_FALSE(note_present(watch, now * second, 3 * second)) << "too far apart";
  EXPECT_FALSE(note_present(watch, 16 * second, 2 * second)) << "not slow";
  EXPECT_TRUE(note_present(watch, 18 * second, 3 * second));
  for (const u64 now : {20, 21, 22}) EXPECT_FALSE(note_present(watch, now * second, 3 * second)) << "once";
}
