// Native movie decoder: movies in common containers (.mp4, .mov, .m4v), decoded by the platform's reader.
#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq::media {

struct PlayerLimits;
struct MovieInfo;

struct NativeFrame {
  std::vector<u8> picture;  // width x height x 3: red, green, blue
  std::vector<i16> sound;   // channel after channel; a second ahead of the picture, without gaps
  u64 time_ns = 0;          // from the first frame
  u64 chunks = 0;           // pieces of the file that were read for it
  bool end = false;         // there is no further picture, only the last sound
};

struct NativeMovieDecoder {
  // Null with the reason in `error`.
  static std::unique_ptr<NativeMovieDecoder> open(const std::filesystem::path& path, const PlayerLimits& limits,
                                                  std::string& error);
  virtual ~NativeMovieDecoder() = default;
  virtual const MovieInfo& info() const = 0;
  virtual bool read_frame(NativeFrame& frame, std::string& error) = 0;  // true at the end too
};

}  // namespace zq::media
