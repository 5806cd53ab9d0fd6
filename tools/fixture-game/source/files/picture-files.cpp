/*
 * Encodes whole pictures in memory: palette sprites as run-length coded PCX, and colour canvases
 * as PNG with zlib. PNG numbers are big-endian, unlike those of ByteWriter, so they go through
 * big_endian.
 */
#include "files/picture-files.h"

#include <zlib.h>

#include <cmath>
#include <utility>

namespace fixture {
namespace {

void big_endian(ByteWriter& out, std::uint32_t value) {
  for (int shift = 24; shift >= 0; shift -= 8) out.u8(value >> shift);
}

void chunk(ByteWriter& out, std::string_view name, const Bytes& data) {
  big_endian(out, static_cast<std::uint32_t>(data.size()));
  // The checksum covers the name and the data but not the length before them.
  const std::size_t start = out.size();
  out.text(name), out.bytes(data);
  big_endian(out, static_cast<std::uint32_t>(crc32(0, out.data.data() + start, static_cast<uInt>(out.size() - start))));
}

}  // namespace

Bytes pcx_file(const Sprite& picture) {
  const auto width = static_cast<std::uint32_t>(picture.width), height = static_cast<std::uint32_t>(picture.height);
  ByteWriter out;
  out.u8(10), out.u8(5), out.u8(1), out.u8(8);
  // The corners are inclusive, so a width of 640 is written as 639.
  out.u16(0), out.u16(0), out.u16(width - 1), out.u16(height - 1), out.u16(width), out.u16(height);
  for (std::size_t i = 0; i < 16; ++i) out.u8(palette()[i].r), out.u8(palette()[i].g), out.u8(palette()[i].b);
  out.u8(0), out.u8(1), out.u16(width), out.zeros(60);
  for (int y = 0; y < picture.height; ++y)
    for (int x = 0; x < picture.width;) {
      const std::uint8_t value = picture.at(x, y);
      int run = 1;
      while (run < 63 && x + run < picture.width && picture.at(x + run, y) == value) ++run;
      // Bytes from 192 up announce a run, with the length in the lower six bits. A single pixel of
      // colour 200 therefore needs a run of one, 193 and 200, while a single 5 stands as it is.
      // The limit of 63 keeps the count byte within 255.
      if (run > 1 || value >= 192) out.u8(static_cast<std::uint32_t>(192 + run));
      out.u8(value);
      x += run;
    }
  // This byte marks the 256-colour palette that follows.
  out.u8(12);
  for (const Rgb8 c : palette()) out.u8(c.r), out.u8(c.g), out.u8(c.b);
  return std::move(out.data);
}

Bytes png_file(const Canvas& picture) {
  ByteWriter head, out;
  big_endian(head, static_cast<std::uint32_t>(picture.width)),
      big_endian(head, static_cast<std::uint32_t>(picture.height));
  head.u8(8), head.u8(2), head.u8(0), head.u8(0), head.u8(0);
  Bytes rows;
  for (int y = 0; y < picture.height; ++y) {
    // Every PNG row begins with its filter type; 0 means unfiltered.
    rows.push_back(0);
    for (int x = 0; x < picture.width; ++x) {
      const Colour& c = picture.at(x, y);
      for (const float v : {c.r, c.g, c.b})
        rows.push_back(static_cast<std::uint8_t>(std::lround(std::clamp(v, 0.0f, 1.0f) * 255)));
    }
  }
  // The buffer is sized for the worst case. compress2 then sets size to the length really used,
  // and the rest is cut off.
  uLongf size = compressBound(static_cast<uLong>(rows.size()));
  Bytes packed(size);
  compress2(packed.data(), &size, rows.data(), static_cast<uLong>(rows.size()), 6);
  packed.resize(size);
  out.bytes({0x89, 'P', 'N', 'G', 13, 10, 26, 10});
  chunk(out, "IHDR", head.data), chunk(out, "IDAT", packed), chunk(out, "IEND", {});
  return std::move(out.data);
}

}  // namespace fixture
