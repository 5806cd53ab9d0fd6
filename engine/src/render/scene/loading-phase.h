// The renderer's loading phases: how long a slow step takes, told when KRY_PROFILE_LOADING is 1.
#pragma once

#include <chrono>
#include <string>
#include <string_view>

namespace kry::render {

class LoadingPhase {
 public:
  explicit LoadingPhase(std::string_view name, bool enabled = true);
  LoadingPhase(const LoadingPhase&) = delete;
  LoadingPhase& operator=(const LoadingPhase&) = delete;
  ~LoadingPhase();

 private:
  std::string name_;  // empty: nothing is told
  std::chrono::steady_clock::time_point started_;
};

}  // namespace kry::render
