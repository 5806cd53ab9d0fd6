/*
 * Damages one JSON and one YAML document; both go through the same read_document, each as a test
 * of its own.
 */
#include "formats/documents/script-document.h"

#include "support/archive-writer.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

using namespace formats::zqscript;

std::string read(std::span<const u8> file) {
  Node document;
  ReadError error;
  return read_document(file, document, error) ? "" : read_status_message(error.status);
}

// A raw string, so that the escapes in it reach the reader as written.
const FileFormat json{
    "JsonDocument",
    [] { return bytes_of(R"({"a": [1, -2.50, true, null], "b\u00e9": {"c": "x\n\"y\""}, "d": "", "e": [[], {}]})"); },
    read};

const FileFormat yaml{
    "YamlDocument",
    [] {
      return bytes_of(
          "# film\nshots:\n  - name: 'one'\n    at: [1, 2.5]\n  - name: \"tw\\no\"\nlast: {a: yes, b: ~}\n");
    },
    read};

}  // namespace
}  // namespace zq::test
