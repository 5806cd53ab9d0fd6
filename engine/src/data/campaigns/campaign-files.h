// Campaign files: how campaigns reach the game's files, and lists of what a folder holds.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq {
class AssetStore;
}

namespace zq::data::campaign {

constexpr i32 folder_attribute = 16;

struct FindRecord {
  i32 attributes = 0;  // folder_attribute for a folder
  i32 time = 0;        // seconds since 1970
  i32 size = 0;
  std::string name;
};

// Hooks, each of which may be missing. `user` comes back as the first argument.
struct CampaignFiles {
  void* user = nullptr;
  i32 (*size)(void* user, const char* name) = nullptr;                            // below 0 when it is missing
  i32 (*read)(void* user, const char* name, u8* buffer, i32 capacity) = nullptr;  // bytes copied, below 0 on failure
  void (*list)(void* user, const char* folder, const char* extension, void (*found)(void* to, const char* name),
               void* to) = nullptr;
  const char* (*translation)(void* user, const char* text) = nullptr;  // null for none
  void (*message)(void* user, const char* text) = nullptr;             // why something failed
  const char* language_word = nullptr;                                 // a folder named with it is looked into first
  i32 (*count)(void* user, const char* pattern) = nullptr;
  void (*find)(void* user, const char* pattern, void (*found)(void* to, const FindRecord& record), void* to) = nullptr;
};

// Everything but messages.
CampaignFiles campaign_asset_files(const AssetStore& store);

bool campaign_file_exists(const CampaignFiles& files, const std::string& path);
std::optional<std::string> campaign_file_text(const CampaignFiles& files, const std::string& path);

// "folder-word/name.extension" when that file is there, else "folder/name.extension", which takes the place of the
// name's own extension. Empty for an empty name.
std::string build_variant_path(const CampaignFiles* files, std::string_view folder, std::string_view name,
                               std::string_view extension);

// --- Folder listings ---

constexpr std::size_t max_sorted_names = 3000;
constexpr std::size_t max_sorted_bytes = 96'000;  // with a zero byte after each name

enum class ListSort : u8 { none, newest_first };

struct DirectoryFind {
  void* context = nullptr;
  void (*find)(void* context, const char* pattern, void (*found)(void* to, const FindRecord& record),
               void* to) = nullptr;
};

// Leaves out what begins with a full stop. Longer lists than can be sorted stay as they were found.
std::vector<std::string> list_directory_entries(const DirectoryFind& find, const char* pattern, bool include_folders,
                                                bool strip_extensions, ListSort sort);

// Sorts names without regard to case and takes `paired` along, which is empty or as long. Folders, whose names begin
// with a backslash, stay in front. Keys, if there are any, decide instead of names. Too long lists stay as they are.
void sort_paired_lists(std::vector<std::string>& names, std::vector<std::string>* paired = nullptr,
                       const std::vector<i32>* keys = nullptr);

}  // namespace zq::data::campaign
