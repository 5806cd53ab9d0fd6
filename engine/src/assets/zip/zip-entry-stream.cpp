// Unpacks one entry of a zip archive piece by piece.
#include <zlib.h>

#include <algorithm>
#include <array>

#include "assets/zip/inflater.h"
#include "assets/zip/zip-records.h"
#include "assets/zip/zip-stream-names.h"
#include "assets/zip/zip-stream.h"
#include "base/little-endian.h"

namespace zq::formats::zip {

using namespace detail;

namespace {

constexpr u64 buffer_size = 65536;

// A source without a read hook counts as one whose reads fail.
bool read_from(const SourceHooks& source, u64 offset, std::span<u8> output) {
  return source.read && source.read(source.user, offset, output);
}

// Both sizes of a local header, where its 64-bit extension has them.
bool check_sizes(const LocalHeader& header, std::span<const u8> extra, const StreamEntry& entry, ZipStatus& status) {
  u64 uncompressed = header.uncompressed_size, compressed = header.compressed_size;
  // One marked size is enough to take both from the extension, which holds the uncompressed size
  // first and then the compressed one, 16 bytes together.
  if (header.compressed_size == elsewhere_32 || header.uncompressed_size == elsewhere_32) {
    const auto field = find_extra(extra, zip64_field);
    if (!field || field->size() < 2 * sizeof(u64)) {
      status = ZipStatus::bad_zip64;
      return false;
    }
    uncompressed = base::load<u64>(field->data());
    compressed = base::load<u64>(field->data() + sizeof(u64));
  }
  // A local size of 0 passes only if the flag says that the sizes follow the data; any other value
  // must match.
  const auto agrees = [&](u64 local, u64 central) {
    return local == central || (local == 0 && (header.flags & sizes_follow_flag));
  };
  // Set ahead of the result, and meaningful only when that is false.
  status = ZipStatus::bad_local_header;
  return agrees(uncompressed, entry.uncompressed_size) && agrees(compressed, entry.compressed_size);
}

// Checks the local header and finds where the data begins.
bool find_data(const SourceHooks& source, u64 archive_size, const StreamEntry& entry, u64& data_at, ZipError& error) {
  const u64 start = entry.local_header_offset;
  const auto refuse = [&](ZipStatus status) { return fail(error, status, start, entry.name); };
  // Compared by subtraction, because adding the header's size to a huge `start` could wrap. The
  // first test keeps the subtraction from wrapping in turn.
  if (start > archive_size || archive_size - start < sizeof(LocalHeader)) return refuse(ZipStatus::past_the_end);
  LocalHeader header;
  if (!read_from(source, start, {reinterpret_cast<u8*>(&header), sizeof header})) return refuse(ZipStatus::read_failed);
  if (header.signature != LocalHeader::marker) return refuse(ZipStatus::bad_local_header);
  // Name and extra fields lie one behind the other right after the header, so one read fetches
  // both and the data begins where they end.
  std::vector<u8> fields(u64{header.name_length} + header.extra_length);
  data_at = start + sizeof header + fields.size();
  if (data_at > archive_size) return refuse(ZipStatus::past_the_end);
  if (!read_from(source, start + sizeof header, fields)) return refuse(ZipStatus::read_failed);

  const std::string_view name{reinterpret_cast<const char*>(fields.data()), header.name_length};
  if (name != recorded_name_of(entry)) return refuse(ZipStatus::bad_local_header);
  if (header.flags & encrypted_flags) return refuse(ZipStatus::encrypted);
  if (header.method != entry.method) return refuse(ZipStatus::bad_local_header);
  // A differing checksum is accepted only as 0 with the flag set; `check` later compares the data
  // with the entry's own value.
  if (header.crc32 != entry.crc32 && (header.crc32 != 0 || !(header.flags & sizes_follow_flag))) {
    return refuse(ZipStatus::bad_local_header);
  }
  ZipStatus status;
  if (!check_sizes(header, std::span{fields}.subspan(header.name_length), entry, status)) return refuse(status);

  // A `data_limit` of 0 means that only the archive's end bounds the data. With a limit of 1000
  // and data from 900 on, 100 compressed bytes fit and 101 are refused.
  const u64 limit = entry.data_limit ? entry.data_limit : archive_size;
  if (data_at > limit || entry.compressed_size > limit - data_at) return refuse(ZipStatus::overlapping);
  // Still needed after the limit test, as `data_limit` may lie beyond the archive's end.
  if (entry.compressed_size > archive_size - data_at) return refuse(ZipStatus::past_the_end);
  return true;
}

}  // namespace

// Lives on the heap behind `state_`, so moving an `EntryStream` leaves `waiting` pointing at the
// right buffer. `input_done` counts bytes fetched from the source, which may be ahead of what is
// inflated, while `output_done` never exceeds the entry's uncompressed size.
struct EntryStream::State {
  SourceHooks source;
  StreamEntry entry;
  u64 data_at = 0;
  u64 input_done = 0;
  u64 output_done = 0;
  u32 crc32 = 0;
  bool finished = false;
  Inflater inflater;
  std::span<const u8> waiting = {};  // of `input`, not yet inflated
  std::array<u8, buffer_size> input;
  std::array<u8, buffer_size> output;

  // What one step may still do.
  struct Budget {
    u64 input;
    u64 output;
  };

  u64 input_left() const { return entry.compressed_size - input_done; }

  // Overwrites `input`, so it may run only when nothing there is still waiting. The input budget
  // is charged for fetching, not for inflating.
  ZipStatus fill(Budget& budget) {
    const u64 count = std::min({input_left(), budget.input, buffer_size});
    const auto read = std::span{input}.first(count);
    if (count != 0 && !read_from(source, data_at + input_done, read)) return ZipStatus::read_failed;
    input_done += count;
    budget.input -= count;
    waiting = read;
    return ZipStatus::ok;
  }

  ZipStatus deliver(std::span<const u8> bytes, Budget& budget, const SinkHooks& sink) {
    if (bytes.empty()) return ZipStatus::ok;
    // Tested before the sink is called, so the sink never gets more bytes than the entry declares.
    if (bytes.size() > entry.uncompressed_size - output_done) return ZipStatus::wrong_size;
    crc32 = static_cast<u32>(crc32_z(crc32, bytes.data(), bytes.size()));
    output_done += bytes.size();
    // Clamped, because the unsigned budget would otherwise wrap to a huge number.
    budget.output -= std::min<u64>(bytes.size(), budget.output);
    return !sink.write || sink.write(sink.user, bytes) ? ZipStatus::ok : ZipStatus::write_failed;
  }

  // One piece of the entry. `complete` is set when there is no more.
  ZipStatus copy(Budget& budget, const SinkHooks& sink, bool& complete) {
    // The end is noticed on the call after the last piece: 100000 stored bytes go out as 65536 and
    // 34464, and a further call completes. An empty entry completes at once.
    complete = input_left() == 0;
    if (complete) return ZipStatus::ok;
    const ZipStatus status = fill(budget);
    return status == ZipStatus::ok ? deliver(waiting, budget, sink) : status;
  }

  ZipStatus inflate(Budget& budget, const SinkHooks& sink, bool& complete) {
    // Not every pass needs input: zlib may still hold output from before, so an empty `waiting`
    // with nothing left to fetch is passed on as it is.
    if (waiting.empty() && input_left() != 0) {
      if (const ZipStatus status = fill(budget); status != ZipStatus::ok) return status;
    }
    const auto pass = inflater.pass(waiting, std::span{output}.first(std::min(buffer_size, budget.output)));
    if (pass.failed) return ZipStatus::bad_deflate;
    waiting = waiting.subspan(pass.consumed);
    const ZipStatus status = deliver(std::span{output}.first(pass.produced), budget, sink);
    if (status != ZipStatus::ok) return status;
    // The stream's end and the end of the input must coincide; compressed bytes left over behind
    // the stream make the size wrong.
    const bool all_read = waiting.empty() && input_left() == 0;
    complete = pass.finished;
    if (complete) return all_read ? ZipStatus::ok : ZipStatus::wrong_size;
    if (pass.consumed != 0 || pass.produced != 0) return ZipStatus::ok;
    // Reached when a pass neither took nor gave anything. With all input read, the stream breaks
    // off too early; with input still waiting, it cannot be decoded.
    return all_read ? ZipStatus::wrong_size : waiting.empty() ? ZipStatus::ok : ZipStatus::bad_deflate;
  }

  // Runs once the last piece is out, so the sink has the bytes before a short entry or a wrong
  // checksum is noticed.
  ZipStatus check() const {
    if (output_done != entry.uncompressed_size) return ZipStatus::wrong_size;
    return crc32 == entry.crc32 ? ZipStatus::ok : ZipStatus::wrong_crc;
  }
};

// These are defined here because destroying the state needs the complete `State`, which only this
// file has.
EntryStream::EntryStream() = default;
EntryStream::EntryStream(EntryStream&&) noexcept = default;
EntryStream& EntryStream::operator=(EntryStream&&) noexcept = default;
EntryStream::~EntryStream() = default;

u64 EntryStream::input_done() const { return state_ ? state_->input_done : 0; }
u64 EntryStream::output_done() const { return state_ ? state_->output_done : 0; }

bool EntryStream::open(const SourceHooks& source, u64 archive_size, const StreamEntry& entry, ZipError& error) {
  // Dropped first, so after a failed `open` there is no old entry to go on with, and `step` fails.
  // The new state is put in place only when everything has succeeded.
  state_.reset();
  error = {};
  u64 data_at = 0;
  if (!find_data(source, archive_size, entry, data_at, error)) return false;
  auto state = std::make_unique_for_overwrite<State>();  // its buffers need no zeros
  state->source = source;
  state->entry = entry;
  state->data_at = data_at;
  if (entry.method == method_deflated && !state->inflater.start()) {
    return fail(error, ZipStatus::bad_deflate, entry.local_header_offset, entry.name);
  }
  state_ = std::move(state);
  return true;
}

EntryStream::Outcome EntryStream::step(const SinkHooks& sink, u64 budget, ZipError& error) {
  error = {};
  if (!state_) {
    fail(error, ZipStatus::read_failed);
    return Outcome::failed;
  }
  State& state = *state_;
  if (state.finished) return Outcome::done;

  // The budget counts compressed bytes, and at least 1 so that each step can advance. Output has
  // its own bound, since few bytes can inflate to many: a budget of 1000 allows 1000 bytes in and
  // about 262144 out.
  State::Budget left{std::max<u64>(budget, 1), 4 * std::max(budget, buffer_size)};
  const auto piece = state.entry.method == method_deflated ? &State::inflate : &State::copy;
  // Running out of either budget gives `more`; input that still waits is kept for the next step.
  while (left.input > 0 && left.output > 0) {
    bool complete = false;
    ZipStatus status = (state.*piece)(left, sink, complete);
    if (status == ZipStatus::ok && !complete) continue;
    if (status == ZipStatus::ok) status = state.check();
    state.finished = true;
    // Frees zlib's memory as soon as the entry ends, without waiting for the stream to be
    // destroyed.
    state.inflater.finish();
    if (status == ZipStatus::ok) return Outcome::done;
    fail(error, status, state.entry.local_header_offset, state.entry.name);
    return Outcome::failed;
  }
  return Outcome::more;
}

// Checks the declared size before reserving memory for it. As `deliver` refuses anything beyond
// that size, `result` never outgrows the reservation. `bytes` is filled only on success and stays
// empty after a failure.
bool read_stream_entry(const SourceHooks& source, u64 archive_size, const StreamEntry& entry, u64 largest_size,
                       std::vector<u8>& bytes, ZipError& error) {
  bytes.clear();
  error = {};
  if (entry.uncompressed_size > largest_size) {
    return fail(error, ZipStatus::entry_too_large, entry.local_header_offset, entry.name);
  }
  std::vector<u8> result;
  result.reserve(entry.uncompressed_size);
  const SinkHooks sink{&result, [](void* user, std::span<const u8> more) {
                         auto& all = *static_cast<std::vector<u8>*>(user);
                         all.insert(all.end(), more.begin(), more.end());
                         return true;
                       }};
  EntryStream stream;
  if (!stream.open(source, archive_size, entry, error)) return false;
  for (;;) {
    switch (stream.step(sink, buffer_size, error)) {
      case EntryStream::Outcome::more:
        continue;
      case EntryStream::Outcome::failed:
        return false;
      case EntryStream::Outcome::done:
        bytes = std::move(result);
        return true;
    }
  }
}

}  // namespace zq::formats::zip
