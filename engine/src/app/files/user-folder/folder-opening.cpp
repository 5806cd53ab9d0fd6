/*
 * Makes sure that a folder exists before an opener shows it, and spells paths as file URIs. A
 * failure to make the folder gives one text for the player and another for the log. file_uri keeps
 * the characters that plain_in_uri accepts and writes every other byte as a percent sign and two
 * hex digits.
 */
#include "app/files/user-folder/folder-opening.h"

#include <algorithm>
#include <string_view>

#include "app/core/text/text-paths.h"
#include "base/ascii.h"
#include "base/numbers.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

bool plain_in_uri(char c) {
  const char letter = base::lower(c);
  return (letter >= 'a' && letter <= 'z') || (c >= '0' && c <= '9') ||
         std::string_view{"-._~/:"}.find(c) != std::string_view::npos;
}

}  // namespace

FolderOpening open_folder(const FolderOpener& opener, const fs::path& folder) {
  std::error_code error;
  fs::create_directories(folder, error);
  if (!error && fs::is_directory(folder, error)) {
    return opener ? opener(folder) : FolderOpening{false, "The file manager could not open it.", ""};
  }
  return {false, "The folder cannot be made.",
          "cannot make " + path_to_utf8(folder) + ": " + (error ? error.message() : "it is not a folder")};
}

std::string file_uri(const fs::path& path) {
  std::string text = path_to_utf8(path);
  if constexpr (fs::path::preferred_separator == '\\') std::replace(text.begin(), text.end(), '\\', '/');
  if (!text.starts_with('/')) text.insert(0, "/");
  std::string uri = "file://";
  for (const char c : text) {
    if (plain_in_uri(c)) {
      uri += c;
      continue;
    }
    constexpr const char* digits = "0123456789ABCDEF";
    const u8 byte = static_cast<u8>(c);
    uri.append({'%', digits[byte >> 4], digits[byte & 15]});
  }
  return uri;
}

}  // namespace zq::app
