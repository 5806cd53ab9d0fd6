/*
 * Damages the text of a panel layout with three gadgets and has each copy parsed.
 */
#include "formats/gui-layout.h"
#include "support/archive-writer.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

const FileFormat format{
    "PanelLayout",
    [] {
      // The common sections differ in letter case, one position is negative, and the last gadget
      // has no name.
      return bytes_of(
          "[GADGET0] { [COMMON] { id=0; name=a.gui; width=640; } totalgadgets=2; panel=back; }"
          "[GADGET1] { [common] { id=1; name=OK; xpos=-5; } status=1; text=On|Off; quickkey=c; stages=2; }"
          "[GADGET2] { [common] { id=3; } maxchars=500; text=me; }");
    },
    [](std::span<const u8> file) { return problem(ui::gui_layout::parse(file)); }};

}  // namespace
}  // namespace zq::test
