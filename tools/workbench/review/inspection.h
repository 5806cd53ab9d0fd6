// Inspection: all that is known of a unit, as the text beside its picture.
#pragma once

#include "workbench/review/scripted-unit.h"

namespace kry::workbench {

std::string inspection_report(const ScriptedUnit& unit, bool compared);

}  // namespace kry::workbench
