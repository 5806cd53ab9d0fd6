// The folder chooser under a real window's events.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "../output-window.h"
#include "app/core/options/options.h"
#include "app/drawing/renderer/renderer-host.h"
#include "app/files/game-folder/chooser/chooser-state.h"
#include "app/files/game-folder/failed-starts.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app;

namespace {

struct FolderChooser : testing::Test {
  test::TemporaryFolder folder;
  test::HiddenWindow shown{900, 900};
  RendererHost host;
  Options options;

  FolderChooser() {
    std::filesystem::create_directories(folder / "games/old/older");
    options.preferences_file = folder / "preferences.conf";
    options.data_dir = folder / "data";
    host.renderer.reset(std::exchange(shown.renderer, nullptr));
  }
  ~FolderChooser() override { host.renderer.reset(); }

  // Where the player is after `input`.
  std::string browse(const std::function<void(ChooserScreen&)>& input) {
    ChooserScreen chooser{options, shown.window, host, {}};
    chooser.browse_to(folder.path());
    input(chooser);
    SDL_Event quit{};
    quit.type = SDL_EVENT_QUIT;
    SDL_PushEvent(&quit);
    EXPECT_FALSE(chooser.run());
    return chooser.model.folder;
  }
};

}  // namespace

TEST_F(FolderChooser, AHeldKeyOpensOneFolder) {
  const auto hold_return = [](ChooserScreen&) {
    for (const bool repeat : {false, false, true, true}) {  // the first only shows where the player is
      SDL_Event event{};
      event.key.type = SDL_EVENT_KEY_DOWN;
      event.key.key = SDLK_RETURN;
      event.key.down = true;
      event.key.repeat = repeat;
      SDL_PushEvent(&event);
    }
  };
  EXPECT_EQ(browse(hold_return), (folder / "games").string());
}

// Whoever is asked again may have mended what kept the game from starting.
TEST_F(FolderChooser, AFolderThatFailedCanBePickedAgain) {
  const auto game = test::program_folder() / "Content";
  note_failed_start({game}, "a.gaf is damaged");
  ChooserScreen chooser{options, shown.window, host, {}};
  chooser.browse_to(game);
  EXPECT_TRUE(chooser.model.folder_playable) << chooser.model.folder_verdict;
}

TEST_F(FolderChooser, ADoubleClickOpensOneFolder) {
  const auto click = [](int clicks) {
    return [clicks](ChooserScreen& chooser) {
      const auto& boxes = chooser.layout.hit_boxes;
      const auto entry = std::ranges::find(boxes, ui::folder_chooser::TargetKind::entry,
                                           [](const auto& box) { return box.target.kind; });
      ASSERT_NE(entry, boxes.end());
      for (int i = 1; i <= clicks; ++i) {
        for (const SDL_EventType type : {SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_EVENT_MOUSE_BUTTON_UP}) {
          SDL_Event event{};
          event.button.type = type;
          event.button.button = SDL_BUTTON_LEFT;
          event.button.clicks = static_cast<u8>(i);
          event.button.x = static_cast<f32>(entry->rect.x + 10) / chooser.layout.sheet.scale;
          event.button.y = static_cast<f32>(entry->rect.y + 10) / chooser.layout.sheet.scale;
          SDL_PushEvent(&event);
        }
      }
    };
  };
  EXPECT_EQ(browse(click(2)), (folder / "games").string());
  EXPECT_EQ(browse(click(3)), (folder / "games/old").string());
}
