// BMP strips: an 8-bit picture of any size, written a few rows at a time and in any order.
#pragma once

#include "present/display-context.h"
#include "present/pictures/byte-stream.h"

namespace zq::present {

struct BmpStripWriter {
  i32 width = 0, height = 0;
  i32 data_start = 0;  // of the rows in the stream
  const ByteStream* stream = nullptr;
};

void bmp_strip_writer_init(BmpStripWriter& writer);
// In the display's colours before gamma. The stream stays the caller's.
bool bmp_strip_writer_begin(BmpStripWriter& writer, const ByteStream* stream, const DisplayContext& context, i32 width,
                            i32 height);
// `count` rows of the surface from `source_row` on become those of the picture from `first_row` on.
bool bmp_strip_writer_write_rows(const BmpStripWriter& writer, const Surface& surface, i32 count, i32 first_row,
                                 i32 source_row);
void bmp_strip_writer_close(const BmpStripWriter& writer);

}  // namespace zq::present
