// The panel's side of the hand-off: scenes go to the worker, pictures come back to the window.
#include <utility>

#include "render/panel/panel-window.h"
#include "render/panel/panel.h"

namespace kry::render {

PictureSize CinematicPanel::render_size() const {
  const auto area = form_.at(panel_window::image).rect;
  return picture_size_for(area.w, area.h);
}

// A new size invalidates, so the next scene is accepted without waiting and isn't mistaken for a
// repeat.
void CinematicPanel::update_size() {
  if (size_.update(render_size(), PanelClock::now())) invalidate();
}

bool CinematicPanel::wants_scene() const {
  return showing_ && !paused_ && pacing_.allows(PanelClock::now()) && worker_.ready();
}

// The size is settled first because its aspect goes into the cameras, and so into the matrices
// compared below.
void CinematicPanel::submit(Scene scene, CameraPair cameras, bool major_strike, std::array<bool, 2> available) {
  require_owner();
  if (!wants_scene()) return;
  update_size();
  for (Camera& camera : cameras) camera.aspect = size_.in_effect().aspect();
  const View view{scene.tick, {cameras[0].view_projection(), cameras[1].view_projection()}};
  // A repeat, with the same tick and matrices, returns before the pacing is told, so it doesn't
  // use up the turn of the next new scene.
  if (std::exchange(last_view_, view) == view) return;
  view_available_ = available[0];
  pacing_.accept(PanelClock::now());
  worker_.enqueue({std::move(scene), cameras, major_strike, size_.in_effect(), {view_available_, false}});
}

// The picture that is shown stays.
void CinematicPanel::invalidate() {
  worker_.invalidate();
  last_view_.reset();
  pacing_ = {};
}

// Forgetting the last time keeps a pause from counting as one very long interval. The number
// presented and the longest interval are kept.
void CinematicPanel::stop_pictures() {
  invalidate();
  cadence_.last.reset();
  cadence_.smoothed_ms = 0;
}

bool CinematicPanel::take_picture() {
  auto frame = worker_.deliver();
  if (!frame) return false;
  frame_ = std::move(frame);
  form_.show_picture(panel_window::image,
                     {static_cast<int>(frame_->width), static_cast<int>(frame_->height), frame_->pixels[0]});
  return true;
}

// The first picture after a stop has no predecessor and gives no interval. Later ones move the
// average by a fifth of the difference: from 30 ms, an interval of 50 ms leads to 34 ms. An
// average of zero means that none exists yet.
void CinematicPanel::count_presented() {
  constexpr double weight_of_newest = 0.2;
  const auto now = PanelClock::now();
  ++cadence_.presented;
  const auto before = std::exchange(cadence_.last, now);
  if (!before) return;
  const double interval = cadence_.interval_ms = milliseconds_between(*before, now);
  cadence_.longest_ms = std::max(cadence_.longest_ms, interval);
  cadence_.smoothed_ms = cadence_.smoothed_ms ? std::lerp(cadence_.smoothed_ms, interval, weight_of_newest) : interval;
}

CinematicStatistics CinematicPanel::statistics() const {
  CinematicStatistics statistics = worker_.statistics();
  statistics.presented_batches = cadence_.presented;
  statistics.frame_interval_ms = cadence_.interval_ms;
  statistics.maximum_frame_interval_ms = cadence_.longest_ms;
  // With an average of 40 ms the rate is 25. If the last picture came 200 ms ago, that longer time
  // is used and the rate is 5.
  if (cadence_.last && cadence_.smoothed_ms > 0)  // the rate falls while no picture comes
    statistics.displayed_fps =
        1000 / std::max(cadence_.smoothed_ms, milliseconds_between(*cadence_.last, PanelClock::now()));
  return statistics;
}

}  // namespace kry::render
