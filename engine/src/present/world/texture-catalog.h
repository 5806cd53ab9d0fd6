// Texture catalog: pictures on the faces of models, for colored instances. Not called by the engine.
#pragma once

#include <optional>
#include <string>
#include <unordered_map>

#include "formats/pictures/gaf.h"

namespace zq {
class AssetStore;
}

namespace zq::present::world_renderer {

struct TextureMaterial {
  enum Kind : u8 { still, moving, logo };  // the last has a frame for each player's emblem
  Kind kind = still;
  std::vector<std::optional<formats::gaf::RenderedFrame>> frames;  // none where a frame is no texture
};
using TextureCatalog = std::unordered_map<std::string, TextureMaterial>;  // by folded name

// Throws std::runtime_error for a damaged file.
TextureCatalog load_texture_catalog(const AssetStore& store);
std::string folded(std::string_view name);  // in lower case

struct MaterialFrameState {
  u16 frame = 0;                  // of moving textures
  bool hold_first_frame = false;  // they stand still
  std::optional<u8> logo;
};
const formats::gaf::RenderedFrame* select_material_frame(const TextureMaterial& material,
                                                         const MaterialFrameState& state);

}  // namespace zq::present::world_renderer
