// Whole pictures as files: PCX for the game, PNG for people.
#pragma once

#include "paint/palette.h"

namespace fixture {

Bytes pcx_file(const Sprite& picture);
Bytes png_file(const Canvas& picture);  // red, green, blue

}  // namespace fixture
