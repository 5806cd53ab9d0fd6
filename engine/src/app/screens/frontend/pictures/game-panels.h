// Which panels are still the game's own, and which a mod brings.
#pragma once

#include <string>

namespace zq {
class AssetStore;
}

namespace zq::app {

class Runtime;
struct Options;

bool mod_brings(const Options&, AssetStore&, const std::string& file);  // a new one, or in place of the game's
bool mod_brings_panel(Runtime&, const std::string& name);               // its layout, its art or its picture

}  // namespace zq::app
