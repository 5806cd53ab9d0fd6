// Lines and columns in the text of a document.
#include <algorithm>

#include "formats/documents/script-detail.h"

namespace zq::formats::zqscript::detail {

std::size_t byte_order_mark_length(std::string_view text) { return text.starts_with("\xEF\xBB\xBF") ? 3 : 0; }

// Only line feeds count, so CR LF is one line break. In a\nbc the offset 3 lies on the line that
// starts at 2, which gives 2:2.
TextPosition position_at(std::string_view text, std::size_t start, std::size_t offset) {
  TextPosition position{1, 0};
  std::size_t line_start = start;
  for (std::size_t i = start; i < offset; ++i) {
    if (text[i] != '\n') continue;
    ++position.line;
    line_start = i + 1;
  }
  position.column = static_cast<u32>(offset - std::min(line_start, offset) + 1);
  return position;
}

}  // namespace zq::formats::zqscript::detail
