// What a match holds that a saved game must keep, in lines that can be compared between two runs.
#pragma once

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

void print_saved_orders(const sim::match_runtime::Match& match);
void print_saved_units(const sim::match_runtime::Match& match);
void print_saved_features(const sim::match_runtime::Match& match);  // whatever the order of their kinds

}  // namespace zq::app
