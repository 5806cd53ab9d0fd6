// The settings, changed as a player changes them: over the menus, in a match, and on the game's own screens.
#include <gmock/gmock.h>

#include <array>
#include <fstream>

#include "../match-mouse.h"
#include "../quiet-program.h"
#include "app/controls/input/dispatch.h"
#include "app/core/options/options.h"
#include "app/core/text/text-paths.h"
#include "app/files/game-folder/mods/mod-summary.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/match-entry.h"
#include "app/outside/network/screens/multiplayer-screens.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/next-game.h"
#include "app/screens/settings/profile-layers.h"
#include "app/screens/settings/settings-state.h"
#include "audio/test-output.h"
#include "checks/synthetic-clicks.h"
#include "data/mods/mod-profile.h"
#include "formats/pictures/png.h"
#include "support/settings-parts.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/engine-settings/developer/developer-rows.h"
#include "ui/frontend-state/preferences.h"
#include "ui/multiplayer/screen-host.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using testing::HasSubstr;
using testing::Not;
using ui::engine_settings::SourceRect;

// Drives a whole program through SDL events, so a test passes through the same dispatch as a
// player. A test may call start() again for a restart; the preferences file is then read from the
// same folder.
struct Settings : testing::Test, QuietProgram {
  Settings() {
    // Options are set before start(), as the music test also does when it changes one and starts
    // again.
    options.fixed_clock = false;
    start();
  }
  void start() {
    QuietProgram::start();
    rebuild_surface(*runtime);
  }
  // Reads the file afresh on each call. A file that cannot be opened gives an empty string, so a
  // check that some text is absent passes then too.
  std::string saved() {
    std::ifstream file{folder / "preferences.conf"};
    return {std::istreambuf_iterator<char>{file}, {}};
  }
  auto& preferences() { return frontend_session(*runtime).preferences; }

  void send(SDL_Event event) {
    // Dispatch needs a flag to write to, but it is dropped here: an event that ends the program
    // would not stop the test.
    bool running = true;
    dispatch_event(*runtime, event, running);
  }
  void click(i32 x, i32 y) {
    // Press and release come at the same point, since a release elsewhere does not count as a
    // click.
    for (const u32 type : {SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_EVENT_MOUSE_BUTTON_UP}) {
      SDL_Event event{};
      event.type = type;
      event.button.button = SDL_BUTTON_LEFT;
      event.button.x = static_cast<f32>(x);
      event.button.y = static_cast<f32>(y);
      send(event);
    }
  }
  void click(const char* name) {
    const auto* gadget = widget(*runtime, name);
    // A failed assertion leaves only this helper; the calling test goes on without the click.
    ASSERT_NE(gadget, nullptr) << name;
    click(gadget->common.xpos + gadget->common.width / 2, gadget->common.ypos + gadget->common.height / 2);
  }
  void key(SDL_Keycode code, SDL_Keymod modifiers = SDL_KMOD_NONE) {
    // The key goes down and up at once with no repeat between, so a test that needs a held key
    // must build its own events.
    for (const u32 type : {SDL_EVENT_KEY_DOWN, SDL_EVENT_KEY_UP}) {
      SDL_Event event{};
      event.type = type;
      event.key.key = code;
      event.key.mod = modifiers;
      send(event);
    }
  }
  // At a share of the part's width, from 0 to 1.
  void click_part(const char* text, f64 place = 0.5) {
    const auto* dialog = engine_settings_dialog(*runtime);
    ASSERT_NE(dialog, nullptr) << text;
    const SourceRect rect = test::settings_part(*dialog, text);
    ASSERT_FALSE(rect.empty()) << text;
    // Parts are measured from the dialog's corner, so 80 and 78 are added to reach screen
    // coordinates. Taking one off the width keeps the far end inside: for a width of 100, place
    // 0.5 gives 49 and place 1 gives 99, the last pixel.
    click(80 + rect.x + static_cast<i32>(place * (rect.width - 1)), 78 + rect.y + rect.height / 2);
  }
  // Clicks a fixed spot on the main menu, so it serves only while that menu is showing, as it is
  // after start().
  void open() { click(612, 452); }
};

TEST_F(Settings, AreFoundAgainAfterARestart) {
  open();
  click_part("Controls");
  click_part("OFF");
  click_part("Graphics");
  // The right end picks the largest size, which is the width of 7680 expected after the restart.
  click_part("Screen size", 1);
  click_part("OK");
  EXPECT_EQ(engine_settings_dialog(*runtime), nullptr);
  EXPECT_THAT(saved(), HasSubstr("zaqmire.wheel-zoom"));

  // A new start has to get the values from the saved file, as nothing else here hands them over.
  start();
  EXPECT_FALSE(engine_settings(*runtime).wheel_zoom);
  EXPECT_EQ(engine_settings(*runtime).screen_size.width, 7680);
  open();
  click_part("RESTORE DEFAULTS");
  click_part("OK");
  // Back at its default, this setting is left out of the file altogether and not written with its
  // default value.
  EXPECT_THAT(saved(), Not(HasSubstr("zaqmire.wheel-zoom")));
}

TEST_F(Settings, TakeEffectAtOnceAndCanBeCancelled) {
  const i32 volume = preferences().fx_volume;
  open();
  click_part("Audio");
  // The far end of the slider is volume 64, and it has to be in force before OK is pressed.
  click_part("Effects volume", 1);
  EXPECT_EQ(preferences().fx_volume, 64);
  key(SDLK_ESCAPE);
  EXPECT_EQ(engine_settings_dialog(*runtime), nullptr);
  EXPECT_EQ(preferences().fx_volume, volume);
  // Escape was used up by the dialog, so the menu beneath has not moved.
  EXPECT_EQ(runtime->state.screen, Screen::main_menu);
}

TEST_F(Settings, OpenOnlyOnceAndOnlyByAWholeClick) {
  SDL_Event press{};
  press.type = SDL_EVENT_MOUSE_BUTTON_DOWN;
  press.button.button = SDL_BUTTON_LEFT;
  press.button.x = 612;
  press.button.y = 452;
  send(press);
  press.type = SDL_EVENT_MOUSE_BUTTON_UP;
  // Only x changes, from 612 to 300, so the button is pressed but let go outside it.
  press.button.x = 300;
  send(press);
  EXPECT_EQ(engine_settings_dialog(*runtime), nullptr);

  key(SDLK_COMMA, SDL_KMOD_LCTRL);
  const auto* dialog = engine_settings_dialog(*runtime);
  ASSERT_NE(dialog, nullptr);
  key(SDLK_COMMA, SDL_KMOD_LCTRL);
  // The second shortcut must neither close the open dialog nor put another in its place.
  EXPECT_EQ(engine_settings_dialog(*runtime), dialog);
}

TEST_F(Settings, TheKeyThatClosesThemReachesNoMenuWhileItIsHeld) {
  load(*runtime, Screen::single_player);
  key(SDLK_COMMA, SDL_KMOD_LCTRL);
  ASSERT_NE(engine_settings_dialog(*runtime), nullptr);
  // Built by hand because key() would release at once, and the case is about a key still held
  // after the dialog has gone.
  SDL_Event escape{};
  escape.type = SDL_EVENT_KEY_DOWN;
  escape.key.key = SDLK_ESCAPE;
  send(escape);
  ASSERT_EQ(engine_settings_dialog(*runtime), nullptr);
  // The dialog closed on the first press, so this repeat finds none. If it reached the menu, the
  // screen would go back to the main menu.
  escape.key.repeat = true;
  send(escape);
  EXPECT_EQ(runtime->state.screen, Screen::single_player);
  escape.type = SDL_EVENT_KEY_UP;
  send(escape);
  // After the release, a fresh press belongs to the menu again and leads back from single player.
  key(SDLK_ESCAPE);
  EXPECT_EQ(runtime->state.screen, Screen::main_menu);
}

TEST_F(Settings, ThatCannotBeSavedAreToldOnEveryMenu) {
  // On Linux /dev/full is a device and not a directory, so no file can be made below it and every
  // save fails. The real path is kept to be put back at the end.
  const auto own = std::exchange(runtime->preferences.make().file, "/dev/full/preferences.conf");
  for (const Screen screen : {Screen::main_menu, Screen::skirmish, Screen::single_player}) {
    load(*runtime, screen);
    EXPECT_EQ(ui::frontend_dialogs::dialog_count(), 0u) << "none of them is left behind by the menu before";
    key(SDLK_COMMA, SDL_KMOD_LCTRL);
    click_part("OK");
    EXPECT_EQ(ui::frontend_dialogs::dialog_count(), 1u);
    // Clears the message about the failed save, so that the next round starts from a count of
    // zero.
    ui::frontend_dialogs::reset_dialogs();
  }
  runtime->preferences.make().file = own;
}

TEST_F(Settings, DeveloperModeChangesTheRules) {
  EXPECT_EQ(mod_profile(*runtime), nullptr);
  ui::engine_settings::EngineSettings settings = engine_settings(*runtime);
  settings.developer_mode = true;
  // An override counts only while developer mode is on. Switching the mode off below leaves this
  // entry in the settings, yet the profile must be gone.
  settings.hack_overrides = {{"ui.options-dialog", true, {}}};
  apply_engine_settings(*runtime, settings);
  ASSERT_NE(mod_profile(*runtime), nullptr);
  EXPECT_TRUE(ui_rules(*runtime).options_dialog.on);
  settings.developer_mode = false;
  apply_engine_settings(*runtime, settings);
  EXPECT_EQ(mod_profile(*runtime), nullptr);
}

TEST_F(Settings, TheDeveloperPageShowsTheGamesOwnRules) {
  open_engine_settings_dialog(*runtime, ui::engine_settings::DialogKind::engine);
  // The text is matched only up to the slash, so the total number of rules may change without
  // breaking this.
  EXPECT_THAT(active_only_text(*engine_settings_dialog(*runtime)), HasSubstr("(2/")) << "those of its rules.yaml";
}

TEST_F(Settings, DeveloperModeChangesTheBattleRoomThatIsOpen) {
  namespace room = ui::frontend_multiplayer;
  register_multiplayer_screens(runtime->screens);
  load(*runtime, multiplayer_screen);
  ui::engine_settings::EngineSettings settings = engine_settings(*runtime);
  settings.hack_overrides = {{"setup.multiple-local-ai", true, {}}};
  for (const bool on : {true, false}) {
    settings.developer_mode = on;
    apply_engine_settings(*runtime, settings);
    // The lobby is looked at only after a tick of the screen packages, once the settings have been
    // applied.
    tick_screen_packages(*runtime);
    EXPECT_EQ(lobby_rules(room::multiplayer_lobby()).setup_multiple_local_ai.on, on);
  }
  // Taken while developer mode is off, as the loop ends with false. The override that follows
  // touches only the interface, so the digest has to stay equal even with the mode on.
  const u32 digest = room::multiplayer_lobby().rules_digest;
  settings.developer_mode = true;
  settings.hack_overrides = {{"ui.options-dialog", true, {}}};
  apply_engine_settings(*runtime, settings);
  tick_screen_packages(*runtime);
  EXPECT_EQ(room::multiplayer_lobby().rules_digest, digest) << "the match is the same";
  // The lobby is reached without the runtime, so it is reset here and not left to the end of the
  // program under test.
  room::multiplayer_reset();
}

TEST_F(Settings, OpenFromTheirButtonBesideTheConnections) {
  namespace room = ui::frontend_multiplayer;
  register_multiplayer_screens(runtime->screens);
  load(*runtime, multiplayer_screen);
  // On this screen the shortcut opens nothing; the button in the panel is the way in.
  key(SDLK_COMMA, SDL_KMOD_LCTRL);
  EXPECT_EQ(engine_settings_dialog(*runtime), nullptr);
  const auto& panel = multiplayer_top_panel(room::multiplayer_host());
  const room::Control* button = panel_control(panel, "SETTINGS");
  ASSERT_NE(button, nullptr);
  // The button belongs to the panel and is found there, so its middle is worked out here and not
  // by the click that takes a name.
  click(button->x + button->width / 2, button->y + button->height / 2);
  EXPECT_NE(engine_settings_dialog(*runtime), nullptr);
  room::multiplayer_reset();
}

TEST_F(Settings, TheGamesOwnScreensChangeThemToo) {
  load(*runtime, Screen::options);
  click("SOUND");
  EXPECT_EQ(runtime->state.screen, Screen::sound);
  const u16 sound = preferences().sound_flags;
  click("MODE");
  EXPECT_NE(preferences().sound_flags, sound);
  click("UNDO");
  EXPECT_EQ(preferences().sound_flags, sound);

  constexpr u16 keeps_volumes = ui::frontend_state::initialization::sound::restore_volume;
  preferences().sound_flags |= keeps_volumes;
  // This value lives in the session and not among the preferences. It is set to true so that
  // RESTORE has something to turn off.
  frontend_session(*runtime).placed_sounds = true;
  click("RESTORE");
  EXPECT_TRUE(preferences().sound_flags & keeps_volumes) << "no page shows this one";
  EXPECT_FALSE(frontend_session(*runtime).placed_sounds);
  click("VISUALS");
  click("SHADING");
  EXPECT_EQ(preferences().visual_flags & ui::frontend_state::initialization::visual::shading, 0);
  // Leaving by PREV keeps the change and writes it to the file, while CANCEL below has to undo
  // one.
  click("PREV");
  EXPECT_EQ(runtime->state.screen, Screen::single_player);
  EXPECT_THAT(saved(), HasSubstr("Shading"));

  load(*runtime, Screen::visuals);
  // Shading is still off from the first visit, so this click turns it on and CANCEL must bring
  // back zero.
  click("SHADING");
  click("CANCEL");
  EXPECT_EQ(preferences().visual_flags & ui::frontend_state::initialization::visual::shading, 0) << "taken back";
}

TEST_F(Settings, TheMusicPageShowsWhatCanBeUsed) {
  // A local of the test body is destroyed before the members of the fixture. That is why the
  // runtime is dropped by hand on the last line, while this output still exists.
  const test::TestOutput output;
  options.mute = false;
  // Starts again because the fixture has already started once, before mute was taken off.
  start();
  load(*runtime, Screen::music);
  // Looks the widget up on each call and returns a copy of its fields, so every check sees the
  // state after the latest click.
  const auto button = [this](const char* name) {
    return std::get<ui::gui_layout::ButtonFields>(widget(*runtime, name)->fields);
  };
  // The first click on NOTRAK turns the music off and grays both buttons; the second turns it on
  // and frees them.
  for (const bool on : {false, true}) {
    click("NOTRAK");
    EXPECT_EQ(button("CDPLAY").grayedout == 0, on);
    EXPECT_EQ(button("TRACKTYPE").grayedout == 0, on) << "music plays by its kind";
  }
  // Music no longer plays by its kind after this click, so choosing a kind is of no use until
  // RESTORE.
  click("TRACKMODE");
  EXPECT_NE(button("TRACKTYPE").grayedout, 0);
  click("RESTORE");
  EXPECT_EQ(button("TRACKTYPE").grayedout, 0);
  runtime.reset();  // before its output goes
}

TEST_F(Settings, OpenThePlayersFolders) {
  open();
  click_part("Common Tweaks");
  const auto* dialog = engine_settings_dialog(*runtime);
  EXPECT_EQ(dialog->player_folder, path_to_utf8(user_folder(*runtime)));
  for (const char* button : {"SAVES", "SCREENSHOTS", "MODS"}) {
    const SourceRect rect = test::settings_part(*dialog, button);
    // The pointer is moved just inside the button's corner before the click in its middle, as a
    // hand would do it.
    SDL_Event move{};
    move.type = SDL_EVENT_MOUSE_MOTION;
    move.motion.x = static_cast<f32>(80 + rect.x + 2);
    move.motion.y = static_cast<f32>(78 + rect.y + 2);
    send(move);
    click_part(button);
  }
  const auto& own = user_folder(*runtime);
  // The list must match exactly and in order, so moving over a button opens nothing and each click
  // opens one folder.
  EXPECT_THAT(runtime->user_folder.get()->opened_folders,
              testing::ElementsAre(own / "Saves", own / "Screenshots", own / "Mods"));
}

TEST(ModSummaries, TellWhatAFolderSays) {
  test::TemporaryFolder folder;
  const auto write = [&folder](const std::string& name, std::string_view text) {
    std::filesystem::create_directories((folder / name).parent_path());
    std::ofstream{folder / name, std::ios::binary} << text;
  };
  write("plain/units/a.fbi", "");
  // The file holds a backslash and a t, which YAML reads as a tab; the summary shows it as a
  // space. The version has no quotes but must stay 2.0 and not become 2.
  write("told/zqmod.yaml", "name: \"New\\tUnits\"\nversion: 2.0\n");
  write("broken/zqmod.yaml", "name: [");
  // The slash at the end of plain/ is deliberate: such a path has an empty last part, yet the name
  // must still come out as plain.
  const ModSummary plain = read_mod_summary(folder / "plain/"), told = read_mod_summary(folder / "told"),
                   broken = read_mod_summary(folder / "broken"), missing = read_mod_summary(folder / "missing");
  EXPECT_EQ(plain.name + plain.version + plain.description, "plainN/ANo zqmod.yaml present");
  EXPECT_FALSE(plain.has_profile);
  EXPECT_EQ(told.name + "|" + told.version + "|" + told.description, "New Units|2.0|");
  EXPECT_EQ(broken.description, "The zqmod.yaml cannot be read");
  EXPECT_EQ(missing.description, "The folder cannot be read");
}

TEST(ModSummaries, BadgesAreMadeSmall) {
  // One gray value fills the picture, so scaling cannot change it and the first byte can be
  // checked exactly.
  std::vector<u8> file, pixels(256 * 128 * 3, 200);
  formats::png::Image image;
  image.width = 256;
  image.height = 128;
  image.pixels = pixels;
  ASSERT_TRUE(formats::png::write(image, file));
  const ModBadge badge = read_mod_badge(file);
  // Both sides shrink by four, from 256 by 128 to 64 by 32, so the shape is kept.
  EXPECT_EQ(badge.width, 64u);
  EXPECT_EQ(badge.height, 32u);
  // Three bytes a pixel went in and four come out; the added alpha is fully opaque.
  ASSERT_EQ(badge.rgba.size(), 64u * 32 * 4);
  EXPECT_EQ(badge.rgba[0], 200);
  EXPECT_EQ(badge.rgba[3], 255);
  // The PNG signature and header take 33 bytes, so a cut at 40 still tells the size but lacks the
  // whole picture. A width of zero reports the failure.
  EXPECT_EQ(read_mod_badge(std::span{file}.first(40)).width, 0u);
}

using SettingsInMatch = MatchMouse;

TEST_F(SettingsInMatch, ChangeTheRunningMatch) {
  key(SDLK_COMMA, SDL_SCANCODE_COMMA, SDL_KMOD_LCTRL);
  EXPECT_TRUE(match_menu_shown(*runtime));
  auto* dialog = engine_settings_dialog(*runtime);
  ASSERT_NE(dialog, nullptr);
  // The unit limit is locked while a match runs; a changed one waits for a later match.
  EXPECT_NE(dialog->locks.unit_limit_lock, ui::engine_settings::Lock::none);

  ui::engine_settings::EngineSettings& draft = dialog->draft;
  draft.game_options.game_speed = 15;
  draft.game_options.order_mouse_button = 1;
  draft.game_options.surface_shading = false;
  // The draft was written directly, so the dialog is told of the change just as one of its
  // controls would do. Only this call carries the values into the match.
  take_engine_settings_action(*runtime, ui::engine_settings::DialogAction::changed);
  EXPECT_EQ(world().speed_setting, 15);
  EXPECT_EQ(view().interface_mode, 1);
  EXPECT_EQ(view().display_flags & ui::frontend_state::initialization::visual::shading, 0);
  key(SDLK_ESCAPE, SDL_SCANCODE_ESCAPE);
  EXPECT_EQ(engine_settings_dialog(*runtime), nullptr);
  EXPECT_TRUE(match_menu_shown(*runtime)) << "the key closes one thing at a time";
  // Closing with Escape cancels, so the speed goes from 15 back to the 10 it had before.
  EXPECT_EQ(world().speed_setting, 10);
}

TEST_F(SettingsInMatch, BringTheFontOfAnotherLanguage) {
  const test::TemporaryFolder german;
  std::filesystem::create_directory(german / "fonts-german");
  // The small font stands in for the German message font, so a change of height shows which one is
  // loaded.
  const auto small = runtime->assets.read("fonts/smlfont.fnt").bytes;
  std::ofstream{german / "fonts-german/comix.fnt", std::ios::binary}.write(reinterpret_cast<const char*>(small.data()),
                                                                           static_cast<std::streamsize>(small.size()));
  // The pattern lets only the German fonts through from this folder.
  runtime->assets.prepend_loose_overlay(german.path(), std::array<std::string_view, 1>{"fonts-german/*"});

  const auto english = message_font(*runtime).height;
  auto settings = engine_settings(*runtime);
  settings.language = "de";
  apply_engine_settings(*runtime, settings);
  EXPECT_NE(message_font(*runtime).height, english);
  settings.language = "en";
  apply_engine_settings(*runtime, settings);
  EXPECT_EQ(message_font(*runtime).height, english);
}

TEST_F(SettingsInMatch, KeepItsUnitLimitWhenItStartsAgain) {
  const u16 limit = world().units_per_player;
  auto settings = engine_settings(*runtime);
  settings.unit_limit = static_cast<u16>(limit + 100);
  apply_engine_settings(*runtime, settings);
  // A restart during the match takes the limit the match was begun with, not the one just set.
  EXPECT_EQ(restart_unit_limit(*runtime), limit);
  teardown_match(*runtime);
  // With the match torn down, the new setting counts, 100 above the old limit.
  EXPECT_EQ(restart_unit_limit(*runtime), limit + 100);
}

}  // namespace
}  // namespace zq::app
