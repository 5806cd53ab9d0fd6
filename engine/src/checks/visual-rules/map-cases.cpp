// The cases of what lies on the map: marks of the whiteboard, and buildings that are being placed.
#include <cmath>
#include <functional>

#include "app/core/runtime/runtime.h"
#include "app/core/text/modern-fonts.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/whiteboard.h"
#include "app/screens/text/game-text.h"
#include "base/measures.h"
#include "checks/match-units.h"
#include "checks/visual-rules/visual-rules-check.h"
#include "present/text/game-text.h"
#include "sim/match-runtime/match.h"
#include "ui/battle-panels/shared-cameras.h"

namespace zq::app {
namespace {

using present::world_renderer::ScreenPoint;

// Map units become 16.16 fixed point, so x 3 is stored as 196608. The height is left at 0.
FixedVec3 on_map(i32 x, i32 z) { return {x << 16, 0, z << 16}; }

// On the battlefield's picture, also while the view stands between two pixels of the map.
ScreenPoint drawn_at(Runtime& runtime, const FixedVec3& point) {
  auto view = live_viewport(runtime, view_camera(runtime));
  const FinePoint offset = view_offset(runtime);
  // The offset is in map pixels and the view in screen pixels, so it is scaled and then rounded to
  // whole ones: 0.75 at a scale of 4 moves the picture 3 pixels to the left.
  view.screen_x = -static_cast<i32>(std::lround(offset.x * view.scale));
  view.screen_y = -static_cast<i32>(std::lround(offset.y * view.scale));
  return project_match_point(view, point);
}

// Answers whether the view now stands off the map's pixel grid. On success it stays there, in the
// basic tier at zoom 4, for the checks that follow.
bool move_between_map_pixels(const RuleCheck& check) {
  if (!check.has(Tier::basic)) return false;
  check.switch_to(Tier::basic);
  check.run.set_zoom(4);
  // A remainder from earlier scrolling would add to the 3 below and spoil the exact offset
  // expected.
  match_camera(check.runtime).scroll_remainder = 0;
  check.capture();
  const MapPoint camera = view_camera(check.runtime);
  scroll_match_view(check.runtime, 1, 0, 3.0);
  check.capture();
  // Three screen pixels at zoom 4 are 0.75 of a map pixel, so the camera's whole position must not
  // change. 0.75 is exact in binary, which allows the plain comparison. At the map's edge the view
  // can't move, and the test comes out false.
  if (view_camera(check.runtime) == camera && view_offset(check.runtime).x == 0.75) return true;
  check.tell("the map leaves no room to move the view between map pixels");
  return false;
}

constexpr const char *between_label = "with the view between map pixels", *between_note = ", and between map pixels";

// The tier is switched before the zoom is set because each tier has its own list of zooms. The
// last pair stays in force afterwards.
void at_every_zoom(const RuleCheck& check, const std::function<void(Tier, const std::string& label)>& look) {
  for (const Tier tier : check.tiers) {
    for (const f32 zoom : zooms_of(tier)) {
      check.switch_to(tier);
      check.run.set_zoom(zoom);
      look(tier, tier_at_zoom(tier, zoom));
    }
  }
}

// --- Whiteboard ---

u8 dot_colour(Runtime& runtime) {
  const World& world = runtime.match->world;
  return ui::hud::player_dot_color(world, world.local_player);
}

// Without the marker and with it.
std::pair<Drawn, Drawn> draw_marker(const RuleCheck& check, const std::string& text) {
  // Starts from an empty board, so the two captures differ by this marker alone, and empties it
  // again so that the next check starts the same way.
  ui::hud::Whiteboard& board = check.runtime.whiteboard.make().board = {};
  Drawn before = check.capture();
  whiteboard_place_marker(board, {check.point.x, check.point.y}, dot_colour(check.runtime), text);
  Drawn after = check.capture();
  board = {};
  return {std::move(before), std::move(after)};
}

// Answers its middle, on the canvas.
MapPoint check_dot(const RuleCheck& check, const std::string& label) {
  // No text, so that no label widens the changed area beyond the dot.
  const auto [before, after] = draw_marker(check, {});
  const ScreenPoint at = drawn_at(check.runtime, on_map(check.point.x, check.point.y));
  const auto [changed, bounds] = change_between(before.battlefield, after.battlefield);
  if (changed == 0) check.fail("the whiteboard's dot was not drawn ", label);
  // Both corners of the changed area must lie within 5 pixels of the projected point, which bounds
  // the dot's size as well as its place.
  const Area allowed = Area{at.x, at.y}.grown(5);
  if (!allowed.contains(bounds.left, bounds.top) || !allowed.contains(bounds.right, bounds.bottom)) {
    check.fail("the whiteboard's dot was drawn ", label, " at ", bounds.left, ",", bounds.top,
               " where its map point is drawn at ", at.x, ",", at.y);
  }
  const Area field = battlefield_area(check.runtime);
  // The projected point counts from the battlefield's corner and the presented frame from the
  // window's. With the field at 128,32 a dot at 200,100 is looked for at 328,132.
  const MapPoint middle{field.x + at.x, field.y + at.y};
  // Cut to the frame, so that a dot near the edge doesn't have colours read from outside it.
  const Area inner = Area{middle.x, middle.y}.grown(4).within(after.presented.width, after.presented.height);
  const RgbColour ink = palette_rgb(check.runtime, dot_colour(check.runtime));
  // The presented frame has gamma applied, so the expected colour is sent through the same step as
  // a picture of one pixel.
  const RgbColour shown = colour_at(check.run.through_gamma({1, 1, {ink.begin(), ink.end()}}), 0, 0);
  const i32 total = inner.width * inner.height;
  i32 matching = 0;
  for (i32 i = 0; i < total; ++i)
    matching += colour_at(after.presented, inner.x + i % inner.width, inner.y + i / inner.width) == shown;
  // Nine tenths must match: of 81 pixels, 73 pass (730 against 729) and 72 fail. An empty area
  // would pass the multiplication as 0 against 0, so it is tested by itself.
  if (total == 0 || matching * 10 < total * 9) {
    check.fail("the presented frame does not show the whiteboard's dot ", label, ": ", matching, " of ", total,
               " pixels");
  }
  return middle;
}

void check_pointer_finds_dot(const RuleCheck& check, MapPoint dot) {
  // Half the zoom leads from the corner of a magnified map pixel to its middle, 2 screen pixels at
  // zoom 4. This keeps the lookup away from the border with the next map pixel, where rounding
  // could go either way.
  const f32 half = match_camera(check.runtime).zoom / 2;
  const auto found =
      battlefield_map_point(check.runtime, static_cast<f32>(dot.x) + half, static_cast<f32>(dot.y) + half);
  if (found.x != check.point.x || found.y != check.point.y) {
    check.fail("the pointer over the dot's map pixel drawn between map pixels finds ", found.x, ",", found.y, ", not ",
               check.point.x, ",", check.point.y);
  }
}

// False where its letters have no soft edges for the card to draw.
bool check_marker_label(const RuleCheck& check) {
  const present::GameTextSettings text = game_text_settings(check.runtime);
  if (!check.has(Tier::full) || !modern_fonts_open() || !text.style.shadow || !(text.style.modern || text.utf8))
    return false;
  for (const f32 zoom : zooms_of(Tier::full)) {
    check.switch_to(Tier::full);
    check.run.set_zoom(zoom);
    // Latin and Japanese letters together, so the label can't be drawn from Latin letters alone.
    const auto [before, after] = draw_marker(check, "Mark 日本");
    const CanvasAccount found = check.account(before, after);
    // The canvas must hold some of the label and the card must have drawn some. Any battlefield
    // pixel changed otherwise than the quads ask is a failure.
    if (found.painted == 0 || found.drew == 0 || found.otherwise != 0) {
      check.fail("the marker's label ", tier_at_zoom(Tier::full, zoom), " painted ", found.painted,
                 " pixels on the canvas, and the card drew ", found.drew,
                 " pixels of the battlefield as its quads ask and changed ", found.otherwise, " otherwise");
    }
  }
  return true;
}

// --- Buildings ---

u16 building_type(Runtime& runtime) {
  // The first of these that the loaded data has is used. 0 stands for none, and the callers then
  // leave their check out.
  for (const char* name : {"ARMSOLAR", "CORSOLAR", "ARMMSTOR", "CORMSTOR"}) {
    if (const u16 type = type_named(runtime, name)) return type;
  }
  return 0;
}

// 0: none.
BuildToolState& hold_building(Runtime& runtime, u16 type) {
  // The whole command state is replaced first, so no line or footprint from an earlier check
  // carries over. The tool returned is the live one, and callers set it up further through the
  // reference.
  CommandState& command = command_state(runtime) = {};
  arm_command(runtime, type ? OrderCommand::build_site : OrderCommand::click);
  command.build_type = type;
  return command.tool;
}

void check_line(const RuleCheck& check, u16 type, const std::string& label) {
  constexpr i32 sites = 3, from_unit = 64;
  Runtime& runtime = check.runtime;
  hold_building(runtime, 0);
  const Drawn before = check.capture();
  BuildToolState& tool = hold_building(runtime, type);
  tool.line_active = true;
  tool.footprint = pending_build_footprint(runtime);
  tool.line_start = tool.line_end = {check.point.x + from_unit, check.point.y};
  // The end is the start of the last site, not its far side: three sites of a footprint 5 plots
  // wide end 10 plots after the start.
  tool.line_end.x += (sites - 1) * tool.footprint.width * plot_size;
  lay_build_tool(runtime);
  const Drawn after = check.capture();

  const Area picture = whole_area(after.battlefield);
  // Begins inside out, so the first site sets every edge. The clamps then only widen the area and
  // keep it within the picture: in one 800 wide, sites from 300 to 340 and from 380 to 420 give
  // left 300, then still 300, and right 340, then 420.
  Rect32 wanted{picture.width, picture.height, 0, 0};
  i32 laid = 0;
  for (const BuildSlot& slot : tool.line.slots) {
    const auto site = pending_build_site(runtime, on_map(slot.x, slot.z));
    // A slot without a site is passed over, and the count of laid sites then tells of it.
    if (!site) continue;
    const auto corner = [&](i32 column, i32 row) {
      // Corners are projected at the site's own height, not at 0, because height shifts where a
      // point appears on the screen.
      return drawn_at(runtime, {column * plot_size << 16, site->position.y, row * plot_size << 16});
    };
    const ScreenPoint first = corner(site->cell_x, site->cell_z);
    const ScreenPoint last = corner(site->cell_x + site->width, site->cell_z + site->depth);
    wanted = {std::clamp(first.x, 0, wanted.left), std::clamp(first.y, 0, wanted.top),
              std::clamp(last.x, wanted.right, picture.width - 1),
              std::clamp(last.y, wanted.bottom, picture.height - 1)};
    ++laid;
  }
  // Put away only now, since the slots and the pending sites above are read from the building
  // still held.
  hold_building(runtime, 0);
  if (laid != sites) check.fail("the build tools laid ", laid, " sites ", label, ", not ", sites);
  const auto [changed, found] = change_between(before.battlefield, after.battlefield);
  // The edges must match exactly, unlike the dot's, so an outline one pixel off is a failure.
  if (changed == 0 || found.left != wanted.left || found.top != wanted.top || found.right != wanted.right ||
      found.bottom != wanted.bottom) {
    check.fail("the line of sites ", label, " was outlined over ", found.left, ",", found.top, " to ", found.right, ",",
               found.bottom, ", not where the sites are drawn, ", wanted.left, ",", wanted.top, " to ", wanted.right,
               ",", wanted.bottom);
  }
}

void check_preview(const RuleCheck& check, u16 type, Tier tier, const std::string& label) {
  Runtime& runtime = check.runtime;
  const Area field = battlefield_area(runtime);
  // The pointer is aimed 128 map units beside the check's point, and the field's corner is added
  // because pointer positions count from the window's.
  const ScreenPoint aim = drawn_at(runtime, on_map(check.point.x + 128, check.point.y));
  move_check_pointer(runtime, static_cast<f32>(field.x + aim.x), static_cast<f32>(field.y + aim.y));
  // A line has the same outline and no preview, so that only what the card draws differs.
  hold_building(runtime, tier == Tier::full ? type : u16{0}).line_active = tier == Tier::full;
  const Drawn before = check.capture();
  hold_building(runtime, type);
  // Asked while the building is held, because the site under the pointer depends on the type in
  // hand.
  const auto site = build_site_under(runtime, runtime.state.pointer_x, runtime.state.pointer_y);
  const Drawn after = check.capture();
  hold_building(runtime, 0);
  if (!site) check.fail("the pointer is over no site ", label);

  // In the full tier the card draws the preview, so the overlay canvas must stay the same to the
  // pixel. Other tiers count 0 here and are judged by the scene below.
  if (const u64 painted = tier == Tier::full ? change_between(before.battlefield, after.battlefield).pixels : 0)
    check.fail("the build preview ", label, " changed ", painted, " pixels of the overlay canvas");
  const auto [changed, bounds] =
      tier == Tier::full ? change_between(check.battlefield_of(before.presented), check.battlefield_of(after.presented))
                         : change_between(before.scene, after.scene);
  auto view = live_viewport(runtime, view_camera(runtime));
  // The scene has its own origin and scale, so the view's screen offset is dropped and the draw
  // scale replaces the window's.
  view.screen_x = view.screen_y = 0;
  view.scale = accelerated_output(runtime).world_scaling.draw_scale;
  const ScreenPoint wanted = project_match_point(view, site->position);
  const ScreenPoint found{(bounds.left + bounds.right) / 2, (bounds.top + bounds.bottom) / 2};
  // Half the site in scene pixels, rounded up, with one to spare. If a plot were 16 units, 3 plots
  // at scale 2 would give 48 + 1 = 49.
  const auto half = [&](i32 plots) { return static_cast<i32>(std::ceil(plots * plot_size * 0.5 * view.scale)) + 1; };
  // A building stands up from its site.
  if (changed == 0 || std::abs(wanted.x - found.x) > half(site->width) ||
      std::abs(wanted.y - found.y) > 2 * half(site->depth)) {
    check.fail("the build preview ", label, " was drawn around ", found.x, ",", found.y,
               " of the scene, where its site's middle is drawn at ", wanted.x, ",", wanted.y);
  }
}

}  // namespace

void check_whiteboard(const RuleCheck& check) {
  at_every_zoom(check, [&](Tier, const std::string& label) { check_dot(check, label); });
  // Comes after the round of zooms because it leaves the view shifted. The marker's label is
  // checked last and sets its own tier and zooms.
  const bool between = move_between_map_pixels(check);
  // The inner call runs first: it draws the dot in the shifted view and hands its middle to the
  // pointer's check, which needs that same view.
  if (between) check_pointer_finds_dot(check, check_dot(check, between_label));
  const bool labelled = check_marker_label(check);
  check.tell("the whiteboard's dot is drawn where its map point is, ", tiers_phrase(check.tiers),
             between ? between_note : "",
             labelled ? "; a label's shadow, outline and letter edges are the card's in the full tier" : "");
}

void check_line_of_sites(const RuleCheck& check) {
  const u16 type = building_type(check.runtime);
  if (type == 0) return check.tell("the data has no building to lay a line of");
  at_every_zoom(check, [&](Tier, const std::string& label) { check_line(check, type, label); });
  const bool between = move_between_map_pixels(check);
  if (between) check_line(check, type, between_label);
  check.tell("the build tools' line of sites is outlined where the sites are drawn, ", tiers_phrase(check.tiers),
             between ? between_note : "");
}

void check_build_preview(const RuleCheck& check) {
  const u16 type = building_type(check.runtime);
  if (type == 0) return;
  at_every_zoom(check, [&](Tier tier, const std::string& label) { check_preview(check, type, tier, label); });
  // Each preview moved the pointer over the battlefield, so it is parked before other checks take
  // their captures.
  park_pointer(check.runtime);
  check.tell("the build preview is drawn over its site at the scene's draw scale, ", tiers_phrase(check.tiers));
}

}  // namespace zq::app
