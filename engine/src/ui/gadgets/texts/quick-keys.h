// Quick keys: the letters under which buttons can be pressed.
#pragma once

#include <string_view>

#include "base/numbers.h"

namespace zq::ui::gui_input {

enum class QuickKeySource : u8 { none, own, caption };
// Where a button's quick key comes from. `own`: it has one that the caption doesn't change.
QuickKeySource caption_quick_key(u32 attribs, u8 own, std::string_view caption);

// The first character of the caption that isn't a space and that no other gadget has, in any case; 0 when there is
// none.
char free_quick_key(std::string_view caption, std::string_view keys_in_use);

}  // namespace zq::ui::gui_input
