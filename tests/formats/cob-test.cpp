/*
 * Assembles a tiny compiled script file in memory and checks what the parser makes of it. One test
 * reads it whole; the other overwrites a single number, cuts bytes off the end or tightens a
 * limit, and expects the matching error code.
 */
#include "formats/cob.h"

#include <gmock/gmock.h>

#include "support/byte-writer.h"

namespace zq::formats::cob {
namespace {

using base::bytes::DecodeCode;

// Two scripts over three words of code, one piece, two static variables.
test::ByteWriter program() {
  test::ByteWriter w;
  // Eleven header numbers fill bytes 0 to 43. Code follows at 44, entry points at 56, script name
  // offsets at 64, piece name offsets at 72 and the names at 76. With their end marks the names
  // take 7, 5 and 7 bytes, hence 76, 83 and 88. A change in size moves all later offsets.
  w.numbers({4, 2, 1, 3, 2, 0, 56, 64, 72, 44, 76});
  w.numbers({0x10065000, 7, 0x10065000});  // code
  w.numbers({0, 2, 76, 83, 88});           // entry points, script names, piece names
  for (const char* name : {"Create", "Aim1", "turret"}) w.text(name);
  return w;
}

TEST(Cob, ReadsScriptsCodeAndPieces) {
  const auto cob = parse_cob(program().bytes);
  ASSERT_TRUE(cob) << cob.error.message;
  ASSERT_EQ(cob.value->scripts.size(), 2u);
  EXPECT_EQ(cob.value->scripts[1].name, "Aim1");
  EXPECT_EQ(cob.value->scripts[1].entry, 2u);
  EXPECT_THAT(cob.value->code, testing::ElementsAre(0x10065000, 7, 0x10065000));
  EXPECT_THAT(cob.value->pieces, testing::ElementsAre("turret"));
  EXPECT_EQ(cob.value->static_count, 2u);
  EXPECT_EQ(cob.value->identity, 0u);
}

TEST(Cob, RefusesWhatLiesOutsideTheFileOrItsLimits) {
  const struct {
    const char* what;
    u32 offset, value;
    DecodeCode code;
  } cases[] = {
      {"another version", 0, 6, DecodeCode::unsupported_version},
      {"too many scripts", 4, 65'537, DecodeCode::over_limit},
      {"code past the end", 36, 90, DecodeCode::out_of_range},
      {"too many static variables", 16, 65'537, DecodeCode::over_limit},
      {"a name before the pool", 64, 44, DecodeCode::out_of_range},
      {"a name past the end", 72, 1000, DecodeCode::out_of_range},
  };
  for (const auto& c : cases) {
    test::ByteWriter file = program();
    file.patch(c.offset, c.value);
    EXPECT_EQ(parse_cob(file.bytes).error.code, c.code) << c.what;
  }
  // The lost byte is the end mark of "turret", so the last name never ends. The cut to 43 bytes
  // leaves the header one byte short.
  test::ByteWriter open_end = program();
  open_end.bytes.pop_back();
  EXPECT_EQ(parse_cob(open_end.bytes).error.code, DecodeCode::malformed);
  EXPECT_EQ(parse_cob(std::span(open_end.bytes).first(43)).error.code, DecodeCode::truncated);
  ParseLimits tight;
  tight.all_name_bytes = 10;
  EXPECT_EQ(parse_cob(program().bytes, tight).error.code, DecodeCode::over_limit);
}

}  // namespace
}  // namespace zq::formats::cob
