/*
 * Takes the two pictures of the single player menu that the key checks compare, and finds where
 * its controls lie in each. The constructor reads the menu's layout from its file a second time,
 * because the live one may hold other places. source lends those places to the live layout for one
 * frame, while modern draws the live layout as it is. Both work on the running program and give
 * back what they borrowed, so the menu must stay loaded throughout.
 */
#include "checks/front-end/menu-captures.h"

#include "app/core/runtime/runtime.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/text/game-text.h"
#include "base/scoped-value.h"
#include "data/data-layout.h"
#include "ui/presentation/presentation-style.h"

namespace zq::app {

// The single player menu must already be on screen: the palette and the answer about the pack are
// taken once, here, and not renewed.
MenuCaptures::MenuCaptures(ScreenDriver& hands)
    : driver(hands),
      has_modern(presentation_panel_shown(hands.runtime)),
      palette(screen_palette(frontend_view(hands.runtime).resources)) {
  Runtime& runtime = driver.runtime;
  driver.require(!frontend_view(runtime).resources.layout.empty(), "Single Player has no panel");
  const ScreenDesc* screen = screen_find(runtime.screens, Screen::single_player);
  driver.require(screen && screen->layout && runtime.state.screen == Screen::single_player,
                 "cannot recover the Single Player source rectangles");
  source_layout_ = ui::frontend_renderer::load_screen(runtime.assets, {.layout = data::defs::gui_path(screen->layout),
                                                                       .background = "",
                                                                       .palette = screen->palette,
                                                                       .sprites = screen->sprites,
                                                                       .shared_sprites = screen->shared_sprites})
                       .layout;
}

Surface MenuCaptures::source() const {
  Runtime& runtime = driver.runtime;
  auto& live = frontend_view(runtime).resources.layout;
  ui::gui_layout::Layout layout = live;
  // Records are paired by position, so the number must agree before the loop indexes both lists.
  driver.require(layout.size() == source_layout_.size(), "source capture has a different set of controls");
  for (std::size_t i = 0; i < layout.size(); ++i) {
    auto& common = layout[i].common;
    const auto& own = source_layout_[i].common;
    // Name, id and kind must match, or a control would be given the place of another.
    driver.require(
        common.name == own.name && common.id == own.id && layout[i].fields.index() == source_layout_[i].fields.index(),
        joined("source capture changed the identity or type of control ", i));
    // Only the places are taken over; captions, keys and states stay as the live menu has them.
    common.xpos = own.xpos, common.ypos = own.ypos, common.width = own.width, common.height = own.height;
  }
  // These three hold until the frame has been taken and are then undone in reverse order, also
  // when drawing throws.
  const base::ScopedValue places{live, std::move(layout)};
  const base::ScopedValue panel{runtime.presentations.make().panel, {}};
  const base::ScopedValue letters{runtime.text_hooks.make().classic_text, true};
  return driver.frame();
}

Surface MenuCaptures::modern() const {
  Runtime& runtime = driver.runtime;
  // The pointer is hidden so that its place cannot make two pictures differ.
  const base::ScopedValue pointer{game_cursors(runtime).shown, false};
  rebuild_surface(runtime);
  const Surface* picture = presentation_panel_shown(runtime) ? composed_frontend_picture(runtime) : nullptr;
  driver.require(picture, "the modern Single Player panel disappeared");
  // Returns a copy, so a later rebuild does not change a picture already taken.
  return *picture;
}

// Looks from record 1 on and takes the first of that name. Record 0 is never found, so a valid
// index is above 0.
i32 MenuCaptures::control_index(const std::string& name) const {
  const auto& layout = frontend_view(driver.runtime).resources.layout;
  for (std::size_t i = 1; i < layout.size(); ++i) {
    if (layout[i].common.name == name) return static_cast<i32>(i);
  }
  driver.fail("no control " + name);
}

ui::display_layout::Rect MenuCaptures::source_rect(i32 index) const {
  const auto& common = source_layout_.at(static_cast<std::size_t>(index)).common;
  return {common.xpos, common.ypos, common.width, common.height};
}

// Starts from the live places, unlike source_rect, and scales them to the size of the given
// picture.
ui::frontend_renderer::SourceRect MenuCaptures::modern_rect(i32 index, const Surface& picture) const {
  const auto& common = frontend_view(driver.runtime).resources.layout.at(static_cast<std::size_t>(index)).common;
  return ui::frontend_renderer::presentation_rectangle({common.xpos, common.ypos, common.width, common.height},
                                                       {picture.width, picture.height});
}

}  // namespace zq::app
