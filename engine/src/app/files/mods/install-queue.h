// Install queue: mod packages that wait for the running game, from wherever they come.
//
// One for the whole process, for it outlives a change of the mod. All may be called from any thread.
#pragma once

#include <filesystem>
#include <optional>

namespace zq::app::mod_install {

// A file that waits already, or that is being handled, isn't queued again, whatever way it is named.
void post_mod_file(const std::filesystem::path& package);
std::optional<std::filesystem::path> take_mod_file();        // is being handled from now on
void return_mod_file(const std::filesystem::path& package);  // comes first again
void finish_mod_file();
bool mod_files_waiting();

// The folder in which other copies of the program leave packages for this one.
void set_handoff_folder(const std::filesystem::path& folder);
std::optional<std::filesystem::path> handoff_folder();

}  // namespace zq::app::mod_install
