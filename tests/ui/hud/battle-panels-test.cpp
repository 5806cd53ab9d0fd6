// What lies over the battlefield: messages, the status strip, the kill board, and what some mods add.
#include <gtest/gtest.h>

#include <cstring>
#include <memory>

#include "ui/battle-panels/kill-board.h"
#include "ui/battle-panels/message-log.h"
#include "ui/battle-panels/resource-panel.h"
#include "ui/battle-panels/shared-cameras.h"
#include "ui/battle-panels/status-panel.h"
#include "ui/hud/players/player-slots.h"
#include "view/messages.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::ui::hud;

namespace {

// Goes to status_panel_texts as the function for its texts, so that they come out unchanged.
std::string as_it_is(const std::string& text) { return text; }

// The view is built on the world, so the world has to be declared first. log_of keeps both on the
// heap, where their addresses stay the same when the owner is handed on.
struct Log {
  World world;
  WorldView view{world};
};

// Messages are named a, b, c in the order they are posted, so the string from shown tells which of
// them are on display and in what order.
std::unique_ptr<Log> log_of(i32 capacity, i32 style, std::initializer_list<u8> kinds) {
  auto log = std::make_unique<Log>();
  sim::messages::set_log_options(log->view, 30, 5, style, 0);
  u8 number = 0;
  for (const u8 kind : kinds) {
    const std::string text{static_cast<char>('a' + number++)};
    sim::messages::post_message(log->view, text.c_str(), kind, 0, 10, {});
  }
  log->view.line_capacity = capacity;
  return log;
}

std::string shown(const WorldView& view, const LogRoom& room = {.row_height = 10, .most_rows = 0, .rows_of = {}}) {
  std::string texts;
  for (const LogLine& line : lay_out_message_log(view, room)) texts += line.entry->text;
  return texts;
}

void seat(World& world, u8 number, const char* name) {
  Player& player = world.players[number];
  player.active = 1;
  player.controller = 2;
  player.player_id = number;
  // Counts from 1, while setups is indexed from 0: player 0 has setup_index 1 and uses setups[0].
  player.setup_index = number + 1u;
  player.units_owned = 1;
  std::strcpy(player.name, name);
  world.setups[number].colour = number;
}

}  // namespace

TEST(MessageLog, ShowsTheNewestLinesThatItsStyleHas) {
  // The kind decides who is seen: style 3 passes 1, 4 and 8 but not 2 or 3, and style 2 passes 1
  // and 2 but not 8. A capacity of 0 or a style of 0 shows nothing.
  const struct {
    i32 capacity, style;
    std::initializer_list<u8> kinds;
    const char* texts;
  } cases[] = {{5, 2, {1, 1, 1, 1, 1, 1, 1, 1}, "efgh"},
               {10, 3, {1, 2, 3, 4, 8}, "ade"},
               {10, 2, {1, 8, 2}, "ac"},
               {10, 1, {2, 2, 1, 2}, "ab"},
               {0, 2, {1}, ""},
               {10, 0, {1}, ""}};
  for (const auto& c : cases) EXPECT_EQ(shown(log_of(c.capacity, c.style, c.kinds)->view), c.texts) << c.texts;
}

TEST(MessageLog, TheOldestMakeRoomForTheNewest) {
  const auto log = log_of(10, 2, {1, 1, 1});
  // Two lines would need 4 rows where 3 are allowed, so only the newest stays, and it moves up to
  // log_top. A most_rows of 0, as further down, sets no limit.
  const LogRoom two_rows_each{.row_height = 10, .most_rows = 3, .rows_of = [](const LogLine&) { return 2; }};
  EXPECT_EQ(shown(log->view, two_rows_each), "c");
  EXPECT_EQ(lay_out_message_log(log->view, two_rows_each).front().y, log_top);

  log->view.messages[2].player_byte = 3;
  const auto lines = lay_out_message_log(log->view, {.row_height = 10, .most_rows = 0, .rows_of = {}});
  EXPECT_EQ(lines[0].x, log_left);
  EXPECT_EQ(lines[2].x, 150) << "beside the mark of who speaks";
  EXPECT_EQ(lines[2].logo_side, 8);
}

TEST(StatusStrip, SlidesUpAndBack) {
  StatusStrip strip;
  std::vector<i32> steps;
  // That is 2'592'000'000 milliseconds, more than a signed 32-bit number holds; the ull has the
  // product worked out in 64 bits.
  u64 now = 30ull * 24 * 3600 * 1000;  // the program has run for a month
  const auto step = [&](bool show) {
    status_panel_step(strip, now, show);
    status_panel_step(strip, now + 5, show);  // too early for another
    now += 16;
    steps.push_back(strip.offset);
  };
  for (int i = 0; i < 4; ++i) step(true);
  for (int i = 0; i < 3; ++i) step(false);
  // The steps shorten as the strip nears its end: 7, 4 and 3 after the first, then 8, 5 and 3 on
  // the way back.
  EXPECT_EQ(steps, (std::vector<i32>{-10, -17, -21, -24, -16, -11, -8}));
}

TEST(StatusStrip, TellsTimeUnitsAndSpeed) {
  World world;
  // 30 ticks make a second: 108'000 are one hour, and 61 * 30 add a minute and a second.
  world.game_tick = 108'000 + 61 * 30;
  world.players[0].units_owned = 7;
  world.units_per_player = 250;
  world.game_speed = 10;
  world.speed_setting = 12;
  EXPECT_EQ(
      status_panel_texts(world, as_it_is),
      (std::array<std::string, 3>{"Game Time : 01:01:01", "Total Units : 7  (Max 250)", "Game Speed Normal (+2)"}));
}

TEST(KillBoard, SlidesWithASoundAtEachEnd) {
  KillBoard board;
  std::string sounds;
  std::vector<i32> slides;
  // The limit of 40 ends the loop even if the board does not get to its full width. Steps without
  // a sound return null.
  for (int i = 0; i < 40 && board.slide < kill_board_width; ++i) {
    if (const char* sound = step_kill_board(board, 0, true)) sounds += sound;
    slides.push_back(board.slide);
  }
  slides.resize(4);
  EXPECT_EQ(slides, (std::vector<i32>{31, 54, 71, 84}));
  EXPECT_EQ(sounds, "PanelOptions");
  while (board.slide > 0) {
    if (const char* sound = step_kill_board(board, 0, false)) sounds += sound;
  }
  EXPECT_EQ(sounds, "PanelOptionsPanelOptions");
}

TEST(KillBoard, FlashesFadeEverySecondTick) {
  KillBoard board;
  flash_kill(board, 2, -1);
  flash_kill(board, 12, 3);
  // Each call takes off 2 at most, and only once two ticks have passed, however far the clock
  // jumped. A tick smaller than the last one counts as passed too.
  const struct {
    u32 tick;
    u8 flash;
  } cases[] = {{100, 28}, {100, 28}, {101, 28}, {102, 26}, {4'294'967, 24}, {2, 22}};  // the clock starts anew
  for (const auto& c : cases) {
    step_kill_board(board, c.tick, false);
    EXPECT_EQ(board.kill_flash[2], c.flash) << c.tick;
    EXPECT_EQ(board.loss_flash[3], c.flash) << c.tick;
  }
}

TEST(KillBoard, ListsWhoPlaysByTheirPlaces) {
  World world;
  for (const u8 player : {0, 1, 2, 3}) seat(world, player, "x");
  // Takes player 1 off the list; player 3 then leads by kills, with 0 and 2 behind in their order.
  world.setups[1].options |= setup_option::watching;
  world.players[3].kills = 9;
  rank_players(world);
  std::vector<u8> players;
  for (const KillBoardRow& row : kill_board_rows(world)) players.push_back(row.player);
  EXPECT_EQ(players, (std::vector<u8>{3, 0, 2}));
}

TEST(ResourcePanel, ADoubleClickFollowsAPlayerAndThenTheirCamera) {
  World world;
  for (const u8 player : {0, 1, 2, 3}) seat(world, player, "x");
  world.local_player = 1;
  EXPECT_EQ(resource_panel_rows(world, true, {}).players, (std::vector<u8>{0, 1, 2, 3})) << "a replay shows everybody";
  // Player 1 is the local one and the flag of player 2 is false, which leaves 0 and 3.
  const ResourcePanelRows rows = resource_panel_rows(world, false, {true, true, false, true});
  ASSERT_EQ(rows.players, (std::vector<u8>{0, 3})) << "oneself needs no row";
  ResourcePanel panel;
  const auto hit = resource_panel_hit(panel, rows, panel.x + 5, panel.y + 40);
  ASSERT_TRUE(hit);
  EXPECT_FALSE(resource_panel_hit(panel, rows, panel.x + 5, panel.y + 60));
  // The same row three times: first the view follows the player, then the camera does, then the
  // camera is one's own again while viewed_player stays 3.
  for (const ViewSwitch expected : {ViewSwitch::view, ViewSwitch::camera, ViewSwitch::own_camera})
    EXPECT_EQ(resource_panel_view_switch(panel, rows, *hit), expected);
  EXPECT_EQ(panel.viewed_player, 3);
  EXPECT_EQ(panel.camera_player, no_player);
}

TEST(ResourcePanel, ShortensAmountsAndReadsTheWind) {
  const struct {
    f32 amount;
    const char* text;
  } amounts[] = {{9'999.6f, "10000"}, {12'345, "12.3K"}, {123'456, "123K"}};
  for (const auto& c : amounts) EXPECT_EQ(panel_amount_text(c.amount), c.text);
  EXPECT_EQ(panel_bar_pixels(500, 500), 99);
  EXPECT_EQ(panel_bar_pixels(5, 0), 0);
  World world;
  EXPECT_EQ(wind_text(wind_readout(world, 30), false), "Wind : +0 (0-0)");
  // 2'500 / 5'000 * 30 is 15. The maximum would come to 9'000 / 5'000 * 30 = 54 and is held at 30.
  world.wind_strength_divisor = 5'000;
  world.wind_speed = 2'500;
  world.max_wind_speed = 9'000;
  EXPECT_EQ(wind_text(wind_readout(world, 30), false), "Wind : +15 (0-30)");
}

TEST(SharedCameras, ShowWhereAlliesLook) {
  World world;
  for (const u8 player : {0, 1, 2}) seat(world, player, "x");
  world.local_player = 1;
  // Player 0 has player 1 as an ally; this one direction is enough for player 1 to see that
  // camera.
  world.players[0].allies[1] = 1;
  ReportedCameras reports;
  for (const std::size_t player : {0, 1, 2}) reports[player] = MapCentre{512, 1'024};
  SharedPlayerViews views;
  take_reported_cameras(world, reports, views);
  // The centre lies halfway across the map both ways, so 32 of 64 and 63 of 126 pixels from the
  // corner at 1; half of the 10 by 20 view is then taken off to get its left and top.
  const MinimapFrame frame{{1, 1, 64, 126}, 1'024, 2'048, 10, 20};
  const auto own_allies = camera_rectangles(world, views, false, frame);
  ASSERT_EQ(own_allies.size(), 1u);
  EXPECT_EQ(own_allies[0].player, 0);
  EXPECT_EQ(own_allies[0].rect.left, 1 + 32 - 5);
  EXPECT_EQ(own_allies[0].rect.top, 1 + 63 - 10);
  EXPECT_EQ(camera_rectangles(world, views, true, frame).size(), 2u) << "watchers see everyone else";
}
