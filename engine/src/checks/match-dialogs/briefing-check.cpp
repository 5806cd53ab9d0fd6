// A mission's briefing, read again from the menu of its match: it fills the window, turns its pages, and every way out
// of it finds the match as it was.
#include <algorithm>
#include <iostream>

#include "app/drawing/output/captures/ppm.h"
#include "app/match/view/selection/commander-selection.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/mission-start.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "checks/aspects/native-aspects.h"
#include "checks/match-dialogs/dialog-driver.h"
#include "checks/match-dialogs/match-dialog-check.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

// Counted from 0, so it needs at least three mission files, and the failure text calls it mission
// 3.
constexpr std::size_t mission = 2;

// One reader serves one window: the constructor starts the mission and notes the state of the
// match, and run() then reads the briefing and compares that state after each step. run() relies
// on everything the constructor has set up.
class BriefingReader : DialogDriver {
 public:
  BriefingReader(Runtime& program, MapSize window) : DialogDriver(program, "match briefing check"), window_(window) {
    // The window is sized before the match starts, so that the match is laid out for it; the
    // canvas is compared with the window just below.
    leave_and_resize(window);
    start_mission();
    const MapSize canvas{runtime.layout.canvas_width, runtime.layout.canvas_height};
    require(canvas.width == window.width && canvas.height == window.height,
            "check could not size the match canvas to " + label(window));
    // Comes after the mission has started, when first_line_ is already noted. Text is only added
    // at the end, so the first line still holds.
    lengthen_briefing();
    select_local_commander(runtime);
    // Taken last, once the commander is selected. With an empty selection the later comparisons
    // could not show that reading keeps it.
    held_ = held();
    require(!held_.selection.empty(), "could not select a real local commander before pausing");
  }

  void run() {
    show_match_pause_menu(runtime);
    check_leading_buttons();
    // Without a briefing picture only the refusal can be checked, and the run ends there.
    if (!in_high_resolution_) return find_it_unavailable();
    open();
    const Surface shown = check_picture();
    check_controls();
    turn_pages();
    // Sent as repeats, as from a key still held since before the briefing opened. Such a key must
    // not close it, while a fresh press of the same keys must, as leave_in_every_way() shows.
    for (const u32 key : {SDLK_ESCAPE, SDLK_RETURN}) strike(key, true);
    require(reading(), "held defaults closed briefing");
    leave_in_every_way();
    std::cout << "match briefing check: main-window mission presentation fills " << shown.width << 'x' << shown.height
              << " on the " << label(window_) << " window" << std::endl;
  }

 private:
  // Hides the inherited require(), so failures raised in this class share the same opening words.
  void require(bool fulfilled, const std::string& text) const {
    DialogDriver::require(fulfilled, "main-window mission presentation " + text);
  }

  BriefingState& briefing() const { return campaign_state(runtime).briefing; }
  bool reading() const { return runtime.state.screen == Screen::briefing; }

  void start_mission() {
    for (const char* button : {"SINGLE", "AnyMsn"}) exercise_click(runtime, button);
    CampaignState& campaign = campaign_state(runtime);
    require(mission < campaign.mission_files.size(), joined("has no campaign with mission ", mission + 1));
    campaign.selected_mission = mission;
    show_mission_briefing(runtime);
    require(reading(), "check could not open the mission's briefing");
    // Both this and the next value are read while the briefing before the mission is open, as
    // starting the mission leaves that screen.
    first_line_ = first_row();
    in_high_resolution_ = runtime.presentations.make().briefing != nullptr;
    start_campaign_mission(runtime);
    require(runtime.match && campaign.session_active,
            "check could not start the mission: " + runtime.state.status_text);
  }

  // To more than any page holds: the missions of a game may all have short ones.
  void lengthen_briefing() {
    std::string& text = campaign_state(runtime).campaign.briefing_text;
    // Forty short lines, so that the text runs over several pages and MOREBAR has something to
    // turn.
    for (i32 line = 1; line <= 40; ++line) text += "\nLine " + std::to_string(line);
  }

  std::string first_row() const {
    const auto shown = briefing().pager.shown();
    // Empty when the pager shows nothing, since front() must not be called on an empty list.
    std::string row;
    if (!shown.empty()) row = shown.front().text;
    return row;
  }

  void strike(u32 key, bool repeat = false) {
    key_down({.key = key, .repeat = repeat});
    // Tested before the key goes up, so that the failure names the press as the cause.
    require(running, "a briefing key ended the run");
    key_up({.key = key});
  }

  void click_control(const std::string& name) {
    // A missing control fails here by name, before a click is tried.
    require(widget(runtime, name), "has no " + name);
    click(name);
  }

  void check_leading_buttons() {
    const std::vector<std::string> buttons = panel_buttons();
    require(buttons.size() >= 2 && buttons[0] == "OK" && buttons[1] == "MISSION",
            "Resume and Briefing are not the first two vertical button slots");
    const Area resume = gadget_area("OK"), read = gadget_area("MISSION");
    // The last pixel inside is x + width - 1: a button at 10 and 100 wide ends at 109. Only that
    // corner of MISSION and the upper left corner of OK are tested, as they bound the pair.
    require(resume.x >= 0 && resume.y >= 0 && side_column().contains(read.x + read.width - 1, read.y + read.height - 1),
            "a leading pause button extends outside the visible match column");
  }

  void open() {
    // Some ways out of the briefing leave the menu up and others close it, so it is opened only
    // when needed.
    if (!match_menu_shown(runtime)) show_match_pause_menu(runtime);
    activate({"MISSION"});
    require(reading(), "did not open from the pause menu's MISSION");
  }

  // Without a picture of a pack the menu stays.
  void find_it_unavailable() {
    activate({"MISSION"});
    require(runtime.state.status_text == "In-game briefing presentation unavailable", "is not told to be unavailable");
    // This OK has to dismiss the message alone. Had it also worked as the menu's own OK, the menu
    // would be gone.
    activate({"OK"});
    require(shows_pause_menu(), "did not leave the pause menu up");
    std::cout
        << "match briefing check: the data has no picture for this mission; its briefing is told to be unavailable"
        << std::endl;
  }

  Surface check_picture() {
    require(native_frontend_shown(runtime), "briefing did not replace the main window's presentation");
    Surface shown = presented_frame(runtime);
    write_ppm(report_folder / ("native-match-briefing-" + label(window_) + ".ppm"), shown);
    capture_dialog_aspects(runtime, 12);
    const Surface* composed = composed_frontend_picture(runtime);
    // The sizes are signed on one side and unsigned on the other, hence cmp_equal. The composed
    // picture is tested for null before it is compared.
    require(std::cmp_equal(shown.width, window_.width) && std::cmp_equal(shown.height, window_.height) && composed &&
                same_shape(shown, *composed),
            "does not fill the main window's native output at " + label(window_));
    const Surface& controls = frontend_view(runtime).frame;
    require(controls.width == 640 && controls.height == 480 && same_shape(controls, controls),
            "did not retain the complete logical control canvas at " + label(window_));
    return shown;
  }

  void check_controls() {
    std::vector<Area> controls;
    for (const std::string name : {"OK", "BACK", "MOREBAR"}) {
      const auto* control = widget(runtime, name);
      require(control && control->common.active, "missing active " + name);
      const auto own = area(name);
      require(own.x >= 0 && own.y >= 0 && own.x + own.width <= 640 && own.y + own.height <= 480,
              name + " extends outside the briefing root");
      // Edges that touch are no overlap: a control from 0 to 100 and one that starts at 100 pass,
      // because 100 < 100 is false. Each control is compared with those before it, which covers
      // every pair.
      const auto overlaps = [&](const Area& other) {
        return own.x < other.x + other.width && other.x < own.x + own.width && own.y < other.y + other.height &&
               other.y < own.y + own.height;
      };
      require(std::ranges::none_of(controls, overlaps), "Back, Resume or MOREBAR overlap");
      controls.push_back({own.x, own.y, own.width, own.height});
    }
    const auto& root = frontend_view(runtime).resources.layout.front().common;
    require(root.xpos == 0 && root.ypos == 0 && root.width == 640 && root.height == 480,
            "mission presentation retained a small panel root");
    // No frame runs in between: in one, a narration that has come to its end switches itself off.
    require(widget(runtime, "SHUTUP"), "has no SHUTUP");
    // Noted first, since narration may be on or off at this point; two clicks must change it and
    // bring it back.
    const bool narrates = briefing().narration_on;
    click_check_point(runtime, centre("SHUTUP"));
    require(briefing().narration_on != narrates, "narration toggle did not change its state");
    click_check_point(runtime, centre("SHUTUP"));
    require(briefing().narration_on == narrates, "narration replay did not restore its state");
  }

  void turn_pages() {
    const auto& pager = briefing().pager;
    require(first_row() == first_line_,
            joined("reads \"", first_row(), "\" on its first row, not \"", first_line_, '"'));
    click_control("MOREBAR");
    require(reading() && first_row() != first_line_, "MOREBAR did not turn the page");
    for (i32 frame = 0; frame < 30; ++frame) tick_screen_packages(runtime);
    // The clock is run for a second and must give no ticks. The state is compared afterwards, so
    // whatever that second changed would show.
    require(!run_clock_second() && held() == held_, "reading advanced simulation");
    // Goes on until the first line returns. With at least one line to a page there can't be more
    // pages than lines, so the bound ends the loop even if MOREBAR sticks.
    for (std::size_t turn = 0; turn < pager.lines.size() && first_row() != first_line_; ++turn)
      click_control("MOREBAR");
    require(pager.page == 0 && first_row() == first_line_,
            "MOREBAR did not return through the last page to the first page");
    // Leaves the briefing on a later page, so that opening it again can show that it goes back to
    // the first.
    click_control("MOREBAR");
  }

  void leave_in_every_way() {
    // A way uses either a button or a key, and the null button selects the key. to_menu tells
    // whether the pause menu must be up afterwards; the other ways go straight back to the match.
    constexpr struct {
      const char* button;
      u32 key;
      bool to_menu;
    } ways[] = {{"BACK", 0, true}, {nullptr, SDLK_ESCAPE, true},  {nullptr, SDLK_B, true},
                {"OK", 0, false},  {nullptr, SDLK_RETURN, false}, {nullptr, SDLK_R, false}};
    for (const auto& way : ways) {
      // The first way starts from the page turn_pages() left open. Each later one finds the
      // briefing closed by the way before it, so it is opened again and its first page checked.
      if (!reading()) {
        open();
        require(briefing().pager.page == 0 && first_row() == first_line_,
                "reopening briefing did not reset its first page");
      }
      way.button ? click_control(way.button) : strike(way.key);
      // All three must hold: the match screen is back, the briefing no longer counts as open in a
      // match, and the menu is up or down as the way demands.
      require(runtime.state.screen == Screen::match && !briefing().in_match && match_menu_shown(runtime) == way.to_menu,
              "closing briefing left its route or parent surface active");
      require(held() == held_, "briefing changed selection, camera or simulation tick");
      require(!way.to_menu || shows_pause_menu(), "Back did not restore the pause menu and keyboard");
    }
  }

  MapSize window_;
  HeldMatch held_;
  std::string first_line_;  // as the briefing before the mission has it
  bool in_high_resolution_ = false;
};

}  // namespace

void check_in_game_briefing(Runtime& runtime, std::span<const MapSize> windows) {
  // A new reader for each window, so each size gets a fresh match and a new state to compare with.
  for (const MapSize window : windows) BriefingReader{runtime, window}.run();
}

}  // namespace zq::app
