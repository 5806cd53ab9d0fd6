/*
 * Checks that a unit of another player, whose news arrives late and in bursts, is drawn moving
 * evenly on its playout, while the world and the local units stay as they are without it. A
 * MirroredPass starts a skirmish, sends a local runner and replays its recorded states to a second
 * unit at its side. It is run with the playout and without, and compare_passes sets the two side
 * by side. Two more passes play armies with no remote player, whose pictures must be equal. A
 * fixed clock times the frames, so that passes can be compared frame by frame.
 */
#include "checks/between-ticks/unit-playout-check.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/render.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/match-scene.h"
#include "app/drawing/scene/motion/mirrored-units.h"
#include "app/drawing/scene/motion/unit-poses.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/match-clock.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/program/frame-duties.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "base/measures.h"
#include "base/sha256.h"
#include "checks/benchmark/combat-armies.h"
#include "checks/between-ticks/frame-run.h"
#include "checks/match-units.h"
#include "checks/skirmish-view.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/selection/gameplay-input.h"
#include "sim/orders/units/legacy-views.h"
#include "view/picking.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

constexpr u32 frames_a_second = 120, frames_a_tick = frames_a_second / ticks_a_second;
constexpr u32 settling_ticks = 120, measured_ticks = 120, tracking_ticks = 30;
// room_needed is run_length plus one more border, counted between places that already keep a
// border from the map's edge.
constexpr i32 border = 64, run_length = 1036, room_needed = 1100, side_offset = 48;  // map units
constexpr u32 burst_ticks = 6;

constexpr i32 whole(i32 fixed) { return fixed >> 16; }
constexpr i32 fixed(i32 value) { return value * 65536; }

[[noreturn]] void fail(const std::string& message) { throw std::runtime_error("unit playout check: " + message); }

// One of x and z is 1 or -1 and the other 0. along() therefore grows as the unit advances,
// whichever way it runs: from x 900 to 890 with {-1, 0} it goes from -900 to -890.
struct Direction {
  i32 x = 0, z = 0;
  i32 along(const FixedVec3& place) const { return place.x * x + place.z * z; }
};

FixedVec3 place_of(const Unit& unit) { return {unit.x, unit.y, unit.z}; }

u16 create(sim::match_runtime::Match& match, u8 player, u16 type, const FixedVec3& place) {
  const auto* made = match.create({.player = player, .type = type, .place = place, .finished = 1});
  return made ? made->index : u16{0};
}

// A fast unit of this machine's player on its way across the map.
struct Runner {
  u16 unit = 0, type = 0;
  Direction way;
};

Runner send_runner(Runtime& runtime) {
  sim::match_runtime::Match& match = *runtime.match;
  const World& world = match.world;
  const auto units = player_units(world, world.players[world.local_player]);
  const auto commander = std::ranges::find_if(units, [](const Unit& unit) { return unit.type_index != 0; });
  if (commander == units.end()) fail("found no local commander");
  const i32 right = world.width_cells / 2 * tile_side - border, bottom = world.height_cells / 2 * tile_side - border;
  const i32 x = std::max(std::min(whole(commander->x) - 260, right), border),
            z = std::max(std::min(whole(commander->z) + 170, bottom), border);

  // The free distance in each direction, of which the longest is taken and the first listed on a
  // tie. With x at 500 and right at 2000, the first two are 1500 and 436.
  const std::pair<i32, Direction> ways[] = {
      {right - x, {1, 0}}, {x - border, {-1, 0}}, {bottom - z, {0, 1}}, {z - border, {0, -1}}};
  const auto& [room, way] = *std::ranges::max_element(ways, {}, [](const auto& one) { return one.first; });
  if (room < room_needed)
    fail("the map leaves the runners " + std::to_string(room) + " pixels, not " + std::to_string(room_needed));
  const u16 unit = add_runner(runtime, on_ground(match, x, z));
  if (!unit) fail("found no runner type to make");
  issue_ground_move(match, unit, on_ground(match, x + run_length * way.x, z + run_length * way.z), false);
  return {unit, world.units[unit].type_index, way};
}

void leave_skirmish(Runtime& runtime) {
  frame_clock(runtime).fixed_time.reset();
  leave_for_main_menu(runtime);
}

// Frames at 120 a second of a clock of their own.
class Frames {
 public:
  // Sets the clock, its presentation and the match's last_clock to the same start for each pass,
  // so that frame n has the same time in all of them.
  explicit Frames(Runtime& runtime) : runtime_(runtime) {
    FrameClock& clock = frame_clock(runtime);
    clock.fixed_time = 0;
    clock.fixed_rate = frames_a_second;
    clock.presentation = {};
    match_clock(runtime).timing.last_clock = 0;
  }
  Frames(const Frames&) = delete;
  Frames& operator=(const Frames&) = delete;
  // This runs also when a check throws, so the fixed clock does not outlive the frames it was set
  // for.
  ~Frames() {
    frame_clock(runtime_).fixed_time.reset();
    frame_clock(runtime_).fixed_rate = 0;
    if (match_camera(runtime_).tracking) stop_match_tracking(runtime_);
  }

  template <class BeforeStep>
  void draw(BeforeStep&& before_step) {
    // Puts each frame in the middle of its slot: at 1/240 of a second, then 3/240, then 5/240.
    // Half a frame lies between it and the nearest multiple of 1/120, so rounding to whole
    // nanoseconds cannot carry it across one.
    frame_clock(runtime_).fixed_time = (2 * number_++ + 1) * ns_in_second / (2 * frames_a_second);
    take_frame_time(runtime_);
    move_match_camera(runtime_);
    // Comes after move_match_camera, so that a camera set by the caller is not moved by it in the
    // same frame.
    before_step();
    step_match_frame(runtime_);
    // Emptied just before the drawing, so that a place found here afterwards comes from this frame
    // and not from an older one.
    match_models(runtime_).presentation.watched.drawn_at.reset();
    rebuild_surface(runtime_);
  }

 private:
  Runtime& runtime_;
  u64 number_ = 0;
};

// What the local runner was at a tick, moved to the side: the mirrored one gets it later, in bursts.
struct News {
  FixedVec3 place;
  u16 heading = 0;
  i32 speed = 0;
  sim::ground_orders::MirroredNavigation route;
};

struct RunnerFrame {
  u32 tick = 0;
  i32 mirrored_drawn = 0, mirrored_simulated = 0, local_drawn = 0;  // along the run
  FixedVec3 local_place;
  u64 world_digest = 0;
};

struct Pass {
  std::vector<RunnerFrame> frames;
  i32 speed = 0;  // 16.16 to the tick
};

// Records the local runner's state at each tick and replays it later to a unit of another player.
// news_[n] is the state n ticks after start_tick_; told_by, replay_news and draw_frame all rest on
// that.
class MirroredPass {
 public:
  MirroredPass(Runtime& runtime, bool played_out) : runtime_(runtime), played_out_(played_out) {}

  Pass run() {
    start_skirmish_view(runtime_);
    unit_playout(runtime_).shown = played_out_;
    runner_ = send_runner(runtime_);
    seat_other_player();
    make_mirrored_runner();
    // The new table points to this pass, so it must not stay in the runtime after run(). The guard
    // below puts the old one back even if a check throws; it refers to kept, which is declared
    // before it and so outlives it.
    const Extension kept = std::exchange(runtime_.extension, hooks());
    struct Restore {
      Runtime& runtime;
      const Extension& extension;
      ~Restore() { runtime.extension = extension; }
    } const restore{runtime_, kept};

    Frames frames{runtime_};
    Pass pass;
    measure(frames, pass);
    if (played_out_) check_what_is_shown(frames, pass);
    return pass;
  }

 private:
  sim::match_runtime::Match& match() const { return *runtime_.match; }
  const Unit& local() const { return match().world.units[runner_.unit]; }
  const Unit& mirrored() const { return match().world.units[mirrored_]; }
  u32 tick() const { return match_clock(runtime_).timing.tick - start_tick_; }

  void seat_other_player() {
    World& world = match().world;
    const auto* found = std::find_if(world.players, world.players + player_count, [&](const Player& player) {
      return player.active && &player != &world.players[world.local_player];
    });
    if (found == world.players + player_count) fail("the skirmish has no other player");
    other_ = static_cast<u8>(found - world.players);
    world.players[other_].controller = controller::remote;
    // An alliance is held in four places. For players 0 and 1 this sets allies[1] and allied_by[1]
    // of player 0, and allies[0] and allied_by[0] of player 1.
    for (const auto& [one, another] : {std::pair{world.local_player, other_}, std::pair{other_, world.local_player}})
      world.players[one].allies[another] = world.players[one].allied_by[another] = 1;
  }

  void make_mirrored_runner() {
    // Recorded first, because the new unit is made at the place in this news, and replay_news
    // needs a list that is not empty.
    record_news();
    mirrored_ = create(match(), other_, runner_.type, news_.front().place);
    if (!mirrored_) fail("the mirrored runner was not made");
    start_tick_ = match_clock(runtime_).timing.tick;
    unit_playout(runtime_).player_ticks[other_] = static_cast<i32>(start_tick_);
    match_models(runtime_).presentation.watched = {mirrored_, {}};
  }

  // A table of its own: the hooks of the program would be called with the wrong user data.
  Extension hooks() {
    Extension extension;
    extension.user_data = this;
    extension.simulation_step = [](void* pass, Runtime& runtime) {
      // The step goes first and the news is laid over its result, so the mirrored unit is put
      // where the news says, whatever the simulation did with it in that tick.
      step_match_simulation(runtime);
      static_cast<MirroredPass*>(pass)->replay_news();
      return true;
    };
    return extension;
  }

  void record_news() {
    const auto& ground = *match().movement->ground_runtimes[runner_.unit];
    // Swapping the axes gives an offset across the run: 48 in z for way {1, 0}, -48 in x for {0,
    // -1}. Place and route are moved alike, but the route's points are whole map units, so only
    // the place goes through fixed().
    const i32 dx = side_offset * runner_.way.z, dz = side_offset * runner_.way.x;
    News news{{local().x + fixed(dx), local().y, local().z + fixed(dz)}, local().heading, ground.motion.speed, {}};
    news.route.count = static_cast<i32>(std::min<u32>(ground.navigation.point_count, 3));
    for (i32 i = 0; i < news.route.count; ++i) {
      const auto& point = ground.navigation.points[static_cast<std::size_t>(i)];
      news.route.points[static_cast<std::size_t>(i)] = {static_cast<i16>(point.x + dx), static_cast<i16>(point.z + dz)};
    }
    news_.push_back(news);
  }

  // Every sixth tick is told two ticks later, and every fourth time not before five.
  u32 told_by(u32 elapsed) const {
    u32 told = 0;
    for (u32 burst = 0; burst * burst_ticks <= elapsed; ++burst)
      if (elapsed >= burst * burst_ticks + (burst % 4 == 3 ? 5 : 2)) told = burst * burst_ticks;
    return told;
  }

  void replay_news() {
    const u32 index = std::min(told_by(tick()), static_cast<u32>(news_.size()) - 1);
    const News& news = news_[index];
    auto& slots = match().state.views->slots;
    if (mirrored_ >= slots.size()) return match().fault.raise("placed unit outside the pool");
    place_unit(match(), slots[mirrored_], news.place.x, news.place.y, news.place.z, 1);
    match().world.units[mirrored_].heading = news.heading;
    auto& ground = *match().movement->ground_runtimes[mirrored_];
    ground.motion.speed = news.speed;
    ground.mirrored_navigation.count = news.route.count;
    ground.mirrored_navigation.points = news.route.points;
    // This is the tick of the news, not the present one: 22 ticks after the start it is
    // start_tick_ + 12.
    unit_playout(runtime_).player_ticks[other_] = static_cast<i32>(start_tick_ + index);
  }

  // Keeps the camera on the local runner, but leaves it alone while it is tracking. After the
  // drawing it records news up to the tick reached, so that news_ has an entry for that tick too.
  void draw_frame(Frames& frames) {
    frames.draw([this] {
      if (!match_camera(runtime_).tracking) center_camera_on_unit(runtime_, runner_.unit);
    });
    while (news_.size() <= tick()) record_news();
  }

  FixedVec3 drawn() const {
    const auto& place = match_models(runtime_).presentation.watched.drawn_at;
    if (!place) fail("the mirrored runner was not drawn at tick " + std::to_string(tick()));
    return *place;
  }

  void measure(Frames& frames, Pass& pass) {
    std::optional<FixedVec3> from;
    // The condition is tested before the drawing, so the frame that reaches tick 240 is still
    // measured. The frames thus span the whole 120 ticks by which the speed is divided.
    while (tick() < settling_ticks + measured_ticks) {
      draw_frame(frames);
      const FixedVec3 mirrored_place = drawn();
      if (tick() < settling_ticks) continue;
      if (!from) from = place_of(local());
      const MatchModels& models = match_models(runtime_);
      const FixedVec3 local_place = shown_unit_position(models, local());
      pass.frames.push_back({tick(), runner_.way.along(mirrored_place), runner_.way.along(place_of(mirrored())),
                             runner_.way.along(local_place), local_place, frame_run_digest(runtime_)});
    }
    if (!from) fail("the runners' measured ticks were not reached");
    // The local runner's way along the run, spread over the ticks: from 1000 to 1360 is 360 / 120
    // = 3 pixels a tick, held as 196608.
    pass.speed = (runner_.way.along(place_of(local())) - runner_.way.along(*from)) / static_cast<i32>(measured_ticks);
  }

  // While the runners still run: the other order of these steps would find them at their goal.
  void check_what_is_shown(Frames& frames, const Pass& pass) {
    constexpr i32 apart = fixed(6);
    // The pointer check needs points that lie in one box and not in the other, so frames are drawn
    // until the two places are at least 6 pixels apart.
    do draw_frame(frames);
    while (std::abs(runner_.way.along(drawn()) - runner_.way.along(place_of(mirrored()))) < apart);
    check_pointer();
    check_whole_tick(pass);
    check_tracking(frames);
  }

  // Tests a point against the root bounds of the unit's model as if it stood at the given place
  // and rotation. This lets the one unit be tried both where it is drawn and where it is held.
  bool hit(const FixedVec3& place, const sim::model_runtime::RotationWords& rotation, MapPoint point) const {
    const auto* instance = match().instance(mirrored_);
    if (!instance) fail("the mirrored runner has no model");
    return sim::gameplay_input::hits_root_bounds(
        {mirrored_, place.x, place.y, place.z, rotation, instance->model.model.get()},
        {runtime_.view->camera_x, runtime_.view->camera_z}, {point.x, point.y});
  }

  void check_pointer() {
    const auto pose = mirrored_pose(match_models(runtime_), mirrored());
    if (!pose) fail("the mirrored runner has no pose on the playout");
    const FixedVec3 held = place_of(mirrored());
    const auto viewport = live_viewport(runtime_, view_camera(runtime_));
    std::optional<MapPoint> only_drawn, only_held;  // on the canvas
    // Searches around both places for a point that is only in the drawn box and one that is only
    // in the held box. Points in both or in neither cannot tell which place the pointer goes by.
    for (const FixedVec3& place : {pose->position, held}) {
      const auto middle = project_match_point(viewport, place);
      update_match_pointer(runtime_, static_cast<f32>(middle.x), static_cast<f32>(middle.y));
      const MapPoint pointer{runtime_.view->pointer[0], runtime_.view->pointer[1]};
      constexpr i32 reach = 48;
      for (i32 dy = -reach; dy <= reach; ++dy) {
        for (i32 dx = -reach; dx <= reach; ++dx) {
          const f64 zoom = match_camera(runtime_).zoom;
          // dx and dy are canvas pixels, while the box test takes map points: at zoom 2, 48 canvas
          // pixels are 24 map units. The canvas point is the one kept, because picked_at puts the
          // pointer there.
          const MapPoint at{pointer.x + static_cast<i32>(dx / zoom), pointer.y + static_cast<i32>(dy / zoom)};
          const bool on_drawn = hit(pose->position, {pose->roll, pose->heading, pose->pitch}, at);
          const bool on_held = hit(held, present::model::rotation_of(mirrored()), at);
          if (on_drawn == on_held) continue;
          std::optional<MapPoint>& found = on_drawn ? only_drawn : only_held;
          if (!found) found = MapPoint{middle.x + dx, middle.y + dy};
        }
      }
    }
    if (!only_drawn || !only_held)
      fail("the mirrored runner's box where it is drawn and where it is held are the same");
    if (picked_at(*only_drawn) != mirrored_)
      fail("a point in the mirrored runner's box where it is drawn did not pick it");
    if (picked_at(*only_held) == mirrored_)
      fail("a point only in the mirrored runner's box at its simulated place picked it");
    std::printf(
        "unit playout: the pointer picks the mirrored runner where it is drawn, %d pixels from its simulated "
        "place\n",
        std::abs(whole(runner_.way.along(pose->position) - runner_.way.along(held))));
  }

  u16 picked_at(MapPoint point) {
    update_match_pointer(runtime_, static_cast<f32>(point.x), static_cast<f32>(point.y));
    return pointer_state(runtime_).cursor_unit;
  }

  void check_whole_tick(const Pass& pass) {
    // Has to be read before the next drawing replaces it. That drawing shows the present tick
    // again as a whole one, without a step, so the unit may move by two ticks' running at most.
    const i32 before = runner_.way.along(drawn());
    runtime_.state.tick_alpha = 1;
    render_match_surface(runtime_);
    const auto pose = mirrored_pose(match_models(runtime_), mirrored());
    const FixedVec3 place = drawn();
    if (!pose || place.x != pose->position.x || place.z != pose->position.z)
      fail("a frame of the whole tick did not draw the mirrored runner on its playout");
    const i32 moved = std::abs(runner_.way.along(place) - before);
    if (moved > 2 * pass.speed)
      fail("a frame of the whole tick moved the mirrored runner " + std::to_string(whole(moved)) +
           " pixels from the frame before");
    std::printf(
        "unit playout: a whole tick's frame draws the mirrored runner on its playout, %d pixels from its "
        "simulated place\n",
        std::abs(whole(runner_.way.along(place) - runner_.way.along(place_of(mirrored())))));
  }

  void check_tracking(Frames& frames) {
    begin_match_tracking(runtime_, mirrored_);
    for (const u32 end = tick() + tracking_ticks; tick() < end;) {
      draw_frame(frames);
      if (!match_models(runtime_).presentation.watched.drawn_at) fail("the tracked mirrored runner was not drawn");
      const FixedVec3 place = drawn();
      const MapPoint camera = match_camera(runtime_).position;
      const MapSize visible = visible_map_size(runtime_);
      // Half the visible size is added because the camera's position is the corner of the view.
      // With the camera at x 200 and 640 visible, a unit drawn at 520.4 counts as centred, since
      // its place is rounded down to 520.
      if (camera.x + visible.width / 2 == whole(place.x) && camera.y + visible.height / 2 == whole(place.z)) continue;
      fail("the tracking camera is at " + std::to_string(camera.x) + "," + std::to_string(camera.y) +
           ", not centred on the mirrored runner at " + std::to_string(whole(place.x)) + "," +
           std::to_string(whole(place.z)));
    }
  }

  Runtime& runtime_;
  bool played_out_;
  Runner runner_;
  u16 mirrored_ = 0;
  u8 other_ = 0;
  u32 start_tick_ = 0;
  std::vector<News> news_;
};

struct Evenness {
  u32 steps = 0, still = 0;
  // 1 is a step of the even size, 0 is none at all and a negative number is a step back.
  f64 least = 0, most = 0;  // of the even step
};

Evenness evenness(const char* title, const Pass& pass, i32 RunnerFrame::*place) {
  Evenness result;
  const f64 even_step = pass.speed / static_cast<f64>(frames_a_tick);
  for (std::size_t i = 1; i < pass.frames.size(); ++i) {
    const f64 step = (pass.frames[i].*place - pass.frames[i - 1].*place) / even_step;
    result.least = result.steps ? std::min(result.least, step) : step;
    result.most = std::max(result.most, step);
    result.still += step == 0;
    ++result.steps;
  }
  std::printf("unit playout: %s: %u steps, %u still, %.2f to %.2f of the even step\n", title, result.steps,
              result.still, result.least, result.most);
  return result;
}

void compare_passes(const Pass& with, const Pass& without) {
  if (with.frames.empty() || with.frames.size() != without.frames.size())
    fail("the passes drew " + std::to_string(with.frames.size()) + " and " + std::to_string(without.frames.size()) +
         " frames");
  // 65536 is one pixel a tick in 16.16. The speed is a divisor below, so this also rules out zero.
  if (with.speed <= 65'536) fail("the local runner did not run");
  f64 least = 0, most = 0, sum = 0;
  for (std::size_t i = 0; i < with.frames.size(); ++i) {
    const RunnerFrame &a = with.frames[i], &b = without.frames[i];
    const std::string tick = std::to_string(a.tick);
    if (a.world_digest != b.world_digest)
      fail("drawing the mirrored runner on its playout changed the world at tick " + tick);
    if (a.local_place.x != b.local_place.x || a.local_place.z != b.local_place.z)
      fail("the local runner was drawn elsewhere with the playout at tick " + tick);
    // Counted in ticks of running: simulated at 600 and drawn at 612, with 3 pixels a tick, is -4,
    // four ticks ahead.
    const f64 behind = static_cast<f64>(a.mirrored_simulated - a.mirrored_drawn) / with.speed;
    least = i ? std::min(least, behind) : behind;
    most = std::max(most, behind);
    sum += behind;
  }
  const f64 average = sum / static_cast<f64>(with.frames.size());
  std::printf("unit playout: the runners run %.2f pixels a tick; %zu frames measured at %u a second\n",
              with.speed / 65536.0, with.frames.size(), frames_a_second);
  const Evenness shown = evenness("the mirrored runner on its playout", with, &RunnerFrame::mirrored_drawn);
  const Evenness plain = evenness("the mirrored runner without it", without, &RunnerFrame::mirrored_drawn);
  evenness("the mirrored runner's simulated place", with, &RunnerFrame::mirrored_simulated);
  evenness("the local runner", with, &RunnerFrame::local_drawn);
  std::printf(
      "unit playout: drawn %.2f to %.2f ticks behind its simulated place (below 0 ahead of it), %.2f on "
      "average\n",
      least, most, average);
  std::fflush(stdout);
  // Makes sure that the replay was uneven to begin with: without the playout at least half the
  // steps must be still, and the largest at least three times the even one. Otherwise even steps
  // on the playout would prove nothing.
  if (plain.still * 2 < plain.steps || plain.most < 3) fail("the mirrored runner's records did not arrive in bursts");
  if (shown.still) fail("the mirrored runner held still on its playout");
  if (shown.least < 0.5 || shown.most > 2) fail("the mirrored runner did not move evenly on its playout");
  // least has to be below 0, which shows that the unit was drawn ahead of its last news at some
  // frame and did not just trail it. The other limits are 12 ticks ahead, 18 behind and 2 on
  // average.
  if (least >= 0 || least < -12 || most > 18 || std::fabs(average) > 2)
    fail("the mirrored runner was not drawn near its simulated place, moved on ahead of it");
}

struct QuietFrame {
  base::sha256::Digest picture;
  u64 world = 0;
};

// Two armies, and nobody at another machine.
std::vector<QuietFrame> play_quietly(Runtime& runtime, bool played_out) {
  constexpr u64 army = 6;
  start_skirmish_view(runtime);
  unit_playout(runtime).shown = played_out;
  spawn_combat_armies(runtime, army);
  send_runner(runtime);
  std::vector<QuietFrame> seen;
  {
    // The frames have a block of their own, so that the fixed clock is given back before the
    // skirmish is left.
    Frames frames{runtime};
    while (match_clock(runtime).timing.tick < measured_ticks) {
      frames.draw([] {});
      seen.push_back({base::sha256::digest_of(match_pictures(runtime).battlefield.pixels), frame_run_digest(runtime)});
    }
  }
  const MatchModels& models = match_models(runtime);
  // Asked after the last frame but before leave_skirmish, while the match whose units it reads is
  // still there.
  for (const Unit& unit : runtime.match->state.units) {
    if (unit.type_index && mirrored_pose(models, unit))
      fail("unit " + std::to_string(unit.index) + " of the skirmish was drawn on the playout");
  }
  leave_skirmish(runtime);
  return seen;
}

std::size_t compare_quiet_passes(Runtime& runtime) {
  const auto with = play_quietly(runtime, true), without = play_quietly(runtime, false);
  if (with.size() != without.size()) fail("the passes with no other machine drew different numbers of frames");
  for (std::size_t i = 0; i < with.size(); ++i) {
    const std::string frame = std::to_string(i);
    // The pictures are compared by digest, so a single differing byte is enough to fail, and the
    // frame's number tells where the passes parted.
    if (with[i].picture != without[i].picture)
      fail("with no other machine's player, frame " + frame + " differs with the playout");
    if (with[i].world != without[i].world)
      fail("with no other machine's player, the world differs with the playout at frame " + frame);
  }
  return with.size();
}

}  // namespace

void check_unit_playout(Runtime& runtime) {
  // This pass also makes the pointer, whole-tick and tracking checks, so their failures come
  // before any comparison. Each skirmish is left before the next one starts in the same runtime.
  const Pass with = MirroredPass{runtime, true}.run();
  leave_skirmish(runtime);
  const Pass without = MirroredPass{runtime, false}.run();
  leave_skirmish(runtime);
  compare_passes(with, without);
  const std::size_t quiet = compare_quiet_passes(runtime);
  std::printf(
      "unit playout: %zu frames drew the other machine's runner evenly on its playout, with the local runner "
      "and the world as without it, and %zu frames with no other machine's player as without it\n",
      with.frames.size(), quiet);
  std::fflush(stdout);
}

}  // namespace zq::app
