/*
 * Damages a block packed by encode_lz77 and unpacks each copy with decode_lz77.
 */
#include "assets/archive/lz77.h"

#include "support/archive-writer.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

// The text repeats itself, so that packing can yield back references.
const FileFormat format{"PackedBytes",
                        [] { return *formats::sqsh::encode_lz77(bytes_of("abcabcabcabcd, abcabcabcabcd"), 99).value; },
                        [](std::span<const u8> file) { return problem(formats::sqsh::decode_lz77(file, 1 << 20)); }};

}  // namespace
}  // namespace zq::test
