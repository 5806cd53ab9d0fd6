/*
 * Finds effect sequences by file and name, and turns their frames into pictures for a draw list.
 * Explosion files are first parsed without pixels; a small one then has whole sequences decoded
 * when they are asked for, a large one has single frames read from the store when they are drawn.
 * Sequences and frames are known by their addresses throughout, so the archives and decoded
 * sequences must stay where they are once handed out. Failures are remembered beside the results,
 * which keeps a broken file from being decoded again for each draw.
 */
#include "app/match/effects/effect-sprites.h"

#include <algorithm>
#include <cstdio>
#include <exception>
#include <iterator>
#include <utility>

#include "app/core/painting/sprite-files.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/world-draw-list.h"
#include "assets/store/asset-store.h"
#include "base/ascii.h"

namespace zq::app {
namespace {

// Compared with the decoded size of a whole archive: exactly 16,777,216 bytes is still decoded by
// sequence, one byte more goes frame by frame.
constexpr u64 most_decoded_bytes = 16u << 20;
constexpr u16 most_sequences = 65535;

// Expects a key that is already in lower case; "FX" would not match.
bool names_effects(const std::string& key) { return key.empty() || key == "fx"; }

void tell(const ExplosionFile& file, const char* what, const char* why) {
  std::fprintf(stderr, "match HUD GAF '%s' %s: %s\n", file.path.c_str(), what, why);
}

// A file that is missing, unreadable or malformed leaves the archive empty, so later lookups in it
// find no sequence. Only the missing one passes without a message.
void read_explosions(EffectSprites& sprites, AssetStore& assets, ExplosionFile& file) {
  try {
    const auto bytes = assets.try_read(file.path);
    if (!bytes) return;
    auto parsed = formats::gaf::parse(bytes->bytes, formats::gaf::PixelData::defer, most_sequences);
    if (!parsed) return tell(file, "parse failed", parsed.error.message);
    file.archive = std::move(*parsed.value);
  } catch (const std::exception& error) {
    return tell(file, "unavailable", error.what());
  }
  file.frame_by_frame = formats::gaf::decoded_bytes(file.archive) > most_decoded_bytes;
  if (!file.frame_by_frame) return;
  auto& slow = sprites.frame_by_frame;
  // The keys point into the archive and the values at a map entry, whose address holds when other
  // files are added. The archive must not change after this.
  for (const auto& sequence : file.archive.sequences) slow[&sequence] = &file;
}

// The place is the index in the archive without pixels, and the parser takes the same index. The
// result lives in a map, so its address survives later insertions.
const formats::gaf::Sequence* decode_sequence(AssetStore& assets, ExplosionFile& file, std::size_t place) {
  if (const auto known = file.decoded.find(place); known != file.decoded.end()) return &known->second;
  if (file.failed.contains(place)) return nullptr;
  std::string why;
  try {
    auto decoded = formats::gaf::parse_sequence(assets.read(file.path).bytes, place);
    if (decoded) return &file.decoded.emplace(place, std::move(*decoded.value)).first->second;
    why = decoded.error.message ? decoded.error.message : "the sequence did not decode";
  } catch (const std::exception& error) {
    why = error.what();
  }
  file.failed.insert(place);
  std::fprintf(stderr, "explosion GAF '%s' sequence '%s' is not drawn: %s\n", file.path.c_str(),
               file.archive.sequences[place].name.c_str(), why.c_str());
  return nullptr;
}

struct ExplosionReader {
  const AssetStore& assets;
  const std::string& path;

  static bool read(void* context, u64 offset, std::span<u8> out) {
    const ExplosionReader& reader = *static_cast<ExplosionReader*>(context);
    try {
      // The store takes 32-bit offsets, so a larger one is refused here; the cast would otherwise
      // wrap it to a wrong place in the file.
      return offset <= UINT32_MAX && reader.assets.read_chunk(reader.path, static_cast<u32>(offset), out);
    } catch (const std::exception&) {
      return false;
    }
  }
};

formats::gaf::Result<formats::gaf::RenderedFrame> decode_frame(Runtime& runtime, ExplosionFile* file,
                                                               const formats::gaf::Frame& frame) {
  // No file means that the frame's pixels are already in memory; otherwise they are fetched
  // through the reader, which lives just for this call.
  if (!file) return formats::gaf::render_normal(frame);
  ExplosionReader reader{runtime.assets, file->path};
  return formats::gaf::render_ranged(frame, {&reader, ExplosionReader::read});
}

}  // namespace

void load_effect_archive(Runtime& runtime) {
  formats::gaf::Archive& effects = runtime.effect_sprites.make().effects;
  if (effects.sequences.empty()) append_gaf_file(runtime, effects, "anims/FX.GAF");
}

void load_explosion_gaf(EffectSprites& sprites, AssetStore& assets, const std::string& name) {
  const std::string key = base::lower(name);
  if (names_effects(key)) return;
  // The entry goes in before the file is read, so a file that failed is found here the next time
  // and not tried again.
  const auto [entry, added] = sprites.explosions.try_emplace(key);
  if (!added) return;
  // The key is in lower case but the path keeps the name as given: "Boom" is kept under "boom" and
  // read from "anims/Boom.GAF".
  entry->second.path = "anims/" + name + ".GAF";
  read_explosions(sprites, assets, entry->second);
}

const formats::gaf::Sequence* explosion_sequence(EffectSprites& sprites, AssetStore& assets, std::string_view name,
                                                 std::string_view sequence) {
  const std::string key = base::lower(name);
  if (names_effects(key)) return gaf_sequence(sprites.effects, sequence);
  load_explosion_gaf(sprites, assets, std::string{name});
  // The lookup can't miss: the call above has made the entry, even when the file could not be
  // read.
  ExplosionFile& file = sprites.explosions.find(key)->second;
  const formats::gaf::Sequence* found = gaf_sequence(file.archive, sequence);
  if (!found || file.frame_by_frame) return found;
  return decode_sequence(assets, file, static_cast<std::size_t>(found - file.archive.sequences.data()));
}

// The number must be below the sequence's frame count; it is not checked here.
const formats::gaf::RenderedFrame* effect_frame(Runtime& runtime, WorldDrawList& list,
                                                const formats::gaf::Sequence& sequence, u32 number) {
  EffectSprites& sprites = runtime.effect_sprites.make();
  const formats::gaf::Frame& frame = sequence.frames[number];
  if (sprites.frames.failed(&frame)) return nullptr;
  auto rendered = sprites.frames.find(&frame);
  if (!rendered) {
    const auto slow = sprites.frame_by_frame.find(&sequence);
    ExplosionFile* file = slow == sprites.frame_by_frame.end() ? nullptr : slow->second;
    auto decoded = decode_frame(runtime, file, frame);
    if (!decoded) {
      sprites.frames.mark_failed(&frame);
      // One message for each large file, at its first bad frame. Frames of other files fail
      // without a message.
      if (file && !std::exchange(file->reported, true))
        std::fprintf(stderr, "explosion GAF '%s' sequence '%s' frame %u is not drawn: %s\n", file->path.c_str(),
                     sequence.name.c_str(), number, decoded.error.message);
      return nullptr;
    }
    rendered = std::make_shared<const formats::gaf::RenderedFrame>(std::move(*decoded.value));
    sprites.frames.keep(&frame, rendered);
  }
  // The list shares ownership, so the picture outlives its removal from the cache, or a refusal by
  // the cache because of its size.
  list.kept_frames.push_back({rendered, &frame});
  return rendered.get();
}

}  // namespace zq::app
