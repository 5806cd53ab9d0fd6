// Trace: digests of a match tick by tick, by which two runs are compared and the first difference is found.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "base/numbers.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::sim::trace {

enum class Section : u32 { total, units, weapons, orders, projectiles, players, random };
constexpr u32 section_count = 7;
const char* section_name(Section section);

// What a trace knows of a unit beside its record.
struct UnitSide {
  u32 speed = 0;
  u8 movement = 0;  // 1 with a ground runtime
  u8 order = 0;     // 1 with a primary order
  u8 order_kind = 0;
};

struct RandomState {
  u32 core = 0, lcg = 0;
};

struct SectionDigest {
  u64 value = 0;
  u32 count = 0;
};

struct TickRecord {
  u32 tick = 0, units = 0, unit_hash = 0, player_hash = 0, random = 0;
};

struct TickDigest {
  u32 tick = 0;
  std::array<SectionDigest, section_count> sections{};

  const SectionDigest& operator[](Section section) const { return sections[static_cast<u32>(section)]; }
  SectionDigest& operator[](Section section) { return sections[static_cast<u32>(section)]; }
};

enum class UnitField : u8 {
  type,
  owner,
  flags,
  state,
  health,
  build,
  x,
  y,
  z,
  heading,
  pitch,
  bank,
  parent,
  piece,
  movement,
  speed,
  order,
  order_kind,
  w0_target_a,
  w0_target_b,
  w0_reload,
  w0_flags,
  w0_stockpile,
  w1_target_a,
  w1_target_b,
  w1_reload,
  w1_flags,
  w1_stockpile,
  w2_target_a,
  w2_target_b,
  w2_reload,
  w2_flags,
  w2_stockpile,
};
constexpr u32 unit_field_count = 33;
const char* unit_field_name(UnitField field);
Section unit_field_section(UnitField field);
u32 unit_field_value(const World& world, const Unit& unit, const UnitSide& side, UnitField field);

constexpr u64 digest_basis = 0xcbf29ce484222325;
u32 tick_fold(u32 hash, u32 value);
u64 digest_fold(u64 hash, u32 value);
u64 digest_bytes(u64 hash, std::span<const u8> bytes);

// With no sides every slot reads an empty one.
TickRecord sample_tick_record(const World& world, std::span<const UnitSide> sides, u32 core_random);
TickDigest tick_digest(const World& world, std::span<const UnitSide> sides, const RandomState& random,
                       const std::optional<SectionDigest>& rule_state);
// Never past `capacity`. Answers the length that the whole text needs.
u32 format_unit(const World& world, u32 slot, std::span<const UnitSide> sides, u32 tick, char* buffer, u32 capacity);

constexpr u32 trace_header_bytes = 16, trace_record_bytes = 24;
std::array<u8, trace_header_bytes> encode_header(u32 seed);
std::array<u8, trace_record_bytes> encode_tick_record(const TickRecord& record);
std::array<u8, trace_record_bytes> encode_section_record(u32 tick, Section section, const SectionDigest& digest);

}  // namespace zq::sim::trace
