// Observations: what a client is told of a match, and what the fog keeps from it.
#include <gtest/gtest.h>

#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match-teardown.h"
#include "steered-program.h"

namespace zq::test {
namespace {

// Changes the match directly, by removing and hurting units, and then asks through the client. The
// tests compare what happened with what the client is told.
struct ControlObservations : testing::Test, SteeredProgram {
  ControlObservations() { start(); }

  // The code of the refusal, or an empty string when the unit is disclosed.
  std::string refusal(const std::string& unit_handle) {
    return client->call("units.get", filled(R"({"handle":%})", unit_handle)).code;
  }
  void remove(u16 slot) { teardown_dead_unit(match(), match().slots[slot]); }
  void hurt(u16 slot, u16 by) { apply_damage_event(match(), match().slots[slot], &match().slots[by], 10, 1, 0); }

  // The answers to all that can be asked of the units, and of the square of 64 cells at `x`, `z`.
  std::string everything(i32 x, i32 z, u16 slot) {
    // Cells are 16 world units wide, so adding 512 to the corner gives the middle of the 64-cell
    // square.
    const std::string cells = filled(R"({"x":%,"z":%,"width":64,"height":64,"type_id":%})", x, z, type("ARMPW"));
    const std::string site =
        filled(R"({"point":{"x":%,"z":%},"type_id":%})", x * 16 + 512, z * 16 + 512, type("ARMMEX"));
    // The handle is put together by hand, as a client could guess it, and does not depend on
    // whether the slot is in use.
    const std::string guess = filled(R"({"handle":{"slot":%,"generation":1}})", slot);
    const std::pair<const char*, std::string> questions[] = {
        {"units.list", "{}"},      {"events.poll", "{}"},     {"objectives.list", "{}"}, {"catalog.units", "{}"},
        {"session.state", "{}"},   {"units.get", guess},      {"units.orders", guess},   {"world.region", cells},
        {"world.movement", cells}, {"world.features", cells}, {"world.build_site", site}};
    std::string answers;
    for (const auto& [method, params] : questions) {
      // Refusals are expected among these, and their codes go into the text too: a code that
      // changed with a hidden unit would give it away.
      const Result answer = client->call(method, params);
      answers += answer.code + json_at(answer.value) + '\n';
    }
    return answers;
  }
};

TEST_F(ControlObservations, DoNotChangeWithWhatHappensOutOfSight) {
  const u16 scout = add(0, "ARMPW", 1024, 2048);  // maps the land there
  // Time for the scout's surroundings to be mapped. After its removal more ticks pass, so that the
  // land is mapped but no longer seen.
  tick(40);
  remove(scout);
  tick(200);
  // The slots before this one are filled, so that the next enemy unit lands exactly in the slot
  // whose handle is guessed. The answers can then be compared with the slot empty and in use.
  const u16 next_enemy = match().world.players[1].first_unit + 10;
  while (!lives(unit(next_enemy - 1))) add(1, "CORMEX", 3300 + 64 * match().world.players[1].units_owned % 640, 2800);

  // Two squares: the middle of the first is cell 64, 128, or 1024, 2048 in the world, where the
  // scout stood. The other, around 3072, 1024, was never mapped.
  for (const auto& [x, z, mapped] : {std::tuple{32, 96, "true"}, {160, 32, "false"}}) {
    const Node cell =
        at(client->ask("world.region", filled(R"({"x":%,"z":%,"width":1,"height":1})", x + 32, z + 32)), "cells.0");
    ASSERT_EQ(json_at(cell, "mapped"), mapped);
    ASSERT_EQ(json_at(cell, "visible"), "false");
    // Height is told only for mapped ground and is null elsewhere.
    EXPECT_EQ(json_at(cell, "height") != "null", json_at(cell, "mapped") == "true");

    // Taken before anything is placed. No tick() follows until the last comparison, so a
    // difference could only come from the hidden units.
    const std::string before = everything(x, z, next_enemy);
    const u16 hidden = add(1, "CORSOLAR", x * 16 + 512, z * 16 + 512);
    ASSERT_EQ(hidden, next_enemy);
    // Damage could give the unit away through an event, so it is hurt as well as placed.
    hurt(hidden, commander);
    // Compared as a truth value, so a failure does not print two very long texts.
    EXPECT_TRUE(everything(x, z, next_enemy) == before) << "while it stands at " << x;
    const u16 walker = add(1, "CORAK", x * 16 + 416, z * 16 + 512);
    spawn_corpse(match(), match().slots[walker], 1, false);
    remove(walker);
    // Frees the slot again, so that the next round gets the same one.
    remove(hidden);
    EXPECT_TRUE(everything(x, z, next_enemy) == before) << "when a wreck lies at " << x;
  }
}

TEST_F(ControlObservations, TellOfEnemiesOnlyAsMuchAsIsSeen) {
  // The first enemy is within sight. The second is farther off and is known only through the radar
  // added below.
  const u16 seen = add(1, "CORSOLAR", 1224, 1024), blip = add(1, "CORMEX", 1640, 1032);
  const std::string seen_handle = handle(seen);
  add(0, "FXARADR", 700, 700);
  tick(65);
  const Node list = client->ask("units.list", R"({"ownership":"visible"})");
  // Only the enemy in sight counts as a unit; the radar contact is listed apart.
  EXPECT_EQ(integer_at(list, "total"), 1);
  EXPECT_EQ(text_at(list, "units.0.relationship"), "enemy");
  // Of an enemy's state just two members are disclosed.
  EXPECT_EQ(at(list, "units.0.state").items.size(), 2u);
  EXPECT_EQ(json_at(about("units.orders", seen)), R"({"orders":null,"reason":"not_disclosed"})");
  // The contact is given 8 units off on each axis from the 1640, 1032 where it was placed, without
  // type or handle.
  const char* contacts =
      R"([{"contact_id":1,"position":{"x":1648,"z":1040},"approximate":true,"type_id":null,"reason":"radar_only"}])";
  EXPECT_EQ(json_at(list, "contacts"), contacts);
  EXPECT_EQ(json_at(client->ask("units.list"), "contacts"), contacts);
  // Contacts are no property of the player, so a list of owned units leaves them out.
  EXPECT_EQ(json_at(client->ask("units.list", R"({"ownership":"owned"})"), "contacts"), "[]");

  // Marks the end of the events so far, so that the poll below returns only the two hits.
  const i64 cursor = integer_at(client->ask("events.poll"), "next_sequence");
  hurt(commander, blip);
  hurt(commander, seen);
  const Node events = at(client->ask("events.poll", filled(R"({"after":%})", cursor)), "events");
  // The hit is reported but not who dealt it, because the attacker is only a radar contact. The
  // next event names its source, which is in sight.
  EXPECT_EQ(json_at(events, "0.source"), "null");
  EXPECT_EQ(json_at(events, "1.source"), seen_handle);

  // The move comes first so that the attack waits behind it while the commander walks out of sight
  // of its target.
  ASSERT_FALSE(order("move", commander, R"("point":{"x":500,"z":3000})").failed());
  ASSERT_FALSE(order("attack", commander, R"("append":true,"target":)" + seen_handle).failed());
  // The order goes to ground the player cannot see, so its height is withheld.
  EXPECT_EQ(json_at(about("units.orders", commander), "orders.0.point.y"), "null");
  EXPECT_EQ(json_at(about("units.orders", commander), "orders.1.target"), seen_handle);
  ASSERT_TRUE(comes_true([&] { return !unit_visible(match(), 0, unit(seen)); }));
  EXPECT_EQ(refusal(seen_handle), "fog");
  // The order itself stays listed, but target and point are withdrawn once the enemy is out of
  // sight, or the order could be used to track it.
  const Node attack = at(about("units.orders", commander), "orders.1");
  // Three values strung together: target null, point null, and the reason.
  EXPECT_EQ(json_at(attack, "target") + json_at(attack, "point") + text_at(attack, "target_reason"), "nullnullfog");
}

TEST_F(ControlObservations, RefuseTheHandleOfAnEarlierLifetime) {
  for (const u8 player : {0, 1}) {
    const u16 slot = add(player, "CORSOLAR", 1224, 1024 + 100 * player);
    const std::string first = handle(slot);
    remove(slot);
    // Of its own unit the player may know that it is gone. Of an enemy's it learns only that
    // nothing is seen, since a stale handle would reveal the death.
    EXPECT_EQ(refusal(first), player == 0 ? "stale_handle" : "fog");
    // The new unit must take the same slot, so that only the generation tells the two lifetimes
    // apart.
    ASSERT_EQ(add(player, "CORSOLAR", 1224, 1024 + 100 * player), slot);
    // Now that a unit is visible in the slot, the old handle is called stale for an enemy too.
    EXPECT_EQ(refusal(first), "stale_handle");
    EXPECT_EQ(integer_at(about("units.get", slot), "handle.generation"), 2);
  }
  // When the match is viewed as the other player, the queries are refused altogether.
  match().world.viewing_player = 1;
  for (const char* method : {"units.list", "catalog.units"})
    EXPECT_EQ(client->call(method).code, "unsupported_viewpoint");
}

TEST_F(ControlObservations, NumberEventsAndPassThemOn) {
  // Counts the calls to a hook placed behind the control's own, which must hand each event on.
  int heard = 0;
  *local_control_downstream_hooks(*runtime) = {
      .user = &heard, .unit_created = [](void* user, World&, u16) { ++*static_cast<int*>(user); }};
  // Each round makes two events, so 4098 follow the commander's creation and the last is number
  // 4099.
  for (int i = 0; i < 2049; ++i) remove(add(0, "ARMPW", 1200, 1200));
  EXPECT_EQ(heard, 2049);

  const Node first = client->ask("events.poll", R"({"limit":2})");
  // The earliest event kept is 4, so 4096 of the 4099 remain and the gap is reported. Events 2 and
  // 3 were the first runner's, which is why number 4 already shows slot 2 in generation 2.
  // Truncated says that more events follow the two returned.
  EXPECT_EQ(json_at(first), filled(R"({"events":[{"sequence":4,"tick":0,"kind":"unit_created","handle":%},)"
                                   R"({"sequence":5,"tick":0,"kind":"unit_died","handle":%}],)"
                                   R"("earliest_sequence":4,"next_sequence":5,"gap":true,"truncated":true})",
                                   R"({"slot":2,"generation":2})", R"({"slot":2,"generation":2})"));
  // Asking after the last event gives an empty list with the cursor unchanged and no gap.
  EXPECT_EQ(json_at(client->ask("events.poll", R"({"after":4099})")),
            R"({"events":[],"earliest_sequence":4,"next_sequence":4099,"gap":false,"truncated":false})");
  EXPECT_EQ(client->call("events.poll", R"({"limit":257})").code, "invalid_params");
}

TEST_F(ControlObservations, ComeInPages) {
  // With the commander this makes five units, the total in every page below.
  for (int i = 0; i < 4; ++i) add(0, "ARMPW", 1100 + 40 * i, 1100);
  const auto page = [&](const char* params) {
    const Node list = client->ask("units.list", params);
    // Size, next offset and total in one text. The next offset is null on the last page.
    return filled("% % %", at(list, "units").items.size(), json_at(list, "next_offset"), json_at(list, "total"));
  };
  EXPECT_EQ(page(R"({"limit":2})"), "2 2 5");
  EXPECT_EQ(page(R"({"offset":3,"limit":2})"), "2 null 5");
  // An offset past the end is an empty page and not an error.
  EXPECT_EQ(page(R"({"offset":999999999999999999})"), "0 null 5");
  // The region of 65 by 64 cells exceeds the 64 by 64 that is accepted elsewhere. Features from
  // cell 250 with width 7 would reach 257 on a map 256 cells wide. The movement query lacks its
  // type_id.
  const std::pair<const char*, const char*> refused[] = {{"units.list", R"({"limit":0})"},
                                                         {"units.list", R"({"ownership":1})"},
                                                         {"catalog.units", R"({"offset":1.5})"},
                                                         {"world.region", R"({"x":0,"z":0,"width":65,"height":64})"},
                                                         {"world.features", R"({"x":250,"z":0,"width":7,"height":1})"},
                                                         {"world.movement", R"({"x":0,"z":0,"width":1,"height":1})"}};
  for (const auto& [method, params] : refused) EXPECT_EQ(client->call(method, params).code, "invalid_params") << params;
  EXPECT_EQ(client->call("units.dance").code, "unknown_method");
}

TEST_F(ControlObservations, DescribeTypesGroundAndObjectives) {
  const auto record = [&](const char* key) {
    // Types are numbered from 1 and offsets from 0, hence the subtraction.
    return at(client->ask("catalog.units", filled(R"({"offset":%,"limit":1})", type(key) - 1)), "units.0");
  };
  const Node lab = record("ARMLAB");
  EXPECT_EQ(json_at(lab, "cost"), R"({"metal":300,"energy":600,"build_time":3000})");
  EXPECT_EQ(json_at(lab, "capabilities.factory") + json_at(lab, "weapons"), "true[0,0,0]");
  EXPECT_EQ(integer_at(lab, "build_menu.0"), type("ARMPW"));
  EXPECT_EQ(json_at(record("FXASILO"), "stockpile_slots"), "[0]");

  // Stands over cell 70, whose corner is at 1120, 1024, and so blocks it.
  add(0, "ARMSOLAR", 1128, 1032);
  const auto passable = [&](i32 x, const char* key) {
    const Node cell =
        at(client->ask("world.movement", filled(R"({"x":%,"z":64,"width":1,"height":1,"type_id":%})", x, type(key))),
           "cells.0");
    // Where there is no class for the cell, the reason is returned in place of the passable flag,
    // so one text covers both outcomes.
    return json_at(cell, json_at(cell, "class") == "null" ? "movement_reason" : "passable");
  };
  EXPECT_EQ(passable(58, "ARMPW"), "true");
  EXPECT_EQ(passable(70, "ARMPW"), "false");
  // Cell 200 is at x 3200, out of sight, so the query does not say whether it is passable.
  EXPECT_EQ(passable(200, "ARMPW"), R"("fog")");
  // The ground is in view, but this type has no movement class to test it with.
  EXPECT_EQ(passable(58, "ARMLAB"), R"("unavailable")");

  // Starts a mission, so nothing after this may rely on the units placed above.
  client->carry_out("session.start_mission", R"({"campaign":"arm campaign","mission":0,"difficulty":0})");
  const Node objectives = client->ask("objectives.list");
  EXPECT_EQ(text_at(objectives, "outcome") + text_at(objectives, "conditions.0.group"), "ongoingvictory");
  EXPECT_EQ(text_at(objectives, "conditions.0.kind"), "KillEnemyCommander");
}

TEST_F(ControlObservations, GiveNamesInTheGamesCodePageAsUtf8) {
  const u16 runner = add(0, "ARMPW", 1000, 1104);
  // The runner is not torn down here, so the unit and the wreck can both be asked for by name.
  spawn_corpse(match(), match().slots[runner], 1, false);
  // The names are written in the single-byte code page, where ä is E4 and É is C9. Neither is
  // valid UTF-8 as it stands, so the answers must convert them.
  for (UnitDef& definition : match().state.unit_defs) std::strcpy(definition.name, "L\xE4ufer");
  for (FeatureDef& definition : match().state.feature_defs) std::strcpy(definition.name, "\xC9pave");
  EXPECT_EQ(text_at(about("units.get", runner), "name"), "Läufer");
  const Node catalogue = client->ask("catalog.units");
  EXPECT_EQ(text_at(catalogue, "units.0.name"), "Läufer");
  EXPECT_EQ(text_at(catalogue, "units.0.build_menu_reason"), "unavailable")
      << "these are not the types that were loaded";
  EXPECT_EQ(text_at(client->ask("world.features", R"({"x":56,"z":66,"width":16,"height":8})"), "features.0.name"),
            "Épave");
}

}  // namespace
}  // namespace zq::test
