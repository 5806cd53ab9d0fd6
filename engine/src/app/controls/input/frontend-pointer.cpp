/*
 * Turns motion, buttons and wheel into hovering, selecting and clicking on the screens of the
 * front end. take_frontend_pointer converts the event to frame coordinates, brings the hover up to
 * date, offers the event to the scroll bars and only then calls press or release. A press merely
 * notes the gadget in the frontend view; the click happens on release, if the pointer is still
 * over that gadget. Hovered and selected gadgets are indexes into the current layout, which a
 * click may replace. press_frontend_button makes the same click without a pointer.
 */
#include "app/controls/input/frontend-pointer.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>

#include "app/controls/input/frontend-activation.h"
#include "app/controls/input/input-trace.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/view/pointer/pointer.h"
#include "app/screens/campaign/campaign-panels.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/end-panel.h"
#include "app/screens/frontend/maps/map-list-host.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/widgets/event-conversion.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "app/screens/saves/load-screen.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/gadgets/layout-input.h"

namespace zq::app {
namespace {

// Does not check the index; the callers have to know that it lies within the layout.
const ui::gui_layout::CommonFields& common_of(const FrontendView& view, std::size_t index) {
  return view.resources.layout[index].common;
}

void press(Runtime& runtime, const SDL_MouseButtonEvent& button) {
  FrontendView& view = frontend_view(runtime);
  view.last_button = button.button == SDL_BUTTON_LEFT ? 1 : 2;
  // Cleared first, so a press on an empty place or a grayed button leaves nothing that the release
  // could match.
  view.selected_gadget = FrontendView::none;
  if (const auto hovered = view.hovered_gadget; hovered && *hovered < view.resources.layout.size()) {
    if (frontend_gadget_pressable(runtime, *hovered)) view.selected_gadget = static_cast<i32>(*hovered);
    // The focus stays with the list after the release, unlike the selection.
    if (common_of(view, *hovered).id == ui::gui_layout::kinds::list_box) view.focus_index = static_cast<i32>(*hovered);
  }
  if (runtime.options.trace_input) {
    std::fprintf(stderr, "input down button=%u selected=%d\n", unsigned{button.button}, view.selected_gadget);
  }
}

void choose_map_row(Runtime& runtime, const SDL_MouseButtonEvent& button) {
  select_map_row_at(runtime, button.y);
  // One click only marks the row. The second of a double click goes the way of the LOAD button,
  // activate and then close, unless a dialog is open.
  if (button.clicks < 2 || ui::frontend_dialogs::dialog_top()) return;
  activate(runtime);
  close_map_modal(runtime);
}

// A double click on the list that the screen is about starts what it names; after a mission one click does.
void choose_campaign_row(Runtime& runtime, const std::string& list, const SDL_MouseButtonEvent& button) {
  frontend_view(runtime).focused_list = list;
  const char* own = runtime.state.screen == Screen::new_campaign ? "Campaign" : "Missions";
  // The row is selected in either list, but only the screen's own list goes further: on
  // new_campaign a double click in "Missions" does no more than select.
  if (!select_campaign_list_row(runtime, list, button.y) || list != own) return;
  // Stands before the test of the click count, so after a mission a single click with either
  // button is enough.
  if (runtime.state.screen == Screen::campaign_end) return click_end_panel(runtime, list);
  if (button.clicks > 1 && button.button == SDL_BUTTON_LEFT) start_campaign_setup(runtime);
}

void release(Runtime& runtime, const SDL_MouseButtonEvent& button) {
  FrontendView& view = frontend_view(runtime);
  if (runtime.options.trace_input) {
    std::fprintf(stderr, "input up button=%u released=%s selected=%d\n", unsigned{button.button},
                 view.hovered_gadget ? std::to_string(*view.hovered_gadget).c_str() : "none", view.selected_gadget);
  }
  const auto hovered = view.hovered_gadget;
  if (hovered && *hovered < view.resources.layout.size() && static_cast<i32>(*hovered) == view.selected_gadget) {
    // A copy, not a reference: the handlers below may load another screen, and the layout that
    // holds the name would go with it.
    const std::string name = common_of(view, *hovered).name;
    const Screen screen = runtime.state.screen;
    const bool campaigns =
        screen == Screen::new_campaign || screen == Screen::any_mission || screen == Screen::campaign_end;
    // A list needs the pointer's height to find the row, which activate is not given, so lists are
    // told apart here by screen and name.
    if (screen == Screen::map_selection && name == "MAPNAMES") {
      choose_map_row(runtime, button);
    } else if (campaigns && (name == "Campaign" || name == "Missions")) {
      choose_campaign_row(runtime, name, button);
    } else if (screen == Screen::load_game && name == "GAMES") {
      click_saved_game_row(runtime, button.y, button.clicks > 1 && button.button == SDL_BUTTON_LEFT);
    } else {
      click_selected_frontend_gadget(runtime);
    }
  }
  // Done after every release, clicked or not, so that a release without a press of its own finds
  // nothing selected.
  view.selected_gadget = FrontendView::none;
}

void turn_missions(Runtime& runtime, i32 step) {
  CampaignState& state = campaign_state(runtime);
  // With no titles `last` would be -1, and std::clamp must not be given an upper bound below the
  // lower one.
  if (state.mission_titles.empty()) return;
  const i32 last = static_cast<i32>(state.mission_titles.size()) - 1;
  // Signed arithmetic, so a step back from 0 gives -1 and is clamped to 0 rather than wrapping
  // round. With 5 titles a step on from 4 stays at 4.
  state.selected_mission =
      static_cast<std::size_t>(std::clamp(static_cast<i32>(state.selected_mission) + step, 0, last));
  select_frontend_list_row(runtime, "Missions", state.selected_mission);
}

}  // namespace

void take_frontend_pointer(Runtime& runtime, const SDL_Event& event) {
  SDL_Event converted = event;
  // Without a renderer the coordinates are used as they came. If the conversion fails the event is
  // dropped, since window coordinates would hit the wrong gadget.
  if (runtime.sdl.renderer && !convert_event_to_frame(runtime, converted)) {
    if (runtime.options.trace_input) {
      std::fprintf(stderr, "input coordinate conversion failed: %s\n", SDL_GetError());
    }
    return;
  }
  trace_mouse_input(runtime, converted, "converted");
  const bool moved = event.type == SDL_EVENT_MOUSE_MOTION;
  const f32 x = moved ? converted.motion.x : converted.button.x, y = moved ? converted.motion.y : converted.button.y;
  // Before press and release, as both judge by the hovered gadget.
  update_pointer(runtime, x, y);
  // route_scroll_pointer stands first in the condition so that it gets motion too, which a dragged
  // scroll bar needs; other motion ends here.
  if (route_scroll_pointer(runtime, converted, x, y) || moved) return;
  const SDL_MouseButtonEvent& button = converted.button;
  if (button.button != SDL_BUTTON_LEFT && button.button != SDL_BUTTON_RIGHT) return;
  event.type == SDL_EVENT_MOUSE_BUTTON_DOWN ? press(runtime, button) : release(runtime, button);
}

void turn_wheel(Runtime& runtime, const SDL_Event& event) {
  // Only the direction counts: a turn of 3 up the list moves by one row, and a purely sideways
  // turn gives a step of 0.
  const i32 step = event.wheel.y > 0 ? -1 : event.wheel.y < 0 ? 1 : 0;
  if (runtime.state.screen == Screen::any_mission) turn_missions(runtime, step);
  if (runtime.state.screen == Screen::map_selection) step_map_row(runtime, step);
}

bool frontend_gadget_pressable(Runtime& runtime, std::size_t index) {
  const auto& layout = frontend_view(runtime).resources.layout;
  if (index >= layout.size()) return false;
  // Only buttons can be grayed, so a gadget of another kind is pressable whenever its index is
  // valid.
  const auto* button = std::get_if<ui::gui_layout::ButtonFields>(&layout[index].fields);
  return !button || !button->grayedout;
}

// Back to the skirmish screen after the buttons that choose a map or leave the choice.
void click_selected_frontend_gadget(Runtime& runtime) {
  const FrontendView& view = frontend_view(runtime);
  // Name and screen are read before activate, which may change both. A gadget must be selected, as
  // the index is not checked.
  const std::string name = common_of(view, static_cast<std::size_t>(view.selected_gadget)).name;
  const bool closes = runtime.state.screen == Screen::map_selection && (name == "PREVMENU" || name == "LOAD");
  activate(runtime);
  if (closes) close_map_modal(runtime);
}

// The index has to lie in the current layout. Neither that nor graying is tested here;
// frontend_gadget_pressable answers both.
void press_frontend_button(Runtime& runtime, std::size_t index, bool right) {
  FrontendView& view = frontend_view(runtime);
  const auto hovered = view.hovered_gadget;
  view.last_button = right ? 2 : 1;
  view.selected_gadget = static_cast<i32>(index);
  view.hovered_gadget = index;
  click_selected_frontend_gadget(runtime);
  view.selected_gadget = FrontendView::none;
  // The hover was set to the index for the length of the click. If it has changed since, the old
  // value belongs to a layout that is gone and must not be put back.
  if (view.hovered_gadget != index) return;  // another screen has come
  view.hovered_gadget = hovered;
  refresh_help_text(runtime);
}

}  // namespace zq::app
