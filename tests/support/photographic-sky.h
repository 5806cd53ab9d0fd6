// Photographic sky: the files of a small one, green above the horizon and red below, for a folder of visuals.
// The fixture game has none, since it would hang over every planet.
#pragma once

#include "support/folder-tree.h"

namespace zq::test {

inline Tree photographic_sky() {
  constexpr int width = 64, height = 32;
  const std::string one{"\0\x3C", 2}, none(2, '\0');  // as half floats
  std::string pixels;
  for (int k = 0; k < width * height; ++k) pixels += (k / width < height / 2 ? none + one : one + none) + none + one;
  return {{"sky.half", pixels},
          {"environment.tdf",
           "[environment]{version=1;intensity=1;yaw-degrees=0;"
           "visible=sky.half;visible-width=64;visible-height=32;visible-restore=1;"
           "lighting=sky.half;lighting-width=64;lighting-height=32;lighting-restore=1;"
           "sun-x=0.6;sun-y=0.8;sun-z=0;sun-r=3;sun-g=3;sun-b=3;}"}};
}

}  // namespace zq::test
