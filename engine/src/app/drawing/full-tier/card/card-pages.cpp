/*
 * Keeps a page on the graphics card for each sprite page that has been asked for, under the same
 * index. `page` makes a missing copy and fills it whole, while `upload` only sends the changed
 * rectangle of copies that exist. Both clear the dirty rectangle only after the executor has taken
 * the texels, so what failed is sent again at a later call.
 */
#include "app/drawing/full-tier/card/card-pages.h"

namespace zq::app {

CardPages::Found CardPages::page(card::Executor& executor, SpritePages& pages, u32 index) {
  if (index >= pages.pages().size()) return {};
  if (index >= pages_.size()) pages_.resize(index + 1);
  const present::gpu_world::Page& source = pages.pages()[index];
  FullCardPage& copy = pages_[index];
  if (copy.side == source.side && executor.page_alive(copy.handle)) return {copy};

  // The entry is emptied before anything can fail, so that `upload` passes over it and the next
  // `page` call starts afresh.
  executor.destroy_page(std::exchange(copy, {}).handle);
  const card::PageHandle handle = executor.create_page({source.side, source.side, 1});
  if (!handle) return {{0, source.side}, Found::not_made};
  if (!executor.update_page(handle, 0, {}, source.pixels.data(), source.side * 4)) {
    executor.destroy_page(handle);
    return {{0, source.side}, Found::not_filled};
  }
  ++uploads_;
  pages.clear_dirty(index);
  copy = {handle, source.side};
  return {copy};
}

bool CardPages::upload(card::Executor& executor, SpritePages& pages) {
  bool uploaded = true;
  for (u32 index = 0; index < pages_.size(); ++index) {
    FullCardPage& copy = pages_[index];
    if (!copy.handle) continue;
    if (index >= pages.pages().size() || pages.pages()[index].side != copy.side) {
      executor.destroy_page(std::exchange(copy, {}).handle);
      continue;
    }
    const present::gpu_world::Page& source = pages.pages()[index];
    const auto [x, y, width, height] = source.dirty;
    if (!width || !height) continue;
    // The first changed texel, four bytes each: x 3, y 2 on a side of 256 gives byte (2 * 256 + 3)
    // * 4 = 2060. The row pitch stays that of the whole page.
    const u8* first = &source.pixels[(std::size_t{y} * source.side + x) * 4];
    if (executor.update_page(copy.handle, 0, card::Rect{x, y, width, height}, first, source.side * 4)) {
      ++uploads_;
      pages.clear_dirty(index);
    } else {
      uploaded = false;
    }
  }
  return uploaded;
}

void CardPages::destroy(card::Executor& executor) {
  for (const FullCardPage& copy : pages_) executor.destroy_page(copy.handle);
  pages_.clear();
}

}  // namespace zq::app
