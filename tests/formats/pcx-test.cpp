#include "formats/pictures/pcx.h"

#include <gmock/gmock.h>

#include "formats/pictures/palette.h"
#include "support/byte-writer.h"
#include "support/command.h"
#include "support/places.h"

namespace zq {
namespace {

using base::bytes::DecodeCode;
using testing::ElementsAre;

TEST(Pcx, AgreesWithAnotherProgram) {
  test::TemporaryFolder folder;
  const struct {
    const char *name, *kind;
    bool indexed;
  } pictures[] = {{"indexed", "-colors 200 -type Palette", true}, {"planes", "-type TrueColor", false}};
  for (const auto& p : pictures) {
    std::string log;
    const std::string name = p.name;  // an odd width: the file's lines are a byte longer than the picture's
    ASSERT_TRUE(test::run("cd '" + folder.path().string() +
                              "' && convert -seed 5 -size 37x21 plasma:red-blue -blur 0x1 " + p.kind + " -depth 8 " +
                              name + ".pcx && convert " + name + ".pcx -depth 8 RGB:" + name + ".raw",
                          &log))
        << log;
    const auto image = decode_pcx(test::read_file(folder / (name + ".pcx")));
    ASSERT_TRUE(image) << image.error.message;
    EXPECT_EQ(image.value->width, 37);
    EXPECT_EQ(image.value->height, 21);
    EXPECT_EQ(image.value->rgb, test::read_file(folder / (name + ".raw"))) << name;
    ASSERT_EQ(image.value->palette.has_value(), p.indexed) << name;
    ASSERT_EQ(image.value->indices.size(), p.indexed ? 37u * 21 : 0) << name;
    for (std::size_t i = 0; i < image.value->indices.size(); ++i)
      ASSERT_EQ((*image.value->palette)[image.value->indices[i] * 4u + 1], image.value->rgb[i * 3 + 1]);
  }
}

test::ByteWriter picture(int width, int height) {
  test::ByteWriter w;
  w.bytes_of({10, 5, 1, 8});
  w.numbers<u16>({0, 0, width - 1, height - 1, 0, 0});
  w.bytes.resize(65);
  w.bytes_of({1});
  w.put(static_cast<u16>(width));
  w.bytes.resize(128);
  return w;
}

TEST(Pcx, DropsWhatARunHasLeftAtTheEndOfALine) {
  test::ByteWriter w = picture(3, 2);
  w.bytes_of({0xC0 + 60, 9, 1, 0xC0 + 1, 200, 3});
  w.bytes.resize(w.bytes.size() + 768);
  const auto image = decode_pcx(w.bytes);
  ASSERT_TRUE(image) << image.error.message;
  EXPECT_THAT(image.value->indices, ElementsAre(9, 9, 9, 1, 200, 3));
}

TEST(Pcx, RefusesWhatDoesNotHold) {
  const struct {
    const char* what;
    int width, height, size;
    DecodeCode code;
  } cases[] = {
      {"no room for the colours", 1, 1, 700, DecodeCode::truncated},
      {"17 million pixels", 1000, 17'000, 2000, DecodeCode::over_limit},
      {"a large picture in a small file", 4000, 4000, 2000, DecodeCode::truncated},
  };
  for (const auto& c : cases) {
    test::ByteWriter w = picture(c.width, c.height);
    w.bytes.resize(static_cast<std::size_t>(c.size));
    EXPECT_EQ(decode_pcx(w.bytes).error.code, c.code) << c.what;
  }
  EXPECT_EQ(decode_pcx(std::vector<u8>(2000)).error.code, DecodeCode::bad_signature);
}

TEST(Palette, FindsTheFirstOfTheNearestColours) {
  std::array<u8, 1024> from{}, to{};
  for (int i = 0; i < 256; ++i) to[i * 4] = to[i * 4 + 1] = to[i * 4 + 2] = static_cast<u8>(i / 2 * 2);  // in pairs
  from[0] = 30;
  from[1] = 30;
  from[2] = 37;  // 7 away from 30, nearer than to 32 (2 + 2 + 5) or anything else
  from[4] = from[5] = from[6] = 255;
  from[7] = 77;  // the fourth byte does not count
  const auto table = remap_palette(from, to);
  EXPECT_EQ(table[0], 30);
  EXPECT_EQ(table[1], 254);
  EXPECT_EQ(table[2], 0);
  to[0] = 255;  // another palette, another table
  EXPECT_EQ(remap_palette(from, to)[2], 1);
}

}  // namespace
}  // namespace zq
