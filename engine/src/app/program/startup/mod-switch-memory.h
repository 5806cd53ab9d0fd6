// Memory over changes of the mod: it must not grow from one to the next.
#pragma once

#include "app/program/startup/start-pass.h"

namespace zq::app {

void sample_mod_switch_memory(ModSwitchMemory& memory, u32 pass);
int judge_mod_switch_memory(const ModSwitchMemory& memory);  // the program's exit code

}  // namespace zq::app
