// Matches are played with fingers, with gamepads and on moved keys, in a window that nobody sees.
#include <gmock/gmock.h>

#include "../output-window.h"
#include "app/checks/headless-match.h"
#include "app/checks/pad/pad-check.h"
#include "app/checks/pad/pad-run.h"
#include "app/checks/touch/touch-check.h"
#include "app/checks/touch/touch-run.h"
#include "app/console/chat-line.h"
#include "app/input/key-bindings.h"
#include "app/output/render.h"
#include "app/runtime/frame.h"
#include "app/startup/sdl-start.h"
#include "app/touch/lifecycle.h"
#include "app/touch/made-input.h"
#include "assets/store/asset-store.h"
#include "support/places.h"
#include "ui/controls/keyboard-file.h"

using namespace zq;
using namespace zq::app;
using namespace zq::app::controls_check;

namespace {

struct Game {
  test::TemporaryFolder folder;
  std::filesystem::path folder_before = std::filesystem::current_path();
  test::HiddenWindow window;
  AssetStore assets{test::program_folder() / "Content", 10'000};
  std::unique_ptr<Runtime> runtime;

  Game(int width = 800, int height = 600) : window(width, height) {
    std::filesystem::current_path(folder / "");
    assets.discover("", {});
    Options options;
    options.game_dir = test::program_folder() / "Content";
    options.preferences_file = folder / "preferences.conf";
    options.mute = options.unattended = options.fixed_clock = true;
    options.seed = 1;
    runtime =
        std::make_unique<Runtime>(std::move(options), assets, Extension{}, window.window, window.renderer, nullptr);
    initialize_sdl(*runtime);
    install_lifecycle_watch(*runtime);
  }
  ~Game() {
    remove_lifecycle_watch(*runtime);
    std::filesystem::current_path(folder_before);
  }
};

struct PluggedDeck : testing::Test {
  Game game;
  PadRun run{*game.runtime};

  PluggedDeck() {
    run.start_skirmish();
    start_gamepads();
    run.deck.attach();
    run.step(16, 3);
    run.begin_with(run.commander);
  }
};

}  // namespace

TEST(TouchControls, OnATablet) { check_touch_controls(*Game{1180, 820}.runtime); }
TEST(TouchControls, OnAPhone) { check_touch_controls(*Game{844, 390}.runtime); }
TEST(PadControls, OnADeckAndAPlainPad) { check_pad_controls(*Game{1280, 800}.runtime); }

TEST(TouchControls, NothingOfThemIsMadeForAMouse) {
  Game game;
  Runtime& runtime = *game.runtime;
  start_benchmark_skirmish(runtime);
  apply_output_mode(runtime);
  bool running = true;
  for (const u32 type : {SDL_EVENT_MOUSE_MOTION, SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_EVENT_MOUSE_BUTTON_UP}) {
    SDL_Event event = made_mouse_event(type, 0, {400, 300}, SDL_BUTTON_LEFT, 1);
    dispatch_event(runtime, event, running);
    idle_tick(runtime);
  }
  EXPECT_FALSE(runtime.touch);
  EXPECT_FALSE(runtime.pad);
}

TEST_F(PluggedDeck, UnpluggedItLetsGoOfAllThatItHeld) {
  run.point_at(run.ground_beside(run.commander, 96, 0), "open ground");
  run.down(PadButton::r4);
  run.down(PadButton::r5);
  run.deck.set_stick(Side::left, {1, 0});
  run.step();
  ASSERT_TRUE(pad_force_held(run.runtime));
  run.deck.detach();
  run.step(16, 2);
  const MapPoint camera = run.camera();
  run.step(16, 5);
  EXPECT_EQ(run.camera(), camera);
  EXPECT_FALSE(pad_input_held(run.runtime));
  EXPECT_TRUE(run.modifiers_are_the_keyboards());
}

TEST_F(PluggedDeck, ItRumblesOnceItHasRefusedAPulse) {
  run.tap(PadButton::west);
  run.deck.log = {.rumbles = {}, .effects = {}, .refuses_effects = true};
  play_pad_haptic(run.runtime, Haptic{});
  play_pad_haptic(run.runtime, Haptic{});
  EXPECT_EQ(run.deck.log.effects.size(), 1u);
  EXPECT_FALSE(run.deck.log.rumbles.empty());
}

// A pad's buttons stand for commands, not for keys; and what is written stays as it is typed.
TEST_F(PluggedDeck, MovedKeysCountOnTheBattlefieldAlone) {
  namespace keys = kry::controls;
  keys::Profile moved = keys::defaults();
  std::string error;
  ASSERT_TRUE(assign(moved, *assigned_to(moved, SDL_SCANCODE_T), SDL_SCANCODE_Q, true, error));
  ASSERT_TRUE(save_profile(game.folder / keys::profile_file_name, moved, error));
  load_key_bindings(game.folder / "");
  const auto follows_after = [this](const auto& input) {
    stop_match_tracking(run.runtime);
    input();
    return match_camera(run.runtime).tracked_unit == run.commander;
  };
  EXPECT_TRUE(follows_after([this] { run.type_key(SDLK_Q); }));
  EXPECT_FALSE(follows_after([this] { run.type_key(SDLK_T); }));
  EXPECT_TRUE(follows_after([this] { run.tap(PadButton::r3); }));
  open_chat_line(run.runtime);
  EXPECT_FALSE(keys_remapped(run.runtime));
  set_profile(keys::defaults(), error);
}
