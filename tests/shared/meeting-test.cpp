// Machines meet in the battle room, over real sockets, by pointer and keys.
#include <gmock/gmock.h>

#include <chrono>
#include <sstream>
#include <thread>

#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "support/command.h"
#include "support/player/machine.h"

using namespace zq;
using test::Machine, test::start_match;
using testing::HasSubstr, testing::Not;

namespace {

// The fixture game with loose files over it.
class ChangedGame {
 public:
  // Only files lying directly in the content folder are copied; folders in it are left out.
  ChangedGame() {
    for (const auto& entry : std::filesystem::directory_iterator(original_)) {
      if (entry.is_regular_file()) copy_file(entry.path(), folder_ / entry.path().filename());
    }
    assets_.discover("", {});
  }
  // Reads from the original game each time, so a second put to the same name starts afresh and
  // does not add to the first.
  void put(const std::string& name, const std::string& source, const std::string& from = "",
           const std::string& to = "") {
    const auto bytes = assets_.read(source).bytes;
    std::string text{bytes.begin(), bytes.end()};
    // Without a from, the new text goes to the end. Otherwise the first match, in either case of
    // letters, is replaced; if there is none, replace throws. Putting "gravity=1" for "gravity="
    // sets a 1 before the old digits, so 112 would become 1112.
    const std::size_t place = from.empty() ? text.size() : base::lower(text).find(base::lower(from));
    text.replace(place, from.size(), to);
    // The folder may not be there yet, as the constructor copies no folders.
    create_directories((folder_ / name).parent_path());
    test::write_file(folder_ / name, {text.begin(), text.end()});
  }
  const AssetStore& original() const { return assets_; }
  const std::filesystem::path& path() const { return folder_.path(); }

 private:
  // Has to stand before assets_, which is built from it: members are initialised in the order of
  // their declaration.
  std::filesystem::path original_ = test::program_folder() / "Content";
  AssetStore assets_{original_, 10'000};
  test::TemporaryFolder folder_;
};

struct Commander {
  std::string number, type;
  int x = 0, z = 0;
};

// Takes the first unit listed, so it is meant for a moment when the seat has nothing but its
// commander. With no units the fields stay empty and zero.
Commander commander_of(Machine& machine, int seat) {
  Commander found;
  std::istringstream{machine.ask("units " + std::to_string(seat))} >> found.number >> found.type >> found.x >> found.z;
  return found;
}

// Each test gets a new fixture and with it a port of its own, which all its machines share.
struct Meeting : testing::Test {
  int port = test::free_port();
};

}  // namespace

TEST_F(Meeting, EndsInVictoryAndDefeat) {
  Machine ada{"Ada", port}, brian{"Brian", port};
  ada.host();
  ada.choose_map("Lowland");
  brian.join();
  brian.run({"press SIDE0", "fill MESSAGE Good evening", "key Return"});
  ada.await_part("rows OUTPUT", "<Brian> Good evening");
  start_match({&ada, &brian});
  EXPECT_EQ(brian.ask("seat"), "1");
  // commander_of does not wait, so the unit has to be known on Ada's machine before it is called.
  ada.await_part("units 1", "CORCOM");

  const Commander enemy = commander_of(ada, 1);
  // Twelve tanks in a row, 24 apart: from 130 on one side of the commander to 134 on the other,
  // all 100 away in z.
  for (int i = 0; i < 12; ++i) {
    const std::string tank =
        ada.ask("spawn 0 ARMFLASH " + std::to_string(enemy.x - 130 + 24 * i) + " " + std::to_string(enemy.z + 100));
    ada.ask("order " + tank + " attack " + enemy.number);
  }
  ada.await("screen", "scores");
  brian.await("screen", "scores");
  EXPECT_EQ(ada.ask("outcome"), "1");
  EXPECT_EQ(brian.ask("outcome"), "2");

  // The return match, with the other as host.
  for (Machine* machine : {&ada, &brian}) {
    // Return is pressed on every try, so it does not matter how many screens lie between the
    // scores and the main menu.
    machine->await("key Return", [&](const std::string&) { return machine->ask("screen") == "main_menu"; });
  }
  brian.host();
  ada.join();
  start_match({&brian, &ada});
  EXPECT_EQ(ada.ask("seat"), "1");
  brian.await_part("units 1", "COM");
}

TEST_F(Meeting, RefusalsGiveTheirReasons) {
  Machine ada{"Ada", port}, brian{"Brian", port};
  ada.host("secret");
  // Leaves Brian in the game list with the message closed, which is where each following attempt
  // begins.
  const auto refused = [&](const std::string& reason) {
    brian.await("message", reason);
    EXPECT_EQ(brian.ask("screen"), "game_list");
    brian.ask("key Return");
  };
  brian.ask_to_join("guess");
  refused("You did not have the correct password");

  // He still sees the game as it was listed before, unless his list is renewed in that very moment.
  for (;;) {
    brian.await("press UPDATE", [&](const std::string&) { return brian.ask("usable JOINGAME") == "yes"; });
    brian.ask("fill PASSWORD secret");
    // GAMEOPEN is a switch: this press closes the game, and the one at the end of the loop opens
    // it again for another try.
    ada.ask("press GAMEOPEN");
    if (brian.ask("press-if-usable JOINGAME") == "yes") break;
    ada.ask("press GAMEOPEN");
  }
  refused("The game is closed");
  // This time the list is renewed until it shows the lock, and then the game cannot even be
  // chosen.
  brian.await("press UPDATE", [&](const std::string&) { return brian.ask("rows STATUS") == "Lock\n"; });
  EXPECT_EQ(brian.ask("usable JOINGAME"), "no");
  ada.ask("press GAMEOPEN");

  // Shuts the nine seats beside the host's, so that even the right password finds no place.
  for (int seat = 1; seat < 10; ++seat) ada.ask("press PLAYER" + std::to_string(seat));
  brian.ask_to_join("secret");
  refused("The game is full");
  ada.ask("press PLAYER1");  // opens the seat, for a computer
  ada.await("text PLAYER1", [](const std::string& text) { return text != "[BLOCKED]" && text != "UNUSED"; });
  std::this_thread::sleep_for(std::chrono::seconds{2});  // a new computer is not sent away by a double click
  ada.ask("press PLAYER1");
  ada.await("text PLAYER1", "UNUSED");

  brian.join("secret");
  // Brian has taken the seat that was freed above, so the menu behind PLAYER1 is now about him.
  ada.run({"press PLAYER1", "press CHOICE1"});
  refused("You were rejected from the game");

  brian.join("secret");
  ada.ask("press PREVMENU");
  refused("The creator has left the game");
}

TEST_F(Meeting, NobodyIsReadyForAMapThatHeLacks) {
  ChangedGame more;
  // A map under a new name, which Brian does not have at all. Mesa he has, but with another
  // gravity, and that has to count as lacking it.
  more.put("maps/zenith.ota", "maps/lowland.ota");
  more.put("maps/zenith.tnt", "maps/lowland.tnt");
  more.put("maps/mesa.ota", "maps/mesa.ota", "gravity=", "gravity=1");
  const auto maps = more.original().list_effective("maps", ".ota").size();
  // Only zenith adds to the number of maps, as mesa takes the place of an existing one; hence one
  // more.
  more.put("gamedata/content-root.tdf", "gamedata/content-root.tdf", "maps=" + std::to_string(maps),
           "maps=" + std::to_string(maps + 1));
  Machine ada{"Ada", port, {}, more.path()}, brian{"Brian", port};
  ada.host();
  brian.join();
  std::string complaints;
  for (const char* map : {"zenith", "mesa"}) {
    brian.ask("press READY0");
    ada.await_part("seats", "ready");
    ada.choose_map(map);
    // The output is compared as a whole and keeps its old lines, so the second round expects the
    // complaint twice.
    ada.await("rows OUTPUT", complaints += "<Brian> does not have this map\n");
    brian.ask("press READY0");
    EXPECT_THAT(brian.ask("seats"), Not(HasSubstr("ready"))) << map;
    // Goes back to a map that both have, so that Brian can be ready again at the start of the next
    // round.
    ada.choose_map("Lowland");
    brian.await("usable MAP", "yes");
  }
}

TEST_F(Meeting, DifferingAndRestrictedUnitsAreOutOfTheMatchEverywhere) {
  ChangedGame changed;
  changed.put("units/armpw.fbi", "units/armpw.fbi", "BuildCostMetal=", "BuildCostMetal=1");
  // Adds to the end of the script, while the change above alters a number: a difference in either
  // kind of file has to be noticed.
  changed.put("scripts/corak.cob", "scripts/corak.cob", "", "more");
  Machine ada{"Ada", port}, brian{"Brian", port, {}, changed.path()}, clara{"Clara", port};
  ada.host();
  brian.join();
  ada.await("left-out", "ARMPW CORAK ");
  clara.join();
  // Clara's files are the same as Ada's, so she can only have learned of the difference in the
  // room.
  clara.await("left-out", "ARMPW CORAK ");
  clara.run({"press PREVMENU", "quit"});
  // Her seat has to be free again before the match starts with the other two.
  ada.await("text PLAYER2", "UNUSED");

  ada.ask("press RESTRICTIONS");
  // "restriction" answers the row of a unit, and that number completes the name of its slider or
  // counter.
  ada.ask("slide SLIDER" + ada.ask("restriction ARMFLASH") + " 0");
  const std::string row = ada.ask("restriction ARMSOLAR");
  ada.ask("slide SLIDER" + row + " 5");
  // Read from the screen, since the slider's position does not say how many units it allows.
  const std::string limit = ada.ask("text COUNT" + row);
  ada.ask("press OK");

  start_match({&ada, &brian});
  const std::string types = ada.ask("types");
  EXPECT_EQ(brian.ask("types"), types);
  for (const char* gone : {"ARMPW ", "CORAK ", "ARMFLASH "}) EXPECT_THAT(types, Not(HasSubstr(gone)));
  EXPECT_THAT(types, HasSubstr("ARMSOLAR " + limit + "\n"));
  // Nobody touched ARMWAR, so it shows what stands there for a unit without a limit.
  EXPECT_THAT(types, HasSubstr("ARMWAR -1\n"));
}

TEST_F(Meeting, SwitchesLeadPastTheFirstScreens) {
  // With a name for the game the program goes on to the screen for a new one; Brian, who gives
  // only the address, comes to the list.
  Machine ada{"Ada", port, {"-n1:127.0.0.1", "-hEvening"}};
  ada.await("screen", "new_game");
  EXPECT_EQ(ada.ask("text GAMENAME"), "Evening");
  ada.run({"fill NICKNAME Ada", "press OK"});
  Machine brian{"Brian", port, {"-n1:127.0.0.1"}};
  brian.await("screen", "game_list");
  brian.join();
  ada.await("text PLAYER1", "Brian");
}

TEST_F(Meeting, AModsRulesReachTheRoom) {
  const std::vector<std::string> league = {"--mod-dir", test::source_folder() / "tools/fixture-game/mods/league"};
  Machine ada{"Ada", port, league}, brian{"Brian", port, league};
  ada.host();
  ada.choose_map("Gravel");
  brian.join();
  brian.add_computer(2);
  brian.add_computer(3);
  ada.await("text PLAYER3", "Brian 3");
  ada.run({"press RANDOMTEAM", "fill MESSAGE .base", "key Return"});
  brian.await_part("rows OUTPUT", "Standard base initiated");
  brian.await("seats", [](const std::string& seats) { return seats.find("team 5") == seats.npos; });
  start_match({&ada, &brian});
  // Every start of the map gets its factory, also where the ground is in the way.
  for (const char* seat : {"0", "1", "2", "3"}) brian.await_part(std::string{"units "} + seat, "LAB");
}
