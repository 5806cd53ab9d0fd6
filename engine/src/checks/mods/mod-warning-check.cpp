/*
 * Plays one check over several runs of the program, with options.start_pass choosing the stage.
 * The first stage writes the made-up mods that the later ones play, and each stage but the last
 * ends by switching to the next mod through the settings dialog, which asks for a soft restart. A
 * stage that plays a mod first proves that the switch took hold, then compares the gaps found at
 * the start with what the player is told, and then presses Skirmish's Start. Between runs, the
 * state lives in the folders on disk and in the preference that names the mod's directory.
 */
#include "checks/mods/mod-warning-check.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <stdexcept>

#include "app/controls/input/dispatch.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/files/user-folder/player-folder.h"
#include "app/files/user-folder/user-paths.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/match-clock.h"
#include "app/match/setup/seats/side-table.h"
#include "app/match/view/match-entry.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/event-conversion.h"
#include "app/screens/mods/start-gaps.h"
#include "app/screens/notices/player-notices.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/profile-layers.h"
#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "checks/front-end/screen-driver.h"
#include "checks/mods/notice-clicks.h"
#include "checks/reports.h"
#include "checks/settings-clicks.h"
#include "checks/synthetic-clicks.h"
#include "data/data-layout.h"
#include "data/languages.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"
#include "ui/engine-settings/dialog/dialog-input.h"
#include "ui/engine-settings/settings-keys.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using ui::engine_settings::Dialog;
using ui::engine_settings::DialogAction;
using ui::engine_settings::DialogKey;

// The rewritten SIDEDATA points at these two names, and the stages require that no file is found
// for them. A GAF or FNT of that name anywhere in the game's data would break the check.
constexpr const char* panels = "WARNCHECKINT";
constexpr const char* font = "WARNCHECKFNT";
constexpr int played_ticks = 300;

// Also handed to notice_button_point, so that a notice without the wanted button is reported under
// this check's name.
constexpr Requirement require_warning{"mod warning check: "};

// Makes the parent folders first, since an ofstream makes none. Binary mode keeps line ends as
// they are given, which matters for SIDEDATA copied from the game.
void write_mod_file(const fs::path& file, const std::string& text, const char* otherwise) {
  fs::create_directories(file.parent_path());
  std::ofstream stream{file, std::ios::binary};
  stream << text;
  stream.close();
  // Tested after the close, because buffered bytes can fail to reach the file as late as that.
  require_warning(!stream.fail(), otherwise);
}

// The game's sides, with another value for a key of the second one.
std::string with_value(const std::string& sides, const std::string& key, const char* value) {
  // Positions found in this lower-case copy are used to cut the original, so both must have the
  // same length. The key has to be given in lower case.
  const std::string folded = base::lower(sides);
  // The search begins at [side1], so an equal key of the first side is passed over. Without that
  // heading the start is npos and nothing is found. A match always lies behind the heading, so
  // folded[at - 1] exists.
  for (auto at = folded.find(key, folded.find("[side1]")); at != folded.npos; at = folded.find(key, at + 1)) {
    const auto equals = folded.find_first_not_of(" \t", at + key.size());
    // A longer key that ends in this one is turned down here, and one that begins with it is
    // turned down by the '=' test: for "font", both "sidefont=" and "fontgaf=" are skipped.
    const bool own_word = std::string_view{" \t\r\n;{"}.find(folded[at - 1]) != std::string_view::npos;
    if (!own_word || equals == folded.npos || folded[equals] != '=') continue;
    const auto end = folded.find(';', equals);
    if (end == folded.npos) break;
    // Keeps all up to and including the '=' and all from the ';' on, so "intgaf=OLD;" becomes
    // "intgaf=WARNCHECKINT;" and the rest of the text stays byte for byte.
    return sides.substr(0, equals + 1) + value + sides.substr(end);
  }
  require_warning(false, "the game's SIDEDATA names no " + key + " for SIDE1");
  return {};
}

// Cuts from the LOGO heading through the first closing brace behind it. This holds as long as LOGO
// has no block inside it, since the cut would then end at the inner brace.
std::string without_logo(const std::string& sides) {
  const std::string folded = base::lower(sides);
  // A heading that is not found gives npos, from which the next search finds nothing either, so
  // one test of both ends covers every case.
  const auto start = folded.find("[logo]", folded.find("[side1]")), end = folded.find('}', start);
  require_warning(start != folded.npos && end != folded.npos, "the game's SIDEDATA has no LOGO for SIDE1");
  return sides.substr(0, start) + sides.substr(end + 1);
}

// Built anew in each run, so nothing kept in it outlasts a restart.
struct WarningCheck {
  Runtime& runtime;
  // Made absolute and plain because paths and texts built from it are compared exactly with the
  // stored mod directory, the played folder and the last line of the warning.
  const fs::path mods = plain_folder(fs::absolute(user_folder(runtime))) / "Mods";

  // folder("hollow") is Mods/warning-check-hollow. write_profile uses the same prefix for the id,
  // and require_played relies on the two agreeing.
  fs::path folder(const char* name) const { return mods / ("warning-check-" + std::string{name}); }

  // --- What is told ---

  const ui::engine_settings::Notice* warning() const {
    // Points into the notice that the runtime holds, or is null when none is shown. Ask again
    // after any event that may close it instead of keeping the pointer.
    const auto& shown = runtime.player_notices.get()->shown;
    return shown ? &*shown : nullptr;
  }
  // Counts within one run. A warning that closed and came back is caught by this number even if
  // none is shown at the moment of the test.
  u32 times_shown() const { return runtime.player_notices.get()->times_shown; }
  // The title comes first and the paragraphs follow in their order, the same order in which
  // expect_warning builds its lines. Without a warning the list is empty.
  std::vector<std::string> told() const {
    std::vector<std::string> texts;
    if (!warning()) return texts;
    texts.push_back(warning()->title);
    for (const auto& paragraph : warning()->paragraphs) texts.push_back(paragraph.text);
    return texts;
  }
  // Stands in for some frames of the main menu without drawing them. It serves both to bring the
  // warning up and, after closing, to show that it stays away.
  void wait_on_main_menu() const {
    for (int i = 0; i < frames_of_the_menu; ++i) tell_incomplete_mod(runtime);
  }
  void close_warning_with_key(u32 key, Screen screen, const std::string& screen_name) const {
    // The press alone must close the warning. The release is sent after that, and the screen is
    // tested last, so a release that reaches the menu beneath and leaves it is caught as well.
    require_warning(goes_on_after(runtime, check_key_event(runtime, key)), "a key on the warning ended the run");
    require_warning(!warning(), "a key did not close the warning");
    require_warning(goes_on_after(runtime, check_key_event(runtime, key, false)), "a key's release ended the run");
    require_warning(runtime.state.screen == screen, "closing the warning left " + screen_name);
  }
  void take_snapshot(const std::string& name) const {
    if (runtime.options.snapshot.empty()) return;
    // Parks the pointer at the left edge, so that snapshots do not depend on where the last click
    // left it.
    send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, {4, 240});
    write_ppm(step_snapshot(runtime.options.snapshot, name), presented_frame(runtime));
  }
  // On the main menu, with these lines between the first and the last.
  void expect_warning(const std::string& mod, const fs::path& mod_folder, std::vector<std::string> lines,
                      const char* unshown, const char* otherwise) const {
    wait_on_main_menu();
    // The count of 1 makes this fit for the first warning of a run only; later ones are tested by
    // hand.
    require_warning(warning() && times_shown() == 1, unshown);
    // For the mod "This mod" the list becomes MOD FILES MISSING, "This mod is missing files.", the
    // caller's lines and then the folder's path.
    lines.insert(lines.begin(), {"MOD FILES MISSING", mod + " is missing files."});
    lines.push_back(path_to_utf8(mod_folder));
    // The comparison of the texts goes first: once it holds, there are at least two paragraphs, so
    // back() is valid. The last one must also be marked as a path.
    require_warning(
        told() == lines && warning()->action_label == "OPEN MOD FOLDER" && warning()->paragraphs.back().path,
        otherwise);
  }
  void tap_under_ok() const {
    const MapPoint middle = notice_button_point(runtime, 0, require_warning);
    // Lands beneath the button but within two thirds of a finger's reach. With a height of 20 and
    // a reach of 12 it is 10 + 8 - 1 = 17 below the middle, where the button's own rows end at 9.
    // With a reach of 1 it is 10, the first row under the button.
    const i32 below =
        (placed_notice(runtime).button_rects[0].height + 1) / 2 + std::max(1, finger_reach(runtime, 1) * 2 / 3) - 1;
    f32 x = 0, y = 0;
    int width = 0, height = 0;
    require_warning(
        frame_to_window(runtime.sdl.renderer, static_cast<f32>(middle.x), static_cast<f32>(middle.y + below), &x, &y),
        "a finger could not be placed on the window");
    // SDL gives finger positions as fractions of the window, so the size is a divisor below and
    // may not be zero.
    require_warning(SDL_GetWindowSize(runtime.sdl.window, &width, &height) && width > 0 && height > 0,
                    "the window has no size");
    // Set before the events go out, because their touch ID is made up here and was not reported by
    // SDL.
    runtime.touch.make().accept_unknown_devices = true;
    // Down and up share finger, device and place, which makes them one tap. Both pass through
    // dispatch_event, so the way from window to frame is tested along with the button.
    for (const u32 type : {SDL_EVENT_FINGER_DOWN, SDL_EVENT_FINGER_UP}) {
      SDL_Event event{};
      event.type = type;
      event.tfinger.windowID = SDL_GetWindowID(runtime.sdl.window);
      event.tfinger.touchID = 0x70C5;
      event.tfinger.fingerID = 1;
      event.tfinger.x = x / static_cast<f32>(width);
      event.tfinger.y = y / static_cast<f32>(height);
      event.tfinger.pressure = 1;
      bool running = true;
      dispatch_event(runtime, event, running);
      require_warning(running, "a finger on the warning ended the run");
    }
  }
  // Fits the first warning of a run only, as the count must still be 1 after the menu has had its
  // frames again.
  void close_for_good(u32 key) const {
    close_warning_with_key(key, Screen::main_menu, "the main menu");
    wait_on_main_menu();
    require_warning(!warning() && times_shown() == 1, "the warning showed again");
  }
  // Index 1 is the second side, whose SIDEDATA entries write_mods changes. The name is read from
  // the side table, so the expected text follows the data that is played.
  std::string side_line(const std::string& file) const {
    return "The " + std::string{side_table(runtime).sides[1].name} + " side's " + file +
           " isn't in this mod's files; games show without it.";
  }
  std::string commander_line(std::size_t side) const {
    const auto& record = side_table(runtime).sides[side];
    return "The " + std::string{record.name} + " commander (" + record.commander + ") isn't in this mod's units.";
  }

  // --- Made-up mods ---

  void write_profile(const char* name, const char* title, const char* description, const char* more = "") const {
    // What is given as more is appended at the top level of the YAML, so it has to bring its own
    // line ends and start without indentation.
    write_mod_file(folder(name) / "zqmod.yaml",
                   "zqmod: 1\nid: warning-check-" + std::string{name} + "\nname: Warning Check " + title +
                       "\nversion: \"1.0\"\ndescription: A made-up profile " + description +
                       ".\nrequires: {base: bm-3.1c, catalogue: 1}\nauthor: {name: unknown}\n"
                       "packaging: {revision: 1, date: 2026-10-04, packager: Zaqmire}\n" +
                       more,
                   "a test profile could not be written");
  }
  // Takes SIDEDATA and the commander's name from what the runtime has loaded, so it belongs to the
  // run without a mod; under a mod the copies would start from changed data.
  void write_mods() const {
    using data::defs::DataDirectory;
    // Unit files are looked for under the extension HLW here, so play_without_units finds no unit
    // and no commander at all.
    write_profile("hollow", "Hollow", "whose unit files are missing",
                  "layout:\n  file-extensions: {unit-definition: HLW}\n");
    write_profile("dropped", "Dropped", "whose first side's commander is dropped");
    write_profile("sideart", "Side Art", "whose second side's art and font are missing");
    write_profile("whole", "Whole", "that plays whole");
    // A unit file that isn't the game's own kind counts for nothing.
    const std::string commander = side_table(runtime).sides[0].commander;
    // Bears the name of the first side's commander and lies where the mod's units go, so it stands
    // in for the game's own file. The catalog drops it, which leaves just that commander missing.
    write_mod_file(
        folder("dropped") / data::defs::directory_name(DataDirectory::units) /
            (commander + "." + data::defs::unit_extension()),
        "[UNITINFO]\r\n{\r\n\tUnitName=" + commander + ";\r\n\tVersion=1.0;\r\n\tCopyright=A made-up line;\r\n}\r\n",
        "the dropped profile's unit file could not be written");

    // The same relative path serves for reading from the game and for writing under each mod's
    // folder.
    const std::string place = data::defs::data_path(DataDirectory::gamedata, "SIDEDATA.TDF");
    const auto bytes = runtime.assets.load_file_contents(place);
    require_warning(bytes.has_value(), "the game has no SIDEDATA");
    const std::string sides{bytes->begin(), bytes->end()};
    // The second text builds on the first, so barer lacks both panels and font while bare lacks
    // the panels alone.
    const std::string bare = with_value(sides, "intgaf", panels), barer = with_value(bare, "font", font);
    // The names sideless and logoless get no zqmod.yaml, which makes them mod folders without a
    // profile. The stages that play dropped and sideart expect exactly the gaps given to them
    // here.
    for (const auto& [name, text] : {std::pair{"dropped", bare}, std::pair{"sideart", barer},
                                     std::pair{"sideless", barer}, std::pair{"logoless", without_logo(sides)}}) {
      write_mod_file(folder(name) / place, text, "a test folder's SIDEDATA could not be written");
    }
  }

  // Asks on the page of mods, as a player would.
  Dialog* ask_for(const char* name) const {
    // Listed anew before the dialog opens, since the folders may have been written in this same
    // run.
    list_offered_mods(runtime);
    open_engine_settings_dialog(runtime, ui::engine_settings::DialogKind::engine);
    Dialog& dialog = *engine_settings_dialog(runtime);
    show_page(dialog, ui::engine_settings::Page::mods);
    const i32 mod = offered_mod(dialog, path_to_utf8(folder(name)));
    require_warning(mod != ui::engine_settings::no_question, "Mods does not list the test profile");
    // The click only raises the question on that row. The switch itself needs the accept key that
    // follows.
    require_warning(click_mod(dialog, mod) && dialog.question_row == mod, "a click did not ask to switch");
    const DialogAction action = dialog_key(dialog, DialogKey::accept);
    require_warning(action == DialogAction::switch_mod, "SWITCH did not ask for the switch");
    take_engine_settings_action(runtime, action);
    // Fetched again because the action may have closed the dialog, after which the reference above
    // must not be used. A refused switch leaves it open, and the first stage reads the refusal
    // from it.
    return engine_settings_dialog(runtime);
  }
  // Ends a stage: apart from a report, nothing should follow, since the run is about to stop and
  // start over.
  void switch_to(const char* name) const {
    ask_for(name);
    require_warning(runtime.state.soft_restart, "SWITCH did not end the run");
  }
  void require_played(const char* name, const std::string& what) const {
    const auto* profile = mod_profile(runtime);
    // A folder without zqmod.yaml has no profile, so both ids are empty for sideless, while
    // sideart must give warning-check-sideart.
    const std::string id = fs::exists(folder(name) / "zqmod.yaml") ? "warning-check-" + std::string{name} : "";
    require_warning(plays_mod(runtime.options) &&
                        engine_settings(runtime).mod_directory == path_to_utf8(folder(name)) &&
                        played_mod_folder(runtime.options) == folder(name) && (profile ? profile->id : "") == id,
                    "the switch to " + what + " did not play it");
  }
  bool lacks_of_second_side(std::initializer_list<std::string> files) const {
    // Compares count and order too, so one more gap, or one of another side, fails. That is what
    // lets the callers say "they alone".
    return std::ranges::equal(mod_start_gaps(runtime).missing_side_files, files,
                              [this](const SideFileGap& gap, const std::string& file) {
                                return gap.side == side_table(runtime).sides[1].name && gap.file == file;
                              });
  }

  // --- The runs ---

  void open_skirmish() const {
    exercise_click(runtime, "SINGLE");
    exercise_click(runtime, "Skirmish");
    require_warning(runtime.state.screen == Screen::skirmish, "Skirmish did not open its setup");
  }

  void play_without_a_mod() const {
    write_mods();
    require_warning(!plays_mod(runtime.options), "the first run plays a mod");
    require_warning(!mod_start_gaps(runtime).any(), "the game played without a mod warns");
    Dialog* dialog = ask_for("logoless");
    // A refusal must show in the open dialog, in its message and in a draft that is back at the
    // stored directory, and no restart may be asked for.
    require_warning(dialog && !runtime.state.soft_restart &&
                        dialog->folder_notice ==
                            data::languages::interface_text("That folder cannot be played; the log says why.") &&
                        dialog->draft.mod_directory == engine_settings(runtime).mod_directory,
                    "the switch to warning-check-logoless was not refused");
    // The dialog has to be gone before switch_to opens it again.
    take_engine_settings_action(runtime, dialog_key(*dialog, DialogKey::back));
    require_warning(!engine_settings_dialog(runtime), "Escape did not close the refused switch's dialog");
    fs::remove_all(folder("logoless"));
    switch_to("sideless");
    std::puts(
        "mod warning check: refused the folder whose second side's LOGO is missing, and switched to the one whose "
        "second side's panels and font are missing");
  }

  // Serves two stages that differ in the mod's title: a folder without a profile is called "This
  // mod", one with a profile by its name.
  void play_without_side_art(const char* name, const char* what, const std::string& title, const char* next) const {
    require_played(name, what);
    const std::string missing_panels = "anims/" + std::string{panels} + ".GAF",
                      missing_font = "fonts/" + std::string{font} + ".FNT";
    // Missing side files do not keep games from starting, in contrast to missing units or
    // commanders.
    require_warning(!mod_start_gaps(runtime).games_refused() && lacks_of_second_side({missing_panels, missing_font}),
                    "the second side's missing panels and font, and they alone, are not found missing");
    expect_warning(title, folder(name),
                   {side_line(missing_panels), side_line(missing_font),
                    "Its games still start. Add the missing files to its folder to show them:"},
                   "the side files' warning did not show over the main menu",
                   "the warning does not name the second side's panels and font, say that games still start and show "
                   "the mod's folder");
    take_snapshot(name + std::string{"-warning"});
    close_for_good(SDLK_RETURN);
    open_skirmish();
    auto& players = frontend_session(runtime).skirmish.slots;
    // The player takes the second side, so the HUD drawn is the one that lacks its files. Both
    // sides are set before Start is pressed.
    players[0].side = 1;
    players[1].side = 0;
    exercise_click(runtime, "Start");
    // The count stays at 1, so Start may not warn again about files that games can do without.
    require_warning(runtime.match && runtime.state.screen == Screen::match && !warning() && times_shown() == 1,
                    "the skirmish did not start, or warned");
    const auto lacks = [this](data::defs::SideFile kind) { return match_side_file(runtime, kind).empty(); };
    // The gadgets must still be there while both files resolve to empty paths and no side font is
    // set.
    require_warning(match_view_side(runtime.match.get()) == 1 && !hud_gadgets(runtime).empty() &&
                        lacks(data::defs::SideFile::gaf) && lacks(data::defs::SideFile::font) &&
                        !hud_look(runtime).side_font,
                    "the second side's HUD is not drawn without its panels and in COMIX, unmeasured");
    // Steps the simulation directly, without drawing. The surface is built once afterwards, which
    // also draws the HUD without its panels.
    for (int i = 0; i < played_ticks; ++i) step_match_simulation(runtime);
    rebuild_surface(runtime);
    take_snapshot(name + std::string{"-match"});
    require_warning(runtime.state.screen == Screen::match && runtime.match->world.game_tick >= played_ticks,
                    "the skirmish did not play its ticks");
    leave_match(runtime);
    std::printf(
        "mod warning check: %s warned once of the second side's panels and font, and its skirmish on that side played "
        "%d ticks\n",
        title.c_str(), played_ticks);
    switch_to(next);
  }

  void play_without_units() const {
    require_played("hollow", "the hollow profile");
    const ModStartGaps gaps = mod_start_gaps(runtime);
    require_warning(gaps.no_units && gaps.missing_commanders.size() == side_table(runtime).count,
                    "the hollow profile's missing units and commanders are not found");
    // One line tells of the units, then one of each side's commander in the table's order, and the
    // closing line says that games can't start.
    std::vector<std::string> lines{"None of this mod's units were found."};
    for (std::size_t side = 0; side < side_table(runtime).count; ++side) lines.push_back(commander_line(side));
    lines.push_back("Its games can't start until the mod's files are added to its folder:");
    expect_warning("Warning Check Hollow", folder("hollow"), lines, "the warning did not show over the main menu",
                   "the warning does not name the mod, its first side's commander and its folder");
    take_snapshot("main-menu");
    auto& opened = runtime.user_folder.make().opened_folders;
    // Emptied first, so that the comparison below proves exactly one opening, of this folder.
    // Button 1 is the action beside OK and must leave the warning open.
    opened.clear();
    click_check_point(runtime, notice_button_point(runtime, 1, require_warning));
    require_warning(warning() && opened == std::vector{folder("hollow")},
                    "OPEN MOD FOLDER did not show the mod's folder, or closed the warning");
    close_for_good(SDLK_ESCAPE);
    std::puts(
        "mod warning check: the warning showed once over the main menu, showed the mod's folder and closed on Escape");

    const auto warned_on_setup = [this] {
      return !runtime.match && runtime.state.screen == Screen::skirmish && warning();
    };
    open_skirmish();
    exercise_click(runtime, "Start");
    require_warning(warned_on_setup() && times_shown() == 2, "Start did not warn and stay on the skirmish setup");
    take_snapshot("skirmish");
    close_warning_with_key(SDLK_RETURN, Screen::skirmish, "the skirmish setup");

    // The start itself fails too, when nobody has asked before.
    i32& pressed = frontend_view(runtime).selected_gadget;
    // Calling the start directly passes by the handling of the click, so the gadget that a click
    // would have selected is set by hand.
    pressed = ScreenDriver{runtime, "mod warning check"}.index_of("Start");
    require_warning(!start_skirmish_from_setup(runtime, {ui::frontend_state::MenuHandle{1}, 0}) && warned_on_setup() &&
                        times_shown() == 3,
                    "a failed start did not come back to the skirmish setup with the warning");
    // Taken back before the tap, so that Start does not stay selected while the warning is closed
    // by finger.
    pressed = FrontendView::none;
    tap_under_ok();
    require_warning(!warning(), "a finger just under OK did not close the warning");
    require_warning(runtime.state.screen == Screen::skirmish, "closing the warning left the skirmish setup");
    std::puts(
        "mod warning check: Skirmish's Start warned and stayed on the setup; a start past the warning came back to it, "
        "and a finger just under OK closed it");
    switch_to("dropped");
  }

  void play_without_a_commander() const {
    require_played("dropped", "the dropped profile");
    const std::string missing_panels = "anims/" + std::string{panels} + ".GAF";
    const ModStartGaps gaps = mod_start_gaps(runtime);
    // The other units must still be found, so this stage tells one lost commander apart from a mod
    // without units.
    require_warning(!gaps.no_units && gaps.missing_commanders.size() == 1 &&
                        gaps.missing_commanders[0].commander == side_table(runtime).sides[0].commander,
                    "the dropped commander, and it alone, is not found missing");
    require_warning(lacks_of_second_side({missing_panels}),
                    "the second side's missing panels, and they alone, are not found missing");
    constexpr const char* untold =
        "the warning of the dropped commander and the missing panels did not show over the main menu";
    // The commander comes before the side's file. The panels alone would let games start, but the
    // missing commander decides the closing line.
    expect_warning("Warning Check Dropped", folder("dropped"),
                   {commander_line(0), side_line(missing_panels),
                    "Its games can't start until the mod's files are added to its folder:"},
                   untold, untold);
    close_for_good(SDLK_RETURN);
    std::puts(
        "mod warning check: a commander whose unit the catalog drops and a side's missing panels warned as missing, "
        "and nothing else");
    switch_to("whole");
  }

  void play_whole() const {
    require_played("whole", "the whole profile");
    require_warning(!mod_start_gaps(runtime).any(), "the whole profile has gaps");
    wait_on_main_menu();
    require_warning(!warning(), "the whole profile warned");
    open_skirmish();
    exercise_click(runtime, "Start");
    require_warning(runtime.match && runtime.state.screen == Screen::match,
                    "the whole profile's skirmish did not start");
    // Zero over the whole run, which also rules out a warning that came and went before the match.
    require_warning(!times_shown(), "the whole profile's skirmish warned");
    leave_match(runtime);
    PreferenceStore& store = runtime.preferences.make();
    // No switch follows this stage, so the mod's directory is taken out of the preferences here;
    // otherwise the next start would play the made-up mod again. The changed flag marks the store
    // for writing.
    store.values.erase(std::string{ui::engine_settings::mod_directory_key});
    store.changed = true;
    std::puts("mod warning check: the whole profile warned of nothing and started its skirmish");
  }

  void run() const {
    // Notices are held back in a run that nobody watches, so without this the warnings would not
    // show.
    runtime.player_notices.make().for_nobody = true;
    load(runtime, Screen::main_menu);
    require_warning(runtime.state.screen == Screen::main_menu, "the main menu did not open");
    // Needed before any notice is placed, since its layout is measured with these fonts.
    require_warning(engine_settings_fonts(runtime), "the dialog's fonts did not load");
    frontend_view(runtime).held_clock = 1000;  // so that all snapshots of a step are one
    // The order must agree with the names handed to switch_to: sideless, sideart, hollow, dropped,
    // whole. Pass 5 and any later one end in the last stage.
    switch (runtime.options.start_pass) {
      case 0:
        return play_without_a_mod();
      case 1:
        return play_without_side_art("sideless", "the folder without a profile", "This mod", "sideart");
      case 2:
        return play_without_side_art("sideart", "the side art profile", "Warning Check Side Art", "hollow");
      case 3:
        return play_without_units();
      case 4:
        return play_without_a_commander();
      default:
        return play_whole();
    }
  }
};

}  // namespace

void check_mod_warning(Runtime& runtime) {
  // The made-up mods are written below this folder, so an empty path has to stop the check before
  // anything is made.
  require_warning(!user_folder(runtime).empty(), "the run has no folder of the player's own");
  require_warning(runtime.sdl.window, "the check needs the SDL presenter");
  // Snapshots get a fixed window size. SDL may apply a new size later than the call, so the sync
  // waits for it before anything is drawn.
  if (!runtime.options.snapshot.empty() &&
      !(SDL_SetWindowSize(runtime.sdl.window, 1280, 720) && SDL_SyncWindow(runtime.sdl.window))) {
    throw std::runtime_error(std::string{"SDL_SetWindowSize: "} + SDL_GetError());
  }
  WarningCheck{runtime}.run();
}

}  // namespace zq::app
