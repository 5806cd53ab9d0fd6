// World draw list: all that a frame shows of a match above the ground, in the order in which it is painted.
//
// The main thread fills the list, then several threads replay it, each for its own rows of the picture.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "formats/pictures/gaf.h"
#include "present/model/supersampled-units.h"
#include "present/world/viewport.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/rules/effects/particles.h"

namespace zq::app {

struct FeatureDraw;

enum class WorldDrawKind : u8 {
  square,
  sprite,
  blended_sprite,  // mixed with what lies below it
  line,
  palette_line,
  model,
  projectile,
  debris,
  fragment
};
struct WorldDraw {
  WorldDrawKind kind = WorldDrawKind::square;
  u32 index = 0;  // into the records of that kind
};

using RgbColour = std::array<u8, 3>;
using formats::objects3d::FixedVector3;
using sim::model_runtime::RotationWords;

// Places are pixels of the picture. The metal view goes by the points of the world beside them.
struct SquareDraw {
  i32 x0 = 0, y0 = 0, x1 = 0, y1 = 0;  // the last ones are outside
  RgbColour colour{};
  FixedVec3 position{};
};
struct SpriteDraw {
  const formats::gaf::RenderedFrame* frame = nullptr;
  present::world_renderer::ScreenPoint at;  // where the frame's own point goes
  bool shadow = false;
  FixedVec3 position{};
  const FeatureDraw* feature = nullptr;  // that it shows standing; null while it burns or falls

  // Of an effect.
  const formats::gaf::Sequence* sequence = nullptr;
  u32 frame_index = 0;
  FixedVec3 velocity{};
  sim::effect_particles::DrawRole role = sim::effect_particles::DrawRole::none;
  bool explosion = false;
};
struct LineDraw {
  i32 x0 = 0, y0 = 0, x1 = 0, y1 = 0;
  RgbColour colour{};
  u8 palette_index = 0;   // of a palette line, instead of the colour
  bool in_world = false;  // false for what only marks something on the picture
  FixedVec3 from{}, to{};
};
struct ModelDraw {
  present::model::ModelRef ref;
  i32 unit_snapshot = -1;                // becomes the reference's unit when it is 0 or more
  const FeatureDraw* feature = nullptr;  // that it shows
  bool still = false;                    // moving textures stand still
  bool presented = false;                // it is a copy between two ticks, and so is what it carries
  present::model::UnitSupersampling supersampling;
  present::model::SupersampledUnitPlan plan;  // made by `plan_model_draws`
};

struct ModelPart {
  const formats::objects3d::Object* object = nullptr;
  const present::model::PreparedObject* prepared = nullptr;
};
struct ProjectileDraw {
  Rect32 bounds;
  bool shadow = false;
  i32 shadow_x = 0, shadow_y = 0;
  FixedVector3 position;  // from the camera on
  RotationWords rotation;
  ModelPart body, flame;  // the second only while it burns
  u8 weapon = 0;
};
struct DebrisDraw {
  Rect32 bounds;
  ModelPart part;
  RotationWords rotation;
  FixedVector3 position;
  u8 emblem = 0;
  const formats::objects3d::Model* model = nullptr;  // of the part
};
struct FragmentDraw {
  Rect32 bounds;
  FixedVector3 position;  // from the camera on
  const sim::effect_particles::ShatterFragment* fragment = nullptr;
  const present::model::PreparedPrimitive* primitive = nullptr;
  RotationWords rotation;
};

struct KeptFrame {
  std::shared_ptr<const formats::gaf::RenderedFrame> rendered;
  const formats::gaf::Frame* source = nullptr;
};

struct WorldDrawList {
  i32 shadow_level = 64;  // 0 none to 64 full
  std::vector<WorldDraw> draws;
  std::vector<SquareDraw> squares;
  std::vector<SpriteDraw> sprites;
  std::vector<LineDraw> lines;
  std::vector<ModelDraw> models;
  std::vector<Unit> unit_snapshots;  // of features that are drawn like units
  std::vector<ProjectileDraw> projectiles;
  std::vector<DebrisDraw> debris;
  std::vector<FragmentDraw> fragments;
  std::vector<KeptFrame> kept_frames;  // of effects, as long as the sprites point at them

  void add(WorldDrawKind kind, const SpriteDraw& sprite) { append(kind, sprites, sprite); }
  void add(const SquareDraw& square) { append(WorldDrawKind::square, squares, square); }
  void add(WorldDrawKind kind, const LineDraw& line) { append(kind, lines, line); }
  void add(const ProjectileDraw& projectile) { append(WorldDrawKind::projectile, projectiles, projectile); }
  void add(const DebrisDraw& piece) { append(WorldDrawKind::debris, debris, piece); }
  void add(const FragmentDraw& fragment) { append(WorldDrawKind::fragment, fragments, fragment); }
  void add(ModelDraw&& model) {
    draws.push_back({WorldDrawKind::model, static_cast<u32>(models.size())});
    models.push_back(std::move(model));
  }

 private:
  template <class Record>
  void append(WorldDrawKind kind, std::vector<Record>& records, const Record& record) {
    draws.push_back({kind, static_cast<u32>(records.size())});
    records.push_back(record);
  }
};

// Null when the draw names none of them.
template <class Record>
const Record* record_of(const std::vector<Record>& records, const WorldDraw& draw) {
  return draw.index < records.size() ? &records[draw.index] : nullptr;
}

void clear_world_draws(WorldDrawList& list);  // for the next frame

}  // namespace zq::app
