/*
 * Keeps rendered sprite frames as four-byte colour pixels on square pages, within a memory budget.
 * A request through frame is answered from the entries if key and mode are known; otherwise the
 * input is checked, a slot is found, and the pixels are written through the colour table of the
 * mode. Pages are cut into shelves, and shelves into slots. An entry is tied to the key map, the
 * list by age and its slot, so removal has to go through remove_entry. A palette must be set
 * before the first frame, and a gray table before the first gray one. Dirty rectangles and
 * revisions record what has changed on a page.
 */
#include "present/gpu-world/sprite-pages.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "formats/pictures/gaf.h"
#include "present/display-context.h"

namespace zq::present::gpu_world {
namespace {

constexpr u32 least_side = 64, greatest_side = 2048;
// Empty pixels on all four sides of a frame, which keep neighbours on a page apart.
constexpr u32 border = 2;

// Clamping comes first, so rounding up to a power of two can't pass the greatest side: 0 gives 64,
// 100 gives 128, 5000 gives 2048.
u32 page_side(u32 wanted) { return std::bit_ceil(std::clamp(wanted, least_side, greatest_side)); }
u64 page_bytes(u32 side) { return u64{side} * side * 4; }
// Frame plus both borders, rounded up to an even number: 16 gives 20, 13 gives 18. The sum is made
// in 32 bits because a size near 65,535 would wrap in 16.
u32 slot_size(u16 size) { return (u32{size} + 2 * border + 1) & ~1u; }

// The least rectangle around both.
void include(DirtyRect& dirty, const DirtyRect& more) {
  // An empty rectangle must not take part, or its corner at 0, 0 would stretch the result to the
  // page's origin.
  if (!dirty.width || !dirty.height) {
    dirty = more;
    return;
  }
  const u16 x = std::min(dirty.x, more.x), y = std::min(dirty.y, more.y);
  // Works with right and bottom edges: x 10 width 20 and x 40 width 10 give x 10 width 40.
  const i32 right = std::max(dirty.x + dirty.width, more.x + more.width);
  const i32 bottom = std::max(dirty.y + dirty.height, more.y + more.height);
  dirty = {x, y, static_cast<u16>(right - x), static_cast<u16>(bottom - y)};
}

}  // namespace

// The largest side is never below the smallest. Its initialiser reads smallest_side_, which
// therefore has to be declared first in the class.
SpritePages::SpritePages(const Limits& limits)
    : smallest_side_(page_side(limits.smallest_side)),
      largest_side_(std::max(page_side(limits.largest_side), smallest_side_)) {
  memory_.budget = limits.budget;
}

PagedFrame SpritePages::refuse(FrameStatus status) {
  PagedFrame frame;
  frame.status = status;
  return frame;
}

// Row 0 serves plain drawing and row 1 gray, and write_slot picks the row by the number of the
// mode. Gray looks the index up in the gray table first and then takes the palette colour with
// gamma.
void SpritePages::rebuild_colours() {
  const auto colour = [this](std::size_t index) {
    const PaletteEntry& entry = palette_[index];
    return std::array<u8, 4>{gamma_channel(entry.red, gamma_), gamma_channel(entry.green, gamma_),
                             gamma_channel(entry.blue, gamma_), 255};
  };
  for (std::size_t i = 0; i < 256; ++i) {
    colours_[0][i] = colour(i);
    colours_[1][i] = colour(gray_table_[i]);
  }
}

void SpritePages::set_palette(const Palette& palette, f32 gamma) {
  // The same palette again costs nothing and keeps the pages.
  if (has_palette_ && palette == palette_ && gamma == gamma_) return;
  palette_ = palette;
  gamma_ = gamma;
  has_palette_ = true;
  ++palette_generation_;
  rebuild_colours();
  // Colours are already written into the pixels, so no entry made with the old palette can stay.
  clear();
}

void SpritePages::set_gray_table(std::span<const u8, 256> gray_table) {
  if (has_gray_table_ && std::ranges::equal(gray_table, gray_table_)) return;
  std::ranges::copy(gray_table, gray_table_.begin());
  has_gray_table_ = true;
  rebuild_colours();
  // Plain entries don't depend on this table and stay. Removal marks an entry as free without
  // shortening entries_, so the loop can go on by index.
  for (u32 i = 0; i < entries_.size(); ++i)
    if (entries_[i].live && entries_[i].frame.mode == DrawMode::gray) remove_entry(i);
}

void SpritePages::clear() {
  for (u32 i = 0; i < entries_.size(); ++i)
    if (entries_[i].live) remove_entry(i);
}

// Gives none both for an unknown key and for a key held only in the other mode. It leaves the age
// alone, so holds doesn't count as a use, while find does.
u32 SpritePages::entry_of(u64 key, DrawMode mode) const {
  const auto found = keys_.find(key);
  return found == keys_.end() ? none : found->second[static_cast<std::size_t>(mode)];
}

bool SpritePages::holds(u64 key, DrawMode mode) const { return entry_of(key, mode) != none; }

// The answer is a copy, and its place on the page holds only until the entry is removed, which a
// later call of frame may do to make room.
PagedFrame SpritePages::find(u64 key, DrawMode mode) {
  const u32 index = entry_of(key, mode);
  if (index == none) return refuse(FrameStatus::absent);
  touch(index);
  return entries_[index].frame;
}

void SpritePages::forget(u64 key) {
  // Looked up afresh for the second mode, because removing the first may have erased the key.
  for (const DrawMode mode : {DrawMode::plain, DrawMode::gray})
    if (const u32 index = entry_of(key, mode); index != none) remove_entry(index);
}

void SpritePages::clear_dirty(u32 page) {
  if (page < pages_.size()) pages_[page].dirty = {};
}

// A known key returns the stored frame without a look at the rendered one. When the picture behind
// a key changes, forget must be called first.
PagedFrame SpritePages::frame(u64 key, DrawMode mode, const formats::gaf::RenderedFrame& rendered) {
  if (!has_palette_) return refuse(FrameStatus::no_palette);
  if (mode == DrawMode::gray && !has_gray_table_) return refuse(FrameStatus::no_gray_table);
  if (const PagedFrame known = find(key, mode); known.status == FrameStatus::ready) return known;
  if (!rendered.width || !rendered.height) return refuse(FrameStatus::empty_frame);
  const std::size_t size = std::size_t{rendered.width} * rendered.height;
  if (rendered.pixels.size() != size || rendered.mask.size() != size) return refuse(FrameStatus::bad_frame);
  const u32 width = slot_size(rendered.width), height = slot_size(rendered.height), longer = std::max(width, height);
  if (longer > largest_side_) return refuse(FrameStatus::too_large);
  // A frame too long for the smallest page gets a larger one: 300 asks for 512. The largest side
  // is a power of two, so the rounded value can't exceed it.
  const u32 side = std::max(smallest_side_, std::bit_ceil(longer));
  // Tested before anything is evicted; otherwise all entries would be thrown out for a page that
  // can't fit.
  if (memory_.budget < page_bytes(side)) return refuse(FrameStatus::no_room);

  // The number is needed before there is a place, as the slot records its entry. Until it is
  // linked below, the entry is not in the list by age and can't be chosen for eviction.
  const u32 index = new_entry();
  Placement placement;
  if (!make_room(static_cast<u16>(width), static_cast<u16>(height), side, index, placement)) {
    free_entries_.push_back(index);
    return refuse(FrameStatus::no_room);
  }
  Entry& entry = entries_[index];
  entry = {};
  entry.frame = {FrameStatus::ready,
                 placement.page,
                 static_cast<u16>(placement.x + border),
                 static_cast<u16>(placement.y + border),
                 rendered.width,
                 rendered.height,
                 rendered.origin_x,
                 rendered.origin_y,
                 mode};
  entry.key = key;
  entry.slot_x = placement.x;
  entry.slot_y = placement.y;
  entry.slot_width = static_cast<u16>(width);
  entry.slot_height = static_cast<u16>(height);
  entry.live = true;
  // Must follow the reset of the entry, which would wipe the links.
  link_newest(index);
  // Keeps the other mode's number if the key is already there.
  keys_.try_emplace(key, std::array{none, none}).first->second[static_cast<std::size_t>(mode)] = index;
  write_slot(entry, rendered);
  memory_.entry_bytes += u64{width} * height * 4;
  ++memory_.entry_count;
  return entry.frame;
}

// On a page that is there, else on a new one, else in place of what is oldest.
bool SpritePages::make_room(u16 width, u16 height, u32 side, u32 entry, Placement& placement) {
  // Each round adds a page, on which the slot is sure to fit, or removes the oldest entry. Once no
  // entries are left all pages are released, so a budget for one page is enough for the loop to
  // succeed.
  while (!place(width, height, entry, placement)) {
    if (memory_.page_bytes + page_bytes(side) <= memory_.budget) {
      add_page(side);
    } else if (oldest_ != none) {
      remove_entry(oldest_);
      ++evictions_;
    } else {
      return false;
    }
  }
  return true;
}

// Looks over all pages for the lowest shelf that is high enough and has room, and remembers the
// first page with space for a new shelf. Ties keep the shelf found first.
bool SpritePages::place(u16 width, u16 height, u32 entry, Placement& placement) {
  Shelf* best = nullptr;
  std::size_t best_slot = 0;  // of the free slots; behind the last: at the shelf's end
  u32 best_page = 0, open_page = none;
  for (u32 page = 0; page < pages_.size(); ++page) {
    const u32 side = pages_[page].side;
    if (!side) continue;
    Layout& layout = layouts_[page];
    if (open_page == none && side >= width && side - layout.used_height >= height) open_page = page;
    for (Shelf& shelf : layout.shelves) {
      if (shelf.height < height || (best && shelf.height >= best->height)) continue;
      const auto free = std::find_if(shelf.slots.begin(), shelf.slots.end(),
                                     [&](const Slot& slot) { return slot.entry == none && slot.width >= width; });
      if (free == shelf.slots.end() && side - shelf.end_x < width) continue;
      best = &shelf;
      // If no free slot fits, this equals the number of slots, which stands for the unused end of
      // the shelf.
      best_slot = static_cast<std::size_t>(free - shelf.slots.begin());
      best_page = page;
    }
  }
  // A shelf that is much too high is worse than a new one.
  if (!best || (open_page != none && best->height - height > height / 2)) {
    // A tight shelf is preferred: for height 20, a shelf of 30 is used, but one of 32 wastes more
    // than half and gives way to a new shelf, if a page has space for it. Without such space, the
    // high shelf is taken after all.
    if (open_page == none) return false;
    Layout& layout = layouts_[open_page];
    placement = {open_page, 0, layout.used_height};
    layout.shelves.push_back({layout.used_height, height, width, {{0, width, entry}}});
    layout.used_height = static_cast<u16>(layout.used_height + height);
    return true;
  }
  if (best_slot == best->slots.size()) {
    placement = {best_page, best->end_x, best->y};
    best->slots.push_back({best->end_x, width, entry});
    best->end_x = static_cast<u16>(best->end_x + width);
    return true;
  }
  Slot& slot = best->slots[best_slot];
  placement = {best_page, slot.x, best->y};
  // What is left over stays as a free slot on the right: 24 taken from 40 leaves 16.
  const u16 rest = static_cast<u16>(slot.width - width);
  slot.width = width;
  slot.entry = entry;
  if (rest)
    best->slots.insert(best->slots.begin() + static_cast<std::ptrdiff_t>(best_slot) + 1,
                       Slot{static_cast<u16>(placement.x + width), rest, none});
  return true;
}

void SpritePages::add_page(u32 side) {
  u32 index = static_cast<u32>(pages_.size());
  if (free_pages_.empty()) {
    pages_.emplace_back();
    layouts_.emplace_back();
  } else {
    // The lowest released number is used again, so page numbers don't grow while there are gaps.
    // Pages and layouts share their numbers and must grow together.
    const auto least = std::min_element(free_pages_.begin(), free_pages_.end());
    index = *least;
    free_pages_.erase(least);
  }
  Page& page = pages_[index];
  page.side = side;
  page.pixels.assign(page_bytes(side), 0);
  page.dirty = {};
  // The revision goes on counting when a number is used again, so a new page can be told from the
  // earlier one.
  ++page.revision;
  layouts_[index] = {};
  memory_.page_bytes += page_bytes(side);
  ++memory_.page_count;
}

void SpritePages::write_slot(const Entry& entry, const formats::gaf::RenderedFrame& rendered) {
  Page& page = pages_[entry.frame.page];
  const auto& colours = colours_[static_cast<std::size_t>(entry.frame.mode)];
  const auto texel = [&](std::size_t x, std::size_t y) { return &page.pixels[(y * page.side + x) * 4]; };
  // Releasing a slot doesn't wipe its pixels. The whole slot is cleared here, border included,
  // because pixels outside the mask are not written below.
  for (u32 row = 0; row < entry.slot_height; ++row)
    std::memset(texel(entry.slot_x, u32{entry.slot_y} + row), 0, std::size_t{entry.slot_width} * 4);
  std::size_t at = 0;
  for (u32 row = 0; row < rendered.height; ++row) {
    u8* out = texel(entry.frame.x, u32{entry.frame.y} + row);
    for (u32 column = 0; column < rendered.width; ++column, ++at, out += 4)
      if (rendered.mask[at]) std::memcpy(out, colours[rendered.pixels[at]].data(), 4);
  }
  include(page.dirty, {entry.slot_x, entry.slot_y, entry.slot_width, entry.slot_height});
  ++page.revision;
}

// Growing the list may move it, so references to entries must not be held across this call.
u32 SpritePages::new_entry() {
  if (free_entries_.empty()) {
    entries_.emplace_back();
    return static_cast<u32>(entries_.size()) - 1;
  }
  const u32 index = free_entries_.back();
  free_entries_.pop_back();
  return index;
}

void SpritePages::touch(u32 index) {
  unlink(index);
  link_newest(index);
}

// The entry keeps its own stale links, which link_newest overwrites. At either end of the list,
// newest_ or oldest_ takes the place of the missing neighbour.
void SpritePages::unlink(u32 index) {
  const Entry& entry = entries_[index];
  (entry.newer == none ? newest_ : entries_[entry.newer].older) = entry.older;
  (entry.older == none ? oldest_ : entries_[entry.older].newer) = entry.newer;
}

void SpritePages::link_newest(u32 index) {
  Entry& entry = entries_[index];
  entry.newer = none;
  // In an empty list the entry becomes the oldest as well.
  entry.older = newest_;
  (newest_ == none ? oldest_ : entries_[newest_].newer) = index;
  newest_ = index;
}

// Only for live entries, as the key is taken to be in the map. The key goes when its last mode
// goes, and the slot is released while the entry still knows its page and size.
void SpritePages::remove_entry(u32 index) {
  Entry& entry = entries_[index];
  const auto found = keys_.find(entry.key);
  found->second[static_cast<std::size_t>(entry.frame.mode)] = none;
  if (found->second == std::array{none, none}) keys_.erase(found);
  unlink(index);
  release_slot(index);
  memory_.entry_bytes -= u64{entry.slot_width} * entry.slot_height * 4;
  --memory_.entry_count;
  entry.live = false;
  free_entries_.push_back(index);
}

// Keeps two rules: no two free slots lie side by side, and none lies at a shelf's end.
void SpritePages::release_slot(u32 index) {
  const Entry& entry = entries_[index];
  Layout& layout = layouts_[entry.frame.page];
  const auto shelf = std::find_if(layout.shelves.begin(), layout.shelves.end(),
                                  [&](const Shelf& other) { return other.y == entry.slot_y; });
  if (shelf == layout.shelves.end()) return;
  auto& slots = shelf->slots;
  auto slot = std::find_if(slots.begin(), slots.end(), [&](const Slot& other) { return other.entry == index; });
  if (slot == slots.end()) return;
  slot->entry = none;
  // Free neighbours become one.
  if (slot + 1 != slots.end() && slot[1].entry == none) {
    slot->width = static_cast<u16>(slot->width + slot[1].width);
    slots.erase(slot + 1);
  }
  if (slot != slots.begin() && slot[-1].entry == none) {
    slot[-1].width = static_cast<u16>(slot[-1].width + slot->width);
    slot = slots.erase(slot) - 1;
  }
  // A free slot at the end goes back to the unused part. With 0 to 20 taken, 20 to 30 free and 30
  // to 50 released, the merged slot starts at 20, and so end_x becomes 20.
  if (slot + 1 == slots.end()) {
    shelf->end_x = slot->x;
    slots.pop_back();
  }
  // Only shelves at the bottom can be given up. An empty one in between keeps its place and height
  // until those below it are gone.
  while (!layout.shelves.empty() && layout.shelves.back().slots.empty()) {
    layout.used_height = layout.shelves.back().y;
    layout.shelves.pop_back();
  }
  if (layout.shelves.empty()) release_page(entry.frame.page);
}

void SpritePages::release_page(u32 index) {
  Page& page = pages_[index];
  // The side gives the size to subtract, so it must be read before it is set to 0. Side 0 marks a
  // page that is not there, which place passes over.
  memory_.page_bytes -= page_bytes(page.side);
  --memory_.page_count;
  page.side = 0;
  page.pixels = {};
  page.dirty = {};
  ++page.revision;
  layouts_[index] = {};
  free_pages_.push_back(index);
}

}  // namespace zq::present::gpu_world
