/*
 * Checks what the settings dialog shows and decides: which pages and rows there are, where sliders
 * stand, which hints, locks and questions appear. Settings pass through several tables, from the
 * page that lists them to the row with its label and member, then to the draft and the
 * preferences. Two tests walk all of these, so a setting entered in one table and forgotten in
 * another fails by its name. The rest set the draft directly and read back the texts or actions
 * that follow from it, as these are worked out from the present state.
 */
#include "ui/engine-settings/dialog/dialog.h"

#include <gmock/gmock.h>

#include <map>
#include <set>

#include "settings-dialog.h"
#include "ui/engine-settings/dialog/hints.h"
#include "ui/engine-settings/dialog/mods-page.h"
#include "ui/engine-settings/drawing/dialog-fonts.h"
#include "ui/engine-settings/settings-keys.h"

namespace zq::ui::engine_settings {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

i32 seven_a_character(std::string_view text) { return 7 * static_cast<i32>(text.size()); }

TEST(SettingsDialog, OffersPagesForWhatIsThere) {
  EXPECT_EQ(dialog_pages(DialogKind::engine, {}).size(), 8u);
  EXPECT_THAT(dialog_pages(DialogKind::engine, {true, true, true}),
              ElementsAre(Page::mods, Page::controls, Page::common_tweaks, Page::language, Page::graphics, Page::audio,
                          Page::gameplay, Page::touch, Page::controller, Page::game_files, Page::developer));
  // A page that isn't offered can't be opened, so the dialog falls back to the first one.
  EXPECT_EQ(SettingsDialog{Page::touch}.page, Page::mods) << "that page isn't offered";
}

TEST(SettingsDialog, OutlineFontsWriteOnlyWhatIsAllInCapitalsAsASentence) {
  // Static because the hooks are lambdas without a capture, which can only write to something that
  // outlives the call.
  static std::string written;
  present::GameTextHooks hooks;
  hooks.settings = [](void*) { return present::GameTextSettings{.style = {}, .modern_interface = true}; };
  hooks.text_mask = [](void*, std::string_view text, present::TextFace, i32, i32) {
    written = text;
    // An empty mask is enough, as only the text that arrives here matters.
    return std::shared_ptr<const present::TextMask>{};
  };
  present::set_game_text_hooks(hooks);
  frontend_renderer::Surface surface{};
  const DialogFonts fonts{};
  // An empty second string means that the text must arrive unchanged. Only the one all in capitals
  // is rewritten, except for OK, while mixed writing such as a path is left alone.
  for (const auto& [text, shown] : std::map<std::string, std::string>{{"RESTORE DEFAULTS", "Restore defaults"},
                                                                      {"OK", "OK"},
                                                                      {"System default (English)", ""},
                                                                      {"in Documents/Mods.", ""}}) {
    boxed_text_width({surface, {}, fonts}, text, {});
    EXPECT_EQ(written, shown.empty() ? text : shown);
  }
  // The hooks hold for the whole program. Left in place, they would also answer for the tests that
  // follow.
  present::set_game_text_hooks({});
}

TEST(SettingsDialog, EverySettingStandsOnAPage) {
  std::set<Setting> placed{Setting::escape_opens_menu};  // only the preferences file sets it
  const auto place = [&placed](std::span<const Setting> rows) { placed.insert(rows.begin(), rows.end()); };
  for (u8 page = 0; page < page_count; ++page) place(page_settings(Page{page}));
  // These rows come from a list of their own, so they are added to those of the pages.
  place(steam_input_controller_settings());
  // Walks the enumerators by number, which needs Setting::count to stay the last of them.
  for (u8 setting = 0; setting < static_cast<u8>(Setting::count); ++setting)
    EXPECT_TRUE(placed.contains(Setting{setting})) << label_of(Setting{setting}) << " lacks its place in pages.cpp";
}

TEST(SettingsDialog, EverySettingOnAPageCanBeReadCopiedAndStored) {
  for (u8 page = 0; page < page_count; ++page) {
    for (const Setting setting : page_settings(Page{page})) {
      const SettingRow& row = setting_row(setting);
      EXPECT_FALSE(row.label.empty());
      // Buttons, plain texts and the choice of the mod have no member of EngineSettings behind
      // them. All other rows must name one, since that is how they are read and copied.
      const bool edits = row.control != Control::button && row.control != Control::folder_buttons &&
                         row.control != Control::text && setting != Setting::mod;
      EXPECT_EQ(row.member != nullptr, edits) << row.label;
      if (!edits) continue;
      EngineSettings changed, copied;
      // The snap radii can't leave 0 while their limits are 0, so without these lines their rows
      // would seem impossible to change.
      changed.mod_options.mex_snap_limit = changed.mod_options.wreck_snap_limit = 9;
      copied.mod_options = changed.mod_options;
      const EngineSettings before = copied;
      // A setting whose default is its last stop can't go forward, so the other direction is tried
      // before it counts as stuck.
      for (const bool forward : {true, false}) {
        step(changed, setting, forward, {});
        if (!(changed == before)) break;
      }
      EXPECT_FALSE(changed == before) << row.label << " can't be changed";
      copy_setting(copied, changed, setting);
      // Everything is compared and not just the one member, so a copy that takes too little or too
      // much is noticed.
      EXPECT_EQ(copied, changed) << row.label;
      // Those of the game and of mods are kept apart.
      if (changed.game_options != before.game_options || changed.mod_options != before.mod_options) continue;
      PreferenceMap preferences;
      write_settings(preferences, before, changed, before, false, "");
      EngineSettings stored = read_settings(preferences, {}, changed.select_groups_without_alt);
      // The options of the mod aren't stored with the preferences. They are put back here, or the
      // limits of 9 set above would make every comparison fail.
      stored.mod_options = before.mod_options;
      EXPECT_EQ(stored, changed) << row.label << " lacks its word in settings-keys.cpp";
    }
  }
}

TEST(SettingsDialog, SlidersStandAtTheNearestStop) {
  // The member pointer lets each case name the field it fills, so one loop serves them all. A
  // value is checked both for its stop and for the words beside the slider.
  const struct {
    Setting setting;
    i32 EngineSettings::*member;
    i32 value, stop;
    const char* text;
  } cases[] = {
      {Setting::max_frame_rate, &EngineSettings::max_fps, 120, 18, "120 fps"},
      {Setting::text_size, &EngineSettings::text_size, 84, 3, "84%"},
      {Setting::hold_delay, &EngineSettings::touch_hold_delay, 700, 9, "700 ms"},
      {Setting::pathfinding_cycles, &EngineSettings::path_search_nodes, 2666, 1, "2x"},
  };
  for (const auto& c : cases) {
    EngineSettings settings;
    settings.*c.member = c.value;
    EXPECT_EQ(stop_of(settings, c.setting, {}), c.stop) << c.text;
    EXPECT_EQ(value_text(settings, c.setting), c.text);
  }
  EngineSettings settings;
  // The border between the first two stops lies right here: 74 still belongs to the lower one and
  // 75 to the upper.
  settings.unit_limit = 74;
  EXPECT_EQ(stop_of(settings, Setting::unit_limit, {}), 0);
  settings.unit_limit = 75;
  EXPECT_EQ(stop_of(settings, Setting::unit_limit, {}), 1);
  EXPECT_EQ(stops_of(settings, Setting::unit_limit, {}), 30);
  // A size that isn't on the list stands at the first stop, but the text still tells the true one.
  settings.screen_size = {1366, 768};
  EXPECT_EQ(stop_of(settings, Setting::screen_size, {}), 0);
  EXPECT_EQ(value_text(settings, Setting::screen_size), "1366 x 768");
  settings.game_options.effects_volume = 63;
  EXPECT_EQ(value_text(settings, Setting::effects_volume), "98%");

  // The radius is held to the limit that the mod sets. With a limit of 0 even stop 5 gives 0, and
  // with 20 there are ten stops.
  set_stop(settings, Setting::mex_snap_radius, 5, {});
  EXPECT_EQ(settings.mod_options.mex_snap_radius, 0) << "the mod allows none";
  settings.mod_options.mex_snap_limit = 20;
  EXPECT_EQ(stops_of(settings, Setting::mex_snap_radius, {}), 10);
}

TEST(SettingsDialog, LocksShowWhyAndTakeNoPress) {
  Locks locks;
  locks.unit_limit_lock = Lock::during_a_game;
  SettingsDialog dialog{Page::common_tweaks, {}, locks};
  EXPECT_THAT(dialog.texts(), HasSubstr("Locked during a game"));
  // Written straight into the draft, as the lock would refuse a press. Restoring the defaults must
  // leave the locked 400 alone while it resets the rest.
  dialog.draft.unit_limit = 400;
  EXPECT_EQ(dialog.click("RESTORE DEFAULTS"), DialogAction::changed);
  EXPECT_EQ(dialog.draft.unit_limit, 400);

  dialog.page = Page::language;
  EXPECT_THAT(dialog.texts(), HasSubstr("Needs modern fonts"));
  // Needing modern fonts isn't a fixed lock but follows the draft, so it goes as soon as they are
  // switched on, within the same dialog.
  dialog.draft.modern_fonts = true;
  EXPECT_THAT(dialog.texts(), Not(HasSubstr("Needs modern fonts")));
}

TEST(SettingsDialog, RestoringDefaultsKeepsTheMod) {
  SettingsDialog dialog;
  dialog.draft.mod_directory = "/mods/a";
  dialog.draft.game_options.music_track = 3;
  dialog.click("RESTORE DEFAULTS");
  // The mod's folder is a choice of what to play and survives, while the game's own options all go
  // back.
  EXPECT_EQ(dialog.draft.mod_directory, "/mods/a");
  EXPECT_EQ(dialog.draft.game_options, GameOptions{});
}

TEST(SettingsDialog, HintsFollowWhatIsChosen) {
  SettingsDialog dialog{Page::graphics};
  const auto hint = [&dialog](Setting setting, std::size_t line) {
    return shown_hint(dialog, setting, line, 300, seven_a_character).text;
  };
  dialog.draft.anti_aliasing = AntiAliasing::x16;
  EXPECT_EQ(hint(Setting::anti_aliasing, 0), "Units drawn at 16x and scaled down.");
  // What the graphics card can reach changes the hint although the draft is the same. The first
  // line has 42 characters, 294 pixels, and just fits the 300, so the rest goes to the second
  // line.
  dialog.acceleration.full_reach = 4;
  EXPECT_EQ(hint(Setting::anti_aliasing, 0), "In Full the card draws 4x4 samples a pixel");
  EXPECT_EQ(hint(Setting::anti_aliasing, 1), "the most this window allows, scaled down.");
  dialog.steam_deck_rate = 90;
  EXPECT_EQ(hint(Setting::max_frame_rate, 1), "Steam Deck: starts at the screen's 90 fps.");
  dialog.acceleration.state = AccelerationState::full;
  EXPECT_EQ(hint(Setting::hardware_acceleration, 0), "Full in use: the graphics card draws the view.");
  // A state that no enumerator names must give an empty hint instead of reaching beyond the known
  // ones.
  dialog.acceleration.state = static_cast<AccelerationState>(30);
  EXPECT_EQ(hint(Setting::hardware_acceleration, 0), "");
  dialog.draft.menu_scaling = MenuScaling::whole_steps;
  EXPECT_EQ(hint(Setting::menu_scaling, 1), "smaller menus, every pixel square.");
  EXPECT_EQ(hint(Setting::text_size, 1), "The game's own fonts have fixed sizes.");
  // The same row explains itself differently once modern fonts are on, since the size only matters
  // to them.
  dialog.draft.modern_fonts = true;
  EXPECT_EQ(hint(Setting::text_size, 1), "Larger sizes are easier to read.");
}

TEST(SettingsDialog, LongTextsAreBrokenAndPathsLoseTheirBeginning) {
  // Without its last slash the first path takes 9 x 7 = 63 pixels and fits exactly. The second
  // would need 105, so whole folders go first, and ".../games" takes 63 of 80. At 42 only three
  // letters remain behind the dots. At 10 even the dots are too wide, but they are shown all the
  // same.
  const struct {
    const char* path;
    i32 width;
    const char* shown;
  } paths[] = {
      {"/home/ann/", 63, "/home/ann"},
      {"/home/ann/games", 80, ".../games"},
      {"/home/ann/games", 42, "...mes"},
      {"/home/ann/games", 10, "..."},
  };
  for (const auto& c : paths) EXPECT_EQ(path_tail(c.path, c.width, seven_a_character), c.shown) << c.width;
  // The numbers are the characters in a line and the greatest number of lines. Words are kept
  // whole where they fit, a word as long as the line included.
  EXPECT_THAT(break_lines("abc def ghi", 5, 9), ElementsAre("abc", "def", "ghi"));
  EXPECT_THAT(break_lines("abcd ef", 4, 9), ElementsAre("abcd", "ef"));
  // A word that is too long is cut at the width, and what is left after the last allowed line is
  // dropped, here "gh".
  EXPECT_THAT(break_lines("abcdefgh", 3, 2), ElementsAre("abc", "def"));
}

// Names, folders and details belong together by index. The mods differ on purpose: beta can be
// rolled back and has no profile, Alpha has one, and Zeta is being played. They aren't in order of
// the alphabet, so that the sorting shows.
ModOffer three_mods() {
  ModOffer mods;
  mods.names = {"beta", "Alpha", "Zeta"};
  mods.folders = {"/b", "/a", "/z"};
  mods.details.resize(3);
  mods.details[0].roll_back_from = "2";
  mods.details[0].roll_back_to = "1";
  mods.details[1].has_profile = true;
  mods.active_folder = "/z";
  return mods;
}

TEST(SettingsDialog, AsksBeforeAnotherModIsPlayed) {
  SettingsDialog dialog{Page::mods, {}, {}, three_mods()};
  std::vector<i32> order;
  for (const ModRow& row : mod_rows(dialog)) order.push_back(row.mod);
  // The mod being played comes first, then playing without one, then the others by name, where
  // capitals don't count: Alpha stands before beta.
  EXPECT_THAT(order, ElementsAre(2, question_without_mod, 1, 0));

  // Rows are 31 pixels apart, the first at 60, so the number is the place in the order above and
  // not the mod's index.
  const auto press_row = [&dialog](i32 row) { return dialog.click(170, 60 + 31 * row); };
  EXPECT_EQ(press_row(0), DialogAction::redraw);
  EXPECT_EQ(dialog.question_row, no_question) << "it is played already";
  // Row 3 is beta, whose missing profile has to be told before it is played. No closes the
  // question, so that the next row can be pressed.
  press_row(3);
  EXPECT_THAT(dialog.texts(), HasSubstr("This folder has no zqmod.yaml"));
  EXPECT_EQ(dialog_key(dialog, DialogKey::no), DialogAction::redraw);
  press_row(2);
  EXPECT_EQ(dialog.click("SWITCH"), DialogAction::switch_mod);
  // The draft takes the folder together with the action, so whoever gets switch_mod finds there
  // what to switch to.
  EXPECT_EQ(dialog.draft.mod_directory, "/a");
  set_folder_notice(dialog, "That folder cannot be played; the log says why.");
  EXPECT_THAT(dialog.texts(), AllOf(HasSubstr("Lists the mods"), HasSubstr("the log says why.")));

  dialog.click("ROLL BACK");
  EXPECT_THAT(dialog.texts(), HasSubstr("Roll back beta to 1?"));
  EXPECT_EQ(dialog_key(dialog, DialogKey::yes), DialogAction::roll_back_mod);
  // The folder is noted apart from the draft, as the mod to be rolled back needn't be the one that
  // is played or chosen.
  EXPECT_EQ(dialog.roll_back_folder, "/b");
}

TEST(SettingsDialog, PagesThatGoTakeTheirFocusAlong) {
  SettingsDialog dialog{Page::controller, {}, {}, {}, {true, true, false}};
  // The focus is kept as the number of a row, so a row put in above it must push it from 2 to 3,
  // or it would slip to another setting.
  dialog.focused = control::first_row + 2;
  EXPECT_TRUE(set_controller_section(dialog, true, true));
  EXPECT_EQ(dialog.focused, control::first_row + 3) << "Steam's own row came above it";
  EXPECT_TRUE(set_controller_section(dialog, false, true));
  // With the controller page gone, the dialog turns to the first page and drops the focus, which
  // would otherwise point at a row of the wrong page.
  EXPECT_EQ(dialog.page, Page::mods);
  EXPECT_EQ(dialog.focused, control::none);
  // Nothing is different the second time, and the answer false says so.
  EXPECT_FALSE(set_controller_section(dialog, false, true));
}

}  // namespace
}  // namespace zq::ui::engine_settings
