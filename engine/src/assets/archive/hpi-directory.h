// HPI directory: the tree of an archive, read into one table with limits on all that it claims.
#pragma once

#include <span>
#include <vector>

#include "assets/archive/hpi-archive.h"

namespace zq::formats::hpi {

// `block` is the start of the archive, header included; `root` the position of the root's record in it.
base::bytes::Decoded<std::vector<ArchiveNode>> load_directory(std::span<const u8> block, u32 root);

}  // namespace zq::formats::hpi
