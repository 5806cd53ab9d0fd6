// How the last match ended, for programs that steer this one.
#pragma once

namespace zq::formats::zqscript {
struct Node;
}

namespace zq::app {

struct EndgameState;

formats::zqscript::Node local_control_last_session(const EndgameState*);  // null once its end has been left

}  // namespace zq::app
