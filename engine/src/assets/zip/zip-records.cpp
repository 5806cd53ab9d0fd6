#include "assets/zip/zip-records.h"

#include <array>

#include "base/little-endian.h"

namespace zq::formats::zip {

const char* zip_status_message(ZipStatus status) {
  static constexpr std::array messages = {
      "ok",
      "the archive is too large",
      "no end-of-central-directory record",
      "a record or an entry's data runs past the end of the archive",
      "the archive spans several disks",
      "the archive has too many entries",
      "a central directory record is malformed",
      "a local header is malformed or unlike its central record",
      "an entry name is too long",
      "an entry name is unsafe",
      "two entries have the same name",
      "an entry is encrypted",
      "an entry uses a compression method other than stored or deflated",
      "the archive needs the 64-bit extension",
      "an entry is too large",
      "an entry's deflated data does not inflate",
      "an entry's data is not its recorded size",
      "an entry's CRC-32 is not its recorded one",
      "the archive could not be read",
      "an entry's data could not be written",
      "the archive's central directory is too large",
      "the archive's 64-bit records are missing or disagree",
      "an entry's data overlaps another entry or the central directory",
      "an entry name marked UTF-8 is not UTF-8",
  };
  const auto index = static_cast<u64>(status);
  return index < messages.size() ? messages[index] : "unknown zip status";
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
