// Screen driver: the hands and eyes with which a check operates the front end, and the verdicts that it reaches.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "checks/frames/presented-frames.h"
#include "checks/reports.h"
#include "checks/synthetic-clicks.h"
#include "formats/gui-layout.h"
#include "present/world/viewport.h"
#include "ui/display-layout/match-layout.h"
#include "ui/screens/screen.h"

namespace zq::app {

class Runtime;

using present::world_renderer::Surface;

// Beside `base`: "reports/menus.ppm" and "hover" give "reports/menus-hover.ppm".
std::filesystem::path step_snapshot(const std::filesystem::path& base, std::string_view name);

bool same_shape(const Surface& a, const Surface& b);
// In the part of `area` that the pictures have. Between pictures of different sizes all of it differs.
u64 differing_pixels(const Surface& a, const Surface& b, const ui::display_layout::Rect& area);
u64 differing_pixels(const Surface& a, const Surface& b);

struct KeyStroke {
  u32 key = 0;
  u16 modifiers = 0;
  bool repeat = false;
};

class ScreenDriver {
 public:
  ScreenDriver(Runtime& program, std::string topic) : runtime(program), topic_(std::move(topic)) {}

  // --- Verdicts; each line begins with the topic ---
  [[noreturn]] void fail(const std::string& text) const;
  void require(bool fulfilled, const std::string& text) const;
  void require_screen(Screen screen, const std::string& text) const;
  void expect(bool fulfilled, const std::string& text);  // is noted among the faults, and the check goes on
  void tell(const std::string& text) const;

  // --- Gadgets of the open screen; all fail when there is no such gadget ---
  ui::gui_layout::Gadget& gadget(const std::string& name) const;
  ui::gui_layout::ButtonFields& button(const std::string& name) const;
  i32 index_of(const std::string& name) const;
  ui::display_layout::Rect area(const std::string& name) const;  // on the frame
  MapPoint centre(const std::string& name) const;
  std::string caption(const std::string& name) const;  // of the stage that the button is in
  std::string text(const std::string& name) const;
  std::optional<i32> shown_frame(const std::string& name) const;

  // --- Hands ---
  void park();  // the pointer, where no gadget is
  void hover(const std::string& name);
  void click_at(MapPoint at, u8 mouse_button = 1, u8 clicks = 1);  // two clicks are a double click
  void click(const std::string& name, u8 mouse_button = 1);
  void key_down(const KeyStroke& stroke);
  void key_up(const KeyStroke& stroke);
  void press(const KeyStroke& stroke);  // down, up, and a frame goes by
  void settle_window();                 // until it has done what it was asked, and the program has heard of it

  // --- Eyes ---
  Surface frame() const;  // without the pointer
  Surface parked_frame();
  u64 changed(const std::string& name, const Surface& before, const Surface& after) const;
  // Only when the run is asked for a snapshot: the composed frame, or what the window shows.
  void checkpoint(std::string_view name) const;
  void presented_checkpoint(std::string_view name) const;

  Runtime& runtime;
  bool running = true;  // as the last key has left it
  std::vector<std::string> faults;

 private:
  void send_key(const KeyStroke& stroke, bool down);
  void capture_aspects(i32 kind) const;

  std::string topic_;
};

}  // namespace zq::app
