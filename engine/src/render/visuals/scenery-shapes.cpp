// The shapes of rocks, plants and ruins. The order of the draws is part of a shape, and is the same at every level.
#include "render/visuals/scenery-shapes.h"

#include "render/visuals/facets.h"
#include "render/visuals/shape-random.h"

namespace kry::render {
namespace {

using Family = SceneryFamily;
using PerLevel = std::array<int, 3>;

// Builds a model's mesh from stacked rings of points. `scenery_mesh` seeds a generator, `grow`
// picks a builder by family, and the builders compose rocks, tubes and boxes, which all end in
// `Solids::rings` and collect in one `Facets`. The builders' numbers are proportions: the finished
// whole is stretched into the wanted box, and texture coordinates are taken after that from the
// final positions. Rocks draw from a generator of their own, so their point count, which changes
// with the level, does not shift the draws of the builder that calls them.
struct TubePoint {
  Vec3 center;
  float radius;
};

// A growing angle turns from +x towards +z, which is the direction that `rings` needs.
Vec3 on_circle(float angle, float radius, float y = 0) {
  return {radius * std::cos(angle), y, radius * std::sin(angle)};
}

// Solids in a space about one unit wide, at one level of detail.
class Solids {
 public:
  // `level` must be 0 to 2, as it indexes arrays of three without a check.
  explicit Solids(unsigned level) : level_(level) {}

  int count(PerLevel counts) const { return counts[level_]; }
  // Moves the facets out, so the object is spent afterwards; hence the call on an rvalue.
  Mesh fitted_into(const Box& box) && { return std::move(facets_).fitted_into(box); }

  // Joins neighbouring rings with two triangles per side and closes both ends with a fan around
  // the centroid. The stack must not be empty and its rings must have equally many points. They
  // run from +x towards +z and are stacked upwards, otherwise the faces turn inwards. Two rings of
  // 4 points give 8 side and 8 end triangles.
  void rings(const std::vector<Ring>& stack, Vec4 color) {
    const Ring &first = stack.front(), &last = stack.back();
    const std::size_t n = first.size();
    for (std::size_t j = 1; j < stack.size(); ++j) {
      const Ring &below = stack[j - 1], &above = stack[j];
      for (std::size_t k = 0; k < n; ++k) {
        facets_.triangle(below[k], above[k], above[(k + 1) % n], color);
        facets_.triangle(below[k], above[(k + 1) % n], below[(k + 1) % n], color);
      }
    }
    const Vec3 bottom = centroid(first), top = centroid(last);
    for (std::size_t k = 0; k < n; ++k) {
      facets_.triangle(bottom, first[k], first[(k + 1) % n], color);
      facets_.triangle(top, last[(k + 1) % n], last[k], color);
    }
  }

  // `center` is the middle of the base, not of the body: `radii.y` is about the whole height,
  // while x and z are half widths. At least two rings are needed, as `last` is a divisor.
  void rock(ShapeRandom random, Vec3 center, Vec3 radii, PerLevel segment_counts, PerLevel ring_counts, Vec4 color) {
    const int segments = count(segment_counts), last = count(ring_counts) - 1;
    const float base = random.draw(full_turn);
    Ring outline;
    for (int k = 0; k < segments; ++k) {
      // A shift of at most 0.18 of a step either way keeps neighbouring points at least 0.64 of a
      // step apart, so the outline does not cross itself.
      const float angle = (random.draw(0.36f, -0.18f) + k) * full_turn / segments + base;
      outline.push_back(on_circle(angle, random.draw(0.22f, 0.78f)));
    }
    std::vector<Ring> stack(last + 1);
    for (int j = 0; j <= last; ++j) {
      const float t = static_cast<float>(j) / last;
      // Widest just below the middle, narrow at the top. With 5 rings, ring 2 has t = 0.5 and a
      // girth of 0.98 - 0.3 * 0.05 = 0.965.
      const float girth = j == 0 ? 0.82f : j == last ? 0.43f : 0.98f - 0.3f * std::abs(t - 0.45f);
      const Vec3 offset{random.draw(0.15f, -0.075f), 0, random.draw(0.15f, -0.075f)};
      for (const Vec3 spoke : outline) {
        const Vec3 p = spoke * girth * random.draw(0.1f, 0.9f) + offset;
        // The lowest ring stays flat on the base and makes no draw for its lift.
        const float lift = j == 0 ? 0 : random.draw(0.07f, -0.035f) + t;
        stack[j].push_back(center + Vec3{radii.x * p.x, radii.y * lift, radii.z * p.z});
      }
    }
    rings(stack, color);
  }

  // Each ring stands square to the line between the neighbours of its point; an end point uses
  // itself in place of the missing neighbour. Needs at least two points, with neighbours apart, or
  // there is no direction to normalize.
  void tube(const std::vector<TubePoint>& points, PerLevel segment_counts, Vec4 color) {
    const int segments = count(segment_counts);
    std::vector<Ring> stack(points.size());
    for (std::size_t i = 0; i < points.size(); ++i) {
      const Vec3 along = normalize(points[std::min(i + 1, points.size() - 1)].center - points[i ? i - 1 : 0].center);
      // The cross product with the y axis shrinks towards zero for a steep tube, so the x axis
      // takes over there.
      const Vec3 p = normalize(cross(along, std::abs(along.y) > 0.85f ? Vec3{1, 0, 0} : Vec3{0, 1, 0})),
                 q = cross(p, along);
      for (int s = 0; s < segments; ++s) {
        const float angle = s * full_turn / segments;
        stack[i].push_back(points[i].center + (p * std::cos(angle) + q * std::sin(angle)) * points[i].radius);
      }
    }
    rings(stack, color);
  }

  // `size` is half the width, the whole height and half the depth.
  void box(Vec3 base, Vec3 size, Vec4 color) {
    // Corners in the same turning direction as `on_circle`, so that the faces point outwards.
    const auto corners = [&](float y) {
      return Ring{base + Vec3{size.x, y, -size.z}, base + Vec3{size.x, y, size.z}, base + Vec3{-size.x, y, size.z},
                  base + Vec3{-size.x, y, -size.z}};
    };
    rings({corners(0), corners(size.y)}, color);
  }

 private:
  unsigned level_;
  Facets facets_;
};

void boulder(Solids& solids, ShapeRandom& random, std::uint32_t variant) {
  solids.rock(random.branch(), {}, {0.48f, 0.8f, 0.46f}, {20, 14, 8}, {5, 4, 3}, {0.92f, 0.91f, 0.87f, 1});
  // One to three stones lean on the main rock: variant 5 gives 5 % 3 = 2, so three of them.
  for (std::uint32_t stone = 0; stone <= variant % 3; ++stone) {
    const float angle = random.draw(full_turn), width = random.draw(0.14f, 0.22f), height = random.draw(0.2f, 0.2f);
    solids.rock(random.branch(), on_circle(angle, 0.38f), {width, height, 0.75f * width}, {12, 8, 6}, {4, 3, 3},
                {0.83f, 0.81f, 0.76f, 1});
  }
}

void deposit(Solids& solids, ShapeRandom& random) {
  constexpr int lumps = 7;
  for (int m = 0; m < lumps; ++m) {
    const float angle = m * full_turn / lumps + random.draw(0.36f, -0.18f);
    // The first lump sits in the middle and makes no draw for its distance.
    const float distance = m == 0 ? 0 : random.draw(0.17f, 0.17f);
    const float width = random.draw(0.1f, 0.15f), bright = random.draw(0.2f, 0.58f);
    const Vec3 radii{width, random.draw(0.33f, 0.32f), width * random.draw(0.4f, 0.7f)};
    solids.rock(random.branch(), on_circle(angle, distance), radii, {14, 10, 6}, {4, 3, 3},
                {0.84f * bright, 0.88f * bright, bright, 1});
  }
}

// Proportions of a stem with leaves. Each span goes with a least value, as `draw` takes them; the
// least lift is fixed in `plant`. `joints` does not count the stem's foot.
struct Stalk {
  int joints, leaves;
  float height, lift_span, length_span, least_length, tip_rise, root_radius, tip_radius;
  Vec4 color;
};
constexpr Stalk living_stalk{5, 10, 1, 0.63f, 0.2f, 0.23f, 0.9f, 0.027f, 0.007f, {0.48f, 0.40f, 0.28f, 1}};
constexpr Stalk burnt_stalk{3, 6, 0.7f, 0.56f, 0.12f, 0.14f, 0.45f, 0.022f, 0.012f, {0.23f, 0.20f, 0.18f, 1}};

// The stem narrows to 0.35 of its foot's radius. Leaves leave it at 0.22 of the height or above,
// for a living stalk up to 0.85, and are spread evenly around it with a small random turn.
void plant(Solids& solids, ShapeRandom& random, const Stalk& stalk) {
  constexpr float stem_radius = 0.063f;
  std::vector<TubePoint> stem{{{}, stem_radius}};
  for (int i = 1; i <= stalk.joints; ++i)
    stem.push_back({{random.draw(0.09f, -0.045f), stalk.height * i / stalk.joints, random.draw(0.08f, -0.04f)},
                    stem_radius * (1 - 0.65f * i / stalk.joints)});
  solids.tube(stem, {12, 8, 6}, stalk.color);
  for (int m = 0; m < stalk.leaves; ++m) {
    const float angle = random.draw(0.36f, -0.18f) + m * full_turn / stalk.leaves;
    const float y = random.draw(stalk.lift_span, 0.22f) * stalk.height;
    const float reach = random.draw(stalk.length_span, stalk.least_length);
    solids.tube({{{0, y, 0}, stalk.root_radius},
                 {on_circle(angle, 0.7f * reach, y + 0.4f * reach), 0.018f},
                 {on_circle(angle, reach, y + stalk.tip_rise * reach), stalk.tip_radius}},
                {10, 6, 4}, stalk.color);
  }
}

struct Growth {
  int branches;
  float trunk_height, trunk_radius;
  float fork_span, least_fork;  // where branches leave the trunk; without a span nothing is drawn for it
  Vec3 crown;
};
constexpr Growth bush_growth{9, 0.38f, 0.07f, 0.16f, 0.12f, {0.18f, 0.22f, 0.15f}};
constexpr Growth tree_growth{6, 0.95f, 0.055f, 0.38f, 0.42f, {0.23f, 0.22f, 0.15f}};
// All fronds leave from the top of the trunk, and the crowns are flat.
constexpr Growth palm_growth{7, 0.95f, 0.055f, 0, 0.95f, {0.23f, 0.06f, 0.15f}};

void tree(Solids& solids, ShapeRandom& random, const Growth& growth) {
  const float top = growth.trunk_height;
  solids.tube({{{}, growth.trunk_radius}, {{0.04f, 0.55f * top, 0}, 0.038f}, {{0, top, 0.025f}, 0.018f}}, {10, 7, 5},
              {0.52f, 0.45f, 0.33f, 1});
  for (int i = 0; i < growth.branches; ++i) {
    const float angle = i * full_turn / growth.branches + random.draw(0.2f, -0.1f);
    // A palm makes no draw here. Drawing one anyway would shift the draws that follow and so
    // reshape palms.
    const float fork = growth.fork_span > 0 ? random.draw(growth.fork_span, growth.least_fork) : growth.least_fork;
    const Vec3 tip = on_circle(angle, 0.29f, fork + 0.08f);
    solids.tube({{{0, fork, 0}, 0.023f}, {tip * 0.66f, 0.015f}, {tip, 0.006f}}, {7, 5, 4}, {0.5f, 0.44f, 0.34f, 1});
    // A rock grows upwards from its centre point, so the crown rests on the tip of its branch.
    solids.rock(random.branch(), tip, growth.crown, {10, 7, 5}, {4, 3, 3}, {0.73f, 0.87f, 0.64f, 1});
  }
}

void crystals(Solids& solids, ShapeRandom& random) {
  for (int k = 0; k < 4; ++k) {
    // Taken before the call, because the order in which a call's arguments are evaluated is not
    // fixed and the height below draws from the same generator.
    const ShapeRandom own = random.branch();
    solids.rock(own, on_circle(k * full_turn / 4, 0.24f), {0.18f, random.draw(0.5f, 0.5f), 0.16f}, {8, 6, 4}, {5, 3, 3},
                {0.82f, 0.84f, 0.86f, 1});
  }
}

void crater(Solids& solids) {
  const int points = solids.count({24, 16, 10});
  std::vector<Ring> stack;
  // Radius and height of each ring, from the outer foot over the rim at 0.18 and down into the
  // bowl. The last ring's end fan, at 0.025, is the floor.
  for (const Vec2 rim : {Vec2{0.43f, 0}, {0.5f, 0.18f}, {0.33f, 0.13f}, {0.16f, 0.025f}}) {
    stack.emplace_back();
    for (int s = 0; s < points; ++s) stack.back().push_back(on_circle(s * full_turn / points, rim.x, rim.y));
  }
  solids.rings(stack, {0.72f, 0.71f, 0.68f, 1});
}

void tower(Solids& solids) {
  solids.box({}, {0.24f, 0.78f, 0.23f}, {0.77f, 0.80f, 0.83f, 1});
  // The highest band of the finest level ends at 0.76, below the body's top at 0.78. Coarser
  // levels drop bands from the top but keep at least two, so the tower's overall extent, which the
  // fitting uses, stays the same.
  for (int m = 1; m <= solids.count({6, 4, 2}); ++m)
    solids.box({0, 0.12f * m, 0}, {0.32f, 0.04f, 0.3f}, {0.56f, 0.61f, 0.65f, 1});
  solids.box({0, 0.78f, 0}, {0.13f, 0.22f, 0.12f}, {0.7f, 0.73f, 0.76f, 1});
}

void pipeline(Solids& solids) {
  constexpr float y = 0.13f, radius = 0.11f;
  solids.tube(
      {{{-0.4f, y, 0}, radius}, {{-0.2f, y, 0}, radius}, {{0.08f, y, 0.23f}, radius}, {{0.4f, y, 0.23f}, radius}},
      {18, 12, 8}, {0.8f, 0.81f, 0.82f, 1});
  for (const float x : {-0.28f, 0.25f}) solids.box({x, 0, -0.01f}, {0.09f, 0.06f, 0.19f}, {0.62f, 0.64f, 0.65f, 1});
}

void blocks(Solids& solids, ShapeRandom& random, PerLevel counts) {
  // Five draws for each block, so a coarser level shows the first blocks of the finer one: of 8
  // blocks, level 2 keeps the first 4.
  for (int k = 0; k < solids.count(counts); ++k) {
    const Vec3 base{random.draw(0.64f, -0.32f), 0, random.draw(0.58f, -0.29f)};
    const Vec3 size{random.draw(0.1f, 0.08f), random.draw(0.6f, 0.12f), random.draw(0.11f, 0.07f)};
    solids.box(base, size, {0.73f, 0.75f, 0.76f, 1});
  }
}

// Families that share a builder still differ, because the family is part of the seed. `boulder`
// alone reads the variant directly; elsewhere it acts through the seed. There is no default, so a
// compiler can warn about a family without a case.
void grow(Solids& solids, ShapeRandom random, SceneryIdentity identity) {
  switch (identity.family) {
    case Family::rock:
    case Family::ice_chunk:
      return boulder(solids, random, identity.variant);
    case Family::ore:
    case Family::node:
      return deposit(solids, random);
    case Family::plant:
      return plant(solids, random, living_stalk);
    case Family::burnt:
      return plant(solids, random, burnt_stalk);
    case Family::shrub:
    case Family::frond:
    case Family::coral:
      return tree(solids, random, bush_growth);
    case Family::tree:
    case Family::kelp:
      return tree(solids, random, tree_growth);
    case Family::palm:
      return tree(solids, random, palm_growth);
    case Family::crystal:
    case Family::spire:
      return crystals(solids, random);
    case Family::crater:
    case Family::vent:
      return crater(solids);
    case Family::metal_tower:
      return tower(solids);
    case Family::pipe:
      return pipeline(solids);
    case Family::barrier:
      return blocks(solids, random, {3, 3, 3});
    case Family::ruin:
    case Family::wreckage:
    case Family::glyph:
      return blocks(solids, random, {8, 6, 4});
  }
}

// Projected along the axis that the face is turned to most.
Vec2 planar_uv(const Vertex& vertex) {
  const Vec3 p = vertex.position / scenery_texture_repeat;
  const float x = std::abs(vertex.normal.x), y = std::abs(vertex.normal.y), z = std::abs(vertex.normal.z);
  // A tie goes to the y axis first, then to x.
  return y >= std::max(x, z) ? Vec2{p.x, p.z} : x >= z ? Vec2{p.z, p.y} : Vec2{p.x, p.y};
}

}  // namespace

Mesh scenery_mesh(SceneryIdentity identity, std::uint64_t seed, SceneryDimensions dimensions, unsigned level) {
  Solids solids{level};
  // Variant in the high half, family in the low: variant 3 of `tree`, which is 5, mixes
  // 0x0000000300000005 into the seed. Renumbering a family would therefore change its shapes.
  grow(solids, {seed ^ (std::uint64_t{identity.variant} << 32 | static_cast<std::uint64_t>(identity.family))},
       identity);
  const auto [width, height, depth] = dimensions;
  Mesh mesh = std::move(solids).fitted_into({{-width / 2, 0, -depth / 2}, {width / 2, height, depth / 2}});
  // A fresh generator from the seed alone, so that the texture shift does not depend on how many
  // draws the shape made and is equal at all levels. The v shift is drawn first.
  ShapeRandom shifts{seed};
  const float shift_v = shifts.draw(), shift_u = shifts.draw();
  for (Vertex& vertex : mesh.vertices) {
    const Vec2 uv = planar_uv(vertex);
    vertex.uv = {uv.x + shift_u, uv.y + shift_v};
  }
  fit_bounds(mesh);
  mesh.revision = 1;
  return mesh;
}

}  // namespace kry::render
