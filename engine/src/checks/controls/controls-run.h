// What the checks of fingers and gamepads share: a skirmish with a few units, a clock of its own, and a list of cases.
#pragma once

#include <SDL3/SDL.h>

#include <functional>
#include <string>
#include <tuple>
#include <vector>

#include "app/controls/touch/touch-state.h"
#include "app/core/runtime/runtime.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/armed-commands.h"
#include "present/world/viewport.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::app::controls_check {

using touch_hud::Control;
using touch_hud::Latch;
using touch_hud::Rect;
using touch_hud::Sheet;
using QueuedOrder = sim::match_runtime::QueuedCommandView;
using Queue = std::vector<QueuedOrder>;
enum OrderKind : u8 { mobile_build = 25, ground_move = 26, ground_patrol = 29, repair_patrol = 34 };

// Whom a failure is blamed on.
namespace lane {
inline constexpr std::string_view dispatch = "dispatch", touch_ui = "touch-ui", phone = "phone";
inline constexpr std::string_view fullbleed = "fullbleed", platform = "platform";
inline constexpr std::string_view pad_model = "pad-model", hud = "hud", settings = "settings";
}  // namespace lane

// Both end the case with an std::runtime_error.
[[noreturn]] void fail(const std::string& text, std::string_view blamed);
void expect(bool holds, const std::string& text, std::string_view blamed = lane::dispatch);

std::string rect_text(const Rect& rect);
std::string queue_text(const Queue& queue);
bool same_orders(const Queue& a, const Queue& b);
bool same_place(const FixedVec3& a, const FixedVec3& b);  // whatever their heights
FramePoint centre_of(const Rect& rect);
bool near(FramePoint a, FramePoint b, f32 slack);  // on both axes

// Points are on the canvas; offsets and reaches are in points of the window.
class ControlsRun {
 public:
  // `subject`: "touch" or "pad". `own_lane` blames the check itself.
  ControlsRun(Runtime& program, std::string subject, std::string_view own_lane);
  virtual ~ControlsRun() = default;
  void start_skirmish();
  void require(bool holds, const std::string& text) const { expect(holds, text, own_lane_); }

  virtual void reset() = 0;  // before and after every case
  void run_case(const std::string& name, const std::function<void()>& body);
  void report(const std::string& run) const;  // throws when a case has failed

  // --- Time and events ---
  void step(u64 ms = 16, i32 times = 1);
  void dispatch(SDL_Event event, SDL_Keymod modifiers = SDL_KMOD_NONE);
  SDL_Event key_event(SDL_Keycode key, bool down, SDL_Keymod modifiers = SDL_KMOD_NONE) const;
  void type_key(SDL_Keycode key, SDL_Keymod modifiers = SDL_KMOD_NONE);
  void send_mouse(u32 type, FramePoint at, SDL_Keymod modifiers = SDL_KMOD_NONE, SDL_MouseID mouse = 0);
  void mouse_click(FramePoint at, SDL_Keymod modifiers = SDL_KMOD_NONE, SDL_MouseID mouse = 0);
  bool modifiers_are_the_keyboards() const;  // for every use

  // --- The match ---
  sim::match_runtime::Match& match() const { return *runtime.match; }
  touch_hud::HudState& hud() const { return touch_state(runtime).hud; }
  OrderCommand armed() const { return armed_command(runtime); }
  bool armed_building(u16 type) const;
  bool nothing_armed() const;
  bool& paused() const;
  u16 type_of(std::string_view name) const;
  bool selected(u16 unit) const;
  bool selected(std::initializer_list<u16> these, std::initializer_list<u16> not_these) const;
  bool any_selected() const;
  void select_alone(u16 unit) const;  // 0: nothing
  Queue queue_of(u16 unit) const;
  Queue patrols_of(u16 unit) const;
  Queue builds_of(u16 unit, u16 type) const;
  i32 queued_troopers() const;  // in the lab
  void empty_lab() const;       // whose page is open

  // --- The screen ---
  void look_at_units(std::initializer_list<u16> units) const;
  void look_at(MapPoint place) const;
  void centre_on_map();
  void begin_with(u16 unit);  // selects it alone, looks at it, and lets a frame pass
  u16 begin_paused_with_trooper();
  MapPoint camera() const { return match_camera(runtime).position; }
  void set_zoom(f32 zoom) const;
  FramePoint unit_point(u16 unit) const;
  FramePoint overlay_centre() const;
  u16 unit_at(FramePoint point) const;
  bool clear_ground(FramePoint point, bool roomy) const;
  FramePoint open_ground(FramePoint around) const;
  FramePoint ground_beside(u16 unit, f32 dx, f32 dy) const;
  FixedVec3 ground_under(FramePoint point, const std::string& otherwise) const;
  std::pair<FramePoint, FramePoint> box_around(std::initializer_list<u16> units) const;
  std::optional<std::size_t> gadget_named(std::string_view name) const;
  FramePoint gadget_point(std::size_t gadget) const;
  // Of the armed building.
  std::optional<PendingBuildSite> site_at(FramePoint point) const;
  FramePoint legal_site_point(std::optional<FramePoint> away_from = {}) const;
  FramePoint refused_site_point() const;
  bool edge_scrolls() const;                              // where the pointer is now, within a second
  std::tuple<std::string, i32, bool> menu_state() const;  // its panel, what has the focus, and whether it is open
  present::world_renderer::Surface picture() const;
  void snapshot(const std::string& file);  // a failure is only noted

  Runtime& runtime;
  bool running = true;
  u64 now_ns = 0;
  f32 density = 1, start_zoom = 1;
  u16 commander = 0, lab = 0;
  std::array<u16, 3> troopers{};  // two in the commander's row, and one aside
  std::vector<std::string> notes;

 protected:
  void reset_match();
  FramePoint to_window(FramePoint point) const;
  f32 control_reach = 0;  // within which a control takes what was meant for the ground

 private:
  void place_units();
  u16 spawn(std::string_view name, i32 x, i32 z) const;
  bool clear_of_controls(FramePoint point) const;

  std::string subject_;
  std::string_view own_lane_;
  u32 cases_ = 0;
  std::vector<std::string> failed_;
};

}  // namespace zq::app::controls_check
