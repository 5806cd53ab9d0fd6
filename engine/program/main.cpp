// The game program.
#include "app/program/startup/program-entry.h"
#include "checks/run-modes.h"
#include "platform/memory/large-pages.h"

int main(int argc, char** argv) {
  zq::platform::use_large_pages();
  // Hands over the run modes before program_entry, whose result becomes the exit status of the
  // process.
  zq::app::hand_in_run_modes(zq::app::built_in_run_modes());
  return zq::app::program_entry(argc, argv);
}
