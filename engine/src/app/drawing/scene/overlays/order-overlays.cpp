/*
 * Draws the orders of the local player's units: paths, cursor icons on targets, building sites and
 * range circles. A table made at start says which of these parts each kind of order has.
 * `draw_order_overlays` picks the units and the parts allowed for each, and `draw_orders` then
 * walks a unit's queue, leading each path from the previous target to the next. Lines and sprites
 * go to the surface at once, but names are collected and written at the end. The returned pass
 * holds the counts of lines and markers and the names.
 */
#include "app/drawing/scene/overlays/order-overlays.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/motion/unit-poses.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/drawing/scene/world-pixels.h"
#include "app/match/effects/effect-sprites.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/screens/settings/profile-layers.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/orders/routes/unit-movement.h"
#include "sim/orders/selection/gameplay-input.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using present::world_renderer::BattlefieldViewport;
using present::world_renderer::Surface;
using sim::gameplay_input::OrderCommand;
using sim::gameplay_input::OrderCursor;
using OrderRecord = sim::match_runtime::OrderRecordView;

// Bits that can be joined. A part is drawn when both the table's entry and the caller's choice
// have it: `path | ranges` is 10, and with `build_site` alone nothing of it remains.
enum Part : u8 { build_site = 1, path = 2, marker = 4, ranges = 8, everything = 15 };

struct OrderMarks {
  u8 parts = 0;
  OrderCursor cursor{};  // on the target; 0 for none
};

// What shows of each kind of order: of those that nothing is said about here, the way and the button's cursor.
const auto marks_of_orders = [] {
  using namespace data::mission_types;
  // Indexed by the kind of order. Kinds that aren't set anywhere below keep 0 parts and show
  // nothing.
  std::array<OrderMarks, mission_type_count> marks{};
  // This has to come first: the lines after it replace whole entries, so a kind with its own line
  // loses the general one.
  for (const OrderKind& order : order_kinds()) {
    if (order.button.command != OrderCommand{} && needs_a_click(order)) marks[order.kind] = {path, order.button.cursor};
  }
  marks[air_strike] = {marker, OrderCursor::air_strike};
  for (const Kind kind : {air_to_air, air_to_ground, air_to_ground_hover, attack_chase, attack_kamikaze, attack_no_move,
                          attack_special, suppress})
    marks[kind] = {marker, OrderCursor::attack};
  marks[data::mission_types::capture] = {marker, OrderCursor::capture};
  marks[ground_pickup] = {marker, OrderCursor::load};
  marks[ground_unload] = {marker, OrderCursor::unload};
  marks[vtol_pickup] = {marker, OrderCursor::pickup};
  marks[vtol_landing] = {marker, OrderCursor::move};
  for (const Kind kind : {data::mission_types::teleport, vtol_unload}) marks[kind] = {marker, OrderCursor::teleport};
  marks[vtol_help_build] = {marker, OrderCursor::repair};
  for (const Kind kind : {help_build, repair_unit_no_move}) marks[kind] = {marker | ranges, OrderCursor::repair};

  // No cursor is named for building orders, so the site's outline stands at the target without an
  // icon.
  marks[mobile_build] = {build_site | path | ranges};
  marks[vtol_mobile_build] = {build_site | path};
  marks[follow_ground] = {path | ranges, OrderCursor::defend};
  marks[vtol_follow] = {path, OrderCursor::defend};
  marks[move_ground] = {path | ranges, OrderCursor::move};
  for (const Kind kind : {queued_move, vtol_move}) marks[kind] = {path, OrderCursor::move};
  for (const Kind kind : {data::mission_types::patrol, repair_patrol})
    marks[kind] = {path | ranges, OrderCursor::patrol};
  for (const Kind kind : {queued_patrol, vtol_patrol, vtol_repair_patrol}) marks[kind] = {path, OrderCursor::patrol};
  for (const Kind kind : {reclaim, reclaim_unit, resurrect}) marks[kind] = {path | ranges, OrderCursor::reclamate};
  for (const Kind kind : {vtol_reclaim, vtol_reclaim_unit}) marks[kind] = {path, OrderCursor::reclamate};
  marks[repair_unit] = {path | ranges, OrderCursor::repair};
  marks[vtol_repair_unit] = {path, OrderCursor::repair};
  // With ranges alone the target is never looked up, and the path of the next order starts where
  // it would have without this one.
  for (const Kind kind : {standby, standby_mine}) marks[kind] = {ranges};
  return marks;
}();

// Goes to `cursor_sequence` just as the number of an OrderCursor does.
constexpr i32 path_icon = 21;

// Lives for one call of `draw_order_overlays` and serves all its units. The list of orders is
// refilled for each unit, while `pass` and `label_places` grow over all of them.
struct OverlayPainter {
  Runtime& runtime;
  MatchModels& models;
  Surface& surface;
  const BattlefieldViewport& view;
  OrderOverlayPass pass;
  std::vector<OrderRecord> orders = std::vector<OrderRecord>(32);  // room for those of one unit
  // Runs in step with `pass.labels`: the place at an index belongs to the name at the same index,
  // so both are only added to together, in `draw_name`.
  std::vector<CanvasPoint> label_places{};

  World& world() const { return models.match->world; }

  // A single fix counts only while the whole group of fixes is on.
  bool fixed(data::mod_profile::InterfaceFix fix) const {
    const auto& rule = ui_rules(runtime).interface_fixes;
    return rule.on && rule.fixes[fix];
  }

  void line(const FixedVec3& from, const FixedVec3& to, u8 colour) {
    const auto a = project_match_point(runtime, view, from), b = project_match_point(runtime, view, to);
    draw_match_line(surface, {a.x, a.y, b.x, b.y, ui_colour_rgb(runtime, colour), 0});
    ++pass.lines;
  }

  void sprite(const formats::gaf::Sequence& sequence, u32 frame, const FixedVec3& point) {
    const auto* const picture = effect_frame(runtime, models.draws, sequence, frame);
    // A frame without a picture is left out and isn't counted as a marker.
    if (!picture) return;
    const f32 scale = view.scale > 0 ? view.scale : 1;
    draw_match_sprite(surface, {picture, project_match_point(runtime, view, point), scale}, models.palette_bytes);
    ++pass.markers;
  }

  // A target that went out of sight stays marked where it was last seen.
  FixedVec3 target_point(const Unit& owner, const OrderRecord& order, u32 place) {
    // There are three cases: no target unit, a target once seen and now hidden, and a target whose
    // shown position is used. Only the last one notes a new sighting.
    const Unit* const target = unit_of(world(), order.target);
    if (!target) {  // orders about wrecks and trees have no height
      const FixedVec3& point = order.point;
      // The terrain height is in whole units, and times 65536 it matches the point's fixed
      // numbers. The larger of the two keeps the mark from sinking into the ground.
      return {point.x, std::max(point.y, models.match->sample_terrain_height(point.x, point.z) * 65536), point.z};
    }
    const bool seen_before = order.class_flags & sim::simulation_state::class_flag::target_seen;
    if (seen_before && !unit_visible(*models.match, owner.player_id, *target)) {
      // The cell packs x into the low 16 bits and z into the high ones: 0x00200010 is x 16 and z
      // 32. The casts to i16 bring back negative values. Height isn't remembered, so the target's
      // present one is used.
      const auto x = static_cast<i16>(order.sighting_cell), z = static_cast<i16>(order.sighting_cell >> 16);
      return {x * 65536, target->y, z * 65536};
    }
    const FixedVec3 shown = shown_unit_position(models, *target);
    // Drawing writes to the match here. The place in whole units is stored with the order, found
    // by the owner and by `place`, its position in the queue, so that a later frame can return to
    // it when the target is out of sight.
    note_order_target_seen(*models.match, owner.index, place, static_cast<i16>(shown.x >> 16),
                           static_cast<i16>(shown.z >> 16));
    return shown;
  }

  void draw_marker(OrderCursor cursor, const FixedVec3& point) {
    const auto* const sequence = cursor_sequence(runtime, static_cast<i32>(cursor));
    // The duration is divided by below, so 0 must not get through.
    if (!sequence || sequence->frames.empty() || sequence->frames[0].duration <= 0) return;
    // Each picture stays for twice the first frame's duration, in ticks. With a duration of 3 and
    // four frames, tick 20 gives step 20 / 6 = 3, the last frame. It depends on the game's tick
    // alone, so equal icons move together.
    const u32 step = static_cast<u32>(world().game_tick) / (2u * static_cast<u32>(sequence->frames[0].duration));
    sprite(*sequence, step % static_cast<u32>(sequence->frames.size()), point);
  }

  void mark_target(const OrderRecord& order, const FixedVec3& point) {
    const OrderCursor cursor = marks_of_orders[order.kind].cursor;
    if (cursor != OrderCursor{}) draw_marker(cursor, point);
  }

  // Icons that crawl from one point to the next.
  void draw_path(const FixedVec3& from, const FixedVec3& to, u32 age) {
    // Icons stand 48 units apart and take 30 ticks to move on by that much, when each reaches the
    // place of the one ahead and the pattern repeats. At age 15 the first stands at 24 units; on a
    // path of 100 the next is at 72, and there is no third.
    constexpr f64 spacing = 48 * 65536;
    constexpr u32 ticks_between = 30;
    const auto* const sequence = cursor_sequence(runtime, path_icon);
    if (!sequence || sequence->frames.empty()) return;
    const f64 x = f64(to.x) - from.x, y = f64(to.y) - from.y, z = f64(to.z) - from.z;
    const f64 length = std::hypot(x, y, z);
    // Less than one unit. Such a path has no room for icons.
    if (length < 65536) return;
    const auto frames = static_cast<u32>(sequence->frames.size());
    // The starting picture advances with age, and each icon along the way shows the one after its
    // neighbour's. A duration below 1 is taken as 1 to keep the division valid.
    u32 frame = age / static_cast<u32>(std::max<i32>(sequence->frames[0].duration, 1));
    for (f64 way = age % ticks_between * spacing / ticks_between; way < length; way += spacing) {
      const f64 part = way / length;
      sprite(*sequence, frame++ % frames,
             {from.x + static_cast<i32>(x * part), from.y + static_cast<i32>(y * part),
              from.z + static_cast<i32>(z * part)});
    }
  }

  // Four lines that sweep across a new site and come to rest on its edges.
  void draw_site(const Unit& owner, const OrderRecord& order, u32 age) {
    // For a building order the value is the index of the unit definition; 0 and indices past the
    // end have no site to draw.
    if (order.value == 0 || order.value >= world().unit_def_count) return;
    constexpr i32 sweep = 10;  // ticks
    constexpr i32 pixel = 65536;
    const UnitDef& def = world().unit_defs[order.value];
    const bool selected = owner.state_flags & unit_state::selected;
    const u8 rim = selected ? 3 : 1, colour = selected ? 10 : 9;
    // Ages past 10 ticks stay at 10, which holds the lines at their final places.
    const i32 done = static_cast<i32>(std::min<u32>(age, sweep));
    const FixedVec3& at = order.point;
    const i32 height = at.y + def.box_min_y;
    const i32 left = at.x + def.box_min_x, right = at.x + def.box_max_x;
    const i32 top = at.z + def.box_min_z, bottom = at.z + def.box_max_z;
    // Each line starts on its own edge and ends on the opposite one. On a site 160 units wide, at
    // age 5, `across` is 16 * 5 = 80, and left and right line meet in the middle. Division comes
    // before multiplication, so the product never exceeds the width.
    const i32 across = (right - left) / sweep * done, down = (bottom - top) / sweep * done;
    // `more` lengthens a line at both ends. The rims use it to reach past the corners of the
    // coloured lines.
    const auto upright = [&](i32 x, i32 more, u8 c) { line({x, height, top - more}, {x, height, bottom + more}, c); };
    const auto level = [&](i32 z, i32 more, u8 c) { line({left - more, height, z}, {right + more, height, z}, c); };
    // The rims lie one unit beside the coloured lines and are drawn before them, so that the
    // colour stays on top where they cross.
    upright(left + across - pixel, pixel, rim);
    upright(right - across + pixel, pixel, rim);
    level(top + down - pixel, pixel, rim);
    level(bottom - down + pixel, pixel, rim);
    upright(left + across, 0, colour);
    upright(right - across, 0, colour);
    level(top + down, 0, colour);
    level(bottom - down, 0, colour);
  }

  // Only notes the name and its place; `draw_order_overlays` writes it after the lines of all
  // units.
  void draw_name(const FixedVec3& point, const std::string& name) {
    if (name.empty()) return;
    constexpr i32 below = 4;
    const auto at = project_match_point(runtime, view, point);
    label_places.push_back({at.x, at.y + below});
    pass.labels.push_back(name);
  }

  // A name stands below the circle. `row` keeps the names of several circles around one point apart.
  void draw_circle(const FixedVec3& centre, i32 radius, u8 colour, const std::string& name = {}, i32 row = 0) {
    // Chords are about 8 units long: a radius of 100 has a rim of 628 and gets 78 of them.
    const i32 chords = static_cast<i32>(radius * 2 * std::numbers::pi / 8);
    // A radius of 1 comes to 0 chords, which would also be a division by zero below. Such a circle
    // shows at most its name, and that only with the fix on. A radius of 0 or less shows nothing.
    if (chords <= 0) return radius > 0 && fixed(data::mod_profile::fix_radius_0) ? draw_name(centre, name) : void();
    const auto on_rim = [&](i32 place) {
      // A full turn is 65536. The step is rounded down, so with 78 chords it is 840, and 78 steps
      // end 16 short of the full turn.
      const auto angle = static_cast<u16>(place * (65536 / chords));
      FixedVec3 point{centre.x + sim::unit_movement::sine_scaled(angle, radius * 65536), centre.y,
                      centre.z + sim::unit_movement::cosine_scaled(angle, radius * 65536)};
      // The rim follows the ground where it rises above the centre's height, and otherwise stays
      // level with the centre.
      point.y = std::max(point.y, models.match->sample_terrain_height(point.x, point.z) * 65536);
      return point;
    };
    FixedVec3 from = on_rim(0);
    // One chord more than counted closes the gap that the rounded step leaves.
    for (i32 i = 1; i <= chords + 1; ++i) {
      const FixedVec3 to = on_rim(i);
      line(from, to, colour);
      from = to;
    }
    // Rows 0, 1 and 2 put their names at rim points 1, 4 and 7. Small circles have fewer points,
    // so the place is held to the last one drawn.
    draw_name(on_rim(std::min(3 * row + 1, chords + 1)), name);
  }

  // Changes with each tick: 4 on odd ones, 12 on even ones.
  u8 blinking() const { return world().game_tick & 1 ? u8{4} : u8{12}; }

  // Null for an empty place, or when there is no such weapon.
  const WeaponDef* weapon_of(const Unit& unit, std::size_t slot) const {
    // Weapon types count from 1, and the definition of type 1 is at index 0.
    const UnitWeapon& weapon = unit.weapons[slot];
    const bool known = (weapon.weapon_flags & weapon_state::has_weapon) && weapon.weapon_type >= 1 &&
                       weapon.weapon_type <= weapon_type_count;
    return known ? &world().weapon_defs[weapon.weapon_type - 1] : nullptr;
  }

  // Shown instead of the plain circles while `show_ranges` is on. All circles share the unit's
  // shown position as their centre.
  void draw_named_ranges(const Unit& unit, const UnitDef& def) {
    const FixedVec3 centre = shown_unit_position(models, unit);
    const std::pair<const char*, i32> distances[] = {{"mincloak", def.min_cloak_distance},
                                                     {"sight", def.sight_distance},
                                                     {"radar", def.radar_distance},
                                                     {"sonar", def.sonar_distance},
                                                     {"radarjam", def.radar_distance_jam},
                                                     {"sonarjam", def.sonar_distance_jam},
                                                     {"build distance", def.build_distance},
                                                     {"maneuver", def.maneuver_leash_length},
                                                     {"kamikazedistance", def.kamikaze_distance}};
    i32 row = 0;
    for (const auto& [name, distance] : distances) {
      // The row moves on only for a distance that is drawn, so names leave no gaps for the missing
      // ones.
      if (distance > 0) draw_circle(centre, distance, hud_colour::middling, name, row++);
    }
    for (std::size_t slot = 0; slot < std::size(unit.weapons); ++slot) {
      // The game shows the third weapon's range only with a first weapon, unless a mod has mended that.
      if (slot == 2 && !weapon_of(unit, 0) && !fixed(data::mod_profile::fix_range_ring_3)) continue;
      // The slot serves as the row, so the weapons' names are spaced like the first three of the
      // distances.
      if (const WeaponDef* weapon = weapon_of(unit, slot)) {
        draw_circle(centre, weapon->range, blinking(), "weapon" + std::to_string(slot + 1) + " range",
                    static_cast<i32>(slot));
      }
    }
  }

  // Where a shot at that point would hurt.
  void draw_blast(const Unit& owner, const FixedVec3& at) {
    for (std::size_t slot = 0; slot < std::size(owner.weapons); ++slot) {
      const WeaponDef* weapon = weapon_of(owner, slot);
      if (!weapon) continue;
      // Slots are named from 0 here, but from 1 in `draw_named_ranges`: the first weapon is
      // "weapon 0" at the target and "weapon1" around the unit.
      const std::string name = "weapon " + std::to_string(slot) + " - ";
      draw_circle(at, weapon->area_of_effect, blinking(), name + "area of effect", 0);
      draw_circle(at, weapon->coverage, blinking(), name + "coverage", 1);
    }
    const UnitDef* const def = definition_of(world(), owner);
    // Belongs to the unit and not to a weapon, so it is drawn once, even when all slots are empty.
    if (def) draw_circle(at, def->attack_run_length, blinking(), "attack length", 2);
  }

  // How near others may come to a cloaked unit before it shows, and how far a bomb on legs reaches.
  void draw_ranges(const Unit& unit) {
    const UnitDef* const def = definition_of(world(), unit);
    if (!def) return;
    // The named ranges replace everything below, the cloak circle included.
    if (runtime.view->show_ranges) return draw_named_ranges(unit, *def);
    const FixedVec3 centre = shown_unit_position(models, unit);
    if (unit.state_flags & unit_state::cloak_wanted) draw_circle(centre, def->min_cloak_distance, hud_colour::plain);
    // `explode_as` counts from 1 like a weapon type, so 0 means no weapon and 256 is the last that
    // is accepted.
    if (!(def->unit_flags & unit_flag_kamikaze) || def->explode_as < 1 || def->explode_as > 256) return;
    constexpr i32 smallest = 8, beat = 60;
    const i32 reach = world().weapon_defs[def->explode_as - 1].area_of_effect / 2;
    // Over 60 ticks the pulse runs from 0 to almost twice the reach, and the cut below stops it at
    // the reach. With a reach of 100, tick 15 gives 50 and tick 30 gives 100, and it stays there
    // for the other half of the beat.
    const i32 pulse = reach * (world().game_tick % beat) / (beat / 2);
    // The circle starts at 8 at the least, but a reach below 8 wins over that.
    draw_circle(centre, std::min(std::max(pulse, smallest), reach), hud_colour::cost);
    // A unit that can't move has its sight distance drawn in place of the distance for moving
    // ones.
    draw_circle(centre, unit.has_movement ? def->kamikaze_distance : def->sight_distance, hud_colour::cost);
  }

  // A full list may mean that orders were cut off, so the room is doubled and the queue read again
  // until some is left over. The larger list is kept for the units that follow. Entries past the
  // returned count are leftovers and must not be read.
  u32 read_orders(const Unit& unit) {
    u32 count = 0;
    while ((count = queue_records(*models.match, unit.index, false, orders)) == orders.size()) {
      orders.resize(orders.size() * 2);
    }
    return count;
  }

  // `parts` limits what the table allows. `with_paths` holds back only the crawling icons: targets
  // are still marked, and the walk along the queue is the same.
  void draw_orders(const Unit& unit, u8 parts, bool with_paths) {
    const u32 count = read_orders(unit);
    if (count == 0) return;
    FixedVec3 from = shown_unit_position(models, unit);
    bool ranges_drawn = false;
    for (u32 i = 0; i < count; ++i) {
      const OrderRecord& order = orders[i];
      // A kind past the end of the table has no entry; the order is skipped and the path goes on
      // from the point before it.
      if (order.kind >= marks_of_orders.size()) continue;
      const OrderMarks& marks = marks_of_orders[order.kind];
      const u8 shown = marks.parts & parts;
      const u32 age = static_cast<u32>(world().game_tick) - order.issue_tick;
      if (shown & build_site) draw_site(unit, order, age);
      if (shown & (path | marker)) {
        // `i` is the order's position in the whole queue, skipped ones included, because
        // `target_point` stores the sighting under it.
        const FixedVec3 to = target_point(unit, order, i);
        const bool attacks = marks.cursor == OrderCursor::attack || marks.cursor == OrderCursor::air_strike;
        if (attacks && runtime.view->show_ranges) draw_blast(unit, to);
        mark_target(order, to);
        if ((shown & path) && with_paths) draw_path(from, to, age);
        // Moves on even when no path was drawn, so that a path after a marked target starts at
        // that target and not at the unit.
        from = to;
      }
      // Ranges lie around the unit and not the target, so one drawing is enough however many
      // orders ask for them.
      if ((shown & ranges) && !ranges_drawn) {
        draw_ranges(unit);
        ranges_drawn = true;
      }
    }
  }
};

}  // namespace

// Returns an empty pass, with nothing drawn, when there is no match or no valid local player.
OrderOverlayPass draw_order_overlays(Runtime& runtime, Surface& surface, const BattlefieldViewport& view) {
  if (!runtime.match) return {};
  OverlayPainter painter{runtime, match_models(runtime), surface, view, {}};
  const World& world = runtime.match->world;
  if (world.local_player >= player_count) return {};

  // The followed one, the one in the side column and the one under the pointer.
  const u32 watched[] = {world.followed_unit.index, runtime.view->panel_unit, runtime.view->hover_unit};
  // Index 0 stands for no unit. One watched unit with a build list is enough for the sites of all
  // the player's other units to show as well.
  const bool builder = std::ranges::any_of(watched, [&](u32 unit) {
    const UnitDef* const def = unit != 0 && unit < world.unit_count ? definition_of(world, world.units[unit]) : nullptr;
    return def && def->build_list_count > 0;
  });
  for (const Unit& unit : player_units(world, world.players[world.local_player])) {
    if (!lives(unit)) continue;
    // The first case that fits decides. A watched unit shows everything, a selected one everything
    // but paths, and the rest only sites, if a builder is watched. A unit that is both watched and
    // selected keeps its paths.
    if (unit.index != 0 && std::ranges::find(watched, unit.index) != std::end(watched)) {
      painter.draw_orders(unit, everything, true);
    } else if (unit.state_flags & unit_state::selected) {
      painter.draw_orders(unit, everything, false);
    } else if (builder) {
      painter.draw_orders(unit, build_site, false);
    }
  }
  for (std::size_t i = 0; i < painter.label_places.size(); ++i) {  // over all lines
    const CanvasPoint at = painter.label_places[i];
    draw_battlefield_label(runtime, at.x, at.y, painter.pass.labels[i], hud_colour::plain);
  }
  return painter.pass;
}

}  // namespace zq::app
