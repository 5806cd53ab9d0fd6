// The files of a pack.
#include "render/packs/pack-files.h"

#include <algorithm>
#include <fstream>

#include "base/ascii.h"
#include "render/packs/manifest-text.h"

namespace kry::render {

namespace fs = std::filesystem;

// Whole parts are compared, not letters, so "/packs/ab/x" does not lie below "/packs/a". A part of
// `path` must be left over, which keeps `base` from containing itself.
bool contained(const fs::path& base, const fs::path& path) {
  const auto [in_base, in_path] = std::mismatch(base.begin(), base.end(), path.begin(), path.end());
  return in_base == base.end() && in_path != path.end();
}

std::optional<fs::path> contained_file(const fs::path& root, const fs::path& path) {
  std::error_code error;
  // Links are followed before the comparison, so one inside the pack that points out of it is
  // refused. A file that does not exist fails here as well.
  fs::path resolved = fs::canonical(path, error);
  if (error || !contained(root, resolved) || !fs::is_regular_file(resolved, error)) return std::nullopt;
  return resolved;
}

bool descends_only(std::string_view path) {
  constexpr std::size_t max_path_bytes = 1024;
  if (path.size() > max_path_bytes || has_control_byte(path) || has_any(path, ":")) return false;
  // A leading, trailing or doubled slash leaves an empty part, so absolute paths such as "/a" are
  // refused too.
  return std::ranges::none_of(split(path, '/'),
                              [](std::string_view part) { return part.empty() || part == "." || part == ".."; });
}

std::string with_slashes(std::string_view path) {
  std::string text{path};
  std::ranges::replace(text, '\\', '/');
  return text;
}

bool has_extension(std::string_view path, std::string_view extension) {
  // Without a slash `rfind` gives `npos`, and adding 1 wraps to 0: the whole path is the name. A
  // bare ".png" does not count, as something must precede the extension.
  const std::string_view name = path.substr(path.rfind('/') + 1);
  return name.size() > extension.size() &&
         zq::base::same_letters(name.substr(name.size() - extension.size()), extension);
}

std::optional<std::uint64_t> bounded_size(const fs::path& path, std::uint64_t limit) {
  std::error_code error;
  if (!fs::is_regular_file(path, error)) return std::nullopt;
  const std::uint64_t size = fs::file_size(path, error);
  if (error || size == 0 || size > limit) return std::nullopt;
  return size;
}

FileRead read_exactly(const fs::path& path, std::span<char> bytes) {
  std::ifstream file{path, std::ios::binary};
  if (!file) return FileRead::unopened;
  // A file that has shrunk fails the read; one that has grown still has a byte to peek at. Both
  // give `other_size`.
  const bool whole = file.read(bytes.data(), static_cast<std::streamsize>(bytes.size())) &&
                     file.peek() == std::ifstream::traits_type::eof();
  return whole ? FileRead::complete : FileRead::other_size;
}

std::optional<std::string> read_bounded(const fs::path& path, std::uint64_t limit) {
  const auto size = bounded_size(path, limit);
  if (!size) return std::nullopt;
  std::string bytes(*size, '\0');
  if (read_exactly(path, bytes) != FileRead::complete) return std::nullopt;
  return bytes;
}

}  // namespace kry::render
