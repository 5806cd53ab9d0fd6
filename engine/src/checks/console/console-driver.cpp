/*
 * Types lines and presses keys in a running match, steps its simulation and reads the outcome
 * back. A driver holds references to the runtime, the match and the console, so it must not
 * outlive them. Input goes through the program's own entry points, while units, options and the
 * selection are read or set in the world directly. Where a result needs the simulation, callers
 * step it with tick; for what is drawn, redraw composes a frame that each_change can compare with
 * another.
 */
#include "checks/console/console-driver.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <charconv>
#include <cstring>

#include "app/controls/input/dispatch.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/scene/match-scene.h"
#include "app/drawing/scene/scaled-scene.h"
#include "app/match/hud/match-messages.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/match-clock.h"
#include "app/match/view/selection/selected-units.h"
#include "app/outside/stage/stage-input.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "checks/match-units.h"
#include "checks/synthetic-clicks.h"
#include "data/legacy-defs.h"

namespace zq::app {
namespace {

// Throws before the match pointer is followed, so the driver's constructor stops here, ahead of
// the members that need a match.
sim::match_runtime::Match& running_match(Runtime& runtime) {
  if (runtime.state.screen != Screen::match || !runtime.match) {
    throw std::runtime_error("console check needs a running match");
  }
  return *runtime.match;
}

}  // namespace

i64 saved_general_number(Runtime& runtime, std::string_view name) {
  const auto values = platform::preferences::load(runtime.preferences.make().file);
  const auto found = values.find(preference_key(runtime.options, general_preferences, name));
  // Stays -1 for a missing name and also for text that doesn't start with a number or overflows,
  // since from_chars then leaves it alone. Text such as 12x gives 12.
  i64 number = -1;
  if (found != values.end()) std::from_chars(found->second.data(), std::to_address(found->second.end()), number);
  return number;
}

// The box includes its right and bottom pixels. Its start values give way to the first pixel: (5,
// 7) makes it 5, 7, 5, 7, one pixel wide and high.
void PictureChange::add(i32 x, i32 y) {
  ++count;
  box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x), std::max(box.bottom, y)};
}

ConsoleDriver::ConsoleDriver(Runtime& program, std::string topic)
    : runtime(program),
      match(running_match(program)),
      world(match.world),
      view(*runtime.view),
      console(*match_console(program)),
      preferences(frontend_session(program).preferences),
      topic_(std::move(topic)) {}

void ConsoleDriver::enter_line(const std::string& line) const { enter_console_text(runtime, line); }

void ConsoleDriver::press(u32 key, u16 modifiers) const {
  SDL_Event event = check_key_event(runtime, key, true, modifiers);
  bool running = true;
  dispatch_event(runtime, event, running);
}

void ConsoleDriver::tick(i32 count) const {
  for (i32 i = 0; i < count; ++i) step_match_simulation(runtime);
}

// Clears the bit before setting it, so the other options keep their values.
void ConsoleDriver::set_passphrase(bool given) const {
  using game_option::passphrase_given;
  world.game_options = static_cast<u16>((world.game_options & ~passphrase_given) | (given ? passphrase_given : 0));
}

std::string ConsoleDriver::echo_of(std::string_view line) const {
  const Player& player = world.players[world.local_player];
  // The name may fill its array without a closing zero, so its length is bounded. A player called
  // Ann who types +clock gives "<Ann> +clock".
  return joined("<", std::string_view{player.name, strnlen(player.name, sizeof player.name)}, "> ", line);
}

// Empty when there are no lines, which can't pass for an echo, as an echo begins with a bracket.
std::string ConsoleDriver::last_message() const {
  const auto lines = match_message_lines(runtime);
  return lines.empty() ? "" : lines.back();
}

// Dead units are skipped before wanted is asked. The pointer leads into the match's own units, so
// a later tick can change what it shows.
Unit* ConsoleDriver::first_unit(const std::function<bool(const Unit&)>& wanted) const {
  const auto found = std::ranges::find_if(match.state.units, [&](const Unit& u) { return lives(u) && wanted(u); });
  return found == match.state.units.end() ? nullptr : &*found;
}

Unit* ConsoleDriver::first_unit_of(u8 player) const {
  return first_unit([player](const Unit& unit) { return unit.player_id == player; });
}

u16 ConsoleDriver::solar_type() const { return type_named(runtime, "ARMSOLAR"); }

// Takes the lowest slot, and passes over the local player even if a computer controls it.
u8 ConsoleDriver::computer_player() const {
  for (u8 player = 0; player < player_count; ++player) {
    if (player != world.local_player && world.players[player].controller == controller::computer) return player;
  }
  return no_player;
}

// Notes which units live, calls the spawn callback, and then looks for a living unit of the player
// that wasn't alive before. Negative columns lie to the west: -8 takes 8 << 20 from x.
Unit* ConsoleDriver::spawn(u8 player, u16 type, const Unit& beside, i32 columns, i32 rows) const {
  std::vector<bool> lived;
  for (const Unit& unit : match.state.units) lived.push_back(lives(unit));
  console.host.spawn_unit(console.host.user, player, type,
                          {beside.x + (columns << 20), beside.y, beside.z + (rows << 20)});
  return first_unit([&](const Unit& unit) { return !lived[unit.index] && unit.player_id == player; });
}

// Replaces the selection rather than adding to it. The numbers index world.units, and neither
// owner nor life is tested.
void ConsoleDriver::select(std::span<const u16> units) const {
  clear_local_selection(runtime);
  for (const u16 unit : units) world.units[unit].state_flags |= unit_state::selected;
  adopt_selected_units(runtime);
}

bool ConsoleDriver::clear_ground(i32 column, i32 row, const FeatureDef& feature) const {
  // A footprint of 0 counts as 1, and the ends are exclusive: two columns from 10 fit a map 12
  // wide, from 11 they don't. Only features block; units aren't looked at.
  const i32 end_column = column + std::max<i32>(feature.footprint_x, 1);
  const i32 end_row = row + std::max<i32>(feature.footprint_z, 1);
  if (column < 0 || row < 0 || end_column > world.width_cells || end_row > world.height_cells) return false;
  for (i32 z = row; z < end_row; ++z) {
    for (i32 x = column; x < end_column; ++x) {
      if (world.plots[z * world.width_cells + x].feature != feature_word::none) return false;
    }
  }
  return true;
}

ConsoleDriver::Picture ConsoleDriver::redraw() const {
  // Messages and status text are removed for good, not hidden, so that they can't make two frames
  // differ.
  sim::messages::clear_messages(*runtime.view);
  runtime.state.status_text.clear();
  const Player& viewed = world.players[world.viewing_player];
  ui::hud::ResourceReadout& readout = hud_look(runtime).readout;  // its numbers would glide from frame to frame
  readout.energy = static_cast<i64>(viewed.energy);
  readout.metal = static_cast<i64>(viewed.metal);
  render_match_surface(runtime);
  ensure_screen_world(runtime);
  Picture frame;
  compose_match_frame(runtime, frame);
  return frame;
}

Rgb ConsoleDriver::pixel(const Picture& picture, i32 x, i32 y) {
  // Three bytes a pixel, row by row: in a picture 640 wide, (2, 1) starts at (640 + 2) * 3 = 1926.
  const std::size_t at = (static_cast<std::size_t>(y) * picture.width + static_cast<std::size_t>(x)) * 3;
  return {picture.pixels.at(at), picture.pixels.at(at + 1), picture.pixels.at(at + 2)};
}

// Turns a byte offset back into a place by a's width, so both pictures must be equally wide: at
// 640, offset 1926 is pixel 642, which is (2, 1).
void ConsoleDriver::each_change(const Picture& a, const Picture& b, const std::function<void(i32, i32)>& visit) {
  for (std::size_t at = 0; at + 3 <= std::min(a.pixels.size(), b.pixels.size()); at += 3) {
    if (std::memcmp(&a.pixels[at], &b.pixels[at], 3) == 0) continue;
    visit(static_cast<i32>(at / 3 % a.width), static_cast<i32>(at / 3 / a.width));
  }
}

}  // namespace zq::app
