// One line of JSON for a report on cameras, written member by member.
#pragma once

#include <iomanip>
#include <sstream>
#include <string>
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
  void write(const char* word) { out_ << std::quoted(word); }  // of the program: it has no control characters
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

  std::ostringstream out_;
};

}  // namespace kry::render
