/*
 * Checks that map descriptions yield names, schemas and start positions, and that a schema is
 * picked by number of players. The schema texts are generated, so each test sets the type and
 * count of starts it needs.
 */
#include "formats/ota.h"

#include <gtest/gtest.h>

namespace zq::formats::ota {
namespace {

std::string schema(int index, const char* type, int starts) {
  std::string text = "[Schema " + std::to_string(index) + "] { Type=" + type + "; [specials] {";
  // Each ZPos of 70000 is too large on purpose and is read as 32767. The Volcano after the loop
  // must not count as a start.
  for (int i = 1; i <= starts; ++i) {
    text += "[s] { specialwhat=StartPos" + std::to_string(i) + "; XPos=" + std::to_string(i * 100) + "; ZPos=70000; }";
  }
  return text + "[v] { SpecialWhat=Volcano; } } }";
}

}  // namespace

TEST(Ota, ReadsNamesAndStartPositions) {
  const auto map = parse("[GlobalHeader] { missionname= The Pass; MissionDescription=Narrow; " +
                         schema(3, "Network 1", 2) + schema(0, "Easy", 0) + "[other] {} }");
  ASSERT_TRUE(map);
  EXPECT_EQ(map.value->mission_name, "The Pass");
  ASSERT_EQ(map.value->schemas.size(), 2u);
  // The text puts schema 3 before schema 0, but the result is ordered by index.
  const Schema& network = map.value->schemas[1];
  EXPECT_EQ(network.index, 3u);
  ASSERT_EQ(network.starts.size(), 2u);
  // Numbers count from 0, so StartPos2 becomes 1.
  EXPECT_EQ(network.starts[1].number, 1);
  EXPECT_EQ(network.starts[1].x, 200);
  EXPECT_EQ(network.starts[1].z, 32767);

  EXPECT_STREQ(parse("[Header] {}").error.message, "OTA has no GlobalHeader section");
  EXPECT_STREQ(parse(std::string((4 << 20) + 1, ' ')).error.message, "OTA input exceeds 4 MiB limit");
  EXPECT_FALSE(parse("[GlobalHeader] {"));
}

TEST(Ota, ChoosesTheSchemaThatFitsTheParty) {
  const auto map = parse("[GlobalHeader] {" + schema(0, "Medium", 8) + schema(1, "network 2", 4) +
                         schema(2, "Network 1", 2) + schema(3, "Network 3", 0) + schema(4, "Network 4", 3) + "}");
  ASSERT_TRUE(map);
  // An exact count of starts wins, as with 2, 3 and 4 players. One and five match none and get
  // schema 1; the eight starts of Medium do not help, as it is no network schema.
  const struct { u32 players, schema; } cases[] = {{0, 4}, {2, 2}, {3, 4}, {4, 1}, {5, 1}, {1, 1}};
  for (const auto& c : cases) {
    const Schema* chosen = select_multiplayer_schema(*map.value, c.players);
    ASSERT_NE(chosen, nullptr);
    EXPECT_EQ(chosen->index, c.schema) << c.players << " players";
  }
  EXPECT_EQ(select_multiplayer_schema({}, 2), nullptr);
}

}  // namespace zq::formats::ota
