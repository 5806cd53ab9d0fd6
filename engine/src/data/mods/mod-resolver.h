// Mod resolver: makes a profile of a mod's manifest, or says what is wrong with it and where.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "data/mods/mod-hacks.h"
#include "data/mods/mod-profile.h"

namespace zq::data::mod_profile {

struct Diagnostic {
  std::string source;        // the file
  u32 line = 0, column = 0;  // line 0: no place
  std::string key;           // such as hacks.ai.attack-wave-size.units
  std::string message;
};
std::string format_diagnostic(const Diagnostic& diagnostic);  // one line

struct SettingValue {
  std::string name;
  std::string value;
};

// Settings of the game that parameters may be bound to.
struct Settings {
  std::vector<SettingValue> file_values;  // "section/key"
  std::vector<SettingValue> registry_values;
};

struct ResolveOptions {
  Settings settings;
  bool accept_unimplemented_hacks = false;  // they change nothing
  std::vector<HackOverride> overrides;
  std::vector<u8> game_rules{};  // what the small game's own rules say where the profile says nothing
};

struct Resolution {
  ModProfile profile;
  Value values;  // everything that the registry knows, in its order
};

struct ResolveResult {
  std::optional<Resolution> resolution;  // only when there is no error
  std::vector<Diagnostic> errors, warnings;
};

// A profile as it was found, to be resolved again with other options.
struct ProfileSource {
  std::vector<u8> text;
  std::string name;
  ResolveOptions options;
};

ResolveResult resolve_profile(std::span<const u8> text, std::string_view source, const ResolveOptions& options);

// The values, then both digests.
std::string describe_resolution(const Resolution& resolution);

// Writes resolved values into the record.
void fill_records(const Value& values, ModProfile& profile);
// Both digests are taken from texts in the order of the registry, so it doesn't matter how a profile is written.
void add_digests(const Value& values, ModProfile& profile);

// A profile that changes nothing.
std::span<const u8> base_game_profile_text();
constexpr std::string_view base_game_id = "bm-3.1c";

}  // namespace zq::data::mod_profile
