/*
 * Measures a model, allocates a sprite of that size and draws the chosen pieces into it, plain or
 * shaded. Pixels and depth share one storage block, and every image is drawn with depth, even if
 * the plane is dropped afterwards. Drawing goes through an ImagePass, which may use a canvas of
 * twice the size and reduces it into the sprite at the end. draw_piece_flat stands apart: it puts
 * a single piece straight onto a surface.
 */
#include "present/model/model-images.h"

#include "present/display-context.h"
#include "present/model/textures/textured-quads.h"
#include "present/model/vertex-normals.h"
#include "present/sprites/sprite-drawing.h"

namespace zq::present::model {
namespace {

// The shade given to corners of pieces that aren't shaded.
constexpr i32 plain_shade = 15;

// Cached and moving pieces exclude each other, but a unit under construction shows all its pieces
// whatever the choice.
bool shows(const PieceState& piece, const Unit& unit, PieceChoice pieces) {
  const bool cached = piece.flags & sim::model_runtime::piece_cached;
  return pieces == PieceChoice::all || cached == (pieces == PieceChoice::cached) || under_construction(unit);
}

// A picture twice as large that is reduced into the real one at the end, for smoother edges.
struct ImagePass {
  // Just a reference, so the sprite must outlive the pass.
  const Sprite& target;
  // Starts as a copy that points to the target's own pixels. Without doubling, whatever is drawn
  // on it lands in the target at once.
  Sprite canvas;
  ModelProjection projection;
  bool doubled = false;

  ImagePass(const ModelRenderer& renderer, const Sprite& sprite, const ModelRef& ref, PieceChoice pieces)
      : target(sprite), canvas(sprite) {
    const DisplayContext* context = display_context();
    const std::size_t size = std::size_t{sprite.width} * sprite.height * 4;
    // Doubling needs four times the pixels, hence the limit on `size`, and both doubled sides must
    // still fit 16 bits. Moving pieces are left out of it, and without an alpha table there is
    // nothing to blend with.
    doubled = renderer.scale == 1 && (renderer.display_flags & display_antialiased) && pieces != PieceChoice::moving &&
              is_model_unit(*ref.unit) && context && context->alpha_table && size <= max_sprite_pixels &&
              sprite.width <= UINT16_MAX / 2 && sprite.height <= UINT16_MAX / 2;
    if (doubled) begin_double(size);
    // Has to follow begin_double, which doubles the origin that is read here.
    projection = {renderer.scale, canvas.origin_x, canvas.origin_y, depth_base(ref), {}, doubled};
  }

  // Call it after the last face: when doubled, nothing has reached the target before.
  void finish() const {
    if (!doubled) return;
    blend_downsample_sprite(display_context(), canvas, target);
    copy_sparse_depth(canvas, target);
  }

 private:
  void begin_double(std::size_t size) {
    // Shared by all passes of the thread, so two doubled passes must not overlap. A target of 100
    // by 60 gets a canvas of 200 by 120: 24,000 bytes of pixels, then as many of depth.
    thread_local std::vector<u8> storage;
    if (storage.size() < 2 * size) storage.resize(2 * size);
    canvas.width = static_cast<u16>(2 * target.width);
    canvas.height = static_cast<u16>(2 * target.height);
    canvas.origin_x = static_cast<i16>(2 * target.origin_x);
    canvas.origin_y = static_cast<i16>(2 * target.origin_y);
    canvas.pixels = storage.data();
    canvas.plane = storage.data() + size;
    // The storage still holds the previous picture.
    clear_sprite(canvas, model_key);
  }
};

// Passes a null texture for flat faces. A textured face without a texture is skipped, so null
// can't mean anything else to `draw`.
template <class Vertex, class Draw>
void draw_faces(const ModelRef& ref, const PieceState& piece, const std::vector<Vertex>& points, bool frozen, u8 team,
                Draw&& draw) {
  const auto& object = ref.prepared->model->objects[piece.object];
  each_face(object, ref.prepared->objects[piece.object], points,
            [&](const PreparedPrimitive& face, std::span<const Vertex> corners) {
              if (face.flags & primitive_flat)
                draw(face, corners, nullptr);
              else if (corners.size() == textured_corners)
                if (const Sprite* texture = primitive_texture(face, frozen, team)) draw(face, corners, texture);
            });
}

}  // namespace

// Measured with the model's origin at 0, 0, so the frame's origin tells where it lies in the
// picture. At level 1, points from -10 to 20 across give a width of 34 and an origin of 12.
SpriteFrame measure_model_bounds(const Instance& instance, const FixedVector3* offset, u32 level) {
  const ModelProjection project{level, 0, 0, 0, offset ? *offset : FixedVector3{}, false};
  return frame_of_pieces(instance, level, project);
}

// Adds to the box it is given, so several models can share one. The margin goes around each point
// instead of the finished box: at level 1, a point at 20, 5 adds 18, 3 and 22, 7.
void expand_model_bounds(ModelBounds& bounds, const Instance& instance, i32 dx, i32 dy, i32 dz, u32 level) {
  const ModelProjection project{level, 0, 0, 0, {dx, dy, dz}, false};
  const i32 margin = 2 * static_cast<i32>(level);
  for (const PieceState& piece : instance.pieces) {
    if (!(piece.flags & sim::model_runtime::piece_visible)) continue;
    for (const FixedVector3& vertex : piece.vertices) {
      const DepthVertex point = project(vertex);
      bounds.add(point.x - margin, point.y - margin);
      bounds.add(point.x + margin, point.y + margin);
    }
  }
}

// Not called by the engine.
void allocate_image(SpriteBuffer& image, i32 width, i32 height) {
  // The storage keeps its second half; just the pointer to it is dropped.
  allocate_depth_image(image, width, height);
  image.sprite.plane = nullptr;
}

// A size that is refused frees the image, and a size of zero leaves the pixels null. The bytes
// aren't cleared here, so callers have to do it before drawing.
void allocate_depth_image(SpriteBuffer& image, i32 width, i32 height) {
  if (width < 0 || height < 0 || width > UINT16_MAX || height > UINT16_MAX || i64{width} * height > max_sprite_pixels)
    return free_image(image);
  const std::size_t size = static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
  // This may move the storage, so pointers taken from the old sprite no longer hold and are set
  // anew below.
  image.storage.resize(2 * size);
  image.sprite = {};
  image.sprite.width = static_cast<u16>(width);
  image.sprite.height = static_cast<u16>(height);
  image.sprite.key = model_key;
  image.sprite.pixels = size ? image.storage.data() : nullptr;
  image.sprite.plane = size ? image.storage.data() + size : nullptr;
}

// Takes one depth out of each block of four, as a mean could be a depth at which nothing lies:
// pixel 3, 2 comes from 6, 4. `from` must be at least twice as large each way.
void copy_sparse_depth(const Sprite& from, const Sprite& to) {
  if (!from.plane || !to.plane) return;
  for (i32 y = 0; y < to.height; ++y) {
    const u8* s = from.plane + std::ptrdiff_t{2 * y} * from.width;
    u8* t = to.plane + std::ptrdiff_t{y} * to.width;
    for (i32 x = 0; x < to.width; ++x) t[x] = s[2 * x];
  }
}

// The image is replaced even on failure: a model that is empty or too large leaves it without
// pixels.
bool build_image_into(ModelRenderer& renderer, const ModelRef& ref, SpriteBuffer& image, bool with_depth,
                      PieceChoice pieces) {
  const std::optional<ModelFrames>& known = ref.state->frames;
  // The kept frames are used at scale 1 alone; at other scales the model is measured again.
  const SpriteFrame frame =
      known && renderer.scale == 1 ? known->body : measure_model_bounds(*ref.instance, nullptr, renderer.scale);
  const Unit& unit = *ref.unit;
  allocate_depth_image(image, frame.width, frame.height);
  if (!image.sprite.pixels) return false;
  // The allocation resets the whole sprite, so the origin can't be set any earlier.
  image.sprite.origin_x = frame.origin_x;
  image.sprite.origin_y = frame.origin_y;
  clear_sprite(image.sprite, model_key);
  if (is_model_unit(unit) && (renderer.display_flags & display_shaded))
    build_shaded_model_image(renderer, image.sprite, ref, pieces);
  else
    build_model_image(renderer, image.sprite, ref, pieces);
  // Without depth the first pieces would cover the others, so every image is built with it, and few keep it.
  if (!with_depth && !(unit.state_flags2 & keeps_depth_plane) && !under_construction(unit))
    image.sprite.plane = nullptr;
  return true;
}

bool prepare_model_image(ModelRenderer& renderer, const ModelRef& ref, bool with_depth, PieceChoice pieces) {
  if (!build_image_into(renderer, ref, ref.state->image, with_depth, pieces)) return false;
  // Kept so that prepare_linked_draw can tell, once the work is done, that the picture dates from
  // before. After a failure neither this nor the generation changes.
  ref.state->built_unfinished = under_construction(*ref.unit);
  ++ref.state->image_generation;
  return true;
}

void build_model_image(ModelRenderer& renderer, const Sprite& sprite, const ModelRef& ref, PieceChoice pieces) {
  thread_local std::vector<DepthVertex> points;
  const ImagePass pass{renderer, sprite, ref, pieces};
  const u8 team = team_colour(renderer, *ref.unit);
  each_visible_piece(ref, [&](const PieceState& piece) {
    if (!shows(piece, *ref.unit, pieces)) return;
    points.clear();
    for (const FixedVector3& vertex : piece.vertices) points.push_back(pass.projection(vertex));
    // Textures stand still in pictures that are kept, while moving pieces run through their
    // frames.
    draw_faces(ref, piece, points, pieces != PieceChoice::moving, team,
               [&](const PreparedPrimitive& face, std::span<const DepthVertex> corners, const Sprite* texture) {
                 if (texture)
                   texture_depth_quad(pass.canvas, texture, corners.data());
                 else
                   fill_depth_polygon(pass.canvas, corners.data(), static_cast<i32>(corners.size()), face.colour);
               });
  });
  pass.finish();
}

void build_shaded_model_image(ModelRenderer& renderer, const Sprite& sprite, const ModelRef& ref, PieceChoice pieces) {
  thread_local std::vector<ShadedVertex> points;
  thread_local std::vector<base::geometry::Vec3f> normals;
  const ImagePass pass{renderer, sprite, ref, pieces};
  const u8 team = team_colour(renderer, *ref.unit);
  each_visible_piece(ref, [&](const PieceState& piece) {
    if (!shows(piece, *ref.unit, pieces)) return;
    const bool shaded = piece.flags & sim::model_runtime::piece_shaded;
    // The list still holds the normals of an earlier piece if this one isn't shaded, so it is read
    // under the same condition below.
    if (shaded)
      vertex_normals(ref.prepared->model->objects[piece.object], ref.prepared->objects[piece.object], piece.vertices,
                     normals);
    points.clear();
    for (std::size_t i = 0; i < piece.vertices.size(); ++i) {
      const DepthVertex point = pass.projection(piece.vertices[i]);
      const i32 shade = shaded ? shade_row(normals[i], renderer.light, renderer.shade_scale) : plain_shade;
      points.push_back({point.x, point.y, point.depth, shade});
    }
    draw_faces(ref, piece, points, pieces != PieceChoice::moving, team,
               [&](const PreparedPrimitive& face, std::span<const ShadedVertex> corners, const Sprite* texture) {
                 if (texture)
                   texture_shaded_depth_quad(pass.canvas, texture, corners.data());
                 else
                   fill_shaded_polygon(pass.canvas, corners.data(), static_cast<i32>(corners.size()), face.colour);
               });
  });
  pass.finish();
}

// Without a depth plane, what is drawn later covers what was drawn before, so the order of the
// calls counts. The camera is given in the fixed-point units of the unit's position, unlike the
// whole pixels of the renderer's camera.
void draw_piece_flat(const ModelRenderer& renderer, const Surface* surface, const Unit& unit, i32 camera_x,
                     i32 camera_y, const formats::objects3d::Object& object, const PreparedObject& prepared,
                     const PieceState& piece, bool frozen) {
  thread_local std::vector<PolygonVertex> points;
  const ModelProjection project{
      renderer.scale, renderer.origin_x, renderer.origin_y, 0, {unit.x - camera_x, unit.y, unit.z - camera_y}, false};
  points.clear();
  for (const FixedVector3& vertex : piece.vertices) {
    const DepthVertex point = project(vertex);
    points.push_back({point.x, point.y});
  }
  each_face(object, prepared, points, [&](const PreparedPrimitive& face, std::span<const PolygonVertex> corners) {
    if (face.flags & primitive_flat)
      fill_polygon(surface, corners.data(), static_cast<i32>(corners.size()), face.colour);
    else if (corners.size() == textured_corners)
      if (const Sprite* texture = primitive_texture(face, frozen, team_colour(renderer, unit)))
        texture_quad(surface, texture, corners.data());
  });
}

}  // namespace zq::present::model
