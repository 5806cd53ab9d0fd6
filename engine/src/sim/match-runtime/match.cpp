/*
 * Builds a match from its inputs, up to the point where it can take its first tick. State makes
 * the record pools and points the world at them; the Match constructor then creates the parts,
 * checks the inputs and runs the prepare steps, which rely on one another, as the world takes its
 * gravity from the scenario and the map takes its size from the world. Much of this is shared by
 * raw pointer into vectors, so those vectors must not grow afterwards. Bad inputs raise a fault
 * and leave a match without its later parts.
 */
#include "sim/match-runtime/match.h"

#include "base/measures.h"
#include "data/definitions/unit-definitions.h"
#include "formats/objects3d.h"
#include "formats/pictures/gaf.h"
#include "formats/tnt.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/digests/trace-recorder.h"
#include "sim/match-runtime/dynamics/match-dynamics.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/movement-maps.h"
#include "sim/match-runtime/land/routes.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/land/wind.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/orders/kickout.h"
#include "sim/match-runtime/orders/order-book.h"
#include "sim/match-runtime/players.h"
#include "sim/match-runtime/units/gifts.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/rule-memory.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/health/unit-health.h"
#include "sim/rules/sight/match-knowledge.h"
#include "sim/rules/weapons/ballistics.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

namespace {

// Equal to 4096 * 4096 cells.
constexpr i64 max_sight_cells = 16777216;

// The width is widened before the product, so a large map does not overflow. Without a map there
// are 0 plots, and the tables sized by this must be empty too.
std::size_t plot_count(const OfflineInputs& inputs) {
  return inputs.map ? std::size_t{inputs.map->width} * inputs.map->height : 0;
}

// Copies at most size - 1 characters and closes the text: "abcdef" in a field of 4 becomes "abc".
// A longer text is cut without notice.
template <std::size_t size>
void store_text(char (&out)[size], std::string_view text) {
  out[text.copy(out, size - 1)] = 0;
}

// Fills one type record in layers, where later ones win: the definition if there is one, then the
// resolved type, then number, name and corpse. Changing the order changes which source counts.
void load_definition(UnitDef& record, const OfflineInputs& inputs, std::size_t type) {
  const RuntimeTypeFields& fields = inputs.type_fields[type];
  if (const auto* definition = fields.definition) {
    // Only the UnitStats part is assigned as a whole; the texts are character arrays in the record
    // and are copied one by one.
    static_cast<UnitStats&>(record) = *definition;
    store_text(record.name, definition->name);
    store_text(record.object_name, definition->object_name);
    store_text(record.description, definition->description);
    store_text(record.side, definition->side);
  }
  // What the match resolved wins over the words of the definition.
  unit_spawn::load_unit_def(inputs.types[type], record);
  record.type_id = static_cast<u16>(type);
  store_text(record.unit_name, inputs.loaded_types[type].name);
  // 0xFFFF says that no corpse was given, so the one from the earlier layers stays.
  if (fields.corpse != 0xFFFF) record.corpse = fields.corpse;
}

// The registry is static because the inputs keep a pointer to it for as long as the match lives.
const combat_state::WeaponRegistry& no_weapons() {
  static const combat_state::WeaponRegistry registry;
  return registry;
}

}  // namespace

// --- Records ---

Match::State::State(const OfflineInputs& inputs)
    : world(std::make_unique<zq::World>()),
      units(unit_spawn::unit_pool_size(inputs.unit_pool_limit)),
      unit_defs(inputs.types.size()),
      feature_defs(inputs.feature_defs.begin(), inputs.feature_defs.end()),
      weapon_defs(weapon_type_count),
      plot_records(plot_count(inputs)),
      feature_records(feature_runtime::pool_size),
      slot_assets(units.size()),
      order_queues(units.size()) {
  // load_types indexes the type tables without checking their sizes, so it runs only on inputs
  // that pass. The error itself is raised later by the Match constructor, which asks again.
  if (!input_error(inputs)) load_types(inputs);

  // The world holds plain pointers into these vectors. Resizing one of them later would leave its
  // pointer dangling.
  world->units = units.data();
  world->unit_count = static_cast<u32>(units.size());
  world->unit_defs = unit_defs.data();
  world->unit_def_count = static_cast<u32>(unit_defs.size());
  world->weapon_defs = weapon_defs.data();
  world->feature_defs = feature_defs.data();
  world->feature_def_count = world->feature_def_total = static_cast<u32>(feature_defs.size());
  world->plots = plot_records.data();
  world->feature_records = feature_records.data();
  world->feature_record_count = static_cast<u32>(feature_records.size());
  world->viewing_player = inputs.viewpoint;
  world->tidal_strength = inputs.tidal_strength;
  for (u32 i = 0; i < std::size(world->players); ++i) {
    zq::Player& player = world->players[i];
    player.player_id = static_cast<u8>(i);
    // Counted from 1, so player 0 has setup 1.
    player.setup_index = i + 1;
    // Seats past player_count get only their numbers, with no staging block and no starting stock.
    if (i >= player_count) continue;
    player.staging_block = i + 1;
    player.energy = player.metal = 1000;
  }
  unit_spawn::init_unit_pool(*world, inputs.unit_pool_limit);
  // Only reserved: each shot writes its whole record, and those that never fly take no memory.
  projectile_records.reserve(static_cast<std::size_t>(weapon_execution::projectile_capacity(world->units_per_player)));
  // Taken after the reserve, which fixes the address. It stays good as long as the records do not
  // outgrow that capacity.
  world->projectiles = projectile_records.data();

  tables.types = inputs.types;
  tables.slot_assets = slot_assets;
  tables.player_setups = player_table;
  views =
      std::make_unique<unit_spawn::LegacyViews>(*world, inputs.types, slot_assets, tables.player_setups, order_queues);
}

Match::State::~State() = default;

void Match::State::load_types(const OfflineInputs& inputs) {
  for (std::size_t type = 0; type < unit_defs.size(); ++type) {
    UnitDef& record = unit_defs[type];
    // An override replaces the whole record and skips the layers of load_definition. The target
    // masks below are set in both cases.
    if (inputs.unit_def_overrides.empty()) {
      load_definition(record, inputs, type);
    } else {
      record = inputs.unit_def_overrides[type];
    }
    const auto* masks = inputs.type_fields[type].target_masks;
    if (!masks) continue;
    // The order is fixed: entries 0 to 2 are the bad targets, entry 3 is no_chase.
    const data::unit_definitions::UnitCategoryMask* const all[] = {&masks->bad_targets[0], &masks->bad_targets[1],
                                                                   &masks->bad_targets[2], &masks->no_chase};
    for (u32 i = 0; i < std::size(all); ++i) {
      category_masks.push_back(all[i]);
      // The size after the push is a position counted from 1: the first mask stored gets 1, and 0
      // is never given out.
      record.category_masks[i] = static_cast<u32>(category_masks.size());
    }
  }
}

// Returns the text of the first thing wrong, or null if the inputs fit together. Later steps index
// tables and follow pointers on the strength of these checks, so a new input table needs its own
// check here.
const char* Match::input_error(const OfflineInputs& inputs) {
  const std::size_t types = inputs.types.size(), plots = plot_count(inputs);
  if (types == 0 || inputs.loaded_types.size() != types || inputs.type_fields.size() != types ||
      (!inputs.unit_def_overrides.empty() && inputs.unit_def_overrides.size() != types)) {
    return "offline runtime type tables differ";
  }
  // A size of 0 is how unit_pool_size refuses a limit.
  if (unit_spawn::unit_pool_size(inputs.unit_pool_limit) == 0) {
    return "unit pool limit would wrap the 16-bit unit count";
  }
  if (inputs.viewpoint >= player_count) return "offline viewpoint outside ten players";
  if (inputs.metal.size() != plots) return "runtime terrain values do not match map";
  // Signs are tested first, as two negative sides would give a positive product. The product is
  // taken in 64 bits: 100000 * 100000 would not fit in 32.
  if (inputs.sight_width < 0 || inputs.sight_height < 0 ||
      i64{inputs.sight_width} * inputs.sight_height > max_sight_cells) {
    return "sight grid dimensions exceed bounds";
  }
  if (!inputs.definitions) return "offline match requires actual scenario definitions";
  // Collision terrain may be left out, but if given it must cover each plot. The type rules below
  // follow the same pattern.
  if (!inputs.collision_terrain.empty() && inputs.collision_terrain.size() != plots) {
    return "collision terrain does not match map";
  }
  if (!inputs.unit_type_rules.empty() && inputs.unit_type_rules.size() != types) {
    return "unit type rules do not match the type table";
  }
  return nullptr;
}

// --- Construction: each step builds on those before it ---

Match::Match(const OfflineInputs& given, OfflineServices& application)
    : inputs(given),
      services(application),
      state(inputs),
      world(*state.world),
      world_view(state.views->tick),
      spawn_world(state.views->spawn),
      slots(state.views->slots),
      unit_views(state.views->units),
      random(SharedRandom::seeded(given.seed)),
      random_lcg(given.seed),
      listeners(std::make_unique<Listeners>()),
      land(std::make_unique<Land>(*this, given.map)),
      routes(std::make_unique<Routes>()),
      weather(std::make_unique<Weather>()),
      knowledge(std::make_unique<Knowledge>()),
      movement(std::make_unique<Movement>()),
      arms(std::make_unique<Arms>()),
      order_book(std::make_unique<OrderBook>()),
      rule_memory(std::make_unique<RuleMemory>()),
      contest(std::make_unique<Contest>()),
      scenery(std::make_unique<Scenery>()) {
  // These arrays are indexed by unit slot, so they all get the size of the pool. That happens
  // before the check, so they fit even in a match that fails it.
  arms->unit_weapons.resize(slots.size());
  arms->target_units.resize(slots.size());
  movement->ground_runtimes.resize(slots.size());
  movement->air_drivers.resize(slots.size());
  movement->air_goals.resize(slots.size());
  // From here on a fault can end the construction early; spawn and the steps after it are then
  // missing.
  if (const char* error = input_error(inputs)) {
    fault.raise(error);
    return;
  }
  keep_rules();
  keep_repair_remainders(*this);
  keep_unit_rules(*this);
  prepare_knowledge();
  prepare_types();
  prepare_scenario();
  prepare_world();
  prepare_map();
  // A sight context that does not hold together ends the construction before anything can be
  // spawned.
  if (!prepare_sight()) return;
  spawn = std::make_unique<SpawnBridge>(world, state.tables, *state.views, inputs.loaded_types, *this, services, *this,
                                        random, inputs.tick_rate, fault);
  start_wind(*this);
  start_effects();
  place_map_features(*this);
  build_movement_maps(*this);
  add_allied_sight_state(*this);
}

// Deleting through unique_ptr needs complete types, and those of the parts are included here.
Match::~Match() = default;

void Match::keep_rules() {
  unit_type_rules.assign(inputs.unit_type_rules.begin(), inputs.unit_type_rules.end());
  weapon_type_rules.assign(inputs.weapon_type_rules.begin(), inputs.weapon_type_rules.end());
  // The inputs are pointed at the match's own copies, so the caller's lists need not outlive the
  // constructor.
  inputs.unit_type_rules = unit_type_rules;
  inputs.weapon_type_rules = weapon_type_rules;
  value_rules = inputs.rules.get();
  value_type_rules = unit_type_rules;
  value_weapon_rules = weapon_type_rules;
  // Points into the match's own inputs, so it stays good as long as the match does.
  value_limits = &inputs.limits;
  keep_build_site_kickout(*this);
  keep_structure_gifts(*this);
}

void Match::prepare_knowledge() {
  const std::size_t count = slots.size();
  // One buffer serves all players, with two runs of one byte per slot for each. With 1000 slots,
  // player 2 has sighted at 4000 and contacts at 5000. It must not be resized, since the sightings
  // point into it.
  knowledge->contact_buffer.assign(count * 2 * player_count, 0);
  for (u32 p = 0; p < player_count; ++p) {
    knowledge->sightings[p].sighted = knowledge->contact_buffer.data() + count * 2 * p;
    knowledge->sightings[p].contacts = knowledge->sightings[p].sighted + count;
    knowledge->sightings[p].capacity = static_cast<u32>(count);
  }
}

// The size of a type's model takes the place of what its definition says.
void Match::prepare_types() {
  land->type_bounds.resize(inputs.types.size());
  // Starts at 1, as type 0 stands for no type. A type without a model, or whose bounds cannot be
  // derived, keeps the values it was loaded with.
  for (std::size_t type = 1; type < land->type_bounds.size(); ++type) {
    const auto& model = inputs.loaded_types[type].model;
    if (!model) continue;
    const auto& footprint = inputs.types[type];
    const auto bounds = formats::objects3d::derive_unit_type_bounds(
        *model, static_cast<u16>(footprint.footprint_width()), static_cast<u16>(footprint.footprint_depth()));
    if (!bounds) continue;
    land->type_bounds[type] = bounds;
    UnitDef& record = state.unit_defs[type];
    record.box_min_x = bounds->minimum.x, record.box_min_y = bounds->minimum.y, record.box_min_z = bounds->minimum.z;
    record.box_max_x = bounds->maximum.x, record.box_max_y = bounds->maximum.y, record.box_max_z = bounds->maximum.z;
    record.box_size_x = bounds->size.x, record.box_size_y = bounds->size.y, record.box_size_z = bounds->size.z;
    // A third of width and depth together: sizes 48 and 36 give 28.
    record.box_radius = (bounds->size.x + bounds->size.z) / 3;
    record.model_height = bounds->size.y;
  }
}

void Match::prepare_scenario() {
  scenario::construct(contest->scenario);
  // input_error has already refused missing definitions, so they can be followed here. An error in
  // the conditions raises a fault, but the values below are still read.
  const auto error = scenario::register_conditions(contest->scenario, *inputs.definitions);
  if (error != scenario::DefinitionError::none) fault.raise(scenario::definition_error_text(error));
  // prepare_world turns this into the gravity of the simulation, so the scenario has to be read
  // first. A key that is not there counts as 0.
  land->gravity = inputs.definitions->integer("gravity", 0);
  land->lava_world = inputs.definitions->integer("lavaworld", 0);
  world.water_damage_on = inputs.definitions->integer("waterdoesdamage", 0);
  world.water_damage = inputs.definitions->integer("waterdamage", 0);
}

void Match::prepare_world() {
  // An empty registry stands in for missing weapons, so the loop below can fill each record
  // without a test.
  if (!inputs.weapons) inputs.weapons = &no_weapons();
  for (u32 id = 0; id < state.weapon_defs.size(); ++id) {
    state.weapon_defs[id] = inputs.weapons->record(static_cast<u8>(id));
  }
  world.gravity = ballistics::simulation_gravity(false, 0, land->gravity);
  world.sea_level = static_cast<i16>(land->terrain.sea_level());
  // Without a map the world is 0 by 0 cells, which agrees with plot_count.
  world.width_cells = inputs.map ? static_cast<i32>(inputs.map->width) : 0;
  world.height_cells = inputs.map ? static_cast<i32>(inputs.map->height) : 0;
  world.map_width = world.scroll_width = world.width_cells * plot_size;
  world.map_height = world.scroll_height = world.height_cells * plot_size;
  // fog_valid starts cleared, whatever the caller's flags say.
  world.sight_rules = static_cast<u8>(inputs.world_flags & ~sight_flag::fog_valid);
}

// Gives the spatial world its own units and plots. It needs the size and sea level that
// prepare_world has set.
void Match::prepare_map() {
  land->spatial_world.width = static_cast<u32>(world.width_cells);
  land->spatial_world.height = static_cast<u32>(world.height_cells);
  land->spatial_world.units.resize(slots.size());
  // Entry i belongs to unit slot i and points to its record, so the two arrays must keep the same
  // order and length.
  for (std::size_t i = 0; i < slots.size(); ++i) land->spatial_world.units[i].record = &state.units[i];
  land->spatial_world.players = all_players(world);
  land->spatial_world.sea_level = static_cast<u8>(world.sea_level);
  // Has to be read from the inputs: after the resize below the list has a plot for each cell,
  // given or not, and would no longer tell.
  land->has_collision_terrain = !inputs.collision_terrain.empty();
  land->spatial_world.plots.assign(inputs.collision_terrain.begin(), inputs.collision_terrain.end());
  land->spatial_world.plots.resize(plot_count(inputs));
  // The given terrain may carry occupants or flags; the match starts with nobody on the map.
  for (spatial_state::Plot& plot : land->spatial_world.plots) {
    plot.ground_occupant = plot.air_occupant = no_unit;
    plot.plot_flags = 0;
  }
  land->plot_metal.assign(inputs.metal.begin(), inputs.metal.end());
  // The lists have been copied, so the views of the caller's memory are dropped and cannot be read
  // later by mistake.
  inputs.collision_terrain = {};
  inputs.metal = {};
  spatial_state::build_buckets(land->spatial_world);
  ground_orders::construct_search(routes->search_jobs.worker.heap, routes->search_jobs.worker.grid,
                                  routes->search_jobs.worker.dirty, routes->search_jobs.jobs, land->spatial_world.width,
                                  land->spatial_world.height);
}

// Sizes the sight grids and copies the dimensions to each player, then checks that it all fits
// together. Nothing is mapped or covered at the start. The sides are known to be zero or more from
// input_error.
bool Match::prepare_sight() {
  const auto cells = static_cast<std::size_t>(inputs.sight_width) * inputs.sight_height;
  knowledge->sight_grid.width = inputs.sight_width;
  knowledge->sight_grid.height = inputs.sight_height;
  knowledge->sight_grid.owner = inputs.viewpoint;
  knowledge->sight_grid.world = &world;
  knowledge->sight_grid.mapped.assign(cells, 0);
  for (auto& coverage : knowledge->coverage_grids) coverage.assign(cells, 0);
  for (zq::Player& player : all_players(world)) {
    player.sight_width = inputs.sight_width;
    player.sight_height = inputs.sight_height;
  }
  const char* error = visibility_state::sight_context_error(sight_context(*this));
  if (error) fault.raise(error);
  return !error;
}

void Match::start_effects() {
  scenery->effects = std::make_unique<effect_particles::EffectWorld>();
  if (!effect_particles::size_effect_world(*scenery->effects, inputs.limits.effects)) {
    // The fault is only noted, and the rest of the setup goes on.
    fault.raise("the effect layers cannot be allocated");
  }
  routes->search_jobs.jobs.budget = static_cast<u32>(inputs.limits.path_search_nodes);
  scenery->effects->lava = land->lava_world != 0;
  scenery->effects->explosion_smoke = inputs.display_rules.explosion_smoke_puff != 0;
  scenery->effects->no_sea_level_trigger = inputs.definitions->integer("nosealeveltrigger", 0) != 0;
  allocate_flash_tiers(*this);
  // The resize comes before the addresses are taken, as it could move the sequences. The three
  // pointers rely on there being at least three tiers and on the list keeping its size.
  scenery->explosion_sequences.resize(effect_particles::flash_tier_count);
  formats::gaf::Sequence* const tiers[] = {&scenery->explosion_sequences[0], &scenery->explosion_sequences[1],
                                           &scenery->explosion_sequences[2]};
  effect_particles::init_explosion_tables(*scenery->effects, tiers, effect_host(*this));
  // Done once here, so that the sequences are looked up before the first tick; each tick that
  // moves units asks again.
  resolve_effect_sequences(*this);
}

}  // namespace zq::sim::match_runtime
