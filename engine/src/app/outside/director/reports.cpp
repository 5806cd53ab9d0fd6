/*
 * Prints the director's progress to standard output and its warnings and errors to standard error,
 * and words the faults found in scripts.
 */
#include "app/outside/director/reports.h"

#include <cstdarg>
#include <cstdio>

namespace zq::app {

void director_line(const char* format, ...) {
  std::fputs("director: ", stdout);
  std::va_list values;
  va_start(values, format);
  std::vprintf(format, values);
  va_end(values);
  std::fputc('\n', stdout);
  // Output into a pipe is buffered, so without this progress would appear late.
  std::fflush(stdout);
}

void director_warning(const std::string& text) { director_error("warning: " + text); }
void director_error(const std::string& text) { std::fprintf(stderr, "zaqmire: director: %s\n", text.c_str()); }

std::string diagnostic_text(const std::string& label, const formats::zqscript::Diagnostic& diagnostic) {
  std::string text = label + ": ";
  if (!diagnostic.path.empty()) text += diagnostic.path + " ";
  if (const auto& at = diagnostic.position; at.line)
    text += "(line " + std::to_string(at.line) + ", column " + std::to_string(at.column) + ") ";
  return text + diagnostic.message;
}

std::string with_cause(const std::string& text, const char* cause) {
  return cause && *cause ? text + ": " + cause : text;
}

}  // namespace zq::app
