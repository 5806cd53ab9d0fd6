/*
 * Keeps a pointer to the caller's run modes, not a copy, and refuses to answer before it has one.
 */
#include "app/core/runtime/run-modes.h"

#include <stdexcept>

namespace zq::app {
namespace {

const RunModes* handed_in = nullptr;

}  // namespace

void hand_in_run_modes(const RunModes& modes) { handed_in = &modes; }

const RunModes& run_modes() {
  if (!handed_in) throw std::logic_error("this program was given no run modes");
  return *handed_in;
}

}  // namespace zq::app
