/*
 * Drives the message log, a ring of entries held in WorldView, and then the speed, chat, profile
 * and meteor code around it. The log tests share one fixture: a call posts into the view, and the
 * ring is read back as plain text in the order of posting. Effects outside the log, such as
 * translating or centring on a unit, go through function pointers in Hooks, where user carries a
 * pointer to the test's own variables. Time is world->game_tick, which the tests set by hand, so
 * expiry and showers are exact to the tick.
 */
#include "view/messages.h"

#include <gmock/gmock.h>

#include <cstring>
#include <string>
#include <vector>

#include "sim/rules/environment/world-environment.h"
#include "view/speed.h"
#include "view/world-view.h"

namespace zq::sim {

namespace {

// Walks from the oldest line at message_tail up to message_head, which is the next free slot.
// Equal indices mean an empty log, so a ring of 30 slots can show 29 lines at most.
std::vector<std::string> shown(const WorldView& view) {
  std::vector<std::string> lines;
  for (u16 i = view.message_tail; i != view.message_head; i = (i + 1) % 30) lines.push_back(view.messages[i].text);
  return lines;
}

struct Log : testing::Test {
  // The view holds on to *world, so world must stay declared before view: members are built in the
  // order of declaration.
  Log() : world(std::make_unique<World>()) { messages::set_log_options(view, 30, 4, 0, 0); }
  std::unique_ptr<World> world;
  WorldView view{*world};
  messages::Hooks hooks;
};

}  // namespace

TEST_F(Log, KeepsAsManyLinesAsItMay) {
  // One slot stays free to tell a full ring from an empty one, so a setting of 30 gives 29 lines
  // and 10 gives 9. A setting of 99 is held to the ring's size, and -1 still leaves room for the
  // newest line.
  for (const auto& [setting, capacity] : {std::pair{30, 29}, {99, 29}, {10, 9}, {-1, 1}}) {
    messages::clear_messages(view);
    view.line_capacity = setting;
    // Seventy posts go round the ring more than twice, so old lines must be dropped while the head
    // wraps.
    for (i32 i = 0; i < 70; ++i) messages::post_message(view, std::to_string(i).c_str(), 0, 0, 10, hooks);
    EXPECT_EQ(shown(view).size(), static_cast<std::size_t>(capacity));
    EXPECT_EQ(shown(view).back(), "69");
  }
  // The index is a slot in the ring and not an age: 29 is the last slot, and 30 yields null.
  EXPECT_STREQ(messages::message_line(view, 29), view.messages[29].text);
  EXPECT_EQ(messages::message_line(view, 30), nullptr);
}

TEST_F(Log, CutsNoCharacterInTwo) {
  // A line keeps 63 bytes at most. After 62 letters one byte is left, which is too little for any
  // whole character of two bytes or more, so such a character is dropped and 62 remain. A byte
  // that starts no valid UTF-8 sequence, like the E2 before "xyz", counts as a character by itself
  // and fills the last place.
  const std::string sixty_two(62, 'a');
  const struct {
    std::string text;
    std::size_t kept;
  } cases[] = {{sixty_two + "\xE2\x82\xAC tail", 62},
               {sixty_two + "\xC3\xA4", 62},
               {sixty_two + "bcdef", 63},
               {sixty_two + "\xE2xyz", 63},
               {sixty_two + "\xF0\x9F\x98\x80", 62},
               {sixty_two + "\xC1\xBF", 63},  // longer than it needs to be, so none
               {"short", 5}};
  for (const auto& c : cases) {
    messages::clear_messages(view);
    messages::post_message(view, c.text.c_str(), 0, 0, 10, hooks);
    EXPECT_EQ(shown(view)[0].size(), c.kept) << c.text;
  }
}

TEST_F(Log, BreaksLongNotices) {
  // A run without spaces is cut every 51 characters: 130 = 51 + 51 + 28.
  messages::post_notice(view, std::string(130, 'x').c_str(), hooks);
  // These 78 characters come back as 56 and 20. The break waits for the gap after the y run,
  // though that lies beyond 51, and two characters are not kept.
  messages::post_notice(view, ("  " + std::string(55, 'y') + " " + std::string(20, 'z')).c_str(), hooks);
  std::vector<std::size_t> sizes;
  for (const std::string& line : shown(view)) sizes.push_back(line.size());
  EXPECT_EQ(sizes, (std::vector<std::size_t>{51, 51, 28, 56, 20}));
}

TEST_F(Log, LinesExpire) {
  world->game_tick = 100;
  messages::post_message(view, "old", 0, 0, 10, hooks);
  // Posted at tick 100, the line is still held 150 ticks later and goes on the next one. The last
  // call finds an empty log and reports false.
  world->game_tick = 250;
  EXPECT_FALSE(messages::expire_oldest_message(view));
  world->game_tick = 251;
  EXPECT_TRUE(messages::expire_oldest_message(view));
  EXPECT_FALSE(messages::expire_oldest_message(view));
}

TEST_F(Log, CountsTheKillsOfWhoLeads) {
  Player bob;
  std::strcpy(bob.name, "Bob");
  messages::post_kill_lead(view, bob, 5, hooks);
  // Without a translate hook the English template is used as it is. With one, the hook gets the
  // template before the name and number are filled in, and null means that it has no translation.
  hooks.translate = [](void*, const char* text) {
    return std::strcmp(text, "%s has taken the lead with %d kills") ? nullptr : "%s: %d";
  };
  messages::post_kill_lead(view, bob, 6, hooks);
  EXPECT_THAT(shown(view), testing::ElementsAre("Bob has taken the lead with 5 kills", "Bob: 6"));
}

TEST_F(Log, FillsInWhoLeadsOnce) {
  char text[64];
  // One %s and one %d are filled and %% becomes a single percent sign; the second %s has no value
  // left and is copied as it stands.
  messages::format_kill_lead(text, sizeof text, "%s: %d%% %s", "Bob", 5);
  EXPECT_STREQ(text, "Bob: 5% %s");
  // With a size of 0 not even the terminator may be written, so the earlier text survives.
  messages::format_kill_lead(text, 0, "%s", "Eve", 0);
  EXPECT_STREQ(text, "Bob: 5% %s");
}

TEST_F(Log, TellsWhoseForcesAreGone) {
  Player& player = world->players[2];
  // With a setup_index of 3 the side decides the name, 0 for Arm and 1 for Core. With an index of
  // 0 the side of 0 is not used, and the line says Core.
  for (const auto& [setup, side] : {std::pair{3u, u8{0}}, {3u, u8{1}}, {0u, u8{0}}}) {
    player.setup_index = setup;
    world->setups[2].side = side;
    messages::post_elimination(view, player, hooks);
  }
  messages::post_departure(view, player_count, hooks);  // nobody
  EXPECT_THAT(shown(view), testing::ElementsAre("Arm forces have been obliterated", "Core forces have been obliterated",
                                                "Core forces have been obliterated"));
}

TEST_F(Log, ShowsTheUnitsOfItsLinesInTurn) {
  Unit units[4];
  // Positions have 16 fraction bits, while center_on is handed whole units, so unit 3 is reported
  // as 3.
  for (i32 i = 1; i < 4; ++i) units[i].x = i << 16, units[i].state_flags = unit_state::in_play;
  units[2].state_flags = 0;  // it has fallen since
  world->units = units;
  world->unit_count = 4;
  std::vector<i32> places;
  hooks.user = &places;
  hooks.center_on = [](void* user, i32 x, i32, bool) { static_cast<std::vector<i32>*>(user)->push_back(x); };
  // Unit 0 stands for no unit and 4 is past unit_count, so with unit 2 fallen, 1 and 3 are left to
  // visit. The third step wraps round to 1 again.
  for (const u16 unit : {0, 1, 2, 3, 4}) messages::post_message(view, "Under attack", 0, unit, 10, hooks);
  for (i32 i = 0; i < 3; ++i) messages::cycle_reported_units(view, hooks);
  EXPECT_THAT(places, testing::ElementsAre(1, 3, 1));
  const auto current = [](const MessageEntry& entry) { return entry.flags & messages::entry_flag::current; };
  // Moving on must clear the mark on the line visited before, or several would be current at once.
  EXPECT_EQ(std::ranges::count_if(view.messages, current), 1);
  world->game_tick = 100'000;
  while (messages::expire_oldest_message(view)) {
  }
  messages::cycle_reported_units(view, hooks);
  EXPECT_EQ(places.size(), 3u) << "the lines have gone";
}

// Also in a place of the log that held one which the player had visited.
TEST_F(Log, WhatIsNewHasNotBeenVisited) {
  Unit units[3];
  units[1].x = 100 << 16, units[2].x = 200 << 16;
  units[1].state_flags = units[2].state_flags = unit_state::in_play;
  world->units = units;
  world->unit_count = 3;
  i32 shown_at = 0;
  hooks.user = &shown_at;
  hooks.center_on = [](void* user, i32 x, i32, bool) { *static_cast<i32*>(user) = x; };
  messages::post_message(view, "Arrived", 0, 1, 10, hooks);
  messages::cycle_reported_units(view, hooks);
  // The small capacity drops old lines early, while the head still passes through every slot of
  // the ring.
  view.line_capacity = 2;
  // The first post and these ring_size - 1 more use each slot once, so the next post lands in the
  // slot whose line was visited at the start. A mark left there would make the line of unit 2 look
  // visited.
  for (u32 i = 1; i < messages::ring_size; ++i) messages::post_message(view, "Arrived", 0, 1, 10, hooks);
  for (i32 i = 0; i < 2; ++i) messages::cycle_reported_units(view, hooks);
  messages::post_message(view, "Under attack", 0, 2, 10, hooks);
  messages::cycle_reported_units(view, hooks);
  EXPECT_EQ(shown_at, 200);
}

TEST_F(Log, SpeedChangesAreTold) {
  world->game_speed = 12;
  const speed::Range range{1, 14};
  speed::set_speed(view, 10, hooks, range);
  // Setting the speed it already has posts nothing. Next, 99 is clamped to 14 and told as +4,
  // counted from the normal speed of 10; raising it from 14 changes nothing and is silent too.
  speed::set_speed(view, 10, hooks, range);
  EXPECT_EQ(speed::set_speed(view, 99, hooks, range), 14);
  EXPECT_EQ(speed::raise_speed(view, hooks, range), 14);
  EXPECT_EQ(shown(view), (std::vector<std::string>{"Game Speed Normal", "Game Speed  +4\n"}));
}

TEST_F(Log, ChatIsHeardByTheirMode) {
  struct Heard {
    int here = 0, elsewhere = 0;
    u8 session = 0;
  };
  const struct {
    u8 mode;
    bool here, elsewhere;
  } cases[] = {{0, true, true}, {1, true, false}, {2, true, true}, {3, true, false}, {4, false, false}};
  // The echo to others needs session kind 3 as well as a mode that allows it; the sink here
  // depends on the mode alone. The counts are compared with booleans, so being called twice would
  // fail as well.
  for (const u8 session : {2, 3}) {
    for (const auto& c : cases) {
      Heard heard{.session = session};
      hooks.user = &heard;
      hooks.chat_sink = [](void* user, const char*) { ++static_cast<Heard*>(user)->here; };
      hooks.chat_echo = [](void* user, const char*) { ++static_cast<Heard*>(user)->elsewhere; };
      hooks.session_kind = [](void* user) { return static_cast<Heard*>(user)->session; };
      view.chat_mode = c.mode;
      messages::post_chat(view, world->players[0], "well met", 0, nullptr, hooks);
      EXPECT_EQ(heard.here, c.here) << int{c.mode};
      EXPECT_EQ(heard.elsewhere, c.elsewhere && session == 3) << int{c.mode};
    }
  }
}

TEST(Profile, SumsWhatEachPartOfTheProgramTook) {
  ProfileTimes times;
  profile::begin_window(times, 1000);
  // Each call charges the time since the previous stamp to the category it names: sync gets 4 and
  // later 1, misc gets 6.
  profile::accumulate(times, 1004, profile::Category::sync);
  profile::accumulate(times, 1010, profile::Category::misc);
  profile::accumulate(times, 1011, profile::Category::sync);
  // The result is the sum of what was charged, 5 + 6 = 11, and not the 20 that passed between the
  // windows.
  EXPECT_EQ(profile::begin_window(times, 1020), 11u);
  EXPECT_THAT(times.window, testing::ElementsAre(5, 0, 0, 0, 0, 0, 0, 0, 6));
  // Nothing was charged in this window, yet the result is 1 and not 0, so that it can serve as a
  // divisor.
  EXPECT_EQ(profile::begin_window(times, 1030), 1u);  // shares are parts of it
}

TEST(SpeedLock, IsReadFromChat) {
  using speed::Lock;
  // Leading spaces and letter case are ignored, and a bound that is no number reads as 0. The dot
  // is required and the word must end where the command does, so ".syncoffx" is plain chat.
  const struct {
    const char* line;
    Lock mode;
    i32 low, high;
  } cases[] = {{" .SyncOn 2 5", Lock::on, 2, 5}, {".syncon -3 x", Lock::on, -3, 0}, {".syncon 0 9", Lock::on, 0, 9},
               {".syncoffx", Lock::none, 0, 0},  {".syncoff now", Lock::off, 0, 0}, {"syncon 1 2", Lock::none, 0, 0}};
  for (const auto& c : cases) {
    const auto lock = speed::read_lock_line(c.line);
    EXPECT_EQ(lock.mode, c.mode) << c.line;
    EXPECT_EQ(lock.low, c.low) << c.line;
    EXPECT_EQ(lock.high, c.high) << c.line;
  }
}

TEST(Meteors, FallWhileAStrikeLasts) {
  using namespace world_environment;
  const auto world = std::make_unique<World>();
  world->width_cells = world->height_cells = 64;
  MeteorState state;
  configure_meteors(state, {.weapon = "METEOR", .radius = 50, .density = 2, .duration = 10, .interval = 60});
  enable_meteors(state);
  std::vector<i32> falls;
  MeteorHost host;
  struct Sky {
    World& world;
    std::vector<i32>& falls;
  } sky{*world, falls};
  host.user_data = &sky;
  // A constant in place of chance makes every launch tick predictable.
  host.random = [](void*) { return 16384; };
  host.launch = [](void* user, i32, const FixedVec3& position, const FixedVec3& velocity) {
    static_cast<Sky*>(user)->falls.push_back(static_cast<Sky*>(user)->world.game_tick);
    // The ground is at height 0, so the fall has to take exactly 90 ticks with no remainder.
    EXPECT_EQ(position.y + 90 * velocity.y, 0) << "reaches the ground above its aim";
  };
  reset_meteors(state, *world, host);
  for (world->game_tick = 1; world->game_tick < 2200; ++world->game_tick) step_meteors(state, *world, host);
  // The first shower launches every 15 ticks from 15 to 315, which is 21 falls. The second starts
  // 1800 ticks later at 2115 and gets six more in before tick 2200.
  ASSERT_EQ(falls.size(), 27u);
  EXPECT_EQ(falls[0], 15);
  EXPECT_EQ(falls[20], 315);
  EXPECT_EQ(falls[21], 315 + 1800);
  disable_meteors(state);
  // A shower already running may finish its 300 ticks after being disabled. The loop runs on past
  // several intervals to show that no new one begins.
  for (; world->game_tick < 9000; ++world->game_tick) step_meteors(state, *world, host);
  EXPECT_LE(falls.back(), 2200 + 300) << "the last shower ends, and none follows";
}

}  // namespace zq::sim
