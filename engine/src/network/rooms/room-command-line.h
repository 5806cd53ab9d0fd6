// The room client's command line. Without arguments it shows the room panel.
#pragma once

namespace kry::network {

int room_main(int count, const char* const* arguments);  // the exit code; a failure has been printed

}  // namespace kry::network
