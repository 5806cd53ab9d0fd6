// Unit order: the number by which other programs know a kind of order.
#pragma once

#include <string>

#include "base/numbers.h"

namespace zq::sim::gameplay_input {

enum class UnitOrder : u8 { none };

UnitOrder unit_order_of(u8 kind);
std::string unit_order_name(UnitOrder order);

}  // namespace zq::sim::gameplay_input
