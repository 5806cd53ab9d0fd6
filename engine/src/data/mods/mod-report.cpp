// A resolved profile in words, with its digests.
#include "data/mods/mod-resolver.h"
#include "data/mods/mod-sections.h"

namespace zq::data::mod_profile {
namespace {

// A complete manifest that goes through the same checks as a mod's own. Its requires.base has to
// equal base_game_id, and its catalogue must not exceed the registry's version, or check_needs
// reports an error.
constexpr std::string_view base_profile =
    "zqmod: 1\n"
    "id: bm-3.1c\n"
    "name: Brunmark\n"
    "version: \"v3.1\"\n"
    "description: The game without a mod.\n"
    "requires: {base: bm-3.1c, catalogue: 1}\n";

Digest digest_of(const Value& value) {
  const std::string text = canonical_text(value);
  return base::sha256::digest_of({reinterpret_cast<const u8*>(text.data()), text.size()});
}

}  // namespace

// Runs on finished values: the four sections and the hack entries must already be there, as
// add_baseline leaves them.
void add_digests(const Value& values, ModProfile& profile) {
  Value simulation = make_map();
  for (const char* section : {"limits", "data-keys", "script-extensions", "fidelity"}) {
    add_member(simulation, section, *find_member(values, section));
  }
  Value rules = make_map();
  for (const registry::Entry* entry : standard_hacks()) {
    // Hacks of these three areas count in the full digest only, so two profiles that differ just
    // there share a simulation digest.
    const bool of_match = entry->area_key != "network" && entry->area_key != "recorder" && entry->area_key != "ui";
    if (of_match) add_member(rules, entry->name, *find_entry_value(values, *entry));
  }
  add_member(simulation, "hacks", std::move(rules));
  add_member(simulation, "network-version",
             *find_entry_value(values, *registry::find_entry("identity.network-version")));
  profile.simulation_digest = digest_of(simulation);
  // Takes in the id, name, strings and media too, so renaming a mod changes this digest and not
  // the other.
  profile.full_digest = digest_of(values);
}

std::string format_diagnostic(const Diagnostic& diagnostic) {
  std::string text = diagnostic.source;
  if (diagnostic.line) text += ":" + std::to_string(diagnostic.line) + ":" + std::to_string(diagnostic.column);
  if (!text.empty()) text += ": ";
  if (!diagnostic.key.empty()) text += diagnostic.key + ": ";
  return text + diagnostic.message;
}

std::string describe_resolution(const Resolution& resolution) {
  return pretty_text(resolution.values) + "sha256-sim  " + digest_text(resolution.profile.simulation_digest) +
         "\nsha256-full " + digest_text(resolution.profile.full_digest) + "\n";
}

std::span<const u8> base_game_profile_text() {
  return {reinterpret_cast<const u8*>(base_profile.data()), base_profile.size()};
}

}  // namespace zq::data::mod_profile
