// The half of "transport" that asks a POSIX system.
#ifndef _WIN32
#include <poll.h>
#include <sys/random.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <cerrno>

#include "control/transport.h"

namespace zq::app::local_control {
namespace {

namespace fs = std::filesystem;

constexpr int waiting_clients = 16;

// Nonblocking, so that connecting, reading and writing return at once, and closed on exec, so that
// programs started from here don't inherit the connection.
Descriptor new_socket() { return Descriptor{socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)}; }

// By way of the folder that was checked: its path may be longer than an address can hold, or be renamed meanwhile.
std::optional<sockaddr_un> address_in(const PrivateFolder& folder, const std::string& name) {
  // Handle 7 and the name "a.sock" give "/proc/self/fd/7/a.sock", which is 22 characters however
  // deep the folder lies.
  const std::string path = "/proc/self/fd/" + std::to_string(folder.descriptor().handle()) + '/' + name;
  sockaddr_un address{};
  // An equal length is refused too, because the last byte has to stay zero: `copy` writes no
  // terminator, and `lstat` reads the path as a C string.
  if (path.size() >= sizeof address.sun_path) return std::nullopt;
  address.sun_family = AF_UNIX;
  path.copy(address.sun_path, path.size());
  return address;
}

// The process at the other end, if it is this user's.
std::optional<pid_t> own_peer(const Descriptor& socket) {
  // The kernel fills this in, not the peer. For a client it describes the process that called
  // `listen`, for a server the one that called `connect`.
  ucred peer{};
  socklen_t size = sizeof peer;
  if (getsockopt(socket.handle(), SOL_SOCKET, SO_PEERCRED, &peer, &size) != 0 || size != sizeof peer) return {};
  if (peer.uid != geteuid()) return {};
  return peer.pid;
}

// Reads `errno`, so it has to be handed the result of the system call directly, with nothing in
// between. A count of 0 means the end, so callers pass neither an empty buffer nor empty bytes.
Transfer transfer_of(ssize_t count) {
  using enum Transfer::Status;
  if (count > 0) return {moved, static_cast<std::size_t>(count)};
  if (count == 0 || errno == EPIPE || errno == ECONNRESET) return {ended};
  return {errno == EAGAIN || errno == EINTR ? later : failed};
}

}  // namespace

ControlStream ControlStream::connect(const fs::path& socket_path, const fs::path& executable) {
  const auto folder = PrivateFolder::open(socket_path.parent_path(), false);
  const auto address = folder ? address_in(*folder, socket_path.filename()) : std::nullopt;
  struct stat status;
  // `lstat` doesn't follow a symbolic link, so a link to a socket elsewhere is refused.
  if (!address || lstat(address->sun_path, &status) != 0 || !S_ISSOCK(status.st_mode)) return ControlStream{};
  Descriptor socket = new_socket();
  // A Unix socket connects at once or fails, even when nonblocking, so there is no pending state
  // to wait for.
  if (::connect(socket.handle(), reinterpret_cast<const sockaddr*>(&*address), sizeof *address) != 0) {
    return ControlStream{};
  }
  const auto server = own_peer(socket);
  // Asked after connecting, because only then is it known who serves the socket, and before the
  // caller can send a byte.
  if (!server || (!executable.empty() && !same_user_process(static_cast<u64>(*server), executable))) {
    return ControlStream{};
  }
  return ControlStream{std::move(socket)};
}

Transfer ControlStream::receive(std::span<char> buffer) const {
  return transfer_of(recv(socket_.handle(), buffer.data(), buffer.size(), 0));
}

Transfer ControlStream::send(std::string_view bytes) const {
  // Without MSG_NOSIGNAL, writing to a peer that has closed would raise SIGPIPE, which ends the
  // program by default. This way it becomes EPIPE and so `ended`.
  return transfer_of(::send(socket_.handle(), bytes.data(), bytes.size(), MSG_NOSIGNAL));
}

u64 ControlStream::peer_process() const { return static_cast<u64>(own_peer(socket_).value_or(0)); }

// Closes one direction only: the peer reads to the end of what was sent, and its answer can still
// be received.
void ControlStream::end_sending() const { shutdown(socket_.handle(), SHUT_WR); }

bool ControlStream::peer_gone() const {
  // No events are asked for, yet `poll` reports a hangup or an error anyway. A peer that has
  // merely ended its sending doesn't count as gone.
  pollfd asked{socket_.handle(), 0, 0};
  return poll(&asked, 1, 0) > 0;
}

bool ControlStream::wait(i32 milliseconds, bool for_sending) const {
  // Reading is watched even when waiting to send, so an early answer or a hangup ends the wait as
  // well. True therefore doesn't promise room to write.
  pollfd asked{socket_.handle(), static_cast<short>(for_sending ? POLLIN | POLLOUT : POLLIN), 0};
  return poll(&asked, 1, milliseconds) > 0;
}

int ControlListener::listen(const PrivateFolder& folder, const std::string& name) {
  const auto address = address_in(folder, name);
  if (!address) return ENAMETOOLONG;
  Descriptor socket = new_socket();
  // The file is born with the socket's own mode, whatever the umask allows.
  if (!socket || fchmod(socket.handle(), S_IRUSR | S_IWUSR) != 0 ||
      bind(socket.handle(), reinterpret_cast<const sockaddr*>(&*address), sizeof *address) != 0) {
    return errno;
  }
  if (::listen(socket.handle(), waiting_clients) != 0) {
    // Saved first, because removing the file may change `errno`. The file has to go since `bind`
    // has already created it.
    const int error = errno;
    folder.remove(name);
    return error;
  }
  // Taken over only once it listens, so a failed call leaves the listener as it was.
  socket_ = std::move(socket);
  return 0;
}

bool ControlListener::deserted(const PrivateFolder& folder, const std::string& name) {
  const auto address = address_in(folder, name);
  struct stat status;
  if (!address || lstat(address->sun_path, &status) != 0 || !S_ISSOCK(status.st_mode)) return false;
  const Descriptor socket = new_socket();
  // Only a refusal proves that nobody listens. A live server with a full queue answers EAGAIN, and
  // its socket must not be taken for a leftover.
  return ::connect(socket.handle(), reinterpret_cast<const sockaddr*>(&*address), sizeof *address) != 0 &&
         errno == ECONNREFUSED;
}

std::optional<ControlStream> ControlListener::accept() const {
  // The flags are given again because on Linux an accepted socket doesn't inherit them from the
  // listening one.
  Descriptor client{accept4(socket_.handle(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC)};
  if (!client) return std::nullopt;
  char first;
  // The peek leaves the byte for the first `receive`. It gives 0 only when the client has ended
  // without sending anything; a client that is merely silent gives -1 and is kept.
  if (!own_peer(client) || recv(client.handle(), &first, 1, MSG_PEEK) == 0) return ControlStream{};
  return ControlStream{std::move(client)};
}

u32 sockets_with_news(std::span<const Descriptor* const> sockets) {
  pollfd asked[32];
  const std::size_t count = std::min(sockets.size(), std::size(asked));
  for (std::size_t i = 0; i < count; ++i) asked[i] = {sockets[i]->handle(), POLLIN, 0};
  if (poll(asked, count, 0) <= 0) return 0;
  u32 news = 0;
  // Any event counts, a hangup or an error included. News on the first and third sockets gives 1 |
  // 4 = 5.
  for (std::size_t i = 0; i < count; ++i) news |= u32{asked[i].revents != 0} << i;
  return news;
}

// `getentropy` refuses more than 256 bytes in one call.
bool random_bytes(std::span<u8> bytes) { return getentropy(bytes.data(), bytes.size()) == 0; }

u32 user_number() { return geteuid(); }

bool same_user_process(u64 pid, const fs::path& executable) {
  const std::string process = "/proc/" + std::to_string(pid);
  struct stat owner, running, named;
  // A process that has ended has no program any more, even while nobody has waited for it.
  if (stat(process.c_str(), &owner) != 0 || owner.st_uid != geteuid()) return false;
  if (stat((process + "/exe").c_str(), &running) != 0) return false;
  if (executable.empty()) return true;
  // Compares the file itself, not its path: another spelling or a link still matches, while a new
  // file put in place of the running one doesn't.
  return stat(executable.c_str(), &named) == 0 && named.st_dev == running.st_dev && named.st_ino == running.st_ino;
}

std::optional<i64> last_write_nanoseconds(const Descriptor& file) {
  struct stat status;
  if (fstat(file.handle(), &status) != 0) return std::nullopt;
  return i64{status.st_mtim.tv_sec} * 1'000'000'000 + status.st_mtim.tv_nsec;
}

}  // namespace zq::app::local_control
#endif
