// Catalog: what the editor knows of the player's game data.
#pragma once

#include <array>
#include <atomic>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "assets/store/asset-store.h"

namespace kry::editor::native {

using Palette = std::array<std::uint8_t, 1024>;  // red, green, blue and a spare byte for each colour
Palette grayscale_palette();

struct Catalog {
  std::filesystem::path root, mod;  // its files lie over the game's; empty for none
  std::unique_ptr<zq::AssetStore> store;
  std::set<std::string> units, features, maps;  // in small letters
  std::vector<std::string> map_files;           // as the store spells them
  Palette palette = grayscale_palette();
  bool has_palette = false;
  std::string unit_folder, unit_ending;
  std::map<std::string, std::set<std::string>> build_buttons;  // of each builder; in small letters

  // True where the unit's text has a number other than 0 for it, and where it can't be read.
  bool able(std::string_view unit, std::string_view ability) const;
  bool builds(std::string_view builder, std::string_view unit) const;  // itself, or by those whom it builds
};

inline constexpr const char* cancelled_text = "Operation cancelled";
void check_cancel(const std::atomic<bool>* cancel);  // throws that text; null never does

std::shared_ptr<Catalog> load_catalog(const std::filesystem::path& folder, const std::atomic<bool>* cancel,
                                      const std::filesystem::path& mod = {});

// The remembered folder, else the candidate, else what lies beside the program. Null when there is none of them.
std::shared_ptr<Catalog> load_initial_catalog(const std::filesystem::path& program_folder,
                                              const std::filesystem::path& candidate,
                                              const std::optional<std::filesystem::path>& remembered,
                                              const std::atomic<bool>* cancel);

}  // namespace kry::editor::native
