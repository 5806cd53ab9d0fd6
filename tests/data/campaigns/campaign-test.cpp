/*
 * Writes a small game of campaigns, maps and briefings to a temporary folder and reads it back
 * through the campaign loader. A campaign file is loaded first, then one of its missions is bound
 * to a map, and the map's schema supplies units, features and start positions. Skirmish and
 * multiplayer games load a map directly, without a campaign. Messages from the loader are
 * collected in a static list, which each new Game empties. The last test needs no files and checks
 * the sorting and listing of folder entries.
 */
#include "data/campaigns/campaign.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

#include "assets/store/asset-store.h"
#include "data/campaigns/map-list.h"
#include "data/languages.h"
#include "support/places.h"

namespace zq::data::campaign {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

// Schema 0 is full, Schema 1 is empty so that leftovers from an earlier load would show, and
// Schema 2 has the two start positions that a network game needs.
constexpr const char* map_text = R"([GlobalHeader] {
  missionname=The Ford; planet=Lava; brief=ford; narration=ford.wav; UseOnlyUnits=early; glamour=bridge; maxunits=80;
  mapping=1; lineofsight=2; killmul=2.5; gravity=112; numplayers=2;
  [Schema 0] { Type=Easy; aiprofile=meek; HumanMetal=1000; ComputerEnergy=250;
    [units] { [unit0] { Unitname=ARMCOM; Ident=hero; XPos=100; ZPos=200; Angle=90; Player=0; InitialGroup=3; Immunity=1; }
              [unit1] { Unitname=CORCOM; Player=11; CreationCountdown=30; HealthPercentage=50; } }
    [features] { [feature0] { FeatureName=Tree1; XPos=4; ZPos=5; } }
    [specials] { [special0] { SpecialWhat=StartPos2; XPos=64; ZPos=96; } } }
  [Schema 1] { Type=Hard; }
  [Schema 2] { Type=Network 1; [specials] { [a] { SpecialWhat=StartPos1; } [b] { SpecialWhat=StartPos2; } } }
})";

struct Game {
  test::TemporaryFolder folder;

  // The stream is a temporary, so the file is flushed and closed by the end of the statement.
  void write(const std::filesystem::path& name, std::string_view text) {
    std::filesystem::create_directories((folder / name).parent_path());
    std::ofstream(folder / name, std::ios::binary) << text;
  }

  // Empty until the constructor has written the files, then opened on the finished folder.
  std::optional<AssetStore> store;
  CampaignFiles files;

  Game() {
    // The missions have a gap at 3, so MISSION4 is never reached. MISSION1 names a map that
    // doesn't exist, and MISSION2 names none.
    write("camps/Rescue.tdf",
          "[HEADER] {campaignside=ARM;} [MISSION0] {missionfile=ford.ota; missionname=The Ford; "
          "Germanmissionname=Die Furt;} [MISSION1] {missionfile=gone.ota;} [MISSION2] {} [MISSION4] {}");
    write("camps/any.tdf", "[HEADER] {campaignside=ALL;}");
    write("camps/core.tdf", "[HEADER] {campaignside=CORE;}");
    // Counted among the campaign files, but listed for neither side since it can't be parsed.
    write("camps/broken.tdf", "[HEADER] {");
    write("camps/v1.2 final.tdf", "[HEADER] {campaignside=CORE;}");
    write("maps/ford.ota", map_text);
    write("maps/ford.tnt", "");
    write("maps/bridge v1.2.ota", map_text);  // the list of maps leaves it out, since its terrain is missing
    write("maps/alone.ota", "[GlobalHeader] { [Schema 0] {Type=Easy;} }");
    // Its first schema is for network games, so a campaign has to pass over it to find the second.
    write("maps/from one.ota", "[GlobalHeader] { [Schema 0] {Type=Network 1;} [Schema 1] {Type=Easy;} }");
    write("maps/skirmish.ota", "[GlobalHeader] { [Schema 1] {Type=Network 1;} }");
    write("maps/broken.ota", "[GlobalHeader");
    write("camps/briefs/ford.txt", "Hold the ford.");
    write("camps/briefs-German/ford.txt", "Haltet die Furt.");
    // Differs from the plain map in its planet, which shows which of the two was read.
    write("maps-German/ford.ota",
          "[GlobalHeader] { planet=Lavawelt; [Schema 0] { Type=Network 1; [specials] { "
          "[a] { SpecialWhat=StartPos1; } [b] { SpecialWhat=StartPos2; } } } }");
    store.emplace(folder.path(), 1000);
    files = campaign_asset_files(*store);
    // The hook is a plain function pointer, so the lambda can capture nothing and the texts go to
    // a static list.
    files.message = [](void*, const char* text) { heard().emplace_back(text); };
    heard().clear();
  }

  // The hooks' context is the store.
  static std::vector<std::string>& heard() {
    static std::vector<std::string> texts;
    return texts;
  }
};

}  // namespace

TEST(Campaign, ListsItsSideAndItsMissions) {
  Game game;
  // The order ignores case: by bytes, "Rescue" would come before "any". A campaign for ALL appears
  // under both sides.
  EXPECT_THAT(campaign_load_names(game.files, "ARM"), ElementsAre("any", "Rescue"));
  EXPECT_THAT(campaign_load_names(game.files, "CORE"), ElementsAre("any", "core", "v1.2 final"));
  // Rescue, any, core, broken and v1.2 final: the count takes in files that no side lists.
  EXPECT_EQ(campaign_count_files(game.files), 5);

  CampaignFile file;
  campaign_file_construct(file, SessionKind::campaign, {});
  CampaignEnv env;
  env.files = &game.files;
  EXPECT_FALSE(campaign_load_file(file, env, "none"));
  EXPECT_THAT(Game::heard(), ElementsAre("The requested campaign file, none, does not exist."));
  EXPECT_EQ(campaign_name_if_loaded(&file), nullptr);

  ASSERT_TRUE(campaign_load_file(file, env, "rescue"));
  EXPECT_EQ(campaign_count_missions(file), 3);
  // The number is that of the mission looked for, not of the one before it: 2 is the last of the
  // three missions, and 3 falls in the gap.
  EXPECT_TRUE(campaign_has_next_mission(file, 2));
  EXPECT_FALSE(campaign_has_next_mission(file, 3));
  EXPECT_EQ(campaign_mission_file(file, 0), "ford.ota");
  EXPECT_EQ(campaign_mission_file(file, 2), std::nullopt);
  // The first title comes from Germanmissionname. The other two missions have no name in any
  // language and get the placeholder.
  EXPECT_THAT(campaign_load_mission_titles(file, "German"),
              ElementsAre("Die Furt", "Error -- Unnamed Mission", "Error -- Unnamed Mission"));
}

TEST(Campaign, BindsAMissionWithAllThatItsMapSays) {
  Game game;
  CampaignFile file;
  campaign_file_construct(file, SessionKind::campaign, {});
  CampaignEnv env{&game.files, nullptr, 0, 0, {}};
  ASSERT_TRUE(campaign_load_file(file, env, "Rescue"));
  ASSERT_TRUE(campaign_bind_mission(file, env, 0));
  EXPECT_EQ(campaign_mission_name(&file), "The Ford");
  EXPECT_EQ(campaign_planet(&file), "Lava");
  EXPECT_EQ(*campaign_briefing_text(&file), "Hold the ford.");
  // The loader puts its own extension in capitals on the name, whether the map gave none, as here,
  // or a lower-case one, as with ford.wav.
  EXPECT_EQ(*campaign_path(&file, CampaignPath::terrain), "maps/ford.TNT");
  EXPECT_EQ(*campaign_path(&file, CampaignPath::narration), "camps/briefs/ford.WAV");
  EXPECT_EQ(*campaign_path(&file, CampaignPath::use_only_units), "camps/useonly/early.TDF");
  EXPECT_EQ(*campaign_path(&file, CampaignPath::computer_profile), "ai/meek.TXT");
  EXPECT_EQ(campaign_path(&file, CampaignPath::glamour_sound), nullptr);
  EXPECT_EQ(file.schema_name, "Schema 0");
  // Index 0 holds the human's resources and index 1 the computer's.
  EXPECT_EQ(file.metal[0], 1000);
  EXPECT_EQ(file.energy[1], 250);
  EXPECT_EQ(file.unit_limit, 80);
  EXPECT_EQ(file.kill_multiplier, 2.5f);
  i32 rules[4];
  campaign_session_record(file, rules);
  EXPECT_THAT(rules, ElementsAre(0, 1, 2, 1));

  ASSERT_EQ(file.units.size(), 2u);
  // Unit positions are 16.16 fixed point, so 100 becomes 6553600.
  EXPECT_EQ(file.units[0].x, 100 << 16);
  // A full turn is 65536, so 90 degrees is 90 * 65536 / 360 = 16384.
  EXPECT_EQ(file.units[0].angle, 16384);
  // Player 0 in the map reads back as 1, while the 11 of the second unit stays 11.
  EXPECT_EQ(file.units[0].player, 1);
  // The initial group, 3, shares this field with the flags.
  EXPECT_EQ(file.units[0].unit_flags, 3 | mission_unit_immune);
  // The first unit gives no HealthPercentage, so it starts at full health.
  EXPECT_EQ(file.units[0].health_percent, 100);
  EXPECT_EQ(file.units[1].player, 11);
  EXPECT_EQ(file.units[1].creation_countdown, 30);
  ASSERT_EQ(file.starts.size(), 1u);
  // StartPos2 becomes number 1, counted from zero. Its coordinates stay whole map units, unlike
  // those of the units.
  EXPECT_EQ(file.starts[0].number, 1);
  EXPECT_EQ(file.starts[0].z, 96);
  ASSERT_EQ(file.features.size(), 1u);
  EXPECT_EQ(file.features[0].name, "Tree1");

  env.difficulty = 2;
  // No schema here matches difficulty 2, so the load falls back to the Easy one instead of
  // failing.
  ASSERT_TRUE(campaign_load_mission_info(file, env, "from one.ota"));
  EXPECT_EQ(file.schema_name, "Schema 1");
  // A campaign accepts even a map whose sole schema is for network games. A skirmish is stricter
  // and refuses one with just an Easy schema.
  EXPECT_TRUE(campaign_load_mission_info(file, env, "skirmish.ota"));
  // The mission is found by its title, whatever the case. Difficulty 2 now picks the Hard schema,
  // which has no units.
  ASSERT_TRUE(campaign_select_mission(file, env, "the ford"));
  EXPECT_EQ(file.schema_name, "Schema 1");
  EXPECT_THAT(file.units, IsEmpty()) << "nothing is left of the schema before";
  // Mission 1 names the missing map, so the advance fails and the index checked below stays at 0.
  EXPECT_FALSE(campaign_advance_next_mission(file, env));
  EXPECT_THAT(Game::heard(), ElementsAre("The map description maps/gone.OTA does not exist."));
  EXPECT_EQ(campaign_mission_index(&file), 0);
}

TEST(Campaign, SkirmishesTakeTheSchemaOfTheirPlayers) {
  Game game;
  CampaignFile file;
  file.kind = SessionKind::skirmish;
  const CampaignEnv env{&game.files, nullptr, 0, 2, {}};
  ASSERT_TRUE(campaign_load_mission_info(file, env, "ford"));
  EXPECT_EQ(file.schema_name, "Schema 2");
  EXPECT_EQ(file.starts.size(), 2u);
  // Schema 2 names no aiprofile, so the default one is used.
  EXPECT_EQ(*campaign_path(&file, CampaignPath::computer_profile), "ai/Default.TXT");
  for (const SessionKind kind : {SessionKind::skirmish, SessionKind::campaign}) {
    file.kind = kind;
    EXPECT_TRUE(campaign_load_mission_info(file, env, "bridge v1.2")) << "a dot is no extension";
  }
  // The kind is still campaign here, left over from the loop. The same name is refused for a
  // skirmish at the end of these checks.
  EXPECT_TRUE(campaign_load_mission_info(file, env, "ford.ufo")) << "a mission may be named after its archive";
  // The name comes from the file and not from the map's missionname, which is "The Ford".
  EXPECT_EQ(file.mission_name, "ford");
  file.kind = SessionKind::skirmish;
  EXPECT_FALSE(campaign_load_mission_info(file, env, "alone"));
  EXPECT_FALSE(campaign_load_mission_info(file, env, "broken"));
  // Being the first message heard, it also shows that the successful loads above were silent.
  EXPECT_EQ(Game::heard()[0], "The map description maps/alone.OTA has no schema for this kind of game.");
  EXPECT_FALSE(campaign_load_mission_info(file, env, "ford.ufo"));

  std::string cursors;
  const MapScanHost host{&cursors,
                         [](void* user, i32 cursor) { *static_cast<std::string*>(user) += std::to_string(cursor); }};
  MapList maps;
  // "from one" and "skirmish" have network schemas too, but no terrain file was written for them.
  EXPECT_THAT(map_build_multiplayer_list(maps, game.files, host, false), ElementsAre("ford"));
  map_build_multiplayer_list(maps, game.files, host, false);
  // The digits come from a single scan. A second one would have appended its cursors and made the
  // text longer.
  EXPECT_EQ(cursors, "2019") << "the list is kept";
}

TEST(Campaign, FilesOfTheLanguageComeFirst) {
  // The hooks are global, so they are cleared at the end of the test to keep German from reaching
  // other tests.
  languages::set_translation_hooks({nullptr, nullptr, [](void*) { return "German"; }});
  Game game;
  // The German folder is chosen because it holds this file. The next path has no German
  // counterpart and stays plain, and its dot belongs to a folder, so nothing is cut off.
  EXPECT_EQ(build_variant_path(&game.files, "camps/briefs", "ford.x", "TXT"), "camps/briefs-German/ford.TXT");
  EXPECT_EQ(build_variant_path(&game.files, "camps", "a.b/c", "TDF"), "camps/a.b/c.TDF");
  EXPECT_EQ(build_variant_path(nullptr, "camps", "", "TDF"), "");

  const CampaignEnv env{&game.files, nullptr, 0, 0, {}};
  // A skirmish reads the translated map, while a multiplayer game takes the plain one even under
  // the same language.
  for (const auto& [kind, planet] :
       {std::pair{SessionKind::skirmish, "Lavawelt"}, {SessionKind::multiplayer, "Lava"}}) {
    CampaignFile file;
    campaign_file_construct(file, kind, env);
    ASSERT_TRUE(campaign_load_mission_info(file, env, "ford"));
    EXPECT_EQ(file.planet, planet) << "machines of all languages compare the same";
  }
  languages::set_translation_hooks({});
}

TEST(FolderLists, SortWithoutRegardToCase) {
  // Names with a leading backslash sort before the rest. "B" and "b" compare equal and keep their
  // order, which the paired 4 and 5 confirm.
  std::vector<std::string> names = {"\\b", "\\A", "c", "B", "b", "a"}, paired = {"1", "2", "3", "4", "5", "6"};
  sort_paired_lists(names, &paired);
  EXPECT_THAT(names, ElementsAre("\\A", "\\b", "a", "B", "b", "c"));
  EXPECT_THAT(paired, ElementsAre("2", "1", "6", "4", "5", "3"));
  // With keys given, they alone decide the order: "\\b" has key 0 and comes first, "a" has key 5
  // and comes last.
  const std::vector<i32> keys = {1, 0, 5, 4, 3, 2};
  sort_paired_lists(names, nullptr, &keys);
  EXPECT_THAT(names, ElementsAre("\\b", "\\A", "c", "b", "B", "a"));

  // This finder ignores the pattern and reports every record, so whatever is missing from the
  // results was dropped by the listing itself.
  const DirectoryFind find{nullptr, [](void*, const char*, void (*found)(void*, const FindRecord&), void* to) {
                             found(to, {0, 5, 0, "old.sav"});
                             found(to, {folder_attribute, 9, 0, "folder"});
                             found(to, {0, 7, 0, "new.sav"});
                             found(to, {0, 7, 0, ".hidden"});
                           }};
  // The folder has the highest time, 9, but is left out, as is the name with a leading dot. Of the
  // rest, 7 comes before 5, and the extensions are cut off.
  EXPECT_THAT(list_directory_entries(find, "*.sav", false, true, ListSort::newest_first), ElementsAre("new", "old"));
  EXPECT_THAT(list_directory_entries(find, "*", true, false, ListSort::none),
              ElementsAre("old.sav", "folder", "new.sav"));
}

}  // namespace zq::data::campaign
