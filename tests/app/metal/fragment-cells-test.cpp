// Cutting a detailed piece into one chunk for each face of the original.
#include <gtest/gtest.h>

#include "app/drawing/metal/wreckage/wreckage.h"
#include "render/scene/mesh-measures.h"

using namespace zq;
using namespace zq::app;
namespace render = kry::render;

namespace {

// A row of unit squares along x, and as its replacement one strip that covers them all.
struct Row {
  std::shared_ptr<formats::objects3d::Model> model = std::make_shared<formats::objects3d::Model>();
  std::shared_ptr<render::UnitVisualModel> visual = std::make_shared<render::UnitVisualModel>();
  present::model::PreparedObject prepared;
  FragmentCells cells;

  explicit Row(u16 squares) {
    auto& object = model->objects.emplace_back();
    for (u16 k = 0; k < squares; ++k) {
      // Coordinates here are whole numbers with 16 fraction bits, so 65536 is one unit. The source
      // model counts x and z the other way from the render mesh: square 2 goes from x -2 to -3
      // here, and the tests expect its cell between 2 and 3.
      const i32 x = -k * 65536;
      for (const auto& [dx, dz] : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 1}}) {
        // The pair {0, 0} comes first for each square and opens its primitive. The other three
        // pairs add to that one, so square k owns the vertices 4k to 4k + 3 and shares none with
        // its neighbour.
        if (!dx && !dz) object.primitives.emplace_back();
        // Pushed before the vertex itself, so that the size is still the index the new vertex is
        // about to get.
        object.primitives.back().vertices.push_back(static_cast<u16>(object.vertices.size()));
        object.vertices.push_back({x - dx * 65536, 0, -dz * 65536});
      }
      prepared.primitives.emplace_back().primitive = k;
    }
    const f32 end = squares;
    const render::Quad strip{{{0, 0, 0}, {end, 0, 0}, {end, 0, 1}, {0, 0, 1}}};
    visual->pieces.emplace_back().surfaces.emplace_back();
    // One quad from 0 to `squares` along x, so that cutting it has to put edges where the mesh has
    // none.
    surface().meshes[0].mesh = std::make_shared<render::Mesh>(*render::fragment_surface_mesh({&strip, 1}, {}, 1));
    surface().material =
        std::make_shared<render::Material>(render::Material{.base_color_map = std::make_shared<render::Texture>()});
  }
  render::UnitVisualSurface& surface() { return visual->pieces[0].surfaces[0]; }
  // With the default frame, all calls of a test count as one frame and draw on the same per-frame
  // allowance. Pass another number to move on.
  std::shared_ptr<const FragmentCell> cell(u32 primitive, u64 frame = 1) {
    return fragment_cell(cells, frame, {model, visual, {}}, 0, prepared, primitive, 0);
  }
};

}  // namespace

TEST(FragmentCells, EachFaceGetsWhatIsNearestToIt) {
  Row row{4};
  for (u32 face = 0; face < 4; ++face) {
    const auto cell = row.cell(face);
    ASSERT_EQ(cell->status, "replacement-cell");
    const render::Box box = render::box_of(*cell->surfaces.at(0).mesh);
    EXPECT_NEAR(box.minimum.x, face, 1e-4);
    EXPECT_NEAR(box.maximum.x, face + 1, 1e-4);
    // The third corner of a square comes from the pair {1, 1}: for face 2 that is (3, 0, 1) once
    // the signs are turned.
    EXPECT_EQ(cell->corners[2], (render::Vec3{static_cast<f32>(face + 1), 0, 1}));
    // Asking again gives the same pointer, out of the cache. That is why eight calls below have
    // built only four cells.
    EXPECT_EQ(row.cell(face), cell);
  }
  EXPECT_EQ(row.cells.cells_built, 4u);
}

TEST(FragmentCells, SaysWhyAPieceCannotBeCut) {
  const struct {
    u16 squares;
    void (*change)(Row&);
    const char* status;
  } cases[] = {
      {1, [](Row&) {}, "unsupported-source-cell"},
      {3, [](Row& r) { r.prepared.selectable = true; }, "unsupported-source-cell"},
      {3, [](Row& r) { r.prepared.primitives[0].flags = present::model::primitive_flat; }, "unsupported-source-cell"},
      {3, [](Row& r) { r.model->objects[0].vertices.pop_back(); }, "invalid-source-cell"},
      {64, [](Row&) {}, "replacement-cell"},
      {65, [](Row&) {}, "source-cell-budget"},
      {2,
       [](Row& r) {
         // Puts face 1 exactly onto face 0, only wound the other way. No point is then nearer to
         // one than to the other.
         r.model->objects[0].primitives[1].vertices = {3, 2, 1, 0};
       },
       "ambiguous-source-cell"},
      {2,
       [](Row& r) {
         // The strip now covers x from 5 to 7. All of it is nearer to square 1 than to square 0,
         // and square 0 is the one asked for.
         r.surface().rest = render::translation({5, 0, 0});
       },
       "empty-replacement-cell"},
      {2,
       [](Row& r) {
         // A scale of 0 along y gives a matrix that has no inverse.
         r.surface().rest = render::scaling({1, 0, 1});
       },
       "invalid-or-large-surface"},
      {2, [](Row& r) { *r.cells.live_bytes = FragmentCells::most_bytes; }, "live-geometry-budget"},
      {64,
       [](Row& r) {
         // The same 64 squares pass with the plain strip above. Here 9000 indices make 3000
         // triangles, which is too much work against that many faces although the number of faces
         // is allowed.
         r.surface().meshes[0].mesh = std::make_shared<render::Mesh>(render::Mesh{.indices = std::vector<u32>(9000)});
       },
       "source-work-budget"},
  };
  for (const auto& c : cases) {
    // A new row for each case, as the changes reach into the model, the surface and the byte
    // count.
    Row row{c.squares};
    c.change(row);
    EXPECT_EQ(row.cell(0)->status, c.status) << c.squares;
  }
}

TEST(FragmentCells, TheNinthOfAFrameWaitsForTheNext) {
  Row row{9};
  for (u32 face = 0; face < 8; ++face) EXPECT_EQ(row.cell(face)->status, "replacement-cell");
  // Eight cells may be built in a frame. The ninth answer is not final: the same face asked for in
  // frame 2 is built.
  EXPECT_EQ(row.cell(8)->status, "pending");
  EXPECT_EQ(row.cell(8, 2)->status, "replacement-cell");
}

TEST(FragmentCells, AFullCacheKeepsThoseOfThisFrame) {
  // A single square cannot be cut, so these are refusals. They take places in the cache like real
  // cells, but do not run into the limit of eight built in a frame.
  Row row{1};
  for (u32 face = 0; face < 512; ++face) ASSERT_TRUE(row.cell(face));
  // All 512 places were used in frame 1, so none may be given up and the answer is null. In frame
  // 2 an older one makes room, and the size stays at 512.
  EXPECT_FALSE(row.cell(512));
  EXPECT_TRUE(row.cell(512, 2));
  EXPECT_EQ(row.cells.cache.size(), 512u);
}

TEST(FragmentCells, BytesComeBackWhenTheLastHolderLetsGo) {
  Row row{2};
  SharedMesh held = row.cell(0)->surfaces.at(0).mesh;
  // The cell was last used in frame 1. At frame 121 it is 120 frames old and stays; one frame
  // later it goes.
  prune_fragment_cells(row.cells, 121);
  EXPECT_EQ(row.cells.cache.size(), 1u);
  prune_fragment_cells(row.cells, 122);
  EXPECT_TRUE(row.cells.cache.empty());
  // The cache is empty, but `held` still owns the mesh. The bytes are counted until the mesh
  // itself is freed, not until its cell is dropped.
  EXPECT_EQ(*row.cells.live_bytes, render::mesh_bytes(*held));
  held.reset();
  EXPECT_EQ(*row.cells.live_bytes, 0u);
}

TEST(FragmentMeshes, EqualOnesAreSharedWhileOneIsInUse) {
  SharedFragmentMeshes shared;
  const auto share = [&](u32 index) {
    return share_fragment_mesh(shared, std::make_shared<render::Mesh>(render::Mesh{.indices = {index}}));
  };
  SharedMesh first = share(1);
  EXPECT_EQ(share(1), first);
  EXPECT_NE(share(2), first);
  // This was the last owner of the mesh with index 1, so the next call cannot find it and stores a
  // new one. Hits come only from the second and the last `share(1)`, which makes two.
  first.reset();
  first = share(1);
  EXPECT_EQ(share(1), first);
  EXPECT_EQ(shared.hits, 2u);
}

TEST(SpriteFallbacks, KnownOnesAreStillCountedWhenTheTableIsFull) {
  SceneryRecords records;
  // Roles 0 to 127 fill the table, and 128 and 129 go to the overflow. The further call for role 0
  // then raises its own count to 2 and leaves the overflow alone.
  for (u32 role = 0; role < 130; ++role) record_sprite_fallback(records, "effect", "smoke", "", role);
  record_sprite_fallback(records, "effect", "smoke", "", 0);
  EXPECT_EQ(records.sprite_fallbacks.size(), 128u);
  EXPECT_EQ(records.sprite_fallbacks.begin()->second, 2u);
  EXPECT_EQ(records.sprite_fallback_overflow, 2u);
}
