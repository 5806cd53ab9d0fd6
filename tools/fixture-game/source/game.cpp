// The small game's texts, pictures and sprites by name.
#include <map>
#include <stdexcept>

#include "files/picture-files.h"
#include "game-files.h"

namespace fixture {

// The game's texts are in Windows' western code page, which agrees with the first 256 code points but for a few signs.
std::string game_text(std::string_view utf8) {
  static const std::map<unsigned, char> signs = {{0x2026, '\x85'}, {0x2018, '\x91'}, {0x2019, '\x92'},
                                                 {0x201C, '\x93'}, {0x201D, '\x94'}, {0x2013, '\x96'},
                                                 {0x2014, '\x97'}, {0x0153, '\x9C'}};
  std::string out;
  for (std::size_t i = 0; i < utf8.size(); ++i) {
    const auto first = static_cast<unsigned char>(utf8[i]);
    if (first < 0x80) {
      out += utf8[i];
      continue;
    }
    const int more = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
    unsigned code = first & (0x3Fu >> more);
    for (int k = 0; k < more && i + 1 < utf8.size(); ++k)
      code = code << 6 | (static_cast<unsigned char>(utf8[++i]) & 0x3Fu);
    if (code >= 0xA0 && code < 0x100) {
      out += static_cast<char>(code);
    } else if (const auto sign = signs.find(code); sign != signs.end()) {
      out += sign->second;
    } else {
      throw std::runtime_error("the game's code page has no character " + std::to_string(code));
    }
  }
  return out;
}

void Game::text(const std::string& path, std::string_view utf8) {
  std::string bytes;
  const bool definitions = path.ends_with(".tdf") || path.ends_with(".fbi") || path.ends_with(".ota");
  for (const char c : game_text(utf8)) {
    if (definitions && c == '\n' && !bytes.ends_with('\r')) bytes += '\r';  // as the game's own files end their lines
    bytes += c;
  }
  packed[path].assign(bytes.begin(), bytes.end());
}

void Game::picture(const std::string& path, const Canvas& canvas) { packed[path] = pcx_file(to_palette(canvas, 0)); }

void Game::sprites(const std::string& path, const std::vector<GafSequence>& sequences) {
  packed[path] = gaf_file(sequences);
}

}  // namespace fixture
