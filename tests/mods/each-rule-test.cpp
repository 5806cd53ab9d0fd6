// Each rule of the mod registry, switched on alone by a mod, does what its text says.
#include <algorithm>
#include <set>

#include "data/match-rules.h"
#include "data/mods/mod-hacks.h"
#include "mods/rule-rows.h"

namespace zq::test {
namespace {

// The order of the five sources matters little to the checks but shows in the test names, which
// end in a row's place in this list.
std::vector<RuleRow> all_rows() {
  std::vector<RuleRow> rows;
  for (const auto part : {computer_player_rows, order_rows, combat_rows, match_rows, view_rows}) {
    const std::vector<RuleRow> more = part();
    rows.insert(rows.end(), more.begin(), more.end());
  }
  return rows;
}

struct EachRule : testing::TestWithParam<RuleRow> {};

}  // namespace

TEST_P(EachRule, IsSeen) {
  const RuleRow& row = GetParam();
  const Tree files = row.files ? row.files() : Tree{};
  // A fresh game for each value, gone before the next is built. That keeps one run from colouring
  // the other, and the data layout that ModdedGame sets is shared by the whole process, so two
  // games must not overlap.
  const auto seen_with = [&](const std::string& value) {
    ModdedGame game{row.rule + ": " + value, files};
    return row.seen(game);
  };
  const std::string without = seen_with("false"), with = seen_with(row.value);
  // A row that gives no words for `with` has only to show a difference. A second run with "false"
  // must then repeat the first, or the difference would prove nothing about the rule.
  if (row.with.empty()) {
    EXPECT_NE(without, with);
    EXPECT_EQ(without, seen_with("false")) << "frames differ by themselves";
  } else {
    EXPECT_EQ(without, row.without) << "without the rule";
    EXPECT_EQ(with, row.with) << "with " << row.value;
  }
}

INSTANTIATE_TEST_SUITE_P(Mods, EachRule, testing::ValuesIn(all_rows()), [](const auto& info) {
  std::string name = info.param.rule;
  // Test names take letters, digits and underscores only: "units.id-reuse-delay" becomes
  // "units_id_reuse_delay". The index keeps apart two rows of one rule.
  std::ranges::replace_if(
      name, [](char letter) { return letter == '.' || letter == '-'; }, '_');
  return name + "_" + std::to_string(info.index);
});

// Who writes a new rule finds his place here.
TEST(ModRules, AllAreSeenSomewhere) {
  std::set<std::string_view> seen{// In the battle room: room-rules-test.cpp.
                                  "setup.allow-start-with-ai", "setup.multiple-local-ai", "setup.ai-player-name-format",
                                  "teams.team-number-alliances", "teams.allied-victory-kept", "setup.commander-warp",
                                  "setup.recorder-prebuilt-base", "network.recorder-session-commands",
                                  "network.chat-extension-channel", "network.vercheck",
                                  // In tests/ui/console.
                                  "console.lostype-cheat-group",
                                  // Between machines: tests/shared.
                                  "network.vote-reject", "network.lag-guard", "network.commander-start-sync",
                                  "recorder.bm-demo-recorder", "ui.share-dialog-and-lobby-buttons",
                                  // By nobody yet.
                                  "ui.unit-voice-fixes", "setup.team-start-positions",
                                  "network.preserve-remote-player-colour", "network.host-stays-as-watcher"};
  // The set holds views, so the rows need a name of their own to outlive the lookups below.
  const std::vector<RuleRow> rows = all_rows();
  for (const RuleRow& row : rows) seen.insert(row.rule);
  for (const auto* rule : data::mod_profile::standard_hacks()) {
    // Rules that are not implemented, or marked idle, need no row.
    if (rule->implemented && !rule->idle) {
      EXPECT_TRUE(seen.contains(rule->name)) << rule->name;
    }
  }
}

// The mod names one unrelated rule, and the retargeting rule must be on all the same.
TEST(ModRules, OfTheGameHoldInAModThatSaysNothingOfThem) {
  ModdedGame game{"ui.whiteboard: true"};
  game.start_skirmish();
  EXPECT_TRUE(game.match().rules_view()->weapons_retarget_out_of_range.on);
}

}  // namespace zq::test
