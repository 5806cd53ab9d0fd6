/*
 * Works the settings dialog as a player would: it asks the dialog's own layout where a page, row
 * or button lies and clicks the middle of it. open_settings_page() has to come first, since it
 * alone requests the dialog.
 */
#include "app/checks/settings-clicks.h"

#include <SDL3/SDL.h>

#include <stdexcept>

#include "app/checks/synthetic-clicks.h"
#include "app/runtime/runtime.h"
#include "app/settings/dialog-actions.h"
#include "app/settings/menu-host.h"
#include "ui/engine-settings/dialog/rows.h"

namespace zq::app {
namespace {

using ui::engine_settings::Dialog;
using ui::engine_settings::SourceRect;

constexpr MapPoint dialog_corner{80, 78};  // on the frame of a menu

Dialog& open_dialog(Runtime& runtime) {
  Dialog* dialog = engine_settings_dialog(runtime);
  if (!dialog) throw std::runtime_error("Options did not open");
  return *dialog;
}

void click_part(Runtime& runtime, const SourceRect& part) {
  // Part rectangles count from the dialog's corner: a part at x 10, 20 wide, is clicked at x 80 +
  // 10 + 10 = 100.
  click_check_point(runtime,
                    {dialog_corner.x + part.x + part.width / 2, dialog_corner.y + part.y + part.height / 2});
}

bool seen_whole(const SourceRect& part) {
  const SourceRect& view = ui::engine_settings::geometry::view;
  return part.y >= view.y && part.y + part.height <= view.y + view.height;
}

}  // namespace

void open_settings_page(Runtime& runtime, ui::engine_settings::Page page) {
  request_engine_settings(runtime);
  click_part(runtime, dialog_list_item(open_dialog(runtime), page));
}

void click_setting(Runtime& runtime, ui::engine_settings::Setting setting) {
  constexpr int most_pages = 24;
  for (int page = 0; page < most_pages; ++page) {
    // Read anew after each Page Down, because scrolling moves the rows. A row cut off at the top
    // or bottom of the view counts as not yet seen.
    const auto rows = open_rows(open_dialog(runtime));
    for (const auto& row : rows.rows) {
      if (row.setting != setting) continue;
      if (seen_whole(row.control_rect)) return click_part(runtime, row.control_rect);
    }
    press_check_key(runtime, SDLK_PAGEDOWN);
  }
  throw std::runtime_error("Options control never became visible");
}

void cancel_settings(Runtime& runtime) { click_part(runtime, ui::engine_settings::geometry::cancel_button); }

}  // namespace zq::app
