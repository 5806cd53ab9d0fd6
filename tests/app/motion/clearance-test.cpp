// The clearance measurement on hand-made meshes, and the small parts of the motion check that need no match.
#include <gmock/gmock.h>

#include <random>

#include "checks/motion/camera-curve.h"
#include "checks/motion/recorder.h"
#include "support/places.h"
#include "support/programs/control-client.h"

namespace zq::app::motion_clearance {
namespace {

namespace render = kry::render;
using test::filled, test::json;
using testing::HasSubstr, testing::ThrowsMessage;

// Matches a callable that throws a std::runtime_error with the given text anywhere in its message.
auto fails_with(const char* text) { return ThrowsMessage<std::runtime_error>(HasSubstr(text)); }

std::shared_ptr<const render::Mesh> mesh_of(std::initializer_list<render::Vec3> corners,
                                            std::vector<std::uint32_t> indices) {
  render::Mesh mesh{.indices = std::move(indices)};
  for (const render::Vec3 corner : corners) mesh.vertices.push_back({.position = corner});
  return std::make_shared<const render::Mesh>(std::move(mesh));
}

// A corner of a cube with edges of length 1 along the axes. Its triangles 0 to 3 lie in z = 0, y =
// 0, x = 0 and the slanted plane, so the list [0,1,2,3] in the regions below names the whole
// surface.
const auto pyramid = mesh_of({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {0, 1, 2, 0, 1, 3, 0, 2, 3, 1, 2, 3});
const auto ground = mesh_of({{-99, 0, -99}, {99, 0, -99}, {99, 0, 99}, {-99, 0, 99}}, {0, 1, 2, 0, 2, 3});

MeshSample piece(u32 object, render::Vec3 place, u32 unit = 7) {
  render::Mat4 matrix = render::identity();
  // The matrix is stored by columns, so elements 12 to 14 are the translation.
  matrix[12] = place.x, matrix[13] = place.y, matrix[14] = place.z;
  return {{unit, object, 0}, matrix, render::identity(), pyramid, matrix, 0, true, false, "pyramid"};
}

// A measurement with its fixture and the evidence lines it writes, parsed back from JSON. The
// callback holds this object's address, so a Measured must not be copied or moved. The fixture is
// declared before the measurement because it is passed to its constructor.
struct Measured {
  explicit Measured(std::string_view regions = "[]", u64 most_pairs = 10'000)
      : fixture(json(
            filled(R"({"clearance_limits":{"minimum_separation":0.0625,"comparison_error":0.001},"allowed_regions":%})",
                   regions))),
        measurement(fixture, most_pairs, 1000, [this](std::string_view line) { lines.push_back(json(line)); }) {}

  ClearanceMeasurement::Verdict tick(std::vector<MeshSample> samples, bool reviewed = true) {
    // The expected names are taken before the ground joins the samples, so the ground is not among
    // them. A set also drops duplicates, which lets a piece that is submitted twice stand out
    // against the single name expected.
    std::set<SurfaceName> expected(samples.begin(), samples.end());
    samples.push_back({{}, {}, {}, ground, render::identity(), -1, true, true, "ground"});
    // Afterwards the lines are those of this tick alone.
    lines.clear();
    return measurement.measure(ticks++, samples, expected, reviewed);
  }

  Node fixture;
  std::vector<Node> lines;
  ClearanceMeasurement measurement;
  u32 ticks = 0;
};

TEST(Clearance, JudgesPiecesOfOneUnitAndTheGround) {
  // The pyramid is one wide, so an offset of 1.03125 leaves a gap of 0.03125, under the limit of
  // 0.0625. That fails for a reviewed tick but passes without limits. Crossing the ground fails
  // even then, while pieces of different units may pass through each other.
  const struct {
    const char* what;
    MeshSample other;
    bool reviewed, ok;
  } cases[] = {{"apart", piece(1, {3, 5, 0}), true, true},
               {"nearer than the limit", piece(1, {1.03125f, 5, 0}), true, false},
               {"near, without limits", piece(1, {1.03125f, 5, 0}), false, true},
               {"through each other", piece(1, {0.25f, 5.125f, 0.125f}), true, false},
               {"another unit, through it", piece(1, {0.25f, 5.125f, 0.125f}, 8), true, true},
               {"in the ground", piece(1, {9, -0.5f, 0}), false, false}};
  for (const auto& [what, other, reviewed, ok] : cases)
    EXPECT_EQ(Measured{}.tick({piece(0, {0, 5, 0}), other}, reviewed).ok, ok) << what;
}

TEST(Clearance, AllowsAContactOnlyAsItsRegionNamesIt) {
  const auto verdict = [](const char* triangles, const char* region, bool reviewed = true) {
    // One side of an allowed contact. Object 1 gets the triangles and region under test. Object 0
    // gets a sphere of radius 1 about its right-angled corner, which just holds its whole pyramid.
    const char* side = R"({"geometry_sha256":"pyramid","object_index":%,"surface_index":0,"triangles":%,"region":%})";
    const std::string regions =
        filled(R"([{"unit_id":7,"a":%,"b":%}])", filled(side, 1, triangles, region),
               filled(side, 0, "[0,1,2,3]", R"({"kind":"sphere","center":[0,0,0],"radius":1})"));
    return Measured{regions}.tick({piece(0, {0, 5, 0}), piece(1, {0.25f, 5.125f, 0.125f})}, reviewed).ok;
  };
  const char* box = R"({"kind":"box","minimum":[0,0,0],"maximum":[1,1,1]})";
  EXPECT_TRUE(verdict("[0,1,2,3]", box));
  // Without review the exemption does not count, and the overlap fails.
  EXPECT_FALSE(verdict("[0,1,2,3]", box, false));
  // The index 1.0 is not a whole number in the JSON, so the region does not match and the contact
  // stays forbidden.
  EXPECT_FALSE(verdict("[0,1.0,2,3]", box));
  // In the piece's own coordinates the overlap reaches no further than x = 0.5, well inside 0.9.
  // It is refused all the same, because the box leaves out the corner at x = 1: a region must hold
  // the triangles it names, not just the place of contact.
  EXPECT_FALSE(verdict("[0,1,2,3]", R"({"kind":"box","minimum":[0,0,0],"maximum":[0.9,1,1]})"));
  EXPECT_TRUE(verdict("[0,1,2,3]", R"({"kind":"cylinder","start":[0,0,0],"end":[0,1,0],"radius":1})"));
  // The same again along y: the corner at y = 1 lies beyond the end at 0.9.
  EXPECT_FALSE(verdict("[0,1,2,3]", R"({"kind":"cylinder","start":[0,0,0],"end":[0,0.9,0],"radius":1})"));
  // An empty list of triangles would excuse the whole surface, so it raises an error instead of
  // merely failing the tick.
  EXPECT_THAT([&] { verdict("[]", box); }, fails_with("whole-owner motion overlap exemption refused"));
  EXPECT_THAT([&] { verdict("[0,1,2,3]", R"({"kind":"sphere","center":[0,0,0],"radius":0})"); },
              fails_with("invalid component sphere"));
}

TEST(Clearance, ReusedProofsGiveTheVerdictsOfFreshSearches) {
  std::mt19937 random{5};
  // Gives a multiple of 1/16 from -0.125 to 0.125, which a float holds exactly, so repeated steps
  // add up without rounding.
  const auto step = [&] { return static_cast<float>(static_cast<int>(random() % 5) - 2) / 16; };
  Measured kept;
  render::Vec3 unit{0, 1, 0}, apart{1.5f, 0, 0};
  int failed = 0, across_motion = 0, exactly = 0;
  for (int tick = 0; tick < 600; ++tick) {
    // The unit may sink to y = -0.25, where its pieces cross the ground. The height changes on odd
    // ticks only.
    unit = {unit.x + step(), std::clamp(unit.y + (tick % 2 ? step() : 0), -0.25f, 2.0f), unit.z};
    // The pieces change their distance at most every third tick. In between they move together,
    // which gives earlier proofs a chance to hold. Below 1.0625 they are too near or overlap.
    if (tick % 3 == 0) apart.x = std::clamp(apart.x + 2 * step(), 0.5f, 2.0f);
    const std::vector samples{piece(0, unit), piece(1, unit + apart)};
    // Starts with no earlier proofs, so its verdict and distance are the reference for the
    // measurement that is kept.
    Measured fresh;
    const bool ok = fresh.tick(samples).ok;
    ASSERT_EQ(kept.tick(samples).ok, ok) << "tick " << tick;
    failed += !ok;
    ASSERT_EQ(kept.lines.size(), fresh.lines.size());
    for (std::size_t k = 0; k < kept.lines.size(); ++k) {
      if (!find_entry(kept.lines[k], "prior_proof_sha256") || !find_entry(kept.lines[k], "terrain_pair")) continue;
      ++(find_entry(kept.lines[k], "prior_estimate_only") ? across_motion : exactly);
      const double distance = test::number_at(fresh.lines[k], "minimum_distance_estimate");
      // The reused bounds must enclose the distance that the fresh search finds.
      EXPECT_LE(test::number_at(kept.lines[k], "certified_distance_lower_bound"), distance);
      EXPECT_GE(test::number_at(kept.lines[k], "geometric_witness_upper_bound"), distance);
    }
  }
  // At least 31 of the 600 ticks must fail and 31 must pass, or equal verdicts would say little.
  EXPECT_THAT(failed, testing::AllOf(testing::Gt(30), testing::Lt(570)));
  EXPECT_GT(across_motion, 30);
  EXPECT_GT(exactly, 30);
}

TEST(Clearance, RefusesATickThatItCannotVouchFor) {
  const MeshSample one = piece(0, {0, 5, 0});
  EXPECT_THAT([&] { Measured{}.tick({one, one}); }, fails_with("submitted more than once"));
  EXPECT_THAT([&] { Measured{}.tick({}); }, fails_with("coverage incomplete"));
  // Goes past tick(), which would add the ground. The piece is there as expected, yet the tick is
  // incomplete without terrain.
  EXPECT_THAT([&] { Measured{}.measurement.measure(0, {&one, 1}, {one}, true); }, fails_with("coverage incomplete"));
  EXPECT_THAT(
      [&] {
        Measured("[]", 1).tick({one, piece(1, {3, 5, 0})});
      },
      fails_with("bound exceeded at unit 7 object 0 surface 0 versus unit"));
}

TEST(MotionRecorder, StopsAtItsByteBound) {
  const auto bounded = [](int bytes) {
    return json(filled(R"({"bounds":{"maximum_output_bytes":%,"maximum_triangle_pairs_per_tick":1,
                                     "maximum_transformed_triangles_per_tick":1}})",
                       bytes));
  };
  const test::TemporaryFolder folder;
  // With 104 bytes the constructor already throws. With 105 it succeeds, but the first tick no
  // longer fits.
  const Node too_small = bounded(104), heading_only = bounded(105);
  EXPECT_THAT([&] { ContinuousMotionRecorder(folder.path(), too_small); }, fails_with("byte bound exceeded"));
  ContinuousMotionRecorder recorder{folder.path(), heading_only};
  EXPECT_THAT([&] { recorder.finish_tick(1, false, false); }, fails_with("byte bound exceeded"));
}

TEST(CameraCurve, TurnsTheShortWayAndKeepsToItsBounds) {
  // The control points are 5 apart when seen from above, so the speed is at most 3 * 5 / 30 = 0.5
  // per tick, exactly the bound. The climb from 9 to 20 does not count.
  const HorizontalCameraCurve curve{{{{0, 9, 0}, {5, 9, 0}, {5, 9, 5}, {8, 20, 9}}}, 10, 40, 3, -3, 0.5, 0.01};
  // Halfway through ticks 10 to 40 the weights are 1, 3, 3 and 1 eighths: x = (0 + 15 + 15 + 8) /
  // 8 = 4.75.
  EXPECT_THAT(curve.sample(25).eye, testing::ElementsAre(4.75f, 10.375f, 3));
  // From 3 to -3 the short way leads over pi, so the yaw ends at -3 + 2 pi = 3.283185 and is not
  // wrapped back.
  EXPECT_NEAR(curve.sample(40).yaw, 3.283185, 1e-6);
  EXPECT_THAT([&] { curve.sample(41); }, fails_with("outside schedule"));

  // Returns a callable that owns its changed curve, since the matcher calls it after this lambda
  // has returned.
  const auto refusal = [&](auto change) {
    HorizontalCameraCurve changed = curve;
    change(changed);
    return [changed] { changed.validate(); };
  };
  // One tick less gives 15 / 29 = 0.517, over the bound, while the turn of 0.283 / 29 still keeps
  // to 0.01.
  EXPECT_THAT(refusal([](auto& c) { c.end_tick = 39; }), fails_with("curve speed exceeds bound"));
  EXPECT_THAT(refusal([](auto& c) { c.last_yaw = 2; }), fails_with("yaw speed exceeds bound"));
  EXPECT_THAT(refusal([](auto& c) {
                // From above these points lie on the line x = z. Their differing heights do not
                // make it a curve.
                c.control_points = {{{0, 1, 0}, {1, 5, 1}, {2, 0, 2}, {3, 7, 3}}};
              }),
              fails_with("is straight"));
}

}  // namespace
}  // namespace zq::app::motion_clearance
