/*
 * Cuts pieces of device memory from larger blocks. take chooses a memory type, looks for a gap in
 * the blocks of that type and use, and adds a block if none fits. A piece gives its range back
 * when destroyed, which joins free neighbours and may free the block. One mutex guards the list of
 * blocks and their gaps.
 */
#include "memory.h"

#include <algorithm>

namespace direct3d11::native {
namespace {

constexpr VkDeviceSize block_bytes = 16 << 20;
constexpr VkDeviceSize granule = 256;  // pieces of whole granules leave no slivers between them

// Works for any step but 0, not just powers of two: 300 with a step of 256 gives 555 / 256 = 2
// steps, or 512.
VkDeviceSize round_up(VkDeviceSize value, VkDeviceSize step) { return (value + step - 1) / step * step; }
bool is_mapped(MemoryUse use) { return use == MemoryUse::upload || use == MemoryUse::read_back; }

}  // namespace

void check(VkResult result) {
  // Vulkan's positive codes are not errors and pass.
  if (result >= VK_SUCCESS) return;
  if (result == VK_ERROR_DEVICE_LOST) throw Failure{DXGI_ERROR_DEVICE_REMOVED};
  const bool no_memory = result == VK_ERROR_OUT_OF_HOST_MEMORY || result == VK_ERROR_OUT_OF_DEVICE_MEMORY;
  throw Failure{no_memory ? E_OUTOFMEMORY : E_FAIL};
}

MemoryBlocks::Piece::~Piece() {
  // A piece that never received memory has no owner and nothing to return.
  if (owner_) owner_->give_back(*this);
}

MemoryBlocks::~MemoryBlocks() {
  for (const Block& block : blocks_) vkFreeMemory(device_, block.memory, nullptr);
}

void MemoryBlocks::take(const VkMemoryRequirements& needs, MemoryUse use, Piece& piece) {
  const std::uint32_t type = type_for(needs.memoryTypeBits, use);
  const std::lock_guard lock(mutex_);
  // Larger blocks are passed over: each was made for one piece and goes when that piece does.
  for (Block& block : blocks_)
    if (block.type == type && block.use == use && block.size == block_bytes && cut(block, needs, piece)) return;
  // This cut cannot fail: the new block is one gap from offset 0, which suits any alignment, and
  // is at least as long as the rounded need.
  cut(add_block(type, use, std::max(block_bytes, round_up(needs.size, granule))), needs, piece);
}

std::uint32_t MemoryBlocks::type_for(std::uint32_t allowed, MemoryUse use) const {
  const VkMemoryPropertyFlags needed =
      is_mapped(use) ? VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT | VK_MEMORY_PROPERTY_HOST_COHERENT_BIT : 0;
  VkMemoryPropertyFlags liked = is_mapped(use) ? 0 : VK_MEMORY_PROPERTY_DEVICE_LOCAL_BIT;
  if (use == MemoryUse::read_back) liked = VK_MEMORY_PROPERTY_HOST_CACHED_BIT;
  // The first round wants the liked flags too, the second only the needed ones. Cached memory is
  // liked for read-backs because the processor reads uncached memory slowly.
  for (const VkMemoryPropertyFlags wanted : {needed | liked, needed})
    for (std::uint32_t type = 0; type < card_.memory.memoryTypeCount; ++type)
      if ((allowed >> type & 1) && (card_.memory.memoryTypes[type].propertyFlags & wanted) == wanted) return type;
  throw Failure{E_OUTOFMEMORY};
}

MemoryBlocks::Block& MemoryBlocks::add_block(std::uint32_t type, MemoryUse use, VkDeviceSize size) {
  Block block{.size = size, .type = type, .use = use, .gaps = {{0, size}}};
  const VkMemoryAllocateInfo info{
      .sType = VK_STRUCTURE_TYPE_MEMORY_ALLOCATE_INFO, .allocationSize = size, .memoryTypeIndex = type};
  check(vkAllocateMemory(device_, &info, nullptr, &block.memory));
  void* bytes = nullptr;
  // Mapped once for the block's whole life, so pieces need only add their offset.
  if (is_mapped(use) && vkMapMemory(device_, block.memory, 0, VK_WHOLE_SIZE, 0, &bytes) != VK_SUCCESS) {
    // Block has no destructor that frees its memory, so it is freed by hand before the throw.
    vkFreeMemory(device_, block.memory, nullptr);
    throw Failure{E_OUTOFMEMORY};
  }
  block.bytes = static_cast<std::byte*>(bytes);
  // List nodes do not move, so the block pointers kept in pieces stay valid as other blocks come
  // and go.
  return blocks_.emplace_back(std::move(block));
}

// Takes the first gap that fits. From a gap 256 to 4096, 300 bytes aligned to 1024 take 1024 to
// 1536, leaving gaps 256 to 1024 and 1536 to 4096.
bool MemoryBlocks::cut(Block& block, const VkMemoryRequirements& needs, Piece& piece) {
  const VkDeviceSize size = round_up(needs.size, granule);
  for (const auto& gap : block.gaps) {
    // Copied, because the map is changed below and the entry may be erased.
    const VkDeviceSize begin = gap.first, end = gap.second;
    const VkDeviceSize offset = round_up(begin, needs.alignment);
    if (offset + size > end) continue;
    if (offset + size < end) block.gaps[offset + size] = end;
    if (offset > begin) {
      block.gaps[begin] = offset;
    } else {
      block.gaps.erase(begin);
    }
    piece.owner_ = this;
    piece.block_ = &block;
    piece.offset_ = offset;
    piece.size_ = size;
    return true;
  }
  return false;
}

void MemoryBlocks::give_back(Piece& piece) {
  const std::lock_guard lock(mutex_);
  Block& block = *piece.block_;
  auto gap = block.gaps.emplace(piece.offset_, piece.offset_ + piece.size_).first;
  // Joining both neighbours keeps gaps from ever touching, so an empty block is exactly one gap
  // from 0 to its size.
  if (const auto next = std::next(gap); next != block.gaps.end() && next->first == gap->second) {
    gap->second = next->second;
    block.gaps.erase(next);
  }
  if (gap != block.gaps.begin() && std::prev(gap)->second == gap->first) {
    std::prev(gap)->second = gap->second;
    // erase returns the entry after the removed one, so the one before that is the widened gap.
    gap = std::prev(block.gaps.erase(gap));
  }
  if (gap->first != 0 || gap->second != block.size) return;
  // An empty block stays while it is the only one of its kind: the next frame will want it.
  const auto alike = std::ranges::count(blocks_, block.use, &Block::use);
  if (alike == 1 && block.size == block_bytes) return;
  vkFreeMemory(device_, block.memory, nullptr);
  // Found by address, as blocks may be alike in all else. The piece's pointer dangles from here
  // on.
  blocks_.remove_if([&](const Block& other) { return &other == &block; });
}

}  // namespace direct3d11::native
