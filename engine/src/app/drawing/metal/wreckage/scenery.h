// Scenery in the scene: a map's features as solid models, with an account of those that stay sprites.
#pragma once

#include <map>
#include <tuple>
#include <unordered_map>

#include "app/drawing/metal/scene/bindings.h"
#include "formats/pictures/gaf.h"
#include "render/visuals/scenery.h"

namespace zq {
struct FeatureDef;
}

namespace zq::app {

struct FeatureDraw;

struct ObjectFeatureEnvelope {
  SharedModel model;  // keeps the key alive
  f32 height = 0;
};

struct SceneryRecords {
  static constexpr std::size_t most_sprite_fallbacks = 128;

  std::unordered_map<const formats::objects3d::Model*, ObjectFeatureEnvelope> envelopes;
  u64 scenery_instances = 0;
  std::array<u64, 3> scenery_lod_instances{}, scenery_lod_triangles{};

  // By kind, name, detail and role.
  std::map<std::tuple<std::string, std::string, std::string, u32>, u64, std::less<>> sprite_fallbacks;
  u64 sprite_fallback_overflow = 0;
};

// The texts of both lie in the definition.
kry::render::ScenerySource scenery_source(const FeatureDef& definition, kry::render::Vec3 position,
                                          const formats::gaf::RenderedFrame& frame);
kry::render::ScenerySource object_feature_source(SceneryRecords& records, const FeatureDef& definition,
                                                 const FeatureDraw& feature);  // which has a model

// False: it is none of the registry's. Throws `UnitVisualFailure` when its material is refused.
bool append_scenery(MetalState& state, const kry::render::ScenerySource& source);

void record_sprite_fallback(SceneryRecords& records, std::string_view kind, std::string_view name,
                            std::string_view detail, u32 role);

}  // namespace zq::app
