/*
 * Works out which rules profile applies, from the game's own rules or the mod's plus the player's
 * overrides, and lists the mods on offer. load_profile_layers must run first: it resolves the base
 * game for its digests and keeps the source text, which apply_hack_overrides resolves again after
 * a change. Two results are kept apart: active follows the settings at once, while played changes
 * only when no match runs. Until the layers are loaded, readers fall back on the profile in the
 * options.
 */
#include "app/screens/settings/profile-layers.h"

#include <algorithm>
#include <cstdio>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/files/game-folder/mods/mod-choice.h"
#include "app/files/game-folder/mods/mod-summary.h"
#include "app/files/mod-packages/installed-mod.h"
#include "app/files/mod-packages/mods-folder.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/setup/display-rules.h"
#include "app/match/view/view-settings.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/settings/settings-state.h"
#include "assets/store/asset-store.h"
#include "ui/engine-settings/settings-keys.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using data::mod_profile::ModProfile;
using data::mod_profile::UiRules;

// Null both before the settings state exists and before load_profile_layers has run, so callers
// need one test for the two cases.
const ProfileLayers* loaded_layers(const Runtime& runtime) {
  const EngineSettingsState* state = runtime.settings.get();
  return state && state->layers.loaded ? &state->layers : nullptr;
}

// The last content root is the game's folder; with two or more roots the first is the active
// mod's.
fs::path game_folder(const Runtime& runtime) {
  const auto& roots = runtime.options.content_roots;
  return roots.empty() ? runtime.options.game_dir : roots.back();
}

// By which folders are compared.
std::string folder_key(const fs::path& folder) {
  // A failure here isn't thrown; the path is then normalised as it was given. Normalising works on
  // the text alone, so Mods/a/../b and Mods/b share a key, but a link and its target don't.
  std::error_code error;
  const fs::path absolute = fs::absolute(folder, error);
  return path_to_utf8((error ? folder : absolute).lexically_normal());
}

// The choice carries the address of the live preference values, so use it at once and don't keep
// it.
ModChoice choice_of(Runtime& runtime, const fs::path& mod_file = {}) {
  return {{}, mod_file, runtime.options.accept_unimplemented_hacks, &runtime.preferences.make().values};
}

// Only a version that can be played is offered.
mod_install::RollBackOffer playable_roll_back(Runtime& runtime, const fs::path& folder) {
  // The kept version passes the same check as a folder the player picks; a problem with it gives
  // an empty offer.
  const auto kept = mod_install::kept_folder(folder);
  if (!kept || !check_picked_mod_folder(*kept, game_folder(runtime), choice_of(runtime)).problem.empty()) return {};
  return mod_install::roll_back_offer(folder);
}

// Folders, names and details grow together, so one index fits all three. A folder that is listed
// already is skipped, roll-back included, so the first call for it decides what is shown.
void offer_mod(ui::engine_settings::ModOffer& offer, const fs::path& folder,
               const mod_install::RollBackOffer& roll_back = {}) {
  std::string key = folder_key(folder);
  if (std::find(offer.folders.begin(), offer.folders.end(), key) != offer.folders.end()) return;
  ModSummary summary = read_mod_summary(folder);
  offer.folders.push_back(std::move(key));
  offer.names.push_back(std::move(summary.name));
  offer.details.push_back({.version = std::move(summary.version),
                           .description = std::move(summary.description),
                           .has_profile = summary.has_profile,
                           .badge_width = summary.badge.width,
                           .badge_height = summary.badge.height,
                           .badge_pixels = std::move(summary.badge.rgba),
                           .roll_back_from = roll_back.from,
                           .roll_back_to = roll_back.to});
}

// Only warnings about the player's own changes are news: the others were told at the start.
std::vector<std::string> override_messages(const data::mod_profile::ResolveResult& result) {
  // The warnings are recognised by their wording, so that phrase must stay the same as in the
  // resolver's messages. Errors are passed on in full.
  std::vector<std::string> messages;
  for (const auto& warning : result.warnings)
    if (warning.message.find("the override is left out") != std::string::npos)
      messages.push_back(format_diagnostic(warning));
  for (const auto& error : result.errors) messages.push_back(format_diagnostic(error));
  return messages;
}

const UiRules& rules_of(const ProfileLayers::Profile& profile) {
  // Static, so that the reference returned for a missing profile stays valid. With a profile, the
  // reference lives only as long as that profile does.
  static const UiRules of_the_game;
  return profile ? profile->ui : of_the_game;
}

// Resolves the profile anew with the player's overrides. Without developer mode, without
// overrides, without a source or when resolving fails, the answer is the profile from the options,
// which is null for the plain game.
ProfileLayers::Profile with_overrides(const Runtime& runtime, const EngineSettingsState& state,
                                      std::vector<std::string>& messages) {
  const auto& overrides = state.settings.hack_overrides;
  if (!state.settings.developer_mode || overrides.empty()) return runtime.options.mod_profile;
  if (!state.layers.source) {
    messages = {"the profile cannot be read again; no override applies"};
    return runtime.options.mod_profile;
  }
  const auto& source = *state.layers.source;
  // A copy, so that the overrides of this call don't stay in the stored source and the next change
  // starts from the mod alone.
  data::mod_profile::ResolveOptions options = source.options;
  options.overrides = overrides;
  const auto result = resolve_profile(source.text, source.name, options);
  // Collected before the result is tested, so that the errors of a failed resolution are told too.
  messages = override_messages(result);
  if (!result.resolution) return runtime.options.mod_profile;
  return std::make_shared<const ModProfile>(result.resolution->profile);
}

// Without a mod, changes that come to nothing leave the game as it is.
ProfileLayers::Profile unless_base(const Options& options, const ProfileLayers& layers) {
  // Equal full digests mean that the overrides changed nothing. A mod's profile is kept even then,
  // as a null would stand for the game without a mod.
  const bool base = layers.active && !options.mod_profile && layers.active->full_digest == layers.base_digest;
  return base ? nullptr : layers.active;
}

}  // namespace

// Reads played, so a running match sees the profile it began with even after the player changes an
// override.
const ModProfile* mod_profile(const Runtime& runtime) {
  const ProfileLayers* layers = loaded_layers(runtime);
  return layers ? layers->played.get() : runtime.options.mod_profile.get();
}

const ModProfile* next_match_profile(const Runtime& runtime) {
  const ProfileLayers* layers = loaded_layers(runtime);
  return layers ? unless_base(runtime.options, *layers).get() : runtime.options.mod_profile.get();
}

// Without a profile the base game's digest stands in, so a profile that leaves the simulation
// alone compares equal to the plain game.
data::mod_profile::Digest next_match_rules(const Runtime& runtime) {
  if (const ModProfile* profile = next_match_profile(runtime)) return profile->simulation_digest;
  const ProfileLayers* layers = loaded_layers(runtime);
  return layers ? layers->base_rules : data::mod_profile::Digest{};
}

// Follows active, so interface changes show during a match as well. The reference points into that
// profile; fetch it again after apply_hack_overrides, which may replace it.
const UiRules& ui_rules(const Runtime& runtime) {
  const ProfileLayers* layers = loaded_layers(runtime);
  return rules_of(layers ? layers->active : runtime.options.mod_profile);
}

std::vector<u8> small_game_rules(const Runtime& runtime) {
  // The line breaks on both sides make this match a whole line, so an id such as small-game-2
  // doesn't count.
  constexpr std::string_view its_name = "\nid: small-game\n";
  auto rules = runtime.assets.try_read("gamedata/rules.yaml");
  if (!rules || std::ranges::search(rules->bytes, its_name).empty()) return {};
  return std::move(rules->bytes);
}

// Rebuilds the offer from nothing. The order matters because offer_mod keeps the first entry of a
// folder: the game's folder, then the player's, then the picked one, then the active one.
void list_offered_mods(Runtime& runtime) {
  ui::engine_settings::ModOffer& offer = engine_settings_state(runtime).mods;
  offer = {};
  for (const fs::path& folder : list_mod_folders(game_folder(runtime))) offer_mod(offer, folder);
  if (const fs::path& own = user_folder(runtime); !own.empty())
    for (const fs::path& folder : list_mods_in(own / "Mods"))
      offer_mod(offer, folder, playable_roll_back(runtime, folder));
  const std::string picked = ui::engine_settings::remembered_picked_folder(runtime.preferences.make().values);
  std::error_code error;
  // A remembered folder that has since gone is passed over without an error.
  if (!picked.empty() && fs::is_directory(path_from_utf8(picked), error)) offer_mod(offer, path_from_utf8(picked));
  const auto& roots = runtime.options.content_roots;
  // A single root is the game itself, so no mod is active and active_folder stays empty.
  if (roots.size() < 2) return;
  offer.active_folder = folder_key(roots.front());
  offer_mod(offer, roots.front());
}

void load_profile_layers(Runtime& runtime) {
  Options& options = runtime.options;
  ProfileLayers& layers = engine_settings_state(runtime).layers;
  layers = {};
  layers.loaded = true;
  layers.active = layers.played = options.mod_profile;
  // Stands in until a resolution below succeeds and replaces it with the resolved states.
  layers.base_states = data::mod_profile::base_hack_states();

  const auto base_text = data::mod_profile::base_game_profile_text();
  data::mod_profile::ProfileSource base{
      {base_text.begin(), base_text.end()}, std::string{data::mod_profile::base_game_id}, {}};
  base.options.accept_unimplemented_hacks = options.accept_unimplemented_hacks;
  base.options.game_rules = small_game_rules(runtime);
  // Resolved with a mod too: the digests of the plain game are what unless_base and
  // next_match_rules compare with. On failure they keep their initial value and the errors go to
  // the error stream.
  if (const auto result = resolve_profile(base.text, base.name, base.options); result.resolution) {
    layers.base_digest = result.resolution->profile.full_digest;
    layers.base_rules = result.resolution->profile.simulation_digest;
    layers.base_states = data::mod_profile::hack_states(result.resolution->values);
  } else {
    for (const auto& error : result.errors) std::fprintf(stderr, "zaqmire: %s\n", format_diagnostic(error).c_str());
  }

  const auto& roots = options.content_roots;
  if (!options.mod_profile) {
    // Two roots without a profile mean a mod folder that has none, so its overrides are kept under
    // an id of the folder instead of the game's.
    layers.overrides_id =
        roots.size() < 2 ? std::string{data::mod_profile::base_game_id} : folder_overrides_id(roots.front());
    // Moved only on this branch, which returns; the code below still reads base.options.
    layers.source = std::move(base);
    return;
  }
  layers.overrides_id = options.mod_profile->id;
  layers.source = folder_profile_source(roots.empty() ? std::vector{game_folder(runtime)} : roots,
                                        choice_of(runtime, options.mod_file));
  if (!layers.source) return;
  layers.source->options.game_rules = base.options.game_rules;
  const auto result = resolve_profile(layers.source->text, layers.source->name, layers.source->options);
  if (result.resolution) {
    // The options get the new profile as well, because with_overrides falls back on it and it must
    // match the one in the layers.
    options.mod_profile = std::make_shared<const ModProfile>(result.resolution->profile);
    layers.active = layers.played = options.mod_profile;
    layers.base_states = data::mod_profile::hack_states(result.resolution->values);
  } else {
    // Without a source, with_overrides reports that no override applies instead of failing again
    // at each change.
    layers.source.reset();
  }
}

void apply_hack_overrides(Runtime& runtime) {
  EngineSettingsState* state = runtime.settings.get();
  if (!state || !state->layers.loaded) return;
  ProfileLayers& layers = state->layers;
  std::vector<std::string> messages;
  ProfileLayers::Profile next = with_overrides(runtime, *state, messages);
  // Told only when they differ from the last ones, so repeated calls stay quiet. An empty list is
  // remembered too, so a problem that goes away and returns is told again.
  if (messages != layers.messages) {
    for (const std::string& message : messages) std::fprintf(stderr, "zaqmire: developer mode: %s\n", message.c_str());
    layers.messages = std::move(messages);
  }
  // Compared before active is replaced, as the old rules are gone afterwards.
  const bool other_view = !(rules_of(next) == rules_of(layers.active));
  layers.active = std::move(next);
  // A running match keeps its profile; only the interface rules below reach it.
  if (!runtime.match) play_latest_profile(state, runtime.options);
  if (!other_view) return;
  refresh_match_display_rules(runtime.match.get(), rules_of(layers.active));
  load_view_settings(runtime);
}

// When the overrides amount to the base game, played becomes null although active still holds a
// profile. Does nothing before the layers are loaded.
void play_latest_profile(EngineSettingsState* state, const Options& options) {
  if (state && state->layers.loaded) state->layers.played = unless_base(options, state->layers);
}

}  // namespace zq::app
