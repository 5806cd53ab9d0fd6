// Model pages: the textures of models on the graphics card.
#pragma once

#include "app/drawing/full-tier/card/card-pages.h"
#include "formats/pictures/gaf.h"

namespace zq::app::full {

struct PlacedFrame {
  card::PageHandle page = 0;  // 0: it found no room
  f32 side = 1;
  f32 x = 0, y = 0, width = 0, height = 0;  // texels
};

struct TextureUse {
  bool bright = false;      // twice as light: the colour of a vertex can only darken
  std::optional<u8> key{};  // the index that is not drawn
};

// Textures are known by their address, until the palette changes or the pages are closed.
class ModelPages {
 public:
  explicit ModelPages(std::string& message) : message_(message) {}  // is told what the executor refuses

  void set_palette(const Palette& palette, f32 gamma);
  void close(card::Executor& executor);

  PlacedFrame place_frame(card::Executor& executor, const Sprite& texture, const TextureUse& use);
  bool has_keyed_texels(const Sprite& texture);
  card::PageHandle solid_page(card::Executor& executor);  // white; 0 when it can't be had
  bool upload(card::Executor& executor);

  u64 frames_placed() const { return frames_placed_; }
  u64 uploads() const { return normal_.card.uploads() + bright_.card.uploads(); }

 private:
  static constexpr present::gpu_world::Limits limits{1024, 2048, 32u << 20};
  struct PageSet {
    present::gpu_world::SpritePages pages{limits};
    CardPages card;
  };
  void complain(const char* what, const card::Executor& executor);

  std::string& message_;
  PageSet normal_, bright_;
  card::PageHandle solid_ = 0;
  std::unordered_map<const Sprite*, bool> keyed_;
  formats::gaf::RenderedFrame scratch_;
  u64 frames_placed_ = 0;
};

}  // namespace zq::app::full
