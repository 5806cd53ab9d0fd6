// The screens before the battle room, and the panels that all of them are made of.
#include <SDL3/SDL.h>

#include "hub.h"
#include "ui/multiplayer/panels/loading.h"
#include "ui/multiplayer/room/messages.h"
#include "ui/multiplayer/screen-input.h"
#include "ui/screens/screen-registry.h"

using namespace zq;
using namespace zq::ui::frontend_multiplayer;
using testing::ElementsAre;

namespace {

// One machine without a network of its own making: the games it finds are those that a test puts
// into host.loopback.sessions. Controls are looked up in the top panel at each call, so a name may
// mean another control after a press has changed the screen.
struct Screens : testing::Test {
  AssetStore assets{test::program_folder() / "Content", 10'000};
  ScreenHost host;
  LaunchBlock block;
  u32 now_ms = 0;

  Screens() {
    assets.discover("", {});
    host.clock = [this] { return now_ms; };
    multiplayer_bind_assets(&assets, host);
  }
  bool press(std::string_view name) { return multiplayer_click(name, left_button, host); }
  Control& control(std::string_view name) { return *panel_control(multiplayer_top_panel(host), name); }

  // Puts a single game in the list. The options are split low byte first, so 0x0882 is stored as
  // 0x82 and then 0x08.
  void list(u16 options, u8 flags, u8 version) {
    // The map's name travels in the same string as the game's, behind the padding, which is where
    // the MAPNAME column gets "mesa" from.
    SessionEntry session{
        .instance_id = {1}, .name = "Evening         mesa           ", .max_players = 4, .current_players = 2};
    session.session_data = {
        0, 0, static_cast<u8>(options), static_cast<u8>(options >> 8), flags, 0, 0, 0, 20, 0, 15, 0, 0, 0, version};
    host.loopback.sessions = {session};
    press("UPDATE");
  }
};

}  // namespace

// Each case is one game, and the buttons must agree with its status. The same options, 0x0002,
// give three results: version 3 is open, flags 8 with version 103 shows QM, and flags 8 with 102
// shows VER!.
TEST_F(Screens, TheGameListSaysWhatCanBeJoined) {
  multiplayer_open(host);
  press("SELECT");
  const struct {
    u16 options;
    u8 flags, version;
    const char *status, *commander;
    bool join, watch;
  } cases[] = {
      {0x0002, 0, 3, "Open", "No", true, false},    {0x0882, 0, 3, "Open", "Yes", true, true},
      {0x9892, 0, 3, "Lock", "DM", false, false},   {0x0092, 0, 3, "Play", "No", false, false},
      {0x0082, 0, 2, "VER!", "No", false, false},   {0x0002, 8, 103, "QM", "No", true, false},
      {0x0002, 8, 102, "VER!", "No", false, false},
  };
  for (const auto& c : cases) {
    list(c.options, c.flags, c.version);
    EXPECT_THAT(control("STATUS").items, ElementsAre(c.status)) << c.options;
    EXPECT_THAT(control("COMMANDER").items, ElementsAre(c.commander)) << c.options;
    EXPECT_EQ(!control("JOINGAME").grayed, c.join) << c.options;
    EXPECT_EQ(!control("WATCH").grayed, c.watch) << c.options;
  }
  // These are read off the last case, so a game that cannot be joined for its version still shows
  // its figures.
  for (const auto& [column, text] :
       {std::pair{"PLAYERS", "2/4"}, {"MAPNAME", "mesa"}, {"METAL", "1500"}, {"ENERGY", "2000"}}) {
    EXPECT_THAT(control(column).items, ElementsAre(text));
  }
  // This game's button is not grayed, so the press gets through and is answered with a message
  // instead.
  list(2, 8, 103);
  press("JOINGAME");
  EXPECT_EQ(host.message, "You must join this game via the Quillmoor.");
  list(2, 0, 3);
  control("NICKNAME").text = "";
  press("JOINGAME");
  EXPECT_EQ(host.message, "You must enter your name");
  control("NICKNAME").text = "Ada";
  // The list is not updated after this change, so the refusal has to come from the attempt to join
  // and not from a grayed button.
  host.loopback.sessions[0].current_players = 4;
  press("JOINGAME");
  EXPECT_EQ(host.message, "The game is full");
}

TEST_F(Screens, TheGameListNamesMapsWithUmlautsAndCutsNoLetterInTwo) {
  multiplayer_open(host);
  press("SELECT");
  const std::pair<const char*, const char*> cases[] = {{"Gr\u00F6\u00DFte H\u00F6he", "Gr\xF6\xDFte H\xF6he"},
                                                       {"Gr\xF6\xDFte H\xF6he", "Gr\xF6\xDFte H\xF6he"},
                                                       {"Talkessel Nord\u00F6de", "Talkessel Nord"}};
  for (const auto& [file, shown] : cases) {
    host.lobby.maps.name = [file] { return file; };
    SessionEntry session{.instance_id = {1}, .max_players = 4, .current_players = 2};
    set_text(session.name, lobby_session_description(host.lobby).text);
    host.loopback.sessions = {session};
    press("UPDATE");
    EXPECT_THAT(control("MAPNAME").items, ElementsAre(shown));
  }
}

TEST_F(Screens, TheListOfGamesCutsNoNickname) {
  // copy() writes the 11 letters but no terminator, so it counts on the buffer being zero behind
  // them.
  std::string_view{"Bartholomew"}.copy(host.lobby.session.nickname, sizeof host.lobby.session.nickname);
  multiplayer_open(host);
  press("SELECT");
  // The field in this list shows only 10 letters. The 11 that come back on the next panel prove
  // that the short form did not replace the stored name.
  EXPECT_EQ(control("NICKNAME").text, "Bartholome");
  press("STARTNEW");
  EXPECT_EQ(control("NICKNAME").text, "Bartholomew");
}

// The 15 bytes before the last letter are kept; a 16th would be half a letter.
TEST_F(Screens, ALongNicknameEndsWithAWholeLetter) {
  multiplayer_open(host);
  press("SELECT");
  control("NICKNAME").text = "Bartholomew May\u00DF";  // two bytes, and there is room for one
  press("STARTNEW");
  EXPECT_EQ(control("NICKNAME").text, "Bartholomew May");
}

TEST_F(Screens, APasswordGoesOnlyToAHostWhoAsksForOne) {
  // Static, because the hook below captures nothing and must still leave its finding where the
  // test can read it.
  static std::string told;
  multiplayer_open(host);
  press("SELECT");
  host.lobby.net.join = [](void*, const JoinRequest* request, u32*) {
    told = request->password;
    // Refusing keeps the screen at the list of games, so that the next round can press JOINGAME
    // again.
    return int{refusal::full};
  };
  // The password is typed in both rounds. In the second the game does not ask for one, and an
  // empty string must replace the "sesame" told in the first.
  for (const auto& [flags, password] : {std::pair{setup_flag2::password, "sesame"}, {u16{0}, ""}}) {
    list(2, static_cast<u8>(flags), 3);
    control("NICKNAME").text = "Ada";
    control("PASSWORD").text = "sesame";
    press("JOINGAME");
    EXPECT_EQ(told, password);
  }
}

// The text is changed after the field was pressed, so typing must go by the text as it is now:
// "Ad" grows to "Adax", and the backspace takes the x.
TEST_F(Screens, WhatIsTypedGoesToTheEnd) {
  multiplayer_open(host);
  press("SELECT");
  press("NICKNAME");
  control("NICKNAME").text = "Ad";
  app::ScreenInput input;
  input.kind = app::ScreenInputKind::text;
  for (const char* text : {"a", "x"}) input.text = text, screen_event(host, input);
  // Clears the kind as well as the text, so that the backspace goes in as a key and not as typed
  // text.
  input = {};
  input.key = static_cast<i32>(SDLK_BACKSPACE);
  screen_event(host, input);
  EXPECT_EQ(control("NICKNAME").text, "Ada");
}

// The name is altered on the host's own machine as well, where > becomes ), in both places that
// hold it.
TEST_F(Screens, AHostIsCalledAsTheOthersKnowHim) {
  multiplayer_open(host);
  for (const char* name : {"SELECT", "STARTNEW"}) press(name);
  control("GAMENAME").text = "Evening";
  control("NICKNAME").text = "Ada>";
  press("OK");
  ASSERT_EQ(host.screen, MultiplayerScreen::battle_room);
  EXPECT_STREQ(local_player(host.lobby).name, "Ada)");
  EXPECT_STREQ(local_player(host.lobby).chat_name, "Ada)");
}

// The wait is given up at 20'000 ms, and the message then stands for 4 seconds: at 23'999 the
// screen is still there, at 24'000 the last callback of the link is called.
TEST_F(Screens, ALaunchedGuestWaitsTwentySecondsForTheHost) {
  block.kind = launch_kind::tcpip;
  block.address = "192.0.2.1";
  bool left = false;
  multiplayer_bind_launch_link(
      {&block, [&] { return !host.connect.waiting && now_ms == 0; }, {}, {}, [&](bool) { left = true; }}, host);
  multiplayer_open(host);
  for (const auto& [at, text] : {std::pair{0u, "Waiting for host... (0)"},
                                 {500, "Waiting for host... (20)"},
                                 {19'000, "Waiting for host... (18)"},
                                 {19'500, "Waiting for host... (0)"},
                                 {20'000, "Host not found.  Exiting..."},
                                 {23'999, "Host not found.  Exiting..."}}) {
    now_ms = at;
    multiplayer_tick(host);
    EXPECT_EQ(host.message, text) << at;
    EXPECT_FALSE(left);
  }
  now_ms = 24'000;
  multiplayer_tick(host);
  EXPECT_TRUE(left);
}

// The launcher counts choices from 1 and the room from 0: commander 3 becomes stage 2, line of
// sight 2 stage 1, side 2 side 1 and team 4 team 3. Amounts such as the metal are taken as they
// are. The map is found as "mesa" but named "Mesa", as its file has it.
TEST_F(Screens, ALaunchedHostGetsItsRoomAsTheLauncherSetIt) {
  block.kind = launch_kind::tcpip;
  block.address = block.nickname = "Ada";
  block.map_name = "mesa";
  block.hosts = block.options_locked = block.launch_locked = true;
  block.player_count = 3, block.metal = 2500, block.commander = 3, block.line_of_sight = 2, block.side = 2,
  block.team = 4;
  multiplayer_bind_launch_link({&block, [] { return true; }, {}, {}, {}}, host);
  multiplayer_open(host);
  // A single tick takes the host into the room, without a press on any panel before it.
  multiplayer_tick(host);
  ASSERT_EQ(host.screen, MultiplayerScreen::battle_room);
  EXPECT_EQ(host.loopback.sessions[0].max_players, 3u);
  EXPECT_EQ(control("METALTEXT").text, "2500");
  EXPECT_EQ(control("COMMANDER").stage, 2);
  EXPECT_EQ(control("LOSTYPE").stage, 1);
  EXPECT_EQ(local_player(host.lobby).team, 3);
  EXPECT_STREQ(local_info(host.lobby).map_name, "Mesa");
  // With the options locked a press on MAPPING does nothing, the side stays as the launcher chose
  // it, and MAP opens the view of the map instead of the choice.
  EXPECT_FALSE(press("MAPPING"));
  press("SIDE0");
  EXPECT_EQ(local_info(host.lobby).side, 1);
  press("MAP");
  EXPECT_EQ(host.side, SidePanel::map_view);
}

TEST_F(Screens, ColumnsOfAGroupMoveTogether) {
  Panel panel = load_panel(assets, "selgame", nullptr, nullptr).panel;
  // Looks the control up anew each time, because the clones made further down may move the
  // controls in memory.
  const auto at = [&](const char* name) -> Control& { return *panel_control(panel, name); };
  panel_fill_list(panel, "gamename", std::vector<std::string>(5));
  // Five rows fit into the list, so there is nothing to slide; forty do not.
  EXPECT_FALSE(at("SLIDER").active);
  panel_fill_list(panel, "PLAYERS", std::vector<std::string>(5));
  panel_fill_list(panel, "GAMENAME", std::vector<std::string>(40));
  EXPECT_TRUE(at("SLIDER").active);
  // Three pixels below the upper edge and seven whole rows further down.
  const i32 names = panel_find(panel, "GAMENAME"), seventh = at("GAMENAME").y + 3 + 7 * at("GAMENAME").row_pitch;
  EXPECT_EQ(panel_press_list(panel, names, seventh), ListPress::other_row);
  EXPECT_EQ(panel_press_list(panel, names, seventh), ListPress::same_row);
  // The press fell on a row that the column of five does not have, so its selection stops at its
  // last row, 4.
  EXPECT_EQ(at("PLAYERS").selected_row, 4);
  // Scrolling by far too much stops at the last possible top row, and the short column goes there
  // too.
  EXPECT_TRUE(panel_scroll_list(panel, names, 100));
  EXPECT_EQ(at("PLAYERS").top_row, at("GAMENAME").last_top_row);
  EXPECT_GT(at("SLIDER").scroll_bar.knob_pos, 0);

  panel_set_text(panel, "WATCH", "Junk");  // J, U and N are taken
  // The first letter of the caption that no other control uses becomes its key, in lower case.
  EXPECT_EQ(at("WATCH").quick_key, 'k');
  while (panel_clone(panel, names, '1', 0) >= 0) continue;
  EXPECT_EQ(panel.controls.size(), max_controls);
  // Clones lie over the original, and the hit goes to one of the last of them instead of to
  // GAMENAME itself.
  EXPECT_EQ(panel_hit(panel, at("GAMENAME").x, at("GAMENAME").y), 191);
}

TEST_F(Screens, LeavingTheMapChoiceKeepsTheOldMap) {
  multiplayer_open(host);
  press("SELECT"), press("STARTNEW");
  control("GAMENAME").text = control("NICKNAME").text = "Ada";
  press("OK"), press("MAP");
  const std::string before = host.map_name;
  control("MAPNAMES").selected_row = 5;
  mapselect_preview(host.lobby, host.map_choice, host.over.panel);
  // Looking at another map changes the host's map at once. Without this check the test would also
  // pass if the preview did nothing, and it needs row 5 to be another map than the first.
  ASSERT_NE(host.map_name, before);
  press("PREVMENU");
  EXPECT_EQ(host.map_name, before);
}

// A map that is missing here is still shown by the name that the host gave. Going back to Mesa
// must count as a change, while naming Mesa twice in a row must not.
TEST_F(Screens, TheMapViewNamesTheHostsMapAgainAfterOneThatIsMissing) {
  Panel panel = load_panel(assets, "viewmap", nullptr, nullptr).panel;
  ASSERT_TRUE(host.lobby.maps.select("Mesa"));
  viewmap_open(host.lobby, panel);
  for (const char* map : {"Not here", "Mesa"}) {
    viewmap_follow_host(host.lobby, panel, map);
    EXPECT_EQ(panel_text(panel, "MAPNAME"), map);
  }
  EXPECT_FALSE(viewmap_follow_host(host.lobby, panel, "Mesa"));
}

TEST_F(Screens, ADotInAMapsNameBeginsNoExtension) {
  const MapServices& maps = host.lobby.maps;
  // Cutting at the dot would look for "Inlet v1" and find nothing.
  ASSERT_TRUE(maps.select("Inlet v1.2"));
  EXPECT_EQ(maps.starts(2), 2u);
  EXPECT_NE(maps.description(), "");
}

// The whole map would be 50 rows high at a width of 100. Only rows 31 to 68 are filled, 38 of them
// with 31 empty above and below, so the parts outside play are cut off before scaling.
TEST(MapPicture, ShowsThePlayablePartInTheMiddleOfItsBox) {
  const std::vector<u8> picture(128 * 128, 7);
  const auto fitted = fit_map_picture(picture, {128, 128}, {100, 100}, {1024, 512});
  ASSERT_EQ(fitted.size(), 10'000u);
  for (const auto& [row, colour] : {std::pair{30u, 0}, {31, 7}, {68, 7}, {69, 0}})
    EXPECT_EQ(fitted[row * 100 + 50], colour) << row;
  // A map 32 wide has nothing left to show after that cut.
  EXPECT_TRUE(fit_map_picture(picture, {128, 128}, {100, 100}, {32, 512}).empty());
  // The picture has 16'384 bytes, fewer than the 16'512 that 128 x 129 needs, so it is refused
  // instead of read past its end.
  EXPECT_TRUE(fit_map_picture(picture, {128, 129}, {100, 100}, {1024, 512}).empty());
}

TEST_F(Hub, TheAlliesAndControlPanelsWorkOnTheRoomsSeats) {
  Machine &ada = enter("Ada"), &brian = enter("Brian");
  settle();
  brian.press("ALLY1");
  // Brian's offer has to reach Ada's machine before her panel is filled from her lobby.
  pass();
  Panel panel = load_panel(assets, "allies", nullptr, nullptr).panel;
  allies_open(ada.lobby(), panel);
  EXPECT_EQ(panel_text(panel, "LIVEPLYR1"), "Brian");
  // Stage 2 stands for an alliance that only the other side has declared, and 3 for one that both
  // have.
  EXPECT_EQ(panel_control(panel, "LIVEALLY1")->stage, 2);
  ASSERT_TRUE(panel_press(panel, "LIVEALLY1"));
  EXPECT_FALSE(allies_handle_event(ada.lobby(), panel));
  EXPECT_EQ(panel_control(panel, "LIVEALLY1")->stage, 3);
  pass();
  EXPECT_TRUE(brian.allied(ada.id(), brian.id()));

  panel = load_panel(assets, "control", nullptr, nullptr).panel;
  ASSERT_TRUE(control_open(ada.lobby(), panel));
  // Brian stands in row 0 here, though he had row 1 among the allies: row numbers do not carry
  // over between the panels.
  EXPECT_EQ(panel_text(panel, "PLAYER0"), "Brian");
  // Starts as a real seat, so that the check below proves that the call has written to it.
  u8 seat = 0;
  panel_press(panel, "WATCHING");
  EXPECT_FALSE(control_handle_event(ada.lobby(), panel, seat));
  EXPECT_EQ(seat, no_player);
  pass();
  EXPECT_EQ(brian["WATCHING"].stage, 1);
}
