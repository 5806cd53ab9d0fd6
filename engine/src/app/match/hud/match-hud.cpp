/*
 * Draws the interface of a match each frame and finds the gadget under the pointer. draw_match_hud
 * settles the state of the page, derives a look for each button, renders the column and bars, and
 * then adds its overlays in two passes, first on that picture and then on the battlefield's. Both
 * halves share the HUD page: hover_match_hud stores the hovered gadget there, and the button
 * conditions read it at the next drawing. enter_match_hud has to load the side's look before
 * either is of use.
 */
#include "app/match/hud/match-hud.h"

#include <algorithm>
#include <cstdio>

#include "app/core/runtime/runtime.h"
#include "app/match/battle-panels/kill-board.h"
#include "app/match/battle-panels/message-log.h"
#include "app/match/battle-panels/resource-panel.h"
#include "app/match/battle-panels/status-line.h"
#include "app/match/battle-panels/status-panel.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/hud/extension-overlay.h"
#include "app/match/hud/high-resolution/hud-presentation.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/hud-strips.h"
#include "app/match/hud/profile-bars.h"
#include "app/match/hud/resource-readout.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/hud/talk-panel.h"
#include "app/match/hud/unit-panel.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera/shared-cameras.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/radar.h"
#include "app/screens/campaign/campaign-state.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/frontend-renderer/screen-rendering.h"
#include "ui/gadgets/layout-input.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using ui::frontend_renderer::ButtonCondition;
using ui::frontend_renderer::ButtonPresentation;

namespace kinds = ui::gui_layout::kinds;

// A button with a status frame is neither greyed nor hidden here. It looks pressed while it is
// held with the pointer still on it, so dragging off releases the look, or while its command is
// lit.
ButtonCondition match_button_condition(Runtime& runtime, std::size_t gadget, bool shows_status) {
  const HudPage& page = hud_page(runtime);
  if (!shows_status && page.states[gadget].grayedout) return ButtonCondition::greyed;
  if (!shows_status && mission_button_hidden(campaign_state(runtime), page.resources.layout[gadget].common.name))
    return ButtonCondition::hidden;
  const bool held = page.pressed == gadget && page.hovered == gadget;
  return held || match_command_lit(runtime, gadget) ? ButtonCondition::pressed : ButtonCondition::normal;
}

// The cases are tried in order: a blank page hides every button, then a greyed picture wins over a
// status frame. Gadget 0 is left out, as are gadgets that aren't buttons.
std::vector<ButtonPresentation> buttons_of(Runtime& runtime) {
  std::vector<ButtonPresentation> buttons;
  const auto& gadgets = hud_gadgets(runtime);
  for (std::size_t i = 1; i < gadgets.size(); ++i) {
    if (gadgets[i].common.id != kinds::button) continue;
    ButtonPresentation& button = buttons.emplace_back();
    button.gadget = gadgets[i].common.name;
    if (hud_page(runtime).blank) {
      button.condition = ButtonCondition::hidden;
      continue;
    }
    if (const auto greyed = greyed_picture_frame(hud_page(runtime), i)) {
      button.condition = ButtonCondition::greyed;
      button.frame = greyed;
      continue;
    }
    const auto status = match_status_frame(hud_page(runtime), i);
    button.condition = match_button_condition(runtime, i, status.has_value());
    button.frame = status;
    // The stage follows the status frame, so both name the same picture. Without a status the
    // stage keeps its default.
    if (status) button.stage = status;
  }
  return buttons;
}

void draw_build_captions(Runtime& runtime) {
  if (match_menu_shown(runtime)) return;
  // Comes before the captions are read, since they are taken from the page it refreshes. Caption i
  // belongs to gadget i of the layout.
  refresh_build_page(runtime, false);
  const HudPage& page = hud_page(runtime);
  for (std::size_t i = 0; i < page.captions.size(); ++i) {
    const auto& common = page.resources.layout[i].common;
    if (common.active) draw_hud_label(runtime, common.xpos + 4, common.ypos + 4, page.captions[i], hud_colour::label);
  }
}

}  // namespace

void enter_match_hud(Runtime& runtime) {
  runtime.hud_page.reset();
  load_side_hud(runtime);
  // The count is that of the view's table, so the look's table must hold at least as many entries.
  // It runs after load_side_hud, which brings in the look.
  std::copy_n(hud_look(runtime).interface.begin(), runtime.view->interface_colours.size(),
              runtime.view->interface_colours.begin());
  load_match_chrome(runtime);
  show_match_orders_page(runtime);
}

void draw_match_hud(Runtime& runtime) {
  HudPage& page = hud_page(runtime);
  if (!runtime.match || page.side.empty()) return;
  if (ui::frontend_dialogs::dialog_count()) page.hovered.reset();  // the pointer is theirs
  follow_shared_cameras(runtime);
  extend_match_bars(page, runtime.layout);
  // The menu is looked into only when it is shown; the order of the two tests matters.
  const bool menu_in_its_place = match_menu_shown(runtime) && runtime.menus.get()->column;
  // The page is blanked while a menu stands in the column, or when the plain column has no primary
  // unit. It has to happen before buttons_of, which hides the buttons of a blank page.
  blank_match_page(page,
                   menu_in_its_place || (page.kind == SidePage::column && pointer_state(runtime).primary_unit == 0));
  MatchPictures& pictures = match_pictures(runtime);
  std::vector<ButtonPresentation> buttons = buttons_of(runtime);
  // Starts the frame's notes, so it must precede everything that records fills, texts or pictures.
  begin_match_hud_presentation(runtime);
  ui::frontend_renderer::render_screen_into(pictures.hud, page.resources, buttons, {});
  // match_hud_strips reads this value, so placing the strips and finding the pointer's source
  // point both depend on it.
  pictures.side_page = match_side_page_scale(page, runtime.layout);

  paint_on(runtime, PaintLayer::source);
  blit_match_minimap(runtime);
  draw_shared_camera_rectangles(runtime);
  // Covers columns 0 to 127 and rows 128 to 479, the column below its top 128 rows, when no unit
  // is selected. It precedes the panels, which paint over it.
  if (pointer_state(runtime).primary_unit == 0 && !match_menu_shown(runtime))
    fill_hud_rect(runtime, {0, 128, 128, 352}, game_colour(10));
  draw_unit_panel(runtime);
  draw_resource_readout(runtime);
  // The kept picture must lack the captions, so it is taken just before they are drawn.
  keep_match_hud_presentation_pictures(runtime);
  draw_build_captions(runtime);
  call_hook_or_report(runtime.extension, &Extension::draw_match_hud, hook_error_report(runtime), runtime);
  draw_chat_entry(runtime);
  // Closes the notes of the frame, and takes the buttons for good; they must not be read after
  // this. Nothing painted from here on goes on the column's picture.
  draw_match_hud_presentation(runtime, std::move(buttons));

  paint_on(runtime, PaintLayer::canvas);
  draw_status_panel(runtime);  // over the battlefield, which would hide it on the other layer
  draw_match_kill_board(runtime);
  draw_resource_panel_overlay(runtime);
  draw_clock_line(runtime);
  draw_match_message_log(runtime);
  draw_status_line(runtime);
  draw_extension_overlay(runtime);
  draw_risen_chat_line(runtime);
  draw_unit_info_panel(runtime);
  draw_profile_bars(runtime);
}

void hover_match_hud(Runtime& runtime, f32 x, f32 y) {
  HudPage& page = hud_page(runtime);
  page.hovered.reset();
  if (page.file.empty() || outcome_title_shown(runtime)) return;
  // Gadgets lie in points of the interface's picture, so the canvas point is mapped back first.
  // Beside a pressed page it becomes (-1, -1).
  const auto point = hud_source_point(runtime, static_cast<i32>(x), static_cast<i32>(y));
  const auto& gadgets = page.resources.layout;
  const auto hit = ui::gui_input::hit_test(gadgets, -1, point.x, point.y);
  if (hit && match_gadget_usable(runtime, *hit)) {
    page.hovered = hit;
    return;
  }
  // When the first hit can't be used, a usable button may still lie at the same point. The search
  // runs from the last gadget down to 1, so later ones win and the root is never taken.
  for (std::size_t i = gadgets.size(); i-- > 1;) {
    const auto area = ui::gui_input::gadget_geometry(gadgets, i);
    if (gadgets[i].common.id != kinds::button || !gadgets[i].common.active || !area ||
        !base::geometry::rect_contains_point(&*area, point.x, point.y) || !match_gadget_usable(runtime, i)) {
      continue;
    }
    page.hovered = i;
    return;
  }
}

}  // namespace zq::app
