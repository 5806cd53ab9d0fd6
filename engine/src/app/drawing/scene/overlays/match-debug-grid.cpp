/*
 * Feeds the debug grid, which is written for the classic screen, from the running match and turns
 * its output into entries of the frame's draw list. `draw_match_debug_grid` fills in the sources
 * of data and their callbacks, and hands them over with a raster whose callbacks lead to
 * `GridPainter`. The painter shifts and scales classic coordinates to the current picture. Font,
 * plot copies and random colours stay with the console between frames, and the colours are
 * recorded once in a tick and replayed for its other frames.
 */
#include "app/drawing/scene/overlays/match-debug-grid.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/match-models.h"
#include "app/match/console/match-console.h"
#include "app/match/setup/match-content.h"
#include "base/measures.h"
#include "formats/fnt.h"
#include "present/world/debug-grid.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/movement-maps.h"
#include "sim/match-runtime/land/routes.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/map/spatial-state.h"
#include "sim/rules/sight/match-knowledge.h"
#include "view/selection.h"
#include "view/world-view.h"

namespace zq::app {

// Made when the grid is first shown and kept by the console. The random colours need this to
// repeat within a tick; font and plots spare a new load and a new allocation.
struct DebugGridState {
  DebugGridRandom random;
  std::optional<formats::fnt::Font> font;  // from the first text on; without letters while it can't be read
  std::vector<MapPlot> plots;              // with the marks of yards
};

namespace {

using namespace present::world_renderer;

constexpr i32 left_edge = 128, upper_edge = 32;  // of the battlefield on the classic screen

// Turns what is drawn on the classic screen into entries of the frame's list.
struct GridPainter {
  Runtime& runtime;
  MatchModels& models;
  DebugGridState& state;
  f32 scale;
  i32 shift_x, shift_y;  // from the match's camera to the picture's
  u8 text_colour = 0;

  // Takes off the classic screen's edge, adds the shift between the cameras and scales the result.
  // With a shift of 10 and a scale of 1.5, x 228 becomes (228 - 128 + 10) * 1.5 = 165.
  i32 picture_x(i32 x) const {
    return static_cast<i32>(std::lround(static_cast<f32>(x - left_edge + shift_x) * scale));
  }
  i32 picture_y(i32 y) const {
    return static_cast<i32>(std::lround(static_cast<f32>(y - upper_edge + shift_y) * scale));
  }
  RgbColour rgb(u8 colour) const {
    const PaletteEntry& ink = models.palette[colour];
    return {ink.red, ink.green, ink.blue};
  }

  void line(i32 x0, i32 y0, i32 x1, i32 y1, u8 colour) const {
    models.draws.add(WorldDrawKind::line,
                     LineDraw{picture_x(x0), picture_y(y0), picture_x(x1), picture_y(y1), rgb(colour)});
  }

  // The far edges are included, so one is added before scaling, not after. That way neighbours
  // share an edge when the scale isn't whole: at 1.5, the first two pixels cover 0 to 2 and 2 to
  // 3, with no gap.
  void fill(const Rect32& rect, u8 colour) const {
    models.draws.add(SquareDraw{picture_x(rect.left), picture_y(rect.top), picture_x(rect.right + 1),
                                picture_y(rect.bottom + 1), rgb(colour)});
  }

  // Where the mask isn't 0.
  void stencil(const present::SurfaceBuffer& mask, i32 x, i32 y, u8 colour) const {
    // Each run of set pixels in a row becomes a single square of the list, which keeps the list
    // short. A row of 0 1 1 0 1 gives two: columns 1 to 2, and column 4.
    for (i32 row = 0; row < mask.surface.height; ++row) {
      const u8* const first = mask.surface.pixels + std::ptrdiff_t{row} * mask.surface.pitch;
      const u8* const last = first + mask.surface.width;
      for (const u8* at = first; (at = std::find_if(at, last, std::identity{})) != last;) {
        const u8* const end = std::find(at, last, 0);
        fill({x + static_cast<i32>(at - first), y + row, x + static_cast<i32>(end - first) - 1, y + row}, colour);
        at = end;
      }
    }
  }

  // `points` holds x and y in turn, and `count` is the number of corners, which must be at least
  // 1. The list has no polygons of this kind, so the shape is filled into a mask of its own size
  // and sent on by `stencil`.
  void polygon(const i32* points, i32 count, u8 colour) const {
    std::vector<present::PolygonVertex> corners;
    for (i32 i = 0; i < count; ++i) corners.push_back({points[2 * i], points[2 * i + 1]});
    // These are copies of the extreme corners, so they keep their values while the corners are
    // moved to the mask's origin below.
    const auto [left, right] = std::ranges::minmax(corners, {}, &present::PolygonVertex::x);
    const auto [top, bottom] = std::ranges::minmax(corners, {}, &present::PolygonVertex::y);
    for (present::PolygonVertex& corner : corners) corner = {corner.x - left.x, corner.y - top.y};
    // Both extremes belong to the shape, hence the 1: corners from 5 to 8 need a width of 4.
    const present::SurfaceBuffer mask = present::create_surface(right.x - left.x + 1, bottom.y - top.y + 1);
    fill_polygon(&mask.surface, corners.data(), count, 1);
    stencil(mask, left.x, top.y, colour);
  }

  // Loaded at the first text. A failure stores an empty font, so the other texts of this frame
  // don't try the load again; `draw_match_debug_grid` throws such a font away before the next
  // drawing.
  const formats::fnt::Font& font() const {
    if (state.font) return *state.font;
    auto loaded = formats::fnt::load_fnt(runtime.assets, "fonts/smlfont.FNT");
    if (!loaded) std::fprintf(stderr, "debug grid font unavailable: %s\n", loaded.error.message);
    return state.font.emplace(loaded ? std::move(*loaded.value) : formats::fnt::Font{});
  }

  void text(const char* words, i32 x, i32 y) const {
    const i32 width = static_cast<i32>(measure_text(font(), words)), lift = row_lift(font());
    present::SurfaceBuffer mask = present::create_surface(width, font().height);
    // Words without width, or a font without letters, leave no pixels to draw.
    if (mask.storage.empty()) return;
    raster_text({width, font().height, mask.surface.pitch, mask.storage, {}}, font(), words, 0, lift);
    // The letters were put into the mask with `lift`, and the mask is moved up by the same amount
    // to make up for it.
    stencil(mask, x, y - lift, text_colour);
  }
};

// The raster keeps a bare pointer to the painter, which must outlive it. The callbacks ignore the
// surface they are given, because the painter writes to the draw list instead.
OverlayRaster battlefield_raster(GridPainter& painter) {
  static constexpr auto of = [](void* user) -> GridPainter& { return *static_cast<GridPainter*>(user); };
  OverlayRaster raster;
  raster.user = &painter;
  raster.line = [](void* user, const zq::Surface*, i32 x0, i32 y0, i32 x1, i32 y1, u8 colour) {
    of(user).line(x0, y0, x1, y1, colour);
  };
  raster.fill_rect = [](void* user, const zq::Surface*, const Rect32& rect, u8 colour) { of(user).fill(rect, colour); };
  raster.polygon = [](void* user, const zq::Surface*, const i32* points, i32 count, u8 colour) {
    of(user).polygon(points, count, colour);
  };
  // Only the first of the two colours is used. It holds for all later texts until it is set again.
  raster.set_text_colors = [](void* user, i32 colour, i32) { of(user).text_colour = static_cast<u8>(colour); };
  raster.text = [](void* user, const zq::Surface*, const char* words, i32 x, i32 y) { of(user).text(words, x, y); };
  return raster;
}

// Where the first selected unit can go, and how far the last search for a route got.
struct RouteKnowledge {
  Runtime& runtime;
  const sim::ground_orders::MovementMap* map = nullptr;

  // Finds the movement map for the first selected unit. False when nothing is selected, the type
  // has no movement class or there is no map for it. It must have returned true before
  // `movement_cell` is called, which uses the map without a check.
  static bool prepare(void* user) {
    RouteKnowledge& known = *static_cast<RouteKnowledge*>(user);
    const Unit* unit = sim::selection::next_selected_unit(known.runtime.match->world, nullptr, false);
    const auto& types = match_content(known.runtime).type_fields;
    const u64 movement_class = unit && unit->type_index < types.size() ? types[unit->type_index].movement_class : 0;
    known.map = movement_class ? movement_map(*known.runtime.match, movement_class) : nullptr;
    return known.map != nullptr;
  }
  static u8 movement_cell(void* user, i32 column, i32 row) {
    const auto& map = *static_cast<RouteKnowledge*>(user)->map;
    // The casts turn negative columns and rows into huge numbers, so one comparison catches both
    // sides. Cells outside the map count as good.
    return static_cast<u32>(column) < map.width && static_cast<u32>(row) < map.height
               ? map.cell(column, row)
               : sim::spatial_state::passage::good;
  }
  static u16 search_cell(void* user, i32 column, i32 row) {
    const auto* cell = static_cast<RouteKnowledge*>(user)->runtime.match->routes->search_jobs.worker.cell(column, row);
    // Packs two values into one: the flags stay where they are and the direction is moved up by 8
    // bits. Flags 0x05 with direction 3 give 0x0305. A place without a cell gives 0.
    return cell ? static_cast<u16>(cell->cell_flags | cell->direction << 8) : u16{0};
  }
};

// The map's own plots don't know where a yard is solid.
const MapPlot* plots_with_yards(const sim::match_runtime::Match& match, std::vector<MapPlot>& plots) {
  using sim::spatial_state::yard_solid_mark;
  const auto& marked = match.land->spatial_world.plots;
  // Refills the caller's vector, so the pointer returned below is good until the next call. The
  // world's plots must number at least as many as the marked ones.
  plots.assign(match.world.plots, match.world.plots + marked.size());
  // Takes over the one mark and leaves the other flags as the world has them.
  for (std::size_t i = 0; i < plots.size(); ++i) plots[i].flags |= marked[i].plot_flags & yard_solid_mark;
  return plots.data();
}

}  // namespace

// Has to be called once before each drawing. A new tick, or the first call ever, starts a
// recording; the same tick again only rewinds to the start of the recorded values. The seed runs
// on, so each recording continues the sequence.
void start_debug_grid_draw(DebugGridRandom& random, u32 tick) {
  random.recording = !random.valid || random.tick != tick;
  random.cursor = 0;
  if (!random.recording) return;
  random.tick = tick;
  random.valid = true;
  random.values.clear();
}

i32 next_debug_grid_random(DebugGridRandom& random) {
  // If a replay asks for more values than were recorded, it starts over from the first. Without a
  // recorded value the answer is 0.
  if (!random.recording) return random.values.empty() ? 0 : random.values[random.cursor++ % random.values.size()];
  // The multiplication is meant to wrap at 32 bits. Seed 1 becomes 2745024, and its upper half
  // gives 41 as the first value.
  random.seed = random.seed * 214013 + 2531011;
  return random.values.emplace_back(static_cast<i32>(random.seed >> 16 & 0x7FFF));
}

void draw_match_debug_grid(Runtime& runtime, MatchModels& models, const SceneView& view) {
  MatchConsole& console = runtime.console.make();
  const auto mode = static_cast<DebugGrid>(console.console.debug_grid_mode);
  // Contour lines can be on without a grid, so both have to be off for an early return.
  if (mode == DebugGrid::off && !console.displays.contour_interval) return;
  if (!console.grid) console.grid = std::make_shared<DebugGridState>();
  if (console.grid->font && console.grid->font->height == 0) console.grid->font.reset();  // it may be there by now
  auto& match = *runtime.match;
  const World& world = match.world;
  start_debug_grid_draw(console.grid->random, static_cast<u32>(world.game_tick));

  constexpr i32 highest = 128;  // pixels that the ground rises at most
  RouteKnowledge routes{runtime};
  DebugGridSources sources;
  sources.mode = mode;
  // Only the contents mode pays for a copy of the plots; the others read the world's own.
  sources.cells = mode == DebugGrid::contents ? plots_with_yards(match, console.grid->plots) : world.plots;
  // One column more, for a plot that is cut by the edge.
  sources.view_columns = view.visible_width / plot_size + 1;
  // Raised ground appears higher on the screen, so plots from below the lower edge can still reach
  // into view. With a visible height of 448 the limit is 32 + 448 + 128 = 608.
  sources.view_bottom = upper_edge + view.visible_height + highest;
  // Without a valid viewing player the coverage stays as `sources` was created.
  if (world.viewing_player < player_count) sources.coverage = player_coverage(match, world.viewing_player);
  sources.coverage_width = match.knowledge->sight_grid.width;
  sources.contour_interval = console.displays.contour_interval;
  sources.contour_phase = console.displays.contour_phase;
  // Points to a local, as the raster does with the painter. Both are good only for the calls at
  // the end of this function.
  sources.user = &routes;
  sources.movement_ready = RouteKnowledge::prepare;
  sources.movement_class = RouteKnowledge::movement_cell;
  sources.route_mark = RouteKnowledge::search_cell;
  sources.colour_user = &console.grid->random;
  sources.mark_colour = [](void* random) {
    // Only the low 8 bits are kept as the colour: 18467 becomes 35.
    return static_cast<u8>(next_debug_grid_random(*static_cast<DebugGridRandom*>(random)));
  };

  // The shifts are the match's camera minus the picture's: with 500 and 480, all moves 20 map
  // pixels to the right before scaling. A scale of 0 or less is replaced by 1.
  GridPainter painter{runtime,
                      models,
                      *console.grid,
                      view.on_scene.scale > 0 ? view.on_scene.scale : 1.0f,
                      runtime.view->camera_x - view.on_scene.map_x,
                      runtime.view->camera_z - view.on_scene.map_y};
  const OverlayRaster raster = battlefield_raster(painter);
  overlay_debug_grid(*runtime.view, raster, nullptr, sources);
  overlay_debug_cursor_cross(*runtime.view, raster, nullptr, mode);
}

}  // namespace zq::app
