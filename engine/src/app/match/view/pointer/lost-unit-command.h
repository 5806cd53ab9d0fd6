// An armed command whose unit is lost: where the mod says so, it ends with the unit whose panel armed it.
#pragma once

namespace zq::app {

class Runtime;

void drop_command_of_lost_unit(Runtime&);  // in a match, after its ticks

}  // namespace zq::app
