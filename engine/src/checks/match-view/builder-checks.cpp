// Checks of a builder's work: its orders on other units, and the sites that it may build on.
#include <SDL3/SDL.h>

#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/scene/match-scene.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/side-column/build-pages.h"
#include "checks/match-view/match-view-checks.h"
#include "checks/match-view/view-check.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::app {
namespace {

// The limit for each of the three jobs on its own: finishing, repairing and reclaiming.
constexpr i32 ticks_of_work = 1'500;
constexpr const char *building = "ARMSOLAR", *extractor = "ARMMEX";

// Each try arms a building with choose, points at a spot, and compares three things there: the
// site offered, its outline in the picture, and the order that a click leaves with the commander.
struct PlacementCheck : ViewCheck {
  using ViewCheck::ViewCheck;

  // The commander's queue is emptied first, so that an order found after a later click can only
  // come from that click.
  void choose(const char* name) const {
    reset_match_command(runtime);
    stop_orders(match(), commander());
    select_alone(commander());
    show_match_page_by_key(runtime, 1);
    const auto button = gadget(name);
    require(button.has_value(), "found no build button", name);
    render_match_surface(runtime);
    click(hud_gadget_centre(runtime, *button));
    require(placing_building(runtime), "the button did not offer a site for", name);
  }

  // A refused spot still shows a site, with buildable false. No site at all fails the check, even
  // where a refusal is expected.
  PendingBuildSite site_at(MapPoint at, const std::string& where) const {
    point_at(at);
    const auto site = build_site_shown(runtime, static_cast<f32>(at.x), static_cast<f32>(at.y));
    require(site.has_value(), "no site shows", where);
    return *site;
  }

  // As far as it lies on the battlefield.
  void require_outline(const PendingBuildSite& site, const std::string& where) const {
    if (frame_painter(runtime) == FramePainter::metal_view) return;  // there it is no rectangle of the flat picture
    constexpr u8 refused = 4;
    // The colour follows the site's own answer, so a refused site drawn in the good colour fails
    // here.
    const RgbColour colour = ui_colour_rgb(runtime, site.buildable ? hud_colour::good : refused);
    // The shift by 20 is 4 bits for a cell of 16 world units and 16 bits of fraction: column 10
    // stands at world unit 160. Both corners take the site's one height, so the outline is
    // expected to be level on uneven ground too.
    const auto corner = [&](i32 column, i32 row) { return on_canvas({column << 20, site.position.y, row << 20}); };
    const MapPoint first = corner(site.cell_x, site.cell_z);
    const MapPoint last = corner(site.cell_x + site.width, site.cell_z + site.depth);
    runtime.state.status_text.clear();  // its line lies over the outline
    render_match_surface(runtime);
    FramePicture picture;
    compose_match_layers(runtime, picture);
    u32 seen = 0;
    // Pixels outside the battlefield are passed over, which lets a site at the edge be judged by
    // the part in view. The count keeps an outline that is wholly outside from passing unseen.
    const auto look = [&](i32 x, i32 y) {
      if (!battlefield_area(runtime).contains(x, y)) return;
      require(std::ranges::equal(colour_at(picture, x, y), colour), joined("the outline has a gap at ", x, ",", y),
              where);
      ++seen;
    };
    // Both ends belong to the outline: corners at 100 and 132 give 33 columns. The four corner
    // pixels are looked at twice, which does no harm, as the count is only compared with zero.
    for (i32 x = first.x; x <= last.x; ++x) look(x, first.y), look(x, last.y);
    for (i32 y = first.y; y <= last.y; ++y) look(first.x, y), look(last.x, y);
    require(seen > 0, "the outline is out of view", where);
  }

  // Needs a placement already armed and an empty queue. The click must change neither, so the
  // player can go on to try another spot.
  void require_refused(MapPoint at, const std::string& where) const {
    const PendingBuildSite site = site_at(at, where);
    require(!site.buildable, "a site is offered", where);
    require_outline(site, where);
    click(at);
    require(orders(commander()).empty() && placing_building(runtime), "a click built", where);
  }

  // Takes the result of a search as it is: an empty one means that the map cannot serve this
  // check, and fails before anything is armed.
  void require_refused(const std::optional<FixedVec3>& place, const std::string& where) const {
    require(place.has_value(), "the map has no site", where);
    choose(building);
    require_refused(look_at(*place), where);
  }

  void require_built(const char* name, const FixedVec3& place, const std::string& where) const {
    choose(name);
    const MapPoint at = look_at(place);
    const PendingBuildSite site = site_at(at, where);
    // A site lies on whole cells and may miss the asked place by a part of a plot. The order is
    // therefore compared with the site's position further down, not with the place.
    require(ground_distance(site.position, place) < plot_size, "the site is not under the pointer", where);
    require_outline(site, where);
    click(at);
    require_order_at(commander(), kinds::mobile_build, site.position, "a click " + where);
    require(orders(commander()).front().value == type(name), "another building was ordered", where);
  }

  // The same place is first accepted and then refused, so only the building put there in between
  // can be the reason. The order is stopped before the commander begins its own building on the
  // spot.
  void try_occupied_site() const {
    const FixedVec3 place = open_ground(-160, -120);
    require_built(building, place, "on clear ground");
    stop_orders(match(), commander());
    add_own(building, place);
    require_refused(place, "on another building");
  }

  void try_edges() const {
    choose(building);
    const Area field = battlefield_area(runtime);
    const i32 across = field.x + field.width / 2, down = field.y + field.height / 2;
    const i32 width = world().map_width, height = world().map_height;
    // Each camera spot on a map edge goes with the pixel in the middle of the same side of the
    // battlefield. East and south take the last pixel inside: a field from 128 that is 512 wide
    // gives 639.
    const struct {
      const char* where;
      MapPoint camera, pointer;
    } edges[] = {{"at the north edge", {width / 2, 0}, {across, field.y}},
                 {"at the east edge", {width, height / 2}, {field.x + field.width - 1, down}},
                 {"at the south edge", {width / 2, height}, {across, field.y + field.height - 1}},
                 {"at the west edge", {0, height / 2}, {field.x, down}}};
    for (const auto& edge : edges) {
      set_camera(runtime, edge.camera);
      render_match_surface(runtime);
      require_outline(site_at(edge.pointer, edge.where), edge.where);
    }
    // Relies on the loop's end: the camera still stands at the west edge, the last row, and the
    // placement armed at the top is still on, because the loop points but does not click.
    require_refused(edges[3].pointer, "across the map's edge");  // the other rims lie out of view
  }

  // The outline's corners are projected anew at each zoom. The zoom found on entry is put back for
  // whatever uses the camera next.
  void try_zooms() const {
    const f32 entry = match_camera(runtime).zoom;
    for (const f32 zoom : {0.5f, 2.0f, 4.0f}) {
      set_check_zoom(runtime, zoom);
      require_built(building, open_ground(160, -120), "at zoom " + zoom_text(zoom));
    }
    set_check_zoom(runtime, entry);
  }

  void try_bad_ground() const {
    constexpr i32 cliff = 24;  // of height within one plot
    const FixedVec3 home = position(commander());
    const i32 sea = world().sea_level;
    const auto bare = [](const MapPlot& plot) { return plot.feature == feature_word::none && !plot.occupant; };
    const auto rise = [](const MapPlot& plot) { return plot.max_height - plot.min_height; };
    // Both searches ask for bare plots, so that no feature or unit can be the cause of the
    // refusal. Here the whole plot lies under the sea level and is nearly flat, which leaves only
    // the water.
    require_refused(
        nearest_place(home, 3, [&](const MapPlot& p) { return bare(p) && p.max_height < sea && rise(p) < 2; }),
        "in the water");
    // Half the cliff is 12, so a plot from 80 to 93 is taken and one from 80 to 92 is not. It lies
    // wholly above the sea, to keep water out of the question.
    require_refused(
        nearest_place(home, 1, [&](const MapPlot& p) { return bare(p) && p.min_height > sea && rise(p) > cliff / 2; }),
        "on a slope");
  }

  void try_extractors() const {
    require_built(extractor, open_ground(0, 160), "for an extractor on bare ground");
    // The ore is read from the feature's anchor, not from the plot at hand. The feature word can
    // also hold markers such as none, so it is bounded before it serves as an index.
    const auto ore = nearest_place(position(commander()), 1, [&](const MapPlot& plot) {
      const MapPlot* anchor = feature_anchor(world(), plot);
      return anchor && anchor->feature < world().feature_def_count && is_ore(world().feature_defs[anchor->feature]);
    });
    require(ore.has_value(), "the map has no ore");
    // Half a plot is added to the place found, which moves the pointer from the plot's corner to
    // its middle. The height is sampled again there.
    constexpr i32 to_middle = plot_size / 2;
    require_built(extractor, on_ground((ore->x >> 16) + to_middle, (ore->z >> 16) + to_middle),
                  "for an extractor on ore");
  }
};

}  // namespace

// One building goes through all three jobs, and each step needs the state that the last one left:
// unfinished, then whole, then damaged and mended.
void check_builder_orders(Runtime& runtime) {
  const ViewCheck check{runtime, "builder order check"};
  const u16 builder = check.commander();
  stop_orders(check.match(), builder);
  const u16 work = check.add_own(building, check.open_ground(0, -110), false);
  Unit& built = check.unit(work);
  check.select_alone(builder);

  check.click(check.bring_into_view(work));
  check.require_order_on(builder, kinds::help_build, work, "a click on an unfinished building");
  // The building must also be alive, so that one lost on the way does not count as finished.
  check.require(check.ticks_until(ticks_of_work, [&] { return built.build_remaining == 0; }) && lives(built),
                "the help did not finish the building");

  // Taken only once the building is finished, as the mark that the repair must reach: from 301 the
  // health falls to 150 and has to come back to 301.
  const i16 whole_health = built.health;
  built.health /= 2;
  check.arm("REPAIR", OrderCommand::repair);
  check.click(check.bring_into_view(work));
  check.require_order_on(builder, kinds::repair_unit, work, "REPAIR");
  check.require(check.ticks_until(ticks_of_work, [&] { return built.health >= whole_health; }),
                "the repair did not mend the building");

  check.arm("RECLAIM", OrderCommand::reclaim);
  check.click(check.bring_into_view(work));
  check.require_order_on(builder, kinds::reclaim_unit, work, "RECLAIM");
  // The reference still names the same slot, whose type of 0 tells that the unit is gone.
  check.require(check.ticks_until(ticks_of_work, [&] { return built.type_index == 0; }),
                "the reclaimed building still stands");
  check.say("a building was finished, repaired and reclaimed, each by a click");
}

void check_build_placement(Runtime& runtime, PlacementFixture fixture) {
  const PlacementCheck check{runtime, "build placement check"};
  check.reveal_map();  // what nobody has seen is refused for that alone
  check.try_occupied_site();
  if (fixture == PlacementFixture::land) {
    check.try_edges();
    check.try_zooms();
    check.say("occupied ground and the map's edge are refused; the outline holds at the edges and under zoom");
  } else {
    check.try_bad_ground();
    check.try_extractors();
    check.say("occupied, wet and steep ground is refused; clear ground and ore are built on");
  }
  // Each try arms a placement, so the command is cleared before the runtime is used further.
  reset_match_command(runtime);
}

}  // namespace zq::app
