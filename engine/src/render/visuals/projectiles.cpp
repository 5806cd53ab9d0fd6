// Missiles, bombs and torpedoes as small procedural models.
#include "render/visuals/projectiles.h"

#include <bit>
#include <tuple>

#include "base/ascii.h"
#include "base/enum-rows.h"
#include "render/packs/manifest-text.h"
#include "render/scene/mesh-measures.h"
#include "render/visuals/posing.h"
#include "render/visuals/recent-cache.h"

namespace kry::render {
namespace {

using Shape = ProjectileShape;
using zq::base::same_letters;

constexpr std::size_t max_entries = 128;
constexpr float thinnest = 0.00001f, longest = 4096, farthest_shot = 1e7f, rigid_tolerance = 0.001f;

struct Profile {
  std::string_view name;
  Shape shape;
  // The render type is part of the match: "bomb" is found with 6 and "dgun" with 3, while the
  // other rows need 1.
  std::uint8_t variant = 0, render_type = 1;
  ProjectilePart child_part = ProjectilePart::body;  // the body itself: it has no child
};

// Cache keys hold the addresses of these rows, so the table must keep static storage. If two rows
// had the same name and render type, the first would win.
constexpr Profile profiles[] = {
    {"corkbmissl1", Shape::rocket, 3},
    {"depthcharge", Shape::depth_charge},
    {"amdrocket", Shape::interceptor, 0, 1, ProjectilePart::exhaust},
    {"asteroid6", Shape::rock},
    {"ballmiss", Shape::ballistic},
    {"bomb", Shape::bomb, 0, 6},
    {"corshiprckt1", Shape::rocket, 1},
    {"corvrocket", Shape::rocket, 2},
    {"crblmssl", Shape::ballistic, 1},
    {"dgun", Shape::plasma, 0, 3},
    {"empmisl", Shape::ballistic, 2},
    {"fmdmisl", Shape::interceptor, 1},
    {"hail1", Shape::rock, 1},
    {"missile", Shape::missile, 0, 1, ProjectilePart::exhaust},
    {"rocket", Shape::rocket, 0, 1, ProjectilePart::exhaust},
    {"torpedo", Shape::torpedo, 0, 1, ProjectilePart::propeller},
    {"tronmisl", Shape::ballistic, 3},
};

// Models named "projectile_" and three digits.
constexpr struct {
  // Both ends belong to the range, and numbers between the ranges have no profile.
  unsigned first, last;
  std::string_view profile;
} independent_names[] = {
    {3, 6, "bomb"},           {8, 8, "missile"},       {9, 15, "torpedo"},         {22, 23, "dgun"},
    {30, 30, "amdrocket"},    {32, 32, "fmdmisl"},     {34, 35, "depthcharge"},    {45, 45, "corkbmissl1"},
    {100, 109, "missile"},    {112, 115, "missile"},   {117, 117, "amdrocket"},    {118, 118, "fmdmisl"},
    {120, 121, "missile"},    {122, 122, "ballmiss"},  {123, 123, "crblmssl"},     {124, 124, "rocket"},
    {126, 126, "corvrocket"}, {128, 128, "rocket"},    {130, 130, "corshiprckt1"}, {135, 136, "missile"},
    {139, 139, "empmisl"},    {143, 143, "missile"},   {144, 144, "tronmisl"},     {148, 148, "missile"},
    {183, 183, "torpedo"},    {225, 225, "asteroid6"}, {226, 226, "hail1"}};

std::string_view profile_name(std::string_view model) {
  constexpr std::string_view prefix = "projectile_";
  // Anything but the prefix and exactly three more characters is taken as a profile name itself.
  if (model.size() != prefix.size() + 3 || !same_letters(model.substr(0, prefix.size()), prefix)) return model;
  // Text that is no number becomes 0, which lies in no range, so the name comes back unchanged.
  // "projectile_113" gives 113, which falls in 112 to 115 and means "missile".
  const unsigned number = whole_number<unsigned>(model.substr(prefix.size())).value_or(0);
  for (const auto& alias : independent_names)
    if (number >= alias.first && number <= alias.last) return alias.profile;
  return model;
}

const Profile* find_profile(std::string_view model, std::uint8_t render_type) {
  const std::string_view name = profile_name(model);
  for (const Profile& profile : profiles)
    if (profile.render_type == render_type && same_letters(profile.name, name)) return &profile;
  return nullptr;
}

bool solid(const Box& box) {
  const Vec3 size = box.size();
  // The lower limit also refuses boxes whose minimum exceeds their maximum, and protects the
  // divisions by size in `projectile_mesh`. A side of exactly 4096 passes.
  return finite(size) && std::min({size.x, size.y, size.z}) > thinnest && std::max({size.x, size.y, size.z}) <= longest;
}

// Accepts unit axes at right angles, each within 0.001, and no element beyond 1e7 either way.
// Mirrored poses pass, and must: `projectile_piece_frame` returns one, since placing a piece flips
// its z row.
bool rigid(const Mat4& pose) {
  if (!finite_affine(pose) ||
      std::ranges::any_of(pose, [](float element) { return std::abs(element) > farthest_shot; }))
    return false;
  for (unsigned k = 0; k < 3; ++k) {
    const Vec3 axis = column(pose, k);
    if (std::abs(length(axis) - 1) > rigid_tolerance ||
        std::abs(dot(axis, column(pose, (k + 1) % 3))) >= rigid_tolerance)
      return false;
  }
  return true;
}

}  // namespace

// Not called by the engine.
std::span<const std::string_view> projectile_model_names() {
  // The returned span points into this array, so it must outlive the call.
  static constexpr auto names = [] {
    std::array<std::string_view, std::size(profiles)> all;
    std::ranges::transform(profiles, all.begin(), &Profile::name);
    return all;
  }();
  return names;
}

// Not called by the engine.
bool projectile_model_supported(std::string_view model, std::uint8_t render_type) {
  return find_profile(model, render_type) != nullptr;
}

std::string_view projectile_append_diagnostic(ProjectileAppend result) {
  constexpr zq::base::EnumRow<ProjectileAppend, std::string_view> texts[] = {
      {ProjectileAppend::appended, "replacement projectile appended"},
      {ProjectileAppend::unregistered_model, "unregistered projectile model or render type"},
      {ProjectileAppend::unregistered_part, "unregistered projectile child role"},
      {ProjectileAppend::invalid_pose, "invalid projectile dimensions or rigid pose"},
      {ProjectileAppend::flight_ended, "projectile child flight time ended"},
      {ProjectileAppend::allocation_failed, "projectile geometry allocation failed"}};
  static_assert(zq::base::rows_in_order(texts));
  return zq::base::said_or(texts, result, "invalid projectile append result");
}

Mat4 projectile_piece_frame(Vec3 position, zq::sim::model_runtime::RotationWords angles,
                            zq::formats::objects3d::FixedVector3 offset) {
  // The offset is applied before the turn, and the position last. With zero angles, a stored
  // offset of 65536 along z ends at `position.z + 1`, because `model_point` and the placement each
  // flip it; the same offset along x ends at `position.x - 1`.
  return placed_piece_matrix(multiply(piece_matrix(angles, {}), translation(model_point(offset))), position);
}

struct ProjectileVisuals::Impl {
  using BoxBits = std::array<std::uint32_t, 6>;
  using Key = std::tuple<const Profile*, ProjectilePart, BoxBits>;
  struct Entry {
    std::shared_ptr<const Mesh> mesh;
    std::shared_ptr<const Material> material;
  };

  // The reference points into the cache and holds until the entry is evicted or cleared, so use it
  // before asking for another.
  const Entry& entry_for(const Profile& profile, ProjectilePart part, const Box& box) {
    const Key key{&profile, part, std::bit_cast<BoxBits>(box)};
    if (const Entry* known = entries.find(key)) return *known;
    const Entry entry{std::make_shared<const Mesh>(projectile_mesh(profile.shape, profile.variant, part, box)),
                      std::make_shared<const Material>(projectile_material(profile.shape, part))};
    // Only the mesh counts toward the byte limit; the material is kept with it but not charged.
    return entries.insert(key, entry, mesh_bytes(*entry.mesh));
  }

  RecentCache<Key, Entry> entries{max_entries, ProjectileVisuals::max_bytes};
  // Flights that have ended and failed allocations are not counted here.
  std::uint64_t instances = 0, unregistered_models = 0, unregistered_parts = 0, invalid_poses = 0;
};

// This and the next three are defined after `Impl`, because the `unique_ptr` in the header cannot
// destroy an incomplete type.
ProjectileVisuals::ProjectileVisuals() : impl_(std::make_unique<Impl>()) {}
ProjectileVisuals::ProjectileVisuals(ProjectileVisuals&&) noexcept = default;
ProjectileVisuals& ProjectileVisuals::operator=(ProjectileVisuals&&) noexcept = default;
ProjectileVisuals::~ProjectileVisuals() = default;

// The handler covers the whole body, so a failed allocation becomes a result. If the scene's list
// is what fails to grow, a mesh just built stays in the cache for the next try.
ProjectileAppend ProjectileVisuals::append(Scene& scene, const ProjectileSource& source) try {
  // A moved-from object has no `Impl`.
  if (!impl_) return ProjectileAppend::allocation_failed;
  const auto counted = [](std::uint64_t& counter, ProjectileAppend result) {
    ++counter;
    return result;
  };
  const Profile* profile = find_profile(source.model, source.render_type);
  if (!profile) return counted(impl_->unregistered_models, ProjectileAppend::unregistered_model);
  if (source.part != ProjectilePart::body) {
    // A profile without a child has `body` here, so it refuses every child part.
    if (source.part != profile->child_part)
      return counted(impl_->unregistered_parts, ProjectileAppend::unregistered_part);
    // This comes after the check of the part, so a wrong part is reported even when the flight is
    // over.
    if (!source.in_flight) return ProjectileAppend::flight_ended;
  }
  const Box box{source.minimum, source.maximum};
  if (!solid(box) || !rigid(source.pose)) return counted(impl_->invalid_poses, ProjectileAppend::invalid_pose);
  const Impl::Entry& entry = impl_->entry_for(*profile, source.part, box);
  // Copies of the shared pointers go into the scene, and the instance is counted only once it is
  // there.
  scene.instances.push_back({.mesh = entry.mesh, .model = source.pose, .material = entry.material});
  return counted(impl_->instances, ProjectileAppend::appended);
} catch (const std::bad_alloc&) {
  return ProjectileAppend::allocation_failed;
}

std::size_t ProjectileVisuals::cache_size() const { return impl_ ? impl_->entries.size() : 0; }

ProjectileVisuals::Statistics ProjectileVisuals::statistics() const {
  if (!impl_) return {};
  const CacheCounters& cache = impl_->entries.counters();
  // The values are matched to `Statistics` by position and share one type, so the compiler would
  // not notice a swap.
  return {cache.cache_hits,     cache.meshes_built,         cache.evictions,
          impl_->instances,     impl_->unregistered_models, impl_->unregistered_parts,
          impl_->invalid_poses, cache.retained_bytes,       cache.peak_retained_bytes};
}

void ProjectileVisuals::clear() {
  // A fresh `Impl` resets the counters along with the cache; meshes still in a scene live on.
  if (impl_) *impl_ = {};
}

}  // namespace kry::render
