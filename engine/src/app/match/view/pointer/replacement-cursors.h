// Replacement cursors: a whole set of pointers that the program draws itself, for screens of higher resolution.
#pragma once

#include <array>
#include <span>

#include "formats/pictures/gaf.h"

namespace zq::app::replacement_cursors {

struct Point {
  i32 x = 0, y = 0;
};

// One picture of 32 x 32 pixels. Lines get a dark outline, so that they show on any ground.
class Canvas {
 public:
  static constexpr i32 size = 32;

  explicit Canvas(const std::array<u8, 1024>& palette);  // looks for the nearest colours

  void put(i32 x, i32 y, u8 colour);
  void path(std::span<const Point> points, u8 colour);
  void path(std::initializer_list<Point> points, u8 colour) { path(std::span{points.begin(), points.size()}, colour); }
  void ring(i32 radius, u8 colour);  // around the middle
  void pointer();

  formats::gaf::Frame frame;
  u8 outline, white, cyan, amber, red;
};

// A sequence for each name that isn't empty; its place in `names` is the number of the pointer.
formats::gaf::Archive make(const std::array<u8, 1024>& palette, std::span<const char* const> names);

}  // namespace zq::app::replacement_cursors
