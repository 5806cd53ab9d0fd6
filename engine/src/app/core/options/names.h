// Names of mods and of what their packages hold: which ones every system can use, and the log of their installation.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

namespace zq::app::mod_install {

// What is wrong with a relative path, its parts separated by "/", as a name for files on any system; empty when
// nothing is.
std::string portable_name_problem(std::string_view name);
bool windows_device_name(std::string_view name);

// Of a version: lower-case letters, digits, dots, underscores and single hyphens. Never empty.
std::string version_folder_part(std::string_view version);

bool names_mod_package(const std::filesystem::path& file);  // by its name alone

void log_line(std::string_view text);  // on standard error

}  // namespace zq::app::mod_install
