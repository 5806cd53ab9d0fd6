/*
 * Damages a packed block and unpacks each copy into a buffer sized by what the block itself
 * states.
 */
#include "data/squash.h"
#include "support/archive-writer.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

const FileFormat format{"SquashBlock",
                        [] {
                          std::vector<u8> block;
                          data::persist::squash_pack(block, bytes_of("one two one two three one two"), 1, true);
                          return block;
                        },
                        [](std::span<const u8> file) -> std::string {
                          // The stated size is capped at 4,096 bytes, so that a wild number such
                          // as 0xFFFFFFFF does not make the test itself ask for gigabytes.
                          const u32 size = std::min(data::persist::squash_unpacked_size(file), 1u << 12);
                          std::vector<u8> bytes(size);
                          const auto status = data::persist::squash_unpack(bytes, file);
                          return status == formats::hpi::SquashStatus::ok ? ""
                                                                          : data::persist::squash_status_name(status);
                        }};

}  // namespace
}  // namespace zq::test
