#include "app/files/game-folder/mods/profile-report.h"

#include <stdexcept>

#include "app/core/text/text-paths.h"
#include "app/files/game-folder/mods/mod-choice.h"
#include "app/files/game-folder/mods/mod-settings.h"

namespace zq::app {

using data::mod_profile::ModProfile;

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
  const auto result = load_mod_profile(file, accept_unimplemented_hacks, {});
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

int print_mod_profile(const std::filesystem::path& file, const std::filesystem::path& folder,
                      bool accept_unimplemented_hacks, std::FILE* output, std::FILE* errors) {
  std::filesystem::path profile = file;
  if (profile.empty()) {
    std::string message;
    const auto found = find_mod_profile(folder, message);
    if (!message.empty()) {
      std::fprintf(errors, "zaqmire: %s\n", message.c_str());
      return 1;
    }
    if (!found) {
      std::fprintf(output, "%s: no zqmod.yaml; the folder plays base 3.1c\n", path_to_utf8(folder).c_str());
      return 0;
    }
    profile = *found;
  }
  auto result = load_mod_profile(profile, accept_unimplemented_hacks, {});
  if (result.resolution && !folder.empty()) {
    const auto settings = mod_settings_of(result.resolution->profile, {folder}, nullptr);
    if (!settings.file_values.empty()) result = load_mod_profile(profile, accept_unimplemented_hacks, settings);
  }
  for (const auto& warning : result.warnings) {
    std::fprintf(errors, "warning: %s\n", format_diagnostic(warning).c_str());
  }
  for (const auto& error : result.errors) std::fprintf(errors, "error: %s\n", format_diagnostic(error).c_str());
  if (!result.resolution) return 1;
  std::fputs(describe_resolution(*result.resolution).c_str(), output);
  return 0;
}

}  // namespace zq::app
