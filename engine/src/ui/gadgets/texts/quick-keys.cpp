/*
 * Decides whether a button's quick key comes from itself, its caption or nowhere, and finds a
 * caption letter that is still free.
 */
#include "ui/gadgets/texts/quick-keys.h"

#include "base/ascii.h"
#include "ui/gadgets/gadget-kinds.h"

namespace zq::ui::gui_input {

QuickKeySource caption_quick_key(u32 attribs, u8 own, std::string_view caption) {
  if (attribs & gui_layout::attrib::no_quick_key) return QuickKeySource::none;
  if (own) return QuickKeySource::own;
  return caption.empty() ? QuickKeySource::none : QuickKeySource::caption;
}

char free_quick_key(std::string_view caption, std::string_view keys_in_use) {
  for (const char character : caption) {
    // Case is ignored, but the answer keeps the caption's: "Save" with "s" taken gives 'a'.
    const auto same = [character](char key) { return base::lower(key) == base::lower(character); };
    if (character != ' ' && std::ranges::none_of(keys_in_use, same)) return character;
  }
  return 0;
}

}  // namespace zq::ui::gui_input
