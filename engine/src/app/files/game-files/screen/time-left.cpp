/*
 * Estimates the seconds a copy still needs from its speed over about the last ten seconds.
 */
#include "app/files/game-files/screen/time-left.h"

#include <algorithm>

#include "base/measures.h"

namespace zq::app::game_files {
namespace {

constexpr u64 second = ns_in_second, remembered = 10 * second, first_guess_after = 5 * second;
// 99 h 59 min 59 s; the cap also keeps the cast to u32 in range.
constexpr f64 most_seconds = 100 * 3600 - 1;

}  // namespace

std::optional<u32> TimeLeft::update(u64 now, u64 copied_bytes, u64 total_bytes) {
  if (samples_.empty() || samples_.back().bytes != copied_bytes) samples_.push_back({now, copied_bytes});
  while (samples_.size() > 2 && now - samples_.front().time > remembered) samples_.pop_front();
  const Sample oldest = samples_.front();
  if (now - started_ < first_guess_after || now == oldest.time) return {};
  // Keeps the rate above zero and the unsigned differences from wrapping.
  if (copied_bytes <= oldest.bytes || total_bytes < copied_bytes) return {};
  const f64 elapsed = static_cast<f64>(now - oldest.time) / static_cast<f64>(second);
  // 50 MB in 10 s make 5 MB/s, so 200 MB to go give 40.
  const f64 rate = static_cast<f64>(copied_bytes - oldest.bytes) / elapsed;
  return static_cast<u32>(std::min(static_cast<f64>(total_bytes - copied_bytes) / rate, most_seconds));
}

}  // namespace zq::app::game_files
