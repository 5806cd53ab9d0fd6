// Code page: how the game's own texts are written, and how they become UTF-8.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/numbers.h"

namespace zq::base {

char32_t code_page_character(u8 byte);
std::optional<u8> code_page_byte(char32_t code_point);

// `utf8`: the game's texts may hold UTF-8, and what is sound in them stays.
std::string decode_game_text(std::string_view text, bool utf8);  // to UTF-8
std::string encode_game_text(std::string_view text, bool utf8);  // from UTF-8; what has no byte becomes "?"

}  // namespace zq::base
