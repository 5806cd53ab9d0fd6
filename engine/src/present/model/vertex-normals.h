// Vertex normals: which way the surface of a model looks at each corner, and how light that makes it.
#pragma once

#include "base/geometry.h"
#include "present/model/model-library.h"

namespace zq::present::model {

// Of a face by its first three corners; up for one that has no three.
base::geometry::Vec3f face_normal(const std::vector<u16>& corners,
                                  std::span<const formats::objects3d::FixedVector3> vertices);

// The mean of the faces around each of the object's vertices, in the space of `vertices`. Zero where no face is.
void vertex_normals(const formats::objects3d::Object& object, const PreparedObject& prepared,
                    std::span<const formats::objects3d::FixedVector3> vertices,
                    std::vector<base::geometry::Vec3f>& normals);

// A row of the shade table, 0 to 31. Below 0 it begins anew from 31: faces turned away from the light are the lightest.
i32 shade_row(const base::geometry::Vec3f& normal, const std::array<f32, 3>& light, f32 scale);

}  // namespace zq::present::model
