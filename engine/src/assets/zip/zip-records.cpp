#include "assets/zip/zip-records.h"

#include "base/enum-rows.h"
#include "base/little-endian.h"

namespace zq::formats::zip {

const char* zip_status_message(ZipStatus status) {
  static constexpr base::EnumRow<ZipStatus, const char*> messages[] = {
      {ZipStatus::ok, "ok"},
      {ZipStatus::archive_too_large, "the archive is too large"},
      {ZipStatus::no_end_record, "no end-of-central-directory record"},
      {ZipStatus::past_the_end, "a record or an entry's data runs past the end of the archive"},
      {ZipStatus::several_disks, "the archive spans several disks"},
      {ZipStatus::too_many_entries, "the archive has too many entries"},
      {ZipStatus::bad_central_record, "a central directory record is malformed"},
      {ZipStatus::bad_local_header, "a local header is malformed or unlike its central record"},
      {ZipStatus::name_too_long, "an entry name is too long"},
      {ZipStatus::unsafe_name, "an entry name is unsafe"},
      {ZipStatus::duplicate_name, "two entries have the same name"},
      {ZipStatus::encrypted, "an entry is encrypted"},
      {ZipStatus::unknown_method, "an entry uses a compression method other than stored or deflated"},
      {ZipStatus::needs_zip64, "the archive needs the 64-bit extension"},
      {ZipStatus::entry_too_large, "an entry is too large"},
      {ZipStatus::bad_deflate, "an entry's deflated data does not inflate"},
      {ZipStatus::wrong_size, "an entry's data is not its recorded size"},
      {ZipStatus::wrong_crc, "an entry's CRC-32 is not its recorded one"},
      {ZipStatus::read_failed, "the archive could not be read"},
      {ZipStatus::write_failed, "an entry's data could not be written"},
      {ZipStatus::directory_too_large, "the archive's central directory is too large"},
      {ZipStatus::bad_zip64, "the archive's 64-bit records are missing or disagree"},
      {ZipStatus::overlapping, "an entry's data overlaps another entry or the central directory"},
      {ZipStatus::not_utf8, "an entry name marked UTF-8 is not UTF-8"}};
  static_assert(base::rows_in_order(messages));
  return base::said_or(messages, status, "unknown zip status");
}

namespace detail {

std::optional<u64> find_end_record(std::span<const u8> tail) {
  if (tail.size() < sizeof(EndRecord)) return {};
  const u64 last = tail.size() - sizeof(EndRecord);
  for (u64 comment = 0; comment <= std::min(last, longest_comment); ++comment) {
    const auto record = base::load<EndRecord>(tail.data() + last - comment);
    if (record.signature == EndRecord::marker && record.comment_length == comment) return last - comment;
  }
  return {};
}

bool fail(ZipError& error, ZipStatus status, u64 offset, std::string_view name) {
  error = {status, offset, std::string{name}};
  return false;
}

}  // namespace detail
}  // namespace zq::formats::zip
