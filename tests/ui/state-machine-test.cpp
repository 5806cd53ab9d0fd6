/*
 * Checks which menu follows on a signal, and what the state machine asks of its host on the way. A
 * recording host writes each request into one string, so both the requests and their order are
 * compared. A dispatch takes the pending signal of a State, offers it to an extension if there is
 * one, and changes the State in place. The last test puts the network extension in that place.
 */
#include "ui/frontend-state/state-machine.h"

#include <gtest/gtest.h>

#include <string>

#include "ui/frontend-state/game-entry.h"
#include "ui/multiplayer/frontend-states.h"

using namespace zq;
using namespace zq::ui::frontend_state;

namespace {

// Writes down what is asked of it.
struct Program : Host {
  std::string asked;
  u32 launch_kind = 0;

  // Ends each entry with a space, so the expected texts end with one too.
  void note(const std::string& what) { asked += what + " "; }
  // Steps are written as the numbers of their enumerators, so renumbering them changes the
  // expected texts.
  void step(Step step, State&) override { note(std::to_string(static_cast<u32>(step))); }
  // Gives the same answer to every query, so a test sets launch_kind for the one it is about.
  u32 query(Query, State&) override { return launch_kind; }
  void play_movie(State&, std::string_view name) override { note(std::string{name}); }
  void set_cursor_visible(State&, bool visible) override { note(visible ? "show" : "hide"); }
  void select_map_list(State&, i32 list) override { note("maps" + std::to_string(list)); }
  void open_new_game_panel(State&, i32 kind) override { note("panel" + std::to_string(kind)); }
  void set_app_mode(State&, i32 mode) override { note("mode" + std::to_string(mode)); }
  void set_cursor(State&, i32 cursor) override { note("cursor" + std::to_string(cursor)); }
  void set_endgame_state(State&, i32 value) override { note("endgame" + std::to_string(value)); }
  void shut_down(State&) override { note("quit"); }
};

}  // namespace

TEST(FrontendStates, SignalsLeadFromMenuToMenu) {
  // Signal 0 stands for entering or staying in a menu. A state that has no use for a signal stays
  // as it is, like 16 with signal 3, where only step 256 is asked for.
  const struct {
    u8 state, signal, next;
    const char* asked;
  } cases[] = {
      {2, 0, 2, "263 maps0 260 266 show "},
      {2, 5, 8, "256 263 256 256 264 "},
      {2, 6, 2, "256 263 "},  // without the extension for several machines
      {2, 7, 0, "256 263 256 256 "},
      {2, 8, 2, "256 263 258 264 quit "},
      {2, 9, 3, "256 263 256 256 "},
      {8, 0, 8, "263 268 269 256 "},
      {8, 3, 2, "256 263 256 256 "},
      {8, 11, 10, "256 263 270 maps2 256 256 "},
      {8, 14, 9, "256 263 panel1 256 256 256 "},
      {9, 15, 12, "256 263 maps1 256 256 "},
      {10, 0, 10, "263 272 256 "},
      {10, 3, 8, "256 263 256 256 "},
      {12, 3, 9, "256 263 panel0 256 256 256 "},
      {14, 3, 14, "256 263 274 275 mode7 endgame7 276 "},
      {5, 1, 2, "256 4.zrb 5.zrb 256 256 mode2 "},
      {16, 3, 16, "256 "},
  };
  for (const auto& c : cases) {
    // A new host and State for each case, so nothing is carried over. The empty handler means that
    // no extension is present.
    Program program;
    State state{.state = c.state, .pending_signal = c.signal};
    dispatch(state, program, {});
    EXPECT_EQ(state.state, c.next) << int{c.state} << " with signal " << int{c.signal};
    EXPECT_EQ(program.asked, c.asked) << int{c.state} << " with signal " << int{c.signal};
  }
}

TEST(FrontendStates, TheLongIntroPlaysOnce) {
  Program program;
  State state{.application_flags = movies_allowed};
  dispatch(state, program, {});
  dispatch(state, program, {});
  EXPECT_EQ(program.asked, "262 hide 1.zrb 256 256 261 264 2.zrb 256 256 ");
  EXPECT_EQ(state.state, at::main_menu);
  // The same State goes back to the start instead of a new one, so whatever it remembers of the
  // first round still counts.
  state.state = at::start_up;
  program.asked.clear();
  dispatch(state, program, {});
  EXPECT_EQ(program.asked, "262 hide 1.zrb 256 256 ");
  state.state = at::start_up;
  // Skipping leaves out the movie alone: the cursor is still hidden and the steps around the movie
  // are still asked for.
  state.skip_intro = 1;
  program.asked.clear();
  dispatch(state, program, {});
  EXPECT_EQ(program.asked, "262 hide 256 256 ");
}

TEST(FrontendStates, AnExtensionGoesFirst) {
  Program program;
  State state{.state = at::main_menu, .pending_signal = signal::multiplayer, .flags = game_launched};
  // The first function says whether the extension has dealt with a signal, the second gives the
  // mode for a launched game. Since it takes the multiplayer signal, only step 256 is left;
  // without an extension the main menu also asks for 263.
  const StateHandler handler{nullptr, [](void*, State& s, Host&) { return s.signal == signal::multiplayer; },
                             [](void*, State&) { return 6; }};
  dispatch(state, program, handler);
  EXPECT_EQ(program.asked, "256 ");
  program.asked.clear();
  tick_frontend_mode(state, program, handler);
  EXPECT_EQ(program.asked, "296 274 mode6 274 297 276 ");
  // With a launch kind of 2 the mode is 5, and the extension's 6 is not used.
  program.launch_kind = 2;
  program.asked.clear();
  tick_frontend_mode(state, program, handler);
  EXPECT_EQ(program.asked, "296 274 mode5 274 297 276 ");
}

TEST(Skirmish, FriendsAloneDontFight) {
  using game_entry::SkirmishSettings;
  // Two players in group 5 are not allies, though their numbers are equal. An open slot doesn't
  // count, so {2, 2, -3} is still an alliance, while no players at all are none.
  const struct {
    std::initializer_list<i32> groups;  // below 0: an open slot in that group
    bool allied;
  } cases[] = {{{5, 5}, false}, {{2, 2}, true}, {{2, 5}, false}, {{2, 3}, false}, {{2, 2, -3}, true}, {{}, false}};
  for (const auto& c : cases) {
    SkirmishSettings settings;
    for (const i32 group : c.groups) {
      settings.slots[settings.slot_count++] = {.controller = group < 0 ? 0 : 2, .ally_group = std::abs(group)};
    }
    EXPECT_EQ(all_enabled_players_allied(settings), c.allied) << &c - cases;
  }
  SkirmishSettings damaged;
  // A count of 12 is refused with an exception before slots are read by it.
  damaged.slot_count = 12;
  EXPECT_THROW(human_count(damaged), std::invalid_argument);
}

TEST(FrontendStates, TheNetworkExtensionAddsItsOwn) {
  // The second case differs from the first only in its launch kind: 3 makes the main menu raise
  // signal 6 by itself. The third shows that signal leading to state 16, where without the
  // extension the menu stays at 2.
  const struct {
    u8 state, signal;
    i32 launch;
    u8 next, next_signal;
    const char* asked;
  } cases[] = {
      {2, 0, 0, 2, 0, "256 263 maps0 260 266 show "}, {2, 0, 3, 2, 6, "256 263 maps0 260 256 show "},
      {2, 6, 0, 16, 0, "256 263 maps3 256 256 264 "}, {16, 0, 0, 16, 1, "256 263 277 256 "},
      {16, 3, 0, 2, 0, "256 263 256 256 "},           {17, 17, 0, 18, 0, "256 263 283 256 256 "},
      {18, 3, 0, 16, 0, "256 292 293 294 256 256 "},
  };
  for (const auto& c : cases) {
    // The frontend holds only a pointer to the block, so the block has to be declared first and
    // outlive it.
    zq::ui::frontend_multiplayer::LaunchBlock block;
    block.kind = c.launch;
    zq::netgame::frontend::MultiplayerFrontend frontend{.launch = &block};
    Program program;
    State state;
    state.state = c.state;
    // A value that no case expects, so a signal left unwritten by the dispatch is noticed.
    state.signal = 99;
    state.pending_signal = c.signal;
    dispatch(state, program, state_handler(frontend));
    EXPECT_EQ(program.asked, c.asked) << int{c.state} << " " << int{c.signal};
    EXPECT_EQ(state.state, c.next);
    EXPECT_EQ(state.signal, c.next_signal);
  }
}
