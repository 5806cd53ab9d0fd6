// The fixture game with files that somebody else has written.
#include <gmock/gmock.h>

#include <fstream>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/match-clock.h"
#include "app/match/setup/match-content.h"
#include "app/match/setup/meteors.h"
#include "app/match/setup/seats/side-table.h"
#include "app/program/frame.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/campaign/mission-start.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/saves/load-match.h"
#include "app/screens/saves/save-match.h"
#include "assets/archive/hpi-layout.h"
#include "assets/store/asset-store.h"
#include "checks/headless/headless-match.h"
#include "data/mods/mod-profile.h"
#include "formats/pictures/pcx.h"
#include "saves/saved-game.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/units/carry.h"
#include "support/places.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/hud/panel-hosts.h"

using namespace zq;
using namespace zq::app;
using testing::HasSubstr;
namespace fs = std::filesystem;

namespace {

// A game folder that holds just the fixture's archive. Tests lay loose files over it and then
// start the program, which finds them in place of the archived ones. The runtime is built on the
// store in assets and is declared after it, so it is destroyed first.
struct ForeignData : testing::Test {
  test::TemporaryFolder folder;
  const fs::path game = folder / "game";
  std::optional<AssetStore> assets;
  std::unique_ptr<Runtime> runtime;
  std::shared_ptr<data::mod_profile::ModProfile> profile;

  ForeignData() {
    fs::create_directory(game);
    fs::copy_file(test::program_folder() / "Content/content.hpi", game / "content.hpi");
    assets.emplace(game, 10'000).discover("", {});
  }
  // The dialogs' state lives outside the fixture, so it is cleared here to keep it from reaching
  // the next test.
  ~ForeignData() override { ui::frontend_dialogs::reset_dialogs(); }

  // Lays a changed copy over one of the game's files.
  void change(const std::string& path, const std::function<void(std::string&)>& edit) {
    // The text is only a container for bytes, so the same way serves models and maps; writing in
    // binary mode keeps them as they are.
    const std::vector<u8> bytes = assets->read(path).bytes;
    std::string text{bytes.begin(), bytes.end()};
    edit(text);
    fs::create_directories((game / path).parent_path());
    std::ofstream{game / path, std::ios::binary} << text;
  }
  void replace(const std::string& path, const std::string& from, const std::string& to) {
    // Changes the first place only. If the words aren't there, find gives npos and the string's
    // replace throws, so a test can't pass with an unchanged file.
    change(path, [&](std::string& text) { text.replace(text.find(from), from.size(), to); });
  }

  // With an empty map name no preference is written, and the program has to choose a map itself.
  void start_program(const char* map = "mesa") {
    // The old runtime has to go before emplace destroys the store it was built on. The new store
    // is needed to find the files that were added or removed since the last start.
    runtime.reset();
    assets.emplace(game, 10'000).discover("", {});
    Options options;
    options.game_dir = game;
    options.mod_profile = profile;
    options.preferences_file = folder / "preferences.conf";
    std::ofstream preferences{*options.preferences_file};
    preferences << "zaqmire-preferences 1\n";
    if (*map) preferences << "\"Brunmark|SkirmishMap\" \"" << map << "\"\n";
    // Closing writes the text out; the Runtime made below would otherwise find an incomplete file.
    preferences.close();
    options.mute = options.unattended = options.fixed_clock = true;
    runtime = std::make_unique<Runtime>(std::move(options), *assets, Extension{}, nullptr, nullptr, nullptr);
  }
  // What the error stream is told until a skirmish runs, or doesn't.
  std::string start_skirmish() {
    testing::internal::CaptureStderr();
    start_program();
    // An exception ends up in the same captured text as the warnings, so callers read one string
    // and look at runtime->match to see whether the match started.
    try {
      start_benchmark_skirmish(*runtime);
    } catch (const std::exception& error) {
      std::fputs(error.what(), stderr);
    }
    return testing::internal::GetCapturedStderr();
  }
};

}  // namespace

// The baseline for the tests below: the untouched game gives no line with the program's prefix, so
// a warning elsewhere comes from the change made there.
TEST_F(ForeignData, TheFixtureGameGivesNothingToWarnOf) {
  EXPECT_THAT(start_skirmish(), testing::Not(HasSubstr("zaqmire: ")));
  EXPECT_TRUE(runtime->match);
}

TEST_F(ForeignData, ACopyByAnyMakerIsPlayed) {
  const std::string_view trailer = "Copyright 1996 Another Company, Ltd.";
  std::fstream archive{game / "content.hpi", std::ios::binary | std::ios::in | std::ios::out};
  // The trailer is the last part of the archive and is overwritten in place. The stream stays open
  // during the start, so the flush is needed for the new bytes to be seen.
  archive.seekp(-std::streamoff{formats::hpi::trailer_size}, std::ios::end);
  archive << trailer << std::flush;
  std::size_t units = 0;
  for (const std::string& path : assets->list_effective_recursive("units", ".fbi")) {
    change(path, [&](std::string& text) {
      const auto line = text.find("=Copyright");
      if (line == text.npos) return;  // as mods have it
      // Replaces everything from the equals sign up to the semicolon, which stays, so the line
      // remains well formed.
      text.replace(line, text.find(';', line) - line, "=Copyright (C) 1996-98 Another");
      ++units;
    });
  }
  EXPECT_GT(units, 20u);
  EXPECT_THAT(start_skirmish(), testing::Not(HasSubstr("zaqmire: ")));
  EXPECT_TRUE(runtime->match);
}

TEST_F(ForeignData, OneStartTellsEveryMismatchAndTheMatchIsPlayed) {
  replace("units/armpw.fbi", "FXWALK2", "HOVER9");
  // The copy keeps UnitName ARMPW, so file name and unit name disagree. It has to follow the
  // replace above, which creates the loose armpw.fbi that is copied here.
  fs::copy_file(game / "units/armpw.fbi", game / "units/runner.fbi");
  replace("units/corak.fbi", "=Copyright", "=Made in");
  // Puts a UTF-8 byte order mark in front, drops the last semicolon and adds an end-of-file
  // character, as some editors do. The unit is still to be read.
  change("units/armsam.fbi",
         [](std::string& text) { text = "\xEF\xBB\xBF" + text.erase(text.rfind(';'), 1) + "\x1A"; });
  change("objects3d/armtship.3do", [](std::string& model) { model[4] = 1; });  // vertices of its first piece
  // The blank is a value of its own to a reader that doesn't trim; the check below makes sure that
  // it isn't taken for a weapon that switches meteors on.
  replace("maps/mesa.ota", "MeteorWeapon=;", "MeteorWeapon= ;");
  const std::string told = start_skirmish();
  ASSERT_TRUE(runtime->match) << told;
  for (const char* line :
       {"movementclass: 'HOVER9'", "runner.FBI: UnitName: 'ARMPW'", "Copyright: 'Made in 2026", "it is not drawn"}) {
    EXPECT_THAT(told, HasSubstr(line));
  }
  EXPECT_FALSE(match_meteors(*runtime).enabled);
  // Some ticks are played because a bad unit or model may do harm only when the simulation uses
  // it.
  for (int tick = 0; tick < 30; ++tick) step_match_simulation(*runtime);
}

// Each file breaks in its own way: a section name, a closing brace, a missing model and a model
// cut to 40 bytes each cost the unit. The unknown wreck doesn't, so ARMFLASH stays in the
// catalogue.
TEST_F(ForeignData, AUnitThatCannotBeReadIsLeftOutAndTheMatchIsPlayed) {
  replace("units/armpw.fbi", "]", "");
  replace("units/corak.fbi", "}", "");
  replace("units/armsam.fbi", "Objectname=", "Objectname=no");
  replace("units/armflash.fbi", "corpse=", "corpse=no");
  change("objects3d/armtship.3do", [](std::string& model) { model.resize(40); });
  const std::string told = start_skirmish();
  ASSERT_TRUE(runtime->match) << told;
  for (const char* line : {"armpw.FBI: a section name has no", "armpw.FBI: the unit is left out",
                           "corak.FBI: a section has no closing brace", "armsam.FBI: Objectname: there is no model 'no",
                           "armtship.FBI: Objectname: there is no model 'armtship",
                           "'noARMFLASH_Wreck' is unknown; the unit leaves no wreck"}) {
    EXPECT_THAT(told, HasSubstr(line));
  }
  const auto& names = match_content(*runtime).type_names;
  EXPECT_THAT(names, testing::Contains("ARMFLASH"));
  for (const char* lost : {"ARMPW", "CORAK", "ARMSAM", "ARMTSHIP"})
    EXPECT_THAT(names, testing::Not(testing::Contains(lost)));
}

TEST_F(ForeignData, FaultyAndMissingFeaturesAreLeftOutAndTheMatchIsPlayed) {
  fs::create_directories(game / "features");
  std::ofstream{game / "features/aaa.tdf"} << "[Stray] { footprintx=1;";
  change("maps/mesa.tnt", [](std::string& map) {
    // Takes the last FXTree in the terrain file and changes one letter, so the length and all
    // offsets stay right while the feature's name becomes unknown.
    const std::size_t name = map.rfind("FXTree");
    ASSERT_NE(name, map.npos);
    map[name] = 'Q';
  });
  const std::string told = start_skirmish();
  ASSERT_TRUE(runtime->match) << told;
  for (const char* line : {"features/aaa.tdf: a section has no closing brace", "maps/mesa.tnt: QXTree"}) {
    EXPECT_THAT(told, HasSubstr(line));
  }
  for (int tick = 0; tick < 30; ++tick) step_match_simulation(*runtime);
}

TEST_F(ForeignData, AnAddOnDisarmsNobody) {
  // Collects weapon names and not numbers, since an add-on may shift the numbers while the arms
  // stay the same.
  const auto arms = [&] {
    std::map<std::string, std::vector<std::string>> weapons;
    const MatchContent& content = match_content(*runtime);
    // Counting starts at 1 because type 0 means no unit, as find_type_index's result does
    // elsewhere.
    for (u32 type = 1; type < content.units.count; ++type) {
      const UnitDef& unit = content.units.records[type];
      for (const u32 weapon :
           {unit.weapon[0], unit.weapon[1], unit.weapon[2], unit.explode_as, unit.self_destruct_as}) {
        // A unit holds its weapon's number plus one, so one is taken off before the name is looked
        // up.
        weapons[unit.unit_name].emplace_back(content.weapons.name(static_cast<u8>(weapon - 1)));
      }
    }
    return weapons;
  };
  start_skirmish();
  ASSERT_TRUE(runtime->match);
  const auto own = arms();
  std::string added;
  // Claims the IDs 1 to 119, so that the add-on's weapons compete with the game's own for their
  // numbers.
  for (int id = 1; id < 120; ++id) added += "[ADDED" + std::to_string(id) + "] { ID=" + std::to_string(id) + "; }\n";
  fs::create_directories(game / "weapons");
  std::ofstream{game / "weapons/added.tdf"} << added;
  EXPECT_THAT(start_skirmish(), testing::Not(HasSubstr("zaqmire: ")));
  ASSERT_TRUE(runtime->match);
  EXPECT_EQ(arms(), own);
}

// The missing bracket leaves the commander out of the catalogue like any faulty unit, but a match
// can't do without this one. The reason may be in the error stream or in the status text, so both
// are searched.
TEST_F(ForeignData, AMatchWithoutACommanderDoesNotStartAndSaysWhy) {
  replace("units/armcom.fbi", "]", "");
  const std::string told = start_skirmish();
  EXPECT_FALSE(runtime->match);
  EXPECT_THAT(told + runtime->state.status_text, HasSubstr("side commander is absent from unit catalog"));
}

TEST_F(ForeignData, AThirdSideHasItsName) {
  profile = std::make_shared<data::mod_profile::ModProfile>();
  change("gamedata/sidedata.tdf", [](std::string& text) {
    // Copies all from [SIDE1] up to [CANBUILD], so SIDE1 has to be the last side before that
    // section. The copy goes in right behind it and becomes side 2, counted from 0.
    const std::size_t begin = text.find("[SIDE1]"), end = text.find("[CANBUILD]");
    std::string third = text.substr(begin, end - begin);
    third.replace(third.find("SIDE1"), 5, "SIDE2");
    third.replace(third.find("name=CORE"), 9, "name=Order");
    third.replace(third.find("nameprefix=COR"), 14, "nameprefix=NEW");
    text.insert(end, third);
  });
  start_program();
  EXPECT_EQ(saved_game_side_names(*runtime).at(2), "Order");
}

TEST_F(ForeignData, ANewUnitsButtonTakesNoOthersPlace) {
  change("gamedata/sidedata.tdf", [](std::string& text) {
    text.insert(text.find('{', text.find("[CANBUILD]")) + 1, "[ARMPW] { canbuild1=ARMFAV; }");
  });
  start_skirmish();
  ASSERT_TRUE(runtime->match);
  const ui::hud::PanelLoader loader = order_panel_loader(*runtime);
  constexpr i32 place = 9;
  // The same place on two panels: on the first a build button already has it, and the download
  // must leave it alone. On the second it holds IGPATCH, which the download may replace.
  for (const auto& [page, before, after] :
       {std::tuple{"ARMLAB1.GUI", "ARMBUILD", "ARMBUILD"}, {"ARMDL.GUI", "IGPATCH", "ARMWAR"}}) {
    ASSERT_TRUE(loader.load(loader.user_data, page, nullptr, 0));
    EXPECT_EQ(hud_gadgets(*runtime)[place].common.name, before);
    loader.link_download(loader.user_data, place, "ARMWAR");
    EXPECT_EQ(hud_gadgets(*runtime)[place].common.name, after);
  }
}

TEST_F(ForeignData, AUnitWithoutAScriptIsToldOfAtTheStartAndPlaysWithoutErrors) {
  for (const char* unit : {"armpw", "armwin"}) {
    const std::string file = std::string("units/") + unit + ".fbi";
    // Skips the nine characters of "UnitName=" and changes the first letter of the name, so ARMPW
    // becomes XRMPW. The file is renamed to match, which leaves the missing script as the only
    // fault.
    change(file, [](std::string& text) { text.replace(text.find("UnitName=") + 9, 1, "X"); });
    fs::rename(game / file, game / "units" / (std::string("x") + (unit + 1) + ".fbi"));
  }
  const std::string told = start_skirmish();
  ASSERT_TRUE(runtime->match) << told;
  auto& match = *runtime->match;
  for (const char* name : {"XRMPW", "XRMWIN"}) {
    EXPECT_THAT(told, HasSubstr(std::string{name} + " plays without a script"));
    const u16 type = sim::unit_spawn::find_type_index(match_content(*runtime).type_names, name);
    ASSERT_NE(type, 0) << name;
    // Places are 16.16 fixed point, hence the shift. Both units are created finished, so that they
    // act during the ticks below.
    ASSERT_TRUE(match.create({.player = 0, .type = type, .place = {900 << 16, 0, 900 << 16}, .finished = 1}));
  }
  // A capture of its own for the ticks: the missing script is told of once at the start and must
  // not be repeated while the match runs.
  testing::internal::CaptureStderr();
  for (int tick = 0; tick < 1000; ++tick) step_match_simulation(*runtime);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

TEST_F(ForeignData, WhatCannotBeReadCountsAsMissing) {
  // One byte more than 512 MiB, which is too large to be read.
  constexpr std::uintmax_t too_large = (512u << 20) + 1;
  for (const char* file : {"scripts/armpw.cob", "guis/armlab1.gui"}) {
    // The empty edit only lays a loose copy beside the archive, so that there is a file for
    // resize_file to grow.
    change(file, [](std::string&) {});
    fs::resize_file(game / file, too_large);
  }
  const std::string told = start_skirmish();
  ASSERT_TRUE(runtime->match) << told;
  EXPECT_THAT(told, HasSubstr("ARMPW.COB: "));
}

TEST_F(ForeignData, AWonMissionShowsItsPicture) {
  start_program();
  discover_campaigns(*runtime);
  campaign_state(*runtime).selected_mission = 1;
  start_campaign_mission(*runtime);
  ASSERT_TRUE(runtime->match);
  // The victory is set by hand instead of being fought for, as only what follows it matters here.
  runtime->match->contest->outcome = 1;
  runtime->endgame.make().pinned_clock = 1000;
  // The pinned clock moves by one for each idle tick, so the steps don't depend on real time. make
  // has to give the same state each time, or the pinned clock would be lost. The limit of 200 ends
  // the loop if the picture never comes.
  for (int frame = 0; frame < 200 && runtime->endgame.make().step != EndgameStep::glamour; ++frame) {
    ++*runtime->endgame.make().pinned_clock;
    idle_tick(*runtime);
  }
  EXPECT_TRUE(runtime->endgame.make().glamour.rgb ==
              decode_pcx(assets->read("bitmaps/glamour/onward.pcx").bytes).value->rgb);
}

// The second mission loses its map and drops out of the list, so row 1 now shows AC03.ota. The
// campaign's own numbering keeps the gap: row 0 is mission 0 and row 1 is mission 2.
TEST_F(ForeignData, AMissionWithoutAMapShiftsNoOther) {
  replace("camps/Arm Campaign.tdf", "missionfile=AC02.ota;", "");
  start_program();
  discover_campaigns(*runtime);
  CampaignState& campaign = campaign_state(*runtime);
  EXPECT_EQ(campaign.mission_files[1], "AC03.ota");
  const auto play = [&](std::size_t row) {
    campaign.selected_mission = row;
    show_mission_briefing(*runtime);
    EXPECT_EQ(runtime->state.screen, Screen::briefing) << runtime->state.status_text;
    start_campaign_mission(*runtime);
    ASSERT_TRUE(runtime->match) << runtime->state.status_text;
    EXPECT_EQ(selected_map(*runtime).name + ".ota", campaign.mission_files[row]);
    EXPECT_EQ(campaign.campaign.mission_index, static_cast<i32>(row ? row + 1 : 0));
  };
  play(0);
  runtime->endgame.make().outcome = 1;
  keep_finished_match(*runtime);
  EXPECT_EQ(campaign.selected_mission, 1u) << "the campaign goes on behind the gap";
  play(1);
}

TEST_F(ForeignData, ASavedMissionIsTheSameAgainThoughOthersShareItsTitle) {
  change("camps/Arm Campaign.tdf", [](std::string& text) {
    // The new text begins with missionname= as well, so at has to move on by one or the search
    // would find the same place forever.
    for (std::size_t at = 0; (at = text.find("missionname=", at)) != text.npos; ++at) {
      text.replace(at, text.find(';', at) - at, "missionname=The War");
    }
  });
  start_program();
  discover_campaigns(*runtime);
  // The third mission is chosen because a search by title would stop at the first one, which now
  // has the same title.
  campaign_state(*runtime).selected_mission = 2;
  start_campaign_mission(*runtime);
  ASSERT_TRUE(runtime->match) << runtime->state.status_text;
  const std::string map = selected_map(*runtime).name;
  ASSERT_TRUE(save_match_game(*runtime, folder / "a.sav", "", 1)) << runtime->state.status_text;
  ASSERT_TRUE(load_saved_game(*runtime, folder / "a.sav")) << runtime->state.status_text;
  EXPECT_EQ(selected_map(*runtime).name, map);
}

TEST_F(ForeignData, ASavedGameIsLoadedWithoutTheUnitsThatAreGone) {
  const fs::path file = folder / "a.sav", units = game / "units";
  const auto add_unit = [&](const std::string& name) {
    fs::create_directories(units);
    std::ofstream{units / (name + ".fbi")}
        << "[UNITINFO]{UnitName=" + name +
               ";Objectname=armpw;ContentOrigin=independent;BMCode=1;MovementClass=FXWALK2;BuildTime=3000;}";
  };
  add_unit("newpw");
  start_skirmish();
  ASSERT_TRUE(runtime->match);
  // Looks the name up in the current match, because a type's number may change when the set of
  // units does. An unknown name gives 0.
  const auto type_of = [&](const char* name) {
    return sim::unit_spawn::find_type_index(match_content(*runtime).type_names, name);
  };
  const auto place = [&](const char* name, i32 at) {
    const auto* slot =
        runtime->match->create({.player = 0, .type = type_of(name), .place = {at << 16, 0, at << 16}, .finished = 1});
    // Index 0 stands for failure, which lets the tests below check places with a plain
    // ASSERT_TRUE.
    return slot ? slot->index : u16{0};
  };
  const u16 factory = place("armlab", 500);
  ASSERT_TRUE(factory);
  // The order matters: newpw is queued first, so it is the one on the factory's pad when the game
  // is saved, with armpw waiting behind it.
  for (const char* name : {"newpw", "armpw"})
    sim::match_runtime::issue_building_build(*runtime->match, factory, type_of(name), 1, true);
  for (int tick = 0; tick < 60; ++tick) step_match_simulation(*runtime);  // the computer player has counted the kinds

  // The same units load without a word. If newpw is gone, the game loads without it and says so.
  // With one kind more than was saved, the computer player's data no longer fits, and loading is
  // refused.
  const struct {
    bool with_saved_unit, with_other_unit;
    std::string refusal, left_out;
  } cases[] = {{true, false, "", ""},
               {false, true, "", "no longer has them: newpw\n"},
               {true, true, "the saved computer-player runtime does not fit this match", ""}};
  ASSERT_TRUE(save_match_game(*runtime, file, "", 1)) << runtime->state.status_text;
  const i32 owned = runtime->match->world.players[0].units_owned;

  start_program("Passage");
  start_benchmark_skirmish(*runtime);
  ASSERT_TRUE(runtime->match);
  constexpr i32 open_sea = 200, wading_depth = 12;
  // The carrier is of the kind that will be missing later, while its three passengers are of kinds
  // that stay. All are put at one place in open water.
  const u16 carrier = place("newpw", open_sea),
            passengers[] = {place("armpw", open_sea), place("armpw", open_sea), place("armtship", open_sea)};
  ASSERT_TRUE(carrier && passengers[0] && passengers[1] && passengers[2]);
  for (const u16 unit : passengers) {
    sim::match_runtime::set_carry_link(*runtime->match, unit, carrier, -1, 0);
    // Lifts the passengers 50 above where they were created, so that loading has to bring them
    // down once their carrier is gone.
    runtime->match->state.units[unit].y += 50 << 16;  // it flies
  }
  ASSERT_TRUE(save_match_game(*runtime, folder / "carried.sav", "", 1)) << runtime->state.status_text;
  for (const auto& c : cases) {
    // Removes all loose units before the ones of this case are written, so that nothing is left
    // over from the case before.
    fs::remove_all(units);
    if (c.with_saved_unit) add_unit("newpw");
    if (c.with_other_unit) add_unit("other");
    start_program();
    // The capture begins after start_program, so that only what loading says is compared.
    testing::internal::CaptureStderr();
    EXPECT_EQ(load_saved_game(*runtime, file), c.refusal.empty()) << runtime->state.status_text;
    // An empty string is found in any text, so this checks only the case that names a missing
    // unit.
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(c.left_out));
    EXPECT_THAT(runtime->state.status_text, HasSubstr(c.refusal));
    if (!runtime->match) continue;
    const Player& player = runtime->match->world.players[0];
    // The unfinished newpw in the factory is the one unit that goes, hence one less.
    EXPECT_EQ(player.units_owned, c.left_out.empty() ? owned : owned - 1);
    const std::span<const Unit> all = runtime->match->state.units;
    // No unit may turn into the new kind by taking over its number. Empty slots have type 0, and
    // so has "other" where it doesn't exist, so they are let through first.
    for (const Unit& unit : all) EXPECT_TRUE(!unit.type_index || unit.type_index != type_of("other"));
    if (c.left_out.empty()) continue;
    // Long enough for the factory to go on with its queue and finish the armpw behind the unit
    // that was left out.
    for (int tick = 0; tick < 1000; ++tick) step_match_simulation(*runtime);
    EXPECT_TRUE(std::ranges::any_of(all, [&](const Unit& unit) {
      return unit.type_index == type_of("armpw") && unit.finished();
    })) << "the factory is blocked by what it was building";
    ASSERT_TRUE(load_saved_game(*runtime, folder / "carried.sav")) << runtime->state.status_text;
    const auto& loaded = runtime->match->state.units;
    for (const u16 unit : passengers) {
      const Unit& left = loaded[unit];
      EXPECT_TRUE(left.carried_by == no_unit && !(left.state_flags & unit_state::carried_inside));
      const UnitDef& type = runtime->match->state.unit_defs[left.type_index];
      const i32 sea = runtime->match->world.sea_level;
      const i32 ground = runtime->match->sample_terrain_height(left.x, left.z);
      // A floating unit lies its waterline below sea level, any other stands on the ground. The
      // next check allows that ground to be at most 12 under water, so walkers have to be moved
      // out of the open sea.
      EXPECT_EQ(left.y >> 16, type.unit_flags & unit_flag_floater ? sea - type.waterline : ground) << type.unit_name;
      EXPECT_GE(left.y >> 16, sea - wading_depth) << type.unit_name << " is on the bottom of the sea";
    }
    EXPECT_FALSE(loaded[passengers[0]].place() == loaded[passengers[1]].place()) << "they stand in one place";
  }
}

TEST_F(ForeignData, AMissionsOddWordsDoNotKeepItFromStarting) {
  change("maps/AC01.ota", [](std::string& text) {
    // Gives the first unit of player 2 in each units section to player 3, whom the mission doesn't
    // have. The start is to say so and go on.
    for (std::size_t at = 0; (at = text.find("[units]", at)) != text.npos; ++at) {  // one for each difficulty
      text.replace(text.find("Player=2", at), 8, "Player=3");
    }
    text.replace(text.find("maxunits=200"), 12, "maxunits=0");
  });
  // Puts an entry without a value at the head of the first feature, which must not keep the map
  // from loading.
  change("features/all worlds/fxfeatures.tdf",
         [](std::string& text) { text.replace(text.find('{') + 1, 0, "featuredead=;"); });
  start_program();
  discover_campaigns(*runtime);
  testing::internal::CaptureStderr();
  start_campaign_mission(*runtime);
  EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("Player number 3 invalid"));
  ASSERT_TRUE(runtime->match) << runtime->state.status_text;
  // A maximum of 0 isn't taken at its word but gives 250 units, and the 9999 below is held to
  // 6553.
  EXPECT_EQ(runtime->match->world.units_per_player, 250);
  // The store was made anew by start_program and so reads the loose copy, which has maxunits=0 by
  // now. The mission start reads the map again, without another start of the program.
  replace("maps/AC01.ota", "maxunits=0", "maxunits=9999");
  start_campaign_mission(*runtime);
  ASSERT_TRUE(runtime->match) << runtime->state.status_text;
  EXPECT_EQ(runtime->match->world.units_per_player, 6553);
}

TEST_F(ForeignData, AMissionIsWonThoughItsGoalsHaveBlanksOrNoValue) {
  // One goal that can be met, with blanks around its value, and two without a value. The empty
  // ones must not count as goals still open, or the mission could never be won.
  replace("maps/AC01.ota", "KillEnemyCommander=1;", "BuildUnitType= ARMPW ; KillAllOfType=; KillUnitType= ;");
  start_program();
  discover_campaigns(*runtime);
  start_campaign_mission(*runtime);
  ASSERT_TRUE(runtime->match) << runtime->state.status_text;
  for (int tick = 0; tick < 300; ++tick) step_match_simulation(*runtime);  // there is an ARMPW from the start
  EXPECT_EQ(runtime->match->contest->outcome, 1);
}

TEST_F(ForeignData, ADamagedMapDoesNotKeepTheProgramFromStarting) {
  // They sort first of all maps.
  const std::vector<u8> description = assets->read("maps/mesa.ota").bytes;
  fs::create_directories(game / "maps");
  // Each stands for one fault, all made from one good description: aaa has no terrain file, aab
  // has a description where its terrain should be, and aac breaks off after 40 bytes.
  for (const char* name : {"aaa.ota", "aab.ota", "aab.tnt", "aac.ota"}) {
    std::ofstream{game / "maps" / name, std::ios::binary}.write(reinterpret_cast<const char*>(description.data()),
                                                                name[2] == 'c' ? 40 : std::ssize(description));
  }
  testing::internal::CaptureStderr();
  start_program("");
  const std::string told = testing::internal::GetCapturedStderr();
  for (const char* line :
       {"aaa.ota: there is no aaa.tnt", "maps/aab: cannot parse selected map terrain", "aac.ota: "}) {
    EXPECT_THAT(told, HasSubstr(line));
  }
  // No map was preferred, so the program had to pass over the three damaged ones and settle on one
  // that it can read.
  EXPECT_EQ(selected_map(*runtime).name, "Embar Plateau");
}

TEST_F(ForeignData, AModMakesRoomForTheCategoriesOfMoreUnits) {
  profile = std::make_shared<data::mod_profile::ModProfile>();
  // Held at 32 in both rounds, to show that the masks follow the number of unit types instead: 32
  // types need one word of 32 bits, 1024 types need 32 words.
  profile->limits.category_mask_types = 32;
  for (const u32 types : {32u, 1024u}) {
    profile->limits.unit_types.bitset_bits = types;
    start_skirmish();
    ASSERT_TRUE(runtime->match);
    EXPECT_EQ(match_content(*runtime).categories.words, types / 32);
  }
}
