/*
 * Places instances before the camera and sorts them into draws. place finds the mesh, matrix and
 * visibility; group_instances then merges opaque instances with the same mesh, texture and
 * material, orders the transparent ones from back to front, and writes the stream that shared
 * draws read. The groups point into the caller's vector of Placed, which must outlive them and not
 * reallocate.
 */
#include "render/device/instance-groups.h"

#include <algorithm>
#include <limits>
#include <stdexcept>
#include <unordered_map>

#include "render/device/light/shadow-fit.h"
#include "render/scene/placement.h"

namespace kry::render::d3d11 {
namespace {

struct GroupKey {
  const void *mesh, *texture, *material;
  bool operator==(const GroupKey&) const = default;
};

struct GroupHash {
  std::size_t operator()(const GroupKey& key) const {
    const std::hash<const void*> hash;
    return hash(key.mesh) ^ hash(key.texture) * 2 ^ hash(key.material) * 4;
  }
};

struct TransparentDraw {
  const Placed* placed;
  double depth;
};

// Measured from the world's origin, not the camera, which shifts all depths alike and leaves their
// order unchanged. A NaN would break the sort, so anything not finite becomes 0.
double depth_along(const Placed& placed, Vec3 forward) {
  const Vec3 center = transform_point(placed.model, placed.mesh ? placed.mesh->bounds_center : Vec3{});
  const double depth = dot(widen(center), widen(forward));
  return std::isfinite(depth) ? depth : 0;
}

// The stream holds only a matrix and a tint.
bool can_share_a_draw(const Placed& placed) {
  const Instance& instance = *placed.instance;
  const Material* material = instance.material.get();
  return placed.in_view && instance.build_effect.construction_parameters.w == 0 && instance.billboard == 0 &&
         !instance.terrain_surface &&
         (!material || (!material->terrain_layers && material->volume_kind == EffectKind::none));
}

void fill_stream(InstanceGroups& groups, bool physical) {
  constexpr std::size_t most = std::numeric_limits<std::uint32_t>::max();
  const auto add = [&](const Placed* placed) {
    groups.stream.push_back({placed->model, instance_tint(*placed->instance, physical)});
  };
  for (OpaqueGroup& group : groups.opaque) {
    if (group.followers.empty()) continue;
    // The draw count is followers plus leader and must itself fit in 32 bits, hence >= here.
    // Groups of 3, 1 and 2 members give first = 0, no record, and 3.
    if (group.followers.size() >= most || groups.stream.size() > most)
      throw std::runtime_error("Instance group exceeds Direct3D draw limits");
    group.first = static_cast<std::uint32_t>(groups.stream.size());
    add(group.leader);
    std::ranges::for_each(group.followers, add);
  }
}

}  // namespace

Placed place(const Instance& instance, const Camera& camera, const ViewVolume& view) {
  Placed placed{&instance, instance_mesh(instance, camera), instance_model(instance, camera), false};
  if (!placed.mesh || placed.mesh->indices.empty()) return placed;
  const auto sphere = shadow_fit_detail::world_bounds(*placed.mesh, placed.model);
  // A mesh without usable bounds counts as visible, so it is drawn rather than lost.
  placed.in_view = !sphere || view.sphere_visible(sphere->center, sphere->radius);
  return placed;
}

Instance terrain_instance(const Scene& scene) {
  return {.mesh = scene.terrain_mesh,
          .texture = scene.terrain_texture,
          .material = scene.terrain_material,
          .terrain_surface = true};
}

InstanceGroups group_instances(const std::vector<Placed>& instances, const Camera& camera, bool physical) {
  const Vec3 forward = camera.ray_direction();
  InstanceGroups groups;
  std::vector<TransparentDraw> transparent;
  std::unordered_map<GroupKey, std::size_t, GroupHash> shared;
  for (const Placed& placed : instances) {
    const Instance& instance = *placed.instance;
    if (is_translucent(instance) || (physical && is_volume(volume_kind(instance)))) {
      transparent.push_back({&placed, depth_along(placed, forward)});
      continue;
    }
    // This is the index a new group would get. With two groups present, a new key stores 2 and
    // opens a group, while a known key answers 0 or 1 and adds a follower. An instance that cannot
    // share keeps 2 and never enters the map.
    std::size_t index = groups.opaque.size();
    if (can_share_a_draw(placed))
      index =
          shared.try_emplace({placed.mesh.get(), instance.texture.get(), instance.material.get()}, index).first->second;
    if (index == groups.opaque.size()) {
      groups.opaque.push_back({&placed});
    } else {
      groups.opaque[index].followers.push_back(&placed);
    }
  }
  // Equal depths keep the scene's order.
  std::ranges::stable_sort(transparent, std::greater{}, &TransparentDraw::depth);
  for (const TransparentDraw& draw : transparent) groups.transparent.push_back(draw.placed);
  fill_stream(groups, physical);
  return groups;
}

}  // namespace kry::render::d3d11
