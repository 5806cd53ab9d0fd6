/*
 * Does nothing: both calls return at once and change no state.
 */
#include "app/user-folder/start-notices.h"

namespace zq::app {

void choose_web_links(Runtime&) {}
void run_pending_notice_return(Runtime&) {}

}  // namespace zq::app
