// Detached program: another program that is started and then left to itself.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace zq::platform {

// Without a shell, in a session of its own, with none of our files but the standard ones; it leaves no zombie.
// `folder` is its working folder, ours when empty. Each of `environment` is "NAME=value" and replaces ours of that
// name, in whatever letter case. Answers its process number, or 0 with the value of errno in `error`.
int start_detached(const std::filesystem::path& program, const std::vector<std::string>& arguments,
                   const std::filesystem::path& folder, int& error, const std::vector<std::string>& environment = {});

}  // namespace zq::platform
