// "world-materials.tdf": what binds a pack's keys to pictures and factors.
#pragma once

#include <map>
#include <string>
#include <string_view>

#include "render/scene/scene.h"

namespace kry::render {

inline constexpr std::size_t material_channels = 4;  // base colour, normal, orm, emissive

struct MaterialBinding {
  Material material;                                // without its maps
  std::array<std::string, material_channels> maps;  // safe relative paths; empty: none
};

struct MaterialManifest {
  std::map<std::string, MaterialBinding> bindings;
  std::uint64_t budget_bytes = 128 << 20;  // of decoded pictures
};

// Throws `PackRefusal`.
MaterialManifest parse_material_manifest(std::string_view text);

// "default:object", "default:terrain", "default:water", "default:effect", "terrain:maps/NAME.tnt" or "texture:NAME",
// in small letters; nothing for any other text.
std::optional<std::string> key_of(std::string_view text);

}  // namespace kry::render
