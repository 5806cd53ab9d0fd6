// How a record of a match becomes bytes: its kind, then its fields, little-endian and without gaps.
#pragma once

#include <array>
#include <bit>
#include <cmath>
#include <optional>
#include <span>
#include <type_traits>
#include <vector>

#include "sim/match-runtime/legacy-records.h"

namespace zq::netgame::match {

using Bytes = std::span<const u8>;

// A record lists its fields once, in `fields(coder)`, for both directions.
template <class Self>
struct FieldCoder {
  template <class... Fields>
  void operator()(Fields&... fields) {
    (code(fields), ...);
  }

 private:
  template <class Field, std::size_t Count>
  void code(std::array<Field, Count>& fields) {
    for (Field& field : fields) code(field);
  }
  void code(FixedVec3& point) { (*this)(point.x, point.y, point.z); }
  template <class Field>
  void code(Field& field) {
    if constexpr (std::is_arithmetic_v<Field> || std::is_enum_v<Field>) {
      static_cast<Self*>(this)->number(field);
    } else {
      field.fields(*static_cast<Self*>(this));
    }
  }
};

struct RecordWriter : FieldCoder<RecordWriter> {
  std::vector<u8> bytes;

  void number(f32 value) { number(std::bit_cast<u32>(value)); }
  template <class Number>
  void number(Number value) {
    for (u32 i = 0; i < sizeof value; ++i) bytes.push_back(static_cast<u8>(static_cast<u64>(value) >> 8 * i));
  }
};

// Fails for good at the first field that is missing, and at a number that is not finite.
struct RecordReader : FieldCoder<RecordReader> {
  Bytes rest;
  bool failed = false;

  explicit RecordReader(Bytes bytes) : rest(bytes) {}

  void number(f32& value) {
    u32 bits = 0;
    number(bits);
    value = std::bit_cast<f32>(bits);
    failed |= !std::isfinite(value);
  }
  template <class Number>
  void number(Number& value) {
    failed |= rest.size() < sizeof value;
    if (failed) return;
    u64 bits = 0;
    for (u32 i = 0; i < sizeof value; ++i) bits |= u64{rest[i]} << 8 * i;
    value = static_cast<Number>(bits);
    rest = rest.subspan(sizeof value);
  }
};

template <class Record>
std::vector<u8> encode(Record record) {
  RecordWriter writer;
  writer.number(Record::kind);
  record.fields(writer);
  return std::move(writer.bytes);
}

// None for another kind or length.
template <class Record>
std::optional<Record> decode(Bytes bytes) {
  if (bytes.empty() || bytes[0] != static_cast<u8>(Record::kind)) return {};
  RecordReader reader{bytes.subspan(1)};
  Record record;
  record.fields(reader);
  if (reader.failed || !reader.rest.empty()) return {};
  return record;
}

}  // namespace zq::netgame::match
