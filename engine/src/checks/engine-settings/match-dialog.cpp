// What the dialog allows during a match: one that is played alone, and one that others take part in.
#include <set>

#include "app/core/options/options.h"
#include "app/drawing/accelerated/render-tier.h"
#include "app/match/match-clock.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera/match-camera.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/settings/match-placement.h"
#include "checks/engine-settings/settings-check.h"
#include "checks/engine-settings/settings-driver.h"
#include "checks/settings-clicks.h"
#include "ui/engine-settings/dialog/mods-page.h"

namespace zq::app {
namespace {

namespace control = settings::control;
using settings::EngineSettings;
using settings::HardwareAcceleration;
using settings::Lock;
using settings::Page;
using settings::Setting;
using Part = SettingsDriver::Part;

// Tells the two kinds of game apart: the checks want it absent when the game is played alone and
// present when it is shared.
constexpr std::string_view still_running = "Shared game - still running";

// Clicks both ends of the controls where they would be without their locks. Answers how many there were.
i32 press_locked(SettingsDriver& driver, const std::function<bool(i32 control)>& wanted, const std::string& fault) {
  // The state before the first press. Each press is held against it, so a change that a later
  // press would undo is still noticed.
  const EngineSettings before = driver.live();
  const settings::Dialog& dialog = driver.dialog();
  const i32 focused = dialog.focused;
  i32 count = 0;
  for (const settings::Row& row : open_rows(dialog).rows) {
    const auto& rect = row.control_rect;
    const auto& view = settings::geometry::view;
    // A row that is cut off by the top or bottom of the view is skipped, as a click on its hidden
    // part would land on something else. The count therefore covers just the rows that were really
    // pressed, and callers have to check that it isn't zero.
    if (!wanted(row.control) || rect.empty() || rect.y < view.y || rect.y + rect.height > view.y + view.height)
      continue;
    ++count;
    // Both points lie just inside the control: one that starts at 100 and is 50 wide is pressed at
    // 148 and then at 101.
    for (const i32 x : {rect.x + rect.width - 2, rect.x + 1}) {
      click_check_point(driver.runtime, settings_point(driver.runtime, x, rect.y + rect.height / 2));
      // A press may fail in four ways: by closing the dialog, moving the focus, opening a question
      // or changing a setting. All four are looked at after each click.
      driver.require(driver.is_open() && dialog.focused == focused && dialog.question_row == settings::no_question &&
                         driver.live() == before,
                     fault);
    }
  }
  return count;
}

// Each change of page goes through here, so the absence of Game files is checked again every time.
void open_page(SettingsDriver& driver, Page page) {
  driver.require(driver.is_open(), "the dialog closed");
  driver.require(!driver.shows("Game files"), "the in-game dialog lists Game files");
  driver.open_page(page);
}

// Serves both kinds of game, which differ in the lock that the two rows name: during_a_game when
// played alone, set_by_host when shared.
void locked_rows(SettingsDriver& driver, Lock lock, const std::string& picture) {
  open_page(driver, Page::common_tweaks);
  driver.require(driver.shows(lock_text(lock)), joined("tweaks does not say \"", lock_text(lock), '"'));
  driver.keep_dialog(picture + "-tweaks");
  const EngineSettings before = driver.live();
  const std::string fault = "a locked row changed under a press or a key";
  const std::set rows{driver.row(Setting::unit_limit), driver.row(Setting::pathfinding_cycles)};
  const i32 pressed = press_locked(
      driver, [&](i32 control) { return rows.contains(control); }, fault);
  // Exactly two, one for each row. With fewer, a row was out of view and its lock would have
  // passed without a press.
  driver.require(pressed == 2, "the locked rows are out of reach");
  // There is one more Right than Left, so that a row which did answer would not simply be stepped
  // forth and back to its old value.
  for (const u32 key : {SDLK_DOWN, SDLK_RIGHT, SDLK_RIGHT, SDLK_LEFT}) driver.tap({key});
  driver.require(driver.is_open() && driver.live() == before, fault);
}

// Needs the dialog open and leaves it open again. In between it is closed and reopened twice, once
// with the option forced on and once after the option is back.
void command_line_comes_first(SettingsDriver& driver) {
  const auto tap = [&](const KeyStroke& stroke, bool opens, const char* otherwise) {
    driver.tap(stroke);
    driver.require(driver.is_open() == opens, otherwise);
  };
  tap({SDLK_ESCAPE}, false, "the dialog did not close for the CLI lock case");
  {
    // Set while the dialog is closed, so that the dialog is opened with it. The game's own lock
    // applies at the same time, which is what makes this a test of priority.
    const base::ScopedValue base_game{driver.runtime.options.base_game, true};
    tap(settings_shortcut, true, "the CLI lock case did not open the dialog");
    open_page(driver, Page::mods);
    driver.require(driver.dialog().locks.mod_lock == Lock::set_on_command_line &&
                       driver.shows("The command line chose this run's mod."),
                   "the command line does not take priority over the active-game Mod lock with its note");
    tap({SDLK_ESCAPE}, false, "the CLI lock case did not close the dialog");
  }
  // The option has its former value here, so the Mods checks that follow can expect the lock of
  // the running game rather than that of the command line.
  tap(settings_shortcut, true, "the active-game lock case did not reopen the dialog");
}

void open_locked_mods(SettingsDriver& driver, const char* otherwise) {
  open_page(driver, Page::mods);
  driver.require(
      driver.dialog().locks.mod_lock == Lock::during_a_game && driver.shows_beginning("Locked during a game."),
      otherwise);
}

void mods_are_only_looked_at(SettingsDriver& driver) {
  open_locked_mods(driver, "Mods is not locked during a game with its note");
  const EngineSettings before = driver.live();
  const settings::Dialog& dialog = driver.dialog();
  driver.require(mod_rows(dialog).front().playing && mod_rows(dialog).front().mod == settings::question_without_mod,
                 "Mods does not show the mod played first");
  // The count itself is the condition: a page without a visible row gives 0 and fails. Since the
  // predicate accepts any control, every visible row of the page is pressed.
  driver.require(press_locked(
                     driver, [](i32) { return true; },
                     "a press on disabled Mods changed focus, asked to switch, or changed settings"),
                 "Mods has no row to press");

  // The controls that the focus may stop at: the three buttons and one entry for each page. With
  // five pages that makes eight, and the set's size is later used as the length of one round.
  std::set<i32> enabled{control::restore, control::cancel, control::ok};
  for (const Page page : dialog_pages(dialog)) enabled.insert(page_control(page));
  driver.tap({SDLK_TAB});
  driver.require(enabled.contains(dialog.focused), "Tab did not establish focus on an enabled Mods-page control");
  // Clicks the entry of the page that is already open, which gives the rounds below a known place
  // to start from.
  open_page(driver, Page::mods);
  const i32 entry = page_control(Page::mods);
  driver.require(dialog.focused == entry, "a click on Mods' entry did not focus it");
  // Tab and Down, forwards and backwards. Each key is pressed as often as there are enabled
  // controls, so with eight of them the eighth press has to arrive at Mods' entry again. A locked
  // control in the round fails at once, and a control that is left out makes the round end
  // elsewhere.
  for (const KeyStroke key : {KeyStroke{SDLK_TAB}, {SDLK_TAB, SDL_KMOD_SHIFT}, {SDLK_DOWN}, {SDLK_UP}}) {
    for (std::size_t i = 0; i < enabled.size(); ++i) {
      driver.tap(key);
      driver.require(driver.is_open() && enabled.contains(dialog.focused),
                     "a key moved the focus outside the enabled controls of locked Mods");
    }
    driver.require(dialog.focused == entry, "a complete focus cycle did not return to Mods' entry");
  }
  for (const u32 key : {SDLK_RIGHT, SDLK_LEFT, SDLK_SPACE, SDLK_Y}) driver.tap({key});
  // Looks at soft_restart as well as the question, so a key that switched the mod without asking
  // first fails too.
  driver.require(driver.is_open() && dialog.question_row == settings::no_question &&
                     !driver.runtime.state.soft_restart && driver.live() == before,
                 "a press or a key asked to switch the mod or changed a setting during a game");
}

// The texts for the steps of scroll_to_renderer_rows, in the order in which they can fail. The
// caller brings them, so that the same steps can report on a game played alone and on a shared
// one.
struct GraphicsVerdicts {
  const char *not_at_end, *last_rows_missing, *not_scrolled, *renderer_rows_missing;
};

void scroll_to_renderer_rows(SettingsDriver& driver, const GraphicsVerdicts& verdicts) {
  open_page(driver, Page::graphics);
  driver.tap({SDLK_END});
  driver.require(driver.scroll() == driver.scroll_limit(), verdicts.not_at_end);
  driver.require(driver.shows("World shadows") && driver.shows("Surface shading"), verdicts.last_rows_missing);
  // Both rows have to show in the same view, as the callers go on to look at the two together
  // without scrolling again.
  const auto both = [&] { return driver.shows("Hardware acceleration") && driver.shows("Vertical sync"); };
  driver.require(driver.page_down_until(both, verdicts.not_scrolled), verdicts.renderer_rows_missing);
}

// Home comes first so that the scroll starts at 0, which makes the 24 below the distance of a
// single notch.
void wheel_stays_in_dialog(SettingsDriver& driver) {
  driver.tap({SDLK_HOME});
  const TallSection tall{driver};
  const f32 zoom = match_camera(driver.runtime).target_zoom;
  const Surface before = presented_frame(driver.runtime);
  driver.turn_wheel(settings_point(driver.runtime, 240, 162), -1);
  driver.require(driver.scroll() == 24, "a notch of the wheel did not scroll the dialog");
  driver.require(match_camera(driver.runtime).target_zoom == zoom, "the wheel over the dialog zoomed the battlefield");
  // The scroll value could change without a new picture, so the pixels inside the dialog are
  // compared as well.
  driver.require(differing_pixels(before, presented_frame(driver.runtime), settings_dialog_rect(driver.runtime.layout)),
                 "a scroll did not draw the dialog again");
  driver.tap({SDLK_HOME});
  driver.require(driver.scroll() == 0, "Home did not scroll the dialog back to its top");
}

// Starts with the dialog open over the in-game menu and ends with both closed. The steps build on
// each other, as each one takes the state that the last one left.
void keys_over_menu(SettingsDriver& driver) {
  Runtime& runtime = driver.runtime;
  const auto button = settings_button_rect(runtime.layout);
  // Aims one button height above the ZQ button, where the menu's column lies beneath the dialog.
  // Had the press gone through, the menu could have answered it.
  click_check_point(runtime, {button.x, button.y - button.height});
  driver.require(driver.is_open() && match_menu_shown(runtime), "a press beside the dialog reached the in-game menu");
  const bool wheel_zoom = driver.dialog().initial.wheel_zoom;
  // Turns the setting round, so that Escape has something to undo: if it was on, the draft has it
  // off, and it must be on again after the dialog closes.
  driver.change_draft([&](EngineSettings& draft) { draft.wheel_zoom = !wheel_zoom; });
  driver.hold({SDLK_ESCAPE});
  driver.require(!driver.is_open(), "Escape did not close the dialog");
  driver.require(driver.live().wheel_zoom == wheel_zoom, "Escape did not put the opened settings back");
  driver.require(match_menu_shown(runtime), "Escape did not go back to the in-game menu");
  // Repeats the Escape that has just closed the dialog, before the key is let go. Without care for
  // repeats, one long press would close the dialog and then the menu below it.
  driver.hold({SDLK_ESCAPE, 0, true});
  driver.require(match_menu_shown(runtime), "a held Escape reached the in-game menu");
  driver.let_go({SDLK_ESCAPE});

  driver.hold(settings_shortcut);
  driver.require(driver.is_open(), "the shortcut did not open the dialog");
  driver.let_go(settings_shortcut);
  driver.tap({SDLK_RETURN});
  driver.require(!driver.is_open() && match_menu_shown(runtime),
                 "Enter did not close the dialog back to the in-game menu");
  resume_match_pause(runtime);
  driver.require(!match_menu_shown(runtime), "the in-game menu did not resume");
  // The menu is gone and the game runs, so the key is tried where the full shortcut is about to
  // work.
  driver.tap({SDLK_COMMA});
  driver.require(!driver.is_open(), "the comma alone opened the dialog");
  // From play the shortcut has to bring up two things, the paused menu and the dialog over it.
  // Escape then takes away the dialog, and the next opening starts from the menu.
  driver.tap(settings_shortcut);
  driver.require(driver.is_open() && match_menu_shown(runtime),
                 "the shortcut in play did not open the dialog over the paused in-game menu");
  driver.tap({SDLK_ESCAPE});
  driver.require(!driver.is_open(), "Escape did not close the dialog");
  driver.open_by_shortcut();
  // Takes the menu away from under the open dialog. The dialog is expected to follow within the
  // one tick below.
  resume_match_pause(runtime);
  tick_screen_packages(runtime);
  driver.require(!driver.is_open(), "the dialog stayed open without the in-game menu");
}

void acceleration_waits(SettingsDriver& driver, const std::string& level, HardwareAcceleration value) {
  driver.require(driver.find(driver.row(Setting::hardware_acceleration), level).has_value(),
                 joined("Hardware acceleration's ", level, " does not show"));
  driver.choose(Setting::hardware_acceleration, level);
  tick_screen_packages(driver.runtime);
  // The setting itself changes at once, while the status says that the running match still holds
  // it back. Both are checked, since either could be right without the other.
  driver.require(driver.live().hardware_acceleration == value,
                 "Hardware acceleration was not set to " + level + " in a shared game");
  driver.require(acceleration_status(driver.runtime).state == AccelerationState::match_runs,
                 "Hardware acceleration " + level + " in a shared game does not wait for its end");
  driver.require(driver.shows("Off for this game: in a shared game, " + level),
                 "the status does not say " + level + " waits for the next game");
}

// Works out the expected locks from the report, the options and the machine, then compares them
// with those of the dialog, because the right answer depends on where the check runs.
void renderer_rows_in_shared_game(SettingsDriver& driver) {
  constexpr const char* last_rows = "shared-game Graphics End does not show its current last rows";
  scroll_to_renderer_rows(driver, {last_rows, last_rows, "Page Down did not reveal shared-game Graphics controls",
                                   "shared-game Graphics does not show acceleration and Vertical sync"});
  const settings::Locks locks = driver.dialog().locks;
  settings::AccelerationStatus status;
  const AccelerationReport report = acceleration_report(driver.runtime, status);
  // A machine without vertical sync gives its own reason, which goes before that of the running
  // game.
  const Lock sync = report.vertical_sync_unavailable ? Lock::not_available_here : Lock::during_a_game;
  // The command line goes before the machine: with the option given, what the machine can do is
  // not asked.
  const Lock acceleration =
      driver.runtime.options.hardware_acceleration ? Lock::set_on_command_line : driver.acceleration_lock_of_machine();
  driver.require(locks.vertical_sync_lock == sync, "a shared game does not lock Vertical sync");
  driver.require(locks.acceleration_lock == acceleration,
                 "shared-game Hardware acceleration has the wrong capability or command-line lock");
  driver.require(driver.shows(lock_text(sync)), "Vertical sync does not say it is locked during the game");
  // Vertical sync is locked in a shared game whatever the reason. Hardware acceleration is pressed
  // here just when something locks it, as a press on a free row would change it.
  const auto locked = [&](i32 control) {
    return control == driver.row(Setting::vertical_sync) ||
           (acceleration != Lock::none && control == driver.row(Setting::hardware_acceleration));
  };
  driver.require(press_locked(driver, locked, "a disabled shared-game Graphics control changed focus or settings"),
                 "no disabled shared-game Graphics controls were exercised");
  // No level can be chosen on a locked row, so its reason is the last thing to check and the steps
  // below are left out.
  if (acceleration != Lock::none)
    return driver.require(driver.shows(lock_text(acceleration)),
                          "Hardware acceleration does not show its exact disabled reason");
  acceleration_waits(driver, "Full", HardwareAcceleration::full);
  acceleration_waits(driver, "Basic", HardwareAcceleration::basic);
  driver.keep_dialog("match-dialog-shared-graphics");
}

}  // namespace

// Takes over the dialog that over_a_match has open above the paused menu. The keys come last
// because they close both.
void settings_check::game_played_alone(SettingsDriver& driver) {
  locked_rows(driver, Lock::during_a_game, "match-dialog-alone");
  // Once is enough for the command line, so it runs at just one of the canvas widths.
  if (driver.runtime.layout.canvas_width == 640) command_line_comes_first(driver);
  mods_are_only_looked_at(driver);
  driver.require(!driver.shows(still_running), "a game played alone says it is shared");
  scroll_to_renderer_rows(
      driver, {"End did not scroll Graphics to its end", "Graphics at its end does not show its current last two rows",
               "Page Down did not advance Graphics toward its settings",
               "Graphics does not show Hardware acceleration and Vertical sync in any viewport"});
  const settings::Locks locks = driver.dialog().locks;
  driver.require(locks.acceleration_lock != Lock::during_a_game && locks.vertical_sync_lock != Lock::during_a_game,
                 "a game played alone locks Hardware acceleration or Vertical sync");
  wheel_stays_in_dialog(driver);
  keys_over_menu(driver);
}

void settings_check::shared_game(SettingsDriver& driver) {
  Runtime& runtime = driver.runtime;
  // Taken before the shared game begins, as the levels chosen during it have to be gone after
  // Escape.
  const EngineSettings before = driver.live();
  {
    // The session lasts to the end of this block, so the renderer is told that no match runs after
    // the sharing is over.
    const SharedSession shared{runtime};
    begin_render_tier_match(runtime, render_policy::MatchKind::shared);
    show_match_pause_menu(runtime);
    driver.open_by_shortcut("in a shared game");
    const settings::Locks& locks = driver.dialog().locks;
    driver.require(locks.path_search_lock == Lock::set_by_host && locks.unit_limit_lock == Lock::set_by_host &&
                       locks.shared_game_lock == Lock::during_a_game,
                   "a shared game does not leave Pathfinding cycles and Unit limit to the host");
    // The menu and the dialog are both open here, and still the clock has to step, as the other
    // players go on. A game played alone stands still at this point.
    driver.require(match_clock_steps(runtime), "a shared game stopped under the dialog");
    driver.require(driver.shows(still_running), "the dialog does not say the shared game is still running");
    locked_rows(driver, Lock::set_by_host, "match-dialog-shared");
    open_locked_mods(driver, "a shared game does not lock Mods with its note");
    renderer_rows_in_shared_game(driver);
    driver.tap({SDLK_ESCAPE});
    // Acceleration must also have been off beforehand. Otherwise choosing Full might have changed
    // nothing, and the checks of waiting would have shown little.
    driver.require(driver.live() == before && before.hardware_acceleration == HardwareAcceleration::off,
                   "Escape did not put Hardware acceleration back Off");
    driver.require(!driver.is_open(), "Escape did not close the dialog");
  }
  begin_render_tier_match(runtime, render_policy::MatchKind::none);
  resume_match_pause(runtime);
}

}  // namespace zq::app
