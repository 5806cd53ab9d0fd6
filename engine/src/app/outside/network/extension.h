// The network extension: which of the program's hooks does what for matches between machines and their recordings.
#pragma once

namespace zq::app {

struct Extension;

inline constexpr const char* netgame_extension_name = "zq-app-netgame";
void zq_extension_init_netgame(Extension& extension);

}  // namespace zq::app
