#include "assets/wildcard.h"

#include <algorithm>
#include <array>

#include "base/ascii.h"
#include "base/numbers.h"

namespace zq {

// Follows every way in which the pattern can stand for the text at once, up to a hundred of them. Players' mods
// were written against this matcher, so its odd corners stay: two stars at the end want at least one byte.
bool match_wildcard(std::string_view text, std::string_view pattern) {
  text = text.substr(0, text.find('\0'));
  pattern = pattern.substr(0, pattern.find('\0'));

  std::array<u64, 100> places{};  // in the pattern
  u64 count = 1;
  for (const char byte : text) {
    for (u64 i = 0; i < count;) {
      const u64 at = places[i];
      if (at < pattern.size() && (pattern[at] == '?' || base::lower(pattern[at]) == base::lower(byte))) {
        ++places[i++];
      } else if (at < pattern.size() && pattern[at] == '*') {
        if (count < places.size()) places[count++] = at + 1;
        ++i;
      } else {
        if (count == 1) return false;
        std::copy(places.begin() + i + 1, places.begin() + count, places.begin() + i);
        --count;
      }
    }
  }
  return std::any_of(places.begin(), places.begin() + count,
                     [&](u64 at) { return at == pattern.size() || (at + 1 == pattern.size() && pattern[at] == '*'); });
}

}  // namespace zq
