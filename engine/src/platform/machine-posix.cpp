// The half of "machine" that asks a POSIX system.
#ifndef _WIN32
#include "platform/launchers/steam-deck.h"
#include "platform/machine.h"

namespace zq::platform {

bool running_on_raspberry_pi() { return model_file_names_raspberry_pi("/proc/device-tree/model"); }
bool running_on_linux() { return true; }
bool running_on_windows_before_vista() { return false; }
SteamDeckModel running_steam_deck_model() { return steam_deck_model_in("/sys/class/dmi/id"); }

}  // namespace zq::platform
#endif
