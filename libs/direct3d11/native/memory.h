// Device memory, handed out from a few big blocks: a card may allow only 4,096 allocations.
#pragma once

#include <cstddef>
#include <list>
#include <map>
#include <mutex>

#include "adapters.h"

namespace direct3d11::native {

void check(VkResult result);  // throws Failure

enum class MemoryUse : std::uint8_t { image, buffer, upload, read_back };

// Any thread may take and give back.
class MemoryBlocks {
  struct Block;

 public:
  // It goes back when it is destroyed, which must be before the blocks are.
  class Piece {
   public:
    Piece() = default;
    Piece(const Piece&) = delete;
    Piece& operator=(const Piece&) = delete;
    ~Piece();

    VkDeviceMemory memory() const { return block_->memory; }
    VkDeviceSize offset() const { return offset_; }
    std::byte* bytes() const { return block_->bytes + offset_; }  // only of uploads and read-backs

   private:
    friend MemoryBlocks;
    MemoryBlocks* owner_ = nullptr;
    Block* block_ = nullptr;
    VkDeviceSize offset_ = 0, size_ = 0;
  };

  MemoryBlocks(VkDevice device, const Card& card) : device_(device), card_(card) {}
  ~MemoryBlocks();
  void take(const VkMemoryRequirements& needs, MemoryUse use, Piece& piece);

 private:
  struct Block {
    VkDeviceMemory memory = VK_NULL_HANDLE;
    std::byte* bytes = nullptr;
    VkDeviceSize size = 0;
    std::uint32_t type = 0;
    MemoryUse use{};                            // images and buffers must not be neighbours
    std::map<VkDeviceSize, VkDeviceSize> gaps;  // from where to where
  };

  std::uint32_t type_for(std::uint32_t allowed, MemoryUse use) const;
  Block& add_block(std::uint32_t type, MemoryUse use, VkDeviceSize size);
  bool cut(Block& block, const VkMemoryRequirements& needs, Piece& piece);
  void give_back(Piece& piece);

  VkDevice device_;
  const Card& card_;
  std::mutex mutex_;
  std::list<Block> blocks_;
};

}  // namespace direct3d11::native
