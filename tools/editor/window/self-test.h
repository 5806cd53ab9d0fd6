// Self-test: the editor's window, never shown, is led from a new map to an exported package.
#pragma once

#include <filesystem>
#include <string>

namespace kry::editor {

// `outcome` is "victory" or "defeat": what the mission's timer brings. Throws the reason of a failure.
void hidden_self_test(const std::filesystem::path& work_directory, const std::string& outcome);

}  // namespace kry::editor
