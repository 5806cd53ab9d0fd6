// Profile layers: the rules that matches are played by: the game's own or the mod's, with what the player changed.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "data/mods/mod-profile.h"
#include "data/mods/mod-resolver.h"

namespace zq::app {

class Runtime;
struct EngineSettingsState;
struct Options;

struct ProfileLayers {
  using Profile = std::shared_ptr<const data::mod_profile::ModProfile>;

  bool loaded = false;
  std::optional<data::mod_profile::ProfileSource> source;  // resolved again with each change
  std::string overrides_id;                                // under which the player's changes are kept
  std::vector<data::mod_profile::HackState> base_states;   // without them
  data::mod_profile::Digest base_digest{}, base_rules{};   // of the game without a mod; of its simulation alone
  Profile active;                                          // with the player's changes; none: the game's own rules
  Profile played;                                          // the same, but a match keeps what it began with
  std::vector<std::string> messages;                       // last told
};

const data::mod_profile::ModProfile* mod_profile(const Runtime&);         // null without a mod
const data::mod_profile::ModProfile* next_match_profile(const Runtime&);  // what a match that begins now would have
data::mod_profile::Digest next_match_rules(const Runtime&);               // equal where the simulation is the same
const data::mod_profile::UiRules& ui_rules(const Runtime&);
std::vector<u8> small_game_rules(const Runtime&);  // written as a mod's; empty in every other game

// Which mods the dialog offers: those of the game's folder, of the player's, and what was picked elsewhere.
void list_offered_mods(Runtime&);
void load_profile_layers(Runtime&);                              // once
void apply_hack_overrides(Runtime&);                             // as the settings have them now
void play_latest_profile(EngineSettingsState*, const Options&);  // when no match runs

}  // namespace zq::app
