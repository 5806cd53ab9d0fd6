/*
 * Paints one posed model onto an RGB surface, with a depth for each pixel of the box it covers.
 * render_colored_instance first checks the sizes and indices that later steps use unchecked, then
 * stamps the shadow, measures the projected points and allots the depths. Finished models go
 * straight to the surface, piece by piece. Those under construction go into a sprite of palette
 * colours, which the build effect changes before it is copied. Scratch buffers belong to the
 * thread and are reused, so what refers to them is good only during a visit.
 */
#include "present/world/instances/colored-instance.h"

#include <algorithm>
#include <cstring>

#include "present/model/build-effect.h"
#include "present/model/vertex-normals.h"
#include "present/polygon-scan.h"
#include "present/world/instances/instance-projection.h"

namespace zq::present::world_renderer {
namespace {

using formats::objects3d::Object;
using formats::objects3d::Primitive;
using sim::model_runtime::Instance;
using sim::model_runtime::PieceState;

constexpr i32 farthest_screen = 1'000'000;
constexpr std::size_t most_corners = 22;
// Shade row 15 multiplies by 1.03125, so points without shading stay close to their palette
// colour.
constexpr i32 plain_shade = 15, largest_construction = 512;
// Marks sprite pixels that nothing has covered. The copy passes over this index, whoever wrote it.
constexpr u8 construction_key = 1;
constexpr std::array<f32, 3> light{-0.8f, 1, 0.25f};
constexpr f32 shade_scale = 5;

using ShadeTable = std::array<u8, 8192>;

// For each thread by its last palette: a match has one.
const ShadeTable& shade_table(const PaletteBytes& palette) {
  thread_local PaletteBytes built_for{};
  // Callers get a reference to this table, which changes when the same thread asks for another
  // palette.
  thread_local ShadeTable table{};
  thread_local bool built = false;
  if (built && built_for == palette) return table;
  // Each row holds, for all 256 colours, the palette's nearest match to that colour made darker or
  // lighter. Row 0 seeks black, and row 31 seeks 2.13 times the colour, cut at 255.
  for (std::size_t row = 0; row < 32; ++row) {
    for (std::size_t colour = 0; colour < 256; ++colour) {
      std::array<i32, 3> wanted;
      for (std::size_t c = 0; c < 3; ++c)
        wanted[c] = std::min(255, static_cast<i32>(palette[4 * colour + c] * (static_cast<f64>(row) * 0.06875)));
      i32 least = INT32_MAX;
      // Compares squared distances. The lowest index wins a tie, and an exact match ends the
      // search.
      for (std::size_t i = 0; i < 256 && least; ++i) {
        i32 distance = 0;
        for (std::size_t c = 0; c < 3; ++c)
          distance += (palette[4 * i + c] - wanted[c]) * (palette[4 * i + c] - wanted[c]);
        if (distance < least) least = distance, table[row * 256 + colour] = static_cast<u8>(i);
      }
    }
  }
  built_for = palette;
  built = true;
  return table;
}

// The part of the picture that the model may cover, with a depth for each pixel. Either the picture itself takes the
// colours, or a sprite of palette colours that is copied there at the end.
struct Canvas {
  Surface& surface;
  const PaletteBytes& palette;
  const ShadeTable* shades;
  ClipBounds clip, box;
  std::vector<u8>& depths;
  // While this is set, put writes here and not to the surface.
  std::vector<u8>* indices = nullptr;

  // The point must lie within the box; nothing is checked here.
  std::size_t at(i32 x, i32 y) const {
    return static_cast<std::size_t>(y - box.top) * static_cast<std::size_t>(box.right - box.left) +
           static_cast<std::size_t>(x - box.left);
  }
  void show(i32 x, i32 y, u8 index) {
    std::memcpy(&surface.pixels[(static_cast<std::size_t>(y) * surface.width + static_cast<std::size_t>(x)) * 3],
                &palette[std::size_t{4} * index], 3);
  }
  // Sprite colours stay unshaded, so the build effect gets the faces' own palette indices.
  // Elsewhere shades beyond the table are held at its ends: 40 reads row 31.
  u8 lit(u8 index, i32 shade) const {
    return shades && !indices ? (*shades)[static_cast<std::size_t>(std::clamp(shade, 0, 31)) * 256 + index] : index;
  }
  void put(i32 x, i32 y, i32 depth, u8 index) {
    const std::size_t pixel = at(x, y);
    const u8 own = static_cast<u8>(depth);
    // Greater depths lie in front, and an equal one overwrites, so what is drawn later wins a tie.
    // Just the low eight bits of the depth take part.
    if (own < depths[pixel]) return;
    depths[pixel] = own;
    if (indices)
      (*indices)[pixel] = index;
    else
      show(x, y, index);
  }

  // colour(values, out) picks a pixel's colour or answers false.
  template <std::size_t Values, class CornerOf, class Colour>
  void fill(const std::vector<ShadedVertex>& corners, CornerOf&& corner_of, Colour&& colour) {
    // Goes through the polygon row by row, stepping its values evenly from the left edge to the
    // right. Value 0 must be the depth and value 1 the shade, both in 16.16; further values are
    // for the colour function alone.
    const i32 count = static_cast<i32>(corners.size());
    const PolygonExtent extent = polygon_extent(corners.data(), count);
    const PolygonScan<Values> scan{
        corners.data(), count, extent, std::max(extent.top, box.top), std::min(extent.bottom, box.bottom), corner_of};
    for (i32 y = scan.top(); y < scan.end(); ++y) {
      const SpanRow<Values>& span = scan.row(y);
      const i32 length = span.right - span.left;
      // Also keeps the divisions below from dividing by zero.
      if (length <= 0) continue;
      const i32 first = std::max(span.left, box.left), end = std::min(span.right, box.right);
      std::array<i32, Values> step, value = span.at_left;
      for (std::size_t i = 0; i < Values; ++i) {
        step[i] = (span.at_right[i] - span.at_left[i]) / length;
        // Catches up with the pixels cut off on the left: a span from -5 in a box from 0 moves on
        // by 5 steps.
        value[i] += step[i] * (first - span.left);
      }
      for (i32 x = first; x < end; ++x) {
        u8 index = 0;
        if (colour(value, index)) put(x, y, value[0] >> 16, lit(index, value[1] >> 16));
        for (std::size_t i = 0; i < Values; ++i) value[i] += step[i];
      }
    }
  }

  void fill_flat(const std::vector<ShadedVertex>& corners, u8 colour) {
    fill<2>(
        corners,
        [](const ShadedVertex& v, i32) {
          return ScanCorner<2>{v.x, v.y, {v.depth, v.shade}};
        },
        [colour](const auto&, u8& index) {
          index = colour;
          return true;
        });
  }

  void fill_textured(const std::vector<ShadedVertex>& corners, const formats::gaf::RenderedFrame& frame) {
    const i32 right = frame.width - 1, bottom = frame.height - 1;
    // One texture corner for each polygon corner, so callers must pass exactly four. A frame of 64
    // x 32 gives (0, 0), (63, 0), (63, 31) and (0, 31).
    const std::array<std::array<i32, 2>, 4> points{{{0, 0}, {right, 0}, {right, bottom}, {0, bottom}}};
    fill<4>(
        corners,
        [&](const ShadedVertex& v, i32 i) {
          const auto& point = points[static_cast<std::size_t>(i)];
          return ScanCorner<4>{v.x, v.y, {v.depth, v.shade, point[0], point[1]}};
        },
        [&](const std::array<i32, 4>& value, u8& index) {
          // Stepping may stray past the last texel, so the place is held within the frame.
          const i32 u = std::clamp(value[2] >> 16, 0, right), v = std::clamp(value[3] >> 16, 0, bottom);
          const std::size_t texel = static_cast<std::size_t>(v) * frame.width + static_cast<std::size_t>(u);
          index = frame.pixels[texel];
          // Texels beyond the end of the mask count as solid, so a frame without a mask is drawn
          // whole.
          return texel >= frame.mask.size() || frame.mask[texel] != 0;
        });
  }

  // Draws a closed line through the corners, the last joined to the first, with the depth running
  // along it.
  void stroke(const std::vector<ShadedVertex>& corners, u8 colour) {
    for (std::size_t i = 0; i < corners.size(); ++i) {
      const ShadedVertex &from = corners[i], &to = corners[(i + 1) % corners.size()];
      // The longer axis sets the steps, which leaves no gaps. From (0, 0) to (4, 2) there are 4,
      // through (1, 1), (2, 1) and (3, 2). Equal ends give 0 steps and a single pixel.
      const i32 steps = std::max(std::abs(to.x - from.x), std::abs(to.y - from.y));
      for (i32 step = 0; step <= steps; ++step) {
        const auto way = [&](i32 a, i32 b) {
          return steps ? a + static_cast<i32>(std::lround(static_cast<f64>(b - a) * step / steps)) : a;
        };
        const i32 x = way(from.x, to.x), y = way(from.y, to.y);
        // A sprite is cut to the clip when it is copied. Straight onto the surface the clip must
        // be tested here, because the box of a model under construction may reach beyond it.
        if (box.contains(x, y) && (indices || clip.contains(x, y))) put(x, y, way(from.depth, to.depth), colour);
      }
    }
  }
};

// A piece with its points on the screen and its faces from the lowest to the highest.
struct PieceDrawing {
  const Object& object;
  const PieceState& piece;
  // These three belong to each_piece. Copies of this struct share them, so a copy's take_corners
  // changes the corners for all.
  std::vector<ShadedVertex>& points;
  std::vector<ShadedVertex>& corners;
  std::vector<u32>& order;

  // Tests the upper bound as well, since models under construction skip that check at the start.
  bool has_selection() const {
    return object.selection_primitive >= 0 &&
           static_cast<std::size_t>(object.selection_primitive) < object.primitives.size();
  }
  bool take_corners(const Primitive& face) {
    corners.clear();
    for (const u16 vertex : face.vertices) {
      // The corners are then incomplete and must not be used.
      if (vertex >= points.size()) return false;
      corners.push_back(points[vertex]);
    }
    return !corners.empty();
  }
  template <class Draw>
  void each_face(Draw&& draw) {
    model::sort_object_primitives(object, order);
    // Leaves out the selection primitive, which serves as the outline; this relies on the sort
    // putting it first.
    for (std::size_t i = has_selection() ? 1 : 0; i < order.size(); ++i)
      if (take_corners(object.primitives[order[i]])) draw(object.primitives[order[i]], order[i]);
  }
};

struct InstanceDrawing {
  const Instance& instance;
  const TextureCatalog* catalog;
  const UnitMaterialState& material;
  const InstanceProjection& projection;
  ColoredInstanceReport& report;

  void project(const PieceState& piece, const Object& object, std::vector<ShadedVertex>& points) const {
    thread_local std::vector<base::geometry::Vec3f> sums;
    const bool shaded = material.shaded && (piece.flags & sim::model_runtime::piece_shaded);
    if (shaded) {
      // Adds up the normals of the faces around each vertex, so that light runs smoothly over
      // shared edges.
      sums.assign(piece.vertices.size(), {});
      for (const Primitive& face : object.primitives) {
        const auto normal = model::face_normal(face.vertices, piece.vertices);
        for (const u16 vertex : face.vertices)
          if (vertex < sums.size())
            sums[vertex] = {sums[vertex].x + normal.x, sums[vertex].y + normal.y, sums[vertex].z + normal.z};
      }
    }
    points.clear();
    for (std::size_t i = 0; i < piece.vertices.size(); ++i) {
      i32 shade = plain_shade;
      if (shaded)
        shade = base::geometry::vec3f_length(sums[i]) > 0
                    ? model::shade_row(base::geometry::vec3f_normalize(sums[i]), light, shade_scale)
                    : 0;
      points.push_back(projection(piece.vertices[i], material.depth_bias, shade));
    }
  }

  template <class Visit>
  void each_piece(Visit&& visit) const {
    thread_local std::vector<ShadedVertex> points, corners;
    thread_local std::vector<u32> order;
    // Goes from the last piece to the first, so at equal depths the piece with the lower index
    // stays on top. A visit must not start another each_piece, which would overwrite the same
    // scratch vectors.
    for (std::size_t i = instance.pieces.size(); i-- > 0;) {
      const PieceState& piece = instance.pieces[i];
      if (!(piece.flags & sim::model_runtime::piece_visible)) continue;
      const Object& object = instance.model->objects[piece.object];
      project(piece, object, points);
      visit(PieceDrawing{object, piece, points, corners, order});
    }
  }

  const formats::gaf::RenderedFrame* texture_of(const PieceDrawing& piece, const Primitive& face, u32 index) const {
    if (!catalog) return nullptr;
    const auto found = catalog->find(folded(face.texture));
    if (found == catalog->end()) return nullptr;
    const auto* frame = select_material_frame(
        found->second, {material.cursor_for(piece.piece.object, index), material.hold_first_frame, material.logo});
    // fill_textured reads pixels by width and height without a test, so a frame whose data does
    // not match its size counts as missing.
    const bool sound =
        frame && frame->width && frame->height && frame->pixels.size() == std::size_t{frame->width} * frame->height;
    return sound ? frame : nullptr;
  }

  void draw_faces(Canvas& canvas, PieceDrawing piece) const {
    piece.each_face([&](const Primitive& face, u32 index) {
      // The flat mark goes before a texture. A face with neither is not drawn and not counted.
      if (face.flags & model::primitive_flat) {
        canvas.fill_flat(piece.corners, static_cast<u8>(face.colour));
        ++report.coloured;
      } else if (!face.texture.empty()) {
        // A texture needs four corners, so a textured triangle is left out and counted as missing,
        // except under construction.
        const auto* texture = piece.corners.size() == 4 ? texture_of(piece, face, index) : nullptr;
        if (texture) canvas.fill_textured(piece.corners, *texture);
        if (texture)
          ++report.textured;
        else if (!material.under_construction)
          ++report.missing_textures;
      }
    });
  }

  void draw_outline(Canvas& canvas, PieceDrawing piece) const {
    if (!material.draw_outline || !piece.has_selection()) return;
    const Primitive& selection = piece.object.primitives[static_cast<std::size_t>(piece.object.selection_primitive)];
    if (piece.take_corners(selection) && piece.corners.size() >= 2)
      canvas.stroke(piece.corners, material.outline_colour);
  }

  // Under construction a row and a column less.
  ClipBounds extent() const {
    // Starts inside out, so the first point sets all four sides. With no points it stays so, and
    // the answer is an empty box.
    ClipBounds box{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
    each_piece([&](const PieceDrawing& piece) {
      for (const ShadedVertex& point : piece.points)
        box = {std::min(box.left, point.x), std::min(box.top, point.y), std::max(box.right, point.x),
               std::max(box.bottom, point.y)};
    });
    // Right and bottom are exclusive. Points from 10 to 20 give 8 up to 23, or 8 up to 22 under
    // construction.
    const i32 after = material.under_construction ? 2 : 3;
    return box.right < box.left ? ClipBounds{}
                                : ClipBounds{box.left - 2, box.top - 2, box.right + after, box.bottom + after};
  }

  // Into a sprite first, which the build effect then runs over.
  void draw_construction(Canvas& canvas) const {
    thread_local std::vector<u8> indices;
    const ClipBounds &box = canvas.box, &clip = canvas.clip;
    indices.assign(canvas.depths.size(), construction_key);
    // The caller filled the depths with 1; from 0, even a point of depth 0 passes the test.
    std::fill(canvas.depths.begin(), canvas.depths.end(), u8{0});
    canvas.indices = &indices;
    each_piece([&](const PieceDrawing& piece) { draw_faces(canvas, piece); });
    const auto bands =
        model::build_stage_bands(material.build_progress, {material.shimmer_edge_colour, material.shimmer_colour});
    if (bands.active) {
      // The sprite borrows both buffers, so the effect works on them in place. Its size fits 16
      // bits because the caller refuses boxes over 512.
      Sprite sprite;
      sprite.width = static_cast<u16>(box.right - box.left);
      sprite.height = static_cast<u16>(box.bottom - box.top);
      sprite.key = construction_key;
      sprite.pixels = indices.data();
      sprite.plane = canvas.depths.data();
      model::remap_depth_bands(sprite, bands.threshold, bands.above, bands.below, bands.edge);
    }
    // Edges come after the effect, so their colour is not changed by it. The depths of the faces
    // still hide those behind.
    each_piece([&](PieceDrawing piece) {
      piece.each_face([&](const Primitive&, u32) { canvas.stroke(piece.corners, material.shimmer_edge_colour); });
    });
    // From here on put writes to the surface again. The outlines below depend on it, as the sprite
    // has been copied by then.
    canvas.indices = nullptr;
    for (i32 y = std::max(box.top, clip.top); y < std::min(box.bottom, clip.bottom); ++y)
      for (i32 x = std::max(box.left, clip.left); x < std::min(box.right, clip.right); ++x)
        if (const u8 index = indices[canvas.at(x, y)]; index != construction_key) canvas.show(x, y, index);
    each_piece([&](const PieceDrawing& piece) { draw_outline(canvas, piece); });
  }
};

ClipBounds clip_bounds(const Surface& surface, const std::optional<ClipArea>& clip) {
  const i32 width = static_cast<i32>(surface.width), height = static_cast<i32>(surface.height);
  if (!clip) return {0, 0, width, height};
  const i32 left = std::clamp(clip->left, 0, width), top = std::clamp(clip->top, 0, height);
  // Adds in 64 bits, so a large length cannot overflow. On a surface 640 wide, 600 + 100 ends at
  // 640, and -20 + 50 ends at 30. A negative length gives an empty range.
  const auto end = [](i32 start, i32 length, i32 least, i32 most) {
    return static_cast<i32>(std::clamp<i64>(i64{start} + length, least, most));
  };
  return {left, top, end(clip->left, clip->width, left, width), end(clip->top, clip->height, top, height)};
}

std::optional<RenderFailure> check(const Surface& surface, const Instance& instance, const UnitProjection& projection,
                                   bool under_construction) {
  const auto bad = [](RenderCode code, const char* message) { return RenderFailure{code, message}; };
  const auto far = [](i32 value) { return value < -farthest_screen || value > farthest_screen; };
  // Later code casts these sizes to i32, which the limit keeps from turning negative.
  if (surface.width > INT32_MAX || surface.height > INT32_MAX || far(projection.screen_left) ||
      far(projection.screen_top))
    return bad(RenderCode::over_limit, "unit destination dimensions or origin exceed safe bounds");
  if (surface.pixels.size() != u64{surface.width} * surface.height * 3)
    return bad(RenderCode::bad_map, "unit destination surface has inconsistent RGB data");
  for (const PieceState& piece : instance.pieces) {
    // Drawing passes over hidden pieces in the same way, so faults in them do not stop the rest.
    if (!(piece.flags & sim::model_runtime::piece_visible)) continue;
    if (!instance.model || piece.object >= instance.model->objects.size())
      return bad(RenderCode::bad_map, "model piece references a missing object");
    const Object& object = instance.model->objects[piece.object];
    // Faces index the posed vertices with the object's numbers, so both lists must be of the same
    // length.
    if (piece.vertices.size() != object.vertices.size())
      return bad(RenderCode::bad_map, "model transformed vertex count mismatch");
    if (under_construction) continue;  // such faces are left out
    if (object.selection_primitive < -1 || object.selection_primitive >= static_cast<i32>(object.primitives.size()))
      return bad(RenderCode::bad_map, "3DO selection primitive is out of range");
    for (const Primitive& face : object.primitives) {
      if (face.vertices.size() > most_corners)
        return bad(RenderCode::over_limit, "3DO polygon exceeds the projection buffer");
      if (std::any_of(face.vertices.begin(), face.vertices.end(), [&](u16 v) { return v >= piece.vertices.size(); }))
        return bad(RenderCode::bad_map, "3DO primitive vertex is out of range");
    }
  }
  return {};
}

}  // namespace

u16 UnitMaterialState::cursor_for(u64 object, u64 primitive) const {
  // The first match wins. A face without a cursor shows frame 0.
  const auto found = std::find_if(cursors.begin(), cursors.end(), [&](const FaceCursor& cursor) {
    return cursor.object == object && cursor.primitive == primitive;
  });
  return found == cursors.end() ? u16{0} : found->frame;
}

UnitProjection unit_projection_for_viewport(const BattlefieldViewport& view,
                                            const formats::objects3d::FixedVector3& origin) {
  // The clip is a pixel smaller each way: 640 becomes 639. A size of 0 must stay 0, as an unsigned
  // 0 - 1 would wrap round.
  const auto inner = [](u32 size) { return size ? static_cast<i32>(size - 1) : 0; };
  const ClipArea clip{view.screen_x, view.screen_y, inner(view.width), inner(view.height)};
  return {origin, view.map_x, view.map_y, view.screen_x, view.screen_y, clip, view.scale};
}

ColoredInstanceReport render_colored_instance(Surface& surface, const Instance& instance, const PaletteBytes& palette,
                                              const UnitProjection& unit, const TextureCatalog* catalog,
                                              const UnitMaterialState& material) {
  thread_local std::vector<u8> depths;
  ColoredInstanceReport report;
  report.failure = check(surface, instance, unit, material.under_construction);
  if (report.failure) return report;
  const ClipBounds clip = clip_bounds(surface, unit.clip);
  const InstanceProjection projection{unit};
  // Goes first, so that the model covers its own shadow. It also comes before the box is tested,
  // so a shadow can show while its model is outside the clip.
  if (material.cast_shadow && !material.under_construction)
    stamp_instance_shadow(surface, instance, projection, material.shadow_ground, clip);

  const InstanceDrawing drawing{instance, catalog, material, projection, report};
  ClipBounds box = drawing.extent();
  // The picture keeps to the clip; what is under construction is cut when it is copied.
  if (!material.under_construction)
    box = {std::max(box.left, clip.left), std::max(box.top, clip.top), std::min(box.right, clip.right),
           std::min(box.bottom, clip.bottom)};
  if (box.empty()) return report;
  // This box has not been cut to the clip, so its size is limited here. A larger model is left out
  // without a failure.
  if (material.under_construction &&
      (box.right - box.left > largest_construction || box.bottom - box.top > largest_construction))
    return report;
  // Starting at 1 keeps points of depth 0 out of the picture.
  depths.assign(static_cast<std::size_t>(box.right - box.left) * static_cast<std::size_t>(box.bottom - box.top), 1);
  Canvas canvas{surface, palette, material.shaded ? &shade_table(palette) : nullptr, clip, box, depths};
  if (material.under_construction) {
    drawing.draw_construction(canvas);
    return report;
  }
  // Each outline is drawn right after its own piece, so pieces visited later may cover it.
  drawing.each_piece([&](const PieceDrawing& piece) {
    drawing.draw_faces(canvas, piece);
    drawing.draw_outline(canvas, piece);
  });
  // Counted for finished models with a part inside the clip; the earlier returns leave it as it
  // was.
  for (const PieceState& piece : instance.pieces)
    report.hidden_pieces += !(piece.flags & sim::model_runtime::piece_visible);
  return report;
}

}  // namespace zq::present::world_renderer
