// What a mod changes in the layout of the game's data: its folders, and which archives are mounted.
#pragma once

#include "assets/store/asset-store.h"
#include "data/data-layout.h"

namespace zq::data::mod_profile {
struct ModProfile;
}

namespace zq::app {

// Null is the game itself.
data::defs::DataLayout data_layout_of(const data::mod_profile::ModProfile* profile);
DiscoveryPlan discovery_plan_of(const data::mod_profile::ModProfile* profile);

}  // namespace zq::app
