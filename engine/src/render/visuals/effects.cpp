// Smoke, fire, explosions and splashes as volumes.
#include "render/visuals/effects.h"

#include <algorithm>
#include <tuple>

#include "base/ascii.h"
#include "base/enum-rows.h"
#include "render/visuals/recent-cache.h"
#include "render/visuals/shape-random.h"
#include "sim/rules/effects/particles.h"

namespace kry::render {
namespace {

using zq::base::same_letters;

// Replaces a sprite effect with translucent billboards whose materials carry a volume kind. append
// picks the kind from the sequence name or role, filters out what is malformed, unseen or over
// budget, and hands the rest to a short-lived Emitter. The Emitter turns the source into sheets
// and sparks, takes their colours and densities from look_of, and pushes them into the scene
// through add. Impl holds what outlives a source: the clamped options, the materials, the quad
// cache and the counters. begin_frame must come before each frame's sources, because the budget is
// measured by those counters.
constexpr std::uint64_t most_instances = 8192, most_cached_quads = 256;
constexpr std::uint32_t most_smoke_layers = 3, most_sparks = 6;
constexpr float farthest = 1e8f, least_speed = 0.01f, least_spark_length = 0.01f, least_opacity = 0.001f;
constexpr double clock_period = 4096;
constexpr std::uint8_t least_seen = 230;
// Sizes the material table, which is indexed by the value of EffectKind, so a further kind needs a
// larger count.
constexpr std::size_t kind_count = 8;

// A name listed here wins over the source's role. Those marked none stay with the caller as
// sprites, even if their role is fire or smoke.
constexpr std::pair<std::string_view, EffectKind> known_sequences[] = {
    {"radlogo", EffectKind::none},       {"radlogohigh", EffectKind::none},   {"nuclogo", EffectKind::none},
    {"shadow", EffectKind::none},        {"smoke 1", EffectKind::smoke},      {"smoke 2", EffectKind::smoke},
    {"fire1", EffectKind::fire},         {"lavasplash", EffectKind::fire},    {"explosion", EffectKind::explosion},
    {"explode2", EffectKind::explosion}, {"explode3", EffectKind::explosion}, {"explode4", EffectKind::explosion},
    {"explode5", EffectKind::explosion}, {"nuke1", EffectKind::explosion},    {"alfboom1", EffectKind::explosion},
    {"h2oboom2", EffectKind::water}};

// Width, height and hotspot of a sprite's frame.
using FrameLayout = std::tuple<std::uint32_t, std::uint32_t, std::int32_t, std::int32_t>;

// One unit wide and high, with the hotspot at the origin.
std::shared_ptr<const Mesh> frame_quad(const FrameLayout& layout) {
  const auto [width, height, origin_x, origin_y] = layout;
  // Image rows run down while the quad's y runs up. A 64 by 32 frame with its hotspot at (16, 24)
  // gets left = -0.25 and top = 0.75, so it spans -0.25 to 0.75 both ways.
  const float left = -static_cast<float>(origin_x) / width, top = static_cast<float>(origin_y) / height;
  Mesh quad{.indices = {0, 1, 2, 0, 2, 3}, .bounds_center = {left + 0.5f, top - 0.5f, 0}, .bounds_radius = 0.70710677f};
  for (const Vec2 uv : {Vec2{0, 0}, {1, 0}, {1, 1}, {0, 1}})
    quad.vertices.push_back({.position = {left + uv.x, top - uv.y, 0}, .normal = {0, 0, 1}, .uv = uv});
  return std::make_shared<const Mesh>(std::move(quad));
}

bool within_bounds(const VfxSource& source) {
  const auto near_by = [](Vec3 v) {
    return finite(v) && std::max({std::abs(v.x), std::abs(v.y), std::abs(v.z)}) <= farthest;
  };
  // Taking 64-bit values lets abs and 4 * side work on the full range of the 32-bit fields. A side
  // of 64 allows a hotspot up to 256 from the corner.
  const auto fits = [](std::int64_t side, std::int64_t origin) {
    return side >= 1 && side <= max_texture_side && std::abs(origin) <= 4 * side;
  };
  return near_by(source.position) && near_by(source.velocity) && std::isfinite(source.time) &&
         fits(source.frame_width, source.origin_x) && fits(source.frame_height, source.origin_y) &&
         source.frame < source.frame_count;
}

bool seen(const Scene& scene, Vec3 position) {
  // A scene without a grid hides nothing, but a grid with cells and no width hides everything.
  if (scene.visibility_width == 0) return scene.visibility.empty();
  const double cell = scene.visibility_cell_size, x = position.x / cell, z = position.z / cell;
  if (!(cell > 0) || !std::isfinite(cell)) return false;
  if (scene.visibility.size() != std::uint64_t{scene.visibility_width} * scene.visibility_height) return false;
  // Written as a negated range so that NaN fails too. It must precede the casts below, since
  // converting an out-of-range double to an integer is undefined.
  if (!(x >= 0 && x < scene.visibility_width && z >= 0 && z < scene.visibility_height)) return false;
  return scene.visibility[static_cast<std::size_t>(z) * scene.visibility_width + static_cast<std::size_t>(x)] >=
         least_seen;
}

// How a kind looks at one moment of its animation. The alpha in color is multiplied by the opacity
// of the sheet.
struct Look {
  float density, softness, heat, smoke_mix;
  Vec4 color;
};

// `p` is how far the animation has come.
Look look_of(EffectKind kind, const VfxSource& source, float p) {
  const bool dark = same_letters(source.name, "smoke 2");
  const auto smoke = [dark](float dark_alpha, float pale_alpha) {
    return dark ? Vec4{0.28f, 0.3f, 0.32f, dark_alpha} : Vec4{0.72f, 0.76f, 0.78f, pale_alpha};
  };
  switch (kind) {
    case EffectKind::smoke:
      return {1.8f * (1 - 0.65f * p), 0.38f + 0.27f * p, 0, 1, smoke(0.7f, 0.62f)};
    case EffectKind::wisp:
      return {1.15f * (1 - 0.55f * p), 0.38f + 0.27f * p, 0, 1, smoke(0.98f, 0.868f)};
    case EffectKind::fire:
      if (source.role == VfxRole::energy) return {0.45f, 0.35f, 12, 0, {0.55f, 0.78f, 1, 0.48f}};
      return {2.1f, 0.32f, 5, 0.15f, {1, 0.82f, 0.5f, 0.92f}};
    // An explosion cools into smoke as it plays. At p = 0.5 an ordinary one has heat 0.4 * 9 = 3.6
    // and smoke_mix 0.575; heat reaches 0 at about p = 0.83, and the max keeps it from going
    // negative.
    case EffectKind::explosion:
      return {2.8f * (1 - 0.45f * p),
              0.28f + 0.28f * p,
              std::max(1 - 1.2f * p, 0.0f) * (same_letters(source.name, "nuke1") ? 15 : 9),
              std::clamp(1.15f * p, 0.1f, 1.0f),
              {1, 0.88f, 0.66f, 0.92f}};
    case EffectKind::spark:
      return {1.2f, 0.12f, 12, 0, {1, 0.72f, 0.28f, 0.9f}};
    case EffectKind::dust:
      return {1.5f * (1 - 0.45f * p), 0.45f, 0, 1, {0.53f, 0.43f, 0.31f, 0.6f}};
    default:
      return {1.4f * (1 - 0.35f * p), 0.45f, 0, 1, {0.66f, 0.84f, 0.93f, 0.65f}};
  }
}

}  // namespace

struct CinematicVfx::Impl {
  // The limits are applied once, here. Later code relies on them, as when Emitter::smoke indexes
  // its table of three wisps by layer.
  explicit Impl(const VfxOptions& wanted)
      : options{std::min(wanted.max_instances, most_instances),
                std::clamp<std::uint64_t>(wanted.geometry_cache_size, 1, most_cached_quads),
                std::clamp(wanted.smoke_layers, 1u, most_smoke_layers), std::min(wanted.explosion_sparks, most_sparks),
                wanted.volumetric_smoke},
        geometries(options.geometry_cache_size) {
    for (std::size_t kind = 1; kind < kind_count; ++kind)
      materials[kind] = std::make_shared<const Material>(Material{.roughness = 1,
                                                                  .emissive_strength = 0,
                                                                  .unlit = true,
                                                                  .translucent = true,
                                                                  .volume_kind = static_cast<EffectKind>(kind)});
  }

  std::shared_ptr<const Mesh> mesh_for(const VfxSource& source) {
    const FrameLayout layout{source.frame_width, source.frame_height, source.origin_x, source.origin_y};
    const auto* known = geometries.find(layout);
    // The key is the layout alone, so frames of equal size and hotspot share one quad whatever
    // their sequence.
    if (!known) known = &geometries.insert(layout, frame_quad(layout));
    statistics.cached_geometries = geometries.size();
    return *known;
  }

  // Must stay declared before geometries, whose initializer reads the clamped cache size from it.
  VfxOptions options;
  VfxStatistics statistics;
  std::array<std::shared_ptr<const Material>, kind_count> materials;
  RecentCache<FrameLayout, std::shared_ptr<const Mesh>> geometries;
  // This layout gives left = 0 and top = 0.5: the quad starts at the source, runs one unit along x
  // and is centred across it.
  std::shared_ptr<const Mesh> spark_quad = frame_quad({2, 2, 0, 1});
};

namespace {

// The sheets and sparks of one source.
class Emitter {
 public:
  Emitter(CinematicVfx::Impl& effects, Scene& scene, const VfxSource& source, EffectKind kind)
      : effects_(effects), scene_(scene), source_(source), kind_(kind) {
    const float largest = same_letters(source.name, "nuke1") ? 384 : kind == EffectKind::smoke ? 160 : 192;
    // Shrinks but does not enlarge, keeping the proportions: a 320 by 160 explosion has shrink =
    // 0.6 and becomes 192 by 96.
    const float shrink = std::min(largest / std::max(source.frame_width, source.frame_height), 1.0f);
    size_ = {std::max(source.frame_width * shrink, 1.0f), std::max(source.frame_height * shrink, 1.0f)};
    // Runs from 0 on the first frame to 1 on the last: frame 3 of 5 gives 0.75. A single frame
    // stays at 0, which avoids dividing by zero.
    if (source.frame_count > 1) progress_ = static_cast<float>(source.frame) / (source.frame_count - 1);
    // Wrapped while still a double, because a float loses its fine steps at large times. fmod
    // keeps the sign, so -1 is moved up to 4095.
    const double time = std::fmod(source.time, clock_period);
    time_ = static_cast<float>(time < 0 ? time + clock_period : time);
  }

  void emit() {
    if (kind_ == EffectKind::smoke) return smoke();
    if (kind_ == EffectKind::explosion) return explosion();
    if (kind_ == EffectKind::spark) return lone_spark();
    sheet({.kind = kind_, .size = size_, .salt = 501});
    if (kind_ == EffectKind::fire && source_.role == VfxRole::energy) energy_tail();
  }

 private:
  // The salt sets a sheet's seed apart from that of the source's other sheets and sparks. Some
  // callers fill the fields by position, so their order matters.
  struct Sheet {
    EffectKind kind;
    Vec2 size;
    float opacity = 1;
    std::uint32_t salt;
    float density = 1, lift = 0, elongation = 0;
  };

  void smoke() {
    constexpr struct {
      float width, height, lift, density;
    } wisps[most_smoke_layers] = {{0.7f, 1.5f, 0, 1}, {0.55f, 1.8f, 0.45f, 0.8f}, {0.45f, 2.1f, 0.85f, 0.65f}};
    // The layers share the opacity, so two of them get 0.5 each and more layers do not simply add
    // up to denser smoke.
    const float opacity = 1.0f / effects_.options.smoke_layers;
    for (std::uint32_t i = 0; i < effects_.options.smoke_layers; ++i) {
      const auto& wisp = wisps[i];
      // The wisps grow narrower, taller and higher up: for a size of 100 by 100 the third is 45 by
      // 210 and lifted by 85.
      if (effects_.options.volumetric_smoke)
        sheet({EffectKind::wisp,
               {wisp.width * size_.x, wisp.height * size_.y},
               opacity,
               101 + i,
               wisp.density,
               wisp.lift * size_.y,
               wisp.height});
      else
        sheet({EffectKind::smoke, size_, opacity, 101 + i, 1 + 0.12f * i});
    }
  }

  void explosion() {
    sheet({.kind = EffectKind::explosion, .size = size_, .salt = 201});
    // The smoke fades in with the animation. On the first frame its opacity is 0, so sheet skips
    // it, and it stops rising at 0.65.
    sheet({EffectKind::smoke, size_, std::min(0.8f * progress_, 0.65f), 202, 0.65f});
    if (progress_ >= 0.7f) return;
    // The sparks fly outward as progress grows, while their seeded directions hold. At size 192 by
    // 96 and progress 0.4 the reach is 0.5 * 40 = 20.
    const float reach = (progress_ + 0.1f) * std::min(0.4f * std::max(size_.x, size_.y), 40.0f);
    for (std::uint32_t i = 0; i < effects_.options.explosion_sparks; ++i) {
      const float angle = seed(300 + 3 * i) * full_turn, rise = seed(301 + 3 * i) * 0.7f + 0.2f;
      spark(Vec3{std::cos(angle), rise, std::sin(angle)} * reach, 0.8f, 0.8f * (1 - progress_), 302 + 3 * i, false);
    }
  }

  void lone_spark() {
    const float speed = length(source_.velocity);
    // The streak trails behind the motion and is four times the speed long, up to 24: speed 3
    // gives 12, speed 100 gives 24. Near rest there is no direction to trail in, so a small sheet
    // is drawn instead.
    if (speed > least_speed) return spark(-source_.velocity * std::min(24 / speed, 4.0f), 0.75f, 0.9f, 401, false);
    sheet({.kind = EffectKind::spark, .size = {std::min(size_.x, 8.0f), std::min(size_.y, 8.0f)}, .salt = 402});
  }

  void energy_tail() {
    const float speed = length(source_.velocity), side = std::min(size_.x, size_.y);
    // The tail is as long as the speed, but at most half the shorter side: speed 100 and side 40
    // give 20.
    if (speed > least_speed)
      spark(-source_.velocity * (std::min(0.5f * side, speed) / speed), std::max(0.12f * side, 0.2f), 0.35f, 502, true);
  }

  void sheet(const Sheet& wanted) {
    // Returning early keeps an invisible sheet from using up the instance budget.
    if (wanted.opacity <= least_opacity) return;
    Look look = look_of(wanted.kind, source_, progress_);
    look.color.w *= wanted.opacity;
    const float side = std::max(wanted.size.x, wanted.size.y);
    // The quad is one unit in size, so the model's columns carry the world size. The second slot
    // of vfx_profile holds heat, except for wisps, which have none and pass their elongation
    // there.
    add({.mesh = effects_.mesh_for(source_),
         .model = from_columns({wanted.size.x, 0, 0}, {0, wanted.size.y, 0}, {0, 0, side},
                               source_.position + Vec3{0, wanted.lift, 0}),
         .tint = look.color,
         .translucent = true,
         .material = material(wanted.kind),
         .billboard = billboard_facing,
         .vfx_evolution = {progress_, time_, seed(wanted.salt), wanted.density * look.density},
         .vfx_profile = {look.softness, wanted.kind == EffectKind::wisp ? wanted.elongation : look.heat, look.smoke_mix,
                         side * 0.5f}});
  }

  void spark(Vec3 streak, float width, float opacity, std::uint32_t salt, bool energy) {
    if (!finite(streak) || length(streak) < least_spark_length) return;
    const Look look = energy ? Look{0.3f, 0.35f, 12, 0, {0.55f, 0.78f, 1, opacity}}
                             : Look{1.4f, 0.12f, 16, 0, {1, 0.8f, 0.42f, opacity}};
    // The streak is the model's x column, so the quad stretches from the source to the streak's
    // end.
    add({.mesh = effects_.spark_quad,
         .model = from_columns(streak, {0, width, 0}, {0, 0, width}, source_.position),
         .tint = look.color,
         .translucent = true,
         .material = material(energy ? EffectKind::fire : EffectKind::spark),
         .billboard = billboard_beam,
         .vfx_evolution = {progress_, time_, seed(salt), look.density},
         .vfx_profile = {look.softness, look.heat, look.smoke_mix, std::max(width, length(streak)) * 0.5f}});
  }

  void add(Instance instance) {
    VfxStatistics& statistics = effects_.statistics;
    // A source can be drawn in part when the budget runs out midway. dropped then counts single
    // instances, whereas append adds one for a whole source.
    const bool room = statistics.instances < effects_.options.max_instances;
    if (room) scene_.instances.push_back(std::move(instance));
    ++(room ? statistics.instances : statistics.dropped);
  }

  float seed(std::uint32_t salt) const { return cinematic_effect_seed(source_.seed, salt); }
  std::shared_ptr<const Material> material(EffectKind kind) const {
    return effects_.materials[static_cast<std::size_t>(kind)];
  }

  CinematicVfx::Impl& effects_;
  Scene& scene_;
  const VfxSource& source_;
  EffectKind kind_;
  Vec2 size_;
  float progress_ = 0, time_ = 0;
};

}  // namespace

EffectKind cinematic_effect_kind(std::string_view name, VfxRole role) {
  if (name.empty()) return EffectKind::none;
  for (const auto& [known, kind] : known_sequences)
    if (same_letters(name, known)) return kind;
  constexpr zq::base::EnumRow<VfxRole, EffectKind> by_role[] = {
      {VfxRole::none, EffectKind::none},   {VfxRole::smoke, EffectKind::smoke},
      {VfxRole::fire, EffectKind::fire},   {VfxRole::explosion, EffectKind::explosion},
      {VfxRole::water, EffectKind::water}, {VfxRole::energy, EffectKind::fire},
      {VfxRole::spark, EffectKind::spark}};
  // The rows must follow the order of VfxRole, or the build stops here.
  static_assert(zq::base::rows_in_order(by_role));
  return zq::base::said_or(by_role, role, EffectKind::none);
}

VfxRole effect_role(zq::sim::effect_particles::DrawRole role, bool explosion) {
  using zq::sim::effect_particles::DrawRole;
  switch (role) {
    case DrawRole::smoke:
      return VfxRole::smoke;
    case DrawRole::flame:
      return VfxRole::fire;
    case DrawRole::wake:
      return VfxRole::water;
    case DrawRole::trail:
      return VfxRole::energy;
    default:
      return explosion ? VfxRole::explosion : VfxRole::none;
  }
}

VfxSource effect_source(std::string_view name, std::uint32_t frame, std::uint32_t frame_count,
                        std::uint32_t frame_width, std::uint32_t frame_height, std::int32_t origin_x,
                        std::int32_t origin_y, Vec3 position, Vec3 velocity, double time, VfxRole role) {
  // Filled by position, so this list must match the field order of VfxSource. The seed comes from
  // the name alone, so sources of one sequence share it unless the caller sets another.
  return {name,  position,    velocity, frame_width,     frame_height, origin_x, origin_y,
          frame, frame_count, time,     name_seed(name), role,         true};
}

float cinematic_effect_seed(std::uint64_t seed, std::uint32_t salt) {
  // The product is taken before the exclusive or, so each salt flips the seed's bits in its own
  // pattern before scrambling.
  return ShapeRandom::fraction(ShapeRandom::scramble(seed ^ salt * ShapeRandom::step));
}

CinematicVfx::CinematicVfx(const VfxOptions& options) : impl_(std::make_unique<Impl>(options)) {}
// Defined here, where Impl is complete, as unique_ptr needs to delete it. A moved-from object has
// no Impl and may only be assigned to or destroyed.
CinematicVfx::CinematicVfx(CinematicVfx&&) noexcept = default;
CinematicVfx& CinematicVfx::operator=(CinematicVfx&&) noexcept = default;
CinematicVfx::~CinematicVfx() = default;

// Fields not named here return to zero. Without this call instances would keep growing until
// append drops every source.
void CinematicVfx::begin_frame() { impl_->statistics = {.cached_geometries = impl_->geometries.size()}; }

bool CinematicVfx::append(Scene& scene, const VfxSource& source) {
  VfxStatistics& counts = impl_->statistics;
  const EffectKind kind = cinematic_effect_kind(source.name, source.role);
  // These sources go back to the caller as sprites and are not counted in sources. Past this point
  // the answer is true, even if nothing is drawn.
  if (!scene.physical || kind == EffectKind::none || !source.valid) {
    ++counts.skipped;
    return false;
  }
  ++counts.sources;
  if (!within_bounds(source))
    ++counts.rejected;
  else if (!seen(scene, source.position))
    ++counts.hidden;
  else if (counts.instances >= impl_->options.max_instances)
    ++counts.dropped;
  else
    Emitter{*impl_, scene, source, kind}.emit();
  return true;
}

const VfxStatistics& CinematicVfx::statistics() const { return impl_->statistics; }

void CinematicVfx::clear_cache() {
  // Instances already in a scene share ownership of their quads, so these outlive the cache.
  impl_->geometries.clear();
  impl_->statistics.cached_geometries = 0;
}

}  // namespace kry::render
