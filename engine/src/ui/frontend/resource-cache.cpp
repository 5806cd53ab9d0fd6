/*
 * Loads the picture behind a screen by name and makes it the current one, keeping recent ones in a
 * small cache. `load_resource_palette` asks the cache first, loads on a miss, and then passes the
 * handle to the host's panel or stores it in `current`. The cache is ordered by use: hits and new
 * entries move to the front, and the last entry makes room.
 */
#include "ui/frontend/resource-cache.h"

#include <algorithm>

#include "data/campaigns/campaign-files.h"

namespace zq::ui::frontend {
namespace {

constexpr i32 uncached_mode = 6;
constexpr std::size_t most_name = 31, most_path = 255;

void release(ResourceCache::Entry& entry, const ResourceHost& host) {
  if (entry.handle && host.release) host.release(host.user, entry.handle);
  entry = {};
}

// Null when the picture isn't there, or couldn't be loaded the last time.
ResourceCache::Entry* find(ResourceCache& cache, const std::string& name) {
  const auto begin = cache.entries.begin();
  const auto found = std::find_if(begin, cache.entries.end(), [&](const ResourceCache::Entry& entry) {
    // The palette marks a slot as used, since a failed load is stored too, with handle 0.
    return entry.palette && entry.name == name;
  });
  if (found == cache.entries.end()) return nullptr;
  // Moves the hit to the front and shifts the ones before it back by one, keeping their order.
  std::rotate(begin, found, found + 1);
  return begin->handle ? &*begin : nullptr;
}

void add(ResourceCache& cache, const ResourceHost& host, ResourceCache::Entry entry) {
  // The last slot is released before it is rotated to the front, where the new entry then
  // overwrites an empty one.
  release(cache.entries.back(), host);
  std::rotate(cache.entries.begin(), cache.entries.end() - 1, cache.entries.end());
  cache.entries.front() = std::move(entry);
}

}  // namespace

// Not called by the engine.
void resource_cache_free(ResourceCache& cache, const ResourceHost& host) {
  for (ResourceCache::Entry& entry : cache.entries) release(entry, host);
}

u32 load_named_bitmap(const ResourceHost& host, const std::string& name, PaletteBytes& palette) {
  const std::string path =
      data::campaign::build_variant_path(host.campaign_files, "bitmaps", name, "PCX").substr(0, most_path);
  const u32 handle = host.load ? host.load(host.user, path.c_str(), palette) : 0;
  if (!handle && host.report_missing) host.report_missing(host.user, path.c_str());
  return handle;
}

bool load_resource_palette(ResourceCache& cache, CurrentBackground& current, const ResourceHost& host, const char* name,
                           PaletteLoad what) {
  // Runs before `app_mode` is read below, and gets `current` to change.
  if (what.notify && host.before_load) host.before_load(current, host, name);
  u32 handle = 0;
  PaletteBytes uncached{};
  const PaletteBytes* palette = nullptr;
  if (name) {
    if (const ResourceCache::Entry* entry = find(cache, name)) {
      handle = entry->handle;
      palette = entry->palette.get();
    } else {
      handle = load_named_bitmap(host, name, uncached);
      palette = &uncached;
      // In this mode the cache is still searched, but new pictures aren't added and push nothing
      // out.
      if (current.app_mode != uncached_mode) {
        add(cache, host, {handle, std::make_unique<PaletteBytes>(uncached), std::string{name}.substr(0, most_name)});
      }
    }
  }
  // The answer is false here even when the picture was loaded.
  if (what.cache_only) return false;
  if (host.panel_shown && host.panel_shown(host.user)) {
    if (host.use) host.use(host.user, handle);
    if (what.apply_palette && palette && host.apply_palette) host.apply_palette(host.user, *palette);
  } else {
    current.handle = handle;
  }
  // Having no name counts as success and empties `current.name`, while a failed load keeps the
  // previous name.
  if (name && !handle) return false;
  current.name = std::string{name ? name : ""}.substr(0, most_path);
  return true;
}

}  // namespace zq::ui::frontend
