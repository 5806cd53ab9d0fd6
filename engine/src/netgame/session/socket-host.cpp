// Socket host: carries a session engine over TCP and UDP.
#include "netgame/session/socket-host.h"

#include <chrono>
#include <cstdio>
#include <list>
#include <random>

#include "netgame/lobby-net.h"
#include "netgame/session/engine.h"
#include "netgame/session/sockets.h"

namespace zq::netgame::sock {
namespace {

// Carries the engine's messages over non-blocking sockets, in one pass of `pump` after another.
// What the engine sends goes straight to a socket, or waits in the stream's `unsent`. What comes
// in is cut into messages, queued in `arrived` and handed on in order of arrival, once `delay_ms`
// has passed. A failing stream is marked as ended on the spot and taken out of the list later,
// when nobody walks it. All state sits in one SocketHost, which the callbacks get as `context`;
// `open` has to succeed before `pump` does anything.
constexpr std::size_t max_streams = 64;
constexpr std::size_t read_bytes_a_pump = 128 << 10;  // from one stream, so that no peer keeps the others waiting
constexpr int datagrams_a_pump = 512;
constexpr int accepts_a_pump = 16;
constexpr std::size_t max_datagram_bytes = 2048;
constexpr u32 stranger_patience_ms = 30000;
constexpr u32 call_patience_ms = 3000;  // a lost first packet is sent again after one second

// A machine is known by its IP address and the port at which it listens. Two machines share one stream, or have one
// each when both dialled at once; each is heard on a single stream, which nobody else can then claim. Where a firewall
// lets one of them only call, its call serves both.
struct Stream {
  // Empty after a call that failed, for as long as the peer may still call here.
  Socket socket;
  Address peer;         // the port is 0 until a caller has named it
  bool heard = false;   // the peer's messages come this way
  bool spoken = false;  // ours go this way
  bool begun = false;   // and some have left
  bool ended = false;
  // `opened_ms` is set only for streams that this machine dialled, `used_ms` also when a caller is
  // accepted or a message arrives.
  u32 used_ms = 0, opened_ms = 0;
  // `received` begins at a message boundary and holds what is not yet a whole message; `unsent`
  // keeps the order of sending.
  std::vector<u8> received, unsent;
};

struct Arrived {
  enum class Kind { stream, datagram, stream_closed } kind;
  Address from;
  std::vector<u8> bytes;
  u32 at_ms = 0;
};

struct SocketHost {
  dplay::Engine engine;
  HostConfig config;
  std::chrono::steady_clock::time_point began = std::chrono::steady_clock::now();
  Socket listener, datagrams, enumeration;
  std::list<Stream> streams;
  std::deque<Arrived> arrived;
  std::vector<u8> buffer = std::vector<u8>(read_bytes_a_pump);
  const char* error = "";
};

SocketHost& host_of(void* context) { return *static_cast<SocketHost*>(context); }

// The count wraps around at 2^32, so times are compared by unsigned subtraction, which needs the
// later time on the left.
u32 now_ms(void* context) {
  const SocketHost& host = host_of(context);
  if (host.config.now_ms) return host.config.now_ms(host.config.time_context);
  return static_cast<u32>((std::chrono::steady_clock::now() - host.began) / std::chrono::milliseconds{1});
}

// A null `role` accepts any stream of the peer. Ended streams are found too, until they are
// removed.
Stream* stream_with(SocketHost& host, const Address& peer, bool Stream::*role) {
  for (Stream& stream : host.streams)
    if (stream.peer == peer && (!role || stream.*role)) return &stream;
  return nullptr;
}

// The engine may not list the host as a machine yet, so the code that judges strangers and vain
// calls asks here as well.
bool is_joining(const SocketHost& host, const Address& peer) {
  return host.engine.state == dplay::EngineState::joining && peer == host.engine.host_address;
}

void end_stream(Stream& stream) {
  stream.ended = true;
  stream.unsent = {};
}

// The peer may still call, and then it hears what waits here.
void await_call(SocketHost& host, Stream& stream) {
  // A joining machine does not wait for a call from its host: the stream ends, and the engine
  // learns of it as a closed stream.
  if (is_joining(host, stream.peer)) return end_stream(stream);
  // The assignment swaps handles, and the temporary closes the old one. Whatever is in `unsent`
  // stays for `begin_hearing` to pick up.
  stream.socket = {};
}

void write_unsent(SocketHost& host, Stream& stream) {
  if (stream.unsent.empty()) return;
  // Without a socket the count is 0, not nothing: the bytes wait, and the limit below still
  // applies to them.
  const auto count = stream.socket ? send_bytes(stream.socket, stream.unsent) : 0;
  // Once bytes have gone either way the connection did exist, so its failure is final. Before
  // that, only our own call has failed.
  if (!count) return stream.begun || stream.heard ? end_stream(stream) : await_call(host, stream);
  stream.begun |= *count > 0;
  stream.unsent.erase(stream.unsent.begin(), stream.unsent.begin() + *count);
  if (stream.unsent.size() > max_unsent_bytes) end_stream(stream);
}

// Returns true when the bytes are sent or queued. It reuses a stream on which this machine already
// speaks, then any other stream of the peer, and dials only when there is none.
bool send_stream(void* context, const Address& to, const u8* bytes, std::size_t length) {
  SocketHost& host = host_of(context);
  Stream* stream = stream_with(host, to, &Stream::spoken);
  if (!stream) stream = stream_with(host, to, nullptr);
  if (!stream) {
    stream = &host.streams.emplace_back();
    stream->socket = connect_stream(host.config.local_ip, to);
    stream->peer = to;
    stream->opened_ms = now_ms(context);
    if (!stream->socket) await_call(host, *stream);
  }
  if (stream->ended) return false;
  stream->spoken = true;
  stream->used_ms = now_ms(context);
  // Bytes that already wait go first, and `pump` sends them when the socket can take more. Only
  // above the limit is a write tried at once, as the last chance before the stream ends.
  const bool was_stuck = !stream->unsent.empty();
  stream->unsent.insert(stream->unsent.end(), bytes, bytes + length);
  if (!was_stuck || stream->unsent.size() > max_unsent_bytes) write_unsent(host, *stream);
  return !stream->ended;
}

// 255.255.255.255 leaves by the default route alone, if there is one; the others may play on another network.
bool send_to_everybody(const SocketHost& host, u16 port, std::span<const u8> bytes) {
  std::vector<Address> networks{dplay::address_of(host.config.broadcast_ip, 0)};
  if (std::ranges::equal(host.config.broadcast_ip, dplay::everybody_ip))
    std::ranges::copy(broadcast_addresses(), std::back_inserter(networks));
  // One success is enough for true, but a success does not stop the loop: the remaining networks
  // are still tried.
  bool sent = false;
  for (const Address& network : networks)
    sent |= send_datagram_to(host.datagrams, dplay::address_of(network.ip, port), bytes);
  return sent;
}

bool send_datagram(void* context, const Address& to, const u8* bytes, std::size_t length) {
  const SocketHost& host = host_of(context);
  if (std::ranges::equal(to.ip, dplay::everybody_ip)) return send_to_everybody(host, to.port, {bytes, length});
  return send_datagram_to(host.datagrams, to, {bytes, length});
}

// Leaves from the enumeration socket, so the asker sees the answer come from the port that it
// asked.
bool send_answer(void* context, const Address& to, const u8* bytes, std::size_t length) {
  return send_datagram_to(host_of(context).enumeration, to, {bytes, length});
}

// An address for everybody is replaced by the configured broadcast address before the route is
// looked up. On failure `ip` is left as it was.
bool local_address(void* context, const Address& toward, u8 (&ip)[4]) {
  const bool to_all = std::ranges::equal(toward.ip, dplay::everybody_ip);
  const auto local =
      local_address_toward(to_all ? dplay::address_of(host_of(context).config.broadcast_ip, toward.port) : toward);
  if (local) std::ranges::copy(local->ip, ip);
  return local.has_value();
}

// Only a host takes this port: the games beside it on the same machine must be able to ask there.
bool listen_enumeration(void* context) {
  SocketHost& host = host_of(context);
  if (!host.enumeration)
    host.enumeration = bind_datagrams(dplay::address_of(host.config.local_ip, host.config.enumeration_port));
  if (!host.enumeration) {
    std::fprintf(stderr, "Online session: UDP port %u is taken, most likely by another host on this machine\n",
                 unsigned{host.config.enumeration_port});
  }
  return static_cast<bool>(host.enumeration);
}

bool is_stranger(const SocketHost& host, const Stream& stream) {
  return !is_joining(host, stream.peer) && !engine_machine_at(host.engine, stream.peer);
}

void accept_callers(SocketHost& host, u32 now) {
  Address peer;
  for (int i = 0; i < accepts_a_pump; ++i) {
    Socket socket = accept_stream(host.listener, peer);
    if (!socket) return;
    // New streams are added at the back, so the first stranger found is the one that has been here
    // longest.
    if (host.streams.size() >= max_streams) {
      const auto oldest = std::ranges::find_if(host.streams, [&](const Stream& s) { return is_stranger(host, s); });
      // Each stream belongs to a known machine or to the host being joined, so the new caller is
      // refused: its socket closes at the end of this turn.
      if (oldest == host.streams.end()) continue;
      host.streams.erase(oldest);
    }
    Stream& stream = host.streams.emplace_back();
    stream.socket = std::move(socket);
    // The port a caller dials from is not the one at which it listens. It counts as unnamed until
    // its first header tells.
    stream.peer = dplay::address_of(peer.ip, 0);
    stream.used_ms = now;
  }
}

// A caller who gives the port of a machine that is heard elsewhere stays nameless, so that his end is nobody's.
bool begin_hearing(SocketHost& host, Stream& stream, const u8* header) {
  Address peer = stream.peer;
  if (peer.port == 0) peer.port = dplay::stream_message_sender(header).port;
  // Refusing a second heard stream keeps one source of messages for each machine, and
  // `take_messages` then ends the stream.
  if (peer.port == 0 || stream_with(host, peer, &Stream::heard)) return false;
  // Both sides have dialled, but nothing has left on our call, so the waiting bytes can move here
  // without a gap or a repeat. Had some left, both streams would stay, one for each direction.
  if (Stream* own_call = stream_with(host, peer, &Stream::spoken);
      own_call && own_call != &stream && !own_call->begun) {
    stream.unsent = std::move(own_call->unsent);
    stream.spoken = own_call->ended = true;
    // Without an address the abandoned call is removed silently; with it, `drop_ended_streams`
    // would take this stream down as well.
    own_call->peer = {};
  }
  stream.peer = peer;
  return stream.heard = true;
}

// Cuts `received` into whole messages. The sender is settled from the first header, even before
// the rest of that message is here.
void take_messages(SocketHost& host, Stream& stream, u32 now) {
  std::span<const u8> rest = stream.received;
  while (rest.size() >= dplay::stream_header_bytes) {
    const u32 size = dplay::stream_message_size(rest.data());
    // A size of 0 would never move `rest` forward, and the loop would not end.
    if (size == 0 || !(stream.heard || begin_hearing(host, stream, rest.data()))) {
      stream.ended = true;
      return stream.received.clear();
    }
    if (size > rest.size()) break;
    host.arrived.push_back({Arrived::Kind::stream, stream.peer, {rest.begin(), rest.begin() + size}, now});
    stream.used_ms = now;
    rest = rest.subspan(size);
  }
  // With 1000 bytes received and messages of 600 and 500, the first is queued and the last 400
  // bytes stay for the next read.
  stream.received.erase(stream.received.begin(), stream.received.end() - rest.size());
}

// False when nothing was there.
bool read_stream(SocketHost& host, Stream& stream, u32 now) {
  const auto count = receive_bytes(stream.socket, host.buffer);
  // Nothing means the end of the stream, while 0 means that no bytes are there just now.
  if (!count) stream.ended = true;
  if (count.value_or(0) == 0) return false;
  stream.received.insert(stream.received.end(), host.buffer.begin(), host.buffer.begin() + *count);
  take_messages(host, stream, now);
  return true;
}

void read_datagrams(SocketHost& host, const Socket& socket, u32 now) {
  u8 bytes[max_datagram_bytes];
  Address from;
  for (int i = 0; i < datagrams_a_pump; ++i) {
    const auto count = receive_datagram(socket, from, bytes);
    if (!count) return;
    host.arrived.push_back({Arrived::Kind::datagram, from, {bytes, bytes + *count}, now});
  }
}

// When one stream of a machine has ended, so has the other; but its last words are heard first.
void drop_ended_streams(SocketHost& host, u32 now) {
  constexpr int most_last_reads = 64;
  for (Stream& stream : host.streams) {
    // Strangers are dropped after 30 seconds without a message; known machines may be silent for
    // longer.
    if (now - stream.used_ms > stranger_patience_ms && is_stranger(host, stream)) stream.ended = true;
  }
  // Unnamed streams go without a notice, since there is no machine to report as closed.
  std::erase_if(host.streams, [](const Stream& stream) { return stream.ended && stream.peer.port == 0; });
  for (;;) {
    const auto ended = std::ranges::find_if(host.streams, &Stream::ended);
    if (ended == host.streams.end()) return;
    // A copy, because the stream it comes from is erased below.
    const Address peer = ended->peer;
    // Up to 64 reads of 128 KiB, 8 MiB in all, fetch what the peer sent before the end.
    if (Stream* heard = stream_with(host, peer, &Stream::heard))
      for (int i = 0; i < most_last_reads && read_stream(host, *heard, now);) ++i;
    std::erase_if(host.streams, [&](const Stream& stream) { return stream.peer == peer; });
    // Queued behind those last messages, so the engine hears them before it hears of the end.
    host.arrived.push_back({Arrived::Kind::stream_closed, peer, {}, now});
  }
}

// Neither has this machine got through to the peer, nor has the peer called.
bool is_vain(const SocketHost& host, const Stream& stream, u32 now) {
  // A call opened at 10000 is vain from 13001 on. A call to the host being joined is left to
  // succeed or fail by itself.
  return !stream.begun && !stream.heard && stream.spoken && now - stream.opened_ms > call_patience_ms &&
         !is_joining(host, stream.peer);
}

void give_up_vain_calls(SocketHost& host, u32 now) {
  for (;;) {
    const auto vain = std::ranges::find_if(host.streams, [&](const Stream& s) { return is_vain(host, s, now); });
    if (vain == host.streams.end()) return;
    // Taken out of the list before the engine is told, so that a new send to this peer does not
    // find the old stream. Nothing had left, so `unsent` holds all that was to be said.
    const Stream given_up = std::move(*vain);
    host.streams.erase(vain);
    engine_on_stream_closed(host.engine, given_up.peer, given_up.unsent);
  }
}

void hand_to_engine(SocketHost& host, u32 now) {
  // With a delay of 100, a message that came at 5000 waits at 5099 and goes at 5100. Those behind
  // it came no earlier, so the loop can stop at the first that has to wait.
  while (!host.arrived.empty() && now - host.arrived.front().at_ms >= host.config.delay_ms) {
    const Arrived next = std::move(host.arrived.front());
    host.arrived.pop_front();
    switch (next.kind) {
      case Arrived::Kind::stream:
        engine_on_stream(host.engine, next.from, next.bytes.data(), next.bytes.size(), now);
        break;
      case Arrived::Kind::datagram:
        engine_on_datagram(host.engine, next.from, next.bytes.data(), next.bytes.size(), now);
        break;
      case Arrived::Kind::stream_closed:
        engine_on_stream_closed(host.engine, next.from);
    }
  }
}

void pump(void* context, u32 budget_ms) {
  SocketHost& host = host_of(context);
  if (!host.listener) return;
  if (host.engine.state != dplay::EngineState::hosting) host.enumeration = {};

  // Who talks faster than he is heard has to wait, and nobody with him.
  const auto is_heard = [&](const Stream& stream) {
    // A peer the engine does not know is read, or it could never introduce itself. For a congested
    // one the bytes stay in the system's buffers, and TCP slows the sender down.
    const dplay::EnginePlayer* machine = engine_machine_at(host.engine, stream.peer);
    return !machine || !engine_congested(host.engine, machine->id);
  };
  // The first three places are fixed, for they are asked by index below; the enumeration socket
  // keeps its place even when empty.
  std::vector<Interest> sockets = {{&host.listener}, {&host.datagrams}, {&host.enumeration}};
  const std::size_t first_stream = sockets.size();
  for (const Stream& stream : host.streams)
    sockets.push_back({&stream.socket, is_heard(stream), !stream.unsent.empty()});
  // Messages held back by the delay fall due without any socket stirring, so the wait is then 1 ms
  // at most.
  wait_for(sockets, host.arrived.empty() ? budget_ms : std::min(budget_ms, 1u));

  const u32 now = now_ms(context);
  // Streams and interests advance in step, so nothing in this loop may add or remove a stream.
  // That is also why messages are queued here: an answer of the engine can add one through
  // `send_stream`.
  auto interest = sockets.begin() + first_stream;
  for (Stream& stream : host.streams) {
    const Interest& found = *interest++;
    if (!found.ready) continue;
    write_unsent(host, stream);
    // The write may just have given up the socket, so it is tested again.
    if (found.read && stream.socket) read_stream(host, stream, now);
  }
  if (sockets[1].ready) read_datagrams(host, host.datagrams, now);
  if (sockets[2].ready) read_datagrams(host, host.enumeration, now);
  drop_ended_streams(host, now);
  hand_to_engine(host, now);
  // A stream opened at 1002 and measured from 1000 would seem 4294967294 ms old and be given up at
  // once.
  give_up_vain_calls(host, now_ms(context));  // some may be younger than `now`
  if (sockets[0].ready) accept_callers(host, now);
  engine_poll(host.engine, now);
}

Socket first_free(Socket (*bind)(const Address&), const u8 (&ip)[4], u16 first, u16 last) {
  // The counter is wider than a port: as a u16 it would wrap from 65535 to 0 and never pass a
  // `last` of 65535.
  for (u32 port = first; port <= last; ++port)
    if (Socket socket = bind(dplay::address_of(ip, static_cast<u16>(port)))) return socket;
  return bind(dplay::address_of(ip, 0));  // many games run here, and any other port will do
}

// Each stream gets one last write, and what the system does not take then is lost. The engine is
// not told.
void close(void* context) {
  SocketHost& host = host_of(context);
  for (Stream& stream : host.streams) {
    write_unsent(host, stream);
    finish_stream(stream.socket);
  }
  host.streams.clear();
  host.arrived.clear();
  host.listener = {};
  host.datagrams = {};
  host.enumeration = {};
}

// Starts from a closed host, so it can be called again. If either port fails, the other is
// released too.
bool open(void* context, const HostConfig& config) {
  SocketHost& host = host_of(context);
  close(context);
  host.config = config;
  host.listener = first_free(listen_for_streams, config.local_ip, config.stream_first, config.stream_last);
  host.datagrams = first_free(bind_datagrams, config.local_ip, config.datagram_first, config.datagram_last);
  const bool bound = host.listener && host.datagrams;
  host.error = bound ? "" : "no network port is free";
  if (!bound) {
    close(context);
    return false;
  }
  // Comes after binding, because the engine needs the ports that were really obtained. A seed of 0
  // asks for a random one.
  engine_init(host.engine,
              {.stream = bound_address(host.listener),
               .datagram = bound_address(host.datagrams),
               .enumeration_port = config.enumeration_port,
               .seed = config.seed ? config.seed : std::random_device{}()},
              {context, send_stream, send_datagram, send_answer, local_address, listen_enumeration});
  return true;
}

}  // namespace

match::NetDriver socket_driver() {
  // Static, since the returned table points at it.
  static constexpr ui::frontend_multiplayer::Provider tcpip{.name = "Internet TCP/IP Connection For DirectPlay",
                                                            .guid = ui::frontend_multiplayer::kProviderGuidTcpip,
                                                            .kind = ui::frontend_multiplayer::ProviderKind::tcpip};
  // Lives until `release`, and the engine pointer with it. `release` alone makes no last writes;
  // those are made by `close`.
  auto* host = new SocketHost;
  return {.context = host,
          .service = &tcpip,
          .engine = &host->engine,
          .open = open,
          .close = close,
          .release = [](void* context) { delete &host_of(context); },
          .pump = pump,
          .now_ms = now_ms,
          .listen = [](void* context) { return static_cast<bool>(host_of(context).listener); },
          .error_text = [](void* context) { return host_of(context).error; }};
}

}  // namespace zq::netgame::sock
