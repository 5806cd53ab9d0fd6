// Build glow: a unit under construction has its faces coloured or left out by their height, and its edges drawn.
#include <algorithm>

#include "app/drawing/full-tier/models/emitter.h"
#include "present/model/build-effect.h"
#include "present/model/model-faces.h"

namespace zq::app::full {
namespace {

namespace model = present::model;
using present::DepthVertex;

// Works only on the polygons from `first` on, so earlier ones in the shared shape keep their look.
// Each polygon takes one band by its own depth, never one per pixel. A band is either one of the
// two marker values or a palette index, which is why the markers are dealt with around the cast to
// `u8`.
void apply_bands(Emitter& emitter, std::size_t first, const model::BuildEffectBands& bands) {
  Shape& shape = emitter.stage.shape;
  for (Polygon& polygon : std::span{shape.polygons}.subspan(first)) {
    const i32 band = band_at(bands, polygon.depth());
    if (band == model::keep_pixel) continue;
    // An emptied polygon stays in the list, so the positions of the others don't shift. With no
    // corners left the loop below does nothing, and the marker is never looked up as a colour.
    if (band == model::clear_pixel) polygon.corner_count = 0;
    polygon.texture = nullptr;
    for (Corner& corner : std::span{shape.corners}.subspan(polygon.first_corner, polygon.corner_count))
      corner.colour = emitter.palette_colour(static_cast<u8>(band), corner.colour.a);
  }
}

// All faces share one list of corners, and each face holds its start and length in it.
struct Wireframe {
  struct Face {
    std::size_t first = 0;
    i32 count = 0;
    bool filled = false;  // it hides the edges behind it
  };
  std::vector<DepthVertex> corners;
  std::vector<Face> faces;
};

Wireframe wireframe_of(const ModelRef& ref, const Placement& placement) {
  Wireframe wires;
  std::vector<PixelPoint> points;
  model::each_visible_piece(ref, [&](const model::PieceState& piece) {
    // The buffer serves one piece after another. It must have the piece's size before the
    // transform, which writes through a plain iterator and can't grow it.
    points.resize(piece.vertices.size());
    std::ranges::transform(piece.vertices, points.begin(), placement);
    model::each_face(ref.prepared->model->objects[piece.object], ref.prepared->objects[piece.object], points,
                     [&](const model::PreparedPrimitive& face, std::span<const PixelPoint> corners) {
                       // The face goes in before its corners, because `first` is the list's size
                       // at that moment. A quad followed by a triangle gives starts 0 and 4. Four
                       // corners count as filled even without the flat flag; other faces need the
                       // flag.
                       wires.faces.push_back({wires.corners.size(), static_cast<i32>(corners.size()),
                                              corners.size() == 4 || (face.flags & model::primitive_flat)});
                       for (const PixelPoint& point : corners) wires.corners.push_back({point.x, point.y, point.depth});
                     });
  });
  return wires;
}

// Which edges show takes a plane of depths, so the processor draws them and the card gets their pixels.
void add_outline(Emitter& emitter, Wireframe wires, const card::Colour& colour) {
  // The largest span keeps the picture within 4096 pixels a side: 4091, plus a border of 2 on both
  // sides, plus 1 because both end pixels count.
  constexpr i32 border = 2, largest_span = 4091;
  if (wires.corners.empty()) return;
  const auto [leftmost, rightmost] = std::ranges::minmax(wires.corners, {}, &DepthVertex::x);
  const auto [highest, lowest] = std::ranges::minmax(wires.corners, {}, &DepthVertex::y);
  const i32 span_x = rightmost.x - leftmost.x, span_y = lowest.y - highest.y;
  if (span_x > largest_span || span_y > largest_span) return;
  const i32 left = leftmost.x - border, top = highest.y - border;
  // Moves the corners into the picture. With the leftmost at 100, `left` is 98 and that corner
  // lands in column 2; adding `left` again when the runs are stored brings back 100.
  for (DepthVertex& corner : wires.corners) corner = {corner.x - left, corner.y - top, corner.depth};

  const present::SpriteBuffer picture =
      present::create_two_plane_sprite(span_x + 2 * border + 1, span_y + 2 * border + 1);
  const Sprite& sprite = picture.sprite;
  // Filled faces go in before any edge, so the plane holds what hides an edge when that edge is
  // drawn. They use index 0 and edges index 1, so the search below finds edges only.
  for (const Wireframe::Face& face : wires.faces)
    if (face.filled && face.count >= 3) fill_depth_polygon(sprite, &wires.corners[face.first], face.count, 0);
  for (const Wireframe::Face& face : wires.faces)
    outline_depth_polygon(sprite, &wires.corners[face.first], face.count, 1);

  for (i32 y = 0; y < sprite.height; ++y) {
    const std::ptrdiff_t start = std::ptrdiff_t{y} * sprite.width;
    const u8 *row = sprite.pixels + start, *end = row + sprite.width, *depths = sprite.plane + start;
    for (const u8* run = std::find(row, end, 1); run != end; run = std::find(run, end, 1)) {
      // A run also ends where the depth changes, since it stores a single one. Edge pixels in
      // columns 1 to 3 with depths 7, 7 and 9 become a run of 2 at column 1 and a run of 1 at
      // column 3.
      const u8 *began = run, depth = depths[began - row];
      while (run != end && *run == 1 && depths[run - row] == depth) ++run;
      emitter.stage.outline.push_back(
          {left + static_cast<i32>(began - row), top + y, static_cast<i32>(run - began), depth, colour});
    }
  }
}

}  // namespace

// Needs the polygons of `ref` to be in the shape already, as it recolours them in place. The edges
// are only queued here; `emit_outline` turns them into triangles.
void apply_nanoframe(Emitter& emitter, std::size_t first, const ModelRef& ref, const Placement& placement) {
  const model::BuildEffectBands bands =
      model::build_effect_bands(static_cast<u32>(emitter.renderer.tick - emitter.renderer.pulse_lag), *ref.unit);
  if (!bands.active) return;
  apply_bands(emitter, first, bands);
  add_outline(emitter, wireframe_of(ref, placement), emitter.palette_colour(bands.outline));
}

void emit_outline(Emitter& emitter) {
  const Canvas& canvas = emitter.canvas;
  // Keeps thin lines visible when zoomed out. With a canvas scale of 0.5 and a least size of 1, a
  // run of 6 is 3 wide, while a run of 1 is widened from 0.5 to 1, and so is the height of both.
  const f32 least = emitter.view.output_scale;  // a pixel of the screen
  const u32 first = emitter.frame.index_count();
  for (const OutlineRun& run : emitter.stage.outline) {
    const card::Vertex at = canvas.vertex(run.x, run.y, run.colour);
    append_quad(emitter.frame, at.x, at.y, std::max(canvas.scale * static_cast<f32>(run.length), least),
                std::max(canvas.scale, least), 0, 0, 0, 0, run.colour);
  }
  count_draw(emitter.frame, canvas.batch(0, card::Blend::alpha), first);
  // Without this the next draw would repeat these runs.
  emitter.stage.outline.clear();
}

}  // namespace zq::app::full
