// The bounds of the clearance check, held against distances that are worked out in whole numbers.
#include <gmock/gmock.h>

#include <cfenv>
#include <fstream>
#include <random>

#include "checks/motion/clearance/gzip-evidence.h"
#include "checks/motion/geometry/exact-certificates.h"
#include "checks/motion/geometry/geometry-cache.h"
#include "checks/motion/geometry/triangle-contact.h"
#include "checks/motion/geometry/witness-bounds.h"
#include "support/command.h"
#include "support/places.h"

namespace zq::app::motion_clearance {
namespace {

using Whole = std::int64_t;
using Wide = __float128;  // holds the square of a double exactly

// Exact whole-number vectors, with * as the dot product and ^ as the cross product. C++ binds ^
// more loosely than * and -, so cross products need their parentheses.
struct Vector {
  Whole x, y, z;
  Vector(Whole a, Whole b, Whole c) : x(a), y(b), z(c) {}
  // The cast drops fractions, so points must have whole coordinates.
  Vector(const Point& p) : Vector(static_cast<Whole>(p[0]), static_cast<Whole>(p[1]), static_cast<Whole>(p[2])) {}
  Vector operator-(Vector o) const { return {x - o.x, y - o.y, z - o.z}; }
  Whole operator*(Vector o) const { return x * o.x + y * o.y + z * o.z; }
  Vector operator^(Vector o) const { return {y * o.z - z * o.y, z * o.x - x * o.z, x * o.y - y * o.x}; }
};

// The least squared distance among corners, edges and faces of triangles with whole coordinates.
struct ExactDistance {
  // The squared distance is kept as the fraction over / under. Starting at 1 / 0 makes it
  // infinite, so the first offer wins.
  Whole over = 1, under = 0;

  ExactDistance(const Triangle& t1, const Triangle& t2) {
    for (int i = 0; i < 3; ++i) {
      // Both orders are needed, because to_edge() and to_face() measure from the first triangle's
      // corners and edges to the other one.
      for (const auto& [from, to] : {std::tie(t1, t2), std::tie(t2, t1)}) {
        to_face(from[i], from[(i + 1) % 3], to);
        for (int j = 0; j < 3; ++j) to_edge(from[i], from[(i + 1) % 3], to[j], to[(j + 1) % 3]);
      }
    }
  }

  void offer(Whole a, Whole b) {
    // Compares a / b with over / under by multiplying crosswise, in 128 bits so that the products
    // do not overflow.
    if (__int128{a} * under < __int128{over} * b) over = a, under = b;
  }

  void to_edge(Vector p, Vector next, Vector a, Vector b) {
    const Vector edge = b - a, own = next - p, r = p - a, normal = own ^ edge;
    offer(r * r, 1);
    // The foot of p lies strictly inside the edge. The squared cross product over the squared
    // length is then the squared distance to its line.
    if (r * edge > 0 && r * edge < edge * edge) offer((r ^ edge) * (r ^ edge), edge * edge);
    // s and t tell where the nearest points of the two lines lie, scaled by whole so that no
    // division is needed: 0 is the start of an edge and whole its end. Parallel edges give whole =
    // 0 and are covered by the corner cases.
    const Whole whole = normal * normal, s = (edge ^ r) * normal, t = (own ^ r) * normal;
    if (whole > 0 && s >= 0 && s <= whole && t >= 0 && t <= whole) offer((r * normal) * (r * normal), whole);
  }

  void to_face(Vector p, Vector next, const Triangle& face) {
    const Vector a = face[0], b = face[1], c = face[2], normal = (b - a) ^ (c - a);
    // The line through p in this direction meets the face if the three signed volumes do not
    // differ in sign. A zero means that it runs through the rim, which counts.
    const auto passes = [&](Vector way) {
      const auto [least, most] =
          std::minmax({((a - p) ^ (b - p)) * way, ((b - p) ^ (c - p)) * way, ((c - p) ^ (a - p)) * way});
      return least >= 0 || most <= 0;
    };
    const Whole height = (p - a) * normal, next_height = (next - a) * normal;
    // Here p lies straight above or below the face. The height is scaled by the length of the
    // normal, so its square is divided by that length squared.
    if (normal * normal > 0 && passes(normal)) offer(height * height, normal * normal);
    // The ends lie on opposite sides of the plane and the line passes through the face, so the
    // edge pierces it and the distance is 0.
    if (height * next_height < 0 && passes(next - p)) offer(0, 1);
  }

  // Its sign tells whether `bound` is larger.
  Wide excess(double bound) const { return Wide{bound} * bound * under - over; }
  double value() const { return std::sqrt(static_cast<double>(over) / under); }
};

// Few places make triangles that touch or have no area; far from the origin, sums are rounded.
std::vector<Triangle> random_triangles(std::mt19937& random, std::size_t count, unsigned places, double offset) {
  std::vector<Triangle> triangles(count);
  for (Triangle& triangle : triangles) {
    for (Point& vertex : triangle) {
      for (double& coordinate : vertex) coordinate = offset + random() % places;
    }
  }
  return triangles;
}

// The members are initialised in the order of their declaration: the boxes need the triangles, and
// the hierarchy needs both.
struct Surface {
  std::vector<Triangle> triangles;
  std::vector<Box> boxes = [this] {
    std::vector<Box> all;
    for (const Triangle& triangle : triangles) all.push_back(box_of(triangle));
    return all;
  }();
  TriangleHierarchy hierarchy{boxes, triangles};
};

TEST(ClearanceGeometry, StepsAreThoseOfTheLibrary) {
  // Covers the places where stepping through the bits could go wrong: both zeros, the smallest and
  // largest finite values and the infinities. EXPECT_EQ takes 0.0 and -0.0 as equal, so the sign
  // of a zero result is not checked.
  for (const double x : {0.0, -0.0, 1.0, -1.0, 5e-324, -5e-324, 1.7976931348623157e308, infinity, -infinity}) {
    EXPECT_EQ(up(x), std::nextafter(x, infinity));
    EXPECT_EQ(down(x), std::nextafter(x, -infinity));
    EXPECT_EQ(toward_zero(x), std::nextafter(x, 0));
  }
}

TEST(ClearanceGeometry, NoBoundLiesOnTheWrongSideOfTheExactDistance) {
  std::mt19937 random{7};
  int seen[3] = {};
  for (int turn = 0; turn < 100'000; ++turn) {
    // Every third pair uses 3 places per axis, to get contacts and triangles without area. Odd
    // turns lie at 2^46, where doubles are 1/64 apart: whole coordinates are still exact, but
    // products are rounded.
    const auto pair = random_triangles(random, 2, turn % 3 ? 40 : 3, turn % 2 ? 0x1p46 : -20);
    const Surface a{{pair[0]}}, b{{pair[1]}};
    const ExactDistance exact{pair[0], pair[1]};
    const double upper = surface_witness_upper(pair[0], pair[1]);
    // Even with rounding, the upper bound may not fall below the exact distance, nor a lower bound
    // rise above it.
    ASSERT_TRUE(exact.excess(upper) >= 0) << turn;
    ASSERT_TRUE(exact.excess(TriangleHierarchy::adaptive_distance_lower(a.hierarchy, 0, b.hierarchy, 0)) <= 0) << turn;
    ASSERT_TRUE(exact.excess(triangle_separation_lower(pair[0], pair[1], [](double) { return false; })) <= 0) << turn;

    const Contact contact = intersection(pair[0], pair[1]);
    ++seen[static_cast<int>(contact)];
    // Triangles that touch must not be called disjoint. The reverse is demanded further down, and
    // only near the origin.
    ASSERT_TRUE(contact != Contact::disjoint || exact.over > 0) << turn;
    // The strict comparison is left to pairs near the origin that have area and lie apart.
    // Elsewhere rounding may make the answer vaguer, but not wrong.
    if (turn % 2 || contact == Contact::degenerate || exact.over == 0) continue;
    ASSERT_EQ(contact, Contact::disjoint) << turn;
    ASSERT_NEAR(upper, exact.value(), 1e-9) << turn;
    ASSERT_NEAR(distance_estimate(pair[0], pair[1], contact), exact.value(), 1e-9) << turn;
  }
  EXPECT_THAT(seen, testing::Each(testing::Gt(1000)));
}

TEST(ClearanceGeometry, ANodeIsNoNearerThanItsTriangles) {
  std::mt19937 random{3};
  // The coordinates run from 0 to 11 and from 11 to 22, so the two surfaces can meet at no more
  // than a single point.
  const Surface a{random_triangles(random, 70, 12, 0)}, b{random_triangles(random, 9, 12, 11)};
  // A binary tree with one triangle per leaf has 70 leaves and 69 inner nodes.
  ASSERT_EQ(a.hierarchy.nodes.size(), 139u);
  int proved_apart = 0;
  for (std::size_t i = 0; i < a.hierarchy.nodes.size(); ++i) {
    for (std::size_t j = 0; j < b.hierarchy.nodes.size(); ++j) {
      const double bound = TriangleHierarchy::adaptive_distance_lower(a.hierarchy, i, b.hierarchy, j);
      proved_apart += bound > 1;
      const auto &one = a.hierarchy.nodes[i], &other = b.hierarchy.nodes[j];
      // A node covers the places from first up to but not including last in the order list, which
      // gives the triangles' own numbers.
      for (auto p = one.first; p < one.last; ++p) {
        for (auto q = other.first; q < other.last; ++q) {
          ASSERT_TRUE(
              ExactDistance(a.triangles[a.hierarchy.order[p]], b.triangles[b.hierarchy.order[q]]).excess(bound) <= 0);
        }
      }
    }
  }
  // A bound of 0 would pass every check above, so many pairs must be proved more than 1 apart.
  EXPECT_GT(proved_apart, 2000);
}

TEST(ClearanceGeometry, CertificatesKnowATranslateFromAlmostOne) {
  // 1 - 2^-60 rounds to 1, and the part that was lost is kept as the second number. The difference
  // in the next line overflows and gives no result.
  EXPECT_EQ(exact_difference(1, 0x1p-60), (ExactDifference{1, -0x1p-60}));
  EXPECT_FALSE(exact_difference(1e308, -1e308));
  const auto shape_at = [](double offset) {
    // Seeding afresh in each call yields the same triangles, so that two shapes differ by their
    // offset alone.
    std::mt19937 random{5};
    return random_triangles(random, 4, 9, offset);
  };
  const auto digest = [&](double a, double b) {
    return exact_translation_pair(*exact_centered_shape(shape_at(a)), *exact_centered_shape(shape_at(b)))->digest;
  };
  // What counts is the offset between the two shapes: 20 - 0 equals 27 - 7, but 28 - 7 is 21.
  EXPECT_EQ(digest(0, 20), digest(7, 27));
  EXPECT_NE(digest(0, 20), digest(7, 28));
  auto bent = shape_at(7);
  // Moves one coordinate to the next larger double, the smallest change there is, and the shape
  // must no longer pass for a translate.
  bent[2][1][0] = up(bent[2][1][0]);
  EXPECT_NE(exact_centered_shape(bent)->digest, exact_centered_shape(shape_at(7))->digest);

  bent[3][2][1] += 2;
  const auto one = shape_displacement_bound(shape_at(0), bent),
             other = shape_displacement_bound(shape_at(20), shape_at(28));
  // One shape moves by 7 on each axis and the other by 8, which leaves sqrt(3) between them. The
  // corner that was moved 2 further adds its 2. The bound must lie above this sum, but barely.
  EXPECT_THAT(pair_displacement_upper(*one, *other) - (2 + std::sqrt(3.0)),
              testing::AllOf(testing::Gt(0), testing::Lt(1e-12)));
  // The exact results depend on rounding to nearest, so in another mode both functions return
  // nothing. The mode is put back at once, since it would affect later arithmetic on this thread.
  std::fesetround(FE_TOWARDZERO);
  EXPECT_FALSE(exact_centered_shape(bent) || shape_displacement_bound(bent, bent));
  std::fesetround(FE_TONEAREST);
}

TEST(ClearanceGeometry, TheCacheKeepsOnlyWhatHasNotChanged) {
  using namespace kry::render;
  const auto mesh = std::make_shared<const Mesh>(Mesh{{{{0, 0, 0}}, {{1, 0, 0}}, {{0, 1, 0}}}, {0, 1, 2}});
  const GeometryIdentity piece{1}, other{2};
  TransformedGeometryCache cache{2};
  cache.begin_frame({piece, other});
  const auto first = cache.select(piece, mesh, identity(), "a");
  // A piece may be selected once in a frame.
  EXPECT_THROW(cache.select(piece, mesh, identity(), "a"), std::runtime_error);
  // The other piece was announced for this frame but has not been selected.
  EXPECT_THROW(cache.end_frame(), std::runtime_error);
  EXPECT_THROW(cache.begin_frame({piece}), std::runtime_error);  // `first` is still held

  // The second argument tells the cache that one holder outside it is expected, which makes the
  // same situation acceptable.
  cache.begin_frame({piece}, {{first.get(), 1}});
  EXPECT_EQ(cache.select(piece, mesh, identity(), "a"), first);
  cache.begin_frame({piece}, {{first.get(), 1}});
  // The corner (1, 0, 0) moved by 5 gives (6, 0, 0), so the old triangles were not reused.
  EXPECT_EQ(cache.select(piece, mesh, translation({5, 0, 0}), "a")->triangles.at(0)[1], (Point{6, 0, 0}));
  cache.end_frame();
}

TEST(ClearanceGeometry, EvidenceIsCountedAndUnpacksAsItWasWritten) {
  test::TemporaryFolder folder;
  std::mt19937 random{1};
  std::string line(200'000, ' '), unpacked;
  // Random letters carry about 4.7 bits each, so even packed the line stays above 100,000 bytes.
  for (char& letter : line) letter = static_cast<char>('a' + random() % 26);
  std::ofstream file{folder / "e.gz", std::ios::binary};
  std::uintmax_t reserved = 0;
  const auto writer = std::make_unique<GzipEvidenceWriter>(file, [&](auto bytes) { reserved += bytes; });
  writer->append_line("");
  writer->append_line(line);
  writer->finish();
  // Finishing twice must do no harm: the size and contents are checked after the second call.
  writer->finish();
  // The stream is still open, so the sizes agree only if finish() has flushed it.
  EXPECT_EQ(reserved, std::filesystem::file_size(folder / "e.gz"));
  EXPECT_TRUE(test::run("gzip -dc " + (folder / "e.gz").string(), &unpacked) && unpacked == '\n' + line + '\n');

  // The callback refuses the bytes, and append_line() passes its exception on. After that the
  // evidence has a gap, so finish() must fail too. This writer shares the stream and therefore
  // comes after the checks of the file.
  const auto refused = std::make_unique<GzipEvidenceWriter>(file, [](auto) { throw std::length_error("full"); });
  EXPECT_THROW(refused->append_line(line), std::length_error);
  EXPECT_THROW(refused->finish(), std::runtime_error);
}

}  // namespace
}  // namespace zq::app::motion_clearance
