// Opening a unit visual pack.
#include "render/packs/units/visual-pack.h"

#include "base/ascii.h"
#include "render/packs/manifest-text.h"
#include "render/packs/units/visual-files.h"
#include "render/packs/units/visual-pack-state.h"

namespace kry::render {

namespace fs = std::filesystem;

// Opens a pack directory and answers queries about it through shared state. Building that state
// reads the descriptor, parses it and sets up an empty mesh cache. The members are initialised in
// the order of their declaration, which matters: reading needs `root`, and parsing needs
// `descriptor`. Copies of a handle share one state, and a handle without any answers as an empty
// pack.
UnitVisualPack::Impl::Impl(fs::path canonical_root, std::uint64_t budget)
    : root(std::move(canonical_root)),
      descriptor(read_descriptor()),
      listed(parse_visual_descriptor(descriptor)),
      meshes(budget) {}

std::string UnitVisualPack::Impl::read_descriptor() const {
  constexpr std::uint64_t max_descriptor_bytes = 8 << 20;
  return visual_files::read_file(root, "unit-visuals.uvp", max_descriptor_bytes);
}

std::optional<UnitVisualPack> UnitVisualPack::open(const fs::path& root, std::string& error, std::uint64_t budget) try {
  error.clear();
  std::error_code failure;
  // With a separator at its end, a link would be followed.
  refuse_unless(fs::is_directory(fs::symlink_status(root.has_filename() ? root : root.parent_path(), failure)),
                "unit visual pack root is not a real directory");
  refuse_unless(budget <= max_visual_bytes, "unit visual cache exceeds its memory budget");
  // Resolves links in the directories above the root, since the file checks compare against a
  // canonical root.
  fs::path canonical_root = fs::canonical(root, failure);
  refuse_unless(!failure, "unit visual pack root cannot be resolved");
  UnitVisualPack pack;
  // Throws if the descriptor is refused; the handler below turns that into an error text and no
  // pack.
  pack.impl_ = std::make_shared<Impl>(std::move(canonical_root), budget);
  return pack;
} catch (const std::exception& failure) {
  error = failure.what();
  return std::nullopt;
}

bool UnitVisualPack::has(std::string_view key) const {
  // The descriptor stores its keys in small letters, so the query is lowered to match.
  return impl_ && impl_->listed.bindings.contains(zq::base::lower(key));
}

std::vector<std::string> UnitVisualPack::unit_keys() const {
  std::vector<std::string> keys;
  if (impl_)
    for (const auto& [key, binding] : impl_->listed.bindings) keys.push_back(key);
  return keys;
}

UnitVisualCacheStats UnitVisualPack::cache_stats() const {
  if (!impl_) return {};
  // Takes the mesh counters from the cache under its lock, then adds the catalogue totals, which
  // stay fixed after opening.
  UnitVisualCacheStats stats = impl_->meshes.statistics();
  stats.units = impl_->listed.bindings.size();
  stats.pieces = impl_->listed.pieces;
  stats.surfaces = impl_->listed.surfaces;
  stats.mesh_paths = impl_->listed.mesh_paths;
  return stats;
}

}  // namespace kry::render
