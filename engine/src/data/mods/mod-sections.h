// Mod sections: where the value of a registry entry lies in a profile's tree.
#pragma once

#include "data/mods/mod-registry.h"

namespace zq::data::mod_profile {

// "layout.directories.units" lies in layout, in it directories, in it units. Hacks keep their full stops.
const Value* find_entry_value(const Value& root, const registry::Entry& entry);
Value& place_entry_value(Value& root, const registry::Entry& entry, Value value);

}  // namespace zq::data::mod_profile
