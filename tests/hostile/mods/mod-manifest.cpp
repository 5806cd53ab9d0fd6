/*
 * Damages a YAML mod manifest and gives each copy to read_document.
 */
#include "formats/documents/mod-manifest.h"

#include "support/archive-writer.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

const FileFormat format{
    "ModManifest",
    [] {
      // The backslash before u00e9 is doubled so that the escape itself reaches the reader.
      return bytes_of(
          "name: A mod\nversion: 1.20\n1: one\nfiles:\n  - 'a.hpi'\n  - \"b\\u00e9\"\nrules: {x: [1, -2e3], y: {}}\n");
    },
    [](std::span<const u8> file) -> std::string {
      formats::zqmod::Node document;
      formats::zqmod::ReadError error;
      return read_document(file, document, error) ? "" : formats::zqmod::rule_message(error.rule);
    }};

}  // namespace
}  // namespace zq::test
