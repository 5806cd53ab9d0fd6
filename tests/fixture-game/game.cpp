#include "game.h"

#include "support/command.h"
#include "support/places.h"

namespace zq::test {

std::string_view Game::text(const std::string& path) const {
  const auto found = files.find(path);
  if (found == files.end()) return {};
  return {reinterpret_cast<const char*>(found->second.data()), found->second.size()};
}

std::vector<std::string> Game::list(std::string_view folder, std::string_view ending) const {
  std::vector<std::string> out;
  for (const auto& [path, bytes] : files)
    if (path.starts_with(folder) && path.ends_with(ending)) out.push_back(path);
  return out;
}

bool Game::require(const std::string& who, const std::string& path) {
  if (has(path) && !files[path].empty()) return true;
  fault(who, path + " is missing");
  return false;
}

formats::tdf::OwnedDocument Game::document(const std::string& path) {
  formats::tdf::OwnedDocument out;
  formats::tdf::ParseError error;
  if (!out.parse(text(path), &error)) fault(path, formats::tdf::describe(error));
  return out;
}

const Game& fixture_game() {
  static const Game game = [] {
    Game out;
    const std::filesystem::path folder = program_folder().parent_path() / "fixture-files";
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
      if (entry.is_regular_file())
        out.files[std::filesystem::relative(entry.path(), folder).generic_string()] = read_file(entry.path());
    return out;
  }();
  return game;
}

std::string lower(std::string_view text) {
  std::string out(text);
  for (char& c : out)
    if (c >= 'A' && c <= 'Z') c = static_cast<char>(c + 32);
  return out;
}

std::string value(const formats::tdf::Block* block, const char* key) {
  return std::string(formats::tdf::find_text(block, key));
}

}  // namespace zq::test
