// Gaf rows: the run-length coding of a sprite's rows.
#pragma once

#include <span>

#include "base/numbers.h"

namespace zq::formats::gaf {

// A picture being filled row by row from the top: `row` of `width` pixels in both planes.
struct RowTarget {
  u8 *pixels, *mask;
  u32 width;
  u8 transparent;
  std::size_t room;  // bytes from `pixels` to the end of the plane; all behind this row is still to be written
};

// False when the runs end before the row does. An empty row is transparent.
bool decode_row(std::span<const u8> runs, const RowTarget& target);

}  // namespace zq::formats::gaf
