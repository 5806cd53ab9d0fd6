// Resource cache: the last ten pictures that stood behind screens, with their colours.
#pragma once

#include <array>
#include <memory>
#include <string>

#include "base/numbers.h"

namespace zq::data::campaign {
struct CampaignFiles;
}

namespace zq::ui::frontend {

using PaletteBytes = std::array<u8, 1024>;

// The picture behind the screen, as the game's record keeps it for the match.
struct CurrentBackground {
  i32 app_mode = 0;
  u32 handle = 0;
  std::string name;  // at most 255 characters
};

// Keeps and draws the pictures. Every slot may be empty.
struct ResourceHost {
  void* user = nullptr;
  void (*before_load)(CurrentBackground& current, const ResourceHost& host, const char* name) = nullptr;
  u32 (*load)(void* user, const char* path, PaletteBytes& palette) = nullptr;  // 0 when it can't be loaded
  void (*release)(void* user, u32 handle) = nullptr;
  void (*report_missing)(void* user, const char* path) = nullptr;
  bool (*panel_shown)(void* user) = nullptr;  // a panel is there and draws the picture itself
  void (*use)(void* user, u32 handle) = nullptr;
  void (*apply_palette)(void* user, const PaletteBytes& palette) = nullptr;
  const data::campaign::CampaignFiles* campaign_files = nullptr;
};

struct ResourceCache {
  struct Entry {
    u32 handle = 0;
    std::unique_ptr<PaletteBytes> palette;
    std::string name;  // at most 31 characters
  };
  std::array<Entry, 10> entries;  // the last used first
};

void resource_cache_free(ResourceCache& cache, const ResourceHost& host);

u32 load_named_bitmap(const ResourceHost& host, const std::string& name, PaletteBytes& palette);

struct PaletteLoad {
  bool notify = false;         // tells `before_load`
  bool apply_palette = false;  // hands the colours to the host
  bool cache_only = false;     // loads and shows nothing
};
// Makes a picture the current one; no name makes it none. False when it can't be loaded.
bool load_resource_palette(ResourceCache& cache, CurrentBackground& current, const ResourceHost& host, const char* name,
                           PaletteLoad what);

}  // namespace zq::ui::frontend
