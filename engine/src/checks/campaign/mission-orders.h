// Mission orders: what stands in for the player in a mission without a window.
#pragma once

namespace zq::app {

class Runtime;

// Sends each of the player's units that can move and attack against the enemy nearest to it, seen or not. Tells how
// many went.
void give_mission_orders(Runtime&);

}  // namespace zq::app
