// How scroll bars look: a track of repeated pieces, a knob on it, and an arrow at each end.
#include <algorithm>

#include "base/ascii.h"
#include "ui/frontend-renderer/grayed-shade.h"
#include "ui/frontend-renderer/layout-scrolls.h"
#include "ui/frontend-renderer/screen-resources.h"

namespace zq::ui::frontend_renderer {
namespace {

using gui_input::ScrollArea;
using gui_input::ScrollArt;
using gui_input::ScrollBar;
using gui_input::ScrollPart;

class Pieces {
 public:
  Pieces(Surface& surface, const ScreenResources& screen, const formats::gaf::Sequence& sliders, u8 first)
      : surface_(surface),
        palette_(screen.background.palette ? *screen.background.palette : screen.palette),
        sliders_(sliders),
        first_(first) {}

  i32 width(i32 piece) const { return at(piece) ? at(piece)->width : 0; }
  i32 height(i32 piece) const { return at(piece) ? at(piece)->height : 0; }
  void draw(i32 piece, i32 x, i32 y) const {
    const formats::gaf::Frame* frame = at(piece);
    if (!frame) return;
    if (const auto picture = formats::gaf::render_normal(*frame)) blit(surface_, *picture.value, x, y, palette_);
  }

 private:
  const formats::gaf::Frame* at(i32 piece) const { return formats::gaf::frame_at(&sliders_, first_ + piece); }

  Surface& surface_;
  const PaletteBytes& palette_;
  const formats::gaf::Sequence& sliders_;
  u8 first_;
};

void draw_vertical(const Pieces& pieces, const ScrollBar& bar) {
  const auto& [x, y, w, h] = bar.track;
  pieces.draw(0, x, y);
  const i32 step = std::max(pieces.height(1), 1);
  for (i32 at = y + pieces.height(0); at + step < y + h; at += step) pieces.draw(1, x, at);
  pieces.draw(2, x, y + h - pieces.height(2));

  const i32 size = std::min<i32>(h - 6, bar.knob_size), knob_x = x + pieces.width(2) / 2 - pieces.width(3) / 2;
  const i32 bottom = std::min(y + h - 4, y + bar.knob_pos + size + 2),
            top = std::min(bottom - size + 1, y + bar.knob_pos + 3);
  const i32 middle = std::max(pieces.height(4), 1);
  pieces.draw(3, knob_x, top);
  for (i32 at = top + pieces.height(3); at + middle <= bottom; at += middle) pieces.draw(4, knob_x, at);
  pieces.draw(4, knob_x, bottom - middle + 1);
  pieces.draw(5, knob_x, bottom - pieces.height(5) + 1);
}

void draw_horizontal(const Pieces& pieces, const ScrollBar& bar) {
  const auto& [x, y, w, h] = bar.track;
  pieces.draw(0, x, y);
  const i32 step = std::max(pieces.width(1), 1);
  for (i32 at = x + pieces.width(0); at + step < x + w; at += step) pieces.draw(1, at, y);
  pieces.draw(2, x + w - pieces.width(2), y);
  pieces.draw(3, std::min(x + w - pieces.width(3) - 3, x + bar.knob_pos + 3),
              y + pieces.height(2) / 2 - pieces.height(3) / 2);
}

void draw_bar(Surface& surface, const ScreenResources& screen, const formats::gaf::Sequence& sliders,
              const ScrollBar& bar, ScrollPart pressed) {
  const Pieces pieces{surface, screen, sliders, bar.frame_base};
  const bool greyed = !scroll_takes_input(bar);
  const auto finish = [&](const ScrollArea& a) {
    if (greyed) gray_and_shade(surface, {a.x, a.y, a.x + a.width - 1, a.y + a.height - 1}, screen);
  };
  bar.track.width < bar.track.height ? draw_vertical(pieces, bar) : draw_horizontal(pieces, bar);
  finish(bar.track);
  const auto arrow = [&](const ScrollArea& area, i32 piece, ScrollPart part) {
    if (area.width <= 0 || area.height <= 0) return;
    pieces.draw(piece + (pressed == part && !greyed ? 1 : 0), area.x, area.y);
    finish(area);
  };
  arrow(bar.back, 6, ScrollPart::back);
  arrow(bar.forward, 8, ScrollPart::forward);
}

const formats::gaf::Sequence* find_sliders(const formats::gaf::Archive& archive) {
  const auto found = std::ranges::find_if(archive.sequences, [](const formats::gaf::Sequence& sequence) {
    return base::same_letters(sequence.name, "sliders");
  });
  return found == archive.sequences.end() ? nullptr : &*found;
}

}  // namespace

void draw_layout_scrolls(Surface& surface, const ScreenResources& screen, bool own, const LayoutScrolls& scrolls) {
  const auto* own_sliders = own ? find_sliders(screen.sprites) : nullptr;
  const auto* shared_sliders = find_sliders(screen.shared_sprites);
  for (const auto& [gadget, bar] : scrolls.bars) {
    const auto* sliders = bar.art == ScrollArt::own      ? own_sliders
                          : bar.art == ScrollArt::shared ? shared_sliders
                                                         : nullptr;
    if (!sliders || !bar.active) continue;
    const bool held = scrolls.hold.holder == static_cast<i32>(gadget);
    draw_bar(surface, screen, *sliders, bar, held ? scrolls.hold.part : ScrollPart::none);
  }
}

}  // namespace zq::ui::frontend_renderer
