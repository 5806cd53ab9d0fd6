#include "formats/tnt.h"

#include <gmock/gmock.h>

#include "support/byte-writer.h"

namespace zq::formats::tnt {
namespace {

using base::bytes::DecodeCode;
using testing::ElementsAre;

// 4 x 2 cells, two tiles, one feature and a minimap of 2 x 1, in either layout.
test::ByteWriter map(u32 version) {
  const bool metal = version == metal_version;
  const u32 cells = 68, tiles = cells + (metal ? 64 : 32), features = tiles + 2048, minimap = features + 132;
  test::ByteWriter w;
  w.numbers({version, 4, 2, 64, cells, tiles, 2, 1, features, 75});
  if (metal)
    w.numbers({0, 0, 0, 0, minimap, 1});
  else
    w.numbers({minimap, 1, 0, 0, 0, 0});
  w.numbers<u16>({1, 0});
  for (int i = 0; i < 8; ++i) {
    if (metal)
      w.bytes_of({10 + i, 0, i ? 255 : 0, 0, 0, 0, 100 + i, 0});
    else
      w.bytes_of({10 + i, i ? 0xFF : 0, i ? 0xFF : 0, 40 + i});
  }
  for (int tile = 0; tile < 2; ++tile)
    for (int i = 0; i < 1024; ++i) w.bytes_of({tile + 1});
  w.put(3);
  w.text("Tree1", 128);
  w.numbers({2, 1});
  w.bytes_of({5, 6});
  return w;
}

TEST(Tnt, ReadsBothLayouts) {
  for (const u32 version : {plain_version, metal_version}) {
    const bool metal = version == metal_version;
    const auto parsed = parse(map(version).bytes);
    ASSERT_TRUE(parsed) << parsed.error.message;
    const Map& tnt = *parsed.value;
    EXPECT_EQ(tnt.version, version);
    EXPECT_EQ(tnt.tiles_across, 2u);
    EXPECT_EQ(tnt.tiles_down, 1u);
    EXPECT_EQ(tnt.sea_level, 75u);
    EXPECT_THAT(tnt.tile_map, ElementsAre(1, 0));
    ASSERT_EQ(tnt.attributes.size(), 8u);
    EXPECT_EQ(tnt.attributes[0].feature, 0);
    EXPECT_EQ(tnt.attributes[7].height, 17);
    EXPECT_EQ(tnt.attributes[7].feature, metal ? 0xFF : 0xFFFF);
    EXPECT_EQ(tnt.attributes[7].extra, metal ? 0 : 47);
    EXPECT_EQ(tnt.attributes[7].metal, metal ? 107 : 0);
    EXPECT_EQ(tnt.tile_pixels.size(), 2048u);
    ASSERT_EQ(tnt.features.size(), 1u);
    EXPECT_EQ(tnt.features[0].name, "Tree1");
    EXPECT_EQ(tnt.features[0].index, 3u);
    ASSERT_TRUE(tnt.minimap);
    EXPECT_THAT(tnt.minimap->pixels, ElementsAre(5, 6));
  }
}

TEST(Tnt, ReadsTheRadarPictureAlone) {
  test::ByteWriter file = map(plain_version);
  const FileReader reader{&file, [](void* context, const char* path, u32 offset, u32 count, void* out) {
                            const auto& bytes = static_cast<const test::ByteWriter*>(context)->bytes;
                            if (std::string_view(path) != "maps/a.tnt" || offset + u64{count} > bytes.size())
                              return false;
                            EXPECT_LE(count, 64u) << "only the header and the picture are to be read";
                            std::memcpy(out, bytes.data() + offset, count);
                            return true;
                          }};
  const auto radar = load_radar_picture(reader, "maps/a.tnt");
  ASSERT_TRUE(radar);
  EXPECT_EQ(radar->map_width, 4u);
  EXPECT_EQ(radar->picture.width, 2u);
  EXPECT_THAT(radar->picture.pixels, ElementsAre(5, 6));
  EXPECT_FALSE(load_radar_picture(reader, "maps/b.tnt"));
  file.patch(44, 0u);  // no picture
  EXPECT_FALSE(load_radar_picture(reader, "maps/a.tnt"));
}

TEST(Tnt, RefusesWhatDoesNotHold) {
  const struct {
    const char* what;
    u32 offset, value;
    DecodeCode code;
  } cases[] = {
      {"another version", 0, 0x2001, DecodeCode::unsupported_version},
      {"a width above 4,096", 4, 4098, DecodeCode::over_limit},
      {"cells past the end", 8, 4000, DecodeCode::out_of_range},
      {"a tile that does not exist", 24, 1, DecodeCode::malformed},
      {"tiles past the end", 24, 4, DecodeCode::out_of_range},
      {"features past the end", 28, 2, DecodeCode::out_of_range},
      {"a minimap past the end", 40, 0xFFFFFFF0, DecodeCode::out_of_range},
  };
  for (const auto& c : cases) {
    test::ByteWriter file = map(plain_version);
    file.patch(c.offset, c.value);
    EXPECT_EQ(parse(file.bytes).error.code, c.code) << c.what;
  }
  test::ByteWriter wide = map(plain_version);
  wide.patch(wide.at() - 10, 1025u);
  EXPECT_STREQ(parse(wide.bytes).error.message, "TNT minimap dimensions exceed limit");
}

}  // namespace
}  // namespace zq::formats::tnt
