/*
 * Covers the surface with the BackTile frames where skin_tiles places them, in a grid measured by
 * the first frame.
 */
#include "ui/frontend-renderer/panel-face.h"

#include <algorithm>

#include "base/ascii.h"
#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::ui::frontend_renderer {

bool draw_panel_tiles(Surface& surface, const ScreenResources& screen) {
  const auto& sequences = screen.shared_sprites.sequences;
  const auto tiles = std::ranges::find_if(
      sequences, [](const formats::gaf::Sequence& sequence) { return base::same_letters(sequence.name, "BackTile"); });
  // Checked before drawing, so that false means an untouched surface.
  if (tiles == sequences.end() || tiles->frames.size() < 9) return false;
  const auto& first = tiles->frames.front();
  for (const auto& tile : gui_layout::skin_tiles(static_cast<i32>(surface.width), static_cast<i32>(surface.height),
                                                 first.width, first.height)) {
    const auto picture = formats::gaf::render_normal(tiles->frames[tile.frame]);
    // A tile that can't be rendered leaves its place as it was, and the result is still true.
    if (picture) blit(surface, *picture.value, tile.x, tile.y, screen.palette);
  }
  return true;
}

}  // namespace zq::ui::frontend_renderer
