/*
 * Lists a folder depth first through open directory handles and collects the relative paths of its
 * files, ending with an exception at a cancel or at too many files.
 */
#include "content/inspection/source-enumeration.h"

#include "base/text-paths.h"
#include "content/content-names.h"
#include "content/files/safe-paths.h"

namespace kry::content {
namespace {

namespace fs = std::filesystem;

struct Enumeration {
  const Options& options;
  std::vector<std::string>& diagnostics;
  std::vector<fs::path> found{};

  void list(const files::Descriptor& directory, const fs::path& way, u32 depth) {
    for (const std::string& name : files::names_in(directory)) {
      check_cancel(options);
      const fs::path path = way / zq::base::path_from_utf8(name);
      // An unsafe folder name ends here too, so nothing below it is listed.
      if (!safe_relative_path(path_generic(path))) continue;
      const files::EntryKind kind = files::kind_at(directory, name);
      if (kind == files::EntryKind::file) {
        found.push_back(path);
        if (found.size() > options.max_files) throw std::runtime_error("Source exceeds file-count safety limit");
      } else if (kind == files::EntryKind::directory && depth >= options.max_depth) {
        diagnostics.push_back("Directory depth limit skipped: " + path_text(path));
      } else if (kind == files::EntryKind::directory) {
        list(files::directory_at(directory, name, false), path, depth + 1);
      }
    }
  }
};

}  // namespace

std::vector<fs::path> enumerate_source(const fs::path& folder, const Options& options,
                                       std::vector<std::string>& diagnostics) {
  Enumeration enumeration{options, diagnostics};
  enumeration.list(files::open_directory(folder, false), {}, 0);
  return std::move(enumeration.found);
}

}  // namespace kry::content
