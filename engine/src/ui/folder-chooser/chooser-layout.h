// Chooser layout: where everything of the folder chooser stands in a window of any size.
#pragma once

#include "ui/folder-chooser/chooser-model.h"

namespace zq::ui::folder_chooser {

Layout lay_out(const Model& model, const UiState& state, const game_files::Viewport& viewport,
               const game_files::TextMeasure& measure);

}  // namespace zq::ui::folder_chooser
