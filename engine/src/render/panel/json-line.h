// One line of JSON for a report on cameras, written member by member.
#pragma once

#include <iomanip>
#include <sstream>
#include <string>
#include <tuple>
#include <utility>

#include "render/scene/math.h"

namespace kry::render {

// Numbers have nine digits; one that is not finite, and a value that is missing, are null.
class JsonLine {
 public:
  JsonLine() {
    out_.imbue(std::locale::classic());
    out_ << std::boolalpha << std::setprecision(9);
  }

  template <class Value>
  JsonLine& add(std::string_view key, const Value& value) {
    out_ << (out_.tellp() > 0 ? ",\"" : "\"") << key << "\":";
    write(value);
    return *this;
  }
  std::string text() const { return '{' + out_.str() + '}'; }

 private:
  void write(const JsonLine& object) { out_ << object.text(); }
  void write(const char* text) { write(std::string_view{text}); }
  // Names of the game's data are of no known encoding: a byte beyond ASCII counts as Latin-1.
  void write(std::string_view text) {
    constexpr std::string_view digits = "0123456789abcdef";
    out_ << '"';
    for (const unsigned char letter : text) {
      if (letter < ' ' || letter > '~')
        out_ << "\\u00" << digits[letter / 16] << digits[letter % 16];
      else
        out_ << (letter == '"' || letter == '\\' ? "\\" : "") << letter;
    }
    out_ << '"';
  }
  void write(Vec2 v) { write(std::array{v.x, v.y}); }
  void write(Vec3 v) { write(std::array{v.x, v.y, v.z}); }
  void write(std::integral auto number) { out_ << number; }
  void write(std::floating_point auto number) { std::isfinite(number) ? out_ << number : out_ << "null"; }

  template <class Value>
  void write(const std::optional<Value>& value) {
    if (value) return write(*value);
    out_ << "null";
  }

  template <std::ranges::range Values>
  requires(!std::is_array_v<Values>) void write(const Values& values) {
    const char* before = "";
    out_ << '[';
    for (const auto& value : values) out_ << std::exchange(before, ","), write(value);
    out_ << ']';
  }

  template <class... Values>
  void write(const std::tuple<Values...>& values) {
    const char* before = "";
    out_ << '[';
    std::apply([&](const auto&... value) { ((out_ << std::exchange(before, ","), write(value)), ...); }, values);
    out_ << ']';
  }

  std::ostringstream out_;
};

}  // namespace kry::render
