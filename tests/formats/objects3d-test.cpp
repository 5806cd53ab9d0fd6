/*
 * Checks that a 3DO file becomes a flat list of objects linked by index, and that heights and
 * bounds are measured through that tree. The tests start from one hand-built tank and patch single
 * numbers in it. Links that do not form a tree, or counts and names that do not fit, refuse the
 * file, whereas a bad face only loses its vertices.
 */
#include "formats/objects3d.h"

#include <gmock/gmock.h>

#include "support/byte-writer.h"

namespace zq::formats::objects3d {
namespace {

using base::bytes::DecodeCode;
using testing::ElementsAre;

// An object record is 13 numbers, 52 bytes, and the four stand back to back before the primitives.
constexpr u32 base_at = 0, turret_at = 52, barrel_at = 104, flag_at = 156, primitives_at = 208;

// A base with a turret and a flag; the turret carries a barrel, which has the model's only vertices besides the base.
test::ByteWriter tank() {
  test::ByteWriter w;
  // Two primitives of 32 bytes, four vertices of 12 and four indices of 2 give the starts 272, 320
  // and 328.
  const u32 vertices = primitives_at + 64, indices = vertices + 48, names = indices + 8;
  // The last two numbers link to the next sibling and the first child. The base itself lies at 0,
  // so a link of 0 can mean none.
  w.numbers({1, 4, 2, 1, 0, 0x10000, 0, names, 0, vertices, primitives_at, 0, turret_at});
  w.numbers({1, 0, 0, -1, 5, 0x20000, 7, names + 5, 0, 0, 0, flag_at, barrel_at});
  // Its single vertex is the base's fourth one, 36 bytes into the shared list.
  w.numbers({1, 1, 0, 9, 0, 0x40000, 0, names + 12, 0, vertices + 36, 0, 0, 0});
  w.numbers({1, 0, 0, -1, 0, 0, 0, names + 19, 0, 0, 0, 0, 0});
  w.numbers({0x1234, 3, 0, indices, names + 24, 0, 0, 0});
  w.numbers({17, 4, 0, indices, 0, 0, 0, 1});
  w.numbers({-1, 0, -2, 3, 0, 4, 5, -6, 0, 0, 0x8000, 0});
  w.numbers<u16>({0, 1, 2, 3});
  // Each name ends in a zero byte, hence the name offsets 5, 12, 19 and 24 above.
  for (const char* name : {"base", "turret", "barrel", "flag", "metal3"}) w.text(name);
  return w;
}

TEST(Objects3d, ReadsTheTreeInDrawingOrder) {
  const auto model = load_3do(tank().bytes);
  ASSERT_TRUE(model) << model.error.message;
  const auto& objects = model.value->objects;
  const struct {
    const char* name;
    u32 parent, first_child, next_sibling;
    // A child comes before its parent's next sibling, so the barrel gets index 2 and the flag 3.
    i32 selection;
  } expected[] = {{"base", no_object, 1, no_object, 1},
                  {"turret", 0, 2, 3, -1},
                  {"barrel", 1, no_object, no_object, -1},  // its selection face does not exist
                  {"flag", 0, no_object, no_object, -1}};
  ASSERT_EQ(objects.size(), std::size(expected));
  for (std::size_t i = 0; i < objects.size(); ++i) {
    EXPECT_EQ(objects[i].name, expected[i].name);
    EXPECT_EQ(objects[i].parent, expected[i].parent) << expected[i].name;
    EXPECT_EQ(objects[i].first_child, expected[i].first_child) << expected[i].name;
    EXPECT_EQ(objects[i].next_sibling, expected[i].next_sibling) << expected[i].name;
    EXPECT_EQ(objects[i].selection_primitive, expected[i].selection) << expected[i].name;
  }
  ASSERT_EQ(objects[0].primitives.size(), 2u);
  EXPECT_EQ(objects[0].primitives[0].texture, "metal3");
  EXPECT_EQ(objects[0].primitives[1].texture, "");
  EXPECT_EQ(objects[0].primitives[1].colour, 17u);
  EXPECT_EQ(objects[0].primitives[1].flags, 1);
  EXPECT_THAT(objects[0].primitives[0].vertices, ElementsAre(0, 1, 2));
}

TEST(Objects3d, MeasuresWhatStandsOnTheGround) {
  const auto loaded = load_3do(tank().bytes);
  ASSERT_TRUE(loaded) << loaded.error.message;
  const Model& model = *loaded.value;
  // The smallest x, y and z, then the largest. The object's own offset is not added.
  EXPECT_THAT(object_bounds(model.objects[0]), ElementsAre(-1, -6, -2, 5, 0x8000, 4));
  EXPECT_THAT(object_bounds(model.objects[2]), testing::Each(0));  // a point has no box

  // Offsets add up along the parents: 0x78000, or 7.5 in 16.16 fixed point.
  const i32 height = 0x10000 + 0x20000 + 0x40000 + 0x8000;  // the barrel's tip, through turret and base
  EXPECT_EQ(maximum_height_fixed(model).value, height);
  const auto bounds = derive_unit_type_bounds(model, 3, 2);
  ASSERT_TRUE(bounds);
  // Each footprint cell is 0x100000 wide and the box is centred, so 3 cells reach 0x180000 to
  // either side and 2 cells 0x100000. Only y comes from the model.
  EXPECT_EQ(bounds->minimum.x, -0x180000);
  EXPECT_EQ(bounds->maximum.z, 0x100000);
  EXPECT_EQ(bounds->size.x, 0x300000);
  EXPECT_EQ(bounds->size.y, height);
  EXPECT_FALSE(derive_unit_type_bounds(Model{{Object{}}}, 3, 2));
}

TEST(Objects3d, RefusesWhatIsNotATree) {
  const struct {
    const char* what;
    u32 offset, value;
    DecodeCode code;
  } cases[] = {
      {"another version", 0, 2, DecodeCode::unsupported_version},
      {"a child that is its own parent", turret_at + 48, turret_at, DecodeCode::cyclic},
      {"one object in two places", barrel_at + 44, flag_at, DecodeCode::cyclic},
      {"an object past the end", barrel_at + 48, 1 << 20, DecodeCode::truncated},
      {"vertices past the end", 4, 400, DecodeCode::out_of_range},
      {"four thousand million vertices", 4, 0xFFFFFFFF, DecodeCode::over_limit},
      {"a name past the end", turret_at + 28, 1 << 20, DecodeCode::out_of_range},
  };
  for (const auto& c : cases) {
    test::ByteWriter file = tank();
    file.patch(c.offset, c.value);
    EXPECT_EQ(load_3do(file.bytes).error.code, c.code) << c.what;
  }
}

TEST(Objects3d, KeepsAModelWithAStrayFaceOrAPieceOfAnotherVersion) {
  // The first face uses vertex 2, which a root with two vertices lacks. The other changes spoil
  // its index count, the place of its indices and its texture name.
  const std::pair<u32, u32> changes[] = {{4, 2},  // vertices of the root
                                         {primitives_at + 4, 100'000},
                                         {primitives_at + 4, 0xFFFFFFFF},
                                         {primitives_at + 12, 0xFFFFFFF0},
                                         {primitives_at + 16, 0xFFFFFFF0}};
  for (const auto& [offset, value] : changes) {
    test::ByteWriter file = tank();
    file.patch(offset, value);
    // A piece below the root may have another version; the root may not, as the test above shows.
    file.patch(turret_at, u32{0});
    const auto model = load_3do(file.bytes);
    ASSERT_TRUE(model) << offset;
    EXPECT_EQ(model.value->objects.size(), load_3do(tank().bytes).value->objects.size());
    // The face stays in the list without vertices, so the numbers of the faces after it, and with
    // them the selection, still hold.
    EXPECT_TRUE(model.value->objects[0].primitives.at(0).vertices.empty()) << offset;
  }
}

}  // namespace
}  // namespace zq::formats::objects3d
