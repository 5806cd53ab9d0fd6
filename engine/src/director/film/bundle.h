// Bundle: a script and the recording that it films in one ZIP archive. Faults throw std::runtime_error.
#pragma once

#include <filesystem>

#include "assets/zip/zip.h"

namespace zq::app {

constexpr std::string_view script_extension = ".zqscript", bundle_extension = ".zqmovie";
constexpr u64 largest_recording = u64{1} << 30;  // bytes, loose or in a bundle

// The archive's bytes stay with the caller.
struct Bundle {
  std::string script_name;
  std::vector<u8> script;
  formats::zip::CentralDirectory directory;
};

Bundle read_bundle(std::span<const u8> archive);
std::vector<u8> read_bundle_entry(std::span<const u8> archive, const Bundle& bundle, const std::string& key);
std::vector<u8> write_bundle(const std::string& script_name, std::span<const u8> script,
                             const std::string& recording_name, std::span<const u8> recording);

// How a loose script names its recording: from its own folder where it lies in or below that, else in full.
std::string script_recording_key(const std::filesystem::path& recording, const std::filesystem::path& script);

}  // namespace zq::app
