// Surface rows: the plain form in which small pictures are kept, such as those of saved games.
#pragma once

#include "present/pictures/byte-stream.h"
#include "present/surface.h"

namespace zq::present {

// Width and height in 4 bytes each, then the rows.
bool write_surface_rows(const ByteStream& stream, const Surface& surface);
bool read_surface_rows(const ByteStream& stream, SurfaceBuffer& surface);

}  // namespace zq::present
