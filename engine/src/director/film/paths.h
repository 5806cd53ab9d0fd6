// Paths: the names of all that a render writes.
#pragma once

#include <filesystem>
#include <string>

#include "base/numbers.h"

namespace zq::app {

struct DirectorPaths {
  std::filesystem::path directory;
  std::string stem;  // UTF-8; every file's name begins with it
};

std::filesystem::path chunk_video_only_path(const DirectorPaths&, u32 chunk);  // match-007.video.mp4
std::filesystem::path chunk_video_path(const DirectorPaths&, u32 chunk);       // match-007.mp4
std::filesystem::path chunk_audio_path(const DirectorPaths&, u32 chunk);       // match-007.wav
std::filesystem::path chunk_manifest_path(const DirectorPaths&, u32 chunk);    // match-007.frames
std::filesystem::path joined_audio_path(const DirectorPaths&);                 // match.wav
std::filesystem::path joined_video_path(const DirectorPaths&);                 // match.mp4
std::filesystem::path run_manifest_path(const DirectorPaths&);                 // match.manifest
std::filesystem::path concat_list_path(const DirectorPaths&);                  // match.concat.txt
std::filesystem::path still_path(const DirectorPaths&, u64 frame);             // match-still-000042.png

}  // namespace zq::app
