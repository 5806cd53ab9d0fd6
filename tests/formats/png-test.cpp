#include "formats/pictures/png.h"

#include <gmock/gmock.h>

#include <cstring>
#include <random>

#include "support/command.h"
#include "support/places.h"

namespace zq::formats::png {
namespace {

constexpr u32 width = 13, height = 9;  // no pass of an interlaced picture is alike

struct Kind {
  ColorType type;
  u8 depth, interlace;
};

std::string name_of(const Kind& kind) {
  return "type " + std::to_string(static_cast<int>(kind.type)) + ", " + std::to_string(kind.depth) +
         " bits, interlace " + std::to_string(kind.interlace);
}

std::vector<Kind> all_kinds() {
  std::vector<Kind> kinds;
  const struct {
    ColorType type;
    std::vector<u8> depths;
  } types[] = {{ColorType::grey, {1, 2, 4, 8, 16}},
               {ColorType::rgb, {8, 16}},
               {ColorType::palette, {1, 2, 4, 8}},
               {ColorType::grey_alpha, {8, 16}},
               {ColorType::rgba, {8, 16}}};
  for (const auto& type : types)
    for (const u8 depth : type.depths)
      for (const u8 interlace : {0, 1}) kinds.push_back({type.type, depth, interlace});
  return kinds;
}

struct Picture {
  std::vector<Rgb> palette;
  std::vector<u8> pixels;
  Image image;
};

Picture random_picture(const Kind& kind) {
  Picture picture;
  std::mt19937 random{kind.depth * 10u + static_cast<u32>(kind.type)};
  Image& image = picture.image;
  image.width = width;
  image.height = height;
  image.bit_depth = kind.depth;
  image.color_type = kind.type;
  image.interlace = kind.interlace;
  const u64 row = row_bytes(image, {});
  for (u64 i = 0; i < row * height; ++i) picture.pixels.push_back(static_cast<u8>(random()));
  // What fills a row up to its last byte is not part of the picture.
  if (const u64 spare = row * 8 - u64{width} * kind.depth * channel_count(kind.type))
    for (u32 y = 0; y < height; ++y) picture.pixels[(y + 1) * row - 1] &= static_cast<u8>(0xFF << spare);
  if (kind.type == ColorType::palette)
    for (int i = 0; i < 1 << kind.depth; ++i)
      picture.palette.push_back({static_cast<u8>(random()), static_cast<u8>(random()), static_cast<u8>(random())});
  image.palette = picture.palette;
  image.pixels = picture.pixels;
  return picture;
}

// Red, green, blue and alpha with 16 bits each, worked out sample by sample.
std::vector<u16> as_rgba(const Image& image) {
  std::vector<u16> rgba;
  const int channels = channel_count(image.color_type);
  const u64 row_bits = row_bytes(image, {}) * 8;
  const u32 greatest = (1u << image.bit_depth) - 1;
  for (u32 y = 0; y < image.height; ++y)
    for (u32 x = 0; x < image.width; ++x) {
      u32 sample[4] = {0, 0, 0, greatest};
      for (int c = 0; c < channels; ++c) {
        sample[c] = 0;
        for (u64 bit = 0, at = y * row_bits + (u64{x} * channels + c) * image.bit_depth; bit < image.bit_depth;
             ++bit, ++at)
          sample[c] = sample[c] * 2 + (image.pixels[at / 8] >> (7 - at % 8) & 1);
      }
      if (image.color_type == ColorType::palette) {
        const Rgb colour = image.palette[sample[0]];
        for (const u32 value : {colour.red * 257u, colour.green * 257u, colour.blue * 257u, 65535u})
          rgba.push_back(static_cast<u16>(value));
        continue;
      }
      if (channels < 3) {
        if (channels == 2) sample[3] = sample[1];
        sample[1] = sample[2] = sample[0];
      }
      for (const u32 value : sample) rgba.push_back(static_cast<u16>(value * 65535 / greatest));
    }
  return rgba;
}

struct Heard {
  std::string error, warning;
  Messages messages{this, [](void* user, const char* text) { static_cast<Heard*>(user)->warning = text; },
                    [](void* user, const char* text) { static_cast<Heard*>(user)->error = text; }};
};

ReadResult read(const std::vector<u8>& file, Info& info, std::vector<u8>& pixels, Heard& heard,
                const Transforms& transforms = {}) {
  if (!read_info(file, heard.messages, info)) return ReadResult::failed;
  pixels.resize(row_bytes(info, transforms) * info.height);
  return read_image(file, info, transforms, heard.messages, pixels);
}

TEST(Png, AgreesWithAnotherProgramOnEveryKind) {
  test::TemporaryFolder folder;
  std::string to_raw = "cd '" + folder.path().string() + "'", to_png = to_raw;
  const std::vector<Kind> kinds = all_kinds();
  for (std::size_t i = 0; i < kinds.size(); ++i) {
    const Picture picture = random_picture(kinds[i]);
    std::vector<u8> file;
    ASSERT_TRUE(write(picture.image, file)) << name_of(kinds[i]);
    const std::string name = std::to_string(i);
    test::write_file(folder / (name + ".png"), file);
    to_raw += " && convert " + name + ".png -depth 16 -endian LSB RGBA:" + name + ".raw";
    to_png += " && convert " + name + ".png -define png:color-type=" + std::to_string(static_cast<int>(kinds[i].type)) +
              " -define png:bit-depth=" + std::to_string(kinds[i].depth) +
              (kinds[i].interlace ? " -interlace PNG " : " ") + name + "-again.png";
  }
  std::string log;
  ASSERT_TRUE(test::run(to_raw, &log)) << log;
  ASSERT_TRUE(test::run(to_png, &log)) << log;
  for (std::size_t i = 0; i < kinds.size(); ++i) {
    const std::vector<u16> expected = as_rgba(random_picture(kinds[i]).image);
    const std::vector<u8> raw = test::read_file(folder / (std::to_string(i) + ".raw"));
    ASSERT_EQ(raw.size(), expected.size() * 2) << name_of(kinds[i]);
    EXPECT_EQ(std::memcmp(raw.data(), expected.data(), raw.size()), 0) << "written: " << name_of(kinds[i]);

    Info info;
    Heard heard;
    std::vector<u8> pixels;
    ASSERT_EQ(read(test::read_file(folder / (std::to_string(i) + "-again.png")), info, pixels, heard),
              ReadResult::complete)
        << name_of(kinds[i]) << ": " << heard.error;
    EXPECT_EQ(info.interlace, kinds[i].interlace);
    Image image{info, std::span(info.palette).first(info.palette_size), pixels};
    EXPECT_EQ(as_rgba(image), expected) << "read: " << name_of(kinds[i]) << " as type " << int(info.color_type) << ", "
                                        << int(info.bit_depth) << " bits";
  }
}

TEST(Png, BringsSamplesToOneByte) {
  const Transforms transforms{.reduce_16 = true, .widen_small = true};
  for (const Kind& kind : all_kinds()) {
    const Picture picture = random_picture(kind);
    std::vector<u8> file, pixels;
    ASSERT_TRUE(write(picture.image, file));
    Info info;
    Heard heard;
    ASSERT_EQ(read(file, info, pixels, heard, transforms), ReadResult::complete) << name_of(kind);
    const std::size_t samples = std::size_t{width} * height * channel_count(kind.type);
    ASSERT_EQ(pixels.size(), samples) << name_of(kind);
    const u64 row = row_bytes(info, {}), row_samples = samples / height;
    for (std::size_t i = 0; i < samples; ++i) {
      const u64 bit = i % row_samples * kind.depth, byte = i / row_samples * row + bit / 8;
      const int expected = kind.depth >= 8
                               ? picture.pixels[byte]
                               : picture.pixels[byte] >> (8 - kind.depth - bit % 8) & ((1 << kind.depth) - 1);
      ASSERT_EQ(pixels[i], expected) << name_of(kind) << ", sample " << i;
    }
  }
}

TEST(Png, SaysWhatIsWrong) {
  std::vector<u8> good;
  ASSERT_TRUE(write(random_picture({ColorType::rgb, 8, 0}).image, good));
  const auto result = [](std::vector<u8> file, Heard& heard) {
    Info info;
    std::vector<u8> pixels;
    return read(file, info, pixels, heard);
  };
  const auto without = [&](std::size_t from, std::size_t size) {
    std::vector<u8> file = good;
    file.erase(file.begin() + static_cast<std::ptrdiff_t>(from),
               file.begin() + static_cast<std::ptrdiff_t>(from + size));
    return file;
  };
  const struct {
    const char* what;
    std::vector<u8> file;
    ReadResult result;
    const char* error;
  } cases[] = {
      {"whole", good, ReadResult::complete, ""},
      {"no header", without(8, 25), ReadResult::failed, "Missing IHDR before IDAT"},
      {"no end", without(good.size() - 12, 12), ReadResult::rows_only, "The end of the file is damaged"},
      {"cut in the image data", without(60, good.size() - 60), ReadResult::failed, "Image data ends early"},
      {"cut in the header", without(20, good.size() - 20), ReadResult::failed, "Read Error"},
  };
  for (const auto& c : cases) {
    Heard heard;
    EXPECT_EQ(result(c.file, heard), c.result) << c.what;
    EXPECT_EQ(heard.error, c.error) << c.what;
  }
  Heard heard;
  Info info;
  ASSERT_TRUE(read_info(good, heard.messages, info));
  std::vector<u8> short_of_a_byte(width * height * 3 - 1);
  EXPECT_EQ(read_image(good, info, {}, heard.messages, short_of_a_byte), ReadResult::failed);
  EXPECT_EQ(heard.error, "Row read request is not permitted");
}

TEST(Png, WritesOnlyWhatTheFormatHas) {
  const auto refused = [](auto change) {
    Picture picture = random_picture({ColorType::palette, 8, 0});
    change(picture.image);
    std::vector<u8> out{1, 2, 3};
    return !write(picture.image, out) && out == std::vector<u8>{1, 2, 3};
  };
  EXPECT_FALSE(refused([](Image&) {}));
  EXPECT_TRUE(refused([](Image& i) { i.width = 0; }));
  EXPECT_TRUE(refused([](Image& i) { i.height += 1; }));
  EXPECT_TRUE(refused([](Image& i) { i.bit_depth = 16; }));
  EXPECT_TRUE(refused([](Image& i) { i.color_type = static_cast<ColorType>(5); }));
  EXPECT_TRUE(refused([](Image& i) { i.palette = {}; }));
  EXPECT_TRUE(refused([](Image& i) { i.interlace = 2; }));
}

}  // namespace
}  // namespace zq::formats::png
