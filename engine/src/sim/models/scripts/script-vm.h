// Script VM: runs a unit's compiled script in eight contexts, within limits that no script can pass.
#pragma once

#include <array>
#include <bit>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "base/numbers.h"

namespace zq::sim::script_state {
// Declares the VM, the program it runs, the host it acts on, and the values that report results
// and saved state. A program is checked when the Vm is built, and refusal() tells whether it was
// turned down. Scripts are then started or queried by index, and the owner calls tick with the
// time that passed. Piece positions and angles live in the Host, while the VM holds targets,
// speeds and clocks. Operations report failure through an optional Fault, an empty optional or
// false.
struct State;
}

namespace zq::sim::script_vm {

inline constexpr u64 context_count = 8;
// One past the last index, so the ordinary range check against context_count rejects it.
inline constexpr u64 no_context = 8;
inline constexpr u32 stack_slots = 32;
inline constexpr u32 no_script = 0xFFFFFFFF;
inline constexpr u32 static_limit = 65'536, piece_limit = 4'096;  // of one program
inline constexpr u64 instruction_budget = 16'777'216;             // of one tick

// The Vm constructor holds this to the limits above and requires each entry to lie inside the
// code.
struct Program {
  std::shared_ptr<const std::vector<u32>> code;  // shared by all units of a type
  std::vector<u32> entries;                      // word index into the code, one for each script
  u64 statics = 0, pieces = 0;
};

// Starts at 1, so the 0 in a default Fault matches no code. tick treats fault_opcode apart from
// the others: it stops one context instead of ending the tick.
enum FaultCode : u32 {
  fault_refused_program = 1,
  fault_script_index = 2,
  fault_no_free_context = 3,
  fault_program_counter = 4,
  fault_missing_operands = 5,
  fault_opcode = 6,
  fault_stack_underflow = 7,
  fault_stack_overflow = 8,
  fault_local_index = 9,
  fault_static_index = 10,
  fault_jump_target = 11,
  fault_no_host = 12,
  fault_piece_index = 13,
  fault_axis = 14,
  fault_time_scale = 15,
  fault_division_by_zero = 16,
  fault_overflow = 17,
  fault_budget = 18,
  fault_argument_count = 19,
  fault_context = 20
};

struct Fault {
  u32 code = 0;
  u64 context = no_context;
  u32 pc = 0, word = 0;
  // Not owned: the text must outlive the Fault, as string literals do.
  const char* message = "";
};

// Everything a script does to its unit goes through here. advance_motions passes axes 0 to 2 and
// piece numbers below the program's piece count.
struct Host {
  virtual ~Host() = default;
  virtual i32 piece_position(u32 piece, u32 axis) const = 0;
  virtual i32 piece_angle(u32 piece, u32 axis) const = 0;  // 65,536 to the turn
  virtual i32 piece_visible(u32 piece) const = 0;
  virtual i32 piece_cached(u32 piece) const = 0;
  virtual i32 piece_shaded(u32 piece) const = 0;
  virtual void set_piece_position(u32 piece, u32 axis, i32 value) = 0;
  virtual void set_piece_angle(u32 piece, u32 axis, u32 value) = 0;
  virtual void set_piece_visible(u32 piece, u32 value) = 0;
  virtual void set_piece_cached(u32 piece, u32 value) = 0;
  virtual void set_piece_shaded(u32 piece, u32 value) = 0;
  virtual void emit_sfx(u32 piece, i32 kind) = 0;
  virtual void explode(u32 piece, i32 kind) = 0;
  virtual i32 get_unit_value(i32 code, i32 a, i32 b, i32 c, i32 d) = 0;
  virtual void set_unit_value(i32 code, i32 value) = 0;
  virtual void attach_unit(i32 unit, i32 piece, i32 flag) = 0;
  virtual void drop_unit(i32 unit) = 0;
  virtual void ignored_piece_op(u32 a, u32 b, u32 c) = 0;
  virtual void dont_shadow(u32 piece) = 0;
  virtual i32 is_carrying_unit(u32 unit) = 0;
  virtual i32 carrier_unit_id() = 0;
  virtual i32 random_bounded(u32 range) = 0;
  // True: the host moves the piece itself.
  virtual bool drive_piece_motion(u32 piece, u32 axis, u32 opcode, i32 target, i32 speed, i32 acceleration,
                                  i32 time_scale, bool gait) = 0;
  // While true, advance_motions skips the axis and waiting contexts ask piece_motion_complete
  // instead of looking at the speeds.
  virtual bool owns_piece_motion(u32 piece, u32 axis) const = 0;
  // `turn` picks the motion in question: true for the turn, false for the move.
  virtual bool piece_motion_complete(u32 piece, u32 axis, bool turn) const = 0;
  // Called by release_gait for an axis that leaves the gait clock; at least one of `move` and
  // `turn` is true.
  virtual void release_gait_motion(u32 piece, u32 axis, bool move, bool turn) = 0;
  // 65,536 makes the gait clock run level with plain ticks; 32,768 makes it run at half their
  // pace.
  virtual u32 gait_clock_scale() const = 0;  // 16.16
  virtual void gait_motion_context(u32 context, bool gait) = 0;
  virtual void gait_frame_duration(u32 context, u32 frames) = 0;
};

// Holds either a context index or a fault; on failure the context stays no_context.
struct StartResult {
  u64 context = no_context;
  std::optional<Fault> fault;
};
// From tick, the sum over all contexts. A fault does not mean that the tick was cut short: after a
// bad opcode the rest still runs.
struct TickResult {
  u64 instructions = 0;
  std::optional<Fault> fault;
};
struct QueryResult {
  // Says that the script was started, not that it ended well; `fault` tells that.
  u8 ran = 0;
  std::optional<Fault> fault;
};
struct StateResult;  // script-state.h

struct ContextView {
  u32 state = 0, pc = 0;
  // `sp` is the index of the top slot, so -1 is an empty stack and three arguments give 2.
  i32 sp = -1, sleep_ticks = 0;
  u32 signal_mask = 1;
  // Read only in the state waits_for_script, as the wait fields are in the two motion waits.
  u64 callee = 0;
  u32 wait_piece = 0, wait_axis = 0;
  std::array<i32, stack_slots> stack{};  // locals are its first slots
};

// Gait clocks of one axis: fractions count 65,536 to the tick.
struct MotionClock {
  // A release flag needs its gait flag, or restore_clock_state refuses the whole state. The value
  // 1 puts the motion on the gait clock.
  u8 move_gait = 0, turn_gait = 0, move_release = 0, turn_release = 0;
  u32 move_fraction = 0, turn_fraction = 0;
};
struct ClockState {
  std::array<u8, context_count> context_gait{}, context_release{};
  std::array<u32, context_count> context_fraction{};
  std::vector<MotionClock> axes;  // as the motions, or empty
};
// Tells the loader of a saved game which contexts need their callback given back, and under which
// tag.
struct ReturnBinding {
  u8 has_callback = 0;
  u32 callback_tag = 0;
};

using ReturnCallback = std::function<void(i32 value)>;
using Locals = std::array<i32, 4>;

class Vm {
 public:
  // Idle is 0, so a fresh context array starts out idle.
  enum State : u32 {
    idle = 0,
    running = 0x01000000,
    waits_for_turn = 0x02100000,
    waits_for_move = 0x02200000,
    sleeping = 0x02400000,
    waits_for_script = 0x02800000
  };

  // Adds what ContextView leaves out; converting to the base drops these fields.
  struct StoredContext : ContextView {
    ReturnCallback on_return;
    u32 callback_tag = 0;  // names `on_return` in saved games
    u8 gait = 0, release = 0;
    u32 clock_fraction = 0;
  };

  // Speeds are per tick and signed by direction. A nonzero spin_acceleration keeps the piece dirty
  // even while the speed is 0, so a spin can reverse.
  struct AxisMotion {
    i32 move_target = 0, move_speed = 0;  // speed 0: not moving
    u32 turn_target = 0;                  // all ones while spinning
    i32 turn_speed = 0, spin_target_speed = 0, spin_acceleration = 0;
    MotionClock clock;
  };

  enum class TraceKind : u8 { started = 0, stopped = 1, returned = 2, query_finished = 3 };
  // A copy of the context at the moment of the event, so a sink may keep it after the script has
  // gone on.
  struct TraceEvent {
    TraceKind kind = TraceKind::started;
    u32 script = 0;
    u64 context = 0;
    u32 pc = 0;
    u64 arguments = 0, locals = 0;
    std::array<i32, stack_slots> stack{};
    u8 ok = 1, has_callback = 0;
    std::optional<i32> value;
  };

  // Without a host the scripts can still run, but advance_motions does nothing.
  Vm(Program program, i32 time_scale);
  Vm(Program program, Host& host, i32 time_scale);

  StartResult start(u32 script, std::span<const i32> arguments, ReturnCallback on_return = {}, u32 tag = 0);
  // `count` may be 0 to 4; all of `locals` is written to the stack whatever the count.
  StartResult start_parameterized(u32 script, const Locals& locals, u64 count, ReturnCallback on_return = {},
                                  u32 tag = 0);
  QueryResult query(u32 script, const std::array<i32*, 4>& values);
  std::optional<u64> allocate_context(u32 script);

  // A budget of 0 is a fault, and nothing runs.
  TickResult tick(i32 elapsed, u64 budget);
  TickResult tick_context(u64 context, i32 elapsed, u64 budget);
  void stop_context(u64 context);
  void wake_callers(u64 context);

  u64 active_count() const { return static_cast<u64>(std::popcount(live_)); }
  ContextView context(u64 index) const;
  std::optional<i32> static_value(u64 index) const;
  bool set_static(u64 index, i32 value);
  void trace(TraceKind kind, u64 context, bool ok = true, std::optional<i32> value = {});
  void trace_query_result(u64 context, bool ok);
  const Program& program() const { return program_; }
  const std::optional<Fault>& refusal() const { return refusal_; }

  void set_gait_scripts(std::span<const u32> gait, std::span<const u32> release);
  void release_gait(bool all);
  ClockState clock_state() const;
  bool restore_clock_state(const ClockState& state);
  std::array<ReturnBinding, context_count> return_callback_bindings() const;
  // Fails unless the context exists, has no callback yet, and both tag and function are given.
  bool restore_return_callback(u64 context, u32 tag, ReturnCallback on_return);

  StateResult export_state(u32 identity) const;
  std::optional<Fault> import_state(const script_state::State& state);
  std::vector<u32> future_state_words() const;

  void* trace_user = nullptr;
  // Called in the middle of starting and stopping, with `trace_user` handed through unchanged.
  void (*trace_sink)(void* user, Vm& vm, const TraceEvent& event) = nullptr;

 private:
  struct Runner;  // runs one context

  std::optional<Fault> execute_context(u64 context, u64& instructions, u64 budget);
  void advance_motions(i32 elapsed);
  u32 gait_elapsed(u32& fraction, i32 elapsed) const;

  Program program_;
  std::span<const u32> code_;  // of the program
  std::optional<Fault> refusal_;
  Host* host_ = nullptr;
  std::vector<i32> statics_;
  i32 time_scale_ = 30;
  // allocate_context sets a bit and stop_context clears it together with the state. tick visits
  // only contexts whose bit is set.
  u8 live_ = 0;  // a bit for each context that is not idle
  std::array<StoredContext, context_count> contexts_;
  // These tables keep their values after a context stops, so a finished query can still be traced
  // with its script.
  std::array<u32, context_count> scripts_{};
  std::array<u64, context_count> arguments_{}, locals_{};
  // Piece p and axis a are at 3 * p + a: piece 2, axis 1 is entry 7.
  std::vector<AxisMotion> motions_;  // three for each piece
  // advance_motions passes over a piece whose flag is 0, so a new motion moves only once its piece
  // and the flag below are marked.
  std::vector<u8> piece_dirty_;
  u8 any_piece_dirty_ = 0;
  // Empty until set_gait_scripts is called, so allocate_context tests for that before it indexes
  // them.
  std::vector<u8> gait_marks_, release_marks_;  // one for each script
};

u32 find_script(std::span<const char* const> names, const char* name);  // no_script when there is none

}  // namespace zq::sim::script_vm
