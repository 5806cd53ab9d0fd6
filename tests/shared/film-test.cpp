// Two machines fight a duel, and the director makes a film of its recording.
#include <fstream>
#include <sstream>

#include "app/front-end/checked-program.h"
#include "formats/documents/director-script.h"
#include "support/player/machine.h"

namespace zq::test {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

// Holds the first four fields of a line that "units" answers. The number stays text, as it is only
// put into further commands.
struct Commander {
  std::string number, type;
  int x = 0, z = 0;
};

// record_duel fills in loser, whose place is the origin for everything spawned, and leaves
// duel.bmd in the folder for the director's runs.
struct DuelFilm : CheckedProgram {
  Commander loser;

  // After a quiet while Brian's tanks set out, others fight in the field, and at last Ada's set upon his commander.
  void record_duel() {
    const int port = free_port();
    Machine ada{"Ada", port, {"--net-record", (folder / "duel.bmd").string()}}, brian{"Brian", port};
    ada.host();
    ada.choose_map("Embar Plateau");
    brian.join();
    start_match({&ada, &brian});
    // The list is read only once the commander is in it; the next line then takes the first unit
    // listed.
    ada.await_part("units 1", "COM");
    std::istringstream{ada.ask("units 1")} >> loser.number >> loser.type >> loser.x >> loser.z;
    // Waits by the game's ticks and not by the clock, so the recording has the same pace on a slow
    // machine.
    const auto after_ticks = [&](int ticks) {
      const int then = std::stoi(ada.ask("tick")) + ticks;
      ada.await("tick", [then](const std::string& tick) { return std::stoi(tick) >= then; });
    };
    // The offsets count from the losing commander. The text begins with the owner's number, and
    // the answer is the new unit's number, which the orders need.
    const auto spawn = [&](Machine& machine, const std::string& what, int dx, int dz) {
      return machine.ask("spawn " + what + " " + std::to_string(loser.x + dx) + " " + std::to_string(loser.z + dz));
    };
    // The distance has a sign: from x = 500 it is 1548 and from x = 3500 it is -1452, and adding
    // it to the commander's x gives 2048 either way.
    const int field = 2048 - loser.x;            // halfway across the map, whichever start he has drawn
    spawn(brian, "1 CORCK", 0, 2048 - loser.z);  // far from it all, so that the match goes on until Ada leaves
    after_ticks(480);
    std::vector<std::string> army;
    // Eight tanks in a row, z from -140 to 140 about the commander's, start halfway to the field
    // and drive there.
    for (int i = 0; i < 8; ++i) army.push_back(spawn(brian, "1 ARMFLASH", field / 2, -140 + 40 * i));
    for (const std::string& tank : army) brian.ask("order " + tank + " move 2048 " + std::to_string(loser.z));
    after_ticks(240);
    // Each wave starts 40 further out on both sides, so the two rows are 100 apart in the first
    // and 340 in the fourth.
    for (int wave = 0; wave < 4; ++wave) {
      for (int i = 0; i < 8; ++i) {
        spawn(brian, "1 ARMFLASH", field + 50 + 40 * wave, -140 + 40 * i);
        spawn(ada, "0 ARMFLASH", field - 50 - 40 * wave, -140 + 40 * i);
      }
      after_ticks(120);
    }
    std::vector<std::string> tanks;
    // Twelve tanks stand in a row beside the commander, x from -130 to 134.
    for (int i = 0; i < 12; ++i) tanks.push_back(spawn(ada, "0 ARMFLASH", -130 + 24 * i, 100));
    for (const std::string& tank : tanks) ada.ask("order " + tank + " attack " + loser.number);
    after_ticks(300);
    brian.ask("wreck " + loser.number);  // he defends himself too well for a short film
    ada.await("units 1", [](const std::string& units) { return units.find("COM") == units.npos; });
    // A few more ticks let the recording go on past the death.
    after_ticks(30);
    ada.ask("quit");
    // The recording is complete only when the process that writes it has ended.
    ada.process().finish();
  }

  // Runs in the folder, so scripts and films can be named without a path, and with preferences of
  // its own, so the user's cannot change the result. The log is emptied first, and checks on it
  // see the latest run alone.
  bool director(const std::string& options) {
    log.clear();
    return run("cd " + quoted(folder.path()) + " && unset DISPLAY && ZQ_DIRECTOR_ENCODER=none " +
                   quoted(program_folder() / "HalveksBrunmark") + " --preferences-file p.conf " + options,
               &log);
  }
};

TEST_F(DuelFilm, ShowsBothSidesTheFightAndTheCommandersDeath) {
  record_duel();
  ASSERT_TRUE(director("--generate-script duel.bmd --resolution 160x90")) << log;
  EXPECT_THAT(log, AllOf(HasSubstr("director: tick 0: commander:0 "), HasSubstr(": commander:1 "), HasSubstr(": hot:"),
                         HasSubstr(": ending:"), Not(HasSubstr("warning"))));
  const auto text = read_file(folder / "duel.zqscript");
  formats::zqscript::Script script;
  formats::zqscript::DecodeReport report;
  ASSERT_TRUE(read_script(text, script, report));
  EXPECT_EQ(script.demo, "duel.bmd");
  // The opening shot starts at more than twice the height at which it ends, so the camera comes
  // down.
  EXPECT_GT(script.shots.front().camera_start->y.units, 2 * script.shots.front().camera_end.y.units);
  // A second run over the same recording must give the same script, byte for byte.
  ASSERT_TRUE(director("--generate-script duel.bmd --resolution 160x90")) << log;
  EXPECT_EQ(read_file(folder / "duel.zqscript"), text);

  ASSERT_TRUE(director("--generate-script duel.bmd --resolution 160x90 --output out/film.ZQMOVIE")) << log;
  // A film bundle is an ordinary zip archive, so a separate program can check it.
  EXPECT_TRUE(run("unzip -t " + quoted(folder / "out/film.ZQMOVIE"), &log)) << log;
  ASSERT_TRUE(director("--render-script out/film.ZQMOVIE")) << log;
  EXPECT_THAT(log, AllOf(HasSubstr(", 0 errors\n"), Not(HasSubstr("with 0 sounds")), Not(HasSubstr("warning"))));

  // Without its last line a script runs to the recording's end, which has to be found first.
  const std::string whole{text.begin(), text.end()};
  // The stream is a temporary and closes at the end of this statement, so the script is fully
  // written before the director reads it.
  std::ofstream{folder / "open.zqscript"} << whole.substr(0, whole.find("  endTick"));
  ASSERT_TRUE(director("--render-script open.zqscript")) << log;
  EXPECT_THAT(log, AllOf(HasSubstr("replaying duel.bmd to find its end"), HasSubstr("), finished, 0 errors")));
  const auto bundled = read_file(folder / "out/film/film-000.frames"),
             loose = read_file(folder / "open/open-000.frames");
  // This is the length of the beginning that both files share; they may differ later, since one
  // script has an end and the other runs on.
  const std::ptrdiff_t alike = std::ranges::mismatch(bundled, loose).in1 - bundled.begin();
  // The shared lines must number at least two for each tick before the last shot, or 3600 if that
  // is less.
  EXPECT_GE(std::count(bundled.begin(), bundled.begin() + alike, '\n'), std::min(2 * script.shots.back().tick, 3600u));

  // 1921 is odd, and one such side is enough to refuse the size.
  EXPECT_FALSE(director("--generate-script duel.bmd --resolution 1921x1080"));
  EXPECT_THAT(log, HasSubstr("an even number of pixels from 16 to 16384 a side, not 1921x1080"));
  // A lone FC byte is ü in Latin-1 but not valid UTF-8. The literal is split because the e after
  // it would be read as another hexadecimal digit.
  std::filesystem::copy_file(folder / "duel.bmd", folder /
                                                      "d\xFC"
                                                      "el.bmd");
  EXPECT_FALSE(
      director("--generate-script d\xFC"
               "el.bmd"));
  // The name must be refused before the recording is replayed, not after that work is done.
  EXPECT_THAT(log, AllOf(HasSubstr("is not UTF-8"), Not(HasSubstr("replaying"))));
}

}  // namespace
}  // namespace zq::test
