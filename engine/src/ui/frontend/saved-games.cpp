/*
 * Tells what saved games are about from their summaries, chooses the file for a new one and words
 * the details for display. The list and the choice of a file both rest on read_summary, which
 * opens a file as a bank and gives nothing when the summary or its title is missing. The radar
 * picture is written and read under the same blob name, so its layout has to agree on both sides.
 */
#include "ui/frontend/saved-games.h"

#include <array>
#include <cstdio>

#include "base/ascii.h"
#include "base/measures.h"
#include "data/persist/bank-image.h"
#include "data/persist/bank.h"
#include "present/pictures/surface-rows.h"
#include "saves/saved-game.h"

namespace zq::ui::frontend {
namespace {

namespace persist = data::persist;

constexpr char radar_name[] = "Radar Image";
constexpr std::size_t radar_header = 8;
constexpr u32 greatest_radar = 1024;  // on each side

// A missing or unusable picture gives an empty radar, and the game is listed all the same.
SavedRadar load_radar(const persist::Bank& bank) {
  const auto bytes = persist::bank_find_blob(bank, radar_name);
  if (!bytes) return {};
  present::MemoryReader reader{bytes->data(), bytes->size()};
  present::SurfaceBuffer picture;
  if (!read_surface_rows(memory_reader_stream(reader), picture)) return {};
  // As unsigned numbers, negative sizes become huge and fail the upper limit too. That limit also
  // keeps the sizes within the u16 fields.
  const auto width = static_cast<u32>(picture.surface.width), height = static_cast<u32>(picture.surface.height);
  if (width > greatest_radar || height > greatest_radar || width < 2 || height < 2) return {};
  return {static_cast<u16>(width),
          static_cast<u16>(height),
          {picture.storage.begin(), picture.storage.begin() + width * height}};
}

std::optional<SavedGame> read_summary(NamedFile file) {
  persist::Bank bank;
  if (!persist::bank_read_file(bank, file.path, {persist::saved_game_description, "Summary"}).empty()) return {};
  if (!persist::bank_select_account(bank, "Summary")) return {};
  const auto title = persist::bank_get_text(bank, "Description");
  // The title is the one field that a summary must have; the others fall back to zero or empty
  // text.
  if (!title) return {};
  SavedGame game;
  game.file = std::move(file);
  game.title = *title;
  // A number without a named kind is kept as it is, and is then read like a skirmish, by its map.
  game.kind = static_cast<SavedGameKind>(persist::bank_get_int(bank, "Gametype", 0));
  const bool in_campaign = game.kind == SavedGameKind::campaign;
  if (in_campaign) game.campaign = persist::bank_get_text(bank, "Campaign").value_or("");
  game.mission = persist::bank_get_text(bank, in_campaign ? "Mission" : "Map").value_or("");
  game.players = persist::bank_get_int(bank, "Players", 0);
  game.side = persist::bank_get_int(bank, "Side", 0);
  game.difficulty = persist::bank_get_int(bank, "Difficulty", 0);
  game.time = static_cast<u32>(persist::bank_get_int(bank, "Game Time", 0));
  game.between_missions = persist::bank_get_int(bank, "BetweenMissions", 0) != 0;
  game.radar = load_radar(bank);
  return game;
}

}  // namespace

std::vector<SavedGame> savegame_build_list(const SaveRoots& roots) {
  std::vector<SavedGame> games;
  for (NamedFile& file : list_named_files(roots, saved_game_ending)) {
    if (auto game = read_summary(std::move(file))) games.push_back(std::move(*game));
  }
  return games;
}

// For "Hill" the names tried are "Hill", "Hill.SAV", "Hill 2.SAV" and so on. With the ending
// written out, a dot within the title no longer counts as the start of one. The search ends at a
// path with no readable summary, as when no file is there, or with the same title.
std::filesystem::path saved_game_path(const SaveRoots& roots, std::string_view title, std::string_view name) {
  std::filesystem::path path = named_file_path(roots, name, saved_game_ending);
  const std::string ending = "." + std::string{saved_game_ending};
  for (int number = 1; !path.empty(); ++number) {
    const auto kept = read_summary({path, {}});
    if (!kept || base::same_letters(kept->title, title)) break;
    const std::string more = number == 1 ? "" : " " + std::to_string(number);
    path = named_file_path(roots, std::string{name} + more + ending, saved_game_ending);
  }
  return path;
}

void write_saved_radar(persist::Bank& bank, const SavedRadar& radar) {
  // Width goes into bytes 0 and 1 and height into 4 and 5, low byte first; the rest of the header
  // stays zero. A width of 300 gives 44 and 1.
  std::vector<u8> bytes(radar_header);
  for (std::size_t i = 0; i < 2; ++i) {
    bytes[i] = static_cast<u8>(radar.width >> (8 * i));
    bytes[4 + i] = static_cast<u8>(radar.height >> (8 * i));
  }
  bytes.insert(bytes.end(), radar.pixels.begin(), radar.pixels.end());
  persist::bank_put_blob(bank, radar_name, bytes);
}

std::string savegame_format_time(u32 ticks) {
  // Parts of a second are dropped. 3725 seconds give "01:02:05"; hours aren't wrapped, so from 100
  // on they take more digits.
  const u32 seconds = ticks / ticks_a_second;
  char text[24];
  std::snprintf(text, sizeof text, "%02u:%02u:%02u", seconds / 3600, seconds / 60 % 60, seconds % 60);
  return text;
}

std::string saved_game_kind_text(const SavedGame& game) {
  // A summary without a number of players also ends here, since it is read as 0.
  if (game.players == 0) return "???";
  return game.kind == SavedGameKind::campaign ? "Single" : "Skirmish (" + std::to_string(game.players) + " players)";
}

std::string saved_game_difficulty_text(const SavedGame& game, const data::match_rules::AiDifficultyNames& names) {
  constexpr std::array<const char*, 3> labels{"Easy", "Medium", "Hard"};
  if (game.difficulty < 0 || game.difficulty > 2) return {};
  // The difficulty picks an entry of the table, and that entry picks the label, so both are
  // checked.
  const std::size_t label = names.names[game.difficulty];
  return label < labels.size() ? labels[label] : "";
}

}  // namespace zq::ui::frontend
