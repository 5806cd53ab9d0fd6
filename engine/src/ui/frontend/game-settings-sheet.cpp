/*
 * Turns the rules of a match into positioned text, two entries for each row: a label on the left
 * and its value beside it. Rows are added from the top down through one lambda that keeps the
 * current height, so the order of the calls is the order on the sheet. A network match has ten
 * rows and another match nine.
 */
#include "ui/frontend/game-settings-sheet.h"

#include <array>
#include <utility>

namespace zq::ui::frontend {
namespace {

constexpr i16 first_line = 90, line_step = 18;

// A value outside the list gives an empty text, so the row keeps its label and the rows below
// don't move.
template <std::size_t count>
const char* choice(const std::array<const char*, count>& names, i32 value) {
  return value >= 0 && static_cast<std::size_t>(value) < count ? names[static_cast<std::size_t>(value)] : "";
}

// `true_line_of_sight` counts only while `line_of_sight` is on.
const char* sight(const GameSettingsView& view) {
  if (!view.line_of_sight) return "Permanent";
  return view.true_line_of_sight ? "True" : "Circular";
}

}  // namespace

std::vector<SettingsLine> ingame_build_game_settings(const GameSettingsView& view) {
  static constexpr std::array deaths{"Game Continues", "Game Ends", "Deathmatch"};
  static constexpr std::array locations{"Random", "Fixed"};
  static constexpr std::array difficulties{"Easy", "Medium", "Hard"};
  static constexpr std::array permissions{"Disallowed", "Allowed"};

  std::vector<SettingsLine> lines;
  i16 y = first_line;
  const auto add = [&](const char* label, std::string value) {
    lines.push_back({label, 18, y, 110});
    lines.push_back({std::move(value), 140, y, 120});
    // Moves on only after label and value have used the same height: the rows stand at 90, 108,
    // 126 and so on.
    y = static_cast<i16>(y + line_step);
  };
  add("Commander Death:", choice(deaths, view.commander_death));
  add("Starting Locations:", choice(locations, view.start_locations));
  add("Mapping Mode:", view.unmapped ? "Unmapped" : "Mapped");
  add("Line of Sight:", sight(view));
  if (view.network) {
    add("Cheat Codes:", choice(permissions, view.cheats_allowed));
    add("Watching:", choice(permissions, view.watching_allowed));
  } else {
    // The number is checked before it indexes the names; an unknown one becomes -1, which `choice`
    // shows as empty. The entry found is itself an index: if entry 1 holds 2, difficulty 1 reads
    // "Hard".
    const bool known = view.difficulty >= 0 && view.difficulty <= 2;
    add("Difficulty:", choice(difficulties, known ? view.difficulty_names.names[view.difficulty] : -1));
  }
  add("Map:", view.map_name);
  add("Starting Metal:", std::to_string(view.metal));
  add("Starting Energy:", std::to_string(view.energy));
  add("Max Units:", std::to_string(view.max_units));
  return lines;
}

}  // namespace zq::ui::frontend
