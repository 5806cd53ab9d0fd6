/*
 * Reads the fixture game through an asset store that covers a folder and the archive mounted from
 * it. The readers build on each other: document() parses what text() gives, and text() copies what
 * bytes() found. Only require() and document() add to the list of faults; a plain read that fails
 * just comes back empty.
 */
#include "game.h"

#include "support/places.h"

namespace zq::test {

Game::Game() : store_(program_folder() / "Content", 16384) {
  store_.mount(program_folder() / "Content" / "content.hpi");
}

std::vector<u8> Game::bytes(const std::string& path) const {
  auto file = store_.try_read(path);
  return file ? std::move(file->bytes) : std::vector<u8>{};
}

std::string Game::text(const std::string& path) const {
  const std::vector<u8> file = bytes(path);
  return {file.begin(), file.end()};
}

std::vector<std::string> Game::list(std::string_view folder, std::string_view ending) const {
  return store_.list_effective_recursive(folder, ending);
}

bool Game::require(const std::string& who, const std::string& path) {
  if (has(path)) return true;
  fault(who, path + " is missing");
  return false;
}

formats::tdf::OwnedDocument Game::document(const std::string& path) {
  formats::tdf::OwnedDocument out;
  formats::tdf::ParseError error;
  // A file that isn't there reaches the parser as empty text.
  if (!out.parse(text(path), &error)) fault(path, formats::tdf::describe(error));
  return out;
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
