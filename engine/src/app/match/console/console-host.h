// The program's answers to what the console's commands ask.
#pragma once

#include "ui/console/console-host.h"

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

class Runtime;

ui::console::ConsoleHost console_host(Runtime&);  // for the match that runs; extensions have had their say

bool console_place_feature(sim::match_runtime::Match&, std::string_view name, i32 column,
                           i32 row);                                         // true when it stands there now
bool console_burn_feature(sim::match_runtime::Match&, i32 column, i32 row);  // true when there was one
bool toggle_novelty_voice(Runtime&);                                         // answers whether units sing now

}  // namespace zq::app
