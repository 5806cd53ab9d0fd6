/*
 * Works scroll bars and lists with synthetic pointer events and keys, then compares knob
 * positions, first visible rows and selections with the live state of the program. The cases share
 * one runtime and depend on their order: the volume case needs the sound page opened before it,
 * and its CANCEL returns to the single player screen from which the map list is reached. The front
 * end's clock is held meanwhile, so that held presses repeat by counted ticks and not by the speed
 * of the machine. A condition that does not hold ends the run, while a finished case tells one
 * line.
 */
#include "checks/front-end/scroll-bar-check.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/map-list-host.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "base/ascii.h"
#include "checks/front-end/check-scrolling.h"
#include "checks/front-end/screen-driver.h"
#include "checks/reports.h"

namespace zq::app {
namespace {

using ui::gui_input::ScrollBar;

// The value that the far end of FXVOL stands for when its knob is turned into a volume.
constexpr u32 loudest = 64;

// The knob of a list, as long as the part of it that is seen.
i32 knob_length(i32 rows, i32 count, i32 track) { return std::max(rows * track / count, 10); }

// The driver is a private base, so its hands and eyes serve the cases in here and callers see just
// run(). Methods that send events can still be const, because they change the runtime behind a
// reference and not this object.
class ScrollBarCheck : ScreenDriver {
 public:
  explicit ScrollBarCheck(Runtime& program) : ScreenDriver(program, "scroll bar check") {}

  void run() {
    require(runtime.sdl.renderer && runtime.sdl.window, "needs the SDL presenter");
    std::filesystem::create_directories(report_folder);
    // From here pass_ticks alone moves this clock on. It dereferences held_clock, so the cases
    // have to run before the reset below.
    frontend_view(runtime).held_clock = 1000;
    open_sound_page();
    move_volume();
    maps();
    missions();
    campaigns();
    frontend_view(runtime).held_clock.reset();
  }

 private:
  // A reference to the live bar: the cases keep it across events and read the new knob_pos through
  // it without looking the bar up again.
  const ScrollBar& bar(const char* name) const { return check_scroll_bar(runtime, name); }
  i32 volume() const { return frontend_session(runtime).preferences.fx_volume; }

  bool volume_follows_knob() const {
    // A copy, so that setting its maximum for the conversion leaves the bar on the screen as it
    // is.
    ScrollBar slider = bar("FXVOL");
    slider.maximum = loudest;
    return static_cast<i32>(scroll_value(slider)) == volume();
  }

  // Leaves the button down. The caller lets ticks go by and has to end the press with let_go, or
  // the next case would begin in the middle of a hold.
  void hold(MapPoint at) const {
    send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, at);
    send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, at, SDL_BUTTON_LEFT);
  }
  void let_go(MapPoint at) const { send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_UP, at, SDL_BUTTON_LEFT); }

  void pass_ticks(i32 ticks) const {
    for (; ticks > 0; --ticks) {
      // The clock moves before the bars are ticked, so n rounds show them n successive times. A
      // bare tick_scroll_bars, as after hold, ticks them at the time of the press itself.
      ++*frontend_view(runtime).held_clock;
      tick_scroll_bars(runtime);
    }
  }

  void keep_picture(const char* name) const {
    write_ppm(report_folder / joined("native-scroll-bars-", name, ".ppm"), frame());
  }

  bool campaign_loaded(std::size_t row) const {
    // Selecting a row is not enough: a campaign must also be loaded, and its name must match the
    // one listed in that row. The null test comes before the name is dereferenced.
    const CampaignState& state = campaign_state(runtime);
    const std::string* name = campaign_name_if_loaded(&state.campaign);
    return state.selected_campaign == row && name && base::same_letters(*name, state.campaign_names[row]);
  }

  void open_sound_page();
  void move_volume();
  void maps();
  void missions();
  void campaigns();
};

// The button "Options" belongs to the engine's settings; the game's own pages are opened by hand.
void ScrollBarCheck::open_sound_page() {
  exercise_click(runtime, "SINGLE");
  load(runtime, Screen::options);
  exercise_click(runtime, "SOUND");
  require_screen(Screen::sound, "SOUND did not open its panel");
  // Clicks through the sound modes until one enables the effects slider, three at most, and looks
  // the bar up anew after each click.
  for (i32 tries = 0; tries < 3 && bar("FXVOL").disabled; ++tries) exercise_click(runtime, "MODE");
  const ScrollBar& slider = bar("FXVOL");
  require(!slider.disabled, "FXVOL stays grayed whatever the sound mode");
  const auto& track = slider.track;
  // The parts adjoin without a gap: the back arrow covers 276 to 285, where the track begins, and
  // 285 + 103 = 388 is where the forward arrow begins.
  require(track.x == 285 && track.y == 172 && track.width == 103 && track.height == 16 && slider.back.x == 276 &&
              slider.back.width == 9 && slider.forward.x == 388 && slider.range == 89 && slider.knob_size == 10 &&
              slider.art == ui::gui_input::ScrollArt::shared && slider.frame_base == 10,
          "FXVOL is not bound between its arrows at 285,172, 103 pixels long with 89 positions");
  require(volume_follows_knob(), joined("FXVOL's knob does not stand for the saved volume ", volume()));
  require(knob_drawn(runtime, frame(), slider), "FXVOL's knob is not drawn where it stands");
  keep_picture("sound");
}

void ScrollBarCheck::move_volume() {
  // Read before the first drag, because the volume follows the knob at once and CANCEL has to
  // bring this value back.
  const i32 saved = volume();
  const ScrollBar& slider = bar("FXVOL");
  // The distance is relative, so the knob ends at 40 wherever the saved volume had put it,
  // provided that it moves one position for each pixel.
  drag_check_knob(runtime, "FXVOL", 40 - slider.knob_pos);
  require(slider.knob_pos == 40 && volume_follows_knob(),
          "a drag did not move FXVOL's knob pixel for pixel to position 40 and set the volume");

  // Both points lie in the track, 172 to 188 high, near its two ends. With the knob around 40 they
  // are clear of it on either side, so a press there does not grab it.
  const MapPoint right_of_knob{383, 180}, left_of_knob{287, 180};
  hold(right_of_knob);
  require(slider.knob_pos == 40, "a press beside the knob moved it at once");
  let_go(right_of_knob);
  require(slider.knob_pos == 41 && volume_follows_knob(),
          "a click beside FXVOL's knob did not step it one position toward the pointer");
  // Six ticks are sent, the first at the unchanged clock, and five steps are expected: 41 - 5 =
  // 36. The release then adds the step that a short click makes, which gives 35.
  hold(left_of_knob);
  tick_scroll_bars(runtime);
  pass_ticks(5);
  require(slider.knob_pos == 36, "a held press did not step FXVOL's knob once a tick");
  let_go(left_of_knob);
  require(slider.knob_pos == 35, "the release did not step FXVOL's knob once more");

  const MapPoint arrow{slider.forward.x + slider.forward.width / 2, slider.forward.y + slider.forward.height / 2};
  // Unlike the track, an arrow steps on the press: 35 to 36. After 14 ticks the knob must still be
  // there; the 15th and 16th add one step each, which makes 38.
  hold(arrow);
  require(slider.knob_pos == 36, "the forward arrow did not step the knob at once");
  tick_scroll_bars(runtime);
  pass_ticks(14);
  require(slider.knob_pos == 36, "a held arrow repeated before 15 ticks");
  pass_ticks(2);
  require(slider.knob_pos == 38, "a held arrow did not repeat once a tick after 15 ticks");
  let_go(arrow);
  // The knob goes from 38 to 37, which also shows that letting go of the forward arrow added no
  // step of its own.
  click_check_arrow(runtime, "FXVOL", false);
  require(slider.knob_pos == 37 && volume_follows_knob(),
          "the back arrow did not step the knob back and set the volume");

  exercise_click(runtime, "CANCEL");
  require(runtime.state.screen == Screen::single_player && volume() == saved,
          "CANCEL did not put the effects volume back");
  tell("SOUND's FXVOL steps, drags, holds and repeats as in 3.1c");
}

void ScrollBarCheck::maps() {
  constexpr i32 rows = 12, track = 183;
  exercise_click(runtime, "Skirmish");
  require_screen(Screen::skirmish, "Skirmish did not open SKIRMISH.GUI");
  exercise_click(runtime, "SelectMap");
  const FrontendSession& session = frontend_session(runtime);
  // When all maps fit into the 12 rows, hidden is zero or negative. The slider must then be
  // inactive, and the scrolling below is left out.
  const auto count = static_cast<i32>(session.modal_maps.size()), hidden = count - rows;
  require(runtime.state.screen == Screen::map_selection && count, "Select Map did not open SELMAP.GUI with maps");
  const ScrollBar& slider = bar("SLIDER");
  require(slider.track.height == track && slider.active == (hidden > 0),
          joined("SELMAP.GUI's SLIDER does not show exactly when ", count, " maps overflow the list's 12 rows"));
  if (hidden > 0) {
    const auto first = [this] { return static_cast<i32>(map_first_visible(runtime)); };
    // With 40 maps the knob is 12 * 180 / 40 = 54 pixels long and the range 180 - 54 = 126, so its
    // positions run from 0 to 125. A very long list stops the knob at 10 pixels.
    const i32 knob = knob_length(rows, count, track - 3);
    require(slider.knob_size == knob && slider.range == track - 3 - knob,
            joined("SLIDER's knob is not 12/", count, " of 180 pixels"));
    require(knob_drawn(runtime, frame(), slider), "SLIDER's knob is not drawn where it stands");
    keep_picture("selmap");
    // The whole track is farther than the knob can go, so this also tests that it stops at its
    // last position, range - 1.
    drag_check_knob(runtime, "SLIDER", track);
    require(slider.knob_pos == slider.range - 1 && first() == hidden,
            "dragging SLIDER's knob to its end did not show the last page of maps");
    require(bound_list(runtime, "MAPNAMES"), "SELMAP.GUI has no MAPNAMES");
    // Row numbers count from the start of the list, not of the page. Row `hidden` is in sight
    // because the drag has brought it to the top.
    click_check_point(runtime, list_row_point(runtime, "MAPNAMES", hidden));
    require(session.modal_row == hidden, joined("a click on the last page's first row did not pick map ", hidden));
    click_check_arrow(runtime, "SLIDER", false);
    // The first row is the knob's share of the hidden rows, rounded down. With 40 maps, 28 are
    // hidden, and position 124 of 125 gives 28 * 124 / 125 = 27.
    require(slider.knob_pos == slider.range - 2 && first() == hidden * slider.knob_pos / (slider.range - 1),
            "the up arrow did not scroll the list back with the knob");
    keep_picture("selmap-end");
  }
  close_map_modal(runtime);
  tell(joined("SELMAP.GUI's list of ", count, " maps scrolls with its knob"));
}

void ScrollBarCheck::missions() {
  constexpr i32 rows = 3, track = 54;
  load(runtime, Screen::any_mission);
  require_screen(Screen::any_mission, "Any Mission did not open NEWGAME.GUI");
  discover_campaigns(runtime);  // the first one listed may be short
  const CampaignState& state = campaign_state(runtime);
  const auto count = static_cast<i32>(state.mission_titles.size()), hidden = count - rows;
  const auto selected = [&state] { return static_cast<i32>(state.selected_mission); };
  const ScrollBar& knob = bar("MissionsKnob");
  // Here the list has to overflow; with three missions or fewer the case fails instead of being
  // skipped.
  require(hidden > 0 && knob.active && knob.track.height == track && knob.track.y == 398,
          joined("MissionsKnob is not shown bound between its arrows over ", count, " missions"));
  // With 10 missions the knob is 3 * 51 / 10 = 15 pixels long and the range 36. From 16 missions
  // on the minimum of 10 pixels applies.
  const i32 length = knob_length(rows, count, track - 3);
  require(knob.knob_size == length && knob.range == track - 3 - length,
          joined("MissionsKnob's knob is not 3/", count, " of 51 pixels"));
  const auto* list = bound_list(runtime, "Missions");
  require(list, "NEWGAME.GUI has no Missions list");
  drag_check_knob(runtime, "MissionsKnob", track);
  // The surface is composed anew before list->top is read, so that the list has been laid out with
  // the knob where the drag left it.
  rebuild_surface(runtime);
  require(list->top == hidden, "dragging MissionsKnob to its end did not show the last missions");
  click_check_point(runtime, list_row_point(runtime, "Missions", count - 1));
  require(selected() == count - 1, "a click on the list's last row did not pick the last mission");
  keep_picture("anymsn");
  key_down({SDLK_UP});
  // The last page holds the rows count - 3 to count - 1, so the row above the last is still in
  // sight and the list must not scroll.
  require(selected() == count - 2 && list->top == hidden, "Up did not select the mission above the last one");
  // Row `hidden` is not the selected one, which is count - 2. The briefing's mission index
  // therefore shows that the double-click chose the row under the pointer.
  click_at(list_row_point(runtime, "Missions", hidden), SDL_BUTTON_LEFT, 2);
  require(runtime.state.screen == Screen::briefing && campaign_mission_index(&state.campaign) == hidden,
          "a double-click on a mission's row did not open its briefing");
  tell(joined("NEWGAME.GUI's list of ", count,
              " missions scrolls with its knob, steps with Up and starts on a double-click"));
}

void ScrollBarCheck::campaigns() {
  // The missions case ends in a briefing, so the screen has to be loaded again.
  load(runtime, Screen::any_mission);
  require_screen(Screen::any_mission, "Any Mission did not open NEWGAME.GUI again");
  require(bound_list(runtime, "Campaign") && bound_list(runtime, "Missions"),
          "NEWGAME.GUI has no Campaign or Missions list");
  const CampaignState& state = campaign_state(runtime);
  // With the list at its top there is no row above, and Up is expected to stay on row 0. Otherwise
  // `above` is the row before the first one shown.
  const std::size_t first = *frontend_list_first(runtime, "Campaign"), above = first ? first - 1 : 0;
  // Makes sure that above + 1 is a valid campaign for the Down key and for the names told at the
  // end.
  require(first + 1 < state.campaign_names.size(),
          "Any Mission's Campaign list is not bound over two campaigns or more");
  const MapPoint first_row = list_row_point(runtime, "Campaign", static_cast<i32>(first));
  click_check_point(runtime, first_row);
  require(campaign_loaded(first) && state.mission_titles.size() > 1,
          "a click on the Campaign list's first row did not list that campaign's missions");
  click_check_point(runtime, list_row_point(runtime, "Missions", 1));
  require(state.selected_mission == 1, "a click on the second mission did not pick it");
  // Clicks the same campaign again. If that loaded it anew, the selection would fall back from
  // mission 1 to mission 0.
  click_check_point(runtime, first_row);
  require(state.selected_campaign == first && state.selected_mission == 1,
          "a click on the selected campaign did not keep the chosen mission");
  // That click also moved the focus from the missions to the campaigns, so Up must change the
  // campaign and reset both the selected mission and the first row shown.
  key_down({SDLK_UP});
  require(
      state.selected_campaign == above && state.selected_mission == 0 && frontend_list_first(runtime, "Missions") == 0u,
      "Up on the Campaign list did not refill the Missions list from its first row");
  key_down({SDLK_DOWN});
  require(campaign_loaded(above + 1), "Down on the Campaign list did not load the campaign below");
  tell(joined("Any Mission's Campaign list takes the focus and steps from '", state.campaign_names[above], "' to '",
              state.campaign_names[above + 1], "'"));
}

}  // namespace

void check_scroll_bars(Runtime& runtime) { ScrollBarCheck{runtime}.run(); }

}  // namespace zq::app
