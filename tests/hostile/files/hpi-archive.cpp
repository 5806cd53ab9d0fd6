/*
 * Damages a small archive with a stored, an LZ77 and a zlib entry, and reads back what each copy
 * still offers, up to the first problem.
 */
#include "assets/archive/hpi-archive.h"

#include "support/archive-writer.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

std::vector<u8> sample() {
  const auto text = bytes_of("some text, some more text, and some more text again");
  const std::vector<NewFile> files = {
      {"a/stored", text},
      {"a/b/ring", text, packed_lz77, true},
      {"zlib", text, packed_zlib},
  };
  return write_archive(files);
}

std::string read(std::span<const u8> file) {
  const auto archive = HpiArchive::open({file.begin(), file.end()});
  if (!archive) return problem(archive);
  archive.value->entries();
  for (u32 node = 0; node < archive.value->nodes().size(); ++node) {
    if (archive.value->nodes()[node].directory()) continue;
    // Ten bytes from offset 5 are read first, then the whole file, so both ways of reading meet
    // the same damage.
    std::vector<u8> part(10);
    if (const auto count = archive.value->read_node_range(node, 5, part); !count) return problem(count);
    if (const auto bytes = archive.value->read_node(node); !bytes) return problem(bytes);
  }
  return {};
}

const FileFormat format{"Archive", sample, read};

}  // namespace
}  // namespace zq::test
