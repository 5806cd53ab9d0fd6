// Sprite archives: named sequences of frames, raw, line-compressed or made of layers.
#pragma once

#include <string>
#include <vector>

#include "paint/palette.h"

namespace fixture {

enum class Stored : std::uint8_t { automatic, raw, compressed };

struct GafFrame {
  Sprite sprite;                      // with layers: only the size and origin count
  int duration = 3;                   // ticks of 1/30 s
  Stored stored = Stored::automatic;  // automatic: compressed when something of it is transparent
  std::vector<Sprite> layers;
};

struct GafSequence {
  std::string name;
  std::vector<GafFrame> frames;
  bool wraps = true;
};

Bytes gaf_file(const std::vector<GafSequence>& sequences);

// One sequence of plain sprites.
GafSequence sequence(std::string name, std::vector<Sprite> sprites, int duration = 3);

}  // namespace fixture
