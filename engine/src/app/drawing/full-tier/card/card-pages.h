// Card pages: the graphics card's copies of sprite pages, made when first drawn from and kept up to date.
#pragma once

#include "app/drawing/full-tier/card/card-executor.h"
#include "present/gpu-world/sprite-pages.h"

namespace zq::app {

struct FullCardPage {
  card::PageHandle handle = 0;
  u32 side = 0;
};

class CardPages {
 public:
  using SpritePages = present::gpu_world::SpritePages;

  struct Found {
    FullCardPage page;  // without a handle when there is none; the executor's error tells of a failure
    enum Failure : u8 { none, not_made, not_filled } failure = none;
  };
  Found page(card::Executor& executor, SpritePages& pages, u32 index);
  bool upload(card::Executor& executor, SpritePages& pages);  // what has changed; it goes on after a failure
  void destroy(card::Executor& executor);
  u64 uploads() const { return uploads_; }

 private:
  std::vector<FullCardPage> pages_;  // as the sprite pages are numbered
  u64 uploads_ = 0;
};

}  // namespace zq::app
