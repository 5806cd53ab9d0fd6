// Whom the sheet SELECT, the squads' buttons and a pad's buttons for them select.
#pragma once

#include "base/numbers.h"

namespace zq::app {
class Runtime;
}

namespace zq::app::touch_dispatch_access {

void select_item(Runtime&, u8 item);  // in the order of the sheet
void select_group(Runtime&, u8 group);
void store_group(Runtime&, u8 group);
void select_commander(Runtime&);

}  // namespace zq::app::touch_dispatch_access
