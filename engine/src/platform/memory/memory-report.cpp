/*
 * Turns memory samples into aligned lines of text. The caller's report carries the last sample,
 * the highest values seen and a countdown from one call to the next, so most calls repeat known
 * numbers instead of asking the sampler. The text is built in full first and copied only if it
 * fits with its closing NUL.
 */
#include "platform/memory/memory-report.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>

namespace zq::platform {
namespace {

constexpr i32 calls_between_samples = 10;

std::string grouped(u64 value) {
  std::string text = std::to_string(value);
  // Goes from the right in steps of three: 1234567 gets a comma at 4, then at 1, where the loop
  // stops.
  for (std::size_t comma = text.size(); comma > 3;) text.insert(comma -= 3, 1, ',');
  return text;
}

void refresh(MemoryStatusReport& report, MemorySampler sampler, void* context) {
  // The countdown starts at 0, so the first call samples and sets it to 10. Nine calls bring it
  // down to 1, and the eleventh samples again.
  if (report.calls_until_sample > 1) {
    --report.calls_until_sample;
  } else {
    MemorySample fresh;
    // A failed sampler leaves the earlier sample in place, and the next try comes ten calls later.
    if (sampler && sampler(context, &fresh)) report.sample = fresh;
    report.calls_until_sample = calls_between_samples;
  }
  const MemorySample& sample = report.sample;
  // The present value takes part too, so a sampler that reports no peak still yields one.
  report.highest_mapped = std::max({report.highest_mapped, sample.mapped_now, sample.mapped_peak});
  report.highest_resident = std::max({report.highest_resident, sample.resident_now, sample.resident_peak});
}

}  // namespace

// Not called by the engine.
std::size_t format_grouped_decimal(u64 value, char* text, std::size_t size) {
  const std::string digits = grouped(value);
  if (!text || size <= digits.size()) return 0;
  std::memcpy(text, digits.c_str(), digits.size() + 1);
  return digits.size();
}

std::size_t format_memory_status(MemoryStatusReport& report, MemorySampler sampler, void* context, char* text,
                                 std::size_t size) {
  // Comes before the check of the buffer: a call without one still counts and can sample.
  refresh(report, sampler, context);
  if (!text || size == 0) return 0;

  std::string lines = "\r\n";
  const auto line = [&](const char* name, u64 bytes) {
    // The longest u64 has 26 characters with its commas, so a line needs at most 21 + 26 + 2 and
    // the NUL, which is 50.
    char columns[64];
    std::snprintf(columns, sizeof columns, "%-21s%13s\r\n", name, grouped(bytes).c_str());
    lines += columns;
  };
  const MemorySample& sample = report.sample;
  line("Mapped now:", sample.mapped_now);
  line("Mapped peak:", report.highest_mapped);
  // A resident peak of 0 means that the sampler reported no such numbers, and those lines are left
  // out.
  if (report.highest_resident != 0) {
    line("Resident now:", sample.resident_now);
    line("Resident peak:", report.highest_resident);
    line("Resident private:", sample.resident_private);
    line("Resident shared:", sample.resident_shared);
    line("Page table size:", sample.page_table_size);
  } else if (sample.code_size != 0) {
    line("Code size:", sample.code_size);
  }

  text[0] = '\0';
  if (lines.size() >= size) return 0;
  std::memcpy(text, lines.c_str(), lines.size() + 1);
  return lines.size();
}

}  // namespace zq::platform
