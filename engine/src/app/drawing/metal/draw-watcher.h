// Draw watcher: a diagnosis that is told what the metal view really draws.
#pragma once

#include "base/numbers.h"
#include "render/scene/scene.h"

namespace zq::app {

class DrawWatcher {
 public:
  struct Activity {
    bool ground_view = false, cinematic_active = false;
    u64 planned_closeup_piece_groups = 0, damped_pose_owners = 0, retained_damping_cache_owners = 0;
  };

  // The surfaces of such a unit say which piece they show, and it must not be drawn without its replacement.
  virtual bool follows(u32 unit) const = 0;
  virtual void renderer_activity(const Activity& activity) = 0;  // of each captured scene
  // From inside the renderer. `level` is negative for the instance's own mesh.
  virtual void drawn(const kry::render::Instance& instance, const kry::render::Mesh* mesh,
                     const kry::render::Mat4& model, int level, bool visible) noexcept = 0;

 protected:
  ~DrawWatcher() = default;
};

}  // namespace zq::app
