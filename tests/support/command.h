// Command: runs another program, for tests that let an independent one judge.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq::test {

// Runs `command` in a shell with its messages in `log`; true when it ends with 0.
bool run(const std::string& command, std::string* log = nullptr);

std::vector<u8> read_file(const std::filesystem::path& path);  // empty when it cannot be read
void write_file(const std::filesystem::path& path, const std::vector<u8>& bytes);

}  // namespace zq::test
