// The front end's state machine: which menu is open, and where the signals of its buttons lead.
#pragma once

#include <array>
#include <optional>
#include <string_view>

#include "base/numbers.h"
#include "data/order-command.h"

namespace zq::ui::frontend_state {

// Numbers of states and signals are also written by extensions, so they stay plain numbers.
namespace at {
inline constexpr u8 start_up = 0, intro = 1, main_menu = 2, closing_movie = 3, first_ending = 4, second_ending = 5,
                    multiplayer = 6, package = 7, single_player = 8, new_game = 9, skirmish = 10, load_game = 11,
                    campaign = 12, any_mission = 13, next_mission = 14, last_campaign_state = 15;
}
namespace signal {
inline constexpr u8 entered = 0, settled = 1, launch = 2, back = 3, single_player = 5, multiplayer = 6, restart = 7,
                    exit = 8, credits = 9, new_campaign = 10, skirmish = 11, load_game = 13, any_mission = 14,
                    campaign = 15, mission = 16;
}

namespace cursor {
inline constexpr i32 normal = static_cast<i32>(sim::gameplay_input::OrderCursor::normal), hourglass = normal + 1;
}
namespace app_mode {
inline constexpr i32 front_end = 2, end_of_mission = 7;
}

// What the machine asks of the screens that are registered for it.
enum class Step : u32 {
  state_changes = 256,
  idle = 257,
  clear_selection = 258,
  set_up_main_menu = 260,
  save_preferences = 261,
  start_up = 262,
  menu = 263,
  leave_menu = 264,
  main_menu_shown = 266,
  set_up_single_player = 268,
  reset_player_slots = 269,
  load_preferences = 270,
  set_up_load_game = 271,
  set_up_skirmish = 272,
  set_up_campaign = 273,
  leave_mode = 274,
  enter_end_mission = 275,
  mode_entered = 276,
  before_dispatch = 296,
  after_mode = 297,
  load_default_palette = 298,
  enter_front_end = 299,
  reset_front_end = 300
};
enum class Query : u32 { launch_kind = 518 };  // 1 and 2 launch a game in application mode 4 and 5

struct SlotRecord {
  struct Descriptor {
    u16 word = 0;
    u8 flags = 0;
  };
  u8 flags = 0;
  i32 player = -1;
  u16 word = 0;
  std::optional<Descriptor> descriptor;
};

struct State {
  u8 state = at::start_up;
  u8 signal = signal::entered;          // what the state is handling
  u8 pending_signal = signal::entered;  // taken over by the next `dispatch`
  u8 flags = 0;
  u8 slots_flag = 0;  // the local player's slot
  u16 player_count = 0;
  std::array<u8, 25> mission_results{};  // a letter for each mission of the campaign
  u8 mission_results_flag = 0;
  i32 play_movie_at_start = 1;
  i32 skip_intro = 0;
  i32 intro_shift_held = 0;
  std::array<SlotRecord, 10> slot_records{};
  u8 application_flags = 0;
  u8 mode_flags = 0;
};

inline constexpr u8 game_launched = 4, single_player_entered = 8;  // of `flags`
inline constexpr u8 movies_allowed = 2;                            // of `application_flags`

namespace movie {
inline constexpr std::string_view intro = "1.zrb", intro_followup = "2.zrb", ending_3 = "3.zrb", ending_4 = "4.zrb",
                                  ending_5 = "5.zrb";
}

// The program, as the machine sees it.
class Host {
 public:
  virtual ~Host() = default;
  virtual void step(Step step, State& state) = 0;
  virtual u32 query(Query query, State& state) = 0;  // 0 when nobody answers
  virtual void play_movie(State& state, std::string_view name) = 0;
  virtual void set_cursor_visible(State& state, bool visible) = 0;
  virtual void select_map_list(State& state, i32 list) = 0;
  virtual void open_new_game_panel(State& state, i32 kind) = 0;
  virtual void set_app_mode(State& state, i32 mode) = 0;
  virtual void set_cursor(State& state, i32 cursor) = 0;
  virtual void set_endgame_state(State& state, i32 value) = 0;
  virtual void shut_down(State& state) = 0;
};

// How an extension adds states of its own.
struct StateHandler {
  void* context = nullptr;
  bool (*hook)(void* context, State& state, Host& host) = nullptr;  // true: the machine does nothing more
  i32 (*mode)(void* context, State& state) = nullptr;               // the application mode to enter, or 0
};

void set_frontend_state(State& state, Host& host, u8 number);
void set_frontend_signal(State& state, Host& host, u8 signal);
void reset_to_main_menu(State& state, Host& host);
void enter_frontend_mode(State& state, Host& host);
void reset_to_frontend_mode(State& state, Host& host);

void dispatch(State& state, Host& host, const StateHandler& handler);
// A frame of the front end as an application mode.
void tick_frontend_mode(State& state, Host& host, const StateHandler& handler);

}  // namespace zq::ui::frontend_state
