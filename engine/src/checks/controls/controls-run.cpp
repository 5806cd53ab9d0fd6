/*
 * Runs named cases against a live skirmish and keeps count of those that fail. start_skirmish()
 * has to come first, since it makes the match and the units, and reads the density and zoom that
 * later calls rely on. run_case() then resets, runs the body, takes an exception as the case's
 * failure and resets again, and report() sums up at the end. Input is made as SDL events and
 * handed to dispatch_event(), while time is now_ns, which step() moves on before every frame it
 * runs. The match queries read the runtime's own state, and some helpers write to it directly.
 */
#include "checks/controls/controls-run.h"

#include <algorithm>
#include <iostream>
#include <stdexcept>

#include "app/controls/input/dispatch.h"
#include "app/controls/pad/pad-state.h"
#include "app/controls/touch/made-input.h"
#include "app/drawing/output/render.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/match-clock.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "app/program/frame.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "base/measures.h"
#include "base/scoped-value.h"
#include "checks/headless/headless-match.h"
#include "checks/hud/finished-structure.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/orders/queues.h"
#include "view/world-view.h"

namespace zq::app::controls_check {

// The lane goes in brackets at the end of the text, so it shows in the verdict that run_case()
// prints from what().
void fail(const std::string& text, std::string_view blamed) {
  throw std::runtime_error(text + " [" + std::string{blamed} + "]");
}

void expect(bool holds, const std::string& text, std::string_view blamed) {
  if (!holds) fail(text, blamed);
}

// Positions are fixed point with 16 bits of fraction, and the shift leaves whole map units:
// 0x00A08000 is 160.5 and prints as 160. An empty queue gives "[]".
std::string queue_text(const Queue& queue) {
  std::string text;
  for (const QueuedOrder& order : queue) {
    text += (text.empty() ? "kind " : ", kind ") + std::to_string(order.kind) + " at " +
            std::to_string(order.point.x >> 16) + "," + std::to_string(order.point.z >> 16);
  }
  return "[" + text + "]";
}

bool same_place(const FixedVec3& a, const FixedVec3& b) { return a.x == b.x && a.z == b.z; }

// Queues of different lengths are unequal, and so are the same orders in another sequence. The
// height is compared here because same_place() leaves it out.
bool same_orders(const Queue& a, const Queue& b) {
  return std::ranges::equal(a, b, [](const QueuedOrder& one, const QueuedOrder& other) {
    return one.kind == other.kind && same_place(one.point, other.point) && one.point.y == other.point.y &&
           one.value == other.value;
  });
}

// --- The run ---

ControlsRun::ControlsRun(Runtime& program, std::string subject, std::string_view own_lane)
    : runtime(program), subject_(std::move(subject)), own_lane_(own_lane) {
  if (!runtime.sdl.window || !runtime.sdl.renderer) {
    throw std::runtime_error(subject_ + " controls check: needs the SDL renderer");
  }
  // Starts a second ahead of SDL's own ticks. From here step() adds fixed amounts, so the waits in
  // a case don't depend on how fast the machine runs.
  now_ns = SDL_GetTicksNS() + 1'000'000'000;
}

void ControlsRun::start_skirmish() {
  start_benchmark_skirmish(runtime);
  apply_output_mode(runtime);
  step(16, 2);
  // The floor keeps distances that are multiplied by the density from shrinking to nothing.
  // Density and zoom are read only after two frames have run.
  density = std::max(0.25f, static_cast<f32>(runtime.layout.density));
  start_zoom = match_camera(runtime).target_zoom;
  place_units();
}

// Troopers towards the middle of the map, and a lab behind the commander.
void ControlsRun::place_units() {
  World& world = match().world;
  // Unit 0 is passed over because 0 stands for no unit here. The first unit of the local player is
  // taken as the commander.
  for (u16 i = 1; i < world.unit_count && !commander; ++i) {
    if (world.units[i].type_index && world.units[i].player_id == world.local_player) commander = i;
  }
  if (!commander) throw std::runtime_error(subject_ + " controls check: found no local commander");
  const i32 x = world.units[commander].x >> 16, z = world.units[commander].z >> 16;
  // Eight units per cell gives the middle of the map. With 128 cells that is 1024: a commander at
  // 300 gets side 1 and troopers at 460 and 508, one at 1500 gets side -1 and troopers at 1340 and
  // 1292.
  const i32 side = x < world.width_cells * 8 ? 1 : -1;
  troopers = {spawn("ARMPW", x + 160 * side, z), spawn("ARMPW", x + 208 * side, z),
              spawn("ARMPW", x + 160 * side, z < world.height_cells * 8 ? z + 96 : z - 96)};

  const u16 type = type_of("ARMLAB");
  const sim::unit_spawn::Slot* built = nullptr;
  // Looks for a site on the side away from the middle, from 6 to 39 plots behind the commander.
  // The rows fan out with the distance: at 6 plots they are -6, -4 and so on to 6. The first site
  // that takes the lab ends both loops.
  for (i32 behind = 6; behind < 40 && !built; ++behind) {
    for (i32 row = -behind; row <= behind && !built; row += 2) {
      built = place_finished_structure_at(runtime, type, x / plot_size - side * behind, z / plot_size + row);
    }
  }
  // With no site in that fan, the placing is left to a search that is given the commander instead
  // of a plot.
  if (!built) built = place_finished_structure(runtime, type, commander);
  if (!built) throw std::runtime_error(subject_ + " controls check: found no site for ARMLAB");
  lab = built->index;
  step_match_simulation(runtime);  // which counts the stores
  // Filled only after the step above, because the storage totals it counts are the amounts copied
  // here.
  Player& player = runtime.match->world.players[runtime.match->world.local_player];
  player.energy = player.energy_storage;
  player.metal = player.metal_storage;
}

// Takes whole map units and shifts to fixed point only after clamping, so an x of 40 becomes 96.
// The clamp needs a map at least 192 units wide and high, or its lower bound would exceed the
// upper one.
u16 ControlsRun::spawn(std::string_view name, i32 x, i32 z) const {
  constexpr i32 margin = 96;
  const World& world = match().world;
  const auto* made =
      spawn_finished_unit(runtime, type_of(name), std::clamp(x, margin, world.width_cells * plot_size - margin) << 16,
                          std::clamp(z, margin, world.height_cells * plot_size - margin) << 16);
  require(made != nullptr, "could not place " + std::string{name});
  match().world.units[made->index].state_flags &= ~(3u << unit_state::fire_order_shift);  // it holds its fire
  return made->index;
}

// Undoes what a case may have left open, armed, queued or selected. It relies on the commander and
// troopers from place_units(), so it can't run before start_skirmish().
void ControlsRun::reset_match() {
  TouchState& touch = touch_state(runtime);
  touch.hud.radial_open = touch.hud.build_ring_open = touch.placement_with_pointer = false;
  touch.hud.sheet = Sheet::none;
  touch.hud.latches.clear();
  touch.hud.tip = {};
  if (chat_open(runtime)) close_chat_line(runtime);
  close_unit_info(runtime);
  if (match_menu_shown(runtime)) resume_match_pause(runtime);
  // Cleared apart from the menu, since a case can pause the clock without opening it, as
  // begin_paused_with_trooper() does.
  paused() = false;
  runtime.view->display_flags &= ~display_option::kill_board_pinned;
  runtime.view->interface_mode = 0;
  // The lab is not in this list. Its queue is emptied by empty_lab(), which needs the lab's page
  // to be open.
  for (const u16 unit : {commander, troopers[0], troopers[1], troopers[2]}) stop_orders(match(), unit);
  select_alone(0);
  stop_match_tracking(runtime);
  // The zoom goes back before the camera is moved, because look_at() centres by the size of the
  // map in view.
  set_zoom(start_zoom);
  SDL_SetModState(SDL_KMOD_NONE);
  look_at_units({commander});
  step(16, 3);
}

void ControlsRun::run_case(const std::string& name, const std::function<void()>& body) {
  // On a busy machine a press would last too long to be a click.
  const base::ScopedValue held{frontend_view(runtime).held_clock, std::optional{frontend_tick(runtime)}};
  std::string verdict = "passed";
  try {
    // Inside the try, so that a reset that throws fails this case and its body is not run on a
    // match in an unknown state.
    reset();
    body();
  } catch (const std::exception& error) {
    verdict = std::string{"FAILED: "} + error.what();
    failed_.push_back(name);
  }
  ++cases_;
  std::cout << subject_ << " case " << name << ": " << verdict << std::endl;
  try {
    reset();
  } catch (const std::exception&) {
    // The next case begins with another, and fails for it.
  }
}

// The summary is printed before the throw, so it can be read for a failed run too.
void ControlsRun::report(const std::string& run) const {
  for (const std::string& note : notes) std::cout << subject_ << " note: " << note << '\n';
  std::cout << subject_ << " controls check: " << run << " at " << runtime.layout.canvas_width << 'x'
            << runtime.layout.canvas_height << ", " << cases_ - failed_.size() << " of " << cases_ << " cases passed";
  // Compares addresses, not texts, to find the first entry, so two failed cases of one name are
  // still parted properly. Failures a and b print as ", failed: a; b".
  for (const std::string& name : failed_) std::cout << (&name == &failed_.front() ? ", failed: " : "; ") << name;
  std::cout << std::endl;
  if (failed_.empty()) return;
  throw std::runtime_error("the " + subject_ + " controls check failed " + std::to_string(failed_.size()) + " of " +
                           std::to_string(cases_) + " cases");
}

// --- Time and events ---

void ControlsRun::step(u64 ms, i32 times) {
  // Each round is one frame: the clock moves first, then the waiting SDL events are handled, then
  // the program ticks. Touch and pad get the same time, so holds and repeats in both are measured
  // on this clock.
  for (i32 i = 0; i < times; ++i) {
    now_ns += ms * ns_in_ms;
    touch_state(runtime).clock_ns = pad_state(runtime).clock_override = now_ns;
    for (SDL_Event event; SDL_PollEvent(&event);) dispatch_event(runtime, event, running);
    idle_tick(runtime);
  }
}

// The event goes straight to the program and not through SDL's queue. The modifiers hold for this
// one call only, so a step() that follows sees none.
void ControlsRun::dispatch(SDL_Event event, SDL_Keymod modifiers) {
  SDL_SetModState(modifiers);
  dispatch_event(runtime, event, running);
  SDL_SetModState(SDL_KMOD_NONE);
}

SDL_Event ControlsRun::key_event(SDL_Keycode key, bool down, SDL_Keymod modifiers) const {
  SDL_Event event = made_key_event(key, modifiers, down);
  // Made events get the window's ID here, as real ones from the window would carry it.
  event.key.windowID = SDL_GetWindowID(runtime.sdl.window);
  return event;
}

// Press and release each get a frame of their own, so code that looks at keys once per frame can
// see the key down.
void ControlsRun::type_key(SDL_Keycode key, SDL_Keymod modifiers) {
  for (const bool down : {true, false}) {
    dispatch(key_event(key, down, modifiers), modifiers);
    step();
  }
}

// Cases work in canvas points, but SDL's events carry window coordinates. A failed conversion ends
// the case with SDL's own error text.
FramePoint ControlsRun::to_window(FramePoint point) const {
  require(SDL_RenderCoordinatesToWindow(runtime.sdl.renderer, point.x, point.y, &point.x, &point.y),
          std::string{"cannot place a finger on the window: "} + SDL_GetError());
  return point;
}

void ControlsRun::send_mouse(u32 type, FramePoint at, SDL_Keymod modifiers, SDL_MouseID mouse) {
  SDL_Event event =
      made_mouse_event(type, mouse, to_window(at), type == SDL_EVENT_MOUSE_MOTION ? 0 : SDL_BUTTON_LEFT, 1);
  // Motion and button events have windowID at the same place in SDL's union, so this one
  // assignment serves both.
  event.motion.windowID = SDL_GetWindowID(runtime.sdl.window);
  dispatch(event, modifiers);
}

// No frame runs between the three events, so on the made clock the press takes no time at all. The
// motion comes first to bring the pointer to the spot before the button goes down.
void ControlsRun::mouse_click(FramePoint at, SDL_Keymod modifiers, SDL_MouseID mouse) {
  for (const u32 type : {SDL_EVENT_MOUSE_MOTION, SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_EVENT_MOUSE_BUTTON_UP}) {
    send_mouse(type, at, modifiers, mouse);
  }
  step();
}

bool ControlsRun::modifiers_are_the_keyboards() const {
  using enum ModifierUse;
  constexpr SDL_Keymod states[] = {SDL_KMOD_LSHIFT,
                                   SDL_KMOD_RSHIFT,
                                   SDL_KMOD_LCTRL,
                                   SDL_KMOD_LALT,
                                   SDL_KMOD_LSHIFT | SDL_KMOD_LCTRL,
                                   SDL_KMOD_CAPS | SDL_KMOD_LGUI,
                                   SDL_KMOD_NONE};
  // Goes on after a mismatch instead of returning, so the loop reaches its last state,
  // SDL_KMOD_NONE, and leaves no modifier set.
  bool same = true;
  for (const SDL_Keymod state : states) {
    SDL_SetModState(state);
    for (const ModifierUse use : {keys, selection, order, build})
      same &= input_modifiers(runtime, use) == SDL_GetModState();
  }
  return same;
}

// --- The match ---

bool ControlsRun::armed_building(u16 type) const {
  // The build type is checked together with the command, since the command alone would not tell
  // which building is armed.
  return armed() == OrderCommand::build_site && command_state(runtime).build_type == type;
}

bool ControlsRun::nothing_armed() const {
  return armed() == OrderCommand::click && command_state(runtime).build_type == 0;
}

bool& ControlsRun::paused() const { return match_clock(runtime).paused; }

u16 ControlsRun::type_of(std::string_view name) const {
  const auto host = build_panel_host(runtime);
  // The lookup takes a C string, and a string_view need not end in a null, hence the copy. A type
  // of 0 means that the name was not found and ends the case.
  const u16 type = host.type_index(host.user_data, std::string{name}.c_str());
  require(type != 0, "the game data lacks " + std::string{name});
  return type;
}

bool ControlsRun::selected(u16 unit) const {
  return (match().world.units[unit].state_flags & unit_state::selected) != 0;
}

// An empty list holds by itself, so either side can be left out with {}.
bool ControlsRun::selected(std::initializer_list<u16> these, std::initializer_list<u16> not_these) const {
  const auto is = [this](u16 unit) { return selected(unit); };
  return std::ranges::all_of(these, is) && std::ranges::none_of(not_these, is);
}

bool ControlsRun::any_selected() const { return !selected_local_ids(runtime).empty(); }

// The old selection and any armed command go first, then the flag is set by hand.
// adopt_selected_units() has to come last, as it takes up the flags as they stand.
void ControlsRun::select_alone(u16 unit) const {
  clear_local_selection(runtime);
  reset_match_command(runtime);
  if (unit) match().world.units[unit].state_flags |= unit_state::selected;
  adopt_selected_units(runtime);
}

Queue ControlsRun::queue_of(u16 unit) const {
  Queue queue;
  // The visitor takes a plain function pointer, so the lambda captures nothing and gets the queue
  // through the user argument. Each order is copied into the result.
  visit_primary_queue(
      match(), unit, [](void* user, const QueuedOrder& order) { static_cast<Queue*>(user)->push_back(order); }, &queue);
  return queue;
}

Queue ControlsRun::patrols_of(u16 unit) const {
  Queue queue = queue_of(unit);
  std::erase_if(queue,
                [](const QueuedOrder& order) { return order.kind != ground_patrol && order.kind != repair_patrol; });
  return queue;
}

Queue ControlsRun::builds_of(u16 unit, u16 type) const {
  Queue queue = queue_of(unit);
  // For a mobile build the order's value holds the type of the building, which tells builds of one
  // type from the rest.
  std::erase_if(queue, [type](const QueuedOrder& order) { return order.kind != mobile_build || order.value != type; });
  return queue;
}

i32 ControlsRun::queued_troopers() const { return queued_build_count(match(), lab, type_of("ARMPW")); }

void ControlsRun::empty_lab() const {
  const auto button = gadget_named("ARMPW");
  // The cap ends the loop if presses stop lowering the count. With no such button on the page
  // nothing is pressed, and the queue stays as it was.
  for (i32 presses = 0; button && presses < 64 && queued_troopers() > 0; ++presses) {
    activate_match_hud(runtime, *button, false);
  }
}

}  // namespace zq::app::controls_check
