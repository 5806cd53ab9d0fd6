#include "content/inspection/source-enumeration.h"

#include "base/code-page.h"
#include "base/text-paths.h"
#include "base/utf8.h"
#include "content/content-names.h"
#include "content/files/safe-paths.h"

namespace kry::content {
namespace {

namespace fs = std::filesystem;

struct Enumeration {
  const Options& options;
  std::vector<std::string>& diagnostics;
  std::vector<fs::path> found{};

  void leave_out(const fs::path& path, const std::string& reason) {
    diagnostics.push_back("Left out: " + path_text(path) + ": " + reason);
  }

  std::vector<std::string> names_in(const files::Descriptor& directory, const fs::path& way) {
    try {
      return files::names_in(directory);
    } catch (const std::runtime_error& error) {
      if (!options.lenient || way.empty()) throw;
      leave_out(way, error.what());
      return {};
    }
  }

  void list(const files::Descriptor& directory, const fs::path& way, u32 depth) {
    for (const std::string& name : names_in(directory, way)) {
      check_cancel(options);
      if (options.lenient && !zq::base::well_formed_utf8(name)) {
        leave_out(way / zq::base::path_from_utf8(zq::base::decode_game_text(name, false)), "its name is not in UTF-8");
        continue;
      }
      const fs::path path = way / zq::base::path_from_utf8(name);
      if (!safe_relative_path(path_generic(path))) continue;
      const files::EntryKind kind =
          options.lenient ? files::kind_to_read(directory, name) : files::kind_at(directory, name);
      if (kind == files::EntryKind::file) {
        found.push_back(path);
        if (found.size() > options.max_files) throw std::runtime_error("Source exceeds file-count safety limit");
      } else if (kind == files::EntryKind::directory && depth >= options.max_depth) {
        diagnostics.push_back("Directory depth limit skipped: " + path_text(path));
      } else if (kind == files::EntryKind::directory) {
        list(files::directory_at(directory, name, false), path, depth + 1);
      } else if (options.lenient) {
        leave_out(path, "it is neither a file nor a folder, but a link to a folder or to nothing, or a device");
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
