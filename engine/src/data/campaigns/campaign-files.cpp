/*
 * Gives campaigns their access to files through a table of hooks, and builds the paths they ask
 * for. The `asset_` functions fill that table from an asset store, passed along as `user`, and
 * turn its exceptions into -1, 0 or an empty list. The `campaign_` helpers and
 * `build_variant_path` work on any such table and check the hooks they use, so a partly filled one
 * will do.
 */
#include "data/campaigns/campaign-files.h"

#include <algorithm>
#include <cstring>

#include "assets/store/asset-store.h"
#include "data/data-warnings.h"
#include "data/languages.h"

namespace zq::data::campaign {
namespace {

const AssetStore& store_of(void* user) { return *static_cast<const AssetStore*>(user); }

// The hooks are called through plain functions, so nothing may be thrown out of them.
std::vector<u8> read_asset(void* user, const char* name, bool& found) {
  // Tells an empty file from a missing one, as both return no bytes.
  found = false;
  try {
    if (auto data = store_of(user).try_read(name)) {
      found = true;
      return std::move(data->bytes);
    }
  } catch (const std::exception& error) {
    warn_of_data(name, {}, error.what());
  }
  return {};
}

// Reads the whole file just to measure it, so asking for the size costs as much as reading.
i32 asset_size(void* user, const char* name) {
  bool found = false;
  const std::size_t size = read_asset(user, name, found).size();
  return found ? static_cast<i32>(std::min<std::size_t>(size, INT32_MAX)) : -1;
}

i32 asset_read(void* user, const char* name, u8* buffer, i32 capacity) {
  bool found = false;
  const std::vector<u8> bytes = read_asset(user, name, found);
  if (!found) return -1;
  // A negative capacity counts as 0. A buffer that is too small gets the beginning of the file,
  // and the result is the number of bytes copied, not the file's size.
  const std::size_t size = std::min(bytes.size(), static_cast<std::size_t>(std::max(capacity, 0)));
  std::copy_n(bytes.begin(), size, buffer);
  return static_cast<i32>(size);
}

void asset_list(void* user, const char* folder, const char* extension, void (*found)(void*, const char*), void* to) {
  std::vector<std::string> names;
  try {
    names = store_of(user).list_effective(folder, std::string(".") + extension);
  } catch (const std::exception& error) {
    warn_of_data(folder, {}, error.what());
  }
  for (const std::string& name : names) found(to, name.c_str() + (name.find_last_of("/\\") + 1));
}

i32 asset_count(void* user, const char* pattern) {
  try {
    return static_cast<i32>(store_of(user).count_entries(pattern, false));
  } catch (const std::exception&) {
    return 0;
  }
}

void asset_find(void* user, const char* pattern, void (*found)(void*, const FindRecord&), void* to) {
  std::vector<FoundEntry> entries;
  try {
    entries = store_of(user).find(pattern);
  } catch (const std::exception& error) {
    warn_of_data(pattern, {}, error.what());
  }
  for (const FoundEntry& entry : entries) {
    // The time is passed as 0 for every entry, so sorting these records by time can't tell them
    // apart.
    found(to, {entry.directory ? folder_attribute : 0, 0, static_cast<i32>(entry.size), entry.name});
  }
}

}  // namespace

CampaignFiles campaign_asset_files(const AssetStore& store) {
  CampaignFiles files;
  files.user = const_cast<AssetStore*>(&store);
  files.size = asset_size;
  files.read = asset_read;
  files.list = asset_list;
  files.translation = languages::installed_translation;
  files.language_word = languages::installed_word();
  files.count = asset_count;
  files.find = asset_find;
  return files;
}

bool campaign_file_exists(const CampaignFiles& files, const std::string& path) {
  // An empty file counts as absent here, although `campaign_file_text` returns its text as an
  // empty string.
  return files.size && files.size(files.user, path.c_str()) > 0;
}

std::optional<std::string> campaign_file_text(const CampaignFiles& files, const std::string& path) {
  if (!files.size || !files.read || path.empty()) return std::nullopt;
  const i32 size = files.size(files.user, path.c_str());
  if (size < 0) return std::nullopt;
  std::string text(static_cast<std::size_t>(size), '\0');
  const i32 copied = files.read(files.user, path.c_str(), reinterpret_cast<u8*>(text.data()), size);
  if (copied < 0) return std::nullopt;
  // The second read may find fewer bytes than were measured; the cut removes the zeros left at the
  // end. The upper bound guards against a hook that reports more than the capacity it was given.
  text.resize(static_cast<std::size_t>(std::min(copied, size)));
  return text;
}

std::string build_variant_path(const CampaignFiles* files, std::string_view folder, std::string_view name,
                               std::string_view extension) {
  if (name.empty()) return {};
  const std::size_t dot = name.rfind('.');
  const std::size_t slash = name.find_last_of("/\\");
  // A dot counts only after the last slash. In "maps/v1.2/level" the dot is at 7 and the slash at
  // 9, so the name has no extension and is kept whole.
  const bool has_extension = dot != name.npos && (slash == name.npos || dot > slash);
  std::string file = "/";
  file.append(has_extension ? name.substr(0, dot) : name).append(".").append(extension);
  if (files && files->language_word && *files->language_word) {
    // With the folder "camps", the word "german" and the name "one.TDF" this tries
    // "camps-german/one.TDF" before "camps/one.TDF". The plain path is returned unchecked, so the
    // caller still has to expect a missing file.
    const std::string variant = std::string(folder) + "-" + files->language_word + file;
    if (campaign_file_exists(*files, variant)) return variant;
  }
  return std::string(folder) + file;
}

}  // namespace zq::data::campaign
