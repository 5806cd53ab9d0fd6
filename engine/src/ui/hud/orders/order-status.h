// Order status: what a unit is doing, in words.
#pragma once

#include "base/numbers.h"

namespace zq::ui::hud {

const char* order_status_text(u8 kind);  // "Ready" for an order of no known kind

}  // namespace zq::ui::hud
