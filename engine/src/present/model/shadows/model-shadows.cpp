#include "present/model/shadows/model-shadows.h"

#include <algorithm>
#include <cstring>

#include "present/display-context.h"
#include "present/sprites/row-codec.h"
#include "present/sprites/sprite-drawing.h"

namespace zq::present::model {
namespace {

constexpr i32 shadow_depth = 25;
constexpr u8 shadow_colour = 0;

// A quarter of the height to the right and down from where the point stands.
DepthVertex shadow_point(const FixedVector3& vertex, i64 level, i32 x, i32 y) {
  const i32 fall = static_cast<i32>(level * vertex.y >> 18);
  return {x + static_cast<i32>(level * vertex.x >> 16) + fall,
          y + static_cast<i32>(level * -i64{vertex.z} >> 16) - fall, (vertex.y >> 16) + shadow_depth};
}

SpriteFrame shadow_frame(const Instance& instance, u32 level) {
  ModelBounds bounds;
  for (const PieceState& piece : instance.pieces) {
    if (!(piece.flags & sim::model_runtime::piece_visible)) continue;
    for (const FixedVector3& vertex : piece.vertices) {
      const DepthVertex point = shadow_point(vertex, level, 0, 0);
      bounds.add(point.x, point.y);
    }
  }
  const i32 margin = 2 * static_cast<i32>(level);
  const i32 width = bounds.x_max - bounds.x_min + 2 * margin, height = bounds.y_max - bounds.y_min + 2 * margin;
  if (width > INT16_MAX || height > INT16_MAX) return {};
  return {static_cast<u16>(width), static_cast<u16>(height), static_cast<i16>(margin - bounds.x_min),
          static_cast<i16>(margin - bounds.y_min)};
}

void draw_silhouette(const Sprite& sprite, const ModelRef& ref, u32 level) {
  thread_local std::vector<DepthVertex> points;
  each_visible_piece(ref, [&](const PieceState& piece) {
    if (!(piece.flags & sim::model_runtime::piece_cached)) return;
    points.clear();
    for (const FixedVector3& vertex : piece.vertices)
      points.push_back(shadow_point(vertex, level, sprite.origin_x, sprite.origin_y));
    each_face(ref.prepared->model->objects[piece.object], ref.prepared->objects[piece.object], points,
              [&](const PreparedPrimitive&, std::span<const DepthVertex> corners) {
                fill_depth_polygon(sprite, corners.data(), static_cast<i32>(corners.size()), shadow_colour);
              });
  });
}

}  // namespace

SpriteFrame measure_shadow_bounds(const Instance& instance) { return shadow_frame(instance, 1); }

// Not called by the engine.
void draw_shadow_silhouette(const Sprite& sprite, const ModelRef& ref) { draw_silhouette(sprite, ref, 1); }

bool build_shadow_image(ModelRenderer& renderer, const ModelRef& ref, const Sprite& unit_image) {
  const SpriteFrame frame = shadow_frame(*ref.instance, renderer.scale);
  if (!frame.width || !size_composite(renderer, frame.width, frame.height)) return false;
  Sprite& composite = renderer.composite;
  composite.origin_x = frame.origin_x;
  composite.origin_y = frame.origin_y;
  composite.key = model_key;
  clear_composite(renderer);
  draw_silhouette(composite, ref, renderer.scale);
  // The unit stands to the left of its shadow, and isn't darkened by it.
  if (unit_image.pixels) {
    const i32 scale = static_cast<i32>(renderer.scale);
    stamp_sprite_mask(unit_image, composite, shadow_shift * scale, 0);
  }

  thread_local std::vector<u8> rows;
  RleEncoder encoder;
  rows.resize(encode_rle_sprite(encoder, nullptr, composite));
  if (rows.size() > max_sprite_pixels) return false;
  encode_rle_sprite(encoder, rows.data(), composite);
  SpriteBuffer& shadow = ref.state->shadow;
  shadow.storage.assign(rows.begin(), rows.end());
  shadow.sprite = composite;
  shadow.sprite.plane = nullptr;
  shadow.sprite.compressed = 1;
  shadow.sprite.pixels = shadow.storage.data();
  return true;
}

bool copy_silhouette(ModelRenderer& renderer, const Sprite& image) {
  if (!image.pixels || !size_composite(renderer, image.width, image.height)) return false;
  Sprite& composite = renderer.composite;
  if (composite.width != image.width || composite.height != image.height) return false;
  const std::size_t size = std::size_t{image.width} * image.height;
  composite.origin_x = image.origin_x;
  composite.origin_y = image.origin_y;
  composite.key = image.key;
  std::memcpy(composite.pixels, image.pixels, size);
  if (image.plane) std::memcpy(composite.plane, image.plane, size);
  clear_unkeyed_pixels(composite);
  return true;
}

void draw_silhouette_blended(const ModelRenderer& renderer, const Surface& surface, const Sprite& image, i32 x, i32 y) {
  const DisplayContext* context = display_context();
  const u8* table = renderer.shadow_table;
  if (!table && context && (context->flags & alpha_table_present)) table = context->alpha_table;
  if (!table || !image.pixels) return;
  const i32 left = x - image.origin_x, top = y - image.origin_y;
  Rect32 from{0, 0, image.width - 1, image.height - 1}, to{left, top, left + image.width - 1, top + image.height - 1};
  trim_to_surface(from, to, surface);
  if (empty(from) || empty(to)) return;
  Surface mask;
  surface_from_sprite(mask, image);
  remap_under_mask(surface, mask, from, to, image.key, table + shadow_colour * 256);
}

void draw_shadow_sprite(const ModelRenderer& renderer, const Surface* surface, const Sprite& sprite, i32 x, i32 y) {
  if (renderer.shadow_table)
    draw_sprite_blended_through(surface, &sprite, x, y, renderer.shadow_table);
  else
    draw_sprite_blended(surface, &sprite, x, y);
}

}  // namespace zq::present::model
