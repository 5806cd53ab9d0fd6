// Saved games: which there are, and what each is about before it is loaded.
#pragma once

#include <optional>
#include <span>

#include "data/match-rules.h"
#include "ui/frontend/named-files.h"

namespace zq::ui::frontend {

inline constexpr std::string_view saved_game_ending = "SAV";

enum class SavedGameKind : i32 { none, campaign, skirmish };

struct SavedGame {
  NamedFile file;
  std::string title;
  SavedGameKind kind = SavedGameKind::none;
  std::string campaign;  // empty for a skirmish
  std::string mission;   // or the map
  i32 players = 0, side = 0, difficulty = 0;
  u32 time = 0;  // ticks
};

// Those that can be read, newest first.
std::vector<SavedGame> list_saved_games(const SaveRoots& roots);

std::string savegame_format_time(u32 ticks);  // hours, minutes and seconds
std::string saved_game_kind_text(const SavedGame& game);
std::string saved_game_difficulty_text(const SavedGame& game, const data::match_rules::AiDifficultyNames& names);

}  // namespace zq::ui::frontend
