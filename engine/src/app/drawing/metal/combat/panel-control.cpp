/*
 * Opens the cinematic panel of a match, feeds it scenes and shares the pointer between it and the
 * game. `prepare_cinematic_panel` tries to open it once and refreshes `panel_live`, the flag by
 * which the combat cameras decide whether to work for it; `offer_scene_to_panel` then submits a
 * copy of the captured scene. `poll_cinematic_panel` runs the panel's own events and clock. Errors
 * from opening, submitting or exporting are written to the error stream and the match goes on.
 */
#include "app/drawing/metal/combat/panel-control.h"

#include <SDL3/SDL.h>

#include <iostream>

#include "app/controls/input/match-pointer.h"
#include "app/controls/input/window-menu.h"
#include "app/core/runtime/runtime.h"
#include "app/core/window/host-window.h"
#include "app/drawing/metal/combat/combat-cameras.h"
#include "app/drawing/metal/state.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/match-clock.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "base/text-paths.h"
#include "platform/environment.h"
#include "platform/storage/application-folders.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

namespace render = kry::render;

// Null at each stage that doesn't exist yet: no state, no combat cameras, or no panel.
render::CinematicPanel* panel_of(const MetalState* state) {
  const CombatCameras* combat = state ? state->combat.get() : nullptr;
  return combat ? combat->panel.get() : nullptr;
}

render::CinematicPanel* panel_over_match(const Runtime& runtime) {
  return runtime.state.screen == Screen::match ? panel_of(metal_state(runtime)) : nullptr;
}

void note_whether_live(MetalState& state) {
  const render::CinematicPanel* panel = panel_of(&state);
  // Other code follows the panel's pointer on the strength of this flag, so it must never be true
  // without a panel.
  state.panel_live = panel && panel->visible() && !panel->paused();
}

std::unique_ptr<render::CinematicPanel> open_panel(Runtime& runtime, const MetalState& state) {
  const std::uintptr_t window = native_window(runtime.sdl.window);
  if (!window) return nullptr;
  try {
    auto panel = std::make_unique<render::CinematicPanel>(render::PanelHost{
        window, state.renderer->device(), platform::preferences::data_directory() / "camera-feeds.txt"});
    // Only the exact value "1" switches either of these on.
    panel->set_docked(platform::environment_value("KRY_CINEMATIC_DOCKED") == "1");
    panel->set_visible(platform::environment_value("KRY_CINEMATIC_PANEL") == "1");
    return panel;
  } catch (const std::exception& error) {
    // The match goes on without a panel; `panel_tried` keeps it from being attempted again each
    // frame.
    std::cerr << "Combat cameras unavailable: " << error.what() << '\n';
    return nullptr;
  }
}

render::Scene scene_for_panel(const MetalState& state) {
  // A copy, so that the changes below don't reach the scene that the main view draws.
  render::Scene scene = state.scene;
  apply_cinematic_poses(state.models, scene);
  // The beams are places in the list, so their meshes are only emptied here and removed in one go
  // below. Erasing place 3 at once would move the beam at 5 to 4.
  for (const std::size_t beam : state.flat_shapes.selection_beams) scene.instances[beam].mesh.reset();
  std::erase_if(scene.instances, [](const render::Instance& instance) { return !instance.mesh && !instance.lods; });
  return scene;
}

void run_panel_clock(Runtime& runtime, CombatCameras& combat, bool live) {
  const bool running = live && match_clock_steps(runtime) && !match_clock(runtime).paused &&
                       runtime.match->commander_placement != sim::match_runtime::Match::CommanderPlacement::placing;
  const auto now = running ? std::optional{render::PanelClock::now()} : std::nullopt;
  // Standing still stores no sample, so the pause itself is never added: polls at 10.0 and 10.5, a
  // pause, then 14.0 and 14.25 give 0.5 + 0.25 = 0.75 seconds.
  const auto before = std::exchange(combat.panel_clock_sample, now);
  if (before && now) combat.panel_clock += std::chrono::duration<f64>(*now - *before).count();
}

// A game that fills the screen holds the pointer, and then no other window gets a click, not even a docked one.
void share_pointer(Runtime& runtime, bool with_panel) {
  MetalViewState* view = runtime.metal_view.get();
  if (!view) return;
  // Checked on every poll, in case the window has grabbed the pointer again.
  if (with_panel && SDL_GetGrabbedWindow()) release_pointer(runtime.sdl.window);
  // The pointer is taken back only on the poll where sharing ends, not on each one without a
  // panel.
  if (std::exchange(view->pointer_shared, with_panel) && !with_panel) keep_pointer_on_screen(runtime.sdl.window);
}

std::optional<render::Vec2> pointer_of(const SDL_Event& event, SDL_WindowID window) {
  const auto in = [window](SDL_WindowID id, f32 x, f32 y) {
    // Positions are relative to a window, so those from another window are of no use here.
    return id == window ? std::optional{render::Vec2{x, y}} : std::nullopt;
  };
  switch (event.type) {
    case SDL_EVENT_MOUSE_MOTION:
      return in(event.motion.windowID, event.motion.x, event.motion.y);
    case SDL_EVENT_MOUSE_BUTTON_DOWN:
    case SDL_EVENT_MOUSE_BUTTON_UP:
      return in(event.button.windowID, event.button.x, event.button.y);
    case SDL_EVENT_MOUSE_WHEEL:
      return in(event.wheel.windowID, event.wheel.mouse_x, event.wheel.mouse_y);
    default:
      return std::nullopt;
  }
}

}  // namespace

bool metal_cinematic_available(const Runtime& runtime) { return panel_of(live_metal_state(runtime)); }

bool metal_cinematic_visible(const Runtime& runtime) {
  const render::CinematicPanel* panel = panel_of(live_metal_state(runtime));
  return panel && panel->visible();
}

bool metal_cinematic_active(const Runtime& runtime) {
  const MetalState* state = live_metal_state(runtime);
  return state && state->panel_live;
}

bool metal_cinematic_contains(const Runtime& runtime, const FixedVec3& point) {
  const MetalState* state = metal_state(runtime);
  return state && state->panel_live &&
         std::ranges::any_of(state->combat.get()->panel_views, [&](const render::ViewVolume& view) {
           return view.sphere_visible(scene_point(point), 0);
         });
}

void prepare_cinematic_panel(Runtime& runtime, MetalState& state) {
  CombatCameras& combat = state.combat.make();
  // The flag is set before the attempt, so a failure counts as the one try.
  if (!std::exchange(combat.panel_tried, true)) combat.panel = open_panel(runtime, state);
  if (combat.panel) combat.panel->set_session_active(true);
  note_whether_live(state);
}

void offer_scene_to_panel(MetalState& state) {
  CombatCameras& combat = state.combat.make();
  // `panel_wants_scene` is from when the cameras were chosen; without it they may belong to an
  // earlier frame. The panel is asked again because its need may have passed since.
  if (!state.panel_live || !combat.panel_wants_scene || !combat.panel->wants_scene()) return;
  try {
    combat.panel->submit(scene_for_panel(state), combat.panel_cameras, combat.major_strike, combat.panel_feed_live);
  } catch (const std::exception& error) {
    // Hidden rather than closed, so the player can show it again.
    combat.panel->set_visible(false);
    std::cerr << "Combat camera snapshot skipped: " << error.what() << '\n';
  }
}

std::string export_panel_snapshot(CombatCameras& combat) {
  const std::string folder = platform::environment_value("KRY_CINEMATIC_EXPORT").value_or("");
  if (folder.empty() || combat.panel_snapshot_taken) return {};
  try {
    combat.panel->save_snapshot(base::path_from_utf8(folder));
  } catch (const std::exception& error) {
    std::cerr << "Combat camera snapshot unavailable: " << error.what() << '\n';
    return {};
  }
  // Set only after a successful save, so one that failed is tried again at the next major strike.
  combat.panel_snapshot_taken = true;
  return folder;
}

bool toggle_metal_cinematic(Runtime& runtime) {
  render::CinematicPanel* panel = panel_of(live_metal_state(runtime));
  // Visibility is read after the toggle, so the control and the status text show the new state.
  if (panel) {
    panel->toggle();
    sync_match_closeup_control(runtime, panel->visible(), true);
  }
  runtime.state.status_text = !panel             ? "Live close-up unavailable"
                              : panel->visible() ? "Live close-up shown"
                                                 : "Live close-up hidden";
  render_match_surface(runtime);
  // Tells whether there was a panel, not whether it is now shown. The pointer is only compared, as
  // the drawing before it may have taken the panel along.
  return panel;
}

void poll_cinematic_panel(Runtime& runtime) {
  MetalState* state = metal_state(runtime);
  render::CinematicPanel* panel = panel_of(state);
  // Before the early return, so that the game gets its pointer back even when the panel is gone.
  share_pointer(runtime, panel && panel->visible());
  if (!panel) return;
  CombatCameras& combat = *state->combat.get();
  panel->set_session_active(runtime.state.screen == Screen::match && runtime.match && live_metal_state(runtime));
  panel->poll();
  // After `poll`, which may have changed whether the panel is shown or paused; the clock then uses
  // the fresh answer.
  note_whether_live(*state);
  run_panel_clock(runtime, combat, state->panel_live);
  if (panel->last_frame_major_strike())
    if (const std::string folder = export_panel_snapshot(combat); !folder.empty())
      std::cout << "Combat camera strike snapshot: " << folder << std::endl;
  // Last, since a drawing that fails takes the state with it.
  if (sync_match_closeup_control(runtime, metal_cinematic_visible(runtime), metal_cinematic_available(runtime)))
    render_match_surface(runtime);
}

// True means the panel has taken the event and the match must not see it. Events without a
// position, or of another window, are left to the game.
bool take_cinematic_pointer_event(Runtime& runtime, const SDL_Event& event) {
  render::CinematicPanel* panel = panel_over_match(runtime);
  const auto at = panel ? pointer_of(event, SDL_GetWindowID(runtime.sdl.window)) : std::nullopt;
  if (!at) return false;
  if (!panel->captures_pointer(at->x, at->y)) {
    const bool over_game = SDL_GetWindowFlags(runtime.sdl.window) & SDL_WINDOW_MOUSE_FOCUS;
    // Undoes the SHOW below once the pointer is back over the game, which draws its own cursor.
    if (over_game && game_cursors(runtime).available && runtime.state.window_focused) SDL_HideCursor();
    return false;
  }
  SDL_ShowCursor();
  if (event.type == SDL_EVENT_MOUSE_BUTTON_UP && event.button.button == SDL_BUTTON_LEFT)
    panel->release_pointer(at->x, at->y);
  pointer_state(runtime).mouse = false;  // or the view would go on scrolling at the edge where it was last seen
  // A press begun in the game would otherwise wait for a release that the panel has taken.
  drop_match_presses(runtime);
  return true;
}

bool metal_cinematic_pointer(const Runtime& runtime) {
  const render::CinematicPanel* panel = panel_over_match(runtime);
  if (!panel) return false;
  f32 x = 0, y = 0;
  // No event is at hand here, so the position comes from SDL's own record of the mouse.
  SDL_GetMouseState(&x, &y);
  return panel->captures_pointer(x, y);
}

}  // namespace zq::app
