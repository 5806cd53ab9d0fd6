/*
 * Writes an inventory as JSON and as plain text. JSON objects are built from Members lists: each
 * value is turned into JSON text first, json_members quotes the names, and joined puts the
 * separators between. Order, spacing and line breaks are fixed here and no time or other outside
 * state enters, which keeps equal inventories equal byte for byte.
 */
#include "content/inventory-report.h"

#include "base/json-line.h"
#include "content/content-names.h"

namespace kry::content {
namespace {

using std::to_string;
using zq::base::json_string;
using Members = std::initializer_list<std::pair<std::string_view, std::string>>;

std::string json_bool(bool value) { return value ? "true" : "false"; }

template <class Items, class Write>
std::string joined(const Items& items, std::string_view between, const Write& write) {
  std::string text;
  // An empty text marks the first item, so no separator precedes it. That holds because the
  // writers used here return at least quotes or braces. No items give an empty string.
  for (const auto& item : items) text.append(text.empty() ? "" : between).append(write(item));
  return text;
}

// Values are taken as finished JSON: 5 under the name bytes becomes "bytes":5, so a text must go
// through json_string before it gets here.
std::string json_members(Members members, std::string_view colon, std::string_view between) {
  return joined(members, between,
                [colon](const auto& member) { return json_string(member.first).append(colon) + member.second; });
}

std::string json_strings(const std::vector<std::string>& texts) { return "[" + joined(texts, ",", json_string) + "]"; }

std::string json_resource(const Resource& resource) {
  // The list's array lives as long as `members` does, so it can be passed down from here but not
  // returned.
  const Members members{{"path", json_string(resource.path)},
                        {"bytes", to_string(resource.bytes)},
                        {"sha256", json_string(resource.sha256)}};
  return "{" + json_members(members, ":", ",") + "}";
}

std::string json_file_line(const File& file) {
  const Members members{{"source", json_string(path_text(file.source))},
                        {"target", json_string(file.target)},
                        {"kind", json_string(file.kind)},
                        {"bytes", to_string(file.bytes)},
                        {"sha256", json_string(file.sha256)},
                        {"source_offset", to_string(file.source_offset)},
                        {"source_length", to_string(file.source_length)},
                        {"conversion", json_string(file.conversion)},
                        {"source_sha256", json_string(file.source_sha256)},
                        {"nested", json_strings(file.nested)},
                        {"resources", "[" + joined(file.resources, ",", json_resource) + "]"}};
  return "\n    {" + json_members(members, ": ", ", ") + "}";
}

// With no files this is a pair of brackets around a line break, still valid JSON.
std::string json_files(const std::vector<File>& files) { return "[" + joined(files, ",", json_file_line) + "\n  ]"; }

}  // namespace

std::string to_json(const Inventory& inventory) {
  // Reordering, renaming or adding a member changes the bytes, and with them the digest that a
  // record is named after.
  const Members members{
      {"schema_version", "1"},
      {"source", json_string(path_text(inventory.source))},
      {"installed", json_bool(inventory.installed)},
      {"fingerprint_kind", json_string(inventory.installed ? "effective-gameplay-resources-v3" : "source-files-v1")},
      {"fingerprint", json_string(inventory.fingerprint)},
      {"bytes", to_string(inventory.bytes)},
      {"base_present", json_bool(inventory.base_present)},
      {"demo_present", json_bool(inventory.demo_present)},
      {"campaigns_present", json_bool(inventory.campaigns_present)},
      {"velmoran_present", json_bool(inventory.velmoran_present)},
      {"sordane_present", json_bool(inventory.sordane_present)},
      {"revision_archive_present", json_bool(inventory.revision_archive_present)},
      {"music_present", json_bool(inventory.music_present)},
      {"files", json_files(inventory.files)},
      {"containers", json_files(inventory.containers)},
      {"diagnostics", json_strings(inventory.diagnostics)},
      {"errors", json_strings(inventory.errors)}};
  return "{\n  " + json_members(members, ": ", ",\n  ") + "\n}\n";
}

std::string report(const Inventory& inventory) {
  std::string text = inventory.installed ? "Managed game content\n" : "Source inventory\n";
  text += path_text(inventory.source) + "\n\n";
  for (const File& file : inventory.files) {
    text += file.target + "  (" + to_string(file.bytes) + " bytes, " + file.kind + ")";
    // For files found inside an archive, outermost first, as in "from setup.gp3 / data/x.gp3".
    if (!file.nested.empty()) text += "  from " + path_text(file.source.filename());
    for (const std::string& path : file.nested) text += " / " + path;
    text += '\n';
  }
  // Count and total cover the files alone; containers appear in the JSON but not here.
  text += "\n" + to_string(inventory.files.size()) + " files; " + to_string(inventory.bytes) + " bytes\n";
  text += "SHA-256: " + inventory.fingerprint + "\n";
  // The line break goes in front, so the first message follows an empty line and the last ends
  // without a break.
  for (const std::string& error : inventory.errors) text += "\nERROR: " + error;
  for (const std::string& line : inventory.diagnostics) text += "\n" + line;
  return text;
}

}  // namespace kry::content
