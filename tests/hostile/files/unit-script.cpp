/*
 * Damages a COB unit script from the fixture game and parses each copy with parse_cob.
 */
#include "formats/cob.h"
#include "hostile/fixture-game.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

const FileFormat format{"UnitScript", [] { return fixture_file("scripts/armmstor.cob"); },
                        [](std::span<const u8> file) { return problem(formats::cob::parse_cob(file)); }};

}  // namespace
}  // namespace zq::test
