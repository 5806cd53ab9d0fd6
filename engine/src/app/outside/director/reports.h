// What the director's runs tell whoever has started them.
#pragma once

#include <chrono>
#include <string>

#include "formats/documents/director-script.h"

namespace zq::app {

[[gnu::format(printf, 1, 2)]] void director_line(const char* format, ...);  // standard output, at once
void director_warning(const std::string& text);
void director_error(const std::string& text);

std::string diagnostic_text(const std::string& label, const formats::zqscript::Diagnostic& diagnostic);
std::string with_cause(const std::string& text, const char* cause);  // which may be null

struct Stopwatch {
  std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
  f64 seconds() const { return std::chrono::duration<f64>(std::chrono::steady_clock::now() - start).count(); }
};

}  // namespace zq::app
