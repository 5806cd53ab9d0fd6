// Rules that hold in the battle room, as a mod's zqmod.yaml switches them on.
#include <algorithm>

#include "data/mods/mod-resolver.h"
#include "netgame/wire-rules.h"
#include "support/text-bytes.h"
#include "ui/multiplayer/hub.h"

namespace zq::ui::frontend_multiplayer {
namespace {

using Room = Hub;

// Tries each rule of the battle room twice, first as false and then with its value, and compares
// short phrases that say what was seen. A row ties the rule to a function that lets machines enter
// a simulated room, press buttons or say lines, and puts the outcome into words. The test builds a
// small mod text, resolves it and hands the match rules and wire rules to the room before the
// function runs. The functions expect an empty room, so the machines are cleared between the two
// passes.
std::string said(Hub::Machine& machine) { return testing::PrintToString(machine.chat()); }

struct RoomRow {
  std::string rule, value, without, with;
  std::string (*seen)(Room&);

  // GoogleTest finds this through the argument's type and names a failed row by its rule.
  friend void PrintTo(const RoomRow& row, std::ostream* out) { *out << row.rule; }
};

// The text ends in the two spaces that indent the next key, so that whatever follows still lies
// under "hacks".
constexpr const char* recorder = "recorder.bm-demo-recorder: true\n  network.recorder-session-commands: true\n  ";

std::string alone_with_a_computer(Room& room) {
  Hub::Machine& ada = room.enter("Ada");
  room.pass();
  ada.press("PLAYER1"), ada.press("PLAYER1");  // closed, then a computer's
  room.settle();
  ada.press("READY0");
  room.pass();
  ada.press("START");
  room.pass();
  return ada.starts ? "starts" : "waits for others";
}

std::string two_computers_of_a_guest(Room& room) {
  room.enter("Ada");
  Hub::Machine& brian = room.enter("Brian");
  room.pass();
  brian.press("PLAYER5"), brian.press("PLAYER6");
  room.settle();
  // One id is Brian's own and the rest are his computers: two ids give "1", three give "2".
  return std::to_string(brian.ids.size() - 1);
}

std::string name_of_a_computer(Room& room) {
  Hub::Machine &ada = room.enter("Ada"), &brian = room.enter("Brian");
  room.pass();
  brian.press("PLAYER5");
  room.settle();
  // Read on Ada's screen, so the name has to cross from Brian's machine. He pressed row 5, yet the
  // computer is looked for in row 2.
  return ada["PLAYER2"].text;
}

std::string dealt_teams(Room& room) {
  Hub::Machine &ada = room.enter("Ada"), &brian = room.enter("Brian");
  room.settle();
  ada.say("+randomteam 2");
  room.settle();
  // Brian's view of Ada stands for everybody, which also shows that the teams reached the other
  // machine.
  return brian.player(ada.id()).team == no_team ? "nobody has a team" : "all have teams";
}

std::string victory_of_a_loner(Room& room) {
  Hub::Machine& ada = room.enter("Ada");
  room.enter("Brian");
  room.settle();
  ada.press("TEAMICONS0");
  room.settle();
  return ada.setup(ada.id()).flags2 & setup_flag2::allied_victory ? "with allies" : "alone";
}

// Searches the whole chat, printed as text, so the answer may stand in any line and have more
// words around it.
bool answered(Room& room, const std::string& line, const char* answer) {
  Hub::Machine& ada = room.enter("Ada");
  room.pass();
  ada.say(line);
  room.pass();
  return said(ada).find(answer) != std::string::npos;
}

std::string placed_commanders(Room& room) {
  return answered(room, ".cmdwarp", "Cmd warping enabled") ? "enabled" : "no answer";
}

std::string offered_base(Room& room) { return answered(room, ".base", "base initiated") ? "offered" : "no answer"; }

std::string autopause(Room& room) {
  return answered(room, ".autopause", "Autopause enabled") ? "enabled" : "no answer";
}

// As other players' programs talk to each other.
std::string line_that_begins_with_a_zero(Room& room) {
  Hub::Machine &ada = room.enter("Ada"), &brian = room.enter("Brian");
  room.settle();
  // The length is given because a plain C string would end at its leading zero and arrive empty.
  // The record goes straight to Ada, past whatever Brian's own chat line would do with it.
  Hub::deliver(ada, brian.id(), netgame::record_bytes(netgame::chat_record(std::string_view{"\0data", 5})));
  room.pass();
  return ada.chat().empty() ? "is no chat" : "is chat";
}

std::string host_with_a_newer_game(Room& room) {
  PlayerSetupInfo host;
  // One major version above the room's own; the sum is an int and has to be narrowed again.
  host.version_major = static_cast<u8>(room.wire.version_major + 1);
  return info_version_compatible(host, room.wire.version_major, room.wire) ? "may be joined" : "may not";
}

// The value is pasted behind the rule's name, so it may be a YAML mapping as well as "true".
const RoomRow rows[] = {
    {"setup.allow-start-with-ai", "true", "waits for others", "starts", alone_with_a_computer},
    {"setup.multiple-local-ai", "true", "1", "2", two_computers_of_a_guest},
    {"setup.ai-player-name-format", "{format: \"%s's robot\"}", "AI:Brian", "Brian's robot", name_of_a_computer},
    {"teams.team-number-alliances", "true", "nobody has a team", "all have teams", dealt_teams},
    {"teams.allied-victory-kept", "true", "alone", "with allies", victory_of_a_loner},
    {"setup.commander-warp", "true", "no answer", "enabled", placed_commanders},
    {"setup.recorder-prebuilt-base", "true", "no answer", "offered", offered_base},
    {"network.recorder-session-commands", "true", "no answer", "enabled", autopause},
    {"network.chat-extension-channel", "true", "is chat", "is no chat", line_that_begins_with_a_zero},
    {"network.vercheck", "true", "may be joined", "may not", host_with_a_newer_game},
};

// The fixture is the room itself, which is why the test can pass *this to a row's function and set
// rules and wire as its own members.
struct RoomRule : Hub, testing::WithParamInterface<RoomRow> {};

}  // namespace

TEST_P(RoomRule, IsSeen) {
  const RoomRow& row = GetParam();
  for (const bool on : {false, true}) {
    // The recorder text already switches on network.recorder-session-commands. The row for that
    // very rule gets the shorter text, or the key would stand there twice and be on in the pass
    // that wants it off.
    const std::string others = row.rule.starts_with("network.rec") ? "recorder.bm-demo-recorder: true\n  " : recorder;
    const std::string text = "zqmod: 1\nid: tried\nname: Tried\nversion: \"1\"\nhacks:\n  " + others + row.rule + ": " +
                             (on ? row.value : "false") + "\n";
    const auto mod = data::mod_profile::resolve_profile(test::bytes_of(text), "zqmod.yaml", {});
    ASSERT_TRUE(mod.resolution) << text;
    rules = mod.resolution->profile.match_rules;
    wire = netgame::wire_rules(&mod.resolution->profile);
    // Otherwise the second pass would find the Ada and Brian of the first still in the room.
    machines.clear(), present.clear();
    EXPECT_EQ(row.seen(*this), on ? row.with : row.without);
  }
}

INSTANTIATE_TEST_SUITE_P(Mods, RoomRule, testing::ValuesIn(rows), [](const auto& info) {
  // Test names may hold letters, digits and underscores, so "setup.commander-warp" becomes
  // "setup_commander_warp".
  std::string name = info.param.rule;
  std::ranges::replace_if(
      name, [](char letter) { return letter == '.' || letter == '-'; }, '_');
  return name;
});

}  // namespace zq::ui::frontend_multiplayer
