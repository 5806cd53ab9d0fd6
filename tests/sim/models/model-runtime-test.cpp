/*
 * Checks how the object tree of a model becomes the pieces of an Instance, and where those pieces
 * lie once they are moved and turned. Every test starts from a small tank whose links are written
 * out by hand, so that single links can be spoiled. The geometry tests set moves and turns on
 * pieces and compare two routes to the same place: the rebuilt vertices and origins, and the
 * positions and boxes worked out directly from the pose.
 */
#include "sim/models/model-runtime.h"

#include <gmock/gmock.h>

#include <cstring>
#include <functional>

namespace zq::sim::model_runtime {
namespace {

using formats::objects3d::Model;
using formats::objects3d::no_object;
using formats::objects3d::Object;

// The links are indices into the model's object list, or no_object. Nothing is checked here, so a
// tangled tree can be built as easily as a sound one.
Object object(const char* name, FixedVector3 offset, u32 parent, u32 child, u32 sibling,
              std::vector<FixedVector3> vertices = {}) {
  Object result;
  result.name = name;
  result.offset = offset;
  result.vertices = std::move(vertices);
  result.parent = parent;
  result.first_child = child;
  result.next_sibling = sibling;
  return result;
}

constexpr i32 one = 65536;

// A base with a turret, which has a barrel, and a flare that is only a point beside the turret.
std::shared_ptr<Model> tank() {
  auto model = std::make_shared<Model>();
  // The base's first child is the turret, whose sibling is the flare and whose child is the
  // barrel. Parents stand before their children, as the hierarchy check demands.
  model->objects = {
      object("Base", {one, 2 * one, 3 * one}, no_object, 1, no_object, {{0, 0, 0}, {one, 0, 0}, {0, one, 0}}),
      object("Turret", {0, 5 * one, 0}, 0, 2, 3, {{-one, 0, 0}, {one, 0, 0}, {0, 0, one}}),
      object("Barrel", {0, 0, 4 * one}, 1, no_object, no_object, {{0, 0, 0}, {0, 0, 6 * one}, {0, one, 0}}),
      object("flare", {0, 0, 0}, 0, no_object, no_object, {{0, 0, 0}}),
  };
  return model;
}

TEST(ModelRuntime, RefusesTangledModels) {
  const struct {
    const char* error;
    std::function<void(Model&)> tangle;
  } cases[] = {
      {nullptr, [](Model&) {}},
      {"3DO model is empty", [](Model& m) { m.objects.clear(); }},
      {"3DO model contains an out-of-range hierarchy link", [](Model& m) { m.objects[2].first_child = 4; }},
      {"3DO model hierarchy is not parent-before-child preorder", [](Model& m) { m.objects[0].parent = 0; }},
      {"3DO model hierarchy contains a cycle or duplicate link", [](Model& m) { m.objects[3].next_sibling = 1; }},
      {"3DO model parent link disagrees with child/sibling topology", [](Model& m) { m.objects[2].parent = 0; }},
      {"3DO model contains an unreachable object", [](Model& m) { m.objects[1].next_sibling = no_object; }},
  };
  // Each case spoils its own fresh tank. The first leaves it whole and expects null for no error.
  for (const auto& c : cases) {
    const auto model = tank();
    c.tangle(*model);
    EXPECT_STREQ(model_hierarchy_error(model), c.error);
    // A refused model yields an instance without pieces; it is not an exception.
    EXPECT_EQ(make_instance(model, 1, {}).pieces.size(), c.error ? 0u : 4u);
  }
}

TEST(ModelRuntime, NumbersPiecesAsTheScriptDoes) {
  // Names match whatever their case, and a piece takes the number of its name in this list. The
  // unknown name at 1 leaves that number to the first object not named, the turret, and the flare
  // comes last.
  const std::string_view names[] = {"BARREL", "nothing", "base"};
  const Instance instance = make_instance(tank(), 1, names);
  std::vector<std::string> order;
  for (const PieceState& piece : instance.pieces) order.push_back(instance.model->objects[piece.object].name);
  EXPECT_THAT(order, testing::ElementsAre("Barrel", "Turret", "Base", "flare"));
  EXPECT_EQ(instance.root_piece, 2u);
  // Parents are given as piece numbers, not object indices: the barrel is piece 0 and hangs from
  // piece 1.
  EXPECT_EQ(instance.pieces[0].parent, 1u);
  EXPECT_EQ(instance.pieces[1].parent, 2u);
  EXPECT_FALSE(instance.pieces[3].flags & piece_visible);  // a single point
  // The count starts at the turret and takes in its later siblings as well as its children, hence
  // the flare too.
  EXPECT_EQ(count_linked_objects(*instance.model, 1), 3u);
}

TEST(ModelRuntime, TurnsVectors) {
  // 0x4000 is a quarter of the full turn of 65536. The first word turns x towards y, the second
  // turns x towards z, and the third leaves x alone because it turns about that axis. Results must
  // be exact.
  const struct {
    RotationWords words;
    FixedVector3 result;
  } cases[] = {{{0, 0, 0}, {one, 0, 0}},
               {{0x4000, 0, 0}, {0, one, 0}},
               {{0, 0x4000, 0}, {0, 0, one}},
               {{0, 0, 0x4000}, {one, 0, 0}}};
  for (const auto& c : cases) {
    const auto v = rotate_vector({one, 0, 0}, c.words);
    EXPECT_THAT((std::array{v.x, v.y, v.z}), testing::ElementsAre(c.result.x, c.result.y, c.result.z)) << c.words.z;
  }
}

// The point where a piece hangs is where a rebuild puts its origin, for every pose.
TEST(ModelRuntime, HangsPiecesWhereItDrawsThem) {
  Instance instance = make_instance(tank(), 1, {});
  // The pose moves or turns every level of the tree, so an error in how parents and children are
  // combined shows up in the barrel.
  instance.pieces[0].move = {1, 2, 3};
  instance.pieces[1].turn = {0, 0x2000, 0x100};
  instance.pieces[2].turn = {0x300, 0, 0};
  for (const RotationWords words : {RotationWords{}, RotationWords{0x200, 0x7000, 0xFE00}}) {
    instance.rebuild_transforms(words);
    EXPECT_FALSE(instance.transforms_dirty);
    for (u32 piece = 0; piece < 4; ++piece) {
      const auto hangs = instance.attachment_position(piece, words);
      const auto& origin = instance.pieces[piece].origin;
      // The rebuilt origin has its z the other way round from the attachment position.
      EXPECT_THAT((std::array{hangs.x, hangs.y, hangs.z}), testing::ElementsAre(origin.x, origin.y, -origin.z))
          << piece;

      // Starts with the lowest corner above the highest, so the first vertex sets all six bounds.
      PieceBox drawn{INT32_MAX, INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN, INT32_MIN};
      for (const auto& v : instance.pieces[piece].vertices) {
        drawn = {std::min(drawn.min_x, v.x), std::min(drawn.min_y, v.y), std::min(drawn.min_z, v.z),
                 std::max(drawn.max_x, v.x), std::max(drawn.max_y, v.y), std::max(drawn.max_z, v.z)};
      }
      // The box passed in is widened to hold the piece, so a result equal to it proves that
      // nothing sticks out; a box that is too small would go unnoticed.
      const PieceBox box = instance.piece_box(piece, words, drawn);  // grows only where it is wrong
      EXPECT_EQ(std::memcmp(&box, &drawn, sizeof box), 0) << piece;
    }
  }
  const auto base = make_instance(tank(), 1, {}).attachment_position(0, {});
  // The base's offset is (1, 2, 3), and even without any turn its x comes out mirrored.
  EXPECT_THAT((std::array{base.x, base.y, base.z}), testing::ElementsAre(-one, 2 * one, 3 * one));
}

TEST(ModelRuntime, NoticesWhenABoxHasMoved) {
  Instance instance = make_instance(tank(), 1, {});
  const auto width = [&](const RotationWords& words) { return instance.piece_box(2, words, {}).max_z; };
  const i32 ahead = width({});
  EXPECT_EQ(width({}), ahead);
  // The barrel's own turn stays the same, so its box has to follow a change in the parent. Half a
  // turn points it the other way, which alters how far it reaches in z.
  instance.pieces[1].turn.y = 0x8000;  // the barrel hangs from the turret
  EXPECT_NE(width({}), ahead);
  EXPECT_EQ(width({0, 0x8000, 0}), instance.piece_box(2, {0, 0x8000, 0}, {}).max_z);
}

}  // namespace
}  // namespace zq::sim::model_runtime
