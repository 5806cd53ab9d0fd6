// What the buttons, the list and the pointer do in the panel of the combat cameras.
#include <limits>
#include <utility>

#include "render/panel/panel-window.h"
#include "render/panel/panel.h"

namespace kry::render {
namespace {

namespace forms = zq::platform::forms;
namespace window = panel_window;

// Must agree with the "Cycle (8s)" text in the window's table of controls.
constexpr std::chrono::seconds cycle_period{8};
constexpr float radians_a_pixel = 0.008f;

// False when the limits leave everything as it was.
bool adjust(CloseupCameraControls& controls, float yaw, float pitch, float zoom_steps) {
  // One step of zoom multiplies the distance by exp(-0.12), about 0.89, so steps in and out cancel
  // each other until a limit is reached. The huge yaw limits are there to keep the sum finite, not
  // to stop the turning.
  constexpr float greatest = std::numeric_limits<float>::max(), steepest = 1.2f, zoom_rate = 0.12f;
  const Vec3 before{controls.yaw_offset, controls.pitch_offset, controls.distance_scale};
  controls.yaw_offset = std::clamp(controls.yaw_offset + yaw, -greatest, greatest);
  controls.pitch_offset = std::clamp(controls.pitch_offset + pitch, -steepest, steepest);
  controls.distance_scale = std::clamp(controls.distance_scale * std::exp(-zoom_rate * zoom_steps), 0.25f, 4.0f);
  return before != Vec3{controls.yaw_offset, controls.pitch_offset, controls.distance_scale};
}

}  // namespace

// Docking and hiding are merely requested here and done by the next poll, so the form isn't moved
// or hidden from within its own callback.
void CinematicPanel::on_command(int id) {
  switch (id) {
    case window::dock:
      return request_docked(!docked_);
    case window::pause:
      return set_paused(!paused_);
    case window::hide:
      return request_visible(false);
    case window::elevated:
    case window::impacts:
    case window::fixed:
      // Relies on the three ids being consecutive and in the order of CloseupCameraMode: fixed is
      // 106 and elevated 104, which gives 2.
      return set_camera_mode(static_cast<CloseupCameraMode>(id - window::elevated));
    case window::feed:
      // A negative selection becomes a huge index in this cast, which select_camera_feed then
      // refuses as out of range.
      return select_camera_feed(0, static_cast<std::size_t>(form_.at(id).selection));
    case window::enabled:
      return enable_camera_feed(feeds_.selected[0], form_.at(id).checked);
    case window::save:
      save_camera_feed();
      return;
    case window::remove:
      return remove_camera_feed(feeds_.selected[0]);
    case window::next:
      return cycle_camera_feeds();
    case window::cycle:
      return set_camera_cycle(form_.at(id).checked);
  }
}

// A press sets pressed_, which keeps the pointer captured even outside the panel. Dragging starts
// in fixed mode alone, since the other modes ignore adjustments.
bool CinematicPanel::on_pointer(const forms::PointerEvent& event) {
  switch (event.kind) {
    case forms::Pointer::left_down:
    case forms::Pointer::right_down:
      pressed_ = true;
      released_ = false;
      if (controls_.mode == CloseupCameraMode::fixed) drag_point_ = {event.x, event.y};
      break;
    case forms::Pointer::move:
      if (!drag_point_) break;
      // Sends the movement since the last event and then moves the drag point, so no distance is
      // counted twice. Ten pixels turn the camera by 0.08 radians.
      adjust_fixed_camera(static_cast<float>(event.x - drag_point_->first) * radians_a_pixel,
                          static_cast<float>(event.y - drag_point_->second) * radians_a_pixel, 0);
      drag_point_ = {event.x, event.y};
      break;
    case forms::Pointer::wheel:
      adjust_fixed_camera(0, 0, event.notches);
      break;
    default:
      // Any other event ends the drag, but pressed_ stays set until the next poll, so the game's
      // side can still see that this release belonged to the panel.
      drag_point_.reset();
      released_ = true;
  }
  return true;
}

// Choosing a mode also returns both views to entry 0 and enables it. The feeds change now, while
// the mode itself waits in the queue for apply_inputs. These feed changes are not written to the
// file.
void CinematicPanel::set_camera_mode(CloseupCameraMode mode) {
  require_owner();
  if (mode > CloseupCameraMode::fixed) return;
  feeds_.selected = {};
  feeds_.enable(0, true);
  show_feeds();
  inputs_.push_back({mode});
}

void CinematicPanel::adjust_fixed_camera(float yaw, float pitch, float zoom_steps) {
  require_owner();
  // A NaN or infinity would stick in the offsets for good, so such input is dropped before it is
  // queued.
  if (const Vec3 change{yaw, pitch, zoom_steps}; finite(change) && change != Vec3{})
    inputs_.push_back({{}, yaw, pitch, zoom_steps});
}

// Works through the queue in order, so a switch to fixed followed by a drag takes effect within
// one poll. Adjustments reached while another mode is active are thrown away.
void CinematicPanel::apply_inputs() {
  for (const Input& input : std::exchange(inputs_, {})) {
    if (input.mode && input.mode != controls_.mode) {
      // Fixed mode starts with default offsets, but the revision is carried over so that it keeps
      // rising and a change can be told from it.
      if (input.mode == CloseupCameraMode::fixed) controls_ = {.revision = controls_.revision};
      controls_.mode = *input.mode;
      ++controls_.revision;
      drag_point_.reset();
      invalidate();
    } else if (controls_.mode == CloseupCameraMode::fixed &&
               adjust(controls_, input.yaw, input.pitch, input.zoom_steps)) {
      ++controls_.revision;
      // Forgetting the last view lets the next submit through even if its matrices and tick are
      // the same. Unlike a change of mode, a drag leaves the pacing alone, or each pointer move
      // would allow another scene at once.
      last_view_.reset();
    }
  }
  // Marks the mode in force, so this has to come after the queue is worked through.
  for (const int id : {window::elevated, window::impacts, window::fixed})
    form_.check(id, id - window::elevated == static_cast<int>(controls_.mode));
}

void CinematicPanel::select_camera_feed(std::size_t view, std::size_t index) {
  require_owner();
  if (view >= feeds_.selected.size() || index >= feeds_.entries.size()) return;
  feeds_.selected[view] = index;
  feeds_changed();
}

void CinematicPanel::enable_camera_feed(std::size_t index, bool enabled) {
  require_owner();
  feeds_.enable(index, enabled);
  keep_feeds();
}

bool CinematicPanel::save_camera_feed() {
  require_owner();
  // Saves the camera of the picture on show, which may be older than the scene last submitted. It
  // fails without a picture, when the view wasn't available, or when the list refuses the entry.
  if (!frame_ || !view_available_ || !feeds_.add(frame_->cameras[0])) return false;
  keep_feeds();
  return true;
}

void CinematicPanel::remove_camera_feed(std::size_t index) {
  require_owner();
  if (feeds_.remove(index)) keep_feeds();
}

void CinematicPanel::cycle_camera_feeds() {
  require_owner();
  for (std::size_t view = 0; view < feeds_.selected.size(); ++view) feeds_.advance(view);
  feeds_changed();
}

void CinematicPanel::set_camera_cycle(bool cycle) {
  require_owner();
  feeds_.cycle = cycle;
  // Counts a full period from the click, also when the cycle was already on.
  next_cycle_ = PanelClock::now() + cycle_period;
  show_feeds();
}

void CinematicPanel::cycle_when_due() {
  if (!feeds_.cycle || PanelClock::now() < next_cycle_) return;
  cycle_camera_feeds();
  // Counted from now and not from the time missed, so a long pause is followed by one step instead
  // of several.
  next_cycle_ = PanelClock::now() + cycle_period;
}

void CinematicPanel::feeds_changed() {
  invalidate();
  show_feeds();
}

// The changed list stays in use even if it can't be stored. The flag makes the status text say so
// until a later store succeeds; with no file there is nothing to fail.
void CinematicPanel::keep_feeds() {
  feeds_changed();
  feeds_unsaved_ = !host_.feeds_file.empty() && !store_camera_feeds(feeds_, host_.feeds_file);
}

// Copies the state of the feeds into the controls, so it must run after every change of them. The
// list is refilled before the selection is set, because the index refers to the new items.
void CinematicPanel::show_feeds() {
  std::vector<std::string> names;
  for (const CameraFeedEntry& entry : feeds_.entries) names.push_back(shown_name(entry));
  form_.set_items(window::feed, std::move(names));
  form_.select(window::feed, static_cast<int>(feeds_.selected[0]));
  form_.check(window::enabled, feeds_.shown(0).enabled);
  form_.check(window::cycle, feeds_.cycle);
  form_.enable(window::remove, feeds_.shown(0).kind == CameraFeedKind::saved);
  form_.enable(window::save, !feeds_.full());
}

}  // namespace kry::render
