// A map's features as solid models.
#include "render/visuals/scenery.h"

#include <bit>
#include <chrono>
#include <tuple>

#include "base/ascii.h"
#include "render/packs/manifest-text.h"
#include "render/packs/material-pack.h"
#include "render/scene/mesh-measures.h"
#include "render/visuals/recent-cache.h"
#include "render/visuals/scenery-registry.h"
#include "render/visuals/shape-random.h"

namespace kry::render {
namespace {

using Family = SceneryFamily;

// Decides which solid model stands in for a map feature and adds it to a scene. `replacement_for`
// settles identity, material and size, from the registry or from the built-in rules, and the
// material key, the bounds and `append` all go through it, so they agree on what is replaced.
// `append` then gets its material and meshes from two caches in `Impl`, which are filled on a
// miss. Moving a `SceneryVisuals` leaves the source without an `Impl`, so the methods test for
// one.
constexpr std::size_t max_mesh_sets = 288, max_mesh_bytes = SceneryVisuals::max_bytes, max_materials = 128;
constexpr float cell_size = 16, footprint_share = 0.9f, frame_share = 0.95f;
constexpr float greatest_own_height = 127;  // a feature's definition cannot say more; a registry can
constexpr std::string_view built_in_material = "texture:terrain-rock";

// Names are a prefix, two digits from 1 to `last`, and a suffix.
constexpr struct {
  // Matched with exact case, so the two spellings of a hit rock have a row each. "MarsRock03" and
  // "MarsRock03Hit" give the same identity.
  std::string_view description, prefix, suffix;
  std::uint32_t last;
  Family family;
} built_in_rules[] = {{"Rock", "MarsRock", "", 38, Family::rock},
                      {"Rock", "marsrock", "hit", 5, Family::rock},
                      {"Rock", "MarsRock", "Hit", 5, Family::rock},
                      {"Plant", "MarsPlant", "", 8, Family::plant},
                      {"Burnt Plant", "MarsPlant", "Crisp", 8, Family::burnt},
                      {"Metal Deposit", "MarsMetal", "", 3, Family::ore}};

// How tall a model may be.
struct Stature {
  // Shares of the sprite's height above the ground and of the footprint's longer side.
  // `dimensions` takes the smaller result.
  float of_sprite, of_footprint;
};

Stature stature(Family family) {
  switch (family) {
    case Family::tree:
    case Family::palm:
    case Family::spire:
    case Family::metal_tower:
    case Family::kelp:
    case Family::crystal:
      return {0.65f, 3};
    case Family::plant:
      return {0.65f, 1.5f};
    case Family::burnt:
      return {0.4f, 0.85f};
    case Family::ore:
      return {0.55f, 0.2f};
    case Family::rock:
      return {0.85f, 0.2f};
    case Family::crater:
      return {0.85f, 0.045f};
    case Family::vent:
      return {0.85f, 0.1f};
    case Family::glyph:
      return {0.85f, 0.015f};
    default:
      return {0.85f, 0.85f};
  }
}

// False for a NaN, as its comparisons fail, and for an infinity between finite bounds.
template <class... Values>
bool within(float low, float high, Values... values) {
  return ((values >= low && values <= high) && ...);
}

// What stands in for one feature.
struct Replacement {
  SceneryIdentity identity;
  // Points into the registry's entry or at the built-in constant, so it must not outlive the
  // registry.
  std::string_view material;
  // Empty when the source's measurements are out of range. The feature then still has a material
  // key, but no valid bounds, and `append` refuses it.
  std::optional<SceneryDimensions> size;
};

// An empty registry leaves it to the built-in rules.
std::optional<Replacement> replacement_for(const SceneryRegistry& registry, ScenerySource source) {
  // One registered feature is enough to switch the built-in rules off for all others.
  if (registry.empty()) {
    const auto identity = identify(source);
    if (!identity) return std::nullopt;
    return Replacement{*identity, built_in_material, dimensions(source, identity->family)};
  }
  const auto entry = registry.find(zq::base::lower(source.name));
  // The name ignores case, the description does not.
  if (entry == registry.end() || entry->second.description != source.description) return std::nullopt;
  const RegisteredFeature& feature = entry->second;
  // The map's own height stands unless the registry gives one that a definition could not hold:
  // 300 replaces it, 90 is ignored. `source` is a copy, so the caller's stays as it was.
  if (feature.height > greatest_own_height) source.height = feature.height;
  return Replacement{feature.identity, feature.material, dimensions(source, feature.identity.family)};
}

SceneryBounds bounds_in(const SceneryRegistry& registry, const ScenerySource& source) {
  const auto replacement = replacement_for(registry, source);
  if (!replacement || !replacement->size) return {};
  const Vec3 half = Vec3{replacement->size->width, replacement->size->height, replacement->size->depth} / 2;
  // A model stands on its position, so the centre lies half its height above. The radius is half
  // the box's diagonal.
  return {source.position + Vec3{0, half.y, 0}, half, length(half), true};
}

bool opaque_surface(const Material& material) {
  const Vec4 color = material.base_color;
  // An alpha from 0.99 passes here and is set to exactly 1 in `derived_material`.
  return material.base_color_map && within(0, 8, color.x, color.y, color.z) && std::isfinite(color.w) &&
         color.w >= 0.99f && opaque_pack_texture(*material.base_color_map);
}

// Without a registry the material is the ground's rock, of which only the colour suits a feature.
Material derived_material(Material material, Family family, bool registered) {
  material.terrain_layers = nullptr;
  material.volume_kind = EffectKind::none;
  material.unlit = material.translucent = false;
  material.repeat = true;
  material.alpha_cutoff = Material{}.alpha_cutoff;
  material.base_color.w = 1;
  // The mesh's own coordinates repeat every 24 units. A registered material with a repeat length
  // of 12 gets a scale of 2 and so repeats every 12; without a usable length it keeps 24.
  const float scale =
      registered && within(1, 4096, material.repeat_length) ? scenery_texture_repeat / material.repeat_length : 1;
  material.uv_scale = {scale, scale};
  material.uv_offset = {};
  if (registered) return material;
  material.normal_map = material.orm_map = material.emissive_map = nullptr;
  material.metallic = family == Family::ore ? 0.18f : 0;
  material.roughness = family == Family::ore ? 0.87f : family == Family::rock ? 0.91f : 0.98f;
  return material;
}

}  // namespace

// Equal names at equal x and z give equal seeds; y plays no part. With four seeds to a name,
// features of equal identity and size share at most four mesh sets.
std::uint64_t scenery_occurrence_seed(std::string_view name, Vec3 position) {
  // Without a usable place the name alone decides.
  if (!finite(position)) return name_seed(name);
  ShapeRandom place{std::uint64_t{std::bit_cast<std::uint32_t>(position.z)} << 32 |
                    std::bit_cast<std::uint32_t>(position.x)};
  return name_seed(name) ^ (place.next() & 3) * ShapeRandom::step;
}

std::optional<SceneryIdentity> identify(const ScenerySource& source) {
  const std::string_view name = source.name;
  for (const auto& rule : built_in_rules) {
    // The exact length guarantees that two characters lie between prefix and suffix, so `substr`
    // below stays in range.
    if (source.description != rule.description || name.size() != rule.prefix.size() + 2 + rule.suffix.size()) continue;
    if (!name.starts_with(rule.prefix) || !name.ends_with(rule.suffix)) continue;
    // Text that is not a number becomes 0 and fails the range test, as does 39 for "MarsRock39".
    const std::uint32_t variant = whole_number<std::uint32_t>(name.substr(rule.prefix.size(), 2)).value_or(0);
    if (variant >= 1 && variant <= rule.last) return SceneryIdentity{rule.family, variant};
  }
  return std::nullopt;
}

// Not called by the engine.
SceneryBounds scenery_bounds(const ScenerySource& source) { return bounds_in({}, source); }

std::optional<SceneryDimensions> dimensions(const ScenerySource& source, Family family) {
  if (!within(-1e7f, 1e7f, source.position.x, source.position.y, source.position.z) ||
      !within(1, 16, source.footprint_x, source.footprint_z) || !within(0, 2048, source.height) ||
      !within(1, 2048, source.frame_width, source.frame_height) ||
      !within(-4096, 4096, source.frame_origin_x, source.frame_origin_y))
    return std::nullopt;
  const float span = cell_size * std::max(source.footprint_x, source.footprint_z);
  const bool origin_inside = source.frame_origin_y > 0 && source.frame_origin_y <= source.frame_height;
  // Counts the sprite's rows above its origin, or the whole frame if the origin lies outside it.
  const float above_ground = origin_inside ? source.frame_origin_y : source.frame_height;
  const Stature limit = stature(family);
  // A height from the source overrides both limits. Otherwise a rock on 2 by 2 cells with 40 rows
  // above the ground gets min(0.2 * 32, 0.85 * 40) = 6.4.
  const float height =
      source.height > 0 ? source.height : std::min(limit.of_footprint * span, limit.of_sprite * above_ground);
  // The sprite limits the width but not the depth. The least height of 1 matters for flat
  // families: a glyph on one cell would get 0.24 at most.
  return SceneryDimensions{std::min(frame_share * source.frame_width, footprint_share * cell_size * source.footprint_x),
                           std::max(height, 1.0f), footprint_share * cell_size * source.footprint_z};
}

struct SceneryVisuals::Impl {
  using MeshKey = std::tuple<SceneryIdentity, std::uint64_t, SceneryDimensions>;
  using MaterialKey = std::pair<std::shared_ptr<const Material>, Family>;

  // Null if the base is not opaque; that answer is not cached, so it is worked out again each
  // time. The key's shared pointer keeps the base alive, so its address cannot pass to another
  // material while the entry exists. The result also depends on whether a registry is set, which
  // the key can leave out because `configure` replaces the caches too.
  std::shared_ptr<const Material> material_for(const std::shared_ptr<const Material>& base, Family family) {
    const MaterialKey key{base, family};
    if (const auto* known = materials.find(key)) return *known;
    if (!opaque_surface(*base)) return nullptr;
    return materials.insert(key, std::make_shared<const Material>(derived_material(*base, family, !registry.empty())));
  }

  std::shared_ptr<const MeshLods> meshes_for(SceneryIdentity identity, std::uint64_t seed, SceneryDimensions size) {
    const MeshKey key{identity, seed, size};
    if (const auto* known = meshes.find(key)) return *known;
    const auto start = std::chrono::steady_clock::now();
    const float side = std::max({size.width, size.height, size.depth});
    // Switching distances grow with the longest side: 32 units give 0, 256 and 640.
    MeshLods lods{.distances = {0, 8 * side, 20 * side}};
    std::uint64_t bytes = 0;
    for (unsigned level = 0; level < lods.meshes.size(); ++level) {
      lods.meshes[level] = std::make_shared<const Mesh>(scenery_mesh(identity, seed, size, level));
      bytes += mesh_bytes(*lods.meshes[level]);
    }
    // Cache hits return earlier, so this adds up building time alone.
    construction_ms += std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
    return meshes.insert(key, std::make_shared<const MeshLods>(std::move(lods)), bytes);
  }

  SceneryRegistry registry;  // empty until configured
  // Scene instances share ownership, so an evicted set lives on until the last of them is gone.
  RecentCache<MeshKey, std::shared_ptr<const MeshLods>> meshes{max_mesh_sets, max_mesh_bytes};
  RecentCache<MaterialKey, std::shared_ptr<const Material>> materials{max_materials};
  std::uint64_t instances = 0;
  std::array<std::uint64_t, 3> triangles{};
  double construction_ms = 0;
};

SceneryVisuals::SceneryVisuals() : impl_(std::make_unique<Impl>()) {}
SceneryVisuals::SceneryVisuals(SceneryVisuals&&) noexcept = default;
SceneryVisuals& SceneryVisuals::operator=(SceneryVisuals&&) noexcept = default;
SceneryVisuals::~SceneryVisuals() = default;

bool SceneryVisuals::configure(const std::filesystem::path& registry, std::string& error) try {
  error.clear();
  // The new state is filled completely before it takes the old one's place, so a refused file
  // leaves registry, caches and statistics as they were. Success starts with empty caches and zero
  // counts.
  auto fresh = std::make_unique<Impl>();
  fresh->registry = read_scenery_registry(registry);
  impl_ = std::move(fresh);
  return true;
} catch (const std::exception& failure) {
  error = failure.what();
  return false;
}

void SceneryVisuals::clear() {
  // The registry is moved into the fresh state before that is assigned back; everything else
  // returns to its initial value.
  if (impl_) *impl_ = Impl{.registry = std::move(impl_->registry)};
}

std::string_view SceneryVisuals::material_key(const ScenerySource& source) const {
  const auto replacement = impl_ ? replacement_for(impl_->registry, source) : std::nullopt;
  return replacement ? replacement->material : std::string_view{};
}

SceneryBounds SceneryVisuals::bounds(const ScenerySource& source) const {
  return impl_ ? bounds_in(impl_->registry, source) : SceneryBounds{};
}

bool SceneryVisuals::append(Scene& scene, const ScenerySource& source,
                            const std::shared_ptr<const Material>& base) try {
  // An object that was moved from starts again with the built-in rules.
  if (!impl_) impl_ = std::make_unique<Impl>();
  const auto replacement = replacement_for(impl_->registry, source);
  if (!replacement || !replacement->size || !base) return false;
  // Settled before the meshes, so that a refused material costs no building.
  const auto material = impl_->material_for(base, replacement->identity.family);
  if (!material) return false;
  const auto lods = impl_->meshes_for(replacement->identity, source.seed, *replacement->size);
  scene.instances.push_back({.mesh = lods->meshes[0],
                             .model = translation(source.position),
                             .material = material,
                             .lods = lods,
                             .lod_center = source.position + lods->meshes[0]->bounds_center});
  ++impl_->instances;
  // Adds the triangles of every level for each instance, whichever level is drawn and whether or
  // not the meshes came from the cache.
  for (unsigned level = 0; level < lods->meshes.size(); ++level)
    impl_->triangles[level] += lods->meshes[level]->indices.size() / 3;
  return true;
} catch (const std::bad_alloc&) {
  // Running out of memory leaves the feature unreplaced; other exceptions pass to the caller.
  return false;
}

// Zero means that the built-in rules apply.
std::size_t SceneryVisuals::registered_features() const { return impl_ ? impl_->registry.size() : 0; }
std::size_t SceneryVisuals::cache_size() const { return impl_ ? impl_->meshes.size() : 0; }
// Not called by the engine.
std::size_t SceneryVisuals::material_cache_size() const { return impl_ ? impl_->materials.size() : 0; }

SceneryVisuals::Statistics SceneryVisuals::statistics() const {
  if (!impl_) return {};
  const CacheCounters& cache = impl_->meshes.counters();
  // Filled by position, so this must follow the order of the fields in `Statistics`. The cache
  // figures are those of the meshes, not of the materials.
  return {cache.cache_hits,     cache.meshes_built,        cache.evictions,  impl_->instances,
          cache.retained_bytes, cache.peak_retained_bytes, impl_->triangles, impl_->construction_ms};
}

}  // namespace kry::render
