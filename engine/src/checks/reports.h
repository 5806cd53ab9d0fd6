// Where the checks leave their pictures, below the folder that the program was started in.
#pragma once

#include <filesystem>

namespace zq::app {

inline const std::filesystem::path report_folder = "local/reports";

}  // namespace zq::app
