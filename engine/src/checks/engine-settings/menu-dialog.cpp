// The dialog on the main menu: its sections, a setting of each kind, and the three buttons at its foot.
#include <algorithm>
#include <cmath>
#include <iostream>
#include <set>

#include "app/core/options/options.h"
#include "app/core/text/interface-language.h"
#include "app/drawing/output/render.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/drawing/renderer/tiers/scale-filters.h"
#include "app/files/game-files/hooks.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/settings/menu-host.h"
#include "app/screens/settings/next-game.h"
#include "checks/engine-settings/settings-check.h"
#include "checks/engine-settings/settings-driver.h"
#include "checks/settings-clicks.h"
#include "ui/engine-settings/dialog/rows.h"

namespace zq::app {
namespace {

using settings::EngineSettings;
using settings::Lock;
using settings::Page;
using settings::Setting;
namespace control = settings::control;

// Keeps a model of the settings in expected_. A step first writes the value it is about to choose
// into the model, then works the dialog, then compares the dialog's draft and the live settings
// with it. The model is carried from one method to the next, so they have to run in the order
// declared: keep_with_ok looks for the changes of the three methods before it, and take_back for
// what keep_with_ok kept.
class DialogCheck {
 public:
  explicit DialogCheck(SettingsDriver& driver) : driver_(driver) {}

  void open();
  void walk_sections();
  void scroll_tall_section();
  void change_game();
  void change_graphics();
  void change_language();
  void keep_with_ok();
  void take_back();

 private:
  std::set<std::string> texts_of_page(const std::string& name);
  // The two reasons for hardware acceleration being off read differently in the dialog, so the
  // text to look for depends on the memory of the machine.
  std::string_view acceleration_off() const {
    return driver_.enough_memory() ? "Off: the processor draws and scales the view."
                                   : "Not in use: it needs at least 2 GB of memory.";
  }
  void change_vertical_sync();
  void require_presentation(SDL_RendererLogicalPresentation mode, const std::string& what);
  bool statistics_shown() const { return frame_clock(runtime_).stats_shown; }

  // Reads the frontend's own preference bit, which is stored apart from the engine settings and
  // has to be kept in step with select_groups_without_alt.
  bool switches_groups() const {
    return frontend_session(runtime_).preferences.visual_flags & ui::frontend_state::initialization::visual::switch_alt;
  }

  // Notes a change that has not reached the program, and goes on.
  void expect_applied(const std::string& what);
  // The caller sets expected_ first. The change is made with the pointer, by the text of the
  // choice.
  void choose(Setting setting, std::string_view text) {
    driver_.choose(setting, text);
    expect_applied(joined(label_of(setting), ' ', choice_in_words(text)));
  }
  // The keyboard's counterpart of choose: focuses the row and taps one key, so the value moves by
  // one stop. Here too expected_ is set beforehand.
  void step(Setting setting, u32 key, const std::string& what) {
    driver_.focus(setting);
    driver_.tap({key});
    expect_applied(what);
  }

  SettingsDriver& driver_;
  Runtime& runtime_ = driver_.runtime;
  const StillMenu menu_{driver_};
  // Filled with the defaults by open, and from then on changed just before the dialog is.
  EngineSettings expected_;
};

// Looks in three places: the draft, the live settings and the frontend's group preference. A
// closed dialog goes to require, but a value that differs is added to the driver's faults, so one
// run can list several of them. dialog_on_menu turns the list into a failure at its end.
void DialogCheck::expect_applied(const std::string& what) {
  driver_.require(driver_.is_open(), "the dialog closed on " + what);
  const bool draft = same_settings(driver_.dialog().draft, expected_), live = same_settings(driver_.live(), expected_);
  const bool preference = switches_groups() == expected_.select_groups_without_alt;
  if (draft && live && preference) return;
  driver_.faults.push_back(what + " did not take effect at once");
  std::cout << "engine settings discrepancy: " << what << "; draft=" << draft << "; live=" << live
            << "; group preference=" << preference
            << "; expected graphics flags=" << expected_.game_options.visual_flags
            << "; actual graphics flags=" << driver_.live().game_options.visual_flags << std::endl;
}

// Forgets the saved preferences before anything else, so that the model, the live settings and the
// later comparison with the saved keys share one starting point, the defaults.
void DialogCheck::open() {
  driver_.forget_preferences();
  expected_ = driver_.defaults();
  driver_.require(same_settings(driver_.live(), expected_), "the settings did not start at their defaults");
  driver_.open_by_shortcut("from the main menu");
  // Whether Game files belongs in the list depends on the hooks, so its absence is checked as
  // strictly as its presence.
  const bool offered = game_files_import_offered(game_files_hooks());
  driver_.require(driver_.shows("Game files") == offered,
                  offered ? "the main menu's dialog does not list Game files"
                          : "the main menu's dialog lists Game files where no game files are brought in");
}

// Without the list of the sections.
std::set<std::string> DialogCheck::texts_of_page(const std::string& name) {
  std::set<std::string> texts;
  // Gives false each time, so it never reports a find that could end the paging early. Rows seen
  // at two stops are stored once, the texts being a set.
  const auto collect = [&] {
    for (const auto& part : driver_.parts()) {
      // Texts with no control, and those from control::restore up, are kept. The numbers between
      // are the entries of the section list, which show whatever the page and would be taken for
      // its own.
      if (part.control < 0 || part.control >= control::restore) texts.insert(part.text);
    }
    return false;
  };
  driver_.page_down_until(collect, name + " Page Down did not advance its rows");
  // Back to the top, as the paging left the section scrolled down.
  driver_.tap({SDLK_HOME});
  return texts;
}

// Clicks each section's entry, reads its rows from top to bottom, and checks them both ways: its
// own settings are there and those of the other sections are not. Showing a section must change no
// setting.
void DialogCheck::walk_sections() {
  // The dialog is already open here, so later frames should differ from this one inside its
  // rectangle and nowhere else.
  const Surface first = menu_.frame();
  for (const auto& [page, name] : pages_everywhere) {
    driver_.click_control(page_control(page), {}, joined(name, "'s entry in the list"));
    driver_.require(driver_.dialog().page == page, joined("a click on ", name, "'s entry did not show it"));
    const std::set<std::string> texts = texts_of_page(name);
    const auto require_labels = [&](Page of, bool shown) {
      for (const Setting setting : section_settings(driver_.dialog(), of)) {
        // The mod setting is known by the text of its button instead of a label.
        const std::string label{setting == Setting::mod ? "OPEN MODS FOLDER" : label_of(setting)};
        driver_.require(texts.contains(label) == shown, joined(name, shown ? " does not show " : " shows ", label));
      }
    };
    require_labels(page, true);
    for (const NamedPage& other : pages_everywhere) {
      if (other.page != page) require_labels(other.page, false);
    }
    // The click left the pointer on the list, and the frame is to be taken without it there.
    driver_.rest_pointer();
    const Surface shown = menu_.frame();
    const ui::display_layout::Rect dialog{menu_dialog_x, menu_dialog_y, settings::dialog_width,
                                          settings::dialog_height};
    // Counts the differing pixels twice, over the whole frame and inside the dialog. Equal counts
    // mean none lie outside: 900 and 900 pass, while 905 and 900 would leave 5 on the menu.
    driver_.require(differing_pixels(shown, first) == differing_pixels(shown, first, dialog),
                    joined("showing ", name, " changed the menu outside the dialog"));
    driver_.require(same_settings(driver_.live(), expected_), "showing a section changed a setting");
  }
}

// Moves through a section made tall enough to scroll and checks the exact offset after each input.
// The steps build on one another, so each expected value depends on the one before.
void DialogCheck::scroll_tall_section() {
  // Offsets in the dialog's own units: one notch and then one Page Down come to 24 + 200 = 224.
  constexpr i32 notch = 24, page = 200;
  const TallSection tall{driver_};
  const MapPoint centre = settings_point(driver_.runtime, 240, 162);
  // Both are read before any scrolling, the focus so that it can be compared at the end.
  const i32 end = driver_.scroll_limit(), focused = driver_.dialog().focused;
  const auto wheel = [&](MapPoint at, f32 notches, i32 scroll, const char* text) {
    driver_.turn_wheel(at, notches);
    driver_.require(driver_.scroll() == scroll, text);
  };
  const auto key = [&](u32 code, i32 scroll, const char* text) {
    driver_.tap({code});
    driver_.require(driver_.scroll() == scroll, text);
  };
  // A positive turn goes up. At the top it has nowhere to go, and the offset stays at 0.
  wheel(centre, 1, 0, "the wheel scrolled the dialog above its top");
  wheel(centre, -1, notch, "a notch of the wheel did not scroll the dialog");
  // The offset stays at the 24 of the line before, because the pointer is off the dialog.
  wheel(pointer_rest, -1, notch, "the wheel outside the dialog scrolled it");
  key(SDLK_PAGEDOWN, notch + page, "Page Down did not scroll the dialog");
  // Past 224 there is still some way to go. Otherwise End would have nothing to move, and the Page
  // Down above could have been stopped by the end.
  driver_.require(end > notch + page, "End did not scroll to the end");
  key(SDLK_END, end, "End did not scroll to the end");
  wheel(centre, -1, end, "the wheel scrolled the dialog past its end");
  // Exactly 200 back from the end, which cannot run into the top because the end lies beyond 224.
  key(SDLK_PAGEUP, end - page, "Page Up did not scroll the dialog");
  key(SDLK_HOME, 0, "Home did not scroll back to the top");
  driver_.require(
      focused == control::none && driver_.dialog().focused == focused && same_settings(driver_.live(), expected_),
      "scrolling showed the focus or changed a setting");
}

// Covers a numeric row moved by a key, switches set by the pointer, and a limit that has to reach
// the next game. Wheel zoom goes off here, and take_back later turns it on to have something to
// cancel.
void DialogCheck::change_game() {
  driver_.open_page(Page::common_tweaks);
  expected_.path_search_nodes = 2666;
  // One stop to the right of the default is 2666 nodes, which the row shows as 2x.
  step(Setting::pathfinding_cycles, SDLK_RIGHT, "Pathfinding cycles at 2x");
  driver_.require(driver_.shows("2x"), "Pathfinding cycles does not show 2x");

  driver_.open_page(Page::controls);
  expected_.wheel_zoom = false;
  choose(Setting::wheel_zoom, "OFF");
  expected_.select_groups_without_alt = true;
  choose(Setting::groups_without_alt, "ON");
  driver_.require(switches_groups(), "Select groups without Alt did not set SwitchAlt");
  // ON sets the value and does not toggle it, so a second click must leave it on. expected_ is
  // left alone for that reason.
  driver_.choose(Setting::groups_without_alt, "ON");
  expect_applied("a second click on On");

  driver_.open_page(Page::common_tweaks);
  expected_.unit_limit = 300;
  step(Setting::unit_limit, SDLK_RIGHT, "Unit limit one stop up");
  // The live setting alone is not enough: the number the next game will use is asked for
  // separately.
  driver_.require(run_unit_limit(runtime_) == 300, "Unit limit did not set the next game's");
}

// Of the game's own picture; a menu of high resolution fills the window whatever is set.
void DialogCheck::require_presentation(SDL_RendererLogicalPresentation mode, const std::string& what) {
  SDL_Renderer* renderer = runtime_.sdl.renderer;
  int output_width = 0, output_height = 0;
  SDL_FRect rect{};
  // Also insists on the 640 by 480 canvas at each reading, as pointer positions are given in it
  // whatever the mode.
  const auto read_mode = [&] {
    int width = 0, height = 0;
    SDL_RendererLogicalPresentation found{};
    driver_.require(SDL_GetRenderLogicalPresentation(renderer, &width, &height, &found),
                    "the renderer has no logical presentation");
    driver_.require(width == 640 && height == 480, "the main menu's logical input canvas changed size");
    return found;
  };
  driver_.require(
      SDL_GetRenderOutputSize(renderer, &output_width, &output_height) && output_width > 0 && output_height > 0,
      "the menu's renderer has no output size");
  const auto found = read_mode();
  driver_.require(SDL_GetRenderLogicalPresentationRect(renderer, &rect), "the menu has no presentation rectangle");
  const f32 across = static_cast<f32>(output_width), down = static_cast<f32>(output_height);
  if (presentation_menu_shown(runtime_)) {
    driver_.require(found == SDL_LOGICAL_PRESENTATION_STRETCH, what + " changed the native menu's input mapping");
    driver_.require(!rect.x && !rect.y && rect.w == across && rect.h == down,
                    what + " does not map the native menu across the full output");
    const Surface* composed = composed_frontend_picture(runtime_);
    driver_.require(composed && static_cast<i32>(composed->width) == output_width &&
                        static_cast<i32>(composed->height) == output_height,
                    what + " changed the native menu's composed dimensions");
    {
      // This flag is meant to send the inner call down the other path. The output mode has to be
      // applied again before that call, or the renderer would still be stretching.
      const base::ScopedValue own_menu{runtime_.presentations.make().menu_placed, false};
      apply_output_mode(runtime_);
      require_presentation(mode, what);
    }
    // Must stay after the block: the flag is back by then, and applying the mode brings the
    // stretch back for the native menu.
    apply_output_mode(runtime_);
    driver_.require(read_mode() == SDL_LOGICAL_PRESENTATION_STRETCH,
                    what + " did not restore the native menu's input mapping");
    return;
  }
  driver_.require(found == mode, what);
  // The tighter side decides. An output of 1000 by 800 gives min(1.5625, 1.667) = 1.5625, so a
  // picture of 1000 by 750 with 25 above and below.
  f32 scale = std::min(across / 640, down / 480);
  // For the same 1000 by 800 the scale drops to 1, leaving 640 by 480 with borders of 180 and 160.
  // Below 640 by 480 it would drop to 0, so change_graphics asks for letterbox there.
  if (mode == SDL_LOGICAL_PRESENTATION_INTEGER_SCALE) scale = std::floor(scale);
  const f32 wide = std::floor(scale * 640), high = std::floor(scale * 480);
  const auto near = [](f64 a, f64 b) { return std::abs(a - b) <= 0.001; };
  driver_.require(
      near(rect.w, wide) && near(rect.h, high) && near(rect.x, (across - wide) / 2) && near(rect.y, (down - high) / 2),
      what + " changed the source menu's aspect or centered border");
}

// Checks the lock before the setting. Where the row is locked it returns early and
// expected_.vertical_sync stays false, which keep_with_ok and take_back read to know what to
// expect.
void DialogCheck::change_vertical_sync() {
  const Lock lock = driver_.dialog().locks.vertical_sync_lock;
  const bool software = SDL_GetRendererName(runtime_.sdl.renderer) == std::string_view{"software"};
  // Any renderer but the software one can be set, and --force-capable opens the row on that one
  // too.
  const bool free = !software || runtime_.options.force_capable;
  driver_.require((lock == Lock::none) == free,
                  "Vertical sync is within reach otherwise than as --force-capable gives it");
  driver_.require(free || lock == Lock::not_available_here,
                  "Vertical sync is locked other than on the software renderer");
  if (!free) return;
  // Off is confirmed first, so that the wait found after On is known to come from this change.
  driver_.require(!driver_.waits_for_display(), "the renderer waits for the display at Off");
  // Focusing a row has to bring it into view, and the next two checks depend on what is then
  // visible.
  driver_.focus(Setting::vertical_sync);
  driver_.require(driver_.find(driver_.row(Setting::vertical_sync), "ON").has_value(),
                  "the focus on Vertical sync did not scroll Graphics to show it");
  driver_.require(runtime_.options.hardware_acceleration || driver_.shows(acceleration_off()),
                  "Graphics at its end does not show Hardware acceleration's status");
  expected_.vertical_sync = true;
  step(Setting::vertical_sync, SDLK_RIGHT, "Vertical sync On");
  driver_.require(driver_.waits_for_display(), "Vertical sync On did not reach the renderer");
}

// Follows each setting past the dialog to where it acts: the frame rate, the renderer and the
// window. Some steps depend on the options and the machine.
void DialogCheck::change_graphics() {
  const Options& options = runtime_.options;
  driver_.open_page(Page::graphics);
  // A frame rate given in the options is left alone, and keep_with_ok then expects no key for it.
  if (!options.max_fps_given) {
    expected_.max_fps = 115;
    step(Setting::max_frame_rate, SDLK_LEFT, "Maximum frame rate one stop down");
    driver_.require(options.max_fps == 115, "Maximum frame rate did not set the frame rate");
  }
  expected_.anti_aliasing = settings::AntiAliasing::x4;
  driver_.choose(Setting::anti_aliasing, "4x");
  expect_applied("Enhanced anti-aliasing at 4x");

  if (!options.hardware_acceleration) {
    driver_.require(driver_.reveal(acceleration_off()),
                    "Hardware acceleration's status does not say it is Off, or why not under 2 GiB");
    driver_.require(driver_.dialog().locks.acceleration_lock == driver_.acceleration_lock_of_machine(),
                    "Hardware acceleration is not locked as the renderer and the memory give it");
  }
  change_vertical_sync();

  // Letterbox is confirmed while menu scaling is still at its default, so that the change below
  // has something to differ from.
  require_presentation(SDL_LOGICAL_PRESENTATION_LETTERBOX, "Sharp does not letterbox the source main menu");
  expected_.menu_scaling = settings::MenuScaling::whole_steps;
  choose(Setting::menu_scaling, "Whole steps");
  int width = 0, height = 0;
  SDL_GetRenderOutputSize(runtime_.sdl.renderer, &width, &height);
  // Whole steps cannot go below 1. A window of 600 by 450 has a scale of 0.9375, which would round
  // down to nothing, so letterbox is expected when either side is too short.
  require_presentation(
      width >= 640 && height >= 480 ? SDL_LOGICAL_PRESENTATION_INTEGER_SCALE : SDL_LOGICAL_PRESENTATION_LETTERBOX,
      "Menu scaling Whole steps did not set the window's presentation at once");

  const auto dense = [this] { return SDL_GetWindowFlags(runtime_.sdl.window) & SDL_WINDOW_HIGH_PIXEL_DENSITY; };
  // Read before the choice. The setting is stored at once, but the open window must keep the
  // density it has until the next start.
  const auto before = dense();
  expected_.native_density = true;
  choose(Setting::native_density, "ON");
  driver_.require(dense() == before && driver_.reveal("Applies from the next start."),
                  "Native pixel density On changed the open window, or does not say when it applies");
}

// Puts the language to German by the pointer and back by a key, then turns to the text style.
// Modern fonts have to come on before the text size, which is locked without them.
void DialogCheck::change_language() {
  // Asks both the interface and the game. The middle test makes sure the game has a word for its
  // language before it is compared.
  const auto plays_in = [this](std::string_view tag, std::string_view word) {
    return shown_language(runtime_).tag == tag && game_language(runtime_.language.get()) &&
           game_language(runtime_.language.get()) == word;
  };
  driver_.open_page(Page::language);
  driver_.require(driver_.shows("Needs modern fonts"), "Text size is not locked while the modern fonts are Off");
  driver_.require(plays_in("en", "English"), "a named preferences file does not play in English");
  // The first click just opens the list. The choice is made by the second click, on the entry
  // found by its text.
  driver_.click_control(driver_.row(Setting::language), "English", "Language's field");
  driver_.require(driver_.dialog().open_choice_row == driver_.row(Setting::language),
                  "a click on Language's field did not open its list");
  driver_.click_control(control::none, "Deutsch", "Language's Deutsch");
  expected_.language = "de";
  expect_applied("Language Deutsch");
  driver_.require(plays_in("de", "German") && driver_.dialog().open_choice_row == control::none,
                  "Language Deutsch did not put German in effect at once");
  // Ending on English leaves no change of language, so keep_with_ok has no key for it in its map.
  expected_.language = "en";
  step(Setting::language, SDLK_LEFT, "Language English");
  driver_.require(plays_in("en", "English"), "Language English did not put English back");

  expected_.modern_fonts = true;
  choose(Setting::modern_fonts, "ON");
  driver_.require(!driver_.shows("Needs modern fonts"), "Text size stayed locked with the modern fonts On");
  expected_.text_size = 90;
  step(Setting::text_size, SDLK_RIGHT, "Text size a stop up");
  driver_.require(game_text_style(runtime_.settings.get(), runtime_.options).size_percent == 90 && driver_.shows("90%"),
                  "Text size a stop up did not reach the text style");
  expected_.text_shadow = false;
  step(Setting::font_shadow, SDLK_LEFT, "Font shadow Off");
  const auto style = game_text_style(runtime_.settings.get(), runtime_.options);
  // The outline has to stay: turning the shadow off may not take the rest of the modern style with
  // it.
  driver_.require(style.modern && style.outline && !style.shadow, "Font shadow Off did not reach the text style");
}

// Closes with OK and compares the saved keys with the changes made since open. The comparison is
// of whole maps, so a key too many fails like one too few.
void DialogCheck::keep_with_ok() {
  driver_.open_page(Page::developer);
  expected_.frame_stats = true;
  choose(Setting::frame_stats, "ON");
  driver_.require(statistics_shown(), "Show performance statistics did not show the statistics");

  driver_.click_control(control::ok, "OK", "OK");
  driver_.require(!driver_.is_open() && !runtime_.settings_menu_host.make().dialog_open, "OK did not close the dialog");
  driver_.require(same_settings(driver_.live(), expected_), "OK did not keep the settings chosen");
  // One entry for each change that was made in any case. Selecting groups without Alt is missing
  // because it is saved as SwitchAlt, checked below.
  platform::preferences::Map keys{{"zaqmire.path-search-nodes", "2666"}, {"zaqmire.wheel-zoom", "0"},
                                  {"zaqmire.unit-limit", "300"},         {"zaqmire.anti-aliasing", "4"},
                                  {"zaqmire.frame-stats", "1"},          {"zaqmire.text-shadow", "0"},
                                  {"zaqmire.text-size", "90"},           {"zaqmire.modern-fonts", "1"},
                                  {"zaqmire.native-density", "1"},       {"zaqmire.menu-scaling", "whole-steps"}};
  // These two depend on the run: the frame rate is skipped when the options give one, and vertical
  // sync when its row is locked.
  if (!runtime_.options.max_fps_given) keys["zaqmire.max-fps"] = "115";
  if (expected_.vertical_sync) keys["zaqmire.vertical-sync"] = "1";
  driver_.require(driver_.saved_engine_keys() == keys, "OK did not save exactly the settings changed");
  driver_.require(driver_.saved_switch_alt() == 1u, "OK did not save SwitchAlt");
}

// Tries the ways of giving changes up: Cancel, Restore defaults with Escape, and Restore defaults
// with Enter, which keeps the defaults. expected_ stays at what OK kept throughout, as that is
// where the first two must return.
void DialogCheck::take_back() {
  // Read before the dialog opens, to show later that Cancel wrote nothing.
  const auto file = driver_.saved();
  driver_.open_by_shortcut("again");
  driver_.require(same_settings(driver_.dialog().initial, expected_) && driver_.dialog().page == Page::developer,
                  "the dialog did not open again on the settings kept and the last section");
  // Goes straight to the driver, since this class's own choose would compare with expected_, and
  // these changes are meant to differ from it.
  driver_.choose(Setting::frame_stats, "OFF");
  driver_.open_page(Page::controls);
  driver_.choose(Setting::wheel_zoom, "ON");
  driver_.require(driver_.live().wheel_zoom && !statistics_shown(),
                  "the changes before Cancel did not take effect at once");
  driver_.click_control(control::cancel, "CANCEL", "Cancel");
  driver_.require(!driver_.is_open(), "Cancel did not close the dialog");
  driver_.require(same_settings(driver_.live(), expected_) && statistics_shown(),
                  "Cancel did not put back the settings the dialog opened with");
  driver_.require(driver_.saved() == file, "Cancel changed the preferences file");

  const auto restore_defaults = [this](const char* what) {
    driver_.open_by_shortcut(what);
    driver_.click_control(control::restore, "RESTORE DEFAULTS", "Restore defaults");
  };
  restore_defaults("for Restore defaults");
  driver_.require(driver_.is_open() && same_settings(driver_.live(), driver_.defaults()) && !statistics_shown(),
                  "Restore defaults did not reset every setting at once");
  driver_.require(!driver_.waits_for_display(), "Restore defaults did not stop the renderer waiting");
  require_presentation(SDL_LOGICAL_PRESENTATION_LETTERBOX,
                       "Restore defaults did not letterbox the source main menu again");
  // The defaults were live but not kept, so Escape goes back to the settings at opening, the
  // renderer's wait included.
  driver_.tap({SDLK_ESCAPE});
  driver_.require(!driver_.is_open() && same_settings(driver_.live(), expected_),
                  "Escape after Restore defaults did not put the settings back");
  driver_.require(driver_.waits_for_display() == expected_.vertical_sync,
                  "Escape after Restore defaults did not put Vertical sync back");

  restore_defaults("for Restore defaults and OK");
  driver_.tap({SDLK_RETURN});
  driver_.require(!driver_.is_open() && same_settings(driver_.live(), driver_.defaults()),
                  "Enter after Restore defaults did not keep the defaults");
  // A setting at its default has no key, so nothing may be left of those saved by keep_with_ok.
  driver_.require(driver_.saved_engine_keys().empty(), "Restore defaults and OK left settings in the file");
  driver_.require(!driver_.waits_for_display(), "Restore defaults and OK left the renderer waiting");
  // SwitchAlt is not dropped like the engine's keys: it has to be there with the value 0.
  driver_.require(driver_.saved_switch_alt() == 0u, "Restore defaults did not save SwitchAlt off");
}

}  // namespace

// Runs the steps on one DialogCheck, as they share its model. take_back leaves the defaults in
// force, and the section checks after it work on the driver directly.
void settings_check::dialog_on_menu(SettingsDriver& driver) {
  driver.tell("the dialog's sections and controls");
  const base::ScopedValue keys{driver.keys, std::string{"a key in the dialog"}};
  DialogCheck check{driver};
  check.open();
  check.walk_sections();
  check.scroll_tall_section();
  check.change_game();
  check.change_graphics();
  check.change_language();
  check.keep_with_ok();
  check.take_back();
  developer_mode(driver);
  touch_section(driver);
  mods_section(driver);
  driver.rest_pointer();
  // Faults were gathered along the way without stopping, so the verdict has to wait until the last
  // section is done.
  driver.require(driver.faults.empty(), joined("immediate application had ", driver.faults.size(),
                                               " discrepancy(s); see engine settings discrepancy lines"));
  driver.tell(
      "every section, each setting through the dialog's pointer and keys, OK, Cancel and Restore defaults, the keys "
      "they save, Developer Mode's overrides in effect and kept, and the Touch section with a finger's press taking "
      "the nearest control");
}

}  // namespace zq::app
