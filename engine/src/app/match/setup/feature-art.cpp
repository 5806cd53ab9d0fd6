/*
 * Loads sprites and models for feature definitions and hands them out as numbers. The definition
 * reader calls back through the host with a runtime pointer: an archive's handle is used to look
 * up a sequence, whose handle then gives frame sizes or decoded pixels. The state is in
 * `FeatureAssets`, where lists that belong together grow in step, so one position serves both.
 * Errors met while loading an archive or a model are printed and become handle 0. Files wanted for
 * drawing alone are kept apart and get no handle.
 */
#include "app/match/setup/feature-art.h"

#include <algorithm>
#include <exception>

#include "app/core/runtime/runtime.h"
#include "app/match/setup/match-content.h"
#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "data/data-warnings.h"
#include "formats/decoded.h"
#include "formats/objects3d.h"

namespace zq::app {
namespace {

namespace gaf = formats::gaf;
using sim::map_runtime::Loaded;
using sim::map_runtime::LoadError;

constexpr u16 most_sequences = 65535;

FeatureAssets& art_of(void* user) { return match_content(*static_cast<Runtime*>(user)).feature_art; }

SpriteFile read_sprite_file(const AssetStore& store, const std::string& name) {
  SpriteFile file;
  file.bytes = read_feature_art(store, name);
  // Pixel data is deferred here. The raw bytes stay in the file because `decode_feature_sequence`
  // parses them again for the one sequence it needs.
  auto parsed = gaf::parse(file.bytes, gaf::PixelData::defer, most_sequences);
  if (parsed) {
    file.archive = std::move(*parsed.value);
  } else {
    // An empty `error` means success, so a failure without a message still has to get some text.
    file.error = parsed.error.message ? parsed.error.message : "damaged file";
  }
  return file;
}

std::string art_path(std::string_view name) { return "anims/" + std::string(name) + ".gaf"; }

u32 load_archive(void* user, const char* name) {
  const auto& names = art_of(user).names;
  // `names` and `files` run in parallel, so a name's position is also its file's. The third name
  // is at 2 and gives handle 3. Lower case on both sides makes spellings that differ only in case
  // share one file.
  const auto known = std::ranges::find(names, base::lower(name));
  if (known != names.end()) return static_cast<u32>(known - names.begin()) + 1;
  try {
    SpriteFile file = read_sprite_file(static_cast<Runtime*>(user)->assets, name);
    // A damaged file is turned into an exception, so that it takes the same way out as a missing
    // one: it is printed, nothing is added to the lists, and the handle is 0.
    if (!file.error.empty()) throw std::runtime_error(file.error);
    FeatureAssets& art = art_of(user);
    // `files` is a deque: adding at its end leaves the earlier files where they are, and
    // `art.sequences` keeps pointers into them.
    art.files.push_back(std::move(file));
    art.names.push_back(base::lower(name));
    return static_cast<u32>(art.files.size());
  } catch (const std::exception& error) {
    std::fprintf(stderr, "feature GAF '%s' parse failed: %s\n", art_path(name).c_str(), error.what());
    return 0;
  }
}

u32 find_sequence(void* user, u32 archive, const char* name, bool once) {
  FeatureAssets& art = art_of(user);
  // The subtraction is unsigned, so handle 0 wraps to 4294967295 and fails the same test as a
  // handle past the end.
  if (archive - 1 >= art.files.size()) return 0;
  auto& sequences = art.files[archive - 1].archive.sequences;
  const auto found = std::ranges::find_if(
      sequences, [&](const gaf::Sequence& sequence) { return base::same_letters(sequence.name, name); });
  if (found == sequences.end()) return 0;
  // Clears the low byte, which `feature_sequence_frame` reports as `loops`: 0x0101 becomes 0x0100,
  // so `loops` is 0. The change is made in the loaded archive itself and so holds for later users
  // of this sequence too.
  if (once) found->flags &= 0xFF00;
  // Compares addresses, not names, so asking again for the same sequence returns the handle it
  // already has.
  const auto known = std::ranges::find(art.sequences, &*found);
  if (known != art.sequences.end()) return static_cast<u32>(known - art.sequences.begin()) + 1;
  art.sequences.push_back(&*found);
  // Must be added together with the pointer above. The pointer leads to the header data, while the
  // place tells the decoder which bytes to parse: archive 2 and its first sequence give {1, 0}.
  art.places.push_back({archive - 1, static_cast<std::size_t>(found - sequences.begin())});
  return static_cast<u32>(art.sequences.size());
}

u32 load_model(void* user, const char* name) {
  const std::string path = std::string("objects3d/") + name + ".3DO";
  try {
    const AssetData file = static_cast<Runtime*>(user)->assets.read(path);
    auto model = ui::decoded::require(formats::objects3d::load_3do(file.bytes), path);
    data::warn_of_dropped_faces(path, model);
    FeatureAssets& art = art_of(user);
    // Added only after reading and parsing have succeeded, so a failed model takes up no handle.
    art.models.push_back(std::make_shared<const formats::objects3d::Model>(std::move(model)));
    return static_cast<u32>(art.models.size());
  } catch (const std::exception& error) {
    std::fprintf(stderr, "feature model '%s' unavailable: %s\n", name, error.what());
    return 0;
  }
}

sim::map_runtime::SequenceInfo sequence_info(void* user, u32 sequence, u32 frame) {
  sim::feature_runtime::FeatureSequenceFrame found;
  // The returned bool can be ignored, because `found` is reset first and then filled as far as the
  // handle and the frame allow.
  feature_sequence_frame(match_content(*static_cast<Runtime*>(user)), sequence, frame, found);
  return {found.frame_count, found.loops, found.duration};
}

// Lets the document loader read from the store. The store throws, but this interface returns
// errors as values, so both calls go through `tried`. It keeps a reference, so the store must
// outlive the reader.
struct StoreReader final : sim::map_runtime::FeatureAssetReader {
  explicit StoreReader(const AssetStore& from) : store(from) {}
  Loaded<std::vector<std::string>> list_effective_recursive(std::string_view folder,
                                                            std::string_view pattern) override {
    return tried([&] { return store.list_effective_recursive(folder, pattern); });
  }
  Loaded<std::vector<u8>> read(std::string_view path) override {
    return tried([&] { return store.read(path).bytes; });
  }

 private:
  template <class Reading>
  static auto tried(Reading reading) -> Loaded<decltype(reading())> {
    try {
      return reading();
    } catch (const std::exception& error) {
      return LoadError{1, error.what()};
    }
  }
  const AssetStore& store;
};

}  // namespace

i32 find_weapon(void* user, const char* name) {
  const auto* weapon = match_content(*static_cast<Runtime*>(user)).weapons.find(name);
  // The added 1 keeps the weapon with ID 0 apart from no weapon: it gives 1.
  return weapon ? weapon->id + 1 : 0;
}

std::vector<u8> read_feature_art(const AssetStore& store, const std::string& name) {
  std::string path = art_path(name);
  // The game's own definitions name a file that some of its editions lack.
  if (base::lower(name) == "moonrocks2" && !store.open(path)) path = "anims/moonrocks.gaf";
  return store.read(path).bytes;
}

sim::map_runtime::FeatureDefHost feature_def_host(Runtime& runtime) {
  // The runtime's address comes back as `user` in the callbacks, which cast it without a check. It
  // has to be a `Runtime` that outlives the host.
  return {&runtime, load_archive, find_sequence, load_model, find_weapon, sequence_info};
}

Loaded<sim::map_runtime::FeatureDocuments> load_feature_tdf_set(const AssetStore& store) {
  StoreReader reader{store};
  return sim::map_runtime::load_feature_documents(reader);
}

const SpriteFile& feature_gaf_file(MatchContent& content, AssetStore& assets, const std::string& name) {
  FeatureAssets& art = content.feature_art;
  const std::string key = base::lower(name);
  const auto loaded = std::ranges::find(art.names, key);
  // Files that the definitions loaded are preferred, so the same bytes are not read twice.
  if (loaded != art.names.end()) return art.files[static_cast<std::size_t>(loaded - art.names.begin())];
  const auto drawn = art.drawn_files.find(key);
  if (drawn != art.drawn_files.end()) return drawn->second;
  // A damaged file is stored with its error and not read again. A missing one throws before
  // anything is stored, so the next call tries anew. References into the map stay good when more
  // files are added.
  return art.drawn_files.emplace(key, read_sprite_file(assets, name)).first->second;
}

std::optional<gaf::Sequence> decode_feature_sequence(const MatchContent& content, u32 sequence) {
  const FeatureAssets& art = content.feature_art;
  if (sequence - 1 >= art.sequences.size()) return {};
  const auto [file, index] = art.places[sequence - 1];
  auto decoded = gaf::parse_sequence(art.files[file].bytes, index);
  if (!decoded) return {};
  decoded.value->flags = art.sequences[sequence - 1]->flags;  // the definition may have made it play once
  return std::move(*decoded.value);
}

// False can still leave something useful in `out`. For a sequence of 8 frames, asking for frame 8
// fills in `frame_count` and `loops`, leaves the other fields at their defaults and returns false.
bool feature_sequence_frame(const MatchContent& content, u32 sequence, u32 frame,
                            sim::feature_runtime::FeatureSequenceFrame& out) {
  out = {};
  const FeatureAssets& art = content.feature_art;
  if (sequence - 1 >= art.sequences.size()) return false;
  const gaf::Sequence& found = *art.sequences[sequence - 1];
  out.frame_count = static_cast<u16>(found.frames.size());
  out.loops = static_cast<u8>(found.flags);
  if (frame >= found.frames.size()) return false;
  const gaf::Frame& picture = found.frames[frame];
  out.duration = static_cast<u16>(picture.duration);
  out.width = picture.width;
  out.height = picture.height;
  out.x_origin = picture.origin_x;
  out.y_origin = picture.origin_y;
  return true;
}

u16 CorpseFeatures::load(const char* name) {
  // The struct merely refers to the table, the documents and the host, so these must outlive it.
  const auto feature = sim::map_runtime::find_or_load_feature(table, documents, name, &host);
  return feature ? *feature.value : 0xFFFF;
}

}  // namespace zq::app
