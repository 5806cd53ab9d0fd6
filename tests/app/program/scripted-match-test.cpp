// A whole skirmish by mouse and keys: from the main menu over the battle to the victory and out of the program.
//
// The player is an extension that sits in the frame, looks at the match, and puts events into the system's queue.
// Its orders are written down, and the same orders without any of it make the same match.
#include <SDL3/SDL.h>
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cmath>
#include <cstdlib>
#include <map>

#include "../output-window.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/match-clock.h"
#include "app/match/setup/seats/seating.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/radar.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "assets/store/asset-store.h"
#include "checks/between-ticks/frame-run.h"
#include "checks/synthetic-clicks.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/saved-orders.h"
#include "sim/orders/selection/gameplay-input.h"
#include "support/places.h"
#include "support/virtual-display.h"
#include "ui/display-layout/layout-mapping.h"

using namespace zq;
using namespace zq::app;

namespace {

using Order = sim::match_runtime::OrderRecordView;

constexpr const char* orders_button = "ARMORDERS";
constexpr const char* map = "Lowland";
constexpr u64 frame_ns = 100'000'000;  // three ticks
constexpr i32 easy = 0;                // the enemy's commander doesn't fire his great gun
constexpr u32 longest_match = 6'000;   // ticks

// Gives null once the commander has died, so callers that run during a match must check it; play()
// stops acting when either side's is gone.
const Unit* commander(const World& world, u8 player) {
  for (const Unit& unit : player_units(world, world.players[player]))
    if (unit.type_index && lives(unit) && sim::match_runtime::side_commander(world, unit)) return &unit;
  return nullptr;
}

// What is known of a match that was played.
struct PlayedMatch {
  std::vector<std::pair<u32, Order>> orders;  // by the tick before which they were given
  std::map<u32, u64> digests;                 // of the match, by tick
  i32 outcome = 0;
};

class Player {
 public:
  PlayedMatch record;
  std::vector<Screen> screens;  // that were passed through

  static void frame(void* player, Runtime& runtime, FrameStage stage) {
    // The hook is called at several stages of a frame. Acting at one of them gives one look a
    // frame, on which the step counts and the clock rely.
    if (stage == FrameStage::network) static_cast<Player*>(player)->look(runtime);
  }
  // The match is left in the frame in which it ends: this is the last look at it.
  static bool outcome_ready(void* player, Runtime& runtime) {
    // Without this last look the record would lack the outcome and the digest of the final tick.
    // The outcome also tells look() to turn back towards the exit.
    static_cast<Player*>(player)->play(runtime);
    return true;
  }

 private:
  void look(Runtime& runtime) {
    const Screen screen = runtime.state.screen;
    // Only changes are noted, so a screen that stays for many frames appears once in a row.
    if (screens.empty() || screens.back() != screen) screens.push_back(screen);
    // Time moves by a fixed 100 ms a look, however long a frame really takes, so the match doesn't
    // depend on the speed of the machine. The end screen's clock gets the same three ticks.
    frame_clock(runtime).fixed_time = (time_ += frame_ns);
    runtime.endgame.make().pinned_clock = end_screen_ticks_ += 3;
    switch (screen) {
      case Screen::main_menu:
        // An outcome other than 0 means that the match has been played. The same screens are then
        // passed backwards: Escape leaves the skirmish, PrevMenu the single-player menu, and EXIT
        // the program.
        return click(runtime, record.outcome ? "EXIT" : "SINGLE");
      case Screen::single_player:
        return click(runtime, record.outcome ? "PrevMenu" : "Skirmish");
      case Screen::skirmish:
        if (record.outcome) return press(SDLK_ESCAPE, SDL_SCANCODE_ESCAPE);
        // Set before Start is clicked, since the seats of the match are filled from the
        // preferences.
        frontend_session(runtime).preferences.difficulty = easy;
        return click(runtime, frontend_session(runtime).skirmish.map_name == map ? "Start" : "SelectMap");
      case Screen::map_selection: {
        const FrontendSession& session = frontend_session(runtime);
        // The list is turned by one notch a frame until the wanted map is the chosen row. LOAD
        // then leads back to the skirmish screen, where the name matches and Start is clicked.
        if (session.modal_maps[static_cast<std::size_t>(session.modal_row)] == map) return click(runtime, "LOAD");
        return turn_wheel_down(runtime);
      }
      case Screen::match:
        return play(runtime);
      default:
        // Screens that need no choice are passed with Return.
        return press(SDLK_RETURN, SDL_SCANCODE_RETURN);
    }
  }

  void play(Runtime& runtime) {
    sim::match_runtime::Match& match = *runtime.match;
    const World& world = match.world;
    const u32 tick = match_clock(runtime).timing.tick;
    record.outcome = match.contest->outcome;
    const Unit *own = commander(world, 0), *enemy = commander(world, 1);
    // Comes before the digest and before anything new is clicked: the order in the queue stems
    // from the events of an earlier look, and the digest of this tick already contains it. The
    // replay keeps the same order of things.
    if (own) note_order(match, tick, own->index);
    // Digests start with the first order, as there is nothing to repeat before it.
    if (!record.orders.empty()) record.digests[tick] = frame_run_digest(runtime);
    // Past the longest match he gives no more orders. The outcome stays 0 and the frame limit in
    // options() ends the run.
    if (match.contest->outcome || !own || !enemy || tick > longest_match) return;

    if (!orders_open_) {
      // Marked before the click, because the page is opened once and stays open.
      orders_open_ = true;
      return click_panel(runtime, orders_button);
    }
    // Walk to where the enemy began, and blast him when he is near.
    const bool near = unit_visible(match, 0, *enemy) && distance(*own, *enemy) < 300;
    // Coming near or losing sight begins the round anew with the radar click, so the view is moved
    // before the next order.
    if (near != near_) near_ = near, step_ = 0;
    const auto& start = selected_map(runtime).start_markers[1];
    // Ground that lies higher is drawn further up, by half its height: the shift by 17 is the
    // whole units of y divided by two. An enemy at z 500 and height 40 is thus clicked at 480. The
    // way there leads to a start marker, which needs no such correction.
    const MapPoint aim =
        near ? MapPoint{enemy->x >> 16, (enemy->z >> 16) - (enemy->y >> 17)} : MapPoint{start.x, start.z};
    // A look is three ticks, so a round of 10 lasts one second near the enemy and one of 60 lasts
    // six seconds on the way. The order is renewed in each round, as the enemy may have moved.
    const u32 step = step_++ % (near ? 10 : 60);
    // The steps take a frame each, because the events are handled only after they have been
    // queued: first the view moves to the aim, then D arms the special weapon, and then the click
    // on the map gives the order. On the way, step 1 does nothing and the click is a plain move.
    if (step == 0) return click_radar(runtime, aim);
    if (step == 1 && near) return press(SDLK_D, SDL_SCANCODE_D);
    if (step == 2) return click_map(runtime, aim);
  }

  // The order that the commander got from the events of this frame.
  void note_order(const sim::match_runtime::Match& match, u32 tick, u16 unit) {
    // Only a click on the map is expected to give an order, so looks after other clicks don't
    // search the queue.
    if (!expects_order_) return;
    expects_order_ = false;
    Order order[1];
    // The issue tick tells a new order from one still being carried out. A click that gave none
    // leaves an older tick at the head of the queue and isn't recorded.
    if (queue_records(match, unit, false, order) && order[0].issue_tick == tick)
      record.orders.emplace_back(tick, order[0]);
  }

  // Measured on the ground in whole map units; the height is left out.
  static f64 distance(const Unit& a, const Unit& b) { return std::hypot((a.x - b.x) / 65536.0, (a.z - b.z) / 65536.0); }

  // --- Hands ---

  void click(Runtime& runtime, const char* name) {
    for (const auto& gadget : frontend_view(runtime).resources.layout) {
      const auto& c = gadget.common;
      if (c.name != name) continue;
      f32 x = static_cast<f32>(c.xpos + c.width / 2), y = static_cast<f32>(c.ypos + c.height / 2);
      // The map selection is a panel in the middle of the 640 by 480 picture, and its gadgets are
      // placed relative to it. The first gadget is the panel itself: a width of 400 would shift
      // them by (640 - 400) / 2 = 120.
      if (runtime.state.screen == Screen::map_selection) {
        const auto& panel = frontend_view(runtime).resources.layout.front().common;
        x += static_cast<f32>((640 - panel.width) / 2), y += static_cast<f32>((480 - panel.height) / 2);
      }
      return click_frame(runtime, x, y);
    }
    ADD_FAILURE() << "no button " << name;
    // Quitting ends the test soon; without it the same search would fail in each frame up to the
    // limit.
    runtime.state.quit = true;
  }
  void click_panel(Runtime& runtime, const char* name) {
    for (const auto& gadget : hud_gadgets(runtime)) {
      const auto& c = gadget.common;
      if (c.name != name) continue;
      // The panel's gadgets are laid out in source coordinates, which the current layout maps onto
      // the canvas.
      const auto at = ui::display_layout::source_to_canvas(runtime.layout, c.xpos + c.width / 2, c.ypos + c.height / 2);
      return click_frame(runtime, static_cast<f32>(at.x), static_cast<f32>(at.y));
    }
  }
  // With the right button it moves the view.
  void click_radar(Runtime& runtime, MapPoint at) {
    const auto& radar = runtime.radar.make().canvas;
    for (i32 y = radar.y; y < radar.y + radar.height; ++y) {
      for (i32 x = radar.x; x < radar.x + radar.width; ++x) {
        const auto point = radar_world_point(runtime, static_cast<f32>(x), static_cast<f32>(y));
        // Searches backwards from pixels to the map: the first pixel whose ground lies within 16
        // units of the aim in both directions is clicked. Pixels that show no ground give no point
        // and are passed over.
        if (!point || std::abs((point->x >> 16) - at.x) > 16 || std::abs((point->z >> 16) - at.y) > 16) continue;
        return click_frame(runtime, static_cast<f32>(x), static_cast<f32>(y), SDL_BUTTON_RIGHT);
      }
    }
    ADD_FAILURE() << "the radar doesn't show " << at.x << "," << at.y;
  }
  void click_map(Runtime& runtime, MapPoint at) {
    // The view is the map point in the battlefield's corner, so a point 100 to the right of it
    // lies 100 to the right of the corner. The aim must already be in view, which the radar click
    // sees to.
    const MapPoint corner = battlefield_corner(runtime.layout), view = view_camera(runtime);
    expects_order_ = true;
    click_frame(runtime, static_cast<f32>(corner.x + at.x - view.x), static_cast<f32>(corner.y + at.y - view.y));
  }
  void click_frame(Runtime& runtime, f32 x, f32 y, u8 button = SDL_BUTTON_LEFT) {
    // Mouse events carry window coordinates, while the callers reckon in those of the renderer.
    if (runtime.sdl.renderer) SDL_RenderCoordinatesToWindow(runtime.sdl.renderer, x, y, &x, &y);
    SDL_Event event{};
    // The pointer is moved first, so that it already lies over the target when the button goes
    // down.
    event.type = SDL_EVENT_MOUSE_MOTION;
    event.motion.windowID = SDL_GetWindowID(runtime.sdl.window);
    event.motion.x = x;
    event.motion.y = y;
    SDL_PushEvent(&event);
    for (const u32 type : {SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_EVENT_MOUSE_BUTTON_UP}) {
      event = {};
      event.type = type;
      event.button.windowID = SDL_GetWindowID(runtime.sdl.window);
      event.button.button = button;
      event.button.clicks = 1;
      event.button.down = type == SDL_EVENT_MOUSE_BUTTON_DOWN;
      event.button.x = x;
      event.button.y = y;
      SDL_PushEvent(&event);
    }
  }
  static void turn_wheel_down(Runtime& runtime) {
    SDL_Event event{};
    event.type = SDL_EVENT_MOUSE_WHEEL;
    event.wheel.windowID = SDL_GetWindowID(runtime.sdl.window);
    event.wheel.y = -1;
    SDL_PushEvent(&event);
  }
  static void press(SDL_Keycode key, SDL_Scancode place) {
    for (const u32 type : {SDL_EVENT_KEY_DOWN, SDL_EVENT_KEY_UP}) {
      SDL_Event event{};
      event.type = type;
      event.key.key = key;
      event.key.scancode = place;
      event.key.down = type == SDL_EVENT_KEY_DOWN;
      SDL_PushEvent(&event);
    }
  }

  bool orders_open_ = false, expects_order_ = false, near_ = false;
  u32 step_ = 0, end_screen_ticks_ = 0;
  // Starts at the present steady time and from then on follows only the looks.
  u64 time_ = frame_pacing::steady_now_ns();
};

struct ScriptedMatch : testing::Test {
  test::TemporaryFolder folder;
  AssetStore assets{test::program_folder() / "Content", 10'000};

  ScriptedMatch() { assets.discover("", {}); }

  Options options() const {
    Options options;
    options.game_dir = test::program_folder() / "Content";
    // The preferences go to the temporary folder, so a run neither reads nor changes those of a
    // player.
    options.preferences_file = folder / "preferences.conf";
    options.mute = options.unattended = options.skip_intro = true;
    // The fixed seed gives the run with events and the replay the same match to begin with.
    options.seed = 1;
    options.max_fps = 0;
    // At 100 ms a frame the limit is 500 seconds or 15,000 ticks, well beyond longest_match, so it
    // ends only a run that got stuck.
    options.frames = 5000;
    return options;
  }

  PlayedMatch play_with_events(const char* video_driver) {
    const test::HiddenWindow screen{800, 600, video_driver};
    EXPECT_STREQ(SDL_GetCurrentVideoDriver(), video_driver);
    // The extension keeps a bare pointer to the player. Declared before the runtime, he is
    // destroyed after it, as is the window.
    Player player;
    Extension extension;
    extension.user_data = &player;
    extension.frame = Player::frame;
    extension.outcome_ready = Player::outcome_ready;
    Runtime runtime{options(), assets, extension, screen.window, screen.renderer, nullptr};
    EXPECT_EQ(runtime.run(), 0);
    EXPECT_THAT(player.screens, testing::IsSupersetOf({Screen::main_menu, Screen::single_player, Screen::skirmish,
                                                       Screen::map_selection, Screen::match}));
    EXPECT_EQ(player.screens.back(), Screen::main_menu);
    return player.record;
  }

  // Turns a recorded order back into the call that makes it. The kind is checked first, because a
  // special attack may have a target too and would otherwise become a common one.
  static void give(sim::match_runtime::Match& match, u16 unit, const Order& order) {
    if (order.kind == data::mission_types::attack_special) {
      issue_attack_special(match, unit, order.point, false, order.target.index);
    } else if (order.target) {  // someone stood where the way leads
      issue_attack_command(match, unit, order.target.index, false, &order.point);
    } else {
      issue_ground_move(match, unit, order.point, false);
    }
  }

  // The same orders, given to the match itself.
  void expect_the_same_without_events(const PlayedMatch& record) {
    Options headless = options();
    headless.headless_check = true;
    // A file of its own keeps anything the first run may have saved out of the replay.
    headless.preferences_file = folder / "headless.conf";
    Runtime runtime{headless, assets, Extension{}, nullptr, nullptr, nullptr};
    exercise_click(runtime, "SINGLE");
    exercise_click(runtime, "Skirmish");
    frontend_session(runtime).preferences.difficulty = easy;
    frontend_session(runtime).skirmish.map_name = map;
    select_map(runtime, map);
    exercise_click(runtime, "Start");
    ASSERT_TRUE(runtime.match);

    // Units remember the page that is open for them.
    const auto& gadgets = hud_gadgets(runtime);
    const auto button =
        std::ranges::find(gadgets, orders_button, [](const auto& gadget) { return gadget.common.name; });
    ASSERT_NE(button, gadgets.end());
    // The digest covers the page remembered by the units, so the orders page must be opened here
    // as the player opened it. Otherwise the first comparison could fail without any difference in
    // the battle.
    activate_match_hud(runtime, static_cast<std::size_t>(button - gadgets.begin()), true);

    sim::match_runtime::Match& match = *runtime.match;
    const u16 own = commander(match.world, 0)->index;
    auto next = record.orders.begin();
    // The map yields its ticks in rising order, so the match only ever steps forward.
    for (const auto& [tick, digest] : record.digests) {
      for (;; step_match_simulation(runtime)) {
        // Orders due at the present tick are given before the tick is compared and before it is
        // stepped. An order recorded at tick 12 is thus part of the digest of tick 12, as it was
        // in the first run. Ticks between two digests are stepped through in the same way.
        for (; next != record.orders.end() && next->first == match_clock(runtime).timing.tick; ++next)
          give(match, own, next->second);
        if (match_clock(runtime).timing.tick == tick) break;
      }
      // Stops at the first difference, as later ticks would only repeat it.
      ASSERT_EQ(frame_run_digest(runtime), digest) << "tick " << tick;
    }
    EXPECT_EQ(match.contest->outcome, record.outcome);
  }
};

}  // namespace

TEST_F(ScriptedMatch, IsWonByMouseAndKeys) {
  const PlayedMatch played = play_with_events("dummy");
  ASSERT_FALSE(played.digests.empty());
  EXPECT_EQ(played.outcome, 1) << "after " << played.digests.rbegin()->first << " ticks";
  // At least the walk and one attack.
  EXPECT_GE(played.orders.size(), 2u);
  expect_the_same_without_events(played);
}

TEST_F(ScriptedMatch, IsWonOnADisplayToo) {
  // Must live until the match has been played, because the window opens on it.
  const test::VirtualDisplay display{1024, 768};
  if (display.name().empty()) GTEST_SKIP() << "there is no Xvfb";
  setenv("DISPLAY", display.name().c_str(), 1);
  const PlayedMatch played = play_with_events("x11");
  // The replay below has no window, and later tests shouldn't find the name of a display that is
  // gone.
  unsetenv("DISPLAY");
  EXPECT_EQ(played.outcome, 1);
  expect_the_same_without_events(played);
}
