// Band refusal: the end of a program that hands a banded surface to drawing that would run past its band.
#pragma once

#include "present/surface.h"

namespace zq::present {

[[noreturn]] void refuse_band(const char* what);

// `what` names who draws: "fill_rect does", "surface copies do".
inline void require_no_band(const Surface& surface, const char* what) {
  if (surface.flags & banded_surface) [[unlikely]]
    refuse_band(what);
}

}  // namespace zq::present
