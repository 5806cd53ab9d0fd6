/*
 * Answers that no movies are offered, whatever the runtime holds.
 */
#include "app/campaign/glamour.h"

namespace zq::app {

bool offers_movies(Runtime&) { return false; }

}  // namespace zq::app
