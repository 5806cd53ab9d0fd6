// How scroll bars look: a track of repeated pieces, a knob on it, and an arrow at each end.
#include <algorithm>

#include "base/ascii.h"
#include "ui/frontend-renderer/colours/grayed-shade.h"
#include "ui/frontend-renderer/layout-scrolls.h"
#include "ui/frontend-renderer/screen-resources.h"
#include "ui/gadgets/lists/slider-pieces.h"

namespace zq::ui::frontend_renderer {
namespace {

using gui_input::ScrollArea;
using gui_input::ScrollArt;
using gui_input::ScrollBar;
using gui_input::ScrollPart;

// Draws numbered pieces of one slider set, counted from the bar's first frame. It keeps references
// to the surface, the palette and the sequence, so it must not outlive them.
class Pieces {
 public:
  Pieces(Surface& surface, const ScreenResources& screen, const formats::gaf::Sequence& sliders, u8 first)
      : surface_(surface), palette_(screen_palette(screen)), sliders_(sliders), first_(first) {}

  void draw(i32 piece, i32 x, i32 y) const {
    const formats::gaf::Frame* frame = at(piece);
    // A set that lacks a piece simply leaves that place undrawn.
    if (!frame) return;
    if (const auto picture = formats::gaf::render_normal(*frame)) blit(surface_, *picture.value, x, y, palette_);
  }
  void draw_track(const ScrollBar& bar) const {
    gui_input::SliderSizes sizes;
    // Pieces 0 to 5 make up the track and knob, and the arrows begin at 6, so the limit is tested
    // before the frame is fetched. The first missing frame ends the gathering of sizes.
    for (i32 piece = 0; const formats::gaf::Frame* frame = piece < 6 ? at(piece) : nullptr; ++piece) {
      sizes[static_cast<std::size_t>(piece)] = {frame->width, frame->height};
    }
    for (const auto& [piece, x, y] : gui_input::slider_pieces(bar.track, bar.knob_pos, bar.knob_size, sizes)) {
      draw(piece, x, y);
    }
  }

 private:
  const formats::gaf::Frame* at(i32 piece) const { return formats::gaf::frame_at(&sliders_, first_ + piece); }

  Surface& surface_;
  const PaletteBytes& palette_;
  const formats::gaf::Sequence& sliders_;
  u8 first_;
};

void draw_bar(Surface& surface, const ScreenResources& screen, const formats::gaf::Sequence& sliders,
              const ScrollBar& bar, ScrollPart pressed) {
  const Pieces pieces{surface, screen, sliders, bar.frame_base};
  const bool greyed = !scroll_takes_input(bar);
  // Greying works on pixels already drawn, so it has to follow the drawing of each area. The
  // rectangle includes its last column and row: x 10 with width 16 ends at 25.
  const auto finish = [&](const ScrollArea& a) {
    if (greyed) gray_and_shade(surface, {a.x, a.y, a.x + a.width - 1, a.y + a.height - 1}, screen);
  };
  pieces.draw_track(bar);
  finish(bar.track);
  const auto arrow = [&](const ScrollArea& area, i32 piece, ScrollPart part) {
    if (area.width <= 0 || area.height <= 0) return;
    // The pressed picture is the one after the normal: 6 and 7 for the back arrow, 8 and 9 for the
    // forward one. A greyed bar never shows an arrow as pressed.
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
  // Without `own` there is no sequence for bars with art of their own, and the loop passes them
  // over instead of using the shared one.
  const auto* own_sliders = own ? find_sliders(screen.sprites) : nullptr;
  const auto* shared_sliders = find_sliders(screen.shared_sprites);
  for (const auto& [gadget, bar] : scrolls.bars) {
    const auto* sliders = bar.art == ScrollArt::own      ? own_sliders
                          : bar.art == ScrollArt::shared ? shared_sliders
                                                         : nullptr;
    if (!sliders || !bar.active) continue;
    // One hold is kept for all bars, so only the bar of the holding gadget gets the pressed part.
    const bool held = scrolls.hold.holder == static_cast<i32>(gadget);
    draw_bar(surface, screen, *sliders, bar, held ? scrolls.hold.part : ScrollPart::none);
  }
}

}  // namespace zq::ui::frontend_renderer
