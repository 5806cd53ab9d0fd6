// Features in a match between machines. Whoever reclaims one tells all; damage, fire and growth are the judge's.
// Two machines may see two deeds in another order, so the judge also says what a plot has come to in the end.
// A plot may also change on one machine alone, under a wreck that fell a little aside; so each reports what it sees.
#include "netgame/match/net-parts.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/features/feature-runtime.h"

namespace zq::netgame::match {
namespace {

namespace features = sim::feature_runtime;

constexpr u32 ticks_for_all_plots = 15;
constexpr u8 nobody = no_player;

u32 plot_count(const World& world) {
  return world.plots ? static_cast<u32>(world.width_cells * world.height_cells) : 0;
}

// The feature that has its first plot here.
u16 anchored(const World& world, u32 plot) {
  const u16 word = world.plots[plot].feature;
  return word <= feature_word::last_feature ? word : feature_word::none;
}

u32 id_of(const NetMatch& net, u16 feature) { return feature < net.feature_ids.size() ? net.feature_ids[feature] : 0; }

Verdict settle(NetMatch& net, u32 plot, u32 wanted) {
  Match& match = *net.match;
  const u16 present = anchored(match.world, plot);
  const auto type = net.feature_types.find(wanted);
  if (wanted != 0 && type == net.feature_types.end()) return net.replay() ? taken : Verdict{"its feature is unknown"};
  // So it is doubted whenever it is no longer so here, even if it was so before this word.
  if (plot < net.features.seen.size()) net.features.seen[plot] = wanted != 0 ? type->second : feature_word::none;
  if (id_of(net, present) == wanted) return taken;
  if (present != feature_word::none) features::clear_plot_feature(match.world, match.feature_host(), plot, false);
  if (wanted != 0)
    features::place_feature(match.world, match.feature_host(), plot, type->second, nullptr, nullptr, nobody);
  return taken;
}

// It burns, falls or is being reclaimed.
bool changing(const World& world, u32 plot) {
  const FeatureDef* const def = features::definition_of(world, world.plots[plot].feature);
  return def && (def->flags & feature_flag_sprite) && (world.plots[plot].flags & features::has_record);
}

bool burning(const World& world, u32 plot) {
  return changing(world, plot) &&
         (features::feature_record(world, world.plots[plot].feature_slot)->flags & features::record_burning);
}

void end_change(World& world, const features::FeatureHost& host, u32 plot) {
  features::PlacedFeature& record = *features::feature_record(world, world.plots[plot].feature_slot);
  if (burning(world, plot)) return features::burn_out_feature(world, host, record);
  features::replace_with_remnant(world, host, record.x, record.y, features::SequenceKind::dying);
}

// Whoever reclaimed it had not heard yet that it burns or falls here. It has gone there, so it leaves nothing here
// either.
void take_away(World& world, const features::FeatureHost& host, u32 plot) {
  const i32 column = static_cast<i32>(plot) % world.width_cells, row = static_cast<i32>(plot) / world.width_cells;
  (changing(world, plot) ? features::replace_with_remnant : features::start_feature_sequence)(
      world, host, column, row, features::SequenceKind::reclaim);
}

void tell_plot(NetMatch& net, u32 plot) {
  const World& world = net.match->world;
  const u32 width = static_cast<u32>(world.width_cells);
  const auto column = static_cast<u16>(plot % width), row = static_cast<u16>(plot / width);
  u16 feature = anchored(world, plot);
  // Whoever had no tree yet when it was reclaimed has missed that.
  if (changing(world, plot) &&
      (features::feature_record(world, world.plots[plot].feature_slot)->flags & features::record_reclaimed)) {
    feature = static_cast<u16>(world.feature_defs[feature].reclamate_feature);
  }
  broadcast(net, encode(Feature{Feature::settled, column, row, id_of(net, feature)}));
  // Whoever has the tree only now has missed the fire.
  if (burning(world, plot)) broadcast(net, encode(Feature{Feature::ignited, column, row, 0}));
}

void begin_round(FeatureWatch& watch) {
  watch.cursor = 0;
  if (watch.rounds_to_retelling == 0 || --watch.rounds_to_retelling != 0) return;
  for (std::size_t plot = 0; plot < watch.seen.size(); ++plot)
    if (watch.seen[plot] != watch.at_first[plot]) watch.news[plot] = true;
}

}  // namespace

void begin_feature_watch(NetMatch& net) {
  const World& world = net.match->world;
  FeatureWatch& watch = net.features = {};
  watch.news.resize(plot_count(world));
  for (u32 plot = 0; plot < plot_count(world); ++plot) watch.seen.push_back(anchored(world, plot));
  watch.at_first = watch.seen;
}

// Nobody knows whom the last judge has told what. But first all must have noticed that it has gone.
void retell_features(NetMatch& net) {
  constexpr u32 rounds_to_notice = 4;
  net.features.rounds_to_retelling = rounds_to_notice;
}

// Every machine watches, as any may become the judge. A change is told when it has lasted for one round: by then the
// others have heard of its cause.
void watch_features(NetMatch& net, u32 ticks) {
  const World& world = net.match->world;
  FeatureWatch& watch = net.features;
  const u32 count = plot_count(world), width = static_cast<u32>(world.width_cells);
  for (u32 left = std::min(count, (count / ticks_for_all_plots + 1) * ticks); left > 0; --left) {
    const u32 plot = watch.cursor;
    if (++watch.cursor == count) begin_round(watch);
    const u16 feature = anchored(world, plot);
    if (feature != watch.seen[plot]) {
      watch.seen[plot] = feature;
      watch.news[plot] = true;
    } else if (watch.news[plot]) {
      watch.news[plot] = false;
      if (!world.session.judged_elsewhere) {
        tell_plot(net, plot);
      } else if (!net.replay()) {
        const u16 column = static_cast<u16>(plot % width), row = static_cast<u16>(plot / width);
        send_to_machine(net, net_match_judge(net), encode(Feature{Feature::doubted, column, row, id_of(net, feature)}));
      }
    }
  }
}

bool share_feature_hit(NetMatch& net, u8 weapon, i32 column, i32 row) {
  if (!net.match->world.session.judged_elsewhere) return false;
  send_to_machine(net, net_match_judge(net),
                  encode(Feature{Feature::hit, static_cast<u16>(column), static_cast<u16>(row), weapon}));
  return true;
}

void share_feature_change(NetMatch& net, Feature::Change change, i32 column, i32 row) {
  broadcast(net, encode(Feature{change, static_cast<u16>(column), static_cast<u16>(row), 0}));
}

Verdict apply(NetMatch& net, Sender sender, const Feature& record) {
  Match& match = *net.match;
  World& world = match.world;
  const i32 column = record.column, row = record.row;
  if (!world.plots || column >= world.width_cells || row >= world.height_cells) return {"its plot is off the map"};
  const auto plot = static_cast<u32>(row * world.width_cells + column);
  const FeatureDef* const def = features::definition_of(world, world.plots[plot].feature);
  const features::FeatureHost host = match.feature_host();

  switch (record.change) {
    case Feature::hit:
      if (record.what > 255) return {"its weapon is unknown"};
      if (!world.session.judged_elsewhere) {
        features::damage_feature(world, host, plot, column, row, world.weapon_defs[record.what]);
      }
      return taken;
    case Feature::reclaimed:
      if (def && !(def->flags & feature_flag_indestructible)) take_away(world, host, plot);
      if (plot < net.features.news.size() && changing(world, plot)) net.features.news[plot] = true;
      return taken;
    case Feature::resurrected:
      features::clear_plot_feature(world, host, plot, false);
      return taken;
    case Feature::doubted: {
      if (world.session.judged_elsewhere || plot >= net.features.news.size()) return taken;
      const u16 present = anchored(world, plot);
      const bool differs = id_of(net, present) != record.what;
      if (differs && changing(world, plot)) {
        // It is over there already, and a pause may come before it ends here. What is left may cover its neighbours,
        // so the judge does not foretell it but comes to it.
        end_change(world, host, plot);
        tell_plot(net, plot);
      } else if (differs || present != net.features.seen[plot]) {  // it may change back before the next look
        net.features.news[plot] = true;
      }
      return taken;
    }
    case Feature::ignited:
    case Feature::destroyed:
    case Feature::settled:
      break;
    default:
      return {"its change is unknown"};
  }
  // While the host is there nobody else judges. Afterwards machines may differ for a moment on who does.
  if (!is_judge(net, sender) && is_host(net, {net_match_judge(net)})) return {"it is not the judge"};
  if (!is_judge(net, sender)) return taken;
  if (record.change == Feature::settled) return settle(net, plot, record.what);
  if (record.change == Feature::ignited) features::ignite_feature(world, host, column, row, true);
  if (record.change == Feature::destroyed) {
    features::start_feature_sequence(world, host, column, row, features::SequenceKind::dying);
  }
  return taken;
}

}  // namespace zq::netgame::match
