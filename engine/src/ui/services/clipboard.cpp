/*
 * Recognises the keys for pasting, and takes the first line of the clipboard without the bytes
 * below a space.
 */
#include "ui/services/clipboard.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <memory>

namespace zq::ui::services {
namespace {

bool commands(u16 modifiers) { return (modifiers & (SDL_KMOD_CTRL | SDL_KMOD_GUI)) && !(modifiers & SDL_KMOD_ALT); }

}  // namespace

bool pastes(i32 key, u16 modifiers) {
  switch (static_cast<SDL_Keycode>(key)) {
    case SDLK_V:
      return commands(modifiers);
    case SDLK_INSERT:
      return modifiers & SDL_KMOD_SHIFT;
    default:
      return false;
  }
}

std::string clipboard_line() {
  const std::unique_ptr<char, decltype(&SDL_free)> text{SDL_GetClipboardText(), SDL_free};
  std::string line = text ? text.get() : "";
  // Without a line end the search gives npos, so the size wins and the whole text stays.
  line.resize(std::min(line.find_first_of("\r\n"), line.size()));
  // Compared as unsigned, the bytes of UTF-8 letters from 0x80 up stay, while a tab goes.
  std::erase_if(line, [](char letter) { return static_cast<u8>(letter) < ' '; });
  return line;
}

}  // namespace zq::ui::services
