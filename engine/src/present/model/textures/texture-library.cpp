/*
 * Loads the texture archives of the asset store and packs their usable frames into one pixel
 * buffer. A first pass adds up the sizes, the buffer is allocated once, and a second pass copies
 * the frames and builds the entries by name. Sprites point into that buffer and entries into the
 * archives, so the library takes the archives over and the buffer must not be resized afterwards.
 */
#include "present/model/textures/texture-library.h"

#include <algorithm>
#include <stdexcept>

#include "assets/store/asset-store.h"
#include "base/ascii.h"

namespace zq::present::model {
namespace {

constexpr char logo_file[] = "textures/logos.gaf";
constexpr std::size_t logo_frames = 10;
constexpr std::size_t spare_pixels = 65'536;

std::size_t size_of(const formats::gaf::Frame& frame) { return std::size_t{frame.width} * frame.height; }

// Refuses compressed, layered and empty frames and those with fewer pixels than width times
// height. The copy into the library relies on this, as it takes exactly size_of(frame) bytes.
bool is_texture(const formats::gaf::Frame& frame) {
  return !frame.compressed && frame.layers.empty() && size_of(frame) && frame.pixels.size() >= size_of(frame);
}

struct Source {
  std::unique_ptr<const formats::gaf::Archive> archive;
  bool logos;
};

Source load(const AssetStore& store, const std::string& name, bool logos) {
  auto archive = formats::gaf::parse(store.read(name).bytes, formats::gaf::PixelData::decode, UINT16_MAX);
  if (!archive)
    throw std::runtime_error("cannot parse texture archive '" + name +
                             "': " + (archive.error.message ? archive.error.message : "it is damaged"));
  return {std::make_unique<const formats::gaf::Archive>(std::move(*archive.value)), logos};
}

// The emblems come last, so that any other texture of the same name wins.
std::vector<Source> load_all(const AssetStore& store) {
  const std::vector<std::string> names = store.list_effective_in_mount_order("textures", ".gaf");
  std::vector<Source> sources;
  for (const bool logos : {false, true})
    for (const std::string& name : names)
      if ((base::lower(name) == logo_file) == logos) sources.push_back(load(store, name, logos));
  return sources;
}

}  // namespace

TextureLibrary load_texture_library(const AssetStore& store) {
  std::vector<Source> sources = load_all(store);
  TextureLibrary library;
  std::size_t total = spare_pixels;
  for (const Source& source : sources)
    for (const auto& sequence : source.archive->sequences)
      for (const auto& frame : sequence.frames) total += is_texture(frame) ? size_of(frame) : 0;
  // Sequences that lose to an earlier one of the same name are counted too, so the copies can fall
  // short of this size but not exceed it.
  library.pixels.resize(total);

  u8* next = library.pixels.data();
  for (Source& source : sources) {
    for (const auto& sequence : source.archive->sequences) {
      const auto [found, is_new] = library.entries.try_emplace(base::lower(sequence.name));
      if (!is_new) continue;
      TextureEntry& entry = found->second;
      entry.sequence = &sequence;
      entry.logo = source.logos && sequence.frames.size() == logo_frames;
      for (const auto& frame : sequence.frames) {
        Sprite& sprite = entry.frames.emplace_back();
        // The empty sprite stays in the list, so that sprite numbers match the frame numbers of
        // the sequence.
        if (!is_texture(frame)) continue;
        sprite.width = frame.width;
        sprite.height = frame.height;
        sprite.origin_x = frame.origin_x;
        sprite.origin_y = frame.origin_y;
        sprite.key = frame.transparent;
        sprite.pixels = next;
        next = std::copy_n(frame.pixels.begin(), size_of(frame), next);
      }
    }
    // Only the owning pointer moves; the archive stays where it is, so entry.sequence remains
    // valid.
    library.archives.push_back(std::move(source.archive));
  }
  return library;
}

}  // namespace zq::present::model
