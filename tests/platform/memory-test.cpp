/*
 * Checks the memory report from its number format up to real samples. The report tests pass in
 * their own samplers or prepared samples, so the printed text is known to the last space, and the
 * status texts are written out by hand. The last test alone asks the system, and it compares
 * samples taken before and after a large allocation.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include "platform/memory/memory-report.h"
#include "support/sanitizers.h"

using namespace zq::platform;
using zq::u64;

namespace {

// With a sampler that fails, the printed numbers can only come from the sample put into the report
// beforehand.
bool no_answer(void*, MemorySample*) { return false; }

}  // namespace

TEST(Memory, GroupedDecimals) {
  const struct {
    u64 value;
    const char* text;
  } cases[] = {
      {0, "0"}, {999, "999"}, {1000, "1,000"}, {1234567, "1,234,567"}, {~u64{0}, "18,446,744,073,709,551,615"}};
  for (const auto& c : cases) {
    char text[32] = "?";
    // The length leaves out the terminating zero, so a buffer of exactly this size is one byte too
    // small. The result is then 0 and the buffer stays untouched.
    const std::size_t length = std::strlen(c.text);
    EXPECT_EQ(format_grouped_decimal(c.value, text, length), 0u);
    EXPECT_STREQ(text, "?") << "no room for the end of " << c.text;
    EXPECT_EQ(format_grouped_decimal(c.value, text, length + 1), length);
    EXPECT_STREQ(text, c.text);
  }
}

TEST(Memory, ReportAsksTheSystemEveryTenthTime) {
  MemoryStatusReport report;
  std::vector<int> asked;
  int call = 0;
  struct Context {
    std::vector<int>& asked;
    int& call;
  } context{asked, call};
  // The sampler captures nothing and gets its state through the user pointer. The first sample is
  // the high one, 5000, and later ones say 100.
  const auto sampler = [](void* user, MemorySample* sample) {
    auto& context = *static_cast<Context*>(user);
    context.asked.push_back(context.call);
    sample->mapped_now = context.call == 1 ? 5000 : 100;
    return true;
  };
  // Calls without a buffer count towards the ten as well, so calls 1, 11 and 21 ask.
  for (call = 1; call <= 25; ++call) format_memory_status(report, sampler, &context, nullptr, 0);
  EXPECT_EQ(asked, (std::vector{1, 11, 21}));
  EXPECT_EQ(report.sample.mapped_now, 100u);
  EXPECT_EQ(report.highest_mapped, 5000u) << "kept although the system's own record was lower";
}

TEST(Memory, ReportSaysWhatIsKnown) {
  const std::string mapped =
      "\r\nMapped now:                      0\r\n"
      "Mapped peak:                     0\r\n";
  char text[512];
  MemoryStatusReport silent;
  // The two mapped lines are printed even when they are zero; the other lines appear only with a
  // value.
  EXPECT_EQ(format_memory_status(silent, no_answer, nullptr, text, sizeof text), mapped.size());
  EXPECT_EQ(text, mapped);

  MemoryStatusReport code_only{.sample = {.code_size = 4096}, .calls_until_sample = 5};
  format_memory_status(code_only, no_answer, nullptr, text, sizeof text);
  EXPECT_EQ(text, mapped + "Code size:                   4,096\r\n");

  // Numbers are set to the right in 13 columns. The resident peak has 14 characters and runs one
  // over instead of being cut.
  MemoryStatusReport full{.sample = {.mapped_now = 1'000'000,
                                     .resident_now = 7,
                                     .resident_private = 5,
                                     .resident_shared = 2,
                                     .page_table_size = 1,
                                     .mapped_peak = 2'000'000,
                                     .resident_peak = 12'345'678'901},
                          .calls_until_sample = 5};
  const std::string all =
      "\r\nMapped now:          "
      "    1,000,000\r\n"
      "Mapped peak:         "
      "    2,000,000\r\n"
      "Resident now:        "
      "            7\r\n"
      "Resident peak:       "
      "12,345,678,901\r\n"
      "Resident private:    "
      "            5\r\n"
      "Resident shared:     "
      "            2\r\n"
      "Page table size:     "
      "            1\r\n";
  EXPECT_EQ(format_memory_status(full, no_answer, nullptr, text, all.size()), 0u) << "one byte short";
  // Unlike the plain number format, a report that does not fit empties the buffer.
  EXPECT_STREQ(text, "");
  EXPECT_EQ(format_memory_status(full, no_answer, nullptr, text, all.size() + 1), all.size());
  EXPECT_EQ(text, all);
}

TEST(Memory, FieldsOfAStatusText) {
  // The whole name has to match, so RssAnonX is passed over, and the unit must be kB in just these
  // letters. The first line with the name decides: after "2048 KB" the good line below is not
  // tried. The largest value is 2^54 - 1 kB, because one more times 1024 no longer fits into 64
  // bits.
  const struct {
    const char* text;
    std::optional<u64> bytes;
  } cases[] = {
      {"Name:\tgame\nRssAnonX: 1 kB\nRssAnon:\t  2048 kB\r\nVmSwap: 1 kB\n", 2'097'152},
      {"RssAnon:0kB", 0},
      {"RssAnon: 2048 KB\nRssAnon: 1 kB\n", {}},
      {"RssAnon: kB\n", {}},
      {"RssAnon: -1 kB\n", {}},
      {"RssAnon: 1 kB more\n", {}},
      {"RssAnon: 18014398509481983 kB\n", ((u64{1} << 54) - 1) * 1024},
      {"RssAnon: 18014398509481984 kB\n", {}},
      {"RssAnon: 99999999999999999999 kB\n", {}},
      {"RssAnon", {}},
      {"", {}},
  };
  for (const auto& c : cases) EXPECT_EQ(proc_memory_field(c.text, "RssAnon"), c.bytes) << c.text;
  EXPECT_FALSE(proc_memory_field("RssAnon: 1 kB", ""));

  EXPECT_EQ(committed_from_proc_status("RssAnon: 100 kB\n"), 102'400u);
  EXPECT_EQ(committed_from_proc_status("VmSwap: 50 kB\nRssAnon: 100 kB\n"), 153'600u);
  // Without VmSwap the swap counts as zero, but without RssAnon there is no answer.
  EXPECT_FALSE(committed_from_proc_status("VmSwap: 50 kB\n"));
  // Each value fits by itself, but their sum in bytes does not.
  EXPECT_FALSE(committed_from_proc_status("RssAnon: 18014398509481983 kB\nVmSwap: 18014398509481983 kB\n"));
}

TEST(Memory, SamplesFollowWhatTheProgramUses) {
  MemorySample before, after;
  HostHeapUse heap_before, heap_after;
  SystemMemorySample system;
  ASSERT_TRUE(sample_process_memory(nullptr, &before));
  ASSERT_TRUE(sample_host_heap_use(&heap_before));
  constexpr u64 size = 64 << 20;
  // Filling the block with ones touches its pages; memory merely reserved would not show up as
  // resident.
  std::vector<char> block(size, 1);
  ASSERT_TRUE(sample_process_memory(nullptr, &after));
  ASSERT_TRUE(sample_host_heap_use(&heap_after));
  ASSERT_TRUE(sample_system_memory(&system));
  // Half the size is demanded, which leaves room for other memory being released in between.
  EXPECT_GE(after.resident_private, before.resident_private + size / 2);
  EXPECT_GE(after.mapped_now, before.mapped_now + size / 2);
  EXPECT_GE(after.resident_peak, after.resident_now - size / 4);
  // Sanitizers bring their own allocator, so the host heap's figures need not show the block.
  if (!zq::test::with_sanitizers()) {
    EXPECT_GE(heap_after.bytes, heap_before.bytes + size);
  }
  EXPECT_GE(system.process_committed, size / 2);
  EXPECT_GT(system.total_physical, system.available_physical);
  EXPECT_TRUE(system.physical_known && system.process_known && !system.pressure_events_known);
  EXPECT_FALSE(sample_process_memory(nullptr, nullptr) || sample_host_heap_use(nullptr) ||
               sample_system_memory(nullptr));
}
