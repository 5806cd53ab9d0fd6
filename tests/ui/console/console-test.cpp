// The console by itself: what each line asks of the program, and what it changes in the match's records.
#include "ui/console/console.h"

#include <gmock/gmock.h>

#include <cstring>
#include <fstream>
#include <map>
#include <sstream>

#include "base/ascii.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "support/places.h"
#include "ui/console/hotkeys.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::ui::console;

namespace {

// Puts a console on a small match of four players and replaces the program around it with
// callbacks that write down what they are asked. A test sends a line through run or chat, or a key
// through press, and gets back the requests it caused as text such as "give 0 1 100 1". Changes to
// the match itself are read from world, view and units.
struct ConsoleTest : testing::Test {
  World world;
  // Keeps a reference to world, so world must be declared before it.
  WorldView view{world};
  // The world gets raw pointers to the storage of types and units, so neither may grow after the
  // constructor.
  std::vector<UnitDef> types{4};
  std::vector<Unit> units{3};
  Console console;
  HotkeyHost keys;
  std::string asked;  // of the host, since it was last looked at
  // File names and their contents, as read_text_file finds them; a name that isn't here counts as
  // a missing file.
  std::map<std::string, std::string> scripts;
  // The names that the hotkeys' file search reports, whatever the pattern.
  std::vector<const char*> files;

  // Writes one request as its name and its values with spaces between, and joins requests with ";
  // " in the order they come. The user pointer must be the fixture, as it is cast back without a
  // check.
  template <class... Parts>
  static void note(void* user, const char* name, const Parts&... parts) {
    std::ostringstream text;
    text << name;
    ((text << ' ' << parts), ...);
    std::string& asked = static_cast<ConsoleTest*>(user)->asked;
    asked += (asked.empty() ? "" : "; ") + text.str();
  }

  // A human, a computer, a human elsewhere, and one who has given up.
  ConsoleTest() {
    // The first three players get controllers 1, 2 and 3. The fourth is active but has no player
    // id, which is why "give 3 5 energy" does nothing. setup_index counts from one: player 0 has
    // the index 1 and the record setups[0].
    for (u8 i = 0; i < 4; ++i) {
      Player& player = world.players[i];
      player.active = 1;
      player.controller = i < 3 ? i + 1 : controller::human;
      player.player_id = i < 3 ? i : no_player;
      player.setup_index = i + 1u;
    }
    world.map_width = world.scroll_width = 4000;
    world.map_height = world.scroll_height = 3000;
    // Cells are 16 pixels wide, so 32 by 26 of them make the view of 512 by 416 that the smallest
    // poster has.
    view.camera.columns = 32;
    view.camera.rows = 26;
    // Type 0 stays without a name; find_unit_type below returns 0 for a type it doesn't know.
    for (const auto& [type, name] : {std::pair{1, "ARMSOLAR"}, {2, "ARMLAB"}, {3, "CORSOLAR"}}) {
      std::strcpy(types[type].unit_name, name);
      types[type].footprint_x = 4;
    }
    world.unit_defs = types.data();
    world.unit_def_count = 4;
    world.units = units.data();
    world.unit_count = 3;
    // Comes after the match is filled in, so the console starts on complete records.
    EXPECT_TRUE(console_init(console, view, host()));
    keys = {this,
            [](void* user, const char* pattern, FileFound found, void* context) {
              note(user, "list", pattern);
              for (const char* name : static_cast<ConsoleTest*>(user)->files) found(context, name);
            },
            [](void* user, const std::string&) { note(user, "film"); }};
  }

  // Builds the callbacks. The lambdas capture nothing and reach the fixture through their first
  // argument, which is the user pointer set here. Those that return a value give fixed answers
  // that the expected texts rely on.
  ConsoleHost host() {
    using Text = std::string_view;
    ConsoleHost h;
    h.user = this;
    h.post = [](void* u, const char* text, u8) { note(u, "post", text); };
    h.options_changed = [](void* u) { note(u, "save"); };
    // The plus sign turns the byte into an int; a stream would write a u8 as a character.
    h.set_scroll_speed = [](void* u, u8 speed) { note(u, "scroll", +speed); };
    h.set_gamma = [](void* u, i32 setting) { note(u, "gamma", setting); };
    h.set_output_directory = [](void* u, Text folder) { note(u, "folder", folder); };
    h.set_capture_rate = [](void* u, i32 rate) { note(u, "rate", rate); };
    h.output_directory = [](void*) { return std::string{"out"}; };
    h.drop_model_images = [](void* u) { note(u, "drop"); };
    h.reset_sight = [](void* u, bool mapping) { note(u, "sight", mapping); };
    // Ten logos make 0 to 9 valid, so "logo 9 1" is taken and "logo 10 1" refused.
    h.logo_count = [](void*) { return 10; };
    h.player_status_changed = [](void* u) { note(u, "tell"); };
    h.give = [](void* u, u8 from, u8 to, f32 amount, bool metal) { note(u, "give", +from, +to, amount, metal); };
    h.destroy_units_of_player = [](void* u, u8 player) { note(u, "destroy", +player); };
    h.kill_every_unit = [](void* u) { note(u, "kill all"); };
    h.scenario_off = [](void* u) { note(u, "no end"); };
    h.spawn_unit = [](void* u, u8 player, u16 type, const FixedVec3& at) {
      // Positions have 16 bits of fraction; the shift leaves whole pixels.
      note(u, "spawn", +player, type, at.x >> 16, at.z >> 16);
    };
    h.find_unit_type = [](void*, Text name) { return static_cast<u16>(name == "ARMLAB" ? 2 : 0); };
    h.kill_type_units = [](void* u, u16 type) { note(u, "kill type", type); };
    h.reload_type = [](void* u, u16 type) { note(u, "reload", type); };
    h.issue_mission = [](void* u, u8 kind, i32 a, i32 b) { note(u, "order", +kind, a, b); };
    h.meteor_strike = [](void* u) { note(u, "strike"); };
    h.set_meteors = [](void* u, bool on) { note(u, "meteors", on); };
    h.put_feature = [](void* u, Text name, i32 column, i32 row) { note(u, "feature", name, column, row); };
    h.set_search_credit = [](void* u, i32 nodes) { note(u, "nodes", nodes); };
    h.set_search_weight = [](void* u, i32 weight) { note(u, "weight", weight); };
    h.write_computer_report = [](void* u, u8 player, Text file) { note(u, "report", +player, file); };
    h.apply_weight = [](void* u, u8 player, Text name, f32 factor) { note(u, "weigh", +player, name, factor); };
    h.apply_limit = [](void* u, u8 player, Text name, i32 limit) { note(u, "limit", +player, name, limit); };
    h.read_text_file = [](void* u, Text file) -> std::optional<std::string> {
      const auto& scripts = static_cast<ConsoleTest*>(u)->scripts;
      const auto found = scripts.find(std::string{file});
      return found == scripts.end() ? std::nullopt : std::optional{found->second};
    };
    h.create_folder = [](void* u, Text folder) { note(u, "make", folder); };
    h.save_match = [](void* u, Text file) { note(u, "store", file); };
    h.poster = [](void* u, Text, Text, const PosterArea& a) { note(u, "poster", a.x, a.y, a.width, a.height); };
    h.crash_test = [](void* u, CrashTest test) { note(u, "crash", static_cast<int>(test)); };
    return h;
  }

  // Carries out a line with every group allowed, so neither the passphrase nor the cheat switch
  // matters. Returning through std::exchange empties asked, and the next call starts afresh.
  std::string run(std::string_view line) {
    console_execute(console, line, every_group);
    return std::exchange(asked, {});
  }
  // Sends a line as a player types it, with its plus sign, so that the console decides what is
  // allowed. The receiver it returns is dropped here; tests that need it call
  // console_submit_chat_line themselves.
  std::string chat(std::string_view line) {
    console_submit_chat_line(console, line, to_allies);
    return std::exchange(asked, {});
  }
  std::string press(Hotkey key) {
    hotkey_dispatch(console, keys, key);
    return std::exchange(asked, {});
  }
  void unlock() { chat("+Gap Mule Vixen Daybook Tumbly Pergid"); }
};

}  // namespace

// The lines run one after another on the same console, so a switch such as mapping depends on the
// lines before it. A missing number counts as 0, which scrollspeed raises to 1. 257 must not
// become player 1 by losing its high bits, so "kill 257" destroys nobody. The search weight is
// written with 16 bits of fraction: 2.5 * 65536 = 163840.
TEST_F(ConsoleTest, LinesAskTheProgram) {
  const std::pair<const char*, const char*> cases[] = {
      {"scrollspeed 9999", "scroll 255; save"},
      {"scrollspeed 0", "scroll 1; save"},
      {"scrollspeed", "scroll 1; save"},
      {"gamma 9", "gamma 9; save"},
      {"gamma", ""},
      {"give 1 100 METAL", "give 0 1 100 1"},
      {"give 2 5 energy", "give 0 2 5 0"},
      {"give 1 -5 energy", ""},
      {"give 3 5 energy", ""},
      {"give 1 5 water", ""},
      {"view 3", ""},
      {"logo 9 1", "drop"},
      {"logo 10 1", "post Invalid logo setting"},
      {"logo -1 1", "post Invalid logo setting"},
      {"logo 1 4", "post Invalid logo setting"},
      {"tshadow", ""},
      {"dither", "save"},
      {"mapping", "save; sight 1"},
      {"meteor", "strike"},
      {"meteor 0", "meteors 0"},
      {"kill", "kill all; no end"},
      {"kill 1", "destroy 1; no end"},
      {"kill 257", "no end"},
      {"iwin", "destroy 1"},
      {"ilose", "destroy 0"},
      {"film shots\\", "folder shots; save"},
      {"film", ""},
      {"filmspeed 0", ""},
      {"filmspeed 15", "rate 15; save"},
      {"assign standing_fireorder 2", "order 43 0 2"},
      {"assign nonsense 2", ""},
      {"reload ARMLAB", "kill type 2; reload 2"},
      {"reload nothing", ""},
      {"search 500", "nodes 500"},
      {"search 0 2.5", "weight 163840"},
      {"search -1 1e9", ""},
      {"printweights 1 ai.txt", "report 1 ai.txt"},
      {"printweights 1", ""},
      {"save mine", "make savegame; store savegame\\mine.sav"},
      {"save", ""},
      {"sharemetal", ""},
      {"setsharemetal 5", ""},
      {"assert", ""},
  };
  for (const auto& [line, expected] : cases) EXPECT_EQ(run(line), expected) << line;
  // Colour 9 came from "logo 9 1"; the refused lines after it must have left it alone.
  EXPECT_EQ(world.setups[1].colour, 9);
}

// The poster is centred on the view and then pushed inside the map. The view's middle is 3400 +
// 256 = 3656 across and 1000 + 208 = 1208 down. The usual 3200 by 2400 would begin at 2056, which
// is moved back to 4000 - 3200 = 800, and at 1208 - 1200 = 8. Sizes below the view grow to 512 by
// 416, and 9999 shrinks to the map's 4000.
TEST_F(ConsoleTest, APosterIsAtLeastAViewAndInsideTheMap) {
  view.camera_x = 3400;
  view.camera_z = 1000;
  const std::pair<const char*, const char*> cases[] = {{"makeposter", "800 8 3200 2400"},
                                                       {"makeposter ALL", "0 0 4000 3000"},
                                                       {"makeposter 10 -5", "3400 1000 512 416"},
                                                       {"makeposter 9999 600", "0 908 4000 600"}};
  for (const auto& [line, area] : cases) EXPECT_EQ(run(line), std::string{"make out\\screenshots; poster "} + area);
}

TEST_F(ConsoleTest, SharingIsForNetworkGames) {
  // Without this flag the share commands do nothing, as the table in LinesAskTheProgram shows.
  world.tick_flags = 1;
  world.players[0].metal_storage = 1000;
  EXPECT_EQ(run("shareradar"), "post Toggled ShareRadar to: ON; tell");
  // shareall flips each switch by itself, so ShareRadar, which the line before turned on, goes
  // off.
  EXPECT_THAT(run("shareall"), testing::EndsWith("ShareMapping to: ON; tell; post Toggled ShareRadar to: OFF; tell"));
  EXPECT_EQ(world.setups[0].flags, 0x26);
  EXPECT_EQ(run("setsharemetal 5000"), "post OK.  Will share metal if above 5000");
  // The answer repeats the 5000 that was typed, but the threshold stops at the player's storage of
  // 1000.
  EXPECT_EQ(world.players[0].metal_share_threshold, 1000);
}

// Wrong in three ways: too few words, one letter in the wrong case, one word too many. Each round
// unlocks again and proves it with +kill, so the silence afterwards comes from the wrong line
// alone.
TEST_F(ConsoleTest, ThePassphraseOpensAndAnythingElseCloses) {
  for (const char* wrong :
       {"+Gap", "+Gap Mule Vixen Daybook Tumbly pergid", "+Gap Mule Vixen Daybook Tumbly Pergid x"}) {
    unlock();
    EXPECT_EQ(chat("+kill"), "kill all; no end");
    chat(wrong);
    EXPECT_EQ(chat("+kill"), "") << wrong;
  }
}

// A line that is no command, or one not allowed at the moment, stays ordinary chat and goes to the
// allies. A command that concerns the player alone goes to nobody, and a cheat that is carried out
// goes to everyone.
TEST_F(ConsoleTest, ChatLinesGoToWhomTheirCommandConcerns) {
  const struct {
    const char* line;
    u8 to;
  } cases[] = {{"+1 for that", to_allies}, {"+ATM", to_allies}, {"+nometal 0 2000", to_nobody}, {"+clock", to_nobody}};
  for (const auto& c : cases) EXPECT_EQ(console_submit_chat_line(console, c.line, to_allies), c.to) << c.line;
  EXPECT_EQ(world.players[0].metal, 2000) << "the cheat is not allowed here";
  // Now +ATM is carried out and adds 1000 to the 2000 that +nometal left.
  console.session_cheats = true;
  EXPECT_EQ(console_submit_chat_line(console, "+ATM", to_allies), to_everyone);
  EXPECT_EQ(world.players[0].metal, 3000);
}

// Before the rules are applied, +lostype works for anyone. Afterwards it belongs to the cheats and
// needs session_cheats. +ai has to change both the player and its setup record, or the two would
// disagree about who controls the player.
TEST_F(ConsoleTest, RulesMoveCommandsBetweenGroups) {
  data::match_rules::MatchRules rules;
  EXPECT_EQ(chat("+lostype"), "sight 0");
  rules.console_ai_control_cheat_group.on = rules.console_lostype_cheat_group.on = true;
  console_apply_rules(console, rules);
  EXPECT_EQ(chat("+lostype"), "");
  console.session_cheats = true;
  EXPECT_EQ(chat("+lostype"), "sight 0");
  chat("+ai");
  EXPECT_EQ(world.players[0].controller, controller::computer);
  EXPECT_EQ(world.setups[0].state, controller::computer);
}

// Places one unit of each named type for player 2, beginning at the pointer. The second stands 96
// further right; the third would come to 4052, outside the map of 4000, so it begins a new row at
// 192, 160 further down.
TEST_F(ConsoleTest, UnitsStandInRows) {
  view.pointer_position = {3860 << 16, 0, 100 << 16};
  EXPECT_EQ(run("* 2"), "spawn 2 1 3860 100; spawn 2 2 3956 100; spawn 2 3 192 260");
}

// move sets the place for the lines after it, so cell 2, 3 is where the feature goes and 32, 48 in
// pixels where the unit goes. When the script is over the pointer is back where it was. %1 and %2
// are the words after the script's name.
TEST_F(ConsoleTest, ScriptsTakeArgumentsAndLeaveThePointer) {
  scripts["debugdat\\base.txt"] = "move 2 3 # away\r\nfeature %1\narmlab %2\n";
  EXPECT_EQ(run("base tree 1"), "feature tree 2 3; spawn 1 2 32 48");
  EXPECT_EQ(view.pointer_position.x, 0);
  EXPECT_EQ(chat("+base tree 1"), "") << "not without the passphrase";

  // The script calls itself before it reaches meteor, so the strikes come as the nested calls
  // return. Two of them show that it did nest; that run returns at all shows there is a limit.
  scripts["debugdat\\again.txt"] = "again\nmeteor\n";
  EXPECT_THAT(run("again"), testing::StartsWith("strike; strike")) << "and it ends";
  EXPECT_EQ(console_active(), nullptr);
}

// A plan line decides for which difficulties the lines after it count. Limit A stands before the
// first plan and counts for nobody here. Weights go to players 0, 1 and 3, limits only to player
// 1, the computer.
TEST_F(ConsoleTest, PlansCountForTheirDifficulty) {
  scripts["debugdat\\ai.x.txt"] =
      "limit A 1\nplan hard medium\nlimit B 2\nplan easy\nweight C 0.5\nplan any\nlimit D 4";
  EXPECT_EQ(run("ai.x"), "weigh 0 C 0.5; weigh 1 C 0.5; weigh 3 C 0.5; limit 1 D 4");
  // With kind 2 the plan for hard and medium applies, so B replaces the weight C, while D counts
  // under any plan.
  console.difficulty_kinds = {2, 2, 2};
  // A plan line without a difficulty closes the last one, so that A doesn't count when the script
  // runs again.
  run("plan");
  EXPECT_EQ(run("ai.x"), "limit 1 B 2; limit 1 D 4");
  unlock();
  EXPECT_EQ(chat("+limit E 1"), "") << "only scripts may";
}

// Three steps: the switch pressed without the passphrase does nothing, pressed with it the debug
// keys work, and pressed again it clears the flags and the grid.
TEST_F(ConsoleTest, DebugKeysNeedThePassphraseAndTheirSwitch) {
  world.players[1].metal_storage = 700;
  view.hover_unit = 2;
  units[2].type_index = 1;
  const auto press_all = [this] {
    for (const Hotkey key : {Hotkey::fill_stores, Hotkey::kill_hovered_unit, Hotkey::info_words}) press(key);
    for (int i = 0; i < 7; ++i) press(Hotkey::next_debug_grid);
  };
  press(Hotkey::debug_keys);
  unlock();
  press_all();
  EXPECT_EQ(run("debugbreak 3"), "");
  // Values that should all be zero are added up, so one comparison covers them.
  EXPECT_EQ(world.players[1].metal + units[2].state_flags + view.match_flags + console.debug_grid_mode, 0);

  press(Hotkey::debug_keys);
  press_all();
  EXPECT_EQ(world.players[1].metal, 700);
  EXPECT_EQ(units[2].state_flags, unit_state::dying);
  EXPECT_EQ(view.match_flags, debug_keys_on | info_words);
  // Seven presses from mode 0 end at 2, so the modes go round.
  EXPECT_EQ(console.debug_grid_mode, 2);
  // Only 3 of these three reaches the host; 4 and -1 lie outside the tests there are.
  EXPECT_EQ(run("debugbreak 3") + run("debugbreak 4") + run("debugbreak -1"), "crash 3");

  press(Hotkey::debug_keys);
  EXPECT_EQ(view.match_flags + console.debug_grid_mode, 0);
}

// With session cheats the typed line works but the key does not: repeating needs the passphrase.
TEST_F(ConsoleTest, AKeyRepeatsTheLastLine) {
  console.session_cheats = true;
  chat("+meteor");
  EXPECT_EQ(press(Hotkey::repeat_line), "");
  unlock();
  chat("+meteor");
  EXPECT_EQ(press(Hotkey::repeat_line), "strike");
}

// The next number is one above the highest found, 12, and the prefix matches in either case.
// MOVIEX has no number and MO is shorter than the prefix, so both are passed over. A second press
// ends the film and asks nothing of the host.
TEST_F(ConsoleTest, FilmsAndFilesTakeTheNextNumber) {
  EXPECT_EQ(press(Hotkey::film), "");
  unlock();
  files = {"MOVIE007", "movie012", "MOVIEX", "MO"};
  EXPECT_EQ(press(Hotkey::film), "list out\\MOVIE*; make out\\MOVIE013; film");
  EXPECT_EQ(press(Hotkey::film), "");
  EXPECT_FALSE(console.film.running);

  // Four digits are the least, not the most: after 9999 comes 10000. Without a file search to ask,
  // numbering starts at 1.
  files = {"BIG9999.bmp"};
  EXPECT_EQ(next_indexed_file_name(keys, "a\\", "BIG", "bmp"), "a\\BIG10000.bmp");
  EXPECT_EQ(next_indexed_file_name({}, "", "BIG", "bmp"), "BIG0001.bmp");
}

// Looks in the players' page for each command of the display and cheat groups, written as `+name`
// or with arguments after the name. A new command in these groups therefore needs a place in
// docs/playing.md, or this test fails. Case doesn't matter, as both sides are lowered.
TEST_F(ConsoleTest, ThePageForPlayersHasEveryCommandOfTheirs) {
  std::ostringstream page;
  page << std::ifstream(test::source_folder() / "docs/playing.md").rdbuf();
  const std::string text = base::lower(page.str());
  // Only the first count entries are filled in.
  for (const auto& entry : std::span(console.commands.entries).first(console.commands.count)) {
    if (!(entry.mask & (display_group | cheat_group))) continue;
    const std::string command = "`+" + base::lower(entry.name.data());
    EXPECT_THAT(text, testing::AnyOf(testing::HasSubstr(command + "`"), testing::HasSubstr(command + " ")));
  }
}
