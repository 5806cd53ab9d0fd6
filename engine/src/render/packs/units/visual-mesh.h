// The ".uvm" meshes of a unit visual pack: decoded on first use, and shared for as long as anyone holds them.
#pragma once

#include <filesystem>
#include <list>
#include <map>
#include <mutex>
#include <string_view>

#include "render/packs/units/visual-pack.h"

namespace kry::render {

// Throws `PackRefusal`.
UnitVisualMesh parse_unit_mesh(std::string_view text);

// Any thread may ask; files are decoded one at a time.
class VisualMeshCache {
 public:
  // Keeps the most recently used meshes alive within `budget_bytes`.
  explicit VisualMeshCache(std::uint64_t budget_bytes) { counters_.budget_bytes = budget_bytes; }

  // Throws `PackRefusal`, also for a file that has changed since it was decoded.
  UnitVisualMesh mesh(const std::filesystem::path& root, std::string_view relative);

  // Fills the counts of meshes only.
  UnitVisualCacheStats statistics() const;

 private:
  struct FileStamp {
    std::filesystem::path path;
    std::uint64_t size = 0;
    std::filesystem::file_time_type written;
    bool operator==(const FileStamp&) const = default;
  };
  struct CachedMesh {
    std::weak_ptr<const Mesh> weak;
    std::shared_ptr<const Mesh> retained;  // while it is in `recent_`
    Vec3 min, max;
    FileStamp stamp;
    std::uint64_t bytes = 0;
    std::list<CachedMesh*>::iterator place;
  };

  static FileStamp stamp_of(const std::filesystem::path& root, std::string_view relative);
  void retain(CachedMesh& entry, const std::shared_ptr<const Mesh>& mesh);

  mutable std::mutex mutex_;
  std::map<std::filesystem::path, CachedMesh> entries_;
  std::list<CachedMesh*> recent_;  // the latest first
  UnitVisualCacheStats counters_;
};

}  // namespace kry::render
