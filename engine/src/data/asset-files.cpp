/*
 * Adapts an asset store to the table of plain function pointers through which definitions are
 * read. The store travels as the untyped `context`, and each hook turns it back with `store_of`.
 * Exceptions of the store end inside the hooks, as a false result or an empty list, with a warning
 * except when merely asking whether a file exists. Bytes that `read` hands out belong to the
 * caller until they go back through `release`.
 */
#include "data/asset-files.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "assets/store/asset-store.h"
#include "data/data-warnings.h"

namespace zq::data::defs {
namespace {

constexpr std::size_t largest_definition = 16 << 20;

const AssetStore& store_of(void* context) { return *static_cast<const AssetStore*>(context); }

// Definitions are read through plain functions, so nothing may be thrown out of these.
bool read(void* context, const char* path, u8** bytes, u32* size, bool* from_archive) {
  const std::optional<AssetData> data = try_read_or_warn(store_of(context), path);
  if (!data) return false;
  if (data->bytes.size() > largest_definition) {
    warn_of_data(path, {}, "it has more than 16 MiB and is left out");
    return false;
  }
  // At least one byte is asked for, since `malloc(0)` may return null and an empty file would then
  // look like a failure.
  auto* buffer = static_cast<u8*>(std::malloc(std::max<std::size_t>(data->bytes.size(), 1)));
  if (!buffer) return false;
  std::copy(data->bytes.begin(), data->bytes.end(), buffer);
  *bytes = buffer;
  *size = static_cast<u32>(data->bytes.size());
  *from_archive = data->archived;
  return true;
}

bool exists(void* context, const char* path) {
  try {
    return store_of(context).open(path) != nullptr;
  } catch (const std::exception&) {
    return false;
  }
}

void list(void* context, const char* directory, const char* extension, void (*found)(void* user, const char* name),
          void* user) {
  std::vector<std::string> names;
  try {
    std::string folder = directory;
    std::replace(folder.begin(), folder.end(), '\\', '/');
    names = store_of(context).list_effective_in_mount_order(folder, std::string(".") + extension);
  } catch (const std::exception& error) {
    warn_of_data(directory, {}, error.what());
  }
  // Only the last part of the path is passed on. Without a slash `rfind` gives `npos`, and adding
  // 1 wraps to 0, which keeps the whole name.
  for (const std::string& name : names) found(user, name.c_str() + (name.rfind('/') + 1));
}

}  // namespace

std::optional<AssetData> try_read_or_warn(const AssetStore& store, std::string_view path) {
  try {
    return store.try_read(path);
  } catch (const std::exception& error) {
    warn_of_data(path, {}, error.what());
    return {};
  }
}

Files asset_files(const AssetStore& store) {
  Files files;
  // The const is cast away only to fit the untyped pointer; `store_of` puts it back.
  files.context = const_cast<AssetStore*>(&store);
  files.read = read;
  files.release = [](void*, u8* bytes) { std::free(bytes); };
  files.exists = exists;
  files.list = list;
  return files;
}

}  // namespace zq::data::defs
