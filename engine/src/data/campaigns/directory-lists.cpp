// Lists of files in the order in which the game shows them.
#include <algorithm>
#include <numeric>

#include "base/ascii.h"
#include "data/campaigns/campaign-files.h"

namespace zq::data::campaign {
namespace {

// Each name counts one byte beyond its length, so names of 5 and 7 letters take 6 + 8 = 14 bytes.
// A list exactly at a limit still passes.
bool can_be_sorted(const std::vector<std::string>& names) {
  std::size_t bytes = 0;
  for (const std::string& name : names) bytes += name.size() + 1;
  return names.size() <= max_sorted_names && bytes <= max_sorted_bytes;
}

// The order must name each index once: elements are moved out, so a repeated index would pick up
// an emptied one.
template <class T>
void reorder(std::vector<T>& list, const std::vector<std::size_t>& order) {
  std::vector<T> sorted;
  sorted.reserve(list.size());
  for (const std::size_t i : order) sorted.push_back(std::move(list[i]));
  list = std::move(sorted);
}

// Bytes compare as unsigned, so letters above 127 come after the ASCII ones even where char is
// signed.
bool less_letters(std::string_view a, std::string_view b) {
  return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(), [](char x, char y) {
    return static_cast<u8>(base::lower(x)) < static_cast<u8>(base::lower(y));
  });
}

}  // namespace

std::vector<std::string> list_directory_entries(const DirectoryFind& find, const char* pattern, bool include_folders,
                                                bool strip_extensions, ListSort sort) {
  std::vector<FindRecord> records;
  if (find.find) {
    find.find(
        find.context, pattern,
        [](void* to, const FindRecord& record) { static_cast<std::vector<FindRecord>*>(to)->push_back(record); },
        &records);
  }
  // Names with a leading dot go even when folders are wanted, and with them the entries "." and
  // "..".
  std::erase_if(records, [&](const FindRecord& record) {
    return record.name.starts_with('.') || (!include_folders && record.attributes == folder_attribute);
  });
  const auto names_of = [&] {
    std::vector<std::string> names;
    for (const FindRecord& record : records) {
      // Only the last dot counts, so "a.b.ota" becomes "a.b"; a name without a dot gives npos and
      // stays whole.
      const std::size_t end = strip_extensions ? record.name.rfind('.') : std::string::npos;
      names.push_back(record.name.substr(0, end));
    }
    return names;
  };
  // The limits are measured on the names as they are returned, after any stripping. A list beyond
  // them keeps the order of the search.
  if (sort == ListSort::newest_first && can_be_sorted(names_of())) {
    std::stable_sort(records.begin(), records.end(),
                     [](const FindRecord& a, const FindRecord& b) { return a.time > b.time; });
  }
  return names_of();
}

void sort_paired_lists(std::vector<std::string>& names, std::vector<std::string>* paired,
                       const std::vector<i32>* keys) {
  if (!can_be_sorted(names) || (paired && !can_be_sorted(*paired))) return;
  // One order of indexes serves all the lists, so they must be equally long.
  if ((paired && paired->size() != names.size()) || (keys && keys->size() != names.size())) return;
  const auto last_folder =
      std::find_if(names.rbegin(), names.rend(), [](const std::string& name) { return name.starts_with('\\'); });
  // Counts everything up to the last name with a leading backslash: for "\a", "\b", "c" it is 2,
  // and without folders 0. The two parts are sorted apart, so folders stay in front.
  const auto folders = names.rend() - last_folder;

  std::vector<std::size_t> order(names.size());
  std::iota(order.begin(), order.end(), 0);
  const auto before = [&](std::size_t a, std::size_t b) {
    return keys ? (*keys)[a] < (*keys)[b] : less_letters(names[a], names[b]);
  };
  std::stable_sort(order.begin(), order.begin() + folders, before);
  std::stable_sort(order.begin() + folders, order.end(), before);
  reorder(names, order);
  if (paired) reorder(*paired, order);
}

}  // namespace zq::data::campaign
