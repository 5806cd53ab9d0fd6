// Status line: what came of the player's last key or click, above the battlefield for some seconds.
#pragma once

#include <string>

#include "base/numbers.h"

namespace zq::app {

class Runtime;

struct StatusLine {
  u32 said = 0;  // as `StatusText` has it
  u32 since_ms = 0;
};

std::string shown_status(Runtime&);  // UTF-8, in the player's language; empty when there is none
void draw_status_line(Runtime&);     // pads and fingers have it in the line that tells what they do
}  // namespace zq::app
