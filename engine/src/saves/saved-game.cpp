/*
 * Writes a match into a save bank and brings it back, along with small accounts for the camera,
 * the meteors, the writing program, the mod and its rules. The match itself passes through helpers
 * in a fixed order, which is not the same for reading as for writing. The small accounts share the
 * bank's current account: one is opened or selected, and the field calls after it apply to that
 * one. When an account is missing, its reader answers with a fallback, zeros, an empty optional,
 * or by doing nothing.
 */
#include "saves/saved-game.h"

#include <stdexcept>

#include "data/persist/bank.h"
#include "saves/continuity.h"
#include "saves/saved-map.h"
#include "saves/saved-units.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/rule-memory.h"

namespace zq::data::persist {
namespace {

using sim::match_runtime::Match;

// A missing field becomes empty text instead of an error, so callers cannot tell the two apart.
std::string text_or_empty(const Bank& bank, const char* field) { return bank_get_text(bank, field).value_or(""); }

}  // namespace

u32 save_write_match(const Match& match, Bank& bank) {
  // The count that is returned comes from the units alone; the other writers report nothing.
  const u32 failures = save_write_units(match, bank);
  save_write_terrain_mapping(match, bank);
  save_write_features(match.world, bank);
  save_write_player_features(match, bank);
  save_write_metal_plotmap(match, bank);
  save_write_continuity(match, bank);
  return failures;
}

// Takes no Match, so it can run while another match is still going on.
void save_check_match(Bank& bank) {
  save_check_units(bank);
  save_check_features(bank);
}

u32 save_read_match(Match& match, Bank& bank, const Continuity& continuity,
                    const std::function<u16(const char* name)>& feature_type) {
  // Saved features go by name, and feature_type turns a name into the type number of this match.
  save_read_features(match, bank, feature_type);
  save_read_metal_plotmap(match, bank);
  save_read_player_features(match, bank);
  // The units get their part of the continuity here and the projectiles theirs at the end; the
  // rest is not applied by this function.
  const u32 failures = save_read_units(match, bank, continuity.units);
  save_read_terrain_mapping(match, bank);  // units that came to life have mapped what they saw
  restore_projectiles(match, continuity);
  return failures;
}

void save_write_camera(Bank& bank, SavedCamera camera) {
  bank_open_account(bank, "Camera");
  bank_set_int(bank, "X Position", camera.x);
  bank_set_int(bank, "Z Position", camera.z);
}

SavedCamera save_read_camera(Bank& bank, SavedCamera fallback) {
  if (!bank_select_account(bank, "Camera")) return fallback;
  // The fallback also works for one coordinate: with X saved and Z missing, x comes from the bank
  // and z from the fallback.
  return {bank_get_int(bank, "X Position", fallback.x), bank_get_int(bank, "Z Position", fallback.z)};
}

void save_write_meteor(Bank& bank, const sim::world_environment::MeteorState& m) {
  bank_open_account(bank, "Meteor");
  bank_set_int(bank, "Enabled", m.enabled);
  bank_set_int(bank, "Active", m.active);
  // The tick is unsigned but the bank holds signed numbers. The reader casts it back, so
  // 3000000000 is stored as -1294967296 and returns unchanged.
  bank_set_int(bank, "Next Strike Time", static_cast<i32>(m.next_strike));
  bank_set_int(bank, "Time Strike Ends", m.strike_end);
  bank_set_int(bank, "Next Hit Time", m.next_meteor);
  bank_set_int(bank, "Origin X", m.start_column);
  bank_set_int(bank, "Origin Z", m.start_row);
  bank_set_int(bank, "Target X", m.target_column);
  bank_set_int(bank, "Target Z", m.target_row);
}

void save_read_meteor(Bank& bank, sim::world_environment::MeteorState& m) {
  const bool saved = bank_select_account(bank, "Meteor");
  // Without the account every word is 0, so the state is cleared and nothing from before the load
  // lives on in it.
  const auto word = [&](const char* name) { return saved ? bank_get_int(bank, name, 0) : 0; };
  m.enabled = word("Enabled");
  m.active = word("Active");
  m.next_strike = static_cast<u32>(word("Next Strike Time"));
  m.strike_end = word("Time Strike Ends");
  m.next_meteor = word("Next Hit Time");
  m.start_column = static_cast<i16>(word("Origin X"));
  m.start_row = static_cast<i16>(word("Origin Z"));
  m.target_column = static_cast<i16>(word("Target X"));
  m.target_row = static_cast<i16>(word("Target Z"));
}

void save_write_compatibility(Bank& bank, const SavedCompatibility& record) {
  bank_open_account(bank, "ApplicationSave");
  bank_set_int(bank, "Format Version", static_cast<i32>(record.format));
  bank_set_int(bank, "Simulation Schema", static_cast<i32>(record.simulation));
  bank_set_text(bank, "Game Version", record.game_version);
  bank_set_text(bank, "Writer", record.writer);
  bank_set_text(bank, "Writer Version", record.writer_version);
}

std::optional<SavedCompatibility> save_read_compatibility(Bank& bank) {
  // An empty optional means that the account is missing. An account with fields missing still
  // gives a record, with 0 for the numbers, which differs from the 1 that a new record starts
  // with.
  if (!bank_select_account(bank, "ApplicationSave")) return {};
  return SavedCompatibility{static_cast<u32>(bank_get_int(bank, "Format Version", 0)),
                            static_cast<u32>(bank_get_int(bank, "Simulation Schema", 0)),
                            text_or_empty(bank, "Game Version"), text_or_empty(bank, "Writer"),
                            text_or_empty(bank, "Writer Version")};
}

void save_write_profile(Bank& bank, const SavedProfile& profile) {
  bank_open_account(bank, "ModProfile");
  bank_set_text(bank, "Id", profile.id);
  bank_set_text(bank, "Version", profile.version);
  bank_set_int(bank, "Catalogue", profile.catalogue);
  bank_set_text(bank, "Sim Hash", profile.simulation_hash);
  bank_set_text(bank, "Full Hash", profile.full_hash);
}

void save_write_rule_states(Bank& bank, const Match& match) {
  const auto& rules = match.rule_memory->rule_state;
  // Shares its account with save_write_profile. It is opened only when there are rules, so a match
  // without them does not leave an account behind.
  if (rules.count != 0) bank_open_account(bank, "ModProfile");
  // The entries have room for more rules than are in use; just the first count of them are filled.
  for (const auto& rule : std::span{rules.entries}.first(rules.count)) {
    // The rule's name is the key under which it is found again. A rule that has no bytes function
    // still gets a blob, an empty one.
    bank_put_blob(bank, rule.name, rule.bytes ? rule.bytes(rule.user) : std::span<const u8>{});
  }
}

std::optional<SavedProfile> save_read_profile(Bank& bank) {
  // Rule states alone can bring this account into being, so the account does not prove that a
  // profile was saved; the Id does.
  if (!bank_select_account(bank, "ModProfile") || !bank_has_field(bank, "Id")) return {};
  return SavedProfile{text_or_empty(bank, "Id"), text_or_empty(bank, "Version"), bank_get_int(bank, "Catalogue", 0),
                      text_or_empty(bank, "Sim Hash"), text_or_empty(bank, "Full Hash")};
}

void save_read_rule_states(Bank& bank, Match& match) {
  if (!bank_select_account(bank, "ModProfile")) return;
  const auto& rules = match.rule_memory->rule_state;
  for (const auto& rule : std::span{rules.entries}.first(rules.count)) {
    const auto saved = bank_find_blob(bank, rule.name);
    // A rule is passed over when the save has nothing for it, when it cannot restore, or when it
    // accepts the blob. Only a refusal goes on to the throw, and by then the rules before it have
    // already taken their state.
    if (!saved || !rule.restore || rule.restore(rule.user, *saved)) continue;
    throw std::runtime_error(std::string("the saved state of the mod rule table ") + rule.name +
                             " does not fit this game");
  }
}

}  // namespace zq::data::persist
