// Smacker movies, written without loss from pictures in palette colours, with sound if there is any.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace fixture {

struct MovieTrack {
  int rate = 22'050, channels = 1, bits = 16;  // 1 or 2 channels, 8 or 16 bits
  bool compressed = true;
  std::vector<std::int16_t> samples;  // of the whole movie, channel after channel; 8 bits keep the upper half
};

struct Movie {
  using Palette = std::array<std::array<std::uint8_t, 3>, 256>;  // red, green, blue; the lowest two bits are lost

  int width = 0, height = 0;                      // multiples of 4
  int frame_milliseconds = 40;                    // 0: as fast as they come
  std::uint32_t flags = 0;                        // 2 interlaced, 4 doubled in height
  std::vector<Palette> palettes;                  // one, or one for each frame
  std::vector<std::vector<std::uint8_t>> frames;  // width x height
  std::vector<MovieTrack> tracks;                 // at most 7
};

std::vector<std::uint8_t> smacker_movie(const Movie& movie);

}  // namespace fixture
