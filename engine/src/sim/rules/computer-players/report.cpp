// A report of what a computer player thinks of every unit type, for those who write profiles.
#include <algorithm>
#include <cstring>
#include <iterator>

#include "base/look-up.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/computer-players/ai.h"

namespace zq::sim::ai {

namespace {

// Measures at most the size of the field, so a name that fills it without a terminator is not read
// past its end. The result is an int because "%.*s" takes its precision as one.
int length(const char* text, std::size_t most) { return static_cast<int>(strnlen(text, most)); }

void write_type(const ComputerPlayers& players, const ComputerHost& host, u8 player, u16 type, std::FILE* file) {
  const ComputerKnowledge& known = players.players[player].knowledge;
  const UnitDef& def = host.world->unit_defs[type];
  // The host may answer null; the default scores then stand in, and the type still gets its line.
  const combat_state::StrategicScores* strengths = host.host_strengths(host.user, player, type);
  const combat_state::StrategicScores none;
  const combat_state::StrategicScores& value = strengths ? *strengths : none;
  if (known.limit[type] < 0) {
    // Four characters wide, like the "%4d" for a limit of zero or more, so the columns stay
    // aligned.
    std::fputs("n/a ", file);
  } else {
    std::fprintf(file, "%4d", known.limit[type]);
  }
  std::fprintf(file, " - %3d : %3d : %3d = %3d - '%.*s\t\t:%.*s'\r\n", value.attack, value.economy, value.cost,
               known.build_weight[type], length(def.unit_name, 32), def.unit_name, length(def.name, 32), def.name);
}

}  // namespace

void write_match_computer_report(Match& match, u8 player, const char* map_file, const char* profile_file,
                                 std::FILE* file) {
  // Gathers the computer players and the host from the match and leaves the writing to
  // computer_write_report.
  computer_write_report(match_computer_players(match), match_computer_host(match), player, map_file, profile_file,
                        file);
}

void computer_write_report(ComputerPlayers& players, const ComputerHost& host, u8 p, const char* map_file,
                           const char* profile_file, std::FILE* file) {
  // For an inactive computer player nothing is written, not even the heading. The player number is
  // used as an index before any check, so it must be in range.
  if (!players.players[p].active) return;
  constexpr const char* controllers[] = {"INVALID", "HUMAN", "AI"};
  constexpr const char* levels[] = {"EASY", "MEDIUM", "HARD"};
  const Player& player = host.world->players[p];
  const i32 seconds = host.world->game_tick / ticks_a_second;
  // Chosen as in plan_applies: an unknown difficulty gives 3, one past the last level, and the
  // report then shows "(null)".
  const u8 level =
      base::at_or(players.rules->ai_difficulty_names.names, static_cast<u32>(host.difficulty), std::size(levels));
  // Passing a null pointer to "%s" is undefined, so the file names go through here first.
  const auto or_null = [](const char* text) { return text ? text : "(null)"; };

  // Hours are not wrapped: 3725 seconds print as 01:02:05, and 100 hours simply take a third
  // digit.
  std::fprintf(file, "Match clock: %02d:%02d:%02d\r\n", seconds / 3600, seconds / 60 % 60, seconds % 60);
  std::fprintf(file, "Name: '%.*s' in player slot %d\r\n", length(player.name, sizeof player.name), player.name, p);
  // Controller values above 2 share the "INVALID" entry, which keeps the index inside the table.
  std::fprintf(file, "Played by: %s\r\n", controllers[player.controller <= 2 ? player.controller : 0]);
  std::fprintf(file, "Map file: '%s'\r\n", or_null(map_file));
  std::fprintf(file, "AI settings file: '%s'\r\n", or_null(profile_file));
  std::fprintf(file, "Challenge level: '%s'\r\n", base::at_or(levels, level, "(null)"));
  std::fprintf(file, "%s\r\n", std::string(48, '=').c_str());
  std::fputs(
      "Columns: build limit - priority : metal value : energy value = weight percent before economy adjustment - "
      "short name : full name\r\n",
      file);
  // The smaller count keeps the index inside both the computer players' types and the world's
  // definitions. Type 0 is left out, as it is when weights and limits are applied.
  const std::size_t count = std::min<std::size_t>(players.types.size(), host.world->unit_def_count);
  for (std::size_t type = 1; type < count; ++type) write_type(players, host, p, static_cast<u16>(type), file);
}

}  // namespace zq::sim::ai
