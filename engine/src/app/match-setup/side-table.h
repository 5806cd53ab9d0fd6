// The sides that can be played, and the files each must have.
#pragma once

namespace zq::app {

class Runtime;

void load_side_table(Runtime&);
void require_side_files(Runtime&);

}  // namespace zq::app
