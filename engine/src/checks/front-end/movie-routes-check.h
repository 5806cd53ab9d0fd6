// The check of the movies: each role plays to its end in its own time, and Escape skips one.
#pragma once

namespace zq::app {

class Runtime;

void check_movie_routes(Runtime&);  // throws at the first fault

}  // namespace zq::app
