/*
 * Gives long work its places to stop: a set cancel flag becomes a runtime_error, and progress
 * checks it before it reports.
 */
#include "content/inventory.h"

#include <stdexcept>

namespace kry::content {

void check_cancel(const Options& options) {
  if (options.cancel && *options.cancel) {
    throw std::runtime_error("Import cancelled; verified partial files are retained for resume");
  }
}

void progress(const Options& options, std::string phase, std::string item, u64 done, u64 total) {
  check_cancel(options);
  if (options.progress) options.progress({std::move(phase), std::move(item), done, total});
}

}  // namespace kry::content
