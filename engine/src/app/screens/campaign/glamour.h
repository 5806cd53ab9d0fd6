// Movies and pictures between missions.
#pragma once

namespace zq::app {

class Runtime;

bool offers_movies(Runtime&);

}  // namespace zq::app
