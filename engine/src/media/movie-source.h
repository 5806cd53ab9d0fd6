// Movie source: one movie as a row of pictures with their sound, whatever kind of file it comes from.
#pragma once

#include <array>
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "media/movie-info.h"

namespace zq::media {

struct MovieFrame {
  std::vector<u8> picture;  // red, green, blue, as stored
  std::vector<i16> sound;   // goes on where that of the last frame ended, up to `sound_ahead_ns` after the picture
  u64 time_ns = 0;          // since the movie began
  u64 chunks = 0;           // pieces of the file in it
  std::array<u8, 3> border{};
  bool end = false;  // no picture any more, maybe sound
};

class MovieSource {
 public:
  virtual ~MovieSource() = default;
  virtual bool rewind(std::string& error) = 0;  // called before each play
  virtual bool next(MovieFrame& frame, std::string& error) = 0;

  MovieInfo info;
  u32 shown_height = 0;     // rows on the screen
  bool interlaced = false;  // every other row is missing in the pictures
};

// Null with the reason in `error`.
std::unique_ptr<MovieSource> open_smacker_movie(const std::filesystem::path& path, const PlayerLimits& limits,
                                                std::string& error);
std::unique_ptr<MovieSource> open_native_movie(const std::filesystem::path& path, const PlayerLimits& limits,
                                               std::string& error);

}  // namespace zq::media
