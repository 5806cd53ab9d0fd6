// Step columns: what each step of the game-files screen shows.
#pragma once

#include "ui/game-files/screen-writer.h"

namespace zq::ui::game_files {

Column step_column(const ScreenWriter& writer);

// --- Adding the files ---

Column first_run_column(const ScreenWriter& writer);
Column looking_column(const ScreenWriter& writer);
Column nested_offer_column(const ScreenWriter& writer);
Column already_there_column(const ScreenWriter& writer);

// --- Copying them ---

Column ready_to_copy_column(const ScreenWriter& writer);
Column copying_column(const ScreenWriter& writer);
Column checking_column(const ScreenWriter& writer);

// --- When they are there ---

Column ready_to_play_column(const ScreenWriter& writer);
Column problem_column(const ScreenWriter& writer);
Column manage_column(const ScreenWriter& writer);

// --- Shared ---

Action action(std::string_view label, ControlKind kind, ItemRole role = ItemRole::secondary_button,
              Glyph glyph = Glyph::none, bool enabled = true);
std::string chosen_folder(const Model& model);  // or "the folder you chose"
std::string free_text(const Model& model);      // empty when unknown

// The upper end of a card: a line, and a button to end what goes on. Answers where the line may go on.
struct LineEnd {
  i32 next = 0, end = 0, middle = 0;
};
LineEnd add_status(const ScreenWriter& writer, Block& block, std::string_view status, const Action& button);
Rect add_bar(const ScreenWriter& writer, Block& block, ItemRole role);

}  // namespace zq::ui::game_files
