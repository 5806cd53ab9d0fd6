// The words in which a unit visual pack's descriptor and meshes are written. All throw `PackRefusal`.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace kry::render {

class Tokens {
 public:
  explicit Tokens(std::string_view text) : rest_(text) {}

  std::string_view next();  // valid until the next call
  void expect(std::string_view keyword);
  std::uint32_t integer(std::uint32_t limit);
  float number(double limit);  // from -limit to limit
  void finish();

 private:
  void skip_blanks();
  std::string_view bare();
  std::string_view quoted();

  std::string_view rest_;
  std::string unescaped_;
};

}  // namespace kry::render
