/*
 * Finds fields in text such as Linux shows under /proc, where a line holds a name, a colon and an
 * amount in kB, and turns them into bytes. A missing or malformed field gives no value rather than
 * 0, which leaves the choice of a default to the caller.
 */
#include "platform/memory/memory-samples.h"

#include <algorithm>
#include <charconv>
#include <limits>

namespace zq::platform {
namespace {

constexpr u64 kib_limit = u64{1} << 54;  // 1,024 times this does not fit

void skip_blanks(std::string_view& text) { text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size())); }

// Takes a number, "kB" and nothing but blanks behind it: " 2048 kB" gives 2,097,152.
std::optional<u64> kib_value(std::string_view text) {
  skip_blanks(text);
  u64 kib = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), kib);
  if (error != std::errc{} || kib >= kib_limit) return std::nullopt;
  text.remove_prefix(static_cast<std::size_t>(end - text.data()));
  skip_blanks(text);
  if (!text.starts_with("kB") || text.find_first_not_of(" \t\r", 2) != text.npos) return std::nullopt;
  return kib * 1024;
}

}  // namespace

std::optional<u64> proc_memory_field(std::string_view text, std::string_view name) {
  if (name.empty()) return std::nullopt;
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find('\n'));
    // The colon must follow the name directly, so "Mem" does not find "MemTotal:". The first line
    // with the name decides, even if its value is malformed.
    if (line.size() > name.size() && line.starts_with(name) && line[name.size()] == ':') {
      return kib_value(line.substr(name.size() + 1));
    }
    // The last line may lack its line break; the minimum keeps the cut within the text.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
  }
  return std::nullopt;
}

std::optional<u64> committed_from_proc_status(std::string_view text) {
  const auto resident = proc_memory_field(text, "RssAnon");
  if (!resident) return std::nullopt;
  // Without a swap field nothing is added, whereas a missing "RssAnon" gives no answer.
  const u64 swapped = proc_memory_field(text, "VmSwap").value_or(0);
  if (swapped > std::numeric_limits<u64>::max() - *resident) return std::nullopt;
  return *resident + swapped;
}

}  // namespace zq::platform
