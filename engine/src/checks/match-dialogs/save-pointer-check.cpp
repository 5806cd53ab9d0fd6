// Saving with the pointer from the menu of a match, which is the same afterwards.
#include <iostream>

#include "app/files/user-folder/player-folder.h"
#include "app/match/hud/high-resolution/hud-presentation.h"
#include "app/match/view/selection/commander-selection.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/saves/save-dialogs.h"
#include "checks/match-dialogs/dialog-driver.h"
#include "checks/match-dialogs/match-dialog-check.h"
#include "checks/match-dialogs/panel-probes.h"
#include "ui/frontend/saved-games.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

// The constructor pauses a match and keeps its picture and state; each way out of the save page is
// then compared with both. open() expects the pause menu to be up, and each step has to put it
// back for the next.
class SavePointer : DialogDriver {
 public:
  explicit SavePointer(Runtime& program) : DialogDriver(program, "match dialog check") {
    start_skirmish("the Save pointer check needs a running, unfinished match");
    require(run_clock_second(), "the ordinary match did not advance before the Save pointer check");
    // Done before the pause, so the selection belongs to the state that is kept. With nothing
    // selected, a selection lost by the save page could not be noticed.
    select_local_commander(runtime);
    show_match_pause_menu(runtime);
    paused_ = picture();
    require(shows_paused_menu(), "Save has no modern Game paused parent");
    // These two probes compare with painted art, so they are skipped where the match has no HUD
    // painter.
    if (match_hud_painter(runtime)) {
      verify_painted_panel(*this, "ARMOPT.GUI", paused_);
      verify_painted_title(*this, "ARMOPT.GUI", paused_);
    }
    held_ = held();
    require(!held_.selection.empty(), "the Save pointer check has no selected commander");
  }

  void run() {
    open();
    key_down({.key = SDLK_ESCAPE});
    require(running, "Escape from Save ended the run");
    // The release arrives when the save page should already be gone. If the pause menu took it for
    // an Escape of its own, require_left() would find that menu closed.
    key_up({.key = SDLK_ESCAPE});
    require_left("after Escape");
    open();
    activate({"CANCEL"});
    require_left("after pointer Cancel");
    std::cout
        << "match Save pointer check: rendered Save opens in the main frame; Escape and Cancel restore the modern "
           "pause title and navigation without changing the match"
        << std::endl;
    // Comes after Escape and Cancel because it writes a file and first requires an empty list. The
    // page is then opened once more, to see that a close request made over it is asked in the
    // match.
    commit();
    open();
    require(close_window() && !runtime.state.quit_requested && asks(surrender_to_system),
            "closing the window over the save page did not ask in the match");
    activate({"CHOICE2"});
    require(shows_pause_menu(), "CHOICE2 after the save page did not return to the in-game menu");
  }

 private:
  // The clock is tried first: a second that runs on fails at once, and what that attempt did to
  // the match would still be seen in the comparison of the kept state, tick included.
  void require_held(const std::string& where) {
    require(!run_clock_second() && held() == held_,
            "Save changed the retained mission, selection, camera or pause " + where);
  }

  bool shows_paused_menu() const { return shows_pause_menu() && runtime.state.status_text == "Game paused"; }

  // The area must fit the frame whole, and at least one of its pixels must differ from the pause
  // picture. A gadget 80 wide at x 600 in a frame 640 wide is cut to 40 and fails, even if the
  // visible half is drawn.
  bool painted(const Surface& shown, const Area& area) const {
    const Area seen = area.within(shown.width, shown.height);
    return seen.width == area.width && seen.height == area.height && changed_within(paused_, shown, area);
  }

  // Goes from narrow to wide. Three gadgets and the title are compared first so that a failure can
  // name them; the count over the whole frame then catches anything else.
  void require_menu_as_before(const std::string& where, const std::string& stale_button,
                              const std::string& stale_title) {
    require_held(where);
    const Surface now = picture();
    for (const char* name : {"OK", "SAVEGAME", "MISSION"}) {
      require(panel_gadget(name) && !changed_within(paused_, now, gadget_area(name)), stale_button + name);
    }
    Area title = panel_area();
    // Cuts the panel down to the strip above OK: with the panel at y 100 and OK at y 130, the 30
    // rows that hold the title.
    title.height = gadget_area("OK").y - title.y;
    require(!changed_within(paused_, now, title), stale_title);
    const u64 changed = differing_pixels(paused_, now);
    require(!changed, joined("Save left ", changed, " other pixels of the paused match changed ", where));
  }

  void require_left(const std::string& where) {
    require(shows_paused_menu(), "Save did not restore the modern paused parent");
    require_menu_as_before(where, "Save restored stale geometry or captions for ",
                           "Save restored an old or changed Game paused title");
  }

  void open() {
    require(panel_gadget("SAVEGAME"), "pause menu has no SAVEGAME");
    require(!panel_gadget_greyed("SAVEGAME"), "the painted Save button is inactive");
    activate({"SAVEGAME"});
    require(save_dialog_open(runtime), "the pointer at the rendered Save button did not open its save overlay");
    // The packages get their step before the frame is read, so the page has had its turn to draw.
    tick_screen_packages(runtime);
    const Surface shown = presented_frame(runtime);
    require_held("inside the save overlay");
    // The shapes are compared first, since a comparison by pixel means nothing between frames of
    // different size.
    require(same_shape(paused_, shown) && covers(paused_, shown, panel_area()),
            "the pointer-opened Save overlay is not visible in the retained main frame");
    for (const char* name : {"CANCEL", "GAMENAME"}) {
      require(panel_gadget(name), joined("the Save overlay has no active ", name));
      require(painted(shown, gadget_area(name)),
              joined("the Save overlay did not paint ", name, " inside the main frame"));
    }
  }

  void commit() {
    // Builds the list anew at each call, so each use below sees the folder as it is then.
    const auto saved = [&] { return ui::frontend::savegame_build_list(save_roots(runtime)); };
    open();
    activate({"GAMENAME"});
    // Empties the field of whatever name it offers. A letter left over would end up in the file's
    // name and fail the comparison with PTRCOMMIT below.
    for (i32 i = 0; i < 64; ++i) tap(SDLK_BACKSPACE);
    type_check_text(runtime, "PTRCOMMIT");
    tick_screen_packages(runtime);
    require(save_dialog_open(runtime) && saved().empty(), "typing the Save name saved prematurely or left the dialog");
    require(panel_gadget("LOAD") && !panel_gadget_greyed("LOAD"), "the Save dialog has no active commit button");
    const Surface typed = keep_picture("native-match-save-before-commit", 7);
    require(painted(typed, gadget_area("LOAD")),
            "the Save commit button is not painted inside the retained main frame");

    // Press and release are sent apart, not through activate(), so that the moment between them
    // can be tested: the button must act on the release. The motion comes first to bring the
    // pointer over it.
    const MapPoint button = middle_of(panel_gadget_rect(runtime, "LOAD"));
    send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, button);
    send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, button, SDL_BUTTON_LEFT);
    tick_screen_packages(runtime);
    require(save_dialog_open(runtime) && saved().empty(), "the Save commit acted before its pointer release");
    send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_UP, button, SDL_BUTTON_LEFT);
    tick_screen_packages(runtime);
    require(shows_paused_menu(),
            "the Save commit did not return to the modern paused parent: " + runtime.state.status_text);

    const auto games = saved();
    // The list was empty before the release, so the one entry now in it comes from this click.
    require(games.size() == 1 && games[0].file.name == "PTRCOMMIT", "the pointer Save commit wrote no readable file");
    const auto& game = games[0];
    require(game.kind == ui::frontend::SavedGameKind::skirmish && game.mission == selected_map(runtime).name &&
                game.players == 2,
            "the pointer Save commit does not describe the current running match");
    // The match has stood still since the constructor, so the tick kept there is the one the file
    // must hold.
    require(game.time == held_.tick, "the pointer Save commit did not store the current simulation tick");
    require_menu_as_before("after the pointer Save commit", "the Save commit restored stale navigation for ",
                           "the Save commit restored an old or changed Game paused title");
    keep_picture("native-match-save-committed", 8);
    std::cout
        << "match Save commit pointer check: typed PTRCOMMIT; rendered commit wrote a readable current-match save "
           "at tick "
        << game.time << "; modern pause restored" << std::endl;
  }

  // The paused match before any save page, the measure for each return to it.
  Surface paused_;
  HeldMatch held_;
};

}  // namespace

void check_save_by_pointer(Runtime& runtime) {
  // Declared first so that it outlives the check, whose temporary ends with the next statement.
  // The folder also starts the list of saves empty, which commit() relies on.
  const ScratchUserFolder scratch{runtime, "save-pointer"};
  SavePointer{runtime}.run();
}

}  // namespace zq::app
