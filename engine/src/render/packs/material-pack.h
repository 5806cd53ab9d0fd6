// A world material pack: a folder of pictures whose manifest binds them to keys such as "default:water".
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "render/scene/scene.h"

namespace kry::render {

// Copies share one state; any thread may ask.
class WorldMaterialPack {
 public:
  static std::optional<WorldMaterialPack> open(const std::filesystem::path& folder, std::string& error);

  bool has(std::string_view key) const;

  // Null without an error for a key that is not bound. Every call looks at the files again: keep the answer.
  std::shared_ptr<const Material> material(std::string_view key, std::string& error) const;

 private:
  struct Impl;
  std::shared_ptr<Impl> impl_;
};

// Has a size that a pack's picture may have, and no pixel that shines through.
bool opaque_pack_texture(const Texture& texture);

}  // namespace kry::render
