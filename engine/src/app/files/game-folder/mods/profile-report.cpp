#include "app/files/game-folder/mods/profile-report.h"

#include <stdexcept>

#include "app/core/text/text-paths.h"
#include "app/files/game-folder/mods/data-layout.h"
#include "app/files/game-folder/mods/mod-choice.h"
#include "app/files/game-folder/mods/mod-settings.h"
#include "assets/store/asset-store.h"

namespace zq::app {

namespace fs = std::filesystem;
using data::mod_profile::ModProfile;

namespace {

// The game's own rules, as a match finds them.
std::vector<u8> game_rules_in(const std::vector<fs::path>& folders, const ModProfile& profile) {
  if (folders.empty()) return {};
  AssetStore store{folders, remembered_loose_entries};
  store.discover(discovery_plan_of(&profile), {});
  auto file = store.try_read("gamedata/rules.yaml");
  return file ? std::move(file->bytes) : std::vector<u8>{};
}

}  // namespace

void report_mod_profile(const ModProfile& profile, const std::vector<std::string>& warnings, std::FILE* output) {
  for (const std::string& line : warnings) std::fprintf(output, "zaqmire: warning: %s\n", line.c_str());
  std::fprintf(output,
               "zaqmire: mod profile %s %s resolved, sim hash %s; its layout, identity, limits, rules and script "
               "extensions apply\n",
               profile.id.c_str(), profile.version.c_str(),
               data::mod_profile::digest_text(profile.simulation_digest).c_str());
}

// Not called by the engine.
ModProfile check_mod_profile(const std::filesystem::path& file, bool accept_unimplemented_hacks, std::FILE* output) {
  const auto result = load_mod_profile(file, {{}, accept_unimplemented_hacks, {}});
  for (const auto& warning : result.warnings) {
    std::fprintf(output, "zaqmire: warning: %s\n", format_diagnostic(warning).c_str());
  }
  if (!result.resolution) {
    std::string message = "the mod profile cannot be used:";
    for (const auto& error : result.errors) message += "\n  " + format_diagnostic(error);
    throw std::runtime_error(message);
  }
  report_mod_profile(result.resolution->profile, {}, output);
  return result.resolution->profile;
}

int print_mod_profile(const std::vector<fs::path>& folders, const ModChoice& choice, std::FILE* output,
                      std::FILE* errors) {
  std::string message;
  std::optional<fs::path> file = choice.profile_file;
  if (file->empty()) file = find_mod_profile(folders.front(), message);
  if (!message.empty()) {
    std::fprintf(errors, "zaqmire: %s\n", message.c_str());
    return 1;
  }
  data::mod_profile::ResolveOptions options;
  options.accept_unimplemented_hacks = choice.accept_unimplemented_hacks;
  const auto resolved = [&] {
    return file
               ? load_mod_profile(*file, options)
               : resolve_profile(data::mod_profile::base_game_profile_text(), data::mod_profile::base_game_id, options);
  };
  auto result = resolved();
  if (result.resolution) {  // which tells where the settings and the game's archives are
    options.settings = mod_settings_of(result.resolution->profile, folders, choice.preferences);
    options.game_rules = game_rules_in(folders, result.resolution->profile);
    result = resolved();
  }
  if (!file) {
    std::fprintf(output, "%s: no zqmod.yaml; the folder plays base 3.1c%s\n", path_to_utf8(folders.front()).c_str(),
                 options.game_rules.empty() ? "" : " by the rules of its gamedata/rules.yaml");
    if (options.game_rules.empty()) return 0;
  }
  for (const auto& warning : result.warnings) {
    std::fprintf(errors, "warning: %s\n", format_diagnostic(warning).c_str());
  }
  for (const auto& error : result.errors) std::fprintf(errors, "error: %s\n", format_diagnostic(error).c_str());
  if (!result.resolution) return 1;
  std::fputs(describe_resolution(*result.resolution).c_str(), output);
  return 0;
}

std::string list_profile_problems(const std::vector<std::string>& errors, const std::vector<std::string>& warnings) {
  std::string text;
  for (const std::string& line : errors) text += "\n  " + line;
  for (const std::string& line : warnings) text += "\n  warning: " + line;
  return text;
}

}  // namespace zq::app
