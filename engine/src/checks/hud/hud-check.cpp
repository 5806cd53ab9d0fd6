/*
 * Gives the side column checks their common tools: driving a skirmish, clicking on units and
 * gadgets, reading the column's page and taking pictures. Nearly all state lives in the Runtime,
 * and the helpers look it up again on each call, so they follow a match that was replaced by a
 * load. Positions depend on the present camera and layout, so a place has to be asked for after
 * the camera or the window has changed. What goes wrong is thrown as a std::runtime_error that
 * begins with the check's name.
 */
#include "checks/hud/hud-check.h"

#include <cstdio>
#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/painting/sprite-files.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/render.h"
#include "app/drawing/scene/match-scene.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/match-clock.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/saves/load-match.h"
#include "app/screens/saves/save-match.h"
#include "checks/headless/headless-match.h"
#include "checks/match-units.h"
#include "checks/synthetic-clicks.h"
#include "ui/display-layout/layout-mapping.h"

namespace zq::app {
namespace {

// Sets SDL's global modifier state for the length of a scope. Without shift it clears the
// modifiers, so a key that is really held down doesn't change the click, and the earlier state
// comes back even when the click throws.
struct HeldShift {
  SDL_Keymod before = SDL_GetModState();
  explicit HeldShift(bool held) { SDL_SetModState(held ? SDL_KMOD_LSHIFT : SDL_KMOD_NONE); }
  ~HeldShift() { SDL_SetModState(before); }
};

}  // namespace

MapPoint hud_gadget_centre(Runtime& runtime, std::size_t gadget) {
  const auto& place = hud_gadgets(runtime).at(gadget).common;
  // The gadget's place is in the panel's own coordinates, while clicks need canvas ones. The
  // halves are whole numbers: xpos 10 with width 21 gives 20.
  const auto at =
      ui::display_layout::source_to_canvas(runtime.layout, place.xpos + place.width / 2, place.ypos + place.height / 2);
  return {at.x, at.y};
}

std::string size_text(MapSize size) { return std::to_string(size.width) + "x" + std::to_string(size.height); }

HudCheck::HudCheck(Runtime& program, std::string name) : runtime(program), name_(std::move(name)) {
  require(runtime.sdl.renderer && runtime.sdl.window, "needs the SDL renderer");
}

void HudCheck::fail(const std::string& subject, std::string_view detail) const {
  throw std::runtime_error(name_ + ": " + subject + (detail.empty() ? "" : " " + std::string{detail}));
}

void HudCheck::require(bool holds, const std::string& subject, std::string_view detail) const {
  if (!holds) fail(subject, detail);
}

void HudCheck::say(const std::string& text) const { std::printf("%s: %s\n", name_.c_str(), text.c_str()); }

// --- The match ---

void HudCheck::start_skirmish() const {
  start_benchmark_skirmish(runtime);
  apply_output_mode(runtime);
}

u16 HudCheck::type(std::string_view name) const { return type_named(runtime, name); }

std::string HudCheck::type_name(u16 number) const {
  return match_content(runtime).type_names.at(unit(number).type_index);
}

std::vector<u16> HudCheck::own_units(u16 type) const {
  std::vector<u16> found;
  // Type 0 marks an entry without a unit, so it is passed over even when units of any type are
  // wanted.
  for (const Unit& own : player_units(world(), world().players[world().local_player])) {
    if (own.type_index != 0 && (type == 0 || own.type_index == type)) found.push_back(own.index);
  }
  return found;
}

// Takes the first of the player's units without looking at its type, so it holds only while the
// commander comes first, as in a skirmish that has just begun.
u16 HudCheck::commander() const {
  const std::vector<u16> units = own_units();
  require(!units.empty(), "found no local commander");
  return units.front();
}

// The stores are filled before the step, so whatever one tick spends is there again for the next.
void HudCheck::tick() const {
  Player& player = world().players[world().local_player];
  player.energy = player.energy_storage;
  player.metal = player.metal_storage;
  step_match_simulation(runtime);
}

// `done` is asked before each tick and once more at the end, so it must give the same answer when
// asked twice in a row. With `most` 3 and a condition that never holds, it is asked four times
// around three ticks; with 0 nothing is stepped.
bool HudCheck::ticks_until(i32 most, const std::function<bool()>& done) const {
  for (i32 i = 0; i < most && !done(); ++i) tick();
  return done();
}

void HudCheck::save_and_load(const std::string& file) const {
  std::filesystem::create_directories(report_folder);
  if (!save_command_line_game(runtime, report_folder / file)) fail("could not save:", runtime.state.status_text);
  // A load that reports success but leaves no match fails too, since the accessors dereference
  // runtime.match.
  if (!load_saved_game(runtime, report_folder / file) || !runtime.match)
    fail("could not load the save:", runtime.state.status_text);
}

// --- The mouse ---

MapPoint HudCheck::place_of_unit(u16 number) const {
  const Unit& shown = unit(number);
  const auto at =
      project_match_point(runtime, live_viewport(runtime, view_camera(runtime)), {shown.x, shown.y, shown.z});
  return {at.x, at.y};
}

void HudCheck::click(MapPoint at, u8 button, bool shift) const {
  const HeldShift held{shift};
  click_check_point(runtime, at, button);
}

// In 3D the middle of a unit may be a gap, such as a factory's yard.
static MapPoint pixel_of_mesh(const HudCheck& check, u16 number) {
  Runtime& runtime = check.runtime;
  const MapPoint origin = check.place_of_unit(number);
  // The projected origin is good enough when picking there finds this very unit; otherwise a
  // visible pixel of its mesh is looked for, and having none fails the check.
  if (metal_pick_unit(runtime, static_cast<f32>(origin.x), static_cast<f32>(origin.y)) == number) return origin;
  const auto visible = metal_pointer_check_point(runtime, number);
  if (!visible)
    check.fail(runtime.options.check_factory_orders ? "the lab" : "the unit",
               "has no visible mesh pixel for the click fixture");
  const auto [x, y] = *visible;
  if (runtime.options.trace_input)
    std::fprintf(stderr, "input pointer fixture unit=%u origin=%d,%d visible=%g,%g picked=%u\n", unsigned{number},
                 origin.x, origin.y, f64{x}, f64{y}, unsigned{metal_pick_unit(runtime, x, y)});
  return {static_cast<i32>(x), static_cast<i32>(y)};
}

MapPoint HudCheck::place_to_click(u16 number) const {
  // The frame is drawn before the place is worked out, so that the picking goes by the present
  // camera.
  render_match_surface(runtime);
  return frame_painter(runtime) == FramePainter::metal_view ? pixel_of_mesh(*this, number) : place_of_unit(number);
}

MapPoint HudCheck::bring_into_view(u16 number) const {
  // The camera has to move first, because the place on the canvas depends on it.
  center_camera_on_unit(runtime, number);
  return place_to_click(number);
}

bool HudCheck::click_unit(u16 number, bool shift) const {
  click(bring_into_view(number), SDL_BUTTON_LEFT, shift);
  // A shift-click adds to a selection, so the primary unit may be another one; only a plain click
  // must make this unit the primary one.
  return (unit(number).state_flags & unit_state::selected) && (shift || pointer_state(runtime).primary_unit == number);
}

void HudCheck::select_alone(u16 number) const {
  // The selection is written straight into the unit's flags, and adopt_selected_units() then
  // brings the view into line with them. Clearing first leaves this unit as the only one.
  clear_local_selection(runtime);
  if (number != 0) unit(number).state_flags |= unit_state::selected;
  adopt_selected_units(runtime);
}

// --- The column ---

bool HudCheck::shows(std::string_view name) const { return page().file == gui_panel_path(name); }

std::optional<std::size_t> HudCheck::gadget(std::string_view name) const {
  require(!page().file.empty(), "has no order panel");
  const auto& gadgets = hud_gadgets(runtime);
  // The search leaves out index 0 but doesn't shift the result: it indexes hud_gadgets() directly
  // and can be passed to hud_gadget_centre(). Hidden gadgets are found as well, unlike in
  // shown_gadget_ending().
  for (std::size_t i = 1; i < gadgets.size(); ++i) {
    if (gadgets[i].common.name == name) return i;
  }
  return {};
}

std::optional<std::size_t> HudCheck::shown_gadget_ending(std::string_view ending) const {
  const auto& gadgets = hud_gadgets(runtime);
  for (std::size_t i = 1; i < gadgets.size(); ++i) {
    const auto& common = gadgets[i].common;
    if (common.active && common.width > 0 && common.name.ends_with(ending)) return i;
  }
  return {};
}

bool HudCheck::has_art(std::string_view sequence) const { return gaf_sequence(page().resources.sprites, sequence); }

std::string HudCheck::caption(std::size_t gadget) const {
  // The captions are refreshed first, so that the text belongs to the present state of the page;
  // they share their index with the gadgets.
  refresh_build_page(runtime, false);
  return page().captions.at(gadget);
}

// --- The window ---

bool HudCheck::resize(MapSize size) const {
  if (!SDL_SetWindowSize(runtime.sdl.window, size.width, size.height) || !SDL_SyncWindow(runtime.sdl.window))
    throw std::runtime_error(std::string{"SDL_SetWindowSize: "} + SDL_GetError());
  // The layout is worked out anew from the window's real size. A desktop that grants another size
  // therefore makes this return false, while an error from SDL throws.
  apply_output_mode(runtime);
  return runtime.layout.canvas_width == size.width && runtime.layout.canvas_height == size.height;
}

present::world_renderer::Surface HudCheck::frame() const {
  render_match_surface(runtime);
  present::world_renderer::Surface picture;
  compose_match_frame(runtime, picture);
  return picture;
}

void HudCheck::snapshot(const std::string& file) const {
  std::filesystem::create_directories(report_folder);
  write_ppm(report_folder / file, frame());
}

}  // namespace zq::app
