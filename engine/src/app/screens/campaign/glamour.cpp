#include "app/screens/campaign/glamour.h"

namespace zq::app {

// Every game counts as having them. Of one that is missing the player hears when it should begin.
bool offers_movies() { return true; }

}  // namespace zq::app
