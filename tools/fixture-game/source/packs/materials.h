// Materials for the 3D view: painted texel by texel, and gathered in packs.
#pragma once

#include <functional>
#include <string>

#include "files/archive-file.h"
#include "files/text-source.h"
#include "paint/canvas.h"

namespace fixture {

struct Texel {
  Colour colour;
  float height = 0;  // in texels
  float roughness = 0.9f, metallic = 0;
  Colour glow{};
};

// The pictures of one material, by the property that names each. They repeat in both directions.
// "base-color" and "normal" are always made; `more` may name "orm" and "emissive".
Files material_maps(int width, int height, const std::function<Texel(int x, int y)>& texel,
                    const std::vector<std::string>& more = {});

// A folder with "world-materials.tdf".
class MaterialPack {
 public:
  MaterialPack() { manifest_.set("version", 1); }

  // Answers the key's block, for its factors.
  Block& bind(const std::string& key, const Files& maps = {});
  void add_to(Files& files, const std::string& folder) const;  // `folder` is empty, or ends in a slash

 private:
  Block manifest_{"world-materials", {}, {}};
  Files pictures_;
};

inline Bytes bytes_of(const std::string& text) { return {text.begin(), text.end()}; }

}  // namespace fixture
