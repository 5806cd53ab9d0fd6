// Help lines: what keys and mouse do, as the help pages tell it.
#pragma once

#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq {
class AssetStore;
}

namespace zq::ui::frontend_dialogs {

struct HelpLine {
  std::string key, description;
};

// Pages are numbered from 0. The game's own lines, when it has a help file, else those of this program.
std::vector<HelpLine> help_lines(const AssetStore& assets, i32 page);

}  // namespace zq::ui::frontend_dialogs
