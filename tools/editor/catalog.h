// Catalog: what the editor knows of the player's game data.
#pragma once

#include <array>
#include <atomic>
#include <filesystem>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "assets/store/asset-store.h"

namespace kry::editor::native {

using Palette = std::array<std::uint8_t, 1024>;  // red, green, blue and a spare byte for each colour
Palette grayscale_palette();

struct Catalog {
  std::filesystem::path root;
  std::unique_ptr<zq::AssetStore> store;
  std::set<std::string> units, features, maps;  // in small letters
  std::vector<std::string> map_files;           // as the store spells them
  Palette palette = grayscale_palette();
  bool has_palette = false;
};

inline constexpr const char* cancelled_text = "Operation cancelled";
void check_cancel(const std::atomic<bool>* cancel);  // throws that text; null never does

std::shared_ptr<Catalog> load_catalog(const std::filesystem::path& folder, const std::atomic<bool>* cancel);

// The remembered folder, else the candidate, else what lies beside the program. Null when there is none of them.
std::shared_ptr<Catalog> load_initial_catalog(const std::filesystem::path& program_folder,
                                              const std::filesystem::path& candidate,
                                              const std::optional<std::filesystem::path>& remembered,
                                              const std::atomic<bool>* cancel);

}  // namespace kry::editor::native
