// The sections that are more than rows: rules for developers, fingers, and the choice of a mod.
#include <algorithm>
#include <fstream>

#include "app/controls/input/dispatch.h"
#include "app/controls/touch/made-input.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/options/options.h"
#include "app/core/services/platform-hooks.h"
#include "app/core/text/text-paths.h"
#include "app/files/game-folder/mods/mod-choice.h"
#include "checks/engine-settings/settings-check.h"
#include "checks/engine-settings/settings-driver.h"
#include "checks/settings-clicks.h"
#include "data/match-rules.h"
#include "data/mods/mod-hacks.h"
#include "ui/engine-settings/dialog/dialog-input.h"
#include "ui/engine-settings/dialog/mods-page.h"
#include "ui/engine-settings/settings-keys.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
namespace control = settings::control;
using settings::Lock;
using settings::Page;
using settings::Setting;

// The mod stored to play, and the picked folder that Mods lists. A start drops the second when it
// is not the mod stored, which switch_away() checks.
const std::string mod_key{ui::engine_settings::mod_directory_key},
    picked_key{ui::engine_settings::picked_mod_directory_key};

void click_ok(SettingsDriver& driver) { driver.click_control(control::ok, "OK", "OK"); }
void click_cancel(SettingsDriver& driver) { driver.click_control(control::cancel, "CANCEL", "Cancel"); }

// --- Developer Mode ---

bool counts_hacks(const SettingsDriver& driver, i32 active) {
  // The total comes from the catalogue of standard hacks, so the caption looked for follows it
  // when hacks are added.
  return driver.shows(joined("Show Active Only (", active, '/', data::mod_profile::standard_hacks().size(), ')'));
}

// Requires the part first, so that a missing one fails with a message that names it and says it
// was Developer Mode that lacked it.
void click_shown(SettingsDriver& driver, const std::optional<SettingsDriver::Part>& part, const std::string& what) {
  driver.require(part.has_value(), "Developer Mode shows no " + what);
  driver.click_part(part, what);
}

void switch_hack_on(SettingsDriver& driver, const std::string& hack) {
  click_shown(driver, driver.hack_switch(hack, "ON"), "switch of " + hack);
}

// Ends with the dialog still open, Developer Mode on and two overrides in the draft.
// developer_mode() goes on from there with its click on OK.
void switch_hacks_on(SettingsDriver& driver) {
  Runtime& runtime = driver.runtime;
  const std::string first_area = "AI", rule = "Attack Wave Size", display_area = "Interface", display = "Whiteboard";
  // The number of hacks already on before any override. The caption must start with this count and
  // show one more after the first switch, so nothing here assumes that it is zero.
  const auto own = static_cast<i32>(
      std::ranges::count(engine_settings_state(runtime).layers.base_states, true, &data::mod_profile::HackState::on));
  driver.open_by_shortcut("for Developer Mode");
  driver.open_page(Page::developer, "Developer did not show");
  driver.require(
      driver.shows("Enable Developer Mode") && driver.shows("Show performance statistics") && counts_hacks(driver, own),
      "Developer does not show its switches with no hack on");
  driver.require(!driver.shows(rule), "an area of Developer Mode starts open");
  click_shown(driver, driver.last_labelled(first_area), "first area");
  driver.require(driver.reveal(rule), "a click on an area did not open it");
  // The mode is still off, so this click must be ignored: no override in the draft and no profile
  // made. The same click is repeated below once the mode is on.
  switch_hack_on(driver, rule);
  driver.require(driver.dialog().draft.hack_overrides.empty() && !mod_profile(runtime),
                 "a hack's switch took a change while Developer Mode was off");
  driver.choose(Setting::developer_mode, "ON");
  driver.require(driver.live().developer_mode, "Enable Developer Mode did not turn it on at once");
  switch_hack_on(driver, rule);
  driver.require(
      mod_profile(runtime) && mod_profile(runtime)->match_rules.ai_attack_wave_size.on && counts_hacks(driver, own + 1),
      "a rule hack turned on did not play at once with no match running");
  driver.require(driver.reveal(display_area), "Developer Mode does not list the display area");
  click_shown(driver, driver.last_labelled(display_area), "display area");
  driver.require(driver.reveal(display), "the display area did not open");
  switch_hack_on(driver, display);
  // The two overrides are the rule switched on above and this display hack. The display hack is
  // read from the rules of the interface, the other from the profile of the match.
  driver.require(ui_rules(runtime).whiteboard.on && driver.dialog().draft.hack_overrides.size() == 2,
                 "a display hack turned on did not show at once");
}

// --- Touch ---

// As the mouse that a finger is turned into. Without a window the place is one of the frame.
void tap_with_finger(SettingsDriver& driver, MapPoint at) {
  // Goes through the touch code instead of sending a mouse click, because the dialog gives a
  // finger more room around a control than it gives the mouse. touch_section() compares the two at
  // one and the same point.
  touch_dispatch_access::send_click(driver.runtime, {static_cast<f32>(at.x), static_cast<f32>(at.y)}, 1);
  driver.require(!driver.runtime.state.quit, "a finger in the dialog ended the run");
}

// --- Mods ---

class ModsCheck {
 public:
  explicit ModsCheck(SettingsDriver& driver);
  ModsCheck(const ModsCheck&) = delete;
  ~ModsCheck();

  void question();
  void command_line_lock();
  void switch_away();
  void gone_folder();
  void folder_without_profile();

 private:
  void open_mods(const std::string& what) {
    driver_.open_by_shortcut(what);
    driver_.open_page(Page::mods);
  }
  // The question is part of the dialog's own state, a row number with one value for no question,
  // so it can go away while the dialog stays open.
  bool asks() const { return driver_.dialog().question_row != settings::no_question; }
  // No Mod has to be the first row as well as the one marked as playing; a mark further down the
  // list does not count.
  bool plays_no_mod() const {
    const settings::ModRow first = mod_rows(driver_.dialog()).front();
    return first.playing && first.mod == settings::question_without_mod;
  }
  bool picked_offered() const { return std::ranges::count(state_.mods.folders, picked_); }
  i32 control_of(const std::string& folder) const;  // empty: the game without a mod
  // Reads the settings as a start with that mod would.
  void start_with(const std::string& folder);

  // Members are initialized in the order of declaration, and most of these are built from ones
  // above: the runtime from the driver, the options and the store from the runtime, the folders
  // from the store's path. Keep the order when adding or moving one.
  SettingsDriver& driver_;
  Runtime& runtime_ = driver_.runtime;
  Options& options_ = runtime_.options;
  EngineSettingsState& state_ = engine_settings_state(runtime_);
  PreferenceStore& store_ = runtime_.preferences.make();
  // With no mod folder and no --base-game from the run's own command line, Mods starts unlocked
  // and the stored keys decide what plays. Both options are held so for as long as this object
  // lives.
  const base::ScopedValue<fs::path> mod_dir_{options_.mod_dir, {}};
  const base::ScopedValue<bool> base_game_{options_.base_game, false};
  // A copy, not a reference: start_with() overwrites the option and builds each new list from
  // these roots, and the destructor puts them back.
  const std::vector<fs::path> roots_ = options_.content_roots;
  // Made absolute and normal because the folders below are compared as text with the paths that
  // the program lists and reports.
  const fs::path home_ = fs::absolute(store_.file).parent_path().lexically_normal();
  const std::string picked_ = path_to_utf8(home_ / "picked-mod"), empty_ = path_to_utf8(home_ / "picked-empty");
  const StillMenu menu_{driver_};
};

// Makes two folders beside the preferences file, one with a profile and one without. The name in
// the profile is the title that question() expects in the list.
ModsCheck::ModsCheck(SettingsDriver& driver) : driver_(driver) {
  fs::create_directories(path_from_utf8(picked_));
  fs::create_directories(path_from_utf8(empty_));
  // The stream is a temporary, closed at the end of this statement, so the profile is complete on
  // disk before the mods are listed.
  std::ofstream{path_from_utf8(picked_) / "zqmod.yaml"}
      << "zqmod: 1\nid: picked-check\nname: Picked folder check\nversion: \"1.0\"\n"
         "requires: {base: bm-3.1c, catalogue: 1}\nauthor: {name: unknown}\n"
         "packaging: {revision: 1, date: 2026-10-04, packager: Zaqmire}\n";
  // Written to the store only. The settings are not loaded again here, so the picked folder is
  // listed while the live mod is still none, as question() needs.
  store_.values[mod_key] = store_.values[picked_key] = picked_;
  list_offered_mods(runtime_);
}

// The error code keeps a folder that cannot be removed from throwing out of the destructor.
ModsCheck::~ModsCheck() {
  options_.content_roots = roots_;
  std::error_code ignored;
  for (const std::string& folder : {picked_, empty_}) fs::remove_all(path_from_utf8(folder), ignored);
}

// Controls of rows are numbered in list order from first_row, so the row at index 2 has the
// control first_row + 2. A folder that is not listed fails here, before its number can be used.
i32 ModsCheck::control_of(const std::string& folder) const {
  const auto rows = mod_rows(driver_.dialog());
  const auto row = std::ranges::find(rows, offered_mod(driver_.dialog(), folder), &settings::ModRow::mod);
  driver_.require(row != rows.end(), "Mods does not list the stored picked folder");
  return control::first_row + static_cast<i32>(row - rows.begin());
}

// Begins from the original roots each time, so the mod of an earlier call does not linger. With
// roots {A, B} and folder M the result is {M, B}; with no roots it is {M, game folder}. An empty
// folder leaves {A, B}. The stored keys are the caller's business.
void ModsCheck::start_with(const std::string& folder) {
  options_.content_roots = roots_;
  if (!folder.empty())
    options_.content_roots = {path_from_utf8(folder), roots_.empty() ? options_.game_dir : roots_.back()};
  load_engine_settings(runtime_);
}

void ModsCheck::question() {
  // Both places must stay empty: the draft, which holds what the dialog would apply, and the live
  // settings.
  const auto mod_unchanged = [this] {
    return !asks() && driver_.dialog().draft.mod_directory.empty() && driver_.live().mod_directory.empty();
  };
  open_mods("for Mods");
  driver_.require(driver_.dialog().locks.mod_lock == Lock::none && !driver_.shows_beginning("Locked during a game."),
                  "Mods is locked on the main menu");
  driver_.require(
      plays_no_mod() && picked_offered() &&
          mod_row_text(driver_.dialog(), offered_mod(driver_.dialog(), picked_)).name == "Picked folder check" &&
          driver_.shows("OPEN MODS FOLDER"),
      "Mods does not list No Mod played first and the stored picked folder by its title");
  driver_.click_control(control_of(picked_), {}, "the picked folder's row");
  driver_.require(asks() && driver_.shows("SWITCH MOD") && driver_.find(control::question_yes, "SWITCH"),
                  "a click on another mod's row did not ask the Switch Mod question");
  menu_.keep("menu-dialog-mod-question", "runtime_engine_settings_dialog_check-checkpoint-1");
  // Escape must close the question alone. Without a question it closes the whole dialog, as
  // touch_section() shows.
  driver_.tap({SDLK_ESCAPE});
  driver_.require(driver_.is_open() && mod_unchanged(),
                  "Escape on the question did not put it away and keep the Mod as it was");
  driver_.click_control(control_of(picked_), {}, "the picked folder's row");
  driver_.click_control(control::question_no, "CANCEL", "the question's CANCEL");
  driver_.require(mod_unchanged(), "CANCEL changed the Mod");
  // Closes the dialog itself, as the question's own CANCEL left it open. The stored keys stay as
  // they were for the cases that follow.
  click_cancel(driver_);
}

void ModsCheck::command_line_lock() {
  // Held until the end of the function, so the dialog is opened, tried and closed under the lock.
  // Afterwards the option is false again, as the later cases need.
  const base::ScopedValue base_game{options_.base_game, true};
  open_mods("with --base-game");
  driver_.require(driver_.dialog().locks.mod_lock == Lock::set_on_command_line &&
                      driver_.shows("The command line chose this run's mod."),
                  "--base-game does not lock Mods and say so");
  menu_.keep("menu-dialog-mod-locked", "runtime_engine_settings_dialog_check-checkpoint-2");
  const auto rows = open_rows(driver_.dialog());
  // The click goes to the row's rectangle itself. control_of() has already required that the row
  // is listed, so the result of row_of() can be used without a check.
  driver_.click_part(SettingsDriver::Part{row_of(rows, control_of(picked_))->control_rect, {}}, "locked row");
  for (const u32 key : {SDLK_DOWN, SDLK_SPACE, SDLK_Y}) driver_.tap({key});
  driver_.require(driver_.is_open() && !asks(), "a locked row asked the Switch Mod question under --base-game");
  click_cancel(driver_);
}

void ModsCheck::switch_away() {
  // Plays the picked folder, which the constructor stored and the two cases before this one left
  // stored.
  start_with(picked_);
  driver_.require(state_.mods.active_folder == picked_ && driver_.live().mod_directory == picked_ &&
                      store_.values.contains(picked_key),
                  "the picked folder stored does not play");
  open_mods("over the picked folder played");
  driver_.click_control(control_of({}), {}, "No Mod's row");
  driver_.click_control(control::question_yes, "SWITCH", "the question's SWITCH");
  const auto file = driver_.saved();
  // SWITCH asks for a soft restart, so the run is marked to quit. The keys are looked for in the
  // file, since that is what the next start would read.
  driver_.require(runtime_.state.quit && runtime_.state.soft_restart && !driver_.is_open() && !file.contains(mod_key) &&
                      !file.contains(picked_key),
                  "SWITCH away from the picked folder did not forget it");
  // The flags are cleared so that the check can go on in this run; start_with() then does the
  // reading that the restart would have done.
  runtime_.state.quit = runtime_.state.soft_restart = false;
  start_with({});
  driver_.require(!picked_offered(), "Mods lists the picked folder after a switch away from it");
  // Only the picked folder is stored now, with no mod beside it. A start has to remove such a
  // leftover from the store and from the list.
  store_.values[picked_key] = picked_;
  start_with({});
  driver_.require(!store_.values.contains(picked_key) && !picked_offered(),
                  "a start kept a picked folder that is not the mod stored");
}

void ModsCheck::gone_folder() {
  const std::string gone = path_to_utf8(home_ / "gone-mod");
  // The folder is never created. Its path is written through to the file first, because the last
  // requirement below is that OK erases it there.
  store_.values[mod_key] = gone;
  store_.changed = true;
  flush_preferences(runtime_);
  start_with({});
  // The setting reads as No Mod, but the path is remembered apart from it until OK is clicked.
  driver_.require(driver_.live().mod_directory.empty() && state_.missing_mod_directory == gone,
                  "a gone mod folder stored did not read as No Mod");
  open_mods("over a gone mod folder");
  driver_.require(plays_no_mod(), "Mods over a gone mod folder does not show No Mod as played");
  click_ok(driver_);
  driver_.require(!driver_.saved().contains(mod_key) && state_.missing_mod_directory.empty(),
                  "OK over a gone mod folder did not erase it");
}

void ModsCheck::folder_without_profile() {
  start_with(empty_);
  // A reference into the state, so it is compared before start_with({}) loads the settings again.
  // The id comes from the folder's path, which keeps this folder's overrides apart from those of
  // the base game.
  const std::string& id = state_.layers.overrides_id;
  driver_.require(!mod_profile(runtime_) && id == folder_overrides_id(path_from_utf8(empty_)) &&
                      id != data::mod_profile::base_game_id && state_.mods.active_folder == empty_,
                  "a mod folder without a profile does not play by 3.1c's rules under its own overrides' id");
  start_with({});
}

// Only a device that can vibrate offers it.
struct VibratingDevice {
  // Copied before the constructor's body replaces the hooks, and given back by the destructor.
  PlatformHooks kept = platform_hooks();
  VibratingDevice() {
    PlatformHooks hooks = kept;
    // Does nothing when called: that the hook is there is enough for Haptics to be offered.
    hooks.haptic = [](Haptic) {};
    set_platform_hooks(std::move(hooks));
  }
  // A copy would put the hooks back a second time, so there is none.
  VibratingDevice(const VibratingDevice&) = delete;
  VibratingDevice& operator=(const VibratingDevice&) = delete;
  ~VibratingDevice() { set_platform_hooks(std::move(kept)); }
};

}  // namespace

void settings_check::developer_mode(SettingsDriver& driver) {
  Runtime& runtime = driver.runtime;
  const std::string mode_key = "zaqmire.developer-mode", overrides_key = "zaqmire.hack-overrides.bm-3.1c";
  switch_hacks_on(driver);
  click_ok(driver);
  // A copy of what the file holds now, which is why it is taken again after the next OK.
  auto file = driver.saved();
  driver.require(file[mode_key] == "1" && data::mod_profile::read_overrides(file[overrides_key]).size() == 2,
                 "OK did not keep Developer Mode and its overrides under the base game's id");

  driver.open_by_shortcut("for Restore profile values");
  driver.require(driver.dialog().page == Page::developer, "the dialog did not open on Developer");
  driver.click_control(control::restore_profile, "RESTORE PROFILE VALUES", "Restore profile values");
  driver.require(
      driver.dialog().draft.hack_overrides.empty() && !mod_profile(runtime) && !ui_rules(runtime).whiteboard.on,
      "Restore profile values did not put the profile's values back at once");
  driver.choose(Setting::developer_mode, "OFF");
  driver.require(!driver.live().developer_mode, "Enable Developer Mode did not turn it off at once");
  click_ok(driver);
  file = driver.saved();
  // The overrides must be gone from the file, while the mode stays in it as an explicit 0. Restore
  // defaults, below, has to remove that entry too.
  driver.require(!file.contains(overrides_key) && file[mode_key] == "0",
                 "Restore profile values and Off did not leave the overrides out of the file");

  driver.open_by_shortcut("after Developer Mode");
  driver.click_control(control::restore, "RESTORE DEFAULTS", "Restore defaults");
  // Return takes the place of a click on OK here.
  driver.tap({SDLK_RETURN});
  driver.require(driver.saved_engine_keys().empty() && same_settings(driver.live(), driver.defaults()),
                 "Restore defaults and OK after Developer Mode left settings in the file");
  engine_settings_state(runtime).developer_list.reset();
}

void settings_check::touch_section(SettingsDriver& driver) {
  Runtime& runtime = driver.runtime;
  // Set up before the dialog opens, together with the touch option, so that the page Touch is
  // listed and has its Haptics row.
  const VibratingDevice device;
  const base::ScopedValue touch{runtime.options.touch_controls, true};
  // Starts with the pointer counted as a mouse, so that the first press beside the switch is
  // judged without a finger's reach.
  const base::ScopedValue source{engine_settings_state(runtime).pointer_is_touch, false};
  driver.open_by_shortcut("with touch controls");
  const auto graphics = driver.find(page_control(Page::graphics)), touch_entry = driver.find(page_control(Page::touch)),
             developer = driver.find(page_control(Page::developer));
  driver.require(touch_entry.has_value(), "the dialog opened with touch controls does not list Touch");
  driver.require(graphics && developer && touch_entry->text == "Touch" && graphics->rect.y < touch_entry->rect.y &&
                     touch_entry->rect.y < developer->rect.y,
                 "Touch is not listed between Graphics and Developer");
  driver.open_page(Page::touch, "Touch did not show");
  for (const char* text :
       {"One-finger drag", "Automatic", "Hold delay", "350 ms", "QUEUE and ADD", "Stay on", "Haptics"})
    driver.require(driver.shows(text), joined("Touch does not show ", text));
  // Haptics is on, so a press that reaches OFF shows as a change, and one that misses leaves it
  // on.
  const auto off = driver.find(driver.row(Setting::touch_haptics), "OFF");
  driver.require(off && driver.live().touch_haptics, "Haptics is not On");

  const i32 reach = finger_reach(runtime, 1);
  // A point left of OFF, outside it but within a finger's reach. With a reach of 30 it lies 2 * 30
  // / 3 + 1 = 21 to the left, and the far tap below, another 30 away, at 51, out of reach, if the
  // dialog is drawn at its own size.
  const MapPoint beside =
      settings_point(driver.runtime, off->rect.x - 2 * reach / 3 - 1, off->rect.y + off->rect.height / 2);
  // The two presses that must miss come first, while Haptics is still on; the one that must hit
  // comes last.
  click_check_point(runtime, beside);
  driver.require(driver.live().touch_haptics, "a mouse press beside Haptics' switch took it");
  tap_with_finger(driver, {beside.x - reach, beside.y});
  driver.require(driver.live().touch_haptics, "a finger's press out of reach took Haptics");
  tap_with_finger(driver, beside);
  driver.require(!driver.live().touch_haptics, "a finger's press beside Haptics' switch did not take it");
  // The change took effect at once, so Escape has to undo it in the live settings too. The
  // comparison needs the settings to be at their defaults when this section starts.
  driver.tap({SDLK_ESCAPE});
  driver.require(!driver.is_open() && same_settings(driver.live(), driver.defaults()),
                 "Escape did not put Haptics back");
}

void settings_check::mods_section(SettingsDriver& driver) {
  // One object serves all five cases, and their order matters. The first two need the picked
  // folder stored but not yet playing; switch_away() plays it and ends with it forgotten, and the
  // last two go on from a game without a mod.
  ModsCheck check{driver};
  check.question();
  check.command_line_lock();
  check.switch_away();
  check.gone_folder();
  check.folder_without_profile();
}

}  // namespace zq::app
