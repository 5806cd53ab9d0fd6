/*
 * Carries out hotkeys that were already recognised, and finds free numbered names for captured
 * files. `hotkey_dispatch` is the way in: it sorts keys by what they need, which is nothing, the
 * passphrase or the debug keys, and changes the console, its view and its world directly. Films
 * and single files share one search for the highest number in use. Host functions are optional and
 * are tested before each call.
 */
#include "ui/console/hotkeys.h"

#include <algorithm>

#include "ui/services/token-line.h"
#include "view/world-view.h"

namespace zq::ui::console {
namespace {

// Carried through the listing as its context. A number of 0 means that nothing was found, so
// numbering begins at 1.
struct Highest {
  std::size_t prefix_length = 0;
  i32 number = 0;
};

// Called once for each file found. The name must come without its folder, because only the length
// of the prefix is cut off: for a prefix of "SHOT", "SHOT0007.pcx" leaves "0007.pcx" to be read.
void keep_highest(void* context, const char* name) {
  Highest& highest = *static_cast<Highest*>(context);
  const std::string_view whole{name};
  // `substr` throws when it starts past the end, so a shorter name must not get there.
  if (whole.size() < highest.prefix_length) return;
  highest.number = std::max(highest.number, services::parse_int(whole.substr(highest.prefix_length)));
}

std::string next_name(const HotkeyHost& host, std::string_view folder, std::string_view prefix, std::size_t digits,
                      const std::string& ending) {
  std::string base{folder};
  if (!base.empty() && base.back() != '\\') base += '\\';
  base += prefix;
  Highest highest{prefix.size()};
  if (host.list_files) host.list_files(host.user, (base + "*" + ending).c_str(), keep_highest, &highest);
  // Adds in 64 bits, since a file may already carry the highest i32.
  const std::string number = std::to_string(i64{highest.number} + 1);
  // Pads with zeros: after 7 and with 4 digits comes "0008". The min keeps the unsigned
  // subtraction from wrapping when the number is longer than that; it is then written in full.
  return base + std::string(digits - std::min(digits, number.size()), '0') + number + ending;
}

void toggle_movie_capture(Console& console, const HotkeyHost& host) {
  if (console.film.running) {
    // Resetting the whole struct also forgets the folder and tick, so the next film starts afresh.
    console.film = {};
    return;
  }
  console.film = {true, next_name(host, output_directory(console), "MOVIE", 3, ""),
                  static_cast<u32>(console.world->game_tick)};
  // The folder is made before the film is announced to the host.
  if (console.host.create_folder) console.host.create_folder(console.host.user, console.film.folder);
  if (host.begin_film) host.begin_film(host.user, console.film.folder);
}

void switch_debug_keys(Console& console) {
  u16& flags = console.view->match_flags;
  // The test sees the flags after the flip. Switching on ends here; switching off also clears the
  // info words and grid, whose keys stop working at that moment.
  if ((flags ^= debug_keys_on) & debug_keys_on) return;
  flags &= static_cast<u16>(~info_words);
  console.debug_grid_mode = 0;
}

void fill_stores(World& world) {
  for (i32 number = 0; number < static_cast<i32>(player_count); ++number) {
    if (Player* player = live_player(world, number)) {
      player->energy = player->energy_storage;
      player->metal = player->metal_storage;
    }
  }
}

// Nobody gets the credit.
void kill_hovered_unit(const WorldView& view) {
  World& world = view.world;
  if (view.hover_unit >= world.unit_count || world.units[view.hover_unit].type_index == 0) return;
  Unit& unit = world.units[view.hover_unit];
  unit.state_flags |= unit_state::dying;
  // An attacker from an earlier fight would otherwise still be on record when the unit dies.
  unit.last_attacker = no_unit;
  unit.last_attacker_player = no_player;
}

void hotkey_debug(Console& console, Hotkey key) {
  constexpr u8 grid_modes = 5;
  if (key == Hotkey::fill_stores) fill_stores(*console.world);
  if (key == Hotkey::kill_hovered_unit) kill_hovered_unit(*console.view);
  if (key == Hotkey::info_words) console.view->match_flags ^= info_words;
  if (key == Hotkey::next_debug_grid) console.debug_grid_mode = (console.debug_grid_mode + 1) % grid_modes;
}

}  // namespace

void hotkey_dispatch(Console& console, const HotkeyHost& host, Hotkey key) {
  World& world = *console.world;
  if (key == Hotkey::damage_bars) {
    console.view->display_flags ^= display_option::damage_bars;
    if (console.host.options_changed) console.host.options_changed(console.host.user);
  }
  if (world.game_options & passphrase_given) {
    // Passes a copy, as the text is taken by view and `console.line` is itself where the last line
    // is kept. With every group allowed, a line repeats even if the chat couldn't run it.
    if (key == Hotkey::repeat_line) console_execute(console, std::string{console.line}, every_group);
    if (key == Hotkey::film) toggle_movie_capture(console, host);
    if (key == Hotkey::debug_keys) switch_debug_keys(console);
  }
  if (console.view->match_flags & debug_keys_on) hotkey_debug(console, key);
}

std::string next_indexed_file_name(const HotkeyHost& host, std::string_view folder, std::string_view prefix,
                                   std::string_view extension) {
  return next_name(host, folder, prefix, 4, "." + std::string{extension});
}

}  // namespace zq::ui::console
