// Close pictures of every kind of tree in a mission, for somebody to look at.
#include <SDL3/SDL.h>

#include <cstdio>
#include <cstring>
#include <iomanip>
#include <map>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/metal/state.h"
#include "app/drawing/metal/statistics.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/render.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/match-scene.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "checks/campaign/headless-campaign.h"
#include "checks/frames/presented-frames.h"
#include "checks/ground-view/evidence.h"
#include "checks/skirmish-view.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"

namespace zq::app::ground_view {
namespace {

// Of all trees of one name, the one farthest from the map's edge.
struct TreeSample {
  // Counts every tree of the name, while the other fields describe the one sample chosen.
  u32 occurrences = 0;
  // The lowest value lets the first tree found win, even one with a negative margin beyond the
  // map's edge.
  f32 margin = std::numeric_limits<f32>::lowest();
  u16 feature = 0;
  MapPoint cell{};
  FixedVec3 position{};
};

// Empty for what is no tree.
std::string tree_name(const World& world, const FeatureDraw& feature) {
  // The name may fill its whole array with no terminator, so its length is bounded by the array.
  const auto& field = world.feature_defs[feature.feature].name;
  const std::string name{field, strnlen(field, sizeof field)};
  // Applied to the feature's name only, so the word searched for must stay in lower case. The
  // unsigned parameter keeps std::tolower within the range it accepts. "OakTree2" matches and is
  // returned with its capitals.
  const auto small = [](unsigned char letter) { return std::tolower(letter); };
  return std::ranges::search(name, std::string_view{"tree"}, {}, small) ? name : "";
}

std::map<std::string, TreeSample> find_trees(Runtime& runtime) {
  const World& world = runtime.match->world;
  require(world.feature_defs, "the campaign feature registry is missing");
  const MapSize map = shown_map_size(runtime);
  std::vector<FeatureDraw*> features;
  // The rectangle covers the whole map in cells, so trees are found wherever the camera stands.
  visible_features(runtime, {0, 0, world.width_cells, world.height_cells}, features);
  std::map<std::string, TreeSample> trees;
  for (const FeatureDraw* feature : features) {
    const std::string name = tree_name(world, *feature);
    // Features drawn as models are passed over; only sprites are sampled.
    if (feature->model || name.empty()) continue;
    const auto [x, y, z] = scene_point(feature->position);
    // Distance to the nearest edge: on a map of 100 by 80, a tree at x 30, z 70 has the margin
    // min(30, 70, 70, 10) = 10. A tree far from the edges lets the camera centre on it.
    const f32 margin = std::min({x, z, static_cast<f32>(map.width) - x, static_cast<f32>(map.height) - z});
    TreeSample& sample = trees[name];
    ++sample.occurrences;
    // The whole sample is replaced, so the count just raised is passed back in. On equal margins
    // the earlier tree stays.
    if (margin > sample.margin)
      sample = {sample.occurrences, margin, feature->feature, {feature->column, feature->row}, feature->position};
  }
  require(!trees.empty(), "the selected campaign mission has no registered tree sprites");
  return trees;
}

// Frames the tree in two moves: first the map camera is set, in whole units, to centre the foot,
// then the Metal camera is panned to put it exactly where wanted. The zoom comes first because the
// visible size is read after it. With 400 by 300 visible and the foot at 1000, 900, the camera
// goes to 800, 750.
void frame_tree(Runtime& runtime, const TreeSample& tree, f32 zoom) {
  kry::render::Vec3 foot = scene_point(tree.position);
  set_check_zoom(runtime, zoom);
  const MapSize visible = visible_map_size(runtime);
  set_camera(runtime, {static_cast<i32>(std::lround(foot.x - 0.5 * visible.width)),
                       static_cast<i32>(std::lround(foot.z - 0.5 * visible.height))});
  render_match_surface(runtime);
  const Area field = battlefield_area(runtime);
  // The foot goes to the middle of the battlefield and three quarters down, which leaves room
  // above it for the crown. In a field 800 by 600 that starts at 0, 40, this is 400, 490.
  require(pan_metal_match_camera(runtime, foot, static_cast<f32>(field.x + 0.5 * field.width),
                                 static_cast<f32>(field.y + 0.75 * field.height)),
          "cannot frame a registered campaign tree");
}

// Draws one frame and records it only after proving that the tree is in it: the picture is not
// empty, the foot lies in the battlefield, and the tree's own sprite was among those submitted.
void capture_tree(Runtime& runtime, const std::string& name, const TreeSample& tree, u32 number, Evidence& evidence,
                  Table& captures) {
  FramePicture picture;
  draw_frame(runtime, 1, &picture);
  require(shows_something(picture), "the native foliage readback is empty");
  const MapPoint at = project(runtime, tree.position);
  require(battlefield_area(runtime).contains(at.x, at.y),
          "the campaign tree origin lies outside the captured battlefield");

  u32 submitted = 0;
  const formats::gaf::RenderedFrame* source = nullptr;
  for (const SpriteDraw& sprite : match_models(runtime).draws.sprites) {
    // A shadow belongs to the same feature as its tree and would otherwise be counted as a second
    // one.
    if (!sprite.frame || sprite.shadow || !sprite.feature) continue;
    const std::string its_name = tree_name(runtime.match->world, *sprite.feature);
    submitted += !its_name.empty();
    // Trees share names, so the position must agree as well to find the sprite of this very tree.
    if (its_name == name && sprite.position == tree.position) source = sprite.frame;
  }
  // A missing source gives an area of 0, which ends the next condition before `source` is
  // dereferenced.
  const std::size_t area = source ? std::size_t{source->width} * source->height : 0;
  require(area && source->pixels.size() == area && source->mask.size() == area,
          "the focused campaign tree has no submitted native sprite source");
  // A mask value of 0 marks a transparent pixel. Of a 10 by 8 sprite with 30 zeros, 50 pixels are
  // covered; a sprite with none covered would show nothing.
  const auto transparent = static_cast<std::size_t>(std::ranges::count(source->mask, 0));
  require(transparent < area, "the focused campaign tree has no covered source pixels");

  const std::string file = "foliage-" + std::to_string(number) + ".ppm";
  evidence.keep(file, picture);
  base::sha256::Hasher hasher;
  // Only the pixels are hashed, so the digest is not that of the .ppm file with its header.
  base::sha256::update(hasher, picture.pixels);
  const MapPoint camera = view_camera(runtime);
  // The 1 after `submitted` fills focus_submitted: the requirement above has already established
  // it.
  captures.row(number, file, std::quoted(name), match_camera(runtime).zoom, camera.x, camera.y, at.x, at.y, submitted,
               1, source->width, source->height, source->origin_x, source->origin_y, area - transparent, transparent,
               picture.width, picture.height, hex_digest(hasher));
  evidence.frames.row("foliage", number, runtime.match->world.game_tick, 1, file);
}

// Leaves the mission laid out at the chosen resolution, free of fog and with its camera reset, and
// insists on the native map view, since the ground view would frame trees differently.
void begin_mission(Runtime& runtime) {
  runtime.save_load.reset();
  start_headless_campaign_mission(runtime);
  lay_out_match(runtime, runtime.options.resolution_width, runtime.options.resolution_height);
  lift_fog(runtime);
  require(frame_painter(runtime) == FramePainter::metal_view && !metal_ground_view(runtime),
          "the campaign did not enter the native map view");
  require(press_with_alt(runtime, SDLK_HOME), "cannot reset the campaign map camera");
}

}  // namespace

void capture_foliage(Runtime& runtime, Evidence& evidence) {
  using std::quoted;
  require(evidence.kept(), "campaign foliage capture requires --snapshot");
  begin_mission(runtime);
  const auto trees = find_trees(runtime);
  Table content, captures;
  require(
      content.open(evidence.folder / "foliage-content.csv",
                   "feature_index,name,occurrences,cell_x,cell_z,world_x,world_y,world_z") &&
          captures.open(evidence.folder / "foliage-captures.csv",
                        "frame,file,name,zoom,camera_x,camera_z,screen_x,screen_y,submitted_tree_sources,"
                        "focus_submitted,source_width,source_height,source_origin_x,source_origin_y,"
                        "source_covered_pixels,source_transparent_pixels,readback_width,readback_height,rgb_sha256"),
      "cannot write the foliage capture indexes");

  // Taken once the mission has begun and before the first camera move, so the later comparison
  // covers all that the captures do.
  const BattleState before = battle_state(runtime);
  u32 frames = 0;
  std::size_t occurrences = 0;
  // The map is sorted by name, so the same trees get the same frame numbers in each run. Each name
  // takes two numbers, one for each zoom: the third name gets 4 and 5.
  for (const auto& [name, tree] : trees) {
    const auto [x, y, z] = scene_point(tree.position);
    content.row(tree.feature, quoted(name), tree.occurrences, tree.cell.x, tree.cell.y, x, y, z);
    occurrences += tree.occurrences;
    for (const f32 zoom : {2.0f, 4.0f}) {
      frame_tree(runtime, tree, zoom);
      capture_tree(runtime, name, tree, frames++, evidence, captures);
    }
  }
  // The report's simulation_unchanged is written as a plain true and rests on this requirement,
  // which must stay ahead of it.
  require(battle_state(runtime) == before, "foliage camera captures changed the mission or random streams");
  // Flushes the tables, so that a write which failed late, as on a full disk, is noticed before
  // the report is made.
  require(content.written() && captures.written() && evidence.frames.written(), "a foliage capture index write failed");

  Report report;
  const CampaignState& campaign = campaign_state(runtime);
  // The mission option is dereferenced here, so a mission must have been named in the options.
  report.add("campaign", quoted(runtime.options.campaign))
      .add("mission_index", *runtime.options.mission)
      .add("mission_file", quoted(campaign.mission_files.at(campaign.selected_mission)))
      .add("map_name", quoted(selected_map(runtime).name))
      .add("registered_tree_types", trees.size())
      .add("registered_tree_occurrences", occurrences)
      .add("native_capture_frames", frames)
      .add("simulation_unchanged", true)
      .add("capture_scope", quoted("unmodified composed native RGB of actual campaign tree placements"))
      .add("count_scope", quoted("registered map sprite occurrences and accepted native sprite sources; no pixel-level "
                                 "semantic visibility test"))
      .add("visual_acceptance", quoted("pending inspection of foliage shape, alpha fringe and composition"));
  require(report.write(evidence.folder / "foliage-proof.json"), "cannot write the native foliage report");
  report_metal_statistics(runtime);
  std::printf(
      "native foliage capture: %zu registered tree types, %zu occurrences, %u actual campaign frames at close zoom; "
      "simulation unchanged; visual inspection pending\n",
      trees.size(), occurrences, frames);
  // Comes last, because the report above still reads the campaign state and the selected map.
  leave_for_main_menu(runtime);
}

}  // namespace zq::app::ground_view
