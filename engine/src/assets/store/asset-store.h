// Asset store: the game's files by name, from loose folders first, then from the mounted archives.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "assets/archive/hpi-archive.h"
#include "base/numbers.h"

namespace zq {

struct ResourceFile;

// Hooks that hear of every look-up; each may be null. `context` comes back as the first argument.
struct LookupObserver {
  using Path = std::filesystem::path;
  void* context = nullptr;
  void (*on_lookup)(void* context, std::string_view name) = nullptr;
  void (*on_found)(void* context, std::string_view name, const Path& source, bool from_archive) = nullptr;
  void (*on_loose_file)(void* context, std::string_view name, const Path& file) = nullptr;
  void (*on_mount)(void* context, const Path& archive) = nullptr;
  void (*on_missing)(void* context, std::string_view name) = nullptr;
};

struct AssetData {
  std::vector<u8> bytes;
  std::filesystem::path path;  // of the loose file or of the archive
  bool archived = false;
};

// Which archives of a game folder are mounted; those named first win over the others.
struct DiscoveryPlan {
  std::string revision_archive = "rev31.GP3";
  std::string expansion_pattern = "*.VMX";
  std::string unit_pattern = "*.UFO";
  std::string main_pattern = "*.HPI";
  i32 main_limit = 10;  // new mounts by `main_pattern`; 0 for all
  std::string extra_pattern = "*.hpi";
  bool extra_in_roots = false;  // also the rest of the game folder, last
};

// Neither mounted now nor before: it failed.
struct DiscoveredArchive {
  std::filesystem::path path;
  bool mounted = false;
  std::string error;
  bool already_mounted = false;
};

// Where a search begins: before 0 with the loose folders, else with the mount of that number.
struct FindScope {
  i32 start = -1;
  bool onward = true;  // through all later sources too
};

struct FoundEntry {
  std::string name;
  bool directory = false;
  u32 size = 0;
  i32 source = -1;  // -1: loose; else the number of the mount
};

inline constexpr u64 remembered_loose_entries = 16384;  // as many as a store of a whole game should keep in mind

// Several threads may read at once, as long as none changes roots or mounts.
// Names use "/" or "\" and ignore case. Invalid ones throw, as does damaged data.
class AssetStore {
 public:
  static constexpr u8 shadowed = 2;
  struct Mount {
    std::filesystem::path path;
    std::string key;  // the same for all ways to name the file
    HpiArchive archive;
    std::vector<u8> node_flags = {};  // `shadowed` where a loose file hides the node
  };

  // `entry_limit`: how many entries of loose folders may be remembered.
  AssetStore(const std::filesystem::path& folder, u64 entry_limit);
  AssetStore(const std::vector<std::filesystem::path>& folders, u64 entry_limit);  // the first one wins
  AssetStore(AssetStore&&) noexcept;
  AssetStore& operator=(AssetStore&&) noexcept;
  ~AssetStore();

  void observe_lookups(const LookupObserver& observer);
  void note_lookup(std::string_view name) const;

  // Whole files.
  AssetData read(std::string_view name) const;  // throws when there is none
  std::optional<AssetData> try_read(std::string_view name) const;
  AssetData read_without(std::string_view name, const std::filesystem::path& mount) const;  // as if it weren't mounted
  std::optional<std::vector<u8>> load_file_contents(std::string_view name) const;           // also none when empty
  using Progress = void (*)(void* context, u8 percent);
  std::vector<u8> load_with_progress(std::string_view name, Progress progress, void* context) const;

  u32 file_size(std::string_view name) const;  // 0 when there is none
  bool read_chunk(std::string_view name, u32 offset, std::span<u8> output) const;
  // The archive that supplies the name; nothing when a loose file does.
  std::optional<std::filesystem::path> providing_archive(std::string_view name) const;

  // Files read piece by piece. Close them before the mounts change.
  static constexpr u32 end_of_file = UINT32_MAX;
  static constexpr u32 read_failed = UINT32_MAX;
  struct Closer {
    void operator()(ResourceFile* file) const { close(file); }
  };
  using OpenFile = std::unique_ptr<ResourceFile, Closer>;
  OpenFile open(std::string_view name) const;  // null when there is none
  static u32 length(const ResourceFile& file);
  static u32 tell(ResourceFile& file);
  static i32 seek(ResourceFile& file, u32 position);  // -1 on failure
  static u32 read(ResourceFile& file, std::span<u8> output);
  static bool archived(const ResourceFile& file);
  static void close(ResourceFile* file);  // only for one that was released from its `OpenFile`

  // Searches in the manner of a folder search: "units/*.fbi". Every source that has an entry gives it.
  std::vector<FoundEntry> find(std::string_view pattern, FindScope scope = {}) const;
  std::vector<std::string> scan_recursive(std::string_view folder, std::string_view pattern,
                                          FindScope scope = {}) const;
  u64 count_entries(std::string_view pattern, bool only_folders) const;

  // Normalized names of the files below a folder that end in `ending`, each once.
  std::vector<std::string> list_effective(std::string_view folder, std::string_view ending) const;  // sorted
  std::vector<std::string> list_effective_in_mount_order(std::string_view folder, std::string_view ending) const;
  std::vector<std::string> list_effective_recursive(std::string_view folder, std::string_view ending) const;

  // Loose folders.
  // Files of `folder` that match one of the patterns are found before everything else.
  void prepend_loose_overlay(const std::filesystem::path& folder, std::span<const std::string_view> patterns);
  std::span<const std::filesystem::path> loose_roots() const { return roots_; }
  std::optional<std::filesystem::path> loose_path(std::string_view name) const;
  std::optional<std::filesystem::path> loose_file(std::string_view name) const;  // tells the observer
  bool loose_index_enabled() const;

  // Archives.
  std::vector<DiscoveredArchive> discover(const DiscoveryPlan& plan, std::span<const std::filesystem::path> extra);
  std::vector<DiscoveredArchive> discover(std::string_view revision, std::span<const std::filesystem::path> extra);
  bool is_mounted(const std::filesystem::path& path) const;
  bool try_mount(const std::filesystem::path& path, std::string* error = nullptr);
  void mount(const std::filesystem::path& path);  // throws when it can't be
  void drop_vanished_mounts();
  std::span<const std::filesystem::path> mount_paths() const { return mounted_paths_; }
  const HpiArchive& mounted(u64 index) const { return mounts_.at(index).archive; }

 private:
  struct LooseIndex;
  using Filter = std::optional<std::vector<std::string>>;  // none: every name
  struct ArchivedNode {
    const Mount* mount = nullptr;
    u32 node = 0;
  };

  bool loose_allowed(u64 root, std::string_view name) const;
  bool loose_directory_allowed(u64 root, std::string_view folder) const;
  std::optional<std::filesystem::path> loose_path_in(u64 root, std::string_view name) const;
  std::optional<std::filesystem::path> loose_path_listed_in(u64 root, std::string_view name) const;
  // Which archived files loose ones hide. Also forgets what the loose index knew.
  void mark_loose_shadows();
  struct ShadowWalk;

  std::optional<ArchivedNode> archived_node(std::string_view name,
                                            const std::filesystem::path* skipped = nullptr) const;
  std::optional<AssetData> try_read_skipping(std::string_view name, const std::filesystem::path* skipped) const;
  AssetData read_skipping(std::string_view name, const std::filesystem::path* skipped) const;

  void find_in_mounts(std::vector<FoundEntry>& found, std::string_view folder, std::string_view pattern,
                      FindScope scope) const;
  std::vector<std::string> list_resources(std::string_view folder, std::string_view ending, bool recursive) const;

  std::vector<std::filesystem::path> roots_;
  std::vector<Filter> root_filters_;
  LookupObserver observer_;
  std::vector<Mount> mounts_;
  std::vector<std::filesystem::path> mounted_paths_;
  std::unique_ptr<LooseIndex> loose_index_;
};

// An archive that no store has mounted.
base::bytes::Decoded<HpiArchive> open_hpi_file(const std::filesystem::path& path);

// Answers how much was written: -1 when the file can't be opened, 0 when writing fails.
i32 write_loose_file(const std::filesystem::path& path, std::span<const u8> bytes);

// With its missing parents. False when there was nothing to create, or when it can't be.
bool create_directory_path(const std::filesystem::path& path);

}  // namespace zq
