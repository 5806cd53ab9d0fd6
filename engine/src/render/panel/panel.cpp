/*
 * Ties the form, the feeds and the worker together and decides when the panel is on show. Setters
 * act at once, while requests from buttons and pointer wait for poll, which carries them out in a
 * set order: docking and visibility, the host's window, queued camera input, size, then pictures
 * and texts. What is shown depends on the user's wish, an active session and a viewable host
 * together. Losing any of these withdraws the panel and drops its picture, but the wish is
 * remembered.
 */
#include "render/panel/panel.h"

#include <iomanip>
#include <sstream>
#include <stdexcept>
#include <utility>

#include "data/languages.h"
#include "platform/environment.h"
#include "render/panel/panel-window.h"

namespace kry::render {
namespace {

namespace forms = zq::platform::forms;
namespace window = panel_window;
using zq::data::languages::interface_text;

// The right and bottom edges are outside, so a point between two adjoining areas belongs to one of
// them.
bool contains(forms::Rect area, float x, float y) {
  return x >= static_cast<float>(area.x) && x < static_cast<float>(area.x + area.w) &&
         y >= static_cast<float>(area.y) && y < static_cast<float>(area.y + area.h);
}

// A failure replaces the figures entirely, since a rate means nothing once rendering has stopped.
std::string status_line(const CinematicStatistics& statistics, bool paused) {
  if (!statistics.failure.empty())
    return std::string{interface_text("Camera rendering stopped:")} + " " + statistics.failure + "\n" +
           std::string{interface_text("Main gameplay is unaffected.")};
  std::ostringstream text;
  text << interface_text("Live damage view") << " - " << std::fixed << std::setprecision(1) << statistics.displayed_fps
       << " FPS\n"
       << statistics.presented_batches << ' ' << interface_text("frames");
  if (paused) text << " - " << interface_text("paused");
  return text.str();
}

}  // namespace

CinematicPanel::CinematicPanel(PanelHost host)
    : host_(std::move(host)),
      form_(window::setup()),
      feeds_(load_camera_feeds(host_.feeds_file)),
      worker_(host_.device, host_.offscreen) {
  // Overrides whatever the loaded list says about cycling.
  feeds_.cycle = zq::platform::environment_value("KRY_CAMERA_LIST_CYCLE") == "1";
  // The controls must exist before show_feeds fills them, and the callbacks are set after both.
  window::add_controls(form_);
  show_feeds();
  // The callbacks keep a pointer to this panel, so it must not be moved or copied once built.
  form_.on_size = [this](int width, int height) { window::lay_out(form_, width, height); };
  form_.on_command = [this](int id, forms::Notice) { on_command(id); };
  form_.on_pointer = [this](int, const forms::PointerEvent& event) { return on_pointer(event); };
  form_.on_close = [this] {
    request_visible(false);
    return false;
  };
}

void CinematicPanel::require_owner() const {
  if (std::this_thread::get_id() != owner_) throw std::runtime_error("Camera UI requires its creating thread");
}

void CinematicPanel::set_visible(bool visible) {
  require_owner();
  wanted_ = visible;
  follow_host();
}

void CinematicPanel::set_session_active(bool active) {
  require_owner();
  // Leaves wanted_ as it is, so a panel hidden by the end of a session comes back with the next
  // one.
  if (std::exchange(session_active_, active) != active) follow_host();
}

void CinematicPanel::set_docked(bool docked) {
  require_owner();
  if (std::exchange(docked_, docked) == docked) return;
  form_.set_text(window::dock, interface_text(docked ? "Undock" : "Dock"));
  // The old place belongs to the other way of showing. Without this reset a panel taken out of the
  // game's window would not be given a floating place.
  place_.reset();
  follow_host();
}

void CinematicPanel::set_paused(bool paused) {
  require_owner();
  paused_ = paused;
  form_.set_text(window::pause, interface_text(paused ? "Resume" : "Pause"));
  // Scenes and pictures stop, but the picture on show stays. The poll after it brings the status
  // text up to date at once.
  if (paused) stop_pictures();
  poll();
}

void CinematicPanel::request_visible(bool visible) {
  require_owner();
  requested_visible_ = visible;
}

void CinematicPanel::request_docked(bool docked) {
  require_owner();
  requested_docked_ = docked;
}

// Asking the display costs time, so a hidden panel doesn't.
void CinematicPanel::follow_host() {
  const auto host = wanted_ && session_active_ ? forms::look_at_window(host_.window) : forms::ForeignWindow{};
  // A docked panel is placed anew each time to follow the host's size. A floating one is placed
  // once, which leaves the user free to move it.
  if (host.viewable && (docked_ || !place_)) {
    place_ = docked_ ? window::docked_place(host.frame.w, host.frame.h) : window::floating_place(host);
    form_.dock(docked_ ? host_.window : 0, *place_);
  }
  const bool showing = host.viewable && form_.show(host_.window, false);
  // Withdraws once, on the change from shown to hidden, not on every poll of a hidden panel.
  if (std::exchange(showing_, showing) && !showing) withdraw();
}

// Ends a press or drag under way, as its release may never arrive. Without frame_, saving a
// viewpoint or a snapshot is refused until a new picture comes.
void CinematicPanel::withdraw() {
  form_.hide();
  stop_pictures();
  pressed_ = released_ = false;
  drag_point_.reset();
  frame_.reset();
  form_.show_picture(window::image, {});
}

void CinematicPanel::poll() {
  require_owner();
  // Both requests are emptied as they are read and come before follow_host, so it already works
  // with the new wishes. Without a request, wanted_ keeps its value.
  if (const auto docked = std::exchange(requested_docked_, {})) set_docked(*docked);
  wanted_ = std::exchange(requested_visible_, {}).value_or(wanted_);
  follow_host();
  apply_inputs();
  // Done here and not at the release itself, so captures_pointer stays true from the release until
  // this poll.
  if (std::exchange(released_, false)) pressed_ = false;
  update_size();
  if (!showing_) return;
  if (!paused_) {
    cycle_when_due();
    if (take_picture()) count_presented();
  }
  show_texts();
}

void CinematicPanel::show_texts() {
  std::string status = status_line(statistics(), paused_);
  if (feeds_unsaved_) status.append("\n").append(interface_text("Cannot save camera viewpoints"));
  form_.set_text(window::status, status);
  const CameraFeedEntry& feed = feeds_.shown(0);
  // A disabled feed is named as such even when its view is unavailable too.
  const char* condition = !feed.enabled ? "disabled" : view_available_ ? "LIVE" : "unavailable / not visible";
  std::string caption = shown_name(feed).append(" - ").append(interface_text(condition));
  if (feed.kind == CameraFeedKind::live && last_frame_major_strike())
    caption.append(" / ").append(interface_text("major strike"));
  form_.set_text(window::caption, caption);
}

bool CinematicPanel::captures_pointer(float x, float y) const {
  // While shown and docked, place_ is always set, because follow_host fills it before showing. A
  // press that began in the panel keeps the pointer even when it leaves the area.
  return showing_ && docked_ && (pressed_ || contains(*place_, x, y));
}

// Points come in the game window's coordinates and the controls lie in the panel's, so the panel's
// corner is subtracted. With the panel at 852, 8 a point at 870, 25 is 18, 17 within it, which is
// on the dock button.
void CinematicPanel::release_pointer(float x, float y) {
  require_owner();
  if (!captures_pointer(x, y)) return;
  const auto over = [&](int id) {
    return contains(form_.at(id).rect, x - static_cast<float>(place_->x), y - static_cast<float>(place_->y));
  };
  if (over(window::dock)) request_docked(false);
  if (over(window::hide)) request_visible(false);
  released_ = true;
}

}  // namespace kry::render
