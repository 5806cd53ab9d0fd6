/*
 * Works the scroll bars and lists of the map selection and the Any Mission screen with made-up
 * pointer and key events. Places are reckoned from the current layout and the bound scroll bars,
 * then moved by the panel's origin into the frame. After each event the check compares the knob,
 * the first visible row and the chosen entry. The front end's clock is held for the whole time and
 * moves on only with the check's own ticks.
 */
#include "app/checks/scroll-bar-check.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <stdexcept>
#include <string>

#include "app/campaign/campaign-state.h"
#include "app/checks/synthetic-clicks.h"
#include "app/frontend/frontend-session.h"
#include "app/frontend/frontend-view.h"
#include "app/frontend/map-list-host.h"
#include "app/frontend/menu-widget-host.h"
#include "app/frontend/panel-placement.h"
#include "app/frontend/screen-loading.h"
#include "app/frontend/scroll-bindings.h"
#include "app/output/ppm.h"
#include "app/runtime/runtime.h"

namespace zq::app {
namespace {

using ui::gui_input::ScrollArea;
using ui::gui_input::ScrollBar;

constexpr i32 into_row = 20;  // pixels from a list's left edge

void require(bool fulfilled, const std::string& text) {
  if (!fulfilled) throw std::runtime_error("scroll bar check: " + text);
}

void tell(const std::string& text) { std::printf("scroll bar check: %s\n", text.c_str()); }

// Keeps only the runtime and the clock. Bars and lists are looked up by name at each use, as they
// belong to the screen that is open.
struct ScrollBarCheck {
  Runtime& runtime;
  u32 clock = 1000;  // of the front end, which the check holds

  // The reference leads into the bound bars of the present screen, so it shows later changes of
  // the knob but must not be kept across a change of screen.
  const ScrollBar& bar(const std::string& name) {
    if (const auto* scrolls = frontend_scrolls(runtime)) {
      for (const auto& bound : scrolls->bars) {
        if (frontend_view(runtime).resources.layout[bound.gadget].common.name == name) return bound.bar;
      }
    }
    throw std::runtime_error("scroll bar check: " + name + " is not a bound scroll bar");
  }

  // From the layout's coordinates to those of the frame.
  MapPoint on_frame(i32 x, i32 y) {
    const PanelOrigin origin = panel_origin(runtime);
    return {x + origin.x, y + origin.y};
  }
  void tick() {
    // Each tick adds one to the held clock, so what the scroll bars do does not depend on how fast
    // the check runs.
    frontend_view(runtime).held_clock = ++clock;
    tick_scroll_bars(runtime);
  }

  // The distance runs along the bar's own direction, in pixels of the layout. Both ends are worked
  // out before the first event, since the knob's place changes with the drag.
  void drag_knob(const std::string& name, i32 distance) {
    const ScrollBar& moved = bar(name);
    const Rect32 knob = scroll_knob_rect(moved);
    const i32 x = (knob.left + knob.right) / 2, y = (knob.top + knob.bottom) / 2;
    const MapPoint from = on_frame(x, y),
                   to = moved.horizontal() ? on_frame(x + distance, y) : on_frame(x, y + distance);
    send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, from);
    send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, from, SDL_BUTTON_LEFT);
    send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, to);
    // The tick comes while the button is still down, so that the drag takes effect before the
    // release ends it.
    tick();
    send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_UP, to, SDL_BUTTON_LEFT);
  }
  void click_arrow(const std::string& name, bool forward) {
    const ScrollArea arrow = forward ? bar(name).forward : bar(name).back;
    click_check_point(runtime, on_frame(arrow.x + arrow.width / 2, arrow.y + arrow.height / 2));
  }

  i32 row_height(const std::string& list) {
    const auto* gadget = widget(runtime, list);
    const auto* scrolls = frontend_scrolls(runtime);
    require(gadget && scrolls, "there is no list " + list);
    for (const auto& bound : scrolls->lists) {
      // A bound list knows its gadget by index, so the two are matched by comparing addresses in
      // the same layout.
      if (&frontend_view(runtime).resources.layout[bound.gadget] == gadget) {
        return scroll_list_pitch(bound.list, scrolls->line);
      }
    }
    throw std::runtime_error("scroll bar check: " + list + " is not a bound list");
  }
  // Counts from the first visible row, not from the start of the list. With a pitch of 16 and a
  // list at 100, row 2 is clicked at 100 + 32 + 8 + 2 = 142, before the panel's origin is added.
  MapPoint row_of(const std::string& list, i32 row) {
    const i32 pitch = row_height(list);
    const auto& common = widget(runtime, list)->common;
    return on_frame(common.xpos + into_row, common.ypos + row * pitch + pitch / 2 + 2);
  }

  void keep_picture(const char* name) {
    const std::filesystem::path folder = "local/reports";
    std::filesystem::create_directories(folder);
    // The cursor is left out, so the picture does not depend on where the last click was.
    write_ppm(folder / (std::string{"native-scroll-bars-"} + name + ".ppm"), frame_without_cursor(runtime));
  }

  void maps();
  void missions();
  void campaigns();
};

void ScrollBarCheck::maps() {
  for (const char* button : {"SINGLE", "Skirmish"}) exercise_click(runtime, button);
  require(runtime.state.screen == Screen::skirmish, "Skirmish did not open SKIRMISH.GUI");
  exercise_click(runtime, "SelectMap");
  // A reference, so the chosen row read further down is the one after the click.
  const FrontendSession& session = frontend_session(runtime);
  const std::size_t maps = session.modal_maps.size();
  require(runtime.state.screen == Screen::map_selection && maps, "Select Map did not open SELMAP.GUI with maps");
  // A list that fits on one page has no bar to move, and then only the opening of the screen is
  // checked.
  if (scroll_takes_input(bar("SLIDER"))) {
    keep_picture("selmap");
    // The whole track is farther than the knob can go, so it must stop at its end.
    drag_knob("SLIDER", bar("SLIDER").track.height);
    const std::size_t last_page = map_first_visible(runtime);
    // The knob counts from 0, so its last place is range - 1: with a range of 10, that is 9.
    require(last_page && bar("SLIDER").knob_pos == bar("SLIDER").range - 1,
            "dragging SLIDER's knob to its end did not show the last page of maps");
    click_check_point(runtime, row_of("MAPNAMES", 0));
    // The chosen row is counted over the whole list, so the first row on the page must give the
    // number of the first visible map.
    require(session.modal_row == static_cast<i32>(last_page),
            "a click on the last page's first row did not pick map " + std::to_string(last_page));
    click_arrow("SLIDER", false);
    // The knob must go back by exactly one place, while the list may stay where it is, as one
    // place of the knob need not amount to a whole row.
    require(map_first_visible(runtime) <= last_page && bar("SLIDER").knob_pos == bar("SLIDER").range - 2,
            "the up arrow did not scroll the list back with the knob");
    keep_picture("selmap-end");
  }
  close_map_modal(runtime);
  tell("SELMAP.GUI's list of " + std::to_string(maps) + " maps scrolls with its knob");
}

void ScrollBarCheck::missions() {
  load(runtime, Screen::any_mission);
  require(runtime.state.screen == Screen::any_mission, "Any Mission did not open NEWGAME.GUI");
  const CampaignState& state = campaign_state(runtime);
  const std::size_t missions = state.mission_titles.size();
  // The later steps need a list long enough to scroll, so a game with too few missions fails here
  // with their number in the text.
  require(missions >= 4 && scroll_takes_input(bar("MissionsKnob")),
          "MissionsKnob is not shown bound between its arrows over " + std::to_string(missions) + " missions");
  drag_knob("MissionsKnob", bar("MissionsKnob").track.height);
  const std::size_t first = frontend_list_first(runtime, "Missions").value_or(0);
  require(first && first < missions, "dragging MissionsKnob to its end did not show the last missions");
  // Turns the last mission into a visible row: with 25 missions and 15 as the first one shown, it
  // is row 9.
  click_check_point(runtime, row_of("Missions", static_cast<i32>(missions - first) - 1));
  require(state.selected_mission == missions - 1, "a click on the list's last row did not pick the last mission");
  keep_picture("anymsn");
  // Relies on the click above, which chose the last mission in this list; the key must then move
  // the choice up by one.
  press_check_key(runtime, SDLK_UP);
  require(state.selected_mission == missions - 2, "Up did not select the mission above the last one");

  const MapPoint row = row_of("Missions", 0);
  click_check_point(runtime, row);
  // SDL gives the number of clicks with each button event, so a double-click is a plain click
  // followed by a press and release that carry a 2.
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, row, SDL_BUTTON_LEFT, 2);
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_UP, row, SDL_BUTTON_LEFT, 2);
  require(runtime.state.screen == Screen::briefing && state.selected_mission == first,
          "a double-click on a mission's row did not open its briefing");
  tell("NEWGAME.GUI's list of " + std::to_string(missions) +
       " missions scrolls with its knob, steps with Up and starts on a double-click");
}

void ScrollBarCheck::campaigns() {
  load(runtime, Screen::any_mission);
  const CampaignState& state = campaign_state(runtime);
  const std::size_t first = frontend_list_first(runtime, "Campaign").value_or(0);
  // Down needs a campaign below the first visible one. If there is none, this part is told as left
  // out and does not fail.
  if (first + 1 >= state.campaign_names.size()) return tell("the game has too few campaigns for their list");
  click_check_point(runtime, row_of("Campaign", 0));
  require(state.selected_campaign == first && state.mission_titles.size() > 1,
          "a click on the Campaign list's first row did not list that campaign's missions");
  // The second mission is chosen and not the first, so that a list set back to its start by the
  // next click on the campaign would be noticed.
  click_check_point(runtime, row_of("Missions", 1));
  require(state.selected_mission == 1, "a click on the second mission did not pick it");
  click_check_point(runtime, row_of("Campaign", 0));
  require(state.selected_campaign == first && state.selected_mission == 1,
          "a click on the selected campaign did not keep the chosen mission");
  press_check_key(runtime, SDLK_DOWN);
  // The last pointer click was on the Campaign list, so the key has to move the campaign and not
  // the mission.
  require(state.selected_campaign == first + 1, "Down on the Campaign list did not load the campaign below");
  tell("Any Mission's Campaign list takes the focus and steps from '" + state.campaign_names[first] + "' to '" +
       state.campaign_names[first + 1] + "'");
}

}  // namespace

void check_scroll_bars(Runtime& runtime) {
  ScrollBarCheck check{runtime};
  // Holds the clock before the first click is sent.
  check.tick();
  // Has to come first, as it clicks its way from the main menu, while the other two load their
  // screen themselves.
  check.maps();
  check.missions();
  check.campaigns();
  // Gives the front end its own clock back once the last check is through.
  frontend_view(runtime).held_clock.reset();
}

}  // namespace zq::app
