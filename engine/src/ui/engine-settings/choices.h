// Choices: the settings that are one of a few words.
#pragma once

#include "base/numbers.h"

namespace zq::ui::engine_settings {

enum class TouchDrag : u8 { automatic, box, scroll };
enum class TouchLatches : u8 { stay_on, one_action };
enum class ControlSize : u8 { standard, large, larger };

enum class PadScheme : u8 { trackpads, sticks };
enum class RightTrackpad : u8 { relative, absolute };
enum class PointerAcceleration : u8 { off, low, high };
enum class RightStick : u8 { zoom, pointer, nothing };
enum class GyroPointer : u8 { off, right_pad, right_stick, always };
enum class PadHaptics : u8 { off, light, strong };
enum class ButtonPrompts : u8 { automatic, steam_deck, xbox, playstation, nintendo, off };

// The value is the number of samples itself, so it needs no table to become one. Off is therefore
// 1 and not 0, and a zero-initialised AntiAliasing matches none of these names, unlike the enums
// above, where 0 is the first choice.
enum class AntiAliasing : u8 { off = 1, x2 = 2, x4 = 4, x8 = 8, x16 = 16 };  // samples a pixel

}  // namespace zq::ui::engine_settings
