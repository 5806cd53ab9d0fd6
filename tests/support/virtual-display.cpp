/*
 * Starts Xvfb and learns from a pipe which display number it chose, waiting until it has written
 * one or closed its end.
 */
#include "support/virtual-display.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>

namespace zq::test {

VirtualDisplay::VirtualDisplay(int width, int height) {
  int ends[2];
  if (pipe(ends) != 0) return;
  // The pipe's writing end stays open across exec, so the server can be told its number.
  const std::string number = std::to_string(ends[1]);
  const std::string screen = std::to_string(width) + 'x' + std::to_string(height) + "x24";
  server_ = fork();
  if (server_ == 0) {
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    dup2(open("/dev/null", O_WRONLY), STDERR_FILENO);  // it tells of every display that is taken
    execlp("Xvfb", "Xvfb", "-displayfd", number.c_str(), "-screen", "0", screen.c_str(), "-nolisten", "tcp", "-noreset",
           static_cast<char*>(nullptr));
    _exit(127);
  }
  // With this copy open, the read below would never end if the server failed to start.
  close(ends[1]);
  char letter;
  while (read(ends[0], &letter, 1) == 1 && letter != '\n') name_ += letter;
  close(ends[0]);
  // "99" becomes ":99".
  if (!name_.empty()) name_.insert(0, 1, ':');
}

VirtualDisplay::~VirtualDisplay() {
  if (server_ <= 0) return;
  kill(server_, SIGKILL);
  waitpid(server_, nullptr, 0);
}

const VirtualDisplay& display_of_this_process() {
  // Never deleted, so the server ends by its death signal when the process does.
  static const VirtualDisplay& display = *new VirtualDisplay;
  static const bool named [[maybe_unused]] = setenv("DISPLAY", display.name().c_str(), 1) == 0;
  return display;
}

}  // namespace zq::test
