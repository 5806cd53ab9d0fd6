/*
 * Makes a key for comparing names by decoding the game text and folding each letter to a small one
 * without its mark.
 */
#include "present/text/reading-order.h"

#include "base/ascii.h"
#include "base/utf8.h"
#include "present/text/game-text.h"

namespace zq::present {
namespace {

// From U+00C0 on, what each letter is without its mark.
constexpr char32_t first_marked = 0xC0;
// One entry for each code point from U+00C0 to U+00FF: U+00C9 is entry 9, an "e".
constexpr std::string_view unmarked = "aaaaaaaceeeeiiiidnooooo*ouuuuytsaaaaaaaceeeeiiiidnooooo/ouuuuyty";

}  // namespace

std::string reading_order_key(std::string_view game_text) {
  const std::string text = decode_game_text(game_text, game_text_settings().utf8);
  std::string key;
  for (std::string_view rest = text; !rest.empty();) {
    const std::string_view before = rest;
    const auto letter = base::take_utf8(rest);
    // What can't be read as UTF-8 goes in unchanged, with all that follows it.
    if (!letter) return key.append(before);
    if (*letter >= first_marked && *letter < first_marked + unmarked.size()) {
      key += unmarked[*letter - first_marked];
    } else if (*letter < 0x80) {
      key += base::lower(static_cast<char>(*letter));
    } else {
      // The bytes just taken, as they stood.
      key.append(before.substr(0, before.size() - rest.size()));
    }
  }
  return key;
}

}  // namespace zq::present
