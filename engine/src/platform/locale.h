// Locale: the languages that the player's system is set to.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace zq::platform::locale {

// Tags such as "de-AT", best first.
std::vector<std::string> preferred_locales();

// From LANGUAGE, LC_ALL, LC_MESSAGES and LANG, as the reader gives them.
std::vector<std::string> environment_locales(
    const std::function<std::optional<std::string>(const char* variable)>& read);

}  // namespace zq::platform::locale
