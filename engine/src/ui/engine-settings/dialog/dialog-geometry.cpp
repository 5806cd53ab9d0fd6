/*
 * Converts between values and places in the settings dialog. Some functions turn a stop, level,
 * folder, item or scroll offset into a rectangle or column, and others read a pointer position
 * back into one of these. No state is kept: results follow from the arguments and the constants
 * here. Each direction has to use the same insets, knob width and thumb length as its counterpart,
 * or a click would land beside what was placed.
 */
#include "ui/engine-settings/dialog/dialog-geometry.h"

#include <algorithm>

#include "base/enum-rows.h"
#include "base/look-up.h"

namespace zq::ui::engine_settings {
namespace {

// Odd, so the knob has a middle pixel with three on either side.
constexpr i32 knob_width = 7;

constexpr struct FolderButton {
  PlayerFolder folder;
  std::string_view text;
  i32 x, width;
} buttons_of_folders[] = {{PlayerFolder::saves, "SAVES", 0, 46},
                          {PlayerFolder::screenshots, "SCREENSHOTS", 50, 82},
                          {PlayerFolder::mods, "MODS", 136, 44}};
// button_of uses the folder's value as an index, so the rows must stay in the order of the
// enumeration.
static_assert(base::rows_in_order(buttons_of_folders, &FolderButton::folder));

// Without a text and a width for none.
FolderButton button_of(PlayerFolder folder) { return base::at_or(buttons_of_folders, static_cast<u8>(folder), {}); }

// The track leaves a pixel free at each end of the bar. A view of 236 with a bar of 236 and
// content of 472 gives 236 * 234 / 472 = 117. Content that fits fills the track, and this test
// also keeps a content of 0 from being divided by.
i32 thumb_length(const ScrollArea& area, i32 content) {
  const i32 track = area.bar.height - 2;
  return area.view.height >= content ? track : std::max(16, area.view.height * track / content);
}

}  // namespace

SourceRect footer_button(i32 control) {
  if (control == control::cancel) return geometry::cancel_button;
  return control == control::restore ? geometry::restore_button : geometry::ok_button;
}

SourceRect dialog_list_item(const Dialog& dialog, Page page) {
  constexpr i32 first = 36, spacing = 21, below_divider = 262;
  const auto pages = dialog_pages(dialog);
  const auto found = std::find(pages.begin(), pages.end(), page);
  const i32 place = found == pages.end() ? page_control(page) : static_cast<i32>(found - pages.begin());
  return {7, page == Page::developer ? below_divider : first + spacing * place, 132, 20};
}

i32 knob_column(const SourceRect& track, i32 stop, i32 stops) {
  const i32 middle = track.x + knob_width / 2;
  if (stops < 2) return middle;
  // Adding half the divisor rounds to the nearest pixel. With a track 107 wide and 5 stops, stop 1
  // is (100 + 2) / 4 = 25 pixels right of the first.
  const i64 way = i64{std::clamp(stop, 0, stops - 1)} * (track.width - knob_width) + (stops - 1) / 2;
  return middle + static_cast<i32>(way / (stops - 1));
}

i32 stop_at(const SourceRect& track, i32 x, i32 stops) {
  const i32 way = track.width - knob_width;
  if (stops < 2 || way < 1) return 0;
  // Clamping lets a drag run past either end and still mean the first or last stop. On that same
  // track, 27 pixels along gives (4 * 27 + 50) / 100 = 1.
  const i64 at = std::clamp(x - track.x - knob_width / 2, 0, way);
  return static_cast<i32>(((stops - 1) * at + way / 2) / way);
}

std::size_t level_at(const SourceRect& rect, const Strip& strip, i32 x) {
  if (strip.levels.empty() || strip.cell_width <= 0) return 0;
  return std::min(strip.levels.size() - 1, static_cast<std::size_t>(std::max(x - rect.x - 1, 0) / strip.cell_width));
}

SourceRect strip_cell(const SourceRect& rect, const Strip& strip, std::size_t level) {
  return {rect.x + 1 + static_cast<i32>(level) * strip.cell_width, rect.y + 1, strip.cell_width, rect.height - 2};
}

SwitchHalves switch_halves(const SourceRect& rect) {
  const i32 half = (rect.width - 2) / 2;
  return {{rect.x + 1, rect.y + 1, half, rect.height - 2}, {rect.x + 1 + half, rect.y + 1, half, rect.height - 2}};
}

SourceRect folder_button(const SourceRect& rect, PlayerFolder folder) {
  const FolderButton button = button_of(folder);
  return {rect.x + button.x, rect.y, button.width, rect.height};
}

PlayerFolder folder_button_at(const SourceRect& rect, i32 x, i32 y) {
  for (const auto folder : {PlayerFolder::saves, PlayerFolder::screenshots, PlayerFolder::mods})
    if (folder_button(rect, folder).contains(x, y)) return folder;
  return PlayerFolder::none;
}

std::string_view folder_button_text(PlayerFolder folder) { return button_of(folder).text; }

i32 shown_choices(i32 count) { return std::min(count, 8); }

constexpr i32 item_height = 16;

SourceRect choice_list(const SourceRect& field, i32 count) {
  constexpr i32 lowest_bottom = 290, highest_top = 28;
  const i32 height = item_height * shown_choices(count) + 2, below = field.y + field.height;
  // Eight items need 130 pixels. Below a field that ends at 216 they would reach 346, so the list
  // goes above it, though not higher than highest_top.
  const i32 top = below + height <= lowest_bottom ? below : std::max(field.y - height, highest_top);
  return {field.x, top, field.width, height};
}

SourceRect choice_item(const SourceRect& list, i32 place) {
  return {list.x + 1, list.y + item_height * place + 1, list.width - 2, item_height};
}

SourceRect scroll_thumb(const ScrollArea& area, const Scrolling& scrolling) {
  const i32 length = thumb_length(area, scrolling.content), free = area.bar.height - 2 - length;
  const i32 limit = scrolling.limit;
  const i32 at = limit > 0 ? (std::clamp(scrolling.scroll, 0, limit) * free + limit / 2) / limit : 0;
  return {area.bar.x + 1, area.bar.y + 1 + at, area.bar.width - 2, length};
}

i32 scroll_at(const ScrollArea& area, i32 thumb_top, const Scrolling& scrolling) {
  const i32 free = area.bar.height - 2 - thumb_length(area, scrolling.content);
  if (scrolling.limit <= 0 || free <= 0) return 0;
  // Reverses scroll_thumb, so both must take the free way from thumb_length. The early return
  // covers a thumb that fills its track, where free is 0.
  return (std::clamp(thumb_top - area.bar.y - 1, 0, free) * scrolling.limit + free / 2) / free;
}

}  // namespace zq::ui::engine_settings
