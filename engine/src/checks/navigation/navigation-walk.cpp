/*
 * Holds the tools that the stages of the walk share: a test that throws its complaint, the
 * question which screen is open, pictures of that screen, and the ways from the skirmish menu to a
 * chosen map or into a match. The ways press the real buttons and then confirm the result through
 * `require`, so a stage that goes on can rely on the screen it asked for.
 */
#include "checks/navigation/navigation-walk.h"

#include <cstdio>
#include <stdexcept>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/scene/match-scene.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/map-list-host.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "base/ascii.h"
#include "checks/frames/presented-frames.h"
#include "checks/synthetic-clicks.h"

namespace zq::app {

void NavigationWalk::require(bool holds, const std::string& complaint) {
  if (!holds) throw std::runtime_error(complaint);
}

// For the match the screen's name is not enough: the match itself has to exist, so callers may use
// `runtime.match` afterwards.
bool NavigationWalk::on(Screen screen) const {
  return runtime.state.screen == screen && (screen != Screen::match || runtime.match);
}

// A match is rendered anew before its frame is composed, so the picture shows its present state
// and not the last one drawn.
FramePicture NavigationWalk::draw() const {
  if (!on(Screen::match)) return frame_without_cursor(runtime);
  render_match_surface(runtime);
  return composed_frame(runtime);
}

void NavigationWalk::keep_picture(const std::string& file) const { write_ppm(reports / file, draw()); }

void NavigationWalk::select_fixture_map(const std::string& name) const {
  FrontendSession& session = frontend_session(runtime);
  exercise_click(runtime, "SelectMap");
  require(on(Screen::map_selection), "navigation fixture did not open map selection");
  const auto found =
      std::ranges::find_if(session.modal_maps, [&](const std::string& map) { return base::same_letters(map, name); });
  require(found != session.modal_maps.end(), "navigation fixture lacks map " + name);
  // Keeps the list's own spelling, since the commit is compared with that and not with `name`.
  // Being a copy, it stays valid when the selection closes.
  const std::string entry = *found;
  preview_map_index(runtime, found - session.modal_maps.begin());
  exercise_click(runtime, "LOAD");
  close_map_modal(runtime);
  require(on(Screen::skirmish) && session.skirmish.map_name == entry,
          "navigation fixture map Load did not commit and restore skirmish");
  std::printf("navigation fixture map: %s\n", entry.c_str());
}

void NavigationWalk::start_match(const char* complaint) const {
  exercise_click(runtime, "Start");
  require(on(Screen::match), complaint);
}

}  // namespace zq::app
