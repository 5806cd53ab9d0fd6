// Waiting: with a deadline, and with a clock that a test can put forward.
#pragma once

#include <atomic>
#include <chrono>
#include <memory>

#include "network/relay/relay-client.h"

namespace zq::test {

template <class Pump, class Done>
[[nodiscard]] bool pump_until(Pump pump, Done done) {
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes{3};
  while (!done()) {
    if (std::chrono::steady_clock::now() > deadline) return false;
    pump();
  }
  return true;
}

// It moves only when it is told to, so that no time-out depends on how busy the machine is.
// Who reads it may outlive the test, as a farewell does that nobody answers.
struct TestClock {
  std::shared_ptr<std::atomic<i64>> milliseconds = std::make_shared<std::atomic<i64>>(1000);

  void advance(std::chrono::milliseconds step) { *milliseconds += step.count(); }
  kry::network::RelayClock reader() {
    return [now = milliseconds] { return std::chrono::steady_clock::time_point{std::chrono::milliseconds{*now}}; };
  }
};

}  // namespace zq::test
