/*
 * Dresses a menu panel to fit the side column of the player's side. The panel's background is cut
 * from the column's picture at once and converted to the menu's palette. The buttons' pictures
 * follow later, through the on_open callback, because they need the gadgets of the opened panel.
 * Whatever can't be found leaves the menu's own look as it is.
 */
#include "app/match/menus/menu-column.h"

#include <algorithm>

#include "app/core/extensions/extension.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/match-clock.h"
#include "ui/dialogs/dialog-art.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/frontend-renderer/colours/palette-index.h"

namespace zq::app {
namespace {

namespace dialogs = ui::frontend_dialogs;

constexpr i32 column_width = 128;

// The column's own art takes the place of a face.
void take_column_art(const present::world_renderer::Surface& column, dialogs::Dialog& menu) {
  const auto& panel = menu.root().common;
  const i32 art_width = static_cast<i32>(column.width);
  // Clipped to the panel, the column and the picture: a panel 140 wide at xpos 4, with art 128
  // wide, gets 124.
  const i32 width = std::min<i32>(panel.width, std::min(column_width, art_width) - panel.xpos);
  const i32 height = std::min<i32>(panel.height, static_cast<i32>(column.height) - panel.ypos);
  // Checked before anything in the menu changes, so a panel that lies outside the art keeps its
  // own face.
  if (panel.xpos < 0 || panel.ypos < 0 || width <= 0 || height <= 0) return;
  ui::frontend_renderer::PaletteIndex index;
  index.use(menu.palette);
  menu.flags |= dialogs::flag::bare;
  menu.background = present::create_surface(width, height);
  for (i32 y = 0; y < height; ++y) {
    // Three bytes a pixel, in rows without padding: with art 128 wide, xpos 4 and ypos 2, the
    // first row starts at byte (2 * 128 + 4) * 3 = 780. The target has one byte a pixel and its
    // own pitch.
    const u8* from = &column.pixels[static_cast<std::size_t>((panel.ypos + y) * art_width + panel.xpos) * 3];
    u8* to = menu.background.surface.pixels + std::ptrdiff_t{y} * menu.background.surface.pitch;
    for (i32 x = 0; x < width; ++x, from += 3) to[x] = index(from);
  }
}

// For buttons that have no picture of their name in the menu's own art, nor in that of all menus.
void take_button_art(const std::string& file, ui::gui_input::GadgetPanel& panel) {
  const auto& renderer = dialogs::current_dialog_art()->renderer;
  const present::GafSprites* side = file.empty() ? nullptr : renderer.load_gaf(renderer.user, file);
  // Without the side's art the loop ends before its first round.
  for (i32 i = 1; side && i <= last_gadget(panel); ++i) {
    auto& gadget = gadget_at(panel, i);
    if (gadget.kind != ui::gui_layout::kinds::button || gadget.gaf_file) continue;
    const std::string name{gadget_name(gadget)};
    const auto has = [&](const present::GafSprites* art) { return art && find_gaf_sequence(*art, name.c_str()); };
    if (has(panel.owner->records[0].header.panel_art) || has(panel.default_art)) continue;
    const present::GafSequence* art = find_gaf_sequence(*side, name.c_str());
    const Sprite* first = present::gaf_frame(art, 0);
    if (!first) continue;
    gadget.button.art = art;
    gadget.button.art_frame = 0;
    // The button takes the size of its new picture, whatever the layout gave it.
    gadget.width = static_cast<i16>(first->width);
    gadget.height = static_cast<i16>(first->height);
  }
}

}  // namespace

void set_into_column(Runtime& runtime, dialogs::Dialog& menu) {
  menu.in_column = true;
  take_column_art(hud_page(runtime).backdrop, menu);
  // The file name is looked up now and kept by value, so the callback needs no Runtime when it
  // runs.
  menu.on_open = [file = match_side_file(runtime, data::defs::SideFile::gaf)](ui::gui_input::GadgetPanel& panel) {
    take_button_art(file, panel);
  };
}

std::string match_menu_title(const Runtime& runtime) {
  return current_extension_state(runtime) & network_match ? "Options" : "Game paused";  // others go on playing
}

}  // namespace zq::app
