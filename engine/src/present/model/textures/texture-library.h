// Texture library: every picture that the faces of models may show, by name.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "formats/pictures/gaf.h"
#include "present/surface.h"

namespace zq {
class AssetStore;
}

namespace zq::present::model {

struct TextureEntry {
  const formats::gaf::Sequence* sequence = nullptr;
  std::vector<Sprite> frames;  // without pixels where a frame is no texture
  bool logo = false;           // one frame for each player's emblem
};

// What is in it never moves.
struct TextureLibrary {
  std::vector<std::unique_ptr<const formats::gaf::Archive>> archives;
  std::vector<u8> pixels;                                 // of all frames, and room to read past the last
  std::unordered_map<std::string, TextureEntry> entries;  // by name in lower case
};

// Throws std::runtime_error for a damaged file.
TextureLibrary load_texture_library(const AssetStore& store);

}  // namespace zq::present::model
