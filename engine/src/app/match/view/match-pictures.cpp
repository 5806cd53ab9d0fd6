/*
 * Hands out the match pictures that the runtime holds.
 */
#include "app/match/view/match-pictures.h"

#include "app/core/runtime/runtime.h"

namespace zq::app {

MatchPictures& match_pictures(Runtime& runtime) { return runtime.pictures.make(); }

}  // namespace zq::app
