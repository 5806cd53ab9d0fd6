// Effect sprites: sequences of sprite files by name, and the explosions that weapons name.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>

#include "app/match/effects/gaf-frame-cache.h"
#include "formats/pictures/gaf.h"

namespace zq {
class AssetStore;
}

namespace zq::app {

class Runtime;
struct WorldDrawList;

// A file of explosions. What can't be read is told once and not tried again.
struct ExplosionFile {
  std::string path;
  formats::gaf::Archive archive;                          // without pixels
  std::map<std::size_t, formats::gaf::Sequence> decoded;  // by place in the archive
  std::set<std::size_t> failed;                           // the same
  bool frame_by_frame = false;                            // too large to be decoded as a whole
  bool reported = false;                                  // a frame of it could not be decoded
};

struct EffectSprites {
  formats::gaf::Archive effects;                    // "FX.GAF", for all matches of the run
  std::map<std::string, ExplosionFile> explosions;  // by name in lower case
  std::map<const formats::gaf::Sequence*, ExplosionFile*> frame_by_frame;
  GafFrameCache frames{32u << 20};
};

void load_effect_archive(Runtime&);  // once in a run
void load_explosion_gaf(EffectSprites&, AssetStore&, const std::string& name);
// Of a weapon's file; no name, or "fx", means the effects themselves. Null when there is none.
// Frames of large files come without pixels: see `EffectSprites::frame_by_frame`.
const formats::gaf::Sequence* explosion_sequence(EffectSprites&, AssetStore&, std::string_view file,
                                                 std::string_view sequence);

// A frame as a plain picture. It stays while the list keeps it; null when it can't be decoded.
const formats::gaf::RenderedFrame* effect_frame(Runtime&, WorldDrawList& list, const formats::gaf::Sequence& sequence,
                                                u32 frame);

}  // namespace zq::app
