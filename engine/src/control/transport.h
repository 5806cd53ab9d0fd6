// The control transport: a stream socket in an owner-only folder, between two processes of the same user.
// Only `wait` ever blocks.
#pragma once

#include <optional>
#include <span>

#include "content/files/owner-only.h"

namespace zq::app::local_control {

using kry::content::files::Descriptor;
using kry::content::files::PrivateFolder;

struct Transfer {
  enum class Status : u8 {
    moved,  // `bytes`, at least one
    later,  // nothing to read or no room to write
    ended,  // reading: the peer sends no more, but may still listen; writing: it listens no more
    failed,
  };
  Status status = Status::later;
  std::size_t bytes = 0;
};

class ControlStream {
 public:
  explicit ControlStream(Descriptor socket = Descriptor{}) : socket_(std::move(socket)) {}

  // The client's side. None unless the socket lies in an owner-only folder and is served by a process of this user
  // that runs `executable`; an empty path stands for any program.
  static ControlStream connect(const std::filesystem::path& socket_path, const std::filesystem::path& executable = {});

  explicit operator bool() const { return static_cast<bool>(socket_); }
  const Descriptor& descriptor() const { return socket_; }

  Transfer receive(std::span<char> buffer) const;
  Transfer send(std::string_view bytes) const;
  void end_sending() const;
  bool peer_gone() const;
  u64 peer_process() const;  // 0 when it is another user's
  // Until there is something to read, or room to write when `for_sending`; false when the time ran out.
  bool wait(i32 milliseconds, bool for_sending = false) const;

 private:
  Descriptor socket_;
};

class ControlListener {
 public:
  // Creates the socket `name`, which the caller removes in the end. Answers 0 or the system's error number.
  int listen(const PrivateFolder& folder, const std::string& name);
  // There is a socket of that name, and nobody listens any more: its program was killed.
  static bool deserted(const PrivateFolder& folder, const std::string& name);
  // Nothing when nobody waits. An empty stream for a client that has gone again or is another user's.
  std::optional<ControlStream> accept() const;
  const Descriptor& descriptor() const { return socket_; }

 private:
  Descriptor socket_;
};

// One question to the system for up to 32 sockets: bit n is set when the nth has a client, bytes or an end to take.
u32 sockets_with_news(std::span<const Descriptor* const> sockets);

bool random_bytes(std::span<u8> bytes);
u32 user_number();
// It runs, as this user, and from `executable` unless that is empty.
bool same_user_process(u64 pid, const std::filesystem::path& executable);
std::optional<i64> last_write_nanoseconds(const Descriptor& file);

}  // namespace zq::app::local_control
