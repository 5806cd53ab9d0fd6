/*
 * Renders a piece of the map strip by strip into a bitmap file. render_poster opens the file and
 * wraps it as a byte stream, then write_strips builds a PosterScene and fills one strip after the
 * other from views that the scene draws at moved camera corners. The scene changes the running
 * match itself: its constructor saves camera, sight, radar memory and switches before it turns
 * them off, and its destructor puts them back. So the ordinary picture may be drawn again only
 * once the scene is gone.
 */
#include "app/drawing/output/captures/poster.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "app/core/clocks/frame-clock.h"
#include "app/core/clocks/match-time.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/captures/captures.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/match-scene.h"
#include "app/drawing/scene/scaled-scene.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/megamap/megamap.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/radar.h"
#include "base/measures.h"
#include "platform/storage/files.h"
#include "present/pictures/bmp-strips.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match-inputs.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/sight/match-knowledge.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using sim::match_runtime::Match;

// What the players have explored and see. Revealing the map wipes it out, and it can't be worked out again.
struct KeptSight {
  // What is kept of one unit. It holds no reference to the unit, its place in the list says whose
  // it is.
  struct Stamp {
    i16 x, z;
    u8 level;
  };
  u8 rules;
  std::vector<u16> mapped;
  decltype(sim::match_runtime::Knowledge::coverage_grids) coverage;
  std::vector<Stamp> stamps;

  explicit KeptSight(const Match& match)
      : rules(match.world.sight_rules),
        mapped(match.knowledge->sight_grid.mapped),
        coverage(match.knowledge->coverage_grids) {
    for (const Unit& unit : match.state.units) stamps.push_back({unit.mark_x, unit.mark_z, unit.event_byte});
  }

  // Stamps go back by index, so the unit list has to keep its order and at least its length while
  // the scene lives. The rules return without fog_valid, even if it was set when they were kept,
  // and refill_mapped is added to the redraw flags because the grids change underneath.
  void put_back(Match& match) const {
    match.world.sight_rules = rules & static_cast<u8>(~sight_flag::fog_valid);
    match.world.redraw_flags |= refill_mapped;
    match.knowledge->sight_grid.mapped = mapped;
    match.knowledge->coverage_grids = coverage;
    for (std::size_t i = 0; i < stamps.size(); ++i) {
      Unit& unit = match.state.units[i];
      std::tie(unit.mark_x, unit.mark_z, unit.event_byte) = std::tie(stamps[i].x, stamps[i].z, stamps[i].level);
    }
  }
};

std::FILE* file_of(void* file) { return static_cast<std::FILE*>(file); }

// The stream borrows the file and doesn't close it, so the file has to outlive the stream. Writing
// reports the bytes that were taken, and seeking hands on fseek's result, which is 0 on success.
present::ByteStream file_stream(std::FILE* file) {
  present::ByteStream stream;
  stream.user_data = file;
  stream.write = [](void* to, const void* bytes, i32 count) {
    return static_cast<i32>(std::fwrite(bytes, 1, static_cast<std::size_t>(count), file_of(to)));
  };
  stream.seek = [](void* in, i32 position) { return std::fseek(file_of(in), position, SEEK_SET); };
  stream.tell = [](void* in) { return static_cast<i32>(std::ftell(file_of(in))); };
  return stream;
}

// The rows of the area from `top` on, one view after the other.
void draw_strip(PosterScene& scene, const ui::console::PosterArea& area, i32 top, i32 step, const Surface& strip) {
  // Cleared first, because views may cover less than the strip, and the surface still holds the
  // strip before.
  std::fill_n(strip.pixels, std::ptrdiff_t{strip.pitch} * strip.height, u8{0});
  for (i32 left = 0; left < area.width; left += step) {
    const PosterScene::View view = scene.draw({area.x + left, area.y + top});
    // How far into the view the wanted piece begins. If x 3000 was asked for and the camera
    // stopped at 2900, the first 100 columns are skipped.
    const MapPoint skipped{area.x + left - view.corner.x, area.y + top - view.corner.y};
    // Limited by the step, by what is left of the area and by what the view still has after the
    // skipped part. The last can fall to zero or below, which the loop's test on the width
    // catches.
    const i32 width = std::min({step, area.width - left, view.size.width - skipped.x});
    const i32 height = std::min(strip.height, view.size.height - skipped.y);
    for (i32 row = 0; row < height && width > 0; ++row) {
      std::copy_n(view.pixels.begin() + std::ptrdiff_t{skipped.y + row} * view.size.width + skipped.x, width,
                  strip.pixels + std::ptrdiff_t{row} * strip.pitch + left);
    }
  }
}

// Strips overlap by a row, and all but the first are set one row higher, which leaves the last row black.
void write_strips(Runtime& runtime, const present::BmpStripWriter& writer, const ui::console::PosterArea& area) {
  PosterScene scene{runtime};
  const CameraView& view = runtime.view->camera;
  const i32 step = plot_size * view.columns, rows = plot_size * view.rows - 1;
  const present::SurfaceBuffer strip = present::create_surface(area.width, rows);
  if (strip.storage.empty() || step <= 0) return;
  // With 479 rows and an area 1000 high, the strips begin at 0, 478 and 956 and hand over 479, 478
  // and 43 rows. The third ends the loop, since 956 + 479 reaches past the area.
  for (i32 top = 0;; top += rows - 1) {
    draw_strip(scene, area, top, step, strip.surface);
    const i32 overlap = top == 0 ? 0 : 1;
    const i32 count = std::min(rows, area.height - top) - overlap;
    if (!bmp_strip_writer_write_rows(writer, strip.surface, count, top, overlap) || top + rows >= area.height) return;
  }
}

}  // namespace

struct PosterScene::Kept {
  MatchCamera camera;
  KeptSight sight;
  std::vector<u8> radar_memory;
  UnitRef followed_unit;
  u16 options, match_flags;
  std::string interface_side;
  bool megamap_open, paused, stats_shown;
};

// Each exchange saves a value and switches it off in one step. The braces are evaluated in order,
// so the sight is copied before anything below reveals the map.
PosterScene::PosterScene(Runtime& runtime) : runtime_(runtime) {
  World& world = runtime.match->world;
  // Comes before known_before is copied, so that whatever this sets up is part of what is kept.
  ensure_radar_surfaces(runtime);
  kept_.reset(new Kept{
      std::exchange(match_camera(runtime), {}), KeptSight{*runtime.match}, runtime.radar.make().known_before,
      std::exchange(world.followed_unit, no_unit), world.game_options, std::exchange(runtime.view->match_flags, 0),
      std::exchange(hud_page(runtime).side, {}),  // without it no panel is drawn
      std::exchange(runtime.megamap.make().open, false), std::exchange(match_clock(runtime).paused, false),
      std::exchange(frame_clock(runtime).stats_shown, false)});
  world.game_options &= static_cast<u16>(~game_option::clock_shown);
  world.sight_rules &= static_cast<u8>(~sight_flag::hides_ground);
  // Overwrites the buffers that KeptSight has just copied, so it must stay below that copy.
  reset_sight_buffers(*runtime.match, true);
  bind_match_view(runtime);
}

// Sight and radar memory are back before the sight's presentation is reset, and the view is bound
// last, when camera, options and flags are the old ones again.
PosterScene::~PosterScene() {
  World& world = runtime_.match->world;
  match_camera(runtime_) = kept_->camera;
  kept_->sight.put_back(*runtime_.match);
  runtime_.radar.make().known_before = kept_->radar_memory;
  reset_sight_presentation(runtime_, false);
  world.followed_unit = kept_->followed_unit;
  world.game_options = kept_->options;
  runtime_.view->match_flags = kept_->match_flags;
  hud_page(runtime_).side = kept_->interface_side;
  runtime_.megamap.make().open = kept_->megamap_open;
  match_clock(runtime_).paused = kept_->paused;
  frame_clock(runtime_).stats_shown = kept_->stats_shown;
  bind_match_view(runtime_);
}

PosterScene::View PosterScene::draw(MapPoint corner) {
  const FlatDrawing flat{runtime_};
  set_camera(runtime_, corner);
  render_match_surface(runtime_);
  ensure_screen_world(runtime_);
  const auto& picture = match_pictures(runtime_).battlefield;
  // The corner is read back from the camera after drawing, not taken from the argument, so the
  // caller learns where the view really lies. Three bytes of the picture become one palette index.
  View view{view_camera(runtime_),
            {static_cast<i32>(picture.width), static_cast<i32>(picture.height)},
            std::vector<u8>(picture.pixels.size() / 3)};
  present::model::RgbBridge& colours = match_models(runtime_).bridge;
  const u8* from = picture.pixels.data();
  for (u8& pixel : view.pixels) {
    pixel = bridge_index(colours, from[0], from[1], from[2]);
    from += 3;
  }
  return view;
}

void render_poster(Runtime& runtime, std::string_view folder, std::string_view prefix,
                   const ui::console::PosterArea& area) {
  if (!runtime.match) return;
  const std::string name = next_indexed_file_name(capture_host(runtime), folder, prefix, "bmp");
  // The handle closes the file on each way out. For a file that couldn't be opened it holds null,
  // and fclose isn't called.
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file{
      platform::open_file(game_file_path(runtime, name, ui::frontend::SavePathUse::writing), "wb"), std::fclose};
  if (!file) return;
  const present::ByteStream stream = file_stream(file.get());
  present::DisplayContext display;
  display.entries = match_models(runtime).palette;
  present::BmpStripWriter writer;
  if (!bmp_strip_writer_begin(writer, &stream, display, area.width, area.height)) return;
  write_strips(runtime, writer, area);
  // The scene died when write_strips returned, so this draws the match as the player had it, over
  // the last poster view.
  render_match_surface(runtime);
  forget_capture_time(runtime);
}

}  // namespace zq::app
