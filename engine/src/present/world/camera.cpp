/*
 * Moves the battlefield's view over the map. It keeps two positions: where the camera is and the
 * target it heads for. A jump sets both, while a glide sets the target and leaves it to
 * camera_tick to close the gap. A tick chooses the target from scrolling or following, glides,
 * adds the shake and then clamps. Mouse look moves by jumps and stops following first; its begin
 * has to come before update and end, since they use the centre, anchor and pointer saved there.
 */
#include "present/world/camera.h"

#include <algorithm>

#include "base/measures.h"
#include "present/world/radar-picture.h"
#include "sim/match-runtime/land/scenery.h"
#include "view/world-view.h"

namespace zq::present::world_renderer {
namespace {

constexpr i32 fastest_glide = 320;  // map pixels a tick
constexpr i32 look_divisor = 4;     // pixels of the pointer to a plot

CameraPoint on_map(const WorldView& view, i32 x, i32 y) {
  const World& game = view.world;
  // On a map 2048 wide with 640 shown, -5 becomes 0 and 1500 becomes 1408.
  const auto keep = [](i32 value, i32 map, i32 shown) { return value < 0 ? 0 : std::min(value, map - shown); };
  return {keep(x, game.map_width, view.camera.width), keep(y, game.map_height, view.camera.height)};
}

void fog_moves(Game& game) { game.sight_rules &= static_cast<u8>(~sight_flag::fog_valid); }
void update_radar(WorldView& view) { radar_view_rect(view, view.radar.view); }

// The target is set along with the camera, or the next tick would glide back to the old one.
// `point` is taken as it is, so callers pass it through on_map first.
void jump(WorldView& view, const CameraPoint& point) {
  view.camera_x = point.x;
  view.camera_z = point.y;
  view.camera.target = point;
  view.radar.redraw = true;
  update_radar(view);
  fog_moves(view.world);
}

CameraPoint centred(const WorldView& view, i32 x, i32 y) {
  return {x - view.camera.width / 2, y - view.camera.height / 2};
}

// Moves the target alone; the camera follows in glide().
void aim_at(WorldView& view, const FixedVec3& position) {
  const CameraPoint corner = centred(view, world_screen_x(position), world_screen_y(position));
  view.camera.target = on_map(view, corner.x, corner.y);
  fog_moves(view.world);
}

// Scrolling goes before a followed position, and that before a followed unit. A missing position
// leaves the target where it was, but a unit that is missing or out of play ends the following for
// good. With none of the three, the last target stays.
void choose_target(WorldView& view, const CameraFollow& follow) {
  CameraView& camera = view.camera;
  if (camera.scroll_countdown) {
    --camera.scroll_countdown;
    aim_at(view, {camera.scroll_x, camera.scroll_y, camera.scroll_z});
  } else if (camera.follow_position) {
    if (follow.position) aim_at(view, *follow.position);
  } else if (camera.follow_unit) {
    if (follow.unit && (follow.unit->state_flags & unit_state::in_play))
      aim_at(view, {follow.unit->x, follow.unit->y, follow.unit->z});
    else
      camera.follow_unit = false;
  }
}

// Half the way that is left. The last pixel stays.
void glide(WorldView& view, i32& camera, i32 target) {
  if (camera == target) return;
  view.radar.redraw = true;
  fog_moves(view.world);
  // Above 320 the step is the full 320, not half: a way of 1000 shrinks to 680, 360, 40, 20, 10,
  // 5, 3, 2 and 1, where the half rounds down to 0.
  const i32 way = std::abs(camera - target), step = way > fastest_glide ? fastest_glide : way / 2;
  camera += camera > target ? -step : step;
}

void warp(const CursorSink& sink, i32 x, i32 y) {
  if (sink.warp) sink.warp(sink.user, x, y);
}

}  // namespace

i32 world_screen_x(const FixedVec3& position) { return static_cast<i16>(position.x >> 16); }
// Whole map pixels are in the upper 16 bits. A place at z 100 and height 30 is drawn at 85.
i32 world_screen_y(const FixedVec3& position) { return (position.z - (position.y >> 1)) >> 16; }

void camera_set_position(WorldView& view, i32 x, i32 y, bool glide) {
  const CameraPoint point = on_map(view, x, y);
  // With a glide only the target changes here, and the camera moves in the following ticks.
  if (!glide) return jump(view, point);
  view.camera.target = point;
  fog_moves(view.world);
}

void camera_center(WorldView& view, i32 x, i32 y, bool glide) {
  const CameraPoint corner = centred(view, x, y);
  camera_set_position(view, corner.x, corner.y, glide);
}

// Not called by the engine.
void camera_center_on_position(WorldView& view, const FixedVec3& position, bool glide) {
  camera_center(view, world_screen_x(position), world_screen_y(position), glide);
}

void camera_clamp_position(WorldView& view) {
  const CameraPoint point = on_map(view, view.camera_x, view.camera_z);
  view.camera_x = point.x;
  view.camera_z = point.y;
  update_radar(view);
}

// Not called by the engine.
void camera_clamp_target(WorldView& view) {
  CameraPoint& target = view.camera.target;
  target = on_map(view, target.x, target.y);
}

// The target is kept, so a glide under way still runs to its end.
void camera_stop_follow(WorldView& view) {
  CameraView& camera = view.camera;
  camera.scroll_countdown = 0;
  camera.follow_unit = camera.follow_position = false;
}

// Not called by the engine.
void camera_tick(WorldView& view, const CameraFollow& follow, ScreenShake& shake, const RandomSource& random) {
  // The order matters: the glide needs this tick's target, and the clamp comes last because the
  // shake can push the camera over the map's edge. The shake leaves the target alone, so later
  // glides pull the camera back.
  choose_target(view, follow);
  const CameraPoint target = view.camera.target;
  glide(view, view.camera_x, target.x);
  glide(view, view.camera_z, target.y);
  camera_shake(view, shake, random);
  camera_clamp_position(view);
}

void camera_shake(WorldView& view, ScreenShake& shake, const RandomSource& random) {
  if (!shake.active) return;
  if (shake.countdown <= 0 || shake.duration <= 0) {
    shake.active = false;
    return;
  }
  const auto faded = [&shake](i32 magnitude) {
    // Fades in a straight line with the countdown; 64 bits keep the product from overflowing.
    return static_cast<i32>(i64{magnitude} * shake.countdown / shake.duration);
  };
  const i32 reach_x = faded(shake.magnitude_x), reach_y = faded(shake.magnitude_y);
  const auto draw = [&random](i32 reach) {
    // Gives 0 to reach - 1, and half the reach is taken off below. Magnitude 20 with 5 of 10 ticks
    // left has a reach of 10, so the camera moves by -5 to 4.
    return random.next ? static_cast<i32>(i64{reach} * random.next(random.user) / 32'768) : 0;
  };
  const i32 dx = draw(reach_x), dy = draw(reach_y);
  view.camera_x += dx - reach_x / 2;
  view.camera_z += dy - reach_y / 2;
  --shake.countdown;
}

void camera_to_start_entry(WorldView& view, std::span<const StartEntry> entries) {
  const auto own = std::find_if(entries.begin(), entries.end(),
                                [](const StartEntry& entry) { return entry.kind == 1 && entry.number == 0; });
  // The first match counts; without one the camera stays where it is.
  if (own != entries.end()) camera_center(view, own->x, own->y, false);
}

// Not called by the engine.
void camera_store_slot(WorldView& view, u32 slot) {
  auto& slots = view.camera.slots;
  if (slot >= slots.size()) return;
  slots[slot].x = view.camera_x;
  slots[slot].y = view.camera_z;
  slots[slot].stored = true;
}

// Not called by the engine.
void camera_recall_slot(WorldView& view, u32 slot) {
  const auto& slots = view.camera.slots;
  if (slot >= slots.size()) return;
  // Otherwise the next tick would aim at the followed unit or position again and leave the
  // recalled place.
  camera_stop_follow(view);
  jump(view, on_map(view, slots[slot].x, slots[slot].y));
}

void mouse_look_begin(WorldView& view, const CursorSink& sink) {
  camera_stop_follow(view);
  if (sink.begin) sink.begin(sink.user, view.world);
  const i32 width = sink.view_width ? sink.view_width(sink.user) : 0;
  const i32 height = sink.view_height ? sink.view_height(sink.user) : 0;
  // The pointer's place is saved for mouse_look_end. The centre is in screen pixels, but the
  // anchor is in plots.
  view.mouse_look = {true,
                     view.pointer[0],
                     view.pointer[1],
                     {width / 2, height / 2},
                     {view.camera_x / plot_size, view.camera_z / plot_size}};
  warp(sink, width / 2, height / 2);
}

void mouse_look_update(WorldView& view, const CursorSink& sink) {
  MouseLook& look = view.mouse_look;
  const i32 right = view.pointer[0] - look.centre.x, down = view.pointer[1] - look.centre.y;
  const i32 x = look.anchor.x + right / look_divisor, y = look.anchor.y + down / look_divisor;
  jump(view, on_map(view, x * plot_size, y * plot_size));
  // Taken from the clamped camera, so pushing on against the map's edge stores up no way that
  // would have to be undone. With 11 pixels to the right the view moves 2 plots and the pointer
  // goes to 3 right of the centre.
  look.anchor = {view.camera_x / plot_size, view.camera_z / plot_size};
  // What is left of the way adds up until it makes a step.
  if (right / look_divisor || down / look_divisor)
    warp(sink, look.centre.x + right % look_divisor, look.centre.y + down % look_divisor);
  // Tested last, so the movement of this call still counts when the button is already up.
  if (!(view.key_state & held_right)) mouse_look_end(view, sink);
}

void mouse_look_end(WorldView& view, const CursorSink& sink) {
  MouseLook& look = view.mouse_look;
  look.active = false;
  warp(sink, look.pointer_x, look.pointer_y);
  if (sink.finish) sink.finish(sink.user);
}

// Not called by the engine.
void project_unit_to_screen(const WorldView& view, const FixedVec3& position, i32& x, i32& y) {
  x = (position.x >> 16) - static_cast<i16>(view.camera_x) + 128;
  // Height and depth are cut to whole pixels separately here, so the result can be one off from
  // world_screen_y: z 100 with height 1 counts as 100, there as 99.
  y = (position.z >> 16) - (position.y >> 17) - static_cast<i16>(view.camera_z) + 32;
}

}  // namespace zq::present::world_renderer
