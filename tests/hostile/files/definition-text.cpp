/*
 * Damages a text of nested sections in brackets and gives each copy to the document parser.
 */
#include "formats/tdf.h"
#include "support/archive-writer.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

const FileFormat format{"DefinitionText",
                        [] {
                          // Holds both comment styles, one across a line break, an empty value, a
                          // quoted one and a section without a name.
                          return bytes_of(
                              "// units\n[UNITINFO]\n{\n  Name=Tank; /* a\n comment */ MaxDamage = 1.5e3;\n"
                              "  [inner] { a=; b=\"x y\"; [] { } }\n}\n[SECOND] { x=1; }\n");
                        },
                        [](std::span<const u8> file) -> std::string {
                          formats::tdf::ParseError error;
                          formats::tdf::OwnedDocument document;
                          // The view promises no closing zero, so the parser must go by its
                          // length.
                          const std::string_view text{reinterpret_cast<const char*>(file.data()), file.size()};
                          return document.parse(text, &error) ? "" : formats::tdf::describe(error);
                        }};

}  // namespace
}  // namespace zq::test
