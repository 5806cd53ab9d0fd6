/*
 * Finds a name for the temporary file by counting the shared sequence up, past names that are
 * taken, until creation succeeds, fails for another reason or 64 names are used up.
 */
#include "platform/storage/staged-file.h"

#include <string>

#include "platform/processes/process.h"

namespace zq::platform {

constexpr int most_names_tried = 64;

bool StagedFile::create(const std::filesystem::path& beginning, std::string_view ending, std::atomic<u64>& sequence) {
  for (int tried = 0; tried < most_names_tried; ++tried) {
    path_ = beginning;
    path_ += std::to_string(process_number()) + "-" + std::to_string(sequence++);
    path_ += ending;
    const Created created = create_new();
    if (created != Created::name_taken) return created == Created::yes;
  }
  return false;
}

}  // namespace zq::platform
