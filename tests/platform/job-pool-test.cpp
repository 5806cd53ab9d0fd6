/*
 * Runs numbered bands on pools of different sizes and checks that each band is called exactly
 * once, also when one run starts another.
 */
#include "platform/processes/job-pool.h"

#include <gtest/gtest.h>

#include <vector>

namespace zq::platform::job_pool {
namespace {

TEST(JobPool, CallsEveryBandOnceOnAnyNumberOfThreads) {
  for (const u32 threads : {0u, 1u, 2u, 4u, 40u}) {
    Pool pool{threads};
    // Asking for 40 threads starts at most 31, while 0 or 1 starts none.
    EXPECT_LE(pool.started(), 31u);
    EXPECT_EQ(pool.started() == 0, threads < 2);
    for (u32 round = 0; round < 300; ++round) {
      std::vector<std::atomic<u32>> calls(round);
      run_bands(&pool, round, [&](u32 band) { ++calls[band]; });
      for (const auto& count : calls) ASSERT_EQ(count, 1u);
    }
  }
}

TEST(JobPool, ARunInsideARunStaysWhereItIs) {
  Pool pool{4};
  std::atomic<u32> inner = 0;
  run_bands(&pool, 8, [&](u32) {
    // A plain counter suffices because the inner run calls its bands in order on the calling
    // thread.
    u32 expected = 0;
    run_bands(&pool, 10, [&](u32 band) {
      EXPECT_EQ(band, expected++);
      ++inner;
    });
  });
  EXPECT_EQ(inner, 80u);
}

TEST(JobPool, LeavesOneProcessorFree) {
  const u32 threads[][2]{{0, 1}, {2, 1}, {3, 2}, {4, 3}, {5, 4}, {16, 4}};
  for (const auto& [processors, expected] : threads) EXPECT_EQ(default_threads(processors), expected) << processors;
}

}  // namespace
}  // namespace zq::platform::job_pool
