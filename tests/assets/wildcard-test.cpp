/*
 * Runs match_wildcard over a table of names and patterns.
 */
#include "assets/wildcard.h"

#include <gtest/gtest.h>

namespace zq {
namespace {

using namespace std::string_view_literals;

TEST(Wildcard, MatchesNames) {
  // In "*ab?" the star must give up its first try and take "abc". A second star in a row needs a
  // character of its own. '[' and '{' differ by the same bit as upper and lower case letters, yet
  // must not match. Both strings end at a null character.
  const struct {
    std::string_view text, pattern;
    bool matches;
  } cases[] = {
      {"maps.hpi", "*.HPI", true},
      {"maps.hpi.bak", "*.hpi", false},
      {".hpi", "*.hpi", true},
      {"a.hpi.hpi", "*.hpi", true},
      {"rev31.gp3", "REV31.GP3", true},
      {"rev31.gp3", "rev31", false},
      {"abc", "a?c", true},
      {"ac", "a?c", false},
      {"abcabd", "*ab?", true},
      {"guis/a/b.gui", "guis/*.gui", true},
      {"", "", true},
      {"", "*", true},
      {"a", "a*", true},
      {"a", "", false},
      {"", "?", false},
      {"", "**", false},
      {"a", "a**", false},
      {"ab", "a**", true},
      {"a*b", "a*b", true},
      {"[", "{", false},
      {"a\0b"sv, "a", true},
      {"ab", "a*\0x"sv, true},
  };
  for (const auto& c : cases) EXPECT_EQ(match_wildcard(c.text, c.pattern), c.matches) << c.text << " by " << c.pattern;
}

}  // namespace
}  // namespace zq
