// The game program, as the importer finds and starts it.
#pragma once

#include <filesystem>
#include <string>

namespace kry::importer::windows {

std::filesystem::path module_path();  // of the importer; throws when the system does not tell
std::filesystem::path game_executable(const std::filesystem::path& importer);  // empty when there is none
std::filesystem::path documents_destination();

// The game remembers the folder. `message` is emptied, or says why it did not start.
bool launch_game(const std::filesystem::path& program, const std::filesystem::path& game_folder, std::string& message);

}  // namespace kry::importer::windows
