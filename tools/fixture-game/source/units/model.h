// Models: pieces built from boxes, tubes and slabs that a text describes; written for the game and drawn for pictures.
#pragma once

#include <array>
#include <filesystem>
#include <string>
#include <vector>

#include "paint/canvas.h"
#include "paint/palette.h"

namespace fixture {

// x to the right, y up, z ahead; one unit is one pixel of the battlefield.
struct Point {
  float x = 0, y = 0, z = 0;
};
inline Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
inline Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline Point operator*(Point a, float by) { return {a.x * by, a.y * by, a.z * by}; }
inline Point cross(Point a, Point b) { return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x}; }
inline float dot(Point a, Point b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline float length(Point a) { return std::sqrt(dot(a, a)); }
inline Point unit(Point a) {
  const float size = length(a);
  return size > 0 ? Point{a.x / size, a.y / size, a.z / size} : Point{0, 1, 0};
}

// What a shape is made of.
struct Finish {
  std::string name;  // as the model's text has it
  Colour colour;
  std::string texture;
};

// A shape as the text gives it, before it is cut into faces: walls between two rims of equal corner counts.
struct Solid {
  std::vector<Point> low, high;
  Finish wall, lid;
  bool round = false;

  Point least() const;  // corner of its box
  Point size() const;
};

struct Face {
  std::vector<std::uint16_t> corners;  // clockwise when seen from outside
  Colour colour;
  std::string texture;  // four corners only; empty: the colour
};

struct Piece {
  std::string name;
  int parent = -1;
  Point offset;
  std::vector<Point> points;
  std::vector<Face> faces;
  std::vector<Solid> solids;  // the same shape, for the meshes of the 3D view
};

struct Model {
  std::vector<Piece> pieces;               // the first one is the root
  float half_width = 16, half_depth = 16;  // of the ground that selects the unit
  float frame_height = 0;                  // half of the unit's, where nothing of it lies on the ground
  Point place(std::size_t piece) const;
  int find(std::string_view piece) const;  // -1: none
};

// The colours that a side gives to its materials.
struct Livery {
  Colour hull, trim, dark, light;
};

Model read_model(const std::filesystem::path& path, const Livery& livery);
Bytes model_file(const Model& model);

// As the battlefield shows it, heading north, `scale` pixels a unit.
Canvas battlefield_view(const Model& model, int player, int scale, float turn = 0);
// From ahead and above, lit, filling a square picture with a transparent ground.
Canvas portrait(const Model& model, int player, int side);

}  // namespace fixture
