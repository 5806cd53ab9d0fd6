/*
 * Defines the functions of trace.h that name, read, fold, sample and encode trace data, each as a
 * single call of `unwritten` with its own name. All of them declare a result but have no return
 * statement. Control must therefore not come back from `unwritten`, since running off the end of
 * such a function is undefined in C++.
 */
#include "sim/match-runtime/trace.h"

#include "base/unwritten.h"

namespace zq::sim::trace {

const char* section_name(Section) { unwritten("section_name"); }
const char* unit_field_name(UnitField) { unwritten("unit_field_name"); }
Section unit_field_section(UnitField) { unwritten("unit_field_section"); }
u32 unit_field_value(const World&, const Unit&, const UnitSide&, UnitField) { unwritten("unit_field_value"); }
u32 tick_fold(u32, u32) { unwritten("tick_fold"); }
u64 digest_fold(u64, u32) { unwritten("digest_fold"); }
TickRecord sample_tick_record(const World&, std::span<const UnitSide>, u32) { unwritten("sample_tick_record"); }
TickDigest tick_digest(const World&, std::span<const UnitSide>, const RandomState&,
                       const std::optional<SectionDigest>&) {
  unwritten("tick_digest");
}
u32 format_unit(const World&, u32, std::span<const UnitSide>, u32, char*, u32) { unwritten("format_unit"); }
std::array<u8, trace_header_bytes> encode_header(u32) { unwritten("encode_header"); }
std::array<u8, trace_record_bytes> encode_tick_record(const TickRecord&) { unwritten("encode_tick_record"); }
// By its return type a section record is as long as a tick record, trace_record_bytes.
std::array<u8, trace_record_bytes> encode_section_record(u32, Section, const SectionDigest&) {
  unwritten("encode_section_record");
}

}  // namespace zq::sim::trace
