// Headless matches: a skirmish from the menus on, played as fast as the machine can, without a window.
#pragma once

#include <filesystem>
#include <optional>

#include "base/numbers.h"
#include "checks/headless/reclaim-check.h"

namespace zq::app {

class Runtime;

// From the main menu to a running match of two players, by the same buttons that players press.
void start_benchmark_skirmish(Runtime&);

// The same with all that the options ask of a run without a player: size and place of the view, armies, stage file.
// Answers the reclaim check, when one was begun.
std::optional<ReclaimCheck> prepare_headless_match(Runtime&);

void set_match_zoom_from_options(Runtime&);

// One tick. What goes wrong in it is reported, and the run goes on.
void step_match_or_report(Runtime&);
// Fails when a line of the stage file has left the match before the run was over.
void require_match(Runtime&);

// Plays so many ticks and prints how long they took.
void run_headless_match(Runtime&, u64 ticks);

void write_shown_match(Runtime&, const std::filesystem::path& file);  // in 3D if it is shown so; no file: nothing
void write_match_snapshot(Runtime&);                                  // what shows now, where `--snapshot` wants it

}  // namespace zq::app
