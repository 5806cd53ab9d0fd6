/*
 * Checks how feature definitions written as text become records, and how the cells of a map become
 * plots that name the feature lying on them. The catalogue tests parse small texts, load them by
 * name, and then resolve the links between features in a second pass, with a host that logs which
 * art was asked for. The map tests build a tiny map and a list of terrains, run prepare on them,
 * and compare the plot words, the metal and the list of features to draw. Covered plots are read
 * back through the offsets to their first plot. A last test steps an animation by itself.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "formats/pictures/gaf.h"
#include "formats/tnt.h"
#include "sim/orders/map/map-runtime.h"

namespace zq::sim::map_runtime {
namespace {

using ::testing::ElementsAre;

// The order of the texts counts, because the first definition of a name holds. A text that does
// not parse is reported but still added, so the test goes on.
FeatureDocuments documents(std::initializer_list<const char*> texts) {
  FeatureDocuments result;
  for (const char* text : texts) {
    formats::tdf::OwnedDocument document;
    EXPECT_TRUE(document.parse(text)) << text;
    result.add(std::move(document));
  }
  return result;
}

// Hands out numbers in the order of asking, and remembers what was asked for.
struct Art {
  std::vector<std::string> asked;
  FeatureDefHost host() {
    FeatureDefHost host;
    // The host points back to this object, so the Art must outlive each host it hands out.
    host.user = this;
    host.load_archive = [](void* user, const char* file) {
      return static_cast<Art*>(user)->note("archive " + std::string(file));
    };
    host.find_sequence = [](void* user, u32 archive, const char* name, bool once) {
      return static_cast<Art*>(user)->note(std::to_string(archive) + " " + name + (once ? " once" : ""));
    };
    host.load_model = [](void* user, const char* object) {
      return static_cast<Art*>(user)->note("model " + std::string(object));
    };
    host.find_weapon = [](void*, const char*) { return 7; };
    // The 5 is what ends up as the animation timer of a record.
    host.sequence_info = [](void*, u32, u32) { return SequenceInfo{3, 1, 5}; };
    return host;
  }
  u32 note(std::string what) {
    asked.push_back(std::move(what));
    // The size is taken after the entry is added, so numbers start at 1 and 0 stays free to mean
    // no art.
    return static_cast<u32>(asked.size());
  }
};

// The least that prepare accepts: a sequence of this name with one uncompressed frame.
formats::gaf::Archive one_mask() {
  formats::gaf::Frame frame;
  frame.width = frame.height = 1;
  frame.pixels = {1};
  return {{{"VISMASK", 0, 0, {frame}}}};
}

formats::tnt::Map map_of(u32 width, u32 height, std::initializer_list<std::pair<u32, u16>> features) {
  formats::tnt::Map map;
  map.width = width;
  map.height = height;
  map.attributes.resize(std::size_t{width} * height);
  // The first number of a pair is row times width plus column. Cells that are not listed keep the
  // empty word.
  for (const auto& [cell, feature] : features) map.attributes[cell].feature = feature;
  return map;
}

FeatureTerrain terrain(i16 x, i16 z, bool indestructible = false, f32 metal = 0) {
  FeatureTerrain result;
  result.footprint_x = x;
  result.footprint_z = z;
  result.indestructible = indestructible;
  result.metal = metal;
  // Having a model puts the feature on the list of those to draw; without any picture it would be
  // left off.
  result.object = "stone";
  result.has_object = true;
  return result;
}

std::vector<u16> words(const PreparedMap& map) {
  std::vector<u16> result;
  for (const CollisionPlot& plot : map.plots) result.push_back(plot.feature);
  return result;
}

}  // namespace

TEST(FeatureCatalogue, DefinitionsBecomeRecords) {
  const FeatureDocuments texts = documents(
      {"[Tree1] { filename=trees; seqname=stand; seqnameburn=burn; animating=1; sparktime=0.5; metal=70000; energy=-1;"
       " damage=50000; description=A very old and tall tree; burnweapon=fire; featuredead=Stump; }",
       "[TREE1] { metal=1; } [Tree2] { filename=trees; seqname=bend; autoreclaimable=0; featureburnt=tree1; }"
       "[Stump] { object=stump; blocking=3; sparktime=-0.5; } [Dragons Teeth] { object=wall; "
       "indestructible=1; flamable=1; reclaimable=1; } [Lost] { featuredead=Gone; }"});
  Art art;
  const FeatureDefHost host = art.host();
  FeatureDefTable table;
  EXPECT_EQ(*find_or_load_feature(table, texts, "tree1", &host).value, 0);
  // Names are compared without regard to case, so this finds the same record instead of loading a
  // second one.
  EXPECT_EQ(*find_or_load_feature(table, texts, "TREE1", &host).value, 0);
  EXPECT_EQ(*find_or_load_feature(table, texts, "Tree2", &host).value, 1);
  // The links are resolved after loading, because they may name features that are not in the table
  // yet. Stump is loaded here for Tree1 and becomes record 2.
  load_feature_links(table, texts, &host);
  // The archive is requested once and its number 1 serves both trees. The burn sequence is asked
  // for as one that plays once.
  EXPECT_THAT(art.asked, ElementsAre("archive trees", "1 stand", "1 burn once", "1 bend", "model stump"));

  // 70000 - 65536 = 4464. In the same way the energy of -1 wraps round to 65535.
  EXPECT_EQ(table[0].metal, 4464) << "the first document holds; only 16 bits count";
  EXPECT_EQ(table[0].energy, 65535);
  EXPECT_EQ(table[0].damage, 32'767) << "with fewer than none it would fall at the first hit";
  // Half a second is 15 ticks at 30 a second, and the sign is kept for Stump below.
  EXPECT_EQ(table[0].spark_time, 15);
  EXPECT_EQ(table[0].burn_weapon, 7);
  EXPECT_EQ(table[0].anim_timer, 5);
  // The text fills all 20 characters with no terminator, so the length has to be given.
  EXPECT_EQ(std::string(table[0].description, 20), "A very old and tall ");
  // Automatic reclaiming is on unless the text switches it off, as Tree2 does.
  EXPECT_EQ(table[0].flags, feature_flag_sprite | feature_flag_animating | feature_flag_auto_reclaimable);
  EXPECT_EQ(table[0].dead_feature, 2);
  // The second user of an archive is marked with this word and holds no archive number, so the
  // number stays with the first record alone.
  EXPECT_STREQ(table[1].gaf_file, "reuse");
  EXPECT_EQ(table[1].gaf_archive, 0u);
  EXPECT_EQ(table[1].burnt_feature, 0);
  EXPECT_EQ(table[1].dead_feature, -1);
  // Blocking is given as 3 in the text, but any such value sets just the one flag.
  EXPECT_EQ(table[2].flags, feature_flag_blocking | feature_flag_auto_reclaimable);
  EXPECT_EQ(table[2].spark_time, -15);

  ASSERT_TRUE(load_feature_def(table, texts, "DRAGONS teeth", &host));
  EXPECT_EQ(table[3].flags,
            feature_flag_no_draw_under_gray | feature_flag_indestructible | feature_flag_auto_reclaimable)
      << "what stays can neither burn out nor pay";
  ASSERT_TRUE(load_feature_def(table, texts, "Lost", &host));
  load_feature_links(table, texts, &host);
  EXPECT_EQ(table[4].dead_feature, -1) << "nobody defines what it would leave";
  // The texts hold six sections, but two of them differ only in case, which leaves five features.
  EXPECT_EQ(load_feature_catalog(texts).value->size(), 5u);
}

TEST(FeatureCatalogue, LongNamesOfSpriteFilesAreReadToTheirEnd) {
  const FeatureDocuments texts =
      documents({"[Oak] { filename=lushworld_trees_a; seqname=stand; }"
                 "[Elm] { filename=lushworld_trees_b; seqname=stand; }"});
  Art art;
  const FeatureDefHost host = art.host();
  FeatureDefTable table;
  for (const char* name : {"Oak", "Elm"}) ASSERT_TRUE(load_feature_def(table, texts, name, &host));
  // The two file names share their first 16 characters and differ in the 17th, so a name cut short
  // would find the wrong archive. The second archive gets number 3 because the first archive and
  // its sequence took 1 and 2.
  EXPECT_THAT(art.asked, ElementsAre("archive lushworld_trees_a", "1 stand", "archive lushworld_trees_b", "3 stand"));
}

TEST(FeatureCatalogue, AMapDoesWithoutTheFeaturesThatNobodyDefines) {
  formats::tnt::Map map = map_of(5, 1, {{0, 0}, {1, 1}, {2, 2}, {3, feature_word::outside}});
  for (const char* name : {"Gone", "Rock", "Lost"}) map.features.push_back({.name = name});
  const FeatureDocuments texts = documents({"[rock] { object=rock; }"});
  // The second round must change nothing: what the first one leaves is already complete.
  for (int twice = 0; twice < 2; ++twice) {
    leave_out_unknown_features(map, "maps/a.tnt", texts);
    ASSERT_EQ(map.features.size(), 1u);
    std::vector<u16> cells;
    for (const auto& cell : map.attributes) cells.push_back(cell.feature);
    constexpr u16 none = feature_word::none;
    // Rock moves from index 1 to 0, and its cell has to follow. Cells of the two unknown features
    // are emptied, while the word for outside is not an index and stays as it is.
    EXPECT_THAT(cells, ElementsAre(none, 0, none, feature_word::outside, none));
  }
}

TEST(FeatureCatalogue, FogHidesWallsAndWhatSaysSo) {
  const auto features = load_feature_catalog(
      documents({"[Rock] { object=rock; } [Ore] { nodrawundergray=1; } [DRAGONSTEETH] { nodrawundergray=0; }"}));
  // The wall is hidden by its name, even though its text says 0; Ore is hidden because its text
  // asks for it.
  const bool hidden[] = {false, true, true};
  ASSERT_EQ(features.value->size(), std::size(hidden));
  for (std::size_t i = 0; i < std::size(hidden); ++i) {
    EXPECT_EQ((*features.value)[i].terrain.no_draw_under_grey, hidden[i]) << (*features.value)[i].name;
  }
}

TEST(FeatureCatalogue, DoesWithoutArtAndEndsWhenItIsFull) {
  const FeatureDocuments texts = documents({"[rock] { filename=rocks; seqname=rock; }"});
  const FeatureDefHost nobody;
  // Both no host and a host with no callbacks set have to be accepted. The record is made all the
  // same, without an archive.
  for (const FeatureDefHost* host : {static_cast<const FeatureDefHost*>(nullptr), &nobody}) {
    FeatureDefTable table;
    ASSERT_TRUE(load_feature_def(table, texts, "rock", host));
    EXPECT_EQ(table[0].gaf_archive, 0u);
  }
  // One place is left, so the first load fills the table to 65535 and the next is refused without
  // changing its size.
  FeatureDefTable full(65'534);
  EXPECT_TRUE(load_feature_def(full, texts, "rock", nullptr));
  EXPECT_FALSE(load_feature_def(full, texts, "rock", nullptr));
  EXPECT_EQ(full.size(), 65'535u);
}

TEST(FeaturePlaces, CoveredPlotsBelongToTheFeatureAboveThem) {
  std::vector<CollisionPlot> plots(6);  // 3 x 2
  plots[1].feature = feature_word::last_feature;
  plots[2].feature = plots[5].feature = feature_word::covered;
  // In a map 3 wide, plot 5 leads back to 5 - 1 - 3 = 1, and plot 2 to 2 - 1 = 1.
  plots[2].dx = plots[5].dx = plots[5].dy = 1;
  const u16 expected[] = {feature_word::none, feature_word::last_feature, feature_word::last_feature,
                          feature_word::none, feature_word::none,         feature_word::last_feature,
                          feature_word::none};
  for (u32 i = 0; i < std::size(expected); ++i) {
    EXPECT_EQ(feature_word_at(plots, i, 3), expected[i]) << i;
    // Index 6 lies past the end and has no column and row of its own, so only the lookup by index
    // is tried with it.
    if (i == 6) break;
    const i32 column = static_cast<i32>(i % 3), row = static_cast<i32>(i / 3);
    // A shift by 20 is 16 units per plot and 16 fraction bits.
    EXPECT_EQ(feature_at_position(column << 20, row << 20, plots, 3, 2, {}), expected[i]) << i;
  }
  const auto slope = [](i32 x, i32 z) { return (x >> 16) + (z >> 16); };
  // Half the footprint is added to the first plot: x is 2 * 16 + 1 * 8 = 40 and z is 3 * 16 + 4 *
  // 8 = 80. The height is asked for at that centre, where this slope gives 40 + 80 = 120.
  EXPECT_EQ(feature_center(2, 3, 1, 4, slope), (FixedVec3{40 << 16, 120 << 16, 80 << 16}));
}

TEST(PreparedMaps, LaterFeaturesTakeThePlaceOfEarlierOnes) {
  constexpr u16 none = feature_word::none, covered = feature_word::covered;
  const std::vector<FeatureTerrain> soft = {terrain(2, 1), terrain(2, 1)};
  auto map = prepare(map_of(4, 1, {{0, 0}, {1, 1}}), 3, soft, one_mask());
  ASSERT_TRUE(map);
  // Both features want plot 1. The later one wins, and the earlier one goes as a whole, so plot 0
  // is emptied too.
  EXPECT_THAT(words(*map.value), ElementsAre(none, 1, covered, none));
  EXPECT_THAT(map.value->plot_metal, ElementsAre(3, 3, 3, 3));

  map = prepare(map_of(3, 3, {{0, 0}, {4, 1}}), 0, std::vector{terrain(2, 2), terrain(1, 1)}, one_mask());
  // The small feature lands on the far corner of the large one, which clears all four plots of the
  // large one.
  EXPECT_THAT(words(*map.value), ElementsAre(none, none, none, none, 1, none, none, none, none));

  const std::vector<FeatureTerrain> hard = {terrain(2, 1, true, 300), terrain(2, 1)};
  // An indestructible feature does not give way, so the later one is dropped instead. Its metal of
  // 300 is kept in 8 bits, 300 - 256 = 44, on both of its plots, and the map's -3 counts as 0
  // elsewhere.
  map = prepare(map_of(4, 1, {{0, 0}, {1, 1}, {3, 1}}), -3, hard, one_mask());
  EXPECT_THAT(words(*map.value), ElementsAre(0, covered, none, none)) << "the last one would leave the map";
  EXPECT_THAT(map.value->plot_metal, ElementsAre(44, 44, 0, 0));
  EXPECT_EQ(map.value->plots[1].indestructible, 1);
  EXPECT_EQ(map.value->plots[1].dx, 1);
  EXPECT_EQ(map.value->features.size(), 1u);

  FeaturePlace place;
  // Plot 1 is a covered one, so the place reported is that of the first plot, column 0, with the
  // whole footprint.
  EXPECT_EQ(feature_at_position(1 << 20, 5, map.value->plots, 4, 1, hard, &place), 0);
  EXPECT_EQ(place.column, 0);
  EXPECT_EQ(place.footprint_x, 2);
  EXPECT_EQ(feature_at_position(-1, 0, map.value->plots, 4, 1, hard), none);
  EXPECT_EQ(feature_at_position(0, 1 << 20, map.value->plots, 4, 1, hard), none);
}

TEST(PreparedMaps, HoldAsManyModelsAsAMatchCanDraw) {
  formats::tnt::Map map = map_of(2049, 1, {});
  for (auto& cell : map.attributes) cell.feature = 0;
  const auto prepared = prepare(map, 0, std::vector{terrain(1, 1)}, one_mask());
  EXPECT_EQ(prepared.value->features.size(), 2048u);
  // The feature past the limit of 2048 is missing from its plot as well, not just from the list.
  EXPECT_EQ(prepared.value->plots[2048].feature, feature_word::none);

  formats::tnt::Map renewed = map_of(2050, 1, {});
  for (auto& cell : renewed.attributes) cell.feature = 1;
  // This one is two plots wide, so the feature on cell 1 displaces it and its place on the list
  // becomes free. The 2048 places then go to cells 1 to 2048, and cell 2049 is the first left out.
  renewed.attributes[0].feature = 0;  // gives way to the next
  const auto others = prepare(renewed, 0, std::vector{terrain(2, 1), terrain(1, 1)}, one_mask());
  EXPECT_EQ(others.value->plots[2048].feature, 1);
  EXPECT_EQ(others.value->plots[2049].feature, feature_word::none);
}

TEST(PreparedMaps, ShowOnlyWhatHasAPicture) {
  const struct {
    const char *object, *file, *sequence;
    // A picture is either a model or a sprite file together with a sequence; one half of the pair
    // is not enough.
    std::size_t shown;
  } cases[] = {{"rock", "", "", 1}, {"", "trees", "oak", 1}, {"", "trees", "", 0}, {"", "", "oak", 0}};
  for (const auto& c : cases) {
    FeatureTerrain feature = terrain(1, 1);
    feature.object = c.object;
    feature.has_object = !feature.object.empty();
    feature.file_name = c.file;
    feature.sequence_name = c.sequence;
    const auto map = prepare(map_of(2, 1, {{0, 0}}), 0, std::vector{feature}, one_mask());
    EXPECT_EQ(map.value->features.size(), c.shown) << c.object << c.file << c.sequence;
    // Without a picture the feature still lies on its plot and can be found there.
    EXPECT_EQ(map.value->plots[0].feature, 0);
  }
}

TEST(PreparedMaps, SayWhatIsMissing) {
  formats::tnt::Map map = map_of(2, 2, {});
  map.attributes[3].height = 9;
  const auto good = prepare(map, 0, {}, one_mask());
  // The high value is the greatest of a plot's four corners, so the 9 in the opposite corner of
  // this 2 by 2 map reaches plot 0.
  EXPECT_EQ(good.value->plots[0].height_high, 9);
  EXPECT_EQ(good.value->plots[1].height_low, 0);
  EXPECT_EQ(prepare(map, 0, {}, {}).error.message, "VISMASKS.GAF has no vismask sequence");
  formats::gaf::Archive packed = one_mask();
  packed.sequences[0].frames[0].compressed = true;
  EXPECT_EQ(prepare(map, 0, {}, packed).error.code, 5);
  map.features.emplace_back();
  // The map now names one feature, but no terrain is passed for it, and the two lists must be
  // equally long.
  EXPECT_EQ(prepare(map, 0, {}, one_mask()).error.code, 2);
  map.attributes.pop_back();
  // The surplus feature is still there, so this also shows that the dimensions are checked first.
  EXPECT_EQ(prepare(map, 0, {}, one_mask()).error.message, "TNT attributes do not match dimensions");
}

TEST(FeatureAnimation, EndsOnTheLastFrameUnlessItLoops) {
  const u16 ticks[] = {1, 2, 1};
  u16 frame = 0, timer = 1;
  int steps = 0;
  while (step_feature_animation(frame, timer, false, ticks)) ++steps;
  // The first step moves to frame 1, which lasts 2 ticks; the second only counts down; the third
  // moves to frame 2. The fourth finds no frame after it and returns false, leaving the timer at
  // 0.
  EXPECT_EQ(steps, 3);
  EXPECT_EQ(frame, 2);
  EXPECT_EQ(timer, 0);
  // From that finished state, looping goes back to frame 0. With no frames at all there is nothing
  // to step, even when looping.
  EXPECT_TRUE(step_feature_animation(frame, timer, true, ticks));
  EXPECT_EQ(frame, 0);
  EXPECT_FALSE(step_feature_animation(frame, timer, true, {}));
}

}  // namespace zq::sim::map_runtime
