// Inventory: the game content that a source or a managed folder holds, file by file, with digests.
//
// Everything in this library works on the caller's thread. What fails throws std::runtime_error with a sentence.
#pragma once

#include <atomic>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "assets/demo-release.h"

namespace kry::content {

using zq::u32;
using zq::u64;
using zq::u8;

struct Progress {
  std::string phase;  // "Verifying", "Copying" or "Copied"
  std::string item;
  u64 done = 0, total = 0;  // bytes of the item
};

struct Options {
  u64 max_archive_bytes = u64{4} << 30;
  u64 max_expanded_bytes = u64{64} << 30;  // of all files and entries together
  u32 max_files = 100'000;
  u32 max_depth = 8;    // of folders below the source
  u32 max_nesting = 3;  // of archives around an archive
  const std::atomic<bool>* cancel = nullptr;
  std::function<void(const Progress&)> progress{};
  zq::DemoRelease demo = zq::demo_1997();  // the one installer that is taken apart
};

// Both throw when the caller has cancelled.
void check_cancel(const Options& options);
void progress(const Options& options, std::string phase, std::string item, u64 done, u64 total);

struct Resource {
  std::string path;  // in its archive, in small letters
  u64 bytes = 0;
  std::string sha256;
};

namespace kind {
inline constexpr const char *archive = "archive", *loose = "loose", *music = "music";
inline constexpr const char *installer = "installer-container", *demo_installer = "demo-installer-container";
}  // namespace kind
inline constexpr const char* aiff_conversion = "aiff-pcm-to-wave";

struct File {
  std::filesystem::path source{};            // the outermost file on the disk
  u64 source_offset = 0, source_length = 0;  // the range of it that is meant; no length: all
  std::string conversion{};
  std::string source_sha256{};        // before the conversion, if there is one
  std::vector<std::string> nested{};  // the entries of archives that lead to it, outermost first
  std::string target{};               // its name in a managed folder
  std::string kind{};
  u64 bytes = 0;  // as it is imported
  std::string sha256{};
  std::vector<Resource> resources{};  // of an archive
};

struct Inventory {
  std::filesystem::path source;
  std::vector<File> files;       // by target
  std::vector<File> containers;  // only what is in them is imported
  std::vector<std::string> diagnostics;
  std::vector<std::string> errors;  // with any, the fingerprint can't be trusted
  std::string fingerprint;
  u64 bytes = 0;
  bool base_present = false, demo_present = false, campaigns_present = false;
  bool velmoran_present = false, sordane_present = false;
  bool revision_archive_present = false, music_present = false;
  bool installed = false;  // a managed folder: its fingerprint is of what decides how the game plays
};

}  // namespace kry::content
