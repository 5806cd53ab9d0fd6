// Match listener: tells the motion recorder all that the match and its scripts do, and changes none of it.
#pragma once

#include "checks/motion/recorder.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/units/script-instance.h"

namespace zq::app {

// It is this thread's motion observer while it lives, and leaves no script pointing at it.
class MatchListener {
 public:
  explicit MatchListener(ContinuousMotionRecorder& recorder);
  MatchListener(MatchListener&&) = delete;
  ~MatchListener();

  // To stand in for `current`, which still hear of everything. Whoever installs them takes them out again.
  sim::match_runtime::EventHooks hooks(const sim::match_runtime::EventHooks& current);

 private:
  struct BoundScript {
    u16 slot = 0;
    sim::match_runtime::ScriptInstance* instance = nullptr;
  };

  static MatchListener& of(void* user) { return *static_cast<MatchListener*>(user); }
  static void vm_event(void* user, sim::script_vm::Vm& vm, const sim::script_vm::Vm::TraceEvent& event);
  const BoundScript& bound(const sim::script_vm::Vm& vm, const char* failure) const;
  void record(std::string_view kind, u16 slot, std::initializer_list<local_control::Member> more = {});
  void record_shot(std::string_view kind, const Projectile& shot, std::initializer_list<local_control::Member> more);

  ContinuousMotionRecorder& recorder_;
  sim::match_runtime::MotionObserver observer_;
  sim::match_runtime::EventHooks previous_hooks_;
  std::map<const sim::script_vm::Vm*, BoundScript> scripts_;
};

}  // namespace zq::app
