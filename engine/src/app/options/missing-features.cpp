#include "app/options/missing-features.h"

#include <stdexcept>
#include <string>

#include "app/options/option-table.h"

namespace zq::app {
namespace {

// Whoever builds one of these takes it out of here.
constexpr const char* missing[] = {"--showcase"};

}  // namespace

void refuse_missing_features(const Options& options) {
  for (const char* name : missing) {
    if (option_given(options, name)) throw std::runtime_error(std::string{name} + " is not in this version yet");
  }
}

}  // namespace zq::app
