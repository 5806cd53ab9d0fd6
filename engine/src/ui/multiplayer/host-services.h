// What the screen host does for the battle room: clocks, sounds, pictures, the maps and the units of this machine.
#pragma once

#include "ui/multiplayer/screen-host.h"

namespace zq::ui::frontend_multiplayer {

// Once; the host stays where it is.
void bind_host_services(ScreenHost& host);
// The first map of the list, unless one is selected.
void select_default_map(ScreenHost& host);
// The units that this machine has, in entries from 1. `for_match`: only those whose model can be used, and their
// checksums cover their weapons, as the shooter's machine decides the damage.
std::vector<LobbyUnit> load_units(const AssetStore& assets, bool for_match = false);

}  // namespace zq::ui::frontend_multiplayer
