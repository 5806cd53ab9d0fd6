// Everything that one frame draws. What lies behind a shared pointer never changes once it is published, so a copy
// of a scene may go to another thread. Colour images, vertex colours, tints and the clear colour are sRGB; the colours
// of lights, sky, haze and emission are linear.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "render/scene/math.h"

namespace kry::render {

struct PhotographicEnvironment;

struct Vertex {
  Vec3 position{};
  Vec3 normal{0, 1, 0};
  Vec4 color{1, 1, 1, 1};
  Vec2 uv{};
};
static_assert(sizeof(Vertex) == 48, "this is the layout of a vertex buffer");

struct Mesh {
  std::vector<Vertex> vertices{};
  std::vector<std::uint32_t> indices{};  // three to a triangle
  std::uint64_t revision = 0;            // raised by an owner who rebuilds the mesh in place
  Vec3 bounds_center{};
  float bounds_radius = -1;  // negative: no bounds
};

// Gives the mesh the sphere about the middle of its vertices' box, or no bounds when it has no vertex.
void fit_bounds(Mesh& mesh);

// One surface at three levels of falling detail.
struct MeshLods {
  std::array<std::shared_ptr<const Mesh>, 3> meshes{};
  std::array<float, 3> distances{};  // where each level begins: 0, then rising
  bool strict = false;               // an absent level draws nothing, instead of the instance's own mesh
};

inline constexpr std::uint32_t max_texture_side = 16384;

struct Texture {
  std::uint32_t width = 0, height = 0;
  std::vector<std::uint8_t> pixels{};  // R, G, B, A; the first row lies at v = 0
  bool mipmaps = true;
};

enum class EffectKind : std::uint8_t { none, smoke, fire, explosion, spark, dust, water, wisp };

// Three blended grounds, in the order rock, dust, gravel.
struct TerrainLayers {
  std::array<std::shared_ptr<const Texture>, 3> albedo_maps{}, normal_maps{}, orm_maps{};
  std::array<float, 3> inverse_repeat{1.0f / 64, 1.0f / 96, 1.0f / 40};  // repeats to the world unit
  std::array<float, 3> roughness{0.82f, 0.96f, 0.9f};
  std::array<float, 3> metallic{0, 0, 0};
  std::array<float, 3> normal_strength{1, 1, 1};
  std::array<float, 3> occlusion_strength{1, 1, 1};
  float min_height = 0, max_height = 256;
  float slope_sharpness = 4;
};

struct Material {
  std::shared_ptr<const Texture> base_color_map{};  // replaces the instance's texture on the physical path
  std::shared_ptr<const Texture> normal_map{};
  std::shared_ptr<const Texture> orm_map{};  // occlusion, roughness, metallic
  std::shared_ptr<const Texture> emissive_map{};
  Vec4 base_color{1, 1, 1, 1};
  Vec3 emissive_color{1, 1, 1};
  float metallic = 0;
  float roughness = 0.8f;
  float normal_strength = 1;
  float occlusion_strength = 1;
  float repeat_length = 0;      // world length of one repeat as a terrain layer; 0: not given
  float emissive_strength = 1;  // without an emissive map nothing is emitted
  float alpha_cutoff = 0.01f;
  Vec2 uv_scale{1, 1};
  Vec2 uv_offset{};
  bool unlit = false;
  bool repeat = false;
  bool translucent = false;
  std::shared_ptr<const TerrainLayers> terrain_layers{};  // needs the physical path
  EffectKind volume_kind = EffectKind::none;
};

// A map's height field. Sample (column i, row j) is element j * width + i, at x = i * cell_size, z = j * cell_size.
struct Terrain {
  std::uint32_t width = 0, height = 0;
  float cell_size = 16;
  std::vector<float> heights{};
  std::vector<Vec4> colors{};  // used only when there is one for every sample
};

// The colouring of a model under construction. An alpha of -1 leaves the surface its own colour.
struct BuildEffect {
  Vec4 construction_parameters{};  // threshold step 0 to 255, offset, base height, 0 for no effect
  Vec4 construction_above{0, 0, 0, -1};
  Vec4 construction_below{0, 0, 0, -1};
  Vec4 construction_band{0, 0, 0, -1};
  bool operator==(const BuildEffect&) const = default;
};

struct PointLight {
  Vec3 position{};
  float radius = 1;
  Vec3 color{};
  float intensity = 1;
};

// Which piece of which unit an instance shows, for a motion recorder that observes the drawing.
struct RecordedPiece {
  std::uint32_t subject = 0, piece = 0, surface = 0;
  Mat4 piece_matrix = identity();
  Mat4 surface_matrix = identity();
};

// Values of `Instance::billboard`; any other leaves the model matrix as it is.
inline constexpr std::uint8_t billboard_facing = 1;
inline constexpr std::uint8_t billboard_beam = 2;  // turns about its own x axis only

struct Instance {
  std::shared_ptr<const Mesh> mesh{};
  Mat4 model = identity();
  Vec4 tint{1, 1, 1, 1};
  std::uint32_t pick_id = 0;  // the unit shown; 0: not pickable
  std::shared_ptr<const Texture> texture{};
  bool translucent = false;  // drawn after all that is opaque; casts no shadow
  BuildEffect build_effect{};
  std::shared_ptr<const Material> material{};  // null: the defaults
  std::uint8_t billboard = 0;
  std::shared_ptr<const MeshLods> lods{};
  std::optional<Vec3> lod_center{};  // whose distance picks the level; empty: the middle of level 0
  Vec4 vfx_evolution{0, 0, 0, 1};
  Vec4 vfx_profile{0, 0, 0, 1};
  bool terrain_surface = false;
  std::optional<RecordedPiece> recorded_piece{};
};

// Told of every instance of the colour pass. `mesh` may be null; the renderer passes -1 as `level`.
using DrawObserver = void (*)(void* context, const Instance& instance, const std::shared_ptr<const Mesh>& mesh,
                              const Mat4& model, int level, bool in_view);

inline constexpr std::uint32_t max_point_lights = 16;

struct Scene {
  std::shared_ptr<const Mesh> terrain_mesh{};
  std::shared_ptr<const Texture> terrain_texture{};
  std::shared_ptr<const Material> terrain_material{};
  std::vector<Instance> instances{};

  // One byte a cell, row by row: 0 is hidden, 255 fully seen. A width of 0 means no grid.
  std::uint32_t visibility_width = 0, visibility_height = 0;
  float visibility_cell_size = 16;
  std::vector<std::uint8_t> visibility{};

  Vec3 sun_direction{-0.4f, 0.8f, -0.3f};  // towards the sun
  Vec4 clear_color{0.025f, 0.035f, 0.05f, 1};
  std::uint64_t tick = 0;
  bool cast_shadows = true;
  std::uint32_t shadow_map_size = 1024;
  bool lighting = true;
  float brightness = 1;
  std::uint32_t sample_count = 1, sample_limit = 16;
  std::array<PointLight, max_point_lights> point_lights{};
  std::uint32_t point_light_count = 0;

  bool physical = false;  // linear light, materials and exposure
  float exposure = 1;
  Vec3 sun_color{3, 2.9f, 2.7f};
  Vec3 sky_color{0.35f, 0.45f, 0.6f};
  Vec3 ground_color{0.08f, 0.06f, 0.05f};
  float atmosphere_intensity = 1;
  std::shared_ptr<const PhotographicEnvironment> photographic_environment{};  // needs `atmosphere`
  std::shared_ptr<const Terrain> terrain{};  // for those who sample or pick the ground; not drawn from

  bool atmosphere = false;  // sky, clouds and haze; needs `physical`
  float air_density = 1;
  float haze_density = 0.0007f;     // to the world unit of distance
  float density_falloff = 0.0015f;  // to the world unit above the base height
  float atmosphere_base_height = 0;
  Vec3 haze_color{0.72f, 0.8f, 0.9f};
  float haze_anisotropy = 0.76f;
  float sun_disk_radius = 0.00465f;  // radians
  float sun_disk_intensity = 20;
  float cloud_cover = 0.4f;
  float cloud_scale = 0.0016f;
  float cloud_height = 900;
  float cloud_drift = 6;
  float sky_time = 0;  // seconds

  bool ambient_contact = true;
  float ambient_contact_distance = 6;
  float ambient_contact_strength = 0.85f;

  void* draw_observer_context = nullptr;
  DrawObserver draw_observer = nullptr;
  bool cached_terrain_blend = false;  // unlit layered terrain may be blended at its vertices
};

}  // namespace kry::render
