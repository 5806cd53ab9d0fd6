/*
 * Puts model textures on pages of the graphics card, in two sets that differ only in palette: one
 * as given, one with doubled channels. A texture is rendered with its mask the first time it is
 * placed, and later requests find it by address. Pages get their card copy when a frame on them is
 * asked for, and `upload` passes both sets on to the card. What the executor refuses ends up in
 * the shared message.
 */
#include "app/drawing/full-tier/models/model-pages.h"

#include <algorithm>

#include "present/model/model-renderer.h"

namespace zq::app::full {
namespace {

using present::gpu_world::DrawMode;
using present::gpu_world::FrameStatus;

std::span<const u8> texels_of(const Sprite& texture) {
  return {texture.pixels, std::size_t{texture.width} * texture.height};
}

void render(const Sprite& texture, std::optional<u8> key, formats::gaf::RenderedFrame& frame) {
  const std::span<const u8> texels = texels_of(texture);
  frame.width = texture.width;
  frame.height = texture.height;
  frame.pixels.assign(texels.begin(), texels.end());
  frame.mask.resize(texels.size());
  // An empty optional differs from every texel, so without a key the whole mask is 1. With key 9
  // the texels 9, 4 give 0, 1.
  std::ranges::transform(texels, frame.mask.begin(), [key](u8 texel) { return texel != key; });
}

}  // namespace

void ModelPages::complain(const char* what, const card::Executor& executor) {
  message_ = std::string{"model stage: "} + what + ": " + executor.error();
}

void ModelPages::set_palette(const Palette& palette, f32 gamma) {
  Palette doubled = palette;
  // The sum is capped, since a byte would wrap: 100 becomes 200, but 200 becomes 255 and not 144.
  // Doubling comes before gamma, which the pages apply afterwards.
  for (PaletteEntry& entry : doubled)
    for (u8* channel : {&entry.red, &entry.green, &entry.blue}) *channel = static_cast<u8>(std::min(*channel * 2, 255));
  normal_.pages.set_palette(palette, gamma);
  bright_.pages.set_palette(doubled, gamma);
}

void ModelPages::close(card::Executor& executor) {
  for (PageSet* set : {&normal_, &bright_}) {
    set->card.destroy(executor);
    set->pages.clear();
  }
  // The handle is set to 0 as it is given up, so it can't be destroyed twice and a later request
  // makes a new page.
  executor.destroy_page(std::exchange(solid_, 0));
  keyed_.clear();
}

PlacedFrame ModelPages::place_frame(card::Executor& executor, const Sprite& texture, const TextureUse& use) {
  if (!texture.pixels || !texture.width || !texture.height) return {};
  PageSet& set = use.bright ? bright_ : normal_;
  static_assert(alignof(Sprite) > 1);
  // Sprites are aligned to more than one byte, so the lowest bit of their address is free. It
  // tells the frame with left-out texels from the one without, and both can exist for one texture.
  const u64 key = reinterpret_cast<std::uintptr_t>(&texture) | (use.key ? 0 : 1);
  auto paged = set.pages.find(key, DrawMode::plain);
  // Only an absent frame is rendered. Any other state that isn't ready gives an empty result at
  // once, without copying the texels again.
  if (paged.status == FrameStatus::absent) {
    render(texture, use.key, scratch_);
    paged = set.pages.frame(key, DrawMode::plain, scratch_);
    frames_placed_ += paged.status == FrameStatus::ready;
  }
  if (paged.status != FrameStatus::ready) return {};
  const auto [page, failure] = set.card.page(executor, set.pages, paged.page);
  if (failure == CardPages::Found::not_made) complain("cannot make a texture page", executor);
  if (failure == CardPages::Found::not_filled) complain("cannot upload a texture page", executor);
  return {page.handle,
          static_cast<f32>(page.side),
          static_cast<f32>(paged.x),
          static_cast<f32>(paged.y),
          static_cast<f32>(paged.width),
          static_cast<f32>(paged.height)};
}

bool ModelPages::has_keyed_texels(const Sprite& texture) {
  // The texels are counted once for each address; later calls read the stored answer, until
  // `close` forgets it.
  const auto [entry, is_new] = keyed_.try_emplace(&texture);
  if (is_new) entry->second = std::ranges::count(texels_of(texture), present::model::model_key) > 0;
  return entry->second;
}

card::PageHandle ModelPages::solid_page(card::Executor& executor) {
  if (executor.page_alive(solid_)) return solid_;
  // Four pixels of four bytes each, so a row of two takes the 8 bytes passed with the upload.
  std::array<u8, 16> white;
  white.fill(255);
  solid_ = executor.create_page({2, 2, 1});
  if (!solid_) {
    complain("cannot make the solid page", executor);
  } else if (!executor.update_page(solid_, 0, {}, white.data(), 8)) {
    complain("cannot upload the solid page", executor);
    // A page that couldn't be filled is given up, so 0 is returned and the next call starts
    // afresh.
    executor.destroy_page(std::exchange(solid_, 0));
  }
  return solid_;
}

bool ModelPages::upload(card::Executor& executor) {
  bool uploaded = true;
  // `&=` evaluates its right side even after a failure, so the second set is still uploaded when
  // the first one fails.
  for (PageSet* set : {&normal_, &bright_}) uploaded &= set->card.upload(executor, set->pages);
  if (!uploaded) complain("cannot upload a texture page", executor);
  return uploaded;
}

}  // namespace zq::app::full
