// Sprite pages: frames of sprites in full colours, packed on square textures for the graphics card.
#pragma once

#include <array>
#include <span>
#include <unordered_map>
#include <vector>

#include "present/surface.h"

namespace zq::formats::gaf {
struct RenderedFrame;
}

namespace zq::present::gpu_world {

struct Limits {  // sides become powers of two from 64 to 2048
  u32 smallest_side = 0, largest_side = 0;
  u64 budget = 0;  // bytes of all pages
};

enum class DrawMode : u8 { plain, gray };
enum class FrameStatus : u8 { ready, no_palette, no_gray_table, absent, empty_frame, bad_frame, too_large, no_room };

struct PagedFrame {
  FrameStatus status = FrameStatus::absent;
  u32 page = 0;
  u16 x = 0, y = 0, width = 0, height = 0;  // of its pixels; two transparent ones lie all around
  i16 origin_x = 0, origin_y = 0;
  DrawMode mode = DrawMode::plain;
};

struct DirtyRect {
  u16 x = 0, y = 0, width = 0, height = 0;
};
struct Page {
  u32 side = 0;            // 0: given back
  std::vector<u8> pixels;  // red, green, blue, alpha
  u64 revision = 0;        // counts its changes
  DirtyRect dirty;
};

struct PageMemory {
  u64 page_bytes = 0, entry_bytes = 0, budget = 0;
  i32 page_count = 0, entry_count = 0;
};

// Makes room by forgetting what was not asked for the longest.
class SpritePages {
 public:
  explicit SpritePages(const Limits& limits);

  void set_palette(const Palette& palette, f32 gamma);       // a new one forgets everything
  void set_gray_table(std::span<const u8, 256> gray_table);  // a new one forgets the grey frames
  bool has_gray_table() const { return has_gray_table_; }
  void clear();

  // The key alone decides whether a frame is there already.
  PagedFrame frame(u64 key, DrawMode mode, const formats::gaf::RenderedFrame& rendered);
  PagedFrame find(u64 key, DrawMode mode);
  bool holds(u64 key, DrawMode mode) const;
  void forget(u64 key);

  std::span<const Page> pages() const { return pages_; }
  void clear_dirty(u32 page);
  PageMemory memory() const { return memory_; }
  u64 palette_generation() const { return palette_generation_; }
  u64 evictions() const { return evictions_; }  // frames that had to make room

 private:
  static constexpr u32 none = UINT32_MAX;
  struct Slot {
    u16 x = 0, width = 0;
    u32 entry = none;  // none: free
  };
  struct Shelf {
    u16 y = 0, height = 0, end_x = 0;
    std::vector<Slot> slots;  // from left to right without gaps
  };
  struct Layout {
    u16 used_height = 0;
    std::vector<Shelf> shelves;
  };
  struct Entry {
    PagedFrame frame;
    u64 key = 0;
    u16 slot_x = 0, slot_y = 0, slot_width = 0, slot_height = 0;
    u32 newer = none, older = none;  // by their last use
    bool live = false;
  };
  struct Placement {
    u32 page = 0;
    u16 x = 0, y = 0;
  };

  static PagedFrame refuse(FrameStatus status);
  void rebuild_colours();
  void touch(u32 index);
  void unlink(u32 index);
  void link_newest(u32 index);
  void remove_entry(u32 index);
  u32 new_entry();
  u32 entry_of(u64 key, DrawMode mode) const;
  bool place(u16 width, u16 height, u32 entry, Placement& placement);
  bool make_room(u16 width, u16 height, u32 side, u32 entry, Placement& placement);
  void add_page(u32 side);
  void write_slot(const Entry& entry, const formats::gaf::RenderedFrame& rendered);
  void release_slot(u32 index);
  void release_page(u32 page);

  u32 smallest_side_, largest_side_;
  Palette palette_{};
  f32 gamma_ = 1;
  std::array<u8, 256> gray_table_{};
  bool has_palette_ = false, has_gray_table_ = false;
  u64 palette_generation_ = 0, evictions_ = 0;
  std::array<std::array<std::array<u8, 4>, 256>, 2> colours_{};  // by mode
  std::vector<Page> pages_;
  std::vector<Layout> layouts_;
  std::vector<u32> free_pages_;
  std::vector<Entry> entries_;
  std::vector<u32> free_entries_;
  std::unordered_map<u64, std::array<u32, 2>> keys_;  // by mode
  u32 newest_ = none, oldest_ = none;
  PageMemory memory_;
};

}  // namespace zq::present::gpu_world
