/*
 * Sorts a caller's array of display modes in place, gathers the large enough ones at its front,
 * and finds the neighbour of a given mode in that order.
 */
#include "present/world/display-modes.h"

#include <algorithm>
#include <tuple>

namespace zq::present::world_renderer {
namespace {

constexpr i32 least_width = 640, least_height = 480;

}  // namespace

i32 sort_display_modes(DisplayMode* modes, i32 count, i32 minimum_height) {
  if (!modes) return 0;
  if (count <= 0) return count;
  const auto size = [](const DisplayMode& mode) { return std::tuple(mode.width, mode.height); };
  std::stable_sort(modes, modes + count, [&](const auto& a, const auto& b) { return size(a) < size(b); });
  // The kept modes stay in sorted order. What lies past the answered count is left over, so
  // callers must not read it.
  const auto* end = std::remove_if(modes, modes + count, [&](const DisplayMode& mode) {
    return mode.width < least_width || mode.height < minimum_height;
  });
  return static_cast<i32>(end - modes);
}

// Not called by the engine.
bool cycle_display_mode(DisplayMode* modes, i32 count, i32 width, i32 height, bool backwards, DisplayMode& out) {
  count = sort_display_modes(modes, count, least_height);
  for (i32 i = 0; i < count; ++i) {
    if (modes[i].width != width || modes[i].height != height) continue;
    // With 5 modes, going backwards from index 0 gives (0 + 4) % 5 = 4.
    out = modes[(i + (backwards ? count - 1 : 1)) % count];
    return true;
  }
  return false;
}

}  // namespace zq::present::world_renderer
