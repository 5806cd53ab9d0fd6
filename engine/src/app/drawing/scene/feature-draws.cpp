/*
 * Keeps one FeatureDraw for each feature seen so far and brings it in step with the map's plots,
 * but only in the range that is asked for. visible_features drives this: it fetches the state of
 * the current match, steps the shared animations to the game's tick, compares each plot with what
 * was drawn there, and then collects the results. Animations are shared by key, and places of
 * vanished features are used again. Handles of models and sequences count from 1, with 0 for none.
 */
#include "app/drawing/scene/feature-draws.h"

#include <algorithm>
#include <cstdio>
#include <exception>
#include <string_view>

#include "app/core/painting/sprite-files.h"
#include "app/core/runtime/runtime.h"
#include "app/match/setup/match-content.h"
#include "base/ascii.h"
#include "base/measures.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/features/feature-runtime.h"

namespace zq::app {
namespace {

// The name is a fixed array that may be filled to its end without a terminator, so the search
// stops at the array's end.
std::string_view name_of(const FeatureDef& definition) {
  return {definition.name,
          static_cast<std::size_t>(std::find(definition.name, std::end(definition.name), '\0') - definition.name)};
}

const sim::map_runtime::FeatureTerrain* find_catalog_feature(Runtime& runtime, std::string_view name) {
  const auto& catalog = match_content(runtime).feature_catalog;
  const auto found =
      std::ranges::find_if(catalog, [name](const auto& entry) { return base::same_letters(entry.name, name); });
  return found == catalog.end() ? nullptr : &found->terrain;
}

std::size_t keep_animation(FeatureDraws& draws, const std::string& key, const formats::gaf::Sequence& sequence,
                           bool animated) {
  MatchGafFeatureAnim animation;
  animation.loop = sequence.flags != 0;
  animation.animated = animated && sequence.frames.size() > 1;
  for (const formats::gaf::Frame& frame : sequence.frames) {
    auto rendered = formats::gaf::render_normal(frame);
    // A frame that can't be rendered loses its duration too, so both lists stay equally long and
    // an index fits either.
    if (!rendered) continue;
    animation.frames.push_back(std::move(*rendered.value));
    animation.durations.push_back(static_cast<u16>(frame.duration));
  }
  // Nothing enters the index here, so the same key is decoded again when the next feature asks for
  // it.
  if (animation.frames.empty()) return no_animation;
  animation.ticks_left = animation.durations.front();
  draws.animations.push_back(std::move(animation));
  return draws.animation_index[key] = draws.animations.size() - 1;
}

// `decode` gives the sequence with its pixels, or nothing.
template <class Decode>
std::size_t find_animation(FeatureDraws& draws, const std::string& key, bool animated, Decode&& decode) {
  // A known key returns at once, without a look at `animated`: the first feature with the sequence
  // decides for all that share it.
  if (const auto known = draws.animation_index.find(key); known != draws.animation_index.end()) return known->second;
  const auto sequence = decode();
  return sequence ? keep_animation(draws, key, *sequence, animated) : no_animation;
}

std::size_t body_animation(Runtime& runtime, FeatureDraws& draws, const sim::map_runtime::FeatureTerrain& terrain) {
  const std::string key = terrain.file_name + "/" + terrain.sequence_name;
  return find_animation(draws, key, terrain.animating, [&]() -> std::optional<formats::gaf::Sequence> {
    const SpriteFile& file = feature_gaf_file(match_content(runtime), runtime.assets, terrain.file_name);
    const auto* sequence = gaf_sequence(file.archive, terrain.sequence_name);
    if (!sequence || sequence->frames.empty()) return std::nullopt;
    // The parser wants the number of the sequence, which is its distance from the start of the
    // archive's list. The pointer must therefore point into that very list.
    auto decoded =
        formats::gaf::parse_sequence(file.bytes, static_cast<std::size_t>(sequence - file.archive.sequences.data()));
    return decoded ? std::move(decoded.value) : std::nullopt;
  });
}

std::size_t shadow_animation(Runtime& runtime, FeatureDraws& draws, u32 sequence,
                             const sim::map_runtime::FeatureTerrain& terrain) {
  const auto& sequences = match_content(runtime).feature_art.sequences;
  if (!sequence || sequence > sequences.size() || !sequences[sequence - 1]) return no_animation;
  // The key has the same form as that of a body, so a sequence that serves as both is decoded
  // once.
  const std::string key = terrain.file_name + "/" + sequences[sequence - 1]->name;
  return find_animation(draws, key, terrain.animating,
                        [&] { return decode_feature_sequence(match_content(runtime), sequence); });
}

// A handle out of range leaves the draw without a model, and visible_features then passes over the
// feature.
void place_model(Runtime& runtime, const FeatureDef& definition, FeatureDraw& draw) {
  const auto& models = match_content(runtime).feature_art.models;
  if (!definition.model || definition.model > models.size()) return;
  draw.model = std::make_unique<FeatureModel>();
  draw.model->instance = sim::model_runtime::make_instance(models[definition.model - 1], 0, {});
  draw.model->state.transforms_dirty = true;
}

void place_sprite(Runtime& runtime, FeatureDraws& draws, const FeatureDef& definition, FeatureDraw& draw) {
  const auto* terrain = find_catalog_feature(runtime, name_of(definition));
  if (!terrain || terrain->file_name.empty() || terrain->sequence_name.empty()) return;
  // A broken file costs the feature its sprite, not the match. The feature keeps its place all the
  // same, so follow_plot doesn't try again, with another message, in each frame. If only the
  // shadow fails, the body stays.
  try {
    draw.animation = body_animation(runtime, draws, *terrain);
    draw.shadow = shadow_animation(runtime, draws, definition.seq_name_shadow, *terrain);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "feature sprite '%s/%s' unavailable: %s\n", terrain->file_name.c_str(),
                 terrain->sequence_name.c_str(), error.what());
  }
}

// Goes tick by tick, so frames skipped by the display aren't lost: from tick 100 to 103 each
// running animation takes three steps. One that reports its end is switched off and keeps its last
// frame number.
void step_animations(FeatureDraws& draws, u32 tick) {
  for (; draws.tick < tick; ++draws.tick)
    for (MatchGafFeatureAnim& animation : draws.animations)
      if (animation.animated)
        animation.animated = sim::map_runtime::step_feature_animation(animation.frame, animation.ticks_left,
                                                                      animation.loop, animation.durations);
}

// Needs feature, column and row to be set already. The height of the first plot counts for the
// whole feature, while x and z are the middle of its footprint.
void place_feature(Runtime& runtime, FeatureDraws& draws, FeatureDraw& draw) {
  const World& world = *runtime.match->state.world;
  const FeatureDef& definition = world.feature_defs[draw.feature];
  const i32 height = world.plots[draw.row * world.width_cells + draw.column].height;
  draw.position = {middle_of_plots(draw.column, definition.footprint_x), height << 16,
                   middle_of_plots(draw.row, definition.footprint_z)};
  const auto* terrain = find_catalog_feature(runtime, name_of(definition));
  draw.hides_in_fog = terrain && terrain->no_draw_under_grey;
  definition.flags& feature_flag_sprite ? place_sprite(runtime, draws, definition, draw)
                                        : place_model(runtime, definition, draw);
}

// A new place may move the whole vector, so references and pointers into draws.draws taken before
// this call can't be used after it.
u32 free_place(FeatureDraws& draws) {
  if (draws.free.empty()) {
    draws.draws.emplace_back();
    return static_cast<u32>(draws.draws.size() - 1);
  }
  const u32 place = draws.free.back();
  draws.free.pop_back();
  return place;
}

// Features grow, fall, burn down and are reclaimed, and units leave wrecks: the map tells.
void follow_plot(Runtime& runtime, FeatureDraws& draws, i32 column, i32 row) {
  const World& world = *runtime.match->state.world;
  const std::size_t plot =
      static_cast<std::size_t>(row) * static_cast<std::size_t>(world.width_cells) + static_cast<std::size_t>(column);
  const u16 feature = world.plots[plot].feature;
  // The feature word of a plot can also hold values that name no feature; those lie above
  // last_feature and count as an empty plot.
  const bool present = feature <= feature_word::last_feature && feature < world.feature_def_count;
  u32& place = draws.of_plot[plot];
  if (place && present && draws.draws[place - 1].feature == feature) return;
  // The old draw is cleared before its place is given back, which also frees its model. A feature
  // that replaces another on the plot may then get the same place again.
  if (place) {
    draws.draws[place - 1] = {};
    draws.free.push_back(place - 1);
    place = 0;
  }
  if (!present) return;
  const u32 fresh = free_place(draws);
  FeatureDraw& draw = draws.draws[fresh];
  draw.feature = feature;
  draw.column = column;
  draw.row = row;
  place_feature(runtime, draws, draw);
  // Stored with 1 added, as 0 means that no feature begins here: place 0 in the list is kept as 1.
  place = fresh + 1;
}

// Models of features may fall and sink.
void follow_record(const World& world, FeatureDraw& draw) {
  const MapPlot& plot = world.plots[draw.row * world.width_cells + draw.column];
  const auto* record = plot.flags & sim::feature_runtime::has_record
                           ? sim::feature_runtime::feature_record(world, plot.feature_slot)
                           : nullptr;
  if (!record) return;
  draw.position = record->position;
  draw.model->rotation = {static_cast<u16>(record->angles.roll), record->angles.heading,
                          static_cast<u16>(record->angles.pitch)};
}

// The state belongs to one match, told by its address. For another match it is thrown away and
// built anew, with an empty place for each plot and the tick set to now, so that new animations
// don't run through the match's past.
FeatureDraws& feature_draws(Runtime& runtime) {
  if (runtime.feature_draws && runtime.feature_draws.get()->match == runtime.match.get())
    return *runtime.feature_draws.get();
  runtime.feature_draws.reset();
  FeatureDraws& draws = runtime.feature_draws.make();
  const World& world = *runtime.match->state.world;
  draws.match = runtime.match.get();
  draws.of_plot.resize(static_cast<std::size_t>(world.width_cells) * static_cast<std::size_t>(world.height_cells));
  draws.tick = static_cast<u32>(world.game_tick);
  return draws;
}

}  // namespace

void visible_features(Runtime& runtime, const PlotRange& range, std::vector<FeatureDraw*>& out) {
  FeatureDraws& draws = feature_draws(runtime);
  const World& world = *runtime.match->state.world;
  step_animations(draws, static_cast<u32>(world.game_tick));
  // The range may reach beyond the map, as a view at its edge does, and is cut to it here; outside
  // the map it comes out empty.
  const i32 first_column = std::max(range.first_column, 0), end_column = std::min(range.end_column, world.width_cells);
  const i32 first_row = std::max(range.first_row, 0), end_row = std::min(range.end_row, world.height_cells);
  const auto each_plot = [&](auto&& visit) {
    for (i32 row = first_row; row < end_row; ++row)
      for (i32 column = first_column; column < end_column; ++column) visit(column, row);
  };
  // Two passes are needed: the first may add draws and so move the list, and only once it is done
  // can the second take pointers into it.
  each_plot([&](i32 column, i32 row) { follow_plot(runtime, draws, column, row); });
  out.clear();
  each_plot([&](i32 column, i32 row) {
    const u32 place = draws.of_plot[static_cast<std::size_t>(row * world.width_cells + column)];
    if (!place) return;
    FeatureDraw& draw = draws.draws[place - 1];
    if (draw.model) follow_record(world, draw);
    // Features with neither a model nor a body animation have nothing to show and are left out,
    // even if they have a shadow.
    if (draw.model || draw.animation != no_animation) out.push_back(&draw);
  });
}

const formats::gaf::RenderedFrame* feature_sequence_image(const MatchContent& content, FeatureDraws& draws,
                                                          u32 sequence, u16 frame) {
  auto& known = draws.sequences;
  const std::size_t count = content.feature_art.sequences.size();
  if (!sequence || sequence > count) return nullptr;
  if (known.size() < count) known.resize(count);
  auto& frames = known[sequence - 1];
  // The first request decodes the whole sequence and later ones find it here. If decoding fails
  // the entry stays empty, and the next call tries again.
  if (frames.empty()) {
    const auto decoded = decode_feature_sequence(content, sequence);
    if (!decoded) return nullptr;
    for (const formats::gaf::Frame& one : decoded->frames) {
      auto rendered = formats::gaf::render_normal(one);
      // A frame that can't be rendered leaves an empty picture in its place, so the numbers of the
      // later frames still fit. Asking for it gives null, as does a number past the end.
      frames.push_back(rendered ? std::move(*rendered.value) : formats::gaf::RenderedFrame{});
    }
  }
  return frame < frames.size() && !frames[frame].pixels.empty() ? &frames[frame] : nullptr;
}

}  // namespace zq::app
