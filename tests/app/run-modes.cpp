// Tests that run the program in their own process find the modes that its `main` hands in.
#include "checks/run-modes.h"

namespace {

[[maybe_unused]] const bool handed_in = (zq::app::hand_in_run_modes(zq::app::built_in_run_modes()), true);

}  // namespace
