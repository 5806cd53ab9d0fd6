// Import state: a small text file that tells the next step, or the next start, how far an import has come.
#pragma once

#include "app/files/game-files/source/import-plan.h"

namespace zq::app::game_files {

enum class ImportPhase : u8 {
  copying,    // or stopped on the way
  checked,    // it only waits to be put in place
  committing  // that has begun
};

inline constexpr std::string_view whole_game_folder = "*";  // among the names to remove

struct ImportState {
  ImportPhase phase = ImportPhase::copying;
  ImportMode mode = ImportMode::replace;
  SourceKind kind = SourceKind::game_folder;
  std::string location{};  // the source's name for the player
  u64 bytes = 0;
  u32 files = 0;
  std::array<bool, part_count> parts = Switches{}.parts;
  std::vector<std::string> mod_off{};  // places of the mods that are left out
  std::string mod_id{};                // the folder of the mod that is added
  std::vector<std::string> remove{};   // from the game folder, at the next start
  std::string move_source{};           // the folder that becomes the game folder in place of a copy

  bool replacement_waits() const { return phase == ImportPhase::checked && mode == ImportMode::replace; }
  bool operator==(const ImportState&) const = default;
};

// Why nothing else can be changed while `replacement_waits`.
inline constexpr const char* replacement_waits_text = "the new game files wait for the next start of Zaqmire";

// Nothing, with an empty error, when there is no such file.
std::optional<ImportState> read_import_state(const std::filesystem::path& path, std::string* error = nullptr);
// Whatever happens, the file holds the old state or the new one.
bool write_import_state(const std::filesystem::path& path, const ImportState& state, std::string* error = nullptr);

// Puts a reason where the caller wants one, and answers false.
bool failed(std::string* error, std::string reason);

}  // namespace zq::app::game_files
