// Draw jobs: the threads that share the drawing with the main one.
#pragma once

#include <memory>

#include "platform/processes/job-pool.h"

namespace zq::app {

class Runtime;

struct DrawJobs {
  std::unique_ptr<platform::job_pool::Pool> pool;
};

// As many as --draw-threads or ZQ_DRAW_THREADS ask for, else what suits the machine. Null when that is one.
platform::job_pool::Pool* draw_pool(Runtime&);

}  // namespace zq::app
