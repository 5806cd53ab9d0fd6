// Refusal: a room request ends at the first thing that is wrong, with a sentence for the player.
#pragma once

#include <stdexcept>

namespace kry::network::windows {

inline void require(bool holds, const char* text) {
  if (!holds) throw std::runtime_error(text);
}

}  // namespace kry::network::windows
