/*
 * Loads a mod profile and reports the outcome as text, either for a run that goes on with it or
 * for a command that ends with an exit code. A load can bring warnings whether or not it succeeds,
 * so both ways print the warnings first and then go by whether there is a resolution. The first
 * throws all errors as one message; the second writes them to its error stream and answers 1.
 */
#include "app/files/game-folder/mods/profile-report.h"

#include <stdexcept>

#include "app/core/text/text-paths.h"
#include "app/files/game-folder/mods/mod-choice.h"
#include "app/files/game-folder/mods/mod-settings.h"

namespace zq::app {

namespace fs = std::filesystem;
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
  const auto result = load_mod_profile(file, {{}, accept_unimplemented_hacks, {}});
  for (const auto& warning : result.warnings) {
    std::fprintf(output, "zaqmire: warning: %s\n", format_diagnostic(warning).c_str());
  }
  if (!result.resolution) {
    std::string message = "the mod profile cannot be used:";
    for (const auto& error : result.errors) message += "\n  " + format_diagnostic(error);
    throw std::runtime_error(message);
  }
  // The warnings are already printed above, so an empty list keeps them from appearing twice.
  report_mod_profile(result.resolution->profile, {}, output);
  return result.resolution->profile;
}

int print_mod_profile(const fs::path& file, const fs::path& folder, bool accept_unimplemented_hacks, std::FILE* output,
                      std::FILE* errors) {
  std::string message;
  // A named file wins and the folder isn't searched. After a search, a message ends the command
  // with 1, while no path and no message is a plain answer, not an error, and gives 0.
  const std::optional<fs::path> found = file.empty() ? find_mod_profile(folder, message) : file;
  if (!message.empty()) {
    std::fprintf(errors, "zaqmire: %s\n", message.c_str());
    return 1;
  }
  if (!found) {
    std::fprintf(output, "%s: no zqmod.yaml; the folder plays base 3.1c\n", path_to_utf8(folder).c_str());
    return 0;
  }
  data::mod_profile::ResolveOptions options;
  options.accept_unimplemented_hacks = accept_unimplemented_hacks;
  auto result = load_mod_profile(*found, options);
  if (result.resolution && !folder.empty()) {  // which tells where its settings are
    // The settings are looked up from a resolved profile, so the first load goes without them.
    // When there are file values the profile is loaded again, and that result replaces the first
    // with its warnings and errors; nothing of the first may be printed before this.
    options.settings = mod_settings_of(result.resolution->profile, {folder}, nullptr);
    if (!options.settings.file_values.empty()) result = load_mod_profile(*found, options);
  }
  for (const auto& warning : result.warnings) {
    std::fprintf(errors, "warning: %s\n", format_diagnostic(warning).c_str());
  }
  for (const auto& error : result.errors) std::fprintf(errors, "error: %s\n", format_diagnostic(error).c_str());
  if (!result.resolution) return 1;
  std::fputs(describe_resolution(*result.resolution).c_str(), output);
  return 0;
}

std::string list_profile_errors(const std::vector<std::string>& errors) {
  std::string text;
  for (const std::string& line : errors) text += "\n  " + line;
  return text;
}

}  // namespace zq::app
