// The half of "detached program" that asks a POSIX system.
#ifndef _WIN32
#include <fcntl.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "base/ascii.h"
#include "platform/processes/detached-program.h"

namespace zq::platform {
namespace {

// What the two children tell through the pipe, which closes by itself when the program starts.
struct Report {
  // Far smaller than PIPE_BUF, so each record enters the pipe in one piece and two writers cannot
  // mix theirs.
  int process = 0, error = 0;
};

// _exit skips the exit handlers and the unflushed stdio buffers that fork copied from the parent.
[[noreturn]] void report_and_end(int pipe, Report report) {
  _exit(write(pipe, &report, sizeof report) == sizeof report ? 0 : 1);
}

// The pointers hold only while `words` and its strings stay unchanged and alive.
std::vector<char*> pointers_to(std::vector<std::string>& words) {
  std::vector<char*> pointers;
  for (std::string& word : words) pointers.push_back(word.data());
  pointers.push_back(nullptr);
  return pointers;
}

std::vector<std::string> environment_with(const std::vector<std::string>& given) {
  std::vector<std::string> all = given;
  for (char** entry = environ; *entry; ++entry) {
    // The name keeps its "=", so a given "Path=/opt" replaces our "PATH=/bin" but leaves
    // "PATHEXT=x" alone.
    const std::string_view line = *entry, name = line.substr(0, line.find('=') + 1);
    const auto replaces = [&](std::string_view one) { return base::same_letters(one.substr(0, name.size()), name); };
    if (std::ranges::none_of(given, replaces)) all.emplace_back(line);
  }
  return all;
}

// Between fork and exec nothing may allocate.
[[noreturn]] void become_program(char** words, char** environment, const char* folder, int pipe) {
  // Blocked signals stay blocked across exec, so the mask is emptied for the new program.
  sigset_t none;
  sigemptyset(&none);
  sigprocmask(SIG_SETMASK, &none, nullptr);
  signal(SIGPIPE, SIG_DFL);
  dup2(open("/dev/null", O_RDONLY), STDIN_FILENO);
  // Marks the files instead of closing them, so the pipe can still report a failed chdir or
  // execve.
  close_range(STDERR_FILENO + 1, ~0u, CLOSE_RANGE_CLOEXEC);
  if (!*folder || chdir(folder) == 0) execve(words[0], words, environment);
  report_and_end(pipe, {0, errno});
}

}  // namespace

int start_detached(const std::filesystem::path& program, const std::vector<std::string>& arguments,
                   const std::filesystem::path& folder, int& error, const std::vector<std::string>& environment) {
  std::error_code failure;
  std::vector<std::string> words = arguments, variables = environment_with(environment);
  // Made absolute against our own working folder, because the child changes folders before execve,
  // which does not search the path either.
  words.insert(words.begin(), std::filesystem::absolute(program, failure).string());
  if ((error = failure.value())) return 0;
  std::vector<char*> word_pointers = pointers_to(words), variable_pointers = pointers_to(variables);

  int ends[2];
  if (pipe2(ends, O_CLOEXEC) != 0) return error = errno, 0;
  // The child in the middle ends at once, so that the system adopts the program.
  const pid_t middle = fork();
  if (middle == 0) {
    setsid();
    // The second child is no session leader, so it cannot gain a controlling terminal by opening
    // one.
    const pid_t process = fork();
    if (process == 0) become_program(word_pointers.data(), variable_pointers.data(), folder.c_str(), ends[1]);
    report_and_end(ends[1], process < 0 ? Report{0, errno} : Report{process, 0});
  }
  if (middle < 0) error = errno;
  // While our writing end is open, the loop below would never see the end of the pipe.
  close(ends[1]);
  int process = 0;
  // Reports come in either order: say {4711, 0} from the middle child and, when execve fails, {0,
  // ENOENT} from the other. A successful exec closes the last writing end, so the loop ends once
  // the outcome is known.
  for (Report report;;) {
    const ssize_t size = read(ends[0], &report, sizeof report);
    if (size < 0 && errno == EINTR) continue;
    if (size != sizeof report) break;
    (report.error ? error : process) = report.error ? report.error : report.process;
  }
  close(ends[0]);
  while (middle > 0 && waitpid(middle, nullptr, 0) < 0 && errno == EINTR) continue;
  // Neither a number nor an error came, so the middle child ended without a report.
  if (!error && !process) error = ECHILD;
  return error ? 0 : process;
}

}  // namespace zq::platform
#endif
