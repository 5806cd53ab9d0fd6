// Playback: a recorded game is a match between machines in which every player is on another one.
#include "netgame/recording/playback.h"

#include <utility>

#include "sim/match-runtime/digests/trace.h"
#include "sim/match-runtime/match.h"

namespace zq::session::demo {
namespace {

namespace net = netgame::match;

// Clears `paced` for good once a player's states go back in time or lie further apart than the
// header's spacing. With a spacing of 5, states at 5 and 10 pass and one at 16 doesn't. The first
// state is measured from tick 0.
void watch_pace(DemoSession& session, net::Bytes record) {
  const auto state =
      net::Kind{record[0]} == net::Kind::player_state ? net::decode<net::PlayerState>(record) : std::nullopt;
  if (!state || state->player >= player_count) return;
  const i64 gap = i64{state->tick} - std::exchange(session.state_ticks[state->player], state->tick);
  session.paced &= gap >= 0 && gap <= session.recording.header.spacing;
}

// Older recordings don't tell where a unit is lifted and set down, as its states do, nor which wish for a speed or a
// pause is the later one, and number weapons as the tables of their machine did.
std::vector<u8> in_todays_form(const DemoSession& session, net::Bytes record) {
  // Works on a copy, since the recording itself is read-only here and sizes may change.
  std::vector<u8> bytes{record.begin(), record.end()};
  const net::Kind kind{record[0]};
  // Growing fills with zeros, so the fields that older records lack arrive as 0.
  if (kind == net::Kind::carry_link) bytes.resize(encode(net::CarryLink{}).size());
  if (kind == net::Kind::pause) bytes.resize(encode(net::Pause{}).size());
  // One more than the number of the wish now in force, so that the recorded wish counts as the
  // later.
  if (kind == net::Kind::speed && bytes.size() < encode(net::Speed{}).size())
    bytes.push_back(static_cast<u8>(session.net.speed_wish.number + 1));
  if (session.recording.header.weapons_named) return bytes;
  const auto name_weapon = [&](std::size_t at) {
    if (at >= bytes.size()) return;
    // The one-byte place gives way to a four-byte name, so the record grows by three bytes.
    const auto name = std::bit_cast<std::array<u8, 4>>(session.net.weapon_ids[bytes[at]]);
    bytes.insert(bytes.erase(bytes.begin() + at), name.begin(), name.end());
  };
  constexpr std::size_t weapon_of_shot = 28, interceptor = 3, intercepted = 18;  // places in the older records
  if (kind == net::Kind::shot) name_weapon(weapon_of_shot);
  // The later place goes first: naming the weapon at 3 would move the one at 18 to 21.
  if (kind == net::Kind::interception) name_weapon(intercepted), name_weapon(interceptor);
  return bytes;
}

void apply(DemoSession& session, const RecordedRecord& record) {
  if (record.bytes.empty()) return;
  // A record can be applied although a unit in it was refused; only the rise of this count shows
  // that.
  const u32 refused_before = session.net.refused_creations;
  watch_pace(session, record.bytes);
  if (!net_match_apply(session.net, record.sender_seat, in_todays_form(session, record.bytes)))
    session.last_error = session.net.last_refusal;
  else if (session.net.refused_creations != refused_before)
    session.last_error = "a recorded unit could not be created";
}

}  // namespace

std::unique_ptr<DemoSession> demo_load(std::span<const u8> file, std::string& error) {
  auto recording = read_recording(file, error);
  if (!recording) return {};
  auto session = std::make_unique<DemoSession>();
  session->recording = std::move(*recording);
  return session;
}

void demo_begin(DemoSession& session, const net::NetRules& rules, net::NetHost host) {
  host.send = {};
  host.pause_changed = {};
  host.speed_lock_changed = {};
  host.give = {};  // the players' states tell what came of a gift
  // The players come from the recording's header, not from a lobby, and the match counts as loaded
  // at once.
  net_match_begin(session.net, session.recording.header.seats, session.recording.header.setups, rules, std::move(host));
  net_match_loaded(session.net);
}

void demo_apply_due(DemoSession& session) {
  if (!session.net.match) return;
  const auto tick = static_cast<u32>(session.net.match->world.game_tick);
  // Reads ahead with a copy of the cursor. A record of a later tick leaves the session's cursor
  // where it was, so the next call meets that record again.
  for (RecordCursor ahead = session.cursor; const auto record = next_record(session.recording, ahead);) {
    if (record->tick > tick) return;
    session.cursor = ahead;
    apply(session, *record);
  }
  // Reached only when no record is left, so a flaw in the file is reported once playback has come
  // to it.
  if (session.recording.flaw) session.last_error = session.recording.flaw;
}

void demo_note_tick_error(DemoSession& session, std::string_view text) {
  ++session.tick_errors;
  session.last_error = text;
}

// Widened before multiplying: a last tick near the 31-bit limit times 1000 would not fit in 32
// bits.
u64 demo_duration_ms(const DemoSession& session) { return u64{session.recording.last_tick} * 1000 / ticks_a_second; }

bool demo_session_finished(const DemoSession& session) {
  // Frames that only pass time count as records too, so a recording whose end is quiet isn't
  // finished before its last tick is reached.
  return session.cursor.offset >= session.recording.records.size();
}

u32 demo_session_errors(const DemoSession& session, bool unit_table_differs) {
  const net::NetMatch& match = session.net;
  return session.tick_errors + match.refused_records + match.refused_creations +
         (unit_table_differs ? 0 : match.unknown_types);
}

// Two independent bits: 257 is clean and paced, 256 paced but with errors or a flaw, 0 neither. It
// speaks for the records applied so far, so ask after the end.
u32 demo_session_verdict(const DemoSession& session, bool unit_table_differs) {
  const bool clean = !session.recording.flaw && demo_session_errors(session, unit_table_differs) == 0;
  return (clean ? verdict_clean : 0) | (session.paced ? verdict_paced : 0);
}

u64 demo_world_digest(const World* world) {
  // Without a world the answer is the digest's starting value.
  if (!world) return sim::trace::digest_basis;
  return sim::trace::tick_digest(*world, {}, {}, std::nullopt)
      .sections[static_cast<u32>(sim::trace::Section::total)]
      .value;
}

}  // namespace zq::session::demo
