// Checks of a match's keys: the game's speed, the side column, and the view that follows a unit.
#include <SDL3/SDL.h>

#include "app/controls/input/dispatch.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/match/hud/match-messages.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/view/game-speed.h"
#include "app/program/frame-duties.h"
#include "app/program/frame.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/widgets/event-conversion.h"
#include "base/ascii.h"
#include "base/measures.h"
#include "checks/match-view/match-view-checks.h"
#include "checks/match-view/view-check.h"
#include "sim/match-runtime/orders/orders.h"
#include "view/speed.h"

namespace zq::app {
namespace {

// Step by step to the end of the range, and once against it.
void walk_speed(const ViewCheck& check, u32 key, i32 step, i32 end) {
  // The log is emptied before the key, so the lines answered belong to this press alone.
  const auto press = [&] {
    sim::messages::clear_messages(check.view());
    check.tap(key);
    return match_message_lines(check.runtime);
  };
  // Ends one step past the limit, which serves both directions: from 18 up to 20 it expects 19 and
  // 20 and stops at 21. If the speed already stands at the end, no step is expected.
  for (i32 speed = check.world().game_speed + step; speed != end + step; speed += step) {
    const std::vector<std::string> lines = press();
    check.require(check.world().game_speed == speed, joined("the key did not lead to speed ", speed));
    const i32 above = speed - normal_speed;
    // A number below normal brings its own minus, so a space takes the place of the plus. Only the
    // start of the line is compared, which leaves room for text after it.
    const std::string told = above ? joined("Game Speed  ", above > 0 ? '+' : ' ', above) : "Game Speed Normal";
    check.require(lines.size() == 1 && lines[0].starts_with(told), "the log does not say", told);
  }
  // The press beyond the limit must neither change the speed nor write a message.
  check.require(press().empty() && check.world().game_speed == end, joined("the speed did not stop at ", end));
}

// The walker has to be set before follow or zoom is called, since both measure the view against
// it.
struct TrackingCheck : ViewCheck {
  using ViewCheck::ViewCheck;
  u16 walker = 0;

  MapPoint middle() const {
    const Area field = battlefield_area(runtime);
    return {field.x + field.width / 2, field.y + field.height / 2};
  }

  void run_frame() const {
    constexpr u64 frame_ns = 33'000'000;
    // The unit moves first and the camera last. In the other order the view would be centred on
    // the place that the unit has just left, and follow would fail.
    tick();
    // The clock is pushed by hand, because no real frames pass here and the camera's movement
    // needs time to go by.
    frame_clock(runtime).frame_time += frame_ns;
    move_match_camera(runtime);
  }

  // Requires the unit in the exact middle after every one of 20 frames, in whole world units. The
  // visible size is read anew each time, since it changes while the zoom is under way.
  void follow(const char* when) const {
    constexpr i32 frames = 20;
    const FixedVec3 start = position(walker);
    for (i32 frame = 0; frame < frames; ++frame) {
      run_frame();
      const MapPoint view = view_camera(runtime);
      const MapSize visible = visible_map_size(runtime);
      require(view.x + visible.width / 2 == unit(walker).x >> 16 && view.y + visible.height / 2 == unit(walker).z >> 16,
              "the followed unit left the middle of the view", when);
    }
    // A unit that stands still would stay in the middle without any following.
    require(ground_distance(position(walker), start) > 0, "the followed unit stood still", when);
  }

  // Sends the wheel through the same dispatch as other events, with the pointer in the middle of
  // the battlefield.
  void turn_wheel(f32 steps) const {
    SDL_Event event = check_wheel_event(runtime, static_cast<f32>(middle().x), static_cast<f32>(middle().y), steps);
    bool running = true;
    dispatch_event(runtime, event, running);
  }

  // The wheel takes the view into the player's hands. T gives it back while the zoom is still on its way.
  void zoom(f32 steps, const char* when) const {
    // A reference, so the later tests see the camera as it is after the wheel, while the zoom
    // before it is kept as a copy.
    const MatchCamera& camera = match_camera(runtime);
    const f32 before = camera.zoom;
    turn_wheel(steps);
    require(!camera.tracking, "the wheel did not end the following", when);
    tap(SDLK_T);
    follow(when);
    // The product is positive when the zoom went the way of the wheel: from 1 to 2 with 4 steps,
    // and just as well from 2 to 1 with -4.
    require((camera.zoom - before) * steps > 0, "the wheel did not change the zoom", when);
  }
};

}  // namespace

void check_game_speed_messages(Runtime& runtime) {
  const ViewCheck check{runtime, "game speed check"};
  const i32 entry = check.world().game_speed;
  const sim::speed::Range range = game_speed_range(runtime);
  // Plus goes from the present speed to the top, and minus then walks the whole range down from
  // there.
  walk_speed(check, SDLK_EQUALS, 1, range.max);
  walk_speed(check, SDLK_MINUS, -1, range.min);
  // The old speed is put back before the log is emptied, so no message of the check stays behind.
  set_game_speed(runtime, entry);
  sim::messages::clear_messages(check.view());
  check.say(joined("plus and minus step from ", range.min, " to ", range.max, ", each with its message"));
}

void check_match_panel_keys(Runtime& runtime) {
  const ViewCheck check{runtime, "match panel key check"};
  check.select_alone(check.commander());
  constexpr std::pair<const char*, OrderCommand> commands[] = {
      {"MOVE", OrderCommand::move}, {"ATTACK", OrderCommand::attack}, {"PATROL", OrderCommand::patrol}};
  for (const auto& [name, command] : commands) {
    const std::size_t button = check.order_button(name);
    const auto key = std::get<ui::gui_layout::ButtonFields>(hud_gadgets(runtime)[button].fields).quickkey;
    check.require(key != 0, "found no quick key of", name);
    // Key codes of letters are those of the small letters, so a quick key stored as M is tapped as
    // m.
    check.tap(static_cast<u32>(base::lower(static_cast<char>(key))));
    check.require(armed_command(runtime) == command, "the quick key did not arm", name);
  }
  reset_match_command(runtime);

  const u32 pages = definition_of(check.world(), check.unit(check.commander()))->gui_page_count;  // with the orders
  // With only two pages, period and comma would both lead to the other page, and a mix-up of the
  // two would pass.
  check.require(pages > 2, "the commander has too few pages to tell the keys apart");
  show_match_page_by_key(runtime, 0);
  // With three pages, period must lead to 1, 2 and round to 0. From there comma has to answer 2, 1
  // and 0.
  for (u32 turns = 1; turns <= pages; ++turns) {
    check.tap(SDLK_PERIOD);
    check.require(match_panel_page(runtime) == turns % pages, joined("period did not turn to page ", turns % pages));
  }
  for (u32 page = pages; page-- > 0;) {
    check.tap(SDLK_COMMA);
    check.require(match_panel_page(runtime) == page, joined("comma did not turn to page ", page));
  }
  check.say(joined("quick keys arm their commands; period and comma go round ", pages, " pages"));
}

void check_tracking_zoom(Runtime& runtime) {
  TrackingCheck check{runtime, "tracking zoom check"};
  check.start_from_skirmish_menu();
  // Puts the frame time back at the end of the check, after run_frame has moved it on.
  const base::ScopedValue frame_time{frame_clock(runtime).frame_time, frame_clock(runtime).frame_time};
  check.walker = check.add_own("ARMPW", check.open_ground(100, 100));
  check.select_alone(check.walker);
  // The way must be long enough for three calls of follow, 60 frames together, because each one
  // requires the unit to have moved.
  issue_ground_move(check.match(), check.walker, check.open_ground(400, 400), false);
  check.point_at(check.middle());
  check.tap(SDLK_T);
  check.follow("after T");
  check.zoom(4, "on the way in");
  check.zoom(-4, "on the way out");
  check.say("T keeps a moving unit in the middle while the view zooms in and out");
  return_to_skirmish_menu(runtime);
}

}  // namespace zq::app
