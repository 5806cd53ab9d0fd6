// The team panels of a shared match, used with the pointer; an extension notes what the other machines are told.
#include "ui/hud/players/team-panels.h"

#include <gmock/gmock.h>

#include <cstring>

#include "app/match/console/chat-line.h"
#include "app/match/menus/team-gadgets.h"
#include "app/match/menus/team-menu.h"
#include "app/match/view/selection/selected-units.h"
#include "checks/benchmark/combat-armies.h"
#include "menu-match.h"
#include "sim/rules/scenario/player-setups.h"

using namespace zq;
using namespace zq::app;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// A local match is dressed up as a network match: player 1 becomes a remote human, and the
// extension's callbacks write each message into `told` as a word and a number instead of sending
// it. Tests press gadgets or type console lines as player 0, then check the world, the panels and
// the order of the messages. What a panel offers depends on the setup flags and options, so these
// are set before it opens.
struct TeamPanels : MenuMatch {
  std::vector<std::string> told;

  TeamPanels() {
    session = network_session | network_match;
    runtime->extension.team_panel_host = [](void* user, Runtime&, ui::hud::TeamPanelHost& host) {
      host.user_data = static_cast<MenuMatch*>(user);
      host.send_alliance = [](void* to, u8, u8 with, u8 allied) { note(to, allied ? "ally" : "break", with); };
      host.send_player_status = [](void* to) { note(to, "status", 0); };
      host.remove_player = [](void* to, u8 player, ui::hud::RemovalReason reason) {
        note(to, reason == ui::hud::RemovalReason::watcher ? "unwatch" : "reject", player);
      };
      host.republish = [](void* to) { note(to, "publish", 0); };
      host.send_give = [](void* to, u8, u8, bool metal, f32 amount) {
        note(to, metal ? "metal" : "energy", static_cast<i32>(amount));
      };
      host.share_sight = [](void* to, u8, u8 with) { note(to, "map", with); };
    };
    own().network_id = 100;
    other().network_id = 101;
    std::strcpy(other().name, "Ada");
    other().controller = controller::remote;
    setup(1).state = controller::human;
  }
  static void note(void* user, const std::string& what, i32 number) {
    // The void pointer was made from a MenuMatch pointer, so it goes back to that type first and
    // then down to this one; a direct cast would rest on both having the same address.
    static_cast<TeamPanels*>(static_cast<MenuMatch*>(user))->told.push_back(what + " " + std::to_string(number));
  }

  Player& own() { return world().players[0]; }
  Player& other() { return world().players[1]; }
  PlayerSetupInfo& setup(u8 player) {
    // The lookup gives read-only data, so const is cast away to let tests write; the player must
    // have a setup.
    return const_cast<PlayerSetupInfo&>(*sim::scenario::setup_of(world(), world().players[player]));
  }
  // From where it opens, at nothing.
  void pull_to_the_end(const char* bar) {
    const Rect32 rect = panel_gadget_rect(*runtime, bar);
    // The arrow at the end of the bar is taken to be as wide as the bar is high. With left 40, top
    // 100 and bottom 115 it is 16 wide, and the drag begins at x 60, four past it.
    const i32 y = middle_of(rect).y, arrow = rect.bottom - rect.top + 1;
    drag({rect.left + arrow + 4, y}, {rect.right, y}, SDL_BUTTON_LEFT);
  }
  void say(const char* line) {
    open_chat_line(*runtime);
    runtime->chat.make().text = line;
    submit_chat_line(*runtime);
  }
  std::string offered() {
    std::string names;
    for (const char* name : {"SHARE", "ALLIES", "CONTROL"}) names += panel_gadget(name) ? std::string{name} + " " : "";
    return names;
  }
};

}  // namespace

TEST_F(TeamPanels, TheMenuOffersWhatThePlayerMayDo) {
  const struct {
    bool hosts, watches;
    // The last case shows that watching outweighs hosting: a host who watches is offered nothing.
    const char* offered;
  } cases[] = {{false, false, "SHARE ALLIES "}, {true, false, "SHARE ALLIES CONTROL "}, {true, true, ""}};
  for (const auto& c : cases) {
    setup(0).flags = c.hosts ? setup_flag::host : 0;
    setup(0).options = c.watches ? setup_option::watching : 0;
    tap(SDLK_TAB);
    ASSERT_EQ(panels(), "TABMENU");
    EXPECT_EQ(offered(), c.offered);
    press({"CANCEL"});
    ASSERT_EQ(panels(), "TABMENU");
    tap(SDLK_TAB);
    EXPECT_EQ(panels(), "");
  }
  session = 0;
  tap(SDLK_TAB);
  EXPECT_FALSE(team_panel_open(*runtime));
}

TEST_F(TeamPanels, AGiftLeavesTheStore) {
  own().metal = 300;
  own().energy = 200;
  tap(SDLK_TAB);
  press({"SHARE"});
  pull_to_the_end("METAL");
  EXPECT_EQ(panel_text("METAL#"), "300");
  press({"MAPINFO"});
  own().metal = 250;  // the match goes on meanwhile
  // The bar was set to 300, but the store has fallen to 250 since, so 250 is what leaves and what
  // is told.
  press({"OK"});
  EXPECT_EQ(panels(), "");
  EXPECT_THAT(told, ElementsAre("metal 250", "map 1"));
  EXPECT_EQ(own().metal, 0);
  EXPECT_EQ(own().energy, 200);
}

TEST_F(TeamPanels, NothingIsGivenOnEscapeOrToWhoHasLeft) {
  for (const bool left : {false, true}) {
    const f32 energy = own().energy;
    open_team_share_panel(*runtime);
    pull_to_the_end("ENERGY");
    // The panel was opened for the player with id 101; with another id in that place, the gift
    // must not be made.
    if (left) other().network_id = 7;
    left ? press({"OK"}) : tap(SDLK_ESCAPE);
    EXPECT_EQ(panels(), "");
    EXPECT_EQ(own().energy, energy);
  }
  EXPECT_THAT(told, IsEmpty());
}

TEST_F(TeamPanels, SelectedUnitsChangeHandsButNoCommander) {
  other().controller = controller::computer;
  spawn_combat_armies(*runtime, 1);
  key(SDLK_A, SDL_SCANCODE_A, SDL_KMOD_LCTRL);
  ASSERT_EQ(selected_local_ids(*runtime).size(), 2u);
  // Counted after the armies are placed, so that the one unit handed over is the whole difference.
  const auto owned = other().units_owned;
  open_team_share_panel(*runtime);
  press({"SHARUNIT", "OK"});
  ticks(2);
  EXPECT_EQ(other().units_owned, owned + 1);
  EXPECT_EQ(unit().player_id, 0);
  EXPECT_THAT(selected_local_ids(*runtime), ElementsAre(commander));
}

TEST_F(TeamPanels, AnAllianceIsDeclaredAndBroken) {
  tap(SDLK_TAB);
  press({"ALLIES"});
  EXPECT_EQ(panel_text("LIVEPLYR1"), "Ada");
  EXPECT_EQ(panel_gadget("LIVEALLY0"), nullptr);
  press({"LIVEALLY1"});
  EXPECT_TRUE(own().allies[1]);
  EXPECT_FALSE(own().allied_by[1]) << "that is for the other to say";
  press({"LIVEALLY1", "VICTORY"});
  EXPECT_FALSE(own().allies[1]);
  // This is the flag before OK; the box was pressed once, so OK must turn it over.
  const bool wanted = setup(0).flags2 & setup_flag2::allied_victory;
  tap(SDLK_RETURN);  // is OK, though the box was pressed last
  EXPECT_NE((setup(0).flags2 & setup_flag2::allied_victory) != 0, wanted);
  EXPECT_THAT(told, ElementsAre("ally 1", "break 1", "status 0"));
  EXPECT_EQ(panels(), "");
}

TEST_F(TeamPanels, TheHostRemovesAPlayerOnlyAfterYes) {
  setup(0).flags |= setup_flag::host;
  tap(SDLK_TAB);
  press({"CONTROL", "LIVEPLYR1"});
  EXPECT_EQ(panel_text("TITLE"), "Reject Ada?");
  tap(SDLK_ESCAPE);
  press({"LIVEPLYR1", "CHOICE2"});
  EXPECT_THAT(told, IsEmpty());
  press({"LIVEPLYR1", "CHOICE1"});
  EXPECT_THAT(told, ElementsAre("reject 1"));
  EXPECT_TRUE(top_panel_is("CONTROL"));
}

TEST_F(TeamPanels, WatchersGoWhenWatchingIsForbidden) {
  setup(0).flags |= setup_flag::host;
  setup(0).options |= setup_option::watchers_allowed;
  setup(1).options |= setup_option::watching;
  open_control_team_panel(*runtime);
  EXPECT_EQ(panel_gadget("LIVEPLYR1"), nullptr);
  press({"OK"});
  EXPECT_THAT(told, ElementsAre("publish 0"));
  open_control_team_panel(*runtime);
  press({"WATCHING", "OK"});
  // The list still holds the message of the first OK; the second adds the changed status, the
  // publishing and the removal, in that order.
  EXPECT_THAT(told, ElementsAre("publish 0", "status 0", "publish 0", "unwatch 1"));
}

TEST_F(TeamPanels, TheConsoleGivesButTakesNothing) {
  session = 0;
  own().metal = 500;
  // Just the first line counts: 500 - 150 = 350, while the negative amount and the unknown
  // resource change nothing.
  for (const char* line : {"+give 1 150 metal", "+give 1 -50 metal", "+give 1 30 wood"}) say(line);
  EXPECT_EQ(own().metal, 350);
}

TEST_F(TeamPanels, TheConsoleSetsWhatIsSharedOnlyAmongMachines) {
  constexpr u8 metal = 0x02, all = 0x66;
  setup(0).flags = 0;
  say("+sharemetal");
  EXPECT_EQ(setup(0).flags, 0);
  world().tick_flags |= 1;
  say("+sharemetal");
  EXPECT_EQ(setup(0).flags, metal);
  say("+shareall");
  // The command flips the bits instead of setting them: 0x02 ^ 0x66 = 0x64, so metal is no longer
  // shared.
  EXPECT_EQ(setup(0).flags, all ^ metal);
  own().energy_storage = 800;
  // The threshold is cut to the storage, here from 5000 to 800.
  say("+setshareenergy 5000");
  EXPECT_EQ(own().energy_share_threshold, 800);
}
