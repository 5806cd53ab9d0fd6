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

class SavePointer : DialogDriver {
 public:
  explicit SavePointer(Runtime& program) : DialogDriver(program, "match Save pointer check") {
    start_skirmish();
    require(run_clock_second(), "the ordinary match did not advance before the Save pointer check");
    select_local_commander(runtime);
    show_match_pause_menu(runtime);
    paused_ = picture();
    require(shows_paused_menu(), "Save has no modern Game paused parent");
    if (match_hud_painter(runtime)) {
      verify_painted_panel(*this, "ARMOPT.GUI", paused_);
      verify_painted_title(*this, "ARMOPT.GUI", paused_);
    }
    held_ = held();
    require(!held_.selection.empty(), "the Save pointer check has no selected commander");
  }

  void run() {
    open();
    tap(SDLK_ESCAPE);
    require_menu_as_before("after Escape");
    open();
    activate({"CANCEL"});
    require_menu_as_before("after pointer Cancel");
    std::cout
        << "match Save pointer check: rendered Save opens in the main frame; Escape and Cancel restore the modern "
           "pause title and navigation without changing the match"
        << std::endl;
    commit();
    open();
    require(close_window() && asks(surrender_to_system),
            "closing the window over the save page did not ask in the match");
    activate({"CHOICE2"});
    require(shows_pause_menu(), "CHOICE2 after the save page did not return to the in-game menu");
  }

 private:
  void require_held(const std::string& where) {
    require(!run_clock_second() && held() == held_,
            "Save changed the retained mission, selection, camera or pause " + where);
  }

  bool shows_paused_menu() const { return shows_pause_menu() && runtime.state.status_text == "Game paused"; }

  void require_menu_as_before(const std::string& where) {
    require(shows_paused_menu(), "Save did not restore the modern paused parent " + where);
    require_held(where);
    const u64 changed = differing_pixels(paused_, picture());
    require(!changed, joined("Save restored a stale or changed menu ", where, ": ", changed, " pixels differ"));
  }

  void open() {
    require(!panel_gadget_greyed("SAVEGAME"), "the painted Save button is inactive");
    activate({"SAVEGAME"});
    require(save_dialog_open(runtime), "the pointer at the rendered Save button did not open its save overlay");
    tick_screen_packages(runtime);
    const Surface shown = presented_frame(runtime);
    require(same_shape(paused_, shown) && covers(paused_, shown, panel_area()),
            "the pointer-opened Save overlay is not visible in the retained main frame");
    require_held("inside the save overlay");
  }

  void commit() {
    const auto saved = [&] { return ui::frontend::savegame_build_list(save_roots(runtime)); };
    open();
    activate({"GAMENAME"});
    for (i32 i = 0; i < 64; ++i) tap(SDLK_BACKSPACE);
    type_check_text(runtime, "PTRCOMMIT");
    tick_screen_packages(runtime);
    require(save_dialog_open(runtime) && saved().empty(), "typing the Save name saved prematurely or left the dialog");
    const Surface typed = keep_picture("native-match-save-before-commit");
    const Area commit = gadget_area("LOAD"), seen = commit.within(typed.width, typed.height);
    require(seen.width == commit.width && seen.height == commit.height && changed_within(paused_, typed, commit),
            "the Save commit button is not painted inside the retained main frame");

    const MapPoint button = middle_of(panel_gadget_rect(runtime, "LOAD"));
    send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, button);
    send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, button, SDL_BUTTON_LEFT);
    tick_screen_packages(runtime);
    require(save_dialog_open(runtime) && saved().empty(), "the Save commit acted before its pointer release");
    send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_UP, button, SDL_BUTTON_LEFT);
    require_menu_as_before("after the pointer Save commit");
    keep_picture("native-match-save-committed");

    const auto games = saved();
    require(games.size() == 1 && games[0].file.name == "PTRCOMMIT", "the pointer Save commit wrote no readable file");
    const auto& game = games[0];
    require(game.kind == ui::frontend::SavedGameKind::skirmish && game.mission == selected_map(runtime).name &&
                game.players == 2,
            "the pointer Save commit does not describe the current running match");
    require(game.time == held_.tick, "the pointer Save commit did not store the current simulation tick");
    std::cout
        << "match Save commit pointer check: typed PTRCOMMIT; rendered commit wrote a readable current-match save "
           "at tick "
        << game.time << "; modern pause restored" << std::endl;
  }

  Surface paused_;
  HeldMatch held_;
};

}  // namespace

void check_save_by_pointer(Runtime& runtime) {
  const ScratchUserFolder scratch{runtime, "save-pointer"};
  SavePointer{runtime}.run();
}

}  // namespace zq::app
