/*
 * Damages a GAF file of sprites from the fixture game and parses each copy with its pixels
 * decoded, allowing 128 MiB.
 */
#include "formats/pictures/gaf.h"
#include "hostile/fixture-game.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

const FileFormat format{
    "Sprites", [] { return fixture_file("textures/logos.gaf"); },
    [](std::span<const u8> file) { return problem(formats::gaf::parse(file, formats::gaf::PixelData::decode, 65535)); },
    128 << 20};

}  // namespace
}  // namespace zq::test
