/*
 * Reads values out of a request's parameters, and throws on a wrong one with a message meant for
 * the client.
 */
#include "app/outside/control/parameters.h"

#include <algorithm>

#include "present/text/game-text.h"

namespace zq::app::local_control {

void accept_only(const Request& request, std::initializer_list<std::string_view> names) {
  for (const Node& member : request.params.items) {
    // An unknown name is an error, so a misspelt optional parameter isn't silently ignored.
    if (!std::ranges::count(names, member.key)) throw std::invalid_argument("unknown parameter: " + member.key);
  }
}

i64 required_integer(const Request& request, std::string_view name) {
  const auto value = integer_value(find(request.params, name));
  if (!value) throw std::invalid_argument(std::string{name} + " must be an integer");
  return *value;
}

i64 required_integer(const Request& request, std::string_view name, i64 least, i64 most, const char* complaint) {
  const i64 value = required_integer(request, name);
  // Both limits are allowed values.
  if (value < least || value > most) throw std::invalid_argument(complaint);
  return value;
}

std::string required_text(const Request& request, std::string_view name) {
  constexpr std::size_t max_identifier_bytes = 255;
  // A missing parameter and one that isn't a string both become empty, and so get the same
  // complaint. The limit counts bytes, not characters.
  const std::string_view text = string_value(find(request.params, name)).value_or("");
  if (text.empty() || text.size() > max_identifier_bytes || text.find('\0') != text.npos) {
    throw std::invalid_argument(std::string{name} + " must be a nonempty installed identifier");
  }
  return std::string{text};
}

std::string as_utf8(std::string_view text) { return present::decode_game_text(text, true); }

}  // namespace zq::app::local_control
