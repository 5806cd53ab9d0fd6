// Multiplayer content: has the game what the screens for several machines need?
#pragma once

#include <string>

namespace zq {
class AssetStore;
}

namespace zq::app {

// Empty when it has, else why not. `list` is the file that lists the maps.
std::string inspect_multiplayer_content(const AssetStore& assets, const std::string& list);

}  // namespace zq::app
