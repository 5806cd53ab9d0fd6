/*
 * Puts a handler in front of the one already set for SIGINT and SIGTERM. It raises a flag that the
 * program polls, then passes the signal on.
 */
#include "app/core/runtime/end-signals.h"

#include <atomic>
#include <csignal>

namespace zq::app {
namespace {

using Handler = void (*)(int);

std::atomic<bool> signalled = false;

template <int number>
struct Watch {
  static inline std::atomic<Handler> of_sdl = nullptr;

  static void handle(int) {
    signalled = true;
    if (const Handler next = of_sdl) next(number);
  }

  // A signal that SDL has left alone stays as it is.
  static void install() {
    const Handler before = std::signal(number, handle);
    if (before == SIG_DFL || before == SIG_IGN) {
      std::signal(number, before);
    } else if (before != handle && before != SIG_ERR) {
      of_sdl = before;
    }
  }
};

}  // namespace

void watch_end_signals() {
  Watch<SIGINT>::install();
  Watch<SIGTERM>::install();
}

bool end_signalled() { return signalled; }

}  // namespace zq::app
