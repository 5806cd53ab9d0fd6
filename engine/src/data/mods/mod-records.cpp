// Fills a profile's records from its resolved settings.
#include <algorithm>
#include <concepts>

#include "base/code-page.h"
#include "base/enum-rows.h"
#include "data/mods/mod-resolver.h"
#include "data/mods/mod-sections.h"
#include "data/text-keys.h"

namespace zq::data::mod_profile {
namespace {

using registry::ValueSpec;

// A list of changing length, and how many of it are used.
struct Thresholds {
  // Both members are references, so the struct can be passed by value and still write into the
  // record. The array's type carries its length, which `assign` uses as the upper bound.
  i32 (&kills)[match_rules::veterancy_threshold_limit];
  u16& count;
};
// A number, or no limit at all.
struct Cap {
  // One parameter fills both fields: a number sets the cap, and a value of another type takes it
  // off.
  i32& value;
  bool& capped;
};

// Starts from 0, which stays the answer if `integer_value` writes nothing.
i64 whole(const Value& value) {
  i64 result = 0;
  formats::zqmod::integer_value(value.number, result);
  return result;
}

// With the allowed words {a, b, c}, "c" gives 2. A word that isn't in the list gives 0, so the
// first word of each list is also the fallback.
std::size_t word_index(const ValueSpec& spec, const Value& word) {
  const std::span<const std::string_view> words = registry::enum_values_of(spec);
  const auto found = std::find(words.begin(), words.end(), word.string);
  return found == words.end() ? 0 : static_cast<std::size_t>(found - words.begin());
}

// The type of the field picks the overload, and with it the way in which a value is read. The
// plain functions for bool and u8 win over the template for whole numbers below, although both
// types would match it. Changing a field's type in a record can therefore change its meaning
// without any error here.
void assign(const ValueSpec&, const Value& value, bool& field) { field = value.boolean; }
void assign(const ValueSpec&, const Value& value, f64& field) { field = number_to_double(value.number); }
void assign(const ValueSpec&, const Value& value, std::string& field) { field = value.string; }
// A u8 takes the place of a word, never a number. A field that should hold a number from the
// profile needs another integer type, which goes to the template below.
void assign(const ValueSpec& spec, const Value& value, u8& field) { field = static_cast<u8>(word_index(spec, value)); }
void assign(const ValueSpec& spec, const Value& value, MusicSource& field) {
  field = static_cast<MusicSource>(word_index(spec, value));
}
template <std::integral T>
void assign(const ValueSpec&, const Value& value, T& field) {
  // The number goes through f64, which holds whole numbers exactly up to 2^53, and is then fitted
  // to the field's type.
  field = defs::clamp_to<T>(static_cast<f64>(whole(value)));
}

// A char array is text, not a list. This overload is more special than the one for arrays of any
// type, which would otherwise go through it item by item.
template <std::size_t size>
void assign(const ValueSpec&, const Value& value, char (&field)[size]) {
  defs::set_text(field, value.string);
}
// A bool array is a set: each word in the list turns on the flag at the word's place. With four
// flags, the words at places 1 and 3 give {false, true, false, true}.
template <std::size_t size>
void assign(const ValueSpec& spec, const Value& value, bool (&field)[size]) {
  // Cleared first, so that the defaults of the record don't mix with the profile's list.
  std::fill_n(field, size, false);
  // The remainder keeps the index inside the array if the registry allows more words than the
  // field has flags.
  for (const Value& word : value.items) field[word_index(spec, word) % size] = true;
}
// Items go to fields by place. Surplus items are dropped, and fields without an item keep what
// they hold: a list with only 4 turns {3, 1} into {4, 1}. Each item goes through `assign` again,
// so an overload for a new type of item has to stand above this template to be found.
template <class T, std::size_t size>
void assign(const ValueSpec& spec, const Value& value, T (&field)[size]) {
  for (std::size_t i = 0; i < std::min(size, value.items.size()); ++i) assign(spec, value.items[i], field[i]);
}

void assign(const ValueSpec&, const Value& value, Thresholds field) {
  // Items beyond the array's length are cut off here, and the loop below relies on this count as
  // its bound.
  field.count = static_cast<u16>(std::min(value.items.size(), std::size(field.kills)));
  // Places past `count` are left at 0, not at old defaults. The list {5, 10, 15} gives a count of
  // 3 and zeros from the fourth place on.
  std::fill(std::begin(field.kills), std::end(field.kills), 0);
  for (std::size_t i = 0; i < field.count; ++i) field.kills[i] = static_cast<i32>(whole(value.items[i]));
}
void assign(const ValueSpec&, const Value& value, Cap field) {
  field.capped = value.type == ValueType::number;
  // Without a number the old value stays in the field, so a reader has to look at `capped` first.
  if (field.capped) field.value = static_cast<i32>(whole(value));
}

// Gives an entry's values to fields, which are in the order of its parameters.
class Filler {
 public:
  // The states are worked out once, and each call of `rule` reads from them. The values themselves
  // are only referred to, so they have to outlive the filler.
  explicit Filler(const Value& values) : values_(values), states_(hack_states(values)) {}

  // Fills a rule's switch and parameters. Fields are matched to parameters by place alone, so a
  // parameter that is added to the registry in the middle needs its field at the same place in the
  // call. Fewer fields than parameters are accepted, and the last parameters then go unread.
  template <class... Fields>
  void rule(std::string_view name, bool& on, Fields&&... fields) const {
    const auto hacks = standard_hacks();
    const auto place = std::find_if(hacks.begin(), hacks.end(), [&](const auto* entry) { return entry->name == name; });
    // The index works because states stand in the order of `standard_hacks`. For a name that isn't
    // there, `place` is the end and `at` throws, before the line below can dereference it.
    const HackState& state = states_.at(static_cast<std::size_t>(place - hacks.begin()));
    // The fields below are written even when the rule is off, and then get the baseline values.
    // Code that reads them has to look at the switch, not at the parameters.
    on = state.on;
    const std::span<const registry::Parameter> parameters = registry::parameters_of(**place);
    // The fold over the comma operator runs from left to right, so `i` moves on once for each
    // field and picks the specification and the value of the same parameter.
    std::size_t i = 0;
    ((assign(parameters[i].spec, state.values.at(i), fields), ++i), ...);
  }

  // For entries with a single value, described by their first parameter. If the profile has no
  // such value, the field keeps its default. The name has to be registered, as the result of the
  // search is dereferenced without a test.
  template <class Field>
  void value(std::string_view name, Field& field) const {
    const registry::Entry& entry = *registry::find_entry(name);
    if (const Value* found = find_entry_value(values_, entry)) {
      assign(registry::parameters_of(entry)[0].spec, *found, field);
    }
  }

  // For entries whose value is a map of several parameters. They are found by name, so the order
  // of calls doesn't matter, unlike in `rule`. A missing entry and a missing member both leave the
  // default in place.
  template <class Field>
  void limit(std::string_view name, std::string_view parameter, Field& field) const {
    const registry::Entry& entry = *registry::find_entry(name);
    const Value* found = find_entry_value(values_, entry);
    if (found) found = find_member(*found, parameter);
    // The parameter has to be one that the entry has: the cast would turn a negative answer into a
    // huge index.
    const auto place = static_cast<std::size_t>(registry::find_parameter(entry, parameter));
    if (found) assign(registry::parameters_of(entry)[place].spec, *found, field);
  }

 private:
  // Only referred to, while `states_` below is a list of its own.
  const Value& values_;
  std::vector<HackState> states_;
};

// Each row names an entry, its switch and its fields in the order of the entry's parameters. A row
// with only a switch is for a rule that has nothing else to fill.
void fill_match_rules(const Filler& fill, match_rules::MatchRules& m) {
  // Named arguments are passed on as lvalues, so `assign` writes into the record itself. Arrays
  // keep their length on the way, which the array overloads need.
  const auto rule = [&](std::string_view name, auto& on, auto&&... fields) { fill.rule(name, on, fields...); };
  rule("ai.income-multipliers", m.ai_income_multipliers.on, m.ai_income_multipliers.production,
       m.ai_income_multipliers.reclaim);
  rule("ai.difficulty-names", m.ai_difficulty_names.on, m.ai_difficulty_names.names);
  rule("ai.squad5-factory-tick", m.ai_squad5_factory_tick.on);
  rule("ai.factory-tick-filter", m.ai_factory_tick_filter.on, m.ai_factory_tick_filter.skip_busy_background_queue,
       m.ai_factory_tick_filter.power_toggle);
  rule("ai.builder-withhold-threshold", m.ai_builder_withhold_threshold.on, m.ai_builder_withhold_threshold.builders);
  rule("ai.commander-keeps-orders-when-damaged", m.ai_commander_keeps_orders_when_damaged.on);
  rule("ai.attack-wave-size", m.ai_attack_wave_size.on, m.ai_attack_wave_size.units);
  rule("ai.patrol-group-size", m.ai_patrol_group_size.on, m.ai_patrol_group_size.units);
  rule("ai.patrol-null-enemy-skip", m.ai_patrol_null_enemy_skip.on);
  rule("ai.squad-assignment", m.ai_squad_assignment.on, m.ai_squad_assignment.rules);
  rule("ai.nearest-enemy-filter", m.ai_nearest_enemy_filter.on, m.ai_nearest_enemy_filter.rules);

  rule("orders.selective-weapon-occupy", m.orders_selective_weapon_occupy.on, m.orders_selective_weapon_occupy.attack,
       m.orders_selective_weapon_occupy.suppress);
  rule("orders.weapons-free-while-busy", m.orders_weapons_free_while_busy.on, m.orders_weapons_free_while_busy.states);
  rule("orders.repairing-state-target-activity", m.orders_repairing_state_target_activity.on);
  rule("orders.reclaim-command-any-unit", m.orders_reclaim_command_any_unit.on);
  rule("orders.resurrector-reclaims-features", m.orders_resurrector_reclaims_features.on);
  rule("orders.build-site-kickout", m.orders_build_site_kickout.on, m.orders_build_site_kickout.place_over_own_units,
       m.orders_build_site_kickout.kickout, m.orders_build_site_kickout.retry_limit);
  // The reference only shortens the row below.
  auto& options = m.orders_con_patrol_guard_options;
  // Seven parameters: the six options are given one by one because each is a parameter of its own.
  // Passing `options.patrol` whole would read a single parameter as a list and shift all that
  // follow.
  rule("orders.con-patrol-guard-options", options.on, options.patrol[0], options.patrol[1], options.patrol[2],
       options.guard[0], options.guard[1], options.guard[2], options.guard_hook);

  rule("air.no-repair-retreat-flag", m.air_no_repair_retreat_flag.on, m.air_no_repair_retreat_flag.flag);
  rule("air.guard-respects-hold-position", m.air_guard_respects_hold_position.on);
  rule("air.gunships-hover-to-strafe", m.air_gunships_hover_to_strafe.on, m.air_gunships_hover_to_strafe.attack_ground,
       m.air_gunships_hover_to_strafe.guard_engagements);
  rule("weapons.retarget-out-of-range", m.weapons_retarget_out_of_range.on);
  rule("weapons.high-arc-ballistic", m.weapons_high_arc_ballistic.on);
  rule("weapons.timed-shell-detonation", m.weapons_timed_shell_detonation.on, m.weapons_timed_shell_detonation.rule);
  rule("weapons.vlaunch-before-turret", m.weapons_vlaunch_before_turret.on);

  rule("repair.rate", m.repair_rate.on, m.repair_rate.mode);
  rule("repair.healtime-self-heal", m.repair_healtime_self_heal.on, m.repair_healtime_self_heal.skip_under_construction,
       m.repair_healtime_self_heal.cadence, m.repair_healtime_self_heal.work_multiplier);
  auto& veterans = m.veterancy_model;
  // Eleven parameters for thirteen fields. `Thresholds` and `Cap` each take one parameter and fill
  // two fields, the list with its count and the cap with its switch; passing those fields singly
  // would move the later ones out of step.
  rule("veterancy.model", veterans.on, veterans.level_source,
       Thresholds{veterans.default_thresholds, veterans.threshold_count}, veterans.damage_taken_per_level,
       veterans.damage_dealt_per_level, veterans.reload_per_level, veterans.damage_taken_cap,
       Cap{veterans.damage_dealt_cap, veterans.damage_dealt_capped}, veterans.reload_cap, veterans.lead_after,
       veterans.accuracy_rate_default, veterans.capture_level);
  rule("economy.deterministic-wind", m.economy_deterministic_wind.on, m.economy_deterministic_wind.rng);
  rule("economy.stats-exclude-shared-income", m.economy_stats_exclude_shared_income.on);
  rule("intel.allied-los-sharing", m.intel_allied_los_sharing.on);
  rule("intel.allied-jammers-ignored", m.intel_allied_jammers_ignored.on,
       m.intel_allied_jammers_ignored.view_switch_branch);

  rule("setup.team-start-positions", m.setup_team_start_positions.on, m.setup_team_start_positions.mode);
  rule("setup.map-scripted-units", m.setup_map_scripted_units.on, m.setup_map_scripted_units.timed_spawns,
       m.setup_map_scripted_units.auto_neutral_ai);
  rule("setup.allow-start-with-ai", m.setup_allow_start_with_ai.on);
  rule("setup.multiple-local-ai", m.setup_multiple_local_ai.on);
  rule("setup.ai-player-name-format", m.setup_ai_player_name_format.on, m.setup_ai_player_name_format.format);
  rule("setup.commander-warp", m.setup_commander_warp.on, m.setup_commander_warp.available);
  rule("setup.recorder-prebuilt-base", m.setup_recorder_prebuilt_base.on, m.setup_recorder_prebuilt_base.available);
  rule("teams.team-number-alliances", m.teams_team_number_alliances.on,
       m.teams_team_number_alliances.bit7_keeps_alliances, m.teams_team_number_alliances.lobby_rebroadcast);
  rule("teams.allied-victory-kept", m.teams_allied_victory_kept.on);
  rule("teams.alliance-menu-all-game-types", m.teams_alliance_menu_all_game_types.on);
  auto& gifts = m.sharing_structure_gift_rate_limit;
  // The order is the window, the number that passes at once, and the delay. All three fields are
  // easy to swap without an error, since only their place ties them to the registry.
  rule("sharing.structure-gift-rate-limit", gifts.on, gifts.window_ticks, gifts.immediate_max, gifts.defer_ticks);
  rule("sharing.take-requires-live-commander", m.sharing_take_requires_live_commander.on);
  rule("sharing.recorder-take-give", m.sharing_recorder_take_give.on, m.sharing_recorder_take_give.available);

  rule("units.id-reuse-delay", m.units_id_reuse_delay.on, m.units_id_reuse_delay.ticks);
  rule("units.ignore-null-death-record", m.units_ignore_null_death_record.on);
  rule("units.skip-empty-yardmap", m.units_skip_empty_yardmap.on);
  rule("units.water-state-rules", m.units_water_state_rules.on, m.units_water_state_rules.rules,
       m.units_water_state_rules.start_submerged);
  rule("units.placement-by-builder", m.units_placement_by_builder.on);
  rule("units.mobile-unit-yardmap", m.units_mobile_unit_yardmap.on);
  rule("units.build-rotation", m.units_build_rotation.on);
  rule("units.init-cloaked-after-build", m.units_init_cloaked_after_build.on);
  rule("console.ai-control-cheat-group", m.console_ai_control_cheat_group.on);
  rule("console.lostype-cheat-group", m.console_lostype_cheat_group.on);
  rule("console.atm-amount", m.console_atm_amount.on, m.console_atm_amount.amount);
  rule("console.key-remaps", m.console_key_remaps.on);
  // The lower bound comes before the upper one, as in the registry's parameters.
  rule("console.game-speed-range", m.console_game_speed_range.on, m.console_game_speed_range.min,
       m.console_game_speed_range.max, m.console_game_speed_range.syncon);
}

// Takes the whole profile because its rows go to three records: network, recorder and interface.
// `encode_words` depends on the text rendering rule that is filled here.
void fill_program_rules(const Filler& fill, ModProfile& profile) {
  const auto rule = [&](std::string_view name, auto& on, auto&&... fields) { fill.rule(name, on, fields...); };
  NetworkRules& n = profile.network;
  rule("network.chat-extension-channel", n.chat_extension_channel.on, n.chat_extension_channel.framing);
  rule("network.vercheck", n.vercheck.on, n.vercheck.revision);
  rule("network.vote-reject", n.vote_reject.on, n.vote_reject.vote_timeout_s, n.vote_reject.timeout_vote_s);
  rule("network.lag-guard", n.lag_guard.on, n.lag_guard.gap_ms);
  rule("network.commander-start-sync", n.commander_start_sync.on, n.commander_start_sync.tick);
  rule("network.preserve-remote-player-colour", n.preserve_remote_player_colour.on);
  rule("network.session-desc-clear", n.session_desc_clear.on);
  rule("network.host-stays-as-watcher", n.host_stays_as_watcher.on);
  rule("network.recorder-session-commands", n.recorder_session_commands.on, n.recorder_session_commands.available);

  RecorderDemo& demo = profile.recorder.bm_demo_recorder;
  // All seven parameters are given, including those that `is_idle` lists; leaving one out would
  // shift the ones behind it.
  rule("recorder.bm-demo-recorder", demo.on, demo.header_version, demo.manual_extension, demo.auto_extension,
       demo.registry_root, demo.compress_files, demo.cheat_notices, demo.weapon_id_patch);
  rule("recorder.ten-player-replay", profile.recorder.ten_player_replay.on, profile.recorder.ten_player_replay.form);

  UiRules& ui = profile.ui;
  // Five parameters: `ring_minimums` is passed whole and takes one of them, a list that is filled
  // by place.
  rule("ui.megamap", ui.megamap.on, ui.megamap.enhanced_minimap, ui.megamap.dither, ui.megamap.feature_blobs,
       ui.megamap.ring_minimums, ui.megamap.icon_categories);
  rule("ui.whiteboard", ui.whiteboard.on);
  rule("ui.resource-panel", ui.resource_panel.on);
  rule("ui.camera-sharing", ui.camera_sharing.on);
  rule("ui.allied-unit-display", ui.allied_unit_display.on);
  rule("ui.selection-shortcuts", ui.selection_shortcuts.on, ui.selection_shortcuts.same_type_bitset_fix);
  rule("ui.build-tools", ui.build_tools.on);
  rule("ui.click-snap", ui.click_snap.on, ui.click_snap.mex_default, ui.click_snap.mex_max, ui.click_snap.wreck_default,
       ui.click_snap.wreck_max);
  rule("ui.build-preview", ui.build_preview.on, ui.build_preview.fill);
  rule("ui.options-dialog", ui.options_dialog.on);
  // One parameter, a list of words. The word at place 0 in the registry's list turns on
  // `lobby_autoteam`, the one at place 3 `lobby_crcreport`.
  rule("ui.share-dialog-and-lobby-buttons", ui.share_dialog_and_lobby_buttons.on,
       ui.share_dialog_and_lobby_buttons.lobby_buttons);
  rule("ui.text-rendering", ui.text_rendering.on, ui.text_rendering.unicode, ui.text_rendering.chat_backdrop);
  rule("ui.veterancy-label", ui.veterancy_label.on);
  rule("ui.map-features-ignore-los", ui.map_features_ignore_los.on, ui.map_features_ignore_los.feature_owner);
  rule("ui.unit-voice-fixes", ui.unit_voice_fixes.on, ui.unit_voice_fixes.reclaim_voice_once,
       ui.unit_voice_fixes.vtol_reclaim_voice_at_start, ui.unit_voice_fixes.landing_fail_voice);
  rule("ui.effects-tweaks", ui.effects_tweaks.on, ui.effects_tweaks.endsmoke_explosion,
       ui.effects_tweaks.explosion_smoke_puff);
  // One list of words again, in the order of `InterfaceFix`: the first word that the registry
  // allows belongs to `fix_range_ring_3`.
  rule("ui.interface-fixes", ui.interface_fixes.on, ui.interface_fixes.fixes);
  rule("ui.endgame-stats", ui.endgame_stats.on);
  // `music` is an enum class, which no integer overload takes, so it has an `assign` of its own.
  rule("ui.audio", ui.audio.on, ui.audio.music);
  rule("ui.display-modes", ui.display_modes.on, ui.display_modes.min_height_768, ui.display_modes.dx_warning);
  rule("ui.external-exports", ui.external_exports.on, ui.external_exports.live_export,
       ui.external_exports.lobby_state_export);
}

void fill_limits(const Filler& fill, limits::Limits& limits) {
  // The parameter is called "default", a keyword in C++, so the field has another name.
  fill.limit("limits.units-per-player", "default", limits.units_per_player.standard);
  fill.limit("limits.units-per-player", "min", limits.units_per_player.min);
  fill.limit("limits.units-per-player", "max", limits.units_per_player.max);
  // Filled although `is_idle` lists it, like "partial-widening" below.
  fill.limit("limits.units-per-player", "limits-screen-fallback", limits.units_per_player.limits_screen_fallback);
  fill.limit("limits.unit-types", "bitset-bits", limits.unit_types.bitset_bits);
  fill.limit("limits.unit-types", "partial-widening", limits.unit_types.partial_widening);
  fill.limit("limits.category-mask-types", "types", limits.category_mask_types);
  fill.limit("limits.effects", "queue", limits.effects.queue);
  fill.limit("limits.effects", "reserve", limits.effects.reserve);
  fill.limit("limits.path-search-budget", "nodes", limits.path_search_nodes);
  // `fill_records` copies this pair into the match rules later, so it has to be filled by then.
  fill.limit("limits.build-list-entries", "copy", limits.build_list_entries.copy);
  fill.limit("limits.build-list-entries", "overflow", limits.build_list_entries.overflow);
  fill.limit("limits.model-composite", "width", limits.model_composite.width);
  fill.limit("limits.model-composite", "height", limits.model_composite.height);
  fill.limit("limits.model-composite", "clamp-oversize", limits.model_composite.clamp_oversize);
}

// Each of these entries holds one value, so `value` does the work, and what the profile doesn't
// mention keeps the default from the record.
void fill_identity_and_layout(const Filler& fill, Identity& identity, Layout& layout) {
  fill.value("identity.settings-file", identity.settings_file);
  fill.value("identity.registry-root", identity.registry_root);
  // A list of two numbers, handled by the array overload item by item.
  fill.value("identity.network-version", identity.network_version);
  fill.value("identity.replay-network-version", identity.replay_network_version);
  fill.value("identity.display-version", identity.display_version);
  // Still UTF-8 at this point; `encode_words` converts the names afterwards.
  fill.value("identity.side-names", identity.side_names);
  fill.value("layout.revision-archive", layout.revision_archive);
  fill.value("layout.map-units-section", layout.map_units_section);
  fill.value("layout.directories.gamedata", layout.directories.gamedata);
  fill.value("layout.directories.guis", layout.directories.guis);
  fill.value("layout.directories.unitpics", layout.directories.unitpics);
  fill.value("layout.directories.weapons", layout.directories.weapons);
  fill.value("layout.directories.download", layout.directories.download);
  fill.value("layout.directories.units", layout.directories.units);
  fill.value("layout.directories.ai", layout.directories.ai);
  fill.value("layout.archive-patterns.vmx", layout.archive_patterns.vmx);
  fill.value("layout.archive-patterns.ufo", layout.archive_patterns.ufo);
  fill.value("layout.archive-patterns.hpi", layout.archive_patterns.hpi);
  fill.value("layout.file-extensions.unit-definition", layout.unit_extension);
}

// The values are names of keys, not rules. A key that the profile doesn't bind keeps the record's
// default.
void fill_data_keys(const Filler& fill, DataKeyBindings& keys) {
  fill.value("data-keys.weapons.not-to-air", keys.weapon_not_to_air);
  fill.value("data-keys.weapons.surface-fire", keys.weapon_surface_fire);
  fill.value("data-keys.weapons.not-to-underwater", keys.weapon_not_to_underwater);
  fill.value("data-keys.weapons.no-map-alert", keys.weapon_no_map_alert);
  fill.value("data-keys.veterancy.thresholds", keys.veterancy_thresholds);
  fill.value("data-keys.veterancy.accuracy-rate", keys.veterancy_accuracy_rate);
  fill.value("data-keys.units.build-facings", keys.build_facings);
  fill.value("data-keys.ui.preview-pieces", keys.preview_pieces);
  fill.value("data-keys.ui.preview-pieces-by-facing", keys.preview_pieces_by_facing);
  fill.value("data-keys.ui.preview-object", keys.preview_object);
  fill.value("data-keys.ui.preview-face-opponent", keys.preview_face_opponent);
}

// Copies the texts as the profile has them. Those that need the game's encoding are converted in a
// separate step, since that depends on a rule of the interface.
void fill_texts(const Filler& fill, Strings& strings, MediaMovies& movies) {
  fill.value("strings.status.nanolathing", strings.status.nanolathing);
  fill.value("strings.status.paralyzed", strings.status.paralyzed);
  fill.value("strings.message.exit-confirm", strings.message.exit_confirm);
  fill.value("strings.message.kill-lead", strings.message.kill_lead);
  fill.value("strings.message.elimination", strings.message.elimination);
  fill.value("strings.gadget.credits", strings.credits);
  fill.value("strings.cheat.sing-sounds", strings.sing_sounds);
  fill.value("media.movies.logo", movies.logo);
  fill.value("media.movies.intro", movies.intro);
  fill.value("media.movies.ending-a", movies.ending_a);
  fill.value("media.movies.ending-b", movies.ending_b);
  fill.value("media.movies.credits", movies.credits);
}

// A profile is UTF-8. Its words stand among the game's own, which may not be.
void encode_words(ModProfile& profile) {
  Strings& strings = profile.strings;
  // Both are needed, because a rule that is off still carries a value for `unicode`. The interface
  // rules have to be filled before this is read.
  const bool utf8 = profile.ui.text_rendering.on && profile.ui.text_rendering.unicode;
  // Pointers let the loop replace the texts in place. This may run only once for a filled profile:
  // a second run would take text that is already converted for UTF-8.
  for (std::string* text : {&strings.status.nanolathing, &strings.status.paralyzed, &strings.message.exit_confirm,
                            &strings.message.kill_lead}) {
    *text = base::encode_game_text(*text, utf8);
  }
  for (std::string& text : strings.message.elimination) text = base::encode_game_text(text, utf8);
  // The side names are in another record than the strings but are converted with them.
  for (std::string& name : profile.identity.side_names) name = base::encode_game_text(name, utf8);
}

// Turns the profile's word for a script value into its kind. A name that isn't in the table gives
// `none` instead of an error.
match_rules::ScriptExtensionKind extension_kind(std::string_view name) {
  constexpr base::EnumRow<match_rules::ScriptExtensionKind, std::string_view> names[] = {
      {match_rules::ScriptExtensionKind::none, ""},
      {match_rules::ScriptExtensionKind::kills_x100, "unit.kills-x100"},
      {match_rules::ScriptExtensionKind::min_id, "unit.min-id"},
      {match_rules::ScriptExtensionKind::max_id, "unit.max-id"},
      {match_rules::ScriptExtensionKind::my_id, "unit.my-id"},
      {match_rules::ScriptExtensionKind::owner_of, "unit.owner-of"},
      {match_rules::ScriptExtensionKind::build_percent_left_of, "unit.build-percent-left-of"},
      {match_rules::ScriptExtensionKind::allied_with, "unit.allied-with"},
      {match_rules::ScriptExtensionKind::is_local, "unit.is-local"}};
  // Checked while compiling: a new kind needs its row at the place that its enumerator has.
  static_assert(base::rows_in_order(names));
  return base::value_of(names, name).value_or(match_rules::ScriptExtensionKind::none);
}

// Fills the table from the start and returns how many places are used. Null gives 0, and members
// past the table's length are dropped. Places after the count are not touched, so readers have to
// stop there.
u8 fill_extensions(const Value* extensions, match_rules::ScriptExtension (&out)[match_rules::script_extension_limit]) {
  std::size_t count = 0;
  for (; extensions && count < std::min(extensions->members.size(), std::size(out)); ++count) {
    const Member& member = extensions->members[count];
    // The member's name is the number that scripts use, and its value is the word for the kind: a
    // member "75" with "unit.min-id" becomes {75, min_id}. An unknown word still takes up a place,
    // with the kind `none`.
    out[count] = {static_cast<i16>(formats::tdf::parse_int(member.name.c_str())), extension_kind(member.value.string)};
  }
  return static_cast<u8>(count);
}

}  // namespace

// Expects a profile that still has its defaults, since settings that `values` doesn't give are
// left as they are. The filler is made first, and all the steps share its states.
void fill_records(const Value& values, ModProfile& profile) {
  const Filler fill{values};
  fill_identity_and_layout(fill, profile.identity, profile.layout);
  fill_limits(fill, profile.limits);
  fill_match_rules(fill, profile.match_rules);
  fill_program_rules(fill, profile);
  fill_data_keys(fill, profile.data_keys);
  fill_texts(fill, profile.strings, profile.movies);
  // Has to follow both `fill_program_rules`, which sets whether text is Unicode, and the steps
  // that fill the texts and side names. Earlier, it would convert the defaults and the profile's
  // words would then overwrite them.
  encode_words(profile);

  // Comes after `fill_limits`, or the match would get the default sizes instead of the profile's.
  profile.match_rules.build_list_entries = profile.limits.build_list_entries;
  // Without this section both tables and their counts stay as they were. With it, a missing "get"
  // or "set" is passed on as null and sets its count to 0.
  if (const Value* extensions = find_member(values, "script-extensions")) {
    profile.match_rules.get_count = fill_extensions(find_member(*extensions, "get"), profile.match_rules.get);
    profile.match_rules.set_count = fill_extensions(find_member(*extensions, "set"), profile.match_rules.set);
  }
  const Value* fidelity = find_member(values, "fidelity");
  // Only the exact word "safe" turns this on; a missing setting or another word turns it off.
  profile.match_rules.safe_fidelity = fidelity && fidelity->string == "safe";
}

}  // namespace zq::data::mod_profile
