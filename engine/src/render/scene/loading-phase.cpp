/*
 * Times one loading step by the life of an object: the constructor prints a begin line, the
 * destructor an end line with the elapsed milliseconds. Each is flushed at once, so the begin line
 * shows while the step still runs.
 */
#include "render/scene/loading-phase.h"

#include <cstdio>

#include "platform/environment.h"

namespace kry::render {

LoadingPhase::LoadingPhase(std::string_view name, bool enabled) {
  if (!enabled || zq::platform::environment_value("KRY_PROFILE_LOADING") != "1") return;
  name_ = name;
  started_ = std::chrono::steady_clock::now();
  std::printf("loading phase=%s event=begin\n", name_.c_str());
  std::fflush(stdout);
}

LoadingPhase::~LoadingPhase() {
  if (name_.empty()) return;
  const std::chrono::duration<double, std::milli> elapsed = std::chrono::steady_clock::now() - started_;
  std::printf("loading phase=%s event=end elapsed_ms=%g\n", name_.c_str(), elapsed.count());
  std::fflush(stdout);
}

}  // namespace kry::render
