// The folder chooser under a real window's events.
#include <gtest/gtest.h>

#include "../output-window.h"
#include "app/drawing/renderer/renderer-host.h"
#include "app/files/game-folder/chooser/chooser-state.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app;

TEST(FolderChooser, AHeldKeyOpensOneFolder) {
  const test::TemporaryFolder folder;
  std::filesystem::create_directories(folder / "games/old/older");
  Options options;
  options.preferences_file = folder / "preferences.conf";
  options.data_dir = folder / "data";
  test::HiddenWindow shown{900, 900};
  RendererHost host;
  host.renderer.reset(std::exchange(shown.renderer, nullptr));
  {
    ChooserScreen chooser{options, shown.window, host, {}};
    chooser.browse_to(folder.path());
    const auto press_return = [](bool repeat) {
      SDL_Event event{};
      event.key.type = SDL_EVENT_KEY_DOWN;
      event.key.key = SDLK_RETURN;
      event.key.down = true;
      event.key.repeat = repeat;
      SDL_PushEvent(&event);
    };
    press_return(false);  // shows where the player is
    for (const bool repeat : {false, true, true}) press_return(repeat);
    SDL_Event quit{};
    quit.type = SDL_EVENT_QUIT;
    SDL_PushEvent(&quit);
    EXPECT_FALSE(chooser.run());
    EXPECT_EQ(chooser.model.folder, (folder / "games").string());
  }
  host.renderer.reset();
}
