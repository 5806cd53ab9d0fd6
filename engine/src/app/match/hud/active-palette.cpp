/*
 * Loads the game's palette from its palette file, with a reader for palettes inside PCX pictures
 * at hand, and matches the interface's own palette to it. The first loader throws when there is no
 * palette; the second catches that and returns what it has got so far.
 */
#include "app/match/hud/active-palette.h"

#include <algorithm>
#include <cstdio>
#include <stdexcept>

#include "assets/store/asset-store.h"
#include "data/asset-files.h"
#include "formats/pictures/palette.h"
#include "formats/pictures/pcx.h"

namespace zq::app {
namespace {

bool read_picture_palette(void* context, const char* path, u8* palette) {
  const auto file = static_cast<const AssetStore*>(context)->try_read(path);
  // A missing file becomes an empty image without a palette, so one test below covers it and a
  // picture that failed to decode.
  const auto picture = file ? decode_pcx(file->bytes) : base::bytes::Decoded<Image>{Image{}};
  if (!picture || !picture.value->palette) return false;
  std::ranges::copy(*picture.value->palette, palette);
  return true;
}

}  // namespace

Palette load_active_palette(const AssetStore& assets) {
  std::array<u8, sizeof(Palette)> bytes{};
  // The reader only hands the store back to the function above, which does not change it.
  const data::defs::PaletteImageReader pictures{const_cast<AssetStore*>(&assets), read_picture_palette};
  if (!data::defs::load_palette_file(data::defs::asset_files(assets), "PALETTE", pictures, bytes.data()))
    throw std::runtime_error("palettes/PALETTE.PAL");
  return present::palette_from_bytes(bytes);
}

GameColours load_game_colours(const AssetStore& assets) {
  GameColours colours;
  try {
    const Palette palette = load_active_palette(assets);
    // Three bytes go into every four: colour 2 fills bytes 8 to 10 and leaves byte 11 zero.
    for (std::size_t i = 0; i < palette.size(); ++i) std::copy_n(&palette[i].red, 3, &colours.palette[i * 4]);
    const std::vector<u8> bytes = assets.read("palettes/guipal.pal").bytes;
    // The span below has a fixed extent of 1024 and needs exactly that many bytes. On a throw here
    // the game's palette is already filled and stays.
    if (bytes.size() != colours.palette.size()) throw std::runtime_error("palette has invalid size");
    colours.interface = remap_palette(std::span<const u8, 1024>{bytes}, colours.palette);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "ui palettes unavailable: %s\n", error.what());
  }
  return colours;
}

}  // namespace zq::app
