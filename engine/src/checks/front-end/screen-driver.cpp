/*
 * Gives a check its hands and eyes on a running screen: it finds gadgets by name, sends pointer
 * and key events to them, and takes and compares pictures. Events go through the program's own
 * input dispatch, and clicks and presses are followed by one idle tick so that their effect can
 * show. Gadgets are looked up in the live layout at each call. A failed lookup or requirement
 * throws with the check's topic, while expect only notes the fault and goes on.
 */
#include "checks/front-end/screen-driver.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>

#include "app/controls/input/dispatch.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/program/frame.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "checks/aspects/native-aspects.h"
#include "checks/synthetic-clicks.h"

namespace zq::app {

using ui::display_layout::Rect;
using ui::gui_layout::ButtonFields;
using ui::gui_layout::Gadget;

// Keeps the folder and puts the step's name after the stem: "out/run.ppm" with "menu" gives
// "out/run-menu.ppm".
std::filesystem::path step_snapshot(const std::filesystem::path& base, std::string_view name) {
  std::filesystem::path file = base.stem();
  file += joined('-', name, ".ppm");
  return base.parent_path() / file;
}

// True only for pictures that hold something and whose bytes fit their size, so two empty ones do
// not count as alike. At 320 by 200 each must have 192000 bytes.
bool same_shape(const Surface& a, const Surface& b) {
  const std::size_t bytes = std::size_t{a.width} * a.height * 3;
  return bytes && a.width == b.width && a.height == b.height && a.pixels.size() == bytes && b.pixels.size() == bytes;
}

u64 differing_pixels(const Surface& a, const Surface& b, const Rect& area) {
  // Pictures of different shape cannot be compared, so the whole area counts as different and a
  // test for zero fails, unless the area itself is empty.
  if (!same_shape(a, b)) return static_cast<u64>(std::max(area.width, 0)) * static_cast<u64>(std::max(area.height, 0));
  // The area is cut to the picture. One that starts at x -5 and is 20 wide is compared in columns
  // 0 to 14.
  const i32 right = std::min(area.x + area.width, static_cast<i32>(a.width));
  const i32 bottom = std::min(area.y + area.height, static_cast<i32>(a.height));
  u64 count = 0;
  for (i32 y = std::max(area.y, 0); y < bottom; ++y) {
    for (i32 x = std::max(area.x, 0); x < right; ++x) {
      count += colour_at(a, x, y) != colour_at(b, x, y);
    }
  }
  return count;
}

// Takes the larger width and height of the two, so that pictures of unequal size give a large
// count and not a small one.
u64 differing_pixels(const Surface& a, const Surface& b) {
  return differing_pixels(
      a, b, {0, 0, static_cast<i32>(std::max(a.width, b.width)), static_cast<i32>(std::max(a.height, b.height))});
}

// --- Verdicts ---

void ScreenDriver::fail(const std::string& text) const { throw std::runtime_error(topic_ + ": " + text); }

void ScreenDriver::require(bool fulfilled, const std::string& text) const {
  if (!fulfilled) fail(text);
}

void ScreenDriver::require_screen(Screen screen, const std::string& text) const {
  require(runtime.state.screen == screen, text);
}

// Unlike require, this does not throw: it prints the fault and keeps it in `faults`, so whoever
// runs the check has to look there at the end.
void ScreenDriver::expect(bool fulfilled, const std::string& text) {
  if (fulfilled) return;
  std::fprintf(stderr, "%s: %s\n", topic_.c_str(), text.c_str());
  faults.push_back(text);
}

void ScreenDriver::tell(const std::string& text) const {
  std::printf("%s: %s\n", topic_.c_str(), text.c_str());
  std::fflush(stdout);  // whoever ends a long check wants to know how far it came
}

// --- Gadgets ---

Gadget& ScreenDriver::gadget(const std::string& name) const {
  Gadget* found = widget(runtime, name);
  if (!found) fail(joined("screen ", static_cast<i32>(runtime.state.screen), " has no ", name));
  return *found;
}

ButtonFields& ScreenDriver::button(const std::string& name) const {
  auto* fields = std::get_if<ButtonFields>(&gadget(name).fields);
  if (!fields) fail(name + " is not a button");
  return *fields;
}

// The distance from the start of the live layout, which holds only as long as gadget returns an
// element of that same layout.
i32 ScreenDriver::index_of(const std::string& name) const {
  return static_cast<i32>(&gadget(name) - frontend_view(runtime).resources.layout.data());
}

// Gadgets are placed relative to their panel, so the panel's origin is added to get the place in
// the frame.
Rect ScreenDriver::area(const std::string& name) const {
  const auto& common = gadget(name).common;
  const auto origin = panel_origin(runtime);
  return {origin.x + common.xpos, origin.y + common.ypos, common.width, common.height};
}

MapPoint ScreenDriver::centre(const std::string& name) const {
  const Rect place = area(name);
  return {place.x + place.width / 2, place.y + place.height / 2};
}

std::string ScreenDriver::caption(const std::string& name) const {
  const auto& stages = frontend_view(runtime).stages_of;
  const auto stage = stages.find(name);
  // A button with no entry among the stages is read at stage 0.
  return std::string{
      ui::frontend_renderer::staged_caption(button(name).text, stage == stages.end() ? 0 : stage->second)};
}

std::string ScreenDriver::text(const std::string& name) const {
  const auto& fields = gadget(name).fields;
  if (const auto* pressable = std::get_if<ButtonFields>(&fields)) return pressable->text;
  if (const auto* label = std::get_if<ui::gui_layout::LabelFields>(&fields)) return label->text;
  fail(name + " has no text");
}

// Empty means that no frame is recorded for the gadget, which is not the same as frame 0.
std::optional<i32> ScreenDriver::shown_frame(const std::string& name) const {
  const auto& frames = frontend_view(runtime).frames_of;
  const auto found = frames.find(name);
  return found == frames.end() ? std::nullopt : std::optional<i32>{found->second};
}

// --- Hands ---

void ScreenDriver::park() {
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, {0, 0});
  require(!frontend_view(runtime).hovered_gadget, "the parking point is over a gadget");
}

void ScreenDriver::hover(const std::string& name) {
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, centre(name));
  // Fails when another gadget covers the centre, so a later click cannot go to the wrong one
  // unnoticed.
  require(frontend_view(runtime).hovered_gadget == static_cast<std::size_t>(index_of(name)),
          "the pointer is not over " + name);
}

void ScreenDriver::click_at(MapPoint at, u8 mouse_button, u8 clicks) {
  // The pointer moves first, so the gadget is already under it when the button goes down.
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, at);
  for (u8 count = 1; count <= clicks; ++count) {
    // Each press carries its number in the series: a double click sends down and up with 1, then
    // down and up with 2.
    send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, at, mouse_button, count);
    send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_UP, at, mouse_button, count);
  }
  idle_tick(runtime);
}

void ScreenDriver::click(const std::string& name, u8 mouse_button) { click_at(centre(name), mouse_button); }

void ScreenDriver::send_key(const KeyStroke& stroke, bool down) {
  SDL_Event event = check_key_event(runtime, stroke.key, down, stroke.modifiers);
  // Only a key going down can be a repeat, so the flag is dropped when the same stroke is sent as
  // a release.
  event.key.repeat = down && stroke.repeat;
  dispatch_event(runtime, event, running);
}

void ScreenDriver::key_down(const KeyStroke& stroke) { send_key(stroke, true); }

void ScreenDriver::key_up(const KeyStroke& stroke) { send_key(stroke, false); }

// A whole stroke with a tick after it. key_down alone gives no tick, so a check can look at what
// the event did by itself.
void ScreenDriver::press(const KeyStroke& stroke) {
  key_down(stroke);
  key_up(stroke);
  idle_tick(runtime);
}

void ScreenDriver::settle_window() {
  // Waits for pending changes to the window first, so that the events they cause are in the queue
  // for the loop to hand on.
  SDL_SyncWindow(runtime.sdl.window);
  for (SDL_Event event{}; SDL_PollEvent(&event);) dispatch_event(runtime, event, running);
}

// --- Eyes ---

Surface ScreenDriver::frame() const { return frame_without_cursor(runtime); }

Surface ScreenDriver::parked_frame() {
  park();
  return frame();
}

// Both pictures are compared in the place the gadget has now, so it must not have moved since the
// first was taken.
u64 ScreenDriver::changed(const std::string& name, const Surface& before, const Surface& after) const {
  return differing_pixels(before, after, area(name));
}

void ScreenDriver::checkpoint(std::string_view name) const {
  const bool pictured = !runtime.options.snapshot.empty(), main_menu = runtime.state.screen == Screen::main_menu;
  if (pictured) write_ppm(step_snapshot(runtime.options.snapshot, name), frame());
  // Without a snapshot path no picture is written, but the aspects are still captured on screens
  // other than the main menu.
  if (pictured || !main_menu) capture_aspects(main_menu ? 2 : 1);
}

void ScreenDriver::presented_checkpoint(std::string_view name) const {
  // Without a snapshot path this does nothing at all, unlike checkpoint.
  if (runtime.options.snapshot.empty()) return;
  write_ppm(step_snapshot(runtime.options.snapshot, name), presented_frame(runtime));
  capture_aspects(3);
}

void ScreenDriver::capture_aspects(i32 kind) const {
  capture_native_ui_aspects(runtime, joined("runtime ", topic_, "-checkpoint-", kind));
}

}  // namespace zq::app
