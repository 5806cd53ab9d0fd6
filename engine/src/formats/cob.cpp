/*
 * Turns the bytes of a COB file into a `CobProgram`, or into an error with the offset at fault.
 * The order matters: sizes and version come first, then `check` proves that each table lies inside
 * the file, and only then are code and tables read without further tests. Names are the exception,
 * since each table entry is itself an offset that `NameReader` must check.
 */
#include "formats/cob.h"

#include <optional>

#include "base/little-endian.h"

namespace zq::formats::cob {
namespace {

using base::FileView;
using base::bytes::DecodeCode;
using base::bytes::DecodeError;

// Eleven dwords, the last at byte 40.
constexpr u32 header_bytes = 44, supported_version = 4;

struct Header {
  u32 scripts, pieces, code_words, statics;
  u32 entries_at, script_names_at, piece_names_at, code_at, names_at;
};

// The dword at 20 is skipped.
Header read_header(const FileView& file) {
  return {file.dword(4),  file.dword(8),  file.dword(12), file.dword(16), file.dword(24),
          file.dword(28), file.dword(32), file.dword(36), file.dword(40)};
}

// Errors give the offset of the header field at fault, not of the table.
std::optional<DecodeError> check(const FileView& file, const Header& header, const ParseLimits& limits) {
  const struct {
    u32 count, limit, count_at, section, section_at;
    const char *over, *outside;
  } sections[] = {
      {header.scripts, limits.scripts, 4, header.entries_at, 24, "COB has too many scripts",
       "COB entry points lie outside the file"},
      {header.scripts, limits.scripts, 4, header.script_names_at, 28, "COB has too many scripts",
       "COB script names lie outside the file"},
      {header.pieces, limits.pieces, 8, header.piece_names_at, 32, "COB has too many pieces",
       "COB piece names lie outside the file"},
      {header.code_words, limits.code_words, 12, header.code_at, 36, "COB code is too long",
       "COB code lies outside the file"},
  };
  for (const auto& s : sections) {
    if (s.count > s.limit) return DecodeError{DecodeCode::over_limit, s.count_at, s.over};
    // An empty section may have any offset, as nothing is read from it. The product is taken in 64
    // bits because a count of 0x40000000 times 4 would wrap to 0 in 32 and pass.
    if (s.count && !file.has(s.section, u64{s.count} * 4))
      return DecodeError{DecodeCode::out_of_range, s.section_at, s.outside};
  }
  if (header.statics > limits.statics)
    return DecodeError{DecodeCode::over_limit, 16, "COB has too many static variables"};
  return {};
}

// Reads the names that a table of file offsets points to, all of them from the pool at the file's end.
struct NameReader {
  const FileView& file;
  const ParseLimits& limits;
  // Comes unchecked from the header. If it lies past the end, each name fails the range test in
  // `read`.
  u32 pool;
  // Runs on over scripts and pieces alike, so one reader must serve both. A name that two entries
  // point to counts twice.
  u64 total = 0;

  std::optional<DecodeError> read(u64 entry, std::string& name) {
    const u32 at = file.dword(entry);
    if (at < pool || at >= file.bytes.size())
      return DecodeError{DecodeCode::out_of_range, entry, "COB name lies outside the name pool"};
    const auto text = file.text(at, limits.name_bytes);
    if (!text) return DecodeError{DecodeCode::malformed, at, "COB name is too long or has no end"};
    total += text->size();
    if (total > limits.all_name_bytes) return DecodeError{DecodeCode::over_limit, at, "COB names are too long"};
    name = *text;
    return {};
  }
};

}  // namespace

base::bytes::Decoded<CobProgram> parse_cob(std::span<const u8> bytes, const ParseLimits& limits) {
  const FileView file{bytes};
  if (bytes.size() > limits.file_bytes) return DecodeError{DecodeCode::over_limit, 0, "COB file is too large"};
  if (bytes.size() < header_bytes) return DecodeError{DecodeCode::truncated, 0, "COB header is truncated"};
  if (file.dword(0) != supported_version)
    return DecodeError{DecodeCode::unsupported_version, 0, "COB version is not supported"};
  const Header header = read_header(file);
  if (auto error = check(file, header, limits)) return *error;

  CobProgram program;
  program.static_count = header.statics;
  program.code.resize(header.code_words);
  // With no code the offset hasn't been checked, so it mustn't be used.
  if (header.code_words) std::memcpy(program.code.data(), file.at(header.code_at), u64{header.code_words} * 4);

  NameReader names{file, limits, header.names_at};
  program.scripts.resize(header.scripts);
  // A 64-bit index keeps the offsets below from wrapping.
  for (u64 i = 0; i < header.scripts; ++i) {
    program.scripts[i].entry = file.dword(header.entries_at + 4 * i);
    if (auto error = names.read(header.script_names_at + 4 * i, program.scripts[i].name)) return *error;
  }
  program.pieces.resize(header.pieces);
  for (u64 i = 0; i < header.pieces; ++i)
    if (auto error = names.read(header.piece_names_at + 4 * i, program.pieces[i])) return *error;
  return program;
}

}  // namespace zq::formats::cob
