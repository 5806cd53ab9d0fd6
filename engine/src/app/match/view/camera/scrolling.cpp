// Scrolling the view of a match with the arrow keys and at the edges of the battlefield.
#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "app/controls/pad/pad-devices.h"
#include "app/core/clocks/frame-clock.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/megamap/megamap.h"
#include "app/match/menus/outcome.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/key-bindings.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/suspended-input.h"
#include "app/screens/frontend/frontend-session.h"
#include "ui/battle-panels/resource-panel.h"
#include "ui/dialogs/dialog-stack.h"

namespace zq::app {
namespace {

struct EdgeRules {
  i32 margin = 10;    // canvas pixels
  f64 fastest = 240;  // canvas pixels a second
};

// Windows with small pixels need a wider margin and more pixels a second.
EdgeRules edge_rules(SDL_Window* window) {
  // At density 1.5 the margin is 15 and the speed 360; the margin stops growing at density 4, the
  // speed doesn't. A density that is below 1 or not finite gives 10 and 240.
  const f64 density = SDL_GetWindowPixelDensity(window);
  if ((SDL_GetWindowFlags(window) & SDL_WINDOW_HIGH_PIXEL_DENSITY) != 0) return {};
  const f64 fastest = 240 * std::max(std::isfinite(density) ? density : 1.0, 1.0);
  if (!std::isfinite(density) || density < 1) return {10, fastest};
  return {static_cast<i32>(std::ceil(std::min(density, 4.0) * 10)), fastest};
}

// Edge scrolling gives way to whatever else claims the pointer, such as a pressed page, a dragged
// panel, the megamap or a dialog. It also makes sure that there is a window, which `edge_rules`
// needs.
bool pointer_may_scroll(Runtime& runtime) {
  // A pad's pointer is in the window wherever the mouse lies.
  const SDL_WindowFlags focused =
      SDL_WINDOW_INPUT_FOCUS | (pad_moved_pointer(runtime.pad.get(), runtime.state) ? 0 : SDL_WINDOW_MOUSE_FOCUS);
  SDL_Window* window = runtime.sdl.window;
  const HudPage* page = runtime.hud_page.get();
  const ui::hud::ResourcePanel* resources = runtime.resource_panel.get();
  if ((resources && resources->dragging) || net_input_suspended(runtime)) return false;
  return window && !runtime.options.unattended && (SDL_GetWindowFlags(window) & focused) == focused &&
         pointer_state(runtime).mouse && !(page && page->pressed) && !writes_in_match(runtime) &&
         !outcome_title_shown(runtime) && !megamap_shown(runtime) && !ui::frontend_dialogs::dialog_top();
}

ui::hud::EdgeScroll edge_pointed_at(Runtime& runtime, i32 margin) {
  // Floored, not cut off: -0.5 becomes -1 and stays outside, where a plain cast would make it 0.
  const i32 x = static_cast<i32>(std::floor(runtime.state.pointer_x)),
            y = static_cast<i32>(std::floor(runtime.state.pointer_y));
  const MapPoint corner = battlefield_corner(runtime.layout);
  const MapSize size = battlefield_size(runtime.layout);
  return ui::hud::edge_scroll(x - corner.x, y - corner.y, size.width, size.height, margin);
}

}  // namespace

// Forgets the edge scroll and the remainder, so the next one starts afresh. The trace comes first
// because it reads the start that is cleared below.
void reset_edge_scroll(Runtime& runtime) {
  MatchCamera& camera = match_camera(runtime);
  if (camera.edge.active && runtime.options.trace_input) {
    const u64 now = frame_clock(runtime).frame_time;
    const f64 seconds = now > camera.edge.started ? static_cast<f64>(now - camera.edge.started) / 1e9 : 0;
    std::printf("edge scroll: stopped after %g seconds; camera moved %d,%d map pixels\n", seconds,
                camera.position.x - camera.edge_began_at.x, camera.position.y - camera.edge_began_at.y);
  }
  camera.edge = {};
  camera.scroll_remainder = 0;
}

// Scrolls by one source a frame: keys and scripted scrolling go before the edge, and an active
// right button stops both.
void pan_match_camera(Runtime& runtime) {
  if (runtime.state.screen != Screen::match || !runtime.match) return reset_edge_scroll(runtime);
  MatchCamera& camera = match_camera(runtime);
  const u64 now = frame_clock(runtime).frame_time;
  const u64 elapsed = camera.last_scroll != 0 && now > camera.last_scroll ? now - camera.last_scroll : 0;
  // Noted before the right button is looked at, so that the time of a drag isn't made up for by a
  // leap after it.
  camera.last_scroll = now;
  if (pointer_state(runtime).right.active) return reset_edge_scroll(runtime);
  const u8 speed = frontend_session(runtime).preferences.scroll_speed;

  i32 dx = 0, dy = 0;
  const auto held = [&runtime](SDL_Scancode key) { return match_key_down(runtime, key); };
  if ((input_modifiers(runtime) & SDL_KMOD_ALT) == 0) {
    // Opposite keys held together cancel out.
    dx = held(SDL_SCANCODE_RIGHT) - held(SDL_SCANCODE_LEFT);
    dy = held(SDL_SCANCODE_DOWN) - held(SDL_SCANCODE_UP);
  }
  // A held key and scripted scrolling the same way make 2, which counts as 1; against each other
  // they stand still.
  dx = std::clamp(dx + camera.scripted_scroll, -1, 1);
  if (dx != 0 || dy != 0) {
    // The reset ends an edge scroll but would also clear the remainder. At 0.4 map pixels a frame
    // the view would then never reach a whole pixel, so the remainder is put back.
    const f64 remainder = camera.scroll_remainder;
    reset_edge_scroll(runtime);
    camera.scroll_remainder = remainder;
    return scroll_match_view(runtime, dx, dy, frame_pacing::scroll_distance(speed, elapsed));
  }

  if (!pointer_may_scroll(runtime)) return reset_edge_scroll(runtime);
  const EdgeRules rules = edge_rules(runtime.sdl.window);
  const ui::hud::EdgeScroll direction = edge_pointed_at(runtime, rules.margin);
  if (direction == ui::hud::EdgeScroll{}) return reset_edge_scroll(runtime);
  // Another edge or corner counts as a new intent with a start of its own.
  if (camera.edge.active && camera.edge.direction != direction) reset_edge_scroll(runtime);

  const bool was_active = camera.edge.active;
  // The speed setting gives 30 canvas pixels a second for each step, up to the window's limit: 5
  // gives 150, and with a limit of 240 all from 8 up give 240.
  const ui::hud::EdgeMotion motion =
      ui::hud::edge_scroll_motion(camera.edge, direction, now, std::min(rules.fastest, 30.0 * speed), true);
  if (!was_active && camera.edge.active) {
    // Kept for the distance that `reset_edge_scroll` reports.
    camera.edge_began_at = camera.position;
    if (runtime.options.trace_input) {
      std::printf("edge scroll: intention at camera %d,%d\n", camera.position.x, camera.position.y);
    }
  }
  if (motion.distance > 0) scroll_match_view(runtime, motion.direction.x, motion.direction.y, motion.distance);
}

}  // namespace zq::app
