// Objects3d: a model as a tree of named pieces with vertices and faces, as the 3DO file has them.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "base/geometry.h"

namespace zq::formats::objects3d {

inline constexpr u32 no_object = 0xFFFFFFFF;

using FixedVector3 = FixedVec3;

struct Primitive {
  u32 colour = 0;             // low byte: palette index
  i32 flags = 0;              // bit 0: the face is drawn in its colour
  std::vector<u16> vertices;  // into the object's vertices, in drawing order
  std::string texture;        // empty: none
};

struct Object {
  i32 selection_primitive = -1;  // -1: none
  FixedVector3 offset;           // from the parent
  std::string name;
  std::vector<FixedVector3> vertices;
  std::vector<Primitive> primitives;
  u32 parent = no_object, first_child = no_object, next_sibling = no_object;
};

struct Model {
  std::vector<Object> objects;  // root first, parents before children
};

struct UnitTypeBounds {
  FixedVector3 minimum, maximum, size;
};

base::bytes::Decoded<Model> load_3do(std::span<const u8> file);

// Least x, y, z, then greatest x, y, z. The box always contains the origin; all 0 with fewer than three vertices.
std::array<i32, 6> object_bounds(const Object& object);

// The highest vertex, counted from the ground the root stands on. Fails for a model without vertices.
base::bytes::Decoded<i32> maximum_height_fixed(const Model& model);

// `width` and `depth` are the footprint in plots. None for a model without a height.
std::optional<UnitTypeBounds> derive_unit_type_bounds(const Model& model, u16 width, u16 depth);

}  // namespace zq::formats::objects3d
