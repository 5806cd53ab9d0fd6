// Dialog driver: what the checks of a match's dialogs share: its clock by hand, its keys, its pictures.
#pragma once

#include <SDL3/SDL.h>

#include <filesystem>
#include <string>
#include <vector>

#include "app/core/runtime/runtime.h"
#include "app/match/menus/pause-menu.h"
#include "checks/frames/presented-frames.h"
#include "checks/front-end/screen-driver.h"
#include "checks/match-dialogs/panel-clicks.h"
#include "checks/reports.h"
#include "sim/match-runtime/match.h"

namespace zq::app {

// What no dialog may change.
struct HeldMatch {
  const void* match = nullptr;
  u32 tick = 0;
  u16 clock_flags = 0;
  std::vector<u16> selection;
  i32 camera_x = 0, camera_y = 0;
  f32 zoom = 0;
  bool in_campaign = false;

  bool operator==(const HeldMatch&) const = default;
};

class DialogDriver : public ScreenDriver {
 public:
  DialogDriver(Runtime& program, std::string topic);  // makes the folder of reports

  static std::string label(MapSize size) { return joined(size.width, "x", size.height); }

  // --- The match ---
  void leave_and_resize(MapSize window);  // ends on the main menu
  // Anew, from wherever the program is.
  void start_skirmish(const std::string& otherwise = "needs a running skirmish");
  void start_skirmish(MapSize window, const std::string& unsized = "could not size the match canvas to ");
  void win_and_reach_end_panel();  // by sweeping the opponents away
  bool reach_end_panel();
  World& world() const { return runtime.match->world; }
  WorldView& view() const { return *runtime.view; }
  HeldMatch held() const;
  u32 run_clock_second();  // as forty frames would; answers how many ticks ran

  // --- Hands ---
  void tap(u32 key);                                          // down and up
  void hold(u32 key);                                         // one repetition of a key that stays down
  void activate(std::string_view gadget);                     // of the highest dialog
  void activate(std::initializer_list<const char*> gadgets);  // each on the panel that the one before leads to
  bool close_window() { return goes_on_after(runtime, SDL_EVENT_WINDOW_CLOSE_REQUESTED); }

  // --- Eyes ---
  bool shows_pause_menu() const;
  bool asks(std::string_view question) const;
  Surface picture();  // with the readout at rest and the pointer out of the way
  Surface keep_picture(const std::string& name, i32 checkpoint = 0);  // which is also kept at other aspects
  Surface picture_without_pack();  // in a match: below a menu its column and bars are the game's own
  Area panel_area();
  Area gadget_area(std::string_view gadget);
  Area side_column() const { return {0, 0, runtime.layout.side_width, runtime.layout.canvas_height}; }
  // Pixels that have changed in the middle of the battlefield, where the paused title stands.
  u64 paused_title(const Surface& before, const Surface& now) const;
  Area settings_button() const;  // on the match's menu, while nothing lies over that
  // Where the highest dialog belongs, in the middle of the canvas from there on.
  MapPoint centred_place(i32 left_edge) const;
  // Counts the pixels that aren't what the shade table makes of those before.
  u64 not_darkened(const Surface& before, const Surface& after, const Area& area,
                   std::initializer_list<Area> left_out = {}) const;
  void require_hovered(MapPoint at, std::string_view gadget, const std::string& failure);  // empty: none

 private:
  Rect32 shown_rect(std::string_view gadget) const;

  u32 clock_ms_ = 1000;
};

inline constexpr u64 least_of_a_title = 40;  // pixels
inline constexpr std::string_view surrender_to_system = "Surrender this battle and exit to the system?";

u64 changed_within(const Surface& before, const Surface& after, const Area& area);
bool covers(const Surface& before, const Surface& after, const Area& area);  // more than half of it has changed
u64 changed_outside(const Surface& before, const Surface& after, std::initializer_list<Area> areas);
u64 brightness(const Surface& picture, const Area& area, const Area& left_out = {});  // the sum of all channels
// By a quarter at least.
bool darkened(const Surface& before, const Surface& after, const Area& area, const Area& left_out = {});

// While it lives, saved games and preferences go to an empty folder among the reports. The player's stay as they are.
class ScratchUserFolder {
 public:
  ScratchUserFolder(Runtime& runtime, const std::string& name);
  ~ScratchUserFolder();
  ScratchUserFolder(const ScratchUserFolder&) = delete;
  ScratchUserFolder& operator=(const ScratchUserFolder&) = delete;

 private:
  Runtime& runtime_;
  std::filesystem::path folder_, preferences_;  // the player's
};

}  // namespace zq::app
