// Interruption: kills work at a chosen moment, as a crash would, to see what it leaves on the disk.
#pragma once

#include <functional>

namespace zq::test {

enum class Ending { killed, finished, failed };

// Runs `work` in a process of its own, and kills that just before its `change`th change of a file or folder, counted
// from 0 over all its threads. `failed`: it answered false, threw, or could not be watched.
Ending kill_before_change(int change, const std::function<bool()>& work);

}  // namespace zq::test
