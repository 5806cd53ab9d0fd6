// Restriction lists: how many units of each kind may be built, kept in small files that players share.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "ui/frontend/named-files.h"

namespace zq::ui::frontend {

inline constexpr std::string_view restriction_list_ending = "LST";
inline constexpr i32 greatest_restriction = 100;  // above it there is no limit

struct RestrictRow {
  i32 index = 0;  // of the unit in the table of unit ids, from 1
  i32 limit = 0;
};

// The table's first id stands for no unit.
std::vector<u8> restrict_list_encode(std::span<const i32> unit_ids, std::span<const RestrictRow> rows);
// Units that aren't in the table, and rows that the list doesn't name, stay as they are.
void restrict_list_apply(std::span<const u8> list, std::span<const i32> unit_ids, std::span<RestrictRow> rows);
std::string restrict_limit_label(i32 limit);

// Both answer whether it worked. Saving asks for a title that may be a file's name.
bool save_restriction_list(const SaveRoots& roots, std::string_view title, std::span<const i32> unit_ids,
                           std::span<const RestrictRow> rows);
bool load_restriction_list(const NamedFile& file, std::span<const i32> unit_ids, std::span<RestrictRow> rows);

}  // namespace zq::ui::frontend
