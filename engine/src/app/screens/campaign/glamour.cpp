#include "app/screens/campaign/glamour.h"

namespace zq::app {

bool offers_movies(Runtime&) { return true; }

}  // namespace zq::app
