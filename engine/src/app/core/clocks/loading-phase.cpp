/*
 * Prints a begin line and an end line to standard output around a step of work, the latter with
 * the elapsed milliseconds. The constructor starts the clock only for an active phase; an explicit
 * finish() or the destructor, whichever comes first, ends it.
 */
#include "app/core/clocks/loading-phase.h"

#include <cstdio>
#include <cstdlib>
#include <exception>
#include <string_view>
#include <utility>

namespace zq::app {
namespace {

void end_line(const std::string& detail) {
  if (!detail.empty()) std::printf(" detail=%s", detail.c_str());
  std::printf("\n");
  std::fflush(stdout);
}

}  // namespace

bool loading_is_profiled() {
  // Read once, at the first call; later changes to the environment have no effect.
  static const bool profiled = [] {
    const char* value = std::getenv("KRY_PROFILE_LOADING");
    return value && std::string_view{value} == "1";
  }();
  return profiled;
}

LoadingPhase::LoadingPhase(const char* name, bool enabled, std::string detail)
    : name_(name), detail_(std::move(detail)), exceptions_(std::uncaught_exceptions()) {
  if (!enabled || !loading_is_profiled()) return;
  active_ = true;
  started_ = std::chrono::steady_clock::now();
  std::printf("loading phase=%s event=begin", name_);
  end_line(detail_);
}

void LoadingPhase::finish() noexcept {
  // Clearing the flag here keeps the destructor from printing a second end line after an explicit
  // finish().
  if (!std::exchange(active_, false)) return;
  const std::chrono::duration<double, std::milli> elapsed = std::chrono::steady_clock::now() - started_;
  // Counts are compared, rather than tested for zero, so that a phase begun while another
  // exception is already unwinding still reports "returned" when it ends normally.
  std::printf("loading phase=%s event=end elapsed_ms=%g status=%s", name_, elapsed.count(),
              std::uncaught_exceptions() > exceptions_ ? "exception" : "returned");
  end_line(detail_);
}

}  // namespace zq::app
