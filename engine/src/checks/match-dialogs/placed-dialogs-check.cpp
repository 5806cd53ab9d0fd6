// The dialogs that lead out of a match, and the host's question, on windows of several sizes: where they stand, what
// they leave alone, and how their keys are marked.
#include "app/match/hud/high-resolution/hud-presentation.h"
#include "app/match/menus/match-menus.h"
#include "app/match/menus/team-menu.h"
#include "checks/match-dialogs/match-dialog-check.h"
#include "checks/match-dialogs/panel-probes.h"
#include "checks/match-dialogs/shared-match-pose.h"
#include "data/data-layout.h"

namespace zq::app {
namespace {

// Checks one window size for each object, in the order run() gives. The steps are a chain:
// open_menu() takes the picture and area that later steps compare with, and each step leaves the
// panel or the running match that the next one starts from.
class PlacedDialogs : DialogDriver {
 public:
  PlacedDialogs(Runtime& program, MapSize window)
      : DialogDriver(program, "placed dialog check"), size_(label(window)), suffix_(" on the " + size_ + " window") {
    start_skirmish(window);
  }

  // exit_menu() leaves EXITMENU open because surrender_to_the_system() begins with its EXITGAME.
  // That step comes back to the in-game menu, where the next two press EXIT again. restart_panel()
  // ends the pause, so close_request() and removal_question() start from a running match.
  void run() {
    open_menu();
    exit_menu();
    const Area question = surrender_to_the_system();
    surrender_to_the_menu();
    restart_panel();
    close_request();
    const Area removal = removal_question();
    tell(joined("the removal question at ", removal.x, ",", removal.y, " over its BackTile face and CONTROL.GUI",
                suffix_));
    tell(joined("EXITMENU.GUI and YESORNO.GUI at ", question.x, ",", question.y,
                " with their expected panel faces and the in-game menu", suffix_));
  }

 private:
  enum class Face { tiles, picture };

  std::string named(const std::string& panel) const { return data::defs::gui_path(panel + ".GUI") + suffix_; }

  // `under` is the frame before the panel opened and `over` the frame with it. `left_edge` is
  // where the centring begins: the width of the side column, or 0 to centre over the whole window.
  // Returns the panel's area, so that callers can compare the rest of the frame themselves.
  Area check_placed_panel(const Surface& under, const Surface& over, const std::string& file, Face face,
                          i32 left_edge) {
    const std::string name = named(file);
    require(match_menu_shown(runtime) && top_panel_is(file), name + " is not open");
    const Area panel = panel_area();
    const MapPoint place = centred_place(left_edge);
    require(place == MapPoint{panel.x, panel.y},
            joined(name, " is at ", panel.x, ",", panel.y, ", not ", place.x, ",", place.y));
    // The in-game menu's area is let off here whether that menu is open or not, so a caller that
    // cares about those pixels has to compare them itself, as the three callers below do.
    const u64 outside = changed_outside(under, over, {panel, menu_, settings_button()});
    // With the column kept free the panel must cover its whole area. Without it more than an
    // eighth of the pixels must differ: a panel of 200 by 160 has 32000, so 4000 changed pixels
    // fail and 4001 pass. The cast makes the product 64 bits wide, like the count.
    require(!outside, joined(name, " changed ", outside, " battlefield pixels outside the panel"));
    // Without the side column it lies over another panel, maybe of its own colour.
    require(left_edge ? covers(under, over, panel)
                      : changed_within(under, over, panel) > static_cast<u64>(panel.width) * panel.height / 8,
            name + " does not show where it is placed");
    // A question under a HUD painter is compared with a painted panel in place of tiles, whatever
    // `face` says. Face::picture without such a question gets no face probe here.
    if (match_question_open(runtime) && match_hud_painter(runtime)) {
      verify_painted_panel(*this, name, over);
    } else if (face == Face::tiles) {
      verify_tiled_face(*this, name);
    }
    return panel;
  }

  // `asked`: what the question is called.
  Area check_beside_menu(const Surface& over, const std::string& file, Face face, bool darkens,
                         const std::string& asked = {}) {
    const Area panel = check_placed_panel(menu_picture_, over, file, face, runtime.layout.side_width);
    // A darkening panel is judged by the in-game menu's own area, which has to be dimmed. One that
    // does not darken may change nothing in the whole frame but itself and the settings button, so
    // the menu must stay as it was, pixel for pixel.
    const u64 wrong = darkens ? not_darkened(menu_picture_, over, menu_, {settings_button()})
                              : changed_outside(menu_picture_, over, {panel, settings_button()});
    require(!wrong,
            joined(asked.empty() ? named(file) : asked + suffix_, " shows the in-game menu ",
                   darkens ? "darkened " : "", "wrongly at ", wrong, " of ", menu_.width * menu_.height, " pixels"));
    return panel;
  }

  void press_exit() { activate_pause_gadget(runtime, "EXIT"); }  // a click would move the rings of the focus

  void open_menu() {
    show_match_pause_menu(runtime);
    verify_quick_keys(*this, "ARMOPT.GUI" + suffix_,
                      {{"LOADGAME", 'L'}, {"SAVEGAME", 'S'}, {"PREFS", 'O'}, {"EXIT", 'E'}, {"OK", 'R'}});
    verify_focus(*this, "ARMOPT.GUI" + suffix_, "OK");
    // Taken with the focus on OK, which is why EXIT is pressed without the pointer later: moved
    // rings would count as changed pixels in each comparison with this picture.
    menu_picture_ = picture();
    menu_ = panel_area();
  }

  void exit_menu() {
    press_exit();
    check_beside_menu(keep_picture("native-match-exit-menu-" + size_, 13), "EXITMENU", Face::tiles, true);
    verify_quick_keys(*this, named("EXITMENU"), {{"RESTART", 'R'}});
    verify_focus(*this, named("EXITMENU"), "MAINMENU");
  }

  Area surrender_to_the_system() {
    activate({"EXITGAME"});
    const Area panel =
        check_beside_menu(keep_picture("native-match-surrender-" + size_, 14), "YESORNO", Face::tiles, false);
    require(asks(surrender_to_system), "EXITGAME's confirmation reads \"" + panel_text("TITLE") + '"');
    verify_quick_keys(*this, named("YESORNO"), {{"CHOICE1", 'Y'}, {"CHOICE2", 'N'}});
    verify_focus(*this, named("YESORNO"), "CHOICE2");
    // `beside` is one pixel left of the panel, level with the middle of Yes. A panel at x 300
    // gives 299, so a hit area that reaches past the drawn edge by a single pixel is caught.
    const MapPoint yes = middle_of(panel_gadget_rect(runtime, "CHOICE1")), beside{panel.x - 1, yes.y};
    require_hovered(yes, "CHOICE1", "the pointer over Yes is not over it");
    require_hovered(beside, "", "the pointer left of the confirmation is over one of its controls");
    // The hover test above shows where the pointer is taken to be; this click shows that the press
    // is treated the same way and the question stays unanswered.
    click_check_point(runtime, beside);
    require(asks(surrender_to_system), "a click left of the confirmation answered it");
    require_hovered(middle_of(panel_gadget_rect(runtime, "CHOICE2")), "CHOICE2", "the pointer over No is not over it");
    activate({"CHOICE2"});
    // Both halves matter: No must not ask for the program's end, and it must skip EXITMENU and
    // land on the in-game menu, where surrender_to_the_menu() carries on.
    require(!runtime.state.quit_requested && shows_pause_menu(),
            "a click on No where it shows did not return to the in-game menu");
    return panel;
  }

  void surrender_to_the_menu() {
    press_exit();
    activate({"MAINMENU"});
    // YESORNO.GUI serves several questions, so the failure is given this name in place of the
    // file's.
    check_beside_menu(picture(), "YESORNO", Face::tiles, false, "MAINMENU's confirmation");
    require(asks("Surrender this battle and return to main menu?"),
            "MAINMENU's confirmation reads \"" + panel_text("TITLE") + '"');
    activate({"CHOICE2"});
  }

  void restart_panel() {
    press_exit();
    activate({"RESTART"});
    check_beside_menu(picture(), "RESTART", Face::picture, false);
    verify_focus(*this, named("RESTART"), "Difficulty");
    activate({"CANCEL"});
    // CANCEL leads back to a paused match; the close request below has to meet a running one.
    resume_match_pause(runtime);
  }

  void close_request() {
    const Surface running = picture_without_pack();
    require(close_window(), "closing the window ended a running match");
    // The keys go in before the picture is taken, so whatever they did to the battle or the column
    // would show in the comparisons too.
    for (const u32 key : {SDLK_TAB, SDLK_SPACE}) tap(key);  // which the battle had in use
    require(match_question_open(runtime), "the close request gave the panels the keyboard");
    const Surface asked = picture();
    verify_focus(*this, "the close request's confirmation" + suffix_, "CHOICE2");
    check_placed_panel(running, asked, "YESORNO", Face::tiles, runtime.layout.side_width);
    // check_placed_panel() lets the in-game menu's area off, so the column is compared here from
    // that menu's top down to the bottom of the canvas. With a canvas 600 high and the menu at y
    // 128 that is 472 rows. The column above them is left to the other comparison.
    const u64 changed =
        changed_within(running, asked, {0, menu_.y, runtime.layout.side_width, runtime.layout.canvas_height - menu_.y});
    require(!changed,
            joined("the close request's confirmation", suffix_, " changed ", changed, " pixels of the side column"));
    activate({"CHOICE2"});
    require(!match_menu_shown(runtime), "No to the close request did not return to the match");
  }

  Area removal_question() {
    SharedMatchPose pose{*this};
    // Has to come before the tab menu opens, since CONTROL is there for the host only. The pose
    // lasts until the end of this method, so the hooks stay replaced through the last OK.
    pose.become_host();
    toggle_team_menu(runtime);
    activate({"CONTROL"});
    require(top_panel_is("CONTROL"), "the tab menu's CONTROL did not open CONTROL.GUI" + suffix_);
    verify_focus(*this, "CONTROL.GUI" + suffix_, "OK");
    const Surface control = picture();
    open_removal_question(runtime, pose.other);
    const Surface asked = keep_picture("native-match-removal-" + size_, 15);
    // The left edge is 0, so this question is centred over the whole window and is held to the
    // weaker test of an eighth of its pixels.
    const Area panel = check_placed_panel(control, asked, "YESORNO", Face::tiles, 0);
    const std::string question = "the removal question" + suffix_;
    verify_quick_keys(*this, question, {{"CHOICE1", 'Y'}, {"CHOICE2", 'N'}});
    verify_focus(*this, question, "CHOICE1");
    // Stricter than the comparison inside check_placed_panel(): here neither the old menu area nor
    // the settings button is let off.
    const u64 changed = changed_outside(control, asked, {panel});
    require(!changed, joined(question, " changed ", changed, " pixels of the side column off the question"));
    require_hovered(middle_of(panel_gadget_rect(runtime, "CHOICE2")), "CHOICE2",
                    "the pointer over the question's No is not over it");
    activate({"CHOICE2"});
    require(team_panel_open(runtime) && top_panel_is("CONTROL"), "No did not return to CONTROL.GUI" + suffix_);
    verify_focus(*this, "CONTROL.GUI after the removal question" + suffix_, "OK");
    activate({"OK"});
    require(!team_panel_open(runtime), "OK did not close CONTROL.GUI" + suffix_);
    return panel;
  }

  const std::string size_, suffix_;
  Surface menu_picture_;
  // Stays set after the menu has closed: close_request() uses its top edge, and
  // check_placed_panel() its whole area.
  Area menu_;
};

}  // namespace

// A new object for each size starts its own skirmish, so no menu picture or area is carried from
// one window to the next.
void check_placed_dialogs(Runtime& runtime, std::span<const MapSize> windows) {
  for (const MapSize window : windows) PlacedDialogs{runtime, window}.run();
}

}  // namespace zq::app
