/*
 * Reads and writes ZIP archives that carry one director script at the root and a recording beside
 * it. read_bundle parses the directory and unpacks the script; read_bundle_entry then uses that
 * directory, so it must get the same archive bytes again. script_recording_key makes the name by
 * which a loose script refers to its recording.
 */
#include "director/film/bundle.h"

#include <algorithm>
#include <stdexcept>

#include "base/ascii.h"
#include "formats/documents/script-document.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
namespace zip = formats::zip;

// "cut.zqscript" passes; "films/cut.zqscript" lies in a folder, and a bare ".zqscript" has no name
// before the extension, so both fail.
bool names_root_script(std::string_view name) {
  return name.size() > script_extension.size() && name.find('/') == name.npos &&
         base::same_letters(name.substr(name.size() - script_extension.size()), script_extension);
}

[[noreturn]] void fail_zip(const std::string& what, const zip::ZipError& error) {
  throw std::runtime_error(what + ": " + zip_status_message(error.status) + " at byte " + std::to_string(error.offset) +
                           (error.name.empty() ? "" : " (entry " + error.name + ")"));
}

std::vector<u8> unpack(std::span<const u8> archive, const zip::Entry& entry, const std::string& what, u64 limit) {
  // The size that the directory declares is checked before unpacking, so an oversized entry costs
  // no memory for its bytes.
  if (entry.uncompressed_size > limit)
    throw std::runtime_error(what + " " + entry.name + " is larger than " + std::to_string(limit) + " bytes");
  std::vector<u8> bytes;
  if (zip::ZipError error; !read_entry(archive, entry, bytes, error)) fail_zip(what + " cannot be read", error);
  return bytes;
}

// Follows links as far as the path exists; the rest may be missing. Errors fall back to the best
// path known so far instead of throwing.
fs::path normalised(const fs::path& path) {
  std::error_code error;
  fs::path full = fs::absolute(path, error);
  if (error) full = path;
  const fs::path real = fs::weakly_canonical(full, error);
  return (error ? full : real).lexically_normal();
}

}  // namespace

Bundle read_bundle(std::span<const u8> archive) {
  Bundle bundle;
  if (zip::ZipError error; !read_directory(archive, bundle.directory, error))
    fail_zip("the bundle is not a zip archive this build reads", error);
  const auto& entries = bundle.directory.entries;
  const auto is_script = [](const zip::Entry& entry) { return !entry.is_directory && names_root_script(entry.name); };
  // Exactly one match is required, so the find_if below cannot come back empty-handed. Scripts in
  // folders do not count.
  if (const auto count = std::ranges::count_if(entries, is_script); count != 1) {
    throw std::runtime_error("a bundle holds one director script (.zqscript) at its root, this one " +
                             std::to_string(count));
  }
  const zip::Entry& script = *std::ranges::find_if(entries, is_script);
  bundle.script = unpack(archive, script, "the bundle's script", formats::zqscript::max_document_bytes);
  bundle.script_name = script.name;
  return bundle;
}

std::vector<u8> read_bundle_entry(std::span<const u8> archive, const Bundle& bundle, const std::string& key) {
  // The key comes from the script's text, so it is checked as a name before the lookup.
  if (!zip::name_is_safe(key))
    throw std::runtime_error("the script's demo key names no entry a bundle may hold: " + key);
  const zip::Entry* entry = find_entry(bundle.directory, key);
  if (!entry || entry->is_directory) throw std::runtime_error("the bundle holds no recording named " + key);
  return unpack(archive, *entry, "the bundle's recording", largest_recording);
}

std::vector<u8> write_bundle(const std::string& script_name, std::span<const u8> script,
                             const std::string& recording_name, std::span<const u8> recording) {
  if (!names_root_script(script_name))
    throw std::runtime_error("a bundle's script is a .zqscript at its root, not " + script_name);
  // Entries are found by name, so equal names would leave one of the two out of reach.
  if (script_name == recording_name) throw std::runtime_error("a bundle's script and recording have different names");
  const zip::NewEntry entries[] = {{script_name, script}, {recording_name, recording}};
  std::vector<u8> archive;
  if (zip::ZipError error; !write_archive(entries, archive, error)) fail_zip("the bundle cannot be written", error);
  return archive;
}

// With the script at /films/cut.zqscript, /films/demos/a gives "demos/a", while /other/a would
// need "../other/a" and so gives its full path. Both paths are normalised first, so that links and
// dots do not hide a shared folder.
std::string script_recording_key(const fs::path& recording, const fs::path& script) {
  const fs::path full = normalised(recording), relative = full.lexically_relative(normalised(script).parent_path());
  // The relative path is empty where the two have no common root, such as different drives; that
  // test must come before begin() is read.
  const bool below = !relative.empty() && relative.is_relative() && *relative.begin() != ".." && relative != ".";
  // Where a backslash parts folders it becomes a slash; elsewhere it is a letter of the name.
  const std::u8string key = (below ? relative : full).generic_u8string();
  return {key.begin(), key.end()};
}

}  // namespace zq::app
