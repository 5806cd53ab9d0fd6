/*
 * Finds what a finger touches or just misses, on the HUD, the frontend, the multiplayer screens
 * and the match's menu, and tells whether a dialog keeps input from what lies below. One search
 * serves all the buttons: it probes the point and then rings around it with a hit test that each
 * caller supplies, which converts pixels of the frame to that layer's own coordinates. Callers get
 * a point inside the gadget, so that a mouse event sent there hits it. The search for units works
 * differently: it moves the game's pointer and reads what that finds.
 */
#include "app/controls/touch/fingers/gadget-search.h"

#include <algorithm>
#include <numbers>

#include "app/controls/input/frontend-pointer.h"
#include "app/controls/touch/hud-refresh.h"
#include "app/controls/touch/made-input.h"
#include "app/controls/touch/placed-hud.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/motion/unit-picking.h"
#include "app/match/hud/hud-strips.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/megamap/megamap.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "app/screens/notices/player-notices.h"
#include "app/screens/settings/dialog-actions.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/engine-settings/dialog/dialog-input.h"
#include "ui/gadgets/layout-input.h"
#include "ui/multiplayer/screen-input.h"
#include "view/world-view.h"

namespace zq::app::touch_dispatch_access {
namespace {

// A unit vector, `index` steps round a circle of `count`. Index 4 of 16 is a quarter turn and
// gives about (0, 1).
FramePoint direction(i32 index, i32 count) {
  const f32 angle = 2 * std::numbers::pi_v<f32> * static_cast<f32>(index) / static_cast<f32>(count);
  return {std::cos(angle), std::sin(angle)};
}

// A hit at the point itself wins, then the smallest ring, and within a ring the first direction
// tried. With a reach of 48 pixels the rings lie 8 apart, at 8 to 48, which makes at most 96
// probes after the first.
template <class GadgetAt>
std::optional<NearGadget> nearest(FramePoint point, f32 reach, GadgetAt gadget_at) {
  constexpr i32 rings = 6, directions = 16;
  if (const auto gadget = gadget_at(point)) return NearGadget{*gadget, point};
  const f32 spacing = reach / rings;
  for (i32 ring = 1; ring <= rings; ++ring) {
    for (i32 turn = 0; turn < directions; ++turn) {
      const FramePoint step = direction(turn, directions) * spacing;
      FramePoint at = point + step * static_cast<f32>(ring);
      const auto gadget = gadget_at(at);
      if (!gadget) continue;
      // The first hit may lie on the very edge, so it goes up to two steps further in while the
      // gadget stays the same. With steps of 8, a hit at 16 pixels can end at 32.
      for (i32 deeper = 0; deeper < 2 && gadget_at(at + step) == gadget; ++deeper) at = at + step;
      return NearGadget{*gadget, at};
    }
  }
  return {};
}

std::optional<std::size_t> multiplayer_control_at(FramePoint at) {
  namespace multiplayer = ui::frontend_multiplayer;
  const i32 control = multiplayer::control_at(multiplayer::multiplayer_host(), floored(at).x, floored(at).y);
  // A negative index means that no control lies there.
  return control < 0 ? std::nullopt : std::optional{static_cast<std::size_t>(control)};
}

bool is_multiplayer_button(std::size_t control) {
  namespace multiplayer = ui::frontend_multiplayer;
  const auto* found = multiplayer::panel_at(multiplayer::multiplayer_top_panel(), static_cast<i32>(control));
  return found && found->kind == multiplayer::ControlType::button;
}

}  // namespace

GadgetUnder hud_gadget_at(Runtime& runtime, FramePoint point) {
  // The title of the outcome hides the gadgets, so they count as absent, not merely as unusable.
  if (!in_match(runtime) || outcome_title_shown(runtime)) return {};
  const touch_hud::Point source = hud_source_point(runtime, floored(point).x, floored(point).y);
  const auto hit = ui::gui_input::hit_test(hud_gadgets(runtime), -1, source.x, source.y);
  // `any` is set for each hit, but the gadget only for a usable one; find_gadget needs the
  // difference.
  return {hit.has_value(), hit && match_gadget_usable(runtime, *hit) ? hit : std::nullopt};
}

GadgetUnder frontend_gadget_at(Runtime& runtime, FramePoint point) {
  if (runtime.state.screen == Screen::match) return {};
  const auto origin = panel_origin(runtime);
  // The layout is tested in coordinates of its panel, hence the origin is taken off.
  const auto hit = ui::gui_input::hit_test(frontend_view(runtime).resources.layout, -1, floored(point).x - origin.x,
                                           floored(point).y - origin.y);
  return {hit.has_value(), hit && frontend_gadget_pressable(runtime, *hit) ? hit : std::nullopt};
}

std::optional<NearGadget> nearest_gadget(Runtime& runtime, FramePoint point, bool frontend) {
  return nearest(point, points_to_pixels(runtime, reach_points), [&](FramePoint at) -> std::optional<std::size_t> {
    if (!frontend) return hud_gadget_at(runtime, at).gadget;
    const auto gadget = frontend_gadget_at(runtime, at).gadget;
    // Directly under the finger a label is returned like any other gadget. At the probes around it
    // a label counts as nothing, so the search goes on to a button behind it.
    if (!gadget || at == point) return gadget;
    // A text beside a button is not meant.
    const bool text = frontend_view(runtime).resources.layout[*gadget].common.id == ui::gui_layout::kinds::label;
    return text ? std::nullopt : gadget;
  });
}

FramePoint on_multiplayer_button(FramePoint point, f32 reach) {
  const auto near = nearest(point, reach, multiplayer_control_at);
  // Only the first control found is judged. If it isn't a button the point stays as it was, and no
  // button farther out is looked for.
  return near && is_multiplayer_button(near->gadget) ? near->at : point;
}

bool match_menu_on_top(Runtime& runtime) {
  // The dialog count equals the end of the menu's own range only while nothing else has been
  // opened above it.
  return match_menu_shown(runtime) && ui::frontend_dialogs::dialog_count() == runtime.menus.get()->end &&
         !engine_settings_dialog(runtime);
}

FramePoint on_menu_button(Runtime& runtime, FramePoint point) {
  const ui::frontend_dialogs::Dialog* menu = ui::frontend_dialogs::dialog_top();
  if (!menu || !match_menu_on_top(runtime)) return point;
  const auto& layout = menu->resources.layout;
  const auto& panel = menu->root().common;
  const f64 scale = match_dialog_scale(runtime, *menu);
  const auto near = nearest(point, points_to_pixels(runtime, reach_points), [&](FramePoint at) {
    // From the frame to the panel: with a scale of 1.5 and a panel at x 50, pixel 300 becomes 200
    // and then 150 inside it.
    return ui::gui_input::hit_test(layout, -1, trunc_i32(at.x / scale) - panel.xpos,
                                   trunc_i32(at.y / scale) - panel.ypos);
  });
  return near && layout[near->gadget].common.id == ui::gui_layout::kinds::button ? near->at : point;
}

// Each probe really moves the game's pointer, since that is what sets `cursor_unit`. So the
// pointer ends on the point that is returned, whether a unit was found or not.
FramePoint fat_finger_point(Runtime& runtime, FramePoint point) {
  constexpr f32 near = 12;  // points
  constexpr i32 rings = 3, directions = 8;
  if (!runtime.match) return point;
  const auto finds_unit = [&](FramePoint at) {
    move_pointer(runtime, at);
    return pointer_state(runtime).cursor_unit != 0;
  };
  // These tests come after finds_unit has moved the pointer to the point. Over a HUD gadget, or
  // with a building to place, the exact point is meant.
  if (finds_unit(point) || hud_page(runtime).hovered || armed_command(runtime) == OrderCommand::build_site)
    return point;
  // At one pixel to a point the rings lie at 4, 8 and 12 pixels, with eight probes each.
  const f32 spacing = points_to_pixels(runtime, near) / rings;
  for (i32 ring = 1; ring <= rings; ++ring) {
    for (i32 turn = 0; turn < directions; ++turn) {
      const FramePoint at = point + direction(turn, directions) * (spacing * static_cast<f32>(ring));
      // The battlefield is tested first, so that the pointer isn't moved onto a panel or control.
      if (on_open_battlefield(runtime, at) && finds_unit(at)) return at;
    }
  }
  // The failed probes have left the pointer elsewhere, so it is put back.
  move_pointer(runtime, point);
  return point;
}

bool dialog_takes_input(Runtime& runtime) {
  return ui::frontend_dialogs::dialog_count() != 0 || engine_settings_dialog(runtime) ||
         player_notice_shown(runtime.player_notices.get());
}

bool dialog_takes_input(Runtime& runtime, FramePoint point) {
  const bool menu_on_top = ingame_menu_column_shown(runtime) && !engine_settings_dialog(runtime) &&
                           !player_notice_shown(runtime.player_notices.get());
  // Without the menu column on top the point doesn't matter: a dialog or notice takes input
  // everywhere. The menu takes it only inside its panel, whose rectangle is unscaled, so the point
  // is divided by the scale.
  if (!menu_on_top) return dialog_takes_input(runtime);
  const auto& menu = *ui::frontend_dialogs::dialog_top();
  const auto& panel = menu.root().common;
  const f64 scale = match_dialog_scale(runtime, menu);
  return touch_hud::contains({panel.xpos, panel.ypos, panel.width, panel.height},
                             {trunc_i32(point.x / scale), trunc_i32(point.y / scale)});
}

bool on_open_battlefield(Runtime& runtime, FramePoint point) {
  return battlefield_contains(runtime, point.x, point.y) && !placed_hud_covers(runtime, point.x, point.y);
}

FramePoint battlefield_centre(const ui::display_layout::MatchLayout& layout) {
  const MapPoint corner = battlefield_corner(layout);
  const MapSize size = battlefield_size(layout);
  return frame_point({corner.x + size.width / 2, corner.y + size.height / 2});
}

}  // namespace zq::app::touch_dispatch_access
