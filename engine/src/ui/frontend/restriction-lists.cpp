/*
 * Turns the limits of units into bytes and back, and keeps them in files. A list is a count
 * followed by records of a unit's id and its limit. Units are named by id and not by their place
 * in the table, so a list still fits a table in another order. Loading checks the size, reads the
 * whole file and only then touches the rows.
 */
#include "ui/frontend/restriction-lists.h"

#include <algorithm>
#include <fstream>

#include "platform/storage/atomic-write.h"

namespace zq::ui::frontend {
namespace {

constexpr std::size_t number_bytes = 4, record_bytes = 8;
constexpr u64 longest_list = 1u << 20;  // bytes

// The low byte comes first on any machine: 100 is written as 100, 0, 0, 0.
void put(std::vector<u8>& bytes, i32 value) {
  for (u32 shift = 0; shift < 32; shift += 8) bytes.push_back(static_cast<u8>(static_cast<u32>(value) >> shift));
}

// Four bytes must follow `place`; the callers check that.
i32 number_at(std::span<const u8> bytes, std::size_t place) {
  u32 value = 0;
  for (std::size_t i = 0; i < number_bytes; ++i) value |= u32{bytes[place + i]} << (8 * i);
  return static_cast<i32>(value);
}

template <class Rows>
auto row_of(Rows rows, std::size_t index) {
  return std::ranges::find(rows, static_cast<i32>(index), &RestrictRow::index);
}

}  // namespace

std::vector<u8> restrict_list_encode(std::span<const i32> unit_ids, std::span<const RestrictRow> rows) {
  std::vector<u8> bytes;
  put(bytes, static_cast<i32>(unit_ids.size()) - 1);
  for (std::size_t i = 1; i < unit_ids.size(); ++i) {
    const auto row = row_of(rows, i);
    if (row == rows.end()) continue;
    put(bytes, unit_ids[i]);
    put(bytes, row->limit);
  }
  return bytes;
}

void restrict_list_apply(std::span<const u8> list, std::span<const i32> unit_ids, std::span<RestrictRow> rows) {
  // The search below starts at the second id, so the table needs at least two.
  if (list.size() < number_bytes || unit_ids.size() < 2) return;
  const i32 units = number_at(list, 0);
  for (i32 k = 0; k < units; ++k) {
    const std::size_t place = number_bytes + static_cast<std::size_t>(k) * record_bytes;
    // The count covers the whole table, but units without a row were skipped when writing. With
    // three ids and one row the count is 2 and one record follows, so the length has to end the
    // loop.
    if (place + record_bytes > list.size()) return;
    const auto unit = std::find(unit_ids.begin() + 1, unit_ids.end(), number_at(list, place));
    if (unit == unit_ids.end()) continue;
    // The distance from the table's beginning is the unit's index, which is what rows are found
    // by.
    const auto row = row_of(rows, static_cast<std::size_t>(unit - unit_ids.begin()));
    if (row != rows.end()) row->limit = number_at(list, place + number_bytes);
  }
}

std::string restrict_limit_label(i32 limit) {
  // 100 is shown as "100", and 101 as "No Limit".
  return limit > greatest_restriction ? "No Limit" : std::to_string(limit);
}

bool save_restriction_list(const SaveRoots& roots, std::string_view title, std::span<const i32> unit_ids,
                           std::span<const RestrictRow> rows) {
  const std::filesystem::path path = named_file_path(roots, title, restriction_list_ending);
  if (path.empty()) return false;
  std::error_code ignored;  // a folder that can't be made shows when the file is written
  std::filesystem::create_directories(path.parent_path(), ignored);
  const std::vector<u8> bytes = restrict_list_encode(unit_ids, rows);
  return platform::write_file_atomically(path, bytes.data(), bytes.size());
}

bool load_restriction_list(const NamedFile& file, std::span<const i32> unit_ids, std::span<RestrictRow> rows) {
  std::error_code error;
  const u64 size = std::filesystem::file_size(file.path, error);
  // The size is limited before the memory for it is taken.
  if (error || size < number_bytes || size > longest_list) return false;
  std::vector<u8> bytes(size);
  std::ifstream stream{file.path, std::ios::binary};
  if (!stream.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(size))) return false;
  restrict_list_apply(bytes, unit_ids, rows);
  return true;
}

}  // namespace zq::ui::frontend
