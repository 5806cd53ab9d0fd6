// The panel "Live combat cameras": a window beside or in the game's, with a close-up of the battle.
//
// It belongs to the thread that made it; whatever changes it throws std::runtime_error on any other.
// Its controls work while `forms::pump` is called.
#pragma once

#include "platform/forms/forms.h"
#include "render/cameras/closeup-planner.h"
#include "render/panel/feeds.h"
#include "render/panel/worker.h"

namespace kry::render {

struct PanelHost {
  std::uintptr_t window = 0;           // the game's; without one the panel never shows
  void* device = nullptr;              // the game's ID3D11Device, to tell its adapter by
  std::filesystem::path feeds_file{};  // empty: viewpoints are not kept
  bool offscreen = false;              // no second adapter is looked for
};

class CinematicPanel {
 public:
  explicit CinematicPanel(PanelHost host);  // hidden and floating

  // --- panel.cpp ---
  void set_visible(bool visible);
  void toggle() { set_visible(!wanted_); }
  void set_session_active(bool active);
  void set_docked(bool docked);
  void set_paused(bool paused);
  void request_visible(bool visible);  // these two are carried out by the next `poll`
  void request_docked(bool docked);
  void poll();  // once a frame

  bool visible() const { return showing_; }
  bool docked() const { return docked_; }
  bool paused() const { return paused_; }
  std::uintptr_t host_window() const { return host_.window; }

  // For the pointer events that the game's window gets; points are of that window.
  bool captures_pointer(float x, float y) const;
  void release_pointer(float x, float y);

  // --- panel-controls.cpp ---
  CloseupCameraControls camera_controls() const { return controls_; }
  void set_camera_mode(CloseupCameraMode mode);  // these two take effect with the next `poll`
  void adjust_fixed_camera(float yaw, float pitch, float zoom_steps);

  const CameraFeedList& camera_feeds() const { return feeds_; }
  void select_camera_feed(std::size_t view, std::size_t index);
  void enable_camera_feed(std::size_t index, bool enabled);
  bool save_camera_feed();  // the viewpoint of the picture shown
  void remove_camera_feed(std::size_t index);
  void cycle_camera_feeds();
  void set_camera_cycle(bool cycle);

  zq::platform::forms::Form& form() { return form_; }

  // --- panel-pictures.cpp ---
  PictureSize render_size() const;
  bool wants_scene() const;
  // Dropped unless it is wanted and differs from the last. Only the first view is drawn; black when it isn't available.
  void submit(Scene scene, CameraPair cameras, bool major_strike, std::array<bool, 2> available);
  const std::shared_ptr<const CinematicPixels>& last_frame() const { return frame_; }  // null while none is shown
  bool last_frame_major_strike() const { return frame_ && frame_->major_strike; }
  CinematicStatistics statistics() const;

  // --- snapshot.cpp. Both make the folder, which is absolute and new, and throw std::runtime_error ---
  void save_snapshot(const std::filesystem::path& folder);
  // One small picture by a panel that is never shown, with its snapshot.
  static CinematicPixels offscreen_frame(PanelHost host, Scene scene, const CameraPair& cameras,
                                         const std::filesystem::path& folder, CinematicStatistics& statistics);

 private:
  struct Input {
    std::optional<CloseupCameraMode> mode;  // or else an adjustment
    float yaw = 0, pitch = 0, zoom_steps = 0;
  };
  struct View {
    std::uint64_t tick;
    std::array<Mat4, 2> matrices;
    bool operator==(const View&) const = default;
  };
  // Of the pictures that were put on the screen.
  struct Cadence {
    std::uint64_t presented = 0;
    std::optional<PanelClock::time_point> last;
    double interval_ms = 0, longest_ms = 0, smoothed_ms = 0;
  };

  void require_owner() const;
  void follow_host();
  void withdraw();
  void show_texts();

  void on_command(int id);
  bool on_pointer(const zq::platform::forms::PointerEvent& event);
  void apply_inputs();
  void cycle_when_due();
  void feeds_changed();
  void show_feeds();
  void keep_feeds();

  void update_size();
  void invalidate();
  void stop_pictures();
  bool take_picture();
  void count_presented();
  void write_snapshot(const std::filesystem::path& folder);

  const PanelHost host_;
  const std::thread::id owner_ = std::this_thread::get_id();
  zq::platform::forms::Form form_;
  bool wanted_ = false, session_active_ = true, showing_ = false, docked_ = false, paused_ = false;
  std::optional<bool> requested_visible_, requested_docked_;
  std::optional<zq::platform::forms::Rect> place_;  // as it was last put; nothing: it is still to be placed

  bool pressed_ = false, released_ = false;
  std::optional<std::pair<int, int>> drag_point_;
  std::vector<Input> inputs_;
  CloseupCameraControls controls_;

  CameraFeedList feeds_;
  bool feeds_unsaved_ = false, view_available_ = true;
  PanelClock::time_point next_cycle_{};

  SettlingSize size_;
  ScenePacing pacing_;
  std::optional<View> last_view_;
  std::shared_ptr<const CinematicPixels> frame_;
  Cadence cadence_;
  CameraWorker worker_;
};

}  // namespace kry::render
