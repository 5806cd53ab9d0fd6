// A unit's prepared meshes, and the identity of the 3DO model that they stand for.
#pragma once

#include <span>
#include <string>

#include "render/scene/scene.h"

namespace kry::render {

struct UnitPieceIdentity {
  std::uint32_t index = 0;
  std::string name{};
  std::uint32_t parent = UINT32_MAX;  // all bits set: none
  std::uint32_t vertex_count = 0, primitive_count = 0;
};

struct UnitModelIdentity {
  std::string unit_key{};
  std::string source_signature{};  // SHA-256 of the 3DO file, in hexadecimal
  std::vector<UnitPieceIdentity> pieces{};
};

struct UnitVisualMesh {
  std::shared_ptr<const Mesh> mesh{};
  Vec3 min{}, max{};
  bool omitted = false;  // never level 0, and no level follows an omitted one
};

struct UnitVisualSurface {
  std::string name{};
  std::string material_key{};
  std::shared_ptr<const Material> material{};
  bool tinted = false;     // takes the team's colour
  Mat4 rest = identity();  // within its piece
  std::array<UnitVisualMesh, 3> meshes{};
};

struct UnitVisualPiece {
  std::uint32_t identity = 0;  // index of the 3DO object
  std::string name{};
  std::int32_t parent = -1;
  std::uint32_t vertex_count = 0, primitive_count = 0;  // of the 3DO object
  std::vector<UnitVisualSurface> surfaces{};
};

struct UnitVisualModel {
  std::string key{};
  std::string source_signature{};
  std::array<float, 3> lod_distances{};
  std::vector<UnitVisualPiece> pieces{};  // in the order of their identities
};

// All zero when not valid.
struct UnitVisualBounds {
  Vec3 min{}, max{}, center{};
  float radius = 0;
  bool valid = false;
};

// Gathers points. One that is not finite spoils the bounds.
class BoundsGatherer {
 public:
  void include(Vec3 point);
  UnitVisualBounds bounds() const;

 private:
  std::optional<Box> box_;
  bool spoilt_ = false;
};

// Finite, without perspective, not flat, and scaled by no less than 0.0001 and no more than 100.
bool affine(const Mat4& matrix);

// Both spans go by piece identity; an empty `visible` shows every piece.
UnitVisualBounds posed_visual_bounds(const UnitVisualModel& model, std::span<const Mat4> piece_matrices,
                                     std::uint64_t lod, std::span<const std::uint8_t> visible = {});

}  // namespace kry::render
