// Features in a match between machines: trees, rocks and wrecks belong to nobody, so one machine judges them.
//
// Every machine burns, fells and clears features by itself, as that looks right at once. But two machines may see two
// deeds in another order, or a wreck may fall a little aside. So each knows for every plot what the judge last said of
// it, and looks again and again whether that is so. The judge tells all when it has changed its mind; anybody else asks
// the judge, who always answers. Records between two machines stay in order, so the answer knows of all that the asker
// has done. When nothing happens any more, nobody is left who differs.
#include "sim/match-runtime/land/features.h"

#include "netgame/match/census.h"
#include "netgame/match/net-parts.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/features/feature-runtime.h"

namespace zq::netgame::match {
namespace {

namespace features = sim::feature_runtime;
using features::SequenceKind;

constexpr u32 ticks_for_all_plots = 15;
constexpr u8 nobody = no_player;

// Of `FeatureWatch::rounds_astray`. By then the others have heard of the cause, and the judge has told the outcome.
constexpr u8 rounds_to_telling = 2, rounds_to_asking = 3, rounds_to_asking_again = rounds_to_asking + 10;
constexpr u8 unsure = 255;

u32 plot_count(const World& world) {
  return world.plots ? static_cast<u32>(world.width_cells * world.height_cells) : 0;
}

// --- What is on a plot ---

PlotState state_of(const World& world, u32 plot) {
  const MapPlot& place = world.plots[plot];
  const FeatureDef* const def = features::definition_of(world, place.feature);
  if (!def) return {};
  if (!(place.flags & features::has_record) || !(def->flags & feature_flag_sprite)) return {place.feature};
  const u8 flags = features::feature_record(world, place.feature_slot)->flags;
  return {place.feature, flags & features::record_burning     ? FeatureFate::burning
                         : flags & features::record_reclaimed ? FeatureFate::reclaimed
                                                              : FeatureFate::falling};
}

void conform(World& world, const features::FeatureHost& host, u32 plot, const PlotState& wanted) {
  const i32 column = static_cast<i32>(plot) % world.width_cells, row = static_cast<i32>(plot) / world.width_cells;
  const PlotState present = state_of(world, plot);
  if (present == wanted) return;
  if (present != PlotState{wanted.feature}) {
    if (present.feature != feature_word::none) features::clear_plot_feature(world, host, plot, false);
    if (wanted.feature != feature_word::none)
      features::place_feature(world, host, plot, wanted.feature, nullptr, nullptr, nobody);
  }
  if (wanted.fate == FeatureFate::burning) features::ignite_feature(world, host, column, row, true);
  if (wanted.fate == FeatureFate::falling)
    features::start_feature_sequence(world, host, column, row, SequenceKind::dying);
  if (wanted.fate == FeatureFate::reclaimed)
    features::start_feature_sequence(world, host, column, row, SequenceKind::reclaim);
}

// Whoever reclaimed it had not heard yet that it burns or falls here. It has gone there, so it leaves nothing here
// either.
void take_away(World& world, const features::FeatureHost& host, u32 plot) {
  const i32 column = static_cast<i32>(plot) % world.width_cells, row = static_cast<i32>(plot) / world.width_cells;
  (state_of(world, plot).fate != FeatureFate::none ? features::replace_with_remnant : features::start_feature_sequence)(
      world, host, column, row, SequenceKind::reclaim);
}

void end_change(World& world, const features::FeatureHost& host, u32 plot) {
  features::PlacedFeature& record = *features::feature_record(world, world.plots[plot].feature_slot);
  if (record.flags & features::record_burning) return features::burn_out_feature(world, host, record);
  features::replace_with_remnant(world, host, record.x, record.y, SequenceKind::dying);
}

// --- Telling and asking ---

Feature report(const NetMatch& net, Feature::Change change, u32 plot) {
  const World& world = net.match->world;
  const u32 width = static_cast<u32>(world.width_cells);
  const PlotState state = state_of(world, plot);
  const u32 id = state.feature < net.feature_ids.size() ? net.feature_ids[state.feature] : 0;
  return {change, static_cast<u16>(plot % width), static_cast<u16>(plot / width), id, state.fate};
}

void tell_plot(NetMatch& net, Feature::Change change, u32 plot) {
  if (!net.match->world.judged_elsewhere) {
    net.features.told[plot] = state_of(net.match->world, plot);
    net.features.rounds_astray[plot] = 0;
  }
  broadcast(net, encode(report(net, change, plot)));
}

void ask_judge(NetMatch& net, u32 plot) {
  net.features.rounds_astray[plot] = rounds_to_asking;
  send_to_machine(net, net_match_judge(net), encode(report(net, Feature::doubted, plot)));
}

void answer(NetMatch& net, Sender sender, u32 plot, const Feature& question) {
  const World& world = net.match->world;
  // It is over there already, and a pause may come before it ends here.
  const FeatureDef* const outcome = settled_feature(world, world.plots[plot]);
  const u32 id = outcome ? net.feature_ids[static_cast<std::size_t>(outcome - world.feature_defs)] : 0;
  if (state_of(world, plot).fate != FeatureFate::none && question.fate == FeatureFate::none && question.what == id)
    end_change(net.match->world, feature_host(*net.match), plot);
  // Nobody hears alone what may be no longer so when the others would be told.
  if (state_of(world, plot) != net.features.told[plot]) tell_plot(net, Feature::settled, plot);
  send_to_machine(net, sender.machine, encode(report(net, Feature::answered, plot)));
}

void look_at(NetMatch& net, u32 plot) {
  FeatureWatch& watch = net.features;
  u8& rounds = watch.rounds_astray[plot];
  if (rounds != unsure && state_of(net.match->world, plot) == watch.told[plot]) {
    rounds = 0;
    return;
  }
  if (rounds != unsure) ++rounds;
  if (!net.match->world.judged_elsewhere) {
    if (rounds >= rounds_to_telling) tell_plot(net, Feature::settled, plot);
  } else if (rounds == rounds_to_asking || rounds >= rounds_to_asking_again) {
    ask_judge(net, plot);
  }
}

// Nobody knows whom the last judge has told what.
void begin_round(NetMatch& net) {
  FeatureWatch& watch = net.features;
  watch.cursor = 0;
  if (watch.rounds_to_retelling == 0 || --watch.rounds_to_retelling != 0) return;
  for (std::size_t plot = 0; plot < watch.told.size(); ++plot)
    if (watch.told[plot] != watch.at_first[plot]) watch.rounds_astray[plot] = unsure;
}

Verdict take_word(NetMatch& net, u32 plot, const Feature& record) {
  World& world = net.match->world;
  const auto type = net.feature_types.find(record.what);
  if (record.what != 0 && type == net.feature_types.end())
    return net.replay() ? taken : Verdict{"its feature is unknown"};
  const PlotState word{record.what != 0 ? type->second : feature_word::none, record.fate};
  if (plot >= net.features.told.size()) return taken;

  const PlotState present = state_of(world, plot);
  const bool in_step = present == std::exchange(net.features.told[plot], word);
  net.features.rounds_astray[plot] = 0;
  if (present == word) return taken;
  // What was done here meanwhile stands until the judge has heard of it.
  if (!in_step && record.change != Feature::answered && !net.replay()) {
    ask_judge(net, plot);
    return taken;
  }
  // What is left of a wreck lies as the wreck did.
  const bool reclaimed = record.change == Feature::reclaimed;
  if ((reclaimed || record.change == Feature::destroyed) && present.fate == FeatureFate::none)
    features::start_feature_sequence(world, feature_host(*net.match), record.column, record.row,
                                     reclaimed ? SequenceKind::reclaim : SequenceKind::dying);
  conform(world, feature_host(*net.match), plot, word);
  return taken;
}

}  // namespace

void begin_feature_watch(NetMatch& net) {
  const World& world = net.match->world;
  FeatureWatch& watch = net.features = {};
  for (u32 plot = 0; plot < plot_count(world); ++plot) watch.at_first.push_back(state_of(world, plot));
  watch.told = watch.at_first;
  watch.rounds_astray.resize(watch.told.size());
}

// First all must have noticed that the last judge has gone.
void retell_features(NetMatch& net) {
  constexpr u32 rounds_to_notice = 4;
  net.features.rounds_to_retelling = rounds_to_notice;
}

void watch_features(NetMatch& net, bool standing) {
  const auto count = static_cast<u32>(net.features.told.size());
  for (u32 left = standing ? count : std::min(count, count / ticks_for_all_plots + 1); left > 0; --left) {
    look_at(net, net.features.cursor);
    if (++net.features.cursor == count) begin_round(net);
  }
}

// A replay can ask nobody. But in the end its machine had what the judge had said, and nothing is said in vain.
void settle_replayed_features(NetMatch& net, bool standing) {
  constexpr u8 patience = 5;  // looks; what was done has reached the judge by then, and his word has come back
  FeatureWatch& watch = net.features;
  for (u32 plot = 0; plot < watch.told.size(); ++plot) {
    u8& rounds = watch.rounds_astray[plot];
    if (state_of(net.match->world, plot) == watch.told[plot]) {
      rounds = 0;
    } else if ((rounds += standing ? 3 : 1) >= patience) {
      rounds = 0;
      conform(net.match->world, feature_host(*net.match), plot, watch.told[plot]);
    }
  }
}

bool share_feature_hit(NetMatch& net, u8 weapon, i32 column, i32 row) {
  if (!net.match->world.judged_elsewhere) return false;
  send_to_machine(
      net, net_match_judge(net),
      encode(Feature{Feature::hit, static_cast<u16>(column), static_cast<u16>(row), net.weapon_ids[weapon]}));
  return true;
}

void share_feature_change(NetMatch& net, Feature::Change change, i32 column, i32 row) {
  tell_plot(net, change, static_cast<u32>(row * net.match->world.width_cells + column));
}

Verdict apply(NetMatch& net, Sender sender, const Feature& record) {
  Match& match = *net.match;
  World& world = match.world;
  const i32 column = record.column, row = record.row;
  if (!world.plots || column >= world.width_cells || row >= world.height_cells) return {"its plot is off the map"};
  if (record.change > Feature::answered || record.fate > FeatureFate::reclaimed) return {"its change is unknown"};
  const auto plot = static_cast<u32>(row * world.width_cells + column);
  const bool judged_here = !world.judged_elsewhere;

  if (record.change == Feature::hit) {
    const auto weapon = weapon_of(net, record.what);
    if (judged_here && weapon)
      features::damage_feature(world, feature_host(match), plot, column, row, world.weapon_defs[*weapon]);
    return taken;
  }
  if (record.change == Feature::doubted) {
    if (judged_here) answer(net, sender, plot, record);
    return taken;
  }
  if (is_judge(net, sender)) return take_word(net, plot, record);
  if (record.change == Feature::reclaimed || record.change == Feature::resurrected) {
    const FeatureDef* const def = features::definition_of(world, world.plots[plot].feature);
    if (record.change == Feature::resurrected)
      features::clear_plot_feature(world, feature_host(match), plot, false);
    else if (def && !(def->flags & feature_flag_indestructible))
      take_away(world, feature_host(match), plot);
    if (judged_here) tell_plot(net, Feature::settled, plot);
    return taken;
  }
  // While the host is there nobody else judges. Afterwards machines may differ for a moment on who does.
  return is_host(net, {net_match_judge(net)}) ? Verdict{"it is not the judge"} : taken;
}

}  // namespace zq::netgame::match
