// Shadow pass: all shadows of a frame are gathered in a picture of their own, so that two of them are no darker than
// one.
#include <algorithm>
#include <bit>

#include "app/drawing/full-tier/models/emitter.h"
#include "data/legacy-defs.h"
#include "present/model/model-faces.h"
#include "present/model/shadows/model-shadows.h"
#include "present/model/shadows/shadow-table.h"

namespace zq::app::full {
namespace {

namespace model = present::model;
using card::Blend;

// The initialisers of `stage` and `list` read `emitter`, and members are set in the order of their
// declaration, so `emitter` has to stay above them. The caller fills only the four members that
// have no initialiser, by position.
struct ShadowPass {
  Emitter& emitter;
  Canvas canvas;
  bool in_target;  // else straight onto the ground
  card::Colour colour;

  StageState& stage = emitter.stage;
  const WorldDrawList& list = *emitter.inputs.draws;

  void add_shots() {
    const Sprite* sprite = emitter.inputs.shot_shadow;
    for (const ProjectileDraw& shot : list.projectiles) {
      if (!shot.shadow || !sprite) continue;
      const PlacedFrame placed = stage.pages.place_frame(emitter.executor, *sprite, {.key = sprite->key});
      if (!placed.page) continue;
      // count_draw learns from this number which indices are new, so it has to be read before the
      // quad is appended.
      const u32 first = emitter.frame.index_count();
      const card::Vertex at = canvas.vertex(shot.shadow_x - sprite->origin_x, shot.shadow_y - sprite->origin_y, colour);
      append_quad(emitter.frame, at.x, at.y, canvas.scale * placed.width, canvas.scale * placed.height,
                  placed.x / placed.side, placed.y / placed.side, (placed.x + placed.width) / placed.side,
                  (placed.y + placed.height) / placed.side, colour);
      count_draw(emitter.frame, canvas.batch(placed.page, Blend::alpha), first);
      ++stage.counts.shadows;
    }
  }

  // Each point falls a quarter of its height to the right and up.
  void add_ground_shadow(const ModelRef& ref, const PixelPoint& at) {
    // Coordinates are 16.16 fixed point, so a shift by 18 gives a quarter in whole pixels: a point
    // at height 8 moves 2 to the right and 2 up. `-v.z` is negated before the shift, which rounds
    // down: 0.5 becomes -1, not 0.
    model::each_visible_piece(ref, [&](const model::PieceState& piece) {
      if (!(piece.flags & sim::model_runtime::piece_cached)) return;
      // Faces look their corners up among these points, which stand in the order of one piece's
      // vertices. Points left from the piece before would put them out of step.
      stage.points.clear();
      for (const FixedVector3& v : piece.vertices)
        stage.points.push_back({at.x + (v.x >> 16) + (v.y >> 18), at.y + (-v.z >> 16) - (v.y >> 18)});
      model::each_face(ref.prepared->model->objects[piece.object], ref.prepared->objects[piece.object], stage.points,
                       [&](const model::PreparedPrimitive&, std::span<const PixelPoint> points) {
                         // The polygon goes in before its corners, because the size of `corners`
                         // at this moment is the index of its first corner.
                         stage.shape.polygons.push_back(
                             {static_cast<u32>(stage.shape.corners.size()), static_cast<u16>(points.size())});
                         for (const PixelPoint& point : points) stage.shape.corners.push_back({point.x, point.y});
                       });
    });
  }

  static bool digs(const ModelRef& ref) { return has_unit_flag(ref, unit_flag_digger); }
  static bool casts_on_ground(const ModelRef& ref) { return model::is_model_unit(*ref.unit) && !digs(ref); }
  // Such a unit gets no shadow at all: add_unit adds nothing for it, and kept_clear turns it down
  // as well.
  bool sunken(const ModelRef& ref) const { return !ref.unit->type_index && water_depth(emitter, ref) >= 0; }

  // A frame that can be seen through, or a hull that the sea hides, would show the shadow below it.
  bool kept_clear(const ModelRef& ref) const {
    // Clearing overwrites what it covers, so it is done only in the separate target. Straight on
    // the ground it would write over the scene itself.
    return in_target && casts_on_ground(ref) && !sunken(ref) &&
           (model::under_construction(*ref.unit) || water_depth(emitter, ref) >= 0);
  }

  // Takes the units that casts_on_ground turns down. They cast their own outline, built from the
  // mesh, instead of a shape slanted by height.
  void add_silhouette(const ModelRef& ref, const ModelMesh& mesh, const PixelPoint& at) {
    const bool depth = ref.state->image.sprite.plane != nullptr;
    const bool allowed = (emitter.renderer.display_flags & model::display_silhouettes) &&
                         !has_unit_flag(ref, unit_flag_floater | unit_flag_can_hover);
    // A digger whose picture has a depth plane gets past this even when silhouettes are switched
    // off; other units need the option and must neither float nor hover.
    if (!allowed && !(depth && digs(ref))) return;
    add_unit_pieces(emitter, ref, mesh, {.shift = at}, {.uncached = model::under_construction(*ref.unit)});
    // The part that is cut away ends at the unit's own base for a digger, and at the water for the
    // others.
    if (depth) hide_below(stage.shape, digs(ref) ? depth_base(ref) : water_depth(emitter, ref));
  }

  // Adds one unit's shadow and, for a unit that is kept clear, then empties the place where the
  // unit itself stands. The order matters: clearing first would let the shadow fill that place
  // again.
  void add_unit(const ModelDraw& draw, const ModelMesh& mesh) {
    const ModelRef& ref = draw.ref;
    const FixedVector3 place = emitter.from_camera({ref.unit->x, ref.unit->y, ref.unit->z});
    // Half of the plan's `ground` is taken off the vertical place: a value of 20 moves the shadow
    // 10 pixels up.
    const PixelPoint below{place.x >> 16, (place.z >> 16) - (draw.plan.model.ground >> 1), depth_base(ref)};
    const PixelPoint beside{below.x + model::shadow_shift, below.y, below.depth};
    stage.shape.clear();
    if (!casts_on_ground(ref))
      add_silhouette(ref, mesh, beside);
    else if (!sunken(ref))
      add_ground_shadow(ref, beside);
    // In the target a shadow replaces what is there, so an overlap keeps the alpha of one.
    // Straight on the scene each one blends.
    emit_silhouettes(emitter, canvas, in_target ? Blend::none : Blend::alpha, colour);
    if (!kept_clear(ref)) return;
    // Without this the shadow's own polygons would be wiped together with the unit's place, which
    // lies `shadow_shift` away from it.
    stage.shape.clear();
    add_unit_pieces(emitter, ref, mesh, {.shift = below}, {});
    emit_silhouettes(emitter, canvas, Blend::none, {0, 0, 0, 0});
  }

  // Those that are kept clear come first, so that they wipe nobody else's shadow.
  void add_units() {
    // The option governs units only; add_shots doesn't ask for it.
    if (!(emitter.renderer.display_flags & model::display_shadows)) return;
    for (const bool clearing : {true, false})
      for (const ModelDraw& draw : list.models) {
        if (!drawable(emitter, draw) || !draw.plan.model.has_image || !draw.ref.state->image.sprite.pixels) continue;
        if (has_unit_flag(draw.ref, unit_flag_no_shadow) || kept_clear(draw.ref) != clearing) continue;
        if (const ModelMesh* mesh = emitter.mesh_of(draw.ref)) add_unit(draw, *mesh);
      }
  }
};

// A target is kept while its size stays the same and the card still has it. A handle of 0 is an
// answer, too: after a refusal the caller gets 0 without a new attempt until the size changes.
card::TargetHandle ensure_shadow_target(Emitter& emitter, i32 width, i32 height) {
  auto& target = emitter.stage.shadow_target;
  card::Executor& executor = emitter.executor;
  const bool sized = target.width == width && target.height == height;
  if (sized && (!target.handle || executor.target_alive(target.handle))) return target.handle;  // or refused before
  executor.destroy_target(target.handle);
  // The size is stored even if creation failed, which is how the test above recognises an earlier
  // refusal.
  target = {executor.create_target(static_cast<u32>(width), static_cast<u32>(height), 1, false), width, height};
  if (target.handle)
    ++emitter.stage.counts.shadow_targets;
  else
    emitter.stage.message = "model stage: cannot make the shadow target: " + executor.error();
  return target.handle;
}

}  // namespace

// Clears the target, adds shots and then units, and lays the result over the scene once. If there
// is no target, the same pass draws on the scene's canvas. The scene's destination must carry a
// clip rectangle, since the target takes its size from it.
void draw_shadows(Emitter& emitter) {
  using present::model::full_level;
  const i32 level = std::min(emitter.inputs.draws->shadow_level, full_level);
  const Canvas& scene = emitter.canvas;
  const card::Rect area = *scene.to.clip;
  if (level <= 0 || area.w < 1 || area.h < 1) return;
  // The full level gives an alpha of 0.5, half of it 0.25.
  const card::Colour colour{0, 0, 0, 0.5f * static_cast<f32>(level) / full_level};

  // A zoomed-out world target has few logical pixels; shadows want at least as many as the screen has.
  const i32 density = static_cast<i32>(std::bit_ceil(static_cast<u32>(std::ceil(1 / emitter.view.output_scale))));
  const card::TargetHandle target = ensure_shadow_target(emitter, area.w * density, area.h * density);
  const f32 finer = static_cast<f32>(density);
  // The target starts at the view's corner, so the view's place is taken off before everything is
  // multiplied by the density.
  const Canvas own{
      {target}, (scene.x - emitter.view.left) * finer, (scene.y - emitter.view.top) * finer, scene.scale * finer};
  ShadowPass pass{emitter, target ? own : scene, target != 0, colour};
  if (target) emitter.frame.batches.push_back(card::clear_batch(target, {0, 0, 0, 0}));
  pass.add_shots();
  pass.add_units();
  if (target) emitter.frame.batches.push_back(resolve_batch(scene.to, target, area, Blend::premultiplied_alpha));
}

}  // namespace zq::app::full
