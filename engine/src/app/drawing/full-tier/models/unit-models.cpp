// A unit with what it carries, put together as the processor does it from the picture that it keeps of the unit.
#include "app/drawing/full-tier/models/emitter.h"
#include "data/legacy-defs.h"

namespace zq::app::full {
namespace {

namespace model = present::model;

// Height moves a point up by half and counts in full as depth: 10 units higher means 5 pixels up
// and 10 more depth.
PixelPoint shift_by(const FixedVector3& way, const PixelPoint& from) {
  return {from.x + (way.x >> 16), from.y + (way.z >> 16) - (way.y >> 17), from.depth + (way.y >> 16)};
}

// Puts one unit into the stage's shared shape, from which draw_unit then emits. The later members
// are initialised from `draw` and `emitter`, so these must stay first.
struct UnitDraw {
  Emitter& emitter;
  const ModelDraw& draw;
  const ModelMesh& mesh;

  const ModelRef& ref = draw.ref;
  const Unit& unit = *ref.unit;
  const World& world = *emitter.renderer.world;
  Shape& shape = emitter.stage.shape;
  const f32 alpha = unit.activation & activation_bit::cloaked ? 0.5f : 1;

  FixedVector3 place_of(const Unit& any) const { return emitter.from_camera({any.x, any.y, any.z}); }

  // Depth is counted from the unit's own height.
  Placement in_picture() const {
    // Only the place on the screen comes from shift_by; the depth that it works out is replaced.
    const PixelPoint at = shift_by(place_of(unit), {});
    return {.shift = {at.x, at.y, depth_base(ref)}};
  }
  PieceLook look_in_picture(const Unit& any) const {
    return {.lit = model::is_model_unit(any) && (emitter.renderer.display_flags & model::display_shaded),
            .alpha = alpha};
  }

  void add_beside_picture(const ModelRef& any, const ModelMesh& its_mesh, bool cached_too) {
    add_unit_pieces(emitter, any, its_mesh, {.offset = place_of(*any.unit)},
                    {.cached = cached_too, .frozen = draw.plan.frozen, .opaque_key = true});
  }

  // Carried units without a unit pointer or a mesh are passed over and not counted; the rest come
  // in the order of the plan.
  template <class Visit>
  void each_carried(Visit&& visit) {
    for (const model::CarriedDraw& carried : draw.plan.model.carried) {
      const ModelMesh* its_mesh = carried.model.unit ? emitter.mesh_of(carried.model) : nullptr;
      if (!its_mesh) continue;
      ++emitter.stage.counts.carried_models;
      visit(carried.model, *its_mesh);
    }
  }

  // Only the picture is in order within itself; all else lies over it as it comes.
  void add_without_depth() {
    // The sort runs while the shape holds only the cached pieces of this unit. Pieces added later
    // keep their order and so lie on top; sorting at the end would mix them in.
    PieceLook look = look_in_picture(unit);
    // These pieces are left out here because add_beside_picture adds them below; otherwise they
    // would appear twice.
    look.uncached = false;
    add_unit_pieces(emitter, ref, mesh, in_picture(), look);
    emitter.stage.plane_orders.sort(shape, ref.state);
    add_beside_picture(ref, mesh, false);
    each_carried(
        [&](const ModelRef& carried, const ModelMesh& its_mesh) { add_beside_picture(carried, its_mesh, true); });
  }

  // A unit under construction goes in with one call, and the nanoframe is then applied to its
  // polygons. A finished one takes two calls: the cached pieces with the full look, then the
  // others, for which `lit` isn't set.
  void add_own_pieces() {
    PieceLook look = look_in_picture(unit);
    if (model::under_construction(unit)) {
      const bool glows = model::is_model_unit(unit) || emitter.renderer.view_rule;
      look.frozen = glows;
      add_unit_pieces(emitter, ref, mesh, in_picture(), look);
      // Starting at polygon 0 takes in the whole unit, since its own pieces are added before those
      // of anything that it carries.
      if (glows) apply_nanoframe(emitter, 0, ref, in_picture());
      return;
    }
    look.uncached = false;
    add_unit_pieces(emitter, ref, mesh, in_picture(), look);
    add_unit_pieces(emitter, ref, mesh, in_picture(), {.cached = false, .frozen = false, .alpha = alpha});
  }

  // The place is the carrier's plus the distance between the two units, so a unit carried 16
  // higher lands 8 pixels further up and 16 deeper in value. The depth starts from the carried
  // unit's own base.
  void add_carried(const ModelRef& carried, const ModelMesh& its_mesh) {
    const Unit& other = *carried.unit;
    PixelPoint carrier = in_picture().shift;
    carrier.depth = depth_base(carried);
    const Placement placement{.shift = shift_by({other.x - unit.x, other.y - unit.y, other.z - unit.z}, carrier)};
    // Noted before the pieces are added, so that the nanoframe touches only this carried unit and
    // not its carrier.
    const std::size_t first = shape.polygons.size();
    add_unit_pieces(emitter, carried, its_mesh, placement, look_in_picture(other));
    apply_nanoframe(emitter, first, carried, placement);
  }

  void submerge(i32 depth) {
    for (Polygon& polygon : shape.polygons) polygon.submerged = polygon.depth() <= depth;
    for (OutlineRun& run : emitter.stage.outline) {
      // `dry` refers to the very colour that is replaced. That works because the new colour is
      // complete before it is assigned.
      const card::Colour& dry = run.colour;
      if (run.depth <= depth) run.colour = {dry.r / 2, dry.g / 2, dry.b / 2 + emitter.blue_of_water(), dry.a};
    }
  }

  // Polygons are left to hide_below, but an outline run has a single depth and goes as a whole,
  // also when it lies exactly at the limit.
  void hide(i32 depth) {
    hide_below(shape, depth);
    std::erase_if(emitter.stage.outline, [depth](const OutlineRun& run) { return run.depth <= depth; });
  }

  // The viewing player's own units and those on sonar are tinted under water; others lose that
  // part altogether. A digger is cut at its base as well, whichever of the two applied.
  void cut_at_water_and_ground() {
    const i32 water = water_depth(emitter, ref);
    const bool seen = (unit.state_flags & unit_state::on_sonar) || unit.player_id == world.viewing_player;
    seen ? submerge(water) : hide(water);
    if (has_unit_flag(ref, unit_flag_digger)) hide(depth_base(ref));
  }

  // The cut follows the carried units so that it reaches them, too. The sort comes last and orders
  // carrier and carried together.
  void add_with_depth() {
    add_own_pieces();
    each_carried([&](const ModelRef& carried, const ModelMesh& its_mesh) { add_carried(carried, its_mesh); });
    cut_at_water_and_ground();
    emitter.stage.plane_orders.sort(shape, ref.state);
  }

  void add() {
    const Sprite& picture = ref.state->image.sprite;
    // With no picture to fit into, cached and uncached pieces go in alike.
    if (!draw.plan.model.has_image || !picture.pixels) return add_beside_picture(ref, mesh, true);
    picture.plane ? add_with_depth() : add_without_depth();
  }
};

}  // namespace

// Code behind this test follows the instance, state, unit and world pointers without asking again,
// so each of them has to be checked here. The shadow pass relies on it as well.
bool drawable(const Emitter& emitter, const ModelDraw& draw) {
  const ModelRef& ref = draw.ref;
  return ref.instance && ref.prepared && ref.state && ref.unit && emitter.renderer.world && draw.plan.drawn &&
         emitter.in_view(draw.plan.clip);
}

// A unit counts only if it has a mesh. The outline is emitted after the polygons, so it comes
// later in the frame.
void draw_unit(Emitter& emitter, const ModelDraw& draw) {
  const ModelMesh* mesh = drawable(emitter, draw) ? emitter.mesh_of(draw.ref) : nullptr;
  if (!mesh) return;
  ++emitter.stage.counts.units;
  UnitDraw{emitter, draw, *mesh}.add();
  emit_polygons(emitter);
  emit_outline(emitter);
}

}  // namespace zq::app::full
