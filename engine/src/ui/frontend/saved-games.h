// Saved games: which there are, and what each is about before it is loaded.
#pragma once

#include "data/match-rules-view.h"
#include "ui/frontend/named-files.h"

namespace zq::data::persist {
struct Bank;
}

namespace zq::ui::frontend {

inline constexpr std::string_view saved_game_ending = "SAV";

enum class SavedGameKind : i32 { none, campaign, skirmish };

// What the player knew of the map, in the colours of the interface; empty when the game keeps none.
struct SavedRadar {
  u16 width = 0, height = 0;
  std::vector<u8> pixels;
};

struct SavedGame {
  NamedFile file;
  std::string title;
  SavedGameKind kind = SavedGameKind::none;
  std::string campaign;  // empty for a skirmish
  std::string mission;   // or the map
  i32 players = 0, side = 0, difficulty = 0;
  u32 time = 0;                   // ticks
  bool between_missions = false;  // `mission` is the one to come
  SavedRadar radar;
};

// Those that can be read, newest first.
std::vector<SavedGame> savegame_build_list(const SaveRoots& roots);

// Where a game of this title goes: over the one of the same title, but never over another. "Hill 1.5" and "Hill 1.6"
// would share a file if what follows the last dot were always an ending. Empty for a title that isn't allowed.
// `name` is the title in UTF-8.
std::filesystem::path saved_game_path(const SaveRoots& roots, std::string_view title, std::string_view name);

void write_saved_radar(data::persist::Bank& bank, const SavedRadar& radar);  // to the selected summary

std::string savegame_format_time(u32 ticks);  // hours, minutes and seconds
std::string saved_game_kind_text(const SavedGame& game);
std::string saved_game_difficulty_text(const SavedGame& game, const data::match_rules::AiDifficultyNames& names);

}  // namespace zq::ui::frontend
