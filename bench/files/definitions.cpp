// How long all definitions of a large game take to load from its archive.
#include <benchmark/benchmark.h>

#include <cstdio>

#include "support/all-definitions.h"
#include "support/archive-writer.h"
#include "support/command.h"
#include "support/places.h"

namespace {

using namespace zq;

// Times loading the definitions of a made-up game from one packed archive. Small functions write
// the text of a unit, weapon or feature from its number alone, so the archive is the same in every
// run. It is built and mounted once, and each iteration then loads everything anew and checks the
// number of units and features. References between definitions are taken modulo the counts so that
// they name existing entries; the 20 movement classes and 100 voices are plain numbers that must
// agree between the unit text and the archive's set-up.
constexpr int unit_count = 500, weapon_count = 250, feature_count = 1000;
constexpr int weapons_per_file = 5, features_per_file = 10;

std::string number(int i) { return std::to_string(i); }

// Each value is made from the one before and stays between 0 and 498. With seed 0 the first three
// are 11, 418 and 8. Seeds that are 499 apart give the same values, so unit 499 has the numbers of
// unit 0.
std::string keys(std::initializer_list<const char*> names, int seed) {
  std::string text;
  for (const char* name : names)
    text += std::string("\t") + name + "=" + number(seed = (seed * 37 + 11) % 499) + ";\r\n";
  return text;
}

// About as long as the unit files of a large mod.
std::string unit_text(int i) {
  // Unit 270, for example, gets LEVEL0, CLASS10, WEAPON20, FEATURE270 and VOICE70, and then 37
  // numeric keys made from its number.
  return "[UNITINFO]\r\n\t{\r\n\tUnitName=UNIT" + number(i) + ";\r\n\tObjectname=UNIT" + number(i) +
         ";\r\n\tName=A unit;\r\n\tDescription=One of many;\r\n\tSide=ARM;\r\n\tContentOrigin=independent;\r\n"
         "\tCategory=ARM TANK LEVEL" +
         number(i % 3) + " WEAPON NOTAIR NOTSUB CTRL_W;\r\n\tMovementClass=CLASS" + number(i % 20) +
         ";\r\n\tWeapon1=WEAPON" + number(i % weapon_count) + ";\r\n\tCorpse=FEATURE" + number(i % feature_count) +
         ";\r\n\tSoundCategory=VOICE" + number(i % 100) +
         ";\r\n\tExplodeAs=WEAPON1;\r\n\tSelfDestructAs=WEAPON2;\r\n\tDefaultmissiontype=Standby;\r\n"
         "\twpri_badTargetCategory=VTOL;\r\n\tnoChaseCategory=VTOL;\r\n\tbmcode=1;\r\n" +
         keys({"buildcostenergy",
               "buildcostmetal",
               "maxdamage",
               "maxwaterdepth",
               "maxslope",
               "energyuse",
               "buildtime",
               "workertime",
               "bankscale",
               "sightdistance",
               "radardistance",
               "turnrate",
               "maxvelocity",
               "brakerate",
               "acceleration",
               "steeringmode",
               "shootme",
               "builder",
               "threed",
               "zbuffer",
               "noautofire",
               "firestandorders",
               "standingfireorder",
               "mobilestandorders",
               "standingmoveorder",
               "canmove",
               "canpatrol",
               "canstop",
               "canguard",
               "maneuverleashlength",
               "damagemodifier",
               "hidedamage",
               "cantbetransported",
               "transportsize",
               "footprintx",
               "footprintz",
               "ovradjust"},
              i) +
         "\t}\r\n";
}

std::string weapon_text(int i) {
  // IDs start at 1, so weapon 0 has ID 1 and no weapon has ID 0.
  return "[WEAPON" + number(i) + "]\r\n\t{\r\n\tID=" + number(i + 1) + ";\r\n\tname=A weapon;\r\n" +
         keys({"rendertype", "lineofsight", "turret", "range", "reloadtime", "weaponvelocity", "areaofeffect",
               "soundstart", "soundhit", "soundwater", "explosiongaf", "explosionart", "tolerance", "color", "color2"},
              i) +
         "\t[DAMAGE]\r\n\t\t{\r\n" + keys({"default", "UNIT1", "UNIT2", "UNIT3", "UNIT4"}, i) + "\t\t}\r\n\t}\r\n";
}

std::string feature_text(int i) {
  // The feature left behind is (i * 7 + 1) % 1,000, so feature 3 names FEATURE22. As 7 and 1,000
  // share no factor, each feature is named exactly once, and none names itself.
  return "[FEATURE" + number(i) + "]\r\n\t{\r\n\tworld=All Worlds;\r\n\tdescription=Wreckage;\r\n" +
         keys({"footprintx", "footprintz", "height", "blocking", "hitdensity", "metal", "damage", "reclaimable",
               "category", "object"},
              i) +
         "\tfeaturedead=FEATURE" + number((i * 7 + 1) % feature_count) + ";\r\n\t}\r\n";
}

// The sections differ in nothing but their number: "CLASS" with a count of 20 gives CLASS0 to
// CLASS19, all with the same body.
std::string game_text(const char* name, int count, const char* body) {
  std::string text;
  for (int i = 0; i < count; ++i) text += "[" + (name + number(i)) + "]\r\n\t{\r\n\t" + body + "\r\n\t}\r\n";
  return text;
}

// 60 builders with 30 entries each. The entries of one builder are consecutive numbers that wrap
// at 500, so none comes twice: entry 5 of UNIT20 is (620 + 5) % 500 = UNIT125.
std::string side_text() {
  std::string text = "[CANBUILD]\r\n\t{\r\n";
  for (int i = 0; i < 60; ++i) {
    text += "\t[UNIT" + number(i) + "]\r\n\t\t{\r\n";
    for (int j = 1; j <= 30; ++j)
      text += "\t\tcanbuild" + number(j) + "=UNIT" + number((i * 31 + j) % unit_count) + ";\r\n";
    text += "\t\t}\r\n";
  }
  return text + "\t}\r\n";
}

struct Packed {
  test::TemporaryFolder folder;
  std::unique_ptr<AssetStore> store;

  Packed() {
    std::vector<test::NewFile> files;
    const auto add = [&](std::string path, const std::string& text) {
      files.push_back({std::move(path), test::bytes_of(text), test::packed_zlib, true});
    };
    add("gamedata/moveinfo.tdf", game_text("CLASS", 20, "footprintx=2; footprintz=2; maxslope=20; maxwaterslope=50;"));
    add("gamedata/sound.tdf", game_text("VOICE", 100, "select1=a; ok1=b; arrived1=c; cant1=d; underattack=e;"));
    add("gamedata/allsound.tdf", game_text("SOUND", 600, "sound=a;"));
    add("gamedata/sidedata.tdf", side_text());
    for (int i = 0; i < unit_count; ++i) add("units/UNIT" + number(i) + ".FBI", unit_text(i));
    // The file w5 holds WEAPON5 to WEAPON9. The count must be a multiple of the weapons per file,
    // or the last file would go past it; the same holds for the features below.
    for (int i = 0; i < weapon_count; i += weapons_per_file) {
      std::string text;
      for (int j = 0; j < weapons_per_file; ++j) text += weapon_text(i + j);
      add("weapons/w" + number(i) + ".TDF", text);
    }
    for (int i = 0; i < feature_count; i += features_per_file) {
      std::string text;
      for (int j = 0; j < features_per_file; ++j) text += feature_text(i + j);
      add("features/all/f" + number(i) + ".TDF", text);
    }
    test::write_file(folder / "game.hpi", test::write_archive(files, 0x7D));
    store = std::make_unique<AssetStore>(folder.path(), 16384);
    store->mount(folder / "game.hpi");
  }
};

void all_definitions(benchmark::State& state) {
  // Static, because the library may call this function several times while it looks for an
  // iteration count, and the archive need not be written again.
  static Packed packed;
  for (auto _ : state) {
    const test::AllDefinitions game{*packed.store};
    // The unit count is expected to be one above the units written, 501 for 500, while the
    // features must match exactly. This keeps a load that drops definitions from passing as a fast
    // one.
    if (game.units.count != unit_count + 1 || game.feature_catalog.size() != feature_count) {
      state.SkipWithError("some definitions are missing");
      break;
    }
    benchmark::DoNotOptimize(&game);
  }
}
BENCHMARK(all_definitions)->Unit(benchmark::kMillisecond)->MinTime(2);

}  // namespace

BENCHMARK_MAIN();
