/*
 * Writes an 8-bit BMP in strips. The begin call writes headers and colour table and notes where
 * the rows start; after that, each strip seeks to its own place, so the stream needs a working
 * seek hook and strips may come in any order.
 */
#include "present/pictures/bmp-strips.h"

#include <algorithm>
#include <cstring>

namespace zq::present {
namespace {

constexpr i32 file_header_bytes = 14, info_header_bytes = 40, colour_table_bytes = 1024;

template <std::size_t N>
void put(std::array<u8, N>& bytes, std::size_t at, u32 value) {
  // Always covers four bytes, in the machine's own order; BMP fields are little-endian.
  std::memcpy(bytes.data() + at, &value, 4);
}

// BMP rows fill whole groups of four bytes: 5 becomes 8, and 8 stays 8.
i32 padded_row(i32 width) { return (width + 3) & ~3; }

}  // namespace

// Not called by the engine.
void bmp_strip_writer_init(BmpStripWriter& writer) { writer.stream = nullptr; }

bool bmp_strip_writer_begin(BmpStripWriter& writer, const ByteStream* stream, const DisplayContext& context, i32 width,
                            i32 height) {
  writer.width = width;
  writer.height = height;
  writer.stream = stream;
  if (!stream) return false;
  std::array<u8, file_header_bytes> file{'B', 'M'};
  constexpr u32 before_pixels = file_header_bytes + info_header_bytes + colour_table_bytes;
  // The pixels start at 14 + 40 + 1024 = 1078. A picture of 5 by 2 has rows of 8 bytes, so the
  // file size is 1094.
  put(file, 2, before_pixels + static_cast<u32>(padded_row(width) * height));
  put(file, 10, before_pixels);
  if (!write_bytes(*stream, file.data(), file_header_bytes)) return false;

  std::array<u8, info_header_bytes + colour_table_bytes> info{};
  put(info, 0, info_header_bytes);
  put(info, 4, static_cast<u32>(width));
  // A positive height means that the rows run from bottom to top, which the strip order relies on.
  put(info, 8, static_cast<u32>(height));
  put(info, 12, 1 | 8 << 16);  // one plane, 8 bits a pixel
  put(info, 24, 3000);         // pixels to the metre
  put(info, 28, 3000);
  put(info, 32, 256);
  put(info, 36, 256);
  for (std::size_t i = 0; i < 256; ++i) {
    const PaletteEntry& entry = context.entries[i];
    put(info, info_header_bytes + 4 * i, entry.blue | u32{entry.green} << 8 | u32{entry.red} << 16);
  }
  if (!write_bytes(*stream, info.data(), static_cast<i32>(info.size()))) return false;
  writer.data_start = stream->tell ? stream->tell(stream->user_data) : -1;
  return true;
}

bool bmp_strip_writer_write_rows(const BmpStripWriter& writer, const Surface& surface, i32 count, i32 first_row,
                                 i32 source_row) {
  if (!writer.stream || !surface.pixels) return false;
  const i32 row_bytes = padded_row(surface.width);
  // The last row of the picture comes first in the file.
  const i64 position = writer.data_start + (i64{writer.height} - first_row - count) * row_bytes;
  if (position < 0 || position > INT32_MAX || !seek_to(*writer.stream, static_cast<i32>(position))) return false;
  std::vector<u8> row(static_cast<std::size_t>(row_bytes));
  // With a pitch shorter than the padded row, the rest stays zero.
  const std::size_t used = static_cast<std::size_t>(std::min(row_bytes, surface.pitch));
  for (i32 y = source_row + count - 1; y >= source_row; --y) {
    std::memcpy(row.data(), surface.pixels + std::ptrdiff_t{y} * surface.pitch, used);
    if (!write_bytes(*writer.stream, row.data(), row_bytes)) return false;
  }
  return true;
}

// Not called by the engine.
void bmp_strip_writer_close(const BmpStripWriter& writer) {
  if (writer.stream && writer.stream->close) writer.stream->close(writer.stream->user_data);
}

}  // namespace zq::present
