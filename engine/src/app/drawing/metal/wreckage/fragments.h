// Fragments in the scene: the shards of a unit that bursts, as chunks of its replacement or as slabs.
#pragma once

#include "app/drawing/metal/wreckage/fragment-cells.h"
#include "app/drawing/scene/world-draw-list.h"
#include "base/sha256.h"

namespace zq::sim::unit_spawn {
struct LoadedType;
}

namespace zq::app {

// What is kept of one fragment while it is seen.
struct FragmentMesh {
  struct Source {
    const formats::objects3d::Model* model = nullptr;
    i32 object = -1;
    u32 primitive = 0;
    bool operator==(const Source&) const = default;
  };
  struct SlabKey {
    std::array<FixedVec3, 8> corners{};
    i32 colour = 0, flags = 0;
    u8 team = 0;
    bool operator==(const SlabKey&) const = default;
  };

  Source source;
  SharedMaterial material;
  bool finished = false, owner_finish = false, fallback_finish = false;
  u64* receipt = nullptr;  // counts the draws of one that has no exact finish

  std::optional<SlabKey> slab_key;
  SharedMesh mesh;
  std::shared_ptr<const FragmentCell> cell;
  std::optional<kry::render::Mat4> cell_frame;  // from the cell's corners to the fragment's
  u64 last_frame = 0;
};

// Equal meshes, by their digest.
struct SharedFragmentMeshes {
  static constexpr std::size_t most_digests = 4096;
  std::map<base::sha256::Digest, std::weak_ptr<const kry::render::Mesh>> digests;
  u64 hits = 0, misses = 0;
};

struct Fragments {
  static constexpr std::size_t most_receipts = 256;
  // Unit, piece, primitive, its flags, reason, surface.
  using Route = std::tuple<std::string, std::string, u32, i32, std::string_view, std::string>;

  std::map<const sim::effect_particles::ShatterFragment*, FragmentMesh> meshes;
  SharedFragmentMeshes shared;
  std::map<Route, u64> receipts;
  std::map<std::string_view, u64> statuses;  // why slabs were drawn

  u64 fragment_draws = 0, classic_fragment_draws = 0, surface_fragment_draws = 0, cell_fragment_draws = 0;
  u64 cell_surface_instances = 0, owner_surface_instances = 0;
  u64 finished_draws = 0, owner_finish_draws = 0, fallback_finish_draws = 0;
  u64 unfinished_sources = 0, unrecorded_receipts = 0;
};

// `prepared`, the fragment's piece, may be null. Throws `UnitVisualFailure` when the unit's replacement is refused.
void add_fragment(MetalState& state, const FragmentDraw& draw, kry::render::Vec3 position,
                  std::span<const sim::unit_spawn::LoadedType> types, const present::model::PreparedObject* prepared);

SharedMesh share_fragment_mesh(SharedFragmentMeshes& shared, SharedMesh mesh);  // or an equal one that is in use

void release_unused_fragments(MetalState& state);  // after the last `add_fragment` of a frame

}  // namespace zq::app
