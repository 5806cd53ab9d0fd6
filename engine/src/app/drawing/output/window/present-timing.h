// Present timing: each frame that shows is counted and timed, and a check can make one of them fail.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;
struct RenderRun;
struct RunState;
enum class RenderFaultPoint : u8;

bool render_fault_due(RenderRun*, RenderFaultPoint point);  // true once

void note_presented_screen(RenderRun*, RunState&);
void note_present_time(Runtime&, u64 took_ns);

}  // namespace zq::app
