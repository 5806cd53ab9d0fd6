/*
 * Turns the gadgets of a panel into the rectangles that a phone shows of it. menu_of walks the
 * layout, asks width_of how much of each gadget is really used, and makes a heading out of the
 * room above the topmost one. Labels are measured through PanelLetters, so a rectangle ends near
 * its text and not where the label's room ends. keep_inside can follow menu_of, and changes the
 * menu's panel and heading but not its gadgets.
 */
#include "app/screens/frontend/pictures/phone-panel.h"

#include <algorithm>
#include <cstdlib>

#include "ui/frontend-renderer/text/game-text-drawing.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/gadgets/gadget-panel.h"

namespace zq::app {
namespace {

using ui::display_layout::PhoneMenu;
using ui::display_layout::Rect;
namespace kinds = ui::gui_layout::kinds;

// The kinds are compared by number, so a kind numbered above hot_surface is left out unless it is
// the image.
bool can_be_read(const ui::gui_layout::CommonFields& gadget) {
  return gadget.active && gadget.id != kinds::panel_header &&
         (gadget.id <= kinds::hot_surface || gadget.id == kinds::image) && gadget.width > 0 && gadget.height > 0;
}

// Most labels have more room than their text needs, but what one names stands at the end of that room.
bool names_its_neighbour(const ui::gui_layout::Layout& layout, const ui::gui_layout::CommonFields& label) {
  // Either side counts: for a label from 100 to 180, a neighbour may begin anywhere from 172 to
  // 188, if the two share some height.
  constexpr i32 near = 8;
  return std::ranges::any_of(layout, [&](const ui::gui_layout::Gadget& other) {
    const auto& at = other.common;
    return can_be_read(at) && std::abs(at.xpos - label.xpos - label.width) <= near &&
           at.ypos < label.ypos + label.height && label.ypos < at.ypos + at.height;
  });
}

// Zero tells menu_of to leave the gadget out. The order of the tests matters: on the load screen
// even HELPTEXT keeps its full width.
i32 width_of(const ui::gui_layout::Gadget& gadget, const ui::gui_layout::Layout& layout, const PanelLetters& letters,
             const DrawnPanel& screen) {
  const auto& common = gadget.common;
  const auto* label = std::get_if<ui::gui_layout::LabelFields>(&gadget.fields);
  const bool told_of_a_game = screen.screen == Screen::load_game;  // all would move when another is chosen
  if (!label || common.name == screen.written_label || told_of_a_game) return common.width;
  if (common.name == "HELPTEXT") return 0;  // help comes with a touch, and all would move
  if (label->text.empty()) return screen.written_later ? common.width : 0;
  constexpr u32 not_from_the_left = ui::gui_layout::attrib::centre | ui::gui_layout::attrib::right;
  if ((common.attribs & not_from_the_left) || names_its_neighbour(layout, common)) return common.width;
  const i32 written = letters.width_of(label->text);
  // A text of 100 gets 3 more with a panel's letters and 12 more with others. In a label that is
  // 110 wide this gives 103 and 110.
  const i32 slack = written / (letters.panel ? 32 : 8);  // other letters may be a little wider
  return std::min<i32>(common.width, written + slack);
}

}  // namespace

i32 PanelLetters::width_of(std::string_view text) const {
  using ui::gui_input::GadgetPanel;
  if (panel)
    return panel->hooks.text_width(panel->hooks.host, panel->fonts[GadgetPanel::alternate_font],
                                   std::string{text}.c_str());
  // Counted per byte, so a text of 10 bytes is taken to be 60 wide.
  constexpr i32 mean = 6;  // of a pack's letters, which are ten pixels high
  return of_pack ? static_cast<i32>(text.size()) * mean : ui::frontend_renderer::measure_fnt_game_text({font, text});
}

PhoneMenu menu_of(const ui::gui_layout::Layout& layout, const PanelLetters& letters,
                  present::world_renderer::ScreenPoint origin, const DrawnPanel& screen) {
  PhoneMenu menu{.captions = screen.captions > 0};
  constexpr i32 frame_height = 480;
  i32 top = frame_height;
  for (const ui::gui_layout::Gadget& gadget : layout) {
    const auto& at = gadget.common;
    const i32 width = can_be_read(at) ? width_of(gadget, layout, letters, screen) : 0;
    if (width == 0) continue;
    // What is added before or above also moves the corner by as much, so the right and lower edges
    // stay.
    const i32 before = at.id == kinds::label && !names_its_neighbour(layout, at) ? screen.before_labels : 0;
    const i32 above = at.id == kinds::list_box ? screen.above_lists : 0;
    menu.gadgets.push_back(
        {origin.x + at.xpos - before, origin.y + at.ypos - above, width + before, at.height + above});
    top = std::min(top, menu.gadgets.back().y);
  }
  constexpr i32 least_heading = 24;
  // With 14 for captions, a topmost gadget 60 below the origin leaves a heading of 46. At 30 only
  // 16 would remain, and there is none.
  const i32 height = std::min(top - origin.y - screen.captions, screen.heading_height);
  if (height >= least_heading) menu.heading = {origin.x, origin.y, screen.heading_width, height};
  return menu;
}

void keep_inside(PhoneMenu& menu, const Rect& panel) {
  constexpr i32 edge = 2;
  menu.panel = {panel.x + edge, panel.y + edge, panel.width - 2 * edge, panel.height - 2 * edge};
  // The heading keeps its foot: it starts 2 lower and is 2 less high. One of 400 on a panel of 300
  // becomes 296 wide.
  if (auto& heading = menu.heading)
    heading = {heading->x + edge, heading->y + edge, std::min(heading->width, panel.width) - 2 * edge,
               heading->height - edge};
}

PhoneMenu menu_of_panel(const Rect& panel) {
  constexpr i32 border = 3;
  return {{{panel.x + border, panel.y + border, panel.width - 2 * border, panel.height - 2 * border}}};
}

}  // namespace zq::app
