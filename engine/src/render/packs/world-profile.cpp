// World profiles.
#include "render/packs/world-profile.h"

#include <map>
#include <set>

#include "base/ascii.h"
#include "render/packs/manifest-text.h"
#include "render/packs/pack-files.h"

namespace kry::render {
namespace {

namespace fs = std::filesystem;
using zq::base::lower;

constexpr std::size_t max_profile_name_bytes = 64, max_profile_bytes = 262144;
constexpr std::size_t max_profiles = 32, max_profile_bindings = 512;
// A map "ash" is bound in the section "terrain:maps/ash.tnt", and a profile "ash" is declared in
// "profile:ash".
constexpr std::string_view profile_prefix = "profile:", map_prefix = "terrain:maps/", map_suffix = ".tnt";

struct Declarations {
  std::map<std::string, WorldProfile> profiles;
  std::map<std::string, std::string> bindings;  // section of a map to name of a profile
};

// Stricter than a plain name: no underscore and at most 64 bytes. Declarations and bindings both
// use it.
bool profile_name(std::string_view name) {
  return plain_name(name) && name.size() <= max_profile_name_bytes && !has_any(name, "_");
}

// The name comes from a section already turned to small letters.
void declare_profile(Declarations& declared, const std::string& name, const tdf::Block& block) {
  // Tested before the insertion: with 31 profiles declared one more is accepted, with 32 it is
  // refused.
  refuse_unless(profile_name(name) && declared.profiles.size() < max_profiles && block.property_count == 5,
                "world profile descriptor is invalid");
  refuse_unless(has_only_keys(block, {"rock", "dust", "gravel", "directory", "atmosphere"}),
                "world profile has an unsupported property");
  const std::string_view directory = value_of(block, "directory"), atmosphere = value_of(block, "atmosphere");
  // The directory is fixed by the name and compared letter for letter. For the section
  // "Profile:Ash" it has to be "packs/ash"; "packs/Ash" is refused.
  refuse_unless(directory == "packs/" + name && (atmosphere == "0" || atmosphere == "1"),
                "world profile directory or atmosphere is invalid");
  const std::array layers{lower(value_of(block, "rock")), lower(value_of(block, "dust")),
                          lower(value_of(block, "gravel"))};
  for (const std::string& key : layers) refuse_unless(plain_texture_key(key), "world profile layer key is invalid");
  // The keys are in small letters by now, so two that differ only in case count as the same layer.
  refuse_unless(std::set(layers.begin(), layers.end()).size() == layers.size(),
                "world profile layers must be distinct");
  // The directory is still relative to the world folder here; loading makes it canonical for the
  // one profile that is chosen.
  declared.profiles[name] = {name, directory, layers, atmosphere == "1"};
}

// The profile may be declared further down, so only the form of its name is tested here.
void declare_binding(Declarations& declared, const std::string& section, const tdf::Block& block) {
  refuse_unless(
      declared.bindings.size() < max_profile_bindings && block.property_count == 1 && has_only_keys(block, {"profile"}),
      "world map binding is invalid");
  const std::string profile = lower(value_of(block, "profile"));
  refuse_unless(profile_name(profile), "world map profile is invalid");
  declared.bindings[section] = profile;
}

Declarations read_declarations(const fs::path& world) {
  // Throws when the file does not exist, so a missing manifest is reported as an error, unlike a
  // map without a binding. Links are resolved here, before the test that the file lies within the
  // world folder.
  const fs::path manifest = fs::canonical(world / "world-profiles.tdf");
  const std::string text =
      or_refuse(contained(world, manifest) ? read_bounded(manifest, max_profile_bytes) : std::nullopt,
                "world profile manifest is outside its bounded directory");
  refuse_unless(!has_null_byte(text), "world profile manifest contains a null byte");
  const auto document = parse_manifest(text);
  const tdf::Block* all = sole_block(document, "world-profiles");
  // At most 544 sections: 32 profiles and 512 bindings. Each kind is held to its own limit when it
  // is declared.
  refuse_unless(
      all && all->property_count == 1 && is_version_1(*all) && all->child_count <= max_profiles + max_profile_bindings,
      "world profiles require one bounded version 1 block");

  Declarations declared;
  std::set<std::string> seen;
  for (const tdf::Block* block : children(*all)) {
    const std::string section = lower(block->name);
    // Compared in small letters, so "Profile:Ash" and "profile:ash" collide. This also means that
    // no declaration can overwrite an earlier one.
    refuse_unless(seen.insert(section).second && block->child_count == 0,
                  "world profile sections must be unique and flat");
    if (section.starts_with(profile_prefix))
      declare_profile(declared, section.substr(profile_prefix.size()), *block);
    else if (section.starts_with(map_prefix) && section.ends_with(map_suffix))
      declare_binding(declared, section, *block);
    else
      throw PackRefusal("world profile has an unsupported section");
  }
  // Has to wait until all sections are read, as they come in any order. The lookup of a bound
  // profile relies on it and needs no test of its own.
  for (const auto& [section, profile] : declared.bindings)
    refuse_unless(declared.profiles.contains(profile), "world map refers to an undefined profile");
  return declared;
}

}  // namespace

// The whole manifest is checked before the map is looked up, so a mistake in one profile is an
// error for every map.
std::optional<WorldProfile> load_world_profile(const fs::path& root, std::string_view stem, std::string& error) try {
  error.clear();
  const fs::path world = fs::canonical(root / "world");
  const Declarations declared = read_declarations(world);
  // Built in small letters like the stored sections: the stem "Red_Hills" looks for
  // "terrain:maps/red_hills.tnt".
  const auto binding = declared.bindings.find(std::string{map_prefix}.append(lower(stem)).append(map_suffix));
  if (binding == declared.bindings.end()) return std::nullopt;
  WorldProfile profile = declared.profiles.at(binding->second);
  // Throws when the directory does not exist. Links are resolved first, so the next test sees
  // where the directory really lies.
  profile.directory = fs::canonical(world / profile.directory);
  refuse_unless(contained(world, profile.directory) && fs::is_directory(profile.directory),
                "selected world packet escapes its bounded directory");
  return profile;
} catch (const std::exception& failure) {
  error = failure.what();
  return std::nullopt;
}

}  // namespace kry::render
