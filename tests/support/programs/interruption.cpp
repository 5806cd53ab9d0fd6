/*
 * Forks a child that runs the work under ptrace, and stops it at the entry and exit of each system
 * call. Entries that would change a file or folder are counted down, and at the chosen one the
 * child is killed before the kernel carries out the call. Threads are traced along with it, in one
 * process group.
 */
#include "support/programs/interruption.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/ptrace.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>

namespace zq::test {
namespace {

// Some architectures have only the forms that end in "at", hence the condition.
constexpr long changing_calls[] = {
#ifdef SYS_rename
    SYS_rename,    SYS_unlink,   SYS_rmdir,   SYS_mkdir,  SYS_link,      SYS_renameat,
#endif
    SYS_renameat2, SYS_unlinkat, SYS_mkdirat, SYS_linkat, SYS_utimensat, SYS_ftruncate};

bool about_to_change(pid_t thread) {
  __ptrace_syscall_info info{};
  if (ptrace(PTRACE_GET_SYSCALL_INFO, thread, sizeof info, &info) <= 0 || info.op != PTRACE_SYSCALL_INFO_ENTRY) {
    return false;
  }
  const auto call = static_cast<long>(info.entry.nr);
  // Opening changes something only when it may create or empty the file.
  if (call == SYS_openat) return (info.entry.args[2] & (O_CREAT | O_TRUNC)) != 0;
  if (call == SYS_write || call == SYS_pwrite64) return info.entry.args[0] > STDERR_FILENO;
  return std::ranges::count(changing_calls, call) != 0;
}

[[noreturn]] void be_watched(const std::function<bool()>& work) {
  bool done = false;
  try {
    // The group must exist and tracing be on before the stop, since the parent waits for that stop
    // and afterwards for the whole group.
    done = setpgid(0, 0) == 0 && ptrace(PTRACE_TRACEME, 0, 0, 0) == 0 && raise(SIGSTOP) == 0 && work();
  } catch (...) {
  }
  // Leaves without the exit handlers and stream buffers copied from the parent.
  _exit(done ? 0 : 1);
}

}  // namespace

Ending kill_before_change(int change, const std::function<bool()>& work) {
  const pid_t child = fork();
  if (child == 0) be_watched(work);
  int status = 0;
  if (child < 0 || waitpid(child, &status, 0) != child || !WIFSTOPPED(status)) return Ending::failed;
  ptrace(PTRACE_SETOPTIONS, child, 0, PTRACE_O_TRACECLONE | PTRACE_O_TRACESYSGOOD | PTRACE_O_EXITKILL);
  ptrace(PTRACE_SYSCALL, child, 0, 0);
  for (pid_t thread; (thread = waitpid(-child, &status, __WALL)) > 0;) {
    if (!WIFSTOPPED(status)) {
      if (thread == child) break;
      continue;
    }
    const int signal = WSTOPSIG(status);
    const bool at_call = signal == (SIGTRAP | 0x80);
    // With change 2 the first two changes leave 1 and 0, and the third is the one killed, leaving
    // -1, which the end of the function recognises.
    if (at_call && about_to_change(thread) && change-- == 0) {
      kill(child, SIGKILL);
    } else {
      // Stops that belong to tracing are swallowed; other signals are passed on to the thread.
      ptrace(PTRACE_SYSCALL, thread, 0, at_call || signal == SIGTRAP || signal == SIGSTOP ? 0L : long{signal});
    }
  }
  if (change < 0) return Ending::killed;
  return WIFEXITED(status) && WEXITSTATUS(status) == 0 ? Ending::finished : Ending::failed;
}

}  // namespace zq::test
