/*
 * Walks the program from the main menu through the single player menu, settings, options,
 * skirmishes, map selection, a campaign and the dialogs, leaving pictures in the folder of
 * reports. It works mostly by synthetic clicks and compares the open screen and the session after
 * each stage. A stage starts on the screen that the one before left open, so the order of calls in
 * `check_navigation` is itself part of the check. Values borrowed for a stage, such as the window,
 * the renderer or the front end's frame, are held in scoped values that put them back.
 */
#include "checks/navigation/navigation-check.h"

#include <SDL3/SDL.h>

#include <cstdio>

#include "app/controls/input/dispatch.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/captures.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/match/battle-panels/loading-screen.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/outside/control/control-state.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/map-list-host.h"
#include "app/screens/frontend/maps/map-picture.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/dialog-actions.h"
#include "base/scoped-value.h"
#include "checks/console/console-checks.h"
#include "checks/frames/presented-frames.h"
#include "checks/front-end/dialog-check.h"
#include "checks/front-end/game-font-requirement.h"
#include "checks/navigation/navigation-walk.h"
#include "checks/navigation/service-checks.h"
#include "checks/reports.h"
#include "checks/synthetic-clicks.h"
#include "ui/engine-settings/dialog/dialog.h"

namespace zq::app {
namespace {

// The size of the menus' frame: `require_menu` compares the width, and the height serves to find
// where a centred panel begins.
constexpr u32 frame_width = 640;
constexpr i32 frame_height = 480;

// The entry has to exist and be an explicit null; a missing `last_session` fails just as a
// leftover result does.
void require_fresh_session(const NavigationWalk& walk) {
  const local_control::Node session = local_control_session(walk.runtime);
  const local_control::Node* last = local_control::find(session, "last_session");
  walk.require(last && local_control::compact_json(*last) == "null",
               "navigation check: initial session retained a terminal result");
}

// The width is read from a frame obtained for the purpose, so a screen that is open but shown at
// another size fails too.
void require_menu(const NavigationWalk& walk, Screen screen, const char* complaint) {
  walk.require(walk.on(screen) && frame_without_cursor(walk.runtime).width == frame_width, complaint);
}

// The service check expects a headless run: it demands that a sound played by the alternate route
// stays silent, and tries the system's quit only where there is no window. The real window and
// renderer come back when the scoped values end, also after a throw.
void check_services_without_window(Runtime& runtime) {
  const base::ScopedValue headless{runtime.options.headless_check, true};
  const base::ScopedValue window{runtime.sdl.window, nullptr};
  const base::ScopedValue renderer{runtime.sdl.renderer, nullptr};
  check_screen_services(runtime);
}

// With a window the loading screen goes past the front end's frame, and is fetched back from there.
void draw_loading_into_frame(Runtime& runtime) {
  // Without a renderer the loading screen is drawn straight into the frame. With one, the
  // presented picture is copied back into the frame, and the pointer is hidden meanwhile so that
  // it does not appear in it.
  if (!runtime.sdl.renderer) return draw_loading_screen(runtime);
  const base::ScopedValue pointer{game_cursors(runtime).shown, false};
  frontend_view(runtime).frame = presented_frame(runtime);
}

// Shows the loading screen with fixed progress values and no match behind it, and keeps it as PPM
// and PCX.
void visit_loading_screen(const NavigationWalk& walk) {
  Runtime& runtime = walk.runtime;
  const LoadingScreenScope scope{runtime};
  FramePicture& frame = frontend_view(runtime).frame;
  // Keeps a copy of the menu's frame, since the loading screen is drawn over it. Declared after
  // the loading scope, it is undone first, so the frame is back before that scope ends.
  const base::ScopedValue kept{frame, frame};
  begin_loading_screen(runtime, {100, 70, 40, 15, 0, 0});
  draw_loading_into_frame(runtime);
  write_ppm(walk.reports / "native-loading.ppm", frame);
  walk.require(save_frame(runtime, std::filesystem::absolute(walk.reports / "native-loading.pcx")),
               "navigation check could not write native-loading.pcx");
  require_game_fonts(runtime, "navigation check: the loading screen", [&] { draw_loading_into_frame(runtime); });
}

// Opens the engine settings over the single player menu and closes them with Escape, which must
// change neither the menu beneath nor a setting.
void visit_settings(const NavigationWalk& walk) {
  Runtime& runtime = walk.runtime;
  // A copy, not a reference, as it is compared with the settings after the dialog has closed.
  const auto settings = engine_settings(runtime);
  exercise_click(runtime, "Options");
  const auto* dialog = engine_settings_dialog(runtime);
  walk.require(walk.on(Screen::single_player) && dialog && dialog->kind == ui::engine_settings::DialogKind::engine,
               "navigation check: Options did not open the engine settings overlay");
  walk.keep_picture("native-engine-options.ppm");
  // The release is sent as well as the press: it may arrive when the overlay is already gone, and
  // must not act on the menu beneath or end the run.
  for (const bool down : {true, false}) {
    SDL_Event escape = check_key_event(runtime, SDLK_ESCAPE, down);
    bool running = true;
    dispatch_event(runtime, escape, running);
    walk.require(running, "navigation check: closing Options ended the run");
  }
  walk.require(
      walk.on(Screen::single_player) && !engine_settings_dialog(runtime) && engine_settings(runtime) == settings,
      "navigation check: closing Options changed its parent or settings");
}

// Loads the options panel directly, without a click, and leaves it by CANCEL. The gamma check
// follows once the single player menu is back.
void visit_options_screen(const NavigationWalk& walk) {
  Runtime& runtime = walk.runtime;
  load(runtime, Screen::options);
  require_menu(walk, Screen::options, "navigation check did not load the source STARTOPT.GUI panel");
  walk.keep_picture("native-options.ppm");
  require_game_fonts(runtime, "navigation check: the Options screen", [&] { rebuild_surface(runtime); });
  exercise_click(runtime, "CANCEL");
  walk.require(walk.on(Screen::single_player), "navigation check: CANCEL did not leave STARTOPT.GUI");
  check_options_gamma(runtime);
}

// Previews the last map first, so that the list stands at its end, and then picks the topmost
// visible row by its position on the screen. This tests that the row under the pointer is counted
// from the scrolled position and not from the start of the list.
void choose_first_visible_map(const NavigationWalk& walk) {
  constexpr i32 into_the_row = 3;
  Runtime& runtime = walk.runtime;
  const FrontendSession& session = frontend_session(runtime);
  preview_map_index(runtime, std::ssize(session.modal_maps) - 1);
  const std::size_t first = map_first_visible(runtime);
  const auto* list = widget(runtime, "MAPNAMES");
  walk.require(list, "map list widget is absent");
  // The panel is centred, so a height of 300 puts its top at (480 - 300) / 2 = 90. With the list
  // at 40 within it, the pointer goes to 90 + 40 + 3 = 133, three pixels into the first row and
  // clear of its edge.
  const i32 panel_top = (frame_height - frontend_view(runtime).resources.layout.front().common.height) / 2;
  select_map_row_at(runtime, static_cast<f32>(panel_top + list->common.ypos + into_the_row));
  walk.require(static_cast<std::size_t>(session.modal_row) == first,
               "map list row did not update the selected preview");
}

// Answers how many players the previewed map seats.
i32 visit_map_selection(const NavigationWalk& walk) {
  Runtime& runtime = walk.runtime;
  FrontendSession& session = frontend_session(runtime);
  exercise_click(runtime, "SelectMap");
  walk.require(walk.on(Screen::map_selection) && !session.modal_maps.empty(),
               "navigation check did not open the map selection");
  choose_first_visible_map(walk);
  // Two players are set before the capacity is asked for, so that the preview is judged for a game
  // of two.
  session.state.player_count = 2;
  const i32 capacity = map_player_capacity(runtime, 2);
  walk.require(capacity > 1 && selected_map(runtime).terrain && !map_picture(runtime).pixels.empty(),
               "map selection preview lacks terrain or start positions");
  walk.keep_picture("native-map-select.ppm");

  // Copied out of the list, because the name is still needed after the map selection has closed.
  // `at` throws if `modal_row` points to no map.
  const std::string chosen = session.modal_maps.at(static_cast<std::size_t>(session.modal_row));
  // Both buttons must end at the skirmish menu with `chosen` set: Load because it commits that
  // map, Cancel because it drops the other map previewed after it.
  const auto leave_by = [&](const char* button, const char* complaint) {
    exercise_click(runtime, button);
    close_map_modal(runtime);
    walk.require(walk.on(Screen::skirmish) && session.skirmish.map_name == chosen, complaint);
  };
  leave_by("LOAD", "map Load did not commit and restore skirmish");
  exercise_click(runtime, "SelectMap");
  preview_map_index(runtime, std::ssize(session.modal_maps) - 1);  // something for Cancel to take back
  leave_by("PREVMENU", "map Cancel changed selection or failed to restore parent");
  return capacity;
}

}  // namespace

// Goes through the stages in the order of the menus. The early return for a game without maps
// stands before the first picture, as the rest of the walk needs a skirmish.
void check_navigation(Runtime& runtime) {
  const NavigationWalk walk{runtime, report_folder};
  std::filesystem::create_directories(walk.reports);
  // Asked before the walk plays its first match, while no session can have ended in this run of
  // the check.
  require_fresh_session(walk);
  const std::size_t maps = frontend_session(runtime).skirmish_maps.size();
  if (maps == 0) return check_navigation_without_maps(runtime, walk.reports);

  walk.keep_picture("native-main.ppm");
  check_services_without_window(runtime);
  visit_loading_screen(walk);
  exercise_click(runtime, "SINGLE");
  require_menu(walk, Screen::single_player, "navigation check did not reach SINGLE.GUI");
  walk.keep_picture("native-single.ppm");
  visit_settings(walk);
  visit_options_screen(walk);
  exercise_click(runtime, "Skirmish");
  require_menu(walk, Screen::skirmish, "navigation check did not reach SKIRMISH.GUI");

  // Ends on the skirmish menu, which both calls after it need: the launch check presses Start
  // there and comes back, and the map selection is opened from there.
  const FirstSkirmish match = walk_through_skirmishes(walk);
  check_launch_services(runtime);
  const i32 capacity = visit_map_selection(walk);
  std::puts("navigation check: MAINMENU.GUI -> SINGLE.GUI -> SKIRMISH.GUI");
  std::printf("match bootstrap check: %d OTA positions, %zu unit runtimes including ARMCOM/CORCOM\n",
              match.start_positions, match.unit_types);
  std::printf("map selection check: %zu eligible maps, preview capacity %d\n", maps, capacity);

  // The campaign can begin from any menu, so the skirmish menu left by the map selection will do.
  walk_through_campaign(walk);
  check_dialogs(runtime, walk.reports);
}

}  // namespace zq::app
