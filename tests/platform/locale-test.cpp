/*
 * Reads the wanted languages from made-up variables, passed in through a lookup function so that
 * the real environment plays no part.
 */
#include "platform/locale.h"

#include <gtest/gtest.h>

#include <map>

TEST(Locale, ReadsTheLanguagesOfTheEnvironment) {
  using Tags = std::vector<std::string>;
  // A repeated language is listed once, spaces are trimmed, and C and POSIX name no language. Of
  // the 17 entries in the last row 16 are kept.
  const struct {
    std::map<std::string, std::string> variables;
    Tags tags;
  } cases[] = {
      {{}, {}},
      {{{"LANGUAGE", "fr_FR.UTF-8:de"}, {"LANG", "de"}}, {"fr_FR.UTF-8", "de"}},
      {{{"LC_ALL", " en_GB "}, {"LC_MESSAGES", "C"}, {"LANG", "POSIX.UTF-8"}}, {"en_GB"}},
      {{{"LANGUAGE", "a:b:c:d:e:f:g:h:i:j:k:l:m:n:o:p:q"}},
       {"a", "b", "c", "d", "e", "f", "g", "h", "i", "j", "k", "l", "m", "n", "o", "p"}},
  };
  for (const auto& c : cases) {
    const Tags tags = zq::platform::locale::environment_locales([&](const char* name) -> std::optional<std::string> {
      const auto found = c.variables.find(name);
      return found == c.variables.end() ? std::nullopt : std::optional{found->second};
    });
    EXPECT_EQ(tags, c.tags);
  }
}
