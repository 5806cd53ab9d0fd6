// Movie clock: the time within a playing movie, which goes by what is heard of its sound.
#pragma once

#include <optional>

#include "base/numbers.h"

namespace zq::media {

class MovieClock {
 public:
  // Called as often as one can. `heard`: so much of the sound the output has taken, in ns.
  void look(u64 now, u64 heard);
  void resume(u64 now);     // the sound had run out, and goes on now
  u64 due(u64 time) const;  // when the movie gets there

 private:
  std::optional<u64> first_look_;
  u64 last_look_ = 0, heard_ = 0;
  i64 begin_ = 0;  // when the movie would have begun, had it never been held up
};

}  // namespace zq::media
