// Game installations: copies of the game that launchers have put on this machine.
#pragma once

#include <filesystem>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::platform::game_installs {

enum class Source : u8 { steam, heroic, lutris, bottles };  // the launcher that an installation was found through

struct SearchRoots {
  std::filesystem::path home;  // not searched itself
  std::vector<std::filesystem::path> steam_roots;
  std::vector<std::filesystem::path> heroic_configs;
  std::vector<std::filesystem::path> prefix_roots;  // their folders are Wine prefixes
  std::vector<std::filesystem::path> media_roots;   // where removable media appear
  std::vector<Source> prefix_sources;               // of each of `prefix_roots`; `lutris` where there is none
};

struct Candidate {
  std::filesystem::path folder;  // holds the game's archive; links are resolved
  Source source = Source::steam;
  bool on_sd_card = false;
};

SearchRoots search_roots_under(const std::filesystem::path& home);
SearchRoots default_search_roots();
// At most 32, in the order of search. Whatever cannot be read is passed over.
std::vector<Candidate> find_candidates(const SearchRoots& roots);

bool holds_game_archive(const std::filesystem::path& folder);
std::string_view source_words(Source source, bool on_sd_card);  // "your Steam library"

std::filesystem::path home_folder();                 // empty when the system does not tell
std::vector<std::filesystem::path> drive_folders();  // other drives and media, at most 32

}  // namespace zq::platform::game_installs
