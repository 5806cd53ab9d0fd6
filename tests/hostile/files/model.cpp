/*
 * Damages a 3DO model from the generated fixture game, which must exist beforehand, and loads each
 * copy.
 */
#include "formats/objects3d.h"
#include "hostile/fixture-game.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

const FileFormat format{"Model", [] { return fixture_file("objects3d/asteroid6.3do"); },
                        [](std::span<const u8> file) { return problem(formats::objects3d::load_3do(file)); }};

}  // namespace
}  // namespace zq::test
