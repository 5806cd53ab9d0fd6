// Whom the sheet SELECT, the squads' buttons and a pad's buttons for them select.
#pragma once

#include "base/numbers.h"

namespace zq::app {
class Runtime;
}
namespace zq {
struct UnitDef;
}

namespace zq::app::touch_dispatch_access {

bool in_army(const UnitDef&);         // whoever moves and shoots; the commander stays at home, he builds
void select_item(Runtime&, u8 item);  // in the order of the sheet
void select_group(Runtime&, u8 group);
void store_group(Runtime&, u8 group);
void select_commander(Runtime&);
void switch_following(Runtime&);  // where the key goes on to the next selected unit, the button ends it
}  // namespace zq::app::touch_dispatch_access
