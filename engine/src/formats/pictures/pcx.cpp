/*
 * Decodes a version 5 PCX picture with 256 colours or three colour planes into RGB, and keeps
 * indices and palette for the former. The header is checked first, because the later size
 * calculations rely on its limits. Lines are then unpacked one after the other into a shared
 * buffer, from which the visible pixels are copied.
 */
#include "formats/pictures/pcx.h"

#include <algorithm>
#include <cstring>

#include "base/little-endian.h"

namespace zq {
namespace {

using base::FileView;
using base::bytes::DecodeCode;
using base::bytes::DecodeError;

constexpr u32 header_bytes = 128, colour_map_bytes = 768;
constexpr u64 max_pixels = 16'777'216;

struct Header {
  u32 width, height, planes, plane_bytes;  // a line holds the row of each plane, `plane_bytes` apart
};

std::optional<DecodeError> read_header(const FileView& file, Header& header) {
  if (!file.has(0, header_bytes))
    return DecodeError{DecodeCode::truncated, 0, "PCX data is shorter than its 128-byte header"};
  if (file.byte(0) != 10 || file.byte(1) != 5)
    return DecodeError{DecodeCode::bad_signature, 0, "not a version 5 PCX (bad manufacturer/version bytes)"};
  // The bounds include both ends: 0 to 639 is 640 wide. Inverted bounds give 0 or less and are
  // refused before the product is formed.
  const i32 width = file.word(8) - file.word(4) + 1, height = file.word(10) - file.word(6) + 1;
  if (width < 1 || height < 1 || u64(width) * u64(height) > max_pixels)
    return DecodeError{DecodeCode::over_limit, 4, "PCX bounds are inverted or exceed the image size limit"};
  header = {static_cast<u32>(width), static_cast<u32>(height), file.byte(65), file.word(66)};
  if (file.byte(3) != 8 || (header.planes != 1 && header.planes != 3))
    return DecodeError{DecodeCode::unsupported_version, 3, "PCX has neither 256 colours nor three planes"};
  // Lines may be longer than the picture is wide; the surplus is unpacked but not copied.
  if (header.plane_bytes < header.width)
    return DecodeError{DecodeCode::malformed, 66, "PCX lines are shorter than the picture is wide"};
  return {};
}

// Fills `line`; what a run has left at its end is dropped. False at the end of the file.
bool read_line(std::span<const u8> file, u64& at, std::span<u8> line) {
  for (std::size_t to = 0; to < line.size();) {
    if (at == file.size()) return false;
    u8 value = file[at++];
    std::size_t count = 1;
    // From 0xC0 on, the low six bits are a count and the next byte is the value: C5 07 gives five
    // bytes of 7. A single value that is itself 0xC0 or more needs a run of one. A count of 0
    // writes nothing but still uses up two bytes, so the loop ends.
    if (value >= 0xC0) {
      if (at == file.size()) return false;
      count = std::min<std::size_t>(value & 0x3F, line.size() - to);
      value = file[at++];
    }
    std::memset(&line[to], value, count);
    to += count;
  }
  return true;
}

}  // namespace

base::bytes::Decoded<Image> decode_pcx(std::span<const u8> bytes) {
  const FileView file{bytes};
  Header header{};
  if (auto error = read_header(file, header)) return *error;
  const bool indexed = header.planes == 1;
  if (indexed && !file.has(header_bytes, colour_map_bytes))
    return DecodeError{DecodeCode::truncated, header_bytes, "PCX data is too short to hold its 768-byte color map"};
  // A run of 2 bytes stands for 63: a shorter file cannot hold the picture, and nothing is allocated for it.
  const u64 line_bytes = u64{header.planes} * header.plane_bytes;
  const DecodeError ends_early{DecodeCode::truncated, bytes.size(), "PCX pixel data ends before the last row"};
  // 63 from 2 bytes is 31.5 each, rounded up to 32. One plane of 640 x 480 without surplus thus
  // needs at least 9,600 bytes behind the header.
  if ((bytes.size() - header_bytes) * 32 < line_bytes * header.height) return ends_early;

  Image image;
  image.width = static_cast<i32>(header.width);
  image.height = static_cast<i32>(header.height);
  const u64 pixels = u64{header.width} * header.height;
  image.rgb.resize(pixels * 3);
  if (indexed) {
    image.indices.resize(pixels);
    // The colour map is found from the end of the file, so it does not matter where the pixel data
    // stops.
    const u8* map = file.at(bytes.size() - colour_map_bytes);
    auto& palette = image.palette.emplace();
    // Three bytes per colour in the file become four in the palette; the fourth is not written
    // here.
    for (u32 i = 0; i < 256; ++i) std::memcpy(&palette[i * 4], map + i * 3, 3);
  }

  std::vector<u8> line(line_bytes);
  u64 at = header_bytes;
  u8* to = image.rgb.data();
  for (u32 y = 0; y < header.height; ++y) {
    if (!read_line(bytes, at, line)) return ends_early;
    if (indexed) std::memcpy(&image.indices[u64{y} * header.width], line.data(), header.width);
    // With three planes the parts of a pixel lie `plane_bytes` apart: at 102 bytes a plane, pixel
    // 5 takes bytes 5, 107 and 209 of the line.
    for (u32 x = 0; x < header.width; ++x, to += 3) {
      if (indexed)
        std::memcpy(to, &(*image.palette)[line[x] * 4], 3);
      else
        for (u32 plane = 0; plane < 3; ++plane) to[plane] = line[plane * header.plane_bytes + x];
    }
  }
  return image;
}

}  // namespace zq
