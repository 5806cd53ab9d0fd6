// The chat of a match and the commands that can be typed into it.
#include "app/match/console/match-console.h"

#include <gmock/gmock.h>

#include <fstream>

#include "app/controls/input/dispatch.h"
#include "app/core/services/offline-services.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/drawing/scene/match-scene.h"
#include "app/drawing/scene/overlays/match-debug-grid.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match-mouse.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/match-messages.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/menus/outcome.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/pointer/pointer.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/next-game.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/rules/computer-players/ai.h"
#include "sim/rules/effects/particles.h"
#include "ui/engine-settings/settings.h"
#include "ui/hud/players/chat.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::app;
using namespace zq::ui::console;

// Types into the chat of a running match and looks at what the commands did to the world, the
// view, the settings and the files. say() goes the player's way: Return opens the line, the text
// is typed and Return sends it. Other tests hand a command straight to console_execute() with the
// developer group and so need no permission, while unlock() gives it to the typed ones. The plain
// tests further down cover name patterns, the addressing of chat lines and the random numbers of
// the debug grid without starting a match.
struct MatchConsoleTest : MatchMouse {
  void type(const char* text) { type_check_text(*runtime, text); }
  void say(const char* text) {
    key(SDLK_RETURN, SDL_SCANCODE_RETURN);
    type(text);
    key(SDLK_RETURN, SDL_SCANCODE_RETURN);
  }
  // Has to come before the debug commands and keys: F11, for one, does nothing until this line has
  // been said.
  void unlock() { say("+Gap Mule Vixen Daybook Tumbly Pergid"); }
  // The type is a pattern, so living("*") counts the living units of all players and
  // living("armsolar") those of one type, whatever the case of its letters.
  u32 living(const char* type) {
    return static_cast<u32>(std::ranges::count_if(runtime->match->state.units, [&](const Unit& one) {
      return lives(one) && console_name_matches(definition_of(world(), one)->unit_name, type);
    }));
  }
  // Among the game's files from now on.
  void add_file(const std::filesystem::path& name, const std::string& text) {
    // The name may have a folder of its own, as in "units/ARMSOLAR.FBI", which must exist before
    // the stream opens.
    std::filesystem::create_directories((folder / "mod" / name).parent_path());
    // The stream is a temporary that closes at the end of this statement, so the whole text is on
    // the disk when the overlay is added.
    std::ofstream{folder / "mod" / name, std::ios::binary} << text;
    constexpr std::string_view everything[] = {"units/*", "scripts/*", "debugdat/*"};
    assets.prepend_loose_overlay(folder / "mod", everything);
  }
  std::string last_message() {
    // Before anything was said there are no lines, and back() must not be called on an empty list.
    const auto lines = match_message_lines(*runtime);
    return lines.empty() ? "" : lines.back();
  }
};

TEST_F(MatchConsoleTest, WhatIsTypedIsSaid) {
  key(SDLK_RETURN, SDL_SCANCODE_RETURN);
  EXPECT_TRUE(chat_open(*runtime));
  // The last letter is two bytes of UTF-8. One Backspace has to take both, or the "o" that follows
  // would not make "hello".
  type("hell\xC3\xB6");
  key(SDLK_BACKSPACE, SDL_SCANCODE_BACKSPACE);
  type("o");
  key(SDLK_T, SDL_SCANCODE_T);
  EXPECT_EQ(match_camera(*runtime).tracked_unit, 0) << "keys write now";
  key(SDLK_RETURN, SDL_SCANCODE_RETURN);
  EXPECT_FALSE(chat_open(*runtime));
  EXPECT_NE(last_message().find("> hello"), std::string::npos) << last_message();

  key(SDLK_RETURN, SDL_SCANCODE_RETURN);
  type("never mind");
  // Escape closes the line without sending it, so the message before it is still the last one.
  key(SDLK_ESCAPE, SDL_SCANCODE_ESCAPE);
  EXPECT_FALSE(chat_open(*runtime));
  EXPECT_NE(last_message().find("> hello"), std::string::npos);
}

TEST_F(MatchConsoleTest, WhatAnInputMethodPutsTogetherShowsBeforeItIsTyped) {
  key(SDLK_RETURN, SDL_SCANCODE_RETURN);
  SDL_Event event{};
  event.type = SDL_EVENT_TEXT_EDITING;
  event.edit.text = "ka";
  bool running = true;
  dispatch_event(*runtime, event, running);
  const ChatState& chat = *runtime->chat.get();
  EXPECT_EQ(chat.text + "|" + chat.composition, "|ka");
  // The finished text takes the place of the composition: "ka" goes and the typed letter stays.
  type("か");
  EXPECT_EQ(chat.text + "|" + chat.composition, "か|");
  // The same editing event again puts "ka" behind the letter already typed. The button then has to
  // send both parts, not just the finished text.
  chat_line_text(*runtime, event);
  press_chat(*runtime);
  EXPECT_THAT(last_message(), testing::EndsWith("ka")) << "a button on the screen sends all that shows";
}

TEST_F(MatchConsoleTest, PlusBeginsACommand) {
  say("+showranges");
  EXPECT_TRUE(view().show_ranges);
  const u16 before = view().display_flags;
  // Spaces before the plus don't turn the command into chat.
  say("  +Shadow");
  // The command toggles bit 2: flags of 5 become 1, and flags of 1 become 5.
  EXPECT_EQ(view().display_flags, before ^ 4);
  EXPECT_EQ(frontend_session(*runtime).preferences.visual_flags, before ^ 4) << "it's kept for the next match";
}

TEST_F(MatchConsoleTest, FrameStatisticsAreAWordAway) {
  say("+stats");
  EXPECT_TRUE(engine_settings(*runtime).frame_stats);
  // With a number the frame clock alone is switched, and the setting that the plain command turned
  // on stays.
  say("+stats 0");
  EXPECT_FALSE(frame_clock(*runtime).stats_shown);
  EXPECT_TRUE(engine_settings(*runtime).frame_stats) << "a number is for now only";
}

TEST_F(MatchConsoleTest, CheatsNeedPermission) {
  Console& console = *match_console(*runtime);
  console.session_cheats = false;
  const f32 metal = world().players[0].metal;
  // The result is the audience that the line goes to. Without permission the command isn't carried
  // out and the audience stays as it was asked for.
  EXPECT_EQ(console_submit_chat_line(console, "+atm", to_allies), to_allies) << "it is a line like others";
  EXPECT_EQ(world().players[0].metal, metal);
  console.session_cheats = true;
  EXPECT_EQ(console_submit_chat_line(console, "+atm", to_allies), to_everyone) << "nobody cheats in secret";
  EXPECT_EQ(world().players[0].metal, metal + 1000);
  // A command that is no cheat works without being said to anybody.
  EXPECT_EQ(console_submit_chat_line(console, "+clock", to_allies), to_nobody);
  // Permission for the session's cheats isn't enough here, so the text remains an ordinary line;
  // the tests that kill call unlock() first.
  EXPECT_EQ(console_submit_chat_line(console, "+kill 1", to_allies), to_allies);
}

TEST_F(MatchConsoleTest, UnitsAppearByName) {
  Console& console = *match_console(*runtime);
  const auto units = [&] {
    u32 count = 0;
    // A type index of 0 marks a free slot of the unit table.
    for (const Unit& unit : runtime->match->state.units) count += unit.type_index != 0;
    return count;
  };
  const u32 before = units();
  std::string name = definition_of(world(), unit())->unit_name;
  // The last letter becomes a wildcard, as in ARMSOLA?. It may fit more than one type, so the test
  // asks for more units and not for exactly one more.
  name.back() = '?';
  console_execute(console, name, developer_group);
  EXPECT_GT(units(), before);
}

TEST(ConsoleNames, MayHaveWildcards) {
  // Case doesn't matter and a star may stand for nothing. In "*sol*r" the first star takes ARM and
  // the second takes A.
  for (const char* pattern : {"arm*", "ARM?OLAR", "*", "*sol*r", "armsolar**"}) {
    EXPECT_TRUE(console_name_matches("ARMSOLAR", pattern)) << pattern;
  }
  // A pattern has to cover the whole name: "*SOL" leaves AR over, "armsolar?" asks for a ninth
  // letter, and the empty pattern covers nothing.
  for (const char* pattern : {"*SOL", "", "armsolar?", "arm"}) {
    EXPECT_FALSE(console_name_matches("ARMSOLAR", pattern)) << pattern;
  }
}

TEST(Chat, NamesWhomItIsFor) {
  World world{};
  WorldView view{world};
  world.players[3].active = 1;
  std::snprintf(world.players[3].name, sizeof world.players[3].name, "Ann");
  world.players[5].active = 1;  // without a name
  view.chat_mode = to_everyone;
  // Keeps what the host is told, together with the mode and targets of the view at that moment.
  // They can't be read afterwards, since the mode is put back once the line is sent.
  struct Sent {
    WorldView& view;
    std::string text, to;
    u8 mode = 0;
    u16 targets = 0;
  } sent{view, {}, {}};
  const ui::hud::ChatHost host{&sent, nullptr,
                               [](void* user, const Player&, const std::string& text, u8, const char* recipients) {
                                 // The lambda captures nothing, as it has to be a plain function
                                 // pointer, so the record comes in through the user pointer.
                                 Sent& s = *static_cast<Sent*>(user);
                                 s.text = text;
                                 s.to = recipients ? recipients : "";
                                 s.mode = s.view.chat_mode;
                                 s.targets = s.view.chat_targets;
                               }};
  const struct {
    const char* typed;
    const char* text;
    const char* to;
    u8 mode;
    // One bit for each chosen player: 1 << 3 = 8 for player 3 and 1 << 5 = 32 for player 5. The
    // groups need no targets, and an unknown letter such as x leaves the text whole.
    u16 targets;
  } cases[] = {{"3:come", "come", "Ann", to_chosen, 8},
               {"5:you", "you", "", to_chosen, 32},
               {" A;help", "help", "Allies", to_allies, 0},
               {"e,ha", "ha", "Enemies", to_enemies, 0},
               {"x:plain", "x:plain", "", to_everyone, 0}};
  for (const auto& c : cases) {
    send_chat_line(view, c.typed, host);
    EXPECT_EQ(sent.text, c.text);
    EXPECT_EQ(sent.to, c.to);
    EXPECT_EQ(sent.mode, c.mode);
    EXPECT_EQ(sent.targets, c.targets);
    // The prefix changes the mode for this one line.
    EXPECT_EQ(view.chat_mode, to_everyone);
  }
  // Cleared so that the last case doesn't count here. Player 4 isn't active and the second line is
  // blank, so neither may leave a text.
  sent.text.clear();
  send_chat_line(view, "4:nobody there", host);
  send_chat_line(view, "   ", host);
  EXPECT_EQ(sent.text, "");
}

TEST_F(MatchConsoleTest, AQuickKeyOfTheColumnWritesNothing) {
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  auto& gadgets = hud_page(*runtime).resources.layout;
  const auto button = std::find_if(gadgets.begin() + 1, gadgets.end(), [](const auto& gadget) {
    return std::holds_alternative<ui::gui_layout::ButtonFields>(gadget.fields);
  });
  ASSERT_NE(button, gadgets.end());
  // Gives a button the letter M, so that the key press belongs to the column.
  std::get<ui::gui_layout::ButtonFields>(button->fields).quickkey = 'M';
  key(SDLK_M, SDL_SCANCODE_M);
  runtime->chat.make().open = true;  // as if the key had opened it
  // One press arrives as a key and then as the text that it wrote. The first "m" belongs to the
  // press above and is dropped; the second is a letter of its own.
  type("m");
  EXPECT_EQ(runtime->chat.make().text, "");
  type("m");
  EXPECT_EQ(runtime->chat.make().text, "m") << "only what the key itself wrote";
}

TEST_F(MatchConsoleTest, UnitsSingUntilToldToStop) {
  say("+sing");
  EXPECT_TRUE(match_services(*runtime).offline.gates.novelty_voice);
  start_skirmish(*runtime, 250);
  EXPECT_TRUE(match_services(*runtime).offline.gates.novelty_voice) << "in the next match, too";
  say("+sing");
  EXPECT_FALSE(match_services(*runtime).offline.gates.novelty_voice);
}

TEST_F(MatchConsoleTest, TheComputerPlaysForWhoAsksItTo) {
  unlock();
  const u32 units = living("*");
  say("+ai 1");  // nobody else builds
  // Without a number the command is for the player who types it. With the opponent switched off
  // before, a higher count after 600 ticks comes from this side.
  say("+ai");
  ticks(600);
  EXPECT_GT(living("*"), units);
}

TEST_F(MatchConsoleTest, WhoControlsAnotherPlayerLetsGoOfTheirOwnUnits) {
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  unlock();
  say("+control 1");
  // The unit clicked before belongs to the player who was left, so picking again must drop it; 0
  // means no unit.
  pick_cursor_unit(*runtime);
  EXPECT_EQ(pointer_state(*runtime).primary_unit, 0);
}

TEST_F(MatchConsoleTest, OrdersThatAUnitCannotBeginAreNotGiven) {
  unlock();
  say("+ARMSOLAR");
  for (const char* order :
       {"+assign BuildingBuild", "+assign MobileBuild", "+assign VTOL_MobileBuild", "+assign Move_Ground"}) {
    key(SDLK_A, SDL_SCANCODE_A, SDL_KMOD_LCTRL);
    say(order);
    // The ticks are what is checked, as an order wrongly accepted would fail when the simulation
    // takes it up and not when it is said.
    EXPECT_NO_THROW(ticks(20)) << order;
  }
}

TEST_F(MatchConsoleTest, KillEndsEveryUnitButNotTheMatch) {
  unlock();
  say("+kill");
  // Units take some ticks to die, so the count is read after 150 of them.
  ticks(150);
  EXPECT_EQ(living("*"), 0u);
  EXPECT_EQ(runtime->match->contest->outcome, 0);
}

TEST_F(MatchConsoleTest, TheMatchCanBeWonByAWord) {
  unlock();
  say("+kill 7");  // after which no rule ends the match
  say("+iwin");
  // No tick runs in this test, so the outcome is presented by hand before it is read.
  present_match_outcome(*runtime);
  EXPECT_EQ(runtime->match->contest->outcome, 1);
}

TEST_F(MatchConsoleTest, DebugKeysComeBeforeTheOthers) {
  const u16 speed = world().game_speed;
  key(SDLK_F11, SDL_SCANCODE_F11);
  EXPECT_EQ(view().match_flags, 0);
  unlock();
  key(SDLK_F11, SDL_SCANCODE_F11);
  EXPECT_EQ(runtime->state.status_text, "Debug keys on");
  // Emptied first, so that a full store afterwards is the work of the debug key. The same key must
  // leave the game speed alone.
  world().players[0].metal = 0;
  key(SDLK_EQUALS, SDL_SCANCODE_EQUALS);
  EXPECT_EQ(world().players[0].metal, world().players[0].metal_storage);
  EXPECT_EQ(world().game_speed, speed);

  // The bracket key acts on the unit under the pointer, which is set here without moving a mouse.
  // After 60 ticks its slot is free again.
  view().hover_unit = commander;
  key(SDLK_RIGHTBRACKET, SDL_SCANCODE_RIGHTBRACKET);
  ticks(60);
  EXPECT_EQ(unit().type_index, 0);
}

TEST_F(MatchConsoleTest, ABackslashRepeatsTheLastLine) {
  unlock();
  say("+sfx");
  EXPECT_TRUE(runtime->match->scenery->effects->particles_off);
  // The command is a toggle: the line turned the particles off, and its repetition turns them back
  // on.
  key(SDLK_BACKSLASH, SDL_SCANCODE_BACKSLASH);
  EXPECT_FALSE(runtime->match->scenery->effects->particles_off);
}

TEST_F(MatchConsoleTest, EachDebugGridLooksDifferent) {
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  // Puts the pointer 96 to the side of the commander, in 16.16 fixed point, so the new building
  // doesn't stand on it.
  view().pointer_position = {unit().x + (96 << 16), unit().y, unit().z};
  console_execute(*match_console(*runtime), "armsolar", developer_group);  // in the way
  ticks(5);
  unlock();
  key(SDLK_F11, SDL_SCANCODE_F11);
  // Returns a copy of the pixels, because the next drawing writes over the original.
  const auto picture = [this] {
    render_match_surface(*runtime);
    return match_pictures(*runtime).battlefield.pixels;
  };
  std::vector<std::vector<u8>> seen{picture()};
  for (int mode = 1; mode <= 4; ++mode) {
    key(SDLK_M, SDL_SCANCODE_M);
    // Compared with all earlier pictures, the one without a grid included, so two modes that look
    // alike are found whichever they are.
    EXPECT_TRUE(std::ranges::find(seen, picture()) == seen.end()) << mode;
    seen.push_back(picture());
    EXPECT_TRUE(picture() == seen.back()) << "it doesn't flicker within a tick: " << mode;
  }
  // The fifth press comes round to no grid, and the picture must be the first one again.
  key(SDLK_M, SDL_SCANCODE_M);
  EXPECT_TRUE(picture() == seen.front());
}

TEST_F(MatchConsoleTest, TheGridOfContentsShowsWhereAYardIsSolid) {
  unlock();
  key(SDLK_F11, SDL_SCANCODE_F11);
  for (int mode = 1; mode <= 2; ++mode) key(SDLK_M, SDL_SCANCODE_M);
  render_match_surface(*runtime);
  const std::vector<u8> plain = match_pictures(*runtime).battlefield.pixels;
  // No tick runs between the two drawings, so a difference can come from nothing but this mark.
  for (auto& plot : runtime->match->land->spatial_world.plots) plot.plot_flags |= sim::spatial_state::yard_solid_mark;
  render_match_surface(*runtime);
  EXPECT_FALSE(match_pictures(*runtime).battlefield.pixels == plain);
}

TEST(DebugGridRandom, RepeatsItselfWithinATick) {
  DebugGridRandom random;
  const auto draw = [&random](u32 tick) {
    // The tick is the seed: starting again within tick 0 repeats both numbers, and tick 1 gives
    // others.
    start_debug_grid_draw(random, tick);
    return std::array{next_debug_grid_random(random), next_debug_grid_random(random)};
  };
  const auto first = draw(0);
  EXPECT_NE(first[0], first[1]);
  EXPECT_EQ(draw(0), first);
  EXPECT_NE(draw(1), first);
}

TEST_F(MatchConsoleTest, ATypeIsReadAgainAndABrokenScriptIsTold) {
  view().pointer_position = {unit().x + (96 << 16), unit().y, unit().z};
  Console& console = *match_console(*runtime);
  console_execute(console, "armsolar", developer_group);
  ASSERT_EQ(living("armsolar"), 1u);
  // An odd health of 4321 tells the new definition from the old one when a unit is built later.
  add_file("units/ARMSOLAR.FBI",
           "[UNITINFO]{UnitName=ARMSOLAR;FootprintX=5;FootprintZ=5;"
           "MaxDamage=4321;}");
  console_execute(console, "reload armsolar", developer_group);
  ticks(30);
  // Reading a type again ends the units that were made from its old definition.
  EXPECT_EQ(living("armsolar"), 0u);

  console_execute(console, "armsolar", developer_group);
  ticks(30);
  const auto& units = runtime->match->state.units;
  EXPECT_TRUE(std::ranges::any_of(units, [](const Unit& one) { return lives(one) && one.health == 4321; }));

  add_file("scripts/ARMSOLAR.COB", "broken");
  // A script that can't be read is reported under its file name, and the game goes on.
  console_execute(console, "reload armsolar", developer_group);
  EXPECT_THAT(last_message(), testing::StartsWith("scripts/ARMSOLAR.COB: "));
  ticks(30);  // its units die with the script that they had
}

TEST_F(MatchConsoleTest, ScriptsTuneComputerPlayersAndFilesAreWritten) {
  ticks(2);
  // The %1 stands for the word typed after the command, so "tune armflash" gives the line "limit
  // armflash 7".
  add_file("debugdat/tune.txt", "plan any\nlimit %1 7\n");
  unlock();
  say("+tune armflash");  // which no profile limits: the first line that names a unit holds
  const u16 type = sim::unit_spawn::find_type_index(match_content(*runtime).type_names, "ARMFLASH");
  EXPECT_EQ(sim::ai::match_computer_players(*runtime->match).players[1].knowledge.limit[type], 7);

  // The report goes into this folder, which must exist before it is written.
  std::filesystem::create_directories(user_folder(*runtime));
  // The first two lines write files that are read back below. The other two are followed by a tick
  // at the end, which has to run through.
  for (const char* line : {"+printweights 1 weights.txt", "+save mine", "+../../nothing", "+armpw 77"}) say(line);
  // Binary, so that the \r\n searched for below is read just as it was written.
  std::ifstream report{user_folder(*runtime) / "weights.txt", std::ios::binary};
  const std::string weights{std::istreambuf_iterator<char>{report}, {}};
  EXPECT_THAT(weights, testing::HasSubstr("\r\nMap file: 'maps/" + selected_map(*runtime).name));
  const auto saved = game_file_path(*runtime, "savegame\\mine.sav", ui::frontend::SavePathUse::reading);
  EXPECT_GT(std::filesystem::file_size(saved), 100u);
  ticks(1);
}
