// Feature draws: the trees, rocks and wrecks of the match as they are drawn, kept in step with the map.
#pragma once

#include <limits>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "formats/pictures/gaf.h"
#include "present/model/model-renderer.h"

namespace zq::app {

class Runtime;
struct MatchContent;

inline constexpr std::size_t no_animation = std::numeric_limits<std::size_t>::max();

// What a feature with a model is drawn from.
struct FeatureModel {
  sim::model_runtime::Instance instance;
  sim::model_runtime::RotationWords rotation;
  present::model::ModelState state;
};

struct FeatureDraw {
  u16 feature = feature_word::none;
  i32 column = 0, row = 0;  // its first plot
  FixedVec3 position;
  bool hides_in_fog = false;
  std::unique_ptr<FeatureModel> model;  // none: it has sprites
  std::size_t animation = no_animation, shadow = no_animation;
};

// One sequence, shown alike by all features that have it.
struct MatchGafFeatureAnim {
  std::vector<formats::gaf::RenderedFrame> frames;
  std::vector<u16> durations;  // ticks
  u16 frame = 0, ticks_left = 0;
  bool loop = false, animated = false;
};

// Features get their place here when they are first seen.
struct FeatureDraws {
  const void* match = nullptr;  // they belong to it
  std::vector<FeatureDraw> draws;
  std::vector<u32> free;     // places in `draws`
  std::vector<u32> of_plot;  // place + 1 of the feature that begins there
  std::vector<MatchGafFeatureAnim> animations;
  std::map<std::string, std::size_t> animation_index;               // by file and sequence
  std::vector<std::vector<formats::gaf::RenderedFrame>> sequences;  // of burning and dying features, by handle - 1
  u32 tick = 0;                                                     // up to which the animations went
};

struct PlotRange {
  i32 first_column = 0, first_row = 0, end_column = 0, end_row = 0;
};
// Those that begin in the range, as the map has them now, from row to row. They hold until the next call.
void visible_features(Runtime&, const PlotRange& range, std::vector<FeatureDraw*>& out);

// Null when there is no such picture.
const formats::gaf::RenderedFrame* feature_sequence_image(const MatchContent&, FeatureDraws&, u32 sequence, u16 frame);

}  // namespace zq::app
