/*
 * Damages a Windows program and looks for one resource in each copy.
 */
#include <gtest/gtest.h>

#include "assets/pe-resources.h"
#include "support/damaged-files.h"
#include "support/pe-program.h"

namespace zq::test {
namespace {

std::string read(std::span<const u8> file) {
  const auto found = formats::pe::find_resource(file, {"DATA", 7, 1033});
  // Checked when nothing is found as well, so a failed search must also leave a range within the
  // file.
  EXPECT_LE(found.offset + found.size, file.size());
  return std::string{formats::pe::describe(found.error)};
}

const FileFormat format{"WindowsProgram", [] { return PeProgram{}.bytes; }, read};

}  // namespace
}  // namespace zq::test
