// The state of modern dynamics in a saved game: one block of bytes that only the match understands, and its digest.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::data::persist {
struct Bank;
}

namespace zq::app::modern_save {

enum class Status : u8 { absent, loaded, refused };

struct SavedState {
  Status status = Status::absent;
  u64 configuration = 0;
  std::vector<u8> state;
  std::string refusal;  // for the player
};

// Writes nothing unless `enabled`. False for a state that is empty or too large.
bool write(data::persist::Bank& bank, bool enabled, u64 configuration, std::span<const u8> state);
SavedState read(data::persist::Bank& bank, bool allowed);

bool read_hex_word(std::string_view text, u64& word);  // exactly 16 digits

}  // namespace zq::app::modern_save
