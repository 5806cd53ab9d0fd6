// The game program.
#include "app/startup/program-entry.h"

int main(int argc, char** argv) { return zq::app::program_entry(argc, argv); }
