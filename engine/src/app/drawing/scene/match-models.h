// Match models: what the scene keeps from frame to frame to draw a match with.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "app/drawing/scene/motion/presentation-shatter.h"
#include "app/drawing/scene/motion/shot-interpolation.h"
#include "app/drawing/scene/motion/unit-interpolation.h"
#include "app/drawing/scene/overlays/build-preview.h"
#include "app/drawing/scene/unit-and-feature-sites.h"
#include "app/drawing/scene/world-bands.h"
#include "app/drawing/scene/world-draw-list.h"
#include "present/model/build-effect.h"
#include "present/model/model-display.h"
#include "present/model/shadows/shadow-table.h"

namespace zq::present::unit_playout {
class Playout;
}
namespace zq::sim::match_runtime {
class Match;
}

namespace zq {
class AssetStore;
}

namespace zq::app {

class Runtime;

// A unit whose place on the picture somebody wants to know.
struct WatchedUnit {
  u16 unit = 0;                       // 0: none
  std::optional<FixedVec3> drawn_at;  // where it was drawn last
};

// Where between the match's ticks a frame stands.
struct MatchPresentation {
  u32 fraction = whole_tick;
  u32 steps = 1;  // ticks that the fraction goes over
  u32 tick = 0;   // last observed
  u32 units = 0;  // that there had been
  bool observed = false;
  u64 frame = 0;  // counts the frames
  WatchedUnit watched;
  const present::unit_playout::Playout* playout = nullptr;  // of players at other machines

  bool between_ticks() const { return fraction < whole_tick; }
};

struct MatchModels;

// The pictures kept of a unit that stands still, as long as its slot holds the same unit.
struct UnitDrawState {
  u32 generation = 0;
  present::model::ModelState state;
};

// What renderers ask of the match.
struct SceneRendererHost {
  MatchModels* models = nullptr;
  bool presented = false;  // what a unit carries is drawn between the ticks, as the unit is
};

struct MatchModels {
  sim::match_runtime::Match* match = nullptr;  // another one needs all of this anew

  present::world_renderer::PaletteBytes palette_bytes{};
  Palette palette{};
  std::optional<std::array<u8, 256>> ui_colours;  // see overlay-canvas.h
  present::model::ModelDisplay display;
  present::model::ModelLibrary library;
  present::model::ModelRenderer renderer;
  u16 display_options = 0;  // of the player, for which the kept pictures of units were made
  SceneRendererHost renderer_host{this};
  present::model::ShadowTable shadows;
  present::model::RgbBridge bridge;

  SceneSites sites;
  WorldDrawList draws;
  WorldBands bands;

  MatchPresentation presentation;
  std::vector<UnitMotion> motions;                          // by unit
  std::vector<std::unique_ptr<UnitDrawState>> unit_states;  // by unit; from when it is first drawn
  ShotFlight flight;
  std::vector<ShotPose> shots;  // of this frame, by projectile
  DebrisFall debris;
  std::unique_ptr<PresentationShatter> shatter;  // from the first model that breaks

  Unit feature_unit;  // stands in for models that are features
  BuildPreview preview;
  present::model::BuildPulseClock pulse;
  u32 texture_tick = 0;
  bool textures_started = false;
  std::map<u8, std::shared_ptr<const formats::objects3d::Model>> weapon_models;  // by weapon id; null: has none
  std::vector<u8> shadow_pixels;
  Sprite shadow_sprite;  // below shots; empty when the game has none

  MatchModels() = default;
  MatchModels(const MatchModels&) = delete;  // the renderer points back at it
  MatchModels& operator=(const MatchModels&) = delete;
};

MatchModels& match_models(Runtime&);  // of the match that runs now

// Of a kind of unit. Pieces fly on after their unit is gone, but its type keeps the model. Null for other models.
const present::model::PreparedModel* prepared_unit_model(Runtime&, MatchModels& models,
                                                         const formats::objects3d::Model* model);

// The faces of one object of a model, as bursting needs them. Answers the one that stays out, -1 for none.
i32 loaded_match_primitives(Runtime&, const formats::objects3d::Model& model, u32 object,
                            std::vector<sim::effect_particles::PiecePrimitive>& out);

// Of "objects3d". Null without a name, or when it can't be read: then the error stream says so, after `what` it is.
std::shared_ptr<const formats::objects3d::Model> load_object_model(const AssetStore&, const char* what,
                                                                   const std::string& name);

void release_model_images(Runtime&);  // they are made anew where they are needed
u32 cached_model_images(Runtime&);

void observe_match_tick(MatchModels& models);  // before a frame is drawn

}  // namespace zq::app
