// The message log over the battlefield: what units and players say, in its upper left corner.
#pragma once

namespace zq::app {

class Runtime;

void draw_match_message_log(Runtime&);

}  // namespace zq::app
