// What the graphics card is given: sprites on pages and the terrain as an atlas.
#include <gtest/gtest.h>

#include "formats/pictures/gaf.h"
#include "formats/tnt.h"
#include "present/gpu-world/sprite-pages.h"
#include "present/gpu-world/terrain-atlas.h"
#include "present/world/texture-catalog.h"
#include "test-display.h"

namespace zq::present::gpu_world {
namespace {

formats::gaf::RenderedFrame frame_of(u16 width, u16 height, u8 colour = 30) {
  formats::gaf::RenderedFrame frame;
  frame.width = width;
  frame.height = height;
  frame.pixels.assign(std::size_t{width} * height, colour);
  frame.mask.assign(frame.pixels.size(), 1);
  return frame;
}

TEST(SpritePages, HoldEachFrameOnceWithABorder) {
  SpritePages pages{{64, 64, 1 << 20}};
  // The order matters: without a palette no frame can be made, and a palette alone is not enough
  // for the gray mode.
  EXPECT_EQ(pages.frame(1, DrawMode::plain, frame_of(1, 1)).status, FrameStatus::no_palette);
  pages.set_palette(test::cube_palette(), 1);
  EXPECT_EQ(pages.frame(1, DrawMode::gray, frame_of(1, 1)).status, FrameStatus::no_gray_table);
  const PagedFrame frame = pages.frame(1, DrawMode::plain, frame_of(1, 1));
  ASSERT_EQ(frame.status, FrameStatus::ready);
  // A border of 2 pixels lies on each side, and it is transparent. That is also why 60 is the
  // widest frame for a page of 64, and 61 is refused below.
  EXPECT_EQ(frame.x, 2);
  const Page& page = pages.pages()[0];
  EXPECT_EQ(page.dirty.width, 6);
  EXPECT_EQ(page.pixels[(2 * 64 + 2) * 4 + 1], 255);
  EXPECT_EQ(page.pixels[(2 * 64 + 3) * 4 + 3], 0);
  const u64 revision = page.revision;
  // A known key returns the frame already on the page without looking at the new picture, and the
  // page's revision stays as it was. A changed picture therefore needs another key or a forget.
  EXPECT_EQ(pages.frame(1, DrawMode::plain, frame_of(9, 9)).width, 1) << "the key decides";
  EXPECT_EQ(pages.pages()[0].revision, revision);
  const struct {
    formats::gaf::RenderedFrame frame;
    FrameStatus status;
  } cases[] = {{frame_of(0, 4), FrameStatus::empty_frame},
               {frame_of(61, 4), FrameStatus::too_large},
               {frame_of(60, 60), FrameStatus::ready}};
  for (const auto& c : cases) EXPECT_EQ(pages.frame(100 + c.frame.width, DrawMode::plain, c.frame).status, c.status);
  // Setting the same palette and number again keeps the frames. A different number makes the
  // stored colours wrong, so everything is dropped.
  pages.set_palette(test::cube_palette(), 1);
  EXPECT_TRUE(pages.holds(1, DrawMode::plain));
  pages.set_palette(test::cube_palette(), 1.5f);
  EXPECT_FALSE(pages.holds(1, DrawMode::plain));
  EXPECT_EQ(pages.memory().page_count, 0);
}

TEST(SpritePages, ForgetWhatWasNotAskedForTheLongest) {
  // The budget is exactly one page of 64 x 64 at 4 bytes a pixel. With its border a frame of 28
  // takes 32 x 32, so four of them fill it.
  SpritePages pages{{64, 64, 64 * 64 * 4}};
  pages.set_palette(test::cube_palette(), 1);
  for (u64 key = 0; key < 4; ++key)
    EXPECT_EQ(pages.frame(key, DrawMode::plain, frame_of(28, 28)).status, FrameStatus::ready);
  // Looking up key 0 makes it the most recently used, which leaves key 1 as the oldest when the
  // fifth frame needs room.
  pages.find(0, DrawMode::plain);
  EXPECT_EQ(pages.frame(9, DrawMode::plain, frame_of(28, 28)).status, FrameStatus::ready);
  EXPECT_TRUE(pages.holds(0, DrawMode::plain));
  EXPECT_FALSE(pages.holds(1, DrawMode::plain));
  EXPECT_EQ(pages.evictions(), 1u);
  pages.clear();
  EXPECT_EQ(pages.memory().entry_bytes, 0u);
}

TEST(SpritePages, NeverLetTwoFramesOverlap) {
  SpritePages pages{{128, 256, 300'000}};
  pages.set_palette(test::cube_palette(), 1);
  u32 state = 3;
  // The fixed start value repeats the same sequence on each run. The division takes the upper
  // bits, as the lower ones of such a generator repeat quickly.
  const auto random = [&state](u32 below) { return (state = state * 1'664'525 + 1'013'904'223) / 65'536 % below; };
  std::unordered_map<u64, PagedFrame> known;
  for (int round = 0; round < 3000; ++round) {
    const u64 key = random(200);
    if (random(5) == 0) {
      pages.forget(key);
      continue;
    }
    // There are 200 keys and 215 colours, so no two keys share a palette index, and a frame
    // painted over by another shows the wrong colour.
    const u8 colour = static_cast<u8>(key % 215 + 1);
    known[key] = pages.frame(key, DrawMode::plain,
                             frame_of(static_cast<u16>(key % 50 + 1), static_cast<u16>(key * 7 % 40 + 1), colour));
    ASSERT_EQ(known[key].status, FrameStatus::ready);
  }
  const Palette palette = test::cube_palette();
  for (const auto& [key, frame] : known) {
    // A frame may have been forgotten or pushed out since, and its place given away. If it came
    // back, that was through frame, which also renewed the entry in known.
    if (!pages.holds(key, DrawMode::plain)) continue;
    const Page& page = pages.pages()[frame.page];
    const PaletteEntry& colour = palette[key % 215 + 1];
    for (u32 y = 0; y < frame.height; ++y)
      for (u32 x = 0; x < frame.width; ++x) {
        const u8* texel = &page.pixels[((frame.y + y) * page.side + frame.x + x) * 4];
        ASSERT_EQ((Rgb{texel[0], texel[1], texel[2]}), (Rgb{colour.red, colour.green, colour.blue})) << key;
      }
  }
}

TEST(TerrainAtlas, PagesAreAsSmallAsTheirTilesAllow) {
  const struct {
    u32 tiles, limit, width, height;
  } cases[] = {{1, 4096, 64, 64}, {2, 4096, 128, 64}, {9, 4096, 128, 128}, {0, 100, 64, 64}};
  // A tile of 32 has a border of 4 around it and takes 40 pixels. Two need 80, so the width grows
  // to 128; nine make a square of 120, which still fits 128 x 128. Even no tiles at all get the
  // smallest page.
  for (const auto& c : cases) {
    EXPECT_EQ(plan_page(c.tiles, c.limit).width, c.width);
    EXPECT_EQ(plan_page(c.tiles, c.limit).height, c.height);
  }
  EXPECT_EQ(fit_page_edge(0), 64u);
  // The edge is the largest power of two within the limit, but no less than 64 and no more than
  // 4096.
  EXPECT_EQ(fit_page_edge(4095), 2048u);
  EXPECT_EQ(fit_page_edge(16'384), 4096u);
  EXPECT_EQ(level_count({64, 64}), 7u);
}

TEST(TerrainAtlas, ShowsTheMapAndKeepsEqualTilesOnce) {
  formats::tnt::Map map;
  map.tiles_across = 3;
  map.tiles_down = 2;
  map.tile_count = 3;
  map.tile_map = {0, 1, 2, 1, 0, 0};
  map.tile_pixels.resize(3072);
  for (std::size_t i = 0; i < 1024; ++i) {
    // Tiles 0 and 2 get the same pixels, shaded across, and tile 1 is shaded downwards. Three
    // tiles thus become two in the atlas, and a tile that is swapped or turned is noticed.
    map.tile_pixels[i] = map.tile_pixels[2048 + i] = static_cast<u8>(i % 32 * 6);
    map.tile_pixels[1024 + i] = static_cast<u8>(i / 32 * 6);
  }
  const Palette palette = test::cube_palette();
  const std::span<const u8, 1024> bytes{&palette[0].red, 1024};
  TerrainAtlas atlas;
  ASSERT_EQ(build_terrain_atlas(map, 3, 2, bytes, {}, 4096, atlas), TerrainAtlasError::none);
  EXPECT_EQ(atlas.tiles.size(), 2u);
  EXPECT_EQ(atlas.pages[0].width, 128u);
  std::vector<u8> view(100 * 70 * 4);
  // The map is 96 x 64 pixels and the view 4 wider and 6 higher. What lies outside must come out
  // black but opaque.
  ASSERT_EQ(read_terrain_view(atlas, 0, 0, 0, 100, 70, view.data(), 400), TerrainAtlasError::none);
  for (u32 y = 0; y < 70; ++y)
    for (u32 x = 0; x < 100; ++x) {
      const bool inside = x < 96 && y < 64;
      const u8 index =
          inside ? map.tile_pixels[map.tile_map[y / 32 * 3 + x / 32] * 1024u + y % 32 * 32 + x % 32] : u8{0};
      ASSERT_EQ(view[(y * 100 + x) * 4 + 1], inside ? palette[index].green : 0) << x << ", " << y;
      ASSERT_EQ(view[(y * 100 + x) * 4 + 3], 255);
    }
  const AtlasTileRect second = tile_rect(atlas, 1, 1);
  // Tile 1 at level 1, which is half size: its pixels begin at 40 + 4 = 44 on the full page, so at
  // 22 here, and the upper border of 4 becomes 2.
  EXPECT_EQ(second.x, 22u);
  EXPECT_EQ(second.y, 2u);
  // Pixel 1 of the full map falls on half a texel at level 1, which is refused rather than
  // rounded.
  EXPECT_EQ(read_terrain_view(atlas, 1, 1, 0, 1, 1, view.data(), 4), TerrainAtlasError::between_texels);
  EXPECT_EQ(terrain_atlas_footprint(2, 6, 4096).pixel_bytes, atlas.pages[0].pixels.size());

  // Tile 3 does not exist, as the count is 3. The failed build also empties the atlas that was
  // filled before. The wrong grid is reported first in the last check, although the bad tile is
  // still there.
  map.tile_map[5] = 3;
  EXPECT_EQ(build_terrain_atlas(map, 3, 2, bytes, {}, 4096, atlas), TerrainAtlasError::missing_tile);
  EXPECT_TRUE(atlas.pages.empty());
  EXPECT_EQ(build_terrain_atlas(map, 4, 2, bytes, {}, 4096, atlas), TerrainAtlasError::bad_grid);
}

TEST(TextureCatalog, PicksTheFrameByItsKind) {
  using world_renderer::TextureMaterial;
  TextureMaterial material;
  // Colours start at 1, so 0 can stand for no frame, be it an empty place such as the third or a
  // number past the end.
  material.frames = {frame_of(1, 1, 1), frame_of(1, 1, 2), std::nullopt};
  const struct {
    TextureMaterial::Kind kind;
    world_renderer::MaterialFrameState state;
    int colour;
  } cases[] = {{TextureMaterial::still, {1, false, 1}, 1},  {TextureMaterial::moving, {1, false, {}}, 2},
               {TextureMaterial::moving, {1, true, {}}, 1}, {TextureMaterial::moving, {2, false, {}}, 0},
               {TextureMaterial::logo, {0, false, 1}, 2},   {TextureMaterial::logo, {0, false, {}}, 0},
               {TextureMaterial::logo, {0, false, 9}, 0}};
  for (const auto& c : cases) {
    material.kind = c.kind;
    // A still material ignores the state and shows its first frame. A moving one goes by the first
    // value unless the flag sends it back to the start, and a logo goes by the last value, without
    // which it has no frame.
    const auto* frame = select_material_frame(material, c.state);
    EXPECT_EQ(frame ? frame->pixels[0] : 0, c.colour);
  }
}

}  // namespace
}  // namespace zq::present::gpu_world
