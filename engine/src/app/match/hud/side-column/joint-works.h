// Works of one kind that are selected together share what the player orders.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

// `shown`: the one whose page is open. A single works is all of them.
i32 jointly_queued(Runtime&, u16 shown, u16 type);
// One after the other, to whoever has the least to build; taken back from who has the most of that type.
void change_joint_queues(Runtime&, u16 shown, u16 type, i32 amount);

}  // namespace zq::app
