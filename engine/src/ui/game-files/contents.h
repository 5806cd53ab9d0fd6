// Contents of the game-files screen: the words, pictures and buttons of its rows, problems, sheets and banners.
#pragma once

#include "ui/game-files/screen-model.h"
#include "ui/game-files/sheet-layout.h"

namespace zq::ui::game_files {

struct Action {
  std::string label;
  Control control;
  Request request = Request::none;  // for those that just ask the program for something
  ItemRole role = ItemRole::secondary_button;
  Glyph glyph = Glyph::none;
  bool enabled = true;
  f32 glyph_size = 0;  // points; 0: that of the text
};

struct ProblemContent {
  std::string title;
  std::vector<std::string> paragraphs;
  Glyph glyph = Glyph::warning;
  Colour colour = colour::amber;
  std::vector<Action> actions;
};
ProblemContent problem_content(const Model& model);

struct SheetRow {
  std::string name, reason, size;
};
struct SheetContent {
  std::string title;
  std::vector<std::string> paragraphs;
  std::vector<SheetRow> rows;
  std::vector<std::string> details, warnings, notes;
  std::vector<Action> actions;
};
SheetContent sheet_content(const Model& model);

struct BannerContent {
  std::string text;  // empty: there is none
  Glyph glyph = Glyph::info;
  Colour colour = colour::green;
  std::vector<Action> actions;
};
BannerContent banner_content(const Model& model);
bool change_waits(const Model& model);  // for the next start

// --- The words of a part's row ---

std::string part_kind_name(PartKind kind);
std::string part_name(const PartRow& row, bool say_mod);  // "Mod: Winter"
bool part_refused(const PartRow& row);
std::string part_detail(const Model& model, const PartRow& row);
std::string part_hint(const Model& model, const PartRow& row, bool short_form);
std::string part_size(const PartRow& row);

}  // namespace zq::ui::game_files
