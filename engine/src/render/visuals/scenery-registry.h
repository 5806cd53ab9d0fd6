// "scenery.tdf": which of a world's features are replaced, and by what.
#pragma once

#include <filesystem>
#include <map>
#include <string>

#include "render/visuals/scenery-shapes.h"

namespace kry::render {

struct RegisteredFeature {
  SceneryIdentity identity;
  std::string description;  // the feature's own must be exactly this
  std::string material;
  float height = 0;
};

using SceneryRegistry = std::map<std::string, RegisteredFeature>;  // by the feature's name in small letters

// Never empty. Throws `PackRefusal`.
SceneryRegistry read_scenery_registry(const std::filesystem::path& path);

}  // namespace kry::render
