/*
 * Turns each captured frame into evidence about the effects and the framing it shows.
 * evaluate_frame picks the map or ground film by the view that is on, and find_effects projects
 * the submitted effects into the picture and writes a row for each. The picture is then kept,
 * listed and added to the film's running hash. Frames of the ground view also go through
 * judge_framing and count_effects, which raise the totals judged after the battle. The film's
 * frame number ties rows and pictures together, so it is raised last.
 */
#include "checks/ground-view/frame-evaluation.h"

#include <cstdio>

#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/combat/receipts.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/metal/state.h"
#include "app/drawing/scene/match-models.h"
#include "base/enum-rows.h"
#include "checks/frames/presented-frames.h"
#include "sim/match-runtime/match.h"

namespace zq::app::ground_view {
namespace {

// These names go into the effects table. Presentation fragments count as the fragment kind but are
// written there under a name of their own.
constexpr base::EnumRow<EvidenceKind, const char*> kind_names[] = {{projectile_pose, "projectile_pose"},
                                                                   {explosion_sprite, "submitted_explosion_sprite"},
                                                                   {debris, "submitted_debris"},
                                                                   {fragment, "submitted_fragment"}};
static_assert(base::rows_in_order(kind_names));

// The widest range of any channel in the 9 by 9 pixels around the point.
u32 patch_contrast(const FramePicture& picture, MapPoint at) {
  // Zero is also the result for a patch of one flat colour, so callers cannot tell the two apart.
  if (!whole_area(picture).contains(at.x, at.y)) return 0;
  // The patch is cut at the picture's edges: a point in the corner at 0,0 keeps 5 by 5 pixels.
  const Area patch = Area{at.x, at.y, 1, 1}.grown(4).within(picture.width, picture.height);
  u32 widest = 0;
  for (std::size_t channel = 0; channel < 3; ++channel) {
    // Starting from the opposite ends lets the first pixel set both. The patch holds at least the
    // point itself, so most minus least cannot wrap below zero.
    u32 least = 255, most = 0;
    for (i32 y = patch.y; y < patch.y + patch.height; ++y)
      for (i32 x = patch.x; x < patch.x + patch.width; ++x) {
        const u32 value = colour_at(picture, x, y)[channel];
        least = std::min(least, value), most = std::max(most, value);
      }
    // Channels are not added up: spreads of 12 in red and 30 in green give 30.
    widest = std::max(widest, most - least);
  }
  return widest;
}

CentralEffects find_effects(Runtime& runtime, const CapturedFrame& frame, const Film& film, Table& table) {
  const Area field = battlefield_area(runtime);
  CentralEffects found;
  const auto take = [&](EvidenceKind kind, std::size_t index, const FixedVec3& point, bool presentation = false) {
    // Accepts the inner 80 percent of an axis, both ends included. With a field that starts at x
    // 200 and is 1000 wide, that is x 300 to 1100.
    const auto middle = [](i32 place, i32 size) { return place >= 0.1 * size && place <= 0.9 * size; };
    const MapPoint at = project(runtime, point);
    const bool in_frame = field.contains(at.x, at.y);
    const bool central = in_frame && middle(at.x - field.x, field.width) && middle(at.y - field.y, field.height);
    const u32 contrast = in_frame ? patch_contrast(frame.picture, at) : 0;
    // The flags add 0 or 1. Contrast counts for central effects alone, so it cannot exceed the
    // central count; a difference of one colour step is enough.
    found.central[kind] += central;
    found.contrast[kind] += central && contrast;
    // A presentation fragment is counted twice on purpose of the two tallies: above under its
    // kind, and here by itself.
    found.central_presentation += presentation && central;
    found.contrast_presentation += presentation && central && contrast;
    const auto [x, y, z] = scene_point(point);
    table.row(film.view, film.frames, frame.tick, frame.fraction,
              presentation ? "submitted_presentation_fragment" : base::said_of(kind_names, kind), index, x, y, z, at.x,
              at.y, in_frame, central, contrast);
  };

  const MatchModels& models = match_models(runtime);
  const World& world = runtime.match->world;
  // A negative count is raised to zero first, as the cast would otherwise make it a huge unsigned
  // number.
  const auto shots = static_cast<std::size_t>(std::max(world.projectile_count, 0));
  // The drawn poses are used when there is one for each projectile. With differing counts an index
  // could pair the wrong two, so the simulation's positions are taken.
  for (std::size_t i = 0; i < shots; ++i)
    take(projectile_pose, i, models.shots.size() == shots ? models.shots[i].position : world.projectiles[i].position);
  const WorldDrawList& list = models.draws;
  // The index written is the place in the whole sprite list, so it has gaps where shadows,
  // frameless sprites and other sprites are passed over.
  for (std::size_t i = 0; i < list.sprites.size(); ++i)
    if (const SpriteDraw& sprite = list.sprites[i]; sprite.frame && !sprite.shadow && sprite.explosion)
      take(explosion_sprite, i, sprite.position);
  for (std::size_t i = 0; i < list.debris.size(); ++i) {
    const FixedVector3& at = list.debris[i].position;
    take(debris, i, {at.x, at.y, at.z});
  }
  for (std::size_t i = 0; i < list.fragments.size(); ++i) {
    const FixedVector3& at = list.fragments[i].position;
    // Unlike debris, fragments get the camera offset added back before projection. Camera y goes
    // with z, and the factor brings it to the scale of the position: a camera_x of 10 adds
    // 655,360.
    take(fragment, i, {at.x + models.renderer.camera_x * 65'536, at.y, at.z + models.renderer.camera_y * 65'536},
         is_presentation_fragment(runtime, list.fragments[i]));
  }
  return found;
}

void judge_framing(Runtime& runtime, const CapturedFrame& frame, const CentralEffects& effects, FrameEvaluation& totals,
                   Table& table) {
  constexpr f32 farthest_off_centre = 0.8f;
  const auto receipt = metal_ground_action_receipt(runtime);
  require(receipt.has_value(), "the rendered action camera has no receipt");
  const auto& [camera, subject, f] = *receipt;
  // Without a usable reference the ratio is 0, which makes the frame fail as useful and pulls the
  // minimum down to 0.
  const f32 ratio = f.reference_fraction > 0 ? f.fraction / f.reference_fraction : 0;
  // One failed condition drops the frame from the count, and judge later wants every ground frame
  // counted. The subject must be larger than its reference: 0.06 against 0.04 gives 1.5 and
  // passes, while equal fractions give 1 and fail.
  totals.useful_subject_frames += f.centre_in_view && f.fully_visible && std::abs(f.ndc.x) <= farthest_off_centre &&
                                  std::abs(f.ndc.y) <= farthest_off_centre && f.line_of_sight && ratio > 1 &&
                                  f.alignment > 0;
  totals.minimum_subject_scale_ratio = std::min(totals.minimum_subject_scale_ratio, ratio);
  totals.maximum_abs_pitch = std::max(totals.maximum_abs_pitch, std::abs(camera.pitch));
  table.row(totals.ground.frames, frame.tick, frame.fraction, subject.id, camera.eye.x, camera.eye.y, camera.eye.z,
            subject.centre.x, subject.centre.y, subject.centre.z, camera.yaw, camera.pitch, camera.fov, f.eye_clearance,
            f.ndc.x, f.ndc.y, f.fraction, f.reference_fraction, f.alignment, f.occluders, f.centre_in_view,
            f.fully_visible, f.line_of_sight, f.unobstructed, f.at_ground_height, effects.central[projectile_pose],
            effects.central[explosion_sprite], effects.central[debris], effects.central[fragment], f.larger_nearer,
            f.partial_nearer, f.largest_nearer_fraction, f.clear);
}

// Turns counts of effects into counts of frames: three central explosions in one frame raise the
// total by one.
void count_effects(const CapturedFrame& frame, const CentralEffects& effects, FrameEvaluation& totals) {
  for (std::size_t kind = 0; kind < evidence_kinds; ++kind) {
    totals.frames_with.central[kind] += effects.central[kind] != 0;
    totals.frames_with.contrast[kind] += effects.contrast[kind] != 0;
  }
  totals.frames_with.central_presentation += effects.central_presentation != 0;
  totals.frames_with.contrast_presentation += effects.contrast_presentation != 0;
  totals.central_projectile_approach_frames += frame.before_first_loss && effects.central[projectile_pose];
  totals.central_destruction_frames += effects.destruction();
}

}  // namespace

bool FrameEvaluation::takes_size_of(const FramePicture& picture) {
  // The first picture sets the size that later ones must match.
  if (!width) width = picture.width, height = picture.height;
  return width == picture.width && height == picture.height;
}

bool is_presentation_fragment(Runtime& runtime, const FragmentDraw& draw) {
  const PresentationShatter* shatter = match_models(runtime).shatter.get();
  // Tells by address whether the fragment lies in the shatter world's own array, with the end
  // excluded. The std function objects order unrelated pointers reliably, which the plain
  // operators do not promise.
  return shatter && std::less_equal{}(std::cbegin(shatter->world.fragments), draw.fragment) &&
         std::less{}(draw.fragment, std::cend(shatter->world.fragments));
}

CentralEffects evaluate_frame(Runtime& runtime, const CapturedFrame& frame, FrameEvaluation& totals,
                              Evidence& evidence) {
  // The picture must show something before takes_size_of runs, so an empty one cannot set the size
  // for the film.
  require(shows_something(frame.picture) && totals.takes_size_of(frame.picture),
          "a native ground frame has changed size or is empty");
  const bool on_ground = metal_ground_view(runtime);
  Film& film = on_ground ? totals.ground : totals.map;
  const CentralEffects effects = find_effects(runtime, frame, film, evidence.effects);
  char name[32];
  std::snprintf(name, sizeof name, "%s-%06u.ppm", film.view, film.frames);
  evidence.keep(name, frame.picture);
  evidence.frames.row(film.view, film.frames, frame.tick, frame.fraction, name);
  // One hash runs over the pixels of the whole film, so the digest depends on the order of the
  // frames too.
  base::sha256::update(film.hasher, frame.picture.pixels);
  if (on_ground) {
    judge_framing(runtime, frame, effects, totals, evidence.framing);
    count_effects(frame, effects, totals);
  }
  ++film.frames;
  return effects;
}

}  // namespace zq::app::ground_view
