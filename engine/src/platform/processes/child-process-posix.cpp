// The half of "child process" that asks a POSIX system.
#ifndef _WIN32
#include <fcntl.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <utility>

#include "platform/processes/child-process.h"

namespace zq::platform {

// Ends and waits for a child still held from before, so one object stands for at most one process.
// `words` needs at least one entry, because the first names the program.
bool ChildProcess::start(const std::vector<std::string>& words, Input input, std::string& error) {
  finish();
  // A socket, because writing to a pipe that nobody reads would end this program.
  int ends[2] = {-1, -1};
  if (input == Input::written && socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) {
    error = std::strerror(errno);
    return false;
  }
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  if (input == Input::written) {
    // The copy made by dup2 lacks the close-on-exec mark of the pair, so it alone stays open in
    // the program.
    posix_spawn_file_actions_adddup2(&files, ends[1], STDIN_FILENO);
  } else {
    posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
  }
  posix_spawn_file_actions_addopen(&files, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);

  std::vector<char*> arguments;
  for (const std::string& word : words) arguments.push_back(const_cast<char*>(word.c_str()));  // never written to
  arguments.push_back(nullptr);
  pid_t process = 0;
  const int failure = posix_spawnp(&process, arguments.front(), &files, nullptr, arguments.data(), environ);
  posix_spawn_file_actions_destroy(&files);
  // With our copy of the child's end still open, writing to a child that has died would wait on a
  // full socket instead of failing.
  if (ends[1] >= 0) close(ends[1]);
  input_ = ends[0];
  if (failure) {
    end_input();
    error = std::strerror(failure);
    return false;
  }
  process_ = process;
  return true;
}

bool ChildProcess::write(std::span<const u8> bytes, std::string& error) {
  while (!bytes.empty()) {
    // The socket may take only a part: if 60 of 100 bytes go, the next round offers the other 40.
    const ssize_t sent = send(input_, bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (sent < 0 && errno == EINTR) continue;
    if (sent <= 0) {
      error = std::strerror(errno);
      return false;
    }
    bytes = bytes.subspan(static_cast<std::size_t>(sent));
  }
  return true;
}

void ChildProcess::end_input() {
  if (input_ >= 0) close(std::exchange(input_, -1));
}

i32 ChildProcess::finish() {
  // Must come before the wait, because a child that reads up to the end of its input would
  // otherwise never end.
  end_input();
  if (!running()) return -1;
  // Forgotten before the wait, so a later call, such as the destructor's, answers -1 at once.
  const pid_t process = std::exchange(process_, 0);
  int status = 0;
  while (waitpid(process, &status, 0) < 0) {
    if (errno != EINTR) return -1;
  }
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

}  // namespace zq::platform
#endif
