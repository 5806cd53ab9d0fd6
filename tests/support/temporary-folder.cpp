/*
 * Makes a uniquely named folder below the system's temporary one and deletes it with its contents
 * at the end.
 */
#include <cstdlib>
#include <stdexcept>
#include <string>

#include "support/places.h"

namespace zq::test {

TemporaryFolder::TemporaryFolder() {
  std::string name = (std::filesystem::temp_directory_path() / "zaqmire-test-XXXXXX").string();
  if (!mkdtemp(name.data())) throw std::runtime_error("cannot make a temporary folder: " + name);
  path_ = name;
}

TemporaryFolder::~TemporaryFolder() {
  // Takes the error so that the destructor does not throw.
  std::error_code ignored;
  std::filesystem::remove_all(path_, ignored);
}

}  // namespace zq::test
