// The folder chooser under a real window's events.
#include <gtest/gtest.h>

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
    options.preferences_file = folder / "preferences.conf";
    options.data_dir = folder / "data";
    host.renderer.reset(std::exchange(shown.renderer, nullptr));
  }
  ~FolderChooser() override { host.renderer.reset(); }
};

}  // namespace

// Whoever is asked again may have mended what kept the game from starting.
TEST_F(FolderChooser, AFolderThatFailedCanBePickedAgain) {
  const auto game = test::program_folder() / "Content";
  note_failed_start({game}, "a.gaf is damaged");
  ChooserScreen chooser{options, shown.window, host, {}};
  chooser.browse_to(game);
  EXPECT_TRUE(chooser.model.folder_playable) << chooser.model.folder_verdict;
}
