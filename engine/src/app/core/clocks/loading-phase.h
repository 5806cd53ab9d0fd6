// Loading phases: how long each step of a start takes, told on demand.
#pragma once

#include <chrono>
#include <string>

namespace zq::app {

// True when the environment variable KRY_PROFILE_LOADING is 1.
bool loading_is_profiled();

// Tells when it begins and when it ends, with whatever way it is left.
class LoadingPhase {
 public:
  explicit LoadingPhase(const char* name, bool enabled = true, std::string detail = {});
  ~LoadingPhase() { finish(); }
  LoadingPhase(const LoadingPhase&) = delete;
  LoadingPhase& operator=(const LoadingPhase&) = delete;
  void finish() noexcept;

 private:
  const char* name_;
  std::string detail_;
  int exceptions_;
  bool active_ = false;
  std::chrono::steady_clock::time_point started_;
};

}  // namespace zq::app
