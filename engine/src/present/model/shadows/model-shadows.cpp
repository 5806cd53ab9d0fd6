/*
 * Makes shadows of units and blends them onto a surface. One kind projects the model's cached
 * pieces onto the ground, cuts the unit's own picture out and is kept run-length coded in the
 * unit's state. The other takes its shape from a finished image and darkens what lies beneath,
 * sparing on request the pixels that the unit will cover. Building the first kind and copying a
 * silhouette both work in the renderer's composite, so whatever it held before is lost.
 */
#include "present/model/shadows/model-shadows.h"

#include <bit>
#include <cstring>

#include "present/display-context.h"
#include "present/sprites/row-codec.h"
#include "present/sprites/sprite-drawing.h"

namespace zq::present::model {
namespace {

constexpr i32 shadow_depth = 25;
// Must differ from `model_key`, with which the composite is cleared, or the shape could not be
// told from its ground.
constexpr u8 shadow_colour = 0;

// A quarter of the height to the right and down from where the point stands.
DepthVertex shadow_point(const FixedVector3& vertex, i64 level, i32 x, i32 y) {
  // The shift by 18 drops the 16 fraction bits and divides by four at once: a height of 40 units
  // gives 10 pixels at level 1 and 20 at level 2. `level` is 64 bits wide so that the products
  // don't overflow.
  const i32 fall = static_cast<i32>(level * vertex.y >> 18);
  return {x + static_cast<i32>(level * vertex.x >> 16) + fall,
          y + static_cast<i32>(level * -i64{vertex.z} >> 16) - fall, (vertex.y >> 16) + shadow_depth};
}

SpriteFrame shadow_frame(const Instance& instance, u32 level) {
  return frame_of_pieces(instance, level,
                         [level](const FixedVector3& vertex) { return shadow_point(vertex, level, 0, 0); });
}

void draw_silhouette(const Sprite& sprite, const ModelRef& ref, u32 level) {
  thread_local std::vector<DepthVertex> points;
  each_visible_piece(ref, [&](const PieceState& piece) {
    // Pieces without this flag cast no shadow here.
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

// --- Silhouettes, eight pixels at once ---

constexpr u64 ones = 0x0101010101010101, highest_bits = 0x80 * ones;

// The highest bit of each byte that is not the key.
u64 drawn_bits(const u8* pixels, u8 key) {
  u64 word = 0;
  std::memcpy(&word, pixels, sizeof word);
  // Bytes equal to the key become zero. Adding 0x7f to the low seven bits then raises the highest
  // bit of the others, and can't carry into the next byte. With key 1, pixel 0 becomes 1 and then
  // 0x80, so it is drawn; pixel 1 becomes 0 and then 0x7f, so it is not.
  word ^= key * ones;
  return (((word & ~highest_bits) + ~highest_bits) | word) & highest_bits;
}

// Shades what the image covers here but not where it is (right, down) away from here: there the unit will stand.
void shade_beside(const Surface& surface, const Sprite& image, const Rect32& from, const Rect32& to, i32 right,
                  i32 down, const u8* table) {
  constexpr i32 at_once = 8;
  for (i32 row = from.top; row <= from.bottom; ++row) {
    const u8* mask = image.pixels + std::ptrdiff_t{row} * image.width;
    // Shifted so that the image's own column x also indexes the target: if three columns were
    // trimmed on the left and `to.left` is 0, out[3] is the surface's first pixel.
    u8* out = surface.pixels + std::ptrdiff_t{to.top + row - from.top} * surface.pitch + to.left - from.left;
    const bool beside = row + down < 0 || row + down >= image.height;
    const u8* unit = beside ? nullptr : image.pixels + std::ptrdiff_t{row + down} * image.width;
    const auto covered = [&](i32 x) {
      return unit && x + right >= 0 && x + right < image.width && unit[x + right] != image.key;
    };
    i32 x = from.left;
    for (; x + at_once <= from.right + 1; x += at_once) {
      u64 drawn = drawn_bits(mask + x, image.key);
      if (drawn == 0) continue;
      // Eight pixels of the unit can be masked at once only if all of them lie inside the image. A
      // group across its edge is tested pixel by pixel below.
      const bool within = unit && x + right >= 0 && x + right + at_once <= image.width;
      if (within) drawn &= ~drawn_bits(unit + x + right, image.key);
      for (; drawn != 0; drawn &= drawn - 1) {
        // Each round takes the lowest bit left and the loop then clears it: bit 23 gives 23 / 8 =
        // 2, the third pixel. This counts on the first pixel being the lowest byte of the word.
        const i32 at = x + std::countr_zero(drawn) / 8;
        if (within || !covered(at)) out[at] = table[out[at]];
      }
    }
    // The right edge is inclusive, so columns 0 to 9 leave 8 and 9 for this loop.
    for (; x <= from.right; ++x)
      if (mask[x] != image.key && !covered(x)) out[x] = table[out[x]];
  }
}

}  // namespace

SpriteFrame measure_shadow_bounds(const Instance& instance) { return shadow_frame(instance, 1); }

// Not called by the engine.
void draw_shadow_silhouette(const Sprite& sprite, const ModelRef& ref) { draw_silhouette(sprite, ref, 1); }

bool build_shadow_image(ModelRenderer& renderer, const ModelRef& ref, const Sprite& unit_image) {
  const SpriteFrame frame = shadow_frame(*ref.instance, renderer.scale);
  // A width of zero means that nothing casts a shadow.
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
  // The first pass only measures, the second writes the rows.
  rows.resize(encode_rle_sprite(encoder, nullptr, composite));
  // The unit's state hasn't been touched yet, so after a failure its earlier shadow is still
  // there.
  if (rows.size() > max_sprite_pixels) return false;
  encode_rle_sprite(encoder, rows.data(), composite);
  SpriteBuffer& shadow = ref.state->shadow;
  shadow.storage.assign(rows.begin(), rows.end());
  // This copy still points into the composite, which the next unit overwrites, hence the new pixel
  // pointer below.
  shadow.sprite = composite;
  shadow.sprite.plane = nullptr;
  shadow.sprite.compressed = 1;
  shadow.sprite.pixels = shadow.storage.data();
  return true;
}

bool copy_silhouette(ModelRenderer& renderer, const Sprite& image) {
  if (!image.pixels || !size_composite(renderer, image.width, image.height)) return false;
  Sprite& composite = renderer.composite;
  // A fixed composite may have been cut down, and copying the whole image would then run past its
  // planes.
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

void draw_silhouette_blended(const ModelRenderer& renderer, const Surface& surface, const Sprite& image, i32 x, i32 y,
                             const ScreenPoint* cover) {
  const DisplayContext* context = display_context();
  const u8* table = renderer.shadow_table;
  // The renderer's own table goes first, then the display's; with neither, nothing is drawn.
  if (!table && context && (context->flags & alpha_table_present)) table = context->alpha_table;
  if (!table || !image.pixels) return;
  const i32 left = x - image.origin_x, top = y - image.origin_y;
  Rect32 from{0, 0, image.width - 1, image.height - 1}, to{left, top, left + image.width - 1, top + image.height - 1};
  trim_to_surface(from, to, surface);
  if (empty(from) || empty(to)) return;
  // The table has a row of 256 bytes for each colour laid on top, and the chosen row maps a ground
  // pixel to its shaded one.
  table += shadow_colour * 256;
  // With the shadow at x = 110 and the unit at 100, `right` is 10: column 5 of the shadow falls
  // where column 15 of the unit will be.
  if (cover) return shade_beside(surface, image, from, to, x - cover->x, y - cover->y, table);
  Surface mask;
  surface_from_sprite(mask, image);
  remap_under_mask(surface, mask, from, to, image.key, table);
}

void draw_shadow_sprite(const ModelRenderer& renderer, const Surface* surface, const Sprite& sprite, i32 x, i32 y) {
  if (renderer.shadow_table)
    draw_sprite_blended_through(surface, &sprite, x, y, renderer.shadow_table);
  else
    draw_sprite_blended(surface, &sprite, x, y);
}

}  // namespace zq::present::model
