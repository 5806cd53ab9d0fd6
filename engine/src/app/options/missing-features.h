// Options of features that are not built yet: the program says so instead of doing something else.
#pragma once

namespace zq::app {

struct Options;

// Throws what can't be done yet, named by its option.
void refuse_missing_features(const Options& options);

}  // namespace zq::app
