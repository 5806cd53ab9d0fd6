// The panel of the combat cameras must write its snapshot beside the checked battle, and leave that alone.
#include <cstdio>
#include <thread>

#include "app/drawing/metal/combat/combat-cameras.h"
#include "app/drawing/metal/combat/panel-control.h"
#include "app/drawing/metal/state.h"
#include "app/drawing/metal/statistics.h"
#include "base/text-paths.h"
#include "checks/ground-view/evidence.h"
#include "platform/environment.h"
#include "platform/forms/loop.h"

namespace zq::app::ground_view {
namespace {

using namespace std::chrono_literals;
namespace fs = std::filesystem;

// On a slow device the first picture takes longer than a strike is waited for.
bool first_picture_due(const Runtime& runtime) {
  // True until the panel has a last frame or records a failure. The loop in await asks this on
  // each turn, so a failure shortens the long wait instead of letting it run to its end.
  const kry::render::CinematicPanel& panel = *metal_state(runtime)->combat.get()->panel;
  return !panel.last_frame() && panel.statistics().failure.empty();
}

}  // namespace

void poll_panel(Runtime& runtime) {
  poll_cinematic_panel(runtime);
  platform::forms::pump();
}

// With the variable unset the folder stays empty and the constructor returns before its checks, so
// a run without an export asks nothing of the disk.
PanelExport::PanelExport()
    : folder(base::path_from_utf8(platform::environment_value("KRY_CINEMATIC_EXPORT").value_or(""))) {
  if (folder.empty()) return;
  // A path such as out/panel/ has no filename after its last separator. Its parent_path is
  // out/panel, and without this step the parent checked below would be the export directory
  // itself, which must not exist yet.
  if (!folder.has_filename()) folder = folder.parent_path();
  require(folder.is_absolute() && !fs::exists(folder), "the actual panel export must use a new absolute directory");
  require(fs::is_directory(folder.parent_path()), "the actual panel export parent directory is missing");
}

void PanelExport::await(Runtime& runtime, u32 now) {
  tick = now;
  require(metal_cinematic_active(runtime), "the requested actual panel is not visible and active");
  const BattleState before = battle_state(runtime);
  const auto written = [&] { return fs::is_regular_file(folder / "summary.json"); };
  const auto began = std::chrono::steady_clock::now();
  // The limit is chosen anew on each turn, but time counts from the one start: 90 seconds while
  // the first picture is due, otherwise 2.
  while (!written() && std::chrono::steady_clock::now() - began < (first_picture_due(runtime) ? 90s : 2s)) {
    drain_events("the native proof window was closed during the panel drain");
    draw_frame(runtime, 1);
    poll_panel(runtime);
    // Checked straight after the poll: from here the directory may only be seen once it holds its
    // summary.
    require(!fs::exists(folder) || written(), "the actual native panel export created an incomplete directory");
    std::this_thread::sleep_for(10ms);
  }
  poll_panel(runtime);
  if (!written()) report_metal_statistics(runtime);  // which takes any picture, not only that of a major strike
  for (const char* name : {"summary.json", "native-panel.png", "close-up.png"})
    require(fs::is_regular_file(folder / name) && fs::file_size(folder / name),
            "the actual native panel snapshot is incomplete");
  // The state was taken before the first frame of the wait, so this covers the drawing, the
  // polling and the statistics report together.
  require(battle_state(runtime) == before, "production panel polling changed gameplay or its random streams");
  std::printf(
      "ground view panel: production snapshot observed at combat tick %u; exact rendered tick remains in its panel "
      "summary\n",
      tick);
}

}  // namespace zq::app::ground_view
