/*
 * Runs shell commands and moves whole files between disk and memory. A command that cannot be
 * started counts as failed, just like one that ends with another status than 0.
 */
#include "support/command.h"

#include <cstdio>
#include <fstream>
#include <iterator>
#include <stdexcept>

namespace zq::test {

bool run(const std::string& command, std::string* log) {
  // The braces make the redirections hold for all of a command such as "a; b".
  FILE* output = popen(("{ " + command + "; } 2>&1 </dev/null").c_str(), "r");
  if (!output) return false;
  char part[4096];
  // Reads on even without a log, since a full pipe would block the command.
  while (const std::size_t size = std::fread(part, 1, sizeof part, output))
    if (log) log->append(part, size);
  return pclose(output) == 0;
}

std::vector<u8> read_file(const std::filesystem::path& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

void write_file(const std::filesystem::path& path, const std::vector<u8>& bytes) {
  std::ofstream file(path, std::ios::binary);
  file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
  // Flushing brings out write errors here; a file that could not be opened fails here too.
  if (!file.flush()) throw std::runtime_error("cannot write " + path.string());
}

}  // namespace zq::test
