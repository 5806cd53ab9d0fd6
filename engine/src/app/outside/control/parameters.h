// Parameters of control requests. What is wrong with them is thrown as `invalid_argument`.
#pragma once

#include <stdexcept>

#include "control/envelope.h"

namespace zq::app::local_control {

void accept_only(const Request& request, std::initializer_list<std::string_view> names);
i64 required_integer(const Request& request, std::string_view name);
i64 required_integer(const Request& request, std::string_view name, i64 least, i64 most, const char* complaint);
std::string required_text(const Request& request, std::string_view name);  // that names something installed

// Names of files, and messages that hold them, may be in the game's code page. What is UTF-8 already stays.
std::string as_utf8(std::string_view text);

// Answers "invalid_params" for an `invalid_argument`, and `code` for whatever else `work` throws.
template <class Work>
Result answer_or(std::string_view code, Work work) {
  try {
    return work();
  } catch (const std::invalid_argument& error) {
    return failure("invalid_params", as_utf8(error.what()));
  } catch (const std::exception& error) {
    return failure(code, as_utf8(error.what()));
  }
}

}  // namespace zq::app::local_control
