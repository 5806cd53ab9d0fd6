// The director's two runs of the program. Each prints why it fails, and answers the exit status.
#pragma once

namespace zq::app {

class Runtime;

int run_render_script(Runtime&);    // `--render-script`: a script becomes a film
int run_generate_script(Runtime&);  // `--generate-script`: a recording gets a script

}  // namespace zq::app
