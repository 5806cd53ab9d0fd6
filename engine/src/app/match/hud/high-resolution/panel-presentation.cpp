/*
 * Draws a live dialog of the match as one picture at the window's size. present_match_panel
 * borrows the painter of the match HUD, copies the dialog's layout, moves the copied gadgets to
 * where the live panel has them, and notes the look of each through as_shown. The painter turns
 * these into regions, and the first one's surface is the result.
 */
#include "app/match/hud/high-resolution/panel-presentation.h"

#include "app/core/runtime/runtime.h"
#include "app/match/hud/high-resolution/hud-presentation.h"
#include "app/match/menus/menu-column.h"
#include "app/screens/settings/match-host.h"
#include "ui/dialogs/dialog-panel.h"

namespace zq::app {
namespace {

namespace renderer = ui::frontend_renderer;
using renderer::ButtonCondition;
using ui::frontend_dialogs::Dialog;

// Greyed wins over pressed, and pressed over hovered. Only the topmost dialog can show a hovered
// button. A gadget that isn't a button keeps the default condition, stage and quick key.
renderer::ButtonPresentation as_shown(const Dialog& dialog, std::size_t index) {
  const ui::gui_layout::Gadget& gadget = dialog.resources.layout[index];
  const ui::gui_input::GadgetPanel& panel = dialog.live->panel;
  renderer::ButtonPresentation shown;
  shown.gadget = gadget.common.name;
  shown.focused = panel.owner->focus == static_cast<i32>(index);
  const auto* button = std::get_if<ui::gui_layout::ButtonFields>(&gadget.fields);
  if (!button) return shown;
  const bool hovered = &dialog == ui::frontend_dialogs::dialog_top() && panel.hovered == static_cast<i32>(index);
  shown.condition = button->grayedout                           ? ButtonCondition::greyed
                    : panel.owner->records[index].button.status ? ButtonCondition::pressed
                    : hovered                                   ? ButtonCondition::hovered
                                                                : ButtonCondition::normal;
  shown.stage = dialog.stages[index];
  shown.quick_key = button->quickkey;
  return shown;
}

}  // namespace

renderer::Surface present_match_panel(Runtime& runtime, const Dialog& dialog, const renderer::SourceRect& place) {
  renderer::PresentationHud* painter = match_hud_painter(runtime);
  if (!painter || !dialog.live) return {};
  const auto& root = dialog.root().common;
  renderer::ScreenResources screen;
  screen.layout = dialog.resources.layout;
  std::vector<renderer::ButtonPresentation> buttons;
  // Gadget 0 is the dialog's root, whose own place gives the origin below. Every other gadget gets
  // an entry, labels too.
  for (std::size_t i = 1; i < screen.layout.size(); ++i) {
    const auto& record = dialog.live->panel.owner->records[i];  // where the pointer finds it
    auto& gadget = screen.layout[i].common;
    // Records are relative to the root. A negative x counts as 0, so with the root at 200 a record
    // at -1 lands on 200.
    gadget.xpos = static_cast<i16>(root.xpos + std::max<i32>(record.x, 0));
    gadget.ypos = static_cast<i16>(root.ypos + record.y);
    gadget.width = record.width;
    gadget.height = record.height;
    buttons.push_back(as_shown(dialog, i));
  }
  const auto regions = painter->draw_panel(screen, buttons, {{root.xpos, root.ypos, root.width, root.height}, place},
                                           match_menu_title(runtime));
  if (regions.empty()) return {};
  renderer::Surface picture = regions.front().surface;
  const bool below = &dialog != ui::frontend_dialogs::dialog_top();  // where the button has no layer of its own
  if (below && dialog.in_column) draw_settings_button_below(runtime, picture, place.x, place.y);
  return picture;
}

}  // namespace zq::app
