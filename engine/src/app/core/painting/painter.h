// Painter: smooth shapes in a picture with transparency, drawn by the processor.
#pragma once

#include <span>
#include <vector>

#include "base/numbers.h"

namespace zq::app::touch_paint {

// Alpha is straight: how opaque the colour is, whatever the channels say.
struct Rgba {
  u8 r = 0, g = 0, b = 0, a = 0;
  bool operator==(const Rgba&) const = default;
};
Rgba with_opacity(Rgba colour, f32 opacity);

// Whole pixels. All zero when empty.
struct Box {
  i32 x = 0, y = 0, width = 0, height = 0;
  bool empty() const { return width <= 0 || height <= 0; }
  bool operator==(const Box&) const = default;
};
Box intersect(const Box& a, const Box& b);
Box unite(const Box& a, const Box& b);  // the smallest that holds both

struct Area {
  f32 x = 0, y = 0, width = 0, height = 0;
};
struct Spot {
  f32 x = 0, y = 0;
};

struct Canvas {
  i32 width = 0, height = 0;
  std::vector<u8> pixels;  // red, green, blue, alpha
};
Canvas make_canvas(i32 width, i32 height);  // transparent
Rgba pixel_at(const Canvas& canvas, i32 x, i32 y);
void blend_pixel(u8* pixel, Rgba colour, u32 coverage);  // coverage: 0 to 255

// Directions are in radians: 0 is up, and they grow clockwise. A half-angle of pi or more means all around.
class Painter {
 public:
  explicit Painter(Canvas& canvas);  // which must outlive it

  const Box& clip() const { return clip_; }
  const Box& painted() const { return painted_; }  // holds every pixel that was drawn on
  void reset_clip();
  void set_clip(const Box& box);

  void clear_box(const Box& box);
  void fill_rect(const Box& box, Rgba colour);
  void outline_rect(const Box& box, i32 thickness, Rgba colour);

  void fill_rounded_rect(const Area& area, f32 radius, Rgba colour);
  void outline_rounded_rect(const Area& area, f32 radius, f32 width, Rgba colour);  // inside the edge
  void fill_circle(Spot centre, f32 radius, Rgba colour);
  void outline_circle(Spot centre, f32 radius, f32 width, Rgba colour);  // along the radius
  void fill_sector(Spot centre, f32 inner, f32 outer, f32 direction, f32 half_angle, Rgba colour);
  void outline_sector(Spot centre, f32 inner, f32 outer, f32 direction, f32 half_angle, f32 width, Rgba colour);
  void stroke_line(Spot from, Spot to, f32 width, Rgba colour);  // with round ends
  void stroke_arc(Spot centre, f32 radius, f32 direction, f32 half_angle, f32 width, Rgba colour);
  void fill_polygon(std::span<const Spot> points, Rgba colour);

  void draw_coverage(std::span<const u8> mask, i32 width, i32 height, i32 left, i32 top, Rgba colour);
  void draw_picture(std::span<const u32> picture, i32 width, i32 height, i32 left, i32 top);  // red in the lowest byte
  // Part of an RGB picture, in pixels that are not mixed.
  void draw_rgb(std::span<const u8> picture, i32 width, i32 height, const Box& source, const Area& target, f32 opacity);

 private:
  template <class Distance>
  void paint_shape(const Area& extent, Rgba colour, const Distance& distance);
  u8* pixel(i32 x, i32 y);

  Canvas& canvas_;
  Box clip_, painted_;
};

}  // namespace zq::app::touch_paint
