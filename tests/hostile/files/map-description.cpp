/*
 * Damages the text of a map description, with sections nested four deep, and has each copy parsed.
 */
#include "formats/ota.h"
#include "support/archive-writer.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

const FileFormat format{
    "MapDescription",
    [] {
      // ZPos=70000 is more than 16 bits can hold.
      return bytes_of(
          "[GlobalHeader] { missionname=Pass; [Schema 0] { Type=Network 1; [specials] {"
          " [special0] { specialwhat=StartPos1; XPos=100; ZPos=70000; } } } }");
    },
    [](std::span<const u8> file) {
      return problem(formats::ota::parse({reinterpret_cast<const char*>(file.data()), file.size()}));
    }};

}  // namespace
}  // namespace zq::test
