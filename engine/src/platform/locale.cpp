/*
 * Collects language tags, either from SDL or from environment variables, in the order in which the
 * source gives them. Both ways pass each tag through one filter that trims it and drops blanks,
 * duplicates and the neutral locales. At most 16 are kept, the earliest ones.
 */
#include "platform/locale.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <memory>
#include <string_view>

namespace zq::platform::locale {
namespace {

constexpr std::size_t most_tags = 16;

void add(std::vector<std::string>& tags, std::string_view tag) {
  const auto first = tag.find_first_not_of(" \t");
  if (first == tag.npos) return;
  tag = tag.substr(first, tag.find_last_not_of(" \t") - first + 1);
  // Encoding and modifier are cut off for this test alone: "C.UTF-8" is dropped as "C", while
  // "de_AT.UTF-8" is kept whole.
  const std::string_view name = tag.substr(0, tag.find_first_of(".@"));
  if (name.empty() || name == "C" || name == "POSIX") return;
  if (tags.size() < most_tags && std::find(tags.begin(), tags.end(), tag) == tags.end()) tags.emplace_back(tag);
}

}  // namespace

std::vector<std::string> preferred_locales() {
  std::vector<std::string> tags;
  int count = 0;
  // The array belongs to the caller, so SDL_free releases it however the function is left. If SDL
  // returns null, the loop does not run.
  const std::unique_ptr<SDL_Locale*, void (*)(void*)> locales{SDL_GetPreferredLocales(&count), SDL_free};
  for (int i = 0; locales && i < count; ++i) {
    const SDL_Locale& locale = *locales.get()[i];
    if (!locale.language || !*locale.language) continue;
    const bool has_country = locale.country && *locale.country;
    add(tags, has_country ? std::string{locale.language} + "-" + locale.country : std::string{locale.language});
  }
  return tags;
}

// Not called by the engine.
std::vector<std::string> environment_locales(
    const std::function<std::optional<std::string>(const char* variable)>& read) {
  std::vector<std::string> tags;
  const std::string list = read("LANGUAGE").value_or("");
  // An end without a colon is the length of the list. "de:en" gives the pieces 0 to 2 and 3 to 5,
  // then start is 6 and the loop ends. Empty pieces are dropped by the filter.
  for (std::size_t start = 0; start <= list.size();) {
    const std::size_t end = std::min(list.find(':', start), list.size());
    add(tags, std::string_view{list}.substr(start, end - start));
    start = end + 1;
  }
  for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) add(tags, read(variable).value_or(""));
  return tags;
}

}  // namespace zq::platform::locale
