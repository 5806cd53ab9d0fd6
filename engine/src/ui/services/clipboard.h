// Clipboard: what the player has copied elsewhere, for fields that he types into, and the keys that such fields share.
#pragma once

#include <string>

#include "base/numbers.h"

namespace zq::ui::services {

// Control or Command with V, or Shift with Insert, in SDL's numbers.
bool pastes(i32 key, u16 modifiers);
// The first line, in UTF-8; empty when the clipboard holds no text.
std::string clipboard_line();

}  // namespace zq::ui::services
