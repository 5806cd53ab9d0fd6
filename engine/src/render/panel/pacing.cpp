/*
 * Turns a panel area into a picture size and spaces out work over time. A size is fitted to shape
 * and limits first, then held back until it stops changing. Scenes are let through on a fixed time
 * grid. The clock time is passed in, and successive calls need times that don't go back.
 */
#include "render/panel/pacing.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/measures.h"

namespace kry::render {

using namespace std::chrono_literals;

// Keeps the area's shape, clamped to what the limits allow, and fits its longer side into the
// budget. An area of 1000 by 1000 has too many pixels, so it is scaled by 0.96 to 960 by 960. The
// least sizes are applied after the budget and win over it. An empty area gives the default 640 by
// 360.
PictureSize picture_size_for(int width, int height) {
  constexpr double least_width = 320, least_height = 180, most_width = 1280, most_height = 960, most_pixels = 921'600;
  // The casts below cut off fractions, so this keeps a product such as 719.9999999999 from losing
  // a whole pixel.
  constexpr double rounding = 1e-9;
  if (width <= 0 || height <= 0) return {};
  const double aspect =
      std::clamp(static_cast<double>(width) / height, least_width / most_height, most_width / least_height);
  const double longer = std::clamp<double>(std::max(width, height), least_width, most_width);
  const double w = longer * std::min(1.0, aspect), h = longer / std::max(1.0, aspect);
  const double within_budget = std::min({std::sqrt(most_pixels / (w * h)), most_width / w, most_height / h, 1.0});
  const double scale = std::max({within_budget, least_width / w, least_height / h});
  return {static_cast<std::uint32_t>(std::clamp(w * scale + rounding, least_width, most_width)),
          static_cast<std::uint32_t>(std::clamp(h * scale + rounding, least_height, most_height))};
}

// The first size is taken at once, as there is nothing to settle from. Later ones wait for 80 ms
// without change, but a drag that never rests still gets through once 250 ms have passed since it
// began. Going back to the size in effect ends the wait.
bool SettlingSize::update(PictureSize wanted, PanelClock::time_point now) {
  constexpr auto rest = 80ms, longest_wait = 250ms;
  const auto before = std::exchange(requested_, wanted);
  if (before && wanted != stable_) {
    if (!change_started_) change_started_ = now;
    if (wanted != *before) last_change_ = now;
    if (now - last_change_ < rest && now - *change_started_ < longest_wait) return false;
  }
  change_started_.reset();
  return std::exchange(stable_, wanted) != wanted;
}

// Steps from the time that was due, not from now, so a scene accepted 5 ms late doesn't push back
// the next. After a gap of more than a period the grid starts again at now, which avoids a burst
// to catch up.
void ScenePacing::accept(PanelClock::time_point now) {
  constexpr std::chrono::nanoseconds period{zq::ns_in_tick};
  if (!next_ || now - *next_ > period) next_ = now;
  while (*next_ <= now) *next_ += period;
}

}  // namespace kry::render
