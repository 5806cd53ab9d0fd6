// Test model: a lantern barge, made of boxes: a hull, a cabin with a chequered roof and a lantern on an arm.
#pragma once

#include "present/model/model-changes.h"
#include "present/model/model-display.h"
#include "present/model/unit-drawing.h"
#include "test-display.h"

namespace zq::test {

// object_of() turns the units into fixed point with the factor 65'536.
struct Box {
  i32 left, right, bottom, top, back, front;  // whole units
  u8 colour;
  const char* roof = "";  // texture of the upper side
};

inline formats::objects3d::Object object_of(const char* name, std::initializer_list<Box> boxes) {
  formats::objects3d::Object object;
  object.name = name;
  for (const Box& box : boxes) {
    // Corners are numbered from 0 in each box, so corner 3 of the second box is vertex 8 + 3 = 11
    // of the object.
    const u16 first = static_cast<u16>(object.vertices.size());
    // Bit 0: right, bit 1: top, bit 2: front.
    for (u32 corner = 0; corner < 8; ++corner)
      object.vertices.push_back({(corner & 1 ? box.right : box.left) * 65'536,
                                 (corner & 2 ? box.top : box.bottom) * 65'536,
                                 (corner & 4 ? box.front : box.back) * 65'536});
    // Clockwise from outside: top, front, back, right, left.
    for (const std::array<u16, 4>& side : std::initializer_list<std::array<u16, 4>>{
             {6, 7, 3, 2}, {2, 3, 1, 0}, {7, 6, 4, 5}, {3, 7, 5, 1}, {6, 2, 0, 4}}) {
      auto& face = object.primitives.emplace_back();
      face.colour = box.colour;
      // 6, 7, 3, 2 are the four corners with bit 1 set, so just the upper side can take a texture.
      // It then goes without the flat mark but keeps its colour.
      const bool textured = side[0] == 6 && side[1] == 7 && *box.roof;
      face.flags = textured ? 0 : present::model::primitive_flat;
      if (textured) face.texture = box.roof;
      for (const u16 corner : side) face.vertices.push_back(static_cast<u16>(first + corner));
    }
  }
  return object;
}

inline std::shared_ptr<const formats::objects3d::Model> lantern_barge() {
  formats::objects3d::Model model;
  model.objects.push_back(object_of("hull", {{-14, 14, 0, 6, -26, 26, 151}, {-10, 10, 6, 7, -20, 20, 187}}));
  model.objects.push_back(object_of("cabin", {{-8, 8, 7, 19, -6, 12, 170, "chequers"}}));
  model.objects.push_back(object_of("arm", {{-2, 2, 0, 14, -2, 2, 43}, {-4, 4, 14, 20, -4, 4, 210}}));
  // The arm is built from 0 and lifted by 7 onto the hull's upper box; the cabin's own corners
  // start at 7 and need no offset.
  model.objects[2].offset = {0, 7 * 65'536, -16 * 65'536};
  // The links are indexes in the order of the push_back calls: the hull leads to the cabin, and
  // the cabin to its sibling, the arm.
  model.objects[0].first_child = 1;
  model.objects[1].next_sibling = 2;
  model.objects[1].parent = model.objects[2].parent = 0;
  return std::make_shared<const formats::objects3d::Model>(std::move(model));
}

// A unit of that model with all that it takes to draw it.
struct TestUnit {
  // ref() hands out addresses of members, so a TestUnit must stay in place while a ModelRef is in
  // use.
  present::model::ModelLibrary library;
  std::shared_ptr<const formats::objects3d::Model> model = lantern_barge();
  std::vector<u8> chequers = std::vector<u8>(32 * 32);
  present::model::Instance instance;
  present::model::ModelState state;
  Unit unit;

  TestUnit() {
    // Squares of 8 x 8: i / 8 is 4 * row + column / 8 and so odd when column / 8 is. Row 8, column
    // 8 is i = 264, which gives 33 + 1 = 34 and 30 again.
    for (std::size_t i = 0; i < chequers.size(); ++i) chequers[i] = (i / 8 + i / 32 / 8) % 2 ? 215 : 30;
    // The name has to match the roof given to the cabin in lantern_barge().
    auto& entry = library.textures.entries["chequers"];
    Sprite& texture = entry.frames.emplace_back();
    texture.width = texture.height = 32;
    texture.pixels = chequers.data();
    const std::string_view names[]{"hull", "cabin", "arm"};
    instance = sim::model_runtime::make_instance(model, 1, names);
    for (auto& piece : instance.pieces) piece.flags = 7;
    state.transforms_dirty = true;
    unit.index = unit.type_index = 1;
  }
  present::model::ModelRef ref() {
    return {&instance, present::model::prepare_model(library, model), &state, &unit, nullptr};
  }
};

}  // namespace zq::test
