// What a mod lacks that a match would need.
#pragma once

namespace zq::app {

class Runtime;

void tell_incomplete_mod(Runtime&);

}  // namespace zq::app
