/*
 * Turns a running match into a text with one sign per tick for each part of its state, and
 * compares such texts. Each sample reads the match into lists of words, folds them into digests
 * and hands those to add, which compares them with the digests of the tick before. text writes the
 * signs out in blocks of a hundred ticks, each headed by a sum over its digests. Reading goes the
 * other way: blocks_of splits a text into blocks again, and difference names the earliest tick and
 * the parts that differ. Writer and reader share a fixed column layout, so they must change
 * together.
 */
#include "sim/battles/recording.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <sstream>

#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/battles/questions.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/digests/future-state.h"
#include "sim/match-runtime/digests/state-words.h"
#include "sim/match-runtime/digests/trace-recorder.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/sight/match-knowledge.h"
#include "view/world-view.h"

namespace zq::test {
namespace {

using sim::match_runtime::Match;
using sim::match_runtime::StateWords;
using sim::trace::UnitField;

// Also the length of a full line of signs, so changing it makes older recordings unreadable to the
// comparison.
constexpr u32 ticks_in_block = 100;
constexpr u32 ticks_between_looks = 10;  // where there is much to look at
// 64 signs, one for each remainder of a digest divided by 64. The dot is not among them, so a
// changed digest cannot look like an unchanged one.
constexpr char signs[] = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz+-";
constexpr char unchanged = '.';

// The order of values matters: folding 1 and then 2 gives another result than 2 and then 1. The
// shift binds tighter than the xor, so the high bits are mixed down into the low ones, from which
// the signs are taken.
u64 fold(u64 hash, u64 value) {
  hash = (hash ^ value) * 0x9E3779B97F4A7C15;
  return hash ^ hash >> 29;
}
// Four sums side by side, since a map is much to read at each tick.
u64 digest_of(const std::vector<u32>& words) {
  // The first sum starts from the length, so a list that merely gains zeros at its end still gets
  // another digest. The other three start at zero.
  u64 sums[4] = {words.size()};
  std::size_t i = 0;
  for (; i + 8 <= words.size(); i += 8) {
    for (std::size_t sum = 0; sum < 4; ++sum) {
      // Two words make one 64-bit value, the second in the upper half. In the first round sum 0
      // takes words 0 and 1, sum 3 takes words 6 and 7.
      sums[sum] = fold(sums[sum], words[i + 2 * sum] | u64{words[i + 2 * sum + 1]} << 32);
    }
  }
  // What is left after the rounds of eight goes into the first sum one by one: of 10 words, words
  // 8 and 9.
  for (; i < words.size(); ++i) sums[0] = fold(sums[0], words[i]);
  return fold(fold(fold(sums[0], sums[1]), sums[2]), sums[3]);
}
// Each byte becomes a word of its own; nothing is packed.
u64 digest_of(const std::vector<u8>& bytes) { return digest_of(std::vector<u32>(bytes.begin(), bytes.end())); }
u64 digest_of(const StateWords& state) { return digest_of(state.words); }

// A run of unit fields, both ends included. It relies on the order of UnitField: a field put
// between first and last there joins the group by itself.
struct Group {
  const char* name;
  UnitField first, last;
};
// The names become line labels in the text. They must differ from each other and fit into nine
// characters, or blocks_of cuts them in the wrong place.
constexpr Group groups[] = {
    {"kind", UnitField::type, UnitField::owner},
    {"flags", UnitField::flags, UnitField::state},
    {"health", UnitField::health, UnitField::health},
    {"build", UnitField::build, UnitField::build},
    {"place", UnitField::x, UnitField::z},
    {"turn", UnitField::heading, UnitField::bank},
    {"carried", UnitField::parent, UnitField::piece},
    {"speed", UnitField::movement, UnitField::speed},
    {"orders", UnitField::order, UnitField::order_kind},
    {"weapon 1", UnitField::w0_target_a, UnitField::w0_stockpile},
    {"weapon 2", UnitField::w1_target_a, UnitField::w1_stockpile},
    {"weapon 3", UnitField::w2_target_a, UnitField::w2_stockpile},
};

u64 units(const Match& match, std::span<const sim::trace::UnitSide> sides, const Group& group) {
  u64 hash = 0;
  for (u32 slot = 1; slot < match.world.unit_count; ++slot) {
    const zq::Unit& unit = match.world.units[slot];
    if (unit.type_index == 0) continue;
    // The slot goes into the digest of every group, so a unit that appears, dies or changes its
    // slot shows in all of them, even in those whose fields are zero.
    hash = fold(hash, slot);
    for (u32 field = static_cast<u32>(group.first); field <= static_cast<u32>(group.last); ++field) {
      hash = fold(hash, unit_field_value(match.world, unit, sides[slot], static_cast<UnitField>(field)));
    }
  }
  return hash;
}

std::vector<u32> features(const Match& match) {
  StateWords state;
  const World& world = match.world;
  state.words.reserve(static_cast<std::size_t>(world.width_cells * world.height_cells) * 2);
  for (const MapPlot& plot : std::span(world.plots, static_cast<std::size_t>(world.width_cells * world.height_cells))) {
    // Packed into two words a plot, as the reserve above expects: the feature in the low 16 bits
    // with its slot above, the metal in the low 8 bits with the flags above.
    state.add(plot.feature | u32{plot.feature_slot} << 16, plot.metal | u32{plot.flags} << 8);
  }
  state.add_all(std::span(world.feature_records, world.feature_record_count));
  // A member of a local is not moved on return by itself; without the move the whole map would be
  // copied at each tick.
  return std::move(state.words);
}

std::vector<u32> sight(const Match& match) {
  StateWords state;
  state.add_all(match.knowledge->sight_grid.mapped);
  for (const auto& grid : match.knowledge->coverage_grids) state.add_all(grid);
  for (const auto& known : match.knowledge->sightings) {
    state.add_all(known.sighted_units());
    state.add_all(known.contact_units());
  }
  return std::move(state.words);
}

u64 wind(const Match& match) {
  const World& world = match.world;
  StateWords state;
  state.add(world.wind_x, world.wind_y, world.wind_z, world.wind_heading, world.wind_speed, world.wind_strength,
            world.wind_next_change_tick);
  return digest_of(state);
}

// What players see of it beside the units.
u64 effects(Match& match) {
  using namespace sim::effect_particles;
  StateWords state;
  // Captures nothing; the words to write to arrive through the untyped pointer, which must be the
  // address of a StateWords.
  const auto add = [](void* words, const ParticleDraw& draw) {
    static_cast<StateWords*>(words)->add(draw.position, draw.frame, draw.colour, draw.kind, draw.velocity,
                                         draw.over_units, draw.angle_a, draw.angle_b, draw.angle_c);
  };
  for (u32 layer = 0; layer < layer_count; ++layer) draw_layer(*match.scenery->effects, layer, &state, add);
  // A constant window, so that the recording does not depend on where a camera stands.
  constexpr ExplosionView part_of_the_map{400, 400, 0, 0, 900, 700};
  draw_explosions(*match.scenery->effects, part_of_the_map, &state, add);
  // The explosions are also read straight from their list, whether or not the window above shows
  // them.
  for (const Explosion& one : std::span(match.scenery->effects->explosions, match.scenery->effects->explosion_count)) {
    state.add(one.position, one.sprite.frame, one.flash.frame, one.fragment, one.carried, one.ejection, one.explodes);
  }
  for (const ShatterFragment& fragment : match.scenery->effects->fragments) {
    // A fragment that is not in use may still hold old values, which would otherwise count as
    // state.
    if (!fragment.in_use) continue;
    state.add_all(fragment.vertices);
    state.add(fragment.colour, fragment.flags, fragment.owner_colour, fragment.piece, fragment.primitive);
  }
  const auto& shake = match.scenery->shake;
  state.add(shake.active, shake.duration, shake.countdown, shake.magnitude_x, shake.magnitude_y);
  draw_debris(*match.scenery->effects, &state, [](void* words, const DebrisPiece& piece) {
    static_cast<StateWords*>(words)->add(piece.position, piece.velocity, piece.flags, piece.lifetime, piece.angle_a,
                                         piece.angle_b, piece.angle_c, piece.object);
  });
  return digest_of(state);
}

// What players read and are shown beside the map.
u64 screen(const WorldView& view) {
  const World& world = view.world;
  StateWords state;
  for (const MessageEntry& message : view.messages) state.add_all(std::string_view(message.text));
  state.add(view.message_head, view.message_tail, view.panel_unit, view.hover_unit, view.info_unit,
            world.followed_unit.number(), world.followed_projectile, world.followed_end, view.pointer_command,
            world.game_speed);
  return digest_of(state);
}

// What the ground is like for those who stand, drive and build on it.
StateWords ground(const Match& match) {
  StateWords state;
  const World& world = match.world;
  for (const MapPlot& plot : std::span(world.plots, static_cast<std::size_t>(world.width_cells * world.height_cells))) {
    // Three heights in one word, eight bits apart.
    state.add(plot.height | plot.max_height << 8 | plot.min_height << 16);
  }
  const auto& map = match.land->spatial_world;
  for (const auto& plot : map.plots) {
    state.add(plot.ground_occupant.index | plot.air_occupant.index << 16, plot.height_high | plot.height_low << 8);
    state.add(plot.plot_flags | plot.blocking << 8 | plot.has_metal << 16, plot.geothermal | plot.indestructible << 8);
    state.add(plot.feature | plot.dx << 16, plot.dy | plot.feature_height << 8 | plot.plot_metal << 16,
              plot.feature_metal);
  }
  for (const auto& bucket : map.buckets) state.add(bucket.height, bucket.neighbourhood_height, bucket.edges);
  return state;
}

// What each type of unit is worth to each player.
StateWords opinions(const Match& match) {
  StateWords state;
  for (const auto& of_player : match.arms->strategic_refresh) {
    state.add_all(of_player.classes);
    state.add_all(of_player.counts);
    for (const auto& scores : of_player.scores) state.add(scores.attack, scores.economy, scores.cost);
  }
  return state;
}

// --- Reading a recording ---

struct Block {
  // The whole heading line, tick and sum together, since it is only compared for equality.
  std::string sum;
  // Signs by part name. A part without an entry did not change in this block.
  std::map<std::string, std::string> parts;
};

// Keyed by the first tick of each block. Lines before the first heading, such as the lists of
// units and orders, are passed over because no block is open yet.
std::map<u32, Block> blocks_of(const std::string& text) {
  std::map<u32, Block> result;
  std::istringstream lines(text);
  Block* block = nullptr;
  for (std::string line; std::getline(lines, line);) {
    u32 tick = 0;
    if (std::sscanf(line.c_str(), "tick %u", &tick) == 1) {
      // The pointer stays good while more blocks are added, since a std::map does not move its
      // entries.
      block = &result[tick];
      block->sum = line;
    } else if (block && line.size() > 12 && line.starts_with("  ")) {
      // The label starts at column 2 and is padded up to column 10; the signs start at column 11.
      // For "health" the last letter is at column 7, so 7 - 1 = 6 characters are taken.
      block->parts[line.substr(2, line.find_last_not_of(' ', 10) - 1)] = line.substr(11);
    }
  }
  return result;
}

// Finds the earliest sign that differs in any part and names all parts that differ there. With a
// block from tick 301, where health and players part at place 11 and speed at place 40, the result
// is "tick 312: health, players".
std::string difference(u32 first_tick, const Block& recorded, const Block& played) {
  const std::string still(ticks_in_block, unchanged);
  std::size_t earliest = ticks_in_block;
  std::string names;
  std::map<std::string, std::string> all = recorded.parts;
  // insert leaves names that are already there alone, so this yields the union of both sides'
  // names. The values are not used.
  all.insert(played.parts.begin(), played.parts.end());
  for (const auto& [name, ignored] : all) {
    const auto line = [&](const Block& block) {
      const auto found = block.parts.find(name);
      return found == block.parts.end() ? still : found->second;
    };
    const std::string before = line(recorded), now = line(played);
    // Stops at the end of the shorter line, so a line that breaks off early differs at the place
    // where it ends.
    const auto place = static_cast<std::size_t>(std::ranges::mismatch(before, now).in1 - before.begin());
    if (place > earliest || before == now) continue;
    // An earlier place makes the names gathered so far irrelevant; an equal place adds to them.
    if (place < earliest) names.clear();
    earliest = place;
    names += (names.empty() ? "" : ", ") + name;
  }
  // The sums differ but the signs do not: digests 5 and 69 both leave 5 when divided by 64 and so
  // share a sign. Then only the block can be named.
  if (names.empty())
    return "between ticks " + std::to_string(first_tick) + " and " + std::to_string(first_tick + ticks_in_block - 1);
  return "tick " + std::to_string(first_tick + earliest) + ": " + names;
}

}  // namespace

u64 Recording::Landscape::read(std::vector<u32> now) {
  // Comparing the words is enough on most ticks; the digest is worked out anew only when they
  // differ. The words must be stored before digest_of reads them.
  if (now != words) words = std::move(now), digest = digest_of(words);
  return digest;
}

Recording::Digests Recording::saved_parts(const Match& match) {
  std::vector<sim::trace::UnitSide> sides(match.world.unit_count);
  // Has to come before the groups below, which read sides.
  const sim::trace::TickDigest digest = match_tick_digest(match, sides);
  Digests parts;
  for (const Group& group : groups) parts.emplace_back(group.name, units(match, sides, group));
  parts.emplace_back("shots", digest[sim::trace::Section::projectiles].value);
  parts.emplace_back("players", digest[sim::trace::Section::players].value);
  parts.emplace_back("random", digest[sim::trace::Section::random].value);
  parts.emplace_back("features", features_.read(features(match)));
  parts.emplace_back("wind", wind(match));
  return parts;
}

// The parts must come in the same order at each call, since add matches them by position and not
// by name.
void Recording::sample(Match& match, const WorldView& view, u64 told) {
  Digests now = saved_parts(match);
  note_use(match);
  now.emplace_back("sight", sight_.read(sight(match)));
  now.emplace_back("effects", effects(match));
  now.emplace_back("told", told);
  std::vector<sim::trace::UnitSide> sides(match.world.unit_count);
  now.emplace_back("trace", match_tick_digest(match, sides)[sim::trace::Section::total].value);
  now.emplace_back("screen", screen(view));
  const auto look = [&](const char* name, u32 period, auto read) {
    // now.size() is the position the new part is about to take, so this is its own digest from the
    // last tick. At the first sample there is none yet, and 0 stands in.
    const u64 before = parts_.empty() ? 0 : parts_[now.size()].digest;
    // Between looks the old digest is repeated, which add writes as a dot. With a period of 10 the
    // look falls on ticks_ 5, 15, 25, with 100 on 50, 150. Calling read only then is what saves
    // the time.
    now.emplace_back(name, ticks_ % period == period / 2 ? digest_of(read()) : before);
  };
  look("saved", ticks_in_block, [&] { return saved_game_of(match); });
  look("ground", ticks_between_looks, [&] { return ground(match); });
  look("opinions", ticks_between_looks, [&] { return opinions(match); });
  look("asked", ticks_between_looks, [&] { return answers_of(match); });
  look("future", ticks_between_looks, [&] { return future_state_words(match); });
  add(now);
}

void Recording::note_use(const Match& match) {
  const World& world = match.world;
  for (u32 slot = 1; slot < world.unit_count; ++slot) {
    if (world.units[slot].type_index == 0) continue;
    // The sets hold views and no copies, so the name tables of the match must live until text has
    // been called.
    used_["units"].insert(world.unit_defs[world.units[slot].type_index].unit_name);
    const auto& queue = match.unit_views[slot].queue;
    for (const auto* first : {queue.primary, queue.secondary}) {
      for (const auto* order = first; order; order = order->next) {
        used_["orders"].insert(data::mission_types::registered_names()[order->kind]);
      }
    }
  }
  for (const Projectile& shot : std::span(world.projectiles, static_cast<std::size_t>(world.projectile_count))) {
    // Weapons are numbered from 1 here and their definitions from 0; a shot with 0 has none to
    // name.
    if (shot.weapon > 0) used_["weapons"].insert(world.weapon_defs[shot.weapon - 1].name);
  }
}

void Recording::sample_saved_parts(Match& match) { add(saved_parts(match)); }

void Recording::add(const Digests& now) {
  // The first call settles the list of parts. A recording must therefore keep to either sample or
  // sample_saved_parts, which hand over lists of different length.
  if (parts_.empty()) {
    for (const auto& part : now) parts_.push_back({part.first, 0, {}});
  }
  if (ticks_ % ticks_in_block == 0) sums_.push_back(0);
  for (std::size_t i = 0; i < now.size(); ++i) {
    Part& part = parts_[i];
    const u64 value = now[i].second;
    // A digest of 75 leaves 11 and is written as "B". Before the first tick the digest counts as
    // 0, so a part that begins with 0 begins with a dot.
    part.signs += value == part.digest ? unchanged : signs[value % 64];
    part.digest = value;
    // Takes the full value, changed or not, so the sum tells apart what the signs cannot.
    sums_.back() = fold(sums_.back(), value);
  }
  ++ticks_;
}

std::string Recording::text() const {
  std::ostringstream out;
  out << "One sign for each tick; a dot where nothing has changed since the tick before.\n"
         "Changed on purpose? ./test --record-battles\n";
  for (const auto& [what, names] : used_) {
    out << what << ":";
    for (const std::string_view name : names) out << ' ' << name;
    out << "\n";
  }
  const std::string still(ticks_in_block, unchanged);
  for (u32 block = 0; block < sums_.size(); ++block) {
    char line[64];
    // Ticks are counted from 1 in the text: block 3 starts at tick 301.
    std::snprintf(line, sizeof line, "\ntick %u  %016llx\n", block * ticks_in_block + 1,
                  static_cast<unsigned long long>(sums_[block]));
    out << line;
    for (const Part& part : parts_) {
      const std::string signs = part.signs.substr(block * ticks_in_block, ticks_in_block);
      // Parts that stayed still get no line; both comparisons read a missing line as dots.
      if (signs.find_first_not_of(unchanged) == std::string::npos) continue;
      // Two blanks and nine columns put the signs at column 11, where blocks_of looks for them.
      std::snprintf(line, sizeof line, "  %-9s", part.name);
      out << line << signs << "\n";
    }
  }
  return out.str();
}

// Compares signs and not sums, because a sum covers all parts of a full sample while this
// recording may hold only the saved ones. Parts that were recorded but not sampled here are passed
// over.
std::string Recording::first_difference_of_parts(const std::string& recorded) const {
  for (auto& [tick, block] : blocks_of(recorded)) {
    Block before, now;
    for (const Part& part : parts_) {
      const auto found = block.parts.find(part.name);
      // The minimum keeps substr from throwing when fewer ticks were played than recorded; the
      // signs are then empty.
      const std::string signs = part.signs.substr(std::min<std::size_t>(tick - 1, part.signs.size()), ticks_in_block);
      before.parts[part.name] = found == block.parts.end() ? std::string(signs.size(), unchanged) : found->second;
      now.parts[part.name] = signs;
    }
    if (before.parts != now.parts) return difference(tick, before, now);
  }
  return "";
}

std::set<std::string> used_in(const std::string& recorded, const std::string& what) {
  std::istringstream lines(recorded);
  for (std::string line; std::getline(lines, line);) {
    if (!line.starts_with(what + ":")) continue;
    std::istringstream names(line.substr(what.size() + 1));
    // Splits the rest of the first matching line at blanks; the second, empty iterator marks the
    // end.
    return {std::istream_iterator<std::string>(names), {}};
  }
  return {};
}

// Goes by the sums and looks at the signs only in the first block where they differ. The lists of
// units, orders and weapons are not compared.
std::string first_difference(const std::string& recorded, const std::string& played) {
  const auto before = blocks_of(recorded), now = blocks_of(played);
  for (const auto& [tick, block] : now) {
    const auto old = before.find(tick);
    if (old == before.end()) return "tick " + std::to_string(tick) + ": nothing was recorded from here on";
    if (old->second.sum != block.sum) return difference(tick, old->second, block);
  }
  // Reached when each played block equals its recorded one, so only a longer recording can still
  // make a difference.
  return before.size() > now.size() ? "more was recorded than is played now" : "";
}

}  // namespace zq::test
