/*
 * Turns the solids of a piece into triangles, sorted by material. Solids too small for the wanted
 * fineness are dropped, and the rest become wheels, tracks, turned bodies or prisms, depending on
 * the name of their wall's finish and on whether they are round. Prisms are built from outlines
 * and turned bodies from rings. Both end in one place, which maps the corners to the trim sheet
 * and picks the mesh for shell, team colour or lamps.
 */
#include "piece-meshes.h"

#include <numbers>

namespace fixture {
namespace {

constexpr float full_turn = 2 * std::numbers::pi_v<float>;
// A bevel no wider than this is left out altogether: faces keep their full size and no edge strips
// are made.
constexpr float least_bevel = 0.03f;

using Outline = std::vector<Point>;

// The share of 0.28 stays below half the shortest side, so bevels from two opposite sides cannot
// meet. A shortest side of 2 and a longest of 20 give 0.56, just under the 0.58 of the second
// limit.
float bevel_for(float shortest, float longest) { return std::min({0.28f * shortest, 0.3f + 0.014f * longest, 0.9f}); }

// The outline moved inwards by `by` on every side.
Outline inset(const Outline& outline, float by) {
  const Point normal = unit(area_of(outline));
  const std::size_t n = outline.size();
  Outline out;
  for (std::size_t i = 0; i < n; ++i) {
    // Points into the face because the normal comes from the outline's own winding; either
    // direction of winding works.
    const Point before = unit(cross(normal, outline[i] - outline[(i + n - 1) % n]));
    const Point after = unit(cross(normal, outline[(i + 1) % n] - outline[i]));
    // Moves the corner so that both sides shift by exactly `by`. At a right angle the dot product
    // is 0 and the corner moves by `by` along each normal; on a straight run it is 1 and the sum
    // is halved. The floor of 0.1 keeps a very sharp corner from shooting far away.
    out.push_back(outline[i] + (before + after) * (by / std::max(1 + dot(before, after), 0.1f)));
  }
  return out;
}

// A body turned about an axis, told as rings from its foot to its head.
struct Turned {
  // A radius of 0 stands for the axis itself, and the band that touches it becomes a flat disc.
  // The first ring's finish is not read, as no band ends there, so it may stay null.
  struct Ring {
    float along, radius;
    const Finish* finish = nullptr;  // of the band that ends here
    bool edge = false;
  };
  Point foot, axis;
  std::vector<Ring> rings;
};

class Mesher {
 public:
  Mesher(const TrimSheet& sheet, const Fineness& fineness) : sheet_(sheet), fineness_(fineness) {}

  // The finish names are tested before the round flag, so a tyre or tread takes its own shape
  // either way.
  void add(const Solid& solid) {
    if (solid.wall.name == "tyre") return wheel(solid);
    if (solid.wall.name == "tread") return track(solid);
    if (solid.round) return tube(solid);
    prism(solid);
  }

  PieceMeshes meshes;

 private:
  // A lamp's edges are its housing.
  void emit(std::vector<Corner> corners, const Finish& wanted, bool edge) {
    // The finish is swapped before mapping and sorting, so a lamp's edges land in the shell and
    // not among the lamps.
    const Finish& finish = edge && wanted.name == "lamp" ? bare_steel : wanted;
    sheet_.map(corners, finish, edge);
    (finish.name == "team" ? meshes.team : finish.name == "lamp" ? meshes.lamps : meshes.shell).add(corners);
  }

  // The pattern runs along the longest side.
  void flat(std::vector<Corner> corners, const Finish& finish, bool edge = false) {
    Point along, normal, middle;
    for (std::size_t i = 0; i < corners.size(); ++i) {
      const Point side = corners[(i + 1) % corners.size()].place - corners[i].place;
      // The tolerance makes the first of several equal sides win, instead of leaving the choice to
      // rounding.
      if (length(side) > length(along) + 0.01f) along = side;
      normal = normal + corners[i].normal;
      middle = middle + corners[i].place * (1.0f / static_cast<float>(corners.size()));
    }
    along = unit(along);
    const Point across = unit(cross(normal, along));
    // The pattern is centred on the face and then shifted by where the face lies, so that
    // neighbours do not all show the same stretch. The absolute x gives left and right parts the
    // same shift.
    for (Corner& corner : corners)
      corner.u = dot(corner.place - middle, along) + 3 * (std::abs(middle.x) + middle.y + middle.z),
      corner.v = dot(corner.place - middle, across);
    emit(std::move(corners), finish, edge);
  }

  static std::vector<Corner> facing(const Outline& outline, Point normal) {
    std::vector<Corner> corners;
    for (const Point place : outline) corners.push_back({place, normal});
    return corners;
  }

  // From near by, a large face is a panel in a frame, with a groove between the two.
  void panel(const std::vector<Corner>& face, const Finish& finish) {
    constexpr float frame = 0.9f, groove = 0.25f;
    const std::size_t n = face.size();
    const Point normal = face[0].normal;
    Outline outer;
    for (const Corner& corner : face) outer.push_back(corner.place);
    // The groove lies between these two outlines, 0.9 and 1.4 in from the rim, with its floor
    // halfway at 1.15.
    const Outline lip = inset(outer, frame), inner = inset(outer, frame + 2 * groove);
    bool room = fineness_.bevelled;
    // Each inner side must stay longer than 2, measured along its outer side, so one that has
    // flipped over counts as negative and fails too. A square needs sides above 4.8, as the inset
    // takes 2.8. Without room the face stays plain.
    for (std::size_t i = 0; i < n; ++i)
      room = room && dot(inner[(i + 1) % n] - inner[i], unit(outer[(i + 1) % n] - outer[i])) > 2;
    if (!room) return flat(face, finish);
    Outline floor = inset(outer, frame + groove);
    for (Point& place : floor) place = place - normal * groove;
    const auto band = [&](const Outline& from, const Outline& to, const Finish& of, bool edge) {
      for (std::size_t i = 0; i < n; ++i) {
        const Outline side{from[i], from[(i + 1) % n], to[(i + 1) % n], to[i]};
        // The normal comes from the strip itself, so the slopes of the groove catch light
        // differently from the panel.
        const Point across = unit(area_of(side));
        flat(facing(side, dot(across, normal) < 0 ? across * -1 : across), of, edge);
      }
    };
    band(outer, lip, finish, true), band(lip, floor, soot, false), band(floor, inner, finish, true);
    flat(facing(inner, normal), finish);
  }

  // Each face is drawn in by the bevel. What lies between them takes their normals, and so looks round.
  void prism(Solid solid) {
    // The lid has to face away from the bottom. Both outlines are reversed together, because
    // low[i] and high[i] must stay a pair.
    if (dot(area_of(solid.high), middle_of(solid.high) - middle_of(solid.low)) < 0)
      std::ranges::reverse(solid.high), std::ranges::reverse(solid.low);
    const Outline &low = solid.low, &high = solid.high;
    const std::size_t n = low.size();
    float shortest = 1e9f;
    for (std::size_t i = 0; i < n; ++i)
      shortest = std::min(
          {shortest, length(high[i] - low[i]), length(high[i] - high[(i + 1) % n]), length(low[i] - low[(i + 1) % n])});
    const float bevel = fineness_.bevelled ? bevel_for(shortest, length(solid.size())) : 0;
    // The bottom is wound like the lid, so a side of -1 turns its normal downwards.
    const auto face = [&](const Outline& outline, float side) {
      return facing(bevel > least_bevel ? inset(outline, bevel) : outline, unit(area_of(outline)) * side);
    };
    const auto lid = face(high, 1), bottom = face(low, -1);
    std::vector<std::vector<Corner>> walls;
    // The corners of a wall are, in order, low left, low right, high right and high left. The
    // indices 0 to 3 in the strips below rely on this.
    for (std::size_t i = 0; i < n; ++i)
      walls.push_back(face({low[i], low[(i + 1) % n], high[(i + 1) % n], high[i]}, 1));

    panel(lid, solid.lid);
    // Only the bottom face is left out; the bevel strips that lead to it are still made.
    if (fineness_.undersides) flat(bottom, solid.wall);
    for (std::size_t i = 0; i < n; ++i) {
      const std::size_t k = (i + 1) % n;
      const auto &wall = walls[i], &next = walls[k];
      panel(wall, solid.wall);
      if (bevel <= least_bevel) continue;
      // Three strips and two triangles for each wall close the gaps that the insets left: to the
      // lid, to the bottom, to the next wall, and at the two corners where three faces meet. A box
      // gets 12 strips and 8 triangles.
      flat({wall[3], wall[2], lid[k], lid[i]}, solid.lid, true);
      flat({wall[1], wall[0], bottom[i], bottom[k]}, solid.wall, true);
      flat({wall[1], next[0], next[3], wall[2]}, solid.wall, true);
      flat({wall[2], next[3], lid[k]}, solid.wall, true);
      flat({next[0], wall[1], bottom[k]}, solid.wall, true);
    }
  }

  void turn(const Turned& body) {
    const float widest = std::ranges::max(body.rings, {}, &Turned::Ring::radius).radius;
    // Wide bodies get more sides. With round_sides of 8, a radius of 6 gives 16, one of 3 gives 12
    // and one of 1 gives 8. Multiplying before the whole division loses the least.
    const int sides = fineness_.bevelled ? fineness_.round_sides *
                                               (widest > 5   ? 4
                                                : widest > 2 ? 3
                                                             : 2) /
                                               2
                                         : fineness_.round_sides;
    // Any vector across the axis will do. A nearly upright axis is crossed with z, since its cross
    // product with y would vanish.
    const Point first = unit(cross(body.axis, std::abs(body.axis.y) > 0.9f ? Point{0, 0, 1} : Point{0, 1, 0}));
    const Point second = cross(body.axis, first);
    const auto angle = [&](int side) {
      // The half step puts a flat side, not a corner, towards the first direction.
      return (static_cast<float>(side) + 0.5f) * full_turn / static_cast<float>(sides);
    };
    const auto spoke = [&](int side) {
      // The remainder makes the last corner fall exactly on the first, so the body closes. The
      // pattern's coordinate uses the angle without it and runs on across the seam instead of
      // jumping back.
      return first * std::cos(angle(side % sides)) + second * std::sin(angle(side % sides));
    };
    const auto place = [&](const Turned::Ring& ring, int side) {
      return body.foot + body.axis * ring.along + spoke(side) * ring.radius;
    };
    for (std::size_t i = 1; i < body.rings.size(); ++i) {
      const Turned::Ring &from = body.rings[i - 1], &to = body.rings[i];
      const float rise = to.along - from.along, narrowing = from.radius - to.radius, slant = length_of(rise, narrowing);
      if (from.radius == 0 || to.radius == 0) {
        Outline disc;
        for (int side = 0; side < sides; ++side) disc.push_back(place(from.radius == 0 ? to : from, side));
        // A body that narrows to the axis ends at its head and faces along the axis; one that
        // widens from it begins at its foot and faces the other way.
        flat(facing(disc, body.axis * (narrowing > 0 ? 1 : -1)), *to.finish);
        continue;
      }
      const auto corner = [&](const Turned::Ring& ring, int side, float v) {
        // A straight wall has no narrowing and its normal points straight out; narrowing by 2 over
        // a rise of 2 tilts it by 45 degrees towards the head. The pattern runs by arc length at
        // the mean radius.
        return Corner{place(ring, side), unit(spoke(side) * rise + body.axis * narrowing),
                      angle(side) * (from.radius + to.radius) / 2, v};
      };
      for (int side = 0; side < sides; ++side)
        emit({corner(from, side, 0), corner(from, side + 1, 0), corner(to, side + 1, slant), corner(to, side, slant)},
             *to.finish, to.edge);
    }
  }

  void tube(const Solid& solid) {
    const Point foot = middle_of(solid.low), head = middle_of(solid.high);
    // The radii are read from the first point of each outline, which takes all its points to be
    // equally far from the middle.
    const float height = length(head - foot), wide = length(solid.low[0] - foot), narrow = length(solid.high[0] - head);
    const Finish *wall = &solid.wall, *lid = &solid.lid;
    Turned body{foot, unit(head - foot), {{0, wide, wall}, {height, narrow, wall}, {height, 0, lid}}};
    if (fineness_.bevelled) {
      const float bevel = bevel_for(std::min(height, narrow), 2 * wide), rim = narrow - bevel;
      body.rings = {{0, wide - bevel, wall},
                    {bevel, wide, wall, true},
                    {height - bevel, narrow, wall},
                    {height, rim, wall, true}};
      // Barrels and chimneys are hollow; other heads get a raised cap.
      const bool hollow = narrow > 0.7f && narrow > 0.9f * wide && (height > 2.2f * wide || body.axis.z > 0.9f);
      if (hollow)
        body.rings.insert(body.rings.end(), {{height, 0.6f * narrow, &bare_steel},
                                             {height - std::min(height / 2, narrow), 0.55f * narrow, &soot},
                                             {height - std::min(height / 2, narrow), 0, &soot}});
      else
        body.rings.push_back({height, 0, lid});
    }
    // Adds a disc under the foot. It takes the finish of what was the first ring, which is why
    // that ring names the wall.
    if (fineness_.undersides) body.rings.insert(body.rings.begin(), {0, 0});
    turn(body);
  }

  // Its axis runs along x.
  void disc_wheel(Point middle, float radius, float width, const Finish& rim) {
    Turned body{middle - Point{width / 2, 0, 0},
                {1, 0, 0},
                {{0, 0}, {0, radius, &soot}, {width, radius, &rim}, {width, 0, &soot}}};
    if (fineness_.bevelled) {
      // A radius of 5 and a width of 4 give a bevel of 0.8. The hub is sunk by that much on both
      // sides.
      const float hub = 0.55f * radius, bevel = std::min(0.16f * radius, 0.25f * width);
      body.rings = {{bevel, 0},
                    {bevel, hub, &bare_steel},
                    {0, hub + bevel / 2, &bare_steel, true},
                    {0, radius - bevel, &soot},
                    {bevel, radius, &rim},
                    {width - bevel, radius, &rim},
                    {width, radius - bevel, &rim},
                    {width, hub + bevel / 2, &soot},
                    {width - bevel, hub, &bare_steel, true},
                    {width - bevel, 0, &bare_steel}};
    }
    turn(body);
  }

  void wheel(const Solid& solid) {
    const Point size = solid.size();
    disc_wheel(solid.least() + size * 0.5f, size.y / 2, size.x, solid.wall);
  }

  // A belt with rounded ends, around a row of wheels.
  void track(const Solid& solid) {
    const Point size = solid.size(), middle = solid.least() + size * 0.5f;
    // Half the length between the centres of the two round ends. A track 6 high and 20 long has a
    // radius of 3 and a straight of 7, so its ends reach exactly the solid's length.
    const float radius = size.y / 2, straight = size.z / 2 - radius;
    const int steps = fineness_.bevelled ? 5 : 2;
    Solid belt{{}, {}, solid.wall, soot};
    for (const float end : {1.0f, -1.0f})
      for (int step = 0; step <= steps; ++step) {
        const float angle = full_turn / 2 * static_cast<float>(step) / static_cast<float>(steps);
        // Multiplying by `end` mirrors height and length at once, so the second half goes on from
        // the bottom back to the top and the outline runs round in one direction.
        const Point rim = middle + Point{0, std::cos(angle) * radius, straight + std::sin(angle) * radius} * end;
        // Points away from the vehicle's middle on either side, which makes the high outline the
        // outer face. It stops 0.3 short to leave room for the wheels.
        const Point outwards{std::copysign(size.x / 2 - 0.3f, middle.x), 0, 0};
        belt.low.push_back(rim - outwards), belt.high.push_back(rim + outwards);
      }
    prism(belt);
    if (!fineness_.bevelled) return;
    // With a radius of 3 and a straight of 7 this is 2, so three wheels stand at -7, 0 and 7.
    // Where the minimum of 1 does not step in, wheels are at least 1.56 radii apart and 1.4 wide.
    const int gaps = std::max(1, static_cast<int>(straight / (0.78f * radius)));
    for (int k = 0; k <= gaps; ++k) {
      const float z = straight * (2 * static_cast<float>(k) / static_cast<float>(gaps) - 1), r = 0.7f * radius;
      const Point outwards{std::copysign(1.0f, middle.x), 0, 0};
      turn({middle + outwards * (size.x / 2 - 0.3f) + Point{0, 0, z},
            outwards,
            {{0, r}, {0.45f, 0.85f * r, &bare_steel, true}, {0.15f, 0.35f * r, &bare_steel}, {0.15f, 0, &soot}}});
    }
  }

  const TrimSheet& sheet_;
  const Fineness& fineness_;
};

}  // namespace

PieceMeshes piece_meshes(const std::vector<Solid>& solids, const TrimSheet& sheet, const Fineness& fineness) {
  float largest = 0;
  for (const Solid& solid : solids) largest = std::max(largest, length(solid.size()));
  Mesher mesher{sheet, fineness};
  for (const Solid& solid : solids)
    if (solid.lid.name == "team" || length(solid.size()) >= std::min(fineness.smallest_part, 0.99f * largest))
      mesher.add(solid);
  return std::move(mesher.meshes);
}

}  // namespace fixture
