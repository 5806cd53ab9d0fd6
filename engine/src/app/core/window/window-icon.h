// Window icon: the program's own picture, which it carries with it.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq::app {

struct WindowIcon {
  u32 width = 0, height = 0;
  std::vector<u8> pixels;  // red, green, blue and how opaque
};

std::span<const u8> window_icon_png();
bool decode_window_icon(std::span<const u8> png, WindowIcon& icon, std::string& error);
WindowIcon visible_part(const WindowIcon& icon);  // without the transparent border; empty when nothing is visible

}  // namespace zq::app
