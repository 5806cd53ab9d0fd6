/*
 * Reads a stage file into numbered lines and runs them in order, or hands them over to wait for
 * their tick. Each line becomes a StageCall, whose first word is tried as a direction and then
 * looked up in the table of actions. Actions that place or order units share the StageState, which
 * apply_stage resets before the first line runs. A fault leaves as an exception through all of
 * these.
 */
#include "app/outside/stage/stage-lines.h"

#include <cstdio>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <vector>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/outside/stage/stage-direction.h"
#include "app/outside/stage/stage-input.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"

namespace zq::app {
namespace {

// DX and DZ count from the first unit of player FROM, not from the map's corner. With that start
// at 100,200, offsets of 5 and -3 place the unit at 105,197.
void place_unit(const StageCall& call) {
  i32 player = 0, dx = 0, dz = 0, from = 0;
  std::string type;
  call.read(": unit takes PLAYER TYPE DX DZ [FROM]", player, type, dx, dz);
  // A missing or unreadable FROM means the player's own start.
  if (!(call.arguments >> from)) from = player;
  const StageState& stage = stage_state(call.runtime);
  const u16 kind = stage_type(call, type);
  check_stage_player(call, player);
  const bool known = from >= 0 && static_cast<std::size_t>(from) < stage.starts.size();
  if (!known || !stage.starts[static_cast<std::size_t>(from)])
    call.fail(": player " + std::to_string(from) + " has no starting unit");
  const MapPoint start = *stage.starts[static_cast<std::size_t>(from)];
  spawn_stage_unit(call, {static_cast<u8>(player), kind, {start.x + dx, start.y + dz}, 0}, type);
}

void build(const StageCall& call) {
  i32 dx = 0, dz = 0;
  std::string type;
  constexpr const char* usage = ": build takes TYPE DX DZ after a unit";
  call.read(usage, type, dx, dz);
  const u16 builder = stage_state(call.runtime).current_unit;
  if (!builder) call.fail(usage);
  const u16 kind = stage_type(call, type);
  const Unit& unit = call.runtime.match->world.units[builder];
  // Positions are fixed-point with 16 fractional bits, so the shift leaves whole map units: a
  // builder at 100.5 with DX 5 builds at 105. The offsets count from where the builder is now, not
  // from where it was placed.
  const MapPoint at{(unit.x >> 16) + dx, (unit.z >> 16) + dz};
  issue_mobile_build(*call.runtime.match, builder, kind, stage_ground_point(call.runtime, at), true, 0);
  std::printf("stage: unit %u builds %s at %d,%d\n", builder, type.c_str(), at.x, at.y);
}

void stockpile(const StageCall& call) {
  i32 rounds = 0;
  const u16 unit = stage_state(call.runtime).current_unit;
  if (!(call.arguments >> rounds) || rounds <= 0 || !unit) call.fail(": stockpile takes ROUNDS after a unit");
  issue_build_weapon(*call.runtime.match, unit, 0, rounds);
  std::printf("stage: unit %u stockpiles %d\n", unit, rounds);
}

// Directions are tried before this table, so a name that run_stage_direction accepts never gets
// here.
constexpr struct {
  std::string_view name;
  void (*run)(const StageCall& call);
} actions[] = {
    {"unit", place_unit},
    {"build", build},
    {"stockpile", stockpile},
    {"type", type_into_chat},
    {"pointer", move_stage_pointer},
    {"click", click_stage_pointer},
    {"key", press_stage_key},
    {"console", enter_console_line},
    {"settings", open_settings_section},
};

void run_line(Runtime& runtime, const StageLine& line, const std::string& file) {
  const std::string place = file + ":" + std::to_string(line.number);
  std::istringstream words{line.text};
  // The call only refers to the stream and the place, both local to this function, so no action
  // may keep it.
  const StageCall call{runtime, words, place};
  std::string action;
  // A blank line yields no word and ends here before front() could meet an empty string.
  if (!(words >> action) || action.front() == '#') return;
  // For a line that is due, the word "at" is replaced by the action after the tick, and the line
  // goes on as if it had begun there.
  if (action == "at" && !take_stage_tick(call, line, action)) return;
  if (run_stage_direction(call, action)) return;
  for (const auto& known : actions)
    if (known.name == action) return known.run(call);
  call.fail(": no stage action " + action);
}

}  // namespace

void StageCall::fail(const std::string& reason) const { throw std::runtime_error(place + reason); }

// Gives an empty string, not a fault, when nothing is left.
std::string StageCall::rest() const {
  std::string text;
  std::getline(arguments >> std::ws, text);
  return text;
}

void run_stage_lines(Runtime& runtime, std::span<const StageLine> lines) {
  const std::string file = runtime.options.stage;
  for (const StageLine& line : lines) {
    run_line(runtime, line, file);
    // Actions use the match without asking for it, so the lines after one that ended it are
    // dropped.
    if (runtime.match) continue;
    std::printf("stage: line %zu left the match\n", line.number);
    break;
  }
  std::fflush(stdout);
}

void apply_stage(Runtime& runtime) {
  const std::string& path = runtime.options.stage;
  std::ifstream file{path_from_utf8(path)};
  std::error_code unknown;
  // On some platforms a directory opens like a file, so it is asked for separately. The error code
  // keeps that question from throwing an error of its own.
  if (!file || std::filesystem::is_directory(path_from_utf8(path), unknown))
    throw std::runtime_error("cannot read the stage file " + path);
  begin_stage_state(runtime);
  std::vector<StageLine> lines;
  // Blank lines and remarks are kept too, so that the numbers match the file.
  for (std::string text; std::getline(file, text);) lines.push_back({lines.size() + 1, text});
  run_stage_lines(runtime, lines);
}

}  // namespace zq::app
