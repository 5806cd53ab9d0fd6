/*
 * Picks which trials of the renderer to run and reports on them. With no fault asked for, the
 * whole plan runs in order on one ladder, so later trials meet the program as earlier ones left
 * it. A fault that the plan names runs its own trial alone, and the two memory faults go by a
 * separate way that ends the check after them. A failed trial throws out of the check, so the
 * totals are printed after success.
 */
#include "checks/renderer-ladder/renderer-ladder-check.h"

#include <cstdio>
#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "checks/renderer-ladder/ladder.h"
#include "checks/renderer-ladder/trials.h"
#include "checks/self-checks.h"

namespace zq::app {
namespace {

using Point = RenderFaultPoint;

// In their order, each with the fault that asks for it alone.
constexpr struct {
  void (*run)(RendererLadder&);
  // An empty fault marks a trial that runs as part of the whole plan but cannot be asked for
  // alone.
  std::optional<Point> fault;
} plan[] = {
    {try_driver_walk, Point::create},
    {try_full_in_shared_game, {}},
    {try_card_failure, Point::card},
    {try_present_errors, Point::present},
    {try_device_resets, Point::reset},
    {try_lost_devices, Point::lost},
    {try_stalls, Point::stall},
    {try_float_control, Point::floating},
    {try_records, {}},
    {try_small_textures, {}},
};

// They leave a tier dropped for good, so no other trial can follow.
void run_memory_trial(RendererLadder& ladder, bool full) {
  const char* name = full ? "full-memory" : "memory";
  // With too little memory to begin with, the drop that the trial looks for could not be told
  // apart from the machine's own state, so it is skipped with an exit code and not failed.
  if (ladder.host.tier_inputs.memory < render_policy::least_memory) {
    std::printf("renderer ladder check: %s: skipped: the machine reports less than the 2 GiB threshold of memory\n",
                name);
    ladder.runtime.state.exit_code = check_skipped_code;
    return;
  }
  ladder.attempt(name, [&] { full ? try_short_memory_in_full(ladder) : try_short_memory(ladder); });
  std::printf("renderer ladder check: %s passed\n", name);
}

void print_totals(const RendererLadder& ladder) {
  std::string names;
  for (const std::string& name : ladder.passed) names += " " + name;
  std::printf("renderer ladder check:%s passed; %u renderer(s) made again, %u reset(s) handled, %u stall log(s)\n",
              names.c_str(), ladder.run.renderers_made_again, ladder.run.resets_handled, ladder.run.stall_logs);
}

}  // namespace

void check_renderer_ladder(Runtime& runtime) {
  RendererHost* host = renderer_host(runtime);
  if (!host)
    throw std::runtime_error("renderer ladder check: the game has no renderer of its host; run it with a window");
  RendererLadder ladder{runtime, *runtime.render_run.get(), *host};
  std::filesystem::create_directories(ladder.reports);
  const std::optional<RenderFault> fault = runtime.options.render_fault;
  // A fault without a frame leaves the ladder's own 10 in place.
  if (fault && fault->frame) ladder.fault_frame = *fault->frame;
  if (fault && (fault->point == Point::memory || fault->point == Point::full_memory))
    return run_memory_trial(ladder, fault->point == Point::full_memory);
  ladder.resize(640, 480);  // at a whole scale every renderer stretches the side column as the composition does
  for (const auto& trials : plan)
    if (!fault || trials.fault == fault->point) trials.run(ladder);
  print_totals(ladder);
}

}  // namespace zq::app
