// Script state: out of the machine and into it, to bytes and back.
#include "sim/models/scripts/script-state.h"

#include <algorithm>
#include <cstring>

#include "base/little-endian.h"

namespace zq::sim::script_state {

namespace {

// Turns a script state into a flat run of 32-bit words and back, and copies it between a Vm and a
// State. One visitor sets the word order for both encode and decode, so the two cannot drift
// apart. decode checks counts, length and identity before it fills a State, and import_state
// checks that State against the loaded program before it changes the Vm. future_state_words is a
// separate listing that also takes in the clocks, callbacks and marks a State does not hold.
constexpr u64 fixed_bytes = 1320, piece_bytes = 108;

// Visits every word of the state in the order of its bytes. `visit` takes a word by reference.
template <class State, class Visit>
void visit_words(State& state, Visit&& visit) {
  // Stands for a word in each context that has no field: encode writes it as 0, and decode reads
  // into it and drops the value.
  u32 reserved = 0;
  visit(state.identity);
  for (auto& c : state.contexts) {
    visit(c.state), visit(c.pc), visit(c.sp), visit(c.sleep_ticks);
    visit(c.wait_piece), visit(c.wait_axis), visit(c.callee), visit(c.signal_mask), visit(reserved);
    for (auto& slot : c.stack) visit(slot);
  }
  visit(state.active);
  for (auto& value : state.statics) visit(value);
  // A triple goes out whole, x then y then z, before the next field starts.
  const auto visit_all = [&](auto& triple) {
    for (auto& value : triple) visit(value);
  };
  for (auto& p : state.pieces) {
    visit_all(p.move_target), visit_all(p.move_speed), visit_all(p.turn_target), visit_all(p.turn_speed);
    visit_all(p.spin_target_speed), visit_all(p.spin_acceleration), visit_all(p.position), visit_all(p.angle);
    visit(p.visible), visit(p.cached), visit(p.shaded);
  }
}

}  // namespace

std::optional<u64> encoded_size(u64 statics, u64 pieces) {
  if (statics > script_vm::static_limit || pieces > script_vm::piece_limit) return std::nullopt;
  // The fixed part is identity and active, 8 bytes, plus 8 contexts of 9 words and 32 stack slots,
  // 8 * 164 = 1312. A piece is 8 triples and 3 flags, 27 words or 108 bytes. So 2 statics and 3
  // pieces take 1320 + 8 + 324 = 1652. A field added to visit_words has to be added here too.
  return fixed_bytes + 4 * statics + piece_bytes * pieces;
}

std::vector<u8> encode(const State& state) {
  std::vector<u8> bytes;
  const auto size = encoded_size(state.statics.size(), state.pieces.size());
  // Empty bytes mean a count over its limit; a real encoding has at least 1320 bytes, so the two
  // cannot be confused.
  if (!size) return bytes;
  // The visitor writes through a bare pointer with no bounds check, so the size must match its
  // words exactly.
  bytes.resize(*size);
  u8* next = bytes.data();
  visit_words(state, [&](const auto& word) {
    const auto stored = static_cast<u32>(word);
    std::memcpy(next, &stored, sizeof stored);
    next += sizeof stored;
  });
  return bytes;
}

DecodeResult decode(std::span<const u8> bytes, u32 identity, u64 statics, u64 pieces) {
  const auto refuse = [](u32 code, const char* message) { return DecodeResult{{}, DecodeFailure{code, message}}; };
  const auto size = encoded_size(statics, pieces);
  if (!size) return refuse(1, "script state static or piece count exceeds the portable limit");
  // The length has to be settled first: the identity read below and the unchecked walk through the
  // words both rely on it.
  if (bytes.size() != *size) return refuse(3, "script state payload length does not match its COB counts");
  if (base::load<u32>(bytes.data()) != identity) {
    return refuse(4, "script state identity token does not match the loaded COB");
  }
  DecodeResult result;
  State& state = result.state.emplace();
  // visit_words takes its loop lengths from these vectors, so they need their full size before the
  // walk.
  state.statics.resize(statics);
  state.pieces.resize(pieces);
  const u8* next = bytes.data();
  visit_words(state, [&](auto& word) {
    // Each field's own type undoes the cast made by encode: -1 was stored as 0xFFFFFFFF and comes
    // back as -1 in a signed field.
    word = static_cast<std::remove_reference_t<decltype(word)>>(base::load<u32>(next));
    next += 4;
  });
  return result;
}

// Not called by the engine.
u32 claim_context(State& state, i32 script, std::span<const u32> entries) {
  // The negative test comes before the cast, which would turn -1 into a huge index.
  if (script < 0 || static_cast<u32>(script) >= entries.size()) return 0xFFFFFFFF;
  const auto free = std::find_if(state.contexts.begin(), state.contexts.end(),
                                 [](const ContextRecord& c) { return c.state == script_vm::Vm::idle; });
  if (free == state.contexts.end()) return 0xFFFFFFFF;
  free->state = script_vm::Vm::running;
  free->pc = entries[static_cast<u32>(script)];
  // sp is the index of the top value, so -1 is an empty stack.
  free->sp = -1;
  free->signal_mask = 1;
  // Keeps active equal to the number of contexts that are not idle, which import_state insists on.
  ++state.active;
  return static_cast<u32>(free - state.contexts.begin());
}

}  // namespace zq::sim::script_state

namespace zq::sim::script_vm {

StateResult Vm::export_state(u32 identity) const {
  // Positions, angles and flags are read from the host, so a program with pieces cannot be
  // exported without one; a program with none never touches it.
  if (program_.pieces != 0 && !host_) {
    return {{}, Fault{fault_no_host, no_context, 0, 0, "exporting piece state requires a Host"}};
  }
  script_state::State state;
  state.identity = identity;
  state.active = static_cast<u32>(active_count());
  // Copies just the ContextView part of each context; callbacks, gait and clock fraction stay
  // behind.
  std::ranges::copy(contexts_, state.contexts.begin());
  state.statics = statics_;
  state.pieces.resize(program_.pieces);
  for (u32 piece = 0; piece < program_.pieces; ++piece) {
    script_state::PieceRecord& record = state.pieces[piece];
    record.visible = host_->piece_visible(piece);
    record.cached = host_->piece_cached(piece);
    record.shaded = host_->piece_shaded(piece);
    for (u32 axis = 0; axis < 3; ++axis) {
      // Motions lie flat, three to a piece: piece 2, axis 1 is entry 7.
      const AxisMotion& motion = motions_[3 * piece + axis];
      record.move_target[axis] = motion.move_target;
      record.move_speed[axis] = motion.move_speed;
      record.turn_target[axis] = motion.turn_target;
      record.turn_speed[axis] = motion.turn_speed;
      record.spin_target_speed[axis] = motion.spin_target_speed;
      record.spin_acceleration[axis] = motion.spin_acceleration;
      record.position[axis] = host_->piece_position(piece, axis);
      record.angle[axis] = host_->piece_angle(piece, axis);
    }
  }
  return {std::move(state), {}};
}

std::optional<Fault> Vm::import_state(const script_state::State& state) {
  const auto refuse = [](const char* message, u64 context = no_context, u32 pc = 0) {
    return Fault{fault_context, context, pc, 0, message};
  };
  // Every check comes before the first write, so a refused state leaves the Vm and its host as
  // they were.
  if (state.statics.size() != program_.statics || state.pieces.size() != program_.pieces) {
    return refuse("saved static or piece count does not match the loaded program");
  }
  if (program_.pieces != 0 && !host_) {
    return Fault{fault_no_host, no_context, 0, 0, "restoring piece state requires a Host"};
  }
  u8 live = 0;
  for (u64 k = 0; k < context_count; ++k) {
    const script_state::ContextRecord& c = state.contexts[k];
    const bool waits = c.state == waits_for_turn || c.state == waits_for_move;
    if (!waits && c.state != idle && c.state != running && c.state != sleeping && c.state != waits_for_script) {
      return refuse("saved context has an unknown execution-state word", k, c.pc);
    }
    if (c.sp < -1 || c.sp >= static_cast<i32>(stack_slots)) {
      return refuse("saved context stack pointer is outside -1..31", k, c.pc);
    }
    // Only contexts that wait on a piece are held to this; in the others these two words may be
    // left over from an earlier wait.
    if (waits && (c.wait_piece >= program_.pieces || c.wait_axis > 2)) {
      return refuse("saved wait target is outside the loaded piece table", k, c.pc);
    }
    // One bit for each context in use: contexts 0 and 3 give 9, whose two set bits must match an
    // active count of 2.
    if (c.state != idle) live |= static_cast<u8>(1u << k);
  }
  if (static_cast<u32>(std::popcount(live)) != state.active) {
    return refuse("saved active count does not match its context states");
  }

  live_ = live;
  for (std::size_t k = 0; k < context_count; ++k) {
    // Clears what a State does not carry, such as the callback and gait, before the saved part is
    // laid over it.
    contexts_[k] = {};
    static_cast<ContextView&>(contexts_[k]) = state.contexts[k];
  }
  statics_ = state.statics;
  for (u32 piece = 0; piece < program_.pieces; ++piece) {
    const script_state::PieceRecord& record = state.pieces[piece];
    // Marks each piece dirty, whether or not the saved values differ from those it had.
    piece_dirty_[piece] = 1;
    host_->set_piece_visible(piece, static_cast<u32>(record.visible));
    host_->set_piece_cached(piece, static_cast<u32>(record.cached));
    host_->set_piece_shaded(piece, static_cast<u32>(record.shaded));
    for (u32 axis = 0; axis < 3; ++axis) {
      AxisMotion& motion = motions_[3 * piece + axis];
      motion = {};
      motion.move_target = record.move_target[axis];
      motion.move_speed = record.move_speed[axis];
      motion.turn_target = record.turn_target[axis];
      motion.turn_speed = record.turn_speed[axis];
      motion.spin_target_speed = record.spin_target_speed[axis];
      motion.spin_acceleration = record.spin_acceleration[axis];
      host_->set_piece_position(piece, axis, record.position[axis]);
      host_->set_piece_angle(piece, axis, static_cast<u32>(record.angle[axis]));
    }
  }
  any_piece_dirty_ = 1;
  return std::nullopt;
}

std::vector<u32> Vm::future_state_words() const {
  std::vector<u32> words;
  const auto add = [&](auto... values) { (words.push_back(static_cast<u32>(values)), ...); };
  const auto add_all = [&](const auto& values) {
    for (const auto value : values) words.push_back(static_cast<u32>(value));
  };
  // Lists of varying length are preceded by their size, so words cannot slide from one list into
  // the next and make two different states look alike.
  add(time_scale_, active_count(), statics_.size());
  add_all(statics_);
  add(context_count);
  for (const StoredContext& c : contexts_) {
    add(c.state, c.pc, c.sp, c.sleep_ticks, c.callee, c.wait_piece, c.wait_axis, c.signal_mask);
    // The callback goes in as set or not set, since its address would mean nothing in another
    // process.
    add(c.on_return != nullptr, c.callback_tag, c.gait != 0, c.release != 0, c.clock_fraction);
    // Slots above sp go in as well, because a push of a local may read any of the 32.
    add_all(c.stack);
  }
  add(motions_.size());
  for (const AxisMotion& m : motions_) {
    add(m.move_target, m.move_speed, m.turn_target, m.turn_speed, m.spin_target_speed, m.spin_acceleration);
    add(m.clock.move_gait, m.clock.turn_gait, m.clock.move_release, m.clock.turn_release);
    add(m.clock.move_fraction, m.clock.turn_fraction);
  }
  // Stands in for mark lists that were never filled, so a Vm without them gives the same words as
  // one whose marks are all 0 at this length.
  const std::vector<u8> unmarked(program_.entries.size());
  const bool marked = !gait_marks_.empty();
  for (const auto* marks : {&piece_dirty_, marked ? &gait_marks_ : &unmarked, marked ? &release_marks_ : &unmarked}) {
    add(marks->size());
    add_all(*marks);
    if (marks == &piece_dirty_) add(any_piece_dirty_);
  }
  return words;
}

}  // namespace zq::sim::script_vm
