// Briefing sweep: every page of every mission's briefing at each of the aspects, with what its buttons lead to.
#include <SDL3/SDL.h>

#include <cstdio>
#include <fstream>

#include "app/controls/input/dispatch.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/render.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/screen-loading.h"
#include "checks/aspects/aspect-window.h"
#include "checks/aspects/native-aspects.h"
#include "checks/front-end/screen-driver.h"
#include "checks/reports.h"

namespace zq::app {
namespace {

// The second is a limit against a pager that never ends, not a number of pages expected.
constexpr i32 sides = 2, most_pages = 64;
constexpr std::size_t missions_of_a_side = 25;

constexpr Requirement require_sweep{"briefing sweep "};

// Walks through the briefings with its own members as loop counters: check_native_briefing_sweep
// sets `aspect`, visit_campaigns counts `side` and `mission`, and capture reads all three to name
// its files. They must therefore be right before a capture is made.
struct Sweep {
  Runtime& runtime;
  std::filesystem::path folder;
  std::ofstream frames;
  MapSize aspect;
  i32 side = 0;
  std::size_t mission = 0;

  // Writes one picture and its row in the table. Side 0, mission 3, page 1 at 1280 by 960 in state
  // "page" gives "0-3-1280x960-1-page.ppm". States other than "page" pass 0 as their page, so
  // their names must differ within a briefing or one picture would replace another.
  void capture(i32 page, const char* state) {
    const FramePicture picture = photograph_window(runtime);
    require_sweep(has_size(picture, aspect), "readback differs from the required aspect");
    const std::string file =
        joined(side, '-', mission, '-', aspect.width, 'x', aspect.height, '-', page, '-', state, ".ppm");
    write_ppm(folder / file, picture);
    // The flush keeps the rows written so far if a later step fails, and lets the check below see
    // a failed write.
    frames << joined(side, ',', mission, ',', aspect.width, ',', aspect.height, ',', page, ',', state, ',', file)
           << std::endl;
    require_sweep(frames.good(), "evidence write failed");
  }

  void switch_narration() {
    // A reference, so that the comparison after the click reads the new value; `before` is the
    // copy.
    const bool& narrating = campaign_state(runtime).briefing.narration_on;
    const bool before = narrating;
    click_briefing_gadget(runtime, "SHUTUP");
    require_sweep(narrating != before, "narration toggle did not change state");
  }

  // Turns pages for as long as the button offers more, then clicks once more to return to the
  // start. Three pages give captures 1 and 2 and then "back-to-start"; the first page was already
  // captured as "entry".
  void turn_pages() {
    const auto& pager = campaign_state(runtime).briefing.pager;
    i32 page = 1;
    for (; pager.more() == ui::campaign::MoreLabel::more; ++page) {
      require_sweep(page < most_pages, "pagination never reached its final page");
      click_briefing_gadget(runtime, "MOREBAR");
      capture(page, "page");
    }
    // Nothing was turned, so a briefing of one page has no way back to show.
    if (page == 1) return;
    click_briefing_gadget(runtime, "MOREBAR");
    capture(0, "back-to-start");
  }

  void escape() {
    press_check_key(runtime, SDLK_ESCAPE);
    require_sweep(runtime.state.screen == Screen::new_campaign, "Escape did not return to campaign setup");
    capture(0, "escape-return");
  }

  // Runs one briefing from entry to Escape. Its four narration clicks come in pairs, so the pages
  // are turned with narration as it was on entry.
  void visit_briefing() {
    // Chosen first, as the briefing is shown for the selected mission.
    campaign_state(runtime).selected_mission = mission;
    show_mission_briefing(runtime);
    require_sweep(runtime.state.screen == Screen::briefing && runtime.presentations.make().briefing &&
                      native_frontend_shown(runtime),
                  "did not enter the actual native presentation");
    capture(0, "entry");
    switch_narration();
    capture(0, "narration-toggled");
    switch_narration();
    capture(0, "narration-restored");
    // Two clicks with no picture between them: the capture shows the state after a full round of
    // the toggle.
    switch_narration();
    switch_narration();
    capture(0, "narration-restart-through-toggle");
    turn_pages();
    escape();
  }

  void visit_campaigns() {
    const Sizing sizing = set_window_pixels(runtime, aspect);
    require_sweep(sizing != Sizing::unmeasured, "cannot measure native pixel density");
    require_sweep(sizing == Sizing::done, "cannot set its exact window size");
    apply_output_mode(runtime);
    for (side = 0; side < sides; ++side) {
      // Set before the campaigns are looked up, so that the missions counted next are those of
      // this side.
      frontend_session(runtime).preferences.side = side;
      discover_campaigns(runtime);
      require_sweep(campaign_state(runtime).mission_files.size() == missions_of_a_side,
                    "requires all 25 missions for each side");
      for (mission = 0; mission < missions_of_a_side; ++mission) visit_briefing();
    }
  }
};

}  // namespace

// False means that the sweep was not asked for; a failed one does not return but ends in a failed
// requirement.
bool check_native_briefing_sweep(Runtime& runtime) {
  const auto folder = folder_named_by("KRY_NATIVE_BRIEFING_SWEEP");
  if (!folder) return false;
  // The folder must not exist yet, so pictures of an earlier run can't mix with these.
  require_sweep(absolute_with_parent(*folder) && !std::filesystem::exists(*folder),
                "needs a fresh absolute output directory");
  std::error_code ignored;  // the file then fails
  std::filesystem::create_directory(*folder, ignored);
  // The aspect stays empty here, as the loop below fills it in before each round.
  Sweep sweep{runtime, *folder, std::ofstream{*folder / "frames.csv"}, {}};
  require_sweep(sweep.frames.is_open(), "cannot create frame evidence");
  sweep.frames << "side,mission,width,height,page,state,file\n";
  // Three aspects with two sides of 25 missions make 150 briefings.
  for (const MapSize aspect : review_aspects) {
    sweep.aspect = aspect;
    sweep.visit_campaigns();
  }
  std::puts("native briefing sweep: all 50 missions at three aspects, complete pages and return states captured");
  return true;
}

}  // namespace zq::app
