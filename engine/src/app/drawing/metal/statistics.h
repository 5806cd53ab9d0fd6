// Statistics: what the metal view has done in this match, for whoever measures it.
#pragma once

namespace zq::app {

class Runtime;

// Prints nothing unless the view is live. It also writes the panel's snapshot, if one is asked for and still due.
void report_metal_statistics(Runtime&);

}  // namespace zq::app
