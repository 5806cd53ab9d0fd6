// Unit pages check: the pages of the listed kinds of unit, in windows of four sizes.
#include <algorithm>
#include <cstdio>
#include <stdexcept>

#include "app/core/options/options.h"
#include "app/match/hud/side-column/side-column.h"
#include "checks/hud/finished-structure.h"
#include "checks/hud/hud-checks.h"
#include "checks/hud/unit-pages-run.h"
#include "sim/match-runtime/combat/health.h"

namespace zq::app {
namespace {

using std::to_string;

// Walks the pages of the requested unit types at each of these window sizes and gathers what goes
// wrong in one UnitPagesRun. The option's text gives the mode and the types; a type the player
// already owns is checked on that unit, and another is made for the check and removed after it.
// Failures recorded on the way do not stop the walk, so one run can report several, and the
// closing require fails if there were any.
constexpr MapSize sizes_for_pages[] = {{640, 480}, {1280, 720}, {1920, 1080}, {2560, 1440}};

struct Request {
  bool scaled = false;
  std::vector<std::string> types;
};

Request read_request(const std::string& value) {
  // Without a colon the whole value becomes the mode, the loop below does not run, and the empty
  // list is refused. "whole:A,B" gives A and B; a comma at the end adds nothing, but two in a row
  // add an empty name.
  const std::size_t colon = std::min(value.find(':'), value.size());
  const std::string mode = value.substr(0, colon);
  Request request{mode == "scaled", {}};
  for (std::size_t from = colon + 1; from < value.size();) {
    const std::size_t comma = std::min(value.find(',', from), value.size());
    request.types.push_back(value.substr(from, comma - from));
    from = comma + 1;
  }
  if ((mode != "whole" && !request.scaled) || request.types.empty())
    throw std::runtime_error("unit pages check: --check-unit-pages takes whole:TYPE,... or scaled:TYPE,..., not " +
                             value);
  return request;
}

void check_unit(UnitPagesRun& run, u16 unit) {
  const i32 pages = definition_of(run.world(), run.unit(unit))->gui_page_count;
  // The count includes the order page, so 4 means 3 build pages; a unit with none is held at 0.
  run.say(run.type_name(unit) + " has " + to_string(std::max(pages - 1, 0)) + " build page(s)");
  for (const MapSize size : sizes_for_pages) {
    run.size = size_text(size);
    run.require(run.resize(size), "could not size the match to", run.size);
    // The chrome is probed once for a size, however many types are asked for, as the set of sizes
    // is shared by the whole run.
    if (run.sizes_seen.insert(run.size).second) probe_chrome(run);
    walk_unit_pages(run, unit);
  }
}

void check_type(UnitPagesRun& run, const std::string& name) {
  const u16 type = run.type(name);
  if (type == 0) return run.record_failure("no unit type " + name);
  // A unit the player already has, such as the commander, is used as it is and is not removed
  // afterwards.
  if (const auto own = run.own_units(type); !own.empty()) return check_unit(run, own.front());

  const Unit& commander = run.unit(run.commander());
  const auto* made = spawn_finished_unit(run.runtime, type, commander.x, commander.z);
  if (!made) return run.record_failure("could not make a " + name);
  const u16 unit = made->index;
  check_unit(run, unit);
  // The unit is deselected before it is removed, so that the panel does not belong to a unit that
  // is gone.
  run.select_alone(0);
  kill_unit(run.match(), unit, sim::match_runtime::DeathKind::removed_by_construction);
}

}  // namespace

void check_unit_pages(Runtime& runtime) {
  const Request request = read_request(runtime.options.check_unit_pages);
  UnitPagesRun run{runtime, "unit pages check"};
  run.scaled = request.scaled;
  std::filesystem::create_directories(report_folder);
  run.start_skirmish();
  run.commander();
  for (const std::string& name : request.types) check_type(run, name);
  run.select_alone(0);

  // Prints at most most_lines failures, while the require below tells their full number.
  for (std::size_t i = 0; i < std::min(run.failures.size(), most_lines); ++i)
    std::fprintf(stderr, "unit pages check: %s\n", run.failures[i].c_str());
  run.require(run.failures.empty(), to_string(run.failures.size()) + " failure(s)");
  run.say(to_string(request.types.size()) + " unit types, " + to_string(run.pages_checked) + " pages on " +
          to_string(std::size(sizes_for_pages)) + " window sizes, the side column " +
          (run.scaled ? "narrowed to its tallest page of " : "at the chrome's width for its tallest page of ") +
          to_string(side_column_page_rows(runtime)) + " rows on " +
          to_string(run.scaled ? run.narrowed_sizes : run.sizes_seen.size()) + "; " + to_string(run.clicks) +
          " clicks, every page drawn as authored at the column's scale, every control inside the column and taking its "
          "click, the radar and the battlefield's edge taking theirs");
}

}  // namespace zq::app
