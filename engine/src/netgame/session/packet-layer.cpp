// Packet layer: gathers records into frames for each machine, and takes arriving frames apart.
#include "netgame/session/packet-layer.h"

#include <utility>

#include "netgame/lobby-records.h"
#include "netgame/match/records.h"
#include "netgame/session/engine.h"
#include "netgame/session/message-bytes.h"

namespace zq::netgame::match {
namespace {

// With so many records held back, a frame leaves whatever the send-error percentage says.
constexpr std::size_t most_records_held = 20000;

using Records = std::span<const WaitingRecord>;

// The upper bits of the product, modulo 100, give 0 to 99; at 25 percent the numbers 0 to 24 mean
// a loss. With the percentage at 0 the sequence doesn't advance.
bool draw_loss(PacketLayer& layer) {
  if (layer.send_error_percent <= 0) return false;
  layer.random = layer.random * 6364136223846793005 + 1442695040888963407;
  return static_cast<int>((layer.random >> 33) % 100) < layer.send_error_percent;
}

// Anything else changes the world, and a machine that missed it would differ for ever.
bool may_be_lost(const WaitingRecord& record) {
  // Needs a record that isn't empty, which packet_layer_queue sees to.
  const u8 kind = record.bytes.front();
  return kind == lobby_kind::ping || kind == lobby_kind::chat || kind == lobby_kind::keep_alive;
}

// Takes from `records` as many as one frame holds; they go from one player to one player.
std::vector<u8> next_frame(PacketLayer& layer, Records& records, bool datagram) {
  const std::size_t room = datagram ? max_datagram_frame_bytes : max_stream_frame_bytes;
  // Stays valid while `records` moves on, because the span only steps over storage that the caller
  // keeps.
  const WaitingRecord& first = records.front();
  std::vector<u8> plain;
  for (; !records.empty(); records = records.subspan(1)) {
    const WaitingRecord& next = records.front();
    // Stops here instead of looking further for a matching pair, so that records leave in the
    // order in which they were queued.
    if (next.from != first.from || next.to != first.to) break;
    // Three datagram records of 500 bytes take 502 each: two make 1004, the third would pass 1100
    // and opens the next frame. A first record always fits by the limits in packet_layer_queue, so
    // each call takes at least one and send_frames comes to an end.
    if (plain.size() + record_length_bytes + next.bytes.size() > room) break;
    append_frame_record(plain, next.bytes);
  }
  const std::vector<u8> frame = encode_frame(plain, layer.compression);
  ++layer.traffic.frames_sent;
  layer.traffic.frames_stored += !frame_is_compressed(frame);
  MessageWriter out;
  // One count serves all receivers, so one of them may see gaps. It stands before the frame, where
  // take_frame reads it.
  if (datagram) out.put(++layer.datagram_number);
  out.raw(frame);
  return std::move(out.bytes);
}

// next_frame shortens `records` with each round. Frames dropped on purpose are counted as traffic
// too, and only datagrams are drawn for here, since flush_stream has already drawn for the stream.
void send_frames(PacketLayer& layer, dplay::Engine& engine, Records records, bool datagram, u32 now_ms) {
  while (!records.empty()) {
    const WaitingRecord& first = records.front();
    const std::vector<u8> frame = next_frame(layer, records, datagram);
    const std::size_t header = datagram ? dplay::datagram_header_bytes : dplay::stream_header_bytes;
    traffic_stats_count(layer.traffic, now_ms, header + frame.size(), 0);
    if (datagram && draw_loss(layer))
      ++layer.traffic.frames_dropped;
    else
      engine_send(engine, first.from, first.to, frame, datagram);
  }
}

// The stream keeps its order, so when its first frame is dropped the rest cannot leave either.
void flush_stream(PacketLayer& layer, dplay::Engine& engine, std::vector<WaitingRecord>& waiting, u32 now_ms) {
  if (waiting.empty()) return;
  if (waiting.size() < most_records_held && draw_loss(layer)) {
    // A copy of the span: the frame is built only to count its size, and `waiting` keeps its
    // records. After the loss those that may not be lost stay for the next flush, so for them it
    // is a delay.
    Records records = waiting;
    traffic_stats_count(layer.traffic, now_ms, dplay::stream_header_bytes + next_frame(layer, records, false).size(),
                        0);
    ++layer.traffic.frames_dropped;
    std::erase_if(waiting, may_be_lost);
    return;
  }
  send_frames(layer, engine, waiting, false, now_ms);
  waiting.clear();
}

// A ping to everybody names the machine alone; its first player answers then.
u32 addressed_player(const dplay::Engine& engine, u32 to) {
  // packet_layer_queue addresses a record for everybody to the machine's own id, which is how such
  // a ping is recognised here.
  if (to != engine.own_machine) return to;
  const auto* first = std::ranges::find_if(engine.players, [&](const auto& p) { return p.local && p.id != to; });
  return first == std::end(engine.players) ? 0 : first->id;
}

// Takes the ping by value, because the original still goes to the caller as an arrival. The stream
// is flushed at once, or the wait for the next interval would be measured as part of the journey.
void answer_ping(PacketLayer& layer, dplay::Engine& engine, const dplay::EngineEvent& frame, std::vector<u8> ping,
                 u32 now_ms) {
  // Marks it as an answer, which asks_for_echo turns down on the other side; otherwise two
  // machines would answer each other without end.
  ping[offsetof(PingRecord, echo)] = 1;
  if (packet_layer_queue(layer, engine, addressed_player(engine, frame.to), frame.player, ping, false))
    flush_stream(layer, engine, layer.outboxes[frame.machine].stream, now_ms);
}

bool asks_for_echo(std::span<const u8> record) {
  PingRecord ping;
  return record[0] == lobby_kind::ping && read_record(record, ping) && ping.echo == 0;
}

// One that seems to come from long ago begins a new count.
bool is_newest(PacketLayer& layer, u32 sender, u32 number) {
  constexpr u32 most_overtaken = 256;
  const auto [entry, first] = layer.newest_datagram.try_emplace(sender, number);
  // The difference is unsigned. After 1000, number 998 gives 2 and 1000 gives 0, so both are
  // refused; 1001 wraps to a huge value and is taken as newer; 700 gives 300 and starts the count
  // again.
  if (!first && entry->second - number < most_overtaken) return false;
  entry->second = number;
  return true;
}

// Bytes are counted before the frame is examined, so refused frames show in the traffic too.
// Accepted records join the queue of their machine, from which packet_layer_receive hands them out
// one by one.
void take_frame(PacketLayer& layer, dplay::Engine& engine, const dplay::EngineEvent& event, u32 now_ms) {
  const std::size_t header = event.datagram ? dplay::datagram_header_bytes : dplay::stream_header_bytes;
  traffic_stats_count(layer.traffic, now_ms, 0, header + event.bytes.size());
  MessageReader in{event.bytes};
  const u32 number = event.datagram ? in.get<u32>() : 0;
  auto records = decode_frame(in.rest, event.datagram ? max_datagram_frame_bytes : max_stream_frame_bytes);
  ++(records ? layer.traffic.frames_received : layer.traffic.frames_refused);
  // The number is looked at only once the frame has proved readable, so a damaged datagram can't
  // make later good ones seem old.
  if (!records || (event.datagram && !is_newest(layer, event.player, number))) return;
  bool answered = false;  // only once a frame: hundreds of pings fit into a small one, but not so their answers
  for (auto& record : *records) {
    // Kinds that need a receipt are not accepted from a datagram; the other records of the frame
    // still count.
    if (event.datagram && !travels_without_receipt(Kind{record[0]})) continue;
    // Must come before the move below, which empties the record.
    if (asks_for_echo(record) && !std::exchange(answered, true)) answer_ping(layer, engine, event, record, now_ms);
    layer.arrivals[event.machine].push_back(
        {.player = event.player, .machine = event.machine, .to = event.to, .record = std::move(record)});
  }
}

void take_event(PacketLayer& layer, dplay::Engine& engine, const dplay::EngineEvent& event, u32 now_ms) {
  using Kind = dplay::EngineEvent::Kind;
  if (event.kind == Kind::data) return take_frame(layer, engine, event, now_ms);
  // A later player with the same id then starts with a fresh count.
  if (event.kind == Kind::player_destroyed) layer.newest_datagram.erase(event.player);
  const auto kind = event.kind == Kind::player_destroyed ? Arrival::Kind::left
                    : event.kind == Kind::session_lost   ? Arrival::Kind::session_lost
                                                         : Arrival::Kind::joined;
  // Goes behind the records still waiting from that machine, so a player's last words are read
  // before the news that he left.
  layer.arrivals[event.machine].push_back(
      {.kind = kind, .player = event.player, .machine = event.machine, .verdict = event.verdict, .name = event.name});
}

}  // namespace

// Unsent and unread records of the last session are thrown away. `datagram_number` runs on, and
// the first interval counts from `now_ms`.
void packet_layer_start(PacketLayer& layer, u32 seed, u32 now_ms) {
  layer.outboxes.clear();
  layer.newest_datagram.clear();
  layer.arrivals.clear();
  layer.heard.clear();
  layer.last_send_ms = now_ms;
  layer.random = seed;
}

bool packet_layer_queue(PacketLayer& layer, const dplay::Engine& engine, u32 from, u32 to, std::span<const u8> record,
                        bool datagram) {
  if (record.empty() || record.size() > (datagram ? max_datagram_record_bytes : max_record_bytes)) return false;
  const auto queue = [&](u32 machine, u32 receiver) {
    Outbox& outbox = layer.outboxes[machine];
    (datagram ? outbox.datagrams : outbox.stream).push_back({from, receiver, {record.begin(), record.end()}});
  };
  // Queues one copy for each other machine, under that machine's id as receiver. With no other
  // machine it still returns true.
  if (to == 0) {
    for (const u32 machine : engine_other_machines(engine)) queue(machine, machine);
    return true;
  }
  const dplay::EnginePlayer* receiver = engine_find_player(engine, to);
  // An unknown receiver or a player of this machine gives false, and nothing is queued.
  if (!receiver || receiver->local) return false;
  queue(receiver->machine, to);
  return true;
}

void packet_layer_flush(PacketLayer& layer, dplay::Engine& engine, u32 now_ms) {
  layer.last_send_ms = now_ms;
  // The key is the id of the machine's system player. Once that player is gone, what was still
  // waiting for the machine goes with it.
  std::erase_if(layer.outboxes, [&](const auto& entry) { return !engine_find_player(engine, entry.first); });
  for (auto& [machine, outbox] : layer.outboxes) {
    flush_stream(layer, engine, outbox.stream, now_ms);
    send_frames(layer, engine, outbox.datagrams, true, now_ms);
    // Datagrams are never kept for another try, whether sent or dropped.
    outbox.datagrams.clear();
  }
}

void packet_layer_flush_when_due(PacketLayer& layer, dplay::Engine& engine, u32 now_ms) {
  // The unsigned difference stays right when the clock wraps round.
  if (now_ms - layer.last_send_ms >= layer.send_interval_ms) packet_layer_flush(layer, engine, now_ms);
}

// Hands out waiting arrivals first, from the lowest machine id that still has some of its share,
// and turns to the engine only when there are none. False may also mean that the remaining
// machines have used up their share; what they sent stays until `heard` is cleared.
bool packet_layer_receive(PacketLayer& layer, dplay::Engine& engine, u32 now_ms, u32 share, Arrival& arrival) {
  const auto may_speak = [&](u32 machine) { return layer.heard[machine] < share; };
  const auto next = [&] {
    return std::ranges::find_if(layer.arrivals, may_speak, [](const auto& of) { return of.first; });
  };
  auto begun = next();
  // Goes round again because an event may bring no arrival, as with a refused frame or an
  // overtaken datagram.
  for (; begun == layer.arrivals.end(); begun = next()) {
    const auto event = engine_next_event(engine, may_speak);
    if (!event) return false;
    take_event(layer, engine, *event, now_ms);
  }
  auto& [machine, waiting] = *begun;
  ++layer.heard[machine];
  arrival = std::move(waiting.front());
  waiting.pop_front();
  // An empty queue must not stay in the map, or the next call would take the front of nothing.
  if (waiting.empty()) layer.arrivals.erase(begun);
  return true;
}

}  // namespace zq::netgame::match

namespace zq::netgame {

bool send_pacing(match::PacketLayer& layer, int packets_per_second) {
  constexpr int slowest = 2, fastest = 30;
  if (packets_per_second < 0) return false;
  // 45 is held to 30 and gives 33 ms; 1 is held to 2 and gives 500 ms; 0 gives 200 ms.
  layer.send_interval_ms = packets_per_second == 0 ? match::default_send_interval_ms
                                                   : 1000 / std::clamp(packets_per_second, slowest, fastest);
  return true;
}

}  // namespace zq::netgame
