// Click aim: whom a pad's click means in the middle of a fight.
#pragma once

#include "app/controls/touch/touch-state.h"

namespace zq::app::pad_access {

// One's own may drive out from under the pointer between the line above the field and the press. So an attack that the
// line has told of a moment ago is still what the press means, as long as that enemy lives.
enum class AskedBy : u8 { hint, press };

// Of the button that selects and gives orders. Without an army there is none, and a click that just misses a unit may
// mean it. 0: an army is selected, and the click means exactly what lies there.
std::optional<u16> enemy_of_click(Runtime&, FramePoint pointer, AskedBy who);

}  // namespace zq::app::pad_access
