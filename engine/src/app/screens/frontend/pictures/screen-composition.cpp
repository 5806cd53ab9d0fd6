/*
 * Draws what the front end shows now into its view's frame. rebuild_surface hands the loading
 * screen and the match to their own drawing, and gives a package that owns the frame one to draw
 * on. For the rest, compose_screen collects the state of buttons and lists and offers it to the
 * presentations first. If they decline, it renders the game's layout and adds scroll bars, sparks,
 * the map's picture or the briefing's text. Each step paints over the one before, so their order
 * is the order of the layers.
 */
#include "app/screens/frontend/pictures/screen-composition.h"

#include <algorithm>
#include <utility>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/battle-panels/loading-screen.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/map-list-host.h"
#include "app/screens/frontend/maps/map-picture.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/frontend/widgets/focus.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "app/screens/saves/load-screen.h"
#include "app/screens/saves/save-load-state.h"
#include "app/screens/text/interface-texts.h"
#include "ui/frontend-renderer/layout-scrolls.h"
#include "ui/frontend-renderer/screen-rendering.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

using present::world_renderer::Surface;
using ui::frontend_renderer::ButtonCondition;
using ui::frontend_renderer::ButtonPresentation;
using ui::frontend_renderer::ListPresentation;

// The first match wins, so a greyed button stays grey under the pointer.
ButtonCondition condition_of(Runtime& runtime, const FrontendView& view, std::size_t index) {
  const auto* button = std::get_if<ui::gui_layout::ButtonFields>(&view.resources.layout[index].fields);
  if (button && button->grayedout) return ButtonCondition::greyed;
  const bool hovered = view.hovered_gadget == index;
  // Pressed only while the pointer is still on the chosen button. Moved away from it, the button
  // looks released, unless its own status holds it down.
  if (hovered && view.selected_gadget == static_cast<i32>(index)) return ButtonCondition::pressed;
  if (button && button->status) return ButtonCondition::pressed;
  // Only screens drawn from a pack tell hovered from normal.
  return hovered && native_frontend_shown(runtime) ? ButtonCondition::hovered : ButtonCondition::normal;
}

// Gives one entry for each gadget, in the layout's order and whatever its kind, so an index means
// the same in both lists.
std::vector<ButtonPresentation> present_buttons(Runtime& runtime, const FrontendView& view) {
  const auto& layout = view.resources.layout;
  const i32 focus = frontend_has_keyboard(runtime) ? frontend_focus(runtime) : FrontendView::none;
  std::vector<ButtonPresentation> buttons(layout.size());
  for (std::size_t i = 0; i < layout.size(); ++i) {
    ButtonPresentation& button = buttons[i];
    const std::string& name = button.gadget = layout[i].common.name;
    button.condition = layout[i].common.active ? condition_of(runtime, view, i) : ButtonCondition::hidden;
    // The three maps go by the gadget's name. Where one has no entry, the button keeps its
    // default.
    if (const auto image = view.images_of.find(name); image != view.images_of.end()) button.sprite = image->second;
    if (const auto frame = view.frames_of.find(name); frame != view.frames_of.end()) button.frame = frame->second;
    if (const auto stage = view.stages_of.find(name); stage != view.stages_of.end()) button.stage = stage->second;
    if (const auto* fields = std::get_if<ui::gui_layout::ButtonFields>(&layout[i].fields))
      button.quick_key = fields->quickkey;
    button.focused = static_cast<i32>(i) == focus;
  }
  return buttons;
}

ListPresentation present_list(Runtime& runtime, const char* name, const std::vector<std::string>& rows,
                              std::size_t selected) {
  // A list for which no first row is known starts at its top.
  return {.gadget = name, .rows = rows, .first = frontend_list_first(runtime, name).value_or(0), .selected = selected};
}

std::vector<ListPresentation> present_lists(Runtime& runtime) {
  const FrontendSession& session = frontend_session(runtime);
  std::vector<ListPresentation> lists;
  if (runtime.state.screen == Screen::map_selection) {
    // The row may be negative, which would turn into a huge number as std::size_t; it is taken as
    // row 0.
    const auto row = static_cast<std::size_t>(std::max<i32>(session.modal_row, 0));
    lists.push_back(present_list(runtime, "MAPNAMES", session.modal_rows, row));
    // Replaces what present_list found, since the list of maps keeps its first visible row
    // elsewhere.
    lists.back().first = map_first_visible(runtime);
  }
  const bool any_mission = runtime.state.screen == Screen::any_mission;
  if (any_mission || runtime.state.screen == Screen::new_campaign) {
    CampaignState& state = campaign_state(runtime);
    // Translated anew at each drawing, so the titles follow the names and the language. Without
    // the clearing they would pile up from frame to frame.
    state.campaign_titles.clear();
    for (const std::string& name : state.campaign_names) state.campaign_titles.push_back(translate_ui(name));
    lists.push_back(present_list(runtime, "Campaign", state.campaign_titles, state.selected_campaign));
    if (any_mission) lists.push_back(present_list(runtime, "Missions", state.mission_titles, state.selected_mission));
  }
  if (runtime.state.screen == Screen::load_game) {
    const SaveLoadState& saves = runtime.save_load.make();
    lists.push_back(present_list(runtime, "GAMES", saves.titles, saves.chosen));
  }
  const EndgameState* endgame = runtime.endgame.get();
  // This list has the same gadget name as the one for any mission, but its rows come from the end
  // of the game. Without rows there is no list at all.
  if (runtime.state.screen == Screen::campaign_end && endgame && !endgame->missions.empty()) {
    lists.push_back(present_list(runtime, "Missions", endgame->missions, campaign_state(runtime).selected_mission));
  }
  return lists;
}

void compose_screen(Runtime& runtime) {
  FrontendView& view = frontend_view(runtime);
  const auto buttons = present_buttons(runtime, view);
  const auto lists = present_lists(runtime);
  // A presentation draws the whole screen, scroll bars included, so the steps below are skipped.
  // Only the saved map is still added to it.
  if (draw_presentation(runtime, buttons, lists)) {
    if (runtime.state.screen == Screen::load_game) draw_saved_map(runtime);
    return;
  }
  using ui::frontend_renderer::PanelPicture;
  // Asked once and used twice: a panel that is rendered alone here has to be put over its parent
  // at the end.
  const bool over_screen = panel_over_screen(view, runtime.state);
  render_screen_into(view.frame, view.resources, buttons, lists,
                     over_screen ? PanelPicture::alone : PanelPicture::in_place);
  if (auto* scrolls = frontend_scrolls(runtime)) {
    // The scroll bars are brought up to date with the layout before they are drawn, or they could
    // stand where gadgets were.
    refresh_layout_scrolls(*scrolls, view.resources.layout);
    draw_layout_scrolls(view.frame, view.resources, view.own_scroll_art, *scrolls);
  }
  if (runtime.state.screen == Screen::main_menu) {
    step_menu_sparks(view.sparks, view.frame, view.resources.background);
  }
  if (runtime.state.screen == Screen::map_selection) draw_map_picture(runtime);
  if (runtime.state.screen == Screen::briefing) draw_briefing_text(runtime);
  // Comes last, so that all that was drawn before goes along with the panel.
  if (over_screen) compose_panel_over_parent(runtime);
}

void clear_frame(Surface& frame) {
  // A frame that already has the canvas's size keeps its pixels. Only one of another size is
  // replaced, by zeros with three bytes for each pixel.
  if (frame.width == canvas_width && frame.height == canvas_height) return;
  frame = {canvas_width, canvas_height, std::vector<u8>(std::size_t{canvas_width} * canvas_height * 3)};
}

}  // namespace

// Loading and match return before the front end's text frame begins, so they don't count as its
// frames and get no cursor from here.
void rebuild_surface(Runtime& runtime) {
  if (runtime.options.windowless_control) return;
  if (runtime.state.screen == Screen::loading) return draw_loading_screen(runtime);
  if (runtime.state.screen == Screen::match) return render_match_surface(runtime);
  begin_interface_text_frame(runtime);
  FrontendView& view = frontend_view(runtime);
  if (frame_owned_by_package(runtime)) {
    clear_frame(view.frame);
  } else if (view.resources.layout.empty()) {
    // With no layout the last frame stays as it was: it isn't counted, and neither packages nor
    // the cursor are drawn on it.
    return;
  } else if (!draw_end_screen_battlefield(runtime)) {
    compose_screen(runtime);
  }
  ++view.frames;
  // Packages draw after the screen so that they lie over it, and the cursor follows so that it
  // lies over both.
  draw_screen_packages(runtime);
  if (!native_frontend_shown(runtime)) tick_and_draw_cursor(runtime);  // else it has a layer of its own
}

// Hides the cursor, rebuilds everything and then restores what was set before, also if it was
// hidden already. The result is a copy, but the view's own frame is left without the cursor until
// the next rebuild. As this is a full pass, the frame counter and the menu's sparks move on too.
Surface frame_without_cursor(Runtime& runtime) {
  bool& shown = game_cursors(runtime).shown;
  const bool before = std::exchange(shown, false);
  rebuild_surface(runtime);
  shown = before;
  return frontend_view(runtime).frame;
}

}  // namespace zq::app
