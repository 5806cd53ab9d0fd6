/*
 * Takes in where the pointer is and works out what that means for the current screen.
 * `update_pointer` stores the position and, outside a match, finds the gadget under it at once. In
 * a match it stops there, and `pick_cursor_unit` reads the stored position later, so units and
 * ground that move under a resting pointer are noticed too.
 */
#include "app/match/view/pointer/pointer.h"

#include <cstdio>
#include <utility>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/match-hud.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "ui/gadgets/layout-input.h"

namespace zq::app {
namespace {

// The coordinates are those within the panel, since the caller has already taken off its origin.
void trace_pointer(Runtime& runtime, f32 x, f32 y) {
  const FrontendView& view = frontend_view(runtime);
  std::fprintf(stderr, "input pointer screen=%u x=%g y=%g hover=", static_cast<unsigned>(runtime.state.screen), f64{x},
               f64{y});
  if (view.hovered_gadget) {
    std::fprintf(stderr, "%zu:%s", *view.hovered_gadget,
                 view.resources.layout[*view.hovered_gadget].common.name.c_str());
  } else {
    std::fputs("none", stderr);
  }
  std::fprintf(stderr, " selected=%d\n", view.selected_gadget);
}

// Presence is tested before the unit is used as an index. A selection of any kind also ends the
// tap, since the tapped unit is by definition not selected.
void drop_lost_tapped_unit(Runtime& runtime) {
  auto& match = *runtime.match;
  u16& unit = pointer_state(runtime).tapped_unit;
  const bool seen =
      match_unit_present(runtime, unit) && unit_visible(match, match.world.viewing_player, match.world.units[unit]);
  if (!seen || !selected_local_ids(runtime).empty()) unit = 0;
}

}  // namespace

void update_pointer(Runtime& runtime, f32 x, f32 y) {
  // Stored before the return below, because `pick_cursor_unit` has no other source for the
  // position.
  runtime.state.pointer_x = x;
  runtime.state.pointer_y = y;
  if (runtime.state.screen == Screen::match) return;
  FrontendView& view = frontend_view(runtime);
  const auto& layout = view.resources.layout;
  const auto origin = panel_origin(runtime);
  // Gadgets are placed relative to the panel: with its origin at 320, an x of 400 becomes 80.
  x -= static_cast<f32>(origin.x);
  y -= static_cast<f32>(origin.y);
  const auto hit = ui::gui_input::hit_test(layout, FrontendView::none, trunc_i32(x), trunc_i32(y));
  // The new hit is stored and compared with the old one in one step, so the help text is refreshed
  // just on a change.
  if (std::exchange(view.hovered_gadget, hit) != hit) refresh_help_text(runtime);
  if (runtime.options.trace_input) trace_pointer(runtime, x, y);
}

void pick_cursor_unit(Runtime& runtime) {
  if (runtime.state.screen != Screen::match || !runtime.match) return;
  // The unit whose page is open may have died, or left the selection in another way. The last of a group shows its own.
  const u16 shown = pointer_state(runtime).primary_unit;
  const World& world = runtime.match->world;
  // With `shown` at 0 this reads slot 0, but what it yields counts only behind the test for 0
  // below.
  const Unit& unit = world.units[shown];
  const bool still_selected = unit.type_index != 0 && (unit.state_flags & unit_state::selected) != 0;
  // A group of five that loses four has one left, which is below 2, so the page changes over to
  // that unit.
  const bool last_of_group = hud_page(runtime).of_group && selected_local_ids(runtime).size() < 2;
  if (shown != 0 && (last_of_group || !(still_selected && unit.player_id == world.local_player)))
    adopt_selected_units(runtime);
  drop_lost_tapped_unit(runtime);
  const f32 x = runtime.state.pointer_x, y = runtime.state.pointer_y;
  // Under a menu or the outcome title the hover in the view stays as it was, while the HUD below
  // still follows the pointer.
  if (!match_menu_shown(runtime) && !outcome_title_shown(runtime)) {
    update_match_pointer(runtime, x, y);
    build_tool_motion(runtime, x, y);
  }
  hover_match_hud(runtime, x, y);
  if (hud_page(runtime).hovered || match_menu_shown(runtime)) {
    select_game_cursor(runtime, normal_cursor);
  } else {
    pick_match_cursor(runtime);
  }
}

}  // namespace zq::app
