// Notices at the start, and the links they offer.
#pragma once

namespace zq::app {

class Runtime;

void choose_web_links(Runtime&);
void run_pending_notice_return(Runtime&);

}  // namespace zq::app
