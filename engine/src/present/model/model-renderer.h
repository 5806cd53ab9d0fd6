// Model renderer: what it keeps of each unit and from frame to frame, and what it is asked to draw.
#pragma once

#include <memory>
#include <optional>

#include "present/model/model-library.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/models/model-runtime.h"
#include "view/display-options.h"

namespace zq::present::model {

using formats::objects3d::FixedVector3;
using sim::model_runtime::Instance;
using sim::model_runtime::PieceState;
using sim::model_runtime::RotationWords;

inline constexpr u8 model_key = 1;  // the transparent colour of every image made here

// Bits of `ModelRenderer::display_flags`, as the player's options have them.
enum DisplayOption : u16 {
  display_antialiased = display_option::anti_aliasing,
  display_shadows = display_option::shadows,
  display_silhouettes = display_option::vehicle_shadows,  // in the shape of the picture, and the cut at the water line
  display_feature_shadows = display_option::feature_shadows,
  display_shaded = display_option::shading
};

struct FinerModel;

// The pose of a piece when its unit was last looked at.
struct PieceSnapshot {
  FixedVector3 move;
  RotationWords turn;
  u16 flags = 0;
};

// The size of a picture and where the unit stands in it.
struct SpriteFrame {
  u16 width = 0, height = 0;
  i16 origin_x = 0, origin_y = 0;
};
// Around all that shows of a unit, and around its shadow.
struct ModelFrames {
  SpriteFrame body, shadow;
};

// The pictures that are kept of a unit.
struct ModelState {
  u32 frames_valid = 0;  // frames for which the image has been good; 0: build it anew
  bool had_image = false, had_depth = false;
  bool transforms_dirty = false;
  SpriteBuffer image;
  bool built_unfinished = false;  // the image shows the unit under construction
  SpriteBuffer shadow;            // with run-length coded rows
  RotationWords rotation;         // for which the pieces were last placed
  std::vector<PieceSnapshot> pieces;
  std::optional<ModelFrames> frames;  // until a piece moves
  u32 image_generation = 0;           // counts the images that were built
  std::unique_ptr<FinerModel> finer;

  ModelState() = default;
  ModelState(ModelState&&) noexcept;
  ModelState& operator=(ModelState&&) noexcept;
  ~ModelState();
};
// The same for an image of more than the screen's resolution.
struct FinerModel : ModelState {
  u32 level = 0;              // of the image
  u32 source_generation = 0;  // of the plain image that it belongs to
  FinerModel() { transforms_dirty = true; }
};
void free_image(SpriteBuffer& image);

// Everything to draw one unit with. Empty without an instance.
struct ModelRef {
  Instance* instance = nullptr;
  const PreparedModel* prepared = nullptr;
  ModelState* state = nullptr;
  const Unit* unit = nullptr;
  const UnitDef* unit_type = nullptr;  // may be missing
};

struct ModelRenderer {
  Sprite composite;  // where a unit is put together, with its depth
  std::vector<u8> composite_storage;

  const World* world = nullptr;
  u16 display_flags = 0;
  i32 tick = 0, pulse_lag = 0;          // of the build effect
  i32 camera_x = 0, camera_y = 0;       // the world pixel in the view's upper left corner
  i32 origin_x = 128, origin_y = 32;    // where that lies on the target
  std::array<u8, 10> player_colours{};  // emblem of each player
  std::array<f32, 3> light{-0.8f, 1.0f, 0.25f};
  f32 shade_scale = 5;

  void* host = nullptr;
  i32 (*ground_height)(void* host, const FixedVec3& position) = nullptr;  // in whole units
  ModelRef (*carried_model)(void* host, const Unit& unit) = nullptr;

  u32 scale = 1;  // pixels to the screen pixel
  i32 composite_width = 600, composite_height = 600;
  bool fixed_composite = false;      // the composite never grows
  u8 view_rule = 0;                  // 1: moving pieces of units that are no buildings stay out of it
  const u8* shadow_table = nullptr;  // 65,536 bytes; null: the display's own blend table
};

// All but the composite, of which each has its own.
void copy_renderer_settings(const ModelRenderer& from, ModelRenderer& to);
void set_model_light(ModelRenderer& renderer, i32 x, i32 y, i32 z);  // hundredths
// Makes room; its pixels are then anything. False when it may not grow so far.
bool size_composite(ModelRenderer& renderer, i32 width, i32 height);
void clear_composite(ModelRenderer& renderer);

// A unit that another one carries, with the image that was made of it.
struct CarriedDraw {
  const Unit* unit = nullptr;
  ModelRef model;
  SpriteBuffer image;
};
// What the main thread found out about a unit, so that another thread can draw it.
struct ModelDrawPlan {
  bool has_image = false;
  i32 ground = 0;  // below the unit
  std::vector<CarriedDraw> carried;
};

// What a unit's record says about its looks.
inline bool is_model_unit(const Unit& unit) { return unit.state_flags & unit_state::structure; }
inline bool under_construction(const Unit& unit) { return unit.build_remaining != 0; }
inline u8 team_colour(const ModelRenderer& renderer, const Unit& unit) {
  return renderer.player_colours[unit.player_id % renderer.player_colours.size()];
}
inline RotationWords rotation_of(const Unit& unit) {
  return {static_cast<u16>(unit.roll), unit.heading, static_cast<u16>(unit.pitch)};
}
bool has_unit_flag(const ModelRef& ref, u32 flag);
i32 depth_base(const ModelRef& ref);  // the depth of what stands at the unit's own height

// Calls visit(unit) for each unit that is carried and shown, until it answers false.
template <class Visit>
void each_carried(const World* world, const Unit& carrier, Visit&& visit) {
  if (!world) return;
  // A damaged chain that bites its own tail ends, too.
  u32 left = world->unit_count;
  for (const Unit* unit = unit_of(*world, carrier.first_carried); unit && left; --left) {
    const Unit& shown = *unit;
    unit = unit_of(*world, shown.next_carried);
    if (!(shown.state_flags & unit_state::carried_inside) && !visit(shown)) return;
  }
}

}  // namespace zq::present::model
