// Plants: trees and rocks where a battle wants them.
#pragma once

#include "sim/battles/battles.h"

namespace zq::test {

void plant(Field& field, std::string_view feature, i32 column, i32 row);

}  // namespace zq::test
