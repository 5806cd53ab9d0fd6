// Visual bindings: which prepared meshes stand in for which of the game's models.
#pragma once

#include <map>
#include <set>
#include <string>
#include <unordered_map>

#include "render/visuals/posing.h"
#include "render/visuals/unit-surfaces.h"

namespace zq {
class AssetStore;
struct Unit;
struct UnitDef;
}  // namespace zq

namespace zq::app {

struct MetalState;

using SharedModel = std::shared_ptr<const formats::objects3d::Model>;

struct VisualBinding {
  SharedModel model;
  std::shared_ptr<const kry::render::UnitVisualModel> visual;
  kry::render::UnitVisualLods lods;
};

struct CachedVisual {
  SharedModel model;
  kry::render::UnitModelIdentity identity;
  std::shared_ptr<const VisualBinding> binding;  // null until it is asked for, and again when nobody asks
  u64 last_used_frame = 0;
};

// Where a piece that flies by itself came from.
struct LooseVisual {
  CachedVisual* entry = nullptr;
  u32 piece = 0;
};

struct VisualBindings {
  std::map<std::pair<const formats::objects3d::Model*, std::string>, CachedVisual> visual_cache;  // by unit name
  // The same answers, and the refusals, without a comparison of names for each unit in each frame.
  std::map<std::pair<const formats::objects3d::Model*, const UnitDef*>, CachedVisual*> by_definition;
  std::unordered_map<const formats::objects3d::Object*, LooseVisual> loose_visuals;
  std::set<std::string> announced_units;
};

// Null where the pack has no replacement. Those that resolve throw `UnitVisualFailure`.
CachedVisual* register_visual_model(MetalState& state, AssetStore& store, const UnitDef* definition,
                                    const SharedModel& model, bool detached);
const std::shared_ptr<const VisualBinding>& resolve_visual_binding(MetalState& state, CachedVisual& entry);
const VisualBinding* visual_binding(MetalState& state, AssetStore& store, const UnitDef* definition,
                                    const kry::render::ModelInstance& instance);  // valid for this frame
void release_unused_visual_bindings(MetalState& state);

// The box of a unit as it is drawn, for the combat cameras.
struct VisualSubject {
  kry::render::Vec3 centre, half_extents;
  f32 radius = 0;
  bool detailed = false;  // it has a replacement
};
std::optional<VisualSubject> visual_subject(MetalState& state, AssetStore& store, const UnitDef* definition,
                                            const kry::render::ModelInstance& instance, const Unit& unit);

kry::render::Vec4 team_tint(const MetalState& state, u8 team);

}  // namespace zq::app
