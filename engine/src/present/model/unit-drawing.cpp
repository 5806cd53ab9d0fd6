/*
 * Brings a unit's stored image onto a surface together with its shadow, its moving pieces and the
 * units it carries. UnitPass finds the places, draws the shadow, then either draws the image
 * directly or merges image, pieces and carried units by depth in renderer.composite and draws
 * that. The silhouette step uses the same composite as scratch space, so it has to come before the
 * merging. One run serves three modes: drawing at once, planning, which draws nothing but fills a
 * ModelDrawPlan and the stored images, and drawing from such a plan without asking the host.
 */
#include "present/model/unit-drawing.h"

#include <algorithm>

#include "data/legacy-defs.h"
#include "present/model/build-effect.h"
#include "present/model/model-changes.h"
#include "present/model/shadows/model-shadows.h"
#include "present/sprites/depth-sprites.h"
#include "present/sprites/sprite-drawing.h"

namespace zq::present::model {
namespace {

constexpr u8 digger_ground = 125;  // what a digger has below it stays in the ground

// From one unit to another, in pixels of the image.
ScreenPoint offset_between(const Unit& from, const Unit& to, i64 level) {
  // Positions are 16.16, so shifting by 16 leaves pixels. Height counts half, hence 17: at scale
  // 1, a unit 4 higher moves up by 2 pixels. The differences are taken in 64 bits so that they
  // can't overflow.
  return {static_cast<i32>(level * (i64{to.x} - from.x) >> 16),
          static_cast<i32>((level * (i64{to.z} - from.z) >> 16) - (level * (i64{to.y} - from.y) >> 17))};
}

// A copied sprite would still point into the old storage, so both pointers are set anew. This
// relies on the pixels standing at the start of the storage and the plane lying in the same block.
SpriteBuffer copy_of(const SpriteBuffer& image) {
  SpriteBuffer copy;
  copy.storage = image.storage;
  copy.sprite = image.sprite;
  copy.sprite.pixels = copy.storage.data();
  if (image.sprite.plane) copy.sprite.plane = copy.storage.data() + (image.sprite.plane - image.sprite.pixels);
  return copy;
}

// One unit on its way to the surface. `planning` only gathers; `planned` draws what was gathered.
struct UnitPass {
  // Callers fill the first six fields by position. Those with initial values are worked out from
  // them in order of declaration, so `unit` has to stay above `height`.
  ModelRenderer& renderer;
  const Surface* surface;
  const ModelRef& ref;
  i32 camera_x, camera_y;
  bool frozen;
  ModelDrawPlan* planning = nullptr;
  const ModelDrawPlan* planned = nullptr;

  const Unit& unit = *ref.unit;
  ModelState& state = *ref.state;
  const i64 level = renderer.scale;
  const i32 sea = renderer.world ? renderer.world->sea_level : 0;
  const i32 height = unit.y >> 16;
  const bool digger = has_unit_flag(ref, unit_flag_digger);
  ScreenPoint place{}, shadow{};
  bool in_place = false;  // the image is drawn as it is, and covers what lies below it

  void run() {
    const Sprite& image = state.image.sprite;
    if (!image.pixels) return;
    find_places();
    const bool finished = image.plane && !planning && is_finished();
    // Must be known before the shadow is drawn, because draw_silhouette passes the image's place
    // on when this is set.
    in_place = (finished || !image.plane) && !blends();
    if (!has_unit_flag(ref, unit_flag_no_shadow) && (renderer.display_flags & display_shadows)) draw_shadow(image);
    if (finished) return draw_in_place(image);
    if (!image.plane)
      draw_plain(image);
    else if (!planning)
      compose(image);
    add_carried(image);
    if (image.plane && !planning) finish_composite();
  }

  // The image shows all of the unit, which is so for most that stand or drive about.
  bool is_finished() const {
    bool finished = !under_construction(unit) && height >= sea && !digger;
    if (finished) each_carried_model([&](const ModelRef&, const CarriedDraw*) { finished = false; });
    // A piece without the cached flag is missing from the stored image, so a single visible one
    // calls for the composite.
    if (finished)
      each_visible_piece(
          ref, [&](const PieceState& piece) { finished &= (piece.flags & sim::model_runtime::piece_cached) != 0; });
    return finished;
  }

  void find_places() {
    const i32 x = renderer.origin_x + static_cast<i32>(level * (i64{unit.x} - camera_x) >> 16);
    const i32 y = renderer.origin_y + static_cast<i32>(level * (i64{unit.z} - camera_y) >> 16);
    i32 ground = 0;
    if (planned)
      ground = planned->ground;
    else if (renderer.ground_height)
      ground = renderer.ground_height(renderer.host, {unit.x, unit.y, unit.z});
    if (planning) planning->ground = ground;
    // `ground` is in whole units, so a shift by 1 halves it where the 16.16 height takes 17: at
    // scale 1, ground 20 raises the shadow by 10 pixels.
    place = {x, y - static_cast<i32>(level * unit.y >> 17)};
    shadow = {x + shadow_shift * static_cast<i32>(level), y - static_cast<i32>(level * ground >> 1)};
  }

  // Where the water line lies among the image's depth values: with the sea at 50 and the unit at
  // 30, it is 20 above the model's base. Depths are bytes, hence the clamp.
  u8 water_depth() const { return static_cast<u8>(std::clamp(depth_base(ref) + sea - height, 0, 255)); }

  void draw_shadow(const Sprite& image) {
    if (digger) {
      if (!image.plane)
        draw_silhouette(image, false);
      else if (!planning && copy_silhouette(renderer, image)) {
        // Cutting happens in the composite, never in the stored image, which has to stay whole for
        // later draws.
        clear_sprite_below_depth(renderer.composite, digger_ground);
        draw_shadow_sprite(renderer, surface, renderer.composite, shadow.x, shadow.y);
      }
    } else if (!is_model_unit(unit)) {
      draw_silhouette(image, image.plane != nullptr);
    } else if (unit.type_index || height >= sea) {
      // Built when missing and kept in the model's state. A planned draw doesn't build it but
      // relies on the planning pass having done so; without a shadow image nothing is drawn.
      if (!state.shadow.sprite.pixels && !planned) build_shadow_image(renderer, ref, image);
      if (state.shadow.sprite.pixels && !planning)
        draw_shadow_sprite(renderer, surface, state.shadow.sprite, shadow.x, shadow.y);
    }
  }

  void draw_silhouette(const Sprite& image, bool cut_by_water) {
    if (planning || !(renderer.display_flags & display_silhouettes)) return;
    if (has_unit_flag(ref, unit_flag_floater | unit_flag_can_hover)) return;
    const bool below_sea = cut_by_water && height < sea;
    // Above the sea the silhouette is blended straight onto the surface. If the water cuts it, or
    // there is no surface, it takes the way through the composite.
    if (surface && !below_sea) {
      draw_silhouette_blended(renderer, *surface, image, shadow.x, shadow.y, in_place ? &place : nullptr);
    } else if (copy_silhouette(renderer, image)) {
      if (below_sea) clear_sprite_below_depth(renderer.composite, water_depth());
      draw_shadow_sprite(renderer, surface, renderer.composite, shadow.x, shadow.y);
    }
  }

  bool blends() const { return unit.activation & activation_bit::cloaked; }

  void draw_in_place(const Sprite& sprite) {
    if (blends())
      draw_sprite_blended(surface, &sprite, place.x, place.y);
    else
      draw_sprite(surface, &sprite, place.x, place.y);
  }

  void draw_pieces_flat(const ModelRef& model, bool only_moving) {
    each_visible_piece(model, [&](const PieceState& piece) {
      // Cached pieces are in the stored image already and would be drawn twice.
      if (only_moving && (piece.flags & sim::model_runtime::piece_cached)) return;
      draw_piece_flat(renderer, surface, *model.unit, camera_x, camera_y, model.prepared->model->objects[piece.object],
                      model.prepared->objects[piece.object], piece, frozen);
    });
  }

  void draw_plain(const Sprite& image) {
    if (planning) return;
    draw_in_place(image);
    draw_pieces_flat(ref, true);
  }

  // The image with room for what the unit carries, then the glow and the moving pieces.
  void compose(const Sprite& image) {
    // Bounds are measured from the unit's origin. An image 40 wide with origin 20 spans -20 to 20;
    // a carried one 20 wide with origin 10, offset by 30, spans 20 to 40. The composite is then at
    // least 60 wide, with its origin at 20 or more.
    ModelBounds bounds;
    bounds.add(-image.origin_x, -image.origin_y);
    bounds.add(image.width - image.origin_x, image.height - image.origin_y);
    const u32 scale = renderer.scale;
    expand_model_bounds(bounds, *ref.instance, 0, 0, 0, scale);
    each_carried_model([&](const ModelRef& carried, const CarriedDraw* entry) {
      // Without a plan, the carried image is built only later, in add_carried, so its size is
      // measured from the model here.
      const SpriteFrame frame = entry && entry->image.sprite.pixels
                                    ? frame_of(entry->image.sprite)
                                    : measure_model_bounds(*carried.instance, nullptr, scale);
      // Whole pixels, by which its image is moved.
      const ScreenPoint offset = offset_between(unit, *carried.unit, level);
      bounds.add(offset.x - frame.origin_x, offset.y - frame.origin_y);
      bounds.add(offset.x - frame.origin_x + frame.width, offset.y - frame.origin_y + frame.height);
    });
    if (!size_composite(renderer, bounds.x_max - bounds.x_min, bounds.y_max - bounds.y_min)) {
      // Width 0 tells add_carried and finish_composite that there is nothing to merge into or to
      // draw.
      renderer.composite.width = renderer.composite.height = 0;
      return;
    }
    Sprite& composite = renderer.composite;
    composite.origin_x = static_cast<i16>(-bounds.x_min);
    composite.origin_y = static_cast<i16>(-bounds.y_min);
    composite.key = image.key;
    clear_composite(renderer);
    copy_plane(image, image.pixels, composite.pixels);
    copy_plane(image, image.plane, composite.plane);
    apply_build_effect(renderer, composite, ref);
    // During construction the moving pieces are left out for model units, and for other units when
    // view_rule is 1.
    if (!under_construction(unit) || (!is_model_unit(unit) && renderer.view_rule != 1))
      build_model_image(renderer, composite, ref, PieceChoice::moving);
  }

  void copy_plane(const Sprite& image, u8* from, u8* to) const {
    const Sprite& composite = renderer.composite;
    Surface source, target;
    init_surface(source, image.width, image.height, image.width, from);
    init_surface(target, composite.width, composite.height, composite.width, to);
    // Lines up the two origins: with 20 in the image and 35 in the composite, the image goes in 15
    // columns further right.
    copy_surface_clipped(target, source, composite.origin_x - image.origin_x, composite.origin_y - image.origin_y);
  }

  // Calls visit(model, plan entry or null) for each unit that is carried and has a model.
  template <class Visit>
  void each_carried_model(Visit&& visit) const {
    // The plan's list replaces world and host, so drawing visits just the units that planning
    // found.
    if (planned) {
      for (const CarriedDraw& carried : planned->carried) visit(carried.model, &carried);
      return;
    }
    if (!renderer.carried_model) return;
    each_carried(renderer.world, unit, [&](const Unit& other) {
      const ModelRef model = renderer.carried_model(renderer.host, other);
      if (model.instance && model.prepared && model.state && model.unit) visit(model, nullptr);
      return true;
    });
  }

  void add_carried(const Sprite& image) {
    each_carried_model([&](const ModelRef& carried, const CarriedDraw* entry) {
      // Without a depth plane nothing can be merged, so the carried pieces go straight onto the
      // surface and the plan needs no picture of them.
      if (!image.plane) {
        if (planning)
          planning->carried.push_back({carried.unit, carried, {}});
        else
          draw_pieces_flat(carried, false);
        return;
      }
      if (!entry) {
        carried.state->frames_valid = 0;  // set down again, it needs an image without its moving pieces
        carried.state->frames.reset();    // nobody watches its pieces
        // Takes in all pieces, since the composite gets a carried unit as one picture. If the
        // build fails, the image is freed so that an outdated one isn't used.
        if (!build_image_into(renderer, carried, carried.state->image, true, PieceChoice::all))
          free_image(carried.state->image);
        else
          apply_build_effect(renderer, carried.state->image.sprite, carried);
      }
      const Sprite& picture = entry ? entry->image.sprite : carried.state->image.sprite;
      // The plan owns a copy, so rebuilding the carried model's image later doesn't change what is
      // drawn from the plan.
      if (planning)
        planning->carried.push_back({carried.unit, carried, copy_of(carried.state->image)});
      else if (picture.pixels && renderer.composite.width) {
        const ScreenPoint offset = offset_between(unit, *carried.unit, level);
        composite_depth_sprite(picture, renderer.composite, offset.x, offset.y, (carried.unit->y - unit.y) >> 16);
      }
    });
  }

  void finish_composite() {
    const Sprite& composite = renderer.composite;
    if (!composite.width) return;
    // Comes after all merging, so that the water line cuts pieces and carried units too. Units on
    // sonar and the viewing player's own are tinted below it; others lose that part.
    if (height < sea) {
      const bool seen = (unit.state_flags & unit_state::on_sonar) ||
                        (renderer.world && unit.player_id == renderer.world->viewing_player);
      if (seen)
        tint_sprite_below_depth(composite, water_depth());
      else
        clear_sprite_below_depth(composite, water_depth());
    }
    if (digger) clear_sprite_below_depth(composite, digger_ground);
    draw_in_place(composite);
  }
};

}  // namespace

// Not called by the engine.
void draw_unit_model(ModelRenderer& renderer, const Surface* surface, const ModelRef& ref, i32 camera_x, i32 camera_y,
                     bool frozen) {
  UnitPass{renderer, surface, ref, camera_x, camera_y, frozen}.run();
}

void draw_model(ModelRenderer& renderer, const Surface* surface, const ModelRef& ref, i32 camera_x, i32 camera_y,
                bool frozen) {
  UnitPass pass{renderer, surface, ref, camera_x, camera_y, frozen};
  if (ref.state->image.sprite.pixels)
    pass.run();
  else
    pass.draw_pieces_flat(ref, false);
}

// Not called by the engine.
void draw_linked_model(ModelRenderer& renderer, const Surface* surface, const ModelRef& ref, bool frozen_default) {
  const DrawDecision decision = prepare_linked_draw(renderer, ref, frozen_default);
  // The renderer's camera is in whole pixels and is brought to 16.16 here.
  if (decision.draw)
    draw_model(renderer, surface, ref, renderer.camera_x * 65'536, renderer.camera_y * 65'536, decision.frozen);
}

void plan_model_draw(ModelRenderer& renderer, const ModelRef& ref, ModelDrawPlan& plan) {
  // Recorded so that the drawing pass takes the same branch as planning did. Without an image,
  // `ground` keeps its old value, which is then not read.
  plan.has_image = ref.state->image.sprite.pixels != nullptr;
  plan.carried.clear();
  if (!plan.has_image) return;
  // Surface and camera don't matter here, as planning draws nothing and keeps none of the places.
  UnitPass pass{renderer, nullptr, ref, 0, 0, false};
  pass.planning = &plan;
  pass.run();
}

void draw_planned_model(ModelRenderer& renderer, const Surface* surface, const ModelRef& ref, i32 camera_x,
                        i32 camera_y, bool frozen, const ModelDrawPlan& plan) {
  // The pass still reads the image and shadow in `ref.state`, so both must stay as planning left
  // them until drawing is done.
  UnitPass pass{renderer, surface, ref, camera_x, camera_y, frozen};
  pass.planned = &plan;
  if (plan.has_image)
    pass.run();
  else
    pass.draw_pieces_flat(ref, false);
}

}  // namespace zq::present::model
