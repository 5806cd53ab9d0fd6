// What players say and show each other: chat, marks on the map, and where they look.
// Each goes only to the machines that may hear it: no other could be trusted to look away.
#include <algorithm>

#include "base/utf8.h"
#include "data/match-rules.h"
#include "netgame/lobby-records.h"
#include "netgame/match/net-parts.h"
#include "netgame/recorder-commands.h"
#include "sim/match-runtime/match.h"

namespace zq::netgame::match {
namespace {

// Callers pass these as a plain number; any other value reaches nobody.
enum ChatMode : u8 { to_everyone, to_allies, to_enemies, to_chosen };
using recorder_kind::whiteboard, recorder_kind::camera, recorder_kind::host_options;

// The batch limit is in bytes and holds for sending and receiving alike.
constexpr std::size_t recorder_head = recorder_head_bytes, longest_batch = 100;
constexpr u32 camera_ms = 250;

// Only this machine's own list of allies decides here, not what the other side says of itself.
// Those who merely watch are neither allies nor enemies, so they hear just what goes to everyone
// or names them. Targets of binary 101 choose machines 0 and 2.
bool hears(const NetMatch& net, u8 machine, u8 mode, u16 targets) {
  const World& world = net.match->world;
  const bool ally = world.players[net.own_machine].allies[machine];
  switch (mode) {
    case to_everyone:
      return true;
    case to_allies:
      return ally;
    case to_enemies:
      return !ally && plays(net, machine);
    case to_chosen:
      return targets >> machine & 1;
    default:
      return false;
  }
}

// Returns to how many peers the record went. The observer gets it even when that is none, but in a
// replay nothing goes out at all.
u32 send_where(NetMatch& net, Bytes record, auto wanted) {
  if (!net.match || net.replay()) return 0;
  tell(net.host.observe, Passage{net.own_machine, false, true}, record);
  u32 count = 0;
  for (u8 i = 0; i < player_count; ++i) {
    if (!is_peer(net, i) || !wanted(i)) continue;
    send_to_machine(net, i, record);
    ++count;
  }
  return count;
}

// The second byte counts the body alone, so a body must stay below 256 bytes. One of 4 bytes makes
// a record of 7, with 4 in that byte.
std::vector<u8> recorder_message(u8 kind, Bytes body) {
  std::vector<u8> record{static_cast<u8>(Kind::recorder), static_cast<u8>(body.size()), kind};
  record.insert(record.end(), body.begin(), body.end());
  return record;
}

// To allies, and to those who only watch.
u32 show(NetMatch& net, u8 kind, Bytes body) {
  return send_where(net, recorder_message(kind, body),
                    [&](u8 i) { return net.match->world.players[net.own_machine].allies[i] || !plays(net, i); });
}

// Asked by the sender before it tells of a lock and by the receiver before it obeys one, so both
// sides must find the rule on.
bool may_lock_speed(const NetMatch& net, Sender sender) {
  const auto& rule = net.match->rules_view()->console_game_speed_range;
  return is_host(net, sender) && rule.on && rule.syncon;
}

// All machines are told, whoever was to read the line.
void follow_speed_command(NetMatch& net, std::string_view line) {
  const RecorderCommandLine command = parse_recorder_command(line);
  if (!recorder_speed_command(command.kind) || net.replay() || !may_lock_speed(net, {net.own_machine})) return;
  // A fresh session, so the message carries nothing from earlier commands.
  RecorderSession session;
  recorder_apply_host_command(session, command);
  u8 body[sizeof session];
  encode_recorder_host_options(session, body);
  send_where(net, recorder_message(host_options, body), [](u8) { return true; });
  tell(net.host.speed_lock_changed, session);
}

Verdict take_speed_lock(NetMatch& net, Sender sender, Bytes body) {
  RecorderSession session;
  if (decode_recorder_host_options(body.data(), body.size(), &session) != 0) return {"it is malformed"};
  if (!is_host(net, sender)) return {"it is not the host"};
  // A lock from the host that the rules do not allow is dropped without a complaint.
  if (may_lock_speed(net, sender)) tell(net.host.speed_lock_changed, session);
  return taken;
}

}  // namespace

void net_match_say(NetMatch& net, std::string_view line, u8 mode, u16 targets) {
  Chat record;
  std::string_view cut = line.substr(0, record.text.size());
  // The cut may fall inside a character of several bytes, so a well-formed line is shortened to
  // its last whole one. A line in some other encoding stays as cut, or it would lose everything
  // from its first odd byte on.
  if (base::well_formed_utf8(line)) cut = cut.substr(0, base::find_invalid_utf8(cut));
  std::ranges::copy(cut, record.text.begin());
  send_where(net, encode(record), [&](u8 machine) { return hears(net, machine, mode, targets); });
  // Gets the whole line, not the one cut to fit the record.
  follow_speed_command(net, line);
  tell(net.host.flush);
}

Verdict apply(NetMatch& net, Sender sender, const Chat& record) {
  std::string line = plain_chat({record.text.begin(), std::ranges::find(record.text, 0)});
  if (line.empty()) return taken;  // programs of mods begin theirs with a zero

  // His machine may name somebody else.
  const std::string speaker = "<" + name_of(net, sender.machine);
  // A line that already opens with the sender's own name is left alone. If Red sends "<Blue> hi",
  // it is shown as "<Red> <Blue> hi".
  if (!line.starts_with(speaker + "> ") && !line.starts_with(speaker + "->")) line.insert(0, speaker + "> ");
  tell(net.host.chat, sender.machine, line);
  return taken;
}

u32 net_match_send_whiteboard(NetMatch& net, Bytes batch) {
  // A batch that is too long is refused whole, not cut, as receivers would reject it; the result
  // is then 0.
  return batch.empty() || batch.size() > longest_batch ? 0 : show(net, whiteboard, batch);
}

bool whiteboard_marks_shown(const NetMatch& net, u8 player) {
  if (!net.match || player >= player_count) return false;
  // Replays and those who watch see the marks of all; a player needs an alliance that holds both
  // ways.
  if (net.replay() || !plays(net, net.own_machine)) return true;
  const auto& players = net.match->world.players;  // an enemy may call himself an ally
  return players[player].allies[net.own_machine] && players[net.own_machine].allies[player];
}

void net_match_note_camera(NetMatch& net, u16 x, u16 y) {
  constexpr u32 reminder_ms = 5000;  // for one who has become an ally since
  if (net.replay() || net.phase != NetMatch::Phase::running) return;
  auto& own = net.seats[net.own_machine].camera;
  // Compares with the position last sent, not the last one noted. A move held back by the time
  // limit therefore still counts as a move at the next call.
  const bool moved = !own.present || own.x != x || own.y != y;
  // The first position goes out at once, later moves at most every 250 ms, and an unchanged view
  // every 5000 ms.
  if (own.present && net.now() - net.last_camera_ms < (moved ? camera_ms : reminder_ms)) return;
  own = {true, x, y};
  net.last_camera_ms = net.now();
  RecordWriter body;
  body(x, y);
  show(net, camera, body.bytes);
}

Verdict apply_recorder_message(NetMatch& net, Sender sender, Bytes record) {
  // The length is tested before the second byte is read, and the body must fill the record
  // exactly.
  if (record.size() < recorder_head || record.size() != recorder_head + record[1]) return {"it is malformed"};
  const Bytes body = record.subspan(recorder_head);
  if (record[2] == host_options) return take_speed_lock(net, sender, body);
  if (record[2] == whiteboard) {
    if (body.empty() || body.size() > longest_batch) return {"it is malformed"};
    if (whiteboard_marks_shown(net, sender.machine)) tell(net.host.whiteboard, body);
  } else if (record[2] == camera) {
    RecordReader reader{body};
    u16 x = 0, y = 0;
    reader(x, y);
    if (reader.failed) return {"it is malformed"};
    // Stored only once both numbers have been read, so a short body leaves the last known view in
    // place.
    net.seats[sender.machine].camera = {true, x, y};
  }
  // A kind that is none of these is accepted and ignored.
  return taken;
}

}  // namespace zq::netgame::match
