// Phone panel: what a phone shows of a panel, read from its gadgets.
#pragma once

#include <optional>
#include <string_view>

#include "app/screens/frontend/pictures/panel-placement.h"
#include "formats/gui-layout.h"
#include "ui/display-layout/menu-pieces.h"
#include "ui/screens/screen.h"

namespace zq::formats::fnt {
struct Font;
}
namespace zq::ui::gui_input {
struct GadgetPanel;
}

namespace zq::app {

// What a screen's layout doesn't tell of its picture.
struct DrawnPanel {
  Screen screen;
  i32 heading_width = 400, heading_height = 64;  // at the top left, as far as no gadget stands there
  // Without a line above it that would be too small there.
  std::optional<ui::display_layout::Rect> sideways_heading = {};
  i32 captions = 14;                    // the room for what is written above gadgets
  i32 above_lists = 0;                  // more of it, for names that have two lines
  i32 before_labels = 0;                // the names of what they tell
  bool parted_sideways = false;         // as a whole it would be too small there, too
  bool in_line = false;                 // held upright, all its groups have the same edges
  bool written_later = false;           // labels without a text get one
  std::string_view written_label = {};  // which keeps its width, whatever is in it
};

struct PanelLetters {
  const formats::fnt::Font& font;
  bool of_pack = false;  // the screens of a pack have their own, whatever the player wants for texts
  const ui::gui_input::GadgetPanel* panel = nullptr;  // dialogs measure with theirs

  i32 width_of(std::string_view text) const;
};

ui::display_layout::PhoneMenu menu_of(const ui::gui_layout::Layout& layout, const PanelLetters& letters,
                                      present::world_renderer::ScreenPoint origin, const DrawnPanel& screen);

// Of a panel, without its edge, which would end in the air.
void keep_inside(ui::display_layout::PhoneMenu& menu, const ui::display_layout::Rect& panel);

// A panel that is shown as a whole. A piece gets a border, and outside the panel's own that would show what lies below.
ui::display_layout::PhoneMenu menu_of_panel(const ui::display_layout::Rect& panel);

}  // namespace zq::app
