// One line of JSON for a report, written member by member.
#pragma once

#include <array>
#include <cmath>
#include <concepts>
#include <iomanip>
#include <optional>
#include <ranges>
#include <sstream>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>

namespace zq::base {

// In quotes, and all that must not stand there escaped. The text is UTF-8.
std::string json_string(std::string_view text);

// A number that is not finite, and a value that is missing, are null.
class JsonLine {
 public:
  explicit JsonLine(int digits = 9) {  // of a number with a fraction
    out_.imbue(std::locale::classic());
    out_ << std::boolalpha << std::setprecision(digits);
  }

  template <class Value>
  JsonLine& add(std::string_view key, const Value& value) {
    out_ << (out_.tellp() > 0 ? "," : "") << json_string(key) << ':';
    write(value);
    return *this;
  }
  std::string text() const { return '{' + out_.str() + '}'; }

 private:
  void write(const JsonLine& object) { out_ << object.text(); }
  void write(const char* text) { write(std::string_view{text}); }
  void write(std::string_view text) { out_ << json_string(text); }
  void write(std::integral auto number) { out_ << number; }
  void write(std::floating_point auto number) { std::isfinite(number) ? out_ << number : out_ << "null"; }

  template <class Point>
  requires requires(Point p) { p.x + p.y; }
  void write(const Point& p) {
    if constexpr (requires { p.z; })
      write(std::array{p.x, p.y, p.z});
    else
      write(std::array{p.x, p.y});
  }

  template <class Value>
  void write(const std::optional<Value>& value) {
    if (value) return write(*value);
    out_ << "null";
  }

  template <std::ranges::range Values>
  requires(!std::convertible_to<const Values&, std::string_view>) void write(const Values& values) {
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

}  // namespace zq::base
