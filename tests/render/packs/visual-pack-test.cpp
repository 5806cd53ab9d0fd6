// Unit visual packs: what is resolved, what is refused, and what the cache keeps.
#include "render/packs/units/visual-pack.h"

#include "render/packs/damage.h"
#include "render/scene/near.h"

namespace kry::render {
namespace {

namespace fs = std::filesystem;
using namespace std::string_literals;

// Writes a small unit pack to a temporary folder, opens it, resolves its one unit against a known
// model identity, and compares the result or the error text. The sound pack is spelled in awkward
// but legal ways, and the refusal tests change one piece of it at a time. Packs read their files
// again after opening, so the tests on changing files depend on the order of writing, opening and
// resolving.
const std::string signature(64, 'a');
// A flat rectangle, 4 along x and 2 along z. Each row holds position, normal and texture
// coordinates. The first normal has length 2, so that the reader has to normalise it, and +4 shows
// that a plus sign is accepted.
const std::string corners = "v 0 0 0 0 2 0 0 0\nv 0 0 2 0 1 0 0 1\nv +4 0 0 0 1 0 1 0\nv 4 0 2 0 1 0 1 1\n";
// A vertex counts 48 bytes and a triangle 12, which makes 216 for the square and 204 for the
// triangle.
constexpr std::uint64_t square_bytes = 4 * 48 + 2 * 12, triangle_bytes = 4 * 48 + 12;

// Piece 1 stands before its parent, piece 0, whose name - means empty and whose parent -1 means
// none. The numbers after rest are a matrix by columns: skin is raised by 5 and flag is stretched
// twofold along x. Each surface names three meshes, one for each threshold, with - for an omitted
// one.
const Tree tank = {
    {"unit-visuals.uvp",
     "unit-visuals 1 # a pack\nunits 1\nunit TANK " + signature +
         " 2 0 100 200\n"
         "piece 1 \"the \\\"gun\\\"\" 0 8 6 2\n"
         "surface skin 0 Default:Object rest 1 0 0 0 0 1 0 0 0 0 1 0 0 5 0 1 meshes m\\square.uvm m/triangle.UVM -\n"
         "surface flag 1 default:object rest 2 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1 meshes m/square.uvm - -\n"
         "piece 0 - -1 4 1 0"},
    {"m/square.uvm", "unit-mesh 1\nvertices 4\n" + corners + "triangles 2\nt 0 1 2\nt 2 1 3\n"},
    {"m/triangle.UVM", "unit-mesh 1\nvertices 4\n" + corners + "triangles 1\nt 0 1 2\n"}};

// The signature is in capitals here and in small letters in the pack, and the two must still
// match.
const UnitModelIdentity tank_identity{
    "Tank", std::string(64, 'A'), {{0, "", UINT32_MAX, 4, 1}, {1, "the \"gun\"", 0, 8, 6}}};

std::shared_ptr<const Material> any_material(std::string_view, std::string&) { return std::make_shared<Material>(); }

// A failure to open and a failure to resolve both end in the error text, which must be empty
// exactly when the unit was resolved.
std::string load_tank(const fs::path& folder) {
  std::string error;
  const auto pack = UnitVisualPack::open(folder, error);
  const bool resolved = pack && pack->resolve(tank_identity, any_material, error);
  EXPECT_EQ(resolved, error.empty());
  return error;
}

struct VisualPack : testing::Test {
  // Every call writes the sound files anew, which also undoes what a test has changed in them.
  UnitVisualPack open(std::uint64_t budget = max_visual_bytes) {
    write_tree(folder.path(), tank);
    return UnitVisualPack::open(folder.path(), error, budget).value();
  }

  TemporaryFolder folder;
  std::string error;
};

TEST_F(VisualPack, ResolvesAUnitAndMeasuresItsPose) {
  const auto pack = open();
  EXPECT_TRUE(pack.has("tAnK"));
  const auto model = pack.resolve(tank_identity, any_material, error);
  ASSERT_TRUE(model) << error;
  const auto& surfaces = model->pieces.at(1).surfaces;
  // any_material makes a new object at each call, so equal pointers show that the binder was asked
  // once for both spellings of the key. The two spellings of the mesh path likewise lead to one
  // mesh.
  EXPECT_EQ(surfaces.at(0).material, surfaces.at(1).material);
  EXPECT_EQ(surfaces[0].meshes[0].mesh, surfaces[1].meshes[0].mesh);
  EXPECT_THAT(surfaces[0].meshes[0].mesh->vertices[0].normal, IsAt({0, 1, 0}));
  EXPECT_TRUE(surfaces[1].tinted && surfaces[1].meshes[1].omitted);

  const Mat4 pose[] = {identity(), translation({10, 0, 0})};
  // Flag reaches x = 4 * 2 + 10 = 18, and skin reaches y = 5. At the next level flag is omitted
  // and skin spans 10 to 14, centre 12. At the last level nothing is left to measure, nor is there
  // when piece 1 is hidden, as piece 0 has no surfaces.
  EXPECT_THAT(posed_visual_bounds(*model, pose, 0).max, IsAt({18, 5, 2}));
  EXPECT_THAT(posed_visual_bounds(*model, pose, 1).center, IsAt({12, 5, 1}));
  EXPECT_FALSE(posed_visual_bounds(*model, pose, 2).valid);
  EXPECT_FALSE(posed_visual_bounds(*model, pose, 0, std::array<std::uint8_t, 2>{1, 0}).valid);

  // A unit that the pack does not list is no error, and the text stays empty.
  EXPECT_FALSE(pack.resolve({"other"}, any_material, error));
  EXPECT_EQ(error, "");
  EXPECT_FALSE(pack.resolve(
      tank_identity, [](auto, auto&) { return nullptr; }, error));
  EXPECT_EQ(error, "unit visual material binding is missing");
}

TEST_F(VisualPack, KeepsMeshesWithinItsBudgetAndFindsThoseInUse) {
  // The budget of 216 bytes holds either mesh but not both, which need 420. The second resolve
  // still decodes nothing, because the model in hand keeps its meshes findable. Once it is gone,
  // the triangle's 204 bytes remain.
  const auto pack = open(square_bytes);
  auto model = pack.resolve(tank_identity, any_material, error);
  pack.resolve(tank_identity, any_material, error);
  EXPECT_EQ(pack.cache_stats().decoded_meshes, 2u);
  EXPECT_EQ(pack.cache_stats().live_bytes, square_bytes + triangle_bytes);
  model.reset();
  EXPECT_EQ(pack.cache_stats().live_bytes, triangle_bytes);
  EXPECT_EQ(pack.cache_stats().retained_bytes, triangle_bytes);
}

TEST_F(VisualPack, NoticesFilesThatChange) {
  const auto pack = open();
  ASSERT_TRUE(pack.resolve(tank_identity, any_material, error));
  // The added space alters nothing that the mesh says; the change to the file is enough.
  write_tree(folder.path(), {{"m/square.uvm", tank.at("m/square.uvm") + " "}});
  EXPECT_FALSE(pack.resolve(tank_identity, any_material, error));
  EXPECT_EQ(error, "unit visual mesh changed after decoding; reopen the pack");

  // Rewrites the descriptor from inside the binding of a material, while resolve is still under
  // way.
  const auto meddler = [&](std::string_view key, std::string& reason) {
    write_tree(folder.path(), {{"unit-visuals.uvp", "other"}});
    return any_material(key, reason);
  };
  EXPECT_FALSE(open().resolve(tank_identity, meddler, error));
  EXPECT_EQ(error, "unit visual descriptor changed during resolution");
  // The meddler's descriptor is still in the folder, and the pack opened first now meets it.
  EXPECT_FALSE(pack.resolve(tank_identity, any_material, error));
  EXPECT_EQ(error, "unit visual descriptor changed after opening; reopen the pack");
}

TEST_F(VisualPack, RefusesADamagedDescriptor) {
  // 4294967297 would wrap to 1 in 32 bits. The null byte needs the s suffix, or the string would
  // end before it. With parent 1, piece 0 closes a cycle, while parent 2 does not exist. The
  // square has two triangles, so it may not follow the triangle as a coarser mesh.
  expect_refusals(tank, "unit-visuals.uvp",
                  {{"-1 4 1 0", "-1 4 1 0 # the end", ""},
                   {"-1 4 1 0", "-1 4 1 0 more", "unit visual record has trailing fields"},
                   {"visuals 1", "visuals 0", "unit visual pack version is unsupported"},
                   {"units 1", "units 4294967297", "unit visual integer is invalid or exceeds its limit"},
                   {"units 1", "units 2", "unit visual record ended early"},
                   {"units", "Units", "unit visual record has an unexpected field"},
                   {"a pack", "\0"s, "unit visual file changed or contains a null byte"},
                   {"TANK", "../TANK", "unit visual model key or source signature is invalid or duplicated"},
                   {"TANK", std::string(1025, 'a'), "unit visual token exceeds its length limit"},
                   {"TANK", "\"\"", "unit visual token has an invalid name or control byte"},
                   {"aaaa", "baaa", "unit visual original model signature or piece count mismatch"},
                   {"100 200", "100 100", "unit visual LOD thresholds must start at zero and strictly increase"},
                   {"100 200", "100 inf", "unit visual number is nonfinite or out of range"},
                   {"100 200", "100 +-2", "unit visual number is nonfinite or out of range"},
                   {"gun", "Gun", "unit visual original piece topology or name mismatch"},
                   {"0 8 6", "0 8 7", "unit visual original piece topology or name mismatch"},
                   {"gun", "\\n", "unit visual quoted name has an invalid escape"},
                   {"\" 0 8", "\"0 8", "unit visual quoted name has a trailing token"},
                   {"piece 0", "piece 1", "unit visual original piece identity or name is ambiguous"},
                   {"- -1", "- 2", "unit visual parent identity is invalid"},
                   {"- -1", "- 1", "unit visual piece hierarchy is cyclic or incomplete"},
                   {"flag", "skin", "unit visual surface name is invalid or duplicated"},
                   {"Default:Object", "default:water", "unit visual material key is not an object material"},
                   {"rest 2", "rest 200", "unit visual rest transform is not finite affine geometry"},
                   {"m/square.uvm - -", "- - -", "unit visual near mesh cannot be omitted"},
                   {"uvm - -", "uvm - m/square.uvm", "unit visual surface reappears after an omitted LOD"},
                   {"UVM -", "UVM m/square.uvm", "unit visual lower-detail meshes increase triangle counts"},
                   {"m\\square", "m\\..\\m\\square", "unit visual mesh path is invalid"},
                   {"m\\square", "/m/square", "unit visual mesh path is invalid"},
                   {"m\\square", "c:square", "unit visual mesh path is invalid"},
                   {"m\\square", "none", "unit visual path contains a symlink or missing file"}},
                  load_tank);
  // The last field is a single digit, so each cut loses something; a last number of two digits
  // would still read when cut by one.
  expect_cuts_refused(tank, "unit-visuals.uvp", load_tank);
}

TEST_F(VisualPack, RefusesADamagedMesh) {
  // Index 4 is one past the last of four vertices. Moving the third corner to (0, 0, 1) puts it on
  // the line between the first two, so the triangle has no area although its indices differ.
  expect_refusals(tank, "m/square.uvm",
                  {{"vertices 4", "vertices 2", "unit visual mesh has too few vertices"},
                   {"0 2 0 0 0", "0 0 0 0 0", "unit visual vertex has a zero normal"},
                   {"triangles 2", "triangles 0", "unit visual triangles exceed their count or memory budget"},
                   {"t 2 1 3", "t 2 1 4", "unit visual integer is invalid or exceeds its limit"},
                   {"t 2 1 3", "t 2 1 2", "unit visual triangle repeats an index"},
                   {"v +4 0 0", "v 0 0 1", "unit visual triangle is degenerate"}},
                  load_tank);
  expect_cuts_refused(tank, "m/square.uvm", load_tank);
}

TEST_F(VisualPack, FollowsNoLink) {
  for (const char* name : {"unit-visuals.uvp", "m", "m/square.uvm"})
    EXPECT_EQ(load_with_link_out(tank, name, load_tank), "unit visual path contains a symlink or missing file") << name;
  write_tree(folder / "real", tank);
  fs::create_symlink("real", folder / "link");
  // A closing slash makes the system follow the link, so the loader has to see through that
  // spelling too. The same slash on a real folder does no harm.
  for (const char* root : {"link", "link/"})
    EXPECT_EQ(load_tank(folder / root), "unit visual pack root is not a real directory");
  EXPECT_EQ(load_tank(folder / "real/"), "");
}

}  // namespace
}  // namespace kry::render
