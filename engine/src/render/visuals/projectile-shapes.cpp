// The shapes of what weapons fire, each made from -1 to 1 and then stretched to its box.
#include "render/visuals/projectile-shapes.h"

#include "render/visuals/facets.h"
#include "render/visuals/shape-random.h"

namespace kry::render {
namespace {

using Shape = ProjectileShape;

// Builds projectile geometry from lathed hulls and wedge-shaped fins, and picks the matching
// surface. `projectile_mesh` lets `shape_part` choose a builder, which adds coloured triangles to
// one `Facets`; only then is the whole stretched to the box and given its texture coordinates and
// bounds. Proportions inside a builder are therefore relative, and the box decides the real size.
// `projectile_material` is a separate call and must be given the same shape and part.
constexpr Vec4 steel{0.49f, 0.53f, 0.57f, 1}, brass{0.69f, 0.66f, 0.52f, 1}, soot{0.12f, 0.14f, 0.16f, 1};
constexpr float quarter_turns[] = {0, 1.5707964f, 3.1415927f, 4.712389f};
constexpr std::uint64_t projectile_revision = 0x50524F4A'00000001;  // "PROJ", 1

struct Station {
  float z, radius;
};

// Joins rings about the z axis, and closes both ends.
void skin(Facets& facets, const std::vector<Ring>& stack, Vec4 color) {
  // Needs at least one ring, and as many points in each ring as in the first. Rings must be flat
  // and run counterclockwise with rising z, or the walls and caps would face inward. Seven rings
  // of 20 points give 280 triangles.
  const Ring &first = stack.front(), &last = stack.back();
  const std::size_t n = first.size();
  for (std::size_t i = 1; i < stack.size(); ++i) {
    const Ring &behind = stack[i - 1], &ahead = stack[i];
    for (std::size_t k = 0; k < n; ++k) {
      facets.triangle(behind[k], behind[(k + 1) % n], ahead[(k + 1) % n], color);
      facets.triangle(behind[k], ahead[(k + 1) % n], ahead[k], color);
    }
  }
  for (std::size_t k = 0; k < n; ++k) {
    facets.triangle({0, 0, first[0].z}, first[(k + 1) % n], first[k], color);
    facets.triangle({0, 0, last[0].z}, last[k], last[(k + 1) % n], color);
  }
}

void lathe(Facets& facets, std::initializer_list<Station> stations, int segments, Vec4 color) {
  std::vector<Ring> stack;
  for (const auto [z, radius] : stations) {
    Ring& ring = stack.emplace_back();
    // The last point stops one step short of the full turn, as `skin` joins it to the first.
    for (int s = 0; s < segments; ++s) {
      const float angle = s * full_turn / segments;
      ring.push_back({std::cos(angle) * radius, std::sin(angle) * radius, z});
    }
  }
  skin(facets, stack, color);
}

// A thin triangular plate whose tip lies at radius 1.
struct Fin {
  // The plate is the triangle from `root_radius` at z 0, out to radius 1 at `tip_z`, and back to
  // `root_radius` at `end_z`.
  float root_radius, tip_z, end_z, half_thickness;
  Vec4 color;
};

void add_fins(Facets& facets, const Fin& fin, float twist) {
  // Indices into `corners`: two broad sides, then three edges of two triangles each.
  constexpr int faces[][3] = {{0, 2, 4}, {1, 5, 3}, {0, 2, 3}, {0, 3, 1}, {2, 4, 5}, {2, 5, 3}, {4, 0, 1}, {4, 1, 5}};
  for (const float turn : quarter_turns) {
    const Vec3 out{std::cos(twist + turn), std::sin(twist + turn), 0},
        side = Vec3{out.y, -out.x, 0} * fin.half_thickness;
    const Vec3 root = out * fin.root_radius, tip = out + Vec3{0, 0, fin.tip_z}, end = root + Vec3{0, 0, fin.end_z};
    const Vec3 corners[] = {root + side, root - side, tip + side, tip - side, end + side, end - side};
    const Vec3 inside = centroid(corners);
    for (const auto& face : faces) {
      const Vec3 a = corners[face[0]], b = corners[face[1]], c = corners[face[2]];
      // The sign of `end_z` mirrors the plate, so no fixed order of corners suits both the
      // propeller and the hulls. A face whose normal points toward the middle has two corners
      // swapped.
      const bool inward = dot((a + b + c) / 3 - inside, cross(b - a, c - a)) < 0;
      facets.triangle(a, inward ? c : b, inward ? b : c, fin.color);
    }
  }
}

void propeller(Facets& facets) {
  lathe(facets, {{-0.25f, 0.22f}, {0, 0.3f}, {0.25f, 0.22f}}, 16, steel);
  // The blades start at radius 0.2, inside the hub, so no gap shows.
  add_fins(facets, {0.2f, -0.18f, 0.18f, 0.075f, brass}, 0);
}

void exhaust(Facets& facets) {
  lathe(facets, {{-1, 0.04f}, {-0.78f, 0.24f}, {-0.36f, 0.64f}, {0.56f, 1}, {1, 0.58f}}, 16, {1, 0.38f, 0.045f, 1});
}

void plasma_ball(Facets& facets) {
  lathe(facets, {{-1, 0.08f}, {-0.84f, 0.52f}, {-0.42f, 0.86f}, {0, 1}, {0.42f, 0.82f}, {0.84f, 0.48f}, {1, 0.08f}}, 20,
        {0.35f, 0.76f, 1, 1});
}

void rock(Facets& facets, unsigned variant) {
  constexpr unsigned rings = 7, points = 16;
  std::vector<Ring> stack(rings);
  for (unsigned i = 0; i < rings; ++i) {
    // Seven rings run from z -1 to 1. The radius is 1 in the middle and 0.13 at the ends, which
    // leaves small caps; the `max` keeps rounding from putting a negative number under the root.
    const float z = 2.0f * i / (rings - 1) - 1, radius = 0.87f * std::sqrt(std::max(0.0f, 1 - z * z)) + 0.13f;
    for (unsigned j = 0; j < points; ++j) {
      // The lump depends on the indices alone, so a variant gives the same rock each time. It lies
      // between 0.70 and 0.98, and narrows x where it widens y.
      const float angle = j * full_turn / points,
                  lump = 0.14f * std::sin(static_cast<float>(11 * variant + 3 * i + 7 * j)) + 0.84f;
      stack[i].push_back({std::cos(angle) * radius * lump, std::sin(angle) * (1.04f - 0.2f * lump) * radius, z});
    }
  }
  skin(facets, stack, variant == 0 ? Vec4{0.23f, 0.18f, 0.14f, 1} : Vec4{0.4f, 0.48f, 0.54f, 1});
}

void finned_hull(Facets& facets, Shape shape, unsigned variant) {
  const bool dropped = shape == Shape::depth_charge || shape == Shape::bomb;
  // The hull stays below radius 1, which the fin tips reach. A rocket of variant 3 gets 0.735.
  const float r = shape == Shape::torpedo ? 0.82f : dropped ? 0.86f : 0.66f + 0.025f * variant;
  lathe(facets,
        {{-1, 0.18f},
         {-0.9f, 0.82f * r},
         {-0.72f, r},
         {-0.43f, r},
         {0.35f, r},
         {0.63f, 0.84f * r},
         {0.84f, 0.52f * r},
         {1, 0.04f}},
        20, shape == Shape::interceptor ? steel : brass);
  // Both bands are slightly wider than the hull beneath them, so they stand out from it.
  lathe(facets, {{-0.71f, 1.04f * r}, {-0.61f, 1.04f * r}}, 20, soot);
  lathe(facets, {{0.34f, 1.02f * r}, {0.41f, 1.02f * r}}, 20, steel);
  if (shape == Shape::depth_charge) return;
  const bool bomb = shape == Shape::bomb;
  // The roots lie at 0.93 of the hull's radius, buried in its straight part. Variant 3 turns the
  // fins by 0.33 radians.
  add_fins(facets, {0.93f * r, bomb ? -0.85f : -0.76f, bomb ? -0.35f : -0.3f, 0.045f, steel}, 0.11f * variant);
}

void shape_part(Facets& facets, Shape shape, unsigned variant, ProjectilePart part) {
  // The part is asked before the shape, so a propeller or an exhaust looks the same for any
  // weapon.
  if (part == ProjectilePart::propeller) return propeller(facets);
  if (part == ProjectilePart::exhaust) return exhaust(facets);
  if (shape == Shape::plasma) return plasma_ball(facets);
  if (shape == Shape::rock) return rock(facets, variant);
  finned_hull(facets, shape, variant);
}

// Emission needs a map: a white one lets the whole surface glow.
Material glowing(Vec3 color, float strength) {
  return {.emissive_map = std::make_shared<const Texture>(Texture{1, 1, {255, 255, 255, 255}}),
          .emissive_color = color,
          .emissive_strength = strength,
          .unlit = true};
}

}  // namespace

Mesh projectile_mesh(Shape shape, unsigned variant, ProjectilePart part, const Box& box) {
  Facets facets;
  shape_part(facets, shape, variant, part);
  Mesh mesh = std::move(facets).fitted_into(box);
  const Vec3 size = box.size();
  // The coordinates are not shifted to start at 0: a box from z -2 to 2 gives u from -0.5 to 0.5.
  // A box flat in y or z would divide by zero.
  for (Vertex& vertex : mesh.vertices) vertex.uv = {vertex.position.z / size.z, vertex.position.y / size.y};
  mesh.bounds_center = box.center();
  // Half the diagonal reaches every corner: a box of 2 by 2 by 4 gives about 2.45.
  mesh.bounds_radius = length(size / 2);
  mesh.revision = projectile_revision;
  return mesh;
}

Material projectile_material(Shape shape, ProjectilePart part) {
  // A propeller has no case of its own and takes the material of its weapon's body.
  if (part == ProjectilePart::exhaust) return glowing({1, 0.31f, 0.035f}, 9);
  if (shape == Shape::plasma) return glowing({0.22f, 0.67f, 1}, 5);
  if (shape == Shape::rock) return {.metallic = 0.03f, .roughness = 0.94f};
  return {.metallic = 0.72f, .roughness = 0.47f};
}

}  // namespace kry::render
