// The order of a scene's colour draws: opaque instances in groups that take one draw each, then the rest from the back.
#pragma once

#include <vector>

#include "render/device/draw-record.h"
#include "render/scene/camera.h"

namespace kry::render::d3d11 {

// An instance as it stands before the frame's camera. All passes draw it so.
struct Placed {
  const Instance* instance;
  std::shared_ptr<const Mesh> mesh;  // null: nothing to draw
  Mat4 model;
  bool in_view;
};
Placed place(const Instance& instance, const Camera& camera, const ViewVolume& view);

Instance terrain_instance(const Scene& scene);

struct OpaqueGroup {
  const Placed* leader;
  std::vector<const Placed*> followers{};  // in the scene's order
  std::uint32_t first = 0;                 // in the stream; a group of one has no record there
};

struct InstanceGroups {
  std::vector<OpaqueGroup> opaque;
  std::vector<const Placed*> transparent;
  std::vector<InstanceUniform> stream;
};
InstanceGroups group_instances(const std::vector<Placed>& instances, const Camera& camera, bool physical);

}  // namespace kry::render::d3d11
