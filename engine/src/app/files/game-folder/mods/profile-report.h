// Profile report: which mod profile a run plays, and everything that a profile says.
#pragma once

#include <cstdio>
#include <filesystem>
#include <string>
#include <vector>

namespace zq::data::mod_profile {
struct ModProfile;
}

namespace zq::app {

void report_mod_profile(const data::mod_profile::ModProfile& profile, const std::vector<std::string>& warnings,
                        std::FILE* output);

// Reports it. Throws std::runtime_error with all that is wrong with it, after its warnings.
data::mod_profile::ModProfile check_mod_profile(const std::filesystem::path& file, bool accept_unimplemented_hacks,
                                                std::FILE* output);
// Of `file`, or of the one in `folder` when that is empty. Answers the program's exit code.
int print_mod_profile(const std::filesystem::path& file, const std::filesystem::path& folder,
                      bool accept_unimplemented_hacks, std::FILE* output, std::FILE* errors);

// For a message that says a profile can't be used: a line for each, as its continuation.
std::string list_profile_errors(const std::vector<std::string>& errors);

}  // namespace zq::app
