// Feature art: the sprites and models of trees, rocks and wrecks, as the definitions of features ask for them.
#pragma once

#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "formats/pictures/gaf.h"
#include "sim/orders/map/map-runtime.h"

namespace zq {
class AssetStore;
}
namespace zq::formats::objects3d {
struct Model;
}
namespace zq::sim::feature_runtime {
struct FeatureSequenceFrame;
}

namespace zq::app {

class Runtime;
struct MatchContent;

struct SpriteFile {
  std::vector<u8> bytes;
  formats::gaf::Archive archive;  // without pixels
  std::string error;              // empty when the file could be read
};

// Handles are places + 1, so that 0 is none. They hold until the next match.
struct FeatureAssets {
  struct Place {
    std::size_t file = 0, sequence = 0;
  };
  std::deque<SpriteFile> files;
  std::vector<std::string> names;  // of the files, in lower case
  std::vector<formats::gaf::Sequence*> sequences;
  std::vector<Place> places;  // of the sequences
  std::vector<std::shared_ptr<const formats::objects3d::Model>> models;

  std::map<std::string, SpriteFile> drawn_files;  // read for drawing only, by name in lower case
};

// A feature's sprite file; throws when there is none.
std::vector<u8> read_feature_art(const AssetStore& store, const std::string& name);

i32 find_weapon(void* runtime, const char* name);  // its ID + 1, or 0

// How the readers of definitions get their art.
sim::map_runtime::FeatureDefHost feature_def_host(Runtime&);
sim::map_runtime::Loaded<sim::map_runtime::FeatureDocuments> load_feature_tdf_set(const AssetStore& store);

// Throws when the game has no such file. Look at `error` before using the archive.
const SpriteFile& feature_gaf_file(MatchContent&, AssetStore&, const std::string& name);

// One sequence with its pixels; nothing for an unknown handle or a damaged sequence.
std::optional<formats::gaf::Sequence> decode_feature_sequence(const MatchContent&, u32 sequence);
bool feature_sequence_frame(const MatchContent&, u32 sequence, u32 frame,
                            sim::feature_runtime::FeatureSequenceFrame& out);

// What units leave behind.
struct CorpseFeatures {
  sim::map_runtime::FeatureDefTable& table;
  const sim::map_runtime::FeatureDocuments& documents;
  const sim::map_runtime::FeatureDefHost& host;

  u16 load(const char* name);  // 0xFFFF, which is nothing, when it can't be loaded
};

}  // namespace zq::app
