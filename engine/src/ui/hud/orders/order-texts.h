// Order texts: what players read on the button of an order and about it.
#pragma once

#include <string_view>

#include "data/order-command.h"

namespace zq::ui::hud {

struct OrderTexts {
  sim::gameplay_input::OrderCommand command = {};
  const char* prompt = "";          // while the order waits for its click
  std::string_view label = {};      // on the engine's own buttons
  std::string_view help = {};       // of the button
  std::string_view ring_help = {};  // of its place in the ring that opens where a finger is held
};
const OrderTexts& order_texts(sim::gameplay_input::OrderCommand command);  // empty ones where there are none

}  // namespace zq::ui::hud
