/*
 * Turns the shots in flight into entries of models.draws, in two passes: one for weapons whose
 * look has a model, one for those drawn with lines or sprites. Both passes go through each_shot,
 * which pairs a pose in models.shots with the projectile of the same index, so the poses must
 * match the world's projectiles before either pass runs. The projectile tells what the shot is and
 * how old it is, the pose where it is shown.
 */
#include "app/drawing/scene/effects/projectile-draws.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "app/core/painting/sprite-files.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/effects/effect-sprites.h"
#include "app/match/setup/match-content.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using sim::effect_particles::DrawRole;

// `WeaponDef::render_type`.
enum WeaponLook : u8 { laser = 0, missile = 1, guided_model = 3, shell = 4, flame = 5, bomb = 6, lightning = 7 };

// Divides the looks between the two passes. A look added here also needs a case in rotation_of if
// it is to turn with its flight, and one left out needs a case in draw_other_projectiles to be
// seen.
bool has_model(u8 look) { return look == missile || look == guided_model || look == bomb; }

// Calls show(shot, weapon, pose) for each shot that the viewing player sees.
template <class Show>
void each_shot(MatchModels& models, bool with_model, Show&& show) {
  sim::match_runtime::Match& match = *models.match;
  const World& world = *match.state.world;
  for (std::size_t i = 0; i < models.shots.size(); ++i) {
    const Projectile& shot = world.projectiles[i];
    // Weapon numbers begin at 1, so 0 marks a slot without a weapon and the definition lies at
    // number - 1. Shots with burst_left set are passed over.
    if (shot.weapon < 1 || shot.weapon > weapon_type_count || !world.weapon_defs || shot.burst_left) continue;
    const WeaponDef& weapon = world.weapon_defs[shot.weapon - 1];
    if (has_model(weapon.render_type) != with_model || !point_visible(match, world.viewing_player, shot.position))
      continue;
    show(shot, weapon, models.shots[i]);
  }
}

// --- Models ---

RotationWords rotation_of(u8 look, const ShotPose& pose) {
  // The sum is cut to 16 bits, so the angle wraps around the full circle: 0xC000 plus a half turn
  // gives 0x4000.
  constexpr u16 half_turn = 0x8000;
  if (look == missile) return {0, static_cast<u16>(pose.heading + half_turn), static_cast<u16>(pose.pitch + half_turn)};
  return look == bomb ? RotationWords{0, pose.heading, pose.pitch} : RotationWords{};
}

// --- Lines ---

void add_ray(MatchModels& models, const SceneView& view, const FixedVec3& from, const FixedVec3& to,
             const RgbColour& colour) {
  const auto a = project_match_point(view.on_scene, from), b = project_match_point(view.on_scene, to);
  models.draws.add(WorldDrawKind::line, LineDraw{a.x, a.y, b.x, b.y, colour, 0, true, from, to});
}

// The beam runs from the shot's position back to its origin. The screen ends may change places
// below, while the world ends keep theirs, so the two pairs needn't run the same way.
void draw_laser(Runtime& runtime, MatchModels& models, const SceneView& view, const WeaponDef& weapon,
                const ShotPose& pose) {
  auto from = project_match_point(view.on_scene, pose.position), to = project_match_point(view.on_scene, pose.origin);
  // Also in the world, where the second line would otherwise hide behind the first.
  const auto add_line = [&](i32 x0, i32 y0, i32 x1, i32 y1, u8 colour, const FixedVec3& beside) {
    const RgbColour rgb = ui_colour_rgb(runtime, colour);
    models.draws.add(WorldDrawKind::line,
                     LineDraw{x0, y0, x1, y1, rgb, 0, true, pose.position + beside, pose.origin + beside});
  };
  if (weapon.color2) {
    // A second line beside it makes the beam two pixels wide.
    constexpr i32 pixel = 65536;
    // The second line lies across the beam's longer direction, or the two would cover each other:
    // a beam 10 wide and 3 high gets it one row above, a beam 3 wide and 10 high gets it to the
    // side. The swap makes the beam run from left to right, or from top to bottom.
    if (std::abs(from.y - to.y) < std::abs(from.x - to.x)) {
      if (from.x > to.x) std::swap(from, to);
      add_line(from.x, from.y - 1, to.x, to.y - 1, weapon.color2, {0, 0, -pixel});
    } else {
      if (from.y > to.y) std::swap(from, to);
      add_line(from.x - 1, from.y, to.x + 1, to.y, weapon.color2, {-pixel, 0, 0});
    }
  }
  // The main line comes after the second one and uses the ends as swapped above. Without a second
  // colour nothing was swapped.
  add_line(from.x, from.y, to.x, to.y, weapon.color, {});
}

// The same in every frame of a tick.
struct BoltRandom {
  u32 state;
  i32 jitter() {
    state = state * 214'013 + 2'531'011;
    // The 15 random bits are scaled to 0 to 10 and then shifted, so the result runs from -5 to 5:
    // 32767 * 22 / 65536 gives 10, and less 5 that is 5.
    return static_cast<i32>((((state >> 16) & 32'767) * 22) >> 16) - 5;
  }
};

void draw_lightning(Runtime& runtime, MatchModels& models, const SceneView& view, const WeaponDef& weapon,
                    const ShotPose& pose, BoltRandom& random) {
  constexpr i32 segment = 5, bolts = 2;
  const FixedVec3 &head = pose.position, &tail = pose.origin;
  // The differences are 64 bits wide because two far coordinates, and the product with the part
  // number in along, could overflow 32 bits.
  const i64 dx = i64{head.x} - tail.x, dy = i64{head.y} - tail.y, dz = i64{head.z} - tail.z;
  // The length in pixels is divided by 5, so a bolt of 52 pixels gets 10 parts. Below 5 pixels
  // there are none: the loop doesn't run, nothing is drawn and along never divides by zero.
  const i32 parts =
      static_cast<i32>(std::hypot(static_cast<f64>(dx), static_cast<f64>(dy), static_cast<f64>(dz)) / 65'536) / segment;
  const RgbColour colour = ui_colour_rgb(runtime, weapon.color);
  for (i32 bolt = 0; bolt < bolts; ++bolt) {
    FixedVec3 from = tail;
    for (i32 i = 1; i <= parts; ++i) {
      // Each joint is the point on the straight line moved by up to 5 pixels on each axis, the
      // last joint included; only the tail end stays exact. The offsets aren't carried on, so the
      // bolt doesn't wander off.
      const auto along = [&](i32 start, i64 way) {
        return static_cast<i32>(start + i * way / parts) + random.jitter() * 65'536;
      };
      // The three declarations run from left to right, which fixes the order in which the axes
      // take random numbers.
      const i32 x = along(tail.x, dx), y = along(tail.y, dy), z = along(tail.z, dz);
      add_ray(models, view, from, {x, y, z}, colour);
      from = {x, y, z};
    }
  }
}

// --- Sprites ---

// By its role the metal view makes fire of it.
void add_sprite(Runtime& runtime, MatchModels& models, const SceneView& view, const formats::gaf::Sequence& sequence,
                u32 frame, const Projectile& shot, const ShotPose& pose, DrawRole role) {
  const auto* picture = effect_frame(runtime, models.draws, sequence, frame);
  if (!picture) return;
  // The slot number comes from the address, so the shot must be a reference into the world's
  // array; a copy would give a meaningless number.
  const auto number = static_cast<std::size_t>(&shot - models.match->state.world->projectiles);
  models.draws.add(
      WorldDrawKind::sprite,
      SpriteDraw{picture, project_match_point(view.on_scene, pose.position), false, pose.position, nullptr, &sequence,
                 frame, projectile_draw_motion(models.flight, number, shot, models.presentation.fraction), role});
}

void draw_shell(Runtime& runtime, MatchModels& models, const SceneView& view, const WeaponDef& weapon,
                const Projectile& shot, const ShotPose& pose) {
  static constexpr const char* shells[] = {"cannonshell", "plasmasm", "plasmamd", "ultrashell", "plasmasm"};
  // The colour of such a weapon is no colour but the choice of its sprite. Numbers past the table
  // draw nothing.
  if (weapon.color >= std::size(shells)) return;
  const auto* sequence = gaf_sequence(runtime.effect_sprites.make().effects, shells[weapon.color]);
  if (!sequence || sequence->frames.empty()) return;
  // The frames repeat for as long as the shot flies: at an age of 13 ticks a sequence of 5 frames
  // shows frame 3.
  const u32 age = models.presentation.tick - static_cast<u32>(shot.launch_tick);
  // No trail: a glow of that size could hardly be seen.
  add_sprite(runtime, models, view, *sequence, age % static_cast<u32>(sequence->frames.size()), shot, pose,
             DrawRole::none);
}

void draw_flame(Runtime& runtime, MatchModels& models, const SceneView& view, const WeaponDef& weapon,
                const Projectile& shot, const ShotPose& pose) {
  const auto* sequence = gaf_sequence(runtime.effect_sprites.make().effects, "flamestream");
  if (!sequence || sequence->frames.empty() || !weapon.weapon_timer_ticks) return;
  const u32 frames = static_cast<u32>(sequence->frames.size());
  // The remaining life is scaled to frames, so the sequence is spread over the weapon's timer:
  // with 10 frames, a timer of 40 and 20 ticks left, 5 frames remain and frame 5 is shown. With 3
  // ticks left the division gives 0 and the flame is gone. The range test below also keeps the
  // frame index inside the sequence.
  const u32 left = (static_cast<u32>(shot.expiry_tick) - models.presentation.tick) * frames / weapon.weapon_timer_ticks;
  if (left > 0 && left <= frames)
    add_sprite(runtime, models, view, *sequence, frames - left, shot, pose, DrawRole::flame);
}

}  // namespace

void draw_model_projectiles(Runtime& runtime, MatchModels& models, const SceneView&) {
  const present::model::ModelRenderer& renderer = models.renderer;
  each_shot(models, true, [&](const Projectile& shot, const WeaponDef& weapon, const ShotPose& pose) {
    const u8 id = static_cast<u8>(shot.weapon - 1);
    auto known = models.weapon_models.find(id);
    // A model is loaded when its weapon's first shot is seen. An empty result is kept as well, so
    // it isn't loaded again for each shot.
    if (known == models.weapon_models.end())
      known =
          models.weapon_models
              .emplace(id, load_object_model(runtime.assets, "weapon model", match_content(runtime).weapon_models[id]))
              .first;
    const auto& model = known->second;
    if (!model || model->objects.empty()) return;
    const auto* prepared = present::model::prepare_model(models.library, model);

    const FixedVec3& at = pose.position;
    const i32 x = renderer.origin_x + (at.x >> 16) - renderer.camera_x;
    const i32 z = renderer.origin_y + (at.z >> 16) - renderer.camera_y;
    // Ground and body are both lifted by half their height, as the view demands: terrain of height
    // 40 moves the shadow up by 20 pixels. The bounds below span both, since a high shot is far
    // from its shadow.
    const i32 ground = z - (models.match->sample_terrain_height(at.x, at.z) >> 1), y = z - (at.y >> 17);
    constexpr i32 reach = 64;
    ProjectileDraw draw;
    draw.weapon = id;
    draw.bounds = {x - reach, std::min(y, ground) - reach, x + reach, std::max(y, ground) + reach};
    draw.shadow = models.shadow_sprite.pixels != nullptr;
    draw.shadow_x = x;
    draw.shadow_y = ground;
    draw.position = {at.x - renderer.camera_x * 65'536, at.y, at.z - renderer.camera_y * 65'536};
    draw.rotation = rotation_of(weapon.render_type, pose);
    draw.body = {&model->objects[0], &prepared->objects[0]};
    // The first child of the root object serves as the flame, and only a missile that hasn't
    // expired shows it. An index past the objects means no flame.
    const u32 flame = model->objects[0].first_child;
    const bool burns = weapon.render_type == missile && static_cast<u32>(shot.expiry_tick) > models.presentation.tick;
    if (burns && flame < model->objects.size()) draw.flame = {&model->objects[flame], &prepared->objects[flame]};
    models.draws.add(draw);
  });
}

void draw_other_projectiles(Runtime& runtime, MatchModels& models, const SceneView& view) {
  // One generator serves all shots of the pass, so bolts differ from each other although the seed
  // depends on the tick alone. It is handed on by reference for that reason.
  BoltRandom random{models.presentation.tick * 214'013 + 2'531'011};
  each_shot(models, false, [&](const Projectile& shot, const WeaponDef& weapon, const ShotPose& pose) {
    switch (weapon.render_type) {
      case laser:
        return draw_laser(runtime, models, view, weapon, pose);
      case shell:
        return draw_shell(runtime, models, view, weapon, shot, pose);
      case flame:
        return draw_flame(runtime, models, view, weapon, shot, pose);
      case lightning:
        return draw_lightning(runtime, models, view, weapon, pose, random);
      default:
        return;
    }
  });
}

}  // namespace zq::app
