// Typed keys: the numbers by which panels and dialogs hear of keys. Letters and signs have their own.
#pragma once

#include "base/numbers.h"

namespace zq::ui::typed_key {

inline constexpr i32 backspace = 8, tab = 9, enter = 13, escape = 27, space = 32;
inline constexpr i32 delete_forward = 239, home = 240, end = 241;

}  // namespace zq::ui::typed_key
