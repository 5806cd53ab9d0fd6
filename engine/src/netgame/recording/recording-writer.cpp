// Recording writer: puts the records of a match into a file while it is played.
#include "netgame/recording/recording-writer.h"

#include <zlib.h>

#include <cstring>
#include <stdexcept>
#include <utility>

#include "base/measures.h"
#include "base/text-paths.h"
#include "netgame/session/message-bytes.h"

namespace zq::session::demo {
namespace {

using netgame::MessageWriter;

constexpr std::size_t most_waiting_bytes = 64 << 10;  // a paused match has no seconds to go by
// Kept free below the size limit for the frames that `finish` still adds.
constexpr u64 room_for_the_end = 1 << 20;

// The 16-bit length counts itself, which leaves at most 65533 bytes for the content.
std::vector<u8> framed(std::span<const u8> content) {
  MessageWriter out;
  out.put(static_cast<u16>(sizeof(u16) + content.size()));
  out.raw(content);
  return std::move(out.bytes);
}

// The order of the fields must match `read_header`.
std::vector<u8> header_frame(const RecordingHeader& header) {
  MessageWriter out;
  out.raw({reinterpret_cast<const u8*>(recording_signature), sizeof recording_signature});
  out.put(header.version);
  out.put<u8>((header.compressed ? compressed_flag : 0) | (header.weapons_named ? named_weapons_flag : 0) |
              dealt_places_flag);
  // Must equal the number of player frames that the constructor writes, as the reader takes
  // exactly that many before the verdicts.
  out.put<u8>(std::ranges::count_if(header.seats, [](const Player& seat) { return seat.active != 0; }));
  out.put(header.viewer);
  out.put(header.spacing);
  out.put(header.unit_limit);
  out.put(header.seed);
  out.put(header.rules_digest);
  out.put(header.unit_table_digest);
  out.put(static_cast<u16>(header.verdicts.size()));
  out.text(header.map, longest_map_name);
  for (const i8 place : header.start_positions) out.put(place);
  return framed(out.bytes);
}

// Without the frame's kind, which `write_frame` puts in front; the rest must match `read_player`
// in order.
std::vector<u8> player_body(const RecordingHeader& header, u8 seat) {
  const Player& player = header.seats[seat];
  PlayerSetupInfo setup = header.setups[seat];
  // The password stays out of the file; only the copy is wiped.
  std::memset(setup.password, 0, sizeof setup.password);
  MessageWriter out;
  out.put(seat);
  out.put(player.network_id);
  out.put(player.link.machine_group);
  out.put(player.team);
  out.put(header.start_positions[seat]);
  out.raw({player.allies, player_count});
  // `strnlen` also copes with a name that fills its field without a closing zero.
  out.text({player.name, strnlen(player.name, sizeof player.name)}, sizeof player.name - 1);
  out.put(setup);
  return std::move(out.bytes);
}

}  // namespace

// Writes under a ".part" name, which `finish` changes to the real one.
RecordingWriter::RecordingWriter(std::filesystem::path file, const RecordingHeader& header)
    : file_{std::move(file)}, growing_{std::filesystem::path{file_} += ".part"}, out_{growing_, std::ios::binary} {
  if (!out_) throw std::runtime_error{"cannot create " + base::path_to_utf8(growing_)};
  waiting_ = header_frame(header);
  update(hasher_, waiting_);
  // Goes out before the packer exists: the header must stay plain, since it tells the reader
  // whether the rest is packed.
  write_out(Z_NO_FLUSH);
  if (header.compressed) {
    packer_ = std::make_unique<z_stream>();
    if (deflateInit(packer_.get(), Z_DEFAULT_COMPRESSION) != Z_OK) throw std::bad_alloc{};
  }
  for (u8 seat = 0; seat < player_count; ++seat)
    if (header.seats[seat].active) write_frame(FrameKind::player, player_body(header, seat));
  for (const UnitVerdict& verdict : header.verdicts) write_frame(FrameKind::verdict, verdict);
  // Pushes the start of the match out of zlib's buffers, so that a file broken off later can be
  // unpacked at least this far.
  write_out(Z_SYNC_FLUSH);
}

RecordingWriter::~RecordingWriter() {
  // Does nothing after an earlier `finish` or `discard`. It must come before `deflateEnd`, because
  // it may still pack the last frames.
  finish(tick_);
  if (packer_) deflateEnd(packer_.get());
}

void RecordingWriter::write_frame(FrameKind kind, std::span<const u8> body) {
  MessageWriter content;
  content.put(kind);
  content.raw(body);
  const std::vector<u8> frame = framed(content.bytes);
  // Hashes the frame unpacked, as the reader does, so compression has no bearing on the digest.
  update(hasher_, frame);
  waiting_.insert(waiting_.end(), frame.begin(), frame.end());
}

// A step is one byte, so long gaps take several frames: from tick 100 to 700 the steps are 255,
// 255 and 90, and only the last frame carries the record. At least one frame is written even when
// no time has passed.
void RecordingWriter::write_record(u32 tick, u8 sender_seat, std::span<const u8> record) {
  do {
    // A tick earlier than the last one counts as the last one, which gives a step of 0.
    const u8 step = std::min<u32>(std::max(tick, tick_) - tick_, UINT8_MAX);
    tick_ += step;
    MessageWriter body;
    body.put(step);
    body.put(sender_seat);
    if (tick_ >= tick) body.raw(record);
    write_frame(FrameKind::record, body.bytes);
  } while (tick_ < tick);
}

void RecordingWriter::write_out(int zlib_flush) {
  const auto write = [&](const u8* bytes, std::size_t count) {
    out_.write(reinterpret_cast<const char*>(bytes), count);
  };
  if (packer_) {
    u8 packed[16384];
    packer_->next_in = waiting_.data();
    packer_->avail_in = waiting_.size();
    // A full buffer may mean that zlib holds more output, so packing goes on until one is left
    // partly empty.
    do {
      packer_->next_out = packed;
      packer_->avail_out = sizeof packed;
      deflate(packer_.get(), zlib_flush);
      write(packed, sizeof packed - packer_->avail_out);
    } while (packer_->avail_out == 0);
  } else {
    write(waiting_.data(), waiting_.size());
  }
  waiting_.clear();
  written_tick_ = tick_;
  // Once set, the failure stays, whatever later writes do.
  failed_ |= !out_.flush();
}

void RecordingWriter::add(u32 tick, u8 sender_seat, std::span<const u8> record) {
  if (finished_) return;
  write_record(tick, sender_seat, record);
  // Written out after a second of game time or when much is waiting, so a crash costs little of
  // the recording.
  if (tick_ - written_tick_ >= ticks_a_second || waiting_.size() >= most_waiting_bytes) write_out(Z_SYNC_FLUSH);
  // The hasher's total counts unpacked bytes, the size that the reader limits as well. Finishing
  // here makes later calls of `add` do nothing.
  if (failed_ || hasher_.total > max_recording_bytes - room_for_the_end) finish(tick);
}

bool RecordingWriter::finish(u32 tick) {
  // A second call writes nothing and repeats the outcome.
  if (std::exchange(finished_, true)) return !failed_;
  write_record(tick, 0, {});
  // The digest is taken before `write_frame` adds the end frame to the hasher, so it covers just
  // what stands before that frame.
  write_frame(FrameKind::end, base::sha256::finish(hasher_));
  write_out(Z_FINISH);
  out_.close();
  std::error_code error;
  // Renamed only after closing without error; otherwise the ".part" file is left as it is.
  if (out_) std::filesystem::rename(growing_, file_, error);
  failed_ |= !out_ || error;
  return !failed_;
}

void RecordingWriter::discard() {
  // After `finish` there is nothing to discard, and the finished file stays.
  if (std::exchange(finished_, true)) return;
  out_.close();
  std::error_code ignored;
  std::filesystem::remove(growing_, ignored);
}

}  // namespace zq::session::demo
