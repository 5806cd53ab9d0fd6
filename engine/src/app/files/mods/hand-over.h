// Hand-over: a second start of the program gives its mod packages to the copy that already runs.
#pragma once

#include <filesystem>
#include <vector>

namespace zq::app::mod_install {

// Writes a request for each package, complete as soon as it can be seen; answers their files. None when one failed.
std::vector<std::filesystem::path> hand_files_over(const std::filesystem::path& folder,
                                                   const std::vector<std::filesystem::path>& packages);

// The packages that still exist, oldest request first. A request that was read is removed: whoever wrote it waits for
// that.
std::vector<std::filesystem::path> take_handed_files(const std::filesystem::path& folder);

}  // namespace zq::app::mod_install
