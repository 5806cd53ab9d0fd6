/*
 * Assembles a panel that is ready to show: it reads the screen's files, settles the palette, turns
 * gadgets into controls, binds lists and sliders, and places the result on the screen by its
 * header.
 */
#include "ui/multiplayer/panels/loading.h"

#include <algorithm>

#include "assets/store/asset-store.h"
#include "data/data-layout.h"
#include "ui/frontend-renderer/layout-scrolls.h"

namespace zq::ui::frontend_multiplayer {

LoadedPanel load_panel(const AssetStore& assets, const std::string& layout, const char* picture,
                       const LoadedPanel* below) {
  // A file of size 0 counts as missing and gives an empty path.
  const auto if_there = [&](const std::string& path) { return assets.file_size(path) ? path : ""; };
  LoadedPanel loaded;
  auto& resources = loaded.resources = frontend_renderer::load_screen(
      assets, {.layout = data::defs::gui_path(layout + ".gui"),
               .background = if_there("bitmaps/" + (picture ? picture : layout) + ".pcx"),
               .palette = "palettes/guipal.pal",
               .sprites = if_there("anims/" + layout + ".gaf"),
               .shared_sprites = "anims/commongui.gaf"});
  // The header is taken with front() further down, so a layout without gadgets has to stop here.
  if (resources.layout.empty()) throw std::runtime_error(layout + ".gui has no gadgets");
  if (!resources.background.palette)
    resources.background.palette = below ? below->resources.background.palette : resources.game_palette;

  Panel& panel = loaded.panel;
  panel_load(panel, layout + ".gui", resources.layout);
  panel.row_pitch = static_cast<i16>(formats::fnt::line_height(resources.font));
  panel_bind_lists(panel);
  const auto art = frontend_renderer::scroll_art(&resources.sprites, resources.shared_sprites);
  loaded.own_scroll_art = !art.own.empty();
  panel_bind_sliders(panel, art);

  const Control& header = panel.controls.front();  // a place below 0 means the middle
  // A place that would overrun the screen is centred too: width 400 at x 300 ends at 700, so x
  // becomes (640 - 400) / 2 = 120. Anything larger than the room starts at 0.
  const auto place = [](i32 wanted, i32 size, i32 room) {
    return wanted < 0 || wanted + size > room ? std::max(room - size, 0) / 2 : wanted;
  };
  loaded.x = place(header.x, header.width, screen_width);
  loaded.y = place(header.y, header.height, screen_height);
  return loaded;
}

}  // namespace zq::ui::frontend_multiplayer
