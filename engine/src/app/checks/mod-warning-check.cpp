/*
 * Checks the warning about a mod's missing files over a chain of runs, of which start_pass picks
 * the present one. The first run writes made-up mods into the player's folder, and each run but
 * the last ends by switching to the next mod through the settings dialog, which asks for a soft
 * restart. In between, a run compares the warning's text line by line and tries to start a
 * skirmish. What one run leaves to the next lies in those folders and in the chosen mod directory,
 * so the passes depend on their order.
 */
#include "app/checks/mod-warning-check.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <stdexcept>

#include "app/checks/headless-match.h"
#include "app/checks/settings-clicks.h"
#include "app/checks/synthetic-clicks.h"
#include "app/frontend/frontend-session.h"
#include "app/frontend/preference-host.h"
#include "app/frontend/screen-loading.h"
#include "app/match-setup/side-table.h"
#include "app/mods/start-gaps.h"
#include "app/runtime/runtime.h"
#include "app/settings/apply-settings.h"
#include "app/settings/dialog-actions.h"
#include "app/settings/profile-layers.h"
#include "app/startup/text-paths.h"
#include "app/user-folder/player-folder.h"
#include "app/user-folder/player-notices.h"
#include "app/user-folder/user-paths.h"
#include "app/view/match-entry.h"
#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "data/data-layout.h"
#include "ui/engine-settings/dialog/dialog-input.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using ui::engine_settings::Dialog;
using ui::engine_settings::DialogAction;
using ui::engine_settings::DialogKey;

constexpr const char* mod_key = "zaqmire.mod-directory";
// These two names go into the made-up SIDEDATA for the second side, and the expected warnings are
// built from them as well.
constexpr const char* panels = "WARNCHECKINT";
constexpr const char* font = "WARNCHECKFNT";
constexpr int played_ticks = 300, frames_of_the_menu = 4;

// The text says what went wrong, and is used only when the condition does not hold.
void require(bool holds, const std::string& otherwise) {
  if (!holds) throw std::runtime_error("mod warning check: " + otherwise);
}

void write(const fs::path& file, const std::string& text) {
  fs::create_directories(file.parent_path());
  std::ofstream stream{file, std::ios::binary};
  stream << text;
  // Closed before the test, because text still in the buffer may fail to be written only at this
  // point.
  stream.close();
  require(!stream.fail(), "a file of a made-up mod could not be written: " + path_to_utf8(file));
}

// Expects text already in lower case, and answers where the second side's section starts, from
// which the other searches go on.
std::size_t second_side(const std::string& folded) {
  const auto section = folded.find("[side1]");
  require(section != folded.npos, "the game's SIDEDATA has no SIDE1");
  return section;
}

// The game's sides, with another value for a key of the second one.
std::string with_value(const std::string& sides, const std::string& key, const char* value) {
  // The search runs in lower case and the cutting in the original, so both must keep the same
  // offsets. The key has to be given in lower case.
  const std::string folded = base::lower(sides);
  for (auto at = folded.find(key, second_side(folded)); at != folded.npos; at = folded.find(key, at + 1)) {
    const auto equals = folded.find_first_not_of(" \t", at + key.size());
    // Only a whole word followed by an equals sign counts. For the key font, a name that ends in
    // font fails here, and one that begins with it fails because a letter and not '=' comes next.
    // The search starts at a bracket, so there is always a character before the match.
    const bool own_word = std::string_view{" \t\r\n;{"}.find(folded[at - 1]) != std::string_view::npos;
    if (!own_word || equals == folded.npos || folded[equals] != '=') continue;
    // The value ends before the semicolon, which is kept: font=old; becomes font=WARNCHECKFNT; for
    // the second side.
    const auto end = folded.find(';', equals);
    if (end == folded.npos) break;
    return sides.substr(0, equals + 1) + value + sides.substr(end);
  }
  require(false, "the game's SIDEDATA names no " + key + " for SIDE1");
  // Not reached, as the line above throws; it is here because the function has to answer a string.
  return {};
}

std::string without_logo(const std::string& sides) {
  const std::string folded = base::lower(sides);
  // If the section is not found, the second search starts past the end and finds nothing either.
  // The section is taken to end at the first closing brace, so it must hold no inner one.
  const auto start = folded.find("[logo]", second_side(folded)), end = folded.find('}', start);
  require(start != folded.npos && end != folded.npos, "the game's SIDEDATA has no LOGO for SIDE1");
  return sides.substr(0, start) + sides.substr(end + 1);
}

// Holds the steps that the passes share, and the passes themselves. It changes none of its own
// members; all that a step alters lies in the runtime or on disk.
struct WarningCheck {
  Runtime& runtime;
  // Made from the runtime, which therefore has to be declared before it.
  const fs::path mods = plain_folder(fs::absolute(user_folder(runtime))) / "Mods";

  fs::path folder(const char* name) const { return mods / ("warning-check-" + std::string{name}); }

  // --- What is told ---

  const ui::engine_settings::Notice* warning() const {
    const auto& shown = runtime.player_notices.get()->shown;
    return shown ? &*shown : nullptr;
  }
  // The title comes first and the paragraphs follow in order; the list is empty if no warning is
  // shown.
  std::vector<std::string> told() const {
    std::vector<std::string> texts;
    if (!warning()) return texts;
    texts.push_back(warning()->title);
    for (const auto& paragraph : warning()->paragraphs) texts.push_back(paragraph.text);
    return texts;
  }
  // Asks several times, as successive frames of the menu would, so that a warning that came up
  // again would be noticed.
  void wait_on_main_menu() const {
    for (int i = 0; i < frames_of_the_menu; ++i) tell_incomplete_mod(runtime);
  }
  // The screen is compared too, since a key that closes the warning must not also act on the menu
  // beneath it.
  void close(u32 key, Screen screen) const {
    press_check_key(runtime, key);
    release_check_key(runtime, key);
    require(!warning(), "a key did not close the warning");
    require(runtime.state.screen == screen, "closing the warning left the screen");
  }
  // Once on the main menu, with these lines between the first and the last.
  void expect_warning(const std::string& mod, const fs::path& mod_folder, std::vector<std::string> lines,
                      const std::string& otherwise) const {
    wait_on_main_menu();
    // The finished list is the title, the sentence with the mod's name, the caller's lines and the
    // folder. It must match in order and number, so an extra line in the warning fails as well.
    lines.insert(lines.begin(), {"MOD FILES MISSING", mod + " is missing files."});
    lines.push_back(path_to_utf8(mod_folder));
    require(told() == lines, otherwise);
    close(SDLK_RETURN, Screen::main_menu);
    // After the warning was closed the menu is asked again, and it has to stay silent for the rest
    // of the run.
    wait_on_main_menu();
    require(!warning(), "the warning showed again");
  }
  std::string side_line(const std::string& file) const {
    return "The " + std::string{side_table(runtime).sides[1].name} + " side's " + file +
           " isn't in this mod's files; games show without it.";
  }
  std::string commander_line(std::size_t side) const {
    const auto& record = side_table(runtime).sides[side];
    return "The " + std::string{record.name} + " commander (" + record.commander + ") isn't in this mod's units.";
  }

  // --- Made-up mods ---

  void write_profile(const char* name, const char* title, const char* more = "") const {
    write(folder(name) / "zqmod.yaml",
          "zqmod: 1\nid: warning-check-" + std::string{name} + "\nname: Warning Check " + title +
              "\nversion: \"1.0\"\nrequires: {base: bm-3.1c, catalogue: 1}\nauthor: {name: unknown}\n"
              "packaging: {revision: 1, date: 2026-10-04, packager: Zaqmire}\n" +
              more);
  }
  void write_mods() const {
    using data::defs::DataDirectory;
    // With another extension for unit files, the game's own units no longer count, which leaves
    // this mod without a single one.
    write_profile("hollow", "Hollow", "layout:\n  file-extensions: {unit-definition: HLW}\n");
    write_profile("dropped", "Dropped");
    write_profile("sideart", "Side Art");
    write_profile("whole", "Whole");
    // A unit file that isn't the game's own kind counts for nothing.
    const std::string commander = side_table(runtime).sides[0].commander;
    // Only the first side's commander is replaced, so the warning of this mod names that one and
    // no other.
    write(folder("dropped") / data::defs::directory_name(DataDirectory::units) /
              (commander + "." + data::defs::unit_extension()),
          "[UNITINFO]\r\n{\r\n\tUnitName=" + commander + ";\r\n\tVersion=1.0;\r\n\tCopyright=A made-up line;\r\n}\r\n");

    const std::string place = data::defs::data_path(DataDirectory::gamedata, "sidedata.tdf");
    const auto bytes = runtime.assets.load_file_contents(place);
    require(bytes.has_value(), "the game has no SIDEDATA");
    const std::string sides{bytes->begin(), bytes->end()};
    // The two texts build on each other: bare has made-up panels, barer has a made-up font
    // besides. The dropped mod gets the first and so warns of panels alone.
    const std::string bare = with_value(sides, "intgaf", panels), barer = with_value(bare, "font", font);
    write(folder("dropped") / place, bare);
    write(folder("sideart") / place, barer);
    // This folder gets no profile, which is why the warning calls it "This mod" instead of giving
    // a name.
    write(folder("sideless") / place, barer);
    write(folder("logoless") / place, without_logo(sides));
  }

  // Asks on the page of mods, as a player would.
  Dialog* ask_for(const char* name) const {
    // In the first run the folders have been written only a moment ago, so the mods are listed
    // again before the page is opened.
    list_offered_mods(runtime);
    open_engine_settings_dialog(runtime, ui::engine_settings::DialogKind::engine);
    Dialog& dialog = *engine_settings_dialog(runtime);
    show_page(dialog, ui::engine_settings::Page::mods);
    click_mod(dialog, offered_mod(dialog, path_to_utf8(folder(name))));
    const DialogAction action = dialog_key(dialog, DialogKey::accept);
    require(action == DialogAction::switch_mod, "SWITCH did not ask for the switch");
    take_engine_settings_action(runtime, action);
    return engine_settings_dialog(runtime);
  }
  void switch_to(const char* name) const {
    ask_for(name);
    require(runtime.state.soft_restart, "SWITCH did not end the run");
  }
  void require_played(const char* name) const {
    // The folder is compared as well, since playing some mod does not prove that it is the one
    // asked for.
    require(plays_mod(runtime) && played_mod_folder(runtime) == folder(name),
            "the switch to " + std::string{name} + " did not play it");
  }

  // --- The runs ---

  void open_skirmish() const {
    exercise_click(runtime, "SINGLE");
    exercise_click(runtime, "Skirmish");
    require(runtime.state.screen == Screen::skirmish, "Skirmish did not open its setup");
  }

  void play_without_a_mod() const {
    write_mods();
    require(!plays_mod(runtime), "the first run plays a mod");
    require(!mod_start_gaps(runtime).any(), "the game played without a mod warns");
    const Dialog* dialog = ask_for("logoless");
    // A refusal has four signs: the dialog is still open, no restart is asked for, a notice is
    // shown, and the draft names the same mod directory as the settings in force.
    require(dialog && !runtime.state.soft_restart && !dialog->folder_notice.empty() &&
                dialog->draft.mod_directory == engine_settings(runtime).mod_directory,
            "the switch to a folder whose second side has no LOGO was not refused");
    // The dialog is closed and the refused folder removed before the next mod is asked for from a
    // newly opened page.
    take_engine_settings_action(runtime, DialogAction::cancel);
    fs::remove_all(folder("logoless"));
    switch_to("sideless");
    std::puts("mod warning check: refused the folder whose second side's LOGO is missing");
  }

  // Serves two passes, whose mods have the same SIDEDATA and differ in having a profile with a
  // name or none.
  void play_without_side_art(const char* name, const std::string& title, const char* next) const {
    require_played(name);
    const std::string missing_panels = "anims/" + std::string{panels} + ".GAF",
                      missing_font = "fonts/" + std::string{font} + ".FNT";
    expect_warning(title, folder(name),
                   {side_line(missing_panels), side_line(missing_font),
                    "Its games still start. Add the missing files to its folder to show them:"},
                   "the warning does not name the second side's panels and font alone");
    open_skirmish();
    auto& players = frontend_session(runtime).skirmish.slots;
    // The first player gets the second side, the one whose panels and font are missing, so the
    // match has to manage without them.
    players[0].side = 1;
    players[1].side = 0;
    exercise_click(runtime, "Start");
    require(runtime.match && runtime.state.screen == Screen::match && !warning(),
            "the skirmish did not start, or warned");
    for (int i = 0; i < played_ticks; ++i) step_match_simulation(runtime);
    // Draws after the ticks, so that the missing art is met by the drawing and not only by the
    // simulation.
    rebuild_surface(runtime);
    leave_match(runtime);
    std::printf("mod warning check: %s warned once of its second side's panels and font, and played %d ticks\n",
                title.c_str(), played_ticks);
    switch_to(next);
  }

  void play_without_units() const {
    require_played("hollow");
    std::vector<std::string> lines{"None of this mod's units were found."};
    // One line for each side, as no commander can be found without units. Two sides make four
    // lines here, with the one above and the one below the loop.
    for (std::size_t side = 0; side < side_table(runtime).count; ++side) lines.push_back(commander_line(side));
    lines.push_back("Its games can't start until the mod's files are added to its folder:");
    expect_warning("Warning Check Hollow", folder("hollow"), lines,
                   "the warning does not name the mod's missing units and commanders");
    open_skirmish();
    exercise_click(runtime, "Start");
    // Here the warning has to come again although it was closed on the main menu: staying silent
    // after the first time holds for the menu, not for Start.
    require(!runtime.match && runtime.state.screen == Screen::skirmish && warning(),
            "Start did not warn and stay on the skirmish setup");
    close(SDLK_ESCAPE, Screen::skirmish);
    std::puts("mod warning check: a mod without units warned, and its skirmish did not start");
    switch_to("dropped");
  }

  // The mod has a file for the first commander, but not one of the game's own kind, so it must be
  // told as missing. The font is left as it was and must not be named.
  void play_without_a_commander() const {
    require_played("dropped");
    expect_warning("Warning Check Dropped", folder("dropped"),
                   {commander_line(0), side_line("anims/" + std::string{panels} + ".GAF"),
                    "Its games can't start until the mod's files are added to its folder:"},
                   "the dropped commander and the missing panels, and they alone, are not told");
    std::puts("mod warning check: a commander whose unit doesn't count warned as missing");
    switch_to("whole");
  }

  void play_whole() const {
    require_played("whole");
    wait_on_main_menu();
    require(!mod_start_gaps(runtime).any() && !warning(), "the whole mod warned");
    open_skirmish();
    exercise_click(runtime, "Start");
    require(runtime.match && !warning(), "the whole mod's skirmish did not start");
    leave_match(runtime);
    PreferenceStore& store = runtime.preferences.make();
    // The chosen mod is taken out of the preferences at the end of the chain. The value is erased
    // directly from the map, so the store has to be marked as changed by hand.
    store.values.erase(mod_key);
    store.changed = true;
    std::puts("mod warning check: the whole mod warned of nothing and started its skirmish");
  }

  void run() const {
    runtime.player_notices.make().for_nobody = true;
    // The warnings are expected on the main menu, and the clicks towards the skirmish start from
    // there as well.
    load(runtime, Screen::main_menu);
    require(engine_settings_fonts(runtime), "the dialog's fonts did not load");
    // Each number belongs to the mod that the run before has switched to: sideless, sideart,
    // hollow, dropped and whole for 1 to 5. Whoever puts in a pass must change both this list and
    // the name handed to switch_to.
    switch (runtime.options.start_pass) {
      case 0:
        return play_without_a_mod();
      case 1:
        return play_without_side_art("sideless", "This mod", "sideart");
      case 2:
        return play_without_side_art("sideart", "Warning Check Side Art", "hollow");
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
  // Comes before the check is made, because the place of the Mods folder is worked out from the
  // player's folder at that moment.
  require(!user_folder(runtime).empty(), "the run has no folder of the player's own");
  WarningCheck{runtime}.run();
}

}  // namespace zq::app
