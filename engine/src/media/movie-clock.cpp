#include "media/movie-clock.h"

#include <algorithm>

namespace zq::media {

// When an output takes more, it has just played what it took before: at some time between the last look and this one.
// Without sound, and while an output takes none, the movie goes by the clock.
void MovieClock::look(u64 now, u64 heard) {
  if (!first_look_) {
    first_look_ = now;
    begin_ = static_cast<i64>(now);
  } else if (heard != heard_) {
    // An output that takes all at once tells nothing: none is faster than the clock by more than a thousandth.
    const i64 earliest = static_cast<i64>(*first_look_ - (now - *first_look_) / 1'000);
    const i64 from = static_cast<i64>(last_look_ - heard_), to = static_cast<i64>(now - heard_);
    begin_ = std::max(earliest, std::clamp(begin_, from, to));
  }
  last_look_ = now;
  heard_ = heard;
}

void MovieClock::resume(u64 now) { begin_ = std::max(begin_, static_cast<i64>(now - heard_)); }

u64 MovieClock::due(u64 time) const {
  const u64 begin = static_cast<u64>(std::max<i64>(0, begin_));
  return time > UINT64_MAX - begin ? begin : begin + time;
}

}  // namespace zq::media
