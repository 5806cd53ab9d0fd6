// The scene of a headless save: orders of many kinds, units that are carried, and features on their way out.
#pragma once

namespace zq::app {

class Runtime;

// Both throw when the game or the map lacks what they need.
void give_saveload_orders(Runtime&);
void give_saveload_feature_events(Runtime&);  // one burns, one dies, one is reclaimed, one is gone

}  // namespace zq::app
