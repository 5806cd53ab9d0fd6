// The menus of the fixture game, operated as a player would, without a window.
#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include <fstream>

#include "../output-window.h"
#include "../quiet-program.h"
#include "app/controls/input/dispatch.h"
#include "app/controls/input/keys.h"
#include "app/controls/pad/pad-state.h"
#include "app/core/options/options.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/render.h"
#include "app/drawing/scene/match-scene.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/battle-panels/loading-screen.h"
#include "app/match/hud/high-resolution/hud-presentation.h"
#include "app/match/hud/high-resolution/panel-presentation.h"
#include "app/match/match-clock.h"
#include "app/match/menus/match-menus.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/match/view/selection/selected-units.h"
#include "app/outside/network/screens/multiplayer-screens.h"
#include "app/program/frame.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/end-panel.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/campaign/mission-start.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/map-list-host.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "app/screens/saves/load-match.h"
#include "app/screens/saves/save-dialogs.h"
#include "app/screens/saves/save-load-state.h"
#include "app/screens/saves/save-match.h"
#include "app/screens/settings/dialog-actions.h"
#include "assets/store/asset-store.h"
#include "checks/front-end/dialog-check.h"
#include "checks/front-end/game-font-requirement.h"
#include "data/mods/mod-profile.h"
#include "formats/pictures/png.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"
#include "support/places.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/dialogs/dialog-kinds.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/engine-settings/dialog/dialog.h"
#include "ui/frontend/game-settings-sheet.h"
#include "ui/multiplayer/screen-host.h"
#include "ui/screens/screen-registry.h"

using namespace zq;
using namespace zq::app;

namespace {

// Runs the whole program without a window. Input enters as SDL events through dispatch_event, and
// the tests then read the runtime. Time passes where a test lets it: run_frame draws a frame,
// idle_tick advances the program, and a pinned clock drives the steps after a match.
struct Menus : testing::Test, QuietProgram {
  bool running = true;

  Menus() {
    // Options have to be set before start(), which makes the runtime from them.
    options.fixed_clock = false;
    start();
  }
  // Puts a file into a folder that is searched before Content, so it hides the one of the same
  // name there. The store is assigned in place and discovered again, so a running program finds
  // the new file without start(). Files replaced earlier stay replaced until they are written
  // again.
  void replace_file(const std::string& name, const std::string& text) {
    const auto path = folder / "over" / name;
    std::filesystem::create_directories(path.parent_path());
    std::ofstream{path} << text;
    assets = AssetStore{{folder / "over", test::program_folder() / "Content"}, 10'000};
    assets.discover("", {});
  }

  // Anew, with a pack of high resolution that has the same picture for all of them.
  void start_with_pictures(const std::string& pictures) {
    const std::filesystem::path visuals = folder / "visuals";
    options.visuals_dir = visuals;
    std::filesystem::create_directory(visuals);
    // Ties names of screens to the one picture. A screen that is not listed keeps the game's own
    // look, which tests use to tell the two apart.
    std::ofstream{visuals / "presentation.tdf"} << "[presentation] { version=1; " << pictures << " }";
    const std::vector<u8> pixels(64 * 48 * 3, 90);
    formats::png::Image plate;
    plate.width = 64, plate.height = 48, plate.bit_depth = 8, plate.color_type = formats::png::ColorType::rgb;
    plate.pixels = pixels;
    std::vector<u8> file;
    ASSERT_TRUE(formats::png::write(plate, file));
    std::ofstream{visuals / "plate.png", std::ios::binary}.write(reinterpret_cast<const char*>(file.data()),
                                                                 static_cast<std::streamsize>(file.size()));
    // The old runtime goes before the new one is made. References and pointers a test took from
    // it, such as to slots or widgets, are invalid after this.
    runtime.reset();
    start();
  }
  // Draws a frame first, so the picture belongs to the present state; some tests call this for
  // that effect alone. A composed picture may exist while this still gives 0, when it adds sharp
  // texts to a screen without a picture of its own.
  u32 shown_width() {  // 0 on the game's own screens
    run_frame(*runtime, running);
    const auto* picture = composed_frontend_picture(*runtime);
    return picture && native_frontend_shown(*runtime) ? picture->width : 0;
  }

  FrontendSession& session() { return frontend_session(*runtime); }
  Screen screen() const { return runtime->state.screen; }
  void click_at(f32 x, f32 y, u8 button = SDL_BUTTON_LEFT, u8 clicks = 1) {
    // Both halves of a click at one point, since a button acts on release and where it was
    // pressed.
    for (const u32 type : {SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_EVENT_MOUSE_BUTTON_UP}) {
      SDL_Event event{};
      event.type = type;
      event.button.button = button;
      event.button.clicks = clicks;
      event.button.x = x;
      event.button.y = y;
      dispatch_event(*runtime, event, running);
    }
  }
  void click(const char* name, u8 button = SDL_BUTTON_LEFT) {
    const auto* gadget = widget(*runtime, name);
    // In a void helper a failed ASSERT leaves the helper and not the test, so the test goes on
    // after a button that is missing.
    ASSERT_NE(gadget, nullptr) << name;
    const auto& c = gadget->common;
    // The middle of the gadget: one at 100 with a width of 50 is clicked at 125.
    f32 x = static_cast<f32>(c.xpos + c.width / 2), y = static_cast<f32>(c.ypos + c.height / 2);
    // The panel of this screen is smaller than the screen and centred on it, while its gadgets
    // count from the panel's corner. With a panel 400 wide, x has to move by (640 - 400) / 2 =
    // 120.
    if (screen() == Screen::map_selection) {
      const auto& panel = frontend_view(*runtime).resources.layout.front().common;
      x += static_cast<f32>((640 - panel.width) / 2), y += static_cast<f32>((480 - panel.height) / 2);
    }
    click_at(x, y, button);
  }
  void key(SDL_Keycode code, bool repeat = false) {
    SDL_Event event{};
    event.type = SDL_EVENT_KEY_DOWN;
    event.key.key = code;
    // Marks the events that a held key goes on sending, which some screens must not take for a new
    // press.
    event.key.repeat = repeat;
    dispatch_event(*runtime, event, running);
  }
  void turn_wheel(f32 y) {
    SDL_Event event{};
    event.type = SDL_EVENT_MOUSE_WHEEL;
    event.wheel.y = y;
    dispatch_event(*runtime, event, running);
  }
  // Of the war, and not of the lessons that are listed before it.
  void open_missions() {
    for (const char* button : {"SINGLE", "AnyMsn"}) click(button);
    discover_campaigns(*runtime);
  }
  // That of the first mission, which ends at once.
  EndgameState& end_of_mission(i32 outcome) {
    open_missions();
    // Opens the briefing; the return key then begins the mission.
    click("Start");
    key(SDLK_RETURN);
    // Throws, as ASSERT cannot be used in a function that returns a value.
    if (!runtime->match) throw std::runtime_error("no mission has begun: " + runtime->state.status_text);
    // 0 is undecided, 1 is won and 2 is lost. Setting it spares the test a battle; the program
    // notices it at a later tick.
    runtime->match->contest->outcome = outcome;
    EndgameState& endgame = runtime->endgame.make();
    // Replaces the real time, so the steps after a match depend on how often a test advances this
    // number and not on the speed of the machine.
    endgame.pinned_clock = 1000;
    return endgame;
  }
  std::string text(const char* name) {
    const auto* gadget = widget(*runtime, name);
    // A text instead of a crash, so that a failed comparison names the cause. A gadget that is
    // neither a button nor a label throws at the std::get below.
    if (!gadget) return "no such gadget";
    if (const auto* button = std::get_if<ui::gui_layout::ButtonFields>(&gadget->fields)) return button->text;
    return std::get<ui::gui_layout::LabelFields>(gadget->fields).text;
  }
  // What a message box says, which is closed then. While it is open, nothing else can be pressed.
  std::string message() {
    const auto* dialog = ui::frontend_dialogs::dialog_top();
    if (!dialog) return "no message";
    std::string text;
    for (const auto& gadget : dialog->resources.layout) {
      const auto* label = std::get_if<ui::gui_layout::LabelFields>(&gadget.fields);
      if (label) text += (text.empty() ? "" : " ") + label->text;
    }
    // This button lies beneath the message and would leave the screen if the click got through.
    // The check that follows makes this helper fit for the skirmish screen alone.
    click("PrevMenu");
    EXPECT_EQ(screen(), Screen::skirmish);
    key(SDLK_RETURN);
    EXPECT_EQ(ui::frontend_dialogs::dialog_top(), nullptr);
    return text;
  }
  void choose_language(const char* language) {
    // Takes the way of a player, through the draft of the settings dialog and its OK button, so
    // that the open menu is also told of the change.
    open_engine_settings_dialog(*runtime, ui::engine_settings::DialogKind::engine);
    engine_settings_dialog(*runtime)->draft.language = language;
    take_engine_settings_action(*runtime, ui::engine_settings::DialogAction::ok);
  }
  // Starts from the main menu; on another screen the first click would find no such button.
  void open_skirmish() {
    click("SINGLE");
    click("Skirmish");
    ASSERT_EQ(screen(), Screen::skirmish);
  }
};

}  // namespace

TEST_F(Menus, LeadForthAndBack) {
  EXPECT_EQ(screen(), Screen::main_menu);
  click("SINGLE");
  EXPECT_EQ(screen(), Screen::single_player);
  click("PrevMenu");
  EXPECT_EQ(screen(), Screen::main_menu);
  key('s');
  EXPECT_EQ(screen(), Screen::single_player) << "by its quick key";
  key(SDLK_ESCAPE);
  EXPECT_EQ(screen(), Screen::main_menu);
  // Escape has led back twice over without ending the program, which the EXIT button below does.
  EXPECT_TRUE(running && !runtime->state.quit);
  click("EXIT");
  EXPECT_TRUE(runtime->state.quit);
}

TEST_F(Menus, AreShownInHighResolutionWithAPackOfPictures) {
  start_with_pictures("main-menu=plate.png; single-player=plate.png;");
  const u32 large = presentation_output_size(*runtime).width;
  EXPECT_EQ(shown_width(), large);
  click("SINGLE");
  ASSERT_EQ(screen(), Screen::single_player);
  EXPECT_EQ(shown_width(), large);
  click("Skirmish");
  ASSERT_EQ(screen(), Screen::skirmish) << "buttons work where they are shown";
  EXPECT_EQ(shown_width(), 0u) << "the pack has no picture for it";
  EXPECT_EQ(composed_frontend_picture(*runtime)->width, large) << "but sharp texts";
  click("PrevMenu");
  EXPECT_EQ(shown_width(), large);
}

TEST_F(Menus, APackOfPicturesSharpensTheColumnOfAMatch) {
  // The pack has no picture for a match. Its presence is enough to have the column and the bars
  // drawn at the size of the output.
  start_with_pictures("main-menu=plate.png;");
  for (const char* button : {"SINGLE", "Skirmish", "Start"}) click(button);
  ASSERT_NE(runtime->match, nullptr);
  lay_out_match(*runtime, 1280, 960);
  render_match_surface(*runtime);
  const auto regions = match_hud_regions(*runtime);
  ASSERT_EQ(regions.size(), 3u) << "the column and two bars";
  EXPECT_EQ(regions[0].target.width, runtime->layout.side_width);
  // The surface is as wide as the place it goes to, so it is shown without scaling.
  EXPECT_EQ(regions[0].surface.width, static_cast<u32>(runtime->layout.side_width));
  // Sharp means that the dialogs can be drawn at the size of the window, and that the top one
  // comes back at the 256 pixels asked for. A dialog must be open, as the top is dereferenced.
  const auto menu_is_sharp = [&] {
    const ui::frontend_dialogs::Dialog* top = ui::frontend_dialogs::dialog_top();
    std::vector<u8> pixels;
    return draw_match_dialogs(*runtime, 1280, 960, pixels) &&
           present_match_panel(*runtime, *top, {0, 0, 256, 240}).width == 256;
  };
  // A copy to compare with the column that is drawn while the menu is open.
  const std::vector<u8> sharp_column = regions[0].surface.pixels;
  key(SDLK_F2);
  EXPECT_TRUE(menu_is_sharp());
  render_match_surface(*runtime);
  EXPECT_NE(match_hud_regions(*runtime)[0].surface.pixels, sharp_column) << "it is the game's own below a menu";
  for (const char* button : {"EXIT", "MAINMENU"}) ui::frontend_dialogs::dialog_click(screen_context(*runtime), button);
  ASSERT_EQ(ui::frontend_dialogs::dialog_top()->name, "YESORNO");
  EXPECT_TRUE(menu_is_sharp());
  const auto question = [&] {
    return present_match_panel(*runtime, *ui::frontend_dialogs::dialog_top(), {0, 0, 256, 240}).pixels;
  };
  const auto paused = question();
  // Poses as a match between machines by way of the hook. It is taken away again below, so that
  // the rest runs as a match of one machine.
  runtime->extension.state = [](void*, const Runtime&) { return unsigned{network_match}; };
  EXPECT_NE(question(), paused) << "its title must not say that a match between machines is paused";
  runtime->extension.state = nullptr;
  resume_match_pause(*runtime);
  lay_out_match(*runtime, 8500, 960);
  render_match_surface(*runtime);
  EXPECT_TRUE(match_hud_regions(*runtime).empty()) << "too large a window";
}

TEST_F(Menus, AButtonIsPressedOnlyWhereItIsReleased) {
  const auto& button = widget(*runtime, "SINGLE")->common;
  SDL_Event event{};
  event.type = SDL_EVENT_MOUSE_BUTTON_DOWN;
  event.button.button = SDL_BUTTON_LEFT;
  event.button.x = static_cast<f32>(button.xpos + 5);
  event.button.y = static_cast<f32>(button.ypos + 5);
  dispatch_event(*runtime, event, running);
  event.type = SDL_EVENT_MOUSE_BUTTON_UP;
  // The release is at the top of the screen, away from the button, while x stays the same. click()
  // cannot show this, as it presses and releases at one point.
  event.button.y = 5;
  dispatch_event(*runtime, event, running);
  EXPECT_EQ(screen(), Screen::main_menu);
}

TEST_F(Menus, ASkirmishIsSetUp) {
  open_skirmish();
  const auto& slots = session().skirmish.slots;
  ASSERT_EQ(session().skirmish.slot_count, 4u);
  // Three captions in one comparison: "Player", "Computer" and "Open".
  EXPECT_EQ(text("Player0") + text("Player1") + text("Player2"), "PlayerComputerOpen");

  click("Player2");
  // 2 is a computer player, as the first click makes of an open place.
  EXPECT_EQ(slots[2].controller, 2);
  // The next choice in turn would be a human. There is one in the first place, so it is skipped
  // and the place is open again.
  click("Player2");
  EXPECT_EQ(text("Player2"), "Open") << "there is a human player already";
  // Steps from colour 0 to 1, which the second player has. No two may share a colour, so that
  // player gets the 0 in exchange; the right button steps back.
  click("Color0");
  EXPECT_EQ(slots[0].color, 1);
  EXPECT_EQ(slots[1].color, 0) << "the two have swapped their colours";
  click("Color0", SDL_BUTTON_RIGHT);
  EXPECT_EQ(slots[0].color, 0);
  click("Side0");
  EXPECT_EQ(slots[0].side, 1);

  // The right button lowers the amount and the third press stays at 200, the least there is. The
  // left button then climbs from there through 500 and 1000 to 1500.
  const i32 metal[] = {500, 200, 200}, more[] = {500, 1000, 1500};
  for (const i32 value : metal) {
    click("Metal0", SDL_BUTTON_RIGHT);
    EXPECT_EQ(text("Metal0"), std::to_string(value));
  }
  for (const i32 value : more) {
    click("Metal0");
    EXPECT_EQ(slots[0].metal, value);
  }

  click("Mapping");
  EXPECT_EQ(session().preferences.skirmish_rules.mapping, 0);
  EXPECT_EQ(text("HELPTEXT"), "Terrain is visible.");
  const char* sights[] = {"Terrain elevations do not affect a unit's view.", "All mapped terrain is visible.",
                          "Terrain elevations affect a unit's view."};
  for (const char* sight : sights) {
    click("LineOfSight");
    EXPECT_EQ(text("HELPTEXT"), sight);
  }
}

TEST_F(Menus, AMapIsChosen) {
  open_skirmish();
  const std::string first = text("MapName");
  click("SelectMap");
  ASSERT_EQ(screen(), Screen::map_selection);
  ASSERT_GT(session().modal_maps.size(), 3u);
  EXPECT_TRUE(std::is_sorted(session().modal_maps.begin(), session().modal_maps.end()));

  // Two notches lead from row 0 to row 2, and the map of that row is previewed at once.
  for (int i = 0; i < 2; ++i) turn_wheel(-1);
  EXPECT_EQ(session().modal_row, 2);
  EXPECT_EQ(selected_map(*runtime).name, session().modal_maps[2]);
  // Copied, because the list is made anew when the screen opens again.
  const std::string third = session().modal_maps[2];
  key(SDLK_ESCAPE);
  EXPECT_EQ(text("MapName"), first) << "it was only looked at";

  click("SelectMap");
  // The first turn goes up from row 0 and has no effect, so the two that follow end on row 2 as
  // before.
  for (const f32 turn : {1.f, -1.f, -1.f}) turn_wheel(turn);
  click("LOAD");
  EXPECT_EQ(screen(), Screen::skirmish);
  EXPECT_EQ(text("MapName"), third);
  EXPECT_EQ(session().skirmish.map_name, third);
}

TEST_F(Menus, AMapWithUmlautsInItsNameIsNamedRightAndIsPlayed) {
  // The same name twice: in UTF-8 as the file has it, and with one byte to a letter as the game's
  // fonts need it. The lists and captions show the second, while the file has to be found by the
  // first.
  const std::string name = "Gr\u00F6\u00DFte H\u00F6he", shown = "Gr\xF6\xDFte H\xF6he";
  for (const std::string ending : {".ota", ".tnt"}) {
    const auto file = assets.read("maps/Lowland" + ending).bytes;
    replace_file("maps/" + name + ending, {file.begin(), file.end()});
  }
  // A new start, so that the program lists the added map from the beginning.
  start();
  open_skirmish();
  click("SelectMap");
  // The place of the shown name among the rows. If it were missing, this would be the number of
  // rows, which the check below rejects before the index is used.
  const auto row = std::ranges::find(session().modal_rows, shown) - session().modal_rows.begin();
  ASSERT_LT(row, std::ssize(session().modal_rows));
  preview_map_index(*runtime, row);
  click("LOAD");
  EXPECT_EQ(text("MapName"), shown);
  click("Start");
  ASSERT_NE(runtime->match, nullptr) << runtime->state.status_text;
  // The selection keeps the name of the file, and the view of the settings the one in the game's
  // letters.
  EXPECT_EQ(selected_map(*runtime).name, name);
  EXPECT_EQ(game_settings_view(*runtime).map_name, shown);
}

TEST_F(Menus, ADamagedMapWithUmlautsInItsNameIsNamedRight) {
  const std::string name = "maps/Gr\u00F6\u00DFte H\u00F6he";
  const auto file = assets.read("maps/Lowland.ota").bytes;
  replace_file(name + ".ota", {file.begin(), file.end()});
  // Only the terrain is damaged. The description is whole, so the map is still listed, and the
  // fault comes out when it is previewed.
  replace_file(name + ".tnt", "no terrain");
  start();
  open_skirmish();
  click("SelectMap");
  const std::string shown = "Gr\xF6\xDFte H\xF6he";
  preview_map_index(*runtime, std::ranges::find(session().modal_rows, shown) - session().modal_rows.begin());
  const auto* said = ui::frontend_dialogs::dialog_top();
  ASSERT_NE(said, nullptr);
  // The message begins with the name in the game's letters and a colon. UTF-8 there would fail
  // this comparison.
  const auto begins_with_it = [&](const auto& gadget) {
    const auto* label = std::get_if<ui::gui_layout::LabelFields>(&gadget.fields);
    return label && label->text.starts_with(shown + ": ");
  };
  EXPECT_TRUE(std::ranges::any_of(said->resources.layout, begins_with_it));
}

// As whoever steers the program from outside may do at any time.
TEST_F(Menus, TheMapSelectionOpensAgainAfterItWasLeftForTheMainMenu) {
  // The second round is the point: load() leaves the map selection without its own buttons, and
  // nothing of it may remain that hinders the next opening.
  for (i32 times = 0; times < 2; ++times) {
    open_skirmish();
    click("SelectMap");
    EXPECT_EQ(screen(), Screen::map_selection);
    load(*runtime, Screen::main_menu);
  }
}

TEST_F(Menus, OddAndDamagedMapsAreNoObstacleInTheList) {
  open_skirmish();
  const auto file = assets.read("maps/Embar Plateau.ota").bytes;
  std::string talkative{file.begin(), file.end()};
  // Places 200 letters right behind "memory=", which is 7 characters long, so that the value
  // becomes far longer than usual.
  talkative.insert(talkative.find("memory=") + 7, 200, 'm');
  replace_file("maps/Embar Plateau.ota", talkative);
  replace_file("maps/Escarpment.tnt", "no terrain");
  click("SelectMap");
  ASSERT_EQ(screen(), Screen::map_selection);
  const auto close_message = [&] {
    ASSERT_NE(ui::frontend_dialogs::dialog_top(), nullptr);
    key(SDLK_RETURN);
  };
  close_message();  // of the first one
  // One notch moves two rows, from 0 to 2, since the map between them cannot be shown. Its message
  // still has to be closed before LOAD can be pressed.
  turn_wheel(-1);
  EXPECT_EQ(session().modal_row, 2) << "past the damaged one";
  close_message();
  click("LOAD");
  EXPECT_EQ(text("MapName"), session().skirmish.map_name);
  EXPECT_NE(text("MapName"), "Embar Plateau");
}

TEST_F(Menus, ARefusedStartSaysWhy) {
  open_skirmish();
  auto& slots = session().skirmish.slots;
  const struct {
    i32 second, group;
    const char* why;
  } cases[] = {{0, 5, "Enable a player and a computer opponent, or at least two computers to watch."},
               {2, 1, "All players may not be in the same allied group."}};
  for (const auto& c : cases) {
    slots[1].controller = c.second;
    slots[0].ally_group = slots[1].ally_group = c.group;
    click("Start");
    EXPECT_EQ(message(), c.why);
    EXPECT_EQ(screen(), Screen::skirmish);
  }
  session().skirmish.map_name = "no such map";
  click("Start");
  EXPECT_EQ(message(), "The terrain for the selected map does not exist.");
}

TEST_F(Menus, TypedNumbersChangeTheRows) {
  open_skirmish();
  // Written before the eighth row exists. The number is beyond the sides of this game, so the row
  // has to come up with side 0 instead.
  write_preference_text(*runtime, "Brunmark\\Skirmish", "Player7Side", "9");  // by a mod with as many
  click("Player2");
  const struct {
    char key;
    u32 rows;
  } typed[] = {{'+', 4}, {'V', 5}, {'I', 6}, {'I', 7}, {'I', 8}, {'I', 8}, {'V', 8}};
  for (const auto& t : typed) {
    record_typed_key(*runtime, static_cast<u8>(t.key));
    EXPECT_EQ(session().skirmish.slot_count, t.rows) << t.key;
  }
  EXPECT_NE(widget(*runtime, "Energy7"), nullptr);
  EXPECT_EQ(widget(*runtime, "Energy8"), nullptr);
  EXPECT_EQ(text("Player2"), "Computer") << "what was set stays";
  const auto& last = session().skirmish.slots[7];
  EXPECT_EQ(last.side, 0);
  click("Player7");
  ASSERT_TRUE(last.enabled());
  // IV asks for four rows. The eighth player was enabled just before and has to be switched off
  // with its row, or it would take part unseen.
  for (const char key : {'+', 'I', 'V'}) record_typed_key(*runtime, static_cast<u8>(key));
  EXPECT_FALSE(last.enabled()) << "nobody plays who isn't shown";
}

TEST_F(Menus, AHeldKeyAnswersNoQuestion) {
  std::string answers;
  const auto ask = [&] {
    ui::frontend_dialogs::open_question(screen_context(*runtime), "Well?",
                                        [&](bool yes) { answers += yes ? "y" : "n"; });
  };
  // Two questions, one over the other. The first press answers the upper one; the two repeats of
  // the held key must not go on to answer the lower.
  ask(), ask();
  for (const bool repeat : {false, true, true}) key(SDLK_RETURN, repeat);
  EXPECT_EQ(answers, "y");
}

TEST_F(Menus, TheOpenMenuFollowsTheLanguage) {
  click("SINGLE");
  const std::string english = text("Skirmish");
  // German and back again, with the screen left open, so the captions have to change in place.
  for (const auto& [language, caption] : {std::pair{"de", std::string{"Gefecht"}}, {"en", english}}) {
    choose_language(language);
    EXPECT_EQ(text("Skirmish"), caption);
    EXPECT_EQ(screen(), Screen::single_player);
  }

  start_with_pictures("main-menu=plate.png;");
  const auto picture = [&](const char* language) {
    choose_language(language);
    // Called to draw a frame in the new language; the width is of no interest here.
    shown_width();
    return composed_frontend_picture(*runtime)->pixels;
  };
  const auto in_english = picture("en");
  EXPECT_NE(picture("de"), in_english);
  // Back in English the picture equals the first one byte for byte, so nothing of the German one
  // is left behind.
  EXPECT_EQ(picture("en"), in_english);
}

TEST_F(Menus, TheVersionOfAModIsWrittenInTheGamesLetters) {
  auto profile = std::make_shared<data::mod_profile::ModProfile>();
  profile->identity.display_version = "Gr\u00F6\u00DFe 9";
  runtime->options.mod_profile = profile;
  load(*runtime, Screen::main_menu);
  // The last letter is written as \x65 because a plain "e" after \xDF would be read as a further
  // digit of that escape.
  EXPECT_EQ(text("DebugString"), "Gr\xF6\xDF\x65 9");
}

TEST_F(Menus, PreferencesBeginWithTheGamesOwn) {
  std::string keys;
  // Cuts off nine characters, the length of "Brunmark\\" as it is stored, and joins the rest in
  // the order of the map. The comparison therefore also fails when a setting is added or renamed.
  for (const auto& [key, value] : runtime->preferences.get()->values) keys += key.substr(9) + "=" + value + " ";
  EXPECT_EQ(keys,
            "Anti-Alias=1 Difficulty=1 DisplaymodeHeight=480 DisplaymodeWidth=640 DitheredFog=0 FeatureShadows=1 "
            "Gamma=12 Interface Type=0 MultiCommanderDeath=1 MultiLOSType=1 MultiLineOfSight=1 MultiMapping=1 "
            "Shading=1 Shadows=1 SingleCommanderDeath=1 SingleLOSType=1 SingleLineOfSight=1 SingleMapping=1 "
            "SkirmishCommanderDeath=1 SkirmishDifficulty=1 SkirmishLOSType=1 SkirmishLineOfSight=1 "
            "SkirmishLocation=1 SkirmishMap=" +
                session().skirmish.map_name +
                " SkirmishMapping=1 Sound Mode=1 SwitchAlt=0 VehicleShadows=1 damagebars=0 screenchat=1 "
                "scrollspeed=32 side=0 ");

  // What is written, and what a new start makes of it. A gamma of 10 is refused in favour of 12,
  // the game's own; the sixth place, brought in by a count of 6, gets the colour 5 of its own
  // number.
  const struct {
    const char *name, *value;
    i32 (*read)(const FrontendSession& session);
    i32 expected;
  } cases[] = {
      {"Gamma", "10", [](const FrontendSession& s) { return s.preferences.gamma; }, 12},
      {"Interface Type", "7", [](const FrontendSession& s) { return s.preferences.interface_type; }, 1},
      {"Shadows", "2", [](const FrontendSession& s) { return s.preferences.visual_flags & 4; }, 0},
      {"NumSkirmishPlayers", "6", [](const FrontendSession& s) { return s.skirmish.slots[5].color; }, 5},
  };
  for (const auto& c : cases) write_preference_text(*runtime, general_preferences, c.name, c.value);
  write_preference_text(*runtime, "Brunmark\\Skirmish", "Player0Metal", "150");
  write_preference_text(*runtime, "Brunmark\\Skirmish", "Player1Metal", "200");
  // Writes the settings out, so that the start that follows reads them back and does not find the
  // ones in memory.
  flush_preferences(*runtime);
  start();
  for (const auto& c : cases) EXPECT_EQ(c.read(session()), c.expected) << c.name;
  // 150 is below the least amount of 200 and is replaced by 1000, while 200 itself is kept.
  EXPECT_EQ(session().skirmish.slots[0].metal, 1000);
  EXPECT_EQ(session().skirmish.slots[1].metal, 200);
}

TEST_F(Menus, TheSkirmishOfAModWithMoreSidesFitsTheGame) {
  for (const char* name : {"Player0Side", "Player1Color", "Player1AllyGroup", "Player3Controller"})
    write_preference_number(*runtime, "Brunmark\\Skirmish", name, 77);
  flush_preferences(*runtime);
  start();
  open_skirmish();
  // Draws the screen once, as a number of 77 that got through could do its harm there.
  run_frame(*runtime, running);
  const auto& slots = session().skirmish.slots;
  // The ways out differ: the side becomes the first, the colour the number of the place, the group
  // none, and the place with an unknown controller is switched off.
  EXPECT_EQ(slots[0].side, 0);
  EXPECT_EQ(slots[1].color, 1);
  EXPECT_EQ(slots[1].ally_group, ui::frontend_state::game_entry::no_alliance);
  EXPECT_FALSE(slots[3].enabled());
}

TEST_F(Menus, ACampaignIsChosen) {
  click("SINGLE");
  click("NewCamp");
  ASSERT_EQ(screen(), Screen::new_campaign);
  const CampaignState& campaign = campaign_state(*runtime);
  ASSERT_GT(campaign.campaign_names.size(), 1u);
  EXPECT_EQ(campaign.mission_titles.size(), campaign.mission_files.size());
  // A copy, while `campaign` goes on showing the present state. The other side has missions of its
  // own.
  const auto arm_missions = campaign.mission_titles;
  click("Core");
  EXPECT_EQ(session().preferences.side, 1);
  EXPECT_NE(campaign.mission_titles, arm_missions);
  // Starts at 1, so the presses give 2, then round to 0, and 1 again. The number is read from the
  // stored settings and not from the button.
  for (const i32 difficulty : {2, 0, 1}) {
    click("Difficulty");
    EXPECT_EQ(read_preference_number(*runtime, general_preferences, "Difficulty"), difficulty);
  }
  // These titles belong to row 1, which is chosen from the start. The first press of the down key
  // therefore stays there, the click goes to row 0, and the second press returns to row 1 and to
  // these titles.
  const auto first = campaign.mission_titles;
  key(SDLK_DOWN);
  EXPECT_EQ(campaign.selected_campaign, 1u);
  const auto& list = widget(*runtime, "Campaign")->common;
  click_at(static_cast<f32>(list.xpos + 8), static_cast<f32>(list.ypos + 6));
  key(SDLK_DOWN);
  EXPECT_EQ(campaign.selected_campaign, 1u);
  EXPECT_EQ(campaign.mission_titles, first);
  key(SDLK_UP);
  EXPECT_EQ(campaign.selected_campaign, 0u);
  EXPECT_NE(campaign.mission_titles, first);
  // Changing sides selects row 1 again, although row 0 was chosen before.
  click("Arm");
  EXPECT_EQ(campaign.selected_campaign, 1u);
  click("Core");
  EXPECT_EQ(campaign.mission_titles, first);
  click("PrevMenu");
  EXPECT_EQ(screen(), Screen::single_player);
}

TEST_F(Menus, AnyMissionIsUnlockedByItsWord) {
  click("SINGLE");
  const auto type = [&](std::string_view word) {
    for (const char letter : word) {
      // A letter arrives twice, as the typed character and as a key with the code of the small
      // letter, so 'Q' also sends 'q'. While a word is being typed, those keys must not press
      // buttons by their quick keys.
      record_typed_key(*runtime, static_cast<u8>(letter));
      key(static_cast<SDL_Keycode>(letter - 'A' + 'a'));
    }
  };
  type("QUILBOX");
  ASSERT_TRUE(screen() == Screen::single_player && !ui::frontend_dialogs::dialog_top())
      << "its letters press no buttons";
  EXPECT_EQ(session().preferences.mission_flags, 1u);
  EXPECT_EQ(read_preference_number(*runtime, general_preferences, "AllMissions"), 1u);
  // The word works as a switch, and here it turns the missions off again. The doubled first letter
  // must not spoil the word that begins with the second one.
  type("QQUILBOX");
  EXPECT_EQ(session().preferences.mission_flags, 0u);
  EXPECT_EQ(widget(*runtime, "AnyMsn")->common.active, 0);
  type("QUILBOX");

  click("AnyMsn");
  ASSERT_EQ(screen(), Screen::any_mission);
  const CampaignState& campaign = campaign_state(*runtime);
  key(SDLK_DOWN);
  EXPECT_EQ(campaign.selected_mission, 1u);
  const auto& list = widget(*runtime, "Missions")->common;
  // Four pixels below the top of the list is its first row.
  click_at(static_cast<f32>(list.xpos + 20), static_cast<f32>(list.ypos + 4));
  EXPECT_EQ(campaign.selected_mission, 0u);
}

TEST_F(Menus, EachTurnOfTheWheelIsOneRow) {
  const CampaignState& campaign = campaign_state(*runtime);
  click("SINGLE");
  click("AnyMsn");
  // A quarter of a turn counts as a whole row, and so does a turn of three: the rows go from 0 to
  // 1, to 2 and back to 1.
  for (const auto& [turn, mission] : {std::pair{-1.f, 1u}, {-0.25f, 2u}, {3.f, 1u}}) {
    turn_wheel(turn);
    EXPECT_EQ(campaign.selected_mission, mission);
  }
  key(SDLK_ESCAPE);
  click("Skirmish");
  click("SelectMap");
  const i32 map = session().modal_row;
  // Turns away from the end of the list, since a turn upwards on row 0 would change nothing.
  turn_wheel(map ? 1.f : -1.f);
  EXPECT_EQ(session().modal_row, map ? map - 1 : 1);
  EXPECT_EQ(selected_map(*runtime).name, session().modal_maps[static_cast<std::size_t>(session().modal_row)]);
}

TEST_F(Menus, TheLastMissionOfACampaignCanBeSeen) {
  start_with_pictures("main-menu=plate.png; any-mission=plate.png;");
  for (const char* button : {"SINGLE", "AnyMsn"}) click(button);
  std::vector<std::string>& titles = campaign_state(*runtime).mission_titles;
  // One press less than there are missions leads to the last row.
  for (std::size_t i = 1; i < titles.size(); ++i) key(SDLK_DOWN);
  ASSERT_NE(shown_width(), 0u);
  const auto before = composed_frontend_picture(*runtime)->pixels;
  // Changed behind the back of the screen. If the last row lay outside the visible part, the
  // picture would stay the same and the test would fail.
  titles.back() += " I";
  shown_width();
  EXPECT_NE(composed_frontend_picture(*runtime)->pixels, before);
}

TEST_F(Menus, ScrollBarsReachAsFarBelowTheirListsAsAbove) {
  for (const Screen page :
       {Screen::map_selection, Screen::new_campaign, Screen::any_mission, Screen::load_game, Screen::campaign_end}) {
    load(*runtime, page);
    const auto* scrolls = frontend_scrolls(*runtime);
    ASSERT_TRUE(scrolls);
    for (const auto& [gadget, bar] : scrolls->bars) {
      for (const auto& [rows, list] : scrolls->lists) {
        // A screen may have several lists, and a bar belongs to those of its own group.
        if (list.group != bar.group) continue;
        // Above counts from the top of the upper arrow to the list, below from the end of the list
        // to the end of the lower arrow. With arrows from 100 to 204 and a list from 104 to 200,
        // both are 4.
        const i32 above = list.y - bar.back.y, below = bar.forward.y + bar.forward.height - list.y - list.height;
        EXPECT_NEAR(above, below, 1) << "list " << rows << " of screen " << static_cast<int>(page);
      }
    }
  }
}

TEST_F(Menus, ABriefingLeadsToItsMission) {
  open_missions();
  key(SDLK_DOWN);
  click("Start");
  ASSERT_EQ(screen(), Screen::briefing);
  EXPECT_EQ(frontend_view(*runtime).images_of.count("PLANET"), 1u);
  key(SDLK_ESCAPE);
  EXPECT_EQ(screen(), Screen::any_mission);
  // The second mission was chosen, but coming back from its briefing selects the first one again.
  EXPECT_EQ(campaign_state(*runtime).selected_mission, 0u);

  discover_campaigns(*runtime);
  click("Start");
  const BriefingState& briefing = campaign_state(*runtime).briefing;
  // Makes sure that the text takes more than one page, or the click below would have none to turn
  // to.
  ASSERT_GT(briefing.pager.lines.size(), briefing.pager.lines_per_page);
  click("TextRegion");
  EXPECT_EQ(briefing.pager.page, 1u);
  key(SDLK_RETURN);
  ASSERT_EQ(screen(), Screen::match);
  ASSERT_NE(runtime->match, nullptr);
  EXPECT_TRUE(campaign_state(*runtime).session_active);
  const World& world = runtime->match->world;
  for (const std::size_t player : {0, 1}) {
    EXPECT_GT(world.players[player].units_owned, 0) << "the mission's units of " << world.players[player].name;
  }
  idle_tick(*runtime);
  // A tick has passed and the mission is still undecided, so its goals are not met or missed from
  // the very beginning.
  EXPECT_EQ(runtime->match->contest->outcome, 0);
  EXPECT_EQ(selected_map(*runtime).name + ".ota", campaign_state(*runtime).mission_files[0]);
  leave_match(*runtime);
  EXPECT_FALSE(campaign_state(*runtime).session_active);
}

TEST_F(Menus, ABriefingLeadsToItsMissionAfterAMatchThatEndedDuringItsOwn) {
  start_with_pictures("main-menu=plate.png; briefing-arm-01=plate.png;");
  // Twice, because the match is left while its briefing is shown over it. What remained of that
  // would stand in the way in the second round.
  for (i32 times = 0; times < 2; ++times) {
    open_missions();
    for (const char* button : {"Start", "Start"}) click(button);
    ASSERT_EQ(screen(), Screen::match);
    show_in_game_briefing(*runtime);
    ASSERT_EQ(screen(), Screen::briefing);
    leave_match(*runtime);
    load(*runtime, Screen::main_menu);
  }
}

TEST_F(Menus, TheMenuOfAMatchHoldsItAndLeavesIt) {
  click("SINGLE");
  click("Skirmish");
  click("Start");
  ASSERT_NE(runtime->match, nullptr);
  // Presses a button of the top dialog by name, without the mouse. The same name can thus mean
  // another dialog's button at the next call.
  const auto press = [&](const char* button) {
    return ui::frontend_dialogs::dialog_click(screen_context(*runtime), button);
  };
  key(SDLK_F2);
  EXPECT_FALSE(match_clock_steps(*runtime));
  // Opens over the menu, hence two dialogs. CANCEL closes the upper one alone, and OK then closes
  // the menu and lets the clock run.
  press("SAVEGAME");
  EXPECT_EQ(ui::frontend_dialogs::dialog_count(), 2u);
  press("CANCEL");
  EXPECT_TRUE(press("OK"));
  EXPECT_TRUE(match_clock_steps(*runtime));

  show_match_pause_menu(*runtime);
  press("MISSION");
  press("OK");
  press("EXIT");
  // Asks first; the button of the same name below confirms it.
  press("RESTART");
  constexpr i32 late = 5000;
  // A time that a new match cannot have reached, so a smaller number afterwards proves that the
  // match was replaced and not just resumed.
  runtime->match->world.game_tick = late;
  press("RESTART");
  ASSERT_NE(runtime->match, nullptr);
  EXPECT_LT(runtime->match->world.game_tick, late) << "the battle begins anew";
  EXPECT_EQ(screen(), Screen::match);
  EXPECT_FALSE(match_menu_shown(*runtime));

  runtime->extension.return_label = [](void*) { return "Portal"; };
  // Takes the name from the hook into the runtime; it has to happen before the question is opened,
  // which has the name in its title.
  take_return_label(*runtime);
  show_match_pause_menu(*runtime);
  press("EXIT");
  press("MAINMENU");
  const auto& question = *ui::frontend_dialogs::dialog_top();
  const auto& title = question.resources.layout[static_cast<std::size_t>(dialog_find(question, "TITLE"))];
  EXPECT_EQ(std::get<ui::gui_layout::LabelFields>(title.fields).text, "Surrender this battle and return to Portal?");
  // The second choice is no: the question closes and the menu of the match remains as the single
  // dialog.
  press("CHOICE2");
  EXPECT_EQ(ui::frontend_dialogs::dialog_count(), 1u);
  press("EXIT");
  press("MAINMENU");
  press("CHOICE1");
  EXPECT_EQ(runtime->match, nullptr);
  EXPECT_EQ(screen(), Screen::main_menu);
}

TEST_F(Menus, APackShowsThePlainGameAlone) {
  for (const bool mod : {false, true}) {
    // Even an empty profile counts as a mod. The pictures are those of the plain game, so the
    // width has to be 0 then.
    if (mod) options.mod_profile = std::make_shared<data::mod_profile::ModProfile>();
    start_with_pictures("main-menu=plate.png; single-player=plate.png;");
    click("SINGLE");
    EXPECT_EQ(shown_width() == 0, mod);
  }
}

TEST_F(Menus, MissionsAreToldInHighResolutionWithAPackOfPictures) {
  start_with_pictures("main-menu=plate.png; briefing-arm-01=plate.png;");
  const u32 large = presentation_output_size(*runtime).width;
  open_missions();
  click("Start");
  ASSERT_EQ(screen(), Screen::briefing);
  EXPECT_EQ(shown_width(), large);
  const std::size_t page = campaign_state(*runtime).briefing.pager.page;
  click("MOREBAR");
  EXPECT_NE(campaign_state(*runtime).briefing.pager.page, page);
  key(SDLK_RETURN);
  ASSERT_EQ(screen(), Screen::match);
  // Kept for its address, to show later that reading the briefing again has not made a new match.
  const auto* match = runtime->match.get();
  set_camera(*runtime, {300, 200});
  // What a player would miss if it were lost over the briefing: the place of the camera and the
  // selected units.
  const auto view = [&] {
    const MapPoint corner = match_camera(*runtime).position;
    return std::tuple{corner.x, corner.y, selected_local_ids(*runtime)};
  };
  const auto before = view();
  // Without a selection the comparisons below would pass even if the selection were forgotten.
  EXPECT_FALSE(std::get<2>(before).empty());

  key(SDLK_F2);
  key('m');
  ASSERT_EQ(screen(), Screen::briefing) << "to be read again";
  EXPECT_EQ(shown_width(), large);
  EXPECT_FALSE(match_clock_steps(*runtime));
  // Escape returns to the menu the briefing was opened from, whereas OK, further below, leads
  // straight into the match. The view has to be the same both ways.
  key(SDLK_ESCAPE);
  EXPECT_TRUE(match_menu_shown(*runtime));
  EXPECT_EQ(view(), before);
  key('m');
  click("OK");
  EXPECT_EQ(screen(), Screen::match);
  EXPECT_EQ(view(), before);
  EXPECT_EQ(runtime->match.get(), match);
  EXPECT_TRUE(match_clock_steps(*runtime));

  runtime->match->contest->outcome = 1;
  runtime->endgame.make().pinned_clock = 1000;
  const auto frames = [&](u32 ticks) {
    for (u32 i = 0; i < ticks; ++i) {
      // The clock and the tick advance together, so the number of ticks is also the time that has
      // passed on the pinned clock.
      ++*runtime->endgame.make().pinned_clock;
      idle_tick(*runtime);
    }
    return shown_width();
  };
  EXPECT_EQ(frames(90), large);
  EXPECT_EQ(runtime->endgame.make().step, EndgameStep::glamour);
  // Lets the picture stand for a while first, as a key does not end it right after it has come up.
  frames(70);
  key(SDLK_SPACE);
  EXPECT_EQ(frames(200), large);
  EXPECT_EQ(runtime->endgame.make().step, EndgameStep::panel);
  click("Start");
  EXPECT_EQ(screen(), Screen::briefing);
  EXPECT_EQ(shown_width(), 0u) << "the pack has no picture for this one";
}

TEST_F(Menus, SavedGamesAreChosenInHighResolutionWithAPackOfPictures) {
  start_with_pictures("main-menu=plate.png; single-player=plate.png; load-game=plate.png;");
  const u32 large = presentation_output_size(*runtime).width;
  open_skirmish();
  click("Start");
  for (const char* name : {"first", "second"}) {
    const auto path = save_roots(*runtime).saves / (std::string{name} + ".SAV");
    ASSERT_TRUE(save_match_game(*runtime, path, name, 1));
    // Makes the first game an hour older. Both are written within moments, and without this their
    // order in the list, newest first, would be left to chance.
    if (*name == 'f') last_write_time(path, std::filesystem::last_write_time(path) - std::chrono::hours{1});
  }
  leave_match(*runtime);
  load(*runtime, Screen::single_player);
  click("LoadGame");
  ASSERT_EQ(screen(), Screen::load_game);
  EXPECT_EQ(game_cursors(*runtime).current, normal_cursor) << "nobody has to wait any more";
  EXPECT_EQ(shown_width(), large);
  EXPECT_EQ(text("GAMETYPE"), "Skirmish (2 players)");
  const auto& panel = frontend_view(*runtime).resources.layout.front().common;
  const auto& games = widget(*runtime, "GAMES")->common;
  // 22 pixels down is the second row, which holds the older game. The gadget's place counts from
  // the panel, so that is added.
  click_at(static_cast<f32>(panel.xpos + games.xpos + 9), static_cast<f32>(panel.ypos + games.ypos + 22));
  EXPECT_EQ(runtime->save_load.make().chosen, 1u);
  key(SDLK_ESCAPE);
  EXPECT_EQ(screen(), Screen::single_player);
  click("LoadGame");
  // The quick key of the button that loads the chosen game.
  key('o');
  EXPECT_EQ(screen(), Screen::match) << runtime->state.status_text;
}

TEST_F(Menus, ExtensionsDrawOverTheLoadingPictureOfAPack) {
  start_with_pictures("main-menu=plate.png; loading=plate.png;");
  runtime->options.headless_check = true;
  const auto shown = [&] {
    begin_loading_screen(*runtime);
    draw_loading_screen(*runtime);
    return frontend_view(*runtime).frame;
  };
  const auto plain = shown();
  ASSERT_EQ(plain.width, presentation_output_size(*runtime).width);
  runtime->extension.draw_loading = [](void*, Runtime&, zq::Surface& display, const present::GafSprites*) {
    // Fills the top ten rows of the game's own surface with one colour.
    std::fill_n(display.pixels, display.pitch * 10, u8{12});
  };
  const auto drawn = shown();
  // The middle of the fourth row of the large picture, which lies within what the hook has drawn
  // once that is scaled up.
  const std::size_t top_middle = (std::size_t{plain.width} * 3 + plain.width / 2) * 3;
  EXPECT_NE(drawn.pixels[top_middle], plain.pixels[top_middle]);
  const auto half = std::ssize(plain.pixels) / 2;
  // The lower half was not touched by the hook and has to keep the pack's picture exactly, so the
  // game's surface must not be laid over the whole of it.
  EXPECT_TRUE(std::equal(plain.pixels.begin() + half, plain.pixels.end(), drawn.pixels.begin() + half));
}

TEST_F(Menus, TheEndPanelLoadsWithThePicturesOfAPack) {
  start_with_pictures("main-menu=plate.png; load-game=plate.png;");
  // The first Start opens the briefing, the second begins the mission.
  for (const char* button : {"SINGLE", "AnyMsn", "Start", "Start"}) click(button);
  ASSERT_TRUE(save_match_game(*runtime, save_roots(*runtime).saves / "one.SAV", "one", 1));
  runtime->endgame.make().pinned_clock = 1000;
  runtime->match->contest->outcome = 2;
  // Enough ticks to pass through the steps before the panel without a key.
  for (i32 i = 0; i < 260; ++i) {
    ++*runtime->endgame.make().pinned_clock;
    idle_tick(*runtime);
  }
  ASSERT_EQ(runtime->endgame.make().step, EndgameStep::panel);
  click("LoadGame");
  ASSERT_EQ(screen(), Screen::load_game);
  key(SDLK_ESCAPE);
  // Back to the end of the mission the list was opened from, and not to the single player menu.
  ASSERT_EQ(screen(), Screen::campaign_end);
  click("LoadGame");
  key(SDLK_RETURN, true);
  EXPECT_EQ(screen(), Screen::load_game) << "the key was held before";
  key(SDLK_RETURN);
  EXPECT_EQ(screen(), Screen::match) << runtime->state.status_text;
}

// With a message over it, too, such as why one was rejected.
TEST_F(Menus, AMatchThatEndedFillsTheWindow) {
  start_with_pictures("main-menu=plate.png;");
  test::HiddenWindow hidden{800, 600};
  // A second start with the same options, this time with a window, as the size of the real output
  // is what counts here.
  start(hidden.window, hidden.renderer);
  end_of_mission(1);
  present_match_outcome(*runtime);
  // Far enough to leave the match, but not beyond the step that darkens it.
  for (i32 i = 0; i < 10; ++i) {
    ++*runtime->endgame.make().pinned_clock;
    idle_tick(*runtime);
  }
  ASSERT_EQ(screen(), Screen::campaign_end);
  ASSERT_EQ(runtime->endgame.make().step, EndgameStep::darken);
  show_frontend_message(*runtime, "You were rejected from the game", 200);
  present::world_renderer::Surface shown;
  output_layers(*runtime).capture_target = &shown;
  output_layers(*runtime).native_readback = true;
  render(*runtime);
  ASSERT_EQ(shown.width, 800u);
  ASSERT_NE(composed_frontend_picture(*runtime), nullptr);
  // The last 50 rows, at 800 pixels of 3 bytes. If the picture did not reach down to them, they
  // would be black throughout.
  const auto last_rows = shown.pixels.end() - 800 * 3 * 50;
  EXPECT_NE(std::count(last_rows, shown.pixels.end(), 0), shown.pixels.end() - last_rows);
  // The runtime draws with the window's renderer, and the window is a local that is destroyed
  // before the fixture.
  runtime.reset();  // before its window
}

TEST_F(Menus, ADamagedMissionSaysWhatIsWrongWithIt) {
  // The header is cut off, so the description cannot be read. The refusal has to come before the
  // briefing opens.
  replace_file("maps/ac01.ota", "[GlobalHeader");
  open_missions();
  click("Start");
  EXPECT_NE(screen(), Screen::briefing);
  EXPECT_NE(campaign_problem(), "");
  EXPECT_EQ(runtime->state.status_text, campaign_problem());
}

TEST_F(Menus, AWonMissionLeadsToTheNext) {
  // Chosen before the mission, as the titles of the missions on the end panel are compared in
  // German further down.
  choose_language("de");
  end_of_mission(1);
  const auto frames = [&](u32 ticks) {
    for (u32 i = 0; i < ticks; ++i) {
      ++*runtime->endgame.make().pinned_clock;
      idle_tick(*runtime);
    }
  };
  present_match_outcome(*runtime);
  EXPECT_TRUE(outcome_title_shown(*runtime));
  EXPECT_FALSE(match_clock_steps(*runtime));
  frames(10);
  ASSERT_EQ(screen(), Screen::campaign_end);
  const EndgameState& endgame = runtime->endgame.make();
  EXPECT_EQ(endgame.step, EndgameStep::darken);
  // The match is gone by now, so the steps that follow have to live on what the end state has
  // kept.
  EXPECT_EQ(runtime->match, nullptr);
  EXPECT_GT(endgame.shades_made, 0);
  // Advances tick by tick to stop right as the picture comes up, which the wait below depends on.
  for (i32 i = 0; i < 60 && endgame.step != EndgameStep::glamour; ++i) frames(1);
  ASSERT_EQ(endgame.step, EndgameStep::glamour);
  // Pressed too early, but not forgotten: 30 ticks later the picture still stands, and another 10
  // carry it on without a second press.
  key(SDLK_SPACE);
  frames(30);
  EXPECT_EQ(endgame.step, EndgameStep::glamour) << "for a second after it has come up";
  frames(10);
  EXPECT_EQ(endgame.step, EndgameStep::scores);
  key(SDLK_RETURN);  // hurries the bars, and presses nothing yet
  frames(40);
  ASSERT_EQ(endgame.step, EndgameStep::panel);
  // The letter for a mission that was won; a lost one gets an 'L' below.
  EXPECT_EQ(session().state.mission_results[0], 'W');
  EXPECT_EQ(runtime->endgame.make().missions[0], "\xFE 1: Erstes Licht");
  click("Start");
  ASSERT_EQ(screen(), Screen::briefing);
  EXPECT_EQ(campaign_state(*runtime).selected_mission, 1u);
  key(SDLK_ESCAPE);
  EXPECT_EQ(screen(), Screen::campaign_end);
  // Looks at another mission's briefing. Leaving it has to bring the selection back to the mission
  // that is due, which is the one with index 1.
  campaign_state(*runtime).selected_mission = 4;
  click("Start");
  key(SDLK_ESCAPE);
  EXPECT_EQ(campaign_state(*runtime).selected_mission, 1u) << "after a look at another's briefing";
  click("Start");
  key(SDLK_RETURN);
  ASSERT_EQ(screen(), Screen::match);
  frames(1);
  EXPECT_FALSE(outcome_title_shown(*runtime)) << "of the match before";

  // Lost this time, so the selection stays where it is instead of moving on to the next mission.
  runtime->match->contest->outcome = 2;
  frames(250);
  ASSERT_EQ(runtime->endgame.make().step, EndgameStep::panel);
  EXPECT_EQ(session().state.mission_results[1], 'L');
  EXPECT_EQ(campaign_state(*runtime).selected_mission, 1u) << "once more";
  click("MainMenu");
  EXPECT_EQ(screen(), Screen::main_menu);
}

TEST_F(Menus, AVictoryCanBeSavedWhenTheNextMissionCannotStart) {
  const auto description = assets.read("maps/ac02.ota").bytes;
  std::string faulty_goal{description.begin(), description.end()};
  // Goes right behind the first brace, so the file can still be read and its briefing opens, but
  // the match cannot be made with such a goal.
  faulty_goal.insert(faulty_goal.find('{') + 1, "KillUnitType=7;");
  replace_file("maps/ac02.ota", faulty_goal);
  end_of_mission(1);
  for (i32 i = 0; i < 60; ++i) ++*runtime->endgame.make().pinned_clock, idle_tick(*runtime);
  // Jumps to the panel, past the steps that would take more ticks.
  set_endgame_state(*runtime, static_cast<i32>(EndgameStep::panel));
  for (const char* button : {"Start", "Start"}) click(button);
  ASSERT_EQ(runtime->match, nullptr);
  key(SDLK_RETURN);  // of the message that says why
  click("PrevMenu");
  ASSERT_EQ(screen(), Screen::campaign_end);
  click("SaveGame");
  EXPECT_TRUE(save_dialog_open(*runtime));

  // Now the next mission cannot be read at all. Saving has to work even so, as it is the victory
  // that is kept; the file is made whole again before the loading.
  replace_file("maps/ac02.ota", "[");
  const auto file = save_roots(*runtime).saves / "won.SAV";
  ASSERT_TRUE(save_between_missions(*runtime, file, "won", 1)) << runtime->state.status_text;
  replace_file("maps/ac02.ota", std::string{description.begin(), description.end()});
  ASSERT_TRUE(load_saved_game(*runtime, file)) << runtime->state.status_text;
  EXPECT_EQ(campaign_state(*runtime).selected_mission, 1u);
}

TEST_F(Menus, NoOtherGameThatFailsToLoadIsSavedAsTheVictory) {
  // Undecided at first, so that the battle can be saved as an ordinary game before it is won.
  end_of_mission(0);
  const auto saves = save_roots(*runtime).saves;
  ASSERT_TRUE(save_match_game(*runtime, saves / "one.SAV", "one", 1));
  runtime->match->contest->outcome = 1;
  for (i32 i = 0; i < 60; ++i) ++*runtime->endgame.make().pinned_clock, idle_tick(*runtime);
  set_endgame_state(*runtime, static_cast<i32>(EndgameStep::panel));
  // Damages a file that matches need, so the loading fails after the victory has been reached.
  replace_file("gamedata/moveinfo.tdf", "[");
  ASSERT_FALSE(load_saved_game(*runtime, saves / "one.SAV"));
  // The failed loading has taken the place of the victory. Saving it under that title would write
  // a game that was not won, so it is refused.
  EXPECT_FALSE(save_between_missions(*runtime, saves / "two.SAV", "two", 1));
}

TEST_F(Menus, TheLastMissionEndsTheCampaign) {
  const auto win_last_mission = [&] {
    click("SINGLE");
    click("AnyMsn");
    CampaignState& campaign = campaign_state(*runtime);
    // Set directly, as the missions before the last one need not be won to choose it here.
    campaign.selected_mission = campaign.mission_files.size() - 1;
    click("Start");
    key(SDLK_RETURN);
    ASSERT_NE(runtime->match, nullptr);
    runtime->endgame.make().pinned_clock = 1000;
    runtime->match->contest->outcome = 1;
  };
  const auto frames = [&](bool without_movies) {
    for (i32 i = 0; i < 150 && screen() != Screen::main_menu; ++i) {
      // get() may give null before the end begins and after it is over; make() would create a
      // state anew.
      if (EndgameState* endgame = runtime->endgame.get()) ++*endgame->pinned_clock;
      runtime->options.windowless_control = without_movies && screen() == Screen::campaign_end;  // they take their time
      idle_tick(*runtime);
    }
  };
  replace_file("bitmaps/outcome0.pcx", "");  // a campaign that ends with a movie needs none
  win_last_mission();
  frames(true);
  EXPECT_EQ(screen(), Screen::main_menu);

  // Starts the program again, so the second victory begins from the main menu with the pack in
  // use.
  start_with_pictures("main-menu=plate.png;");
  win_last_mission();
  frames(false);
  ASSERT_EQ(screen(), Screen::campaign_end) << "with a word of praise";
  EXPECT_EQ(shown_width(), presentation_output_size(*runtime).width);
  key(SDLK_SPACE);
  frames(true);
  EXPECT_EQ(screen(), Screen::main_menu);
}

TEST_F(Menus, TheEndOfAMissionIsTakenUpAtAStepAndForgottenWhenLeft) {
  const auto lose_mission = [&] {
    click("SINGLE");
    click("AnyMsn");
    click("Start");
    key(SDLK_RETURN);
    ASSERT_NE(runtime->match, nullptr);
    runtime->match->contest->outcome = 2;
    runtime->endgame.make().pinned_clock = 1000;
    // Ends as soon as the screen changes, so the checks begin early in the steps and not at a
    // later one.
    for (i32 i = 0; i < 60 && screen() == Screen::match; ++i) {
      ++*runtime->endgame.make().pinned_clock;
      idle_tick(*runtime);
    }
    ASSERT_EQ(screen(), Screen::campaign_end);
  };
  const auto offers_start = [&] { return widget(*runtime, "Start")->common.active != 0; };
  lose_mission();
  // Steps can be set in either order. The panel's buttons have to follow: no Start with the
  // message, and one with the panel.
  set_endgame_state(*runtime, static_cast<i32>(EndgameStep::message));
  EXPECT_FALSE(offers_start());
  set_endgame_state(*runtime, static_cast<i32>(EndgameStep::panel));
  EXPECT_EQ(runtime->endgame.make().step, EndgameStep::panel);
  ASSERT_TRUE(offers_start());

  key(SDLK_RETURN);
  ASSERT_EQ(screen(), Screen::briefing);
  EXPECT_TRUE(runtime->endgame.make().match) << "the briefing may lead back";
  key(SDLK_ESCAPE);
  ASSERT_EQ(screen(), Screen::campaign_end);
  load(*runtime, Screen::single_player);
  // Leaving for a menu drops what was kept for the panel. The step cannot be set after that, as
  // there is no match for it to show.
  EXPECT_FALSE(runtime->endgame.make().match);
  set_endgame_state(*runtime, static_cast<i32>(EndgameStep::panel));
  EXPECT_NE(runtime->endgame.make().step, EndgameStep::panel) << "there is nothing to show";
}

TEST_F(Menus, TheEndOfASkirmishHasTheEmblemOfTheSideThatWasPlayed) {
  start_with_pictures("main-menu=plate.png;");
  const auto emblem_after_match = [&](i32 side) {
    load(*runtime, Screen::main_menu);
    open_skirmish();
    while (session().skirmish.slots[0].side != side) click("Side0");
    click("Start");
    runtime->match->contest->outcome = 2;
    runtime->endgame.make().pinned_clock = 1000;
    // The width is asked for only on the end screen, because of the order of the conditions. The
    // loop goes on until a large picture is there to be read.
    for (i32 i = 0; i < 300 && (screen() != Screen::campaign_end || !shown_width()); ++i) {
      ++*runtime->endgame.make().pinned_clock;
      idle_tick(*runtime);
    }
    const auto& frame = frontend_view(*runtime).frame;
    std::vector<u8> emblem;
    // Cuts out the square of 38 by 38 pixels at 22 across and 16 down, 4332 bytes, in which the
    // emblem lies.
    for (u32 y = 16; y < 54; ++y)
      emblem.insert(emblem.end(), &frame.pixels[(y * frame.width + 22) * 3], &frame.pixels[(y * frame.width + 60) * 3]);
    return emblem;
  };
  const auto coalition = emblem_after_match(0);
  EXPECT_TRUE(emblem_after_match(1) != coalition);
}

TEST_F(Menus, WhateverLeadsOutOfTheMultiplayerScreensEndsTheirSession) {
  using namespace ui::frontend_multiplayer;
  // Registered in this runtime by the test itself, before the screen can be loaded.
  register_multiplayer_screens(runtime->screens);
  load(*runtime, multiplayer_screen);
  multiplayer_click("SELECT");
  ASSERT_TRUE(multiplayer_loopback().is_open);
  // Leaves without the buttons of those screens, so the session has to be closed by the change of
  // screen itself.
  load(*runtime, Screen::main_menu);
  EXPECT_FALSE(multiplayer_showing());
  EXPECT_FALSE(multiplayer_loopback().is_open);
}

TEST_F(Menus, AreOperatedWithKeysAndStayStillUnderDialogs) {
  // The same checks on the game's own screens and on those of a pack, as the two are drawn in
  // different ways. The checks report a failure by throwing.
  for (const bool pack : {false, true}) {
    SCOPED_TRACE(pack);
    if (pack) start_with_pictures("main-menu=plate.png; single-player=plate.png;");
    load(*runtime, Screen::single_player);
    EXPECT_NO_THROW(require_game_fonts(*runtime, "the menu", [&] { rebuild_surface(*runtime); }));
    EXPECT_NO_THROW(check_dialogs(*runtime, folder.path()));
  }
}
