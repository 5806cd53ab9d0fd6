/*
 * Turns the state of a running match into a stream of binary digests and, on demand, a text line
 * for each unit. `record_trace` gives the match a recorder whose files are already open. Each
 * `sample` then refills the table of unit sides, and the digest, the tick record and the unit
 * lines read that same table, so it has to be filled first. A stream that fails ends the trace and
 * raises a fault in the match.
 */
#include "sim/match-runtime/digests/trace-recorder.h"

#include <algorithm>

#include "base/look-up.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/rule-memory.h"
#include "sim/orders/routes/ground-runtime.h"

namespace zq::sim::match_runtime {

namespace {

// No value makes the total leave rule state out, which is not the same as folding in an empty
// digest.
std::optional<trace::SectionDigest> kept_rules(const Match& match) {
  trace::SectionDigest digest;
  return rule_state_digest(match, digest) ? std::optional(digest) : std::nullopt;
}

trace::RandomState random_state(const Match& match) { return {match.random.word, match.random_lcg}; }

template <std::size_t size>
void write(std::ostream& out, const std::array<u8, size>& bytes) {
  out.write(reinterpret_cast<const char*>(bytes.data()), size);
}

// The first two commands that the unit's player sees, and how many there are.
struct VisibleCommands {
  u32 count = 0;
  QueuedCommandView first[2];

  static void add(void* user, const QueuedCommandView& command) {
    // The cast is unchecked: this visitor goes only with a pointer to VisibleCommands.
    auto& commands = *static_cast<VisibleCommands*>(user);
    if (QueuedCommandView* const place = base::find_at(commands.first, commands.count)) *place = command;
    ++commands.count;
  }
};

void write_commands(std::ostream& out, const Match& match, u16 slot) {
  VisibleCommands commands;
  visit_primary_queue(match, slot, VisibleCommands::add, &commands);
  out << " visible_primary_commands=" << commands.count;
  // Both places are printed even if fewer commands were seen, so the fields of a line stay the
  // same from unit to unit.
  for (u32 i = 0; i < std::size(commands.first); ++i) {
    const QueuedCommandView& command = commands.first[i];
    out << " primary_command" << i << "_kind=" << u32{command.kind} << " primary_command" << i
        << "_x=" << command.point.x << " primary_command" << i << "_y=" << command.point.y << " primary_command" << i
        << "_z=" << command.point.z;
  }
  // With an empty queue a default order is printed, again to keep the fields the same.
  const simulation_state::Order none, *head = match.state.order_queues[slot].primary;
  const simulation_state::Order& order = head ? *head : none;
  out << " primary_issue_tick=" << order.issue_tick << " primary_phase=" << u32{order.phase}
      << " primary_raised_events=" << order.pending_events << '\n';
}

}  // namespace

void fill_trace_sides(const Match& match, std::span<trace::UnitSide> sides) {
  for (std::size_t slot = 0; slot < sides.size(); ++slot) {
    // Cleared before the slot is judged. The recorder reuses its table, and a slot that lost its
    // unit would otherwise keep the values of the tick before.
    trace::UnitSide& side = sides[slot] = {};
    if (slot == 0 || slot >= match.world.unit_count || match.world.units[slot].type_index == 0) continue;
    if (const ground_orders::GroundRuntime* runtime = match.movement->ground_runtimes.at(slot).get()) {
      side.movement = 1;
      side.speed = static_cast<u32>(runtime->motion.speed);
    }
    if (const simulation_state::Order* head = match.state.order_queues.at(slot).primary) {
      side.order = 1;
      side.order_kind = head->kind;
    }
  }
}

bool rule_state_digest(const Match& match, trace::SectionDigest& out) {
  if (match.rule_memory->rule_state.count == 0) return false;
  // `out` is written only when there is rule state; on false it stays as it was.
  out = {fold_rule_state(match, trace::digest_basis), match.rule_memory->rule_state.count};
  return true;
}

trace::TickDigest match_tick_digest(const Match& match, std::span<trace::UnitSide> sides) {
  fill_trace_sides(match, sides);
  return trace::tick_digest(match.world, sides, random_state(match), kept_rules(match));
}

// --- Recording ---

TraceRecorder::~TraceRecorder() { close(); }

bool TraceRecorder::open(const std::string& digest_path, const std::string& unit_path, u32 seed) {
  close();
  digests_.open(digest_path, std::ios::binary | std::ios::trunc);
  // The unit file is not touched, and so not emptied, when the digest file could not be opened.
  if (digests_.is_open() && !unit_path.empty()) units_.open(unit_path, std::ios::trunc);
  if (digests_.is_open() && (unit_path.empty() || units_.is_open())) {
    write(digests_, trace::encode_header(seed));
    // Flushed at once, so that a header that cannot be written fails here and not at the first
    // tick.
    if (digests_.flush()) return true;
  }
  close();
  return false;
}

void TraceRecorder::close() {
  for (std::ofstream* stream : {&digests_, &units_}) {
    if (stream->is_open()) stream->close();
  }
}

void TraceRecorder::sample(Match& match) {
  if (!digests_.is_open()) return;
  sides_.resize(match.world.unit_count);
  const trace::TickDigest digest = match_tick_digest(match, sides_);
  // One tick record and seven section records of 24 bytes: a sample adds 192 bytes to the file.
  write(digests_, trace::encode_tick_record(trace::sample_tick_record(match.world, sides_, match.random.word)));
  for (u32 i = 0; i < trace::section_count; ++i) {
    const auto section = static_cast<trace::Section>(i);
    write(digests_, trace::encode_section_record(digest.tick, section, digest[section]));
  }
  // Writes are buffered, so the check below sees a full disk only after a flush.
  digests_.flush();
  if (units_.is_open()) log_units(match);
  if (digests_ && (units_ || !units_.is_open())) return;
  cut_short_ = true;
  close();
  match.fault.raise("the trace cannot be written any further");
}

void TraceRecorder::log_units(const Match& match) {
  std::array<char, 1024> line{};
  for (u32 slot = 1; slot < match.world.unit_count; ++slot) {
    if (match.world.units[slot].type_index == 0) continue;
    const u32 whole = trace::format_unit(match.world, slot, sides_, static_cast<u32>(match.world.game_tick),
                                         line.data(), static_cast<u32>(line.size()));
    // The answer may exceed the buffer. A text of 1500 characters leaves 1023 here, since the last
    // byte holds the closing zero.
    u32 length = std::min<u32>(whole, static_cast<u32>(line.size()) - 1);
    // The newline goes, because `write_commands` continues this line and ends it.
    if (length != 0 && line[length - 1] == '\n') --length;
    units_.write(line.data(), length);
    write_commands(units_, match, static_cast<u16>(slot));
  }
  units_.flush();
}

bool record_trace(Match& match, const std::string& digest_path, const std::string& unit_path) {
  auto recorder = std::make_unique<TraceRecorder>();
  // A failed open leaves `match.trace` as it was.
  if (!recorder->open(digest_path, unit_path, match.inputs.seed)) return false;
  match.trace = std::move(recorder);
  return true;
}

}  // namespace zq::sim::match_runtime
