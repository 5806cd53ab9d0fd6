#include "app/controls/touch/fingers/gadget-search.h"

#include <algorithm>
#include <numbers>

#include "app/controls/input/frontend-pointer.h"
#include "app/controls/touch/hud-refresh.h"
#include "app/controls/touch/made-input.h"
#include "app/controls/touch/placed-hud.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/scene/feature-draws.h"
#include "app/drawing/scene/motion/unit-picking.h"
#include "app/match/hud/hud-strips.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/megamap/megamap.h"
#include "app/match/menus/outcome.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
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
#include "view/pointer.h"
#include "view/world-view.h"

namespace zq::app::touch_dispatch_access {
namespace {

FramePoint direction(i32 index, i32 count) {
  const f32 angle = 2 * std::numbers::pi_v<f32> * static_cast<f32>(index) / static_cast<f32>(count);
  return {std::cos(angle), std::sin(angle)};
}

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
      for (i32 deeper = 0; deeper < 2 && gadget_at(at + step) == gadget; ++deeper) at = at + step;
      return NearGadget{*gadget, at};
    }
  }
  return {};
}

bool is_button(const ui::gui_layout::Gadget& gadget) { return gadget.common.id == ui::gui_layout::kinds::button; }

std::optional<std::size_t> dialog_gadget_at(FramePoint at) {
  const ui::frontend_dialogs::Dialog& dialog = *ui::frontend_dialogs::dialog_top();
  const auto& host = ui::frontend_dialogs::dialog_host();
  const f32 scale = host.layer_scale ? static_cast<f32>(host.layer_scale(host.user, dialog)) : 1;
  const auto& panel = dialog.root().common;
  const touch_hud::Point source = floored(at * (1 / scale));
  return ui::gui_input::hit_test(dialog.resources.layout, -1, source.x - panel.xpos, source.y - panel.ypos);
}

bool is_dialog_button(std::size_t gadget) {
  return is_button(ui::frontend_dialogs::dialog_top()->resources.layout[gadget]);
}

std::optional<std::size_t> multiplayer_control_at(FramePoint at) {
  namespace multiplayer = ui::frontend_multiplayer;
  const i32 control = multiplayer::control_at(multiplayer::multiplayer_host(), floored(at).x, floored(at).y);
  return control < 0 ? std::nullopt : std::optional{static_cast<std::size_t>(control)};
}

bool is_multiplayer_button(std::size_t control) {
  namespace multiplayer = ui::frontend_multiplayer;
  const auto* found = multiplayer::panel_at(multiplayer::multiplayer_top_panel(), static_cast<i32>(control));
  return found && found->kind == multiplayer::ControlType::button;
}

// How tall the feature is that would be reclaimed there, in map pixels.
std::optional<i32> reclaimable_height(Runtime& runtime, FramePoint at) {
  using namespace sim::gameplay_input;
  if (!on_open_battlefield(runtime, at)) return {};
  move_pointer(runtime, at);
  if (pointer_state(runtime).cursor_unit != 0 || pick_match_cursor(runtime) != OrderCursor::reclamate) return {};
  const World& world = runtime.match->world;
  const FeatureDef* feature = feature_at_position(world, pointer_position(*runtime.view));
  return feature ? feature->height : 0;
}

std::optional<FramePoint> foot_of_picture(Runtime& runtime, FramePoint at) {
  if (frame_painter(runtime) == FramePainter::metal_view) return {};
  const MapPoint corner = view_camera(runtime), point = game_screen_point(runtime, at.x, at.y);
  const i32 right = corner.x - 128, down = corner.y - 32;
  const FeatureDraw* shown =
      reclaimable_picture_at(runtime.match.get(), runtime.feature_draws.get(), point.x + right, point.y + down);
  if (!shown) return {};
  const FixedVec3& foot = shown->position;
  const MapPoint there = game_screen_canvas(runtime, {(foot.x >> 16) - right, (foot.z >> 16) - (foot.y >> 17) - down});
  return frame_point({there.x, there.y});
}

// The map knows a tree by its foot; on the picture its crown stands above that, before the trees behind it.
std::optional<FramePoint> foot_of_reclaimable(Runtime& runtime, FramePoint crown) {
  const auto foot = foot_of_picture(runtime, crown);
  if (foot && reclaimable_height(runtime, *foot)) return foot;
  constexpr i32 step = 12;
  std::optional<FramePoint> nearest;
  for (i32 down = 4; down >= 0; --down) {
    for (const i32 aside : {1, -1, 0}) {
      const FramePoint at = crown + frame_point({aside * step, down * step}) * match_camera(runtime).zoom;
      const auto height = reclaimable_height(runtime, at);
      if (height && aside == 0 && *height >= down * step) return at;
      if (height) nearest = at;
    }
  }
  if (nearest) move_pointer(runtime, *nearest);
  return nearest;
}

// Who sends units somewhere, or flees with them, often taps close to others of his. He means those only if he touches
// them.
bool tap_sends_units(Runtime& runtime) {
  if (command_armed(runtime) || shift_held(runtime, ModifierUse::selection)) return false;
  const World& world = runtime.match->world;
  return std::ranges::any_of(selected_local_ids(runtime), [&](u16 unit) {
    const UnitDef* type = definition_of(world, world.units[unit]);
    return type && type->bmcode != 0;
  });
}

template <class Meant>
std::optional<FramePoint> nearest_on_map(Runtime& runtime, FramePoint point, f32 reach_in_points, Meant meant) {
  constexpr i32 rings = 3, directions = 8;
  const f32 spacing = points_to_pixels(runtime, reach_in_points) / rings;
  for (i32 ring = 1; ring <= rings; ++ring) {
    for (i32 turn = 0; turn < directions; ++turn) {
      const FramePoint at = point + direction(turn, directions) * (spacing * static_cast<f32>(ring));
      if (on_open_battlefield(runtime, at) && meant(at)) return at;
    }
  }
  return {};
}

u16 find_unit(Runtime& runtime, FramePoint at) {
  move_pointer(runtime, at);
  return pointer_state(runtime).cursor_unit;
}

bool friendly(const sim::match_runtime::Match& match, u16 unit) {
  const u8 local = match.world.local_player, player = match.world.units[unit].player_id;
  return player == local || allied(match, local, player);
}

// The ground that counts for a mouse is larger than what shows of a small unit.
bool finds_friend_shown(Runtime& runtime, FramePoint at) {
  const World& world = runtime.match->world;
  const u16 unit = find_unit(runtime, at);
  if (unit == 0 || !friendly(*runtime.match, unit)) return false;
  const UnitDef* type = definition_of(world, world.units[unit]);
  const bool metal = frame_painter(runtime) == FramePainter::metal_view;
  if (metal || megamap_shown(runtime) || !type || type->bmcode == 0) return true;
  return unit_drawn_at(runtime, runtime.view->pointer[0], runtime.view->pointer[1], 0) != 0;
}

bool finds_enemy(Runtime& runtime, FramePoint at) {
  const u16 unit = find_unit(runtime, at);
  return unit != 0 && !friendly(*runtime.match, unit);
}

bool own_building(const World& world, u16 unit) {
  const UnitDef* type = unit != 0 ? definition_of(world, world.units[unit]) : nullptr;
  return type && type->bmcode == 0 && world.units[unit].player_id == world.local_player;
}

// Who takes a unit that stands at the wall of a building often touches the wall.
std::optional<FramePoint> unit_at_wall(Runtime& runtime, FramePoint point) {
  constexpr f32 near = 12;  // points
  const World& world = runtime.match->world;
  const u16 building = find_unit(runtime, point);
  if (command_armed(runtime) || !own_building(world, building) ||
      pick_match_cursor(runtime) < sim::gameplay_input::OrderCursor::select)  // they help to build it, or mend it
    return {};
  const auto distance = [&](u16 unit) {
    const MapPoint middle = unit_click_point(runtime, unit);
    return (frame_point({middle.x, middle.y}) - point).length();
  };
  const auto unit_nearer = [&](FramePoint at) {
    const u16 unit = find_unit(runtime, at);
    return unit != 0 && !own_building(world, unit) &&
           sim::simulation_state::unit_selectable(world, world.units[unit]) &&
           world.units[unit].player_id == world.local_player && distance(unit) < distance(building);
  };
  const auto unit = nearest_on_map(runtime, point, near, unit_nearer);
  if (!unit) move_pointer(runtime, point);
  return unit;
}

FramePoint point_to_send_to(Runtime& runtime, FramePoint point) {
  constexpr f32 near = 12, touching = 6, beside = 24;  // points
  const auto enemy = [&](FramePoint at) { return finds_enemy(runtime, at); };
  const auto friendly_unit = [&](FramePoint at) { return finds_friend_shown(runtime, at); };
  const auto ground = [&](FramePoint at) { return find_unit(runtime, at) == 0; };
  if (enemy(point) || friendly_unit(point)) return point;
  if (const auto at = nearest_on_map(runtime, point, near, enemy)) return *at;
  if (const auto at = nearest_on_map(runtime, point, touching, friendly_unit)) return *at;
  if (ground(point)) return point;
  if (const auto at = nearest_on_map(runtime, point, beside, ground)) return *at;
  move_pointer(runtime, point);
  return point;
}

}  // namespace

GadgetUnder hud_gadget_at(Runtime& runtime, FramePoint point) {
  if (!in_match(runtime) || outcome_title_shown(runtime)) return {};
  const touch_hud::Point source = hud_source_point(runtime, floored(point).x, floored(point).y);
  const auto hit = ui::gui_input::hit_test(hud_gadgets(runtime), -1, source.x, source.y);
  return {hit.has_value(), hit && match_gadget_usable(runtime, *hit) ? hit : std::nullopt};
}

GadgetUnder frontend_gadget_at(Runtime& runtime, FramePoint point) {
  if (runtime.state.screen == Screen::match) return {};
  const auto origin = panel_origin(runtime);
  const auto hit = ui::gui_input::hit_test(frontend_view(runtime).resources.layout, -1, floored(point).x - origin.x,
                                           floored(point).y - origin.y);
  return {hit.has_value(), hit && frontend_gadget_pressable(runtime, *hit) ? hit : std::nullopt};
}

std::optional<NearGadget> nearest_gadget(Runtime& runtime, FramePoint point, bool frontend) {
  return nearest(point, points_to_pixels(runtime, reach_points), [&](FramePoint at) -> std::optional<std::size_t> {
    if (!frontend) return hud_gadget_at(runtime, at).gadget;
    const auto gadget = frontend_gadget_at(runtime, at).gadget;
    if (!gadget || at == point) return gadget;
    // Who begins to scroll beside a bar is not to move it, and a text beside a button is not meant.
    const u8 kind = frontend_view(runtime).resources.layout[*gadget].common.id;
    return kind == ui::gui_layout::kinds::scroll_bar || kind == ui::gui_layout::kinds::label ? std::nullopt : gadget;
  });
}

FramePoint on_dialog_button(Runtime& runtime, FramePoint point) {
  // The settings lie over the menu, and find for themselves what a finger means.
  if (!ui::frontend_dialogs::dialog_top() || engine_settings_dialog(runtime)) return point;
  const auto near = nearest(point, points_to_pixels(runtime, reach_points), dialog_gadget_at);
  return near && is_dialog_button(near->gadget) ? near->at : point;
}

FramePoint on_multiplayer_button(FramePoint point, f32 reach) {
  const auto near = nearest(point, reach, multiplayer_control_at);
  return near && is_multiplayer_button(near->gadget) ? near->at : point;
}

bool presses_button(Runtime& runtime, const ClaimedFinger& finger) {
  if (const auto* settings = engine_settings_dialog(runtime)) return !pressed_control_slides(*settings);
  if (player_notice_shown(runtime.player_notices.get())) return true;
  if (ui::frontend_dialogs::dialog_top()) {
    const auto gadget = dialog_gadget_at(finger.press_point);
    return gadget && is_dialog_button(*gadget);
  }
  if (ui::frontend_multiplayer::multiplayer_showing()) {
    const auto control = multiplayer_control_at(finger.press_point);
    return control && is_multiplayer_button(*control);
  }
  const auto& layout = frontend_view(runtime).resources.layout;
  return finger.gadget && *finger.gadget < layout.size() && is_button(layout[*finger.gadget]);
}

FramePoint fat_finger_point(Runtime& runtime, FramePoint point, AimedWith hand) {
  constexpr f32 near = 12;  // points
  const auto finds_unit = [&](FramePoint at) { return find_unit(runtime, at) != 0; };
  if (!runtime.match) return point;
  const bool on_unit = finds_unit(point);
  if (hud_page(runtime).hovered || armed_command(runtime) == OrderCommand::build_site) return point;
  if (hand == AimedWith::finger) {
    if (const auto unit = unit_at_wall(runtime, point)) return *unit;
    if (tap_sends_units(runtime)) return point_to_send_to(runtime, point);
  }
  const bool sends = tap_sends_units(runtime) && !right_click_interface(runtime);
  if (on_unit || sends) return point;  // a pad does what the line above the field says of this very place
  if (armed_command(runtime) == OrderCommand::reclaim) {
    if (const auto foot = foot_of_reclaimable(runtime, point)) return *foot;
  }
  if (const auto unit = nearest_on_map(runtime, point, near, finds_unit)) return *unit;
  move_pointer(runtime, point);
  return point;
}

bool dialog_takes_input(Runtime& runtime) {
  return ui::frontend_dialogs::dialog_count() != 0 || engine_settings_dialog(runtime) ||
         player_notice_shown(runtime.player_notices.get());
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
