// Panels: the gadgets of a screen, a dialog or a page of the side column.
#pragma once

#include <string>
#include <vector>

#include "game-files.h"

namespace fixture {

struct Gadget {
  std::string kind, name;
  int x = 0, y = 0, width = 0, height = 0;
  std::string text;
  std::vector<std::pair<std::string, std::string>> options;  // see content/panels

  std::string get(std::string_view key, std::string fallback = "") const;
  Gadget& with(std::string key, std::string value);
};

// The first gadget is the panel itself. Gives every button a key of its own.
std::string panel_text(std::vector<Gadget> gadgets);

Gadget gadget(std::string kind, std::string name, int x, int y, int width, int height, std::string text = "");

}  // namespace fixture
