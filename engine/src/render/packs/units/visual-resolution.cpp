// Resolving a unit: the proof that a pack was made for this very model, then its materials and meshes.
#include <chrono>
#include <iostream>
#include <set>
#include <sstream>

#include "base/ascii.h"
#include "platform/environment.h"
#include "render/packs/manifest-text.h"
#include "render/packs/units/visual-pack-state.h"
#include "render/scene/mesh-measures.h"

namespace kry::render {
namespace {

using Clock = std::chrono::steady_clock;
using zq::base::lower;

// Counts on the steady clock, so setting the system time during a load cannot bend a duration.
double milliseconds_since(Clock::time_point start) {
  return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

// Adds its lifetime to a sum, also when a step throws.
struct Stopwatch {
  // Refers to a sum that must outlive the stopwatch. The sums belong to the profile, which
  // outlives the step being timed.
  double& milliseconds;
  Clock::time_point start = Clock::now();
  ~Stopwatch() { milliseconds += milliseconds_since(start); }
};

// Where the time of one resolution went; printed at its end when loading is profiled.
struct ResolutionProfile {
  // Refers to the caller's unit key, so the identity has to outlive the profile.
  std::string_view detail;
  // Stays false when a step throws, so a refused resolution is printed with accepted=0.
  bool accepted = false;
  Clock::time_point start = Clock::now();
  double descriptor_ms = 0, material_ms = 0, mesh_ms = 0, verification_ms = 0;
  std::uint64_t material_calls = 0, mesh_paths = 0;

  // Runs during unwinding too, so a resolution that failed still leaves its line.
  ~ResolutionProfile() {
    // Read once, when the first profile ends; a later change of the variable has no effect in the
    // same process.
    static const bool enabled = zq::platform::environment_value("KRY_PROFILE_LOADING") == "1";
    if (!enabled) return;
    std::ostringstream line;
    line << "loading phase=unit-visual.resolve-detail event=end detail=" << detail
         << " elapsed_ms=" << milliseconds_since(start) << " descriptor_ms=" << descriptor_ms
         << " material_ms=" << material_ms << " mesh_ms=" << mesh_ms << " verification_ms=" << verification_ms
         << " material_calls=" << material_calls << " mesh_paths=" << mesh_paths << " accepted=" << accepted << '\n';
    std::cout << line.view() << std::flush;
  }
};

// Parents are compared as unsigned 32-bit numbers: a listed parent of -1 matches 4294967295.
bool same_piece(const UnitVisualPiece& listed, const UnitPieceIdentity& piece) {
  return listed.name == piece.name && static_cast<std::uint32_t>(listed.parent) == piece.parent &&
         listed.vertex_count == piece.vertex_count && listed.primitive_count == piece.primitive_count;
}

void check_identity(const UnitVisualModel& listed, const UnitModelIdentity& identity) {
  // Small letters are made on the caller's side alone, so the listed signature must already be in
  // them. The equal piece counts are also needed by the loop below.
  refuse_unless(
      lower(identity.source_signature) == listed.source_signature && identity.pieces.size() == listed.pieces.size(),
      "unit visual original model signature or piece count mismatch");
  // With equal counts, indices in range and no index twice, every listed piece is matched exactly
  // once, in whatever order the caller names them. For three pieces, 2, 0, 1 can pass, while 0, 0,
  // 1 is refused at the second 0. The range is tested before the index is used on the list.
  std::set<std::uint32_t> matched;
  for (const UnitPieceIdentity& piece : identity.pieces)
    refuse_unless(piece.index < listed.pieces.size() && matched.insert(piece.index).second &&
                      same_piece(listed.pieces[piece.index], piece),
                  "unit visual original piece topology or name mismatch");
}

// The work of one resolve call. It keeps references to the pack, the identity and the resolver, so
// it must not outlive that call. Its two maps make surfaces that name the same material or path
// share one result.
class Resolution {
 public:
  Resolution(UnitVisualPack::Impl& pack, const UnitModelIdentity& identity, const MaterialResolver& resolver)
      : pack_(pack), identity_(identity), resolver_(resolver), profile_{identity.unit_key} {}

  std::shared_ptr<const UnitVisualModel> run(const ModelBinding& binding) {
    // The bindings come from the descriptor as it was at opening, so a newer one on disk must be
    // refused before they are used.
    check_descriptor("unit visual descriptor changed after opening; reopen the pack");
    check_identity(binding.model, identity_);
    // The listed model is shared by all callers, so materials and meshes go into a copy.
    auto model = std::make_shared<UnitVisualModel>(binding.model);
    // The paths are looked up by the piece's identity, not by its place in the list, and then by
    // the surface's place in the piece.
    for (UnitVisualPiece& piece : model->pieces)
      for (std::size_t k = 0; k < piece.surfaces.size(); ++k) fill(piece.surfaces[k], binding.paths[piece.identity][k]);
    // Files may be replaced while others are still being read. Checking meshes and descriptor
    // again after the last one keeps a mixture of two packs from being handed out.
    check_meshes();
    check_descriptor("unit visual descriptor changed during resolution");
    profile_.accepted = true;
    return model;
  }

 private:
  void check_descriptor(const char* refusal) {
    const Stopwatch watch{profile_.descriptor_ms};
    refuse_unless(pack_.read_descriptor() == pack_.descriptor, refusal);
  }

  // The cache refuses a file that has changed since it was decoded.
  void check_meshes() {
    const Stopwatch watch{profile_.verification_ms};
    // Each path is in the map once, so a mesh used by several surfaces is checked once. The
    // returned mesh is not needed; a refusal throws.
    for (const auto& [path, mesh] : meshes_) pack_.meshes.mesh(pack_.root, path);
  }

  void fill(UnitVisualSurface& surface, const LevelPaths& paths) {
    surface.material = material(surface.material_key);
    // Has room for three levels, so a LevelPaths must not be longer. A level without a mesh keeps
    // the count 0.
    std::array<std::size_t, 3> indices{};
    // Levels run from fine to coarse, and the first empty path ends them; a path after a gap is
    // not read.
    for (std::size_t level = 0; level < paths.size() && !paths[level].empty(); ++level) {
      surface.meshes[level] = mesh(paths[level]);
      indices[level] = surface.meshes[level].mesh->indices.size();
    }
    // Index counts of 900, 300 and 0 pass, the last level being absent; 900, 1200 and 0 are
    // refused.
    refuse_unless(indices[1] <= indices[0] && indices[2] <= indices[1],
                  "unit visual lower-detail meshes increase triangle counts");
  }

  std::shared_ptr<const Material> material(const std::string& key) {
    // Makes an empty entry for a new key. If the resolver then fails, the whole resolution ends,
    // so the empty entry is not met again.
    auto& known = materials_[key];
    if (known) return known;
    refuse_unless(resolver_ != nullptr, "unit visual material resolver is unavailable");
    ++profile_.material_calls;
    const Stopwatch watch{profile_.material_ms};
    std::string reason;
    known = resolver_(key, reason);
    // Only the missing material counts as failure; a reason given along with a material is
    // ignored.
    if (!known) throw PackRefusal(reason.empty() ? "unit visual material binding is missing" : reason);
    return known;
  }

  UnitVisualMesh mesh(const std::string& path) {
    UnitVisualMesh& known = meshes_[path];
    if (known.mesh) return known;
    ++profile_.mesh_paths;
    const Stopwatch watch{profile_.mesh_ms};
    known = pack_.meshes.mesh(pack_.root, path);
    // Counted once for each path: two surfaces that share a mesh of 40 MiB add 40, not 80.
    geometry_bytes_ += mesh_bytes(*known.mesh);
    // The limit of 134217728 bytes is for the whole model and is tested after each load, so the
    // mesh that exceeds it has already been decoded.
    refuse_unless(geometry_bytes_ <= max_visual_bytes, "unit visual model exceeds its geometry memory budget");
    return known;
  }

  UnitVisualPack::Impl& pack_;
  const UnitModelIdentity& identity_;
  const MaterialResolver& resolver_;
  // Declared before the maps and so destroyed after them: the elapsed time includes letting go of
  // their contents.
  ResolutionProfile profile_;
  std::map<std::string, std::shared_ptr<const Material>> materials_;
  std::map<std::string, UnitVisualMesh> meshes_;
  std::uint64_t geometry_bytes_ = 0;
};

}  // namespace

// The try block spans the whole body, so every std::exception from a check, the resolver or the
// cache ends as a null result with its text in the error.
std::shared_ptr<const UnitVisualModel> UnitVisualPack::resolve(const UnitModelIdentity& identity,
                                                               const MaterialResolver& resolver,
                                                               std::string& error) const try {
  error.clear();
  const std::string key = lower(identity.unit_key);
  refuse_unless(impl_ && plain_name(key), "unit visual caller identity is invalid");
  const auto binding = impl_->listed.bindings.find(key);
  // The error was cleared above, so the caller can tell an unlisted unit from a refused one.
  if (binding == impl_->listed.bindings.end()) return nullptr;
  // The temporary lives to the end of this statement, so its profile is printed before the caller
  // gets the model.
  return Resolution{*impl_, identity, resolver}.run(binding->second);
} catch (const std::exception& failure) {
  error = failure.what();
  return nullptr;
}

}  // namespace kry::render
