/*
 * Moves a hundred sparks over a copy of the menu picture's indices. The canvas is both map and
 * record: a spark lives while it steps on bright indices, paints its own index where it stands and
 * puts the picture's index back when it leaves. A dead spark tries one random point per frame
 * until it hits a bright one.
 */
#include "ui/frontend-renderer/menu-sparks.h"

#include <algorithm>

#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::ui::frontend_renderer {
namespace {

using Spark = MenuSparks::Spark;

constexpr u32 width = 640, height = 480, pixels = width * height;
constexpr u32 birth_rows = 220;  // the lines are in the upper part of the picture
// Its low four bits are 10, which `bright` refuses, so a spark can't be born on or step onto a
// painted one.
constexpr u8 spark_index = 170;

// Unsigned overflow is part of the sequence. From the starting value 1 the first result is 2745024
// >> 16 = 41, so the first spark tries x 41.
u32 draw(MenuSparks& sparks) {
  sparks.random = sparks.random * 214013 + 2531011;
  return sparks.random >> 16;
}

// The picture's palette has sixteen shades of each colour; the brightest are the lines.
bool bright(const MenuSparks& sparks, u32 position) { return (sparks.canvas[position] & 15) > 12; }

i8 step_from(u16 coordinate) { return coordinate & 1 ? -3 : 3; }

void be_born(MenuSparks& sparks, Spark& spark) {
  spark.x = static_cast<u16>((draw(sparks) & 0x7FFF) % width);
  spark.y = static_cast<u16>((draw(sparks) & 0x7FFF) % birth_rows);
  spark.position = spark.x + width * spark.y;
  if (!bright(sparks, spark.position)) return;
  spark.alive = true;
  const u32 drawn = draw(sparks);
  // The cast keeps eight bits, so a draw whose low byte is 255 gives a life of 0, and the spark
  // dies on its next move.
  spark.life = static_cast<u8>(drawn + 1);
  spark.turn = static_cast<u8>((draw(sparks) & 31) + 1);
  spark.dx = drawn & 1 ? step_from(spark.x) : i8{0};
  spark.dy = drawn & 1 ? i8{0} : step_from(spark.y);
}

void turn(MenuSparks& sparks, Spark& spark) {
  if (spark.turn) {
    --spark.turn;
    return;
  }
  const bool was_vertical = spark.dy != 0;
  spark.dx = was_vertical ? step_from(spark.x) : i8{0};
  spark.dy = was_vertical ? i8{0} : static_cast<i8>(-step_from(spark.y));
  spark.turn = static_cast<u8>((draw(sparks) & 15) + 1);
}

void move(MenuSparks& sparks, Spark& spark, const Image& picture) {
  if (picture.indices.size() >= pixels) sparks.canvas[spark.position] = picture.indices[spark.position];
  spark.alive = false;
  spark.x = static_cast<u16>(spark.x + spark.dx);
  spark.y = static_cast<u16>(spark.y + spark.dy);
  // A step off the left or upper edge wraps around in 16 bits, 1 - 3 becoming 65534, so testing
  // the upper limits is enough.
  if (spark.x >= width || spark.y >= height || !spark.life) return;
  --spark.life;
  spark.position = spark.x + width * spark.y;
  if (!bright(sparks, spark.position)) return;
  spark.alive = true;
  sparks.canvas[spark.position] = spark_index;
  turn(sparks, spark);
}

}  // namespace

void reset_menu_sparks(MenuSparks& sparks, const Image& picture) {
  sparks = {};
  // A picture that is too small leaves zeros, which aren't bright, so no sparks are born.
  sparks.canvas.assign(pixels, 0);
  if (picture.indices.size() >= pixels) std::copy_n(picture.indices.begin(), pixels, sparks.canvas.begin());
}

void step_menu_sparks(MenuSparks& sparks, present::world_renderer::Surface& surface, const Image& picture) {
  if (sparks.canvas.size() != pixels) reset_menu_sparks(sparks, picture);
  for (Spark& spark : sparks.sparks) spark.alive ? move(sparks, spark, picture) : be_born(sparks, spark);
  if (surface.width < width || surface.height < height) return;
  constexpr u8 white[3] = {255, 255, 255};
  const u8* colour = picture.palette ? &(*picture.palette)[spark_index * std::size_t{4}] : white;
  for (const Spark& spark : sparks.sparks) {
    // Being born doesn't paint the canvas, so this test usually holds a newborn back until its
    // first move.
    if (spark.alive && sparks.canvas[spark.position] == spark_index) put_pixel(surface, spark.x, spark.y, colour);
  }
}

}  // namespace zq::ui::frontend_renderer
