// End signals: SIGINT and SIGTERM end the program in order, and unlike a wish to quit they ask nobody.
#pragma once

namespace zq::app {

void watch_end_signals();  // after SDL has started; its quit event still comes, and ends every wait
bool end_signalled();

}  // namespace zq::app
