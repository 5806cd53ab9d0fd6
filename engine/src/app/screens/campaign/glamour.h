// Movies and pictures between missions.
#pragma once

namespace zq::app {

bool offers_movies();

}  // namespace zq::app
