/*
 * Turns clicks, keys and wheel steps into build orders for the armed building type, one at a time
 * or along lines and rings. A world point becomes a PendingBuildSite, snapped to plots, turned by
 * the chosen facing and tested by the simulation, and place_pending_build_at hands it to the
 * selected builders. The line and ring tool keeps its state in the command state: motion and
 * clicks move its ends, lay_build_tool works out the slots anew, and give_build_tool_orders sends
 * them through that same placing function. Slots are thus as fresh as the last lay_build_tool, and
 * letting go of the key clears them.
 */
#include "app/match/placing/build-tool.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <string>

#include "app/core/runtime/runtime.h"
#include "app/match/placing/click-snap.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/suspended-input.h"
#include "app/match/view/view-settings.h"
#include "app/screens/settings/profile-layers.h"
#include "app/sound/sounds.h"
#include "base/measures.h"
#include "data/languages.h"
#include "data/mission-types.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::app {
namespace {

using sim::match_runtime::site_is_free;

constexpr i32 widest_gap = 10;

// Both sides are packed in one 32-bit number, the width in the low half and the depth in the high
// one: 0x00030002 is 2 wide and 3 deep. A side that isn't positive becomes `least`. The type has
// to be a valid index already.
Plots type_footprint(Runtime& runtime, u16 type, i32 least) {
  const u32 packed = match_content(runtime).types[type].footprint;
  const auto width = static_cast<i16>(packed & 0xFFFF), depth = static_cast<i16>(packed >> 16);
  return {width > 0 ? width : least, depth > 0 ? depth : least};
}

Plots turned(Plots plots, bool quarter) { return quarter ? Plots{plots.depth, plots.width} : plots; }

BuildToolState& tool_of(Runtime& runtime) { return command_state(runtime).tool; }

bool lays_lines(Runtime& runtime) { return ui_rules(runtime).build_tools.on && placing_building(runtime); }

bool autoclick_held(Runtime& runtime) { return view_key_held(runtime, view_settings(runtime).autoclick_key); }

// Positions are 16.16 fixed point. The shift drops the fraction and rounds down, below zero too:
// -0.5 becomes -1.
WorldPoint world_point(const FixedVec3& point) { return {point.x >> 16, point.z >> 16}; }

void lay_ring(Runtime& runtime, BuildToolState& tool) {
  const auto& match = *runtime.match;
  const Unit& unit = match.world.units[tool.ring_unit];
  // The unit may be gone since the pointer found it. The ring then ends, and its slots go with it.
  if (unit.type_index == 0 || unit.type_index >= match_content(runtime).types.size()) {
    tool.ring_active = false;
    tool.line.slots.clear();
    return;
  }
  const Plots size = turned(type_footprint(runtime, unit.type_index, 1), unit_build_facing(match, unit) & 1);
  // The box grows by the gap on each side before the ring is laid round it: a unit of 4 by 4 plots
  // that begins at plot 10 gives, with a gap of 1, a box of 6 by 6 from plot 9.
  tool.line.slots = ring_build_slots(
      {(unit.footprint_x - tool.gap) * plot_size, (unit.footprint_z - tool.gap) * plot_size},
      {size.width + 2 * tool.gap, size.depth + 2 * tool.gap}, tool.footprint, view_settings(runtime).full_rings);
}

void give_build_tool_orders(Runtime& runtime) {
  BuildToolState& tool = tool_of(runtime);
  // A copy, so that the optimized rows don't replace the line kept in the tool.
  BuildLine line = tool.line;
  const bool small_blocks = tool.footprint.width == 2 && tool.footprint.depth == 2;
  if (!tool.ring_active && small_blocks && view_settings(runtime).optimize_dt_rows) optimize_dt_rows(line);
  const u16 type = command_state(runtime).build_type;
  for (const BuildSlot& slot : line.slots) {
    // The slots were laid for the footprint of one type. Once another type is armed, or none, the
    // rest no longer fit.
    if (command_state(runtime).build_type != type) return;
    // Slots are whole world units, so they are scaled to 16.16. Height 0 will do, as
    // pending_build_site finds the height itself.
    const auto site = pending_build_site(runtime, {slot.x * 65536, 0, slot.z * 65536});
    // Lines meet in a corner, and the same order again would take it back.
    if (!site || (!tool.ring_active && tool.corner == site->position)) continue;
    place_pending_build_at(runtime, site->position, true);
    // Only the last slot becomes the corner, which the next line skips. Rings neither set it nor
    // look at it.
    if (!tool.ring_active && &slot == &line.slots.back()) tool.corner = site->position;
  }
}

void change_gap(Runtime& runtime, i32 change) {
  BuildToolState& tool = tool_of(runtime);
  tool.gap = std::clamp(tool.gap + change, 0, widest_gap);
  lay_build_tool(runtime);
}

bool press_tool_key(Runtime& runtime, const SDL_KeyboardEvent& key) {
  const ViewSettings& settings = view_settings(runtime);
  if (ui_rules(runtime).build_preview.on && key.key == settings.rotate_build_key && !(key.mod & SDL_KMOD_CTRL)) {
    rotate_pending_build(runtime, 1);
    return true;
  }
  if (!ui_rules(runtime).build_tools.on) return false;
  // The key is taken but does nothing by itself: clicks, motion and the wheel ask whether it is
  // held.
  if (key.key == settings.autoclick_key) return true;
  if (!autoclick_held(runtime) || (key.key != SDLK_PAGEUP && key.key != SDLK_PAGEDOWN)) return false;
  change_gap(runtime, key.key == SDLK_PAGEUP ? 1 : -1);
  return true;
}

bool turn_tool_wheel(Runtime& runtime, const SDL_MouseWheelEvent& wheel) {
  // A flipped wheel counts the other way, so its sign is turned back. With both keys held the
  // override wins: the wheel turns the building and the gap stays. A sideways scroll has 0 steps
  // and is taken without effect.
  const f32 steps = wheel.direction == SDL_MOUSEWHEEL_FLIPPED ? -wheel.y : wheel.y;
  if (ui_rules(runtime).build_preview.on && snap_override_held(runtime)) {
    if (steps != 0) rotate_pending_build(runtime, steps > 0 ? 1 : -1);
    return true;
  }
  if (!ui_rules(runtime).build_tools.on || !autoclick_held(runtime)) return false;
  if (steps != 0) change_gap(runtime, steps > 0 ? 1 : -1);
  return true;
}

}  // namespace

// Also vouches that the build type is a valid index and not 0, which stands for none.
bool placing_building(Runtime& runtime) {
  const CommandState& command = command_state(runtime);
  return armed_command(runtime) == OrderCommand::build_site && command.build_type != 0 &&
         command.build_type < match_content(runtime).types.size();
}

// Either of two things is enough for a builder: being of the type that the command names, or
// having the building in its own list. So builders of several types can share one order.
bool builds_pending(const World& world, const CommandState& command, u16 unit) {
  const UnitDef* type = definition_of(world, world.units[unit]);
  if (!type || !(type->unit_flags & unit_flag_builder)) return false;
  // What a page offers may be missing in the list.
  const std::span list{type->build_list, static_cast<std::size_t>(type->build_list ? type->build_list_count : 0)};
  return type->type_id == command.builder_type || std::ranges::find(list, command.build_type) != list.end();
}

std::optional<FixedVec3> build_cursor_point(Runtime& runtime, f32 x, f32 y) {
  return battlefield_contains(runtime, x, y) ? match_world_point(runtime, x, y) : std::nullopt;
}

// Empty only without a match or a valid type. A blocked place still gives a site, with `buildable`
// false, so callers have to look at that before they order anything.
std::optional<PendingBuildSite> pending_build_site(Runtime& runtime, const FixedVec3& point) {
  const u16 type = command_state(runtime).build_type;
  if (!runtime.match || type == 0 || type >= match_content(runtime).types.size()) return {};
  auto& match = *runtime.match;
  const BuildFacing facing = pending_build_facing(runtime);
  const auto [width, depth] = turned(type_footprint(runtime, type, 2), turns_footprint(facing));
  PendingBuildSite site;
  // Takes the sides as turned, since a building of 2 by 3 covers other plots after a quarter turn.
  site.position = sim::match_runtime::snap_build_position(point, static_cast<i16>(width), static_cast<i16>(depth));
  site.cell_x = first_plot(site.position.x, width);
  site.cell_z = first_plot(site.position.z, depth);
  site.width = width;
  site.depth = depth;
  const u8 way = static_cast<u8>(facing);
  const u16 answer = building_site(match, type, site.cell_x, site.cell_z, 0, match.world.local_player,
                                   {.facing = way, .own_unit_stands = &site.kickout});
  // The answer is verdict and height in one: from site_is_free upwards the place is free and the
  // masked bits are its height. Below that it holds no height, so footprint_height is asked
  // instead.
  site.buildable = answer >= site_is_free;
  const i32 height = site.buildable ? answer & sim::match_runtime::site_height_mask
                                    : footprint_height(match, type, site.cell_x, site.cell_z, way);
  site.position.y = height << 16;
  return site;
}

std::optional<PendingBuildSite> build_site_under(Runtime& runtime, f32 x, f32 y) {
  const auto point = build_cursor_point(runtime, x, y);
  return point ? pending_build_site(runtime, *point) : std::nullopt;
}

std::optional<PendingBuildSite> build_site_shown(Runtime& runtime, f32 x, f32 y) {
  const auto snapped = snapped_build_site(runtime, x, y);
  return snapped ? snapped : build_site_under(runtime, x, y);
}

Plots pending_build_footprint(Runtime& runtime) {
  const u16 type = command_state(runtime).build_type;
  return turned(type_footprint(runtime, type, 1), turns_footprint(pending_build_facing(runtime)));
}

// True means that the click is used up, even if the place was refused and only the sound was
// played.
bool place_pending_build(Runtime& runtime, f32 x, f32 y) {
  if (!placing_building(runtime) || pointer_state(runtime).primary_unit == 0) return false;
  std::optional<FixedVec3> point;
  // A point on the radar goes in as it is, without being drawn to a deposit.
  if (radar_contains(runtime, x, y)) {
    point = radar_world_point(runtime, x, y);
  } else if (const auto site = build_site_shown(runtime, x, y)) {
    point = site->position;
  }
  if (!point) return false;
  place_pending_build_at(runtime, *point, queueing(runtime));
  return true;
}

void place_pending_build_at(Runtime& runtime, const FixedVec3& point, bool queued) {
  const u16 type = command_state(runtime).build_type;
  const auto site = pending_build_site(runtime, point);
  if (!site || pointer_state(runtime).primary_unit == 0 || net_input_suspended(runtime)) return;
  const std::vector<u16> selected = selected_local_ids(runtime);
  const bool somebody_builds = std::ranges::any_of(
      selected, [&](u16 unit) { return builds_pending(runtime.match->world, command_state(runtime), unit); });
  // One able builder in the selection is enough. A refusal returns before finish_issued_command,
  // so the building stays armed for another try.
  if (!site->buildable || !somebody_builds) return play_interface_sound(runtime, "notoktobuild");

  auto& match = *runtime.match;
  const u8 facing = static_cast<u8>(pending_build_facing(runtime));
  // The neighbour of a wall of one plot lies where a click on a larger building would still mean that building.
  const bool same_plot = site->width == 1 || site->depth == 1;
  for (const u16 builder : selected) {
    const Unit& unit = match.world.units[builder];
    if (!builds_pending(runtime.match->world, command_state(runtime), builder)) continue;
    const bool flies = (definition_of(match.world, unit)->unit_flags & unit_flag_can_fly) != 0;
    const u8 kind = flies ? data::mission_types::vtol_mobile_build : data::mission_types::mobile_build;
    // Queueing the same building at the same place again takes the order back. This is settled for
    // each builder by itself: one may lose its order while another gets a new one.
    if (queued && cancel_queued_order(match, builder, kind, 0, &site->position, same_plot)) continue;
    issue_mobile_build(match, builder, type, site->position, queued, facing);
  }
  play_interface_sound(runtime, "oktobuild");
  runtime.state.status_text = "Build " + std::string{data::languages::unit_display_name(match.world.unit_defs[type])};
  // The line tool passes `queued` as true without the queue key being held. The command then stays
  // armed, so that the next slots and lines can follow.
  if (!queued || queueing(runtime)) finish_issued_command(runtime);
}

// --- Lines and rings ---

void lay_build_tool(Runtime& runtime) {
  BuildToolState& tool = tool_of(runtime);
  if (tool.ring_active) return lay_ring(runtime, tool);
  if (!tool.line_active) return;
  // When no line can be laid, the slots of the last one stay.
  if (auto line = line_build_slots(tool.line_start, tool.line_end, tool.footprint, tool.gap)) {
    tool.line = std::move(*line);
  }
}

void build_tool_motion(Runtime& runtime, f32 x, f32 y) {
  BuildToolState& tool = tool_of(runtime);
  if (!lays_lines(runtime)) {
    tool.line_active = tool.ring_active = false;
    return;
  }
  // A line that has begun keeps the pointer: no ring starts meanwhile, and off the battlefield its
  // end stays where it was.
  if (tool.line_active) {
    if (const auto point = build_cursor_point(runtime, x, y)) tool.line_end = world_point(*point);
  } else {
    const u16 unit = autoclick_held(runtime) ? unit_at_pointer(runtime) : u16{0};
    tool.ring_active = unit != 0;
    if (!tool.ring_active) return;
    tool.ring_unit = unit;
    tool.footprint = pending_build_footprint(runtime);
  }
  lay_build_tool(runtime);
}

// The first click with the key held only sets the start. Each later one orders the line up to the
// pointer and begins the next there, while over a unit the click orders the whole ring.
bool build_tool_click(Runtime& runtime, f32 x, f32 y) {
  if (!lays_lines(runtime) || !autoclick_held(runtime)) return false;
  BuildToolState& tool = tool_of(runtime);
  if (tool.ring_active) {
    give_build_tool_orders(runtime);
    return true;
  }
  const auto point = build_cursor_point(runtime, x, y);
  if (!point) return true;
  // Measured at each click, as the building may have been turned since the last.
  tool.footprint = pending_build_footprint(runtime);
  tool.line_end = world_point(*point);
  if (tool.line_active) {
    // The orders go out from the slots, so these have to reach the clicked point first.
    lay_build_tool(runtime);
    give_build_tool_orders(runtime);
  }
  // The next line begins where this one ended.
  tool.line_active = true;
  tool.line_start = tool.line_end;
  if (const auto site = snapped_build_site(runtime, x, y)) {
    // The middle of the snapped site: a first plot of 10 and a width of 3 give 11.5 plot sizes.
    tool.line_start = {site->cell_x * plot_size + site->width * plot_size / 2,
                       site->cell_z * plot_size + site->depth * plot_size / 2};
  }
  lay_build_tool(runtime);
  return true;
}

bool handle_build_tool_key(Runtime& runtime, const SDL_Event& event) {
  // Looked at before the armed command, which may have ended while the key was down; the line and
  // its corner would otherwise outlast the key. The release isn't taken, so others get it too.
  if (event.type == SDL_EVENT_KEY_UP) {
    if (ui_rules(runtime).build_tools.on && event.key.key == view_settings(runtime).autoclick_key) {
      BuildToolState& tool = tool_of(runtime);
      tool.line_active = tool.ring_active = false;
      tool.line.slots.clear();
      tool.corner.reset();
    }
    return false;
  }
  if (armed_command(runtime) != OrderCommand::build_site) return false;
  if (event.type == SDL_EVENT_KEY_DOWN) return press_tool_key(runtime, event.key);
  return event.type == SDL_EVENT_MOUSE_WHEEL && turn_tool_wheel(runtime, event.wheel);
}

}  // namespace zq::app
