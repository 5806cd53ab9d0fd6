/*
 * Collects what happens in one tick in memory and writes it to the trace streams when the tick
 * ends. A tick runs from begin_tick(), through observed events and submitted surfaces, to
 * finish_tick(), which measures clearance if the tick was drawn and adds one line each to the
 * event, pose and tick streams. The streams draw on a single byte budget, charged before text is
 * written. After the last tick, complete_evidence() must run to end the compressed file and flush
 * the rest.
 */
#include "checks/motion/recorder.h"

#include "sim/match-runtime/digests/trace-recorder.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using namespace local_control;
namespace document = motion_document;

constexpr i64 most_output_bytes = 1 << 30, most_triangle_pairs = 5'000'000, most_triangles = 2'000'000;
constexpr std::size_t most_events_a_tick = 65536;  // of one tick
constexpr std::string_view tick_columns =
    "tick,state_hash,event_sha256,rendered,submitted_surface_count,candidate_triangle_pair_count,clearance_ok\n";

}  // namespace

ContinuousMotionRecorder::ContinuousMotionRecorder(const std::filesystem::path& folder, const Node& fixture)
    : events_(folder / "events.jsonl"),
      poses_(folder / "poses.jsonl"),
      geometry_(folder / "geometry.jsonl"),
      clearance_(folder / "clearance.jsonl.gz", std::ios::binary),
      states_(folder / "states.jsonl"),
      ticks_(folder / "ticks.csv") {
  if (!events_ || !poses_ || !geometry_ || !clearance_ || !states_ || !ticks_)
    throw std::runtime_error("cannot create motion trace streams");
  const Node& bounds = document::need(fixture, "bounds");
  // The budget has to be read before anything is written: while it is still 0, charging a single
  // byte throws.
  maximum_output_bytes_ = document::whole<u32>(bounds, "maximum_output_bytes", 1, most_output_bytes);
  const u32 pairs = document::whole<u32>(bounds, "maximum_triangle_pairs_per_tick", 1, most_triangle_pairs);
  const u32 triangles = document::whole<u32>(bounds, "maximum_transformed_triangles_per_tick", 1, most_triangles);
  // The callback looks up clearance_writer_ when it is called, and that writer is made only in the
  // next statement, so the measurement must not send a line while it is being constructed.
  measurement_.emplace(fixture, pairs, triangles,
                       [this](std::string_view line) { clearance_writer_->append_line(line); });
  // The writer reports its bytes to charge(), which puts the compressed file under the same bound
  // as the text streams.
  clearance_writer_ = std::make_unique<GzipEvidenceWriter>(clearance_, [this](u64 bytes) { charge(bytes); });
  write_text(ticks_, tick_columns, "motion tick header stream failed");
  begin_tick(0);
}

void ContinuousMotionRecorder::charge(u64 bytes) {
  // The total never passes the maximum, so this subtraction cannot wrap, whereas adding first
  // could. With a bound of 1000 and 900 spent, 100 more bytes pass and 101 throw.
  if (bytes > maximum_output_bytes_ - output_bytes_) throw std::runtime_error("motion output byte bound exceeded");
  output_bytes_ += bytes;
}

void ContinuousMotionRecorder::write_text(std::ofstream& stream, std::string_view text, const char* failure) {
  charge(text.size());
  if (!(stream << text)) throw std::runtime_error(failure);
}

void ContinuousMotionRecorder::write(std::ofstream& stream, const Node& line) {
  write_text(stream, compact_json(line) + '\n', "motion output stream failed");
}

// Only the state of a single tick is reset. Event counts, actor units, mesh hashes, the set of
// written geometry and a stored drawing failure carry over to later ticks.
void ContinuousMotionRecorder::begin_tick(u32 number) {
  tick = number;
  events = units = units_after_render_boundary = array();
  samples_.clear();
  expected_surfaces_.clear();
  clearance_ok = true;
}

Node ContinuousMotionRecorder::event(std::string_view kind, u16 slot, std::initializer_list<Member> more) const {
  Node record = object({{"tick", integer(tick)}, {"kind", string(kind)}, {"slot", integer(slot)}});
  for (const Member& member : more) put(record, member.key, std::move(member.value));
  return record;
}

// Counts a record under its kind and slot, and once more under its script if it names one: kind
// "a", slot 3, script "b" raises both "a:3" and "a:3:b". The record must hold a non-empty kind and
// a slot that fits u16, or reading the key throws before anything is counted.
void ContinuousMotionRecorder::observe(Node record) {
  const std::string key = document::text(record, "kind") + ':' + std::to_string(document::whole<u16>(record, "slot"));
  ++event_counts[key];
  if (const auto script = string_value(find(record, "script"))) ++event_counts[key + ':' + std::string{*script}];
  append(events, std::move(record));
  // Tested after the append, so 65536 events pass and the next one throws.
  if (events.items.size() > most_events_a_tick) throw std::runtime_error("motion event bound exceeded");
}

void ContinuousMotionRecorder::canonical_snapshot(u64 state_hash, const sim::match_runtime::Match& match,
                                                  std::span<sim::trace::UnitSide> sides) {
  const sim::trace::TickDigest digest = sim::match_runtime::match_tick_digest(match, sides);
  Node sections = array(), projectiles = array();
  for (u32 k = 0; k < sim::trace::section_count; ++k)
    append(sections, object({{"name", string(section_name(static_cast<sim::trace::Section>(k)))},
                             {"hash", string(std::to_string(digest.sections[k].value))},
                             {"items", integer(digest.sections[k].count)}}));
  using PackedProjectile = std::array<u8, sizeof(ProjectileImage)>;
  // Projectiles are stored as the bytes of their encoded image, in the order of the world's list,
  // so the trace keeps their exact bits.
  for (i32 k = 0; k < match.world.projectile_count; ++k)
    append(projectiles,
           document::words(std::bit_cast<PackedProjectile>(encode_projectile(match.world.projectiles[k]))));
  // The 64-bit hashes go out as decimal strings because many JSON readers round whole numbers
  // above 2^53.
  write(states_, object({{"tick", integer(tick)},
                         {"combined_state_hash", string(std::to_string(state_hash))},
                         {"random_core", integer(match.random.word)},
                         {"random_lcg", integer(match.random_lcg)},
                         {"sections", std::move(sections)},
                         {"packed_canonical_projectile_records", std::move(projectiles)}}));
}

std::string ContinuousMotionRecorder::finish_tick(u64 state_hash, bool rendered, bool limits_reviewed) {
  motion_clearance::ClearanceMeasurement::Verdict verdict;
  // An undrawn tick is not measured and reports the verdict's default values. The samples and
  // expected surfaces must therefore be complete before this call on a drawn tick.
  if (rendered) verdict = measurement_->measure(tick, samples_, expected_surfaces_, limits_reviewed);
  clearance_ok = verdict.ok;

  const std::string digest = document::digest(events);
  write(events_, object({{"tick", integer(tick)}, {"events", events}, {"sha256", string(digest)}}));
  write(poses_, object({{"tick", integer(tick)},
                        {"units", units},
                        {"actor_sha256", string(document::digest(units))},
                        {"units_after_render_boundary", units_after_render_boundary},
                        {"actor_after_sha256", string(document::digest(units_after_render_boundary))}}));
  std::string row = std::to_string(tick) + ',' + std::to_string(state_hash) + ',' + digest;
  // The order must match tick_columns. A drawn tick with 12 visible samples, 340 narrow calls and
  // a good verdict ends in ",1,12,340,1".
  for (const u64 column : {u64{rendered}, u64{samples_.size()}, verdict.narrow_calls, u64{clearance_ok}})
    row += ',' + std::to_string(column);
  write_text(ticks_, row + '\n', "motion tick stream failed");
  return digest;
}

void ContinuousMotionRecorder::complete_evidence() {
  // This gives the compressed file its end, and it may still charge bytes, so it too can fail on
  // the budget. The loop below covers the five plain streams only.
  clearance_writer_->finish();
  for (std::ofstream* stream : {&events_, &poses_, &geometry_, &states_, &ticks_})
    if (!stream->flush()) throw std::runtime_error("motion evidence completion failed");
}

}  // namespace zq::app
