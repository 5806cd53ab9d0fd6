// Mods page: the mods that can be played, in their order, and the question before another one is.
#pragma once

#include <string>
#include <vector>

#include "ui/engine-settings/dialog/hints.h"
#include "ui/engine-settings/dialog/rows.h"

namespace zq::ui::engine_settings {

struct ModRow {
  i32 mod = question_without_mod;  // in the offer; else the game without a mod
  bool playing = false;
};
// What is played comes first, the game without a mod next, then the others by name.
std::vector<ModRow> mod_rows(const Dialog& dialog);

struct ModRowText {
  std::string name, version, description;
  bool has_profile = true;
  const ModDetails* details = nullptr;
};
ModRowText mod_row_text(const Dialog& dialog, i32 mod);
bool offers_roll_back(const Dialog& dialog, i32 mod);

void place_mod_rows(const Dialog& dialog, ScrolledRows& placed);
SourceRect roll_back_button(const Row& row);
// Controls behind those of the rows.
i32 mods_folder_control(const ScrolledRows& rows);
i32 roll_back_control(const ScrolledRows& rows, std::size_t row);
std::optional<std::size_t> roll_back_row(const ScrolledRows& rows, i32 control);

// Why no other mod can be chosen now. Empty when one can.
std::vector<std::string> mods_lock_lines(const Dialog& dialog, const TextWidth& measure);

// --- The question ---

// Each answers whether it asks.
bool ask_to_roll_back(Dialog& dialog, const ScrolledRows& rows, std::size_t row);
bool ask_to_switch(Dialog& dialog, const ScrolledRows& rows, i32 control);

SourceRect question_no_rect(const Dialog& dialog);
SourceRect question_yes_rect(const Dialog& dialog);
std::string question_version_text(const Dialog& dialog, const ModRowText& row);
struct QuestionLines {
  std::vector<std::string> lines;
  std::size_t warnings = 0;  // the last ones
};
QuestionLines question_text_lines(const Dialog& dialog, const TextWidth& measure);

// --- Texts in a limited width ---

std::string cut_text(std::string_view text, i32 width, const TextWidth& measure);
// Words that are too long are cut.
std::vector<std::string> wrap_text(std::string_view text, i32 width, const TextWidth& measure);

struct Filling {
  std::string_view name, value;
};
// "{name}" becomes the value of that name. The template is translated first.
std::string filled(std::string_view text, std::span<const Filling> fillings);

}  // namespace zq::ui::engine_settings
