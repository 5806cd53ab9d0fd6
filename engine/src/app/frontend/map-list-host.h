// The lists of maps that the front end offers.
#pragma once

namespace zq::app {

class Runtime;

void discover_first_map(Runtime&);

}  // namespace zq::app
