/*
 * Looks up resources in a small program image built in memory, then damages that image one spot at
 * a time. Each damaged copy must give the matching error, the offset where the trouble was noticed
 * and a size of zero. The offsets in the table are those of the narrow form, which PeProgram
 * builds by default.
 */
#include "assets/pe-resources.h"

#include <gmock/gmock.h>

#include <functional>

#include "support/pe-program.h"

namespace zq::formats::pe {
namespace {

using test::PeProgram;
constexpr u32 header = PeProgram::header, optional = PeProgram::optional;

TEST(PeResources, AreFoundByNameNumberAndLanguage) {
  for (const bool wide : {false, true}) {
    const PeProgram program{wide};
    // The other test asks for "DATA" and gets past the type as well, so case does not count in
    // names.
    const Resource found = find_resource(program.bytes, {"Data", 7, 1033});
    EXPECT_EQ(describe(found.error), "");
    EXPECT_EQ(found.offset, program.data);
    EXPECT_EQ(found.size, 5u);
  }
}

TEST(PeResources, SaysWhyNothingIsFound) {
  const PeProgram good;
  // Not a constant expression, so the lambdas that use it must capture it, unlike header and
  // optional.
  const u32 r = good.resources;
  // Most changes touch the low byte of a little-endian number and sit right at a limit. 96
  // sections pass the count check and fail only because their table does not fit, while 97 are too
  // many. An optional header of 119 bytes stops one short of the end of the resource entry at 112
  // + 8.
  const struct {
    Error error;
    u64 offset;
    std::function<void(PeProgram&)> change;
    // Stands for every row that gives no key of its own, so those rows fail through the damage
    // alone.
    ResourceKey key = {"DATA", 7, 1033};
  } cases[] = {
      {Error::no_dos_header, 0, [](auto& p) { p.bytes.resize(63); }},
      {Error::no_dos_signature, 0, [](auto& p) { p.bytes[1] = 'z'; }},
      {Error::pe_header_outside, 60, [](auto& p) { p.bytes.resize(64), p.patch(60, 60u); }},
      {Error::no_pe_signature, header, [](auto& p) { p.bytes[header + 2] = 1; }},
      {Error::too_many_sections, header + 6, [](auto& p) { p.bytes[header + 6] = 97; }},
      {Error::section_table_outside, good.section_table, [](auto& p) { p.bytes[header + 6] = 96; }},
      {Error::optional_header_outside, optional, [](auto& p) { p.bytes[header + 20] = 1; }},
      {Error::optional_header_outside, optional, [](auto& p) { p.bytes[header + 20] = 119; }},
      {Error::unknown_optional_header, optional, [](auto& p) { p.bytes[optional] = 0; }},
      {Error::no_resources, optional + 92, [](auto& p) { p.bytes[optional + 92] = 2; }},
      {Error::no_resources, optional + 112, [](auto& p) { p.patch(optional + 116, 0u); }},
      {Error::resources_outside, optional + 112, [](auto& p) { p.patch(optional + 116, 201u); }},
      {Error::directory_outside, optional + 112, [](auto& p) { p.patch(optional + 116, 15u); }},
      {Error::directory_outside, r, [&](auto& p) { p.bytes[r + 12] = 100; }},
      {Error::name_outside, r + 16, [&](auto& p) { p.bytes[r + 16] = 199; }},
      {Error::name_outside, r + 88, [&](auto& p) { p.bytes[r + 88] = 200; }},
      {Error::cycle, r + 20, [&](auto& p) { p.bytes[r + 20] = 0; }},
      {Error::cycle, r + 24 + 20, [&](auto& p) { p.bytes[r + 24 + 20] = 24; }},
      {Error::type_missing, r, [](auto&) {}, {"DATE", 7, 1033}},
      {Error::type_missing, r, [&](auto& p) { p.bytes[r + 12] = 0, p.bytes[r + 14] = 1; }},
      {Error::type_missing, r, [&](auto& p) { p.bytes[r + 91] = 1; }},
      {Error::id_missing, r + 24, [](auto&) {}, {"DATA", 8, 1033}},
      {Error::language_missing, r + 48, [](auto&) {}, {"DATA", 7, 1031}},
      {Error::data_for_directory, r + 20, [&](auto& p) { p.bytes[r + 23] = 0; }},
      {Error::directory_for_data, r + 68, [&](auto& p) { p.bytes[r + 71] = 0x80; }},
      {Error::data_entry_outside, r + 68, [&](auto& p) { p.bytes[r + 68] = 190; }},
      {Error::data_outside, r + 72, [&](auto& p) { p.patch(r + 72, 5u); }},
  };
  for (const auto& c : cases) {
    // Built anew for each case, so no damage carries over to the next.
    PeProgram program;
    c.change(program);
    const Resource found = find_resource(program.bytes, c.key);
    EXPECT_EQ(describe(found.error), describe(c.error)) << &c - cases;
    EXPECT_EQ(found.error_offset, c.offset) << describe(c.error);
    EXPECT_EQ(found.size, 0u);
  }
  // A number without a name must still give a text.
  EXPECT_EQ(describe(Error{21}), "an unknown error");
}

}  // namespace
}  // namespace zq::formats::pe
