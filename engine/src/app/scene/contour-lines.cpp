/*
 * Turns the debug grid's contour lines into line draws for the scene. draw_contour_lines describes
 * the visible ground and hands the grid a raster whose line callback is add_line; that moves each
 * line from classic screen coordinates to the picture's and queues it with its palette colour.
 */
#include "app/scene/contour-lines.h"

#include <cmath>

#include "app/console/match-console.h"
#include "app/runtime/runtime.h"
#include "app/scene/match-models.h"
#include "app/scene/overlay-canvas.h"
#include "present/world/debug-grid.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

constexpr i32 left_edge = 128, upper_edge = 32;  // of the battlefield on the classic screen

struct GroundLines {
  SceneModels& models;
  f32 scale;
  i32 x, y;  // from the match's camera to the picture's
};

// Takes off the battlefield's edge, adds the camera offset, then scales: x 228 with offset 10 and
// scale 2 gives (228 - 128 + 10) * 2 = 220.
void add_line(void* user, const Surface*, i32 x0, i32 y0, i32 x1, i32 y1, u8 colour) {
  const GroundLines& on = *static_cast<GroundLines*>(user);
  const auto pixel = [&on](i32 at) { return static_cast<i32>(std::lround(static_cast<f32>(at) * on.scale)); };
  const PaletteEntry& ink = on.models.palette[colour];
  on.models.draws.add(WorldDrawKind::line, LineDraw{pixel(x0 - left_edge + on.x),
                                                    pixel(y0 - upper_edge + on.y),
                                                    pixel(x1 - left_edge + on.x),
                                                    pixel(y1 - upper_edge + on.y),
                                                    {ink.red, ink.green, ink.blue}});
}

}  // namespace

void draw_contour_lines(Runtime& runtime, SceneModels& models, const SceneView& view) {
  const ConsoleDisplays& shown = console_displays(runtime);
  if (!shown.contour_interval) return;
  const World& world = runtime.match->world;
  constexpr i32 plot = 16, highest = 128;  // pixels that the ground rises at most
  present::world_renderer::DebugGridSources sources;
  sources.cells = world.plots;
  // The extra column covers a plot cut by the right edge: 640 pixels give 41.
  sources.view_columns = view.visible_width / plot + 1;
  // Raised ground is drawn higher up, so plots below the lower edge can still reach into view.
  sources.view_bottom = upper_edge + view.visible_height + highest;
  sources.contour_interval = shown.contour_interval;
  sources.contour_phase = shown.contour_phase;
  GroundLines lines{models, view.on_scene.scale > 0 ? view.on_scene.scale : 1.0f,
                    world.camera_x - static_cast<i32>(view.on_scene.map_x),
                    world.camera_z - static_cast<i32>(view.on_scene.map_y)};
  present::world_renderer::OverlayRaster raster;
  // The callback gets this local back as its user pointer, so the raster must not outlive the
  // call.
  raster.user = &lines;
  raster.line = add_line;
  overlay_debug_grid(world, raster, nullptr, sources);
}

}  // namespace zq::app
