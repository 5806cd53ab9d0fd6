/*
 * Turns a pointer position into a building site, orders the selected builders to build there, and
 * draws the frame that shows whether the site is free. Placing and drawing both go through
 * pending_build_site, so the frame and the order agree on snapping and on the answer of the match.
 * The type to build is the command state's build_type, where 0 means none. An order that isn't
 * queued clears it; a queued one keeps it for further sites.
 */
#include "app/hud/build-tool.h"

#include <algorithm>
#include <cmath>

#include "app/hud/hud-paint.h"
#include "app/hud/side-hud.h"
#include "app/match-setup/match-content.h"
#include "app/output/match-pictures.h"
#include "app/runtime/runtime.h"
#include "app/sound/sounds.h"
#include "app/view/armed-commands.h"
#include "app/view/match-pointer-state.h"
#include "app/view/selected-units.h"
#include "data/languages.h"
#include "data/mission-types.h"
#include "sim/match-runtime/match.h"
#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::app {
namespace {

// A cell is 16 units, or 1 << 20 in 16.16, so shifting right by cell_bits gives the cell and
// half_cell is 8 units.
constexpr i32 half_cell = 0x80000, cell_bits = 20;  // 16 world units in 16.16
// building_site answers with this bit set for a free site and the ground height in the low byte:
// 0x123 is free at height 35.
constexpr u16 site_is_free = 0x100;
constexpr u8 refused = 4;  // the frame's colour

struct Footprint {
  i32 width = 2, depth = 2;
};

// The width is in the low half and the depth in the high one: 0x00030004 is 4 wide and 3 deep.
// Zero or negative sizes become 2.
Footprint footprint_of(Runtime& runtime, u16 type) {
  const u32 packed = match_content(runtime).types[type].footprint;
  const auto width = static_cast<i16>(packed & 0xFFFF), depth = static_cast<i16>(packed >> 16);
  return {width > 0 ? width : 2, depth > 0 ? depth : 2};
}

bool builds(const World& world, const Unit& unit) {
  const UnitDef* definition = definition_of(world, unit);
  return definition && (definition->unit_flags & unit_flag_builder) && definition->build_list_count > 0;
}

}  // namespace

std::optional<PendingBuildSite> pending_build_site(Runtime& runtime, const FixedVec3& point) {
  const u16 type = command_state(runtime).build_type;
  // The match is tested first, since the content is looked up after it. The range check guards the
  // index in footprint_of.
  if (!runtime.match || type == 0 || type >= match_content(runtime).types.size()) return {};
  auto& match = *runtime.match;
  const auto [width, depth] = footprint_of(runtime, type);
  PendingBuildSite site;
  site.position = sim::match_runtime::snap_build_position(point, static_cast<i16>(width), static_cast<i16>(depth));
  // Steps from the centre to the first cell; the added half cell rounds to the nearest. With width
  // 2 and x at 32 units, 0x200000 - 0x100000 + 0x80000 is 0x180000, which gives cell 1, so the
  // site covers cells 1 and 2.
  site.cell_x = (site.position.x - width * half_cell + half_cell) >> cell_bits;
  site.cell_z = (site.position.z - depth * half_cell + half_cell) >> cell_bits;
  site.width = width;
  site.depth = depth;
  const u16 answer = match.building_site(type, site.cell_x, site.cell_z, 0, match.world.local_player,
                                         {.own_unit_stands = &site.kickout});
  site.buildable = answer >= site_is_free;
  // A refused site has no height in its answer, so it is asked for separately; the frame needs one
  // either way.
  const i32 height = site.buildable ? answer & 0xFF : match.footprint_height(type, site.cell_x, site.cell_z, 0);
  site.position.y = height << 16;
  return site;
}

std::optional<PendingBuildSite> build_site_under(Runtime& runtime, f32 x, f32 y) {
  const auto point = match_world_point(runtime, x, y);
  return point ? pending_build_site(runtime, *point) : std::nullopt;
}

void place_pending_build(Runtime& runtime, f32 x, f32 y) {
  if (const auto site = build_site_under(runtime, x, y)) {
    place_pending_build_at(runtime, site->position, queueing(runtime));
  }
}

// Snaps and checks the point again, so it need not come from build_site_under. Without a site or a
// primary unit nothing happens; a refused site gives a sound and leaves the command armed.
void place_pending_build_at(Runtime& runtime, const FixedVec3& point, bool queued) {
  CommandState& command = command_state(runtime);
  const u16 type = command.build_type;
  const auto site = pending_build_site(runtime, point);
  if (!site || pointer_state(runtime).primary_unit == 0) return;
  if (!site->buildable) return play_interface_sound(runtime, "notoktobuild");

  auto& match = *runtime.match;
  for (const u16 builder : selected_local_ids(runtime)) {
    const Unit& unit = match.world.units[builder];
    if (!builds(match.world, unit)) continue;
    // builds has already made sure that the definition exists.
    const bool flies = (definition_of(match.world, unit)->unit_flags & unit_flag_can_fly) != 0;
    const u8 kind = flies ? data::mission_types::vtol_mobile_build : data::mission_types::mobile_build;
    // Queueing the same site again takes the earlier order back instead of adding a second one,
    // judged for each builder by itself.
    if (queued && match.cancel_queued_order(builder, kind, 0, &site->position, false)) continue;
    match.issue_mobile_build(builder, type, site->position, queued, 0);
  }
  play_interface_sound(runtime, "oktobuild");
  runtime.state.status_text = "Build " + std::string{data::languages::unit_display_name(match.world.unit_defs[type])};
  if (queued) return;
  reset_match_command(runtime);
  command.build_type = 0;
}

void draw_build_site(Runtime& runtime) {
  if (command_state(runtime).armed != ArmedCommand::place_building) return;
  const f32 pointer_x = runtime.state.pointer_x, pointer_y = runtime.state.pointer_y;
  if (!battlefield_contains(runtime, pointer_x, pointer_y)) return;
  const auto site = build_site_under(runtime, pointer_x, pointer_y);
  if (!site) return;

  const MapPoint view = view_camera(runtime);
  const FinePoint offset = view_offset(runtime);
  const f64 zoom = match_camera(runtime).zoom > 0 ? match_camera(runtime).zoom : 1;
  // From 16.16 to whole units and halved at once: the view raises ground by half its height, so 40
  // units move the frame up by 20 pixels at zoom 1.
  const i32 height = site->position.y >> 17;
  // A cell's edge on the screen: cell 10 with the view at 100, no offset and zoom 2 gives (160 -
  // 100) * 2 = 120. Far edges use the cell after the last, so neighbouring sites meet without
  // gaps.
  const auto x_of = [&](i32 cell) { return static_cast<i32>(std::lround((cell * 16 - view.x - offset.x) * zoom)); };
  const auto y_of = [&](i32 cell) {
    return static_cast<i32>(std::lround((cell * 16 - height - view.y - offset.y) * zoom));
  };
  const HudLook& look = hud_look(runtime);
  // interface maps the colour's role to a palette index, and a palette entry takes four bytes.
  const u8* colour = &look.palette[look.interface[site->buildable ? hud_colour::good : refused] * std::size_t{4}];
  Rect32 frame{x_of(site->cell_x), y_of(site->cell_z), x_of(site->cell_x + site->width),
               y_of(site->cell_z + site->depth)};
  auto& surface = match_pictures(runtime).battlefield;
  // Two lines at zoom 1, eight from zoom 4 on, and at least two when zoomed far out.
  const i32 lines = 2 * std::max<i32>(1, static_cast<i32>(std::lround(std::min(zoom, 4.0))));
  // Each turn draws a frame one pixel thick and shrinks it by one on every side; a small site
  // stops the loop before its edges cross.
  for (i32 i = 0; i < lines && frame.left < frame.right && frame.top < frame.bottom; ++i) {
    using ui::frontend_renderer::fill;
    fill(surface, {frame.left, frame.top, frame.right, frame.top}, colour);
    fill(surface, {frame.right, frame.top, frame.right, frame.bottom}, colour);
    fill(surface, {frame.left, frame.bottom, frame.right, frame.bottom}, colour);
    fill(surface, {frame.left, frame.top, frame.left, frame.bottom}, colour);
    frame = {frame.left + 1, frame.top + 1, frame.right - 1, frame.bottom - 1};
  }
}

}  // namespace zq::app
