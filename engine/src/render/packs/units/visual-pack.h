// A unit visual pack: a folder of prepared meshes that stand in for the game's own models.
#pragma once

#include <filesystem>
#include <functional>
#include <string_view>

#include "render/packs/units/visual-model.h"

namespace kry::render {

// The most that a pack's cache, one model or one mesh may hold.
inline constexpr std::uint64_t max_visual_bytes = 128 << 20;

struct UnitVisualCacheStats {
  std::uint64_t units = 0, pieces = 0, surfaces = 0, mesh_paths = 0;
  std::uint64_t decoded_meshes = 0, decoded_bytes = 0;
  std::uint64_t retained_bytes = 0;  // held by the cache
  std::uint64_t live_bytes = 0;      // held by anyone
  std::uint64_t mesh_requests = 0, budget_bytes = 0;
};

// Null when there is no such material, with or without a reason.
using MaterialResolver = std::function<std::shared_ptr<const Material>(std::string_view key, std::string& error)>;

// Copies share one state; any thread may ask.
class UnitVisualPack {
 public:
  // Reads "unit-visuals.uvp"; meshes are read when a unit is resolved.
  static std::optional<UnitVisualPack> open(const std::filesystem::path& root, std::string& error,
                                            std::uint64_t budget = max_visual_bytes);

  bool has(std::string_view key) const;
  std::vector<std::string> unit_keys() const;  // in small letters, sorted
  UnitVisualCacheStats cache_stats() const;

  // Null without an error for a unit that is not listed; null with one when the pack was made for another model, is
  // damaged or has changed.
  std::shared_ptr<const UnitVisualModel> resolve(const UnitModelIdentity& identity, const MaterialResolver& resolver,
                                                 std::string& error) const;

  struct Impl;

 private:
  std::shared_ptr<Impl> impl_;
};

}  // namespace kry::render
