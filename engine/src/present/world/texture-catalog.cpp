/*
 * Reads texture archives into a catalog keyed by lower-case sequence name and picks the frame to
 * show for a material. The first sequence to claim a name keeps it, so the order of loading
 * decides between duplicates. Frames that can't be used stay as empty entries, which
 * select_material_frame answers with null.
 */
#include "present/world/texture-catalog.h"

#include <stdexcept>

#include "assets/store/asset-store.h"
#include "base/ascii.h"

namespace zq::present::world_renderer {
namespace {

// Has to be in lower case, since it is compared with a folded name.
constexpr char logo_file[] = "textures/logos.gaf";
constexpr std::size_t logo_frames = 10;

std::optional<formats::gaf::RenderedFrame> render(const formats::gaf::Frame& frame) {
  // Compressed and layered frames yield no picture, only an empty entry.
  if (frame.compressed || !frame.layers.empty()) return {};
  return formats::gaf::render_normal(frame).value;
}

void load(const AssetStore& store, const std::string& name, bool logos, TextureCatalog& catalog) {
  // A file that fails to parse throws before it adds anything to the catalog.
  const auto archive = formats::gaf::parse(store.read(name).bytes, formats::gaf::PixelData::decode, UINT16_MAX);
  if (!archive)
    throw std::runtime_error("cannot parse texture archive '" + name +
                             "': " + (archive.error.message ? archive.error.message : "it is damaged"));
  for (const auto& sequence : archive.value->sequences) {
    const auto [found, is_new] = catalog.try_emplace(folded(sequence.name));
    if (!is_new) continue;
    TextureMaterial& material = found->second;
    const std::size_t count = sequence.frames.size();
    // Ten frames make emblems only in the logo file; elsewhere such a sequence is a moving
    // texture.
    material.kind = logos && count == logo_frames ? TextureMaterial::logo
                    : count >= 2                  ? TextureMaterial::moving
                                                  : TextureMaterial::still;
    // Empty results are pushed too, so the frame numbers of the archive stay valid as indices.
    for (const auto& frame : sequence.frames) material.frames.push_back(render(frame));
  }
}

}  // namespace

std::string folded(std::string_view name) { return base::lower(name); }

TextureCatalog load_texture_catalog(const AssetStore& store) {
  TextureCatalog catalog;
  const std::vector<std::string> names = store.list_effective_in_mount_order("textures", ".gaf");
  // The emblems come last: any other texture of the same name wins.
  for (const bool logos : {false, true})
    for (const std::string& name : names)
      if ((folded(name) == logo_file) == logos) load(store, name, logos, catalog);
  return catalog;
}

const formats::gaf::RenderedFrame* select_material_frame(const TextureMaterial& material,
                                                         const MaterialFrameState& state) {
  std::size_t frame = 0;
  if (material.kind == TextureMaterial::moving && !state.hold_first_frame) frame = state.frame;
  if (material.kind == TextureMaterial::logo) {
    // An emblem has no default: without a chosen logo there is no picture.
    if (!state.logo) return nullptr;
    frame = *state.logo;
  }
  // The frame number isn't wrapped, so one past the end gives null. The pointer leads into
  // `material` and holds only while its frames stay unchanged.
  return frame < material.frames.size() && material.frames[frame] ? &*material.frames[frame] : nullptr;
}

}  // namespace zq::present::world_renderer
