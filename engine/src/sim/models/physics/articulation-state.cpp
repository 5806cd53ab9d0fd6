// Articulation state: to bytes and back.
#include <cstring>

#include "base/little-endian.h"
#include "sim/models/physics/articulation-poses.h"

namespace zq::sim::model_runtime {

namespace {

// Turns articulation state into a flat run of bytes and back, and moves it in and out of an
// Instance. Encoding writes a header and then one record per motor at the newest version; decoding
// reads through the same visitors, so the order of fields is set down once for both directions.
// Decoding fills a separate state, checks each record as it comes and hands the result over only
// when all bytes are used up. Restoring then checks a state against the instance that is to take
// it.
constexpr u32 newest_version = 4, most_records = 4096;
constexpr i32 last_frame = 7;

// Visits a record's fields in their order, as far as `version` knew them.
template <class Motor, class Visit>
void visit_motor(Motor& m, u32 version, Visit&& visit) {
  for (auto* triple : {&m.move_target, &m.position, &m.move_speed, &m.turn_target, &m.angle, &m.turn_speed,
                       &m.spin_target, &m.spin_acceleration}) {
    visit(*triple);
  }
  for (auto* flags : {&m.spinning, &m.move_synced, &m.turn_synced}) visit(*flags);
  // Later versions only append, so stopping here leaves the earlier fields at their old offsets. A
  // version 1 record is 8 × 12 bytes of triples and 3 × 3 of flags, 105 in all; version 2 adds 6
  // and ends at 111.
  if (version < 2) return;
  for (auto* flags : {&m.move_immediate, &m.turn_immediate}) visit(*flags);
  if (version < 3) return;
  visit(m.target_orientation);
  for (auto* flag : {&m.orientation_valid, &m.moving, &m.contact_hold}) visit(*flag);
  if (version < 4) return;
  for (auto* triple : {&m.source_position, &m.source_angle, &m.move_frame, &m.turn_frame}) visit(*triple);
  for (auto* triple : {&m.move_fraction, &m.turn_fraction}) visit(*triple);
}

bool sound_frames(const ArticulationMotorState& m) {
  const auto frame = [](i32 value) { return value >= -1 && value <= last_frame; };
  const auto fraction = [](u32 value) { return value <= 0xFFFF; };
  const auto all = [](const auto& triple, auto test) { return std::all_of(triple.begin(), triple.end(), test); };
  return all(m.move_frame, frame) && all(m.turn_frame, frame) && all(m.move_fraction, fraction) &&
         all(m.turn_fraction, fraction);
}

bool sound(const ArticulationMotorState& m) {
  for (const auto* flags : {&m.spinning, &m.move_synced, &m.turn_synced, &m.move_immediate, &m.turn_immediate}) {
    for (const u8 flag : *flags) {
      if (flag > 1) return false;
    }
  }
  const auto& turn = m.target_orientation;
  return m.orientation_valid <= 1 && m.moving <= 1 && sound_frames(m) &&
         std::all_of(turn.begin(), turn.end(), [](i64 part) { return part >= -fixed_one && part <= fixed_one; });
}

struct Header {
  u32 version = newest_version;
  u64 profile_fingerprint = 0, gait_scale = 0;
  u32 count = 0;

  template <class Visit>
  void visit_fields(Visit&& visit) {
    visit(version);
    visit(profile_fingerprint);
    visit(gait_scale);
    visit(count);
  }
};

}  // namespace

auto Instance::articulation_state() const -> ArticulationState {
  return {profile_fingerprint, gait_scale, motor_states};
}

bool Instance::restore_articulation_state(const ArticulationState& state) {
  // The cast turns a negative gait scale into a huge number, so one comparison refuses both ends
  // of the range. Nothing is assigned until all these checks have passed.
  if (state.profile_fingerprint != profile_fingerprint || state.motor_states.size() != motor_states.size() ||
      static_cast<u64>(state.gait_scale) > fixed_one ||
      !std::all_of(state.motor_states.begin(), state.motor_states.end(), sound_frames)) {
    return false;
  }
  motor_states = state.motor_states;
  gait_scale = state.gait_scale;
  return true;
}

std::vector<u8> encode_articulation_state(const ArticulationState& state) {
  std::vector<u8> bytes;
  const auto write = [&bytes](const auto& value) {
    const auto* begin = reinterpret_cast<const u8*>(&value);
    bytes.insert(bytes.end(), begin, begin + sizeof value);
  };
  Header header{newest_version, state.profile_fingerprint, static_cast<u64>(state.gait_scale),
                static_cast<u32>(state.motor_states.size())};
  header.visit_fields(write);
  for (const ArticulationMotorState& motor : state.motor_states) visit_motor(motor, newest_version, write);
  return bytes;
}

bool decode_articulation_state(std::span<const u8> bytes, ArticulationState& state) {
  bool complete = true;
  const auto read = [&](auto& value) {
    // Once a read falls short, `complete` stays false and later reads leave their fields alone, so
    // it is enough to test it after a run of reads.
    complete = complete && bytes.size() >= sizeof value;
    if (!complete) return;
    std::memcpy(&value, bytes.data(), sizeof value);
    bytes = bytes.subspan(sizeof value);
  };
  Header header;
  header.visit_fields(read);
  // The count is capped before it sizes the list, so a damaged header cannot ask for a huge
  // allocation.
  if (!complete || header.version < 1 || header.version > newest_version || header.gait_scale > fixed_one ||
      header.count > most_records) {
    return false;
  }
  ArticulationState decoded{header.profile_fingerprint, static_cast<i64>(header.gait_scale), {}};
  decoded.motor_states.resize(header.count);
  for (ArticulationMotorState& motor : decoded.motor_states) {
    visit_motor(motor, header.version, read);
    if (!complete || !sound(motor)) return false;
    // Older records lack the source fields, so these start from the position and angle. Frames and
    // fractions keep their defaults of -1 and 0, which `sound_frames` accepts.
    if (header.version < newest_version) {
      motor.source_position = motor.position;
      motor.source_angle = motor.angle;
    }
  }
  // Leftover bytes mean the count and the records disagree; `state` then stays as it was.
  if (!bytes.empty()) return false;
  state = std::move(decoded);
  return true;
}

}  // namespace zq::sim::model_runtime
