// What `--help` prints.
#pragma once

namespace zq::app {

struct Extension;

void print_usage(const Extension& extension);

}  // namespace zq::app
