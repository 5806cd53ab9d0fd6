// The half of "standard streams" that asks a POSIX system.
#ifndef _WIN32
#include <fcntl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/processes/standard-streams.h"
#include "platform/storage/log-files.h"

namespace zq::platform {
namespace {

// Terminals, sockets and devices such as /dev/null answer false, and so does a closed descriptor.
bool goes_to_file_or_pipe(int descriptor) {
  struct stat status;
  return fstat(descriptor, &status) == 0 && (S_ISREG(status.st_mode) || S_ISFIFO(status.st_mode));
}

}  // namespace

bool move_standard_streams(std::FILE* file) {
  // Text still in the buffers belongs to the old destination, so it must leave before the
  // descriptors change.
  std::fflush(stdout);
  std::fflush(stderr);
  // Numbered above the three standard streams, so it cannot take the place of one of them; it
  // serves to undo the first dup2 when the second fails.
  const int old_output = fcntl(STDOUT_FILENO, F_DUPFD_CLOEXEC, STDERR_FILENO + 1);
  bool moved = dup2(fileno(file), STDOUT_FILENO) >= 0;
  if (moved && dup2(fileno(file), STDERR_FILENO) < 0) {
    dup2(old_output, STDOUT_FILENO);
    moved = false;
  }
  if (old_output >= 0) close(old_output);
  if (moved) {
    std::setvbuf(stdout, nullptr, _IONBF, 0);
    std::setvbuf(stderr, nullptr, _IONBF, 0);
  }
  return moved;
}

// The copy still reaches the terminal after move_standard_streams has pointed standard error
// elsewhere.
int keep_terminal() { return isatty(STDERR_FILENO) ? fcntl(STDERR_FILENO, F_DUPFD_CLOEXEC, STDERR_FILENO + 1) : -1; }

void close_terminal(int descriptor) {
  if (descriptor >= 0) close(descriptor);
}

// The journal's socket has a name. Those between a program and what it has started, and reads, have none.
bool errors_are_unread() {
  // A closed descriptor or a device that is no terminal, such as /dev/null, counts as unread. For
  // an unnamed peer getpeername tells only the address family, so a longer size means a name; on a
  // plain file it fails, which gives false.
  struct stat status;
  if (fstat(STDERR_FILENO, &status) != 0 || (S_ISCHR(status.st_mode) && !isatty(STDERR_FILENO))) return true;
  sockaddr_storage reader;
  socklen_t size = sizeof reader;
  return getpeername(STDERR_FILENO, reinterpret_cast<sockaddr*>(&reader), &size) == 0 && size > sizeof(sa_family_t);
}

bool write_unbuffered(int descriptor, std::string_view text) {
  return write(descriptor, text.data(), text.size()) >= 0;
}

bool log_files::output_captured() { return goes_to_file_or_pipe(STDOUT_FILENO) || goes_to_file_or_pipe(STDERR_FILENO); }

}  // namespace zq::platform
#endif
