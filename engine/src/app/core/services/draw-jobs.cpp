#include "app/core/services/draw-jobs.h"

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "platform/machine.h"

namespace zq::app {

// Under windowless control no pool is made, whatever the thread count. The record is made all the
// same, so a null answer is kept too, and later calls neither read the options nor ask for the
// machine's traits again.
platform::job_pool::Pool* draw_pool(Runtime& runtime) {
  if (!runtime.draw_jobs) {
    const Options& options = runtime.options;
    const u32 threads =
        options.draw_threads.value_or(platform::job_pool::default_threads(platform::read_machine_traits().processors));
    DrawJobs& jobs = runtime.draw_jobs.make();
    if (threads > 1 && !options.windowless_control) jobs.pool = std::make_unique<platform::job_pool::Pool>(threads);
  }
  return runtime.draw_jobs.get()->pool.get();
}

}  // namespace zq::app
