// Underlines: the line below the letter of a caption that its key is.
#pragma once

#include <string_view>

#include "base/geometry.h"
#include "present/text/modern-text.h"

namespace zq::present {

// Whoever writes captions again at another size is told of the line below the last one, once it is drawn. `before` are
// the caption's letters before that one, as the game has them.
struct UnderlineHook {
  void* context = nullptr;
  void (*told)(void* context, const TextCanvas& canvas, const Rect32& line, std::size_t letter) = nullptr;
};
void set_underline_hook(const UnderlineHook& hook);  // one for the whole process, as those of texts
void tell_underline(const Surface& surface, const Rect32& line, std::string_view before);
void tell_underline(const TextCanvas& canvas, const Rect32& line, std::string_view before);

}  // namespace zq::present
