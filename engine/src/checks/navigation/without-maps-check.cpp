// The check of the menus of a game that lacks parts, as a demo does.
#include <SDL3/SDL.h>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/program/frame.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/campaign/campaign-panels.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/campaign/glamour.h"
#include "app/screens/campaign/mission-start.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/notices/start-notices.h"
#include "app/screens/saves/save-dialogs.h"
#include "assets/store/asset-store.h"
#include "checks/front-end/screen-driver.h"
#include "checks/match-dialogs/panel-clicks.h"
#include "checks/navigation/navigation-check.h"
#include "checks/synthetic-clicks.h"
#include "data/data-layout.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"
#include "ui/dialogs/dialog-input.h"

namespace zq::app {
namespace {

namespace dialogs = ui::frontend_dialogs;
using dialogs::DialogKind;

// Walks the menus in one pass, each step starting on the screen where the one before it stopped.
// What a menu must show is worked out from what the installed data offers, so the same walk suits
// games that lack different parts.
struct WithoutMapsCheck : ScreenDriver {
  WithoutMapsCheck(Runtime& program, std::filesystem::path folder)
      : ScreenDriver(program, "navigation check without maps"), reports(std::move(folder)) {}

  const std::filesystem::path reports;
  const bool movies = offers_movies();

  void snapshot(const char* name) const { write_ppm(reports / name, frame()); }
  // A widget that is missing and one that is inactive both count as not shown.
  bool shown(const char* name) const { return widget(runtime, name) && widget(runtime, name)->common.active; }
  // A missing widget counts as not grayed out. So without movies, grayed("INTRO") != movies fails
  // both when INTRO can be pressed and when it is not there at all.
  bool grayed(const char* name) const { return widget(runtime, name) && button(name).grayedout; }
  bool alone_on(Screen screen) const { return !dialogs::dialog_count() && runtime.state.screen == screen; }

  // Two kinds of dialog are accepted, and the kind is returned because the buttons and the way
  // back differ between them.
  DialogKind notice(const std::string& otherwise) const {
    const DialogKind kind = dialogs::dialog_kind();
    require(kind == DialogKind::notice || kind == DialogKind::message_box, otherwise);
    return kind;
  }
  // The click alone does not finish the notice: the pending return is run here too, so that
  // callers can test the screen straight away.
  void answer(const std::string& name) const {
    require(dialogs::dialog_click(screen_context(runtime), name), "the notice lacks " + name);
    run_pending_notice_return(runtime);
  }

  DialogKind check_main_menu() {
    snapshot("native-main.ppm");
    require(grayed("INTRO") != movies, "INTRO is grayed out exactly when the game offers no movies");
    require(shown("Credits") == movies, "Credits shows exactly when the game offers movies");
    // A size of 0 is taken to mean that the data has no such file.
    const bool versioned = runtime.assets.file_size(data_path(data::defs::DataDirectory::gamedata, "version.tdf")) != 0;
    require(shown("DebugString") == versioned, "the version label shows exactly when the data names its revision");
    // The press is tried only where INTRO must be grayed out, to prove that it is dead and does
    // not merely look so.
    if (!movies) {
      click("INTRO");
      require_screen(Screen::main_menu, "a grayed-out INTRO took a press");
    }
    exercise_click(runtime, "MULTI");
    const DialogKind kind = notice("MULTI did not tell the player multiplayer is not available");
    snapshot("native-multiplayer-notice.ppm");
    answer("OK");
    require(alone_on(Screen::main_menu), "OK left the main menu");
    return kind;
  }

  // Expects the skirmish notice to be open, and opens it again at the end so that the caller can
  // still answer it with OK.
  void check_website() const {
    const std::string address = "https://zaqmire.example/";
    // `asked` refers to the live list and grows with the click, while `before` is a copy of its
    // size. With 2 links noted, the press must leave 3, the last being this address.
    const auto& asked = runtime.web_links.make().noted;
    const std::size_t before = asked.size();
    require(panel_text("GotoWebsite") == web_link_caption(address), "the website button does not name " + address);
    answer("GotoWebsite");
    require(asked.size() == before + 1 && asked.back() == address, "the website button did not ask for " + address);
    require(!dialogs::dialog_count(), "the website button left the notice open");
    require_screen(Screen::single_player, "the website button left SINGLE.GUI");
    exercise_click(runtime, "Skirmish");
  }

  void check_single_player() {
    exercise_click(runtime, "SINGLE");
    require_screen(Screen::single_player, "SINGLE did not open SINGLE.GUI");
    snapshot("native-single.ppm");
    require(grayed("LoadGame") != offers_saved_games(runtime.assets), "Load Game does not follow LOADGAME.GUI");
    // This holds in one direction only: the button may be hidden although the screen exists, but
    // must not show without it.
    require(!shown("AnyMsn") || offers_any_mission(runtime), "Any Mission shows without its screen");
    if (!offers_saved_games(runtime.assets)) {
      click("LoadGame");
      require(alone_on(Screen::single_player), "a grayed-out Load Game took a press");
    }
    exercise_click(runtime, "Skirmish");
    // The kind decides the rest. The game's own notice has a website button and its OK leads to
    // the main menu; a message box has no such button to try, and its OK stays on the single
    // player screen.
    const bool own_notice = notice("Skirmish did not tell the player skirmish is not available") == DialogKind::notice;
    snapshot("native-skirmish-notice.ppm");
    if (own_notice) check_website();
    answer("OK");
    require(alone_on(own_notice ? Screen::main_menu : Screen::single_player),
            "OK did not close the notice as it should");
    // OK has led to the main menu in this case, and check_new_campaign needs the single player
    // screen.
    if (own_notice) exercise_click(runtime, "SINGLE");
  }

  void check_new_campaign() const {
    exercise_click(runtime, "NewCamp");
    require_screen(Screen::new_campaign, "New Campaign did not open NEWGAME.GUI");
    snapshot("native-newcamp.ppm");
    for (const i32 side : {0, 1}) {
      const std::string name = joined("Side", side);
      require(grayed(name.c_str()) != side_has_campaign(campaign_state(runtime), runtime.assets, side),
              name + " is not grayed out exactly when its side has no campaign");
    }
    // The side that is preselected must be playable, since Start is pressed below without choosing
    // another.
    require(side_has_campaign(campaign_state(runtime), runtime.assets, frontend_session(runtime).preferences.side),
            "New Campaign opened on a side with no campaign");
    // check_campaign_end takes the size less one as its index, which would wrap around for an
    // empty list.
    require(!campaign_state(runtime).mission_files.empty(), "New Campaign found no mission");
    exercise_click(runtime, "Start");
    require_screen(Screen::briefing, "Start did not open the first mission's briefing");
    snapshot("native-newcamp-briefing.ppm");
  }

  // Without a movie to end on, a notice says that this was all.
  void check_campaign_end() {
    CampaignState& campaign = campaign_state(runtime);
    // The last mission is chosen directly, so that its victory ends the campaign: of 5 files,
    // index 4.
    campaign.selected_mission = campaign.mission_files.size() - 1;
    show_mission_briefing(runtime);
    start_campaign_mission(runtime);
    require(runtime.state.screen == Screen::match && runtime.match, "the last mission did not start");
    // The victory is written into the contest and not fought for; the frames played next have to
    // notice it and leave the match.
    runtime.match->contest->outcome = static_cast<i32>(sim::scenario::Outcome::victory);
    // Plays until the screen changes or 2000 frames have passed. It does not fail by itself, so
    // each call is followed by a requirement on the screen.
    const auto play_while = [this](Screen screen) {
      for (i32 frames = 0; frames < 2000 && runtime.state.screen == screen; ++frames) {
        std::optional<u32>& clock = runtime.endgame.make().pinned_clock;
        // The pinned clock goes up by one each frame, starting at 1 when none was set, so the
        // end's timing does not hang on the speed of the machine.
        clock = clock.value_or(0) + 1;
        // On the end screen, frames 29, 59, 89 and so on press the space bar in place of the idle
        // tick.
        if (screen == Screen::campaign_end && frames % 30 == 29)
          press({SDLK_SPACE});
        else
          idle_tick(runtime);
      }
    };
    play_while(Screen::match);
    require_screen(Screen::campaign_end, "the won last mission did not end");
    play_while(Screen::campaign_end);
    // Asked apart from the next line, so that an end screen that never closes is told from one
    // that leads to the wrong place.
    require(runtime.state.screen != Screen::campaign_end, "the end screen did not leave for the main menu");
    require_screen(Screen::main_menu, "the campaign's end did not return to the main menu");
    notice("the campaign's end showed no notice");
    snapshot("native-campaign-complete.ppm");
    answer("OK");
    require(alone_on(Screen::main_menu), "OK left the main menu");
  }
};

}  // namespace

// The order of the calls matters: the main menu leads to single player, that to the first
// briefing, and the campaign's end is played from there.
void check_navigation_without_maps(Runtime& runtime, const std::filesystem::path& reports) {
  WithoutMapsCheck check{runtime, reports};
  const DialogKind kind = check.check_main_menu();
  check.check_single_player();
  check.check_new_campaign();
  const std::size_t missions = campaign_state(runtime).mission_files.size();
  // With movies the walk stops at the first briefing, because the closing notice is expected only
  // where there is no movie to end on.
  if (!check.movies) check.check_campaign_end();
  check.tell(joined(kind == DialogKind::message_box ? "message box" : "DEMOMSG.GUI", " notices, ", missions,
                    " campaign missions", check.movies ? "" : ", campaign complete notice"));
}

}  // namespace zq::app
