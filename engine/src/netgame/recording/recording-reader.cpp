// Recording reader: takes a recorded game apart.
#include "netgame/recording/recording-reader.h"

#include <zlib.h>

#include <algorithm>
#include <cstring>

#include "base/sha256.h"
#include "netgame/lobby-records.h"
#include "netgame/session/message-bytes.h"

namespace zq::session::demo {
namespace {

using netgame::MessageReader;
using Bytes = std::span<const u8>;

// Ticks stay within the signed 32-bit range, and the reader refuses steps beyond it.
constexpr u32 latest_tick = INT32_MAX;
constexpr u8 side_count = 5;

constexpr const char* cut_short = "the recording is cut short";
constexpr const char* damaged = "the recording is damaged";

// What stands after a frame's length; `in` fails when the frame is not all there.
MessageReader next_frame(MessageReader& in) {
  // The length includes its own two bytes: 10 announces 8 bytes of content.
  const std::size_t length = in.get<u16>();
  // A length of 0 or 1 would make the subtraction below wrap.
  if (length < sizeof(u16)) in.failed = true;
  const Bytes content = in.raw(length - sizeof(u16));
  // The new reader sees this frame alone, so a field read past its end can't take bytes of the
  // next frame. It starts as failed when the frame was.
  return {content, in.failed};
}

// As much as can be unpacked.
std::vector<u8> unpack(Bytes packed) {
  std::vector<u8> plain;
  z_stream stream{};
  if (inflateInit(&stream) != Z_OK) return plain;
  // zlib's input pointer isn't const, but `inflate` doesn't write through it.
  stream.next_in = const_cast<u8*>(packed.data());
  stream.avail_in = packed.size();
  u8 piece[16384];
  // Stops at the stream's end, at damage, or when the input runs out. What was unpacked until then
  // is kept, so a broken file can still be played up to the break. Room for a full piece is
  // checked beforehand, which keeps a small file from swelling past the limit.
  for (int status = Z_OK; status == Z_OK && plain.size() + sizeof piece <= max_recording_bytes;) {
    stream.next_out = piece;
    stream.avail_out = sizeof piece;
    status = inflate(&stream, Z_NO_FLUSH);
    plain.insert(plain.end(), piece, stream.next_out);
  }
  inflateEnd(&stream);
  return plain;
}

bool read_header(MessageReader in, Recording& recording, std::size_t& verdict_count) {
  RecordingHeader& header = recording.header;
  // Only passed over: `demo_recognised` has compared it already.
  in.raw(sizeof recording_signature);
  header.version = in.get<u8>();
  const u8 flags = in.get<u8>();
  header.compressed = flags & compressed_flag;
  header.weapons_named = flags & named_weapons_flag;
  recording.player_count = in.get<u8>();
  header.viewer = in.get<u8>();
  header.spacing = in.get<u8>();
  header.unit_limit = in.get<u16>();
  header.seed = in.get<u32>();
  header.rules_digest = in.get<u32>();
  header.unit_table_digest = in.get<u32>();
  verdict_count = in.get<u16>();
  header.map = in.text(longest_map_name);
  // Without the flag the places stay 0 until `read_player` fills in those of the seated players.
  if (flags & dealt_places_flag) {
    for (i8& place : header.start_positions) place = in.get<i8>();
  }
  // A place may be -1 to 9. With ten seats the unit limit may be at most 6553, since ten times
  // 6554 is more than 65535.
  const auto [lowest, highest] = std::ranges::minmax(header.start_positions);
  // Units are numbered in 16 bits.
  return in.whole() && flags <= (compressed_flag | named_weapons_flag | dealt_places_flag) && lowest >= -1 &&
         highest < i8{player_count} && header.viewer < player_count && header.unit_limit > 0 &&
         header.unit_limit <= UINT16_MAX / player_count;
}

bool read_player(MessageReader in, RecordingHeader& header) {
  const bool is_player = in.get<FrameKind>() == FrameKind::player;
  const u8 seat = in.get<u8>();
  // The seat is checked before it is used as an index, and a seat that is already active means a
  // second frame for the same player.
  if (!is_player || seat >= player_count || header.seats[seat].active) return false;
  Player& player = header.seats[seat];
  player.active = 1;
  player.controller = controller::remote;
  player.network_id = in.get<i32>();
  player.link.machine_group = in.get<u32>();
  player.team = in.get<u8>();
  const i8 start = header.start_positions[seat] = in.get<i8>();
  for (u8 other = 0; other < player_count; ++other) player.allies[other] = in.get<u8>() != 0;
  // `copy` writes no closing zero; it comes from the zeroed seat, hence one byte less than the
  // field holds.
  in.text(sizeof player.name - 1).copy(player.name, sizeof player.name);
  PlayerSetupInfo& setup = header.setups[seat] = in.get<PlayerSetupInfo>();
  return in.whole() && player.team <= netgame::no_team && start >= -1 && start < i8{player_count} &&
         netgame::accept_setup(setup, side_count);
}

bool read_verdict(MessageReader in, RecordingHeader& header) {
  const bool is_verdict = in.get<FrameKind>() == FrameKind::verdict;
  header.verdicts.push_back(in.get<UnitVerdict>());
  return is_verdict && in.whole();
}

// Passes over the records that are whole, and answers the flaw at which they end, if it is not the true end.
const char* measure_records(MessageReader& in, Recording& recording, Bytes header_frame, Bytes body) {
  for (;;) {
    // Looks at the next frame through copies. `in` moves only past a frame that proved good, so at
    // a flaw or at the end it still stands before the frame in question, and the caller cuts
    // there.
    MessageReader after = in;
    MessageReader frame = next_frame(after);
    if (after.failed) return cut_short;
    const auto kind = frame.get<FrameKind>();
    if (kind == FrameKind::end) {
      base::sha256::Hasher hasher;
      update(hasher, header_frame);
      // `in` hasn't passed the end frame, so the hash takes the header and the unpacked body up to
      // it, just what the writer had hashed.
      update(hasher, body.first(body.size() - in.rest.size()));
      return std::ranges::equal(frame.rest, base::sha256::finish(hasher)) && after.whole() ? nullptr : damaged;
    }
    const u8 step = frame.get<u8>(), seat = frame.get<u8>();
    // The step is subtracted from the limit, not added to the tick, so the comparison can't
    // overflow.
    if (kind != FrameKind::record || frame.failed || seat >= player_count || recording.last_tick > latest_tick - step)
      return damaged;
    recording.last_tick += step;
    in = after;
  }
}

}  // namespace

bool demo_recognised(Bytes file) {
  // `sizeof` counts the signature's closing zero, so that is compared too, and a file needs at
  // least ten bytes: two of length and eight of signature.
  return file.size() >= sizeof(u16) + sizeof recording_signature &&
         std::memcmp(file.data() + sizeof(u16), recording_signature, sizeof recording_signature) == 0;
}

// Works in two stages. Trouble in the header, players or verdicts refuses the file; trouble in the
// records after them only sets `flaw` and shortens what can be played.
std::optional<Recording> read_recording(Bytes file, std::string& error) {
  const auto refuse = [&](const char* why) {
    error = why;
    return std::nullopt;
  };
  if (!demo_recognised(file)) return refuse("it is no recorded game");
  if (file.size() > max_recording_bytes) return refuse("the recording is larger than 1 GiB");

  Recording recording;
  MessageReader in{file};
  std::size_t verdict_count = 0;
  const MessageReader header = next_frame(in);
  if (in.failed) return refuse("the recording's header is truncated");
  if (!read_header(header, recording, verdict_count))
    return refuse("the recording is damaged, or of another version of this game");
  // The header is outside the packed part, so its bytes are kept apart for the hash.
  const Bytes header_frame = file.first(file.size() - in.rest.size());

  // From here `in` reads from `body`, which must keep its size until the records are measured.
  std::vector<u8> body =
      recording.header.compressed ? unpack(in.rest) : std::vector<u8>{in.rest.begin(), in.rest.end()};
  in = {body};
  bool good = true;
  for (u8 i = 0; good && i < recording.player_count; ++i) good = read_player(next_frame(in), recording.header);
  for (std::size_t i = 0; good && i < verdict_count; ++i) good = read_verdict(next_frame(in), recording.header);
  // Asked before `good`, because a missing frame also fails its reader and would be reported as
  // damage.
  if (in.failed) return refuse("the recording is truncated before its match begins");
  if (!good || !recording.header.seats[recording.header.viewer].active)
    return refuse("the recording's players or units are damaged");

  const std::size_t first = body.size() - in.rest.size();
  recording.flaw = measure_records(in, recording, header_frame, body);
  // Keeps only whole record frames: of 100 bytes with 20 of players and verdicts and 10 unread, 70
  // remain. The end frame is among the unread.
  body.resize(body.size() - in.rest.size());
  body.erase(body.begin(), body.begin() + first);
  recording.records = std::move(body);
  return recording;
}

// Checks nothing in the frame, relying on `measure_records` having passed all that was kept. The
// cursor must belong to this recording, as its tick is the sum of the steps before it.
std::optional<RecordedRecord> next_record(const Recording& recording, RecordCursor& cursor) {
  if (cursor.offset >= recording.records.size()) return {};
  MessageReader in{Bytes{recording.records}.subspan(cursor.offset)};
  MessageReader frame = next_frame(in);
  frame.get<FrameKind>();
  cursor.tick += frame.get<u8>();
  cursor.offset = recording.records.size() - in.rest.size();
  const u8 seat = frame.get<u8>();
  return RecordedRecord{cursor.tick, seat, frame.rest};
}

}  // namespace zq::session::demo
