// Settings without effect: those that change nothing on this machine or in this game, so that their dialog leaves them
// out.
#pragma once

#include <vector>

#include "ui/engine-settings/dialog/dialog-records.h"
#include "ui/engine-settings/dialog/setting-table.h"

namespace zq::app {

class Runtime;

std::vector<ui::engine_settings::Setting> settings_without_effect(
    Runtime&, const ui::engine_settings::AccelerationStatus& drawing);
std::vector<ui::engine_settings::Setting> mod_options_without_effect(Runtime&);

}  // namespace zq::app
