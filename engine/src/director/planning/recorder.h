// Timeline recorder: watches a match while it is replayed and writes its timeline.
#pragma once

#include <exception>
#include <optional>
#include <string_view>

#include "director/planning/timeline.h"
#include "sim/match-runtime/match-listeners.h"

namespace zq::media::director {

struct UnitVisibilityHooks {
  void* context = nullptr;
  bool (*visible)(void* context, u16 unit) = nullptr;  // null: all are
};

// Its calls come in this order.
class TimelineRecorder {
 public:
  void begin(const World& world, u8 viewer, std::string_view map_name);
  sim::match_runtime::EventHooks event_hooks();  // for the match; they never throw into it
  void after_tick(const World& world, const UnitVisibilityHooks& visibility);
  void finish(const World& world, const ReplayVerdict& verdict);  // throws what a hook has caught, as does `take`
  Timeline take();

 private:
  template <class Recording>
  static void guarded(void* recorder, Recording record);

  Timeline timeline_;
  std::optional<u32> last_sampled_tick_;
  std::exception_ptr error_;
};

}  // namespace zq::media::director
