// What the checks of the side column share: their skirmish, a hand on the mouse, and the way they fail.
#pragma once

#include <SDL3/SDL.h>

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/view/camera/match-camera.h"
#include "checks/reports.h"
#include "sim/match-runtime/match.h"

namespace zq::app {

MapPoint hud_gadget_centre(Runtime&, std::size_t gadget);  // on the canvas
std::string size_text(MapSize size);                       // "640x480"

class HudCheck {
 public:
  // `name` begins every failure. Fails without a window.
  HudCheck(Runtime& program, std::string name);
  struct WindowOptional {};
  HudCheck(Runtime& program, std::string name, WindowOptional) : runtime(program), name_(std::move(name)) {}

  [[noreturn]] void fail(const std::string& subject, std::string_view detail = {}) const;
  void require(bool holds, const std::string& subject, std::string_view detail = {}) const;
  void say(const std::string& text) const;  // a line of the standard output

  // --- The match ---
  void start_skirmish() const;
  sim::match_runtime::Match& match() const { return *runtime.match; }
  World& world() const { return runtime.match->world; }
  WorldView& view() const { return *runtime.view; }
  Unit& unit(u16 number) const { return world().units[number]; }
  u16 type(std::string_view name) const;  // 0: the game has none
  std::string type_name(u16 unit) const;
  std::vector<u16> own_units(u16 type = 0) const;  // 0: of any type
  u16 commander() const;

  void tick() const;                                                    // with full stores of energy and metal
  bool ticks_until(i32 most, const std::function<bool()>& done) const;  // false when they ran out
  void save_and_load(const std::string& file) const;

  // --- The mouse ---
  MapPoint place_of_unit(u16 unit) const;    // on the canvas
  MapPoint place_to_click(u16 unit) const;   // there a click hits it
  MapPoint bring_into_view(u16 unit) const;  // the same, with the camera on it
  void click(MapPoint at, u8 button = SDL_BUTTON_LEFT, bool shift = false) const;
  bool click_unit(u16 unit, bool shift = false) const;  // brings it into view; true when the column then shows it
  void select_alone(u16 unit) const;                    // without the mouse; 0: nothing

  // --- The column ---
  HudPage& page() const { return hud_page(runtime); }
  bool shows(std::string_view page) const;
  std::optional<std::size_t> gadget(std::string_view name) const;
  std::optional<std::size_t> shown_gadget_ending(std::string_view ending) const;
  bool has_art(std::string_view sequence) const;
  std::string caption(std::size_t gadget) const;

  // --- The window ---
  bool resize(MapSize size) const;  // true when the match has that size afterwards
  present::world_renderer::Surface frame() const;
  void snapshot(const std::string& file) const;

  Runtime& runtime;

 private:
  std::string name_;
};

}  // namespace zq::app
