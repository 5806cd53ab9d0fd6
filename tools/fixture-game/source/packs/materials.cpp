/*
 * Paints materials as pictures and gathers them under keys. A painter function is asked for each
 * texel once, and the colour, glow, surface and normal pictures are all derived from that one
 * grid. A pack then stores the pictures by path and names those paths in its manifest, and both
 * are written out together at the end.
 */
#include "materials.h"

#include "files/picture-files.h"
#include "units/model.h"

namespace fixture {

Files material_maps(int width, int height, const std::function<Texel(int x, int y)>& texel,
                    const std::vector<std::string>& more) {
  std::vector<Texel> texels;
  // The whole grid comes first, because a normal needs the heights of its neighbours.
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) texels.push_back(texel(x, y));
  const auto at = [&](int x, int y) -> const Texel& {
    // Wraps around so that the picture repeats without a seam: x of -1 in a width of 8 reads
    // column 7. It holds for up to one full size below zero.
    return texels[static_cast<std::size_t>((y + height) % height * width + (x + width) % width)];
  };
  const std::map<std::string, std::function<Colour(int, int)>> channels = {
      {"base-color", [&](int x, int y) { return at(x, y).colour; }},
      {"emissive", [&](int x, int y) { return at(x, y).glow; }},
      {"orm",
       [&](int x, int y) {
         return Colour{1, at(x, y).roughness, at(x, y).metallic};
       }},
      {"normal", [&](int x, int y) {
         // The heights compared are two texels apart, hence the 2. Flat ground gives (0, 0, 1),
         // stored as (0.5, 0.5, 1); a rise of 1 per texel to the right gives a red of about 0.15.
         const Point n =
             unit({at(x - 1, y).height - at(x + 1, y).height, at(x, y - 1).height - at(x, y + 1).height, 2});
         return Colour{0.5f + 0.5f * n.x, 0.5f + 0.5f * n.y, 0.5f + 0.5f * n.z};
       }}};
  const auto picture = [&](const std::string& channel) {
    // A name in `more` that is not a channel throws here.
    const auto& colour = channels.at(channel);
    Canvas canvas(width, height);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) canvas.at(x, y) = colour(x, y);
    return png_file(canvas);
  };
  Files maps = {{"base-color", picture("base-color")}, {"normal", picture("normal")}};
  for (const std::string& channel : more) maps[channel] = picture(channel);
  return maps;
}

Block& MaterialPack::bind(const std::string& key, const Files& maps) {
  Block& block = manifest_.add(key);
  for (const auto& [property, picture] : maps) {
    // Uses what follows the colon, or the whole key if it has none, since npos + 1 is 0. Keys with
    // the same ending share paths, and the later picture replaces the earlier.
    const std::string path = "materials/" + key.substr(key.find(':') + 1) + "-" + property + ".png";
    block.set(property, path);
    pictures_[path] = picture;
  }
  if (!maps.empty()) block.set("repeat", 1);
  // The factors multiply the picture.
  if (maps.contains("orm")) block.set("roughness", 1), block.set("metallic", 1);
  return block;
}

void MaterialPack::add_to(Files& files, const std::string& folder) const {
  files[folder + "world-materials.tdf"] = bytes_of(text_of(manifest_));
  for (const auto& [path, picture] : pictures_) files[folder + path] = picture;
}

}  // namespace fixture
