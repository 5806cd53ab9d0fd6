// Unit order: the order that one unit receives, by the number that other programs know it by.
#pragma once

#include <string>

#include "base/numbers.h"

namespace zq::sim::gameplay_input {

enum class UnitOrder : u8 { none };

UnitOrder unit_order_of(u8 kind);
u8 unit_order_kind(UnitOrder order);
std::string unit_order_name(UnitOrder order);

}  // namespace zq::sim::gameplay_input
